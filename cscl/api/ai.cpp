// The functions for analog input, and their table.
#include "cscl/ai/buffered_ai_ctrl.h"

#define ROWS "cscl/api/ai.inl"
#define TABLE_TYPE ZelAiFunctions
#define TABLE s_ov4_ai
#include "cscl/api/function_table.h"

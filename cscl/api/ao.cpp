// The functions for analog output, and their table.
#include "cscl/ao/buffered_ao_ctrl.h"

#define ROWS "cscl/api/ao.inl"
#define TABLE_TYPE ZelAoFunctions
#define TABLE s_ov4_ao
#include "cscl/api/function_table.h"

// The functions for counters, and their table.
#include "cscl/cntr/buffered_cntr_ctrl.h"
#include "cscl/cntr/ud_counter_ctrl.h"

#define ROWS "cscl/api/cntr.inl"
#define TABLE_TYPE ZelCntrFunctions
#define TABLE s_ov4_cntr
#include "cscl/api/function_table.h"

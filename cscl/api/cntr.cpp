// The functions for counters, and their table.
#include "cscl/base/settings.h"
#include "cscl/cntr/cntr_objects.h"

#define ROWS "cscl/api/cntr.inl"
#define TABLE_TYPE ZelCntrFunctions
#define TABLE s_ov4_cntr
#include "cscl/api/function_table.h"

// The functions for conversions, properties and fused devices, and their table.
#include "xdev/fusion.h"

#define ROWS "cscl/api/global.inl"
#define TABLE_TYPE ZelGlobalFunctions
#define TABLE s_ov4_global
#include "cscl/api/function_table.h"

// The functions for texts, fused devices, and the properties and events of any handle, and their table.
#include "user/zelutil.h"
#include "xdev/event_status.h"
#include "xdev/fusion.h"
#include "xdev/kvx_common.h"
#include "xdev/xdev_handles.h"

#define ROWS "cscl/api/global.inl"
#define TABLE_TYPE ZelGlobalFunctions
#define TABLE s_ov4_global
#include "cscl/api/function_table.h"

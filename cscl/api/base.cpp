// The functions for arrays, settings, devices, controls, calibration and firmware, and their table.
#include "cscl/base/settings.h"
#include "cscl/cali/cali_ctrl.h"
#include "cscl/fw/fw_ctrl.h"
#include "xdev/xdev_enumerator.h"

#define ROWS "cscl/api/base.inl"
#define TABLE_TYPE ZelBaseFunctions
#define TABLE s_ov4_base
#include "cscl/api/function_table.h"

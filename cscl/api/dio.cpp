// The functions for digital input and output, and their table.
#include "cscl/dio/buffered_dio_ctrl.h"

#define ROWS "cscl/api/dio.inl"
#define TABLE_TYPE ZelDioFunctions
#define TABLE s_ov4_dio
#include "cscl/api/function_table.h"

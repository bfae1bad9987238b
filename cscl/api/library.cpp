// The record through which a program reaches every function with a single symbol.
#include "zelkctrl.h"

extern const ZelGlobalFunctions s_ov4_global;
extern const ZelBaseFunctions s_ov4_base;
extern const ZelAiFunctions s_ov4_ai;
extern const ZelAoFunctions s_ov4_ao;
extern const ZelDioFunctions s_ov4_dio;
extern const ZelCntrFunctions s_ov4_cntr;

static constexpr ZelLibrary s_daqLib = {
    4, 0, &s_ov4_global, &s_ov4_base, &s_ov4_ai, &s_ov4_ao, &s_ov4_dio, &s_ov4_cntr,
};

const ZelLibrary* KvxOrvelloLibInitialize()
{
    return &s_daqLib;
}

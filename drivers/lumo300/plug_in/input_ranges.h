// The ranges of the remote analog inputs. Which of them a module accepts stands in its row of the module
// table.
#ifndef LUMO_INPUT_RANGES_H
#define LUMO_INPUT_RANGES_H

#include "lumo300.h"
#include "user/zelutil.h"

namespace lumo {

// Limits are in volts, degrees Celsius and milliamperes; those of the last row in amperes.
// clang-format off
inline constexpr VRG_INFO s_aiVrgInfoTable[] = {
    {mV_Neg50To50,         LUMO300_mV_Neg50To50,            -0.05,  0.05},
    {mV_Neg100To100,       LUMO300_mV_Neg100To100,           -0.1,   0.1},
    {mV_Neg150To150,       LUMO300_mV_Neg150To150,          -0.15,  0.15},
    {mV_Neg500To500,       LUMO300_mV_Neg500To500,           -0.5,   0.5},
    {V_Neg1To1,            LUMO300_V_Neg1To1,                  -1,     1},
    {V_Neg2pt5To2pt5,      LUMO300_V_Neg2AndHalfTo2AndHalf,  -2.5,   2.5},
    {V_Neg5To5,            LUMO300_V_Neg5To5,                  -5,     5},
    {V_Neg10To10,          LUMO300_V_Neg10To10,               -10,    10},
    {mV_0To150,            LUMO300_mV_0To150,                   0,  0.15},
    {mV_0To500,            LUMO300_mV_0To500,                   0,   0.5},
    {V_0To1,               LUMO300_V_0To1,                      0,     1},
    {V_0To5,               LUMO300_V_0To5,                      0,     5},
    {V_0To10,              LUMO300_V_0To10,                     0,    10},
    {Pt100_Neg50To150,     LUMO300_Pt100_Neg50To150,          -50,   150},
    {Pt100_0To100,         LUMO300_Pt100_0To100,                0,   100},
    {Pt100_0To200,         LUMO300_Pt100_0To200,                0,   200},
    {Pt100_0To400,         LUMO300_Pt100_0To400,                0,   400},
    {Pt100_Neg200To200,    LUMO300_Pt100_Neg200To200,        -200,   200},
    {Pt392_Neg50To150,     LUMO300_Pt392_Neg50To150,          -50,   150},
    {Pt392_0To100,         LUMO300_Pt392_0To100,                0,   100},
    {Pt392_0To200,         LUMO300_Pt392_0To200,                0,   200},
    {Pt392_0To400,         LUMO300_Pt392_0To400,                0,   400},
    {Pt392_Neg200To200,    LUMO300_Pt392_Neg200To200,        -200,   200},
    {Pt1000_Neg40To160,    LUMO300_Pt1000_Neg40To160,         -40,   160},
    {Balcon500_Neg30To120, LUMO300_Balcon500_Neg30To120,      -30,   120},
    {Ni518_Neg80To100,     LUMO300_Ni518_Neg80To100,          -80,   100},
    {Ni518_0To100,         LUMO300_Ni518_0To100,                0,   100},
    {Jtype_0To760C,        LUMO300_Jtype_0To760C,               0,   760},
    {Ktype_0To1370C,       LUMO300_Ktype_0To1370C,              0,  1370},
    {Ttype_Neg100To400C,   LUMO300_Ttype_Neg100To400C,       -100,   400},
    {Etype_0To1000C,       LUMO300_Etype_0To1000C,              0,  1000},
    {Rtype_500To1750C,     LUMO300_Rtype_500To1750C,          500,  1750},
    {Stype_500To1750C,     LUMO300_Stype_500To1750C,          500,  1750},
    {Btype_500To1800C,     LUMO300_Btype_500To1800C,          500,  1800},
    {Ntype_Neg270To1300C,  LUMO300_Ntype_Neg270To1300C,      -270,  1300},
    {mA_4To20,             LUMO300_mA_4To20,                    4,    20},
    {mA_Neg20To20,         LUMO300_mA_Neg20To20,              -20,    20},
    {mA_0To20,             LUMO300_mA_0To20,                    0,    20},
    {V_0To30,              LUMO300_V_0To30,                     0,    30},
    {A_0To3,               LUMO300_A_0To3,                      0,     3},
};
// clang-format on

constexpr bool isTemperature(uint32_t code)
{
    return code >= LUMO300_Balcon500_Neg30To120 && code <= LUMO300_Ntype_Neg270To1300C;
}

constexpr bool isMillivolts(uint32_t code)
{
    return code >= LUMO300_mV_Neg50To50 && code <= LUMO300_mV_0To500;
}

} // namespace lumo

#endif

// The resistance thermometers that the KODA-226 knows.
#ifndef THERMOMETERS_H
#define THERMOMETERS_H

#include <array>

#include "user/zelutil.h"

// A sensor has one row for two or four wires and one for three. Columns: lowest and highest temperature;
// resistance at which the module was calibrated, and the lowest one; where the polynomials change and end;
// and the temperature as a polynomial of the resistance, below and above the middle breakpoint.
constexpr RTD_INFO wired(ValueRange range, uint32_t gain, RTD_INFO sensor)
{
    sensor.VrgType = uint32_t(range);
    sensor.Gain = gain;
    return sensor;
}

// clang-format off
constexpr RTD_INFO kPt100_385 = {
    0, 0, -200, 850, 390, 0, {18.52, 100, 390.4811},
    {1.398743614944e-08, -9.20573392116555e-06, 0.00279590193343583, 2.21829359186843, -241.986338789123},
    {1.77218950962e-09, -3.2426432561257e-07, 0.00100117194308295, 2.35910063221924, -245.753606589019}};
constexpr RTD_INFO kPt100_392 = {
    0, 0, -200, 630, 390, 0, {17, 100, 327.7444},
    {2.52266603987907e-08, -1.15120608973548e-05, 0.00286925740156818, 2.18377526382226, -238.080705540438},
    {5.1844953890432e-10, 6.55809145721738e-07, 0.00067668852086665, 2.35750697960178, -243.231219152348}};
constexpr RTD_INFO kPt1000_385 = {
    0, 0, -200, 550, 2730, 0, {185.2, 1000, 2974.871},
    {1.39874362e-12, -9.20573392642e-09, 2.79590193388422e-05, 0.221829359185412, -241.986338788975},
    {1.7721895e-13, -3.2426432305e-10, 1.00117194204498e-05, 0.235910063236849, -245.753606591893}};
constexpr RTD_INFO kNiFe604_518 = {
    0, 0, -100, 200, 1170, 0, {372.7889, 604, 1301.8602},
    {-1.94815363035e-09, 4.59949818434246e-06, -0.0043393342788349, 2.27687038160659, -546.395579874362},
    {-3.414574431e-11, 1.7818493341168e-07, -0x1.a59879b255e61p-12, 0.679750740956788, -298.584286117187}};
constexpr RTD_INFO kBalco500_518 = {
    0, 0, -40, 150, 780, 0, {379.35, 453.1, 802.36},
    {2.521040076285e-08, -4.09465055762493e-05, 0.02449553107622, -5.84101516717482, 363.951238631315},
    {-2.0137629959e-10, 6.9310546775145e-07, -0.00102273500850145, 1.08769176225498, -338.885646186708}};
// clang-format on

constexpr std::array kThermometers = {
    wired(Pt100_385_24Wire, 6, kPt100_385),       wired(Pt100_385_3Wire, 7, kPt100_385),
    wired(Pt100_392_24Wire, 6, kPt100_392),       wired(Pt100_392_3Wire, 7, kPt100_392),
    wired(Pt1000_385_24Wire, 2, kPt1000_385),     wired(Pt1000_385_3Wire, 3, kPt1000_385),
    wired(NiFe604_518_24Wire, 0, kNiFe604_518),   wired(NiFe604_518_3Wire, 1, kNiFe604_518),
    wired(Balco500_518_24Wire, 4, kBalco500_518), wired(Balco500_518_3Wire, 5, kBalco500_518),
};

constexpr auto kThermometerRanges = [] {
    std::array<VRG_INFO, kThermometers.size()> ranges = {};
    for (size_t i = 0; i < ranges.size(); i++) {
        const RTD_INFO& row = kThermometers[i];
        ranges[i] = {row.VrgType, row.Gain, double(row.LowResult), double(row.HighResult)};
    }
    return ranges;
}();

#endif

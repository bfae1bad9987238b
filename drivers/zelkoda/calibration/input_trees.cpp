#include "drivers/zelkoda/calibration/input_trees.h"

#include "drivers/common/calibration/cali_texts.h"
#include "drivers/zelkoda/bridge_input.h"

namespace {

constexpr CodeLimits kLongCodes = {0, 0xFFFFFF};

// clang-format off
constexpr CaliText kSections[] = {L"CH#{channel} {1} Offset", L"CH#{channel} {1} Gain"};
constexpr CaliText kSubjects[] = {
    L"Channel{channel}, range {range}, Calibrate Offset",
    L"Channel{channel}, range {range}, Calibrate Gain"};

constexpr CaliText kApply = {
    L"Input a DC {1} in the range of {2} to the channel#{channel}.Then start the calibration, and save the result after "
    L"calibration is finished."};
constexpr CaliText voltage(const wchar_t* target) { return kApply.with(L"voltage", target); }
constexpr CaliText current(const wchar_t* target) { return kApply.with(L"current", target); }

constexpr CalibratedRange kCalibrated214[] = {
    {mV_Neg187pt5To187pt5, L"-187.5~187.5mV", voltage(L"-0.01875mV ~ +0.01875mV"), voltage(L"+179.98125mV ~ +180.01875mV")},
    {mV_Neg375To375,       L"-375~375mV",     voltage(L"-0.0375mV ~ +0.0375mV"),   voltage(L"+369.9625mV ~ +370.0375mV")},
    {mV_Neg750To750,       L"-750~750mV",     voltage(L"-0.075mV ~ +0.075mV"),     voltage(L"+749.925mV ~ +750.075mV")},
    {V_Neg1pt5To1pt5,      L"-1.5~1.5V",      voltage(L"-0.15mV ~ +0.15mV"),       voltage(L"+1.49985V ~ +1.50015V")},
    {V_Neg3To3,            L"-3~3V",          voltage(L"-0.3mV ~ +0.3mV"),         voltage(L"+2.9997V ~ +3.0003V")},
    {V_Neg6To6,            L"-6~6V",          voltage(L"-0.6mV ~ +0.6mV"),         voltage(L"+5.9994V ~ +6.0006V")},
    {V_Neg12To12,          L"-12~12V",        voltage(L"-1.2mV ~ +1.2mV"),         voltage(L"+9.9988V ~ +10.0012V")},
};

constexpr CaliText kConnect = {
    L"1. Connect {1}{2}{3}.\r\n"
    L"2. When finished, click [Save All] to save the calibration parameters.\r\n"
    L"Note: [n] is the target channel number.\r\n"};
constexpr CaliText kShort = kConnect.with(L"EXCn+, RTDn+, EXCn-, and RTDn- together");
constexpr CaliText resistor(const wchar_t* ohms)
{
    return kConnect.with(L"EXCn+ to RTDn+, EXCn- to RTDn- and connect a ", ohms,
                         L" Ohm(0.01%) precision resistor between RTDn+ and RTDn-");
}

constexpr CalibratedRange kCalibrated226[] = {
    {Pt100_385_24Wire,    L"Pt100 2/4 Wire",    kShort, resistor(L"390")},
    {Pt100_385_3Wire,     L"Pt100 3 Wire",      kShort, resistor(L"390")},
    {Pt1000_385_24Wire,   L"Pt1000 2/4 Wire",   kShort, resistor(L"2730")},
    {Pt1000_385_3Wire,    L"Pt1000 3 Wire",     kShort, resistor(L"2730")},
    {NiFe604_518_24Wire,  L"NiFe604 2/4 Wire",  kShort, resistor(L"1170")},
    {NiFe604_518_3Wire,   L"NiFe604 3 Wire",    kShort, resistor(L"1170")},
    {Balco500_518_24Wire, L"Balco500 2/4 Wire", kShort, resistor(L"780")},
    {Balco500_518_3Wire,  L"Balco500 3 Wire",   kShort, resistor(L"780")},
};

constexpr CalibratedRange kCalibrated238[] = {
    {V_Neg10To10, L"-10~10V",
     voltage(L"-0.001V ~ +0.001V (or short positive and negative terminal together)"),
     voltage(L"+9.999V ~ +10.001V")},
    {mA_Neg20To20, L"-20~20mA",
     current(L"-0.002mA ~ +0.002mA (or remove connections on positive and negative terminal)"),
     current(L"+19.998mA ~ +20.002mA")},
};

constexpr CalibratedRange kCalibrated253[] = {
    {V_Neg5To5,         L"-5~5V",       voltage(L"-0.0005V ~ +0.0005V"),   voltage(L"+4.4995V ~ +4.5005V")},
    {V_Neg10To10,       L"-10~10V",     voltage(L"-0.001V ~ +0.001V"),     voltage(L"+8.999V ~ +9.001V")},
    {V_Neg12pt5To12pt5, L"-12.5~12.5V", voltage(L"-0.00125V ~ +0.00125V"), voltage(L"+11.24875V ~ +11.25125V")},
    {V_Neg20To20,       L"-20~20V",     voltage(L"-0.002V ~ +0.002V"),     voltage(L"+17.998V ~ +18.002V")},
    {mA_Neg20To20,      L"-20~20mA",    current(L"-0.002mA ~ +0.002mA"),   current(L"+17.998mA ~ +18.002mA")},
};

// The whole excitation, and half of it
constexpr CalibratedRange kExcitations[] = {
    {V_OMIT, L"+-5V",
     voltage(L"-0.5 mV ~ 0.5  mV or short positive and negative terminal together"),
     voltage(L"3.996 V ~ 4.004 V")},
    {V_OMIT, L"+-2.5V",
     voltage(L"-0.25 mV ~ 0.25 mV or short positive and negative terminal together"),
     voltage(L"1.998 V ~ 2.002 V")},
};

constexpr CaliText kBridgeInstruction = {
    L"1. Select excitation voltage of the analog input channel to be calibrated.\r\n"
    L"2. Connect RS+ to EX+, RS- to EX-.\r\n"
    L"3. Input an DC voltage  within the range as specified in the following data:\r\n"
    L"+/- 2.5V : Offset calibration(-0.25mv ~ 0.25 mV or short positive and negative terminal together) "
    L"Gain calibration(1.998 V ~ 2.002 V)\r\n"
    L"+/- 5V   : Offset calibration(-0.5mv ~ 0.5 mV or short positive and negative terminal together) "
    L"Gain calibration(3.996 V ~ 4.004 V)\r\n"};
// clang-format on

// A section of one subject
CaliSection sectionOf(uint32_t id, const CalibratedRange& row, CaliSubject subject)
{
    const CaliPlace place = subject.place;
    subject.instruction = L"";
    subject.value = RestingValue::Zero;
    return {
        .id = id,
        .type = kInputsBatch,
        .description = kSections[place.isGain()].with(row.label),
        .instruction = place.isGain() ? row.gain : row.offset,
        .place = place,
        .subjects = {subject},
    };
}

CaliTree treeOf(const CaliSolution& solution, CodeLimits limits)
{
    return {
        .solutions = {solution},
        .solutionBits = 1,
        .unlisted = {.limits = limits},
        .goldBackup = true,
        .sectionCodes = 0,
        .runsShowOldCodes = true,
        .noSection = ErrorParamNotSpted,
    };
}

} // namespace

// clang-format off
constexpr InputCaliSpec kCalibration214 = {
    kInputs214, kCalibrated214, kLongCodes,
    L"1. Configure input range of the analog input channel to be calibrated.\r\n"
    L"2. Input an DC voltage within the range as specified in the following data.\r\n"
    L"+/- 0.1875V: Offset calibration(-0.01875mV ~ +0.01875mV) Gain calibration(+179.98125mV ~ +180.01875mV)\r\n"
    L"+/- 0.375V: Offset calibration(-0.0375mV ~ +0.0375mV) Gain calibration(+369.9625mV ~ +370.0375mV)\r\n"
    L"+/- 0.750V: Offset calibration(-0.075mV ~ +0.075mV) Gain calibration(+749.925mV ~ +750.075mV)\r\n"
    L"+/- 1.5V: Offset calibration(-0.15mV ~ +0.15mV) Gain calibration(+1.49985V ~ +1.50015V)\r\n"
    L"+/- 3V: Offset calibration(-0.3mV ~ +0.3mV) Gain calibration(+2.9997V ~ +3.0003V)\r\n"
    L"+/- 6V: Offset calibration(-0.6mV ~ +0.6mV) Gain calibration(+5.9994V ~ +6.0006V)\r\n"
    L"+/- 12V: Offset calibration(-1.2mV ~ +1.2mV) Gain calibration(+9.9988V ~ +10.0012V)\r\n"};

constexpr InputCaliSpec kCalibration226 = {
    kInputs226, kCalibrated226, kLongCodes,
    L"1. Configure input range of the analog input channel to be calibrated.\r\n"
    L"2. Connect the specified resistance for gain calibration, NOT apply to offset calibration.\r\n"};

constexpr InputCaliSpec kCalibration238 = {
    kInputs238, kCalibrated238, kWordCodes,
    L"1. Configure input range of the analog input channel to be calibrated.\r\n"
    L"2. Input an DC voltage or current within the range as specified in the following data:\r\n"
    L"+/- 10V : Offset calibration(-0.001V ~ +0.001V or short positive and negative terminal together) "
    L"Gain calibration(+9.999V ~ +10.001V)\r\n"
    L"+/- 20mA: Offset calibration(-0.002mA ~ +0.002mA or remove connections on positive and negative terminal) "
    L"Gain calibration(+19.998mA ~ +20.002mA)\r\n"};

constexpr InputCaliSpec kCalibration253 = {
    kInputs253, kCalibrated253, kWordCodes,
    L"1. Configure input range of the analog input channel to be calibrated.\r\n"
    L"2. Input an DC voltage or current within the range as specified in the following data:\r\n"
    L"+/- 5V differential: Offset calibration(-0.0005V ~ +0.0005V) Gain calibration(+4.4995V ~ +4.5005V)\r\n"
    L"+/- 10V differential: Offset calibration(-0.001V ~ +0.001V) Gain calibration(+8.999V ~ +9.001V)\r\n"
    L"+/- 12.5V differential: Offset calibration(-0.00125V ~ +0.00125V) Gain calibration(+11.24875V ~ +11.25125V)\r\n"
    L"+/- 20V differential: Offset calibration(-0.002V ~ +0.002V) Gain calibration(+17.998V ~ +18.002V)\r\n"
    L"+/- 20mA differential: Offset calibration(-0.002mA ~ +0.002mA) Gain calibration(+17.998mA ~ +18.002mA)\r\n"};
// clang-format on

CaliTree inputTree(const InputCaliSpec& spec)
{
    CaliSolution solution = {1, kAutomaticInputs, texts::kInputsAutomatic, spec.instruction};
    for (uint32_t index = 0; index < spec.ranges.size(); index++) {
        const CalibratedRange& row = spec.ranges[index];
        const VRG_INFO& range =
            *std::ranges::find(spec.inputs.ranges, uint32_t(row.range), &VRG_INFO::VrgType);
        for (uint32_t channel = 0; channel < spec.inputs.channels; channel++) {
            for (const CaliKind kind : kOffsetAndGain) {
                const uint32_t point = uint32_t(kind);
                const CaliSubject subject = {
                    .id = index << 12 | channel << 8 | point * kGainBit | 1,
                    .description = kSubjects[point],
                    .place = {channel, &range, kind},
                    .trims = {2 * channel + point},
                    .limits = spec.limits,
                };
                solution.sections.push_back(sectionOf(subject.id, row, subject));
            }
        }
    }
    return treeOf(solution, spec.limits);
}

CaliTree bridgeTree()
{
    constexpr CodeLimits kLimits = {0, 0xFFFFFFFF};
    CaliSolution solution = {1, kManualInputs, L"Analog Input calibration", kBridgeInstruction};
    for (uint32_t channel = 0; channel < kInputs268.channels; channel++) {
        for (uint32_t half = 0; half < std::size(kExcitations); half++) {
            for (const CaliKind kind : kOffsetAndGain) {
                const uint32_t id = channel << 10 | half << 9 | uint32_t(kind) << 8 | 1;
                const CaliSubject subject = {
                    .id = 1 << 16 | id,
                    .description = L"Calibration",
                    .place = {.channel = channel, .kind = kind, .item = half},
                    .trims = {bridgeRegister(channel, kind == CaliKind::Gain ? GainCode : OffsetCode)},
                    .limits = kLimits,
                };
                solution.sections.push_back(sectionOf(id, kExcitations[half], subject));
            }
        }
    }
    return treeOf(solution, kLimits);
}

// The data sheet of all types of module. Everything that the library and the plug-in do with a module follows
// from its row; what a row does not name, the module does not have.
#ifndef LUMO_MODULE_TABLE_H
#define LUMO_MODULE_TABLE_H

#include <algorithm>
#include <initializer_list>
#include <iterator>

#include "lumo300.h"
#include "product_id.h"

namespace lumo {

// Digital lines in a process image: line k is the bit `firstBit + k * step`.
struct Lines {
    uint32_t count = 0;
    uint32_t imageSize = 0;
    uint32_t firstBit = 0;
    uint32_t step = 1;

    constexpr uint32_t bitOf(uint32_t line) const { return firstBit + line * step; }
    constexpr uint32_t ports() const { return (count + 7) / 8; }
};

// An analog channel's record in a process image, by its size. Both hold the burn-out flag in bit 0 and the
// code at byte 2; the long one also a scaled integer at byte 6.
enum AnalogRecord : uint32_t { kNoRecord = 0, kShortRecord = 4, kLongRecord = 10 };

struct SamplingRates {
    uint8_t subIndex = 0; // of the module's object
    uint32_t high = 0;    // in Hz; the other one is 10
};

enum Download : uint32_t { kMcuFirmware = 1, kEepromImage = 2, kEncoderFirmware = 4 };

enum Trait : uint32_t {
    kOddMeansOn = 1 << 0,       // an output goes on for any odd value, not for 1 alone
    kAnalogOutputs = 1 << 1,    // its analog channels are outputs
    kReadsScaled = 1 << 2,      // samples are taken from its scaled integers
    kFinerByVersion = 1 << 3,   // newer firmware scales temperatures by 100 in place of 10
    kTellsFixedRanges = 1 << 4, // its ranges can be asked for, though they are no setting
    kWatchdogTime = 1 << 5,     // can be read and set
    kEncoderVersion = 1 << 6,   // can be read
    kNeedsNoRestart = 1 << 7,   // after a download
};

struct LumoModule {
    // Digital modules are recognised by the slave's product code.
    std::initializer_list<uint32_t> productCodes = {};
    const LumoModule* older = nullptr; // the same product with another image and a code of its own
    Lines inputs = {};
    Lines outputs = {};
    uint32_t filteredInputs = 0;
    uint32_t safeOutputs = 0;

    uint32_t analogChannels = 0;
    AnalogRecord record = kNoRecord;
    uint32_t floatsAt = 0;                              // in place of records: a float for each channel
    std::initializer_list<uint16_t> defaultRanges = {}; // the last one stands for all further channels
    std::initializer_list<uint16_t> ranges = {};        // that can be set
    SamplingRates rates = {};
    uint32_t burnOutChannels = 0;

    uint32_t upDownCounters = 0;
    uint32_t absoluteEncoders = 0;

    uint32_t downloads = 0;
    uint32_t traits = 0;

    constexpr bool has(Trait trait) const { return (traits & trait) != 0; }

    constexpr uint16_t defaultRange(uint32_t channel) const
    {
        return defaultRanges.begin()[std::min<size_t>(channel, defaultRanges.size() - 1)];
    }

    constexpr LumoModule with(uint32_t moreTraits) const
    {
        LumoModule twin = *this;
        twin.traits |= moreTraits;
        return twin;
    }
};

inline constexpr uint32_t kMostPorts = 2;
inline constexpr uint32_t kMostSafeOutputs = 4;
inline constexpr uint32_t kMostAnalogChannels = 6;
inline constexpr uint32_t kMostCounters = 2;

// ---------------------------------------------------------------------------------------------
// Digital modules

inline constexpr LumoModule kLumo362V1 = {
    .productCodes = {PID_BRIX362_V1},
    .inputs = {.count = 8, .imageSize = 16, .step = 16},
};

inline constexpr LumoModule kLumo362 = {
    .productCodes = {PID_BRIX362, PID_LUMO362},
    .older = &kLumo362V1,
    .inputs = {.count = 8, .imageSize = 1},
    .downloads = kEepromImage,
};

inline constexpr LumoModule kLumo369 = {
    .productCodes = {PID_BRIX369, PID_LUMO369},
    .inputs = {.count = 16, .imageSize = 2},
    .downloads = kEepromImage,
};

inline constexpr LumoModule kLumo373V1 = {
    .productCodes = {PID_LUMO373_V1},
    .outputs = {.count = 8, .imageSize = 16, .firstBit = 15, .step = 16},
    .traits = kOddMeansOn,
};

inline constexpr LumoModule kLumo373 = {
    .productCodes = {PID_BRIX373, PID_LUMO373},
    .older = &kLumo373V1,
    .outputs = {.count = 8, .imageSize = 1},
    .downloads = kEepromImage,
};

inline constexpr LumoModule kLumo385 = {
    .productCodes = {PID_BRIX385, PID_LUMO385},
    .outputs = {.count = 16, .imageSize = 2},
    .downloads = kEepromImage,
};

inline constexpr LumoModule kLumo391 = {
    .productCodes = {PID_LUMO391},
    .inputs = {.count = 2, .imageSize = 1},
    .outputs = {.count = 4, .imageSize = 1},
    .filteredInputs = 2,
    .safeOutputs = 4,
    .downloads = kMcuFirmware | kEepromImage,
    .traits = kWatchdogTime,
};

// ---------------------------------------------------------------------------------------------
// Analog modules

// Resistance thermometers
inline constexpr LumoModule kLumo322 = {
    .analogChannels = 4,
    .record = kLongRecord,
    .defaultRanges = {LUMO300_Pt100_0To200},
    .ranges = {LUMO300_Balcon500_Neg30To120, LUMO300_Ni518_Neg80To100, LUMO300_Ni518_0To100,
               LUMO300_Pt100_Neg200To200, LUMO300_Pt100_Neg50To150, LUMO300_Pt100_0To100,
               LUMO300_Pt100_0To200, LUMO300_Pt100_0To400, LUMO300_Pt1000_Neg40To160},
    .rates = {.subIndex = 17, .high = 400},
    .burnOutChannels = 4,
    .downloads = kMcuFirmware,
};

inline constexpr LumoModule kLumo334 = {
    .analogChannels = 6,
    .record = kShortRecord,
    .defaultRanges = {LUMO300_V_Neg10To10},
    .ranges = {LUMO300_mV_Neg150To150, LUMO300_mV_Neg500To500, LUMO300_mV_0To150, LUMO300_mV_0To500,
               LUMO300_V_Neg1To1, LUMO300_V_Neg5To5, LUMO300_V_Neg10To10, LUMO300_V_0To1, LUMO300_V_0To5,
               LUMO300_V_0To10},
    .rates = {.subIndex = 1, .high = 600},
    .downloads = kMcuFirmware,
};

inline constexpr LumoModule kLumo334C = {
    .analogChannels = 6,
    .record = kShortRecord,
    .defaultRanges = {LUMO300_mA_4To20},
    .ranges = {LUMO300_mA_4To20, LUMO300_mA_Neg20To20, LUMO300_mA_0To20},
    .rates = {.subIndex = 17, .high = 600},
    .burnOutChannels = 6,
    .downloads = kMcuFirmware,
};

inline constexpr LumoModule kLumo334V = {
    .analogChannels = 6,
    .record = kShortRecord,
    .defaultRanges = {LUMO300_V_Neg10To10},
    .ranges = {LUMO300_mV_Neg150To150, LUMO300_mV_Neg500To500, LUMO300_V_Neg1To1, LUMO300_V_Neg5To5,
               LUMO300_V_Neg10To10},
    .rates = {.subIndex = 17, .high = 600},
    .downloads = kMcuFirmware,
};

inline constexpr LumoModule kLumo334H = {
    .analogChannels = 4,
    .record = kShortRecord,
    .defaultRanges = {LUMO300_V_Neg10To10},
    .ranges = {LUMO300_V_Neg10To10, LUMO300_V_0To10, LUMO300_mA_0To20},
    .downloads = kMcuFirmware | kEepromImage,
};

// Thermocouples
inline constexpr LumoModule kBrix341 = {
    .analogChannels = 6,
    .record = kLongRecord,
    .defaultRanges = {LUMO300_V_Neg1To1},
    .ranges = {LUMO300_mV_Neg50To50, LUMO300_mV_Neg100To100, LUMO300_mV_Neg500To500, LUMO300_V_Neg1To1,
               LUMO300_V_Neg2AndHalfTo2AndHalf, LUMO300_Jtype_0To760C, LUMO300_Ktype_0To1370C,
               LUMO300_Ttype_Neg100To400C, LUMO300_Etype_0To1000C, LUMO300_Rtype_500To1750C,
               LUMO300_Stype_500To1750C, LUMO300_Btype_500To1800C, LUMO300_Ntype_Neg270To1300C},
    .rates = {.subIndex = 17, .high = 600},
    .burnOutChannels = 6,
    .downloads = kMcuFirmware,
    .traits = kReadsScaled,
};
inline constexpr LumoModule kLumo341 = kBrix341.with(kFinerByVersion | kNeedsNoRestart);

inline constexpr LumoModule kBrix356 = {
    .analogChannels = 4,
    .record = kShortRecord,
    .defaultRanges = {LUMO300_mA_4To20},
    .ranges = {LUMO300_V_Neg5To5, LUMO300_V_Neg10To10, LUMO300_V_0To5, LUMO300_V_0To10, LUMO300_mA_4To20,
               LUMO300_mA_0To20},
    .downloads = kMcuFirmware,
    .traits = kAnalogOutputs,
};
inline constexpr LumoModule kLumo356 = kBrix356.with(kWatchdogTime);

// These two measure two voltages and a current.
inline constexpr LumoModule kLumo308 = {
    .analogChannels = 3,
    .floatsAt = 12,
    .defaultRanges = {LUMO300_V_0To30, LUMO300_V_0To30, LUMO300_A_0To3},
    .downloads = kMcuFirmware | kEepromImage,
};

inline constexpr LumoModule kLumo317 = {
    .productCodes = {PID_BRIX317, PID_LUMO317},
    .inputs = {.count = 4, .imageSize = 32, .firstBit = 80, .step = 16},
    .analogChannels = 3,
    .floatsAt = 20,
    .defaultRanges = {LUMO300_V_0To30, LUMO300_V_0To30, LUMO300_A_0To3},
    .downloads = kMcuFirmware | kEepromImage,
    .traits = kTellsFixedRanges,
};

// ---------------------------------------------------------------------------------------------
// Counter modules

inline constexpr LumoModule kBrix312 = {.upDownCounters = 2, .downloads = kMcuFirmware | kEncoderFirmware};
inline constexpr LumoModule kLumo312 = kBrix312.with(kEncoderVersion);

inline constexpr LumoModule kLumo327 = {.absoluteEncoders = 1, .downloads = kMcuFirmware | kEncoderFirmware};

// ---------------------------------------------------------------------------------------------
// Products

inline constexpr LumoModule kNoModule = {};

struct Product {
    uint32_t id;
    const LumoModule& module;
};

// clang-format off
inline constexpr Product kProducts[] = {
    {ProductBrix362,   kLumo362},  {ProductLumo362,   kLumo362},
    {ProductBrix373,   kLumo373},  {ProductLumo373,   kLumo373},
    {ProductBrix373SO, kLumo373},  {ProductLumo373SO, kLumo373},
    {ProductBrix322,   kLumo322},  {ProductLumo322,   kLumo322},
    {ProductBrix334,   kLumo334},  {ProductLumo334,   kLumo334},
    {ProductBrix341,   kBrix341},  {ProductLumo341,   kLumo341},
    {ProductBrix356,   kBrix356},  {ProductLumo356,   kLumo356},
    {ProductBrix312,   kBrix312},  {ProductLumo312,   kLumo312},
    {ProductBrix308,   kLumo308},  {ProductLumo308,   kLumo308},
    {ProductBrix317,   kLumo317},  {ProductLumo317,   kLumo317},
    {ProductBrix369,   kLumo369},  {ProductLumo369,   kLumo369},
    {ProductBrix385,   kLumo385},  {ProductLumo385,   kLumo385},
    {ProductBrix385SO, kLumo385},  {ProductLumo385SO, kLumo385},
    {ProductBrix334C,  kLumo334C}, {ProductLumo334C,  kLumo334C},
    {ProductBrix334V,  kLumo334V}, {ProductLumo334V,  kLumo334V},
                                   {ProductLumo334H,  kLumo334H},
                                   {ProductLumo327,   kLumo327},
                                   {ProductLumo391,   kLumo391},
};
// clang-format on

// `kNoModule` for a product that is not served.
inline const LumoModule& moduleOf(uint32_t product)
{
    const Product* const found = std::ranges::find(kProducts, product, &Product::id);
    return found == std::end(kProducts) ? kNoModule : found->module;
}

} // namespace lumo

#endif

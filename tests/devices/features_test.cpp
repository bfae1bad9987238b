// The configuration database tells programs what they may set, and the drivers decide what they take. Both
// must say the same, on every product. Another setting, or another kind of module, is a row of `kRows`.
// Counters, whose features differ from one counter to the next, are checked in tests/counters.
#include <set>

#include <gtest/gtest.h>

#include "sim/kernel.h"
#include "tests/support/plug_in.h"
#include "xdev/prop_access.h"

namespace {

// What a feature says of its setting. A setting that each channel has gets the same value for all.
enum Shape {
    Choices, // a list: these values are taken, and no others
    Range,   // of real numbers: those beyond it are not taken as they stand
    Counts,  // a range of whole numbers, both ends of which are taken
    Highest, // a real number that is taken
};

struct Row {
    ModuleType module;
    PropertyId feature;
    PropertyId setting;
    Shape shape;
};

// clang-format off
constexpr Row kRows[] = {
    {DaqAi, CFG_FeatureVrgTypes,                   CFG_VrgTypeOfChannels,                Choices},
    {DaqAi, CFG_FeatureConnectionTypes,            CFG_ConnectionTypeOfChannels,         Choices},
    {DaqAi, CFG_FeatureCouplingTypes,              CFG_CouplingTypeOfChannels,           Choices},
    {DaqAi, CFG_FeatureImpedanceTypes,             CFG_ImpedanceTypeOfChannels,          Choices},
    {DaqAi, CFG_FeatureIepeTypes,                  CFG_IepeTypeOfChannels,               Choices},
    {DaqAi, CFG_FeatureFilterTypes,                CFG_FilterTypeOfChannels,             Choices},
    {DaqAi, CFG_FeatureFilterCutoffFreqRange,      CFG_FilterCutoffFreqOfChannels,       Range},
    {DaqAi, CFG_FeatureBurnDetectedReturnTypes,    CFG_BurnDetectedReturnTypeOfChannels, Choices},
    {DaqAi, CFG_FeatureConvertClockSources,        CFG_ConvertClockSource,               Choices},
    {DaqAi, CFG_FeatureConvertClockRateRange,      CFG_ConvertClockRatePerChannel,       Range},
    {DaqAi, CFG_FeatureScanClockSources,           CFG_ScanClockSource,                  Choices},
    {DaqAi, CFG_FeatureScanClockRateRange,         CFG_ScanClockRate,                    Range},
    {DaqAi, CFG_FeatureTriggerSources,             CFG_TriggerSource,                    Choices},
    {DaqAi, CFG_FeatureTriggerActions,             CFG_TriggerAction,                    Choices},
    {DaqAi, CFG_FeatureTriggerDelayCountRange,     CFG_TriggerDelayCount,                Counts},
    {DaqAi, CFG_FeatureTriggerHysteresisIndexMax,  CFG_TriggerHysteresisIndex,           Highest},
    {DaqAi, CFG_FeatureTriggerFilterTypes,         CFG_TriggerFilterType,                Choices},
    {DaqAi, CFG_FeatureTrigger1Sources,            CFG_Trigger1Source,                   Choices},
    {DaqAi, CFG_FeatureTrigger1Actions,            CFG_Trigger1Action,                   Choices},
    {DaqAi, CFG_FeatureTrigger1DelayCountRange,    CFG_Trigger1DelayCount,               Counts},
    {DaqAi, CFG_FeatureTrigger1HysteresisIndexMax, CFG_Trigger1HysteresisIndex,          Highest},
    {DaqAi, CFG_FeatureTrigger2Sources,            CFG_Trigger2Source,                   Choices},
    {DaqAi, CFG_FeatureTrigger2Actions,            CFG_Trigger2Action,                   Choices},
    {DaqAi, CFG_FeatureTrigger3Sources,            CFG_Trigger3Source,                   Choices},
    {DaqAi, CFG_FeatureTrigger3Actions,            CFG_Trigger3Action,                   Choices},

    {DaqAo, CFG_FeatureVrgTypes,                   CFG_VrgTypeOfChannels,                Choices},
    {DaqAo, CFG_FeatureConvertClockSources,        CFG_ConvertClockSource,               Choices},
    {DaqAo, CFG_FeatureConvertClockRateRange,      CFG_ConvertClockRatePerChannel,       Range},
    {DaqAo, CFG_FeatureTriggerSources,             CFG_TriggerSource,                    Choices},
    {DaqAo, CFG_FeatureTriggerActions,             CFG_TriggerAction,                    Choices},
    {DaqAo, CFG_FeatureTrigger1Sources,            CFG_Trigger1Source,                   Choices},
    {DaqAo, CFG_FeatureTrigger1Actions,            CFG_Trigger1Action,                   Choices},

    {DaqDio, CFG_FeatureDiConvertClockSources,      CFG_DiConvertClockSource,      Choices},
    {DaqDio, CFG_FeatureDiConvertClockRateRange,    CFG_DiConvertClockRatePerPort, Range},
    {DaqDio, CFG_FeatureDiTriggerSources,           CFG_DiTriggerSource,           Choices},
    {DaqDio, CFG_FeatureDiTriggerActions,           CFG_DiTriggerAction,           Choices},
    {DaqDio, CFG_FeatureDiTriggerDelayCountRange,   CFG_DiTriggerDelayCount,       Counts},
    {DaqDio, CFG_FeatureDiTrigger1Sources,          CFG_DiTrigger1Source,          Choices},
    {DaqDio, CFG_FeatureDiTrigger1Actions,          CFG_DiTrigger1Action,          Choices},
    {DaqDio, CFG_FeatureDiTrigger1DelayCountRange,  CFG_DiTrigger1DelayCount,      Counts},

    {DaqDio, CFG_FeatureDoConvertClockSources,      CFG_DoConvertClockSource,      Choices},
    {DaqDio, CFG_FeatureDoConvertClockRateRange,    CFG_DoConvertClockRatePerPort, Range},
    {DaqDio, CFG_FeatureDoTriggerSources,           CFG_DoTriggerSource,           Choices},
    {DaqDio, CFG_FeatureDoTriggerActions,           CFG_DoTriggerAction,           Choices},
    {DaqDio, CFG_FeatureDoTriggerDelayCountRange,   CFG_DoTriggerDelayCount,       Counts},
    {DaqDio, CFG_FeatureDoTrigger1Sources,          CFG_DoTrigger1Source,          Choices},
    {DaqDio, CFG_FeatureDoTrigger1Actions,          CFG_DoTrigger1Action,          Choices},
    {DaqDio, CFG_FeatureDoTrigger1DelayCountRange,  CFG_DoTrigger1DelayCount,      Counts},
};
// clang-format on

// Drivers that take more than is offered, on purpose.
constexpr struct {
    uint32_t product;
    ModuleType module;
    PropertyId setting;
} kTakesMore[] = {
    {ProductKX621L, DaqAi, CFG_TriggerSource}, // the channels of the larger card
    {ProductKX621L, DaqAi, CFG_Trigger1Source},
    {ProductKODA268, DaqAi, CFG_VrgTypeOfChannels}, // it ignores them
};

// Above every signal. Larger values are tried where they are offered.
constexpr uint32_t kValuesTried = 900;

// Through the gate, which supplies what the database leaves out. Empty when the module has no such property.
template <class Element>
std::vector<Element> read(DaqModule& module, PropertyId id)
{
    std::vector<Element> elements(256);
    auto size = uint32_t(elements.size() * sizeof(Element));
    const bool known = PropReadHelper(module, id, size, elements.data(), OpGet) == Success;
    elements.resize(known ? size / sizeof(Element) : 0);
    return elements;
}

class Setting {
public:
    Setting(DaqModule& module, const Row& row)
        : m_module(module)
        , m_row(row)
    {
        if (module.PropAccess(row.setting, m_size, nullptr, OpGet) != Success) {
            m_size = 0;
        }
    }

    void check(bool takesMore) const
    {
        if (m_row.shape == Choices) {
            checkChoices(takesMore);
        } else if (m_row.shape == Highest) {
            checkHighest();
        } else {
            checkRange(takesMore);
        }
    }

private:
    template <class Value>
    ErrorCode write(Value value) const
    {
        std::vector<Value> values(std::max<size_t>(1, m_size / sizeof value), value);
        auto size = uint32_t(values.size() * sizeof value);
        return m_module.PropAccess(m_row.setting, size, values.data(), 0);
    }

    static bool isFixed(ErrorCode written)
    {
        return written == ErrorPropNotSpted || written == ErrorPropReadOnly;
    }

    void checkChoices(bool takesMore) const
    {
        const auto listed = read<uint32_t>(m_module, m_row.feature);
        const std::set offered(listed.begin(), listed.end());
        if (isFixed(write(0u))) { // then there is one choice at most, and that is in force
            const auto values = read<uint32_t>(m_module, m_row.setting);
            EXPECT_TRUE(offered.empty() || offered == std::set(values.begin(), values.end()));
            return;
        }
        for (uint32_t value : offered) {
            EXPECT_EQ(write(value), Success) << value << " is offered";
        }
        for (uint32_t value = 0; value < kValuesTried && !takesMore; value++) {
            EXPECT_TRUE(offered.contains(value) || write(value) != Success) << value << " is not offered";
        }
        if (!offered.empty()) {
            write(*offered.begin()); // the card's own clock, whose rates are offered
        }
    }

    void checkRange(bool takesMore) const
    {
        constexpr double kInside = 1 + 1e-6; // some cards warn at the very ends
        constexpr double kOutside = 1.01;
        const auto offered = read<MathInterval>(m_module, m_row.feature);
        if (offered.empty()) {
            EXPECT_TRUE(isFixed(write(1.0))) << "no range is offered";
            return;
        }
        const double low = offered[0].Min;
        const double high = offered[0].Max;
        if (m_row.shape == Counts) {
            EXPECT_EQ(write(uint32_t(low)), Success);
            EXPECT_EQ(write(uint32_t(high)), Success);
            return;
        }
        EXPECT_EQ(write(low * kInside), Success) << "from " << low;
        EXPECT_EQ(write(high / kInside), Success) << "up to " << high;
        EXPECT_TRUE(takesMore || write(low / kOutside) != Success) << "below " << low;
        EXPECT_TRUE(takesMore || write(high * kOutside) != Success) << "above " << high;
    }

    void checkHighest() const
    {
        const auto offered = read<double>(m_module, m_row.feature);
        const bool isOffered = !offered.empty() && offered[0] != 0;
        EXPECT_EQ(write(isOffered ? offered[0] : 0), isOffered ? Success : ErrorPropNotSpted);
    }

    DaqModule& m_module;
    const Row& m_row;
    uint32_t m_size = 0; // of the setting's value
};

template <class Check>
void forEachProduct(Check check)
{
    for (const sim::Family* family : sim::families()) {
        sim::Kernel kernel;
        for (const sim::Product& product : family->products) {
            SCOPED_TRACE(std::string(product.name) + " " + std::to_string(product.id));
            const OpenDevice device(kernel.plugIn(product.id));
            ASSERT_EQ(device.result, Success);
            check(device, product.id);
        }
    }
}

TEST(Features, OfferWhatTheDriversTake)
{
    forEachProduct([](const OpenDevice& device, uint32_t product) {
        for (const Row& row : kRows) {
            SCOPED_TRACE("module " + std::to_string(row.module) + ", property " +
                         std::to_string(row.setting));
            DaqModule* module = nullptr;
            if (device->GetModule(row.module, 0, module) == Success) {
                Setting(*module, row).check(std::ranges::any_of(kTakesMore, [&](const auto& each) {
                    return each.product == product && each.module == row.module &&
                           each.setting == row.setting;
                }));
            }
        }
    });
}

// Controls count a trigger's delay by it.
TEST(Features, TellWhetherInputsAreSampledTogether)
{
    forEachProduct([](const OpenDevice& device, uint32_t) {
        DaqAiModule* const inputs = device.module<DaqAiModule>();
        if (!inputs) {
            return;
        }
        const auto highestRate = [&](uint32_t channels) {
            const double tooHigh = 1e12;
            PropWriteHelper(*inputs, CFG_ScanChannelCount, sizeof channels, &channels, 0);
            PropWriteHelper(*inputs, CFG_ConvertClockRatePerChannel, sizeof tooHigh, &tooHigh, 0);
            return read<double>(*inputs, CFG_ConvertClockRatePerChannel).at(0);
        };
        const bool interleaves =
            !read<double>(*inputs, CFG_BaseClockRate).empty(); // its converters, for more
        const bool together = interleaves || highestRate(2) == highestRate(1);
        EXPECT_EQ(read<SamplingMethod>(*inputs, CFG_FeatureChannelScanMethod).at(0),
                  together ? SamplingTogether : SamplingInTurn);
    });
}

TEST(Features, LetAScanHaveAnyChannels)
{
    forEachProduct([](const OpenDevice& device, uint32_t) {
        for (const ModuleType type : {DaqAi, DaqAo}) {
            DaqModule* module = nullptr;
            if (device->GetModule(type, 0, module) == Success &&
                !read<SignalDrop>(*module, CFG_FeatureConvertClockSources).empty()) {
                EXPECT_EQ(read<uint32_t>(*module, CFG_FeatureScanChannelStartBase).at(0), 1u) << type;
                EXPECT_EQ(read<uint32_t>(*module, CFG_FeatureScanChannelCountBase).at(0), 1u) << type;
            }
        }
    });
}

TEST(Features, TellWhichInputsTakeSeveralRecords)
{
    constexpr std::pair<ModuleType, PropertyId> kCycles[] = {{DaqAi, CFG_RecordCycles},
                                                             {DaqDio, CFG_DiPortCycles}};
    forEachProduct([&](const OpenDevice& device, uint32_t) {
        for (const auto& [type, cycles] : kCycles) {
            DaqModule* module = nullptr;
            if (device->GetModule(type, 0, module) == Success) {
                const uint32_t several = 2;
                const bool taken = PropWriteHelper(*module, cycles, sizeof several, &several) == Success;
                const auto told = read<uint32_t>(*module, CFG_FeatureRetriggerable);
                EXPECT_EQ(!told.empty() && told[0] != 0, taken) << type;
            }
        }
    });
}

} // namespace

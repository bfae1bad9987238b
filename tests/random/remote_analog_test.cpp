// Remote analog channels: programs use them and change their ranges, while the master refuses requests and
// the module goes and comes back.
#include "tests/random/remote_bench.h"

namespace {

using sim::ethercat::AnalogInputs;
using sim::ethercat::AnalogOutputs;
using sim::ethercat::Product;

// In the unit of samples, which is volts also for the ranges that are named in millivolts.
MathInterval limitsOf(ValueRange range)
{
    int32_t unit = 0;
    MathInterval limits = {};
    EXPECT_EQ(QueryVrgInfoDB(range, &unit, &limits, 0, nullptr), Success);
    const double scale = unit == UnitMillivolt ? 0.001 : 1;
    return {limits.Type, limits.Min * scale, limits.Max * scale};
}

class Channels : protected RemoteBench {
protected:
    using RemoteBench::RemoteBench;

    int32_t anyChannel() { return m_run.number(0, int32_t(m_inForce.size()) - 1); }
    double anyValue(size_t channel)
    {
        const MathInterval limits = limitsOf(m_inForce[channel]);
        return limits.Min + (limits.Max - limits.Min) * m_run.number(0, 100) / 100;
    }
    double tolerance(size_t channel, double part) const
    {
        const MathInterval limits = limitsOf(m_inForce[channel]);
        return (limits.Max - limits.Min) * part;
    }

    // Another process gives a channel the range of its neighbour.
    size_t copyRange()
    {
        constexpr uint8_t kRangeCode = 17; // a sub-index
        const auto from = uint32_t(anyChannel());
        const auto to = uint32_t((from + 1) % m_inForce.size());
        m_module.setEntry(channelObject(to), kRangeCode, m_module.entry(channelObject(from), kRangeCode));
        m_inForce[to] = m_inForce[from];
        return to;
    }

    std::vector<ValueRange> m_ranges;
    std::vector<ValueRange> m_inForce;
};

class Inputs : Channels {
public:
    Inputs(const Product& product, RandomRun& run)
        : Channels(product, run)
    {
        DaqCtrlBaseImpl* const first = m_programs.controls[0];
        m_ranges = takeList<ValueRange>(TAiFeatures_getValueRanges(TAiCtrlBase_getFeatures(first)));
        for (int32_t channel = 0; channel < TAiCtrlBase_getChannelCount(first); channel++) {
            m_inForce.push_back(TAiChannel_getValueRange(object(first, channel)));
        }
    }

    std::vector<Step> steps()
    {
        return {
            {"read", 10, [this] { read(); }},
            {"range", 5, [this] { changeRange(); }},
            {"elsewhere", 2, [this] { changeElsewhere(m_programs, [this] { copyRange(); }); }},
        };
    }

private:
    static AiChannelImpl* object(DaqCtrlBaseImpl* control, int32_t channel)
    {
        return itemOf<AiChannelImpl>(TAiCtrlBase_getChannels(control), channel);
    }

    // Each channel has another value, within its range.
    void read()
    {
        std::vector<double> applied;
        for (size_t channel = 0; channel < m_inForce.size(); channel++) {
            applied.push_back(anyValue(channel));
            m_module.as<AnalogInputs>().connect(uint32_t(channel), sim::constant(applied.back()));
        }
        DaqCtrlBaseImpl* const control = m_programs.any(m_run);
        std::vector<double> values(applied.size());
        insist([&] {
            return TInstantAiCtrl_ReadAny(control, 0, int32_t(values.size()), nullptr, values.data());
        });
        for (size_t channel = 0; channel < values.size(); channel++) {
            EXPECT_NEAR(values[channel], applied[channel], tolerance(channel, 1e-4)) << "channel " << channel;
            EXPECT_EQ(TAiChannel_getValueRange(object(control, int32_t(channel))), m_inForce[channel]);
        }
    }

    void changeRange()
    {
        const int32_t channel = anyChannel();
        const ValueRange range = m_run.oneOf(m_ranges);
        m_run.note("channel " + std::to_string(channel) + " to " + std::to_string(range));
        AiChannelImpl* const changed = object(m_programs.writer(m_run), channel);
        insist([&] { return TAiChannel_setValueRange(changed, range); });
        m_inForce[size_t(channel)] = range;
    }

    const Programs m_programs{CtrlInstantAi, m_module};
};

// What is written stays until the channel's range changes; then it rests at 0, or at the nearest to it.
class Outputs : Channels {
public:
    Outputs(const Product& product, RandomRun& run)
        : Channels(product, run)
    {
        DaqCtrlBaseImpl* const first = m_programs.controls[0];
        m_ranges = takeList<ValueRange>(TAoFeatures_getValueRanges(TAoCtrlBase_getFeatures(first)));
        for (int32_t channel = 0; channel < TAoCtrlBase_getChannelCount(first); channel++) {
            m_inForce.push_back(TAoChannel_getValueRange(object(first, channel)));
        }
        m_values.resize(m_inForce.size());
        write(0, int32_t(m_values.size()));
    }

    std::vector<Step> steps()
    {
        return {
            {"write", 10, [this] { writeSome(); }},
            {"range", 4, [this] { changeRange(); }},
            {"elsewhere", 1, [this] { changeRangeElsewhere(); }},
        };
    }

private:
    static AoChannelImpl* object(DaqCtrlBaseImpl* control, int32_t channel)
    {
        return itemOf<AoChannelImpl>(TAoCtrlBase_getChannels(control), channel);
    }

    void writeSome()
    {
        const int32_t start = anyChannel();
        write(start, m_run.number(1, int32_t(m_values.size()) - start));
    }

    void write(int32_t start, int32_t count)
    {
        for (int32_t channel = start; channel < start + count; channel++) {
            m_values[size_t(channel)] = anyValue(size_t(channel));
        }
        DaqCtrlBaseImpl* const control = m_programs.writer(m_run);
        insist([&] {
            return TInstantAoCtrl_WriteAny(control, start, count, nullptr, &m_values[size_t(start)]);
        });
        check();
    }

    void changeRange()
    {
        const auto channel = size_t(anyChannel());
        const ValueRange range = m_run.oneOf(m_ranges);
        m_run.note("channel " + std::to_string(channel) + " to " + std::to_string(range));
        AoChannelImpl* const changed = object(m_programs.writer(m_run), int32_t(channel));
        insist([&] { return TAoChannel_setValueRange(changed, range); });
        if (range != m_inForce[channel]) {
            const MathInterval limits = limitsOf(range);
            m_values[channel] = std::clamp(0.0, double(limits.Min), double(limits.Max));
        }
        m_inForce[channel] = range;
        check();
    }

    // What the output does then is up to the other process.
    void changeRangeElsewhere()
    {
        size_t changed = 0;
        changeElsewhere(m_programs, [&] { changed = copyRange(); });
        write(int32_t(changed), 1);
    }

    void check()
    {
        for (size_t channel = 0; channel < m_values.size(); channel++) {
            EXPECT_NEAR(m_module.as<AnalogOutputs>().value(uint32_t(channel)), m_values[channel],
                        tolerance(channel, 1e-3))
                << "channel " << channel;
        }
    }

    const Programs m_programs{CtrlInstantAo, m_module};
    std::vector<double> m_values;
};

struct RemoteInputs : testing::TestWithParam<Product> {};
INSTANTIATE_TEST_SUITE_P(, RemoteInputs, testing::ValuesIn(remoteProducts<AnalogInputs>()), nameOf);

TEST_P(RemoteInputs, ReadWhatIsAppliedInTheRangesThatWereSet)
{
    runRandomly<Inputs>(GetParam());
}

struct RemoteOutputs : testing::TestWithParam<Product> {};
INSTANTIATE_TEST_SUITE_P(, RemoteOutputs, testing::ValuesIn(remoteProducts<AnalogOutputs>()), nameOf);

TEST_P(RemoteOutputs, DriveWhatWasWrittenUntilTheRangeChanges)
{
    runRandomly<Outputs>(GetParam());
}

} // namespace

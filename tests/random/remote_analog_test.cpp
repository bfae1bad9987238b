// Remote analog channels: two controls use them and change their ranges, while the master refuses requests
// and the module goes and comes back.
#include "tests/ethercat/remote.h"
#include "tests/random/random_run.h"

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

struct Machine {
    ~Machine() { ECAT_Close(nullptr); } // after the controls, so that each run starts without a connection

    sim::Kernel kernel;
};

class Inputs {
public:
    Inputs(const Product& product, RandomRun& run)
        : m_run(run)
        , m_slave(m_machine.kernel.hangOnBus(product.id).as<AnalogInputs>())
        , m_ranges(takeList<ValueRange>(TAiFeatures_getValueRanges(TAiCtrlBase_getFeatures(m_controls[0]))))
    {
        for (int32_t channel = 0; channel < TAiCtrlBase_getChannelCount(m_controls[0]); channel++) {
            m_inForce.push_back(TAiChannel_getValueRange(object(m_controls[0], channel)));
        }
    }

    std::vector<Step> steps()
    {
        return {
            {"read", 10, [this] { read(); }},
            {"range", 5, [this] { changeRange(); }},
            {"refresh", 1, [this] { refresh(); }},
            {"absence", 1, [this] { leaveAndReturn(); }},
        };
    }

private:
    static AiChannelImpl* object(DaqCtrlBaseImpl* control, int32_t channel)
    {
        return itemOf<AiChannelImpl>(TAiCtrlBase_getChannels(control), channel);
    }
    int32_t anyChannel() { return m_run.number(0, int32_t(m_inForce.size()) - 1); }

    // Now and then the master refuses a kind of request meanwhile, and the program repeats the call.
    template <class Call>
    void insist(Call call)
    {
        constexpr uint32_t kRequests[] = {IOCTL_VXECAT_GET_INPUT_PROCESS_DATA, IOCTL_VXECAT_READ_OD_ENTRY,
                                          IOCTL_VXECAT_WRITE_OD_ENTRY};
        if (m_run.chance(20)) {
            const uint32_t request = m_run.oneOf(kRequests);
            m_run.note("(refused)");
            m_machine.kernel.master().refuse(request);
            call();
            m_machine.kernel.master().refuse(request, false);
        }
        EXPECT_EQ(call(), Success);
    }

    // Each channel has another value, within its range.
    void read()
    {
        const int32_t count = int32_t(m_inForce.size());
        std::vector<double> applied;
        std::vector<double> tolerances;
        for (int32_t channel = 0; channel < count; channel++) {
            const MathInterval limits = limitsOf(m_inForce[size_t(channel)]);
            const double span = limits.Max - limits.Min;
            applied.push_back(limits.Min + span * m_run.number(0, 100) / 100);
            tolerances.push_back(span * 1e-4);
            m_slave.connect(uint32_t(channel), sim::constant(applied.back()));
        }
        const Control& control = m_run.oneOf(m_controls);
        std::vector<double> values(applied.size());
        insist([&] { return TInstantAiCtrl_ReadAny(control, 0, count, nullptr, values.data()); });
        for (size_t channel = 0; channel < values.size(); channel++) {
            EXPECT_NEAR(values[channel], applied[channel], tolerances[channel]) << "channel " << channel;
            EXPECT_EQ(TAiChannel_getValueRange(object(control, int32_t(channel))), m_inForce[channel]);
        }
    }

    void changeRange()
    {
        const Control& control = m_run.oneOf(m_controls);
        const int32_t channel = anyChannel();
        const ValueRange range = m_run.oneOf(m_ranges);
        m_run.note("channel " + std::to_string(channel) + " to " + std::to_string(range));
        insist([&] { return TAiChannel_setValueRange(object(control, channel), range); });
        m_inForce[size_t(channel)] = range;
    }

    void refresh()
    {
        const Control& control = m_run.oneOf(m_controls);
        EXPECT_EQ(TDeviceCtrl_Refresh(TDaqCtrlBase_getDevice(control)), Success);
    }

    // As the guide asks of a program without a handler for the return.
    void leaveAndReturn()
    {
        m_slave.setStatus(SLAVE_WORKING_STATUS_REMOVED);
        double value = 0;
        EXPECT_NE(TInstantAiCtrl_ReadAny(m_run.oneOf(m_controls), anyChannel(), 1, nullptr, &value), Success);
        m_slave.setStatus(SLAVE_WORKING_STATUS_RUNNING);
        refresh();
    }

    RandomRun& m_run;
    Machine m_machine;
    AnalogInputs& m_slave;
    const Control m_controls[2] = {{CtrlInstantAi, m_slave}, {CtrlInstantAi, m_slave}};
    std::vector<ValueRange> m_ranges;
    std::vector<ValueRange> m_inForce;
};

// What is written stays until the channel's range changes; then it rests at 0, or at the nearest to it.
class Outputs {
public:
    Outputs(const Product& product, RandomRun& run)
        : m_run(run)
        , m_slave(m_machine.kernel.hangOnBus(product.id).as<AnalogOutputs>())
        , m_ranges(takeList<ValueRange>(TAoFeatures_getValueRanges(TAoCtrlBase_getFeatures(m_controls[0]))))
    {
        const int32_t count = TAoCtrlBase_getChannelCount(m_controls[0]);
        for (int32_t channel = 0; channel < count; channel++) {
            m_inForce.push_back(TAoChannel_getValueRange(object(m_controls[0], channel)));
        }
        m_values.resize(m_inForce.size());
        write(0, count);
    }

    std::vector<Step> steps()
    {
        return {
            {"write", 10, [this] { writeSome(); }},
            {"range", 4, [this] { changeRange(); }},
            {"refresh", 1, [this] { refresh(); }},
        };
    }

private:
    static AoChannelImpl* object(DaqCtrlBaseImpl* control, int32_t channel)
    {
        return itemOf<AoChannelImpl>(TAoCtrlBase_getChannels(control), channel);
    }

    void writeSome()
    {
        const int32_t start = m_run.number(0, int32_t(m_values.size()) - 1);
        write(start, m_run.number(1, int32_t(m_values.size()) - start));
    }

    void write(int32_t start, int32_t count)
    {
        for (int32_t channel = start; channel < start + count; channel++) {
            const MathInterval limits = limitsOf(m_inForce[size_t(channel)]);
            m_values[size_t(channel)] = limits.Min + (limits.Max - limits.Min) * m_run.number(0, 100) / 100;
        }
        EXPECT_EQ(
            TInstantAoCtrl_WriteAny(m_run.oneOf(m_controls), start, count, nullptr, &m_values[size_t(start)]),
            Success);
        check();
    }

    void changeRange()
    {
        const auto channel = size_t(m_run.number(0, int32_t(m_values.size()) - 1));
        const ValueRange range = m_run.oneOf(m_ranges);
        m_run.note("channel " + std::to_string(channel) + " to " + std::to_string(range));
        EXPECT_EQ(TAoChannel_setValueRange(object(m_run.oneOf(m_controls), int32_t(channel)), range),
                  Success);
        if (range != m_inForce[channel]) {
            const MathInterval limits = limitsOf(range);
            m_values[channel] = std::clamp(0.0, double(limits.Min), double(limits.Max));
        }
        m_inForce[channel] = range;
        check();
    }

    void refresh()
    {
        EXPECT_EQ(TDeviceCtrl_Refresh(TDaqCtrlBase_getDevice(m_run.oneOf(m_controls))), Success);
        check();
    }

    void check()
    {
        for (size_t channel = 0; channel < m_values.size(); channel++) {
            const MathInterval limits = limitsOf(m_inForce[channel]);
            EXPECT_NEAR(m_slave.value(uint32_t(channel)), m_values[channel], (limits.Max - limits.Min) * 1e-3)
                << "channel " << channel;
        }
    }

    RandomRun& m_run;
    Machine m_machine;
    AnalogOutputs& m_slave;
    const Control m_controls[2] = {{CtrlInstantAo, m_slave}, {CtrlInstantAo, m_slave}};
    std::vector<ValueRange> m_ranges;
    std::vector<ValueRange> m_inForce;
    std::vector<double> m_values;
};

template <class Kind>
std::vector<Product> productsThatAre()
{
    std::vector<Product> found;
    const sim::Clock clock;
    for (const Product& product : sim::ethercat::products()) {
        if (dynamic_cast<Kind*>(product.make({1, 0, product, clock}).get())) {
            found.push_back(product);
        }
    }
    return found;
}

std::string nameOf(const testing::TestParamInfo<Product>& test)
{
    std::string name = test.param.name;
    std::erase_if(name, [](char each) { return !isalnum(each); });
    return name + "_" + std::to_string(test.index);
}

struct RemoteInputs : testing::TestWithParam<Product> {};
INSTANTIATE_TEST_SUITE_P(, RemoteInputs, testing::ValuesIn(productsThatAre<AnalogInputs>()), nameOf);

TEST_P(RemoteInputs, ReadWhatIsAppliedInTheRangesThatWereSet)
{
    runRandomly<Inputs>(GetParam());
}

struct RemoteOutputs : testing::TestWithParam<Product> {};
INSTANTIATE_TEST_SUITE_P(, RemoteOutputs, testing::ValuesIn(productsThatAre<AnalogOutputs>()), nameOf);

TEST_P(RemoteOutputs, DriveWhatWasWrittenUntilTheRangeChanges)
{
    runRandomly<Outputs>(GetParam());
}

} // namespace

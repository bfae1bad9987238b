// Remote digital lines: programs read and write them, and set filters and safe states where a module has
// them, while the master refuses requests and the module goes and comes back.
#include "kvx_functions.h"
#include "tests/random/remote_bench.h"

namespace {

using sim::ethercat::DigitalLines;
using sim::ethercat::Product;

class Lines : RemoteBench {
public:
    Lines(const Product& product, RandomRun& run)
        : RemoteBench(product, run)
    {
    }

    std::vector<Step> steps()
    {
        const int32_t ifInputs = m_lines.model().inputs.lines != 0;
        const int32_t ifOutputs = m_lines.model().outputs.lines != 0;
        const int32_t ifGuarded = m_lines.model().guarded;
        return {
            {"lines", 10 * ifInputs, [this] { drive(); }},
            {"write", 5 * ifOutputs, [this] { write(); }},
            {"write a bit", 5 * ifOutputs, [this] { writeBit(); }},
            {"filter", 5 * ifGuarded, [this] { setFilter(); }},
            {"safe states", 5 * ifGuarded, [this] { setSafeStates(); }},
            {"silence", 5 * ifGuarded, [this] { fallSilent(); }},
            {"elsewhere", 2, [this] { changeElsewhere(); }},
        };
    }

private:
    // Bytes as controls have them.
    using Ports = std::array<uint8_t, 2>;
    static uint32_t wordOf(const Ports& ports) { return uint32_t(ports[0] | ports[1] << 8); }

    uint32_t anyLevels(uint32_t lines) { return uint32_t(m_run.number(0, (1 << lines) - 1)); }

    uint32_t read()
    {
        DaqCtrlBaseImpl* const control = m_inputs.any(m_run);
        Ports ports = {};
        insist([&] {
            return TInstantDiCtrl_ReadAny(control, 0, TDioCtrlBase_getPortCount(control), ports.data());
        });
        return wordOf(ports);
    }

    // A filter holds a change back, of lines that have stood for longer than any filter's time.
    void drive()
    {
        constexpr uint64_t kLongest = 4'000'000;
        m_kernel.advance(kLongest);
        const uint32_t before = m_applied;
        m_applied = anyLevels(m_lines.model().inputs.lines);
        m_lines.setInputs(m_applied);
        if (m_isFiltered) {
            const auto time = uint64_t(lround(m_filterTime * 1000));
            m_kernel.advance(time - 1);
            EXPECT_EQ(read(), before);
            m_kernel.advance(1);
        }
        EXPECT_EQ(read(), m_applied);
    }

    void write()
    {
        DaqCtrlBaseImpl* const control = m_outputs.writer(m_run);
        m_written = anyLevels(m_lines.model().outputs.lines);
        Ports ports = {uint8_t(m_written), uint8_t(m_written >> 8)};
        insist([&] {
            return TInstantDoCtrl_WriteAny(control, 0, TDioCtrlBase_getPortCount(control), ports.data());
        });
        checkOutputs();
    }

    void writeBit()
    {
        DaqCtrlBaseImpl* const control = m_outputs.writer(m_run);
        const int32_t line = m_run.number(0, int32_t(m_lines.model().outputs.lines) - 1);
        const bool isHigh = m_run.chance(50);
        insist([&] { return TInstantDoCtrl_WriteBit(control, line / 8, line % 8, isHigh); });
        m_written = (m_written & ~(1u << line)) | uint32_t(isHigh) << line;
        checkOutputs();
    }

    void checkOutputs()
    {
        DaqCtrlBaseImpl* const control = m_outputs.any(m_run);
        Ports ports = {};
        insist([&] {
            return TInstantDoCtrl_ReadAny(control, 0, TDioCtrlBase_getPortCount(control), ports.data());
        });
        EXPECT_EQ(wordOf(ports), m_written);
        EXPECT_EQ(m_lines.outputs(), m_written);
    }

    static NosFltChannelImpl* filterOf(DaqCtrlBaseImpl* control)
    {
        return itemOf<NosFltChannelImpl>(TInstantDiCtrl_getNoiseFilter(control), 0);
    }

    void setFilter()
    {
        DaqCtrlBaseImpl* const control = m_inputs.writer(m_run);
        if (m_run.chance(50)) {
            m_isFiltered = m_run.chance(50);
            insist([&] { return TNosFltChannel_setEnabled(filterOf(control), m_isFiltered); });
        } else {
            m_filterTime = 0.1 * (1 << m_run.number(0, 15));
            insist([&] { return TInstantDiCtrl_setNoiseFilterBlockTime(control, m_filterTime); });
        }
        checkFilter(m_inputs.any(m_run));
    }

    void checkFilter(DaqCtrlBaseImpl* control) const
    {
        EXPECT_EQ(TNosFltChannel_getEnabled(filterOf(control)), m_isFiltered);
        EXPECT_EQ(TInstantDiCtrl_getNoiseFilterBlockTime(control), m_filterTime);
    }

    static DaqModule& moduleOf(DaqCtrlBaseImpl* control)
    {
        return *static_cast<DaqModule*>(TDaqCtrlBase_getModule(control));
    }
    template <class Value>
    void setProperty(PropertyId id, Value value)
    {
        DaqModule& module = moduleOf(m_outputs.writer(m_run));
        insist([&] { return writeProperty(module, id, value); });
    }

    void setSafeStates()
    {
        switch (m_run.number(0, 2)) {
        case 0:
            m_feedInterval = m_run.number(1, 100);
            setProperty(CFG_DoReflectWdtFeedInterval, double(m_feedInterval));
            break;
        case 1:
            m_safeLevels = uint8_t(anyLevels(4));
            setProperty(CFG_DoReflectWdtLockValue, m_safeLevels);
            break;
        default:
            m_isSafe = m_run.chance(50);
            DaqModule& writer = moduleOf(m_outputs.writer(m_run));
            insist([&] { return (m_isSafe ? KvxDoReflectWdtLockStart : KvxDoReflectWdtLockStop)(&writer); });
        }
        DaqModule& module = moduleOf(m_outputs.any(m_run));
        EXPECT_EQ(readProperty<double>(module, CFG_DoReflectWdtFeedInterval), m_feedInterval);
        EXPECT_EQ(readProperty<uint8_t>(module, CFG_DoReflectWdtLockValue), m_safeLevels);
        EXPECT_THAT(readList<uint8_t>(module, CFG_DeviceWdtDoEnabled), testing::Each(m_isSafe));
    }

    // The outputs go to their safe states after the interval.
    void fallSilent()
    {
        m_module.setStatus(SLAVE_WORKING_STATUS_STOP);
        m_kernel.advance(uint64_t(m_feedInterval) * 1000 - 1);
        EXPECT_EQ(m_lines.outputs(), m_written);
        m_kernel.advance(1);
        EXPECT_EQ(m_lines.outputs(), m_isSafe ? m_safeLevels : m_written);
        m_module.setStatus(SLAVE_WORKING_STATUS_RUNNING);
    }

    void changeElsewhere()
    {
        if (!m_lines.model().guarded) {
            RemoteBench::changeElsewhere(m_lines.model().inputs.lines != 0 ? m_inputs : m_outputs, [] {});
            return;
        }
        DaqCtrlBaseImpl* const writer = m_inputs.writer(m_run);
        RemoteBench::changeElsewhere(m_inputs, [&] {
            constexpr uint8_t kFilterOn = 4; // a sub-index
            checkFilter(writer);             // as it was last, while the module is away
            m_isFiltered = !m_isFiltered;
            m_module.setEntry(kModuleObject, kFilterOn, m_isFiltered);
        });
        checkFilter(writer);
    }

    DigitalLines& m_lines = m_module.as<DigitalLines>();
    const Programs m_inputs{CtrlInstantDi, m_module};
    const Programs m_outputs{CtrlInstantDo, m_module};
    uint32_t m_applied = 0;
    uint32_t m_written = 0;
    bool m_isFiltered = false;
    double m_filterTime = 0.1;
    int32_t m_feedInterval = 100;
    uint8_t m_safeLevels = 0;
    bool m_isSafe = false;
};

std::vector<Product> productsWithLines()
{
    std::vector<Product> products = remoteProducts<DigitalLines>();
    const sim::Clock clock;
    std::erase_if(products, [&](const Product& product) {
        const auto made = product.make({1, 0, product, clock});
        const auto& model = made->as<DigitalLines>().model();
        return model.inputs.lines + model.outputs.lines == 0;
    });
    return products;
}

struct RemoteLines : testing::TestWithParam<Product> {};
INSTANTIATE_TEST_SUITE_P(, RemoteLines, testing::ValuesIn(productsWithLines()), nameOf);

TEST_P(RemoteLines, ReadAndDriveWhatTheyWereTold)
{
    runRandomly<Lines>(GetParam());
}

} // namespace

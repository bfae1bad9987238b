// Beside a calibration and after it, a program's instant reads and writes are right, or answer an error.
#include <gmock/gmock.h>

#include "sim/modules/analog_input.h"
#include "sim/modules/analog_output.h"
#include "tests/calibration/open_calibration.h"
#include "tests/support/properties.h"

namespace {

class Programs : public testing::TestWithParam<ProductId> {
protected:
    Programs()
    {
        for (uint32_t channel = 0; m_inputs && channel < m_inputs->channels(); channel++) {
            m_inputs->connect(channel, sim::constant(0.15));
        }
        for (const auto& [opener, channel] : reads()) {
            m_before.push_back(read(*opener, channel));
        }
    }

    // Of whoever owns the device and of whoever only reads it, the first and the last channel
    std::vector<std::pair<const OpenDevice*, uint32_t>> reads() const
    {
        const uint32_t last = m_inputs ? m_inputs->channels() - 1 : 0;
        const OpenDevice& owner = *m_open.m_device;
        return m_inputs
                   ? std::vector{std::pair(&owner, 0u), {&owner, last}, {&m_reader, 0}, {&m_reader, last}}
                   : std::vector<std::pair<const OpenDevice*, uint32_t>>();
    }

    // None when the device refuses it
    static std::optional<double> read(const OpenDevice& opener, uint32_t channel)
    {
        double value = 0;
        const ErrorCode result = opener.module<DaqAiModule>()->ReadSamples(channel, 1, nullptr, &value);
        return result == Success ? std::optional(value) : std::nullopt;
    }

    // Answers whether all was done.
    bool expectNothingWrong()
    {
        bool isFree = true;
        const auto all = reads();
        for (size_t i = 0; i < all.size(); i++) {
            const std::optional<double> value = read(*all[i].first, all[i].second);
            isFree = isFree && value;
            EXPECT_NEAR(value.value_or(*m_before[i]), *m_before[i], 1e-3) << "input " << all[i].second;
        }
        for (uint32_t channel = 0; m_outputs && channel < m_outputs->channels(); channel++) {
            double volts = 1;
            const bool isWritten =
                m_open.m_device->module<DaqAoModule>()->WriteSamples(channel, 1, nullptr, &volts) == Success;
            isFree = isFree && isWritten;
            EXPECT_NEAR(isWritten ? m_outputs->value(channel) : 1, 1, 0.01) << "output " << channel;
        }
        return isFree;
    }

    OpenCalibration m_open{uint32_t(GetParam())};
    sim::AnalogInput* const m_inputs = m_open.m_card.module<sim::AnalogInput>();
    sim::AnalogOutput* const m_outputs = m_open.m_card.module<sim::AnalogOutput>();
    const OpenDevice m_reader{m_open.m_card, ModeRead};
    std::vector<std::optional<double>> m_before;
};

TEST_P(Programs, GetNoWrongSamplesBesideAnAdjustmentAndAfterIt)
{
    for (const uint32_t id : m_open.manualSubjects()) {
        SCOPED_TRACE(testing::Message() << std::hex << id);
        ASSERT_EQ(m_open.m_module.subject_ManualAdjStart(id), Success);
        expectNothingWrong();
        ASSERT_EQ(m_open.m_module.subject_ManualAdjStop(id), Success);
        EXPECT_TRUE(expectNothingWrong());
    }
}

// Another range turns the code that the output had before into another value.
TEST_P(Programs, FindAnOutputAtRestWhoseRangeTheyHaveChangedDuringItsAdjustment)
{
    if (!m_outputs) {
        return;
    }
    DaqAoModule& outputs = *m_open.m_device->module<DaqAoModule>();
    for (const uint32_t id : m_open.manualSubjects()) {
        SCOPED_TRACE(testing::Message() << std::hex << id);
        if (setAll(outputs, CFG_VrgTypeOfChannels, V_0To5) != Success) {
            return; // these adjust their reference alone
        }
        double volts[16];
        std::ranges::fill(volts, 1);
        ASSERT_EQ(outputs.WriteSamples(0, m_outputs->channels(), nullptr, volts), Success);
        ASSERT_EQ(m_open.m_module.subject_ManualAdjStart(id), Success);
        setAll(outputs, CFG_VrgTypeOfChannels, V_Neg5To5); // which some refuse
        ASSERT_EQ(m_open.m_module.subject_ManualAdjStop(id), Success);
        const auto ranges = readList<ValueRange>(outputs, CFG_VrgTypeOfChannels);
        for (uint32_t channel = 0; channel < ranges.size(); channel++) {
            EXPECT_NEAR(m_outputs->value(channel), ranges[channel] == V_0To5 ? 1 : 0, 0.01)
                << "output " << channel;
        }
    }
}

// Others keep programs off altogether, some with the device's lock.
TEST_P(Programs, GetNoWrongSamplesBesideARunThatWaitsForTheUserAndAfterIt)
{
    for (const uint32_t section : m_open.automaticSections()) {
        SCOPED_TRACE(testing::Message() << std::hex << section);
        {
            HeldWorker worker(m_open.m_kernel, 0);
            ASSERT_EQ(m_open.startRun(section), Success);
            if (waitsForSignal(m_open.m_card)) {
                worker.waitUntilHeld();
                expectNothingWrong();
            }
        }
        m_open.m_module.section_BatchTerminate(section); // which can make a code of the signal
        ASSERT_EQ(m_open.m_module.solution_AdjCodesLoad(1), Success);
        EXPECT_TRUE(expectNothingWrong());
    }
}

// The device is silent while a run that was broken off somewhere takes its codes back.
TEST_P(Programs, GetNothingByCodesThatWereOnTrial)
{
    if (m_open.automaticSections().empty()) {
        return;
    }
    const uint32_t section = m_open.automaticSections().back();
    ASSERT_EQ(m_open.startRun(section), Success);
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
    m_open.m_hardware.hang();
    m_open.m_module.section_BatchTerminate(section);
    expectNothingWrong();
    m_open.m_hardware.hang(false);
    expectNothingWrong();
    EXPECT_EQ(m_open.m_module.solution_AdjCodesLoad(1), Success);
    EXPECT_TRUE(expectNothingWrong());
}

INSTANTIATE_TEST_SUITE_P(, Programs, testing::ValuesIn(productsWith<sim::Calibration>()));

} // namespace

// Whatever goes wrong with a calibration, the device is never left worse: a save keeps the codes that it had
// before, or whole new ones.
#include <ranges>

#include <gmock/gmock.h>

#include "sim/modules/analog_input.h"
#include "sim/modules/analog_output.h"
#include "tests/calibration/open_calibration.h"
#include "tests/support/machine_fault.h"

using testing::AnyOf;
using testing::IsEmpty;
using Trims = sim::Calibration::Trims;

namespace {

struct Case {
    ProductId product;
    uint32_t section;
    sim::Calibration::Errors errors; // that no code from the factory is right for
    uint32_t apart = 2;              // so far are whole codes for the same trim
    size_t subjects = ~size_t(0);    // of the section that are disturbed; the others take too long
};

void PrintTo(const Case& run, std::ostream* stream)
{
    ::PrintTo(run.product, stream);
}

constexpr sim::ConverterError kOff = {.offset = 0.002, .gain = -0.01};

// clang-format off
const Case kRuns[] = {
    {ProductKX648,    0x201, {.inputs = kOff}},
    {ProductKX634,    0x201, {.inputs = kOff}, 2, 8},
    {ProductNM527L,   0x201, {.inputs = kOff}},
    {ProductKX606LA,  0x201, {.inputs = kOff}},
    {ProductKX621L,   0x301, {.inputs = kOff}},
    {ProductKX693L,   0x201, {.outputs = {-3e-4, 1e-3}}},
    {ProductKL258BE,  0x301, {.outputs = {1e-3, -2e-3}}},
    {ProductKL980UBE, 0x102, {.amplifier = 0.01}},
    {ProductKL236,    0x202, {.inputs = {2.5e-3, -6e-3}}},
    {ProductKL236,    0x003, {.outputs = {-2e-3, 4e-3}}},
    {ProductKX655,    0x11,  {.inputs = {2.4e-3, 7e-3}}},
    {ProductKX655,    0x13,  {.outputs = {1.3e-3, 8.1e-3}}},
    {ProductKX679,    0x201, {.inputs = {1.52e-4, 3.8e-4}, .outputs = {8.4e-5, 4.9e-4}, .amplifier = 9.5e-4}, 12},
    {ProductRV862,    0x201, {.inputs = {2.44e-4, -7.32e-4}}, 2, 2},
    {ProductRV862,    0x301, {.outputs = {-2.5e-4, 5e-4}}, 2, 2},
    {ProductRV318,    0x202, {.inputs = {2e-4, -2e-4}}},
};
// clang-format on

struct Calibrated : OpenCalibration {
    explicit Calibrated(const Case& run)
        : OpenCalibration(run.product)
        , m_section(run.section)
        , m_subjects(subjects(run.section))
    {
        m_hardware.setErrors(run.errors);
        if (run.product == ProductRV318) { // is calibrated against its own output
            m_card.module<sim::AnalogInput>()->connect(
                0, [outputs = m_card.module<sim::AnalogOutput>()](double) { return outputs->value(0); });
        }
    }

    // Whether the first subjects succeed. One that fails ends a run, or those after it fail too.
    bool awaitEnd(size_t subjects = ~size_t(0))
    {
        const auto succeeds = [this](uint32_t id) { return result(id).state == CaliStateSucceeded; };
        const bool succeeded = std::ranges::all_of(m_subjects | std::views::take(subjects), succeeds);
        m_module.section_BatchTerminate(m_section);
        m_card.forgetRequests();
        return succeeded;
    }

    Trims runToEnd()
    {
        EXPECT_EQ(m_module.section_BatchStart(m_section), Success);
        awaitEnd();
        return m_hardware.changedTrims();
    }

    // What the device has when it comes back from a loss of power
    Trims saved()
    {
        EXPECT_EQ(m_module.solution_AdjCodesSave(1), Success);
        EXPECT_EQ(m_module.solution_AdjCodesLoad(1), Success);
        return m_hardware.changedTrims();
    }

    const uint32_t m_section;
    const Ids m_subjects;
};

// A mean can end on either side of a code, and a KX-679 trims its outputs for several ranges.
void expectOnlyWholeCodes(const Trims& trims, const Trims& right, uint32_t apart)
{
    for (const auto& [trim, code] : trims) {
        const auto whole = right.find(trim);
        ASSERT_NE(whole, right.end()) << trim.number << " in bank " << trim.bank << ": " << code;
        EXPECT_NEAR(code, whole->second, apart) << trim.number << " in bank " << trim.bank;
    }
}

std::string nameOf(const testing::TestParamInfo<Case>& test)
{
    const auto& products = sim::familyOf(test.param.product)->products;
    std::string name = std::ranges::find(products, uint32_t(test.param.product), &sim::Product::id)->name;
    std::erase(name, '-');
    return (testing::Message() << name << "_" << std::hex << test.param.section).GetString();
}

class Run : public testing::TestWithParam<Case> {};

// Counts the pauses of the worker, and what a card's trim port is told.
class Steps {
public:
    Steps(Calibrated& open, std::function<void(uint32_t step)> onStep)
        : m_onStep(std::move(onStep))
    {
        open.m_kernel.onPause([this, test = std::this_thread::get_id()](uint32_t) {
            if (std::this_thread::get_id() != test) {
                count();
            }
        });
        for (const uint32_t port : {0x44, 0x46, 0x48}) {
            open.m_card.registers.onWrite(port, [this](uint32_t) { count(); });
        }
    }

    bool have(uint32_t step) const { return m_count > step; }
    void end() { m_areOver = true; }

private:
    void count()
    {
        if (!m_areOver) {
            m_onStep(m_count++);
        }
    }

    const std::function<void(uint32_t)> m_onStep;
    std::atomic<uint32_t> m_count = 0;
    std::atomic<bool> m_areOver = false;
};

TEST_P(Run, LeavesOnlyWholeCodesWhereverItIsDisturbed)
{
    enum Disturbance { Hangs, HangsForAWhile, IsTerminated };
    const Trims right = Calibrated(GetParam()).runToEnd();
    EXPECT_FALSE(right.empty());
    const uint32_t apart = GetParam().apart;
    const size_t subjects = GetParam().subjects;
    uint32_t end = ~0u;
    for (const Disturbance disturbance : {Hangs, HangsForAWhile, IsTerminated}) {
        for (uint32_t position = 0; position < end && !HasFailure(); position = 3 * position + 1) {
            SCOPED_TRACE(testing::Message() << "disturbance " << disturbance << " at step " << position);
            Calibrated open(GetParam());
            Steps steps(open, [&](uint32_t step) {
                if (disturbance != IsTerminated && step == position) {
                    open.m_hardware.hang();
                } else if (disturbance == HangsForAWhile && step == position + 5) {
                    open.m_hardware.hang(false);
                }
            });
            ASSERT_EQ(open.m_module.section_BatchStart(open.m_section), Success);
            if (disturbance == IsTerminated) {
                while (!steps.have(position) && open.m_module.solution_AdjCodesSave(1) == ErrorFuncBusy) {
                    std::this_thread::yield();
                }
                open.m_module.section_BatchTerminate(open.m_section);
            }
            open.awaitEnd(subjects);
            steps.end();
            open.m_hardware.hang(false);
            expectOnlyWholeCodes(open.saved(), right, apart);
            EXPECT_TRUE(open.m_hardware.atRest());
            if (disturbance == HangsForAWhile && position == 1) { // nothing of it is left for the next run
                EXPECT_EQ(open.m_module.section_BatchStart(open.m_section), Success);
                EXPECT_TRUE(open.awaitEnd(subjects));
                expectOnlyWholeCodes(open.m_hardware.changedTrims(), right, apart);
            }
            if (!steps.have(position)) {
                end = position;
            }
        }
    }
}

TEST_P(Run, FailsWhenTheDeviceTakesNoneOfItsCodes)
{
    Calibrated open(GetParam());
    if (GetParam().product == ProductKX655 || GetParam().product == ProductKX679) {
        // So that the first code that they try seems right. Else they try all, and ask for none.
        open.m_hardware.setErrors({.outputs = {.offset = 1e-4}});
    }
    open.m_hardware.ignoreCodes();
    ASSERT_EQ(open.m_module.section_BatchStart(open.m_section), Success);
    EXPECT_EQ(open.result(open.m_subjects[0]).state, CaliStateFailed);
}

INSTANTIATE_TEST_SUITE_P(, Run, testing::ValuesIn(kRuns), nameOf);

// Without them, every measurement finds the same.
TEST(References, ThatDoNotArriveFailTheRun)
{
    const std::tuple<ProductId, uint32_t, uint32_t> kRoutings[] = {
        {ProductKX648, 0x201, 0x42},   {ProductKX634, 0x201, 0x42},  {ProductNM527L, 0x201, 0x42},
        {ProductKX606LA, 0x201, 0x41}, {ProductKX621L, 0x301, 0x42}, {ProductKX693L, 0x201, 0x40},
        {ProductKX679, 0x201, 0x40},   {ProductKL236, 0x102, 0x40},  {ProductKL236, 0x202, 0x40},
        {ProductKL236, 0x302, 0x40},   {ProductKL236, 0x003, 0x40},  {ProductKL258BE, 0x301, 0x41},
    };
    for (const auto& [product, section, routing] : kRoutings) {
        Calibrated open({product, section, {}});
        SCOPED_TRACE(open.m_card.product.name);
        if (auto* inputs = open.m_card.module<sim::AnalogInput>()) {
            inputs->connect(0, sim::constant(0.4));
        }
        const size_t length = 4 - routing % 4;
        uint8_t* const bytes = open.m_card.registers.at(routing, length);
        const std::vector<uint8_t> atRest(bytes, bytes + length);
        open.m_card.registers.onWrite(routing, [&](uint32_t) { // the card does not listen
            std::ranges::copy(atRest, bytes);
        });
        EXPECT_THAT(open.runToEnd(), IsEmpty());
        EXPECT_THAT(open.saved(), IsEmpty());
        for (const uint32_t id : open.m_subjects) {
            EXPECT_EQ(open.shown(id).state, CaliStateIdle) << std::hex << id;
        }
    }
}

// Where the selector takes another reference, it is the next one, of half the voltage or of double.
TEST(References, OfAnotherVoltageFailTheRun)
{
    for (const ProductId product : {ProductKX648, ProductKX634, ProductNM527L, ProductKX606LA}) {
        for (const bool areSwapped : {false, true}) {
            Calibrated open({product, 0x201, {.inputs = {.gain = 0.02}, .reference = areSwapped ? 0 : -0.5}});
            SCOPED_TRACE(open.m_card.product.name);
            const uint32_t selector = product == ProductNM527L ? 0x40 : 0x41;
            open.m_card.registers.onWrite(
                selector, [&, areSwapped](uint32_t) { *open.m_card.registers.at(0x41, 1) ^= areSwapped; });
            EXPECT_THAT(open.runToEnd(), IsEmpty()) << areSwapped;
        }
    }
}

// The searches for the offsets have tried all codes in vain, those for the gains are enough for the steps.
// Meanwhile the input reads a fixed code: the card's model would take long over 25 million samples.
TEST(Kx679, KeepsTheOffsetsThatItsStepsDoNotFind)
{
    Calibrated open({ProductKX679, 0x201, {.outputs = {1e-4, 0}}});
    bool offsetIsOnTrial = false;
    open.m_card.registers.onWrite(0x44,
                                  [&](uint32_t command) { offsetIsOnTrial = (command >> 16 & 0x7F) == 9; });
    open.m_card.registers.onRead(0x1000, [&, inputs = open.m_card.module<sim::AnalogInput>()] {
        return offsetIsOnTrial ? 5u << 16 : inputs->sample(0, 0);
    });
    ASSERT_EQ(open.m_module.section_BatchStart(0x201), Success);
    for (uint32_t step = 1; step <= 4; step++) {
        EXPECT_EQ(open.result(step << 16 | 0x201).state, CaliStateSucceeded) << step;
    }
    open.m_module.section_BatchTerminate(0x201);
    EXPECT_FALSE(open.saved().contains({9}));
}

TEST(Kx679, SavesNoGainThatWasOnlyClearedForAMeasurement)
{
    OpenCalibration open(ProductKX679);
    ASSERT_EQ(open.m_module.subject_ManualAdjStart(0x10102), Success);
    open.m_hardware.hang();
    EXPECT_EQ(open.m_module.subject_ManualAdjStop(0x10102), ErrorFuncBusy);
    EXPECT_EQ(open.m_module.solution_AdjCodesSave(1), ErrorFuncBusy);
    open.m_hardware.hang(false);
    EXPECT_EQ(open.m_module.solution_AdjCodesSave(1), Success);
    EXPECT_EQ(open.m_module.solution_AdjCodesLoad(1), Success);
    EXPECT_THAT(open.m_hardware.changedTrims(), IsEmpty());
}

// The card takes the number of a trim first, and then waits for the code.
TEST(Kx693, WritesNoTrimByHalfWhenItsRunIsTerminated)
{
    uint32_t pauses = 0;
    uint32_t pausesBetweenWrites = 0;
    for (const bool terminated : {false, true}) {
        Calibrated open({ProductKX693L, 0x201, {}});
        int unanswered = 0;
        open.m_card.registers.onWrite(0x44, [&](uint32_t word) {
            const uint32_t command = word >> 16;
            unanswered += command < 0x70;
            if (command == 0 && pausesBetweenWrites == 0) {
                pausesBetweenWrites = pauses;
            }
        });
        open.m_card.registers.onWrite(0x48, [&](uint32_t) { unanswered--; });
        if (!terminated) {
            open.m_kernel.onPause([&, test = std::this_thread::get_id()](uint32_t) {
                pauses += std::this_thread::get_id() != test;
            });
            open.runToEnd();
        } else {
            HeldWorker worker(open.m_kernel, pausesBetweenWrites);
            ASSERT_EQ(open.m_module.section_BatchStart(0x201), Success);
            worker.waitUntilHeld();
            worker.release();
            open.m_module.section_BatchTerminate(0x201);
        }
        EXPECT_EQ(unanswered, 0);
    }
}

// One request is lost while the program terminates the run.
TEST(UsbModules, KeepNoTrialCodeWhenATerminationLosesARequest)
{
    for (const auto& [product, section] : {std::pair(ProductRV862, 0x301), std::pair(ProductRV318, 0x202)}) {
        sim::Kernel kernel;
        sim::Card& card = kernel.plugIn(product);
        sim::Calibration& hardware = *card.module<sim::Calibration>();
        hardware.setErrors({.inputs = {2e-4, -2e-4}, .outputs = {-2.5e-4, 5e-4}});
        MachineFault::sweep([&, section = uint32_t(section)](MachineFault& fault) {
            const OpenDevice device(card);
            DaqCaliModule& module = *device.module<DaqCaliModule>();
            ASSERT_EQ(module.section_BatchStart(section), Success);
            while (hardware.changedTrims().empty()) {
                std::this_thread::yield();
            }
            fault.arm();
            module.section_BatchTerminate(section);
            fault.disarm();
            EXPECT_EQ(module.solution_AdjCodesSave(1), Success) << fault.description();
            EXPECT_EQ(module.solution_AdjCodesLoad(1), Success);
            EXPECT_THAT(hardware.changedTrims(), IsEmpty()) << fault.description();
            EXPECT_TRUE(hardware.atRest()) << fault.description();
        });
    }
}

} // namespace

#include "tests/calibration/calibrating_program.h"

#include <thread>

#include "sim/modules/analog_input.h"
#include "tests/analog_input/open_inputs.h"
#include "user/wide_text.h"

namespace {

template <class Item>
std::vector<Item*> itemsOf(XArray* array)
{
    std::vector<Item*> items;
    for (int32_t i = 0; i < TArray_getLength(array); i++) {
        items.push_back(static_cast<Item*>(TArray_getItem(array, i)));
    }
    return items;
}

bool isVoltage(ValueRange range)
{
    int32_t unit = 0;
    MathInterval limits;
    QueryVrgInfoDB(range, &unit, &limits, 0, nullptr);
    return (unit == UnitVolt || unit == UnitMillivolt) && limits.Min != limits.Max;
}

std::string nameOf(const char* terminal, int32_t channel, ValueRange range)
{
    const Limits limits = limitsOf(range);
    return (testing::Message() << terminal << channel << ", " << limits.low << " to " << limits.high)
        .GetString();
}

} // namespace

CalibratingProgram::CalibratingProgram(uint32_t product)
    : m_card(m_kernel.plugIn(product))
    , m_calibration(open(CtrlCalibration))
    , m_inputs(open(CtrlInstantAi))
{
}

CalibratingProgram::~CalibratingProgram()
{
    for (DaqCtrlBaseImpl* control : {m_calibration, m_inputs}) {
        if (control) {
            TDaqCtrlBase_Dispose(control);
        }
    }
}

DaqCtrlBaseImpl* CalibratingProgram::open(ControlKindBit kind) const
{
    DeviceInformation device = {m_card.number, ModeWrite, 0, {}};
    DaqCtrlBaseImpl* control = TDaqCtrlBase_Create(kind);
    if (TDaqCtrlBase_setSelectedDevice(control, &device) == Success) {
        return control;
    }
    TDaqCtrlBase_Dispose(control);
    return nullptr;
}

std::vector<CaliSectionImpl*> CalibratingProgram::automaticSections() const
{
    std::vector<CaliSectionImpl*> sections;
    for (auto* solution : itemsOf<CaliSolutionImpl>(TCalibrationCtrl_getSolutions(m_calibration))) {
        for (auto* section : itemsOf<CaliSectionImpl>(TCaliSolution_getSections(solution))) {
            if (std::wstring_view(TCaliSection_getTypeName(section)).ends_with(L"Batch")) {
                sections.push_back(section);
            }
        }
    }
    return sections;
}

void CalibratingProgram::run(CaliSectionImpl* section)
{
    ASSERT_EQ(TCaliSection_BatchStart(section), Success);
    for (auto* subject : itemsOf<CaliSubjectImpl>(TCaliSection_getSubjects(section))) {
        uint32_t state;
        while ((state = TCaliSubject_AdjCodeGetCurrentState(subject, nullptr, nullptr, nullptr)) ==
               CaliStateRunning) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        ASSERT_EQ(state, CaliStateSucceeded) << toUtf8(TCaliSection_getDescription(section)) << ": "
                                             << toUtf8(TCaliSubject_getDescription(subject));
    }
}

void CalibratingProgram::runAutomaticSections() const
{
    for (CaliSectionImpl* section : automaticSections()) {
        run(section);
    }
}

std::map<std::string, double> CalibratingProgram::deviations()
{
    std::map<std::string, double> found;
    if (m_inputs) {
        const auto channels = itemsOf<AiChannelImpl>(TAiCtrlBase_getChannels(m_inputs));
        const auto ranges =
            itemsOf<ValueRange>(TAiFeatures_getValueRanges(TAiCtrlBase_getFeatures(m_inputs)));
        for (const int32_t channel : {0, int32_t(channels.size()) - 1}) {
            AiChannelImpl* const input = channels[size_t(channel)];
            const ValueRange used = TAiChannel_getValueRange(input);
            found[nameOf("untouched input ", channel, used)] = inputDeviation(channel, used);
        }
        for (const int32_t channel : {0, int32_t(channels.size()) - 1}) {
            for (const ValueRange* range : ranges) {
                if (isVoltage(*range) &&
                    TAiChannel_setValueRange(channels[size_t(channel)], *range) == Success) {
                    found[nameOf("input ", channel, *range)] = inputDeviation(channel, *range);
                }
            }
            TAiChannel_setValueRange(channels[size_t(channel)], *ranges[1]);
        }
    }
    return found;
}

double CalibratingProgram::inputDeviation(int32_t channel, ValueRange range)
{
    const Limits limits = limitsOf(range);
    double worst = 0;
    for (const double volts : {limits.at(0.1), limits.at(0.5), limits.at(0.9)}) {
        m_card.module<sim::AnalogInput>()->connect(uint32_t(channel), sim::constant(volts));
        double reading = 0;
        EXPECT_EQ(TInstantAiCtrl_ReadAny(m_inputs, channel, 1, nullptr, &reading), Success);
        worst = std::max(worst, fabs(reading - volts) / limits.span());
    }
    return worst;
}

#include "tests/calibration/calibrating_program.h"

#include <functional>
#include <thread>

#include "sim/modules/analog_input.h"
#include "sim/modules/analog_output.h"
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
    return (unit == UnitVolt || unit == UnitMillivolt) && range != V_ExternalRefBipolar &&
           range != V_ExternalRefUnipolar;
}

std::string nameOf(const std::string& terminal, int32_t channel, ValueRange range)
{
    const Limits limits = limitsOf(range);
    return (testing::Message() << terminal << channel << ", " << limits.low << " to " << limits.high)
        .GetString();
}

// Leaves the channels in their last voltage range.
template <class Channel>
void survey(std::map<std::string, double>& found, const std::string& terminal, XArray* channelList,
            XArray* rangeList, ValueRange (*getRange)(Channel*), ErrorCode (*setRange)(Channel*, ValueRange),
            const std::function<double(int32_t, ValueRange)>& deviation)
{
    const std::vector<Channel*> channels = itemsOf<Channel>(channelList);
    const int32_t ends[] = {0, int32_t(channels.size()) - 1};
    for (const int32_t channel : ends) {
        const ValueRange used = getRange(channels[size_t(channel)]);
        found[nameOf("untouched " + terminal, channel, used)] = deviation(channel, used);
    }
    for (const int32_t channel : ends) {
        for (const ValueRange* range : itemsOf<ValueRange>(rangeList)) {
            if (isVoltage(*range) && setRange(channels[size_t(channel)], *range) == Success) {
                found[nameOf(terminal, channel, *range)] = deviation(channel, *range);
            }
        }
    }
}

} // namespace

CalibratingProgram::CalibratingProgram(uint32_t product)
    : m_card(m_kernel.plugIn(product))
    , m_calibration(open(CtrlCalibration))
    , m_inputs(open(CtrlInstantAi))
    , m_outputs(open(CtrlInstantAo))
{
}

CalibratingProgram::~CalibratingProgram()
{
    for (DaqCtrlBaseImpl* control : {m_calibration, m_inputs, m_outputs}) {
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
        survey(found, "input ", TAiCtrlBase_getChannels(m_inputs),
               TAiFeatures_getValueRanges(TAiCtrlBase_getFeatures(m_inputs)), TAiChannel_getValueRange,
               TAiChannel_setValueRange, std::bind_front(&CalibratingProgram::inputDeviation, this));
    }
    if (m_outputs) {
        survey(found, "output ", TAoCtrlBase_getChannels(m_outputs),
               TAoFeatures_getValueRanges(TAoCtrlBase_getFeatures(m_outputs)), TAoChannel_getValueRange,
               TAoChannel_setValueRange, std::bind_front(&CalibratingProgram::outputDeviation, this));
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

double CalibratingProgram::outputDeviation(int32_t channel, ValueRange range)
{
    const Limits limits = limitsOf(range);
    double worst = 0;
    for (double volts : {limits.at(0.125), limits.at(0.5), limits.at(0.875)}) {
        EXPECT_EQ(TInstantAoCtrl_WriteAny(m_outputs, channel, 1, nullptr, &volts), Success);
        worst = std::max(worst, fabs(m_card.module<sim::AnalogOutput>()->value(uint32_t(channel)) - volts) /
                                    limits.span());
    }
    return worst;
}

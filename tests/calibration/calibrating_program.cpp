#include "tests/calibration/calibrating_program.h"

#include <functional>
#include <thread>

#include "sim/modules/analog_input.h"
#include "sim/modules/analog_output.h"
#include "tests/analog_input/open_inputs.h"
#include "tests/calibration/open_calibration.h"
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

// The number that follows one of these words; none when they are not there.
std::optional<double> numberAfter(const std::wstring& text, std::initializer_list<std::wstring_view> words)
{
    for (const std::wstring_view word : words) {
        if (const size_t at = text.find(word); at != text.npos) {
            return wcstod(&text[at + word.size()], nullptr);
        }
    }
    return std::nullopt;
}

// Of "-0.15mV ~ +0.15mV", in volts or milliamperes.
double middleOf(const std::wstring& target)
{
    const double middle = (wcstod(target.c_str(), nullptr) + *numberAfter(target, {L"~"})) / 2;
    return target.find(L"mV") != target.npos ? middle / 1000 : middle;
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
    TArray_Dispose(rangeList);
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

std::vector<CaliSectionImpl*> CalibratingProgram::sections(bool automatic) const
{
    std::vector<CaliSectionImpl*> sections;
    for (auto* solution : itemsOf<CaliSolutionImpl>(TCalibrationCtrl_getSolutions(m_calibration))) {
        for (auto* section : itemsOf<CaliSectionImpl>(TCaliSolution_getSections(solution))) {
            if (std::wstring_view(TCaliSection_getTypeName(section)).ends_with(L"Batch") == automatic) {
                sections.push_back(section);
            }
        }
    }
    return sections;
}

void CalibratingProgram::run(CaliSectionImpl* section)
{
    ASSERT_EQ(TCaliSection_Prepare(section), Success);
    ASSERT_EQ(TCaliSection_BatchStart(section), Success);
    if (waitsForSignal(m_card)) {
        applySignal(section);
        TCaliSection_BatchTerminate(section);
    }
    for (auto* subject : itemsOf<CaliSubjectImpl>(TCaliSection_getSubjects(section))) {
        uint32_t state;
        while ((state = TCaliSubject_AdjCodeGetCurrentState(subject, nullptr, nullptr, nullptr)) ==
               CaliStateRunning) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            m_card.forgetRequests(); // some runs send a million
        }
        ASSERT_EQ(state, CaliStateSucceeded) << toUtf8(TCaliSection_getDescription(section)) << ": "
                                             << toUtf8(TCaliSubject_getDescription(subject));
    }
}

// A resistor serves all channels at once.
void CalibratingProgram::applySignal(CaliSectionImpl* section)
{
    const std::wstring instruction = TCaliSection_getInstruction(section);
    const std::wstring_view lead = L"in the range of ";
    sim::AnalogInput& inputs = *m_card.module<sim::AnalogInput>();
    if (const size_t at = instruction.find(lead); at != instruction.npos) {
        inputs.connect(uint32_t(*numberAfter(instruction, {L"channel#"})),
                       sim::constant(middleOf(instruction.substr(at + lead.size()))));
        return;
    }
    for (uint32_t channel = 0; channel < inputs.channels(); channel++) {
        inputs.connect(channel, sim::constant(numberAfter(instruction, {L"connect a "}).value_or(0)));
    }
}

void CalibratingProgram::runAutomaticSections()
{
    for (CaliSectionImpl* section : sections(true)) {
        if (TCaliSection_getInstruction(section) ==
            std::wstring_view(L"Connect analog output 0 terminal to analog input 0 terminal.")) {
            const sim::AnalogOutput* outputs = m_card.module<sim::AnalogOutput>();
            m_card.module<sim::AnalogInput>()->connect(0, [outputs](double) { return outputs->value(0); });
        }
        run(section);
    }
}

void CalibratingProgram::loadCodes()
{
    const auto solutions = itemsOf<CaliSolutionImpl>(TCalibrationCtrl_getSolutions(m_calibration));
    EXPECT_EQ(TCaliSolution_AdjCodesLoad(solutions.at(0)), Success);
}

// A gain moves its offset, so all is done twice.
void CalibratingProgram::adjustByHand()
{
    for (int round = 0; round < 2; round++) {
        for (CaliSectionImpl* section : sections(false)) {
            for (auto* subject : itemsOf<CaliSubjectImpl>(TCaliSection_getSubjects(section))) {
                adjust(section, subject);
            }
        }
    }
}

// Whatever the meter shows rises with the code.
void CalibratingProgram::adjust(CaliSectionImpl* section, CaliSubjectImpl* subject)
{
    const double target = middleOf(TCaliSubject_getTargetRange(subject));
    const auto meter = connectMeter(section, subject);
    uint32_t lowest[3];
    uint32_t highest[3];
    TCaliSubject_AdjCodeGetRange(subject, lowest, highest);
    uint32_t low = lowest[0];
    uint32_t high = highest[0];
    ASSERT_EQ(TCaliSubject_ManualAdjStart(subject), Success);
    while (low < high) {
        uint32_t middle = (low + high) / 2;
        ASSERT_EQ(TCaliSubject_ManualAdjSetCode(subject, 1, &middle), Success);
        if (meter() < target) {
            low = middle + 1;
        } else {
            high = middle;
        }
    }
    EXPECT_EQ(TCaliSubject_ManualAdjSetCode(subject, 1, &low), Success);
    EXPECT_EQ(TCaliSubject_ManualAdjStop(subject), Success);
}

// At the output that the texts name, or else at the reference.
std::function<double()> CalibratingProgram::connectMeter(CaliSectionImpl* section, CaliSubjectImpl* subject)
{
    const std::wstring texts =
        TCaliSection_getDescription(section) + std::wstring(TCaliSubject_getDescription(subject));
    const std::optional<double> channel = numberAfter(texts, {L"analog output ", L"CH#"});
    const sim::AnalogOutput* outputs = m_card.module<sim::AnalogOutput>();
    return [this, channel, outputs] {
        return channel ? outputs->value(uint32_t(*channel)) : hardware().testPoints();
    };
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

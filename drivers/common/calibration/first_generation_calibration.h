// Calibration of the multifunction cards of the first generation. Their trims have 8 bits and are found by
// sweeping the codes upwards; the inputs measure zero, the reference and the outputs. Codes are saved in a
// session, and there is no gold backup.
//
// The two families share the search for the outputs and many texts. Each sets up its pacers in its own way.
#ifndef FIRST_GENERATION_CALIBRATION_H
#define FIRST_GENERATION_CALIBRATION_H

#include "drivers/common/calibration/card_cali_module.h"
#include "drivers/common/calibration/output_range_codes.h"

// clang-format off
namespace texts {

constexpr const wchar_t* kStopFirst = L"*NOTE* Please STOP any AI and AO operation while doing calibration.\r\n";
constexpr const wchar_t* kSaveAfterwards = L"After finished calibration, please save calibration result.\r\n";
constexpr const wchar_t* kReferenceSource = L"Reference Source Voltage Calibration";
constexpr CaliText kMeterAt = // the two test points
    L"Use a high precision meter to measure the voltage between {1}(+) and {2}(-). Setting an adjusting code, making "
    L"the voltage measured by high precision meter to reach the target range.";
constexpr const wchar_t* kStartOrStop = L"Press [Start]/[Stop] button to control the auto-calibration process.";
constexpr const wchar_t* kOutputSteps =
    L"Step 1 Adjust the offset voltage of D/A.\r\nStep 2 Adjust the gain voltage of D/A.\r\n";
constexpr const wchar_t* kMeterAtOutput =
    L"Connect the D/A channel to precision multi-meter Setting the adjusting code to make the D/A channel output "
    L"value within 'Target'.";

} // namespace texts
// clang-format on

struct FirstGenerationCaliSpec {
    std::initializer_list<uint32_t> trims; // all that are saved
    // Some trims take a selector with their code: in all writes, or only in the search for the outputs
    std::array<uint32_t, 13> selectors;
    bool alwaysSelects = false;
    uint32_t afterInputCode;      // milliseconds in a sweep
    uint32_t afterOutputMiss = 0; // likewise
};

class FirstGenerationCalibration : public CardCaliModule {
public:
    static constexpr uint32_t kReferenceTrim = 0;
    static constexpr uint32_t kFirstOutputTrim = 9; // offset and gain of each channel

    // The four solutions with these sections. `firstManualStep` opens the instruction for the inputs by hand.
    static CaliTree solutions(std::array<std::vector<CaliSection>, 4> sections,
                              const wchar_t* firstManualStep);
    static CaliSubject subject(CaliText description, uint32_t trim, CaliPlace place = {});
    static CaliSubject byHand(CaliSubject subject, CaliText instruction, CaliText target);
    // A subject for an output. Its description says "Offset" or "Gain" as {1}, and `word` as {2}.
    static CaliSubject outputPoint(CaliText description, const CaliPlace& place, const wchar_t* word = L"");

    // The path that a calibration measures: what the inputs are switched to, in which range
    enum Source : uint32_t {
        Ground = 0x010000,
        Reference = 0x050000,
        Output0 = 0x090000,
        Output1 = 0x0D0000
    };
    enum Span : uint32_t {
        Bipolar5 = 0x000000, // then the three narrower ones
        Bipolar10 = 0x400000,
        Unipolar10 = 0x800000,
        Unipolar5 = 0x900000,
        Unipolar2pt5 = 0xA00000,
        Unipolar1pt25 = 0xB00000,
    };
    static constexpr uint32_t pathOf(Source source, Span span) { return uint32_t(source) | span; }

    uint32_t solution_getAuxImage(ObjectId, uint32_t* image) override;
    void reload() override;

protected:
    enum Register : uint32_t {
        Path = 0x040,
        InputClock = 0x100,
        InputScanLength = 0x114,
        InputControl = 0x130,
        InputLoad = 0x13C,
        InputEnable = 0x160,
        InputSingleScans = 0x164,
        ConversionDivider = 0x170,
        ScanDivider = 0x174,
        FirstInputGain = 0x180,
        OutputClock = 0x200,
        OutputControl = 0x230,
        OutputEnable = 0x234,
        OutputLoad = 0x23C,
        OutputDivider = 0x250,
        OutputScanGate = 0x260,
        OutputSectionGate = 0x264,
        OutputRanges = 0x270, // a byte for each channel
        FirstOutputSample = 0x274,
    };
    static constexpr uint32_t kRuns = 1; // in a control register
    static constexpr uint32_t kLoaded =
        0x100; // in a load register; `kRuns` there makes it take what was written
    static constexpr uint32_t kLongestScan = 4095;
    static constexpr uint32_t kFastDivider = 199;
    static constexpr uint32_t kSettlingTime = 5; // milliseconds
    static constexpr uint32_t kInputSweeps = 10;
    static constexpr uint32_t kMidScale = 0x80000000;

    FirstGenerationCalibration(DeviceModule& device, CaliTree tree, const FirstGenerationCaliSpec& spec);

    // ---- What each family does in its own way
    virtual bool usesOutputs(const CaliSection& section) const = 0;
    virtual ErrorCode prepareInputs(const CaliSubject& subject) = 0; // for an adjustment that is measured
    virtual void prepareOutputRun() = 0;
    virtual void haltPacers() = 0;
    virtual void haltOutputs() = 0;
    virtual void resumeInputs() = 0;
    virtual void resumeOutputs() = 0;

    ErrorCode readTrim(uint32_t number, uint32_t& code) override;
    ErrorCode writeTrim(uint32_t number, uint32_t code) override;
    bool holds(uint32_t number, uint32_t code) override;
    ErrorCode store(CaliStorage command) override;
    ErrorCode codesLoaded() override
    {
        reload();
        return Success;
    }
    ErrorCode startAdjustment(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode prepareRun(const CaliSection&) override { return convertInputs(1); }
    ErrorCode cleanUp(CaliWork ended) override;
    bool clockedWorkRuns(const CaliSection& section) const override;
    CalibrationClaim::Channels channelsTaken(const CaliSubject& subject, CaliWork) const override;
    bool isWatched(const CaliSubject& subject) const override;
    std::optional<double> watch(const CaliSubject&) override { return measure(); }

    // What belongs to the inputs and outputs is put back when the work ends.
    void write(std::initializer_list<std::pair<Register, uint32_t>> values);
    uint32_t read(Register offset) const { return get({offset}); }
    void setOutput(uint32_t channel, uint32_t sample);
    uint32_t fullScale() const { return m_inputs->spec().codeMask; }

    std::optional<double> measure() const;
    // Whether a measurement is within the window, without its ends. No code is right if not.
    SearchEnd check(CaliWindow window) const;
    // Sweeps a trim of the inputs until a measurement is so. It gets its former code back when none is right.
    SearchEnd sweep(const CaliSubject& subject, uint32_t trim, CaliWindow window, CaliCodes& codes);
    // Tries all codes from 0 on, that many times, and shows each with its value.
    SearchEnd sweep(const CaliSubject& subject, uint32_t trim, uint32_t sweeps, CaliCodes& codes,
                    const Measure& tryCode, const std::function<bool(double)>& isRight);
    bool calibrateOutput(const CaliSubject& subject, CaliCodes& codes);

private:
    ErrorCode convertInputs(uint32_t count);
    ErrorCode readKept(uint32_t number, uint32_t& code);
    ErrorCode sendCommand(uint32_t command);
    ErrorCode openSession();
    ErrorCode load();
    ErrorCode save();
    void writeAtOnce(uint32_t trim, uint32_t word);
    void selectOutput(const CaliPlace& place);
    void driveOutput(const CaliPlace& place);
    uint32_t testSample(const CaliPlace& place) const;

    const FirstGenerationCaliSpec& m_spec;
    bool m_inputsUsed = false; // by the work that goes on
    bool m_outputsUsed = false;
};

#endif

// The calibration of the KX-679 and QD-679. The narrower ranges of the inputs are calibrated against output
// 0, so their run goes back and forth between inputs and outputs.
#ifndef KX679_CALIBRATION_H
#define KX679_CALIBRATION_H

#include "drivers/common/calibration/first_generation_calibration.h"

CaliTree kx679CaliTree();

class Kx679Calibration : public FirstGenerationCalibration {
public:
    enum Trim : uint32_t {
        AmplifierTrim = 1,
        UnipolarOffsetTrim,
        BipolarOffsetTrim,
        BipolarGainTrim,
        UnipolarGainTrim, // of 10 V; then those of the narrower ranges
        Gain5Trim,
        Gain2pt5Trim,
        Gain1pt25Trim,
    };
    // Of the inputs' run; the item of a subject's place
    enum Step : uint32_t { AmplifierStep, UnipolarStep, BipolarStep, OutputStep, NarrowGainStep };
    static constexpr uint32_t kInputRun = 0x201;
    static constexpr uint32_t kExternalSource = 0x202;

    explicit Kx679Calibration(DeviceModule& device);

    uint32_t subject_AdjCodeGetCurrentState(ObjectId id, double* value, uint32_t* count,
                                            uint32_t* codes) override;

protected:
    bool usesOutputs(const CaliSection& section) const override;
    ErrorCode prepareInputs(const CaliSubject& subject) override;
    void prepareOutputRun() override;
    void haltPacers() override;
    void haltOutputs() override;
    void resumeInputs() override;
    void resumeOutputs() override;
    ErrorCode refuse(ObjectId id, CaliWork asked) const override;
    ErrorCode prepareRun(const CaliSection& section) override;
    bool calibrate(const CaliSubject& subject, CaliCodes& codes) override;
    std::optional<double> watch(const CaliSubject& subject) override;

private:
    void haltInputs(uint32_t path);
    void startInputs();
    void driveForGain(uint32_t trim);
    void switchTo(uint32_t path);
    bool clearGains(const CaliSubject& subject);
    std::optional<double> amplifierSpread();

    SearchEnd sweepAtItsPath(const CaliSubject& subject, uint32_t trim, CaliWindow window, CaliCodes& codes);
    bool calibrateInputStep(const CaliSubject& subject, CaliCodes& codes);
    bool calibrateAmplifier(const CaliSubject& subject, CaliCodes& codes);
    bool calibrateUnipolar(const CaliSubject& subject, CaliCodes& codes);
    bool calibrateBipolar(const CaliSubject& subject, CaliCodes& codes);
    bool calibrateOutputAsSource(const CaliSubject& subject, CaliCodes& codes);
    bool calibrateNarrowGain(const CaliSubject& subject, CaliCodes& codes);
};

#endif

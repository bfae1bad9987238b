// Calibration of the PCI cards with analog inputs: trims of 8 bits for the reference, for amplifier, offsets
// and gain of the inputs, and for each range of each output, which the inputs measure. All but the reference
// can be found by hand or automatically.
#ifndef PCI_CALI_MODULE_H
#define PCI_CALI_MODULE_H

#include "drivers/common/calibration/card_cali_module.h"

// A code that an input is to read or an output is driven with, and the target that people are shown.
struct CaliPoint {
    uint32_t code;
    const wchar_t* target;
};

struct PciCaliOutputs {
    RegisterField control;
    bool stoppedForRuns = false; // the control is cleared for them too
    RegisterField code;          // of channel 0; 4 bytes to the next
    uint32_t codeShift = 0;      // in that field
    RegisterField range;         // 16 bytes to the next
    CaliPoint points[4][2];      // offset and gain, by the row of the range
};

struct PciCaliSpec {
    uint32_t dataSize; // of the trim port
    RegisterField source;
    uint32_t channelSettings; // register of the first one

    // The reference
    const wchar_t* positivePoint;
    const wchar_t* negativePoint;
    const wchar_t* referenceLimits; // in the instruction
    const wchar_t* referenceTarget;

    // What the inputs read: 0 V and the reference in the range of +-5 V, the reference in that of 0 to 10 V
    CaliPoint bipolarOffset;
    CaliPoint bipolarGain;
    CaliPoint unipolarOffset;

    CaliText automaticInstruction;
    CaliText automaticSubject;
    uint32_t manualSolution; // its id
    CaliText manualInstruction;

    const PciCaliOutputs* outputs = nullptr; // where the product has them
};

CaliTree pciCaliTree(const PciCaliSpec& spec, bool hasOutputs);

class PciCaliModule : public CardCaliModule {
public:
    enum Trim : uint32_t {
        ReferenceTrim = 0,
        AmplifierTrim = 2,
        BipolarGainTrim = 3,
        UnipolarOffsetTrim = 4,
        BipolarOffsetTrim = 5,
        FirstOutputTrim = 6, // offset and gain of each channel, in the range that it has
    };

    PciCaliModule(DeviceModule& device, const PciCaliSpec& spec);

protected:
    ErrorCode select(const CaliSubject& subject) override;
    ErrorCode startAdjustment(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode adjust(const CaliSubject& subject, CaliCodes& codes) override;
    CalibrationClaim::Channels channelsTaken(const CaliSubject& subject, CaliWork work) const override;
    bool calibrate(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode cleanUp(CaliWork ended) override;

private:
    void setInputs(ValueRange range);
    void wireOutput(const CaliSubject& subject);
    uint32_t pointOf(const CaliPlace& place, CaliKind kind) const;
    RegisterField outputCode(const CaliPlace& place) const;
    ErrorCode startOutput(const CaliSubject& subject, CaliCodes& codes);

    std::optional<double> meanOfInput(uint32_t count) const; // of channel 0
    std::optional<double> measure() const;                   // for a search
    TrimGoal inputGoal(Trim trim, uint32_t source, const CaliPoint& point);
    TrimGoal outputGoal(const CaliSubject& subject, CaliKind kind);
    bool calibrateAmplifier(const CaliSubject& subject, CaliCodes& codes);

    const PciCaliSpec& m_spec;
};

#endif

// The calibration of the RV-302 and RV-318: the reference and the outputs by hand with a meter, then the
// inputs against output 0, which the user wires to input 0.
#ifndef RV302_CALIBRATION_H
#define RV302_CALIBRATION_H

#include "drivers/common/calibration/cali_module.h"
#include "drivers/common/device/module_controller.h"

// Where the two differ
struct Rv302CaliSpec {
    uint32_t bits;
    uint32_t levels[2]; // the codes that offset and gain are adjusted at: 5 % and 95 % of a range
    bool unipolarInputs;

    const wchar_t* meterDigits;
    const wchar_t* referenceTarget;
    const wchar_t* targets[4][2]; // of offset and gain, in the order of the outputs' ranges
};

constexpr Rv302CaliSpec kCalibration302 = {
    .bits = 12,
    .levels = {0xCC, 0xF33},
    .unipolarInputs = false,
    .meterDigits = L"5.5",
    .referenceTarget = L"+4.999V ~ +5.001V",
    .targets =
        {
            {L"+0.2475 ~ +0.2525 V", L"+4.7475 ~ +4.7525 V"},
            {L"+0.495 ~ +0.505 V", L"+9.495 ~ +9.505 V"},
            {L"-4.505 ~ -4.495 V", L"+4.495 ~ +4.505 V"},
            {L"-8.99 ~ -9.01 V", L"+8.99 ~ +9.01 V"},
        },
};

constexpr Rv302CaliSpec kCalibration318 = {
    .bits = 16,
    .levels = {0xCCD, 0xF332},
    .unipolarInputs = true,
    .meterDigits = L"6.5",
    .referenceTarget = L"+4.9995V ~ +5.0005V",
    .targets =
        {
            {L"+0.24975 ~ +0.25025 V", L"+4.74975 ~ +4.75025 V"},
            {L"+0.4995 ~ +0.5005 V", L"+9.4995 ~ +9.5005 V"},
            {L"-4.5005 ~ -4.4995 V", L"+4.4995 ~ +4.5005 V"},
            {L"-8.999 ~ -9.001 V", L"+8.999 ~ +9.001 V"},
        },
};

class Rv302Calibration : public CaliModule {
public:
    // All of 8 bits. Those of the outputs, an offset and a gain each, are for the range that they are in.
    enum Trim : uint32_t { Amplifier, BipolarOffset, UnipolarOffset, InputGain, FirstOutput, Reference = 8 };

    Rv302Calibration(DeviceModule& device, const Rv302CaliSpec& spec);

protected:
    ErrorCode readTrim(uint32_t number, uint32_t& code) override;
    ErrorCode writeTrim(uint32_t number, uint32_t code) override;
    ErrorCode select(const CaliSubject& subject) override;
    ErrorCode startAdjustment(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode adjust(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode cleanUp(CaliWork ended) override;

    bool calibrate(const CaliSubject& subject, CaliCodes& codes) override;

private:
    static CaliTree tree(const Rv302CaliSpec& spec);

    ErrorCode setOutputRange(uint32_t channel, uint32_t gain);
    ErrorCode setOutput(uint32_t channel, uint32_t code);
    ControlTransfer programsOutputs() const;
    ErrorCode setInputRanges(ValueRange range);
    uint32_t levelOf(const CaliPlace& place) const { return m_spec.levels[place.isGain()]; }
    ErrorCode startOutput(const CaliSubject& subject, CaliCodes& codes);
    bool isSetUpFor(const CaliPlace& place) const;

    bool inputFollowsOutput();
    bool calibrateAmplifier(const CaliSubject& subject, uint32_t& code);
    bool calibrateConverter(const CaliSubject& subject, CaliCodes& codes);
    std::optional<double> errorAt(uint32_t trim);
    bool feed(ValueRange range, uint32_t code);
    std::optional<double> measure(ValueRange range);

    const Rv302CaliSpec& m_spec;
    const ModuleController m_controller;
};

#endif

// Calibration of input cards that scale their readings by two codes: what the converter makes of two
// reference voltages. A run measures these for each range and hands them to the card; the references
// themselves are trimmed by hand, with a meter at the card's test points.
#ifndef TWO_POINT_MODULE_H
#define TWO_POINT_MODULE_H

#include <span>

#include "drivers/common/calibration/card_cali_module.h"

struct TwoPointSpec {
    TrimPort port;
    RegisterField source; // selects a reference, or zero
    uint32_t sourceAtRest = 0;
    RegisterField routing; // where the source goes; 0 at rest

    // A measurement
    RegisterField sample; // of the first channel
    uint32_t channelStep;
    uint32_t settlingTime;       // milliseconds
    uint32_t readsPerSample = 1; // of which the last one counts
    uint32_t sampleGap = 0;      // milliseconds

    uint32_t sharedCodes = 0; // where the plug-in keeps the codes in the shared block; 0: the kernel does
    uint32_t pairs = 0;       // of these
};

// A reference that is trimmed by hand
struct TrimmedReference {
    const wchar_t* name;
    const wchar_t* target;
};

constexpr TrimmedReference kTenToOneVolt[] = {
    {L"+10V", L"+9.99975 ~ +10.00025 V"},
    {L"+5V", L"+4.99987 ~ +5.00012 V"},
    {L"+2V", L"+1.99995 ~ +2.00005 V"},
    {L"+1V", L"+0.999975 ~ +1.000025 V"},
};

class TwoPointModule : public CardCaliModule {
public:
    // Subjects 0x10101, 0x20101 and so on, like `pattern`, whose trim is that of the first one. Its
    // description names the reference as {1}.
    static std::vector<CaliSubject> references(std::span<const TrimmedReference> list, CaliSubject pattern);
    // Subjects of section 0x201, like `pattern`: zero and full scale of each range of each channel, with the
    // channel's two trims.
    static std::vector<CaliSubject> channelPoints(uint32_t channels, std::span<const VRG_INFO> ranges,
                                                  CaliSubject pattern);

protected:
    TwoPointModule(DeviceModule& device, CaliTree tree, const TwoPointSpec& spec);

    // By default selects the subject, measures, and shows the code that the card has taken.
    bool calibrate(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode cleanUp(CaliWork ended) override;
    // Puts the program's channel settings in force again.
    virtual ErrorCode reapplySettings() { return reapply(m_inputs, {CFG_VrgTypeOfChannels}); }

    void route(uint32_t source, uint32_t routing);
    std::optional<uint32_t> measure(uint32_t channel) const;

private:
    ErrorCode shareCodes();

    const TwoPointSpec m_spec;
};

#endif

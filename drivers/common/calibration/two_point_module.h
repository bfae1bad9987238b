// Calibration of input cards that scale their readings by two codes: what the converter makes of two
// reference voltages. A run measures both for each range and hands them to the card, or none of them; the
// references themselves are trimmed by hand, with a meter at the card's test points.
#ifndef TWO_POINT_MODULE_H
#define TWO_POINT_MODULE_H

#include <span>

#include "drivers/common/calibration/card_cali_module.h"

struct TwoPointSpec {
    TrimPort port;
    RegisterField source; // selects a reference, or zero
    uint32_t sourceAtRest = 0;
    // By the gain code of a range, which is also the number of its reference
    std::array<uint32_t, 4> zeroSources = {};
    RegisterField routing; // where the source goes; 0 at rest

    // A measurement
    RegisterField sample; // of the first channel
    uint32_t channelStep;
    RegisterField gainSelect = {};    // likewise
    std::span<const VRG_INFO> ranges; // that are calibrated
    uint32_t settlingTime;            // milliseconds
    uint32_t readsPerSample = 1;      // of which the last one counts
    uint32_t sampleGap = 0;           // milliseconds

    uint32_t pairs = 0; // of codes that the plug-in keeps in the shared block; 0: the kernel driver does
};

// A reference that is trimmed by hand
struct TrimmedReference {
    const wchar_t* name;
    const wchar_t* target;
};

// A card whose references are +10 V, +5 V, +2 V and +1 V
struct TenToOneVoltCard {
    CaliSectionType referenceType;
    const wchar_t* positivePoint;
    const wchar_t* negativePoint;
    uint32_t firstReferenceTrim;
};

class TwoPointModule : public CardCaliModule {
public:
    static constexpr uint32_t kReferenceSection = 0x101;
    static constexpr uint32_t kChannelSection = 0x201;

    // Gives the section a subject for each reference, like `pattern`, whose trim is that of the first one.
    // Its description names the reference as {1}.
    static CaliSection withReferences(CaliSection section, std::span<const TrimmedReference> references,
                                      const CaliSubject& pattern);
    // Subjects of the channels' section, like `pattern`: zero and full scale of each range of each channel,
    // with the channel's two trims.
    static std::vector<CaliSubject> channelPoints(uint32_t channels, std::span<const VRG_INFO> ranges,
                                                  const CaliSubject& pattern);
    static CaliTree treeOf(const TenToOneVoltCard& card, std::vector<CaliSubject> points);

protected:
    TwoPointModule(DeviceModule& device, CaliTree tree, const TwoPointSpec& spec);

    ErrorCode select(const CaliSubject& subject) override;
    // Switches the reference for the lower or the upper point of a range to its channel, and answers its
    // volts. By default these are zero and the end of the range.
    virtual double feed(const CaliPlace& place, CaliKind point);
    // A range has a subject for both codes, or one for each: then the first one's step finds both.
    bool calibrate(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode cleanUp(CaliWork ended) override;
    bool canLoad() const override { return !anyClockedWorkRuns(); }
    ErrorCode codesLoaded() override;
    // Puts the program's channel settings in force again.
    virtual ErrorCode reapplySettings() { return reapply(m_inputs, {CFG_VrgTypeOfChannels}); }

    void route(uint32_t source, uint32_t routing);

private:
    std::optional<uint32_t> measure(uint32_t channel) const;
    bool calibrateRange(const CaliSubject& subject);
    ErrorCode putCodesInForce();

    const TwoPointSpec m_spec;
    std::array<uint32_t, 2> m_found = {}; // of the last range
};

#endif

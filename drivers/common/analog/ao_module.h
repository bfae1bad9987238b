// The analog outputs of every card and USB module, driven by an `AoSpec`: ranges, external references, maps
// from values to codes, and instant output. `BufferedAoModule` adds clocked output.
//
// After a re-plug the ranges are back, but the outputs are not.
#ifndef AO_MODULE_H
#define AO_MODULE_H

#include <optional>

#include "drivers/common/analog/ao_spec.h"
#include "drivers/common/analog/scale_map.h"
#include "drivers/common/device/module_part.h"

class AoModule : public FunctionModule<DaqAoModule> {
public:
    AoModule(DeviceModule& device, const AoSpec& spec);

    ErrorCode WriteSamples(uint32_t start, uint32_t count, void* raw, double* scaled) override;
    ErrorCode GetScaleTable(uint32_t channel, uint32_t& size, MapFuncPiece* pieces) override;
    ErrorCode SetScaleTable(uint32_t channel, uint32_t size, MapFuncPiece* pieces) override;

    void reload() override;
    void restore() override { followRanges({0, m_spec.channels}); }
    void restored() override;

    const AoSpec& spec() const { return m_spec; }
    virtual bool isRunning() const { return false; } // clocked output

    // For a calibration, which holds the device's lock.
    uint32_t gainOf(uint32_t channel) const;
    // How often the card has been sent ranges, each time in place of those of a calibration.
    uint32_t settingsSent() const { return m_settingsSent; }
    // The last sample that this opener wrote at once; where it knows none, that of an output at rest.
    uint32_t programsSample(uint32_t channel) const;
    ErrorCode resendSamples(uint32_t start, uint32_t count);

protected:
    // Channels in the order of their samples: `count` from `start` on, going on from the last to channel 0.
    struct Scan {
        uint32_t start;
        uint32_t count;
    };

    // ---- What a family may do in its own way ----

    // Fills the table with a channel's map for a range. `reference` counts for external references alone.
    virtual void buildMap(uint32_t channel, const VRG_INFO& range, double reference,
                          SCALE_TABLE* table) const;
    // Hands one sample for each channel of the scan to the converters.
    virtual ErrorCode put(Scan scan, const uint32_t* samples);
    // `ErrorPropNotSpted` for a property that the module does not keep.
    virtual ErrorCode property(const PropertyAccess& access);

    // The samples of values that follow each other scan by scan, the first one at `position` of its scan.
    ErrorCode scale(const double* values, uint32_t* samples, uint32_t count, Scan scan,
                    uint32_t position) const;
    // The sample of 0, or of the end of the channel's range that is nearest to it.
    uint32_t sampleAtRest(uint32_t channel) const;
    // Others may have changed the ranges: the maps follow now.
    void followRanges(Scan scan);
    // The outputs no longer carry what was written at once.
    void forgetSamples(Scan scan);

    const AoSpec& m_spec;

private:
    ErrorCode write(Scan scan, const uint32_t* samples);
    ErrorCode sendSamples(Scan scan, const uint32_t* samples) const;

    const VRG_INFO* rangeOf(uint32_t gain) const;
    double referenceOf(ValueRange range) const;
    bool isStale(uint32_t channel) const;
    void rebuildMap(uint32_t channel, std::optional<double> ownReference = {});
    ErrorCode resolveChannel(uint32_t& channel, WrongChannel rule) const;

    ErrorCode accessProperty(const PropertyAccess& access) final;
    ErrorCode readRanges(const PropertyAccess& access);
    ErrorCode writeRanges(const PropertyAccess& access);
    ErrorCode sendRanges(const uint32_t* gains, bool putsToRest = true);
    ErrorCode referenceProperty(const PropertyAccess& access, ValueRange range);
    ErrorCode channelReferencesProperty(const PropertyAccess& access);

    // A map has no pieces while its channel's gain code is none of the card's ranges, or the external
    // reference was not told.
    ScaleMap m_maps[kMaxOutputs];
    std::optional<uint32_t> m_written[kMaxOutputs];
    uint32_t m_awaitRest = 0; // outputs that have yet to go to rest in a new range, a bit for each
    uint32_t m_settingsSent = 0;
};

#endif

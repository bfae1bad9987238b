// The analog inputs of a remote device. Its samples pass only the maps that a program has given: those of the
// ranges are for programs that scale raw data themselves.
#ifndef LUMO_ANALOG_INPUT_H
#define LUMO_ANALOG_INPUT_H

#include "drivers/lumo300/plug_in/slave_ranges.h"

namespace lumo {

class DaqAiImpl final : public RemoteModule<DaqAiModule> {
public:
    explicit DaqAiImpl(RemoteDevice& device);

    // Once, before all else.
    ErrorCode Initialize();

    ErrorCode ReadSamples(uint32_t start, uint32_t count, void* raw, double* scaled) override;
    ErrorCode GetScaleTable(uint32_t channel, uint32_t& size, MapFuncPiece* pieces) override;
    ErrorCode SetScaleTable(uint32_t channel, uint32_t size, MapFuncPiece* pieces) override;

private:
    // Of all channels
    struct Samples {
        uint32_t raw[kMostAnalogChannels] = {};
        double scaled[kMostAnalogChannels] = {};
    };

    ErrorCode accessProperty(const PropertyAccess& access) override;
    ErrorCode copySettings() override;

    ErrorCode askForDivisor();

    // The three ways to read
    Result readCodes(Samples& samples) const;
    Result readScaledIntegers(Samples& samples) const;
    Result readMeasured(Samples& samples) const;

    void applyGivenMaps(Samples& samples) const;
    Result replaceBurntOut(Samples& samples) const;
    double divisorOf(const VRG_INFO& range) const;
    void buildMap(const VRG_INFO& range, SCALE_TABLE* table) const;

    ErrorCode readBurnOutTypes(const PropertyAccess& access);
    ErrorCode writeBurnOutTypes(const PropertyAccess& access);
    ErrorCode askForBurnOutType(uint16_t channel);
    ErrorCode sendBurnOutType(uint16_t channel, BurnoutRetType type) const;
    ErrorCode accessRate(const PropertyAccess& access);

    const uint32_t m_count;
    double m_temperatureDivisor = 10; // before the ranges, whose maps are built with it
    SlaveRanges m_ranges;
    BurnoutRetType m_burnOutTypes[kMostAnalogChannels] = {}; // as they were last
    double m_burnOutValues[kMostAnalogChannels] = {};
};

} // namespace lumo

#endif

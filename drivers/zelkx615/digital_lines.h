// The four digital inputs and four digital outputs of the KX-615.
#ifndef KX615_DIGITAL_LINES_H
#define KX615_DIGITAL_LINES_H

#include "drivers/common/digital/dio_module.h"

constexpr FourTimes kDigitalBlockTimes(1.31);

constexpr EventRow kOwnDigitalEvents[] = {
    {EvtDiintChannel000, 1, 4}, {EvtDiCosintPort000, 5}, {EvtDiPmintPort000, 6}};
constexpr EventRow kOtherDigitalEvents[] = {{EvtPropertyChanged, 0}};

constexpr DioSpec kDigitalLines = {
    .inputs = {.ports = 1, .channelsOfPort = 4, .registers = 0x104, .inversion = {0x5D, 1}},
    .outputs = {.ports = 1, .highestBit = 3, .registers = 0x100, .copy = 0x5C},
    .filter = {.blockTime = {0x70, 4}, .scale = &kDigitalBlockTimes},
    .edges = {.accepted = kOneOrBothEdges, .codes = {0x5E, 4}},
    .pattern = {.masks = {0x67, 1}, .values = {0x68, 1}},
    .events = {0x4CC, kOwnDigitalEvents, kOtherDigitalEvents, {.first = 0x76, .size = 3, .ports = 1}},
};

class Kx615Lines final : public DioModule {
public:
    using DioModule::DioModule;

private:
    static constexpr BlockRange kFilters = {0x69, 4}; // a byte for each channel, not a mask
    static constexpr uint32_t kPins = 4;
    static constexpr uint32_t kPinSources = 0x180;    // registers, with the source in the highest byte
    static constexpr uint32_t kFirstOutputBit = 0x10; // as a source

    // The card takes whole words only.
    uint8_t readRegister(uint32_t offset) const override
    {
        return uint8_t(m_registers.read<uint32_t>(offset));
    }
    void writeRegister(uint32_t offset, uint8_t value) override
    {
        m_registers.write<uint32_t>(offset, value);
    }

    // The output pins may have been given to the counters.
    void beforeOutput() override
    {
        for (uint32_t pin = 0; pin < kPins; pin++) {
            m_registers.write<uint32_t>(kPinSources + 4 * pin, (kFirstOutputBit + pin) << 24);
        }
    }

    ErrorCode accessProperty(const PropertyAccess& access) override
    {
        return access.id == CFG_NoiseFilterEnabledChannels ? accessBytes(access, kFilters, kSetFilterMasks)
                                                           : DioModule::accessProperty(access);
    }
};

#endif

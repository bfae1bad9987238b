// The analog outputs of a remote device.
#ifndef LUMO_ANALOG_OUTPUT_H
#define LUMO_ANALOG_OUTPUT_H

#include "drivers/lumo300/plug_in/slave_ranges.h"

namespace lumo {

class DaqAoImpl final : public RemoteModule<DaqAoModule> {
public:
    explicit DaqAoImpl(RemoteDevice& device);

    ErrorCode WriteSamples(uint32_t start, uint32_t count, void* raw, double* scaled) override;
    ErrorCode GetScaleTable(uint32_t channel, uint32_t& size, MapFuncPiece* pieces) override;
    ErrorCode SetScaleTable(uint32_t channel, uint32_t size, MapFuncPiece* pieces) override;

private:
    ErrorCode accessProperty(const PropertyAccess& access) override;
    ErrorCode copySettings() override { return m_ranges.follow(); }

    ErrorCode writeRanges(const PropertyAccess& access);
    ErrorCode checkMap(uint32_t channel);
    ErrorCode send(uint32_t channel, uint16_t code) const;

    const uint32_t m_count;
    SlaveRanges m_ranges;
};

} // namespace lumo

#endif

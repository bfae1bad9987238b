// The digital lines of the KX-4xxH cards, with an interrupt for each channel. The kernel driver tells how
// many ports have which function.
#ifndef KXDIOH_DIGITAL_LINES_H
#define KXDIOH_DIGITAL_LINES_H

#include "drivers/common/digital/dio_module.h"

class Kx4xxHLines final : public DioModule {
public:
    explicit Kx4xxHLines(DeviceModule& device);

private:
    ErrorCode accessProperty(const PropertyAccess& access) override;
    bool offersHandle(EventId id) const override { return takesSnapshots(id); }
    bool takesSnapshots(EventId id) const override;
    bool stopsSnapshots(EventId id) const override { return DioModule::takesSnapshots(id); }

    ErrorCode accessSingleEdges(const PropertyAccess& access);
    uint32_t interruptChannels() const { return m_spec.edges.rising.size * kPortWidth; }
};

#endif

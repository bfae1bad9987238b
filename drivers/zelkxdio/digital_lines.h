// The digital lines of the KX-4xx cards. The kernel driver tells how many ports have which function.
#ifndef KXDIO_DIGITAL_LINES_H
#define KXDIO_DIGITAL_LINES_H

#include "drivers/common/digital/dio_module.h"

class Kx4xxLines final : public DioModule {
public:
    explicit Kx4xxLines(DeviceModule& device);

    ErrorCode DoWriteBit(uint32_t port, uint32_t bit, uint8_t value) override;

private:
    ErrorCode accessProperty(const PropertyAccess& access) override;
    bool offersHandle(EventId id) const override;
    bool takesSnapshots(EventId id) const override;

    ErrorCode accessFreeze(const PropertyAccess& access);
    ErrorCode commandFreeze(uint32_t command) const;
};

#endif

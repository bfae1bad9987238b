// The digital lines of the KX-981: up to two ports of inputs and of outputs, as the kernel driver counts
// them.
#ifndef KX981_DIGITAL_LINES_H
#define KX981_DIGITAL_LINES_H

#include "drivers/common/digital/dio_module.h"

class Kx981Lines final : public DioModule {
public:
    explicit Kx981Lines(DeviceModule& device);

private:
    bool offersHandle(EventId id) const override;
};

#endif

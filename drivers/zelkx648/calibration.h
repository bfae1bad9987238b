// The calibration of the KX-648: four references by hand, then each range on channel 0, for all channels.
#ifndef KX648_CALIBRATION_H
#define KX648_CALIBRATION_H

#include "drivers/common/calibration/two_point_module.h"

class Kx648Calibration : public TwoPointModule {
public:
    explicit Kx648Calibration(DeviceModule& device);

protected:
    ErrorCode prepareRun(const CaliSection& section) override;
    ErrorCode reapplySettings() override;
};

#endif

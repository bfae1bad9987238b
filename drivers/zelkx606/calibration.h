// The calibration of the KX-606-A and KX-606L-A: four references by hand, then each voltage range of each
// channel between a negative and a positive one of them.
#ifndef KX606_CALIBRATION_H
#define KX606_CALIBRATION_H

#include "drivers/common/calibration/two_point_module.h"

class Kx606Calibration : public TwoPointModule {
public:
    explicit Kx606Calibration(DeviceModule& device);

protected:
    ErrorCode select(const CaliSubject& subject) override;
    double feed(const CaliPlace& place, CaliKind point) override;
};

#endif

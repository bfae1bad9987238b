// The calibration of the NM-527 and NM-527L: four references by hand, then each range of each channel.
#ifndef NM527_CALIBRATION_H
#define NM527_CALIBRATION_H

#include "drivers/common/calibration/two_point_module.h"

class Nm527Calibration : public TwoPointModule {
public:
    explicit Nm527Calibration(DeviceModule& device);

protected:
    ErrorCode select(const CaliSubject& subject) override;
    ErrorCode adjust(const CaliSubject& subject, CaliCodes& codes) override;
    bool calibrate(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode cleanUp(CaliWork ended) override;
    ErrorCode refuse(ObjectId id, CaliWork asked) const override;
};

#endif

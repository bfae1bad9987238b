// The calibration of the KX-634: four references by hand, then each range of each channel.
#ifndef KX634_CALIBRATION_H
#define KX634_CALIBRATION_H

#include "drivers/common/calibration/two_point_module.h"

class Kx634Calibration : public TwoPointModule {
public:
    explicit Kx634Calibration(DeviceModule& device);

protected:
    ErrorCode readTrim(uint32_t number, uint32_t& code) override;
    ErrorCode writeTrim(uint32_t number, uint32_t code) override;
    ErrorCode store(CaliStorage command) override;
    ErrorCode prepareRun(const CaliSection& section) override;
    bool calibrate(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode reapplySettings() override;

private:
    ErrorCode writeConverter(uint32_t converter, uint32_t address, uint32_t data);
};

#endif

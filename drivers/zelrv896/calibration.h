// The calibration of the RV-896: offset and gain of each output in each range, by hand with a meter.
#ifndef RV896_CALIBRATION_H
#define RV896_CALIBRATION_H

#include "drivers/common/calibration/usb_cali_module.h"

class Rv896Calibration : public UsbCaliModule {
public:
    explicit Rv896Calibration(DeviceModule& device);

protected:
    ErrorCode store(CaliStorage command) override;
    ErrorCode select(const CaliSubject& subject) override;
    ErrorCode readCodes(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode startAdjustment(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode adjust(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode cleanUp(CaliWork ended) override;

private:
    // Both wait until the module has done it.
    ErrorCode setParameter(uint32_t number, uint32_t value);
    ErrorCode setRegister(uint32_t number, uint32_t value);
    ErrorCode waitUntilDone();

    uint32_t m_channel = 0;       // that was selected last
    uint32_t m_selectedAfter = 0; // so many of the program's settings
};

#endif

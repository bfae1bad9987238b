// The calibration of the KX-621 and KX-621L: the clock to calibrate at and the reference by hand, then both
// offsets and the gain of each channel, which the card applies itself.
#ifndef KX621_CALIBRATION_H
#define KX621_CALIBRATION_H

#include "drivers/common/calibration/card_cali_module.h"

class Kx621Calibration : public CardCaliModule {
public:
    explicit Kx621Calibration(DeviceModule& device);

protected:
    ErrorCode select(const CaliSubject& subject) override;
    ErrorCode readCodes(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode startAdjustment(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode adjust(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode prepareRun(const CaliSection& section) override;
    bool calibrate(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode cleanUp(CaliWork ended) override;

private:
    void setClock();
    void prepareConverters();
    void route(uint32_t source, uint32_t channels);
    bool calibrateRange(const CaliSubject& subject, uint32_t row, CaliCodes& codes);

    uint32_t m_clockRate = 100'000; // Hz
};

#endif

// The calibration of the KL-258-BE, which has no inputs: two references by hand, then a comparator's own
// offsets, then each voltage range of each output against that comparator, or by hand.
#ifndef KL258_CALIBRATION_H
#define KL258_CALIBRATION_H

#include "drivers/common/calibration/card_cali_module.h"

class Kl258Calibration : public CardCaliModule {
public:
    explicit Kl258Calibration(DeviceModule& device);

protected:
    ErrorCode select(const CaliSubject& subject) override;
    ErrorCode readCodes(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode startAdjustment(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode adjust(const CaliSubject& subject, CaliCodes& codes) override;
    bool calibrate(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode cleanUp(CaliWork ended) override;

private:
    void drive(const CaliPlace& place, CaliKind kind, uint32_t code);
    std::optional<double> compare();
};

#endif

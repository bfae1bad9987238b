// The calibration of the KX-693 and KX-693L: the reference by hand, then for each output the codes at which a
// comparator finds it equal to zero and to the reference.
#ifndef KX693_CALIBRATION_H
#define KX693_CALIBRATION_H

#include "drivers/common/calibration/card_cali_module.h"

class Kx693Calibration : public CardCaliModule {
public:
    explicit Kx693Calibration(DeviceModule& device);

protected:
    ErrorCode readTrim(uint32_t number, uint32_t& code) override;
    ErrorCode writeTrim(uint32_t number, uint32_t code) override;
    ErrorCode store(CaliStorage command) override;
    ErrorCode codesLoaded() override;
    ErrorCode adjust(const CaliSubject& subject, CaliCodes& codes) override;
    bool calibrate(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode cleanUp(CaliWork ended) override;

private:
    ErrorCode ask(uint32_t command, uint32_t& answer);
    ErrorCode readBetweenWrites(uint32_t number, uint32_t pauses);
    bool compareWith(uint32_t input);
    bool measureTargets();

    double m_targets[2] = {}; // what the comparator makes of zero and of the reference
};

#endif

// The calibration of the KODA-249, by hand with a meter: for each range of each output, the two codes at
// which it carries the range's two calibration points.
#ifndef KODA_OUTPUT_CALIBRATION_H
#define KODA_OUTPUT_CALIBRATION_H

#include "drivers/zelkoda/calibration/koda_calibration.h"

class Koda249Calibration : public KodaCalibration {
public:
    explicit Koda249Calibration(DeviceModule& device);

    uint32_t subject_getTargetRange(ObjectId id, uint32_t capacity, wchar_t* text) override;
    uint32_t subject_AdjCodeGetCurrentState(ObjectId id, double* value, uint32_t* count,
                                            uint32_t* codes) override;
    ErrorCode subject_ManualAdjSetCode(ObjectId id, uint32_t count, uint32_t* codes) override;

protected:
    ErrorCode codesLoaded() override;
    ErrorCode select(const CaliSubject& subject) override;
    ErrorCode readCodes(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode startAdjustment(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode adjust(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode cleanUp(CaliWork ended) override;
};

#endif

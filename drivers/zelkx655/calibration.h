// The calibration of the KX-655 and QD-655. Ids have four bits each for solution, section and subject.
#ifndef KX655_CALIBRATION_H
#define KX655_CALIBRATION_H

#include "drivers/common/calibration/first_generation_calibration.h"

class Kx655Calibration : public FirstGenerationCalibration {
public:
    explicit Kx655Calibration(DeviceModule& device);

protected:
    bool usesOutputs(const CaliSection& section) const override;
    ErrorCode prepareInputs(const CaliSubject& subject) override;
    void prepareOutputRun() override;
    void haltPacers() override;
    void haltOutputs() override;
    void resumeInputs() override;
    void resumeOutputs() override;
    void run(const CaliSection& section) override;
    bool calibrate(const CaliSubject& subject, CaliCodes& codes) override;

private:
    bool calibrateGain(const CaliSubject& gain, const CaliSubject& offset, CaliCodes& codes);
};

#endif

// The calibration of the analog-input modules. A section is the offset or the gain of one channel in one
// range. Its run sets the channel up and waits while the user applies the signal. When the program terminates
// it, the module's firmware measures that signal and makes the code; a run that ends otherwise makes none.
#ifndef KODA_INPUT_CALIBRATION_H
#define KODA_INPUT_CALIBRATION_H

#include "drivers/zelkoda/calibration/input_trees.h"
#include "drivers/zelkoda/calibration/koda_calibration.h"
#include "drivers/zelkoda/converter_setup.h"

// As it stands, the calibration of the KODA-238.
class InputCalibration : public KodaCalibration {
public:
    InputCalibration(DeviceModule& device, const InputCaliSpec& spec)
        : KodaCalibration(device, inputTree(spec))
    {
    }

    uint32_t getSolutionList(uint32_t capacity, ObjectId* list) override;

protected:
    using KodaCalibration::KodaCalibration;

    // ---- Where the modules differ
    // Shows the codes of all subjects that show none yet.
    virtual ErrorCode readAllCodes();
    virtual ErrorCode setUp(const CaliPlace& place) { return setGain(place.channel, place.range->Gain); }
    // While the run waits; false makes it fail.
    virtual bool keepConverting(uint32_t channel);
    // Whether the channel has the subject's signal, and what it reads.
    virtual bool seesReference(const CaliSubject& subject, double& value);
    virtual bool makeCode(const CaliSubject& subject, CaliCodes& codes);

    ErrorCode readCodes(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode codesLoaded() override;
    ErrorCode prepareRun(const CaliSection& section) override;
    bool calibrate(const CaliSubject& subject, CaliCodes& codes) override;
    void showFormerCodes(const CaliSubject& subject, CaliCodes& codes) override;
    void terminateRun() override { m_finishing = true; }
    // Programs may use the other channels while a run waits for the user.
    CalibrationClaim::Channels channelsTaken(const CaliSubject& subject, CaliWork) const override
    {
        return {.inputs = 1u << subject.place.channel};
    }
    ErrorCode cleanUp(CaliWork ended) override;

    // The other channels get the program's gain.
    ErrorCode setGain(uint32_t channel, uint32_t gain, uint8_t request = kAllWords);
    uint32_t codeAt(uint32_t pair, CaliKind kind) const; // in the block
    void showAtFirst(const CaliSubject& subject, uint32_t code);
    std::optional<uint32_t> read(uint32_t channel, double* value); // the latest code
    bool commandCode(const CaliSubject& subject);                  // of the signal that its channel has

    const std::vector<CaliSection>& m_sections = m_tree.solutions[0].sections;
    std::map<ObjectId, uint32_t> m_lastCodes; // as read or made, whatever the subjects show

private:
    void knowCodes();
    bool keepSetUp(const CaliPlace& place);

    bool m_knowsCodes = false;
    std::optional<uint32_t> m_setUpAfter; // so many of the program's settings
    std::atomic<bool> m_finishing = false;
};

class Koda214Calibration : public InputCalibration {
public:
    using InputCalibration::InputCalibration;

protected:
    ErrorCode readAllCodes() override;
    ErrorCode setUp(const CaliPlace& place) override;
    bool keepConverting(uint32_t) override { return true; }
    ErrorCode cleanUp(CaliWork ended) override;
};

// One run calibrates all channels, and an offset all thermometers that are wired alike.
class Koda226Calibration : public InputCalibration {
public:
    using InputCalibration::InputCalibration;

protected:
    bool keepConverting(uint32_t channel) override;
    bool seesReference(const CaliSubject& subject, double& value) override;
    bool makeCode(const CaliSubject& subject, CaliCodes& codes) override;
};

// A section must be prepared before it is started.
class Koda253Calibration : public InputCalibration {
public:
    using InputCalibration::InputCalibration;

    ErrorCode section_Prepare(ObjectId id) override;
    void section_BatchTerminate(ObjectId id) override;
    void stopWork() override;

protected:
    ErrorCode prepareRun(const CaliSection& section) override;
    ErrorCode cleanUp(CaliWork ended) override;

private:
    void undoPreparation();

    const CaliSection* m_prepared = nullptr;
    bool m_switched = false; // by a preparation that no run has followed
};

#endif

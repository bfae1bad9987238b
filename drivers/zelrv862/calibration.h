// The calibration of the RV-862: five references by hand, then the inputs against these, and at last the
// outputs against the first input. Each channel has an offset and a gain of 24 bits for each of its ranges.
#ifndef RV862_CALIBRATION_H
#define RV862_CALIBRATION_H

#include "drivers/common/calibration/usb_cali_module.h"
#include "drivers/zelrv862/code_search.h"

class Rv862Calibration : public UsbCaliModule {
public:
    enum Section : uint32_t { References = 0x101, Inputs = 0x201, Outputs = 0x301 };

    explicit Rv862Calibration(DeviceModule& device);

protected:
    ErrorCode store(CaliStorage command) override;
    ErrorCode select(const CaliSubject& subject) override;
    ErrorCode readCodes(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode startAdjustment(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode adjust(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode prepareRun(const CaliSection& section) override;
    bool calibrate(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode cleanUp(CaliWork ended) override;

private:
    // The offset or the gain of a subject, as a run finds it.
    struct Phase {
        std::function<bool()> setUp; // brings the level that it is found with to the converter
        CodeSearch search;
    };

    static CaliTree tree();
    static Section sectionOf(const CaliSubject& subject) { return Section(subject.id & 0xFFFF); }

    ErrorCode selectOutput(const CaliPlace& place);
    ErrorCode setConverterWord(uint32_t first, uint32_t value);

    bool calibrateInput(const CaliSubject& subject, uint32_t& offset, uint32_t& gain);
    bool calibrateOutput(const CaliSubject& subject, uint32_t& offset, uint32_t& gain);
    bool alternate(const Phase& offsetPhase, uint32_t& offset, const Phase& gainPhase, uint32_t& gain);
    bool settle(const UsbCommand& command);
    std::optional<uint32_t> measure(uint32_t channel);

    bool m_drivesOutputs = false;
};

#endif

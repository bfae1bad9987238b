// The calibration of the RV-874: offset and gain of each input, by hand with a voltage source. While a code
// is adjusted, the subject shows what the channel reads with it.
#ifndef RV874_CALIBRATION_H
#define RV874_CALIBRATION_H

#include "drivers/common/calibration/cali_module.h"

class Rv874Calibration : public CaliModule {
public:
    explicit Rv874Calibration(DeviceModule& device);

protected:
    ErrorCode readTrim(uint32_t number, uint32_t& code) override;
    ErrorCode writeTrim(uint32_t number, uint32_t code) override;
    ErrorCode store(CaliStorage command) override;
    ErrorCode startAdjustment(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode adjust(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode cleanUp(CaliWork ended) override;

    bool isWatched(const CaliSubject&) const override { return true; }
    std::optional<double> watch(const CaliSubject& subject) override;

private:
    // The module's reply; none when it refuses.
    std::optional<uint32_t> ask(uint32_t command, uint32_t value);
    std::optional<uint32_t> readWith(uint32_t trim, uint32_t code);

    uint32_t m_code = 0;        // that the module has taken last; under the device's lock
    bool m_hasMeasured = false; // since the adjustment began
};

#endif

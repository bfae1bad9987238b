// What the calibrations of all modules have in common. Their controller takes the commands, and the block
// shows each channel's two codes for the range that the kernel driver has given it. So codes of other ranges
// are reached by taking the program's ranges away for a while.
#ifndef KODA_CALIBRATION_H
#define KODA_CALIBRATION_H

#include "drivers/common/calibration/cali_module.h"
#include "drivers/zelkoda/control_transfer.h"

class KodaCalibration : public CaliModule {
public:
    void restored() override;

protected:
    KodaCalibration(DeviceModule& device, CaliTree tree);

    ErrorCode readTrim(uint32_t number, uint32_t& code) override;
    ErrorCode writeTrim(uint32_t number, uint32_t code) override;
    bool canLoad() const override { return !anyClockedWorkRuns(); }

    ModuleController controller() const { return controllerOf(m_kernel); }

    // For one channel, or for all.
    ErrorCode borrowRange(const VRG_INFO& range, std::optional<uint32_t> channel = {});
    ErrorCode giveRangesBack();

    const uint32_t m_channels;

private:
    using Ranges = std::vector<uint32_t>;

    Ranges programsRanges() const;
    ErrorCode accessRanges(Ranges& ranges, uint32_t flags) const;

    // Both are empty while the program has its ranges.
    Ranges m_taken;
    Ranges m_given; // in their place
};

#endif

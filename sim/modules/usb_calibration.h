// What the calibrations of all simulated USB modules have. Their firmware takes requests that the kernel
// driver only passes on, so a channel can work in another range than the block says, until the kernel driver
// sets one again.
#ifndef ZELK_SIM_USB_CALIBRATION_H
#define ZELK_SIM_USB_CALIBRATION_H

#include "sim/modules/calibration.h"

namespace sim {

class ZEL_EXPORT UsbCalibration : public Calibration {
public:
    bool atRest() const override;

protected:
    using Calibration::Calibration;

    // The modules before this one find the saved codes when the power is back.
    void powerDown() override { m_working = m_saved; }

    void settingsTaken() override { m_inputGains.clear(); }
    uint32_t gainOf(uint32_t channel, uint32_t set) const override;
    void outputRangeTaken(uint32_t channel, uint32_t) override { m_outputGains.erase(channel); }
    uint32_t outputGainOf(uint32_t channel, uint32_t set) const override;

    // False for a gain code that the module does not have.
    bool switchInput(uint32_t channel, uint32_t gain);
    bool switchOutput(uint32_t channel, uint32_t gain);
    uint32_t inputGain(uint32_t channel) const;
    uint32_t outputGain(uint32_t channel) const;

    // For converters whose offset is a signed code of 16 bits, and whose gain turns about the low end of the
    // range. One step of either moves the high end by half a code.
    double trimmed(double value, const Range& range, Trim offset, Trim gain) const;

private:
    std::map<uint32_t, uint32_t> m_inputGains; // by channel, where they are not the kernel driver's
    std::map<uint32_t, uint32_t> m_outputGains;
};

// Modules that take commands in blocks of 512 bytes: {504, whether an answer is fetched, command, target, 0,
// data}
class ZEL_EXPORT BlockCalibration : public UsbCalibration {
protected:
    enum Target : uint16_t { Device = 2, Inputs = 0x100, Outputs = 0x200 };

    using UsbCalibration::UsbCalibration;

    // Commands and writes answer 0 or an errno.
    virtual int runCommand(uint32_t command, Target target, const Request& request) = 0;
    virtual int writeParameter(uint32_t number, uint32_t value) = 0;
    virtual std::optional<uint32_t> readParameter(uint32_t number) = 0;

private:
    size_t argumentSize(uint32_t request, uintptr_t argument) const override;
    int serve(const Request& request) override;

    std::optional<uint32_t> m_answer;
};

// Modules that take control transfers of 256 bytes: {request, slot and unit, address, data}. Their controller
// is busy for a while after each command.
class ZEL_EXPORT ControllerCalibration : public UsbCalibration {
protected:
    struct Transfer {
        bool in;
        uint32_t request;
        uint32_t unit;
        uint32_t address;

        bool operator==(const Transfer&) const = default;
    };
    static constexpr bool kIn = true;
    static constexpr bool kOut = false;
    static constexpr uint32_t kDataAt = 4;

    using UsbCalibration::UsbCalibration;

    int serve(const Request& request) override;
    // ENOTTY for those that are not about calibration.
    virtual int serveTransfer(const Transfer& transfer, const Request& request) = 0;
    // Any but the storage commands. The result; none for a command that the module does not have.
    virtual std::optional<uint32_t> runCommand(uint32_t number, uint32_t value) = 0;

private:
    int takeCommand(uint32_t number, uint32_t value);

    bool m_busy = false;
    uint32_t m_result = 0;
};

} // namespace sim

#endif

#include "sim/modules/usb_calibration.h"

#include <algorithm>
#include <utility>

#include "linux/ioctls.h"
#include "sim/card.h"
#include "sim/machine_lock.h"
#include "sim/modules/analog_input.h"
#include "sim/modules/analog_output.h"

namespace sim {

namespace {

bool isPassedOn(uint32_t request)
{
    return request == IOCTL_DEV_DBG_USB_OUT || request == IOCTL_DEV_DBG_USB_IN;
}

} // namespace

bool UsbCalibration::atRest() const
{
    MachineLock lock;
    return m_inputGains.empty() && m_outputGains.empty() && !sourceIsOn();
}

uint32_t UsbCalibration::gainOf(uint32_t channel, uint32_t set) const
{
    const auto own = m_inputGains.find(channel);
    return own != m_inputGains.end() ? own->second : set;
}

uint32_t UsbCalibration::outputGainOf(uint32_t channel, uint32_t set) const
{
    const auto own = m_outputGains.find(channel);
    return own != m_outputGains.end() ? own->second : set;
}

bool UsbCalibration::switchInput(uint32_t channel, uint32_t gain)
{
    m_inputGains.erase(channel);
    const bool exists = m_inputs->model().findRange(gain);
    if (exists && gain != inputGain(channel)) {
        m_inputGains[channel] = gain;
    }
    return exists;
}

bool UsbCalibration::switchOutput(uint32_t channel, uint32_t gain)
{
    m_outputGains.erase(channel);
    const bool exists = std::ranges::count(m_outputs->model().ranges, gain, &Range::gain) != 0;
    if (exists && gain != outputGain(channel)) {
        m_outputGains[channel] = gain;
    }
    return exists;
}

uint32_t UsbCalibration::inputGain(uint32_t channel) const
{
    return gainOf(channel, m_inputs->gainSet(channel));
}

uint32_t UsbCalibration::outputGain(uint32_t channel) const
{
    return m_outputs->rangeOf(channel).gain;
}

double UsbCalibration::trimmed(double value, const Range& range, Trim offset, Trim gain) const
{
    constexpr double kStep = 0.5 / 65536;
    return value +
           kStep * (int16_t(code(offset)) * (range.high - range.low) + turn(gain) * (value - range.low));
}

// ---------------------------------------------------------------------------------------------

size_t BlockCalibration::argumentSize(uint32_t request, uintptr_t) const
{
    return isPassedOn(request) ? 512 : 0;
}

// A parameter's number has 8 bits, the highest one set for reading, and its value the 24 above them.
int BlockCalibration::serve(const Request& request)
{
    if (!isPassedOn(request.number)) {
        return ENOTTY;
    }
    const uint32_t command = request.get<uint8_t>(3);
    const Target target = request.get<Target>(4);
    const uint32_t word = request.get<uint32_t>(8);
    const bool reads = command == 0x3B && target == Device && (word & 0x80);
    if (request.get<uint16_t>(0) != 504 || request.get<uint8_t>(2) != reads) {
        return EINVAL;
    }
    const std::optional<uint32_t> answer = std::exchange(m_answer, std::nullopt);
    if (request.number == IOCTL_DEV_DBG_USB_IN) {
        request.reply(8, answer.value_or(0) << 8 | (word & 0xFF));
        return answer ? 0 : EINVAL;
    }
    if (reads) {
        m_answer = readParameter(word & 0x7F);
        return 0;
    }
    return command == 0x3A && target == Device ? writeParameter(word & 0xFF, word >> 8)
                                               : runCommand(command, target, request);
}

// ---------------------------------------------------------------------------------------------

// A module that stands in no chassis has slot 15. One that does tells the result of a command only when it is
// asked with that command's request.
int ControllerCalibration::serve(const Request& request)
{
    if (!isPassedOn(request.number) || request.get<uint8_t>(1) >> 4 != (m_card.slot ? m_card.slot : 15)) {
        return ENOTTY;
    }
    const Transfer transfer = {request.number == IOCTL_DEV_DBG_USB_IN, request.get<uint8_t>(0),
                               request.get<uint8_t>(1) & 0xFu, request.get<uint16_t>(2)};
    if (transfer == Transfer{kOut, 3, 1, 0x20}) {
        return takeCommand(request.get<uint32_t>(kDataAt), request.get<uint32_t>(kDataAt + 4));
    }
    const bool asksResult = transfer == Transfer{kIn, m_card.slot ? 3u : 1u, 1, 0x21};
    if (asksResult || transfer == Transfer{kIn, 1, 1, 0x21}) {
        const bool busy = std::exchange(m_busy, false) || m_hangs;
        request.reply(kDataAt, uint32_t(busy) << 31);
        request.reply(kDataAt + 4, asksResult && !busy ? m_result : 0);
        return 0;
    }
    return serveTransfer(transfer, request);
}

int ControllerCalibration::takeCommand(uint32_t number, uint32_t value)
{
    if (std::exchange(m_busy, true) || m_hangs) {
        return EBUSY;
    }
    const std::optional<uint32_t> result = runStorageCommand(number) ? 0 : runCommand(number, value);
    m_result = result.value_or(0);
    return result ? 0 : EINVAL;
}

} // namespace sim

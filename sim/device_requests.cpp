// What every card answers: requests for the whole device, and commands in its mailbox.
#include <errno.h>
#include <stdio.h>

#include <numeric>

#include "linux/ioctls.h"
#include "sim/card.h"
#include "sim/event_device.h"
#include "sim/machine_lock.h"
#include "user/zelutil.h"

namespace sim {

namespace {

constexpr uint32_t kWatchdogPatternAt = 12; // after command, time and reply
constexpr size_t kRequestsKept = 10000;

void replyText(const Request& request, const std::string& text)
{
    memcpy(reinterpret_cast<char*>(request.argument), text.c_str(), text.size() + 1);
}

} // namespace

// Size of the block that a request's argument points to; 0 when the argument is a value.
size_t Card::argumentSize(uint32_t request, uintptr_t argument) const
{
    for (const auto& each : m_modules) {
        if (const size_t size = each->argumentSize(request, argument)) {
            return size;
        }
    }
    switch (request) {
    case IOCTL_DEV_REGISTER_EVENT:
    case IOCTL_DEV_DBG_REG_IN:
    case IOCTL_DEV_DBG_REG_OUT:
        return 16;
    case IOCTL_DEV_GET_LOCATION:
    case IOCTL_DEV_DBG_USB_IN:
    case IOCTL_DEV_DBG_USB_OUT:
        return 256;
    case IOCTL_DEV_GET_DRV_VER:
        return 64;
    case IOCTL_DEV_WDT_CMD:
        return kWatchdogPatternAt + family.watchdog.size;
    case IOCTL_DEV_SET_PFP_DIR:
    case IOCTL_DEV_SET_REP_CFG:
        return 8;
    case IOCTL_DEV_SIG_FLT_CFG:
        return 12;
    case IOCTL_DEV_GET_HWINFO:
        return sizeof(DEVICE_HWINFO_EX);
    default:
        return 0;
    }
}

int Card::request(uint32_t number, uintptr_t argument)
{
    if (!m_present) {
        return ENODEV;
    }
    const auto answer = m_answers.find(number);
    size_t size = argumentSize(number, argument);
    if (answer != m_answers.end() && answer->second.argumentSize != 0) {
        size = answer->second.argumentSize;
    }
    const auto* block = reinterpret_cast<const uint8_t*>(argument);
    if (size != 0 && !block) {
        return EFAULT;
    }
    const Request request = {number, argument, {block, block + size}};
    clock.advance(requestTime);
    m_requests.push_back(request);
    if (clock.running() && m_requests.size() > kRequestsKept) {
        m_requests.pop_front();
    }
    if (hesitates(Whim::LateService) || m_refused.count(number) != 0) {
        return EIO;
    }
    return answer != m_answers.end() ? answer->second.handler(request) : serve(request);
}

int Card::serve(const Request& request)
{
    for (const auto& each : m_modules) {
        if (const int error = each->serve(request); error != ENOTTY) {
            return error;
        }
    }
    switch (request.number) {
    case IOCTL_DEV_REGISTER_EVENT:
        std::erase_if(m_events, [](const auto& each) { return !EventDevice::get().has(each.second); });
        m_events.emplace(EventId(request.get<int32_t>(0)), request.get<uint32_t>(8));
        return 0;
    case IOCTL_DEV_TRIGGER_EVENT:
        signal(EventId(request.argument));
        return 0;
    case IOCTL_DEV_GET_LOCATION:
        replyText(request, "Slot " + std::to_string(number));
        return 0;
    case IOCTL_DEV_GET_DRV_VER:
        replyText(request, "4, 1, 2, 3");
        return 0;
    case IOCTL_DEV_SET_BOARDID:
        m_boardId = uint32_t(request.argument);
        block.set(family.head.boardId, m_boardId);
        return 0;
    case IOCTL_DEV_DBG_REG_IN:
    case IOCTL_DEV_DBG_REG_OUT:
        return accessRegisters(request);
    case IOCTL_DEV_WDT_CMD:
        return family.watchdog.size ? commandWatchdog(request) : ENOTTY;
    case IOCTL_DEV_SIG_FLT_CFG: // {command: 0 reads, 1 writes; enabled; exponent of the time}
        if (request.get<uint32_t>(0) == 0) {
            request.reply(4, m_signalFilter);
        } else {
            m_signalFilter = request.get<uint64_t>(4);
        }
        return 0;
    case IOCTL_DEV_GET_HWINFO: {
        DEVICE_HWINFO_EX info = {};
        info.DeviceNumber = uint32_t(number);
        info.ProductId = product.id;
        info.BoardId = block.get<uint32_t>(family.head.boardId);
        info.DriverSpec = DRVSPEC_OV4;
        snprintf(info.DriverName, sizeof info.DriverName, "%s", family.driver);
        snprintf(info.DeviceName, sizeof info.DeviceName, "%s", product.name);
        request.reply(0, info);
        return 0;
    }
    case IOCTL_DEV_DBG_USB_IN:
    case IOCTL_DEV_DBG_USB_OUT:
        if (family.controlTransfer) {
            family.controlTransfer(*this, request);
        }
        return 0;
    case IOCTL_DEV_LOCATE_DEVICE:
    case IOCTL_DEV_MAKE_SHARED:
    case IOCTL_DEV_SET_PFP_DIR:
        return 0;
    case IOCTL_DEV_SET_REP_CFG: // {endpoint, line of the chassis}
        m_routes[request.get<Endpoint>(0)] = request.get<uint32_t>(4);
        return 0;
    default:
        return ENOTTY;
    }
}

// {u64 address in the register window, u32 length of 1 to 4, 4 bytes of data}
int Card::accessRegisters(const Request& request)
{
    const uint64_t address = request.get<uint64_t>(0);
    const uint32_t length = request.get<uint32_t>(8);
    if (length < 1 || length > 4 || address + length > registers.size()) {
        return EINVAL;
    }
    if (request.number == IOCTL_DEV_DBG_REG_IN) {
        request.reply(12, registers.read(uint32_t(address), length));
    } else {
        registers.write(uint32_t(address), request.get<uint32_t>(12), length);
    }
    return 0;
}

// The block holds the outputs that the watchdog drives, the pattern it gives them and its time.
int Card::commandWatchdog(const Request& request)
{
    enum Command : uint32_t { SetEnable = 0, GetEnable = 1, SetPattern = 2, GetFlag = 3, ClearFlag = 4 };
    const uint32_t width = family.watchdog.size;
    const uint32_t enabledAt = family.watchdog.offset;
    const uint32_t patternAt = enabledAt + width;
    const uint32_t timeAt = (patternAt + width + 3) / 4 * 4;
    const uint8_t* mask = request.bytes.data() + kWatchdogPatternAt;
    switch (request.get<uint32_t>(0)) {
    case SetEnable:
        memcpy(block.at(enabledAt, width), mask, width);
        block.set(timeAt, request.get<uint32_t>(4));
        return 0;
    case SetPattern:
        memcpy(block.at(patternAt, width), mask, width);
        return 0;
    case GetFlag:
        request.reply(8, uint32_t(watchdogFired));
        return 0;
    case ClearFlag:
        watchdogFired = false;
        return 0;
    default:
        return EINVAL;
    }
}

// The mailbox holds command and status, an address, a length, the sum of the data bytes, and the data.
void Card::answerMailbox(uint32_t command)
{
    constexpr uint32_t kBusy = 0x01;
    constexpr uint32_t kAccepted = 0x80;
    if ((command & kBusy) && !mailboxHangs) {
        const bool accepted = runMailboxCommand(command);
        mailbox.set(0, (command & ~(kBusy | kAccepted)) | (accepted ? kAccepted : 0));
    }
}

bool Card::runMailboxCommand(uint32_t command)
{
    for (const auto& each : m_modules) {
        if (const std::optional<bool> accepted = each->runMailboxCommand(command)) {
            return *accepted;
        }
    }
    enum Code : uint32_t { Read = 1, Write = 2, SetAddress = 3 };
    constexpr uint32_t kReadDataAt = 16;
    const uint32_t address = mailbox.get<uint32_t>(4);
    const uint32_t length = std::min(mailbox.get<uint32_t>(8), uint32_t(mailbox.size()) - family.mailboxData);
    switch (command >> 4 & 3) {
    case Read:
        flash[address].resize(length);
        memcpy(mailbox.at(kReadDataAt, length), flash[address].data(), length);
        return true;
    case Write: {
        const uint8_t* data = mailbox.at(family.mailboxData, length);
        if (std::accumulate(data, data + length, 0u) != mailbox.get<uint32_t>(12)) {
            return false;
        }
        flash[address].assign(data, data + length);
        return true;
    }
    case SetAddress:
        return true;
    default:
        return false;
    }
}

} // namespace sim

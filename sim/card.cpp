#include "sim/card.h"

#include <errno.h>
#include <stdio.h>
#include <unistd.h>

#include "linux/ioctls.h"
#include "sim/event_device.h"
#include "sim/machine_lock.h"
#include "user/zelutil.h"

namespace sim {

namespace {

constexpr size_t kMailboxSize = 8192;

size_t registerBytes(const Product& product)
{
    return size_t(product.registerPages) * size_t(getpagesize());
}

// Size of the block that a request's argument points to; 0 when the argument is a value.
size_t argumentSize(uint32_t request)
{
    switch (request) {
    case IOCTL_DEV_REGISTER_EVENT:
    case IOCTL_DEV_DBG_REG_IN:
    case IOCTL_DEV_DBG_REG_OUT:
        return 16;
    case IOCTL_DEV_GET_LOCATION:
        return 256;
    case IOCTL_DEV_GET_DRV_VER:
        return 64;
    default:
        return 0;
    }
}

} // namespace

Card::Card(int32_t number, const Product& product)
    : number(number)
    , path("/dev/daq" + std::to_string(number))
    , product(product)
    , block(nullptr, 0)
    , registers(nullptr, 0)
    , mailbox(nullptr, 0)
{
    if (product.registerPages != 0) {
        const size_t size = registerBytes(product);
        m_window = std::make_unique<MemoryFile>(size + kMailboxSize);
        registers = Registers(m_window->base(), size);
        mailbox = Registers(m_window->base() + size, kMailboxSize);
    }
    powerUp();
}

// Gives the card a new block with the values that its kernel driver starts with.
void Card::powerUp()
{
    m_blockFile = std::make_unique<MemoryFile>(product.blockSize);
    block = Memory(m_blockFile->base(), product.blockSize);
    block.set(0, product.blockSize);
    block.set(4, product.id);
}

std::vector<Request> Card::requests(uint32_t number) const
{
    MachineLock lock;
    std::vector<Request> found;
    for (const Request& request : m_requests) {
        if (request.number == number) {
            found.push_back(request);
        }
    }
    return found;
}

void Card::forgetRequests()
{
    MachineLock lock;
    m_requests.clear();
}

void Card::refuse(uint32_t request)
{
    MachineLock lock;
    m_refused.insert(request);
}

void Card::accept(uint32_t request)
{
    MachineLock lock;
    m_refused.erase(request);
}

void Card::answer(uint32_t request, std::function<int(const Request&)> handler)
{
    MachineLock lock;
    m_answers[request] = std::move(handler);
}

void Card::signal(EventId event)
{
    MachineLock lock;
    const auto handles = m_events.equal_range(uint32_t(event));
    for (auto handle = handles.first; handle != handles.second; ++handle) {
        EventDevice::get().signal(handle->second);
    }
}

void Card::unplug()
{
    MachineLock lock;
    m_present = false;
    m_events.clear();
    signalPlugAndPlay("removed");
}

void Card::replug()
{
    MachineLock lock;
    powerUp();
    m_present = true;
    signalPlugAndPlay("arrived");
}

// Wakes all who wait for this card, by the name that they look for.
void Card::signalPlugAndPlay(const char* change)
{
    char name[EVENT_NAME_LEN_MAX];
    snprintf(name, sizeof name, "Global\\dev_%s_0x%x_%d", change, product.id, number);
    EventDevice::get().signalNamed(name);
}

int Card::request(uint32_t number, uintptr_t argument)
{
    if (!m_present) {
        return ENODEV;
    }
    const auto* block = reinterpret_cast<const uint8_t*>(argument);
    m_requests.push_back({number, argument, {block, block + argumentSize(number)}});
    const Request request = m_requests.back();
    if (m_refused.count(number) != 0) {
        return EIO;
    }
    const auto handler = m_answers.find(number);
    return handler != m_answers.end() ? handler->second(request) : serve(request);
}

int Card::serve(const Request& request)
{
    switch (request.number) {
    case IOCTL_DEV_REGISTER_EVENT:
        m_events.emplace(request.get<uint32_t>(0), request.get<uint32_t>(8));
        return 0;
    case IOCTL_DEV_TRIGGER_EVENT:
        signal(EventId(request.argument));
        return 0;
    default:
        return 0;
    }
}

} // namespace sim

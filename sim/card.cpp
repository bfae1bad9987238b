#include "sim/card.h"

#include <errno.h>
#include <stdio.h>
#include <unistd.h>

#include <utility>

#include "linux/ioctls.h"
#include "sim/event_device.h"
#include "sim/machine_lock.h"
#include "user/zelutil.h"

namespace sim {

namespace {

constexpr size_t kMailboxSize = 8192;

// What every card says of itself.
constexpr uint32_t kBoardVersion = 0x00010203;
constexpr uint32_t kFirmwareVersion = 0x01020304;
constexpr uint32_t kInterrupt = 11;
constexpr uint64_t kFirstBaseAddress = 0xF7C00000;
constexpr uint64_t kBaseAddressStep = 0x100000;

} // namespace

Card::Card(Place place, const Family& family, const Product& product, Clock& clock, Whims& whims)
    : number(place.number)
    , slot(place.slot)
    , chassis(place.chassis)
    , path("/dev/daq" + std::to_string(number))
    , family(family)
    , product(product)
    , clock(clock)
    , whims(whims)
    , block(nullptr, 0)
    , registers(nullptr, 0)
    , mailbox(nullptr, 0)
    , m_boardId(place.boardId)
{
    if (family.registerPages != 0) {
        const size_t size = size_t(family.registerPages) * size_t(getpagesize());
        m_window = std::make_unique<MemoryFile>(size + kMailboxSize);
        registers = Registers(m_window->base() + family.registersAt, size - family.registersAt);
        mailbox = Registers(m_window->base() + size, kMailboxSize);
        mailbox.onWrite(0, [this](uint32_t command) { answerMailbox(command); });
    }
    if (family.time.counter) {
        registers.onRead(family.time.counter, [this] { return uint32_t(ticksAt(this->clock.now())); });
        registers.onRead(family.time.counter + 4,
                         [this] { return uint32_t(ticksAt(this->clock.now()) >> 32); });
    }
    countEvents(family.eventWords, family.events);
    for (const MakeModule make : family.modules) {
        if (std::unique_ptr<Module> made = make(*this)) {
            m_modules.push_back(std::move(made));
        }
    }
    powerUp();
}

// Gives the card a new block with the values that its kernel driver starts with.
void Card::powerUp()
{
    m_blockFile = std::make_unique<MemoryFile>(family.blockSize);
    block = Memory(m_blockFile->base(), family.blockSize);
    block.set(0, family.blockSize);
    block.set(4, product.id);
    const BlockHead& head = family.head;
    block.set(head.boardId, m_boardId);
    block.set(head.boardVersion, kBoardVersion);
    if (head.firmwareVersion) {
        block.set(head.firmwareVersion, kFirmwareVersion);
    }
    if (head.slot) {
        block.set(head.slot, slot);
    }
    if (head.interrupt) {
        block.set(head.interrupt, kInterrupt);
    }
    for (uint32_t at = 0; at < head.baseAddresses.size; at += sizeof(uint64_t)) {
        block.set(head.baseAddresses.offset + at,
                  kFirstBaseAddress + at / sizeof(uint64_t) * kBaseAddressStep + family.registersAt);
    }
    m_routes.clear();
    m_hiddenEnds.clear();
    synchronizeTime();
    for (const auto& each : m_modules) {
        each->powerUp();
    }
    if (family.powerUp) {
        family.powerUp(*this);
    }
}

const MemoryFile* Card::fileAt(uint64_t offset) const
{
    switch (offset) {
    case kBlockOffset:
        return m_blockFile.get();
    case kWindowOffset:
        return m_window.get();
    }
    for (const auto& each : m_modules) {
        if (const MemoryFile* file = each->fileAt(offset)) {
            return file;
        }
    }
    return nullptr;
}

void Card::tick()
{
    if (m_present) {
        for (const auto& each : m_modules) {
            each->tick();
        }
    }
}

void Card::unmapped(const void* address, size_t length)
{
    for (const auto& each : m_modules) {
        each->unmapped(address, length);
    }
}

void Card::joinBench()
{
    MachineLock lock;
    for (const auto& each : m_modules) {
        each->joinBench();
    }
}

void Card::countEvents(uint32_t firstWord, std::initializer_list<EventWords> events)
{
    uint32_t word = firstWord;
    for (const EventWords& row : events) {
        for (uint32_t position = 0; position < row.count; position++) {
            m_eventWords[EventId(row.first + position)] = word;
            word += sizeof(uint32_t);
        }
    }
}

uint64_t Card::ticksAt(uint64_t time) const
{
    const TimeModel& model = family.time;
    return uint64_t(double(time) * 1e-6 *
                    (model.rate ? block.get<double>(model.rate) : model.ticksPerSecond));
}

double Card::routedTimeBase() const
{
    constexpr uint32_t kChassisTimeBase = 1; // a line
    return routeOf(Endpoint::TimeBase) == kChassisTimeBase ? 16.384e6 : 50e6;
}

std::optional<uint32_t> Card::routeOf(Endpoint endpoint) const
{
    const auto route = m_routes.find(endpoint);
    return route != m_routes.end() ? std::optional(route->second) : std::nullopt;
}

void Card::synchronizeTime()
{
    if (family.time.originTicks) {
        block.set(family.time.originTicks, ticksAt(clock.now()));
    }
    if (family.time.originTime) {
        block.set(family.time.originTime, clock.now());
    }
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

void Card::answer(uint32_t request, Handler handler, size_t argumentSize)
{
    MachineLock lock;
    m_answers[request] = {std::move(handler), argumentSize};
}

void Card::signal(EventId event)
{
    MachineLock lock;
    if (const auto word = m_eventWords.find(event); word != m_eventWords.end()) {
        block.add(word->second, 1);
    }
    const auto handles = m_events.equal_range(event);
    for (auto handle = handles.first; handle != handles.second; ++handle) {
        const auto tell = [handle = handle->second] { EventDevice::get().signal(handle); };
        whims.has(Whim::LateSignals) ? whims.delay(Whims::Signals, tell) : tell();
        if (whims.has(Whim::RepeatedSignals)) {
            whims.delay(Whims::Signals, tell);
        }
    }
}

ControlState Card::runState(uint32_t word) const
{
    return m_hiddenEnds.contains(word) ? Stopped : block.get<ControlState>(word);
}

void Card::setRunState(uint32_t word, ControlState state)
{
    m_hiddenEnds.erase(word);
    if (state != Stopped || !whims.has(Whim::LateEnds)) {
        block.set(word, state);
        return;
    }
    m_hiddenEnds.insert(word);
    whims.delay(Whims::States, [=, this] {
        if (m_hiddenEnds.erase(word) != 0) { // and no other run has begun
            block.set(word, state);
        }
    });
}

bool Card::isPending(EventId event) const
{
    const auto word = m_eventWords.find(event);
    return word != m_eventWords.end() && block.get<uint32_t>(word->second) != 0;
}

void Card::forgetPending(EventId event)
{
    if (isPending(event)) {
        block.set(m_eventWords.at(event), 0u);
    }
}

void Card::unplug()
{
    MachineLock lock;
    m_present = false;
    m_events.clear();
    for (const auto& each : m_modules) {
        each->powerDown();
    }
    signalPlugAndPlay("removed");
}

void Card::replug()
{
    MachineLock lock;
    powerUp();
    m_present = true;
    for (const Whim whim : {Whim::LateNodes, Whim::LateService}) {
        if (whims.has(whim)) {
            m_hesitations[whim] = false;
        }
    }
    signalPlugAndPlay("arrived");
}

// The moment begins when somebody first asks, however late that is.
bool Card::hesitates(Whim whim)
{
    const auto hesitation = m_hesitations.find(whim);
    if (hesitation == m_hesitations.end()) {
        return false;
    }
    if (!std::exchange(hesitation->second, true)) {
        whims.delay(Whims::States, [=, this] { m_hesitations.erase(whim); });
    }
    return true;
}

// Wakes all who wait for this card, by the name that they look for.
void Card::signalPlugAndPlay(const char* change)
{
    char name[EVENT_NAME_LEN_MAX];
    snprintf(name, sizeof name, "Global\\dev_%s_0x%x_%d", change, product.id, number);
    EventDevice::get().signalNamed(name);
}

} // namespace sim

// One open kernel device: its descriptor, its access mode and the block of memory that it shares with its
// kernel driver.
//
// The block's address holds from `open` to the stub's end, also while a USB module is unplugged: then the
// block is a copy of what it held last, and requests fail. Modules may keep pointers into it.
//
// The stub is also the one lock of a device: every operation that the device object or a module offers to
// callers holds it from start to end (`const std::lock_guard hold(m_kernel);`), also over the pauses in which
// the hardware settles. Only a blocking output run, the wait for an end that was told early, a calibration
// and a download go on without it: they take it for one transaction at a time, and nobody who holds it joins
// their worker.
#ifndef KERN_STUB_H
#define KERN_STUB_H

#include <atomic>
#include <functional>
#include <map>

#include "drivers/common/device/calibration_claim.h"
#include "drivers/common/device/device_lock.h"
#include "user/zelutil.h"

// A count of 64 bits in a shared block or in registers, which goes on between the reads of its halves.
template <class Source>
uint64_t readCount(const Source& source, uint32_t offset)
{
    const auto half = [&](uint32_t at) { return source.template read<uint32_t>(at); };
    const uint32_t upperHalf = offset + sizeof(uint32_t);
    uint32_t high;
    uint32_t low;
    do {
        high = half(upperHalf);
        low = half(offset);
    } while (high != half(upperHalf));
    return uint64_t(high) << 32 | low;
}

class DaqKernStub {
public:
    DaqKernStub() = default;
    DaqKernStub(const DaqKernStub&) = delete;
    DaqKernStub& operator=(const DaqKernStub&) = delete;
    ~DaqKernStub(); // closes the device's events and the device

    ErrorCode open(int32_t deviceNumber, AccessMode mode, uint32_t blockSize);

    void lock() { m_lock.lock(); }
    void unlock() { m_lock.unlock(); }
    CalibrationClaim& claim() { return *m_claim; }

    int32_t number() const { return m_number; }
    AccessMode mode() const { return m_mode; }
    bool writable() const { return m_mode != ModeRead; }
    DEVFD descriptor() const { return m_descriptor; }

    // The shared block. The kernel driver may change it at any time: read a field once, check it, use it.
    const uint8_t* block() const { return m_block; }
    uint32_t productId() const { return read<uint32_t>(4); }

    template <class Field>
    Field read(uint32_t offset) const
    {
        return reinterpret_cast<const volatile Unaligned<Field>*>(m_block + offset)->field;
    }

    uint64_t readCounter(uint32_t offset) const { return readCount(*this, offset); }

    // Stores do nothing in `ModeRead`, where the block cannot be written.
    template <class Field>
    void store(uint32_t offset, Field value)
    {
        store(offset, &value, sizeof value);
    }
    void store(uint32_t offset, const void* data, uint32_t size);
    // For words that the kernel driver changes at any time: a word is replaced, a flag becomes 0, a counter
    // is lowered, but not below 0.
    void setWord(uint32_t offset, uint32_t value);
    void clearFlag(uint32_t offset) { setWord(offset, 0); }
    void lowerCounter(uint32_t offset, uint32_t count);

    // A request with the address of its argument block, in which some requests also answer, or with a
    // value in its place. True when the kernel driver did what was asked.
    bool request(uint32_t number, const void* block) const;
    // The same, with the answer for a program.
    ErrorCode send(uint32_t number, const void* block) const
    {
        return request(number, block) ? Success : ErrorDeviceIoTimeOut;
    }
    bool requestValue(uint32_t number, uintptr_t value) const;
    // Repeats a refused request, for what no program could ask for again. While a module comes back all
    // requests are made so.
    bool requestSurely(uint32_t number, const void* block) const;

    // The event object of one of the device's events, made when first asked for; `ErrorEventNotSpted` for one
    // that the asking module does not offer.
    ErrorCode eventHandle(EventId id, HANDLE& handle, bool isOffered = true);
    // Signals the event to everyone who waits for it on this device.
    ErrorCode triggerEvent(EventId id = EvtPropertyChanged);

    // A USB module was unplugged.
    void freeze();
    bool frozen() const { return m_frozen; }
    bool isGone() const; // whether anybody has heard of it or not
    // The module is back. `comeBack` begins with `reconnect`: requests reach it again, with the block still
    // as it was before. `takeBlock` puts the new one in its place. What fails is tried again, for about a
    // second in all. When that is not enough the stub stays frozen, though the module may have got its
    // settings.
    ErrorCode thaw(const std::function<ErrorCode()>& comeBack);
    ErrorCode reconnect(uint8_t*& newBlock);
    ErrorCode takeBlock(uint8_t* newBlock);

private:
    static constexpr uint32_t kRepeats = 2; // of a refused request
    static constexpr uint32_t kOpeningRepeats = kRepeats + 5;
    static constexpr uint32_t kReturnRepeats = 50;
    static constexpr uint32_t kPause = 20; // milliseconds before those beyond `kRepeats`

    template <class Field>
    struct [[gnu::packed, gnu::may_alias]] Unaligned
    {
        Field field;
    };

    template <class Attempt>
    bool insist(const Attempt& attempt) const;
    bool bindEvent(EventId id, HANDLE handle) const;
    void disconnect();
    bool replaceBlock(void* memory);

    DeviceLock m_lock;
    std::shared_ptr<CalibrationClaim> m_claim; // once it is open
    int32_t m_number = -1;
    AccessMode m_mode = ModeRead;
    DEVFD m_descriptor = -1;
    uint8_t* m_block = nullptr;
    uint32_t m_blockSize = 0;
    std::atomic<bool> m_frozen = false; // a blocking output run makes its request without the lock
    mutable std::atomic<uint32_t> m_patience = kOpeningRepeats; // repeats that are left
    std::map<EventId, HANDLE> m_events;
};

#endif

// The mailbox of a card: memory behind its registers through which it takes firmware and keeps a private
// region. It holds one command at a time: lock it from the command to the last look at the answer.
#ifndef MAILBOX_H
#define MAILBOX_H

#include <atomic>
#include <mutex>
#include <span>

#include "drivers/common/device/reg_window.h"

class Mailbox {
public:
    static constexpr uint32_t kDataAt = 16; // in the mailbox

    explicit Mailbox(RegWindow& registers)
        : m_registers(registers)
    {
    }

    void lock();
    // For a worker, which must stay able to stop. It lets those go first who wait in `lock`: they would never
    // get in between its commands.
    bool try_lock() { return m_waiting == 0 && m_lock.try_lock(); }
    void unlock() { m_lock.unlock(); }

    // Tells the card to store bytes at an address of its own, or to fetch some into the mailbox.
    void store(uint32_t address, std::span<const uint8_t> data, uint32_t dataAt = kDataAt);
    void fetch(uint32_t address, uint32_t length);

    // The steps of `store`, for cards that want them otherwise.
    void describe(uint32_t address, std::span<const uint8_t> data);
    void put(uint32_t offset, std::span<const uint8_t> data); // from a multiple of 4 on
    void startStore();
    void startStoreInTwoWrites();
    // A command of its own, with which some cards prepare for a store.
    void announce(uint32_t address);

    bool busy() const;     // the card is still at it
    bool accepted() const; // it has stored what it was given

    // What the card has fetched, from a multiple of 4 on.
    void copy(uint32_t position, void* target, uint32_t length) const;

private:
    uint32_t read(uint32_t offset) const;
    void write(uint32_t offset, uint32_t value);

    RegWindow& m_registers;
    std::mutex m_lock;
    std::atomic<uint32_t> m_waiting = 0;
};

#endif

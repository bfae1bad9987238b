// A device may be closed on one thread while another one is calling it. So a call borrows its module from a
// slot, and who closes the device empties the slot and waits until the module has come back.
//
//     slot.lend<DaqAiModule>()->ReadSamples(start, count, raw, scaled);
#ifndef MODULE_SLOT_H
#define MODULE_SLOT_H

#include <atomic>
#include <chrono>
#include <thread>
#include <utility>

#include "user/daq_module.h"

// A module that stays while this object does: mostly until the end of an expression. Its holder calls no
// handler, waits for none, and closes no device.
template <class Module>
class Lent {
public:
    Lent(Module* module, std::atomic<int>* loans)
        : m_module(module)
        , m_loans(loans)
    {
    }
    Lent(Lent&& other)
        : Lent(other.m_module, std::exchange(other.m_loans, nullptr))
    {
    }
    ~Lent()
    {
        if (m_loans) {
            --*m_loans;
        }
    }

    Module* get() const { return m_module; }
    Module* operator->() const { return m_module; }
    Module& operator*() const { return *m_module; }
    operator Module&() const { return *m_module; }

private:
    Module* const m_module;
    std::atomic<int>* m_loans; // null for a stand-in, which never goes away
};

class ModuleSlot {
public:
    // An empty slot lends the stand-in.
    explicit ModuleSlot(DaqModule* standIn = nullptr)
        : m_standIn(standIn)
    {
    }

    void fill(DaqModule& module) { m_module = &module; }
    // The module that was there, or null. It may still be lent.
    DaqModule* empty() { return m_module.exchange(nullptr); }
    bool isFilled() const { return m_module != nullptr; }

    template <class Module>
    Lent<Module> lend()
    {
        // Callers that find the slot empty don't count, or they might keep `awaitReturn` waiting.
        if (isFilled()) {
            m_loans++;
            if (DaqModule* const module = m_module) {
                return {static_cast<Module*>(module), &m_loans};
            }
            m_loans--;
        }
        return {static_cast<Module*>(m_standIn), nullptr};
    }

    // After `empty`. `hurry` is called now and then while a call is left, to end one that would never return.
    template <class Hurry>
    void awaitReturn(Hurry hurry) const
    {
        while (m_loans != 0) {
            hurry();
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    }
    void awaitReturn() const
    {
        awaitReturn([] {});
    }

private:
    DaqModule* const m_standIn;
    std::atomic<DaqModule*> m_module = nullptr;
    std::atomic<int> m_loans = 0;
};

#endif

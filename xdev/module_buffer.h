// Who owns the buffer that a module has for clocked work.
//
// A module has one such buffer, however many controls are bound to it. It belongs to whoever prepared the
// module last, until that one releases it, or the program does so, or resets the device, by a flat function.
// Only the owner may start, stop, fill and release it.
#ifndef MODULE_BUFFER_H
#define MODULE_BUFFER_H

#include <atomic>
#include <mutex>

#include "zelkctrl.h"

class ModuleBuffer {
public:
    // A digital module has a second one, for its outputs.
    enum Which { Main, OfDigitalOutputs, Count };

    // Null when no control owns it.
    const void* owner() const { return m_owner; }

    // Makes a call that prepares or releases the module. Unless that is refused, the buffer of before is
    // gone, also after a failure.
    template <class Call>
    ErrorCode replace(const void* newOwner, Call call)
    {
        const std::lock_guard lock(m_mutex);
        const ErrorCode result = call();
        if (result != ErrorFuncBusy && result != ErrorPrivilegeNotHeld) {
            m_owner = newOwner;
        }
        return result;
    }

    // Makes a call that needs the buffer, if it is still the owner's. It stays so meanwhile.
    template <class Call>
    ErrorCode use(const void* owner, Call call)
    {
        const std::lock_guard lock(m_mutex);
        return m_owner == owner ? call() : ErrorFuncNotInited;
    }

    // The same for the call with which the owner gives it back.
    template <class Call>
    void release(const void* owner, Call call)
    {
        const std::lock_guard lock(m_mutex);
        if (m_owner == owner) {
            m_owner = nullptr;
            call();
        }
    }

    // Nobody owns the buffer from now on, and nobody can while the lock is held.
    std::unique_lock<std::mutex> disown()
    {
        std::unique_lock lock(m_mutex);
        m_owner = nullptr;
        return lock;
    }

private:
    std::mutex m_mutex; // comes after a control's lock and before the device's
    std::atomic<const void*> m_owner = nullptr;
};

#endif

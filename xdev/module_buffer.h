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

    // Makes a call that prepares the module, and gives `buffer` what that hands out. A module may refuse and
    // keep the buffer of before, or give that up and then fail, with the same result. But it changes the
    // pointer that it is given exactly when the buffer of before is gone.
    template <class Call>
    ErrorCode prepare(const void* newOwner, void*& buffer, Call call)
    {
        const std::lock_guard lock(m_mutex);
        char unchanged = 0;
        void* ring = &unchanged;
        const ErrorCode result = call(ring);
        const bool isKept = ring == &unchanged;
        if (!ZelFailed(result)) {
            m_owner = newOwner;
        } else if (!isKept) {
            m_owner = nullptr;
        }
        buffer = ZelFailed(result) || isKept ? nullptr : ring;
        return result;
    }

    // Makes a call that needs the buffer, if it is still the owner's. It stays so meanwhile.
    template <class Call>
    ErrorCode use(const void* owner, Call call)
    {
        const std::lock_guard lock(m_mutex);
        return m_owner == owner ? call() : ErrorFuncNotInited;
    }

    // Makes a call that reads data. These are for anybody when no control owns the buffer.
    template <class Call>
    ErrorCode read(const void* reader, Call call)
    {
        const std::lock_guard lock(m_mutex);
        return !m_owner || m_owner == reader ? call() : ErrorFuncNotInited;
    }

    // As `use`, for the call with which the owner gives it back.
    template <class Call>
    void release(const void* owner, Call call)
    {
        use(owner, [&] {
            m_owner = nullptr;
            return call();
        });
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

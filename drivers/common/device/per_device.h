// An object that all share who have the same device open in a process. It goes with the last of them.
//
//     class Claim : public PerDevice<Claim> { ... };
//     std::shared_ptr<Claim> claim = Claim::of(deviceNumber);
//
// A program can open devices until its very end, and a plug-in can be unloaded before: so nothing here has a
// destructor that runs at the end, or memory that would be left.
#ifndef PER_DEVICE_H
#define PER_DEVICE_H

#include <memory>
#include <mutex>

template <class Object>
class PerDevice : public std::enable_shared_from_this<Object> {
public:
    static std::shared_ptr<Object> of(int32_t deviceNumber)
    {
        const std::lock_guard hold(s_lock);
        for (PerDevice* each = s_first; each; each = each->m_next) {
            if (each->m_deviceNumber != deviceNumber) {
                continue; // to hold it could make us its last owner, under a lock that its destructor takes
            }
            if (std::shared_ptr<Object> object = each->weak_from_this().lock()) {
                return object;
            }
        }
        auto made = std::make_shared<Object>();
        made->m_deviceNumber = deviceNumber;
        made->m_next = s_first;
        s_first = made.get();
        return made;
    }

protected:
    PerDevice() = default;
    PerDevice(const PerDevice&) = delete;
    PerDevice& operator=(const PerDevice&) = delete;
    ~PerDevice()
    {
        const std::lock_guard hold(s_lock);
        PerDevice** link = &s_first;
        while (*link != this) {
            link = &(*link)->m_next;
        }
        *link = m_next;
    }

private:
    static inline std::mutex s_lock;
    static inline PerDevice* s_first = nullptr;

    int32_t m_deviceNumber = -1;
    PerDevice* m_next = nullptr;
};

#endif

// What the modules of a remote device share.
#ifndef LUMO_REMOTE_MODULE_H
#define LUMO_REMOTE_MODULE_H

#include <atomic>

#include "drivers/common/device/device_lock.h"
#include "drivers/common/device/property_access.h"
#include "drivers/lumo300/master/connection.h"
#include "drivers/lumo300/modules/rules.h"

namespace lumo {

// An open device. There is no block that it shares with the kernel: settings live in the slave, which is
// asked whenever a program wants to know one. The module objects keep copies of those that samples depend on,
// and of what to tell while the slave is away.
struct RemoteDevice {
    const Slave slave;
    const uint32_t productId;
    const AccessMode mode;
    DeviceLock lock = {}; // an operation holds it from start to end

    // A copy holds for the epoch of its slave in which it was made. Slaves that share a place are only asked
    // more often.
    static inline std::atomic<uint32_t> epochs[MAX_OV_ECAT_SLAVE_NUM] = {};
    std::atomic<uint32_t>& epoch() const { return epochs[slave.id % std::size(epochs)]; }

    // Lets all who have the slave open ask it anew before they next rely on their copies. Needs no lock.
    void outdateCopies() const { epoch()++; }
    // Outdates the copies of all slaves, which a download restarts.
    static void outdateAllCopies()
    {
        std::ranges::for_each(epochs, [](std::atomic<uint32_t>& each) { each++; });
    }

    // A module of any bus gets new firmware. Nothing else may restart its bus or look for slaves meanwhile.
    static inline std::atomic<bool> flashes = false;

    // What returns to the bus may be a spare part, or have lost its settings with its power.
    void noteAbsence() const
    {
        forgetSlave(slave.id);
        outdateCopies();
    }

    ErrorCode check(Result result) const
    {
        const ErrorCode code = ChkRetValue(slave.handle, slave.id, result);
        // The last one is what a slave of another build answers.
        if (code == ErrorDeviceNotExist || code == ErrorDeviceCommunicationFailed ||
            code == ErrorDataLenExceedLimit) {
            noteAbsence();
        }
        return code;
    }
};

template <class Interface>
class RemoteModule : public Interface {
public:
    explicit RemoteModule(RemoteDevice& device)
        : m_device(device)
        , m_slave(device.slave)
        , m_type(device.slave.module)
    {
    }

    AccessMode getMode() override { return m_device.mode; }

    ErrorCode PropAccess(PropertyId id, uint32_t& size, void* buffer, uint32_t flags) override
    {
        const std::lock_guard hold(m_device.lock);
        const PropertyAccess access = {id, size, buffer, flags};
        const ErrorCode result = accessProperty(access);
        if (!access.reads()) { // the slave may have taken a part of what has failed
            const uint32_t before = m_device.epoch()++;
            if (m_copiedIn == before && !ZelFailed(result)) {
                m_copiedIn = before + 1;
            }
        }
        return result;
    }

    // Sends nothing while the copies hold.
    ErrorCode updateCopies()
    {
        const uint32_t epoch = m_device.epoch();
        if (m_copiedIn != epoch) {
            if (ErrorCode result = copySettings()) {
                return result;
            }
            m_copiedIn = epoch;
        }
        return Success;
    }

protected:
    ~RemoteModule() = default;

    virtual ErrorCode accessProperty(const PropertyAccess& access) = 0;

    // Copies from the slave the settings that the module keeps.
    virtual ErrorCode copySettings() { return Success; }

    // A property that the module does not know itself.
    ErrorCode accessStored(const PropertyAccess& access) const
    {
        return access.answerStored(m_device.productId, Interface::Kind);
    }

    ErrorCode check(Result result) const { return m_device.check(result); }
    // The master's node is open for writing whatever the mode, so no kernel driver would refuse.
    ErrorCode checkPrivilege() const { return m_device.mode == ModeRead ? ErrorPrivilegeNotHeld : Success; }

    RemoteDevice& m_device;
    const Slave& m_slave;
    const LumoModule& m_type;

private:
    std::optional<uint32_t> m_copiedIn; // an epoch
};

} // namespace lumo

#endif

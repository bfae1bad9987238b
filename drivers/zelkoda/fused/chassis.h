// The open children of a fused device, and what they share through their chassis: one clock, triggers that
// any of them may detect, and the routes on which these travel.
#ifndef KODA_FUSED_CHASSIS_H
#define KODA_FUSED_CHASSIS_H

#include <memory>

#include "drivers/common/device/device_lock.h"
#include "drivers/zelkoda/fused/children.h"
#include "user/guarded.h"

namespace KodaFused {

constexpr uint32_t kTriggers = 2;

class Chassis {
public:
    struct Closer {
        void operator()(DaqDevModule* device) const { device->Close(); }
    };

    struct Slot {
        std::unique_ptr<DaqDevModule, Closer> device;
        int32_t number; // from 1 on
        ProductId product;
        std::vector<SignalDrop> sources; // of its endpoints, as it was opened
    };

    // A channel, line or port as a trigger's source, and the signal by which its child knows it.
    struct ItemSignal {
        const Child* child; // null when no child has the item
        SignalDrop own;
    };

    ErrorCode open(int32_t fusedDevice, AccessMode mode);
    // Routes clock and start, so that the children can run together.
    ErrorCode shareClock();

    // Every operation of a fused device holds this lock. It stands above the locks of the children.
    void lock() const { m_lock.lock(); }
    void unlock() const { m_lock.unlock(); }

    AccessMode mode() const { return m_mode; }
    bool writable() const { return m_mode != ModeRead; }

    const std::vector<Slot>& slots() const { return m_slots; }
    // The child in the lowest slot. The others take its clock and its start.
    DaqDevModule& master() const { return *m_slots.front().device; }
    const Children& children(ModuleType type) const;

    // The rates that all children take; none when no child tells its own.
    std::optional<MathInterval> commonRates() const;
    // Makes `rate` a common one, and one that modules with fixed rates have. A scan may set a `limit` below
    // the highest.
    ErrorCode fitRate(double& rate, double limit) const;
    // Removes the clock sources that this mix of modules cannot follow.
    void fitClockSources(std::vector<SignalDrop>& sources) const;

    // The sources of all children, with their items by fused numbers.
    std::vector<SignalDrop> triggerSources(uint32_t trigger) const;
    std::optional<ItemSignal> itemOf(SignalDrop source) const; // none for other signals

    // Feeds the endpoint of every child that has it. One that cannot take the source keeps its own.
    ErrorCode route(SignalDrop endpoint, SignalDrop source) const;
    // Gives the children back the sources with which they were opened.
    void restoreRoutes() const;

private:
    ErrorCode addAnalog(const Slot& slot, ModuleType type, Children& children);
    void addPorts(const Slot& slot);
    const Slot* find(ProductId product) const; // the first
    SignalDrop lineFor(SignalDrop endpoint, SignalDrop source) const;
    SignalDrop triggerLineFor(SignalDrop source) const;

    mutable DeviceLock m_lock;
    AccessMode m_mode = ModeRead;
    std::vector<Slot> m_slots;
    Children m_analogInputs;
    Children m_analogOutputs;
    Children m_ports;
    SignalDrop m_masterStart = SignalSlotStart0;
};

// The property for the source of one of a child's endpoints; none when it lacks the endpoint.
std::optional<PropertyId> sourceProperty(DaqDevModule& child, SignalDrop endpoint);
// Null when the child has none of this kind.
DaqModule* moduleOf(DaqDevModule& child, ModuleType type);

} // namespace KodaFused

#endif

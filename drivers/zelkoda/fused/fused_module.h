// What the modules of a fused device have in common.
#ifndef KODA_FUSED_MODULE_H
#define KODA_FUSED_MODULE_H

#include "drivers/zelkoda/fused/function_group.h"
#include "drivers/zelkoda/fused/merge.h"

namespace KodaFused {

template <class Interface>
class FusedModule : public Interface {
public:
    // An analog module has one function, which stands for both.
    FusedModule(Chassis& chassis, std::span<const MergeRow> properties, BufferedFunction& input,
                BufferedFunction& output)
        : m_chassis(chassis)
        , m_children(chassis.children(Interface::Kind))
        , m_input(input)
        , m_output(output)
        , m_properties(properties)
    {
    }
    virtual ~FusedModule() = default;

    AccessMode getMode() override { return m_chassis.mode(); }

    ErrorCode PropAccess(PropertyId id, uint32_t& size, void* buffer, uint32_t flags) override
    {
        const std::lock_guard hold(m_chassis);
        return property({id, size, buffer, flags});
    }

    ErrorCode EventGetHandle(EventId id, HANDLE& handle) override
    {
        return functionOf(id).eventHandle(id, handle);
    }
    ErrorCode EventGetStatus(EventId id, EventStatus& status) override
    {
        return functionOf(id).eventStatus(id, status);
    }
    ErrorCode EventClearFlag(EventId id, EventStatus& status) override
    {
        return functionOf(id).clearEvent(id, status);
    }

protected:
    virtual ErrorCode property(const PropertyAccess& access)
    {
        for (BufferedFunction* function : {&m_input, &m_output}) {
            if (const std::optional<ErrorCode> result = function->property(access)) {
                return *result;
            }
        }
        return accessMerged(m_properties, Interface::Kind, m_children, access);
    }

    Chassis& m_chassis;
    const Children& m_children;
    BufferedFunction& m_input;
    BufferedFunction& m_output;

private:
    // The output refuses what neither has.
    BufferedFunction& functionOf(EventId id) const { return m_input.hasEvent(id) ? m_input : m_output; }

    const std::span<const MergeRow> m_properties;
};

// The maps of analog channels stay with the children.
template <class Interface>
class FusedAnalogModule : public FusedModule<Interface> {
public:
    using FusedModule<Interface>::FusedModule;

    ErrorCode GetScaleTable(uint32_t channel, uint32_t& size, MapFuncPiece* pieces) override
    {
        return onChannel(
            channel, [&](Interface& child, uint32_t own) { return child.GetScaleTable(own, size, pieces); });
    }

    ErrorCode SetScaleTable(uint32_t channel, uint32_t size, MapFuncPiece* pieces) override
    {
        if (channel >= this->m_children.items()) {
            return ErrorParamOutOfRange;
        }
        return onChannel(
            channel, [&](Interface& child, uint32_t own) { return child.SetScaleTable(own, size, pieces); });
    }

protected:
    // A number beyond the last channel counts on from the first, with a warning.
    template <class Work>
    ErrorCode onChannel(uint32_t channel, Work work)
    {
        const std::lock_guard hold(this->m_chassis);
        uint32_t count = 1;
        const ErrorCode warning = this->m_children.fitRead(channel, count);
        const Child& child = *this->m_children.holderOf(channel);
        const ErrorCode result = work(child.as<Interface>(), channel - child.first);
        return result ? result : warning;
    }
};

// Every trigger of a fused device can do these.
inline ErrorCode triggerActions(const Children&, const PropertyAccess& access)
{
    static constexpr TriggerAction kActions[] = {TriggerStarts, TriggerStops};
    return access.answer(kActions);
}

// Of analog input and output
constexpr ClockIds kAnalogClock = {CFG_ConvertClockSource, CFG_ConvertClockRatePerChannel,
                                   CFG_FeatureConvertClockSources, CFG_FeatureConvertClockRateRange};

// Each in a file of its own
std::shared_ptr<DaqModule> makeAnalogInput(Chassis& chassis, FunctionGroup& functions);
std::shared_ptr<DaqModule> makeAnalogOutput(Chassis& chassis, FunctionGroup& functions);
std::shared_ptr<DaqModule> makeDigitalLines(Chassis& chassis, FunctionGroup& functions);

} // namespace KodaFused

#endif

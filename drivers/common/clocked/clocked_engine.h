// What clocked input and output have in common: the settings, as programs read and write them through
// properties, and the kernel driver's commands and state.
//
// What a program writes is kept as it stands; what it reads back, and what goes to the hardware, is what the
// hardware makes of it.
#ifndef CLOCKED_ENGINE_H
#define CLOCKED_ENGINE_H

#include <algorithm>
#include <ranges>
#include <span>

#include "drivers/common/clocked/settings_block.h"
#include "drivers/common/device/bounds.h"
#include "drivers/common/device/kern_stub.h"
#include "drivers/common/device/patience.h"
#include "drivers/common/device/property_access.h"

// The words with which each trigger begins in the settings
enum TriggerWord : uint32_t {
    TriggerActionAt = 0,
    TriggerSourceAt = 4,
    TriggerEdgeAt = 8,
    TriggerDelayAt = 12
};

// How a program's delay counts.
enum class DelayCount {
    Unlimited,
    Signed,   // up to 2^24 - 1; a negative one as none
    Unsigned, // a negative one as the longest
    None,     // it is always 0
};

// The properties of a trigger
struct TriggerIds {
    PropertyId source;
    PropertyId edge;
    PropertyId delayCount;
    PropertyId action;
};

constexpr uint32_t kUsualSectionLength = 1024; // scans

constexpr ActiveSignal kTriggerEdges[] = {RisingEdge, FallingEdge};

inline ErrorCode limitDelay(DelayCount count, uint32_t& delay)
{
    constexpr uint32_t kLongestDelay = 0xFFFFFF;
    if (count == DelayCount::None || (count == DelayCount::Signed && int32_t(delay) < 0)) {
        return limitTo(delay, 0u, 0u);
    }
    return count == DelayCount::Unlimited ? Success : limitTo(delay, 0u, kLongestDelay);
}

// In settings that are about to be sent. A trigger that a card doesn't have stands at 0.
inline void limitDelays(SettingsBlock& send, std::span<const uint32_t> triggers, DelayCount count)
{
    for (const uint32_t trigger : triggers) {
        if (trigger != 0) {
            uint32_t delay = send.get(trigger + TriggerDelayAt);
            limitDelay(count, delay);
            send.set(trigger + TriggerDelayAt, delay);
        }
    }
}

class ClockedEngine {
    static constexpr auto kNoOther = [](auto) { return false; };

public:
    ControlState state() const
    {
        constexpr uint32_t kRunsOn = 4; // some cards tell one way of running from the other
        const uint32_t state = m_kernel.read<uint32_t>(m_stateAt);
        return state == kRunsOn ? Running : ControlState(state);
    }
    // Why nothing can be prepared or started now.
    ErrorCode checkIdle() const
    {
        if (!m_kernel.writable()) {
            return ErrorPrivilegeNotHeld;
        }
        return state() == Running ? ErrorFuncBusy : Success;
    }

    SettingsBlock& settings() { return m_settings; }
    const SettingsBlock& settings() const { return m_settings; }
    // The settings as they would be sent now: within their limits, and with the words of the clock.
    virtual SettingsBlock settingsToSend() const = 0;
    // Ends a reload where there are cycles. 0 of them have no end when a program has sent them, which it does
    // with a number of samples; else nobody has set them.
    void takeOverCycles(uint32_t cyclesAt, uint32_t sampleCountAt)
    {
        if (m_settings.get(sampleCountAt) == 0) {
            m_settings.setUnlessSet(cyclesAt, 1u);
        }
    }

    // The kinds of properties, also for the settings that only some families have. This one takes any number,
    // of which `adjust(Value&)` makes what the hardware does, with a warning when that is something else.
    template <class Value = uint32_t, class Adjust>
    ErrorCode numberProperty(const PropertyAccess& access, uint32_t offset, Adjust adjust)
    {
        Value value = m_settings.get<Value>(offset);
        if (access.reads()) {
            adjust(value);
            return access.answer(value);
        }
        if (ErrorCode result = access.take(value)) {
            return result;
        }
        m_settings.set(offset, value);
        return written(access, offset, adjust(value));
    }

    // Any value, which the hardware takes as it is
    template <class Value = uint32_t>
    ErrorCode plainProperty(const PropertyAccess& access, uint32_t offset)
    {
        return numberProperty<Value>(access, offset, [](Value&) { return Success; });
    }

    // The values of a list, and those for which `isOther` is true.
    template <class Choices, class IsOther = decltype(kNoOther)>
    ErrorCode choiceProperty(const PropertyAccess& access, uint32_t offset, const Choices& choices,
                             const IsOther& isOther = kNoOther)
    {
        std::ranges::range_value_t<Choices> value;
        if (!access.reads() && access.take(value) == Success && !isOther(value) &&
            std::ranges::find(choices, value) == std::ranges::end(choices)) {
            return ErrorPropValueNotSpted;
        }
        return plainProperty(access, offset);
    }

    // The settings of the triggers that begin at these offsets; a card that lacks one has 0 there.
    template <class Choices, class IsOther>
    ErrorCode triggerProperty(const PropertyAccess& access, std::span<const TriggerIds> ids,
                              std::span<const uint32_t> triggers, const Choices* sources,
                              const IsOther& isOtherSource, std::span<const TriggerAction> actions,
                              DelayCount delay)
    {
        for (size_t i = 0; i < triggers.size(); i++) {
            const uint32_t at = triggers[i];
            if (at == 0) {
                continue;
            }
            if (access.id == ids[i].source) {
                return choiceProperty(access, at + TriggerSourceAt, sources[i], isOtherSource);
            }
            if (access.id == ids[i].edge) {
                return choiceProperty(access, at + TriggerEdgeAt, kTriggerEdges);
            }
            if (access.id == ids[i].action) {
                return choiceProperty(access, at + TriggerActionAt, actions);
            }
            if (access.id == ids[i].delayCount) {
                return numberProperty(access, at + TriggerDelayAt,
                                      [=](uint32_t& count) { return limitDelay(delay, count); });
            }
        }
        return ErrorPropNotSpted;
    }

    // The highest rate that is told can be a little above the bound; a program may write it back.
    ErrorCode rateProperty(const PropertyAccess& access, uint32_t offset)
    {
        return numberProperty<double>(access, offset, [&](double& rate) {
            const double asked = rate;
            rate = settingsToSend().get<double>(offset);
            return rate == asked || limitRate(asked) == asked ? Success : WarningPropValueOutOfRange;
        });
    }

    // Ends the write of the setting at this offset: sends all of them if the program asked for that. A
    // failure takes the place of the write's own answer.
    virtual ErrorCode written(const PropertyAccess& access, uint32_t offset, ErrorCode answer) = 0;

protected:
    // Of the execute request, which takes an option with each: how to run, or how to stop
    enum Command : uint32_t { Start = 0, Stop = 1 };
    // An output stops after the data, unless it has to `BreakNow`.
    enum StopOption : uint32_t { KeepRing = 0, FreeRing = 1, BreakNow = 2 };

    ClockedEngine(DaqKernStub& kernel, uint32_t stateAt, uint32_t executeRequest)
        : m_kernel(kernel)
        , m_stateAt(stateAt)
        , m_executeRequest(executeRequest)
    {
    }
    ~ClockedEngine() = default;

    bool execute(Command command, uint32_t option) const
    {
        const uint32_t block[] = {command, option};
        return m_kernel.request(m_executeRequest, block);
    }
    // For who has stopped a run, or knows that it is over.
    void awaitStop() const
    {
        awaitEnd([this] { return state() == Running; });
    }

    virtual double limitRate(double asked) const = 0;

    // Takes over the settings in force. What nobody has set is 0 there, and gets what most programs want.
    // `at` is the layout of an input or output.
    void takeOver(const SettingsBlock& inForce, const auto& at, std::span<const uint32_t> triggers)
    {
        m_settings = inForce;
        m_settings.setUnlessSet(at.rate, 1000.0);
        m_settings.setUnlessSet(at.clockSource, SignalInternalClock);
        m_settings.setUnlessSet(at.sectionLength, kUsualSectionLength);
        for (const uint32_t trigger : triggers) {
            if (trigger != 0) {
                m_settings.setUnlessSet(trigger + TriggerActionAt, TriggerStarts);
                m_settings.setUnlessSet(trigger + TriggerEdgeAt, RisingEdge);
            }
        }
    }

    // `setClock(rate)` puts the clock's words into `send`, and answers the rate that they make: with the
    // device's own clock, perhaps from a reference outside, that of the run. Of any other clock each pulse is
    // a sample. Only the program knows its rate, and that can be lower than the device's own.
    template <class SetClock>
    void setRate(SettingsBlock& send, uint32_t rateAt, uint32_t sourceAt, SetClock setClock) const
    {
        const double asked = m_settings.get<double>(rateAt);
        const double limited = limitRate(asked);
        const double made = setClock(limited);
        const auto source = m_settings.get<SignalDrop>(sourceAt);
        const bool isOwn = source == SignalInternalClock || source == SignalExternalReference;
        send.set(rateAt, isOwn ? made : asked > 0 ? std::min(asked, limited) : limited);
    }

    DaqKernStub& m_kernel;
    SettingsBlock m_settings;

private:
    const uint32_t m_stateAt; // in the shared block
    const uint32_t m_executeRequest;
};

#endif

// The settings of a clocked input or output as programs read and write them. What a program writes is kept as
// it stands; what it reads back, and what goes to the hardware, is what the hardware makes of it.
#ifndef CLOCKED_SETTINGS_H
#define CLOCKED_SETTINGS_H

#include <span>

#include "drivers/common/clocked/settings_block.h"
#include "drivers/common/device/property_access.h"

class ClockedSettings {
public:
    SettingsBlock& settings() { return m_settings; }
    const SettingsBlock& settings() const { return m_settings; }

    // The kinds of properties, also for the settings that only some families have. One takes the values of a
    // list; the next any number, of which `adjust(Value&)` makes what the hardware does, with a warning when
    // that is something else; the last any number as it is.
    template <class Value>
    ErrorCode choiceProperty(const PropertyAccess& access, uint32_t offset, std::span<const Value> choices)
    {
        Value value;
        if (!access.reads() && access.take(value) == Success &&
            std::ranges::find(choices, value) == choices.end()) {
            return ErrorPropValueNotSpted;
        }
        return plainProperty(access, offset);
    }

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

    template <class Value = uint32_t>
    ErrorCode plainProperty(const PropertyAccess& access, uint32_t offset)
    {
        return numberProperty<Value>(access, offset, [](Value&) { return Success; });
    }

    // Ends the write of the setting at this offset: sends all of them if the program asked for that. A
    // failure takes the place of the write's own answer.
    virtual ErrorCode written(const PropertyAccess& access, uint32_t offset, ErrorCode answer) = 0;

protected:
    ~ClockedSettings() = default;

    SettingsBlock m_settings;
};

#endif

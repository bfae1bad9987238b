// The registers of a card, mapped into the process: one or more pages of registers, then the mailbox
// through which the card takes commands.
#ifndef REG_WINDOW_H
#define REG_WINDOW_H

#include "drivers/common/mapping.h"
#include "user/platform.h"

class RegWindow {
public:
    // Later pages start at `page(1)` and so on.
    static uint32_t page(uint32_t index);

    ErrorCode map(const DaqKernStub& kernel, uint32_t pages);

    // `Value` is an unsigned number of 8, 16 or 32 bits. Writing needs a device that was not opened with
    // `ModeRead`.
    template <class Value>
    Value read(uint32_t offset) const
    {
        return Value(zelPlatform.readRegister(m_mapping.data() + offset, sizeof(Value)));
    }

    template <class Value>
    void write(uint32_t offset, Value value)
    {
        zelPlatform.writeRegister(m_mapping.data() + offset, value, sizeof(Value));
    }

private:
    Mapping m_mapping;
};

#endif

// The registers of a card, mapped into the process: one or more pages of registers, then the memory of its
// mailbox.
#ifndef REG_WINDOW_H
#define REG_WINDOW_H

#include "drivers/common/device/mapping.h"
#include "user/platform.h"

class RegWindow {
public:
    // Where a page of registers starts: `page(1)` is the second one.
    static uint32_t page(uint32_t index);

    // On some cards the registers start `inPage` bytes after the start of their page.
    ErrorCode map(const DaqKernStub& kernel, uint32_t pages, uint32_t inPage = 0);
    bool isMapped() const { return m_registers != nullptr; } // not on a USB module
    uint32_t mailbox() const { return m_mailbox; }           // where it starts

    // A register has 1, 2 or 4 bytes, and `Value` is an unsigned number of that size. Writing needs a device
    // that was not opened with `ModeRead`.
    uint32_t read(uint32_t offset, uint32_t size) const
    {
        return zelPlatform.readRegister(m_registers + offset, size);
    }
    void write(uint32_t offset, uint32_t value, uint32_t size)
    {
        zelPlatform.writeRegister(m_registers + offset, value, size);
    }

    template <class Value>
    Value read(uint32_t offset) const
    {
        return Value(read(offset, sizeof(Value)));
    }

    template <class Value>
    void write(uint32_t offset, Value value)
    {
        write(offset, value, sizeof(Value));
    }

    // The bits of the mask get those of the value; the others stay.
    template <class Value>
    void replaceBits(uint32_t offset, Value mask, Value value)
    {
        write(offset, Value((read<Value>(offset) & ~mask) | (value & mask)));
    }

private:
    Mapping m_mapping;
    uint8_t* m_registers = nullptr;
    uint32_t m_mailbox = 0;
};

#endif

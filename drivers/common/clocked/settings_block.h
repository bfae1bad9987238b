// The block of settings of a clocked input or output, which a program fills through the properties and a
// request carries to the kernel driver.
#ifndef SETTINGS_BLOCK_H
#define SETTINGS_BLOCK_H

#include <stdint.h>
#include <string.h>

#include <algorithm>

#include "zelkctrl.h"

// A field that a block does not have.
constexpr uint32_t kAbsent = ~0u;

constexpr uint32_t kMaxSettingsSize = 224;

// A copy of such a block. Words that no property names travel on unchanged.
class SettingsBlock {
public:
    template <class Field = uint32_t>
    Field get(uint32_t offset) const
    {
        Field field;
        memcpy(&field, m_bytes + offset, sizeof field);
        return field;
    }

    template <class Field>
    void set(uint32_t offset, Field field)
    {
        memcpy(m_bytes + offset, &field, sizeof field);
    }

    uint8_t* bytes() { return m_bytes; }

    bool operator==(const SettingsBlock&) const = default;

private:
    uint8_t m_bytes[kMaxSettingsSize] = {};
};

// The divider that makes a rate: cut to a whole number, but not because the quotient fell short of one by a
// rounding error.
inline uint32_t wholeDivider(double quotient)
{
    return uint32_t(std::min<double>(UINT32_MAX, quotient * (1 + 1e-12)));
}

// A device makes its own clock, perhaps from a reference outside. Of any other clock each pulse is a sample,
// and only the program knows its rate.
constexpr bool isOwnClock(SignalDrop source)
{
    return source == SignalInternalClock || source == SignalExternalReference;
}

// The length of a section where the hardware takes multiples of four scans alone.
inline uint32_t inFours(uint32_t scans)
{
    constexpr uint64_t kStep = 4;
    return uint32_t(std::min<uint64_t>(scans + kStep - 1, UINT32_MAX) / kStep * kStep);
}

#endif

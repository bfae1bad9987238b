// The block of settings of a clocked input or output, which a program fills through the properties and a
// request carries to the kernel driver.
#ifndef SETTINGS_BLOCK_H
#define SETTINGS_BLOCK_H

#include <stdint.h>
#include <string.h>

#include <algorithm>

#include "zelkctrl.h"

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

    // What nobody has set is 0.
    template <class Field>
    void setUnlessSet(uint32_t offset, Field field)
    {
        if (get<Field>(offset) == Field()) {
            set(offset, field);
        }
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

// Stores the divider that comes closest to a rate. Answers the rate that it makes.
inline double setDivider(SettingsBlock& send, uint32_t offset, bool lessOne, double undivided, double rate)
{
    const uint32_t divider = std::max(1u, wholeDivider(undivided / rate));
    send.set(offset, divider - lessOne);
    return undivided / divider;
}

// The length of a section where the hardware takes multiples of four scans alone.
inline uint32_t inFours(uint32_t scans)
{
    constexpr uint64_t kStep = 4;
    return uint32_t(std::min<uint64_t>(scans + kStep - 1, UINT32_MAX) / kStep * kStep);
}

#endif

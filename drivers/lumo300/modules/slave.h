// One slave of a known type, and the four ways to its data: an image read, bits written, an entry of its
// object dictionary read or written.
#ifndef LUMO_SLAVE_H
#define LUMO_SLAVE_H

#include <string.h>

#include "drivers/common/device/first_failure.h"
#include "drivers/lumo300/modules/module_table.h"

namespace lumo {

// As the C functions answer: an `ERR_...` code, -1 for a null handle, or an `ErrorCode`.
using Result = int32_t;

// A process image. It starts as zeros.
struct Image {
    uint8_t bytes[kMostAnalogChannels * kLongRecord] = {};

    bool bit(uint32_t position) const { return bytes[position / 8] >> position % 8 & 1; }
    void setBit(uint32_t position, bool on)
    {
        const uint32_t mask = 1u << position % 8;
        bytes[position / 8] = uint8_t((bytes[position / 8] & ~mask) | (on ? mask : 0));
    }

    template <class Value>
    Value get(uint32_t offset) const
    {
        Value value;
        memcpy(&value, bytes + offset, sizeof value);
        return value;
    }

    template <class Value>
    void set(uint32_t offset, Value value)
    {
        memcpy(bytes + offset, &value, sizeof value);
    }
};

enum Direction { kInputImage, kOutputImage };

// An entry of the object dictionary.
struct Entry {
    enum Object { OfChannel, OfModule };

    Object object;
    uint8_t subIndex;
    uint8_t readSize = 2; // bytes
    uint8_t writeSize = 2;
};

struct Slave {
    void* handle;
    uint32_t id;
    const LumoModule& module;
    bool byProduct = false; // `module` comes from a product id, which the slave's product code must bear out

    static Slave ofProduct(void* handle, uint32_t id, uint32_t product)
    {
        return {handle, id, moduleOf(product), true};
    }

    // The reads answer `ERR_LENGTH_INVALID` for another size than the one asked for, and hand out what came.
    Result readImage(Direction direction, uint32_t size, Image& image) const;
    Result readEntry(const Entry& entry, uint16_t channel, uint32_t& value) const;

    // The master keeps all other bits, so two writers of different outputs don't disturb each other.
    Result writeBits(const Image& image, uint32_t first, uint32_t last) const;
    Result writeEntry(const Entry& entry, uint16_t channel, uint32_t value) const;
};

} // namespace lumo

#endif

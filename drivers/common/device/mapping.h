// Memory that a process shares with a kernel driver for as long as this object holds it: a card's registers,
// a ring of samples.
#ifndef MAPPING_H
#define MAPPING_H

#include "drivers/common/device/kern_stub.h"

class Mapping {
public:
    Mapping() = default;
    Mapping(const Mapping&) = delete;
    Mapping& operator=(const Mapping&) = delete;
    ~Mapping() { unmap(); }

    // Maps `size` bytes of the device from `offset` on, writable unless the device was opened with
    // `ModeRead`. False when the machine refuses; nothing is mapped then.
    bool map(const DaqKernStub& kernel, uint64_t offset, size_t size);
    // Takes zeroed memory of the process itself, to be handed to the kernel driver.
    bool allocate(size_t size);
    void unmap();

    uint8_t* data() const { return m_data; } // null when nothing is mapped
    size_t size() const { return m_size; }

private:
    bool keep(void* data, size_t size);

    uint8_t* m_data = nullptr;
    size_t m_size = 0;
};

#endif

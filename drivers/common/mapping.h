// Memory of an open kernel device, mapped into the process for as long as this object holds it: a card's
// registers, a sample ring.
#ifndef MAPPING_H
#define MAPPING_H

#include "drivers/common/kern_stub.h"

class Mapping {
public:
    Mapping() = default;
    Mapping(const Mapping&) = delete;
    Mapping& operator=(const Mapping&) = delete;
    ~Mapping() { unmap(); }

    // Maps `size` bytes of the device from `offset` on, writable unless the device was opened with
    // `ModeRead`. False when the machine refuses; nothing is mapped then.
    bool map(const DaqKernStub& kernel, uint64_t offset, size_t size);
    void unmap();

    uint8_t* data() const { return m_data; } // null when nothing is mapped
    size_t size() const { return m_size; }

private:
    uint8_t* m_data = nullptr;
    size_t m_size = 0;
};

#endif

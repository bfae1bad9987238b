#include "drivers/common/device/mapping.h"

#include <sys/mman.h>
#include <utility>

#include "user/platform.h"

bool Mapping::map(const DaqKernStub& kernel, uint64_t offset, size_t size)
{
    unmap();
    const int protection = kernel.writable() ? PROT_READ | PROT_WRITE : PROT_READ;
    return keep(zelPlatform.mmap(nullptr, size, protection, MAP_SHARED, kernel.descriptor(), off_t(offset)),
                size);
}

bool Mapping::allocate(size_t size)
{
    unmap();
    return keep(zelPlatform.mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0),
                size);
}

bool Mapping::keep(void* data, size_t size)
{
    if (data == MAP_FAILED) {
        return false;
    }
    m_data = static_cast<uint8_t*>(data);
    m_size = size;
    return true;
}

void Mapping::unmap()
{
    if (m_data) {
        zelPlatform.munmap(std::exchange(m_data, nullptr), std::exchange(m_size, 0));
    }
}

#include "sim/memory.h"

#include <errno.h>
#include <fcntl.h>
#include <stdio.h>
#include <stdlib.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <string>
#include <system_error>

namespace sim {

MemoryFile::MemoryFile(size_t size)
    : m_size(size)
    , m_descriptor(memfd_create("simulated card", MFD_CLOEXEC))
{
    void* base = MAP_FAILED;
    if (m_descriptor != -1 && ftruncate(m_descriptor, off_t(size)) == 0) {
        base = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, m_descriptor, 0);
    }
    if (base == MAP_FAILED) {
        const int error = errno;
        close(m_descriptor);
        throw std::system_error(error, std::generic_category(), "memory of a simulated card");
    }
    m_base = static_cast<uint8_t*>(base);
}

MemoryFile::~MemoryFile()
{
    munmap(m_base, m_size);
    close(m_descriptor);
}

int MemoryFile::open(int flags) const
{
    const std::string self = "/proc/self/fd/" + std::to_string(m_descriptor);
    return ::open(self.c_str(), flags | O_CLOEXEC);
}

bool MemoryFile::isBehind(int descriptor) const
{
    struct stat mine;
    struct stat theirs;
    return fstat(m_descriptor, &mine) == 0 && fstat(descriptor, &theirs) == 0 &&
           mine.st_dev == theirs.st_dev && mine.st_ino == theirs.st_ino;
}

bool MemoryFile::isOne(int descriptor)
{
    return fcntl(descriptor, F_GET_SEALS) != -1; // only files in memory have seals
}

uint8_t* Memory::at(uint32_t offset, size_t length) const
{
    if (offset > m_size || length > m_size - offset) {
        fprintf(stderr, "simulated card: %zu bytes at offset 0x%x are outside its %zu bytes\n", length,
                offset, m_size);
        abort();
    }
    return m_base + offset;
}

[[gnu::no_sanitize("thread")]] void copyUnseen(void* to, const void* from, size_t size)
{
    // Volatile, or the compiler would call `memcpy`, which the checks see.
    auto* const target = static_cast<volatile uint8_t*>(to);
    for (size_t i = 0; i < size; i++) {
        target[i] = static_cast<const uint8_t*>(from)[i];
    }
}

uint32_t Registers::read(uint32_t offset, uint32_t width)
{
    uint32_t value = 0;
    const auto hook = m_reads.find(offset);
    if (hook != m_reads.end()) {
        return hook->second();
    }
    memcpy(&value, at(offset, width), width);
    return value;
}

void Registers::write(uint32_t offset, uint32_t value, uint32_t width)
{
    memcpy(at(offset, width), &value, width);
    const auto hooks = m_writes.equal_range(offset);
    for (auto hook = hooks.first; hook != hooks.second; ++hook) {
        hook->second(value);
    }
}

} // namespace sim

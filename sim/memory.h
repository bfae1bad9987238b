// Memory that a simulated card shares with the process under test, and its registers.
#ifndef ZELK_SIM_MEMORY_H
#define ZELK_SIM_MEMORY_H

#include <stddef.h>
#include <stdint.h>
#include <string.h>

#include <functional>
#include <map>

#include "zelk_types.h"

namespace sim {

// A file in memory: what a driver opens and maps as if it were a device node.
class ZEL_EXPORT MemoryFile {
public:
    explicit MemoryFile(size_t size);
    ~MemoryFile();
    MemoryFile(const MemoryFile&) = delete;
    MemoryFile& operator=(const MemoryFile&) = delete;

    // A new descriptor, as `open` gives it for a device node, and whether one stands for this file, `dup`s
    // included.
    int open(int flags) const;
    bool isBehind(int descriptor) const;
    static bool isOne(int descriptor); // whether one stands for any such file

    int descriptor() const { return m_descriptor; }
    uint8_t* base() const { return m_base; }
    size_t size() const { return m_size; }

private:
    size_t m_size;
    int m_descriptor;
    uint8_t* m_base;
};

// Typed access by byte offset to a part of such a file.
class ZEL_EXPORT Memory {
public:
    Memory(uint8_t* base, size_t size)
        : m_base(base)
        , m_size(size)
    {
    }

    template <class T>
    T get(uint32_t offset) const
    {
        T value;
        memcpy(&value, at(offset, sizeof value), sizeof value);
        return value;
    }

    template <class T>
    void set(uint32_t offset, T value)
    {
        memcpy(at(offset, sizeof value), &value, sizeof value);
    }

    // Adds to a word that the driver may change at the same time.
    void add(uint32_t offset, uint32_t count)
    {
        __atomic_fetch_add(reinterpret_cast<uint32_t*>(at(offset, sizeof count)), count, __ATOMIC_SEQ_CST);
    }

    // Ends the process with a message when the range leaves the memory: the test is wrong.
    uint8_t* at(uint32_t offset, size_t length) const;
    size_t size() const { return m_size; }

private:
    uint8_t* m_base;
    size_t m_size;
};

// Copies to or from a ring that a driver uses at the same time. Unseen by the thread checks, as a kernel's
// accesses are: the counts of the shared block keep them apart from the driver's, but the checks cannot tell,
// since the driver has that block at another address.
ZEL_EXPORT void copyUnseen(void* to, const void* from, size_t size);

// Registers. Without a hook they keep what was written, like plain memory.
class ZEL_EXPORT Registers : public Memory {
public:
    using Memory::Memory;

    // `answer` gives what a driver reads at this offset.
    void onRead(uint32_t offset, std::function<uint32_t()> answer) { m_reads[offset] = std::move(answer); }
    // `react` runs after a driver's write, which already stands in the register. Several may watch one.
    void onWrite(uint32_t offset, std::function<void(uint32_t value)> react)
    {
        m_writes.emplace(offset, std::move(react));
    }

    // A driver's access.
    uint32_t read(uint32_t offset, uint32_t width);
    void write(uint32_t offset, uint32_t value, uint32_t width);

private:
    std::map<uint32_t, std::function<uint32_t()>> m_reads;
    std::multimap<uint32_t, std::function<void(uint32_t)>> m_writes;
};

} // namespace sim

#endif

// A firmware file, open for reading.
#ifndef FW_FILE_H
#define FW_FILE_H

#include <stdint.h>
#include <time.h>

#include <string>

class FwFile {
public:
    explicit FwFile(const std::wstring& path);
    FwFile(const FwFile&) = delete;
    FwFile& operator=(const FwFile&) = delete;
    ~FwFile();

    bool isOpen() const { return m_descriptor != -1; } // never for a folder, a pipe or a device
    uint64_t size() const { return m_size; }           // when it was opened

    // False unless all these bytes are there, and none of another file that has been written over this one.
    bool read(uint64_t position, void* target, size_t length) const;

    // Somebody has written to it since it was opened.
    bool hasChanged() const;

private:
    int m_descriptor = -1;
    uint64_t m_size = 0;
    timespec m_writtenAt = {};
};

#endif

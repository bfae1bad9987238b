#include "drivers/common/firmware/fw_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>

#include "user/wide_text.h"

FwFile::FwFile(const std::wstring& path)
{
    if (!std::ranges::all_of(path, isCharacter)) {
        return; // converted, it would name another file
    }
    // A pipe would keep a blocking `open` waiting for its writer.
    const int descriptor = ::open64(toUtf8(path).c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    if (descriptor == -1) {
        return;
    }
    struct stat64 status;
    if (::fstat64(descriptor, &status) != 0 || !S_ISREG(status.st_mode)) {
        ::close(descriptor);
        return;
    }
    m_descriptor = descriptor;
    m_size = uint64_t(status.st_size);
    m_writtenAt = status.st_mtim;
}

FwFile::~FwFile()
{
    if (isOpen()) {
        ::close(m_descriptor);
    }
}

bool FwFile::read(uint64_t position, void* target, size_t length) const
{
    return ::pread64(m_descriptor, target, length, off64_t(position)) == ssize_t(length) && !hasChanged();
}

bool FwFile::hasChanged() const
{
    struct stat64 now;
    return ::fstat64(m_descriptor, &now) != 0 || uint64_t(now.st_size) != m_size ||
           now.st_mtim.tv_sec != m_writtenAt.tv_sec || now.st_mtim.tv_nsec != m_writtenAt.tv_nsec;
}

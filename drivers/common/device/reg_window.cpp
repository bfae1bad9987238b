#include "drivers/common/device/reg_window.h"

#include <unistd.h>

namespace {

constexpr uint64_t kRegistersAt = 0x100000; // in the device's memory
constexpr uint32_t kMailboxSize = 8192;

} // namespace

uint32_t RegWindow::page(uint32_t index)
{
    static const uint32_t size = uint32_t(getpagesize());
    return index * size;
}

ErrorCode RegWindow::map(const DaqKernStub& kernel, uint32_t pages, uint32_t inPage)
{
    if (!m_mapping.map(kernel, kRegistersAt, page(pages) + kMailboxSize)) {
        return ErrorMemoryNotEnough;
    }
    m_registers = m_mapping.data() + inPage;
    m_mailbox = page(pages) - inPage;
    return Success;
}

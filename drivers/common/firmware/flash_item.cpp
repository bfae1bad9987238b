#include "drivers/common/firmware/flash_item.h"

#include <numeric>
#include <vector>

#include "drivers/common/device/device_module.h"
#include "user/wide_text.h"

namespace {

struct FileHeader {
    uint32_t magic;
    char name[32];
    char version[28];
};

static_assert(sizeof(FileHeader) == 64);

constexpr uint32_t kMagic = 0x5555AAAA;

void replace(std::wstring& text, std::wstring_view placeholder, const wchar_t* value)
{
    if (const size_t at = text.find(placeholder); at != text.npos) {
        text.replace(at, placeholder.size(), value);
    }
}

bool writeWithRetries(FwLink& link, const FwBlock& block, const XThread& worker)
{
    uint32_t wait = 0;
    for (uint32_t attempt = 0; attempt < FwLink::kAttempts && worker.pause(wait); attempt++) {
        if (link.write(block)) {
            return true;
        }
        wait = link.steps().retryPause;
    }
    return false;
}

// The image is read at once, so that a card, which stores each block for good, never gets a mixture. The
// device is asked to accept it only when all of it is there, and when it is what the file still holds.
bool writeImage(FwLink& link, const FwDownload& download)
{
    std::vector<uint8_t> image(size_t(download.file.size() - sizeof(FileHeader)));
    if (!download.file.read(sizeof(FileHeader), image.data(), image.size())) {
        return false;
    }
    const FwSteps steps = link.steps();
    const uint64_t blocks = (uint64_t(image.size()) + steps.blockSize - 1) / steps.blockSize;
    const uint64_t allSteps = steps.erases + blocks + steps.closing;

    for (uint32_t sector = 0; sector < steps.erases; sector++) {
        if (!link.erase(sector)) {
            return false;
        }
        if (steps.erasesShown) {
            download.report(100 * (sector + 1) / allSteps);
        }
    }

    uint32_t sum = 0;
    for (uint64_t block = 0; block < blocks; block++) {
        const size_t offset = size_t(block * steps.blockSize);
        const auto data =
            std::span(image).subspan(offset).first(std::min<size_t>(steps.blockSize, image.size() - offset));
        sum = std::accumulate(data.begin(), data.end(), sum);
        if (!writeWithRetries(link, {uint32_t(offset), data, sum}, download.worker)) {
            return false;
        }
        download.report(100 * (steps.erases + block + 1) / allSteps);
        if (!link.settle()) {
            return false;
        }
    }
    return !download.file.hasChanged() && link.finish();
}

} // namespace

FlashItem::FlashItem(DeviceModule& device, const FwSpec& spec, const FwModel& model)
    : m_spec(spec)
    , m_kernel(device.kernel())
    , m_model(model)
    , m_mailbox(device.mailbox())
    , m_version(device.firmwareVersion())
{
}

std::wstring FlashItem::description(int32_t language) const
{
    return withModel(m_spec.description.in(language));
}

std::wstring FlashItem::notice(int32_t language) const
{
    return withModel(m_spec.notice.in(language));
}

std::wstring FlashItem::withModel(std::wstring text) const
{
    const FwModel& present = model();
    replace(text, L"{name}", present.name);
    replace(text, L"{title}", present.title ? present.title : present.name);
    return text;
}

FwCheck FlashItem::check(const FwFile& file)
{
    if (!file.isOpen()) {
        return {ErrorFileOpenFailed};
    }
    // Without an image the device would be left erased, and addresses in a flash have 32 bits.
    const bool hasImage = file.size() > sizeof(FileHeader) && file.size() <= UINT32_MAX;
    FileHeader header;
    if (!hasImage || !file.read(0, &header, sizeof header) || header.magic != kMagic) {
        return {ErrorNotCompatible};
    }
    if (const std::wstring name = toWide(fieldText(header.name)); name != model().name) {
        return checkForeign(name);
    }
    const FileVersion onFile = m_spec.readVersion(fieldText(header.version));
    if (!onFile.number) {
        return {.answer = ErrorNotCompatible, .version = onFile.shown};
    }
    if (*onFile.number <= version()) {
        return {WarningFileMismatch, kFwMismatch, FwFileState::OnDemand, onFile.shown};
    }
    return {Success, kFwReady, FwFileState::Wanted, onFile.shown};
}

FwCheck FlashItem::checkForeign(std::wstring_view name) const
{
    const auto hasName = [name](const FwModel& model) { return model.name == name; };
    const bool fits = m_spec.interchangeable && std::ranges::any_of(m_spec.models, hasName);
    return {ErrorNotCompatible, m_spec.foreignFile, fits ? FwFileState::OnDemand : FwFileState::Unusable};
}

int32_t FlashItem::transfer(const FwDownload& download)
{
    return writeImage(*openLink(download), download) ? kFwDone : kFwFailed;
}

std::unique_ptr<FwLink> FlashItem::openLink(const FwDownload& download) const
{
    if (const auto* paced = std::get_if<PacedLinkSpec>(&m_spec.link)) {
        return std::make_unique<PacedLink>(*paced, m_kernel, download.worker);
    }
    if (const auto* polled = std::get_if<PolledLinkSpec>(&m_spec.link)) {
        return std::make_unique<PolledLink>(*polled, m_kernel, download.worker);
    }
    return std::make_unique<MailboxLink>(std::get<MailboxLinkSpec>(m_spec.link), m_mailbox, download.worker,
                                         download.file.size());
}

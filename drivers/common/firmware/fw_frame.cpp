#include "drivers/common/firmware/fw_frame.h"

#include <new>

namespace {

constexpr Translated kNoFile = {L"None", L"未识别！", L"未識別！"};
constexpr Translated kInvalidFile = {L"Invalid", L"无效！", L"無效！"};

} // namespace

FwFrame::FwFrame(AccessMode mode, bool englishOnly)
    : m_mode(mode)
    , m_englishOnly(englishOnly)
{
}

void FwFrame::add(std::unique_ptr<FwItem> item)
{
    Slot& slot = m_slots.emplace_back();
    slot.item = std::move(item);
    slot.versionOnFile = kNoFile.english;
}

FwFrame::Slot* FwFrame::find(int32_t item)
{
    return item >= 0 && item < getCount() ? &m_slots[size_t(item)] : nullptr;
}

template <class Text>
uint32_t FwFrame::copyText(int32_t item, uint32_t capacity, wchar_t* buffer, Text text)
{
    const std::lock_guard hold(m_lock);
    Slot* const slot = find(item);
    return slot ? DefCopyString(text(*slot), capacity, buffer) : 0;
}

uint32_t FwFrame::getDescription(int32_t item, uint32_t capacity, wchar_t* text)
{
    return copyText(item, capacity, text, [this](Slot& slot) { return slot.item->description(m_language); });
}

uint32_t FwFrame::getNotice(int32_t item, uint32_t capacity, wchar_t* text)
{
    return copyText(item, capacity, text, [this](Slot& slot) { return slot.item->notice(m_language); });
}

uint32_t FwFrame::getVersionOnDevice(int32_t item, uint32_t capacity, wchar_t* text)
{
    return copyText(item, capacity, text, [](Slot& slot) { return slot.item->versionOnDevice(); });
}

uint32_t FwFrame::getVersionOnFile(int32_t item, uint32_t capacity, wchar_t* text)
{
    return copyText(item, capacity, text, [](Slot& slot) { return slot.versionOnFile; });
}

int32_t FwFrame::getOverwriteProgressing(int32_t item)
{
    const Slot* const slot = find(item);
    return slot ? slot->progress.load() : 0;
}

ErrorCode FwFrame::setLanguageType(int32_t language)
{
    if (m_englishOnly) {
        return ErrorFuncNotSpted;
    }
    if (language > LanguageTraditionalChinese) {
        return ErrorParamOutOfRange;
    }
    const std::lock_guard hold(m_lock);
    if (busy()) {
        return ErrorFuncBusy;
    }
    m_language = language;
    for (Slot& slot : m_slots) {
        slot.versionOnFile = kNoFile.in(language); // although the file stays loaded
    }
    return Success;
}

ErrorCode FwFrame::LoadFwFile(int32_t item, const wchar_t* path)
{
    Slot* const slot = find(item);
    if (!slot) {
        return ErrorParamOutOfRange;
    }
    const std::lock_guard hold(m_lock);
    if (busy()) {
        return ErrorFuncBusy;
    }
    slot->path = path ? path : L"";
    const FwFile file(slot->path);
    slot->check = slot->item->check(file);
    slot->fileSize = file.size();
    slot->progress = slot->check.progress;
    slot->versionOnFile = slot->check.version.value_or(kInvalidFile.in(m_language));
    return slot->check.answer;
}

ErrorCode FwFrame::Overwrite(int32_t item, FwAction action, const wchar_t*)
{
    Slot* const slot = find(item);
    if (!slot) {
        return ErrorParamOutOfRange;
    }
    const std::lock_guard hold(m_lock);
    if (action == FwAbort) {
        abort(*slot);
        return Success;
    }
    if (m_mode == ModeRead) {
        return ErrorPrivilegeNotHeld;
    }
    if (busy()) {
        return ErrorFuncBusy;
    }
    if (slot->check.state == FwFileState::Unusable) {
        return ErrorFuncNotInited;
    }
    if (slot->check.state == FwFileState::OnDemand && action == FwNormal) {
        return Success;
    }
    return start(*slot);
}

// The progress alone tells whether a download runs: a program that has seen its end never finds the module
// busy.
bool FwFrame::busy()
{
    if (m_downloading) {
        const int32_t progress = m_downloading->progress;
        if (progress >= kFwReady && progress < kFwDone) {
            return true;
        }
        m_worker.join();
        m_downloading = nullptr;
    }
    return false;
}

ErrorCode FwFrame::start(Slot& slot)
{
    if (ErrorCode result = slot.item->begin()) {
        return result;
    }
    m_aborted = false;
    slot.progress = kFwReady;
    const bool started = m_worker.start([this, &slot] {
        const int32_t end = download(slot);
        slot.item->end();
        // An abort comes too late for an image that the device has accepted.
        slot.progress = m_aborted && end != kFwDone ? kFwAborted : end;
    });
    if (!started) {
        slot.item->end();
        slot.progress = kFwFailed;
        return ErrorMemoryNotEnough;
    }
    m_downloading = &slot;
    return Success;
}

void FwFrame::abort(Slot& slot)
{
    if (busy() && m_downloading == &slot) {
        m_aborted = true;
        m_worker.stop();
    } else if (slot.progress == kFwReady && slot.item->abortsWhenReady()) {
        slot.progress = kFwAborted;
    }
}

// The path may name another file by now, so the one that is written is checked once more.
int32_t FwFrame::download(Slot& slot)
{
    try {
        const FwFile file(slot.path);
        const FwCheck now = slot.item->check(file);
        // No header tells how long an image is, so a device would take the rest for the whole.
        const bool cutOff = now.version == slot.check.version && file.size() < slot.fileSize;
        if (now.state != slot.check.state || cutOff || m_worker.stopping()) {
            return kFwFailed;
        }
        return slot.item->transfer({file, slot.path, m_worker, slot.progress});
    } catch (const std::bad_alloc&) {
        return kFwFailed;
    }
}

// What every firmware module does, whatever its items are: it keeps their states and runs one download at a
// time on a worker.
//
// The module has a lock of its own in place of the device's, because an abort waits for the worker.
#ifndef FW_FRAME_H
#define FW_FRAME_H

#include <deque>
#include <memory>

#include "drivers/common/device/module_text.h"
#include "drivers/common/firmware/fw_item.h"

class FwFrame : public DaqFwModule {
public:
    FwFrame(AccessMode mode, bool englishOnly);
    virtual ~FwFrame() = default;

    // Before callers get the module. Items are numbered in this order.
    void add(std::unique_ptr<FwItem> item);

    AccessMode getMode() override { return m_mode; }
    int32_t getCount() override { return int32_t(m_slots.size()); }
    uint32_t getDescription(int32_t item, uint32_t capacity, wchar_t* text) override;
    uint32_t getNotice(int32_t item, uint32_t capacity, wchar_t* text) override;
    uint32_t getVersionOnDevice(int32_t item, uint32_t capacity, wchar_t* text) override;
    uint32_t getVersionOnFile(int32_t item, uint32_t capacity, wchar_t* text) override;
    int32_t getOverwriteProgressing(int32_t item) override;
    ErrorCode LoadFwFile(int32_t item, const wchar_t* path) override;
    ErrorCode Overwrite(int32_t item, FwAction action, const wchar_t*) override;
    ErrorCode setLanguageType(int32_t language) override;

protected:
    // Lets a running download fail, without waiting for it.
    void breakOff() { m_worker.askToStop(); }

private:
    // An item and the file that was loaded for it.
    struct Slot {
        std::unique_ptr<FwItem> item;
        std::atomic<int32_t> progress = kFwFailed;
        std::wstring path;
        FwCheck check = {ErrorFuncNotInited};
        uint64_t fileSize = 0;
        std::wstring versionOnFile;
    };

    Slot* find(int32_t item);
    template <class Text>
    uint32_t copyText(int32_t item, uint32_t capacity, wchar_t* buffer, Text text);
    bool busy();
    ErrorCode start(Slot& slot);
    void abort(Slot& slot);
    int32_t download(Slot& slot);

    const AccessMode m_mode;
    const bool m_englishOnly;
    std::mutex m_lock; // for callers; the worker never takes it
    int32_t m_language = LanguageEnglish;
    std::deque<Slot> m_slots;
    Slot* m_downloading = nullptr;
    std::atomic<bool> m_aborted = false;
    XThread m_worker; // last, so that it ends before the items go
};

#endif

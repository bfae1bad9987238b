// One firmware that a device can load: what it is called, which files fit it and how they get there.
#ifndef FW_ITEM_H
#define FW_ITEM_H

#include <optional>

#include "drivers/common/device/x_thread.h"
#include "drivers/common/firmware/fw_file.h"
#include "user/daq_module.h"

// What programs see of an item. From 1 to 99 it is the percentage of a running download.
enum FwProgress : int32_t {
    kFwReady = 0, // a newer file is loaded, or its download has just started
    kFwDone = 100,
    kFwAborted = -1,
    kFwMismatch = -101,
    kFwFailed = -1001, // also: there is no usable file
};

enum class FwFileState {
    Unusable,
    OnDemand, // only `FwMandatory` writes it, as it is not newer than what the device has
    Wanted,
};

// What an item says of a file.
struct FwCheck {
    ErrorCode answer;
    int32_t progress = kFwFailed;
    FwFileState state = FwFileState::Unusable;
    std::optional<std::wstring> version = {}; // without one, the module's word for an invalid file
};

// A running download, as its item sees it.
struct FwDownload {
    const FwFile& file;
    const std::wstring& path;
    const XThread& worker; // for all waiting
    std::atomic<int32_t>& progress;

    // Programs take 100 for the end, so that is left to the module.
    void report(uint64_t percent) const { progress = int32_t(std::min<uint64_t>(percent, kFwDone - 1)); }
};

// `check` and `transfer` run on the module's worker while callers ask for texts and versions.
class FwItem {
public:
    virtual ~FwItem() = default;

    virtual std::wstring description(int32_t language) const = 0;
    virtual std::wstring notice(int32_t language) const = 0;
    virtual std::wstring versionOnDevice() = 0;

    // When a file is loaded, and again when it is open for the download. It may have failed to open.
    virtual FwCheck check(const FwFile& file) = 0;
    // A download begins, unless another device writes to the same flash: `ErrorFuncBusy`. And it is over.
    virtual ErrorCode begin() { return Success; }
    virtual void end() {}
    // Writes a file that has passed the check. Answers `kFwDone` or the progress that tells of the failure.
    virtual int32_t transfer(const FwDownload& download) = 0;

    // An abort also shows when the item is only ready for a download.
    virtual bool abortsWhenReady() const { return false; }
};

#endif

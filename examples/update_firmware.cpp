// Lists the firmware of a device, or updates it from a file and shows the progress.
//
//     update_firmware ["description of the device" [file [--force]]]
//
// --force also writes a version that is not newer. For a simulated device, sim/make_firmware makes a file.
#include <chrono>
#include <clocale>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>
#include <thread>

#include "zelkctrl.h"

namespace {

constexpr int kDone = 100; // percent; a negative progress tells of a failure

bool succeeded(ErrorCode result, const char* action)
{
    if (ZelFailed(result)) {
        std::fprintf(stderr, "%s: error %08X\n", action, unsigned(result));
    }
    return !ZelFailed(result);
}

FirmwareImpl* itemOf(XArray* items, int number)
{
    return static_cast<FirmwareImpl*>(TArray_getItem(items, number));
}

bool download(FirmwareImpl* item)
{
    if (!succeeded(TFirmware_Overwrite(item, FwMandatory, nullptr), "Starting")) {
        return false;
    }
    int progress = 0;
    while (progress >= 0 && progress < kDone) {
        std::printf("\r%3d %%", progress);
        std::fflush(stdout);
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        progress = TFirmware_getOverwriteProgressing(item);
    }
    if (progress != kDone) {
        std::fprintf(stderr, "\nThe download has failed (%d).\n", progress);
        return false;
    }
    std::printf("\r%3d %%\n", progress);
    return true;
}

// A file names the item that it is for.
bool update(XArray* items, const char* file, bool force)
{
    std::wstring path(std::strlen(file) + 1, L'\0');
    std::mbstowcs(path.data(), file, path.size());
    ErrorCode result = ErrorNotCompatible;
    FirmwareImpl* item = nullptr;
    for (int number = 0; number < TArray_getLength(items) && result == ErrorNotCompatible; number++) {
        item = itemOf(items, number);
        result = TFirmware_LoadFwFile(item, path.c_str());
    }
    if (!succeeded(result, file)) {
        return false;
    }
    std::printf("%s holds version %ls of %ls.\n", file, TFirmware_getVersionOnFile(item),
                TFirmware_getDescription(item));
    if (result == WarningFileMismatch && !force) {
        std::printf("That is not newer: nothing is written without --force.\n");
        return true;
    }
    std::printf("%ls\n", TFirmware_getNotice(item));
    return download(item);
}

} // namespace

int main(int argc, char** argv)
{
    std::setlocale(LC_CTYPE, "C.UTF-8");
    const char* description = argc > 1 ? argv[1] : "KX-679,BID#0";
    DeviceInformation device = {
        .DeviceNumber = -1, .DeviceMode = ModeWrite, .ModuleIndex = 0, .Description = {}};
    std::mbstowcs(device.Description, description, MAX_DEVICE_DESC_LEN - 1);

    DaqCtrlBaseImpl* control = TDaqCtrlBase_Create(CtrlFirmware);
    bool good = succeeded(TDaqCtrlBase_setSelectedDevice(control, &device), description);
    XArray* items = TFirmwareCtrl_getFirmwares(control);
    for (int number = 0; number < TArray_getLength(items); number++) {
        FirmwareImpl* item = itemOf(items, number);
        std::printf("%ls: version %ls\n", TFirmware_getDescription(item), TFirmware_getVersionOnDevice(item));
    }
    if (good && argc > 2) {
        good = update(items, argv[2], argc > 3 && std::strcmp(argv[3], "--force") == 0);
    }
    TDaqCtrlBase_Dispose(control);
    return good ? 0 : 1;
}

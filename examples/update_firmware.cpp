// Lists the firmware of a device, or updates it from a file and shows the progress.
//
//     update_firmware ["description of the device" [file [item] [--force]]]
//
// The item's number is needed where a file does not name it, as on remote modules.
// --force also writes a version that is not newer; remote modules take any version without it. For a
// simulated device, sim/make_firmware makes a file.
#include <chrono>
#include <cstring>
#include <string>
#include <thread>
#include <vector>

#include "example.h"

namespace {

constexpr int kDone = 100; // percent; a negative progress tells of a failure

FirmwareImpl* itemOf(XArray* items, int number)
{
    return static_cast<FirmwareImpl*>(TArray_getItem(items, number));
}

void download(FirmwareImpl* item)
{
    check(TFirmware_Overwrite(item, FwMandatory, nullptr), "Starting");
    int progress = 0;
    while (progress != kDone) {
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        progress = TFirmware_getOverwriteProgressing(item);
        if (progress < 0) {
            fprintf(stderr, "\nThe download has failed (%d).\n", progress);
            exit(1);
        }
        printf("\r%3d %%", progress);
        fflush(stdout);
    }
    printf("\n");
}

// A guess could send an EEPROM image as firmware, so exactly one item must take the file.
int findItem(XArray* items, const wchar_t* path)
{
    std::vector<int> taking;
    for (int number = 0; number < TArray_getLength(items); number++) {
        if (!ZelFailed(TFirmware_LoadFwFile(itemOf(items, number), path))) {
            taking.push_back(number);
        }
    }
    if (taking.size() > 1) {
        fputs("The file does not tell which item it is for: give the item's number behind it.\n", stderr);
        exit(1);
    }
    return taking.empty() ? 0 : taking[0];
}

void update(XArray* items, const char* file, const char* number, bool force)
{
    std::wstring path(strlen(file) + 1, L'\0');
    mbstowcs(path.data(), file, path.size());
    char* rest = nullptr;
    FirmwareImpl* item =
        itemOf(items, number ? int(strtol(number, &rest, 10)) : findItem(items, path.c_str()));
    check(item && !(rest && *rest) ? Success : ErrorParamOutOfRange, "Choosing the item");
    const ErrorCode result = TFirmware_LoadFwFile(item, path.c_str());
    check(result, file);
    printf("%s holds version %ls of %ls.\n", file, TFirmware_getVersionOnFile(item),
           TFirmware_getDescription(item));
    if (result == WarningFileMismatch && !force) {
        printf("That is not newer: nothing is written without --force.\n");
        return;
    }
    printf("%ls\n", TFirmware_getNotice(item));
    download(item);
}

} // namespace

int main(int argc, char** argv)
{
    DaqCtrlBaseImpl* control = openControl(CtrlFirmware, argc > 1 ? argv[1] : "KX-679,BID#0");
    XArray* items = TFirmwareCtrl_getFirmwares(control);
    for (int number = 0; number < TArray_getLength(items); number++) {
        FirmwareImpl* item = itemOf(items, number);
        printf("%d  %ls: version %ls\n", number, TFirmware_getDescription(item),
               TFirmware_getVersionOnDevice(item));
    }
    if (argc > 2) {
        const bool force = strcmp(argv[argc - 1], "--force") == 0;
        update(items, argv[2], argc - force > 3 ? argv[3] : nullptr, force);
    }
    TDaqCtrlBase_Dispose(control);
}

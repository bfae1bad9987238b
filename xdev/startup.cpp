// Keeps the device table in step with the devices that the machine has. The programs that run at boot, and
// when a device comes or goes, call these functions.
#include <fcntl.h>
#include <string.h>

#include <algorithm>
#include <bitset>
#include <charconv>

#include "kvx_functions.h"
#include "linux/ioctls.h"
#include "user/first_description.h"
#include "user/guarded.h"
#include "user/platform.h"
#include "user/wide_text.h"
#include "xdev/device_table.h"
#include "xdev/prop_access.h"
#include "xdev/xdev_factory.h"
#include "xdev/xdev_manager.h"

namespace {

constexpr uint32_t kNoNumber = UINT32_MAX;
constexpr char kSimulatorDriver[] = "zelsimulator";
constexpr char kAudioDriver[] = "zelsoundcard";
// Of the first two nothing is known here but their identifiers.
constexpr int32_t kAlwaysActiveProducts[] = {0x846, 0x84C, ProductKODAFused};
constexpr int32_t kSimulatorCount = 16; // of each product

enum PnpEvent : uint32_t { Removed = 0, Arrived = 1 };

void announce(PnpEvent what, uint32_t productId, int32_t deviceNumber)
{
    if (HANDLE event = DeviceCreatePnpEvent(what, productId, deviceNumber)) {
        SetEvent(event);
        CloseHandle(event);
    }
}

// Asks the kernel driver behind a device node.
ErrorCode readHardware(const char* devicePath, DEVICE_HWINFO_EX& hardware)
{
    const int descriptor = devicePath ? zelPlatform.open(devicePath, O_RDONLY) : -1;
    if (descriptor < 0) {
        return ErrorDeviceNotExist;
    }
    const int answer = zelPlatform.request(descriptor, IOCTL_DEV_GET_HWINFO, uintptr_t(&hardware));
    zelPlatform.close(descriptor);
    return answer == 0 ? Success : ErrorDeviceUnrecognized;
}

// The 3 of "/dev/daq3".
uint32_t numberInPath(std::string_view path)
{
    constexpr std::string_view kNode = "daq";
    uint32_t number = kNoNumber;
    const size_t node = path.rfind(kNode);
    if (node != path.npos) {
        std::from_chars(path.data() + node + kNode.size(), path.data() + path.size(), number);
    }
    return number;
}

// "/bus/location".
std::wstring treePathFor(const DEVICE_HWINFO_EX& hardware, DaqDevModule* device)
{
    const std::string_view given = fieldText(hardware.TreePath);
    if (!given.empty()) {
        return toWide(given);
    }
    char bus[32] = {};
    uint32_t size = sizeof bus;
    const bool isKnown = QueryDeviceBusTypeDB(hardware.ProductId, &size, bus) == Success;
    const std::string_view model = fieldText(hardware.DeviceName);
    wchar_t location[MAX_DEVICE_DESC_LEN + 1] = {};
    size = sizeof location - sizeof *location;
    if (device) {
        PropReadHelper(*device, CFG_DeviceLocation, size, location, OpGet);
    }
    return L'/' + toWide(isKnown ? bus : model.substr(0, model.find('-'))) + L'/' + location;
}

// Of a description that is there already, which the user may have written, only the board number changes.
std::wstring descriptionFor(const DEVICE_HWINFO_EX& hardware, const std::wstring& stored,
                            DaqDevModule* device)
{
    if (stored.empty()) {
        return toWide(firstDescription(hardware));
    }
    wchar_t updated[MAX_DEVICE_DESC_LEN] = {};
    if (fieldText(hardware.Description).empty()) {
        DeviceUpdateDescription(hardware.BoardId, stored.c_str(), updated);
    } else if (device) {
        device->UpdateDescription(hardware.BoardId, stored.c_str(), updated);
    }
    return *updated ? updated : stored;
}

// Completes the device's row with what programs know the device by, and with its place in the machine.
void FixupDeviceHwInfo(const DEVICE_HWINFO_EX& hardware)
{
    const int32_t number = int32_t(hardware.DeviceNumber);
    XDevFactory::Device device;
    XDevFactory::OpenDevice(number, ModeRead, device); // else the row tells what is known without it
    const auto store = [&](const char* field, const std::wstring& text) {
        UpdateDeviceFieldDB(number, field, text.substr(0, MAX_DEVICE_DESC_LEN - 1).c_str());
    };
    std::wstring stored;
    if (readDescription(number, stored) == Success) { // else the user's might be lost
        const std::wstring updated = descriptionFor(hardware, stored, device.get());
        if (updated != stored) { // a program may be naming the device now
            store(DFN_DESC, updated);
        }
    }
    store(DFN_TREEPATH, treePathFor(hardware, device.get()));
}

void OrvelloPropEnumerateCallBack(uint32_t, uint32_t id, int32_t replay, uint32_t size, void* value,
                                  void* module)
{
    if (replay == 1) {
        PropWriteHelper(*static_cast<DaqModule*>(module), PropertyId(id), size, value, 0);
    }
}

// Writes the settings that the database keeps for the product into the device, as many as can be read.
ErrorCode replaySettings(uint32_t productId, DaqDevModule& device)
{
    ErrorCode result = Success;
    const auto replay = [&](DaqModule& module, uint32_t index) {
        const ErrorCode failure = PropEnumerateDB(productId, index << 16 | uint32_t(module.getType()),
                                                  OrvelloPropEnumerateCallBack, &module);
        result = failure ? failure : result;
    };
    replay(device, 0);
    int32_t terminalBoard = 0;
    QueryDeviceFieldI32DB(device.getNumber(), DFN_TERMBD, &terminalBoard);
    PropWriteHelper(device, CFG_DeviceTerminalBoardType, sizeof terminalBoard, &terminalBoard, 0);
    for (const ModuleType type : {DaqAi, DaqAo, DaqDio, DaqCounter}) {
        DaqModule* module = nullptr;
        for (uint32_t index = 0; device.GetModule(type, index, module) == Success; index++) {
            replay(*module, index);
        }
    }
    return result;
}

// Finds the row that a remote module had before, or makes one, and puts its number into the record.
ErrorCode enterRemoteModule(DEVICE_HWINFO_EX& hardware, const char* devicePath)
{
    int32_t number = -1;
    const ErrorCode found = FindDeviceNumberDB(hardware, &number);
    if (found != ErrorDeviceNotExist) {
        hardware.DeviceNumber = uint32_t(number);
        return found ? found : UpdateDeviceInfoDB(hardware, devicePath);
    }
    if (ErrorCode result = AllocDeviceNumberDB(hardware, devicePath, &number)) {
        return result;
    }
    hardware.DeviceNumber = uint32_t(number);
    int32_t terminalBoard = 0;
    uint32_t size = sizeof terminalBoard;
    PropReadValueDB(hardware.ProductId, DaqDevice, CFG_DeviceTerminalBoardType, &size, &terminalBoard);
    UpdateDeviceFieldI32DB(number, DFN_TERMBD, terminalBoard);
    return Success;
}

bool isDrivenBy(const DEVICE_RECORD& row, std::string_view driver)
{
    return fieldText(row.DriverName) == driver;
}

} // namespace

ErrorCode KvxDeviceStartupInitialize(const char* devicePath)
{
    return guarded([&] {
        DEVICE_HWINFO_EX hardware = {};
        hardware.DeviceNumber = kNoNumber;
        if (ErrorCode result = readHardware(devicePath, hardware)) {
            return result;
        }
        if (hardware.DeviceNumber == kNoNumber) {
            hardware.DeviceNumber = numberInPath(devicePath);
        }
        if (ErrorCode result = UpdateDeviceInfoDB(hardware, devicePath)) {
            return result;
        }
        FixupDeviceHwInfo(hardware);
        if (hardware.DriverSpec == DRVSPEC_OV4) {
            announce(Arrived, hardware.ProductId, int32_t(hardware.DeviceNumber));
        }
        XDevFactory::UnloadIdleDriver();
        return Success;
    });
}

ErrorCode KvxDeviceStartupExtECAT(const char* devicePath, const DEVICE_HWINFO* identity)
{
    return guarded([&] {
        if (!devicePath || !identity) {
            return ErrorBufferIsNull;
        }
        if (identity->DriverSpec != DRVSPEC_OV4) {
            return ErrorDeviceUnrecognized;
        }
        DEVICE_HWINFO_EX hardware = {};
        memcpy(&hardware, identity, sizeof *identity);
        if (ErrorCode result = enterRemoteModule(hardware, devicePath)) {
            return result;
        }
        FixupDeviceHwInfo(hardware);
        DaqDevModule* device = nullptr;
        ErrorCode result = XDevManager::OpenDevice(int32_t(hardware.DeviceNumber), ModeWrite, device);
        if (result == Success) {
            result = guarded([&] { return replaySettings(hardware.ProductId, *device); });
            XDevManager::CloseDevice(device);
        }
        XDevFactory::UnloadIdleDriver();
        return result;
    });
}

ErrorCode KvxDeviceResyncDeviceInfo()
{
    return ResyncDeviceInfoDB();
}

void KvxDeviceResetActiveFlag(const char* devicePath)
{
    guarded([&] {
        for (const DEVICE_RECORD_EX& row :
             findDevices(devicePath ? QueryByPath : QueryAll, devicePath).rows) {
            if (std::ranges::count(kAlwaysActiveProducts, row.ProductID) != 0) {
                continue;
            }
            UpdateDeviceFieldI32DB(row.DeviceNumber, DFN_ACTIVE, false);
            // Programs work on with a device that is still there, as when all devices are entered anew.
            const std::string node(fieldText(row.DevicePath));
            if (row.DriverSPEC == DRVSPEC_OV4 && !zelPlatform.exists(node.c_str())) {
                announce(Removed, uint32_t(row.ProductID), row.DeviceNumber);
            }
        }
    });
}

void KvxSetSimulatorActiveFlag(bool active)
{
    guarded([&] {
        for (const DEVICE_RECORD_EX& row : findDevices().rows) {
            if (isDrivenBy(row, kSimulatorDriver)) {
                UpdateDeviceFieldI32DB(row.DeviceNumber, DFN_ACTIVE, active);
            }
        }
    });
}

ErrorCode KvxAudioDeviceStartupInitialize(const char* devicePath, uint32_t, bool active)
{
    return guarded([&] {
        const FoundDevices found = findDevices(QueryByPath, devicePath);
        for (const DEVICE_RECORD_EX& row : found.rows) {
            if (row.ProductID == ProductSoundCard && isDrivenBy(row, kAudioDriver)) {
                return UpdateDeviceFieldI32DB(row.DeviceNumber, DFN_ACTIVE, active);
            }
        }
        return active ? found.result : Success;
    });
}

// No simulated device can be added; a product that has all its board numbers in use says so.
ErrorCode KvxAddSimulator(uint32_t productId)
{
    return guarded([&] {
        std::bitset<kSimulatorCount> boardIds;
        for (const DEVICE_RECORD_EX& row : findDevices().rows) {
            if (uint32_t(row.ProductID) == productId && isDrivenBy(row, kSimulatorDriver)) {
                boardIds.set(uint32_t(row.BoardID) % kSimulatorCount);
            }
        }
        return boardIds.all() ? ErrorDriverCountExceedLimit : ErrorFuncNotSpted;
    });
}

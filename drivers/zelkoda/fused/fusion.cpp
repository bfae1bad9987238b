#include "drivers/zelkoda/fused/fusion.h"

#include <string.h>

#include <mutex>
#include <string>

#include "drivers/zelkoda/fused/children.h"

namespace KodaFused {

namespace {

constexpr char kName[] = "KODA-Fused";
constexpr uint32_t kListSize = 1024; // with its terminator

std::mutex changeLock; // a child list is read, changed and written back

// The children of a fused device have a group in common.
enum Group : uint32_t { NoGroup = 0, With214 = 1, Without214 = 2, AnyGroup = With214 | Without214 };

struct Fusable {
    ProductId product;
    uint32_t groups;
};

// clang-format off
constexpr Fusable kFusable[] = {
    {ProductKODA161, AnyGroup},
    {ProductKODA173, AnyGroup},
    {ProductKODA185, Without214},
    {ProductKODA214, With214},
    {ProductKODA226, AnyGroup},
    {ProductKODA238, AnyGroup},
    {ProductKODA249, AnyGroup},
    {ProductKODA253, Without214},
    {ProductKODA268, Without214},
};
// clang-format on

// Leaves those of `groups` that the device belongs to.
ErrorCode narrowGroups(int32_t device, uint32_t& groups)
{
    int32_t product = 0;
    if (ErrorCode result = QueryDeviceFieldI32DB(device, DFN_PRODID, &product)) {
        return result;
    }
    const auto row = std::ranges::find(kFusable, ProductId(product), &Fusable::product);
    groups &= row != std::end(kFusable) ? row->groups : NoGroup;
    return Success;
}

ErrorCode readChassis(int32_t module, int32_t& chassis)
{
    int32_t boardId = 0;
    const ErrorCode result = QueryDeviceFieldI32DB(module, DFN_BOARDID, &boardId);
    chassis = chassisOf(boardId);
    return result;
}

std::string childListText(Devices children)
{
    std::string text;
    for (const int32_t child : children) {
        text += text.empty() ? "" : ",";
        text += std::to_string(child);
    }
    return text;
}

ErrorCode writeFusionId(int32_t device, const std::string& text)
{
    return UpdateDeviceFieldADB(device, DFN_FUSIONID, text.c_str());
}

// A new fused device is named after the chassis of its first child, and stands beside it in the tree.
ErrorCode describe(int32_t fusedDevice, int32_t firstChild)
{
    int32_t chassis = 0;
    if (ErrorCode result = readChassis(firstChild, chassis)) {
        return result;
    }
    const std::string description = kName + (",BID#" + std::to_string(chassis));
    char treePath[128];
    uint32_t size = sizeof treePath;
    const bool hasPath = QueryDeviceFieldADB(firstChild, DFN_TREEPATH, &size, treePath) == Success;
    return firstFailure({
        UpdateDeviceFieldI32DB(fusedDevice, DFN_BOARDID, chassis),
        UpdateDeviceFieldADB(fusedDevice, DFN_DESC, description.c_str()),
        hasPath ? UpdateDeviceFieldADB(fusedDevice, DFN_TREEPATH, treePath) : Success,
    });
}

} // namespace

bool isFusedDevice(int32_t deviceNumber)
{
    int32_t product = 0;
    return QueryDeviceFieldI32DB(deviceNumber, DFN_PRODID, &product) == Success &&
           product == ProductKODAFused;
}

// The list ends where no digit follows a comma. An empty field is an empty list.
ErrorCode readChildren(int32_t fusedDevice, std::vector<int32_t>& children)
{
    char text[kListSize];
    uint32_t size = sizeof text;
    if (ErrorCode result = QueryDeviceFieldADB(fusedDevice, DFN_FUSIONID, &size, text)) {
        return result == ErrorConfigDataLost ? Success : result;
    }
    for (const char* next = text; next && *next >= '0' && *next <= '9';) {
        children.push_back(int32_t(strtoull(next, nullptr, 10)));
        const char* const comma = strchr(next, ',');
        next = comma ? comma + 1 : nullptr;
    }
    std::ranges::sort(children);
    return Success;
}

ErrorCode checkFusable(int32_t fusedDevice, Devices devices)
{
    if (devices.empty()) {
        return Success;
    }
    const bool isNew = fusedDevice == kNewDevice;
    int32_t chassis = 0; // a fused device has the key as its board id
    if (ErrorCode result = isNew ? readChassis(devices.front(), chassis)
                                 : QueryDeviceFieldI32DB(fusedDevice, DFN_BOARDID, &chassis)) {
        return result;
    }
    std::vector<int32_t> children;
    if (ErrorCode result = isNew ? Success : readChildren(fusedDevice, children)) {
        return result;
    }
    uint32_t groups = AnyGroup;
    for (const int32_t child : children) {
        if (ErrorCode result = narrowGroups(child, groups)) {
            return result;
        }
    }
    for (const int32_t device : devices) {
        if (ErrorCode result = narrowGroups(device, groups)) {
            return result;
        }
        if (groups == NoGroup) {
            return ErrorDeviceNotFusionable;
        }
        int32_t itsChassis = 0;
        if (ErrorCode result = readChassis(device, itsChassis)) {
            return result;
        }
        if (itsChassis != chassis) {
            return ErrorDeviceNotFusionable;
        }
    }
    return Success;
}

ErrorCode fuse(int32_t fusedDevice, Devices devices)
{
    const std::lock_guard hold(changeLock);
    if (!isFusedDevice(fusedDevice)) {
        return ErrorDeviceNotFusionable;
    }
    if (devices.empty()) {
        return Success;
    }
    std::vector<int32_t> children;
    if (ErrorCode result = readChildren(fusedDevice, children)) {
        return result;
    }
    const bool isNew = children.empty();
    if (ErrorCode result = checkFusable(isNew ? kNewDevice : fusedDevice, devices)) {
        return result;
    }
    children.insert(children.end(), devices.begin(), devices.end());
    sortUnique(children);
    if (ErrorCode result = writeFusionId(fusedDevice, childListText(children))) {
        return result;
    }
    if (ErrorCode result = isNew ? describe(fusedDevice, devices.front()) : Success) {
        return result;
    }
    for (const int32_t device : devices) {
        if (ErrorCode result = writeFusionId(device, std::to_string(fusedDevice))) {
            return result;
        }
    }
    return Success;
}

ErrorCode defuse(int32_t fusedDevice, Devices devices, int32_t* remaining)
{
    if (remaining) {
        *remaining = -1;
    }
    const std::lock_guard hold(changeLock);
    if (!isFusedDevice(fusedDevice)) {
        return ErrorDeviceNotFusionable;
    }
    std::vector<int32_t> children;
    if (ErrorCode result = readChildren(fusedDevice, children)) {
        return result;
    }
    for (const int32_t device : devices) {
        const auto child = std::ranges::find(children, device);
        if (child != children.end()) {
            writeFusionId(device, ""); // nobody reads it, and the child's row may be gone
            children.erase(child);
        }
    }
    if (ErrorCode result = writeFusionId(fusedDevice, childListText(children))) {
        return result;
    }
    if (remaining) {
        *remaining = int32_t(children.size());
    }
    return Success;
}

ErrorCode listChildren(int32_t fusedDevice, int32_t* count, int32_t* devices)
{
    if (!isFusedDevice(fusedDevice)) {
        return ErrorDeviceNotFusionable;
    }
    if (!count || (*count > 0 && !devices)) {
        return ErrorBufferIsNull;
    }
    std::vector<int32_t> children;
    if (ErrorCode result = readChildren(fusedDevice, children)) {
        return result;
    }
    const int32_t room = *count;
    *count = int32_t(children.size());
    if (room < *count) {
        return ErrorBufferTooSmall;
    }
    std::ranges::copy(children, devices);
    return Success;
}

ErrorCode identifyNewDevice(DEVICE_HWINFO& record)
{
    record.DeviceNumber = uint32_t(kNewDevice);
    record.ProductId = ProductKODAFused;
    record.BoardId = 0;
    record.BusSlot = 0;
    record.DriverSpec = DRVSPEC_OV4;
    strcpy(record.DriverName, "zelkoda");
    strcpy(record.DeviceName, kName);
    return Success;
}

} // namespace KodaFused

#include "xdev/xdev_enumerator.h"

#include <algorithm>

#include "user/guarded.h"
#include "xdev/device_table.h"
#include "xdev/xdev_factory.h"

namespace {

constexpr int32_t kNoModule = -1;

// Puts the indexes of the suitable modules into the record; false when there is none.
bool findModules(DaqDevModule& device, ModuleType type, const XDevEnumerator::ModuleTest& isSuitable,
                 DeviceTreeNode& node)
{
    size_t found = 0;
    for (uint32_t index = 0; found < std::size(node.ModuleIndexes); index++) {
        DaqModule* module = nullptr;
        if (device.GetModule(type, index, module) != Success) {
            break;
        }
        if (isSuitable(*module)) {
            node.ModuleIndexes[found++] = int32_t(index);
        }
    }
    return found != 0;
}

template <class IsWanted>
std::vector<DeviceTreeNode> listDevices(IsWanted isWanted)
{
    std::vector<DeviceTreeNode> nodes;
    for (const DEVICE_RECORD_EX& row : findDevices().rows) {
        XDevFactory::Device device;
        std::wstring description;
        if (!row.Active || readDescription(row.DeviceNumber, description) != Success ||
            XDevFactory::OpenDevice(row.DeviceNumber, ModeRead, device) != Success) {
            continue;
        }
        DeviceTreeNode node = {};
        node.DeviceNumber = row.DeviceNumber;
        std::ranges::fill(node.ModuleIndexes, kNoModule);
        wcscpy(node.Description, description.c_str());
        if (guarded([&] { return isWanted(*device, node); })) { // one that can't be read hides no other
            nodes.push_back(node);
        }
    }
    return nodes;
}

} // namespace

ErrorCode XDevEnumerator::EnumDeviceInfo(int32_t index, int32_t& deviceNumber, wchar_t* description)
{
    int32_t active = 0;
    std::wstring text;
    ErrorCode result = EnumDeviceInfoDB(&index, &active, &deviceNumber, nullptr); // it would cut the text
    if (description) {
        result = result ? result : readDescription(deviceNumber, text);
        wcscpy(description, text.c_str());
    }
    return result;
}

std::vector<DeviceTreeNode> XDevEnumerator::EnumerateDevice()
{
    return listDevices([](DaqDevModule&, DeviceTreeNode&) { return true; });
}

std::vector<DeviceTreeNode> XDevEnumerator::EnumerateDevice(ModuleType type, const ModuleTest& isSuitable)
{
    return listDevices([&](DaqDevModule& device, DeviceTreeNode& node) {
        return findModules(device, type, isSuitable, node);
    });
}

#include "xdev/xdev_enumerator.h"

#include "user/wide_text.h"
#include "user/zelutil.h"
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

} // namespace

ErrorCode XDevEnumerator::EnumDeviceInfo(int32_t index, int32_t& active, int32_t& deviceNumber,
                                         wchar_t* description)
{
    char text[MAX_DEVICE_DESC_LEN] = {};
    const ErrorCode result = EnumDeviceInfoDB(&index, &active, &deviceNumber, text);
    if (result == Success && description) {
        wcscpy(description, toWide(text).c_str()); // never longer than its UTF-8 form
    }
    return result;
}

std::vector<DeviceTreeNode> XDevEnumerator::EnumerateDevice(ModuleType type, const ModuleTest& isSuitable)
{
    std::vector<DeviceTreeNode> nodes;
    for (int32_t index = 0;; index++) {
        DeviceTreeNode node = {};
        std::ranges::fill(node.ModuleIndexes, kNoModule);
        int32_t active = 0;
        const ErrorCode result = EnumDeviceInfo(index, active, node.DeviceNumber, node.Description);
        if (node.DeviceNumber == -1) {
            return nodes;
        }
        XDevFactory::Device device;
        if (result == Success && active &&
            XDevFactory::OpenDevice(node.DeviceNumber, ModeRead, device) == Success &&
            (!isSuitable || findModules(*device, type, isSuitable, node))) {
            nodes.push_back(node);
        }
    }
}

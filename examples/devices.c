// Enters device nodes into the device table, as a boot or hot-plug program does, and lists the devices with
// their modules.
//
//     devices [/dev/daq0 ...]
#include "example.h"
#include "kvx_functions.h"

// Some devices have modules without any channel.
static int hasChannels(void* module)
{
    int32_t last;
    return KvxPropertyRead(module, CFG_FeatureChannelNumberMax, sizeof last, &last, NULL, NULL) == Success;
}

static void listModules(int32_t deviceNumber)
{
    static const struct {
        ModuleType type;
        const char* name;
    } kinds[] = {
        {DaqAi, "analog input"},  {DaqAo, "analog output"}, {DaqDio, "digital"},
        {DaqCounter, "counters"}, {DaqCali, "calibration"}, {DaqFw, "firmware"},
    };
    void* device = NULL;
    const ErrorCode result = KvxDeviceOpen(deviceNumber, ModeRead, &device);
    if (ZelFailed(result)) {
        report(result, "Opening");
        return;
    }
    const char* separator = "";
    for (size_t i = 0; i < sizeof kinds / sizeof *kinds; i++) {
        void* module = NULL;
        const int isService = kinds[i].type == DaqCali || kinds[i].type == DaqFw;
        if (KvxDeviceGetModuleHandle(device, kinds[i].type, 0, &module) == Success &&
            (isService || hasChannels(module))) {
            printf("%s%s", separator, kinds[i].name);
            separator = ", ";
        }
    }
    KvxDeviceClose(device);
}

int main(int argc, char** argv)
{
    for (int i = 1; i < argc; i++) {
        check(KvxDeviceStartupInitialize(argv[i]), argv[i]);
    }
    XArray* devices = TDeviceCtrl_getInstalledDevices();
    if (TArray_getLength(devices) == 0) {
        puts("The device table has no devices.");
    }
    for (int32_t i = 0; i < TArray_getLength(devices); i++) {
        const DeviceTreeNode* device = TArray_getItem(devices, i);
        printf("%3d  %-24ls", device->DeviceNumber, device->Description);
        listModules(device->DeviceNumber);
        putchar('\n');
    }
    TArray_Dispose(devices);
}

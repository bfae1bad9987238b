// Enters devices into the device table, as a boot or hot-plug program does, and lists all with their modules.
//
//     devices [/dev/daq0 ...]
//     devices /dev/daq254 0x915=Lumo-334 0x915=Lumo-334 0x91C=Lumo-385
//
// The second form enters the modules on the EtherCAT bus, in their order. docs/devices.md has their products.
#include <locale.h>
#include <string.h>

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

static void enterBus(const char* master, int count, char** modules)
{
    KvxDeviceResetActiveFlag(master); // a module that is present can't be entered again
    for (int i = 0; i < count; i++) {
        DEVICE_HWINFO module = {.BusSlot = i + 1, .DriverSpec = 4, .DriverName = "lumo300"};
        char* name;
        module.ProductId = strtoul(modules[i], &name, 0);
        check(*name == '=' ? Success : ErrorParamNotSpted, modules[i]);
        strncpy(module.DeviceName, name + 1, sizeof module.DeviceName - 1);
        for (int other = 0; other <= i; other++) {
            module.BoardId += strcmp(modules[other], modules[i]) == 0; // tells equal modules apart
        }
        check(KvxDeviceStartupExtECAT(master, &module), modules[i]);
    }
}

int main(int argc, char** argv)
{
    setlocale(LC_CTYPE, ""); // for the names
    if (argc > 1 && strcmp(argv[1], "/dev/daq254") == 0) {
        enterBus(argv[1], argc - 2, argv + 2);
    } else {
        for (int i = 1; i < argc; i++) {
            check(KvxDeviceStartupInitialize(argv[i]), argv[i]);
        }
    }
    XArray* devices = TDeviceCtrl_getInstalledDevices();
    if (TArray_getLength(devices) == 0) {
        puts("No device of the device table can be opened.");
    }
    for (int32_t i = 0; i < TArray_getLength(devices); i++) {
        const DeviceTreeNode* device = TArray_getItem(devices, i);
        printf("%3d  %-24ls", device->DeviceNumber, device->Description);
        listModules(device->DeviceNumber);
        putchar('\n');
    }
    TArray_Dispose(devices);
}

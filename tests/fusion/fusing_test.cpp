// Fusing, extending and parting modules, and opening what they make.
#include "linux/ioctls.h"
#include "tests/fusion/rack.h"
#include "tests/support/faulty_files.h"
#include "tests/support/machine_fault.h"

namespace {

using Numbers = std::vector<int32_t>;

std::string field(int32_t device, const char* name)
{
    char text[128] = "";
    uint32_t size = sizeof text;
    QueryDeviceFieldADB(device, name, &size, text);
    return text;
}

Numbers childrenOf(int32_t fused)
{
    int32_t count = 8;
    Numbers children(8);
    EXPECT_EQ(KvxFusionDeviceGetChildren(fused, &count, children.data()), Success);
    children.resize(size_t(count));
    return children;
}

ErrorCode create(const Numbers& modules, int32_t& fused)
{
    return KvxFusionDeviceCreate(uint32_t(modules.size()), modules.data(), &fused);
}

TEST(Fusing, LastsUntilTheLastChildIsTaken)
{
    sim::Kernel kernel;
    const int32_t first = kernel.plugIn(ProductKODA238, 5).number;
    const int32_t second = kernel.plugIn(ProductKODA249, 5).number;
    const int32_t third = kernel.plugIn(ProductKODA161, 5).number;
    const int32_t elsewhere = kernel.plugIn(ProductKODA238, 6).number;
    UpdateDeviceFieldADB(third, DFN_TREEPATH, "usb/3");

    int32_t fused = -1;
    EXPECT_EQ(KvxFusionDeviceCreate(~0u, &first, &fused), ErrorParamOutOfRange);
    ASSERT_EQ(create({third, first, third}, fused), Success);
    EXPECT_EQ(field(fused, DFN_FUSIONID), "0,2");
    EXPECT_EQ(field(fused, DFN_BOARDID), "5");
    EXPECT_EQ(field(fused, DFN_TREEPATH), "usb/3");
    EXPECT_EQ(field(first, DFN_FUSIONID), std::to_string(fused));
    EXPECT_EQ(KvxFusionDeviceAddChildren(fused, 1, &elsewhere), ErrorDeviceNotFusionable);
    EXPECT_EQ(KvxFusionDeviceAddChildren(fused, 1, &second), Success);
    EXPECT_THAT(childrenOf(fused), ElementsAre(first, second, third));
    int32_t count = 0;
    EXPECT_EQ(KvxFusionDeviceGetChildren(fused, &count, nullptr), ErrorBufferTooSmall);
    EXPECT_EQ(count, 3);

    const DeviceInformation named = {-1, ModeWrite, 0, L"KODA-Fused,BID#5"};
    DaqCtrlBaseImpl* const control = TDaqCtrlBase_Create(CtrlInstantAo);
    EXPECT_EQ(TDaqCtrlBase_setSelectedDevice(control, &named), Success);
    EXPECT_EQ(TAoCtrlBase_getChannelCount(control), 4);
    TDaqCtrlBase_Dispose(control);

    const int32_t some[] = {first, elsewhere, third};
    EXPECT_EQ(KvxFusionDeviceDeleteChildren(fused, 3, some), Success);
    EXPECT_EQ(field(first, DFN_FUSIONID), "");
    EXPECT_THAT(childrenOf(fused), ElementsAre(second));
    EXPECT_EQ(KvxFusionDeviceDeleteChildren(fused, 1, &second), Success);
    EXPECT_EQ(field(fused, DFN_PRODID), "");
}

TEST(Fusing, TakesOnlyModulesThatGoTogether)
{
    const struct {
        uint32_t first;
        uint32_t second;
        uint32_t secondChassis;
        ErrorCode result;
    } cases[] = {
        {ProductKODA214, ProductKODA249, 0, Success},
        {ProductKODA253, ProductKODA268, 0, Success},
        {ProductKODA214, ProductKODA253, 0, ErrorDeviceNotFusionable},
        {ProductKODA185, ProductKODA214, 0, ErrorDeviceNotFusionable},
        {ProductKODA214, ProductKODA268, 0, ErrorDeviceNotFusionable},
        {ProductKODA238, ProductKODA238, 1, ErrorDeviceNotFusionable},
        {ProductKODA238, ProductKX679, 0, ErrorDeviceNotFusionable},
    };
    for (const auto& row : cases) {
        sim::Kernel kernel;
        const int32_t first = kernel.plugIn(row.first).number;
        const int32_t second = kernel.plugIn(row.second, row.secondChassis).number;
        SCOPED_TRACE(field(first, DFN_DESC) + " " + field(second, DFN_DESC));
        int32_t fused = -1;
        EXPECT_EQ(create({first, second}, fused), row.result);
        EXPECT_EQ(field(second + 1, DFN_PRODID).empty(), row.result != Success);
        ASSERT_EQ(create({first}, fused), Success);
        EXPECT_EQ(KvxFusionDeviceAddChildren(fused, 1, &second), row.result);
    }
}

TEST(Fusing, ReadsADamagedListAsFarAsItGoes)
{
    const struct {
        const char* text;
        Numbers children;
        ErrorCode opened;
    } cases[] = {
        {"1,0,0", {0, 0, 1}, Success},
        {"0, 1", {0}, Success},
        {"0x,1", {0, 1}, Success},
        {" 0", {}, ErrorConfigDataLost},
        {"", {}, ErrorConfigDataLost},
        {"0,77", {0, 77}, ErrorDeviceNotExist},
        {"0,2", {0, 2}, ErrorDeviceUnrecognized}, // itself
    };
    Rack rack({ProductKODA238, ProductKODA238});
    for (const auto& row : cases) {
        SCOPED_TRACE(row.text);
        UpdateDeviceFieldADB(rack.fused, DFN_FUSIONID, row.text);
        EXPECT_EQ(childrenOf(rack.fused), row.children);
        EXPECT_EQ(OpenDevice("zelkoda", rack.fused, ModeWrite).result, row.opened);
        EXPECT_EQ(KvxFusionDeviceAddChildren(rack.fused, 0, &rack.fused), Success);
    }
}

// Either there is a device that has all its children, or none.
TEST(Fusing, SurvivesEveryFailureOfTheDatabase)
{
    FaultyFiles files;
    for (int access = 1;; access++) {
        sim::Kernel kernel;
        const Numbers modules = {kernel.plugIn(ProductKODA238).number, kernel.plugIn(ProductKODA249).number};
        int32_t fused = -1;
        files.failAt(access);
        const ErrorCode result = create(modules, fused);
        const bool failed = files.stop();
        if (result == Success) {
            EXPECT_EQ(childrenOf(fused), modules) << access;
            EXPECT_EQ(field(modules.back(), DFN_FUSIONID), "2") << access;
        } else {
            EXPECT_EQ(field(2, DFN_PRODID), "") << access;
        }
        if (!failed) {
            EXPECT_EQ(result, Success);
            break;
        }
    }
}

TEST(FusedDevice, OrdersItsChildrenBySlotAndAnswersForThem)
{
    Rack rack({ProductKODA238, ProductKODA214});
    rack.slot(1).block.set(0x10, 0x53u); // their board ids
    rack.slot(2).block.set(0x10, 0x52u);
    DaqDevModule& device = *rack.device().get();
    EXPECT_EQ(readProperty<uint32_t>(device, CFG_DeviceProductID), 2131u);
    EXPECT_EQ(readProperty<uint32_t>(device, CFG_DeviceBoardID), 5u);
    EXPECT_EQ(readText(device, CFG_DeviceLocation), L"Slot 1"); // the number of the KODA-214
    EXPECT_EQ(writeProperty(device, CFG_DeviceBoardID, 1), ErrorPropReadOnly);
    EXPECT_EQ(writeProperty(device, CFG_DeviceWdtTime, 1), ErrorPropNotSpted);
    EXPECT_EQ(rack.device().module<DaqAoModule>(), nullptr);
    EXPECT_EQ(rack.device().module<DaqFwModule>(), nullptr);
}

TEST(FusedDevice, RoutesItsSourcesToEveryChild)
{
    using enum sim::Endpoint;
    Rack rack({ProductKODA214, ProductKODA238, ProductKODA161, ProductKODA173});
    EXPECT_EQ(OpenDevice("zelkoda", rack.fused, ModeRead).result, Success);
    EXPECT_THAT(rack.slot(2).requests(IOCTL_DEV_SET_REP_CFG), testing::IsEmpty());

    DaqDevModule& device = *rack.device().get();
    EXPECT_EQ(rack.slot(2).routeOf(Start), 49u);
    EXPECT_EQ(rack.slot(2).routeOf(TimeBase), 1u);
    const struct {
        sim::Endpoint endpoint;
        SignalDrop source;
        uint32_t line;
    } routes[] = {
        {StartTrigger, SignalAnalogInput0 + 3, 64},  {StartTrigger, SignalAnalogInput0 + 4, 65},
        {StopTrigger, SignalDigitalInput0 + 15, 66}, {StopTrigger, SignalDigitalInput0 + 16, 67},
        {StopTrigger, SignalDigitalPort0 + 1, 66},   {StartTrigger, SignalChassisLine1, 9},
        {StartTrigger, SignalAnalogInput0 + 12, 9}, // no such channel: nothing changes
        {ConvertClock, SignalInternalClock, 17},     {ConvertClock, SignalChassisLine0, 8},
    };
    for (const auto& [endpoint, source, line] : routes) {
        EXPECT_EQ(writeProperty(device, PropertyId(CFG_DeviceRtEndpoint0Source + int(endpoint)), source),
                  Success);
        for (const auto& card : rack.kernel.cards()) {
            EXPECT_EQ(card->routeOf(endpoint), line) << source;
        }
    }
    EXPECT_EQ(writeProperty(device, CFG_DeviceRtEndpoint4Source, SignalChassisLine0), ErrorPropValueNotSpted);
    EXPECT_EQ(writeProperty(device, CFG_DeviceRtEndpoint7Source, SignalNone), ErrorPropNotSpted);
}

// The sweep itself checks that nothing stays open.
TEST(FusedDevice, SurvivesEveryFailureOfTheMachine)
{
    Rack rack({ProductKODA238, ProductKODA238, ProductKODA249});
    const PlugIn stays("zelkoda");
    MachineFault::sweep([&](MachineFault& fault) {
        fault.spareOtherThreads();
        fault.arm();
        const OpenDevice device("zelkoda", rack.fused, ModeWrite);
        if (device.result != Success) {
            EXPECT_NE(fault.failed(), MachineFault::None);
            return;
        }
        DaqAiModule& inputs = *device.module<DaqAiModule>();
        DaqAoModule& outputs = *device.module<DaqAoModule>();
        writeProperty(inputs, CFG_ScanChannelCount, 16);
        const auto run = [&] {
            uint32_t count = 1600;
            void* buffer = nullptr;
            Values volts(count);
            const bool started = !inputs.BfdAiPrepare(count, buffer) && !outputs.BfdAoPrepare(100, buffer) &&
                                 !inputs.BfdAiStart() && !outputs.BfdAoRun();
            rack.kernel.advance(50'000);
            const bool read =
                started && !inputs.BfdAiGetData(count, nullptr, volts.data(), nullptr, nullptr, nullptr);
            inputs.BfdAiRelease();
            outputs.BfdAoRelease();
            return read ? count : 0;
        };
        run();
        fault.disarm();
        EXPECT_EQ(run(), 50u * 16) << "after " << fault.description();
    });
}

} // namespace

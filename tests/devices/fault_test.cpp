// Whatever call to the machine fails: a device opens or says why not, goes on, and leaves nothing behind.
#include <array>
#include <vector>

#include <gtest/gtest.h>

#include "sim/modules/analog_output.h"
#include "tests/support/fault_sweep.h"
#include "tests/support/properties.h"

namespace {

// What opening a device answers.
ErrorCode answerTo(const MachineFault& fault)
{
    switch (fault.failed()) {
    case MachineFault::Exists:
        return ErrorDeviceNotExist;
    case MachineFault::Open:
        return ErrorPrivilegeNotAvailable;
    case MachineFault::Map:
        return ErrorMemoryNotEnough;
    case MachineFault::Request:
        return fault.request() == IOCTL_DEV_MAKE_SHARED ? ErrorPrivilegeNotAvailable : Success;
    default:
        return Success;
    }
}

TEST(Faults, ADeviceOpensOrSaysWhyNot)
{
    forEachFamily([](sim::Card& card) {
        MachineFault::sweep([&](MachineFault& fault) {
            fault.arm();
            const OpenDevice device(card, ModeWriteShared);
            EXPECT_EQ(device.result, answerTo(fault)) << fault.description();
            EXPECT_EQ(device.get() != nullptr, device.result == Success);
        });
        card.block.set(4, 0x800u); // another product
        MachineFault::sweep(
            [&](MachineFault&) { EXPECT_EQ(OpenDevice(card).result, ErrorDeviceUnrecognized); });
    });
}

TEST(Faults, AnOpenDeviceGoesOn)
{
    forEachFamily([](sim::Card& card) {
        MachineFault::sweep([&](MachineFault& fault) {
            const OpenDevice device(card);
            fault.arm();
            for (const PropertyId id : {CFG_DeviceDriverVersion, CFG_DeviceLocation, CFG_DeviceBoardID}) {
                EXPECT_EQ(askForSize(*device.get(), id), Success);
            }
            for (const EventId id : {EvtPropertyChanged, EvtDeviceRemoved}) {
                HANDLE event = nullptr;
                if (device->EventGetHandle(id, event) == ErrorMemoryNotEnough) {
                    EXPECT_EQ(event, nullptr);
                    EXPECT_EQ(device->EventGetHandle(id, event), Success); // it tries again
                }
            }
            device->Reset(1);
        });
    });
}

TEST(Faults, AnalogInputsTellOfAFailedRead)
{
    sweepModules<DaqAiModule>([](DaqAiModule& inputs, sim::Card&, MachineFault& fault) {
        fault.arm();
        double value = 0;
        const ErrorCode result = inputs.ReadSamples(0, 1, nullptr, &value);
        if (fault.request() == IOCTL_AI_READ_CH) {
            EXPECT_TRUE(ZelFailed(result));
        }
        fault.disarm();
        EXPECT_EQ(inputs.ReadSamples(0, 1, nullptr, &value), Success) << "after " << fault.description();
    });
}

// A program that tries again finds the range set.
TEST(Faults, AnOutputRestsInItsNewRange)
{
    sweepModules<DaqAoModule>([](DaqAoModule& outputs, sim::Card& card, MachineFault& fault) {
        const auto* const terminals = card.module<sim::AnalogOutput>();
        const auto setRanges = [&](ValueRange range) {
            std::vector<ValueRange> ranges(terminals->channels(), range);
            uint32_t size = uint32_t(ranges.size() * sizeof range);
            return outputs.PropAccess(CFG_VrgTypeOfChannels, size, ranges.data(), 0);
        };
        double value = 4;
        if (setRanges(V_0To10) != Success || outputs.WriteSamples(0, 1, nullptr, &value) != Success) {
            return; // it has other ranges
        }
        fault.arm();
        if (setRanges(V_0To5) != Success) {
            EXPECT_EQ(setRanges(V_0To5), Success) << "after " << fault.description();
        }
        fault.disarm();
        EXPECT_NEAR(terminals->value(0), 0, 0.01) << "after " << fault.description();
    });
}

struct Setting {
    ModuleType module;
    PropertyId id;
    size_t width = 1; // of an element
};

constexpr Setting kSettings[] = {
    {DaqDevice, CFG_DeviceWdtDoEnabled},
    {DaqDevice, CFG_DeviceWdtDoPattern},
    {DaqAi, CFG_VrgTypeOfChannels, 4},
    {DaqAi, CFG_CouplingTypeOfChannels, 4},
    {DaqAi, CFG_IepeTypeOfChannels, 4},
    {DaqAo, CFG_VrgTypeOfChannels, 4},
    {DaqDio, CFG_DirectionOfPorts},
    {DaqDio, CFG_NoiseFilterEnabledChannels},
    {DaqDio, CFG_DiintTriggerEdgeOfChannels},
    {DaqDio, CFG_DiPmintEnabledChannels},
    {DaqDio, CFG_DiPmintValueOfPorts},
    {DaqDio, CFG_DoCircuitTypeOfPorts},
    {DaqCounter, CFG_EcClkPolarityOfCounters, 4},
    {DaqCounter, CFG_FmMethodOfCounters, 4},
    {DaqCounter, CFG_NoiseFilterEnabledChannels},
};

DaqModule* moduleOf(DaqDevModule& device, const Setting& setting)
{
    DaqModule* module = &device;
    return setting.module == DaqDevice || device.GetModule(setting.module, 0, module) == Success ? module
                                                                                                 : nullptr;
}

// Every setting as the device has it, or after `change` another one where it takes it.
std::vector<std::vector<uint8_t>> settingsOf(DaqDevModule& device, bool change = false)
{
    std::vector<std::vector<uint8_t>> all;
    for (const Setting& setting : kSettings) {
        DaqModule* const module = moduleOf(device, setting);
        uint32_t size = 0;
        if (!module || module->PropAccess(setting.id, size, nullptr, OpGet) != Success) {
            continue;
        }
        std::vector<uint8_t>& value = all.emplace_back(size);
        module->PropAccess(setting.id, size, value.data(), OpGet);
        for (uint8_t step = 1; change && step != 0; step++) {
            std::vector<uint8_t> other = value;
            for (size_t i = 0; i < size; i += setting.width) {
                other[i] ^= step;
            }
            if (module->PropAccess(setting.id, size, other.data(), 0) == Success) {
                value = other;
                break;
            }
        }
    }
    return all;
}

TEST(Faults, AModuleComesBackWithItsSettingsAndEvents)
{
    for (const sim::Family* family : sim::families()) {
        for (const sim::Product& product : family->products) {
            if (family->registerPages != 0) {
                continue;
            }
            SCOPED_TRACE(product.name);
            sim::Kernel kernel;
            const PlugIn stays(family->driver);
            sim::Card& card = kernel.plugIn(product.id);
            MachineFault::sweep([&](MachineFault& fault) {
                const OpenDevice device(card);
                HANDLE changed = nullptr;
                device->EventGetHandle(EvtPropertyChanged, changed);
                settingsOf(*device.get(), true);
                const auto settings = settingsOf(*device.get());
                card.unplug();
                EXPECT_EQ(device->OnDeviceStateChanged(1), Success);
                card.replug();
                fault.arm();
                EXPECT_EQ(device->OnDeviceStateChanged(0), Success) << fault.description();
                fault.disarm();
                EXPECT_EQ(settingsOf(*device.get()), settings) << fault.description();
                card.signal(EvtPropertyChanged);
                EXPECT_EQ(WaitForMultipleObjects(1, &changed, false, 0), WAIT_OBJECT_0);
            });
        }
    }
}

TEST(Faults, AModuleMayTakeAMomentToComeBack)
{
    forEachFamily([](sim::Card& card) {
        if (card.family.registerPages != 0) {
            return;
        }
        card.whims.choose({sim::Whim::LateNodes, sim::Whim::LateService});
        const OpenDevice device(card);
        settingsOf(*device.get(), true);
        const auto settings = settingsOf(*device.get());
        card.unplug();
        EXPECT_EQ(device->OnDeviceStateChanged(1), Success);
        card.replug();
        EXPECT_EQ(device->OnDeviceStateChanged(0), Success);
        EXPECT_EQ(settingsOf(*device.get()), settings);
    });
}

TEST(Faults, WhoOpensAModuleThatHasJustComeHearsItsEvents)
{
    forEachFamily([](sim::Card& card) {
        if (card.family.registerPages != 0) {
            return;
        }
        card.whims.choose({sim::Whim::LateService});
        card.unplug();
        card.replug();
        const OpenDevice device(card);
        HANDLE changed = nullptr;
        EXPECT_EQ(device->EventGetHandle(EvtPropertyChanged, changed), Success);
        card.signal(EvtPropertyChanged);
        EXPECT_EQ(WaitForMultipleObjects(1, &changed, false, 0), WAIT_OBJECT_0);
    });
}

// Else it would keep all others out. That the module has refused an event for good before must cost nothing.
template <class Module>
void expectEnd(MachineFault& fault, sim::Card& card, EventId event, Module& module, ErrorCode prepared,
               ErrorCode (Module::*start)(), ErrorCode (Module::*release)(), uint32_t (Module::*state)())
{
    if (prepared == Success) {
        HANDLE refused = nullptr;
        card.refuse(IOCTL_DEV_REGISTER_EVENT);
        EXPECT_EQ(module.EventGetHandle(event, refused), ErrorDeviceIoTimeOut);
        EXPECT_EQ((module.*start)(), Success);
        fault.arm();
        (module.*release)();
        fault.disarm();
        EXPECT_EQ((module.*state)(), Idle) << fault.description();
    }
}

TEST(Faults, AReleasedRunEnds)
{
    uint32_t count = 0;
    void* ring = nullptr;
    sweepModules<DaqAiModule>([&](DaqAiModule& inputs, sim::Card& card, MachineFault& fault) {
        expectEnd(fault, card, EvtBufferedAiDataReady, inputs, inputs.BfdAiPrepare(count = 0, ring),
                  &DaqAiModule::BfdAiStart, &DaqAiModule::BfdAiRelease, &DaqAiModule::BfdAiGetState);
    });
    sweepModules<DaqAoModule>([&](DaqAoModule& outputs, sim::Card& card, MachineFault& fault) {
        expectEnd(fault, card, EvtBufferedAoDataTransmitted, outputs, outputs.BfdAoPrepare(64, ring),
                  &DaqAoModule::BfdAoRun, &DaqAoModule::BfdAoRelease, &DaqAoModule::BfdAoGetState);
    });
    sweepModules<DaqDioModule>([&](DaqDioModule& ports, sim::Card& card, MachineFault& fault) {
        expectEnd(fault, card, EvtBufferedDiDataReady, ports, ports.BfdDiPrepare(count = 0, ring),
                  &DaqDioModule::BfdDiStart, &DaqDioModule::BfdDiRelease, &DaqDioModule::BfdDiGetState);
    });
    sweepModules<DaqCtModule>([&](DaqCtModule& counters, sim::Card& card, MachineFault& fault) {
        writeProperty(counters, CFG_BufferedModeOfCounters, std::array<uint32_t, 8>{CapBfdEventCounter});
        expectEnd(fault, card, EvtCiDataReady0, counters, counters.BfdCtPrepare(count = 0),
                  &DaqCtModule::BfdCtStart, &DaqCtModule::BfdCtRelease, &DaqCtModule::BfdCtGetState);
    });
}

} // namespace

// Whatever call to the machine fails: a device opens or says why not, goes on, and leaves nothing behind.
#include <functional>

#include <gtest/gtest.h>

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

TEST(Faults, AModuleComesBackAtTheNextReport)
{
    forEachFamily([](sim::Card& card) {
        if (card.family.registerPages != 0) {
            return;
        }
        MachineFault::sweep([&](MachineFault& fault) {
            const OpenDevice device(card);
            HANDLE changed = nullptr;
            device->EventGetHandle(EvtPropertyChanged, changed);
            fault.arm();
            card.unplug();
            EXPECT_EQ(device->OnDeviceStateChanged(1), Success);
            card.replug();
            const ErrorCode result = device->OnDeviceStateChanged(0);
            fault.disarm();
            if (result != Success) {
                EXPECT_EQ(result, answerTo(fault)) << fault.description();
                EXPECT_EQ(device->OnDeviceStateChanged(0), Success);
            }
            EXPECT_EQ(readText(*device.get(), CFG_DeviceLocation), L"Slot 0");
            card.signal(EvtPropertyChanged);
            EXPECT_EQ(WaitForMultipleObjects(1, &changed, false, 0) == WAIT_OBJECT_0,
                      fault.request() != IOCTL_DEV_REGISTER_EVENT);
        });
    });
}

} // namespace

// The analog outputs of a simulated card, as a program and as a driver's caller see them.
#ifndef OUTPUTS_H
#define OUTPUTS_H

#include <math.h>

#include <vector>

#include "linux/ioctls.h"
#include "sim/kernel.h"
#include "sim/modules/analog_output.h"
#include "tests/support/plug_in.h"
#include "tests/support/products.h"
#include "tests/support/properties.h"

inline std::vector<ProductId> allProducts()
{
    return productsWith<sim::AnalogOutput>();
}
inline const std::vector<ProductId> kClockedProducts = productsWith<sim::AnalogOutput>(
    [](const sim::AnalogOutput& outputs) { return outputs.model().clocked.state != 0; });
inline const std::vector<ProductId> kUnclockedProducts = productsWith<sim::AnalogOutput>(
    [](const sim::AnalogOutput& outputs) { return outputs.model().clocked.state == 0; });

struct OutputCard {
    explicit OutputCard(uint32_t product)
        : card(kernel.plugIn(product))
    {
    }

    // The terminal is within one code of the value.
    testing::AssertionResult carries(uint32_t channel, double value) const
    {
        return isNear(channel, terminals.value(channel), value);
    }

    testing::AssertionResult isNear(uint32_t channel, double found, double wanted) const
    {
        if (fabs(found - wanted) <= fabs(terminals.step(channel)) * 1.000001) {
            return testing::AssertionSuccess();
        }
        return testing::AssertionFailure() << "channel " << channel << " has " << found << ", not " << wanted;
    }

    sim::Kernel kernel;
    sim::Card& card;
    sim::AnalogOutput& terminals = *card.module<sim::AnalogOutput>();
    const uint32_t channels = terminals.channels();
    const testing::ScopedTrace trace{__FILE__, __LINE__, card.product.name};
};

// Through its driver
struct OpenOutputs : OutputCard {
    explicit OpenOutputs(uint32_t product, AccessMode mode = ModeWrite)
        : OutputCard(product)
        , device(card, mode)
    {
    }

    template <class Value>
    ErrorCode set(PropertyId id, Value value, uint32_t flags = 0)
    {
        return setList(id, std::vector{value}, flags);
    }

    template <class Value>
    ErrorCode setList(PropertyId id, std::vector<Value> values, uint32_t flags = 0)
    {
        uint32_t size = uint32_t(values.size() * sizeof(Value));
        return module.PropAccess(id, size, values.data(), flags);
    }

    ErrorCode setRanges(ValueRange range, uint32_t flags = 0)
    {
        return setList(CFG_VrgTypeOfChannels, std::vector(channels, range), flags);
    }

    ErrorCode write(uint32_t channel, double value)
    {
        return module.WriteSamples(channel, 1, nullptr, &value);
    }

    // With the word to the driver that the runtime would give.
    void unplug()
    {
        card.unplug();
        EXPECT_EQ(device->OnDeviceStateChanged(kDeviceRemoved), Success);
    }

    void replug()
    {
        card.replug();
        EXPECT_EQ(device->OnDeviceStateChanged(kDevicePresent), Success);
    }

    const OpenDevice device;
    DaqAoModule& module = *device.module<DaqAoModule>();
};

// Through a control
struct OutputControl : OutputCard {
    OutputControl(uint32_t product, ControlKindBit kind)
        : OutputCard(product)
        , control(TDaqCtrlBase_Create(kind))
    {
        const DeviceInformation device = {.DeviceNumber = card.number,
                                          .DeviceMode = ModeWriteWithReset,
                                          .ModuleIndex = 0,
                                          .Description = {}};
        EXPECT_EQ(TDaqCtrlBase_setSelectedDevice(control, &device), Success);
    }
    ~OutputControl() { TDaqCtrlBase_Dispose(control); }

    AoChannelImpl* channel(uint32_t number) const
    {
        return static_cast<AoChannelImpl*>(TArray_getItem(TAoCtrlBase_getChannels(control), int32_t(number)));
    }

    void setRanges(ValueRange range) const
    {
        for (uint32_t number = 0; number < channels; number++) {
            EXPECT_EQ(TAoChannel_setValueRange(channel(number), range), Success);
        }
    }

    DaqAoModule& module() const { return *static_cast<DaqAoModule*>(TDaqCtrlBase_getModule(control)); }

    DaqCtrlBaseImpl* const control;
};

#endif

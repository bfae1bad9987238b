// A simulated card with counters, and what tests need to work them as programs do.
#ifndef COUNTER_BENCH_H
#define COUNTER_BENCH_H

#include <gmock/gmock.h>

#include "linux/ioctls.h"
#include "sim/kernel.h"
#include "sim/modules/counters.h"
#include "tests/support/plug_in.h"
#include "tests/support/products.h"
#include "tests/support/properties.h"

using Words = std::vector<uint32_t>;
using Reals = std::vector<double>;

struct Dispose {
    void operator()(DaqCtrlBaseImpl* control) const { TDaqCtrlBase_Dispose(control); }
};

struct Control : std::unique_ptr<DaqCtrlBaseImpl, Dispose> {
    using unique_ptr::unique_ptr;

    operator DaqCtrlBaseImpl*() const { return get(); }
    DaqCtModule& module() const { return *static_cast<DaqCtModule*>(TDaqCtrlBase_getModule(get())); }

    // All kinds of counter controls hand out their channels alike.
    template <class Channel>
    Channel* channel(uint32_t counter) const
    {
        return static_cast<Channel*>(TArray_getItem(TEventCounterCtrl_getChannels(get()), int32_t(counter)));
    }

    void enable(uint32_t first, uint32_t count = 1) const
    {
        EXPECT_EQ(TCntrCtrlBase_setChannelStart(get(), int32_t(first)), Success);
        EXPECT_EQ(TCntrCtrlBase_setChannelCount(get(), int32_t(count)), Success);
        EXPECT_EQ(TCntrCtrlBase_setEnabled(get(), true), Success);
    }
};

struct CounterBench {
    explicit CounterBench(uint32_t product)
        : card(kernel.plugIn(product))
    {
    }

    Control select(ControlKindBit kind) const
    {
        const DeviceInformation device = {
            .DeviceNumber = card.number, .DeviceMode = ModeWrite, .ModuleIndex = 0, .Description = {}};
        Control control(TDaqCtrlBase_Create(kind));
        EXPECT_EQ(TDaqCtrlBase_setSelectedDevice(control, &device), Success);
        return control;
    }

    void pass(double seconds) { kernel.advance(uint64_t(seconds * 1e6 + 0.5)); }

    // The last request of a number.
    Words sent(uint32_t number) const
    {
        const std::vector<sim::Request> requests = card.requests(number);
        Words words;
        if (!requests.empty()) {
            words.resize((requests.back().bytes.size() + 3) / 4);
            memcpy(words.data(), requests.back().bytes.data(), requests.back().bytes.size());
        }
        return words;
    }

    sim::Kernel kernel;
    sim::Card& card;
    sim::Counters& counters = *card.module<sim::Counters>();
};

// The same through the driver alone.
struct OpenCounters : CounterBench {
    explicit OpenCounters(uint32_t product, AccessMode mode = ModeWrite)
        : CounterBench(product)
        , device(card, mode)
    {
    }

    template <class Element>
    ErrorCode write(PropertyId id, std::vector<Element> values, uint32_t flags = 0)
    {
        uint32_t size = uint32_t(values.size() * sizeof(Element));
        return module.PropAccess(id, size, values.data(), flags);
    }

    const OpenDevice device;
    DaqCtModule& module = *device.module<DaqCtModule>();
};

// A list of the database; empty when it has none.
template <class Element>
std::vector<Element> feature(const sim::Card& card, int32_t id)
{
    std::vector<Element> list(32);
    uint32_t size = uint32_t(list.size() * sizeof(Element));
    const ErrorCode result = PropReadValueDB(card.product.id, DaqCounter, uint32_t(id), &size, list.data());
    list.resize(result == Success ? size / sizeof(Element) : 0);
    return list;
}

inline bool offers(const sim::Card& card, uint32_t counter, CounterCapability function)
{
    const int32_t id = CFG_FeatureCapabilitiesOfCounter0 + int32_t(counter);
    return std::ranges::count(feature<CounterCapability>(card, id), function) != 0;
}

#endif

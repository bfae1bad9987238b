// A simulated device with digital lines, and the controls through which a program reaches it.
#ifndef DIGITAL_BENCH_H
#define DIGITAL_BENCH_H

#include <gmock/gmock.h>

#include <vector>

#include "sim/kernel.h"
#include "sim/modules/digital_lines.h"
#include "tests/support/arrays.h"
#include "tests/support/products.h"
#include "user/daq_module.h"

using Bytes = std::vector<uint8_t>;

inline DioPortImpl* portOf(DaqCtrlBaseImpl* control, uint32_t port)
{
    return objectsOf<DioPortImpl>(TDioCtrlBase_getPorts(control)).at(port);
}

inline DaqDioModule& moduleOf(DaqCtrlBaseImpl* control)
{
    return *static_cast<DaqDioModule*>(TDaqCtrlBase_getModule(control));
}

// Where ports have directions, gives all of the control's this one.
inline void turnPorts(DaqCtrlBaseImpl* control, DioPortDir direction)
{
    if (TDioFeatures_getPortProgrammable(TDioCtrlBase_getFeatures(control))) {
        for (DioPortImpl* port : objectsOf<DioPortImpl>(TDioCtrlBase_getPorts(control))) {
            ASSERT_EQ(TDioPort_setDirection(port, direction), Success);
        }
    }
}

class Bench {
public:
    explicit Bench(uint32_t product)
        : card(kernel.plugIn(product))
    {
    }
    ~Bench() { close(); }

    // Null when the device does not suit the control.
    DaqCtrlBaseImpl* open(ControlKindBit kind, AccessMode mode = ModeWrite)
    {
        const DeviceInformation device = {
            .DeviceNumber = card.number, .DeviceMode = mode, .ModuleIndex = 0, .Description = {}};
        DaqCtrlBaseImpl* const control = m_controls.emplace_back(TDaqCtrlBase_Create(kind));
        return TDaqCtrlBase_setSelectedDevice(control, &device) == Success ? control : nullptr;
    }

    // With ports that are ready for the control's side.
    DaqCtrlBaseImpl* openTurned(ControlKindBit kind, AccessMode mode = ModeWrite)
    {
        DaqCtrlBaseImpl* const control = open(kind, mode);
        if (control) {
            turnPorts(control, kind == CtrlInstantDi || kind == CtrlBufferedDi ? AllLinesIn : AllLinesOut);
        }
        return control;
    }

    void close() { std::ranges::for_each(std::exchange(m_controls, {}), TDaqCtrlBase_Dispose); }

    sim::DigitalLines& lines() const { return *card.module<sim::DigitalLines>(); }
    bool isUsbModule() const { return card.family.registerPages == 0; }
    bool hasInterrupts() const { return lines().model().events.words != 0; }

    sim::Kernel kernel;
    sim::Card& card;

private:
    std::vector<DaqCtrlBaseImpl*> m_controls;
};

// That has digital lines
inline void forEachProduct(const std::function<void(Bench&)>& check)
{
    for (const uint32_t product : productsWith<sim::DigitalLines>()) {
        Bench bench(product);
        SCOPED_TRACE(testing::Message() << bench.card.product.name << " 0x" << std::hex << product);
        check(bench);
    }
}

#endif

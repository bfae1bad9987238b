// Modules in a simulated chassis, fused, and the controls through which a program reaches them.
#ifndef FUSION_RACK_H
#define FUSION_RACK_H

#include <gmock/gmock.h>

#include <memory>
#include <utility>

#include "sim/kernel.h"
#include "sim/modules/analog_input.h"
#include "sim/modules/analog_output.h"
#include "sim/modules/clocked_ports.h"
#include "tests/support/plug_in.h"
#include "tests/support/properties.h"

using Bytes = std::vector<uint8_t>;
using Words = std::vector<uint32_t>;
using Values = std::vector<double>;
using testing::ElementsAre;

class Rack {
public:
    // From slot 1 on
    explicit Rack(const std::vector<uint32_t>& products)
    {
        std::vector<int32_t> modules;
        for (const uint32_t product : products) {
            modules.push_back(kernel.plugIn(product).number);
        }
        EXPECT_EQ(KvxFusionDeviceCreate(uint32_t(modules.size()), modules.data(), &fused), Success);
    }
    ~Rack() { std::ranges::for_each(m_controls, TDaqCtrlBase_Dispose); }

    DaqCtrlBaseImpl* open(ControlKindBit kind, AccessMode mode = ModeWrite)
    {
        return open(fused, kind, mode);
    }
    // Of a device or one of its modules
    DaqCtrlBaseImpl* open(int32_t number, ControlKindBit kind, AccessMode mode = ModeWrite)
    {
        const DeviceInformation device = {
            .DeviceNumber = number, .DeviceMode = mode, .ModuleIndex = 0, .Description = {}};
        DaqCtrlBaseImpl* const control = m_controls.emplace_back(TDaqCtrlBase_Create(kind));
        EXPECT_EQ(TDaqCtrlBase_setSelectedDevice(control, &device), Success);
        return control;
    }

    // Without a control, as the plug-in has them
    const OpenDevice& device()
    {
        if (!m_device) {
            m_device = std::make_unique<OpenDevice>("zelkoda", fused, ModeWrite);
        }
        return *m_device;
    }
    DaqAiModule& inputs() { return *device().module<DaqAiModule>(); }
    DaqAoModule& outputs() { return *device().module<DaqAoModule>(); }
    DaqDioModule& ports() { return *device().module<DaqDioModule>(); }

    sim::Card& slot(size_t number) const { return *kernel.cards().at(number - 1); }
    template <class Module>
    Module& in(size_t number) const
    {
        return *slot(number).module<Module>();
    }

    sim::Kernel kernel;
    int32_t fused = -1;

private:
    std::vector<DaqCtrlBaseImpl*> m_controls;
    std::unique_ptr<OpenDevice> m_device;
};

template <class Element>
ErrorCode writeList(DaqModule& module, PropertyId id, std::vector<Element> list)
{
    auto size = uint32_t(list.size() * sizeof(Element));
    return module.PropAccess(id, size, list.data(), 0);
}

inline auto areNear(const Values& expected)
{
    return testing::Pointwise(testing::DoubleNear(0.003), expected);
}

#endif

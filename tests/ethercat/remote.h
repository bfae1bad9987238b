// A machine with an EtherCAT master, and the ways in which the tests open its modules.
#ifndef REMOTE_H
#define REMOTE_H

#include <unistd.h>

#include <gmock/gmock.h>

#include "linux/lumo3k_ecat.h"
#include "product_id.h"
#include "sim/ethercat/analog.h"
#include "sim/ethercat/counters.h"
#include "sim/kernel.h"
#include "tests/support/plug_in.h"
#include "tests/support/properties.h"

using sim::ethercat::Bytes;
using sim::ethercat::channelObject;
using sim::ethercat::kModuleObject;
using sim::ethercat::Slave;
using Requests = std::map<uint32_t, uint32_t>; // how many of each

// The plug-in's own objects. No monitor runs unless a test asks for an event.
struct OpenSlave : OpenDevice {
    explicit OpenSlave(const Slave& slave, AccessMode mode = ModeWrite)
        : OpenDevice("lumo300", slave.number, mode)
    {
    }
};

// A control as a program has it.
class Control {
public:
    Control(ControlKindBit kind, const Slave& slave, AccessMode mode = ModeWrite)
        : m_control(TDaqCtrlBase_Create(kind))
    {
        DeviceInformation device = {slave.number, mode, 0, {}};
        selected = TDaqCtrlBase_setSelectedDevice(m_control, &device);
    }
    Control(const Control&) = delete;
    ~Control() { TDaqCtrlBase_Dispose(m_control); }

    operator DaqCtrlBaseImpl*() const { return m_control; }

    ErrorCode selected;

private:
    DaqCtrlBaseImpl* const m_control;
};

template <class Object>
Object* itemOf(XArray* array, int32_t index)
{
    return static_cast<Object*>(TArray_getItem(array, index));
}

// Empties an array that was made for the caller.
template <class Element>
std::vector<Element> takeList(XArray* array)
{
    std::vector<Element> list;
    for (int32_t i = 0; i < TArray_getLength(array); i++) {
        list.push_back(*itemOf<Element>(array, i));
    }
    TArray_Dispose(array);
    return list;
}

template <class Condition>
void waitUntil(Condition condition)
{
    while (!condition()) {
        usleep(200);
    }
}

class Remote : public testing::Test {
protected:
    // Ends the plug-in's connection, so that each test starts without one.
    ~Remote() override { ECAT_Close(nullptr); }

    template <class Kind = Slave>
    Kind& hang(uint32_t product)
    {
        return m_kernel.hangOnBus(product).as<Kind>();
    }

    sim::Kernel m_kernel;
    sim::ethercat::Master& m_master = m_kernel.master();
};

#endif

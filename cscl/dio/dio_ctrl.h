// The digital controls: what they share, and instant input and output.
#ifndef CSCL_DIO_CTRL_H
#define CSCL_DIO_CTRL_H

#include "cscl/base/settings.h"
#include "cscl/base/snapshots.h"
#include "cscl/dio/dio_objects.h"

class DioCtrlBaseImpl : public DaqCtrlBaseImpl {
public:
    using DaqCtrlBaseImpl::DaqCtrlBaseImpl;

    Lent<DaqDioModule> dio() { return module<DaqDioModule>(); }

    // Reads one channel. A bit that no port has is taken modulo 8, with a warning.
    using ReadBit = ErrorCode (DaqDioModule::*)(uint32_t port, uint32_t bit, uint8_t& value);
    ErrorCode readBit(ReadBit read, int32_t port, int32_t bit, uint8_t& value);

    DioFeaturesImpl m_features{{{this}}};
    ArrayImpl<DioPortImpl> m_ports; // empty while no device is selected

protected:
    ErrorCode onSelected() override;
    void beforeRelease() override { m_ports.elements.clear(); }
};

class InstantDoCtrlImpl : public DioCtrlBaseImpl {
public:
    using DioCtrlBaseImpl::DioCtrlBaseImpl;

protected:
    ErrorCode onSelected() override;
};

// Besides reading, it hears the interrupts of the inputs. With each comes a snapshot of all ports, which the
// module takes at the event.
class InstantDiCtrlImpl : public DioCtrlBaseImpl {
public:
    using DioCtrlBaseImpl::DioCtrlBaseImpl;

    // Arms what is enabled and not armed yet. What fails doesn't keep the rest from being armed; the last
    // failure is the answer.
    ErrorCode SnapStart();
    ErrorCode SnapStop() { return m_snapshots.stop(); }

    // Empty while no device is selected.
    ArrayImpl<NosFltChannelImpl> m_noiseFilter;
    ArrayImpl<DiintChannelImpl> m_interruptChannels;
    ArrayImpl<DiCosintPortImpl> m_changePorts;
    ArrayImpl<DiPmintPortImpl> m_patternPorts;

protected:
    ErrorCode onSelected() override;
    void beforeRelease() override;
    bool IsValidEvent(EventId event) override
    {
        return event == EvtDiInterrupt || event == EvtDiStatusChange || event == EvtDiPatternMatch;
    }
    // Events that are armed are heard, whatever handlers there are.
    std::vector<EventId> kernelEvents(EventId) override { return {}; }
    void OnKernEvent(EventId event) override;

private:
    ErrorCode startSnapshots(DaqModule& module, EventId event, std::span<const std::byte>& memory);

    std::mutex m_listsLock; // of what can be armed, while the control gets a device or lets go of it
    Snapshots m_snapshots{*this, std::bind_front(&InstantDiCtrlImpl::startSnapshots, this),
                          [](DaqModule& module, EventId event) {
                              return static_cast<DaqDioModule&>(module).DiSnapStop(event);
                          }};
};

#endif

// The digital controls: what they share, and instant input and output.
#ifndef CSCL_DIO_CTRL_H
#define CSCL_DIO_CTRL_H

#include "cscl/base/settings.h"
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
    // failure is the answer. `ErrorFuncBusy` for an event that another thread is disarming.
    ErrorCode SnapStart();
    ErrorCode SnapStop();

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
    // Those that are armed are heard, whatever handlers there are.
    std::vector<EventId> kernelEvents(EventId) override { return {}; }
    void OnKernEvent(EventId event) override;

private:
    ErrorCode arm(EventId event);
    // False when the event is not armed.
    bool copySnapshot(EventId event, DiSnapEventArgs& args);

    std::mutex m_snapshotsLock; // of the next; not held while handlers are waited for
    // The module's memory for the armed events; null while an event is being disarmed.
    std::map<EventId, const uint8_t*> m_snapshots;
};

#endif

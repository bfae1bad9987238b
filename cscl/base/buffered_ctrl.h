// A buffered control is the control base of its kind of module, joined with a core (`buffered_core.h`).
#ifndef CSCL_BUFFERED_CTRL_H
#define CSCL_BUFFERED_CTRL_H

#include <algorithm>

#include "cscl/base/buffered_core.h"

template <class Base, class Core>
class Buffered : public Base, public Core {
public:
    // `more` is what the core wants to know beside the kind.
    template <class... More>
    Buffered(const ControlKind& kind, const BufferedKind& buffered, const More&... more)
        : Base(kind)
        , Core(static_cast<DaqCtrlBaseImpl&>(*this), Base::m_state, buffered, more...)
    {
    }

    void ReloadProperties() override { this->loadSettings(); }

protected:
    ErrorCode bind(DaqModule& module) override
    {
        const typename Core::Lock lock(this->m_mutex);
        this->select(module);
        const ErrorCode result = Base::bind(module);
        if (result == Success) {
            this->loadSettings();
        }
        return result;
    }
    void startListening(DaqModule& module) override
    {
        Base::startListening(module);
        this->listenForReaders();
    }
    void endWaits() override { this->sendWaitersHome(); }
    void unbind() override
    {
        const typename Core::Lock lock = this->leave();
        Base::unbind();
    }
    void RefreshState() override { this->refresh(); }

    bool IsValidEvent(EventId event) override
    {
        return std::ranges::count(this->m_buffered.events, event, &BufferedEvent::event) != 0;
    }
    std::vector<EventId> kernelEvents(EventId event) override
    {
        const bool isEnd = std::ranges::any_of(this->m_buffered.events, [=](const BufferedEvent& each) {
            return each.event == event && each.how == BufferedEvent::End;
        });
        std::vector<EventId> ofLanes;
        for (const typename Core::Lane& lane : this->lanes()) {
            ofLanes.push_back(lane.event(event));
            if (isEnd) { // the stop tells of an end that was signalled too early
                ofLanes.push_back(lane.event(this->m_buffered.stopped));
            }
        }
        return ofLanes;
    }
    void OnKernEvent(EventId event) override { this->handle(event); }
    void wakeReaders() override { this->wake(); }
    void report(EventId event, const typename Core::Lane&, BufferedEventArgs& arguments) override
    {
        this->fire(event, &arguments);
    }
};

#endif

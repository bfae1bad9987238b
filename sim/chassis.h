// A chassis of the modular line: the lines on which its modules pass each other their start, their clock and
// their triggers. What a module takes from them, its driver routes; without a route it takes its own.
//
// - A module that takes another's start waits for it. When none comes for a tenth of a second, it goes alone.
// - A module watches the source that its trigger names and tells the line of its slot; it obeys the line
//   that is routed to it. Ports as sources, hysteresis and further triggers of one run are not simulated.
// - All modules see their signals on one time scale, which begins anew when the first clock starts.
#ifndef ZELK_SIM_CHASSIS_H
#define ZELK_SIM_CHASSIS_H

#include <list>
#include <optional>
#include <set>
#include <vector>

#include "sim/clock.h"
#include "zelkctrl.h"

namespace sim {

class Card;
class ChassisFlash;

// What a module can connect to a line of the chassis, as routing requests count it.
enum class Endpoint : uint32_t {
    StartTrigger = 2,
    StopTrigger = 3,
    Start = 4,
    ConvertClock = 5,
    TimeBase = 6
};

// A clocked input or output, as a chassis drives it.
class ZEL_EXPORT Clocked {
public:
    // Tick 0 is at `time` of the machine, when the signals are at `seconds`.
    virtual void clockStarts(uint64_t time, double rate, double seconds) = 0;
    // The scans begin or end with this tick.
    virtual void triggered(TriggerAction action, uint64_t tick) = 0;

protected:
    ~Clocked() = default;
};

class ZEL_EXPORT Chassis {
public:
    explicit Chassis(const Clock& clock)
        : m_clock(clock)
    {
    }

    // An edge comes from outside, on one of the two lines that programs can choose.
    void edge(SignalDrop line, ActiveSignal edge);

    // For the modules: a driver has started a function, whose triggers stand at these offsets in the block. A
    // scan lasts for so many steps of their delays.
    void arm(const Card& card, Clocked& function, double rate, std::initializer_list<uint32_t> triggers,
             uint32_t delaySteps = 1);
    void disarm(const Clocked& function);

    // Before the cards tick.
    void tick();

    ChassisFlash* flash = nullptr; // for the chassis's own firmware

private:
    struct Trigger {
        TriggerAction action;
        SignalDrop source;
        ActiveSignal edge;
        uint32_t delay; // scans
        double level;
        bool wasHigh = false; // the source, at the last tick
    };

    struct Run {
        const Card& card;
        Clocked& function;
        double rate;
        uint64_t armTime;
        std::vector<Trigger> triggers = {};     // that have a source
        std::optional<uint64_t> startTime = {}; // of its clock
        uint64_t watchedTicks = 0;
        std::set<TriggerAction> obeyed = {};
    };

    void startClock(Run& run, uint64_t time);
    void watch(Run& run);
    bool isHigh(const Run& run, const Trigger& trigger, uint64_t tick) const;
    void pulse(uint32_t line, TriggerAction action, double time);
    void obey(Run& run, const Trigger& trigger, double time);

    const Clock& m_clock;
    std::list<Run> m_runs;
    uint64_t m_signalOrigin = 0;
};

} // namespace sim

#endif

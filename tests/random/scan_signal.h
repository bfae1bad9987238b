// What the inputs of a random run carry: each sample tells its channel and its scan, by a level that can be
// told from its neighbours in every range and on eight digital lines.
#ifndef SCAN_SIGNAL_H
#define SCAN_SIGNAL_H

#include <math.h>

#include <algorithm>
#include <atomic>
#include <vector>

#include "sim/modules/analog_input.h"
#include "sim/modules/clocked_ports.h"
#include "zelkctrl.h"

// A prime, so that no ring is a multiple of it
constexpr int32_t kLevels = 251;

constexpr int32_t levelOf(int64_t scan, int32_t channel)
{
    constexpr int32_t kApart = 37;
    return int32_t((scan + kApart * channel) % kLevels);
}

// A run's scans come at equal times from 0 on. Their rate shows with the second one.
class ScanSignal {
public:
    // Let so much time pass first: what is sampled beside a run has the machine's time, which is then
    // greater.
    static constexpr double kLongestRun = 1e6; // seconds

    void restart()
    {
        m_rate = 0;
        m_taken = 0;
    }
    int64_t taken() const { return m_taken; } // scans
    double rate() const { return m_rate; }    // 0 before the second scan

    int32_t level(double seconds, int32_t channel)
    {
        if (seconds >= kLongestRun) {
            return 0;
        }
        if (m_rate == 0 && seconds > 0) {
            m_rate = 1 / seconds;
        }
        const int64_t scan = llround(seconds * m_rate);
        m_taken = std::max(m_taken, scan + 1);
        return levelOf(scan, channel);
    }

private:
    double m_rate = 0;
    int64_t m_taken = 0;
};

// The levels as voltages at the terminals of analog inputs, and what a program reads of them: sensors don't
// read along a straight line.
class AnalogLevels {
public:
    // Through the control's `channel`, which is the first input of its module.
    AnalogLevels(DaqCtrlBaseImpl* instant, int32_t channel, sim::AnalogInput& inputs)
        : m_range(*inputs.model().findRange(inputs.gainSet(0)))
    {
        for (int32_t level = 0; level < kLevels; level++) {
            inputs.connect(0, sim::constant(atTerminal(level)));
            TInstantAiCtrl_ReadAny(instant, channel, 1, nullptr, &m_readings.emplace_back());
        }
    }

    double atTerminal(int32_t level) const
    {
        constexpr double kLowest = 0.55; // the part of the range where sensors read well
        constexpr double kHighest = 0.78;
        return m_range.low +
               (m_range.high - m_range.low) * (kLowest + (kHighest - kLowest) * level / kLevels);
    }
    int32_t levelOf(double reading) const
    {
        const double halfStep = (m_readings[1] - m_readings[0]) / 2;
        return int32_t(std::ranges::lower_bound(m_readings, reading - halfStep) - m_readings.begin());
    }
    bool fitInto(ValueRange range) const
    {
        MathInterval values = {};
        int32_t unit = 0;
        KvxGetValueRangeInformation(range, 0, nullptr, &values, &unit);
        return unit == UnitVolt && values.Min <= m_readings.front() && values.Max >= m_readings.back();
    }

private:
    const sim::Range& m_range;
    std::vector<double> m_readings;
};

#endif

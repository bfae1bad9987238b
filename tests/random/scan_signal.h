// What the inputs of a random run carry: each sample tells its channel and its scan, by a level that can be
// told from its neighbours in every range and on eight digital lines.
#ifndef SCAN_SIGNAL_H
#define SCAN_SIGNAL_H

#include <math.h>

#include <algorithm>
#include <atomic>

#include "sim/modules/analog_input.h"
#include "sim/modules/clocked_ports.h"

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

#endif

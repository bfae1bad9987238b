// Simulated remote modules with digital lines.
#ifndef ZELK_SIM_ETHERCAT_DIGITAL_H
#define ZELK_SIM_ETHERCAT_DIGITAL_H

#include "sim/ethercat/slave.h"

namespace sim::ethercat {

struct DigitalModel {
    // Line k is the bit `first + k * step` of an image of `bytes`.
    struct Side {
        uint32_t lines = 0;
        uint32_t bytes = 0;
        uint32_t first = 0;
        uint32_t step = 1;
    };

    Side inputs = {};
    Side outputs = {};
    bool guarded = false; // it has an input filter, and safe states for its outputs
};

class ZEL_EXPORT DigitalLines : public Slave {
public:
    DigitalLines(const Place& place, const DigitalModel& model);

    const DigitalModel& model() const { return m_model; }

    // The levels at the terminals, a bit for each line.
    void setInputs(uint32_t levels);
    uint32_t outputs() const;

    void joinBench() override;

protected:
    void fillInputs(Memory& image) override;

private:
    uint32_t filteredInputs() const;

    const DigitalModel& m_model;
    bool m_onBench = false;
    uint32_t m_levels = 0;
    uint32_t m_levelsBefore = 0; // as they had passed the filter
    uint64_t m_changedAt = 0;
};

} // namespace sim::ethercat

#endif

// Simulated remote modules with analog channels. Values are in the unit of a channel's range: volts,
// milliamperes or degrees Celsius.
#ifndef ZELK_SIM_ETHERCAT_ANALOG_H
#define ZELK_SIM_ETHERCAT_ANALOG_H

#include "sim/ethercat/digital.h"
#include "sim/signals.h"

namespace sim::ethercat {

struct AnalogModel {
    uint32_t channels;
    uint32_t record; // bytes of a channel in the image
    uint16_t firstRange;
    uint8_t rateSubIndex = 0;
    bool burnOut = false;
    const char* version = "V1.05";
};

// What is wired to a module's analog inputs.
class ZEL_EXPORT Terminals {
public:
    void connect(uint32_t channel, Signal signal);

protected:
    double valueAt(uint32_t channel, double seconds) const;

private:
    std::map<uint32_t, Signal> m_signals;
};

class ZEL_EXPORT AnalogInputs : public Slave, public Terminals {
public:
    AnalogInputs(const Place& place, const AnalogModel& model);

    // A bit for each input whose wire is broken.
    void breakWires(uint32_t channels);

    void joinBench() override;

private:
    void fillInputs(Memory& image) override;
    double integerScale(uint32_t range) const;

    const AnalogModel& m_model;
    uint32_t m_broken = 0;
};

class ZEL_EXPORT AnalogOutputs : public Slave {
public:
    AnalogOutputs(const Place& place, const AnalogModel& model);

    double value(uint32_t channel) const; // at the terminal
};

// Measures two voltages and a current in amperes. They end the image of its digital inputs, if it has any.
class ZEL_EXPORT Meter : public DigitalLines, public Terminals {
public:
    using DigitalLines::DigitalLines;

    void joinBench() override;

private:
    void fillInputs(Memory& image) override;
};

} // namespace sim::ethercat

#endif

// The analog inputs of a simulated card: what their signals read as, with the settings that the driver made.
#ifndef ZELK_SIM_ANALOG_INPUT_H
#define ZELK_SIM_ANALOG_INPUT_H

#include <vector>

#include "sim/module.h"
#include "sim/modules/analog_input_model.h"
#include "sim/modules/clocked_input.h"
#include "sim/modules/front_end.h"
#include "sim/signals.h"

namespace sim {

class Card;

class ZEL_EXPORT AnalogInput : public Module {
public:
    AnalogInput(Card& card, const AnalogInputModel& model);

    // Puts a signal on a physical channel; without one it reads 0.
    void connect(uint32_t channel, Signal signal);
    double signalAt(uint32_t channel, double seconds) const { return m_signals[channel](seconds); }
    uint32_t channels() const { return m_channels; }
    const AnalogInputModel& model() const { return m_model; }

    // Broken sensors, a bit for each channel, as cards with excitation report them.
    uint32_t shortedSensors = 0;
    uint32_t openSensors = 0;

    // Clocked acquisition.
    ClockedInput clocked;

    // For the card's calibration
    FrontEnd* frontEnd = &m_plainFrontEnd;
    uint32_t gainSet(uint32_t channel) const; // by the kernel driver
    CodePair codesOf(uint32_t entry, const Range& range) const;
    uint32_t sample(uint32_t channel, double seconds) const;

private:
    void powerUp() override;
    size_t argumentSize(uint32_t request, uintptr_t argument) const override;
    int serve(const Request& request) override;
    const MemoryFile* fileAt(uint64_t offset) const override { return clocked.fileAt(offset); }
    void powerDown() override { clocked.powerDown(); }
    void unmapped(const void* address, size_t length) override { clocked.unmapped(address, length); }
    void tick() override { clocked.tick(); }
    void joinBench() override;

    uint32_t latestSample(uint32_t channel);
    int configure(const Request& request);
    void keep(uint32_t setting, uint32_t channel, uint8_t value);
    int readChannels(const Request& request) const;
    void countInputs();
    void calibrate();
    uint32_t calibrationOf(uint32_t channel, const Range& range) const;

    std::vector<uint32_t> scan(uint32_t start, uint32_t count, uint32_t mask) const;
    const Range& rangeOf(uint32_t channel) const;
    bool isPair(uint32_t channel) const;
    bool isOddOfPair(uint32_t channel) const;

    Card& m_card;
    const AnalogInputModel& m_model;
    const uint32_t m_channels;
    const uint32_t m_bits; // of a sample's code
    std::vector<Signal> m_signals;
    std::vector<uint32_t> m_latest;
    FrontEnd m_plainFrontEnd;
};

} // namespace sim

#endif

// The analog outputs of a simulated card: what their terminals carry, by the codes and settings that the
// driver gave them.
#ifndef ZELK_SIM_ANALOG_OUTPUT_H
#define ZELK_SIM_ANALOG_OUTPUT_H

#include <vector>

#include "sim/modules/analog_output_model.h"
#include "sim/modules/back_end.h"
#include "sim/modules/clocked_output.h"

namespace sim {

class ZEL_EXPORT AnalogOutput : public Module {
public:
    AnalogOutput(Card& card, const AnalogOutputModel& model);

    uint32_t channels() const { return m_model.channels; }
    const AnalogOutputModel& model() const { return m_model; }

    // At a channel's terminal, in volts or milliamperes.
    double value(uint32_t channel) const;
    // What the channel's converter holds, and how much one code more would add to the value.
    uint32_t code(uint32_t channel) const;
    double step(uint32_t channel) const;
    const Range& rangeOf(uint32_t channel) const;

    // Puts a voltage on a channel's input for an external reference, which has 10 V at first.
    void connectReference(uint32_t channel, double volts);

    // `watcher` hears of every sample that a converter takes, with the machine locked.
    using Watcher = std::function<void(uint32_t channel, double value)>;
    void watch(Watcher watcher);

    // Clocked output.
    ClockedOutput clocked;

    // For the card's calibration
    BackEnd* backEnd = &m_plainBackEnd;
    CodePair codesOf(uint32_t channel,
                     const Range& range) const; // of its reference values, as from the factory
    void loadSamples();                         // from the registers, where they wait
    void convert(uint32_t channel, uint32_t sample);

private:
    struct Channel {
        const Range* range = nullptr;
        uint32_t code = 0;
        std::optional<uint32_t> waiting; // a sample in its register that is not loaded yet
        double reference = 10;
    };

    // A converter's straight line, by two of its points.
    struct Point {
        double code;
        double value;
    };
    struct Line {
        Point low;
        Point high;
    };

    void powerUp() override;
    void powerDown() override { clocked.powerDown(); }
    size_t argumentSize(uint32_t request, uintptr_t argument) const override;
    int serve(const Request& request) override;
    void unmapped(const void* address, size_t length) override { clocked.unmapped(address, length); }
    void tick() override { clocked.tick(); }
    void joinBench() override;

    void watchRegisters();
    int configure(const Request& request);
    int writeChannels(const Request& request);
    void write(uint32_t channel, uint32_t sample);
    void setRange(uint32_t channel, uint32_t gain);
    const Range* findRange(uint32_t gain) const;
    Line lineOf(uint32_t channel, const Range& range) const;
    Line lineOf(uint32_t channel) const { return lineOf(channel, rangeOf(channel)); }

    Card& m_card;
    const AnalogOutputModel& m_model;
    std::vector<Channel> m_channels;
    Watcher m_watcher;
    BackEnd m_plainBackEnd;
};

} // namespace sim

#endif

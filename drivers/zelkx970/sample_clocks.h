// The clocks of the KX-970's converters. Two chips make them: a multiplier that cleans the 10 MHz reference
// and a generator with an output for each converter. Instant reads and clocked acquisition need other
// settings, and every change takes a while.
#ifndef SAMPLE_CLOCKS_H
#define SAMPLE_CLOCKS_H

#include "drivers/common/device/device_module.h"
#include "drivers/common/device/patience.h"
#include "drivers/zelkx970/clock_plan.h"

// Called with the device locked, and never in `ModeRead`.
class SampleClocks {
public:
    explicit SampleClocks(DeviceModule& device)
        : m_kernel(device.kernel())
        , m_registers(device.registers())
        , m_timeBase(device.timeBase())
    {
    }

    // Both set the clocks for the settings in force, unless they have these already. A reference from outside
    // may have changed, and a preparation always locks on to it anew.
    ErrorCode prepareAcquisition();
    ErrorCode serveAcquisition();
    ErrorCode serveReads();

    // Makes the inputs work with changed settings.
    ErrorCode updateInputs();

    // Microseconds until an acquisition may start.
    uint32_t settlingTime() const;

private:
    struct Setting {
        uint32_t source;
        uint16_t mode; // an `Interleaving`
        double baseRate;

        bool operator==(const Setting&) const = default;
    };

    enum class SetFor { Nothing, Reads, Acquisition };

    BaseClockPlan planInForce() const;
    void runInputUpdate();
    void setAcquisitionMode(uint16_t mode);

    void loadSource(uint32_t source, const BaseClockPlan& plan);
    void loadPlan(const BaseClockPlan& plan);
    void loadDivider(uint32_t first, const DividerWords& words);
    void loadPhases(uint16_t mode, uint32_t n);
    void enableConverters(bool enable);
    void lockGenerator();

    // A step that times out throws, which ends the sequence; no exception leaves the public functions.
    bool await(uint32_t reg, uint32_t bits, Patience patience) const;
    uint32_t command(uint32_t reg, uint32_t word);
    void write(uint32_t address, uint32_t value); // registers of the generator
    void writePair(uint32_t address, uint32_t value);
    uint32_t read(uint32_t address);
    void awaitStatus(uint32_t bits);

    DaqKernStub& m_kernel;
    RegWindow& m_registers;
    TimeBase& m_timeBase;
    SetFor m_setFor = SetFor::Nothing; // also while a sequence has not come to its end
    Setting m_loaded = {};             // for `Acquisition`
    uint64_t m_loadedAt = 0;
};

#endif

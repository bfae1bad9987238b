// What clocked output asks of the module that it belongs to. A module derives from this class, and a family
// overrides what its description cannot say.
#ifndef OUTPUT_MODULE_H
#define OUTPUT_MODULE_H

#include <vector>

#include "drivers/common/clocked/buffered_output_spec.h"

class OutputModule {
public:
    // Settings hold the first channel and the channel count as the program wrote them. This puts those that
    // will be scanned in their place.
    virtual void limitScan(SettingsBlock& send) const = 0;

    // Puts the clock's words for a rate into settings whose scan is limited. Answers the rate that they make.
    virtual double tuneClock(double rate, SettingsBlock& send) const
    {
        return setDivider(send, m_outputSpec.settings.divider, m_outputSpec.clock.lessOne, timeBase(), rate);
    }
    virtual double timeBase() const { return m_outputSpec.clock.timeBase; } // in Hz

    // The samples of one scan that put its outputs at rest. Without any, these are 0.
    virtual std::vector<uint32_t> scanAtRest() const { return {}; }

    // Whether triggers take a source beside those that the description lists.
    virtual bool isOutputTriggerSource(SignalDrop /*source*/) const { return false; }

    // Something else of the module runs that the output cannot run beside.
    virtual bool hindersRun() const { return false; }
    // The output starts.
    virtual void beforeRun() {}

protected:
    explicit OutputModule(const BufferedOutputSpec& spec)
        : m_outputSpec(spec)
    {
    }
    ~OutputModule() = default;

    const BufferedOutputSpec& m_outputSpec;
};

#endif

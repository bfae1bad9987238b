// Clocked output of a module, analog or digital: its settings, the ring of samples that the program fills and
// the kernel driver plays, and the five events that tell how far it has come.
//
// The kernel driver owns the state: `Idle`, `Prepared`, `Running`, `Stopped`. Every operation takes the
// device's lock itself.
#ifndef BUFFERED_OUTPUT_H
#define BUFFERED_OUTPUT_H

#include "drivers/common/clocked/output_module.h"
#include "drivers/common/device/mapping.h"

class BufferedOutput final : public ClockedEngine {
public:
    BufferedOutput(DaqKernStub& kernel, const OutputKind& kind, const BufferedOutputSpec& spec,
                   OutputModule& module);
    ~BufferedOutput();

    // ---- Settings, beside which the module keeps its scan and its sections ----

    // Takes the settings in force.
    void reload();
    SettingsBlock settingsToSend() const override;
    // Clock and triggers; `ErrorPropNotSpted` for any other property.
    ErrorCode property(const PropertyAccess& access);
    ErrorCode written(const PropertyAccess& access, uint32_t offset, ErrorCode answer) override;

    // ---- Running ----

    // A ring as long as the last one is that one, with what it holds, while outputs at rest have the samples
    // of before. What a new one holds puts them there. After a failure nothing is prepared.
    ErrorCode prepare(uint32_t samples, void*& ring);
    // Outputs whose sample at rest is another now are at rest in the whole ring, unless it runs.
    void followRanges();
    ErrorCode run() { return start(Endless); } // round and round
    // Unless it is asynchronous, the run waits for the end of the output without the device's lock, which the
    // caller must not hold either.
    ErrorCode runOnce(bool asynchronous) { return start(asynchronous ? Once : OnceAndWait); }
    ErrorCode stop(uint32_t action); // a `StopAction`
    ErrorCode release();

    // ---- Events. These answer `ErrorEventNotSpted` for all but the five. ----

    ErrorCode eventHandle(EventId id, HANDLE& handle);
    ErrorCode eventStatus(EventId id, EventStatus& status);
    ErrorCode clearEvent(EventId id, const EventStatus& status);

private:
    enum StartOption : uint32_t { OnceAndWait = 0, Once = 1, Endless = 2 };

    ErrorCode start(StartOption option);
    bool playOnce();
    ErrorCode provideRing(uint32_t samples);
    void moveFilled(uint32_t samples);

    ErrorCode sendSettings(uint32_t samples);
    double limitRate(double asked) const override;

    const OutputKind& m_kind;
    const BufferedOutputSpec& m_spec;
    OutputModule& m_module;
    Mapping m_ring;
    std::vector<uint32_t> m_scanAtRest; // as in the ring where no program has written
    uint32_t m_toldOffset = 0;          // of the last underrun
};

#endif

// Clocked acquisition into a ring of samples: settings, preparation, start and stop, data and events. One
// engine serves the analog and digital inputs of all cards.
//
// A program fills in the settings through properties. `prepare` sends them to the kernel driver and maps
// the ring, which the kernel driver then fills by itself; `getData` copies samples out, and with
// `clearEvent` the client says how many it has used.
#ifndef BUFFERED_INPUT_H
#define BUFFERED_INPUT_H

#include <memory>

#include "drivers/common/clocked/input_module.h"
#include "drivers/common/clocked/ring_progress.h"
#include "drivers/common/device/mapping.h"

class BufferedInput final : public ClockedEngine {
public:
    BufferedInput(DaqKernStub& kernel, const BufferedInputSpec& spec, InputModule& module);
    ~BufferedInput();
    BufferedInput(const BufferedInput&) = delete;
    BufferedInput& operator=(const BufferedInput&) = delete;

    void reload(); // takes over the settings in force

    ErrorCode prepare(uint32_t& count, void*& buffer); // `count` samples; with 0 it chooses
    ErrorCode start();
    ErrorCode stop();
    ErrorCode release();
    // After an overrun it goes on with the oldest samples that the kernel driver has not written over.
    ErrorCode getData(uint32_t& count, void* raw, double* values, double* startTime, uint32_t* markCount,
                      DataMark* marks);

    // Samples of this run that came before those that `getData` gave last, or gives next: read or lost.
    uint64_t passed() const { return m_progress->passed(); }

    ErrorCode eventHandle(EventId id, HANDLE& handle);
    ErrorCode eventStatus(EventId id, EventStatus& status);
    ErrorCode clearEvent(EventId id, const EventStatus& status);

    InputSettings settingsInForce() const { return m_progress->settingsInForce(); }

    // For analog inputs. Differential pairs can leave fewer channels enabled than are scanned, and, when they
    // are made after the preparation, the card with fewer than its clock was set for.
    void completeMask(InputSettings& send) const;
    bool lacksChannels() const;
    ErrorCode resend(); // for the ring that is prepared

    InputSettings settingsToSend() const override;
    // Answers `ErrorPropNotSpted` when the property is not one of clocked acquisition.
    ErrorCode property(const PropertyAccess& access);
    ErrorCode written(const PropertyAccess& access, uint32_t offset, ErrorCode answer) override;

private:
    // Settings
    ErrorCode cyclesProperty(const PropertyAccess& access);
    ErrorCode writeEnabledChannels(const PropertyAccess& access);
    double limitRate(double asked) const override;
    ErrorCode send(uint32_t sampleCount);

    // The channels of a scan
    uint32_t scanStart() const;
    ScanCounts scanCounts() const;
    uint32_t rowMask() const;
    ChannelList enabledChannels(const InputSettings& settings) const;
    ChannelList scanInForce() const;

    // The ring
    RingDemand demand() const;
    ErrorCode allocateBest(uint32_t& count);
    ErrorCode allocate(uint64_t sampleCount);
    bool makeRing(uint32_t size);
    void copyOut(uint32_t offset, uint32_t count, uint8_t* raw, double* values) const;
    void dropFirst(uint32_t lost, uint32_t count, uint8_t* raw, double* values) const;

    uint32_t eventOf(EventId id) const { return uint32_t(id) - uint32_t(m_spec.kind.dataReady); }

    const BufferedInputSpec& m_spec;
    InputModule& m_module;
    const std::unique_ptr<RingProgress> m_progress;
    ChannelList m_scan; // of the samples in the ring
    Mapping m_ring;
    uint32_t m_ringLength = 0; // samples; 0: nothing is prepared
};

#endif

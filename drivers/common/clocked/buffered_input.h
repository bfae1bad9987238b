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
#include "drivers/common/device/property_access.h"

class BufferedInput {
public:
    BufferedInput(DaqKernStub& kernel, const BufferedInputSpec& spec, InputModule& module);
    ~BufferedInput() { release(); }
    BufferedInput(const BufferedInput&) = delete;
    BufferedInput& operator=(const BufferedInput&) = delete;

    void reload(); // takes over the settings in force
    ControlState state() const;

    ErrorCode prepare(uint32_t& count, void*& buffer); // `count` samples; with 0 it chooses
    ErrorCode start();
    ErrorCode stop();
    ErrorCode release();
    ErrorCode getData(uint32_t& count, void* raw, double* values, double* startTime, uint32_t* markCount,
                      DataMark* marks);

    ErrorCode eventHandle(EventId id, HANDLE& handle);
    ErrorCode eventStatus(EventId id, EventStatus& status) const;
    ErrorCode clearEvent(EventId id, const EventStatus& status);

    // Answers `ErrorPropNotSpted` when the property is not one of clocked acquisition.
    ErrorCode property(const PropertyAccess& access);

    InputSettings settingsInForce() const;

    // For the properties that only one family has.
    const InputSettings& settings() const { return m_settings; }
    template <class Field>
    ErrorCode store(const PropertyAccess& access, uint32_t offset, Field value, ErrorCode answer = Success)
    {
        m_settings.set(offset, value);
        return apply(access, answer);
    }

private:
    // Properties
    uint32_t offsetOf(const InputPropertyId& id) const;
    std::span<const uint32_t> choices(const InputPropertyId& id) const;
    ErrorCode adjust(InputProperty property, double& value) const;
    double effective(const InputPropertyId& id) const;
    double readBack(const InputPropertyId& id) const;
    InputSettings effectiveSettings() const;
    template <class Value>
    ErrorCode write(const PropertyAccess& access, const InputPropertyId& id);
    ErrorCode readEnabledChannels(const PropertyAccess& access) const;
    ErrorCode writeEnabledChannels(const PropertyAccess& access);
    ErrorCode apply(const PropertyAccess& access, ErrorCode answer);

    // The channels of a scan
    uint32_t scanStart() const;
    uint32_t askedScanCount() const;
    uint32_t scanLimit() const;
    uint32_t scanCount() const;
    uint32_t maskOf(const ChannelList& scan) const;
    ChannelList enabledChannels() const;
    ChannelList scannedChannels(InputSettings& settings) const;

    // Preparation
    ErrorCode allocateBest(uint32_t& count);
    ErrorCode allocateRecords(double section, double sections, uint32_t& count);
    double endlessSections(double section) const;
    double samplesPerSecond() const;
    double repeats(double samples) const;
    ErrorCode allocate(double sampleCount, uint32_t& count);
    ErrorCode send(uint32_t sampleCount);
    uint32_t sectionLength() const;
    bool hasStopTrigger(const InputSettings& settings) const;
    void setTriggerCodes(InputSettings& settings, uint32_t trigger) const;
    bool makeRing(uint32_t size);

    bool execute(uint32_t command, uint32_t argument) const;
    void copyOut(uint32_t offset, uint32_t count, uint8_t* raw, double* values) const;

    const BufferedInputSpec& m_spec;
    InputModule& m_module;
    DaqKernStub& m_kernel;
    const std::unique_ptr<RingProgress> m_progress;
    InputSettings m_settings; // as the program wrote them
    ChannelList m_scan;       // the channels of the settings in force
    Mapping m_ring;
};

#endif

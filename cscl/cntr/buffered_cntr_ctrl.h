// Clocked counting, and pulses whose widths follow a clock. Each counter of the control has its own data.
//
// The settings of the control are kept here until it prepares; then every counter that takes part gets them.
#ifndef CSCL_BUFFERED_CNTR_CTRL_H
#define CSCL_BUFFERED_CNTR_CTRL_H

#include "cscl/base/buffered_ctrl.h"
#include "cscl/cntr/buffered_cntr_objects.h"

// What the kinds of clocked counter controls differ in.
struct CounterData {
    uint32_t kind;
    const BufferedKind& buffered;
    PropertyId sampleClockSources; // of counter 0; those of the others follow
    uint32_t valueSize;            // in bytes
};

// What reading and playing have in common.
class BfdCntrCtrlImpl : public Buffered<CntrCtrlBaseImpl, BufferedCore> {
public:
    explicit BfdCntrCtrlImpl(const ControlKind& kind);

    // Which counters take part: a range, or a map with a byte for each counter.
    ErrorCode setChannelStart(int32_t start) override;
    ErrorCode setChannelCount(int32_t count) override;
    ErrorCode getChannelMap(uint32_t count, uint8_t* map);
    ErrorCode setChannelMap(uint32_t count, const uint8_t* map);

    SignalDrop getSampleClkSrc() const { return m_sampleClkSrc; }
    ErrorCode setSampleClkSrc(SignalDrop source);
    // Null for a trigger that there can't be.
    TriggerImpl* trigger(int32_t index);

    ErrorCode getBufferStatus(int32_t channel, int32_t& count, int32_t& offset);

    BfdCntrRecordImpl m_record{this};

protected:
    ErrorCode StartCounter(bool start) override { return start ? prepareAndStart() : stopRun(); }

    ErrorCode prepareModule(uint32_t& length, void*& buffer) override;
    ErrorCode startModule() override;
    ErrorCode stopModule(uint32_t) override { return counters()->BfdCtStop(); }
    ErrorCode releaseModule() override { return counters()->BfdCtRelease(); }
    void onStopped() override { m_enabled = false; }
    void report(EventId event, const Lane& lane, BufferedEventArgs& args) override;
    void loadSettings() override;
    ErrorCode applySettings(uint32_t& length) override;

    Lane* findLane(int32_t channel);
    // The element of the range's first counter.
    int32_t readOfFirst(PropertyId list, int32_t preset = 0)
    {
        return readElement<int32_t>(module(), list, uint32_t(m_channelStart), preset);
    }

    const CounterData& m_data;
    std::atomic<int32_t> m_samples = 0; // in the buffer of each counter; 0: the module decides

private:
    using CounterMap = std::array<uint8_t, MAX_CNTR_CH_COUNT>; // not 0 for those that take part

    ErrorCode chooseCounters(PropertyId id, uint32_t size, const void* value);
    CounterMap readCounters();
    void loadCounters();
    ErrorCode restoreCounters();
    PropertyId sampleClockSources() const { return PropertyId(m_data.sampleClockSources + m_channelStart); }
    ErrorCode prepareCounter(uint32_t counter);

    std::atomic<SignalDrop> m_sampleClkSrc = SignalNone;
    BfdCntrTriggerImpl m_triggers[4] = {{this, 0}, {this, 1}, {this, 2}, {this, 3}};
    CounterMap m_chosen = {}; // with the lock
};

// Reads counts or pulse widths.
class BfdCntrInputCtrlImpl : public BfdCntrCtrlImpl {
public:
    using BfdCntrCtrlImpl::BfdCntrCtrlImpl;

    ErrorCode GetData(int32_t channel, int32_t count, void* data, int32_t timeout, int32_t* returned);

protected:
    ErrorCode readModule(Lane& lane, uint32_t& count, uint32_t valueSize, void* data, double* startTime,
                         uint32_t* markCount, DataMark* marks) override;
};

// Plays pulses whose widths the program writes.
class BfdPwModulatorCtrlImpl : public BfdCntrCtrlImpl {
public:
    using BfdCntrCtrlImpl::BfdCntrCtrlImpl;

    int32_t getSamples() const { return m_samples; }
    ErrorCode setSamples(int32_t samples) { return keep(m_samples, samples); }
    // Pulses from one report to the next.
    int32_t getIntervalCount() const { return m_record.sectionLength; }
    ErrorCode setIntervalCount(int32_t count);
    // Plays without an end, or the buffer once.
    bool getStreaming() const { return m_record.sectionCount == 0; }
    ErrorCode setStreaming(bool streaming) { return m_record.set(CFG_RecordSectionCount, streaming ? 0 : 1); }

    // Prepares if need be.
    ErrorCode SetData(int32_t channel, uint32_t count, void* data);

protected:
    ErrorCode writeModule(Lane& lane, uint32_t& count, void* pulses, double*) override;
    void loadSettings() override;
};

#endif

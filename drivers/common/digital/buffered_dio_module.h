// Digital lines whose input ports can be sampled by a clock as well as their output ports played.
#ifndef BUFFERED_DIO_MODULE_H
#define BUFFERED_DIO_MODULE_H

#include <algorithm>

#include "drivers/common/clocked/buffered_input.h"
#include "drivers/common/digital/buffered_do_module.h"

constexpr InputKind kDigitalInput = {
    .setSettings = IOCTL_FDI_SET_PARAM,
    .setBuffer = IOCTL_FDI_SET_BUFFER,
    .execute = IOCTL_FDI_EXEC,
    .dataReady = EvtBufferedDiDataReady,
    .clockSource = CFG_DiConvertClockSource,
    .rate = CFG_DiConvertClockRatePerPort,
    .scanStart = CFG_DiScanPortStart,
    .scanCount = CFG_DiScanPortCount,
    .enabledChannels = CFG_DiScanEnabledPort,
    .sectionLength = CFG_DiPortSectionLength,
    .sectionCount = CFG_DiPortSectionCount,
    .cycles = CFG_DiPortCycles,
    .triggers = {{CFG_DiTriggerSource, CFG_DiTriggerSourceEdge, CFG_DiTriggerDelayCount, CFG_DiTriggerAction},
                 {CFG_DiTrigger1Source, CFG_DiTrigger1SourceEdge, CFG_DiTrigger1DelayCount,
                  CFG_DiTrigger1Action}},
};

// Where the pending words of the clocked events begin in the block: the input's four, then the output's.
constexpr uint32_t inputEventWords(const DioSpec& lines)
{
    const auto dataReady = std::ranges::find(lines.events.own, EvtBufferedDiDataReady, &EventRow::id);
    return lines.events.words + dataReady->word * uint32_t(sizeof(uint32_t));
}

constexpr uint32_t outputEventWords(const DioSpec& lines)
{
    return inputEventWords(lines) + 4 * uint32_t(sizeof(uint32_t));
}

// To `BufferedInput`, a port is a channel.
class BufferedDioModule : public BufferedDoModule, public InputModule {
public:
    BufferedDioModule(DeviceModule& device, const DioSpec& spec, const BufferedDoSpec& outputSpec,
                      const BufferedInputSpec& inputSpec);

    ErrorCode BfdDiPrepare(uint32_t& count, void*& buffer) override;
    ErrorCode BfdDiStart() override { return m_input.start(); }
    ErrorCode BfdDiStop() override { return m_input.stop(); }
    ErrorCode BfdDiRelease() override { return m_input.release(); }
    ErrorCode BfdDiGetData(uint32_t& count, void* data, double* startTime, uint32_t* markCount,
                           DataMark* marks) override
    {
        return m_input.getData(count, data, nullptr, startTime, markCount, marks);
    }

    ErrorCode EventGetHandle(EventId id, HANDLE& handle) override;
    ErrorCode EventGetStatus(EventId id, EventStatus& status) override;
    ErrorCode EventClearFlag(EventId id, EventStatus& status) override;

    void reload() override;
    ErrorCode reset() override;

protected:
    bool inputRuns() const override { return m_input.state() == Running; }
    ErrorCode accessProperty(const PropertyAccess& access) override;

    BufferedInput m_input;

private:
    uint32_t channels() const override { return ports(); }
    uint32_t channelCount() const override { return ports(); }
    ErrorCode adjustScanStart(uint32_t& start) const override { return adjustFirstPort(start); }
    ErrorCode adjustScanCount(uint32_t start, uint32_t& count) const override
    {
        return adjustPortCount(start, count);
    }
    void settingWritten(uint32_t offset, InputSettings& settings) override;
    ErrorCode chooseRing(const RingDemand& demand, uint32_t attempt, uint64_t& samples) override;
};

#endif

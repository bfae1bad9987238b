// What analog and digital buffered controls add to the core: their data come in scans of several channels or
// ports, and triggers start and stop them after a delay.
#ifndef CSCL_SCAN_CORE_H
#define CSCL_SCAN_CORE_H

#include "cscl/base/buffered_ctrl.h"
#include "cscl/base/settings.h"

struct ScanIds {
    PropertyId count;                      // channels of a scan
    PropertyId method;                     // 0: a trigger's delay counts samples, else scans
    PropertyId triggerCount = kNoProperty; // without it, the device has all triggers of the control
};

class ScanCore : public BufferedCore {
public:
    ScanCore(DaqCtrlBaseImpl& control, std::atomic<ControlState>& state, const BufferedKind& kind,
             const ScanIds& ids)
        : BufferedCore(control, state, kind)
        , m_scanIds(ids)
    {
    }

    // Null for a trigger that the control doesn't have.
    TriggerImpl* trigger(int32_t index);

    // Where the program can choose: run without an end, or for one buffer.
    bool isStreaming() const { return m_streaming; }
    ErrorCode setStreaming(bool streaming) { return m_control.keep(m_streaming, streaming); }

protected:
    virtual std::span<TriggerImpl> triggers() = 0;

    // A control that keeps more calls these first.
    void loadSettings() override;
    ErrorCode applySettings(uint32_t& length) override;
    void clearSettings() override;

    // As the device has it now; never 0.
    uint32_t readScanCount();
    // Whether a trigger ends records.
    bool hasStopTrigger();

    std::atomic<uint32_t> m_sampleSize = 0; // of the device's raw samples, in bytes

private:
    std::span<TriggerImpl> devicesTriggers();
    int32_t delayFactor();

    const ScanIds m_scanIds;
    std::atomic<bool> m_streaming = false;
};

#endif

// Digital lines whose output ports can also play bytes by a clock. A scan is a byte for each of its ports.
#ifndef BUFFERED_DO_MODULE_H
#define BUFFERED_DO_MODULE_H

#include "drivers/common/clocked/buffered_output.h"
#include "drivers/common/clocked/ring_size.h"
#include "drivers/common/digital/dio_module.h"

// Words of the settings, the same for input and output on all devices.
constexpr uint32_t kScanStartAt = 4;
constexpr uint32_t kScanCountAt = 8;
constexpr uint32_t kEnabledPortsAt = 12; // a bit for each port

constexpr uint32_t kMostRingBytes = 30 << 20; // of an endless run, before any repeats

struct BufferedDoSpec {
    BufferedOutputSpec output;
    uint32_t sectionCount; // further words of the settings
    uint32_t cycles;
};

constexpr bool isWithinLimits(const BufferedDoSpec& spec)
{
    return isWithinLimits(spec.output);
}

class BufferedDoModule : public DioModule, public OutputModule {
public:
    BufferedDoModule(DeviceModule& device, const DioSpec& spec, const BufferedDoSpec& outputSpec);

    ErrorCode BfdDoPrepare(uint32_t& count, void*& buffer) override;
    ErrorCode BfdDoRunOnce(bool asynchronous) override { return m_output.runOnce(asynchronous); }
    ErrorCode BfdDoRun() override { return m_output.run(); }
    ErrorCode BfdDoStop(uint32_t action) override { return m_output.stop(action); }
    ErrorCode BfdDoRelease() override { return m_output.release(); }

    ErrorCode EventGetHandle(EventId id, HANDLE& handle) override;
    ErrorCode EventGetStatus(EventId id, EventStatus& status) override;
    ErrorCode EventClearFlag(EventId id, EventStatus& status) override;

    void reload() override
    {
        m_output.reload();
        m_output.takeOverCycles(m_doSpec.cycles, m_outputSpec.settings.sampleCount);
    }
    ErrorCode reset() override { return m_output.release(); }

protected:
    // The ports of a scan, for both directions. Settings hold the first port and the count as a program wrote
    // them; these two make of them what is scanned, with a warning when that is something else.
    virtual ErrorCode adjustFirstPort(uint32_t& first) const;
    virtual ErrorCode adjustPortCount(uint32_t writtenFirst, uint32_t& count) const;
    // The count by which the size of a ring is chosen.
    virtual uint32_t portsOfRing(const SettingsBlock& settings) const { return scannedPorts(settings); }
    // The program has enabled no port at all; otherwise the scan stays as it was.
    virtual void enableNoPorts(SettingsBlock& /*settings*/) const {}
    // The bytes that the ring of an endless output has at least.
    virtual uint64_t leastOutputRing(uint64_t /*section*/) const { return kLeastRingSamples; }

    uint32_t ports() const { return m_spec.outputs.ports; }     // as many as there are of inputs
    uint32_t scannedPorts(const SettingsBlock& settings) const; // 0 where the program's numbers leave none
    void enableScannedPorts(SettingsBlock& settings) const;
    RingDemand ringDemand(const SettingsBlock& settings, uint32_t rateAt, uint32_t sectionLengthAt,
                          uint32_t sectionCountAt) const;

    bool outputRuns() const override { return m_output.state() == Running; }
    ErrorCode accessProperty(const PropertyAccess& access) override;
    void limitScan(SettingsBlock& send) const override;

    const BufferedDoSpec& m_doSpec;
    BufferedOutput m_output;

private:
    ErrorCode prepareBestRing(uint32_t& count, void*& buffer);
    ErrorCode accessScan(const PropertyAccess& access, uint32_t offset);
    ErrorCode accessEnabledPorts(const PropertyAccess& access);
};

#endif

// Analog outputs that can also play samples by a clock, as a `BufferedOutputSpec` describes it.
#ifndef BUFFERED_AO_MODULE_H
#define BUFFERED_AO_MODULE_H

#include "drivers/common/analog/ao_module.h"
#include "drivers/common/clocked/buffered_output.h"

class BufferedAoModule : public AoModule, public OutputModule {
public:
    BufferedAoModule(DeviceModule& device, const AoSpec& spec, const BufferedOutputSpec& outputSpec);

    ErrorCode BfdAoPrepare(uint32_t count, void*& buffer) override;
    ErrorCode BfdAoRunOnce(bool asynchronous) override { return m_output.runOnce(asynchronous); }
    ErrorCode BfdAoRun() override { return m_output.run(); }
    ErrorCode BfdAoStop(uint32_t action) override { return m_output.stop(action); }
    ErrorCode BfdAoRelease() override { return m_output.release(); }
    ErrorCode BfdAoScaleData(double* values, void* samples, uint32_t count, uint32_t* position) override;

    ErrorCode EventGetHandle(EventId id, HANDLE& handle) override { return m_output.eventHandle(id, handle); }
    ErrorCode EventGetStatus(EventId id, EventStatus& status) override
    {
        return m_output.eventStatus(id, status);
    }
    ErrorCode EventClearFlag(EventId id, EventStatus& status) override
    {
        return m_output.clearEvent(id, status);
    }

    void reload() override;
    ErrorCode reset() override { return m_output.release(); }
    bool isRunning() const override { return m_output.state() == Running; }

protected:
    ErrorCode property(const PropertyAccess& access) override;
    void limitScan(SettingsBlock& send) const override;
    std::vector<uint32_t> scanAtRest() const override;
    bool hindersRun() const override { return m_kernel.claim().barsClockedWork(); }
    void beforeRun() override { forgetSamples(scanInForce()); }

    BufferedOutput m_output;

private:
    Scan scanInForce() const;
    ErrorCode rangeProperty(const PropertyAccess& access);
    ErrorCode scanProperty(const PropertyAccess& access, uint32_t offset);
};

#endif

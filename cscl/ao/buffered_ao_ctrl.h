// Clocked analog output: plays a buffer once, or goes round it while the program refills it.
#ifndef CSCL_BUFFERED_AO_CTRL_H
#define CSCL_BUFFERED_AO_CTRL_H

#include "cscl/ao/ao_ctrl.h"
#include "cscl/base/output_core.h"

class BufferedAoCtrlImpl : public Buffered<AoCtrlBaseImpl, OutputCore> {
public:
    explicit BufferedAoCtrlImpl(const ControlKind& kind);

    // Scaled values when the element has the size of a double, else raw samples.
    ErrorCode SetData(int32_t elementSize, uint32_t count, void* data);

    ScanChannelImpl m_scanChannel{{this}};
    ConvertClockImpl m_convertClock{{this}, kAnalogClock};

protected:
    void loadSettings() override;
    ErrorCode applySettings(uint32_t& length) override;
    void clearSettings() override;
    std::span<TriggerImpl> triggers() override { return m_triggers; }

    ErrorCode prepareModule(uint32_t& length, void*& buffer) override
    {
        return outputs()->BfdAoPrepare(length, buffer);
    }
    ErrorCode runModule() override { return outputs()->BfdAoRun(); }
    ErrorCode runModuleOnce(bool asynchronous) override { return outputs()->BfdAoRunOnce(asynchronous); }
    ErrorCode stopModule(uint32_t action) override { return outputs()->BfdAoStop(action); }
    ErrorCode releaseModule() override { return outputs()->BfdAoRelease(); }
    ErrorCode sendToModule(uint32_t& count, void* raw, double* scaled) override;
    ErrorCode scale(double* values, void* samples, uint32_t count, uint32_t& position) override;

private:
    TriggerImpl m_triggers[2] = {{this, 0, kAnalogTriggers}, {this, 1, kAnalogTriggers}};
};

#endif

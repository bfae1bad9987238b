// Clocked digital input and output. A sample is the byte of one port.
#ifndef CSCL_BUFFERED_DIO_CTRL_H
#define CSCL_BUFFERED_DIO_CTRL_H

#include "cscl/base/output_core.h"
#include "cscl/dio/dio_ctrl.h"

class BufferedDiCtrlImpl : public Buffered<DioCtrlBaseImpl, ScanCore> {
public:
    explicit BufferedDiCtrlImpl(const ControlKind& kind);

    ErrorCode Start() { return prepareAndStart(); }
    ErrorCode Stop() { return stopRun(); }
    ErrorCode GetData(int32_t count, uint8_t* data, int32_t timeout, int32_t* returned, double* startTime,
                      int32_t* markCount, DataMark* marks);

    ScanPortImpl m_scanPort{{this}, kDiScanPort};
    ConvertClockImpl m_convertClock{{this}, kDiClock};

protected:
    std::span<TriggerImpl> triggers() override { return m_triggers; }
    bool readsByRecord() override;

    ErrorCode prepareModule(uint32_t& length, void*& buffer) override
    {
        return dio()->BfdDiPrepare(length, buffer);
    }
    ErrorCode startModule() override { return dio()->BfdDiStart(); }
    ErrorCode stopModule(uint32_t) override { return dio()->BfdDiStop(); }
    ErrorCode releaseModule() override { return dio()->BfdDiRelease(); }
    ErrorCode readModule(Lane& lane, uint32_t& count, uint32_t elementSize, void* data, double* startTime,
                         uint32_t* markCount, DataMark* marks) override;

private:
    TriggerImpl m_triggers[2] = {{this, 0, kDiTriggers}, {this, 1, kDiTriggers}};
};

class BufferedDoCtrlImpl : public Buffered<DioCtrlBaseImpl, OutputCore> {
public:
    explicit BufferedDoCtrlImpl(const ControlKind& kind);

    ErrorCode SetData(uint32_t count, uint8_t* data);

    ScanPortImpl m_scanPort{{this}, kDoScanPort};
    ConvertClockImpl m_convertClock{{this}, kDoClock};

protected:
    std::span<TriggerImpl> triggers() override { return m_triggers; }

    // A record that has sections is played once.
    bool isEndless() override { return m_sectionCount == 0; }
    bool hasEnd() override;

    ErrorCode prepareModule(uint32_t& length, void*& buffer) override;
    ErrorCode runModule() override { return dio()->BfdDoRun(); }
    ErrorCode runModuleOnce(bool asynchronous) override { return dio()->BfdDoRunOnce(asynchronous); }
    ErrorCode stopModule(uint32_t action) override { return dio()->BfdDoStop(action); }
    ErrorCode releaseModule() override { return dio()->BfdDoRelease(); }
    ErrorCode sendToModule(uint32_t& count, void* raw, double* scaled) override;

private:
    void loadRecord();

    // With the lock: what the module was prepared with. Another control may set it anew.
    int32_t m_sectionCount = 0;
    int32_t m_cycles = 1;
    TriggerImpl m_triggers[2] = {{this, 0, kDoTriggers}, {this, 1, kDoTriggers}};
};

#endif

// Clocked analog input. The buffered control takes data as they are when it is asked; the waveform control
// can wait for them and gives times and marks.
#ifndef CSCL_BUFFERED_AI_CTRL_H
#define CSCL_BUFFERED_AI_CTRL_H

#include "cscl/ai/ai_ctrl.h"
#include "cscl/base/scan_core.h"

class ClockedAiCtrl : public Buffered<AiCtrlBaseImpl, ScanCore> {
public:
    ClockedAiCtrl(const ControlKind& kind, const BufferedKind& buffered);

    ErrorCode Stop() { return stopRun(); }

protected:
    ErrorCode prepareModule(uint32_t& length, void*& buffer) override
    {
        return inputs()->BfdAiPrepare(length, buffer);
    }
    ErrorCode startModule() override { return inputs()->BfdAiStart(); }
    ErrorCode stopModule(uint32_t) override { return inputs()->BfdAiStop(); }
    ErrorCode releaseModule() override { return inputs()->BfdAiRelease(); }
    ErrorCode readModule(Lane& lane, uint32_t& count, uint32_t elementSize, void* data, double* startTime,
                         uint32_t* markCount, DataMark* marks) override;
    std::span<TriggerImpl> triggers() override { return m_triggers; }

    // Raw samples have the device's size, scaled ones that of a double.
    bool isElementSize(int32_t size) const
    {
        return size == int32_t(sizeof(double)) || uint32_t(size) == m_sampleSize;
    }

    TriggerImpl m_triggers[4] = {
        {this, 0, kAnalogTriggers},
        {this, 1, kAnalogTriggers},
        {this, 2, kAnalogTriggers},
        {this, 3, kAnalogTriggers},
    };
};

class BufferedAiCtrlImpl : public ClockedAiCtrl {
public:
    explicit BufferedAiCtrlImpl(const ControlKind& kind);

    ErrorCode Start();
    ErrorCode RunOnce(); // returns when the buffer is full
    ErrorCode GetData(int32_t elementSize, uint32_t count, void* data);
    int32_t getBufferCapacity();

    ScanChannelImpl m_scanChannel{{this}};
    ConvertClockImpl m_convertClock{{this}, kAnalogClock};
    ScanClockImpl m_scanClock{{this}};

protected:
    void loadSettings() override;
    ErrorCode applySettings(uint32_t& length) override;
    void clearSettings() override;

private:
    int64_t setRecord();
    ErrorCode prepareRun(bool runsOnce);

    bool m_runsOnce = false; // whether or not the control streams
};

class WaveformAiCtrlImpl : public ClockedAiCtrl {
public:
    explicit WaveformAiCtrlImpl(const ControlKind& kind);

    ErrorCode Start() { return prepareAndStart(); }
    ErrorCode GetData(int32_t elementSize, int32_t count, void* data, int32_t timeout, int32_t* returned,
                      double* startTime, int32_t* markCount, DataMark* marks);

    ConversionImpl m_conversion{{this}};
    RecordImpl m_record{this};

protected:
    bool readsByRecord() override { return m_record.get(CFG_RecordSectionCount) != 0 && hasStopTrigger(); }
};

#endif

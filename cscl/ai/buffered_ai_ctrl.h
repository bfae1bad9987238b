// Clocked analog input. The buffered control takes data as they are when it is asked; the waveform control
// can wait for them and gives times and marks.
#ifndef CSCL_BUFFERED_AI_CTRL_H
#define CSCL_BUFFERED_AI_CTRL_H

#include "cscl/ai/ai_ctrl.h"
#include "cscl/base/buffered_core.h"

class ClockedAiCtrl : public Buffered<AiCtrlBaseImpl> {
public:
    using Buffered::Buffered;

    // Null for a trigger that there can't be.
    TriggerImpl* trigger(int32_t index)
    {
        return size_t(uint32_t(index)) < std::size(m_triggers) ? &m_triggers[index] : nullptr;
    }

protected:
    ErrorCode stopModule() override { return inputs().BfdAiStop(); }
    ErrorCode releaseModule() override { return inputs().BfdAiRelease(); }
    ErrorCode readModule(Lane& lane, uint32_t& count, uint32_t elementSize, void* data, double* startTime,
                         uint32_t* markCount, DataMark* marks) override;
    std::span<TriggerImpl> triggers() override;

    // Raw samples have the device's size, scaled ones that of a double.
    bool isElementSize(int32_t size) { return size == int32_t(sizeof(double)) || size == sampleSize(); }
    int32_t sampleSize() { return m_features.value<int32_t>(CFG_FeatureDataSize); }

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
    ErrorCode GetData(int32_t elementSize, int32_t count, void* data);
    int32_t getBufferCapacity();
    ErrorCode setStreaming(bool streaming);

    ScanChannelImpl m_scanChannel{{this}};
    ConvertClockImpl m_convertClock{{this}, kAnalogClock};
    ScanClockImpl m_scanClock{{this}};
    std::atomic<bool> m_streaming = false; // runs without an end

protected:
    void loadSettings() override;
    ErrorCode prepareModule(uint32_t& length, void*& buffer) override;

private:
    ErrorCode arrangeRecord(bool streaming);
};

class WaveformAiCtrlImpl : public ClockedAiCtrl {
public:
    explicit WaveformAiCtrlImpl(const ControlKind& kind);

    ErrorCode Start();
    ErrorCode GetData(int32_t elementSize, int32_t count, void* data, int32_t timeout, int32_t* returned,
                      double* startTime, int32_t* markCount, DataMark* marks);

    ConversionImpl m_conversion{{this}};
    RecordImpl m_record{this};

protected:
    ErrorCode prepareModule(uint32_t& length, void*& buffer) override;
};

#endif

#include "tests/random/clocked_inputs.h"

#include <math.h>

#include <algorithm>

constexpr int32_t kSectionsOfRing = 5; // of an endless run

const ClockedInputCalls kBufferedAiCalls = {
    .kind = CtrlBufferedAi,
    .dataReady = EvtBufferedAiDataReady,
    .prepare = TBufferedAiCtrl_Prepare,
    .start = TBufferedAiCtrl_Start,
    .runOnce = TBufferedAiCtrl_RunOnce,
    .stop = TBufferedAiCtrl_Stop,
    .release = TBufferedAiCtrl_Release,
    .status = TBufferedAiCtrl_GetBufferStatus,
    .capacity = TBufferedAiCtrl_getBufferCapacity,
    .shape =
        [](DaqCtrlBaseImpl* control, const InputShape& shape) {
            ScanChannelImpl* const scan = TBufferedAiCtrl_getScanChannel(control);
            TScanChannel_setChannelStart(scan, shape.start);
            TScanChannel_setChannelCount(scan, shape.channels);
            TScanChannel_setSamples(scan, shape.length ? shape.length : kSectionsOfRing * shape.section);
            if (shape.section) {
                TScanChannel_setIntervalCount(scan, shape.section);
            }
            TBufferedAiCtrl_setStreaming(control, shape.length == 0);
            TConvertClock_setRate(TBufferedAiCtrl_getConvertClock(control), shape.rate);
        },
    .shapeOf =
        [](DaqCtrlBaseImpl* control) {
            ScanChannelImpl* const scan = TBufferedAiCtrl_getScanChannel(control);
            return InputShape{TScanChannel_getChannelStart(scan), TScanChannel_getChannelCount(scan),
                              TScanChannel_getIntervalCount(scan),
                              TBufferedAiCtrl_getStreaming(control) ? 0 : TScanChannel_getSamples(scan),
                              TConvertClock_getRate(TBufferedAiCtrl_getConvertClock(control))};
        },
    // It doesn't tell how many there were.
    .read =
        [](DaqCtrlBaseImpl* control, int32_t count, std::vector<double>& samples) {
            const size_t before = samples.size();
            samples.resize(before + size_t(count), NAN);
            const ErrorCode result =
                TBufferedAiCtrl_GetData(control, sizeof(double), count, samples.data() + before);
            samples.erase(std::find_if(samples.begin() + ptrdiff_t(before), samples.end(),
                                       [](double sample) { return isnan(sample); }),
                          samples.end());
            return result;
        },
};

const ClockedInputCalls kWaveformAiCalls = {
    .kind = CtrlWaveformAi,
    .dataReady = EvtBufferedAiDataReady,
    .prepare = TWaveformAiCtrl_Prepare,
    .start = TWaveformAiCtrl_Start,
    .runOnce = nullptr,
    .stop = TWaveformAiCtrl_Stop,
    .release = TWaveformAiCtrl_Release,
    .status = TWaveformAiCtrl_GetBufferStatus,
    .capacity = TWaveformAiCtrl_getBufferCapacity,
    .shape =
        [](DaqCtrlBaseImpl* control, const InputShape& shape) {
            ConversionImpl* const conversion = TWaveformAiCtrl_getConversion(control);
            TConversion_setChannelStart(conversion, shape.start);
            TConversion_setChannelCount(conversion, shape.channels);
            TConversion_setClockRate(conversion, shape.rate);
            TRecord_setSectionLength(TWaveformAiCtrl_getRecord(control), shape.section);
            TRecord_setSectionCount(TWaveformAiCtrl_getRecord(control), shape.length / shape.section);
        },
    .shapeOf =
        [](DaqCtrlBaseImpl* control) {
            ConversionImpl* const conversion = TWaveformAiCtrl_getConversion(control);
            RecordImpl* const record = TWaveformAiCtrl_getRecord(control);
            return InputShape{TConversion_getChannelStart(conversion),
                              TConversion_getChannelCount(conversion), TRecord_getSectionLength(record),
                              TRecord_getSectionLength(record) * TRecord_getSectionCount(record),
                              TConversion_getClockRate(conversion)};
        },
    .read =
        [](DaqCtrlBaseImpl* control, int32_t count, std::vector<double>& samples) {
            const size_t before = samples.size();
            int32_t returned = 0;
            samples.resize(before + size_t(count));
            const ErrorCode result =
                TWaveformAiCtrl_GetData(control, sizeof(double), count, samples.data() + before, 0, &returned,
                                        nullptr, nullptr, nullptr);
            samples.resize(before + size_t(returned));
            return result;
        },
};

const ClockedInputCalls kBufferedDiCalls = {
    .kind = CtrlBufferedDi,
    .dataReady = EvtBufferedDiDataReady,
    .prepare = TBufferedDiCtrl_Prepare,
    .start = TBufferedDiCtrl_Start,
    .runOnce = nullptr,
    .stop = TBufferedDiCtrl_Stop,
    .release = TBufferedDiCtrl_Release,
    .status = TBufferedDiCtrl_GetBufferStatus,
    .capacity = TBufferedDiCtrl_getBufferCapacity,
    .shape =
        [](DaqCtrlBaseImpl* control, const InputShape& shape) {
            ScanPortImpl* const scan = TBufferedDiCtrl_getScanPort(control);
            TScanPort_setPortStart(scan, shape.start);
            TScanPort_setPortCount(scan, shape.channels);
            TScanPort_setSectionLength(scan, shape.section);
            TScanPort_setSectionCount(scan, shape.length / shape.section);
            TConvertClock_setRate(TBufferedDiCtrl_getConvertClock(control), shape.rate);
        },
    .shapeOf =
        [](DaqCtrlBaseImpl* control) {
            ScanPortImpl* const scan = TBufferedDiCtrl_getScanPort(control);
            return InputShape{TScanPort_getPortStart(scan), TScanPort_getPortCount(scan),
                              TScanPort_getSectionLength(scan),
                              TScanPort_getSectionLength(scan) * TScanPort_getSectionCount(scan),
                              TConvertClock_getRate(TBufferedDiCtrl_getConvertClock(control))};
        },
    .read =
        [](DaqCtrlBaseImpl* control, int32_t count, std::vector<double>& samples) {
            std::vector<uint8_t> levels(size_t(count), 0);
            int32_t returned = 0;
            const ErrorCode result = TBufferedDiCtrl_GetData(control, count, levels.data(), 0, &returned,
                                                             nullptr, nullptr, nullptr);
            samples.insert(samples.end(), levels.begin(), levels.begin() + returned);
            return result;
        },
};

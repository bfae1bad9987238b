#include "tests/random/clocked_outputs.h"

#include <algorithm>

constexpr int32_t kSectionsOfRing = 4; // of a digital output without an end, as its device chooses

const ClockedOutputCalls kBufferedAoCalls = {
    .kind = CtrlBufferedAo,
    .transmitted = EvtBufferedAoDataTransmitted,
    .prepare = TBufferedAoCtrl_Prepare,
    .start = TBufferedAoCtrl_Start,
    .runOnce = TBufferedAoCtrl_RunOnce,
    .stop = TBufferedAoCtrl_Stop,
    .release = TBufferedAoCtrl_Release,
    .status = TBufferedAoCtrl_GetBufferStatus,
    .capacity = TBufferedAoCtrl_getBufferCapacity,
    .shape =
        [](DaqCtrlBaseImpl* control, const OutputShape& shape) {
            ScanChannelImpl* const scan = TBufferedAoCtrl_getScanChannel(control);
            TScanChannel_setChannelStart(scan, shape.start);
            TScanChannel_setChannelCount(scan, shape.channels);
            TScanChannel_setSamples(scan, shape.section * shape.sections);
            TScanChannel_setIntervalCount(scan, shape.section);
            TBufferedAoCtrl_setStreaming(control, shape.isEndless);
            TConvertClock_setRate(TBufferedAoCtrl_getConvertClock(control), shape.rate);
        },
    .shapeOf =
        [](DaqCtrlBaseImpl* control) {
            ScanChannelImpl* const scan = TBufferedAoCtrl_getScanChannel(control);
            const int32_t section = TScanChannel_getIntervalCount(scan);
            return OutputShape{TScanChannel_getChannelStart(scan),
                               TScanChannel_getChannelCount(scan),
                               section,
                               TScanChannel_getSamples(scan) / section,
                               TBufferedAoCtrl_getStreaming(control) != 0,
                               TConvertClock_getRate(TBufferedAoCtrl_getConvertClock(control))};
        },
    .write =
        [](DaqCtrlBaseImpl* control, std::vector<double>& samples) {
            return TBufferedAoCtrl_SetData(control, sizeof(double), int32_t(samples.size()), samples.data());
        },
};

const ClockedOutputCalls kBufferedDoCalls = {
    .kind = CtrlBufferedDo,
    .transmitted = EvtBufferedDoDataTransmitted,
    .prepare = TBufferedDoCtrl_Prepare,
    .start = TBufferedDoCtrl_Start,
    .runOnce = TBufferedDoCtrl_RunOnce,
    .stop = TBufferedDoCtrl_Stop,
    .release = TBufferedDoCtrl_Release,
    .status = TBufferedDoCtrl_GetBufferStatus,
    .capacity = TBufferedDoCtrl_getBufferCapacity,
    .shape =
        [](DaqCtrlBaseImpl* control, const OutputShape& shape) {
            ScanPortImpl* const scan = TBufferedDoCtrl_getScanPort(control);
            TScanPort_setPortStart(scan, shape.start);
            TScanPort_setPortCount(scan, shape.channels);
            TScanPort_setSectionLength(scan, shape.section);
            TScanPort_setSectionCount(scan, shape.isEndless ? 0 : shape.sections);
            TScanPort_setCycles(scan, shape.isEndless ? 0 : 1);
            TConvertClock_setRate(TBufferedDoCtrl_getConvertClock(control), shape.rate);
        },
    .shapeOf =
        [](DaqCtrlBaseImpl* control) {
            ScanPortImpl* const scan = TBufferedDoCtrl_getScanPort(control);
            const int32_t sections = TScanPort_getSectionCount(scan);
            return OutputShape{TScanPort_getPortStart(scan),
                               TScanPort_getPortCount(scan),
                               TScanPort_getSectionLength(scan),
                               sections != 0 ? sections : kSectionsOfRing,
                               sections == 0,
                               TConvertClock_getRate(TBufferedDoCtrl_getConvertClock(control))};
        },
    .write =
        [](DaqCtrlBaseImpl* control, std::vector<double>& samples) {
            std::vector<uint8_t> levels(samples.begin(), samples.end());
            return TBufferedDoCtrl_SetData(control, int32_t(levels.size()), levels.data());
        },
};

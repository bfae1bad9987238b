// Plays a wave form at a device's last analog output, by the device's own clock, and reads it back at the
// last analog input, if there is one. Connect the two with a wire. An output without a clock is set to the
// middle of its range.
//
//     play ["description of the device"]
#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <thread>
#include <vector>

#include "example.h"

namespace {

constexpr double kRate = 2000;     // samples a second, out and in
constexpr int kPeriod = 400;       // samples
constexpr double kAmplitude = 2;   // volts
constexpr double kMiddle = 2.5;    // so that the wave fits into every range that a device starts in
constexpr double kTolerance = 0.1; // volts
constexpr int kShownSamples = 16;  // one in so many
constexpr int32_t kTimeout = 5000; // milliseconds
constexpr int kSecondsAlone = 2;   // of playing, without an input

// The buffer holds one period, and the device goes round and round it. A program with more to say would call
// `TBufferedAoCtrl_SetData` again from a handler of `EvtBufferedAoDataTransmitted`.
void startPlaying(DaqCtrlBaseImpl* output)
{
    ScanChannelImpl* scan = TBufferedAoCtrl_getScanChannel(output);
    check(TScanChannel_setChannelStart(scan, TAoCtrlBase_getChannelCount(output) - 1), "Output channel");
    check(TScanChannel_setChannelCount(scan, 1), "Number of outputs");
    check(TScanChannel_setSamples(scan, kPeriod), "Length of the buffer");
    check(TConvertClock_setRate(TBufferedAoCtrl_getConvertClock(output), kRate), "Output rate");
    check(TBufferedAoCtrl_setStreaming(output, true), "Playing without an end");

    double volts[kPeriod];
    for (int i = 0; i < kPeriod; i++) {
        volts[i] = kMiddle + kAmplitude * std::sin(2 * M_PI * i / kPeriod);
    }
    check(TBufferedAoCtrl_SetData(output, sizeof(double), kPeriod, volts), "Filling the buffer");
    check(TBufferedAoCtrl_Start(output), "Starting the output");
}

// The second one that comes: the first may begin before the output's first sample.
std::vector<double> readPeriod(const char* description)
{
    DaqCtrlBaseImpl* input = openControl(CtrlWaveformAi, description);
    ConversionImpl* conversion = TWaveformAiCtrl_getConversion(input);
    check(TConversion_setChannelStart(conversion, TAiCtrlBase_getChannelCount(input) - 1), "Input channel");
    check(TConversion_setChannelCount(conversion, 1), "Number of inputs");
    check(TConversion_setClockRate(conversion, kRate), "Sample rate");
    RecordImpl* record = TWaveformAiCtrl_getRecord(input);
    check(TRecord_setSectionLength(record, kPeriod), "Section length");
    check(TRecord_setSectionCount(record, 2), "Number of sections");
    check(TWaveformAiCtrl_Start(input), "Starting the input");

    std::vector<double> volts(kPeriod);
    for (int period = 0; period < 2; period++) {
        check(TWaveformAiCtrl_GetData(input, sizeof(double), kPeriod, volts.data(), kTimeout, nullptr,
                                      nullptr, nullptr, nullptr),
              "Taking samples");
    }
    TDaqCtrlBase_Dispose(input);
    return volts;
}

// Whether what was read is what was played.
bool compare(const std::vector<double>& volts)
{
    for (size_t i = 0; i < volts.size(); i += kShownSamples) {
        std::printf("%6.3f s %7.3f V %*s\n", double(i) / kRate, volts[i], std::max(1, int(volts[i] * 12)),
                    "*");
    }
    const auto [lowest, highest] = std::minmax_element(volts.begin(), volts.end());
    std::printf("Played %.3f to %.3f V, read %.3f to %.3f V.\n", kMiddle - kAmplitude, kMiddle + kAmplitude,
                *lowest, *highest);
    return std::abs(*lowest - (kMiddle - kAmplitude)) < kTolerance &&
           std::abs(*highest - (kMiddle + kAmplitude)) < kTolerance;
}

void holdMiddle(const char* description)
{
    DaqCtrlBaseImpl* outputs = openControl(CtrlInstantAo, description);
    const int32_t last = TAoCtrlBase_getChannelCount(outputs) - 1;
    const ValueRange range = TAoChannel_getValueRange(
        static_cast<AoChannelImpl*>(TArray_getItem(TAoCtrlBase_getChannels(outputs), last)));
    MathInterval limits = {};
    check(KvxGetValueRangeInformation(range, 0, nullptr, &limits, nullptr), "Looking up the range");
    double middle = (limits.Min + limits.Max) / 2;
    check(TInstantAoCtrl_WriteAny(outputs, last, 1, nullptr, &middle), "Writing");
    std::printf("%s has no clock to play by. Its output %d now holds %g %s.\n", description, last, middle,
                unitOf(range));
    TDaqCtrlBase_Dispose(outputs);
}

} // namespace

int main(int argc, char** argv)
{
    const char* description = argc > 1 ? argv[1] : "KX-679,BID#0";
    if (lacks(CtrlBufferedAo, description)) {
        holdMiddle(description);
        return 0;
    }
    DaqCtrlBaseImpl* output = openControl(CtrlBufferedAo, description);
    startPlaying(output);
    bool isRight = true;
    if (lacks(CtrlWaveformAi, description)) {
        std::printf("%s plays %.3f to %.3f V. It has no input to read them back.\n", description,
                    kMiddle - kAmplitude, kMiddle + kAmplitude);
        std::this_thread::sleep_for(std::chrono::seconds(kSecondsAlone));
    } else {
        isRight = compare(readPeriod(description));
    }
    check(TBufferedAoCtrl_Stop(output, StopAtOnce), "Stopping the output");
    TDaqCtrlBase_Dispose(output);
    if (!isRight) {
        std::fprintf(stderr, "Is the last output connected to the last input?\n");
        return 1;
    }
}

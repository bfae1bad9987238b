// Reads the analog inputs of a device, then samples four of them by the device's own clock and shows the
// samples as they come.
//
//     acquire ["description of the device"]
#include <algorithm>
#include <cstdio>
#include <string>
#include <vector>

#include "example.h"

namespace {

constexpr int kChannels = 4;
constexpr double kRate = 1000;     // samples a second of each channel
constexpr int kSectionLength = 50; // samples of each channel that come at a time
constexpr int kSections = 40;
constexpr int kShownScans = 25;    // one in so many
constexpr int32_t kTimeout = 1000; // milliseconds

void readOnce(const char* description)
{
    DaqCtrlBaseImpl* inputs = openControl(CtrlInstantAi, description);
    const int32_t count = TAiCtrlBase_getChannelCount(inputs);
    std::vector<double> values(count);
    check(TInstantAiCtrl_ReadAny(inputs, 0, count, nullptr, values.data()), "Reading");
    std::printf("%s reads now:\n", description);
    for (int32_t i = 0; i < count; i++) {
        auto* channel = static_cast<AiChannelImpl*>(TArray_getItem(TAiCtrlBase_getChannels(inputs), i));
        const bool endsLine = i % 8 == 7 || i == count - 1;
        std::printf("%8.3f %s%s", values[i], unitOf(TAiChannel_getValueRange(channel)), endsLine ? "\n" : "");
    }
    TDaqCtrlBase_Dispose(inputs);
}

// One line: the time, each channel's value, and where it lies between -5 and 5 volts.
void show(double seconds, const double* volts)
{
    constexpr int kHalf = 25;
    std::string plot(2 * kHalf + 1, ' ');
    plot[kHalf] = '|';
    std::printf("%6.3f s", seconds);
    for (int channel = 0; channel < kChannels; channel++) {
        std::printf("%8.3f", volts[channel]);
        const int column = kHalf + int(volts[channel] * kHalf / 5);
        plot[size_t(std::clamp(column, 0, 2 * kHalf))] = char('0' + channel);
    }
    std::printf("  [%s]\n", plot.c_str());
}

// Runs on a thread of the library when the program has taken its samples too late.
void onOverrun(void*, void*, void*)
{
    std::fputs("Overrun: samples were lost\n", stderr);
}

void sample(const char* description)
{
    DaqCtrlBaseImpl* inputs = openControl(CtrlWaveformAi, description);
    ConversionImpl* conversion = TWaveformAiCtrl_getConversion(inputs);
    check(TConversion_setChannelStart(conversion, 0), "First channel");
    check(TConversion_setChannelCount(conversion, kChannels), "Number of channels");
    check(TConversion_setClockRate(conversion, kRate), "Sample rate");
    RecordImpl* record = TWaveformAiCtrl_getRecord(inputs);
    check(TRecord_setSectionLength(record, kSectionLength), "Section length");
    check(TRecord_setSectionCount(record, 0), "Sampling without an end");

    TDaqCtrlBase_addEventHandler(inputs, EvtBufferedAiOverrun, onOverrun, nullptr);
    check(TWaveformAiCtrl_Start(inputs), "Starting");
    std::printf("\nChannels 0 to %d at %g samples a second, one of %d shown:\n", kChannels - 1, kRate,
                kShownScans);
    int scan = 0;
    for (int section = 0; section < kSections; section++) {
        double volts[kSectionLength][kChannels];
        int32_t count = 0;
        check(TWaveformAiCtrl_GetData(inputs, sizeof(double), kSectionLength * kChannels, volts, kTimeout,
                                      &count, nullptr, nullptr, nullptr),
              "Taking samples");
        for (int i = 0; i < count / kChannels; i++, scan++) {
            if (scan % kShownScans == 0) {
                show(scan / kRate, volts[i]);
            }
        }
    }
    check(TWaveformAiCtrl_Stop(inputs), "Stopping");
    TDaqCtrlBase_Dispose(inputs);
}

} // namespace

int main(int argc, char** argv)
{
    const char* description = argc > 1 ? argv[1] : "KX-679,BID#0";
    readOnce(description);
    if (lacks(CtrlWaveformAi, description)) {
        std::puts("It has no clock to sample by.");
    } else {
        sample(description);
    }
}

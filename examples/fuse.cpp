// Fuses modules of one chassis, samples all their analog inputs on one clock, and parts them again.
//
//     fuse ["description of a module" ...]
#include <cstdio>
#include <vector>

#include "example.h"

namespace {

constexpr double kRate = 1000; // scans a second
constexpr int kScans = 200;
constexpr int kShownScans = 20;    // one in so many
constexpr int32_t kTimeout = 2000; // milliseconds

int32_t numberOf(const char* description)
{
    DaqCtrlBaseImpl* inputs = openControl(CtrlInstantAi, description);
    DeviceInformation device;
    TDaqCtrlBase_getSelectedDevice(inputs, &device);
    TDaqCtrlBase_Dispose(inputs);
    return device.DeviceNumber;
}

void sample(int32_t fused)
{
    const DeviceInformation device = {
        .DeviceNumber = fused, .DeviceMode = ModeWrite, .ModuleIndex = 0, .Description = L""};
    DaqCtrlBaseImpl* inputs = TDaqCtrlBase_Create(CtrlWaveformAi);
    check(TDaqCtrlBase_setSelectedDevice(inputs, &device), "Opening the fused device");
    const int channels = TAiCtrlBase_getChannelCount(inputs);
    ConversionImpl* conversion = TWaveformAiCtrl_getConversion(inputs);
    check(TConversion_setChannelCount(conversion, channels), "Number of channels");
    check(TConversion_setClockRate(conversion, kRate), "Sample rate");
    RecordImpl* record = TWaveformAiCtrl_getRecord(inputs);
    check(TRecord_setSectionLength(record, kScans), "Section length");
    check(TRecord_setSectionCount(record, 1), "Number of sections");

    check(TWaveformAiCtrl_Start(inputs), "Starting");
    std::vector<double> volts(size_t(kScans * channels));
    int32_t count = 0;
    check(TWaveformAiCtrl_GetData(inputs, sizeof(double), kScans * channels, volts.data(), kTimeout, &count,
                                  nullptr, nullptr, nullptr),
          "Taking samples");
    std::printf("Device %d has %d channels:\n", fused, channels);
    for (int scan = 0; scan < count / channels; scan += kShownScans) {
        std::printf("%6.3f s", scan / kRate);
        for (int channel = 0; channel < channels; channel++) {
            std::printf("%6.2f", volts[size_t(scan * channels + channel)]);
        }
        std::printf("\n");
    }
    TDaqCtrlBase_Dispose(inputs);
}

} // namespace

int main(int argc, char** argv)
{
    std::vector<const char*> descriptions(argv + 1, argv + argc);
    if (descriptions.empty()) {
        descriptions = {"KODA-238,BID#1", "KODA-238,BID#2"};
    }
    std::vector<int32_t> modules;
    for (const char* description : descriptions) {
        modules.push_back(numberOf(description));
    }
    const auto count = uint32_t(modules.size());

    // The fused device stays in the device table, for all programs, until its last child is taken from it.
    int32_t fused = -1;
    check(KvxFusionDeviceCreate(count, modules.data(), &fused), "Fusing");
    sample(fused);
    check(KvxFusionDeviceDeleteChildren(fused, count, modules.data()), "Parting");
}

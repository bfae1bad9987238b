// Runs the automatic calibration of a device, shows its progress, and saves the codes when all went well.
//
//     calibrate ["description of the device"]
#include <chrono>
#include <cstdio>
#include <string_view>
#include <thread>
#include <vector>

#include "example.h"

namespace {

template <class Item>
std::vector<Item*> itemsOf(XArray* array)
{
    std::vector<Item*> items;
    for (int32_t i = 0; i < TArray_getLength(array); i++) {
        items.push_back(static_cast<Item*>(TArray_getItem(array, i)));
    }
    return items;
}

// A run takes its subjects in order, and tells the result of each one once.
bool follow(CaliSubjectImpl* subject)
{
    std::printf("    %-56ls ", TCaliSubject_getDescription(subject));
    std::fflush(stdout);
    double value = 0;
    uint32_t count = 0;
    uint32_t codes[3];
    uint32_t state;
    while ((state = TCaliSubject_AdjCodeGetCurrentState(subject, &value, &count, codes)) ==
           CaliStateRunning) {
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    std::printf(state == CaliStateSucceeded ? "done:" : "FAILED:");
    for (uint32_t i = 0; i < count; i++) {
        std::printf(" %u", codes[i]);
    }
    std::printf("\n");
    return state == CaliStateSucceeded;
}

// The modules in a chassis have a section for each channel, which is calibrated against a signal of the
// user's.
bool waitsForSignal(CaliSectionImpl* section)
{
    return std::wstring_view(TCaliSection_getDescription(section)).starts_with(L"CH#");
}

bool run(CaliSectionImpl* section)
{
    std::printf("%ls\n", TCaliSection_getDescription(section));
    check(TCaliSection_Prepare(section), "Preparing");
    check(TCaliSection_BatchStart(section), "Starting");
    if (waitsForSignal(section)) {
        std::printf("%ls\nPress Enter when it is applied.\n", TCaliSection_getInstruction(section));
        if (std::getchar() == EOF) {
            return false; // a run that is not terminated makes no code
        }
        TCaliSection_BatchTerminate(section);
    }
    for (CaliSubjectImpl* subject : itemsOf<CaliSubjectImpl>(TCaliSection_getSubjects(section))) {
        if (!follow(subject)) {
            return false;
        }
    }
    return true;
}

} // namespace

int main(int argc, char** argv)
{
    DaqCtrlBaseImpl* control = openControl(CtrlCalibration, argc > 1 ? argv[1] : "KX-679,BID#0");
    CaliSolutionImpl* calibrated = nullptr;
    for (CaliSolutionImpl* solution : itemsOf<CaliSolutionImpl>(TCalibrationCtrl_getSolutions(control))) {
        for (CaliSectionImpl* section : itemsOf<CaliSectionImpl>(TCaliSolution_getSections(solution))) {
            if (!std::wstring_view(TCaliSection_getTypeName(section)).ends_with(L".Batch")) {
                continue; // it needs a meter and a hand
            }
            if (!run(section)) {
                TDaqCtrlBase_Dispose(control);
                return 1;
            }
            calibrated = solution;
        }
    }
    if (calibrated) {
        check(TCaliSolution_AdjCodesSave(calibrated), "Saving the codes");
    }
    std::printf(calibrated ? "The codes are saved.\n" : "This device is calibrated by hand.\n");
    TDaqCtrlBase_Dispose(control);
}

// Runs the automatic calibration of a device as its instructions say, shows the progress, and saves the codes
// when all went well and the user wants it.
//
//     calibrate ["description of the device"]
#include <chrono>
#include <cstdio>
#include <cwchar>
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

// These measure the user's signal when the run is terminated. Other runs end by themselves.
bool measuresAtTheEnd(DaqCtrlBaseImpl* control)
{
    switch (TDeviceCtrl_getProductId(TDaqCtrlBase_getDevice(control))) {
    case ProductKODA214:
    case ProductKODA226:
    case ProductKODA238:
    case ProductKODA253:
    case ProductKODA268:
        return true;
    default:
        return false;
    }
}

bool agrees(const char* question)
{
    std::printf("%s [y/n] ", question);
    std::fflush(stdout);
    char answer[16] = "";
    return std::fgets(answer, sizeof answer, stdin) && answer[0] == 'y';
}

bool run(DaqCtrlBaseImpl* control, CaliSectionImpl* section)
{
    std::printf("\n%ls\n%ls\n", TCaliSection_getDescription(section), TCaliSection_getInstruction(section));
    if (!agrees("Start?")) {
        return false;
    }
    check(TCaliSection_Prepare(section), "Preparing");
    check(TCaliSection_BatchStart(section), "Starting");
    if (measuresAtTheEnd(control)) {
        std::this_thread::sleep_for(std::chrono::seconds(1)); // for the input to settle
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
    std::printf("A calibration moves the outputs: disconnect what they control.\n");
    CaliSolutionImpl* calibrated = nullptr;
    for (CaliSolutionImpl* solution : itemsOf<CaliSolutionImpl>(TCalibrationCtrl_getSolutions(control))) {
        std::printf("\n%ls\n%ls\n", TCaliSolution_getDescription(solution),
                    TCaliSolution_getInstruction(solution));
        for (CaliSectionImpl* section : itemsOf<CaliSectionImpl>(TCaliSolution_getSections(solution))) {
            if (!std::wcsstr(TCaliSection_getTypeName(section), L".Batch")) {
                continue; // it needs a meter and a hand
            }
            if (!run(control, section)) {
                std::printf("Nothing is saved.\n");
                TDaqCtrlBase_Dispose(control);
                return 1;
            }
            calibrated = solution;
        }
    }
    if (!calibrated) {
        std::printf("This device is calibrated by hand.\n");
    } else if (agrees("Save the codes in the device?")) {
        check(TCaliSolution_AdjCodesSave(calibrated), "Saving the codes");
        std::printf("The codes are saved.\n");
    }
    TDaqCtrlBase_Dispose(control);
}

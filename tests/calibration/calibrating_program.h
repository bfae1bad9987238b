// A program that calibrates a simulated device, and checks it with known voltages, through the public
// functions.
#ifndef CALIBRATING_PROGRAM_H
#define CALIBRATING_PROGRAM_H

#include <functional>
#include <map>
#include <string>

#include <gtest/gtest.h>

#include "sim/kernel.h"
#include "sim/modules/calibration.h"

using sim::ConverterError;

class CalibratingProgram {
public:
    explicit CalibratingProgram(uint32_t product);
    ~CalibratingProgram();

    sim::Card& card() { return m_card; }
    sim::Calibration& hardware() { return *m_card.module<sim::Calibration>(); }

    // Both do as the texts say, and expect every subject to succeed.
    void runAutomaticSections();
    void adjustByHand();
    void loadCodes();

    // How far off the first and the last channel are in each voltage range, as a part of its span. The range
    // that the program has been using comes first, as it stands.
    std::map<std::string, double> deviations();

private:
    DaqCtrlBaseImpl* open(ControlKindBit kind) const;
    std::vector<CaliSectionImpl*> sections(bool automatic) const;
    void run(CaliSectionImpl* section);
    void applySignal(CaliSectionImpl* section);
    void adjust(CaliSectionImpl* section, CaliSubjectImpl* subject);
    std::function<double()> connectMeter(CaliSectionImpl* section, CaliSubjectImpl* subject);

    double inputDeviation(int32_t channel, ValueRange range);
    double outputDeviation(int32_t channel, ValueRange range);

    sim::Kernel m_kernel;
    sim::Card& m_card;
    DaqCtrlBaseImpl* const m_calibration;
    DaqCtrlBaseImpl* const m_inputs; // null where the device has none
    DaqCtrlBaseImpl* const m_outputs;
};

#endif

// The calibration of the KODA-268. Its codes are for an excitation, whatever the range, and stand in
// registers of the controller; the plug-in keeps the block's copy of them up to date.
//
// No command is known that lets this module make a code. A run sets the channel up and lets it convert, and
// then counts as failed.
#ifndef KODA_BRIDGE_CALIBRATION_H
#define KODA_BRIDGE_CALIBRATION_H

#include "drivers/zelkoda/calibration/input_calibration.h"

class BridgeCalibration : public InputCalibration {
public:
    explicit BridgeCalibration(DeviceModule& device)
        : InputCalibration(device, bridgeTree())
    {
    }

protected:
    ErrorCode readAllCodes() override;
    ErrorCode setUp(const CaliPlace& place) override;
    bool keepConverting(uint32_t channel) override;
    bool makeCode(const CaliSubject&, CaliCodes&) override { return false; }
    ErrorCode cleanUp(CaliWork ended) override;

private:
    ErrorCode selectExcitation(uint32_t half);

    std::optional<ControlTransfer> m_configuration; // the program's, while the module has ours
    bool m_codesChanged = false;                    // in the block, since the maps were built
};

#endif

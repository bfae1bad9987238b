// The calibration of the KODA-268. Its codes are for an excitation, whatever the range, and stand in
// registers of the controller; the plug-in keeps the block's copy of them up to date.
//
// Its firmware makes no codes. A code is what the channel reads of the user's signal in its widest range.
#ifndef KODA_BRIDGE_CALIBRATION_H
#define KODA_BRIDGE_CALIBRATION_H

#include "drivers/zelkoda/calibration/input_calibration.h"

class BridgeCalibration : public InputCalibration {
public:
    explicit BridgeCalibration(DeviceModule& device);

protected:
    // The excitation and the range are those of all channels.
    CalibrationClaim::Channels channelsTaken(const CaliSubject&, CaliWork) const override
    {
        return {.inputs = (1u << m_channels) - 1};
    }
    ErrorCode select(const CaliSubject& subject) override;
    ErrorCode readAllCodes() override;
    ErrorCode setUp(const CaliPlace& place) override;
    bool keepConverting(uint32_t channel) override;
    bool makeCode(const CaliSubject& subject, CaliCodes& codes) override;
    ErrorCode cleanUp(CaliWork ended) override;

private:
    ErrorCode selectExcitation(uint32_t half);
    void keepInBlock(const CaliPlace& place, uint32_t code);

    std::optional<ControlTransfer> m_configuration; // the program's, while the module has ours
    bool m_codesChanged = false;                    // in the block, since the maps were built
};

#endif

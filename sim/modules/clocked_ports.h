// Clocked input and output of a card's digital ports. A family lists them behind its `DigitalLines`, the
// input first.
#ifndef ZELK_SIM_CLOCKED_PORTS_H
#define ZELK_SIM_CLOCKED_PORTS_H

#include "sim/modules/clocked_input.h"
#include "sim/modules/clocked_output.h"
#include "sim/modules/digital_lines.h"

namespace sim {

constexpr InputKind kDigitalAcquisition = {IOCTL_FDI_SET_PARAM,  IOCTL_FDI_SET_BUFFER,
                                           IOCTL_FDI_EXEC,       EvtBufferedDiDataReady,
                                           EvtBufferedDiOverrun, EvtBufferedDiStopped};

class ZEL_EXPORT ClockedPortOutput : public ClockedOutput {
public:
    ClockedPortOutput(Card& card, const ClockedOutputModel& model);

    // Hears of each port that was set.
    std::function<void(uint32_t port)> onOutput;

private:
    void powerUp() override;
    void setPort(uint32_t channel, uint8_t levels);

    Card& m_card;
    const ClockedOutputModel& m_model;
    DigitalLines& m_lines;
};

class ZEL_EXPORT ClockedPortInput : public ClockedInput {
public:
    ClockedPortInput(Card& card, const ClockedInputModel& model);

private:
    void joinBench() override;
    uint8_t sample(uint32_t port, double seconds) const;

    Card& m_card;
    const DigitalLines& m_lines;
    ClockedPortOutput* m_wiredOutput = nullptr;
};

} // namespace sim

#endif

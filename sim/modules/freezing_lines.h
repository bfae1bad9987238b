// Digital lines whose outputs a signal from outside can freeze: while it lasts, they keep their levels
// whatever a driver writes.
#ifndef ZELK_SIM_FREEZING_LINES_H
#define ZELK_SIM_FREEZING_LINES_H

#include "sim/modules/digital_lines.h"

namespace sim {

class ZEL_EXPORT FreezingLines : public DigitalLines {
public:
    // `enabledAt` is the word of the block that tells whether the signal counts.
    FreezingLines(Card& card, const DigitalLinesModel& model, uint32_t enabledAt);

    void setFreezeSignal(bool active);

private:
    size_t argumentSize(uint32_t request, uintptr_t argument) const override;
    int serve(const Request& request) override;
    uint8_t driven(uint32_t port, uint8_t latch) const override { return isFrozen() ? m_held[port] : latch; }

    bool isFrozen() const;
    void holdOutputs();

    const uint32_t m_enabledAt;
    bool m_signal = false;
    Ports m_held = {};
};

} // namespace sim

#endif

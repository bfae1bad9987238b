// The counter that one build of the KX-970 has: it counts, or makes pulses in steps of 4 ns.
#ifndef KX970_COUNTERS_H
#define KX970_COUNTERS_H

#include "drivers/common/counter/counter_module.h"

// The block holds a code that is 2 higher than the one sent.
constexpr Conversion kPulseTime = {
    .lowest = {4e-9, 0},
    .highest = {0.001048572, 0x3FFFE},
    .toCode = [](double seconds) { return seconds / 1e-9 * 0.25 + 0.5 - 1; },
    .toValue = [](double word) { return (4 * uint32_t(word) - 4) * 1e-9; },
};

// clang-format off
constexpr CounterSetting kCounterSettings[] = {
    {CFG_PoHiPeriodOfCounters, 0x2C02DC, kPulseTime},
    {CFG_PoLoPeriodOfCounters, 0x2C02E0, kPulseTime},
};
// clang-format on

constexpr CounterSpec kCounters = {
    .counters = 1,
    .functions = functions(CapPlainCounter, CapPwModulator),
    .valueRegister = 0x198,
    .settings = kCounterSettings,
};

class Kx970Counter : public CounterModule {
public:
    using CounterModule::CounterModule;

    ErrorCode CtRead(uint32_t first, uint32_t count, uint32_t* values, uint32_t* secondWords) override
    {
        constexpr uint32_t kSecondRegister = 0x19C;
        const std::lock_guard hold(m_kernel);
        const ErrorCode result = CounterModule::CtRead(first, count, values, secondWords);
        if (!ZelFailed(result) && count != 0) {
            *secondWords = registerOf(0, kSecondRegister);
        }
        return result;
    }

    ErrorCode reset() override
    {
        constexpr uint32_t kCountersToReset = 0xBC; // in the block
        if (!m_kernel.writable()) {
            return ErrorPrivilegeNotHeld;
        }
        CtReset(0, m_kernel.read<uint32_t>(kCountersToReset));
        return Success;
    }
};

#endif

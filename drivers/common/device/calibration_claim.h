// What a calibration keeps from programs while it has switched the converters to its own sources and ranges.
// The analog modules answer `ErrorFuncBusy` then. A device has one claim, for all that have it open: who only
// reads would take the calibration's source for the signal.
#ifndef CALIBRATION_CLAIM_H
#define CALIBRATION_CLAIM_H

#include <atomic>
#include <thread>

#include "drivers/common/device/per_device.h"

class CalibrationClaim : public PerDevice<CalibrationClaim> {
public:
    // A bit for each channel whose samples would be wrong. Who has all of them has the settings, too.
    struct Channels {
        uint32_t inputs = 0;
        uint32_t outputs = 0;

        bool operator==(const Channels&) const = default;
    };
    static constexpr Channels kAll = {~0u, ~0u};

    // Clocked work is barred with any channels, and with none: the end of a calibration would break it off.
    void take(const Channels& channels)
    {
        m_isTaken = true;
        m_inputs = channels.inputs;
        m_outputs = channels.outputs;
    }
    void release()
    {
        take({});
        m_isTaken = false;
    }

    // The calibration's own thread may use what is barred.
    class Admission {
    public:
        explicit Admission(CalibrationClaim& claim)
            : m_claim(claim)
            , m_before(claim.m_admitted.exchange(std::this_thread::get_id()))
        {
        }
        Admission(const Admission&) = delete;
        Admission& operator=(const Admission&) = delete;
        ~Admission() { m_claim.m_admitted = m_before; }

    private:
        CalibrationClaim& m_claim;
        const std::thread::id m_before;
    };

    bool barsClockedWork() const { return m_isTaken; }
    Channels barred() const
    {
        return m_admitted == std::this_thread::get_id() ? Channels() : Channels{m_inputs, m_outputs};
    }
    bool barsUse() const { return barred() == kAll; }

private:
    std::atomic<bool> m_isTaken = false;
    std::atomic<uint32_t> m_inputs = 0;
    std::atomic<uint32_t> m_outputs = 0;
    std::atomic<std::thread::id> m_admitted = {};
};

#endif

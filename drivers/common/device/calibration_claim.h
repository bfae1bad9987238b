// What a calibration keeps from programs while it has switched the converters to its own sources and ranges.
// The analog modules answer `ErrorFuncBusy` then. A device has one claim, for all that have it open: who only
// reads would take the calibration's source for the signal.
#ifndef CALIBRATION_CLAIM_H
#define CALIBRATION_CLAIM_H

#include <atomic>
#include <memory>
#include <thread>

class CalibrationClaim {
public:
    enum Scope {
        Nothing,
        ClockedWork, // whose data would be wrong, and which the end of the calibration would break off
        Everything,  // also samples and settings, which would spoil what a worker measures
    };

    // It lives as long as who has the device open, also while the process ends.
    static std::shared_ptr<CalibrationClaim> of(int32_t deviceNumber);

    // Admits nobody. The answer is what it was before.
    Scope set(Scope scope)
    {
        m_admitted = std::thread::id();
        return m_scope.exchange(scope);
    }
    void admitThisThread() { m_admitted = std::this_thread::get_id(); }

    bool barsClockedWork() const { return m_scope != Nothing; }
    bool barsUse() const { return m_scope == Everything && std::this_thread::get_id() != m_admitted; }

private:
    std::atomic<Scope> m_scope = Nothing;
    std::atomic<std::thread::id> m_admitted = {};
};

#endif

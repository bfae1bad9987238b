// What a calibration keeps from programs while it has switched the converters to its own sources and ranges.
// The analog modules answer `ErrorFuncBusy` then. It is used with the device locked.
#ifndef CALIBRATION_CLAIM_H
#define CALIBRATION_CLAIM_H

#include <thread>

class CalibrationClaim {
public:
    enum Scope {
        Nothing,
        ClockedWork, // whose data would be wrong, and which the end of the calibration would break off
        Everything,  // also samples and settings, which would spoil what a worker measures
    };

    void set(Scope scope)
    {
        m_scope = scope;
        m_worker = {};
    }
    void admitThisThread() { m_worker = std::this_thread::get_id(); }

    bool barsClockedWork() const { return m_scope != Nothing; }
    bool barsUse() const { return m_scope == Everything && std::this_thread::get_id() != m_worker; }

private:
    Scope m_scope = Nothing;
    std::thread::id m_worker;
};

#endif

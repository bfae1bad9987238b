// The worker of a calibration module: automatic runs, and the means by which drivers measure and search.
#include <algorithm>
#include <utility>

#include "drivers/common/calibration/cali_module.h"
#include "user/platform.h"

namespace {

// Only a worker's procedure can be stopped: what puts the device in order again goes to its end.
thread_local bool stoppable = false;

} // namespace

ErrorCode CaliModule::section_BatchStart(ObjectId id)
{
    const CaliSection* section = m_tree.section(id);
    if (!section || !section->type.automatic) {
        return refuse(id, CaliWork::Run);
    }
    if (!m_kernel.writable()) {
        return ErrorPrivilegeNotHeld;
    }
    const std::lock_guard turn(m_turn);
    if (isRunning(*section)) { // its state is that of the run, which a program may be following
        return ErrorFuncBusy;
    }
    const ErrorCode result = isFree() ? beginRun(*section) : ErrorFuncBusy;
    if (result != Success) {
        showSection(*section, CaliStateFailed);
    }
    return result;
}

bool CaliModule::isRunning(const CaliSection& section) const
{
    const std::lock_guard hold(m_stateLock);
    return m_work == CaliWork::Run && m_run.section == &section;
}

ErrorCode CaliModule::beginRun(const CaliSection& section)
{
    const std::lock_guard hold(m_kernel);
    if (clockedWorkRuns(section)) {
        return ErrorFuncBusy;
    }
    if (ErrorCode result = prepareRun(section)) {
        putInOrder(CaliWork::Run);
        return result;
    }
    m_kernel.claim().set(runWaitsForUser() ? CalibrationClaim::ClockedWork : CalibrationClaim::Everything);
    {
        const std::lock_guard holdStates(m_stateLock);
        m_work = CaliWork::Run;
        m_run = {.section = &section};
        showSection(section, CaliStateRunning);
        show(section.subjects[0].id, CaliStateRunning, {.count = section.subjects[0].codeCount()});
    }
    return startWorker([this, &section] {
        {
            const std::lock_guard holdOnWorker(m_kernel);
            m_kernel.claim().admitThisThread();
        }
        run(section);
    });
}

void CaliModule::showSection(const CaliSection& section, CaliState state)
{
    if (m_tree.sectionCodes != 0) {
        show(section.id, state, {.count = m_tree.sectionCodes});
    }
}

// An adjustment is finished by whoever stops its worker.
ErrorCode CaliModule::startWorker(std::function<void()> procedure)
{
    const bool started = m_worker.start([this, procedure = std::move(procedure)] {
        stoppable = true;
        try {
            procedure();
        } catch (const std::bad_alloc&) { // what it has not finished counts as failed
        }
        stoppable = false;
        if (work() == CaliWork::Run || !m_worker.stopping()) {
            finish(CaliStateFailed);
        }
    });
    if (!started) {
        finish(CaliStateFailed);
    }
    return started ? Success : ErrorMemoryNotEnough;
}

void CaliModule::keepWatching(const CaliSubject& subject)
{
    while (!stopping()) {
        const std::optional<double> value = watch(subject);
        if (!value) {
            return;
        }
        const std::lock_guard hold(m_stateLock);
        m_records[subject.id].codes.value = *value;
    }
}

// ---------------------------------------------------------------------------------------------
// The steps of a run

void CaliModule::run(const CaliSection& section)
{
    for (const CaliSubject& subject : section.subjects) {
        if (!runStep(subject)) {
            return;
        }
    }
}

bool CaliModule::runStep(const CaliSubject& subject)
{
    return runStep(subject, [&](CaliCodes& codes) { return calibrate(subject, codes); });
}

bool CaliModule::runStep(const CaliSubject& subject, const std::function<bool(CaliCodes&)>& step)
{
    CaliCodes codes = {.count = subject.codeCount()};
    {
        const std::lock_guard hold(m_stateLock);
        publishResult();
        show(subject.id, CaliStateRunning, codes);
    }
    const bool succeeded = !stopping() && step(codes);
    if (!succeeded) {
        stepFailed(subject, codes);
        takeBackTrials();
    }
    keepTrims();
    m_run.failed = m_run.failed || !succeeded;
    m_run.last = &subject;
    m_run.result = {succeeded ? CaliStateSucceeded : CaliStateFailed, codes};
    return succeeded;
}

void CaliModule::publishResult()
{
    if (const CaliSubject* last = std::exchange(m_run.last, nullptr)) {
        m_records[last->id] = m_run.result;
    }
}

// A section that shares its id with a subject shows that one's result.
void CaliModule::publishEnd(bool inForce)
{
    const bool succeeded = inForce && m_run.last && !m_run.failed;
    if (!inForce) {
        m_run.result.state = CaliStateFailed;
    }
    publishResult();
    if (m_tree.sectionCodes != 0 && !m_tree.subject(m_run.section->id)) {
        show(m_run.section->id, succeeded ? CaliStateSucceeded : CaliStateFailed, {});
    }
}

bool CaliModule::tryTrim(uint32_t number, uint32_t code)
{
    if (!m_formerCodes.contains(number)) {
        uint32_t former = 0;
        if (readTrim(number, former) != Success) {
            return false;
        }
        m_formerCodes[number] = former;
    }
    return writeTrim(number, code) == Success;
}

std::optional<uint32_t> CaliModule::formerCode(uint32_t number) const
{
    const auto found = m_formerCodes.find(number);
    return found != m_formerCodes.end() ? std::optional(found->second) : std::nullopt;
}

// A device that has not taken one of them is not waited for again.
bool CaliModule::takeBackTrials()
{
    const bool onWorker = std::exchange(stoppable, false);
    const bool taken = std::ranges::all_of(std::exchange(m_formerCodes, {}), [this](const auto& trial) {
        return writeTrim(trial.first, trial.second) == Success;
    });
    stoppable = onWorker;
    return taken;
}

// ---------------------------------------------------------------------------------------------
// Waiting, measuring and searching

bool CaliModule::stopping() const
{
    return stoppable && m_worker.stopping();
}

bool CaliModule::pause(uint32_t milliseconds) const
{
    if (stoppable) {
        return m_worker.pause(milliseconds);
    }
    if (milliseconds != 0) {
        zelPlatform.pause(milliseconds * 1000);
    }
    return true;
}

ErrorCode CaliModule::waitUntil(const std::function<bool()>& ready, Patience patience) const
{
    for (uint32_t look = 1; !ready(); look++) {
        if (look >= patience.looks || !pause(patience.milliseconds)) {
            return ErrorFuncBusy;
        }
    }
    return Success;
}

std::optional<double> CaliModule::mean(uint32_t count, const Measure& sample) const
{
    double sum = 0;
    for (uint32_t i = 0; i < count; i++) {
        const std::optional<double> value = stopping() ? std::nullopt : sample();
        if (!value) {
            return std::nullopt;
        }
        sum += *value;
    }
    return sum / count;
}

std::optional<double> CaliModule::settledMean(uint32_t dropped, uint32_t count, const Measure& sample) const
{
    return mean(dropped, sample) ? mean(count, sample) : std::nullopt;
}

bool CaliModule::search(uint32_t& code, CodeLimits limits, uint32_t moves, CaliWindow window,
                        const Measure& measure)
{
    for (uint32_t moved = 0;; moved++) {
        const std::optional<double> value = measure();
        if (!value) {
            return false;
        }
        if (*value >= window.low && *value <= window.high) {
            return true;
        }
        const bool raise = *value < window.low;
        if (moved == moves || code == (raise ? limits.high : limits.low)) {
            return false;
        }
        code = raise ? code + 1 : code - 1;
    }
}

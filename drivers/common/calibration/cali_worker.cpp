// The worker of a calibration module: automatic runs, and the means by which drivers measure and search.
#include <math.h>

#include <algorithm>
#include <utility>

#include "drivers/common/calibration/cali_module.h"

namespace {

// How far a converter may read beyond its end, for which no code makes up.
constexpr double kLargestExcess = 0.02;

constexpr uint32_t kMostRounds = 10; // of a search for several codes

const VRG_INFO* nextWider(const VRG_INFO& range, std::span<const VRG_INFO> ranges)
{
    const VRG_INFO* next = nullptr;
    for (const VRG_INFO& each : ranges) {
        if (each.RangeHigh > range.RangeHigh && (!next || each.RangeHigh < next->RangeHigh)) {
            next = &each;
        }
    }
    return next;
}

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
    return m_run.section == &section;
}

ErrorCode CaliModule::beginRun(const CaliSection& section)
{
    const std::lock_guard hold(m_kernel);
    const CaliSubject& first = section.subjects[0];
    if (ErrorCode result = setDeviceUp(first, CaliWork::Run, [&] { return prepareRun(section); })) {
        return result;
    }
    {
        const std::lock_guard holdStates(m_stateLock);
        const CaliCodes codes = codesAtStart(first);
        m_run = {.section = &section};
        showSection(section, CaliStateRunning);
        show(first.id, CaliStateRunning, codes);
    }
    return startWorker([this, &section] {
        const CalibrationClaim::Admission admission(m_kernel.claim());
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
        try {
            procedure();
        } catch (const std::bad_alloc&) { // what it has not finished counts as failed
        }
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

CaliCodes CaliModule::codesAtStart(const CaliSubject& subject) const
{
    const CaliCodes none = {.count = subject.codeCount()};
    return m_tree.runsShowOldCodes ? shown(subject.id).value_or(none) : none;
}

// What an earlier step still owes is settled first.
bool CaliModule::runStep(const CaliSubject& subject, const std::function<bool(CaliCodes&)>& step)
{
    CaliCodes codes = codesAtStart(subject);
    {
        const std::lock_guard hold(m_stateLock);
        publishResult();
        show(subject.id, CaliStateRunning, codes);
    }
    const bool succeeded = takeBackTrials() && step(codes);
    if (succeeded) {
        const std::lock_guard hold(m_kernel);
        m_trials.clear();
    } else {
        showFormerCodes(subject, codes);
    }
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

// ---------------------------------------------------------------------------------------------
// Codes on trial

bool CaliModule::holds(uint32_t number, uint32_t code)
{
    uint32_t held = 0;
    return readTrim(number, held) == Success && held == code;
}

bool CaliModule::tryTrim(const CaliSubject& subject, uint32_t number, uint32_t code)
{
    const std::lock_guard hold(m_kernel);
    const bool isOnTrial = std::ranges::any_of(m_trials, [&](const Trial& trial) {
        return trial.number == number && trial.subject.place.range == subject.place.range;
    });
    if (!isOnTrial) {
        uint32_t former = 0;
        if (readTrim(number, former) != Success) {
            return false;
        }
        m_trials.push_back({subject, number, former});
    }
    return writeTrim(number, code) == Success;
}

bool CaliModule::setTrim(const CaliSubject& subject, uint32_t number, uint32_t code)
{
    const std::lock_guard hold(m_kernel);
    return tryTrim(subject, number, code) && holds(number, code);
}

void CaliModule::expectCode(const CaliSubject& subject, uint32_t number)
{
    const std::lock_guard hold(m_kernel);
    m_trials.push_back({subject, number, std::nullopt});
}

std::optional<uint32_t> CaliModule::formerCode(uint32_t number) const
{
    const std::lock_guard hold(m_kernel);
    const auto found = std::ranges::find(m_trials, number, &Trial::number);
    return found != m_trials.end() ? found->former : std::nullopt;
}

bool CaliModule::takeBack(const Trial& trial)
{
    return trial.former && select(trial.subject) == Success &&
           writeTrim(trial.number, *trial.former) == Success && holds(trial.number, *trial.former);
}

bool CaliModule::takeBack(uint32_t number)
{
    const std::lock_guard hold(m_kernel);
    const auto found = std::ranges::find(m_trials.rbegin(), m_trials.rend(), number, &Trial::number);
    if (found == m_trials.rend()) {
        return true;
    }
    if (!takeBack(*found)) {
        return false;
    }
    m_trials.erase(std::next(found).base());
    return true;
}

// A device that has not taken one of them is not waited for again.
bool CaliModule::takeBackTrials()
{
    const std::lock_guard hold(m_kernel);
    while (!m_trials.empty() && takeBack(m_trials.back())) {
        m_trials.pop_back();
    }
    return m_trials.empty();
}

// A device that stays busy is not asked.
void CaliModule::showFormerCodes(const CaliSubject& subject, CaliCodes& codes)
{
    const std::lock_guard hold(m_kernel);
    const bool answers = takeBackTrials() && select(subject) == Success;
    for (size_t i = 0; i < subject.trims.size(); i++) {
        const uint32_t number = subject.trims[i];
        uint32_t& code = codes.codes[i];
        if (const std::optional<uint32_t> owed = formerCode(number)) {
            code = *owed;
        } else if (!answers || readTrim(number, code) != Success) {
            code = kUnreadCode;
        }
    }
}

// ---------------------------------------------------------------------------------------------
// Measuring and searching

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

SearchEnd CaliModule::search(uint32_t& code, CodeLimits limits, uint32_t moves, CaliWindow window,
                             const Measure& measure)
{
    for (uint32_t moved = 0;; moved++) {
        const std::optional<double> value = measure();
        if (!value) {
            return SearchEnd::BrokenOff;
        }
        if (*value >= window.low && *value <= window.high) {
            return SearchEnd::Found;
        }
        const bool raise = *value < window.low;
        if (moved == moves || code == (raise ? limits.high : limits.low)) {
            return SearchEnd::NoCodeIsRight;
        }
        code = raise ? code + 1 : code - 1;
    }
}

bool CaliModule::findCodes(const CaliSubject& subject, const std::vector<TrimGoal>& goals, CaliCodes& codes)
{
    for (uint32_t round = 0; round < kMostRounds; round++) {
        bool upset = false;
        for (size_t i = 0; i < goals.size(); i++) {
            const TrimGoal& goal = goals[i];
            uint32_t& code = codes.codes[i];
            const auto tryCode = [&] {
                const std::optional<double> value =
                    tryTrim(subject, goal.trim, code) ? goal.measure() : std::nullopt;
                codes.value = value.value_or(0);
                return value;
            };
            if (readTrim(goal.trim, code) != Success) {
                return false;
            }
            const uint32_t before = code;
            if (search(code, kByteCodes, kByteCodes.high, goal.window, tryCode) != SearchEnd::Found) {
                return false;
            }
            upset = upset || (i != 0 && code != before);
        }
        if (!upset) {
            return true;
        }
    }
    return false;
}

std::optional<uint32_t> CaliModule::codeOf(KnownSignal signal, const ReadIn& readIn)
{
    const VRG_INFO& range = *signal.range;
    const double ideal =
        signal.highestCode * (signal.value - range.RangeLow) / (range.RangeHigh - range.RangeLow);
    const std::optional<uint32_t> code = readIn(range);
    const bool isAtEnd = code == 0u || code == signal.highestCode;
    if (isAtEnd) {
        signal.largestError = kLargestExcess;
    }
    if (!code || fabs(*code - ideal) > signal.highestCode * signal.largestError) {
        return std::nullopt;
    }
    signal.range = isAtEnd ? nextWider(range, signal.ranges) : nullptr;
    return !signal.range || codeOf(signal, readIn) ? code : std::nullopt;
}

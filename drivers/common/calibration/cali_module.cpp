// States, adjustment by hand, storage, and how any piece of work ends.
#include "drivers/common/calibration/cali_module.h"

#include <utility>

#include "drivers/common/device/device_module.h"

namespace {

// What a subject shows when its codes cannot be read now.
CaliCodes unread(const CaliSubject& subject)
{
    return {.value = subject.value == RestingValue::Zero ? 0 : kNoValue};
}

} // namespace

CaliModule::CaliModule(DeviceModule& device, CaliTree tree)
    : ModulePart(device)
    , m_tree(std::move(tree))
    , m_inputs(device.find<AiModule>())
    , m_outputs(device.find<AoModule>())
{
}

// ---------------------------------------------------------------------------------------------
// States

CaliWork CaliModule::work() const
{
    const std::lock_guard hold(m_stateLock);
    return m_adjusted ? CaliWork::Adjustment : m_run.section ? CaliWork::Run : CaliWork::None;
}

const CaliSubject* CaliModule::adjusted() const
{
    const std::lock_guard hold(m_stateLock);
    return m_adjusted;
}

std::optional<CaliCodes> CaliModule::shown(ObjectId id) const
{
    const std::lock_guard hold(m_stateLock);
    const auto record = m_records.find(id);
    return record != m_records.end() ? std::optional(record->second.codes) : std::nullopt;
}

CaliState CaliModule::stateOf(ObjectId id) const
{
    const std::lock_guard hold(m_stateLock);
    const auto record = m_records.find(id);
    return record != m_records.end() ? record->second.state : CaliStateIdle;
}

void CaliModule::show(ObjectId id, CaliState state, const CaliCodes& codes)
{
    const std::lock_guard hold(m_stateLock);
    m_records[id] = {state, codes};
}

uint32_t CaliModule::subject_AdjCodeGetCurrentState(ObjectId id, double* value, uint32_t* count,
                                                    uint32_t* codes)
{
    std::optional<Record> record = report(id);
    if (!record) {
        const CaliSubject* subject = m_tree.subject(id);
        record = Record{CaliStateIdle, subject ? look(*subject) : CaliCodes()};
    }
    if (value) {
        *value = record->codes.value;
    }
    if (count) {
        *count = record->codes.count;
    }
    if (codes) {
        std::copy_n(record->codes.codes.begin(), record->codes.count, codes);
    }
    return record->state;
}

// A result is reported once.
std::optional<CaliModule::Record> CaliModule::report(ObjectId id)
{
    const std::lock_guard hold(m_stateLock);
    const auto found = m_records.find(id);
    if (found == m_records.end()) {
        return std::nullopt;
    }
    const Record record = found->second;
    if (record.state != CaliStateRunning) {
        found->second.state = CaliStateIdle;
    }
    return record;
}

// Reading codes switches sources and ranges, which must disturb nobody. Those who have the device open for
// reading don't wait for its lock, and would take the source for the signal.
CaliCodes CaliModule::look(const CaliSubject& subject)
{
    if (work() != CaliWork::None) { // without waiting for a worker's transaction
        return unread(subject);
    }
    const std::lock_guard hold(m_kernel);
    if (work() != CaliWork::None || !m_kernel.writable() || clockedWorkRuns(*m_tree.sectionOf(subject.id)) ||
        finishOrder() != Success) {
        return unread(subject);
    }
    CaliCodes codes = unread(subject);
    codes.count = subject.codeCount();
    codes.codes.fill(kUnreadCode);
    rest(m_tree.pauseBeforeLook);
    m_kernel.claim().take(CalibrationClaim::kAll);
    const CalibrationClaim::Admission admission(m_kernel.claim());
    const ErrorCode selected = select(subject);
    const ErrorCode result = selected ? selected : readCodes(subject, codes);
    putInOrder(CaliWork::Look);
    if (result == Success) {
        CaliCodes kept = codes;
        if (subject.value == RestingValue::NoneAtFirst) {
            kept.value = 0;
        }
        const std::lock_guard holdStates(m_stateLock);
        m_records.insert({subject.id, {CaliStateIdle, kept}});
    }
    return codes;
}

ErrorCode CaliModule::readCodes(const CaliSubject& subject, CaliCodes& codes)
{
    for (size_t i = 0; i < subject.trims.size(); i++) {
        if (ErrorCode result = readTrim(subject.trims[i], codes.codes[i])) {
            return result;
        }
    }
    if (subject.value == RestingValue::Code) {
        codes.value = codes.codes[0];
    }
    return Success;
}

bool CaliModule::anyClockedWorkRuns() const
{
    return (m_inputs && m_inputs->isRunning()) || (m_outputs && m_outputs->isRunning());
}

// ---------------------------------------------------------------------------------------------
// Adjustment by hand

const CaliSubject* CaliModule::manualSubject(ObjectId id) const
{
    const CaliSection* section = m_tree.sectionOf(id);
    return section && !section->type.automatic ? m_tree.subject(id) : nullptr;
}

ErrorCode CaliModule::subject_ManualAdjStart(ObjectId id)
{
    const CaliSubject* subject = manualSubject(id);
    if (!subject) {
        return refuse(id, CaliWork::Adjustment);
    }
    if (!m_kernel.writable()) {
        return ErrorPrivilegeNotHeld;
    }
    const std::lock_guard turn(m_turn);
    if (!isFree()) {
        return ErrorFuncBusy;
    }
    const std::lock_guard hold(m_kernel);
    CaliCodes codes = shown(id).value_or(unread(*subject));
    const auto start = [&] { return startAdjustment(*subject, codes); };
    if (ErrorCode result = setDeviceUp(*subject, CaliWork::Adjustment, start)) {
        return result;
    }
    {
        const std::lock_guard holdStates(m_stateLock);
        m_adjusted = subject;
        show(id, CaliStateRunning, codes);
    }
    return isWatched(*subject) ? startWorker([this, subject] { keepWatching(*subject); }) : Success;
}

ErrorCode CaliModule::setDeviceUp(const CaliSubject& first, CaliWork work,
                                  const std::function<ErrorCode()>& start)
{
    if (clockedWorkRuns(*m_tree.sectionOf(first.id))) {
        return ErrorFuncBusy;
    }
    if (ErrorCode result = finishOrder()) {
        return result;
    }
    m_kernel.claim().take(channelsTaken(first, work));
    const CalibrationClaim::Admission admission(m_kernel.claim());
    const ErrorCode result = start();
    if (result != Success) {
        putInOrder(work);
    }
    return result;
}

CalibrationClaim::Channels CaliModule::channelsTaken(const CaliSubject& subject, CaliWork work) const
{
    if (work == CaliWork::Run) {
        return CalibrationClaim::kAll;
    }
    return {.outputs = subject.place.range ? 1u << subject.place.channel : 0};
}

ErrorCode CaliModule::startAdjustment(const CaliSubject& subject, CaliCodes& codes)
{
    const ErrorCode result = select(subject);
    return result ? result : readCodes(subject, codes);
}

ErrorCode CaliModule::subject_ManualAdjSetCode(ObjectId id, uint32_t count, uint32_t* codes)
{
    const CaliSubject* subject = manualSubject(id);
    if (!subject) {
        return refuse(id, CaliWork::Adjustment);
    }
    if (count == 0 && m_tree.noCodes != Success) {
        return m_tree.noCodes;
    }
    if (!codes) {
        return ErrorBufferIsNull;
    }
    const uint32_t code = codes[0];
    if (code < subject->limits->low || code > subject->limits->high) {
        return ErrorParamOutOfRange;
    }
    if (!m_kernel.writable()) {
        return ErrorPrivilegeNotHeld;
    }
    if (work() == CaliWork::Run) { // without waiting for the worker's transaction
        return ErrorFuncNotInited;
    }
    const std::lock_guard hold(m_kernel);
    if (adjusted() != subject) {
        return ErrorFuncNotInited;
    }
    CaliCodes set = {.codes = {code}, .value = subject->value == RestingValue::None ? kNoValue : 0};
    const ErrorCode result = adjust(*subject, set);
    if (result == ErrorFuncNotInited) { // nothing was tried
        return result;
    }
    const std::lock_guard holdStates(m_stateLock);
    if (isWatched(*subject)) {
        set.value = m_records[id].codes.value;
    }
    show(id, result ? CaliStateFailed : CaliStateRunning, set);
    return result;
}

ErrorCode CaliModule::subject_ManualAdjStop(ObjectId id)
{
    const CaliSubject* subject = manualSubject(id);
    if (!subject) {
        return ErrorFuncNotSpted;
    }
    const std::lock_guard turn(m_turn);
    const CaliSubject* started = adjusted();
    if (started != subject && !m_tree.stopsAnyAdjustment) {
        return ErrorFuncNotInited;
    }
    return started ? endWork(CaliStateIdle) : Success;
}

// ---------------------------------------------------------------------------------------------
// Storage

ErrorCode CaliModule::useStorage(CaliStorage command, bool wanted)
{
    if (!m_tree.goldBackup && (command == CaliStorage::LoadGold || command == CaliStorage::SaveGold)) {
        return ErrorFuncNotSpted;
    }
    if (!m_kernel.writable()) {
        return ErrorPrivilegeNotHeld;
    }
    if (work() == CaliWork::Run) { // without waiting for the worker's transaction
        return ErrorFuncBusy;
    }
    const std::lock_guard hold(m_kernel);
    const bool besideAdjustment = command == CaliStorage::Save && m_tree.savesWhileAdjusting && adjusted();
    if (work() != CaliWork::None && !besideAdjustment) {
        return ErrorFuncBusy;
    }
    if (!wanted) {
        return Success;
    }
    const bool loads = command == CaliStorage::Load || command == CaliStorage::LoadGold;
    if (loads && !canLoad()) {
        return ErrorFuncBusy;
    }
    if (!loads) {
        const ErrorCode result = finishOrder();
        return result ? result : store(command);
    }
    CalibrationClaim& claim = m_kernel.claim();
    const bool wasTaken = claim.barsClockedWork(); // by a program that could not load them before it ended
    claim.take(CalibrationClaim::kAll);
    const CalibrationClaim::Admission admission(claim);
    if (ErrorCode result = store(command)) {
        if (!wasTaken) {
            claim.release();
        }
        return result;
    }
    m_trials.clear();
    finishOrder();
    {
        const std::lock_guard holdStates(m_stateLock);
        m_records.clear();
    }
    const ErrorCode result = codesLoaded();
    if (m_disorder == CaliWork::None) {
        claim.release();
    }
    return result;
}

// ---------------------------------------------------------------------------------------------
// The end of work

// The module stays free while the caller has the turn. The last worker may still be on its way out.
bool CaliModule::isFree()
{
    if (work() != CaliWork::None) {
        return false;
    }
    m_worker.join();
    return true;
}

void CaliModule::section_BatchTerminate(ObjectId id)
{
    if (id == 0) { // the control that began the work is gone
        stopWork();
        return;
    }
    const CaliSection* section = m_tree.section(id);
    if (!section || !section->terminates) {
        return;
    }
    const std::lock_guard turn(m_turn);
    if (work() == CaliWork::Run) {
        terminateRun();
        m_worker.join();
    }
    endWork(CaliStateFailed);
}

void CaliModule::unplugged()
{
    m_worker.askToStop();
    if (adjusted()) {
        finish(CaliStateFailed);
    }
    finishOrder();
}

// The module may have come back with other codes. A result that nobody has seen yet stays.
void CaliModule::restored()
{
    const std::lock_guard holdStates(m_stateLock);
    std::erase_if(m_records, [](const auto& record) { return record.second.state == CaliStateIdle; });
}

void CaliModule::stopWork()
{
    const std::lock_guard turn(m_turn);
    endWork(CaliStateFailed);
    const std::lock_guard hold(m_kernel);
    finishOrder();
    if (!m_trials.empty()) { // the next program would save them
        useStorage(CaliStorage::Load);
    }
}

// A run finishes on its worker.
ErrorCode CaliModule::endWork(CaliState unfinished)
{
    m_worker.stop();
    return finish(unfinished);
}

// `unfinished` becomes the state of what still runs. A run has failed if its codes could not be put in force.
ErrorCode CaliModule::finish(CaliState unfinished)
{
    const std::lock_guard hold(m_kernel);
    const CaliWork ended = work();
    if (ended == CaliWork::None) {
        return Success;
    }
    const ErrorCode result = putInOrder(ended);
    const std::lock_guard holdStates(m_stateLock);
    if (ended == CaliWork::Run) {
        publishEnd(result == Success);
    }
    for (auto& [id, record] : m_records) {
        if (record.state == CaliStateRunning || (m_adjusted && id == m_adjusted->id)) {
            record.state = unfinished;
        }
    }
    m_adjusted = nullptr;
    m_run.section = nullptr;
    return result;
}

// A module that is unplugged comes back in order, with its saved codes.
ErrorCode CaliModule::putInOrder(CaliWork ended)
{
    const CalibrationClaim::Admission admission(m_kernel.claim());
    const ErrorCode ofTrims = takeBackTrials() ? Success : ErrorFuncBusy;
    ErrorCode result = cleanUp(ended);
    if (result != Success) { // one lost request shall not leave the device in calibration
        result = cleanUp(ended);
    }
    result = result ? result : ofTrims;
    if (result == Success || m_kernel.frozen()) {
        m_trials.clear();
        m_disorder = CaliWork::None;
        m_kernel.claim().release();
    } else {
        m_disorder = ended;
        m_kernel.claim().take(CalibrationClaim::kAll);
    }
    return result;
}

// Fails only while the device holds codes that it should not.
ErrorCode CaliModule::finishOrder()
{
    const ErrorCode result = m_disorder != CaliWork::None ? putInOrder(m_disorder) : Success;
    return m_trials.empty() ? Success : result;
}

ErrorCode CaliModule::reapply(DaqModule* module, std::initializer_list<PropertyId> properties)
{
    ErrorCode outcome = Success;
    for (const PropertyId id : properties) {
        uint32_t size = 0;
        if (!module || module->PropAccess(id, size, nullptr, OpGet) != Success) {
            continue; // the device does not have it
        }
        std::vector<uint8_t> value(size);
        module->PropAccess(id, size, value.data(), OpGet);
        const ErrorCode result = module->PropAccess(id, size, value.data(), 0);
        if (result == ErrorDeviceIoTimeOut) {
            outcome = result;
        }
    }
    return outcome;
}

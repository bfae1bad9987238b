// The calibration of every device: lists and texts, the states of subjects, adjustment by hand, automatic
// runs on a worker, and the storage of codes. A driver derives from it, hands it a `CaliTree`, and says in
// the hooks below how its trims are reached and how codes are found.
//
// No save stores a code that nobody wants. A run writes its codes on trial: `tryTrim` keeps the former ones,
// and a subject that fails gets them back. While a device does not take them back, nothing starts and nothing
// is saved: each attempt tries to put the device in order first. Loading the saved codes always does.
//
// The module does one thing at a time: nothing, an adjustment or a run. No hook sees an id that the tree does
// not have, a code beyond its limits or a device opened with `ModeRead`, and however a piece of work ends,
// `cleanUp` follows. Until then the analog modules keep programs off, as `CalibrationClaim` tells.
#ifndef CALI_MODULE_H
#define CALI_MODULE_H

#include <map>
#include <span>

#include "drivers/common/analog/ai_module.h"
#include "drivers/common/analog/ao_module.h"
#include "drivers/common/calibration/cali_tree.h"
#include "drivers/common/device/first_failure.h"
#include "drivers/common/device/patience.h"
#include "drivers/common/device/x_thread.h"

// What a subject shows beside its state.
struct CaliCodes {
    uint32_t count = 1;
    std::array<uint32_t, 3> codes = {};
    double value = 0;
};
constexpr uint32_t kUnreadCode = 0xFFFFFFFF;

constexpr uint32_t kReadTrim = 0x80; // added to a trim's number

// The commands that most devices take in place of a trim's number.
enum class CaliStorage : uint32_t { Load = 0x70, Save = 0x71, LoadGold = 0x72, SaveGold = 0x73 };

// A look reads the codes of a subject whose state is asked for the first time.
enum class CaliWork { None, Look, Adjustment, Run };

// The values that a search wants to measure, both ends included.
struct CaliWindow {
    double low;
    double high;

    static constexpr CaliWindow around(double target, double tolerance)
    {
        return {target - tolerance, target + tolerance};
    }
};

// How the search for a code ends: it is broken off by a stop, and by a device that does not answer.
enum class SearchEnd { Found, NoCodeIsRight, BrokenOff };

class CaliModule : public DaqCaliModule, public ModulePart {
public:
    AccessMode getMode() override { return m_kernel.mode(); }
    ErrorCode setLanguageType(int32_t language) override;

    uint32_t getSolutionList(uint32_t capacity, ObjectId* list) override;
    uint32_t solution_getTypeName(ObjectId id, uint32_t capacity, wchar_t* text) override;
    uint32_t solution_getDescription(ObjectId id, uint32_t capacity, wchar_t* text) override;
    uint32_t solution_getInstruction(ObjectId id, uint32_t capacity, wchar_t* text) override;
    uint32_t solution_getSectionList(ObjectId id, uint32_t capacity, ObjectId* list) override;
    uint32_t section_getTypeName(ObjectId id, uint32_t capacity, wchar_t* text) override;
    uint32_t section_getDescription(ObjectId id, uint32_t capacity, wchar_t* text) override;
    uint32_t section_getInstruction(ObjectId id, uint32_t capacity, wchar_t* text) override;
    uint32_t section_getSubjectList(ObjectId id, uint32_t capacity, ObjectId* list) override;
    uint32_t subject_getDescription(ObjectId id, uint32_t capacity, wchar_t* text) override;
    uint32_t subject_getInstruction(ObjectId id, uint32_t capacity, wchar_t* text) override;
    uint32_t subject_getTargetRange(ObjectId id, uint32_t capacity, wchar_t* text) override;
    void subject_AdjCodeGetRange(ObjectId id, uint32_t* low, uint32_t* high) override;

    uint32_t subject_AdjCodeGetCurrentState(ObjectId id, double* value, uint32_t* count,
                                            uint32_t* codes) override;
    ErrorCode subject_ManualAdjStart(ObjectId id) override;
    ErrorCode subject_ManualAdjSetCode(ObjectId id, uint32_t count, uint32_t* codes) override;
    ErrorCode subject_ManualAdjStop(ObjectId id) override;
    ErrorCode section_BatchStart(ObjectId id) override;
    void section_BatchTerminate(ObjectId id) override;

    ErrorCode solution_AdjCodesSave(ObjectId) override { return useStorage(CaliStorage::Save); }
    ErrorCode solution_AdjCodesLoad(ObjectId) override { return useStorage(CaliStorage::Load); }
    ErrorCode solution_AdjCodesSaveToGoldBackup(ObjectId) override
    {
        return useStorage(CaliStorage::SaveGold);
    }
    ErrorCode solution_AdjCodesLoadFromGoldBackup(ObjectId, int32_t wanted) override
    {
        return useStorage(CaliStorage::LoadGold, wanted != 0);
    }

    void unplugged() override;
    void restored() override;
    void stopWork() override;

protected:
    // The analog modules must stand before this one in the device's description.
    CaliModule(DeviceModule& device, CaliTree tree);

    // ---- Hooks that reach a trim. Each takes the device's lock for its transaction.
    virtual ErrorCode readTrim(uint32_t number, uint32_t& code) = 0;
    virtual ErrorCode writeTrim(uint32_t number, uint32_t code) = 0;
    virtual bool holds(uint32_t number, uint32_t code);

    // ---- Hooks that are called with the device locked
    virtual ErrorCode store(CaliStorage command) { return writeTrim(uint32_t(command), 0); }
    // False while saved codes could not come into force: where the ranges must be sent for that, during
    // clocked work.
    virtual bool canLoad() const { return true; }
    // The saved codes were loaded, and what the module knew of its subjects is forgotten. Puts the codes in
    // force.
    virtual ErrorCode codesLoaded() { return Success; }
    // Switches to the subject's range or source, where its trims are reached through these.
    virtual ErrorCode select(const CaliSubject&) { return Success; }
    // By default from its trims. `codes` comes with their count.
    virtual ErrorCode readCodes(const CaliSubject& subject, CaliCodes& codes);
    // By default selects the subject and reads its codes. `codes` comes with what it showed before.
    virtual ErrorCode startAdjustment(const CaliSubject& subject, CaliCodes& codes);
    // By default writes the code to its trim. `codes` comes with the code, and may get a value.
    // `ErrorFuncNotInited` when the device is no longer set up for the subject.
    virtual ErrorCode adjust(const CaliSubject& subject, CaliCodes& codes)
    {
        return writeTrim(subject.trims[0], codes.codes[0]);
    }
    virtual ErrorCode prepareRun(const CaliSection&) { return Success; }
    // Switches the calibration source off and puts the program's settings in force again.
    virtual ErrorCode cleanUp(CaliWork ended) = 0;
    virtual bool clockedWorkRuns(const CaliSection&) const { return anyClockedWorkRuns(); }

    // ---- Hooks of the worker, which does not hold the device's lock
    // By default calibrates the subjects in their order, until one fails.
    virtual void run(const CaliSection& section);
    // Finds the subject's codes and writes them. `codes` is what it shows afterwards.
    virtual bool calibrate(const CaliSubject&, CaliCodes& /*codes*/) { return false; }
    // Makes a failed subject show what its trims hold again.
    virtual void showFormerCodes(const CaliSubject& subject, CaliCodes& codes);
    // Whether the worker keeps the subject's value fresh while it is adjusted, and one such measurement. The
    // adjustment ends when there is none.
    virtual bool isWatched(const CaliSubject&) const { return false; }
    virtual std::optional<double> watch(const CaliSubject&) { return std::nullopt; }

    // ---- Other hooks
    // The answer to a start or a code for an id that is not for it.
    virtual ErrorCode refuse(ObjectId, CaliWork asked) const
    {
        return asked == CaliWork::Run ? m_tree.noSection : m_tree.noSubject;
    }
    // A program terminates the run and waits for its end.
    virtual void terminateRun() { m_worker.askToStop(); }
    // Whose samples would be wrong meanwhile. By default a run has all channels, and the adjustment of an
    // output's range has that output.
    virtual CalibrationClaim::Channels channelsTaken(const CaliSubject& subject, CaliWork work) const;

    // ---- For hooks
    // Whether this is the worker, and shall stop.
    bool stopping() const { return m_worker.isThisThread() && m_worker.stopping(); }
    // For the worker: false as soon as it shall stop. `rest` and `waitUntil` take their time in any case, so
    // no stop tears what the device is being told.
    bool pause(uint32_t milliseconds) const { return m_worker.pause(milliseconds); }
    // The mean of `count` samples: none when one is missing or the worker shall stop.
    using Measure = std::function<std::optional<double>()>;
    std::optional<double> mean(uint32_t count, const Measure& sample) const;
    std::optional<double> settledMean(uint32_t dropped, uint32_t count, const Measure& sample) const;
    // Moves a code by 1 until what `measure` finds with it lies in the window. The value rises with the code.
    static SearchEnd search(uint32_t& code, CodeLimits limits, uint32_t moves, CaliWindow window,
                            const Measure& measure);

    // Trims of 8 bits, each with what it is to bring into a window. `measure` sets up what it measures.
    struct TrimGoal {
        uint32_t trim;
        CaliWindow window;
        Measure measure;
    };
    // Searches the trims' codes in turn, and again as long as a later one has moved and so upset others.
    bool findCodes(const CaliSubject& subject, const std::vector<TrimGoal>& goals, CaliCodes& codes);

    // What a converter is given to be calibrated by
    struct KnownSignal {
        double value;
        const VRG_INFO* range;                 // that it is for
        std::span<const VRG_INFO> ranges = {}; // in which the converter can measure it
        uint32_t highestCode;
        double largestError; // of a sound converter, as a part of all codes
    };
    // What the signal reads as, measured by `readIn`; none when something else has reached the converter. At
    // its end a range tells no value from a greater one, so the next wider one is asked, too.
    using ReadIn = std::function<std::optional<uint32_t>(const VRG_INFO& range)>;
    static std::optional<uint32_t> codeOf(KnownSignal signal, const ReadIn& readIn);

    // One step of a run: the subject runs while `step` does. Its result shows when the next step begins or
    // the run is over, so a program that has seen it finds the next subject running, or the module free.
    bool runStep(const CaliSubject& subject, const std::function<bool(CaliCodes&)>& step);
    bool runStep(const CaliSubject& subject); // with `calibrate`, unless the worker shall stop
    // Writes a code on trial, with the subject selected: the trim gets its former one back when the step
    // fails or the adjustment ends. False when the device does not take it.
    bool tryTrim(const CaliSubject& subject, uint32_t number, uint32_t code);
    // Writes a code on trial that no measurement has proved, and makes sure that the device has it.
    bool setTrim(const CaliSubject& subject, uint32_t number, uint32_t code);
    // The device is about to make the code by itself. It cannot be given the former one back: when the step
    // fails, only loading the saved codes helps.
    void expectCode(const CaliSubject& subject, uint32_t number);
    std::optional<uint32_t> formerCode(uint32_t number) const; // none for a trim that is not on trial
    bool takeBack(uint32_t number);                            // at once; false when the device does not
    bool takeBackTrials();                                     // likewise, all of them

    // Reads these properties of a module and writes them back, so that it sends them to the device anew.
    // The program keeps its scale tables. Fails only when the device does not take them.
    static ErrorCode reapply(DaqModule* module, std::initializer_list<PropertyId> properties);

    // For work that begins with this subject: `start` finds the device in order, and the channels taken from
    // the programs.
    ErrorCode setDeviceUp(const CaliSubject& first, CaliWork work, const std::function<ErrorCode()>& start);
    // Ends all trials, then `cleanUp`, and gives the channels back to the programs. What has failed then is
    // tried again by `finishOrder`, and until it succeeds they get no channel.
    ErrorCode putInOrder(CaliWork ended);
    // Reads the subject's codes from the device if that disturbs nobody, and answers what it shows.
    CaliCodes look(const CaliSubject& subject);

    CaliWork work() const;
    bool anyClockedWorkRuns() const;     // of the analog modules
    const CaliSubject* adjusted() const; // null outside an adjustment
    std::optional<CaliCodes> shown(ObjectId id) const;
    CaliState stateOf(ObjectId id) const; // without reporting it
    void show(ObjectId id, CaliState state, const CaliCodes& codes);

    const CaliTree m_tree;
    AiModule* const m_inputs; // null where the device has none
    AoModule* const m_outputs;

private:
    struct Record {
        CaliState state;
        CaliCodes codes;
    };

    struct Trial {
        CaliSubject subject; // selects the range that the code is for
        uint32_t number;
        std::optional<uint32_t> former; // none where the device makes its codes
    };

    struct Run {
        const CaliSection* section = nullptr;
        bool failed = false;
        const CaliSubject* last = nullptr; // whose result is not shown yet
        Record result = {};
    };

    template <class Object>
    uint32_t copyText(const Object* object, CaliText Object::*text, uint32_t capacity, wchar_t* buffer) const;
    const CaliSubject& listedOrNot(ObjectId id) const;
    const CaliSubject* manualSubject(ObjectId id) const;

    std::optional<Record> report(ObjectId id);
    ErrorCode useStorage(CaliStorage command, bool wanted = true);
    ErrorCode finishOrder();
    bool takeBack(const Trial& trial);
    CaliCodes codesAtStart(const CaliSubject& subject) const;

    bool isFree();
    bool isRunning(const CaliSection& section) const;
    ErrorCode beginRun(const CaliSection& section);
    void showSection(const CaliSection& section, CaliState state);
    ErrorCode startWorker(std::function<void()> procedure);
    void keepWatching(const CaliSubject& subject);
    void publishResult();
    void publishEnd(bool inForce);
    ErrorCode endWork(CaliState unfinished);
    ErrorCode finish(CaliState unfinished);

    std::mutex m_turn; // one start or end at a time; taken before the device's lock, never by the worker

    // Programs look at these while the worker has the device. What `work` answers changes with both locks
    // held.
    mutable std::recursive_mutex m_stateLock;
    const CaliSubject* m_adjusted = nullptr;
    std::map<ObjectId, Record> m_records;
    std::atomic<int32_t> m_language = LanguageEnglish;

    Run m_run; // the worker's own, but for the section
    // With the device locked
    std::vector<Trial> m_trials; // of the step or adjustment that goes on, or of one not yet in order
    CaliWork m_disorder = CaliWork::None; // after which the device could not be put in order
    XThread m_worker;
};

#endif

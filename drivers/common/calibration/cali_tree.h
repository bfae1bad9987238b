// What a driver says of its calibration: solutions, their sections, and the subjects that are adjusted, with
// their texts and the numbers of their trims. A driver builds its tree once, when the device opens.
#ifndef CALI_TREE_H
#define CALI_TREE_H

#include <array>
#include <optional>
#include <vector>

#include "drivers/common/device/module_text.h"
#include "user/zelutil.h"

enum class CaliKind : uint32_t { Offset = 0, Gain = 1 };
constexpr CaliKind kOffsetAndGain[] = {CaliKind::Offset, CaliKind::Gain};

// What a section or subject is about.
struct CaliPlace {
    uint32_t channel = 0;
    const VRG_INFO* range = nullptr;
    CaliKind kind = CaliKind::Offset;
    uint32_t item = 0; // whatever else the driver tells them apart by: a reference, a step

    bool isGain() const { return kind == CaliKind::Gain; }
};

// A text, which may name its object's place as {channel}, {range}, {item}, {kind} ("offset" or "gain") and
// {other} (the other one of these), and the words of `with` as {1}, {2} and {3}. No text is not the same as
// an empty one.
class CaliText {
public:
    constexpr CaliText(const wchar_t* english = nullptr, const wchar_t* simplified = nullptr,
                       const wchar_t* traditional = nullptr)
        : m_forms{english, simplified, traditional}
    {
    }

    constexpr CaliText with(const wchar_t* first, const wchar_t* second = L"",
                            const wchar_t* third = L"") const
    {
        CaliText text = *this;
        text.m_words = {first, second, third};
        return text;
    }

    // Copies the text as the text operations answer it: 0 where there is none.
    uint32_t copy(const CaliPlace& place, int32_t language, uint32_t capacity, wchar_t* buffer) const;

private:
    std::wstring valueOf(std::wstring_view name, const CaliPlace& place, int32_t language) const;

    Translated m_forms;
    std::array<const wchar_t*, 3> m_words = {L"", L"", L""};
};

struct CodeLimits {
    uint32_t low;
    uint32_t high;
};
constexpr CodeLimits kByteCodes = {0, 0xFF};
constexpr uint32_t kMiddleCode = 0x80; // of these
constexpr CodeLimits kWordCodes = {0, 0xFFFF};

// What a subject shows as its value while nothing is measured.
constexpr double kNoValue = -1024.0;
enum class RestingValue {
    NoneAtFirst, // `kNoValue` when its codes are read from the device, 0 afterwards
    None,        // `kNoValue`
    Zero,
    Code, // as read back from the device
};

struct CaliSubject {
    uint32_t id = 0;
    CaliText description = {};
    CaliText instruction = {};
    CaliText target = {};
    CaliPlace place = {};
    std::vector<uint32_t> trims = {};      // the device's numbers of its codes, three at most
    std::optional<CodeLimits> limits = {}; // of each code; a subject that is adjusted by hand has them
    RestingValue value = RestingValue::NoneAtFirst;

    uint32_t codeCount() const { return std::max(1u, uint32_t(trims.size())); }
};

// Programs choose by its name how to present a section.
struct CaliSectionType {
    const wchar_t* name;
    bool automatic;
};
constexpr CaliSectionType kInputsByHand = {L"Cali.Section.InSignals.DigitalVR", false};
constexpr CaliSectionType kInputsBatch = {L"Cali.Section.InSignals.Batch", true};
constexpr CaliSectionType kOutputsByHand = {L"Cali.Section.OutSignals.DigitalVR", false};
constexpr CaliSectionType kOutputsBatch = {L"Cali.Section.OutSignals.Batch", true};

struct CaliSection {
    uint32_t id; // may be that of its first subject, too
    CaliSectionType type;
    CaliText description = {};
    CaliText instruction = {};
    CaliPlace place = {};
    bool terminates = type.automatic; // terminating it ends whatever the module is doing
    std::vector<CaliSubject> subjects = {};

    // Most sections number their subjects from 1 on, above their own id.
    void addNumbered(CaliSubject subject);
};

// Gives the section of an output's range its two subjects, whose trims follow each other.
CaliSection offsetAndGainByHand(CaliSection section, const wchar_t* const (&targets)[2], uint32_t offsetTrim,
                                CodeLimits limits);

constexpr const wchar_t* kAutomaticInputs = L"Cali.Solution.AI.Auto";
constexpr const wchar_t* kManualInputs = L"Cali.Solution.AI.DigitalVR";
constexpr const wchar_t* kAutomaticOutputs = L"Cali.Solution.AO.Auto";
constexpr const wchar_t* kManualOutputs = L"Cali.Solution.AO.DigitalVR";

struct CaliSolution {
    uint32_t id;
    const wchar_t* type;
    CaliText description = {};
    CaliText instruction = {};
    std::vector<CaliSection> sections = {};
};

struct CaliTree {
    std::vector<CaliSolution> solutions;
    uint32_t solutionBits = 0xFF; // of an id: the others don't count where a solution is asked for
    CaliSubject unlisted = {};    // texts and limits of subject ids that no list hands out
    bool translated = false;      // programs can choose the language
    bool goldBackup = false;
    uint32_t pauseBeforeLook = 0; // milliseconds before the codes of a subject are read for its state

    // Where families answer programs differently
    uint32_t sectionCodes = 1;               // in the state of an automatic section; 0: it has no state
    bool runsShowOldCodes = false;           // until a subject has new ones, not 0
    ErrorCode noSection = ErrorFuncNotSpted; // to a run of an id that is not for it
    ErrorCode noSubject = ErrorFuncNotSpted; // to an adjustment of one
    ErrorCode noCodes = ErrorFuncNotSpted;   // to a count of 0 codes; `Success`: the count is not looked at
    bool stopsAnyAdjustment = false;         // a stop need not name the subject that was started
    bool savesWhileAdjusting = false;

    // Null for ids that no list hands out.
    const CaliSolution* solution(uint32_t id) const;
    const CaliSection* section(uint32_t id) const;
    const CaliSubject* subject(uint32_t id) const;
    const CaliSection* sectionOf(uint32_t subjectId) const;
};

#endif

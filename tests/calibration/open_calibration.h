// The calibration of a simulated device, opened through its driver.
#ifndef OPEN_CALIBRATION_H
#define OPEN_CALIBRATION_H

#include <condition_variable>
#include <thread>

#include <gtest/gtest.h>

#include "sim/kernel.h"
#include "sim/modules/calibration.h"
#include "tests/support/plug_in.h"
#include "tests/support/products.h"

using Ids = std::vector<uint32_t>;

struct Shown {
    uint32_t state;
    double value;
    std::vector<uint32_t> codes;

    bool operator==(const Shown&) const = default;
    friend std::ostream& operator<<(std::ostream& out, const Shown& shown)
    {
        return out << shown.state << ", " << shown.value << ", " << testing::PrintToString(shown.codes);
    }
};

// What a program does with a calibration module.
struct CalibrationUser {
    using List = uint32_t (DaqCaliModule::*)(uint32_t, uint32_t, uint32_t*);
    using Text = uint32_t (DaqCaliModule::*)(uint32_t, uint32_t, wchar_t*);

    Ids solutions() const
    {
        Ids ids(m_module.getSolutionList(0, nullptr));
        m_module.getSolutionList(uint32_t(ids.size()), ids.data());
        return ids;
    }

    Ids list(List operation, uint32_t parent) const
    {
        Ids ids((m_module.*operation)(parent, 0, nullptr));
        (m_module.*operation)(parent, uint32_t(ids.size()), ids.data());
        return ids;
    }
    Ids sections(uint32_t solution) const { return list(&DaqCaliModule::solution_getSectionList, solution); }
    Ids subjects(uint32_t section) const { return list(&DaqCaliModule::section_getSubjectList, section); }

    std::optional<std::wstring> text(Text operation, uint32_t id) const
    {
        std::vector<wchar_t> characters((m_module.*operation)(id, 0, nullptr), L'?');
        (m_module.*operation)(id, uint32_t(characters.size()), characters.data());
        return characters.empty() ? std::nullopt : std::optional<std::wstring>(characters.data());
    }

    // Of all solutions
    Ids sectionsThatAre(bool automatic) const
    {
        Ids found;
        for (const uint32_t solution : solutions()) {
            for (const uint32_t section : sections(solution)) {
                if (text(&DaqCaliModule::section_getTypeName, section)->ends_with(L"Batch") == automatic) {
                    found.push_back(section);
                }
            }
        }
        return found;
    }
    Ids automaticSections() const { return sectionsThatAre(true); }

    Ids subjectsOf(const Ids& sections) const
    {
        Ids found;
        for (const uint32_t section : sections) {
            const Ids more = subjects(section);
            found.insert(found.end(), more.begin(), more.end());
        }
        return found;
    }
    Ids manualSubjects() const { return subjectsOf(sectionsThatAre(false)); }
    Ids automaticSubjects() const { return subjectsOf(automaticSections()); }

    Shown shown(uint32_t id) const
    {
        Shown shown = {0, 0, std::vector<uint32_t>(3)};
        uint32_t count = 0;
        shown.state = m_module.subject_AdjCodeGetCurrentState(id, &shown.value, &count, shown.codes.data());
        shown.codes.resize(count);
        return shown;
    }

    // Waits while the subject runs.
    Shown result(uint32_t id) const
    {
        for (;; std::this_thread::sleep_for(std::chrono::milliseconds(1))) {
            if (Shown now = shown(id); now.state != CaliStateRunning) {
                return now;
            }
        }
    }

    ErrorCode startRun(uint32_t section) const
    {
        m_module.section_Prepare(section);
        return m_module.section_BatchStart(section);
    }

    ErrorCode setCode(uint32_t id, uint32_t code) const
    {
        return m_module.subject_ManualAdjSetCode(id, 1, &code);
    }

    DaqCaliModule& m_module;
};

// The run of a module in a chassis waits for the user's signal, and makes its code when it is terminated.
inline bool waitsForSignal(const sim::Card& card)
{
    return card.slot != 0;
}

struct CalibratedDevice {
    explicit CalibratedDevice(uint32_t product, AccessMode mode)
        : m_card(m_kernel.plugIn(product))
        , m_device(std::in_place, m_card, mode)
    {
    }

    sim::Kernel m_kernel;
    sim::Card& m_card;
    std::optional<OpenDevice> m_device;
    sim::Calibration& m_hardware = *m_card.module<sim::Calibration>();
};

struct OpenCalibration : CalibratedDevice, CalibrationUser {
    explicit OpenCalibration(uint32_t product, AccessMode mode = ModeWrite)
        : CalibratedDevice(product, mode)
        , CalibrationUser{*m_device->module<DaqCaliModule>()}
    {
    }

    void signalIsApplied(uint32_t section)
    {
        if (waitsForSignal(m_card)) {
            m_module.section_BatchTerminate(section);
        }
    }
};

inline void forEachCalibratedProduct(const std::function<void(uint32_t product)>& check)
{
    for (const ProductId product : productsWith<sim::Calibration>()) {
        SCOPED_TRACE(testing::PrintToString(product));
        check(product);
    }
}

// Keeps a worker in one of its pauses, so that a test finds the run under way.
class HeldWorker {
public:
    HeldWorker(sim::Kernel& kernel, uint32_t afterPauses)
        : m_kernel(kernel)
    {
        kernel.onPause([state = m_state, afterPauses, test = std::this_thread::get_id()](uint32_t) {
            std::unique_lock hold(state->lock);
            if (std::this_thread::get_id() != test && state->pauses++ == afterPauses) {
                state->held = true;
                state->changed.notify_all();
                state->changed.wait(hold, [&] { return state->released; });
                std::this_thread::sleep_for(std::chrono::milliseconds(20)); // a start for whoever stops it
            }
        });
    }
    ~HeldWorker()
    {
        release();
        m_kernel.onPause(nullptr);
    }

    void waitUntilHeld()
    {
        std::unique_lock hold(m_state->lock);
        m_state->changed.wait(hold, [&] { return m_state->held; });
    }

    void release()
    {
        const std::lock_guard hold(m_state->lock);
        m_state->released = true;
        m_state->changed.notify_all();
    }

private:
    struct State {
        std::mutex lock;
        std::condition_variable changed;
        uint32_t pauses = 0;
        bool held = false;
        bool released = false;
    };

    sim::Kernel& m_kernel;
    const std::shared_ptr<State> m_state = std::make_shared<State>();
};

#endif

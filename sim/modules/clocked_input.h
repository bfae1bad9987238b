// Clocked acquisition of a simulated card: the kernel's side of a ring of samples, which a driver prepares,
// starts and empties.
#ifndef ZELK_SIM_CLOCKED_INPUT_H
#define ZELK_SIM_CLOCKED_INPUT_H

#include <functional>
#include <memory>
#include <vector>

#include "sim/chassis.h"
#include "sim/module.h"
#include "sim/modules/clocked_input_model.h"

namespace sim {

// The module that owns it passes its own hooks on.
class ZEL_EXPORT ClockedInput : public Module, private Clocked {
public:
    // `scanOrder` gives the channels of a scan by its first channel, their count and their mask, `sample`
    // what a conversion reads at a time in seconds.
    using ScanOrder = std::function<std::vector<uint32_t>(uint32_t start, uint32_t count, uint32_t mask)>;
    using Sample = std::function<uint32_t(uint32_t channel, double seconds)>;
    ClockedInput(Card& card, const ClockedInputModel& model, uint32_t sampleSize, ScanOrder scanOrder,
                 Sample sample);

    // Lets a running acquisition take this many scans, fewer when it ends before. The first scan sees the
    // signals at 0 seconds, the others follow at the rate that the driver set. It does not wait for a
    // chassis.
    void acquire(uint64_t scans);

    // Lets something happen that the card marks in the data, before the next scan.
    void mark(int32_t source);

    // The moment that the inputs are sampled for: that of the next scan while an acquisition runs, else now.
    double time() const; // with the fraction of a microsecond, as the clock ticks

    // Longer rings are refused.
    uint32_t longestRing = 1u << 26; // samples
    // A driver hears of new samples only when a section is complete, not with each `acquire`.
    bool tellsWholeSections = false;

    void powerUp() override;
    void powerDown() override;
    void unmapped(const void* address, size_t length) override;
    size_t argumentSize(uint32_t request, uintptr_t argument) const override;
    int serve(const Request& request) override;
    const MemoryFile* fileAt(uint64_t offset) const override;
    void tick() override;

private:
    int setParameters(const Request& request);
    int setRing(const Request& request);
    int execute(const Request& request);

    void clockStarts(uint64_t time, double rate, double seconds) override;
    void triggered(TriggerAction action, uint64_t tick) override;

    void forgetSamples();
    void start();
    void leaveChassis();
    void stop();
    void takeScan();
    void transfer();
    bool hasRoom();
    void publish();
    void publishPosition();
    void reportOverrun(uint64_t unread);
    void openRecord();
    void closeRecord();

    ControlState state() const;
    void setState(ControlState state);
    double scanRate() const;
    uint32_t parameter(int32_t offset) const;
    uint32_t recordAt(uint32_t index) const;
    uint64_t unreadSamples() const;
    uint64_t timeOfScan(uint64_t scan) const;

    Card& m_card;
    const ClockedInputModel& m_model;
    const uint32_t m_sampleSize;
    const ScanOrder m_scanOrder;
    const Sample m_sample;

    std::unique_ptr<MemoryFile> m_kernelRing;
    uint8_t* m_ring = nullptr;
    uint8_t* m_marks = nullptr;

    // The running acquisition
    std::vector<uint32_t> m_channels;
    double m_rate = 0; // scans per second
    bool m_finite = false;
    uint64_t m_startTime = 0;
    double m_startSeconds = 0;           // of the signals
    std::optional<uint64_t> m_firstTick; // none while it waits for its chassis
    std::optional<uint64_t> m_endTick;
    uint64_t m_dueScans = 0; // taken by the card
    uint64_t m_scans = 0;    // written to the ring
    uint64_t m_room = 0;     // samples that it is known to have room for
    bool m_waitsForResume = false;
    uint64_t m_scansInRecord = 0;
    uint32_t m_record = 0;
    uint32_t m_recordsDone = 0;
    uint32_t m_position = 0;     // in the ring, of the next sample
    uint32_t m_unpublished = 0;  // samples that the driver has not been told of
    uint32_t m_roundsEnded = 0;  // among them
    uint32_t m_hiddenRounds = 0; // that the driver is further behind than the positions can show
    uint32_t m_nextMark = 0;
};

} // namespace sim

#endif

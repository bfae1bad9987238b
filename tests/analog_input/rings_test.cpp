// What the drivers make of the counts, positions and flags that a kernel driver keeps for its ring of
// samples.
#include <atomic>
#include <thread>

#include <gtest/gtest.h>

#include "tests/analog_input/open_inputs.h"
#include "tests/support/products.h"

namespace {

// An endless acquisition of one channel in sections of 100, which has taken some scans.
struct Acquisition : OpenInputs {
    Acquisition(uint32_t product, uint32_t scans)
        : OpenInputs(product)
    {
        set(CFG_RecordSectionLength, 100u);
        set(CFG_RecordCycles, 0u);
        EXPECT_EQ(prepare(1000), Success);
        EXPECT_EQ(m_inputs.BfdAiStart(), Success);
        simulated().clocked.acquire(scans);
    }

    using Answer = std::pair<ErrorCode, uint32_t>;
    Answer read(uint32_t count)
    {
        std::vector<uint32_t> samples(count);
        const ErrorCode result =
            m_inputs.BfdAiGetData(count, samples.data(), nullptr, nullptr, nullptr, nullptr);
        return {result, count};
    }

    double startTime()
    {
        uint32_t count = 1;
        uint32_t sample;
        double time = 0;
        m_inputs.BfdAiGetData(count, &sample, nullptr, &time, nullptr, nullptr);
        return time;
    }

    const sim::ClockedInputModel& m_model = simulated().model().clocked;
    sim::Memory& m_block = m_card.block;
};

using Answer = Acquisition::Answer;

TEST(Rings, ARecordWithMoreReadThanWrittenHasNoSamples)
{
    for (uint32_t product :
         {ProductKL236, ProductKX648, ProductKX634, ProductNM527, ProductKX606A, ProductKX970}) {
        Acquisition card(product, 0);
        card.m_block.set(card.m_model.record.table + card.m_model.record.read, 300u);
        EXPECT_EQ(card.unread(), 0u) << card.m_card.product.name;
    }
}

TEST(Rings, CountsOf32BitsStartAgain)
{
    Acquisition card(ProductKX634, 0);
    card.m_block.set(card.m_model.record.table + card.m_model.record.read, uint32_t(-96)); // whole sections
    card.m_block.set(card.m_model.record.table + card.m_model.record.written, 204u);
    EXPECT_EQ(card.unread(), 300u);
}

// A reader that has made room is the only one who asks for more.
TEST(Rings, OneThatWaitsForRoomGoesOnAfterARefusal)
{
    Acquisition card(ProductKX970, 1500);
    int refusals = 1;
    card.m_card.answer(IOCTL_FAI_EXEC, [&](const sim::Request& request) {
        return refusals-- > 0 ? EIO : card.simulated().clocked.serve(request);
    });
    card.acknowledge(1000);
    EXPECT_EQ(card.unread(), 500u);
}

// A card gives each ring the length that was sent last, and would write beyond a shorter one.
TEST(Rings, OneIsRefusedAfterAnotherProgramHasSentItsLength)
{
    for (uint32_t product : productsWith<sim::AnalogInput>(
             [](const sim::AnalogInput& inputs) { return inputs.model().clocked.state != 0; })) {
        OpenInputs card(product);
        SCOPED_TRACE(card.m_card.product.name);
        const sim::ClockedInputModel& model = card.simulated().model().clocked;
        card.m_card.answer(IOCTL_FAI_SET_BUFFER, [&](const sim::Request& request) {
            card.m_card.block.set(model.parameters + uint32_t(model.layout.ringLength), 2000u);
            return card.simulated().clocked.serve(request);
        });
        EXPECT_EQ(card.prepare(1000), ErrorFuncBusy);
        EXPECT_EQ(card.m_card.runState(model.state), Idle);
    }
}

// A program that takes the samples from the ring itself goes by the statuses alone.
TEST(Rings, AStatusAfterAnOverrunLeadsToTheNextSamples)
{
    for (uint32_t product : {ProductKX679, ProductKX634}) {
        Acquisition card(product, 1000);
        const auto ready = card.statusOf(EvtBufferedAiDataReady).AiDataReady;
        EXPECT_EQ(ready.DataOffset, 100u);
        EXPECT_EQ(ready.DataCount, 900u);
        EXPECT_EQ(card.statusOf(EvtBufferedAiOverrun).AiOverrun.DataCount, 100u);
        card.acknowledge(ready.DataCount);
        EXPECT_EQ(card.unread(), 0u);
    }
}

// Who takes the samples from the ring itself doesn't see where a record ends.
TEST(Rings, AnAcknowledgementGoesOnInTheNextRecord)
{
    for (uint32_t product : {ProductKODA238, ProductKX634, ProductKX970, ProductRV862}) {
        OpenInputs card(product);
        SCOPED_TRACE(card.m_card.product.name);
        card.set(CFG_RecordSectionLength, 100u);
        card.set(CFG_RecordSectionCount, 1u);
        card.set(CFG_RecordCycles, 4u);
        ASSERT_EQ(card.prepare(1000), Success);
        ASSERT_EQ(card.m_inputs.BfdAiStart(), Success);
        card.simulated().clocked.acquire(300);
        card.acknowledge(250);
        const auto left = card.statusOf(EvtBufferedAiDataReady).AiDataReady;
        EXPECT_EQ(left.DataCount, 50u);
        EXPECT_EQ(left.DataOffset, 250u);
    }
}

// The client has read it to its end by then.
TEST(Rings, ARecordThatIsClosedLateHidesNoneBehindIt)
{
    for (uint32_t product : {ProductKODA238, ProductKX634, ProductKX970, ProductRV862}) {
        Acquisition card(product, 0);
        SCOPED_TRACE(card.m_card.product.name);
        card.m_inputs.BfdAiStop();
        card.set(CFG_RecordSectionCount, 1u);
        card.set(CFG_RecordCycles, 4u);
        ASSERT_EQ(card.prepare(1000), Success);
        ASSERT_EQ(card.m_inputs.BfdAiStart(), Success);
        card.simulated().clocked.acquire(100);
        const uint32_t flags = card.m_model.record.table + card.m_model.record.flags;
        const auto closed = card.m_block.get<uint8_t>(flags);
        card.m_block.set<uint8_t>(flags, 0);
        card.acknowledge(100);
        card.m_block.set(flags, closed);
        card.simulated().clocked.acquire(100);
        EXPECT_EQ(card.unread(), 100u);
        EXPECT_EQ(card.read(100), Answer(WarningRecordEnd, 100));
    }
}

// The kernel driver may leave the count of cycles at 0 where nobody can set it.
TEST(Rings, OneRecordIsNotTheEndOfOneAmongSeveral)
{
    for (uint32_t product : {ProductKL236, ProductKL247B, ProductKL980UBE, ProductRV302}) {
        OpenInputs card(product, ModeWrite, [](sim::Card& fresh) {
            const sim::ClockedInputModel& model = fresh.module<sim::AnalogInput>()->model().clocked;
            fresh.block.set(model.parameters + uint32_t(model.layout.cycles), 0u);
        });
        card.set(CFG_RecordSectionLength, 100u);
        card.set(CFG_RecordSectionCount, 1u);
        ASSERT_EQ(card.prepare(1000), Success);
        ASSERT_EQ(card.m_inputs.BfdAiStart(), Success);
        card.simulated().clocked.acquire(100);
        std::vector<uint32_t> samples(100);
        uint32_t count = 100;
        EXPECT_EQ(card.m_inputs.BfdAiGetData(count, samples.data(), nullptr, nullptr, nullptr, nullptr),
                  Success)
            << card.m_card.product.name;
        EXPECT_EQ(count, 100u);
    }
}

// A slow handler may keep several of them from being heard.
TEST(Rings, OverrunsAddUpUntilTheyAreAcknowledged)
{
    for (uint32_t product : {ProductKX679, ProductKX634}) {
        Acquisition card(product, 1000);
        EXPECT_EQ(card.unread(), 900u);
        card.simulated().clocked.acquire(500);
        EXPECT_EQ(card.unread(), 900u);
        EventStatus told = card.statusOf(EvtBufferedAiOverrun);
        EXPECT_EQ(told.AiOverrun.DataCount, 600u);
        EventStatus none = {}; // stands for what was told last
        for (EventStatus* const acknowledged : {&told, &none}) {
            card.simulated().clocked.acquire(100);
            EXPECT_EQ(card.unread(), 900u);
            card.m_inputs.EventClearFlag(EvtBufferedAiOverrun, *acknowledged);
            EXPECT_EQ(card.statusOf(EvtBufferedAiOverrun).AiOverrun.DataCount, 100u);
        }
    }
}

// The driver finds some samples lost that the card has yet to report, and more rounds go by while it tells.
TEST(Rings, RoundsThatGoByWhileAnOverrunIsToldAreCounted)
{
    for (uint32_t product : {ProductKX679, ProductKX655, ProductRV874, ProductKX634}) {
        Acquisition card(product, 1000);
        SCOPED_TRACE(card.m_card.product.name);
        uint64_t scansMeanwhile = 2500;
        card.m_card.answer(IOCTL_DEV_TRIGGER_EVENT, [&](const sim::Request&) {
            card.m_card.signal(EvtBufferedAiOverrun);
            card.simulated().clocked.acquire(std::exchange(scansMeanwhile, 0));
            return 0;
        });
        EventStatus ofFormerRun = {};
        card.m_inputs.EventClearFlag(EvtBufferedAiOverrun, ofFormerRun);
        EXPECT_EQ(card.unread(), 900u);
        EXPECT_EQ(card.statusOf(EvtBufferedAiOverrun).AiOverrun.DataCount, 2600u);
    }
}

TEST(Rings, TheTimeGoesOnWhenACountStartsAgain)
{
    for (uint32_t product : {ProductKX621, ProductKX634}) {
        Acquisition card(product, 100);
        const uint32_t record = card.m_model.record.table;
        card.m_block.set(record + card.m_model.record.read, uint32_t(-50));
        card.m_block.set(record + card.m_model.record.written, 50u);
        const double before = card.startTime();
        card.acknowledge(100);
        card.simulated().clocked.acquire(100);
        const double rate = card.get<double>(CFG_ConvertClockRatePerChannel);
        EXPECT_NEAR(card.startTime(), before + 100 / rate, 1e-5) << card.m_card.product.name;
    }
}

// The card takes its stamp before the kernel driver has read the counter for the origin.
TEST(Rings, ATimeStampCanBeOlderThanTheOrigin)
{
    for (uint32_t product : {ProductKX621, ProductKX606A, ProductKX648, ProductNM527}) {
        Acquisition card(product, 100);
        const double before = card.startTime();
        const uint32_t origin = card.m_card.family.time.originTicks;
        card.m_block.set(origin, card.m_block.get<uint64_t>(origin) + 10);
        EXPECT_NEAR(card.startTime(), before, 1e-5) << card.m_card.product.name;
    }
}

// The flags that let a client go on to the next record, and those that do not.
TEST(Rings, FlagsThatCloseARecord)
{
    const struct {
        uint32_t product;
        uint8_t flags;
        uint32_t next;
    } cases[] = {{ProductRV302, 0x04, 0}, {ProductRV302, 0x02, 1}, {ProductKL236, 0x04, 1},
                 {ProductKX621, 0x10, 0}, {ProductKX621, 0x08, 1}, {ProductKX634, 0x10, 1}};
    for (const auto& row : cases) {
        Acquisition card(row.product, 100);
        card.m_block.set(card.m_model.record.table + card.m_model.record.flags, row.flags);
        card.acknowledge(100);
        EXPECT_EQ(card.m_block.get<uint32_t>(card.m_model.firstRecord), row.next) << card.m_card.product.name;
    }
}

TEST(Rings, RecordsOfTheKx621)
{
    Acquisition card(ProductKX621, 500);
    card.m_block.set(card.m_model.available, 0u); // does not limit a read
    EXPECT_EQ(card.read(600), Answer(Success, 500));

    card.m_block.set(0x164, 300u); // it ends after so many samples
    EXPECT_EQ(card.read(299), Answer(Success, 299));
    EXPECT_EQ(card.read(300), Answer(WarningRecordEnd, 300));

    card.m_block.set(0x164, 0u);
    card.acknowledge(500);
    card.m_block.set<uint8_t>(card.m_model.record.table + card.m_model.record.flags, 0x10);
    EXPECT_EQ(card.read(100), Answer(WarningRecordEnd, 0));
}

TEST(Rings, TheKx655TakesLessThanAUnit)
{
    Acquisition card(ProductKX655, 100);
    for (uint32_t count : {25, 25, 50}) {
        card.acknowledge(count);
    }
    EXPECT_EQ(card.m_block.get<uint32_t>(card.m_model.readPosition), 100u);
}

// A client that has caught up polls while the kernel driver passes the ring's end, over and over.
TEST(Rings, NoOldSamplesAtTheEndOfTheRing)
{
    constexpr uint32_t kSamples = 1000;
    OpenInputs card(ProductKX679);
    ASSERT_EQ(card.prepare(4), Success);
    ASSERT_EQ(card.m_inputs.BfdAiStart(), Success);
    std::atomic<uint32_t> taken = 0;
    const std::jthread kernel([&](std::stop_token stop) {
        for (uint32_t written = 0; written < kSamples && !stop.stop_requested(); std::this_thread::yield()) {
            if (taken == written) {
                card.simulated().clocked.acquire(2);
                written += 2;
            }
        }
    });
    for (uint32_t polls = 1; taken < kSamples; polls++) {
        if (const uint32_t count = card.unread()) {
            ASSERT_EQ(count, 2u) << "after " << taken;
            card.acknowledge(count);
            taken += count;
        } else if (polls % 64 == 0) {
            std::this_thread::yield();
        }
    }
}

// The kernel driver has put its position back to the ring's start, but not said yet that it has wrapped.
TEST(Rings, NoSamplesTwiceAtTheEndOfTheRing)
{
    for (uint32_t product : {ProductKX679, ProductKX655, ProductRV874}) {
        Acquisition card(product, 900);
        SCOPED_TRACE(card.m_card.product.name);
        ASSERT_EQ(card.unread(), 900u);
        card.m_block.set(card.m_model.writePosition, 0u);
        EXPECT_EQ(card.read(900), Answer(Success, 900));
        card.acknowledge(900);
        card.m_block.set(card.m_model.wrapped, 1u);
        EXPECT_EQ(card.unread(), 100u);
    }
}

// Position and counter are stored before or after the record's count.
TEST(Rings, AStatusTellsNoMoreThanTheRecordsHold)
{
    for (uint32_t product : {ProductRV302, ProductRV862, ProductKX621}) {
        Acquisition card(product, 100);
        const uint32_t word = product == ProductKX621 ? card.m_model.available : card.m_model.writePosition;
        for (uint32_t value : {0, 200}) {
            card.m_block.set(word, value);
            EXPECT_LE(card.unread(), 100u) << card.m_card.product.name;
        }
    }
}

TEST(Rings, AStatusHoldsWhatTheCardCounts)
{
    constexpr uint32_t kUntouched = 77;
    const struct {
        uint32_t product;
        uint32_t size;
        uint32_t marks;
        uint32_t records;
    } cases[] = {{ProductKX970, 20, 0, kUntouched},
                 {ProductKX970, 24, 0, 0},
                 {ProductNM527, 24, kUntouched, 0},
                 {ProductKX679, 24, kUntouched, kUntouched}};
    for (const auto& row : cases) {
        Acquisition card(row.product, 100);
        EventStatus status = {};
        status.Size = row.size;
        status.AiDataReady.MarkCount = status.AiDataReady.RecordCount = kUntouched;
        card.m_inputs.EventGetStatus(EvtBufferedAiDataReady, status);
        EXPECT_EQ(status.AiDataReady.MarkCount, row.marks) << card.m_card.product.name;
        EXPECT_EQ(status.AiDataReady.RecordCount, row.records) << card.m_card.product.name;
    }
}

TEST(Rings, EventsAtTheEndsOfTheNumbersAreUnknown)
{
    OpenInputs card(ProductKX679);
    for (const EventId id : {EventId(INT32_MIN), EventId(INT32_MAX)}) {
        HANDLE handle;
        EventStatus status = {};
        EXPECT_EQ(card.m_inputs.EventGetHandle(id, handle), ErrorEventNotSpted);
        EXPECT_EQ(card.m_inputs.EventGetStatus(id, status), ErrorEventNotSpted);
        EXPECT_EQ(card.m_inputs.EventClearFlag(id, status), ErrorEventNotSpted);
    }
}

// The simulated module must not write into memory that the driver has given back.
TEST(Rings, AnUnpluggedModuleLetsGoOfItsRing)
{
    Acquisition module(ProductKODA214, 100);
    module.m_card.unplug();
    EXPECT_EQ(module.m_inputs.BfdAiRelease(), Success);
    module.simulated().clocked.acquire(100);
    EXPECT_EQ(module.read(100).first, ErrorFuncNotInited);
}

} // namespace

// Fused devices: whichever modules take part, each scan is of one moment, and inputs and outputs run in step.
#include <filesystem>
#include <set>

#include "sim/modules/analog_output.h"
#include "tests/random/bench.h"
#include "tests/random/clocked_inputs.h"
#include "tests/random/not_yet_mended.h"
#include "tests/random/scan_signal.h"

namespace {

// A channel or port of the device, as its module has it.
struct Item {
    sim::Card* module;
    uint32_t number;
    bool exists; // a port can lack a direction
};

// A clocked function of the device, and what a program knows of its run. All count in scans.
class Function {
public:
    Function(Bench& bench, std::vector<Item> items)
        : m_bench(bench)
        , m_random(bench.run)
        , m_items(std::move(items))
    {
    }
    virtual ~Function() = default;

    // A run of items that exist, or none.
    void choose()
    {
        m_start = m_random.number(0, int32_t(m_items.size()) - 1);
        m_count = 0;
        const int32_t most = m_random.chance(70) ? m_random.number(1, 12) : 0;
        while (m_count < most && at(m_count).exists) {
            m_count++;
        }
    }
    Item at(int32_t column) const
    {
        const auto index = size_t(m_start + column);
        return index < m_items.size() ? m_items[index] : Item();
    }
    std::set<sim::Card*> modules() const
    {
        std::set<sim::Card*> modules;
        for (int32_t column = 0; column < m_count; column++) {
            modules.insert(at(column).module);
        }
        return modules;
    }

    virtual void shape(double rate) = 0;
    virtual double rate() const = 0;
    virtual void prepare() = 0;
    virtual ErrorCode start() = 0;
    virtual ErrorCode stop() = 0;
    virtual void release() = 0;
    virtual void use() = 0;           // as a program does now and then
    virtual int64_t done() const = 0; // taken or played

    ControlState state() const { return TDaqCtrlBase_getState(m_control); }
    bool takesPart() const { return m_count != 0; }
    bool isEndless() const { return m_length == 0; }
    bool isOver = false; // its run, for a program

    void begin()
    {
        isOver = false;
        m_random.note("\n   event " + std::to_string(m_data) + ": " + std::to_string(m_count) + " from " +
                      std::to_string(m_start) + ", " + std::to_string(m_length));
        m_endsTold = 0;
        restart();
    }
    void checkEnd() const
    {
        if (state() == Stopped) {
            EXPECT_EQ(m_endsTold, 1);
        }
    }
    void checkProgress(int64_t due) const
    {
        EXPECT_EQ(done(), m_length != 0 ? std::min(m_length, due) : due);
    }

protected:
    virtual void restart() = 0;

    template <class Hear>
    void listen(EventId event, Hear)
    {
        TDaqCtrlBase_addEventHandler(
            m_control, event, [](void*, void*, void* self) { Hear()(*static_cast<Function*>(self)); }, this);
    }
    void open(ControlKindBit kind, EventId data, EventId stopped)
    {
        m_data = data;
        m_control = m_bench.open(kind);
        listen(data, [](Function& self) { !self.isOver&& self.m_random.chance(50) ? self.use() : void(); });
        listen(stopped, [](Function& self) { self.m_endsTold++; });
        listen(EvtDeviceReconnected, [](Function&) {}); // or its modules would not work again
    }
    // Those of a KODA-173 have the direction that a program gives them.
    void turnPorts(DioPortDir direction)
    {
        for (int32_t column = 0; column < m_count; column++) {
            if (at(column).module->product.id == ProductKODA173) {
                XArray* const ports = TDioCtrlBase_getPorts(m_control);
                TDioPort_setDirection(static_cast<DioPortImpl*>(TArray_getItem(ports, m_start + column)),
                                      direction);
            }
        }
    }
    ErrorCode call(const std::function<ErrorCode()>& work)
    {
        return kNotYetMended.aRefusedRequestHasLastingEffects ? work() : m_bench.call(work);
    }
    void note(const std::string& what, int64_t number) { m_random.note(what + " " + std::to_string(number)); }

    Bench& m_bench;
    RandomRun& m_random;
    DaqCtrlBaseImpl* m_control = nullptr;
    int32_t m_start = 0;
    int32_t m_count = 0;
    int64_t m_length = 0; // of its run; 0: without an end

private:
    const std::vector<Item> m_items;
    EventId m_data = {};
    int32_t m_endsTold = 0;
};

class Input : public Function {
public:
    // Decodes a sample to its level.
    using Decode = std::function<int32_t(const Item& item, double sample)>;
    Input(Bench& bench, std::vector<Item> items, const ClockedInputCalls& calls, Decode decode)
        : Function(bench, std::move(items))
        , m_calls(calls)
        , m_decode(std::move(decode))
    {
        open(calls.kind, calls.dataReady, EventId(calls.dataReady + 3));
    }

    ScanSignal signal; // that its channels or ports carry

    void shape(double rate) override
    {
        m_section = m_random.number(3, 25) * 4;
        m_length = m_random.chance(70) ? 0 : m_section * m_random.number(1, 10);
        turnPorts(AllLinesIn);
        m_calls.shape(m_control, {m_start, m_count, m_section, int32_t(m_length), rate});
        EXPECT_EQ(m_calls.shapeOf(m_control).channels, m_count);
    }
    double rate() const override { return m_calls.shapeOf(m_control).rate; }
    void prepare() override
    {
        EXPECT_EQ(call([this] { return m_calls.prepare(m_control); }), Success);
    }
    ErrorCode start() override { return m_calls.start(m_control); }
    ErrorCode stop() override { return m_calls.stop(m_control); }
    void release() override { m_calls.release(m_control); }
    int64_t done() const override { return signal.taken(); }

    void use() override
    {
        int32_t ready = 0;
        int32_t offset = 0;
        EXPECT_EQ(m_calls.status(m_control, &ready, &offset), Success);
        note("ready", ready / m_count);
        const int64_t unread = done() - m_next;
        EXPECT_LE(ready, unread * m_count);
        const int64_t room = m_capacity - (m_length == 0 ? m_section : 0);
        EXPECT_GE(ready, (std::min(unread, room) - (state() == Running ? m_section : 0)) * m_count);
        take(m_random.chance(50) ? ready / m_count : m_random.number(0, ready / m_count), unread > room);
    }

private:
    void restart() override
    {
        signal.restart();
        m_next = 0;
        m_capacity = m_calls.capacity(m_control) / m_count;
    }

    void take(int32_t scans, bool isLate)
    {
        note("take", scans);
        if (scans == 0) {
            return;
        }
        std::vector<double> samples;
        EXPECT_EQ(call([&] {
                      samples.clear();
                      return m_calls.read(m_control, scans * m_count, samples);
                  }),
                  Success);
        ASSERT_EQ(samples.size(), size_t(scans * m_count));
        if (isLate) {
            m_next = std::max(m_next, done() - m_capacity);
            while (levelAt(samples, 0) != levelOf(m_next, m_start) && m_next < done()) {
                m_next++;
            }
        }
        for (size_t i = 0; i < samples.size(); i++) {
            const int32_t column = int32_t(i) % m_count;
            ASSERT_EQ(levelAt(samples, i), levelOf(m_next, m_start + column))
                << m_next << ", column " << column;
            m_next += column + 1 == m_count;
        }
    }
    int32_t levelAt(const std::vector<double>& samples, size_t place) const
    {
        return m_decode(at(int32_t(place) % m_count), samples[place]);
    }

    const ClockedInputCalls& m_calls;
    const Decode m_decode;
    int32_t m_section = 0;
    int64_t m_capacity = 0;
    int64_t m_next = 0; // that has not been read
};

class Output : public Function {
public:
    using Function::Function;

    int64_t done() const override { return std::ranges::min(m_played); }
    void prepare() override
    {
        m_written = 0;
        write(int32_t(m_capacity));
    }
    // Renews what was played. One that was late plays old samples, and isn't watched any more.
    void use() override
    {
        if (m_length != 0 || state() != Running || done() >= m_written) {
            m_isWatched = m_isWatched && m_length != 0;
            return;
        }
        const int64_t room = m_capacity - (m_written - done());
        EXPECT_EQ(roomTold(), room * m_count);
        write(m_random.number(0, int32_t(room)));
    }

protected:
    virtual int32_t roomTold() const = 0;
    virtual ErrorCode writeLevels(const std::vector<int32_t>& levels) = 0;

    void drawBuffer()
    {
        m_capacity = m_random.number(20, 400);
        m_length = m_random.chance(50) ? 0 : m_capacity;
    }
    // The module has set a channel or port to a new level.
    void hear(const sim::Card& module, uint32_t number, int32_t level)
    {
        for (int32_t column = 0; column < m_count && !isOver; column++) {
            const Item item = at(column);
            if (item.module == &module && item.number == number) {
                const int64_t scan = m_played[size_t(column)]++;
                m_isWatched = m_isWatched && scan < m_written;
                if (m_isWatched) {
                    EXPECT_EQ(level, levelOf(scan, m_start + column)) << scan << ", column " << column;
                }
            }
        }
    }

    int64_t m_capacity = 0;

private:
    void restart() override
    {
        m_played.assign(size_t(m_count), 0);
        m_isWatched = true;
    }
    void write(int32_t scans)
    {
        note("write", scans);
        std::vector<int32_t> levels;
        for (; scans != 0; scans--, m_written++) {
            for (int32_t column = 0; column < m_count; column++) {
                levels.push_back(levelOf(m_written, m_start + column));
            }
        }
        if (!levels.empty()) {
            EXPECT_EQ(call([&] { return writeLevels(levels); }), Success);
        }
    }

    int64_t m_written = 0;
    std::vector<int64_t> m_played; // for each column
    bool m_isWatched = false;
};

class AnalogOutputs : public Output {
public:
    AnalogOutputs(Bench& bench, std::vector<Item> items)
        : Output(bench, std::move(items))
    {
        open(CtrlBufferedAo, EvtBufferedAoDataTransmitted, EvtBufferedAoStopped);
        for (const auto& card : bench.cards()) {
            if (auto* const outputs = card->module<sim::AnalogOutput>()) {
                outputs->watch([this, &module = *card](uint32_t channel, double volts) {
                    hear(module, channel, int32_t(lround(volts / kStep)));
                });
            }
        }
    }

private:
    static constexpr double kStep = 0.02; // volts

    void shape(double rate) override
    {
        drawBuffer();
        ScanChannelImpl* const scan = TBufferedAoCtrl_getScanChannel(m_control);
        TScanChannel_setChannelStart(scan, m_start);
        TScanChannel_setChannelCount(scan, m_count);
        TScanChannel_setSamples(scan, int32_t(m_capacity));
        TScanChannel_setIntervalCount(scan, m_random.number(1, int32_t(m_capacity)));
        TBufferedAoCtrl_setStreaming(m_control, m_length == 0);
        TConvertClock_setRate(TBufferedAoCtrl_getConvertClock(m_control), rate);
    }
    double rate() const override { return TConvertClock_getRate(TBufferedAoCtrl_getConvertClock(m_control)); }
    ErrorCode start() override { return TBufferedAoCtrl_Start(m_control); }
    ErrorCode stop() override { return TBufferedAoCtrl_Stop(m_control, StopAtOnce); }
    void release() override { TBufferedAoCtrl_Release(m_control); }
    int32_t roomTold() const override
    {
        int32_t room = 0;
        int32_t offset = 0;
        TBufferedAoCtrl_GetBufferStatus(m_control, &room, &offset);
        return room;
    }
    ErrorCode writeLevels(const std::vector<int32_t>& levels) override
    {
        std::vector<double> volts;
        std::ranges::transform(levels, std::back_inserter(volts),
                               [](int32_t level) { return level * kStep; });
        return TBufferedAoCtrl_SetData(m_control, sizeof(double), int32_t(volts.size()), volts.data());
    }
};

class DigitalOutputs : public Output {
public:
    DigitalOutputs(Bench& bench, std::vector<Item> items)
        : Output(bench, std::move(items))
    {
        open(CtrlBufferedDo, EvtBufferedDoDataTransmitted, EvtBufferedDoStopped);
        for (const auto& card : bench.cards()) {
            if (auto* const outputs = card->module<sim::ClockedPortOutput>()) {
                outputs->onOutput = [this, &module = *card](uint32_t port) {
                    hear(module, port, module.module<sim::DigitalLines>()->outputs(port));
                };
            }
        }
    }

private:
    void shape(double rate) override
    {
        drawBuffer();
        turnPorts(AllLinesOut);
        ScanPortImpl* const scan = TBufferedDoCtrl_getScanPort(m_control);
        TScanPort_setPortStart(scan, m_start);
        TScanPort_setPortCount(scan, m_count);
        TScanPort_setSectionLength(scan, int32_t(m_capacity));
        TScanPort_setSectionCount(scan, m_length != 0);
        TConvertClock_setRate(TBufferedDoCtrl_getConvertClock(m_control), rate);
        TBufferedDoCtrl_Prepare(m_control); // without an end, the device chooses the buffer
        m_capacity = TBufferedDoCtrl_getBufferCapacity(m_control) / m_count;
    }
    double rate() const override { return TConvertClock_getRate(TBufferedDoCtrl_getConvertClock(m_control)); }
    ErrorCode start() override { return TBufferedDoCtrl_Start(m_control); }
    ErrorCode stop() override { return TBufferedDoCtrl_Stop(m_control, StopAtOnce); }
    void release() override { TBufferedDoCtrl_Release(m_control); }
    int32_t roomTold() const override
    {
        int32_t room = 0;
        int32_t offset = 0;
        TBufferedDoCtrl_GetBufferStatus(m_control, &room, &offset);
        return room;
    }
    ErrorCode writeLevels(const std::vector<int32_t>& levels) override
    {
        std::vector<uint8_t> bytes(levels.begin(), levels.end());
        return TBufferedDoCtrl_SetData(m_control, int32_t(bytes.size()), bytes.data());
    }
};

using Modules = std::vector<ProductId>;

class FusedDevice {
public:
    // Of modules that go together
    FusedDevice(const Modules& products, RandomRun& run)
        : m_random(run)
        , m_bench(drawModules(products, run), run)
    {
        for (const auto& card : m_bench.cards()) {
            run.note(card->product.name);
            card->requestTime =
                uint64_t(run.number(0, 3000)); // one that doesn't wait for the others is ahead
            if (auto* const inputs = card->module<sim::AnalogInput>()) {
                inputs->clocked.tellsWholeSections = run.chance(50);
            }
        }
        m_bench.pass(uint64_t(ScanSignal::kLongestRun * 1e6));
        const auto channels = items<sim::AnalogInput>([](const auto& inputs) { return inputs.channels(); });
        if (Input* const inputs =
                add<Input>(channels, kWaveformAiCalls, [this](const Item& item, double value) {
                    const std::vector<double>& readings = m_readings[item.module];
                    const double halfStep = (readings[1] - readings[0]) / 2;
                    return int32_t(std::ranges::lower_bound(readings, value - halfStep) - readings.begin());
                })) {
            connect(channels, inputs->signal);
        }
        const auto ports =
            items<sim::DigitalLines>([](const auto& lines) { return lines.model().inputs.count; });
        if (Input* const inputs = add<Input>(ports, kBufferedDiCalls,
                                             [](const Item&, double level) { return int32_t(level); })) {
            for (size_t port = 0; port < ports.size(); port++) {
                ports[port].module->module<sim::DigitalLines>()->connect(
                    ports[port].number,
                    [=](double seconds) { return uint8_t(inputs->signal.level(seconds, int32_t(port))); });
            }
        }
        add<AnalogOutputs>(items<sim::AnalogOutput>([](const auto& outputs) { return outputs.channels(); }));
        add<DigitalOutputs>(
            items<sim::DigitalLines>([](const auto& lines) { return lines.model().outputs.count; }));
    }

    std::vector<Step> steps()
    {
        return {
            {"start", 3, [this] { start(); }},
            {"pass", 8, [this] { pass(m_random.number(1, m_random.chance(80) ? 200 : 2000)); }},
            {"handlers", 4, [this] { callHandlers(); }},
            {"use", 8, [this] { use(); }},
            {"stop", 1, [this] { stop(); }},
            {"re-plug", 1, [this] { replug(); }},
        };
    }

private:
    static Modules drawModules(const Modules& products, RandomRun& run)
    {
        Modules modules(size_t(run.number(2, 5)));
        std::ranges::generate(modules, [&] { return run.oneOf(products); });
        return modules;
    }

    template <class Part>
    std::vector<Item> items(const std::function<uint32_t(const Part& part)>& countOf) const
    {
        std::vector<Item> items;
        for (const auto& card : m_bench.cards()) {
            const auto* const part = card->module<Part>();
            const uint32_t count = part ? countOf(*part) : 0;
            for (uint32_t number = 0; number < std::max(count, portsOf(part)); number++) {
                items.push_back({card.get(), number, number < count});
            }
        }
        return items;
    }
    // A fused port is a module's input port and its output port of the same number.
    static uint32_t portsOf(const sim::DigitalLines* lines)
    {
        return lines ? std::max(lines->model().inputs.count, lines->model().outputs.count) : 0;
    }
    static uint32_t portsOf(const void*) { return 0; }

    // Null when no module has any of the items.
    template <class Kind, class... Arguments>
    Kind* add(const std::vector<Item>& items, const Arguments&... arguments)
    {
        if (std::ranges::none_of(items, &Item::exists)) {
            return nullptr;
        }
        auto* const function = new Kind(m_bench, items, arguments...);
        m_functions.emplace_back(function);
        return function;
    }

    // Sensors don't read along a straight line.
    void connect(const std::vector<Item>& channels, ScanSignal& signal)
    {
        DaqCtrlBaseImpl* const instant = m_bench.open(CtrlInstantAi);
        for (size_t channel = 0; channel < channels.size(); channel++) {
            sim::Card* const module = channels[channel].module;
            auto& inputs = *module->module<sim::AnalogInput>();
            const sim::Range& range = *inputs.model().findRange(inputs.gainSet(0));
            const auto atTerminal = [=](int32_t level) {
                return range.low + (range.high - range.low) * (0.55 + 0.23 * level / kLevels);
            };
            std::vector<double>& readings = m_readings[module];
            for (int32_t level = int32_t(readings.size()); level < kLevels; level++) {
                inputs.connect(0, sim::constant(atTerminal(level)));
                TInstantAiCtrl_ReadAny(instant, int32_t(channel), 1, nullptr, &readings.emplace_back());
            }
            inputs.connect(channels[channel].number, [=, &signal](double seconds) {
                return atTerminal(signal.level(seconds, int32_t(channel)));
            });
        }
    }

    // ---- Steps

    std::vector<Function*> running() const
    {
        std::vector<Function*> running;
        for (const auto& function : m_functions) {
            if (m_runs && function->takesPart()) {
                running.push_back(function.get());
            }
        }
        return running;
    }

    // The module in the lowest slot must take part, and a digital one can't read and play at once.
    bool canRun() const
    {
        std::set<sim::Card*> used;
        for (const auto& function : m_functions) {
            for (sim::Card* const module : function->modules()) {
                if (!used.insert(module).second) {
                    return false;
                }
            }
        }
        return used.contains(m_bench.cards().front().get());
    }

    void start()
    {
        stop();
        for (const auto& function : m_functions) {
            function->release();
        }
        do {
            std::ranges::for_each(m_functions, [](const auto& function) { function->choose(); });
        } while (!canRun());
        m_runs = true;
        std::vector<Function*> functions = running();
        const double rate = m_random.number(50, 2000);
        std::ranges::for_each(functions, [&](Function* function) { function->shape(rate); });
        m_rate = functions.front()->rate();
        m_random.note("at " + std::to_string(m_rate));
        for (Function* const function : functions) {
            EXPECT_EQ(function->rate(), m_rate);
            function->prepare();
        }
        std::ranges::for_each(functions, &Function::begin);
        while (!functions.empty()) {
            const auto next = functions.begin() + m_random.number(0, int32_t(functions.size()) - 1);
            pass(m_random.number(0, 100));
            EXPECT_EQ((*next)->done(), 0);
            EXPECT_EQ(call([&] { return (*next)->start(); }), Success);
            functions.erase(next);
        }
        m_isRunning = true;
    }

    void pass(int32_t scans)
    {
        m_random.note(std::to_string(scans));
        const auto time = uint64_t(scans * 1e6 / m_rate);
        m_bench.pass(0); // requests have taken time, too
        const int64_t before = progress();
        m_bench.pass(time);
        if (!m_isRunning) {
            return;
        }
        const std::vector<Function*> functions = running();
        const int64_t now = progress();
        if (std::ranges::any_of(functions, &Function::isEndless)) {
            EXPECT_NEAR(double(now - before), double(time) * m_rate / 1e6, 1.001);
        }
        std::ranges::for_each(functions, [=](const Function* function) { function->checkProgress(now); });
    }
    int64_t progress() const
    {
        int64_t most = 0;
        for (const Function* const function : running()) {
            most = std::max(most, function->done());
        }
        return most;
    }

    ErrorCode call(const std::function<ErrorCode()>& work)
    {
        return kNotYetMended.aRefusedRequestHasLastingEffects ? work() : m_bench.call(work);
    }

    // With each run the device begins anew to listen to its modules, on threads of its own.
    void awaitListeners() const
    {
        while (otherThreads() != m_otherThreads) {
            std::this_thread::yield();
        }
    }
    static int64_t otherThreads()
    {
        return std::ranges::distance(std::filesystem::directory_iterator("/proc/self/task")) -
               sim::EventDevice::get().listeners();
    }

    void callHandlers()
    {
        awaitListeners();
        m_bench.callHandlers();
        for (const Function* const function : running()) {
            function->checkEnd();
        }
    }

    void use()
    {
        if (std::vector<Function*> functions = running(); !functions.empty()) {
            m_random.oneOf(functions)->use();
        }
    }

    void stop()
    {
        if (std::vector<Function*> functions = running(); !functions.empty()) {
            m_isRunning = false;
            Function* const first = m_random.oneOf(functions);
            EXPECT_EQ(call([&] { return first->stop(); }), Success);
            for (const Function* const function : functions) {
                EXPECT_EQ(function->state(), Stopped);
            }
        }
    }

    void replug()
    {
        std::ranges::for_each(m_functions, [](const auto& function) { function->isOver = true; });
        m_runs = m_isRunning = false;
        awaitListeners();
        m_bench.replug(*m_random.oneOf(m_bench.cards()));
    }

    RandomRun& m_random;
    std::map<sim::Card*, std::vector<double>> m_readings; // of each level
    Bench m_bench;
    const int64_t m_otherThreads = otherThreads();
    std::vector<std::unique_ptr<Function>> m_functions;
    bool m_runs = false; // or has run
    bool m_isRunning = false;
    double m_rate = 1000;
};

// A KODA-214 goes with none of the others that are missing here.
TEST(FusedDevice, RunsInStepBesideFixedRates)
{
    runRandomly<FusedDevice>(Modules{ProductKODA161, ProductKODA173, ProductKODA214, ProductKODA226,
                                     ProductKODA238, ProductKODA249});
}

TEST(FusedDevice, RunsInStep)
{
    runRandomly<FusedDevice>(Modules{ProductKODA161, ProductKODA173, ProductKODA185, ProductKODA226,
                                     ProductKODA238, ProductKODA249, ProductKODA253, ProductKODA268});
}

} // namespace

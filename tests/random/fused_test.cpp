// Fused devices: whichever modules take part, each scan is of one moment, and inputs and outputs run in step.
#include <filesystem>
#include <set>

#include "sim/modules/analog_output.h"
#include "tests/random/bench.h"
#include "tests/random/clocked_inputs.h"
#include "tests/random/clocked_outputs.h"
#include "tests/random/scan_signal.h"
#include "tests/support/arrays.h"

namespace {

// A channel or port of the device, as its module has it.
struct Item {
    sim::Card* module;
    uint32_t number;
    bool exists; // a port can lack a direction
};

// One of the device's four clocked functions, and what a program knows of its run. All counts are scans.
class Function {
public:
    virtual ~Function() = default;

    // Chooses a run of items that exist, or none.
    void choose()
    {
        m_start = m_random.number(0, int32_t(m_items.size()) - 1);
        m_count = 0;
        const int32_t most = m_random.chance(70) ? m_random.number(1, 12) : 0;
        while (m_count < most && at(m_count).exists) {
            m_count++;
        }
    }
    bool takesPart() const { return m_count != 0; }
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

    ControlState state() const { return m_bench.settledStateOf(m_control); }
    bool isEndless() const { return m_length == 0; }

    void begin()
    {
        note("\n   " + std::to_string(m_count) + " from " + std::to_string(m_start) + ", length", m_length);
        m_endsTold = 0;
        m_isOver = false;
        restart();
    }
    void end() { m_isOver = true; }
    void checkProgress(int64_t due) const { EXPECT_EQ(done(), isEndless() ? due : std::min(m_length, due)); }
    void checkEnd() const
    {
        if (state() == Stopped) {
            EXPECT_EQ(m_endsTold, 1);
        }
    }

protected:
    Function(Bench& bench, std::vector<Item> items, ControlKindBit kind, EventId data, EventId stopped)
        : m_bench(bench)
        , m_random(bench.run)
        , m_control(bench.open(kind))
        , m_items(std::move(items))
    {
        listen(data, [](Function& self) {
            if (!self.m_isOver && self.m_random.chance(50)) {
                self.use();
            }
        });
        listen(stopped, [](Function& self) { self.m_endsTold++; });
        listen(EvtDeviceReconnected, [](Function&) {}); // or the modules would not work again
    }

    virtual void restart() = 0;

    Item at(int32_t column) const
    {
        const auto index = size_t(m_start + column);
        return index < m_items.size() ? m_items[index] : Item();
    }
    // Those of a KODA-173 have the direction that a program gives them.
    void turnPorts(DioPortDir direction)
    {
        for (int32_t column = 0; column < m_count; column++) {
            if (at(column).module->product.id == ProductKODA173) {
                XArray* const ports = TDioCtrlBase_getPorts(m_control);
                auto* const port = static_cast<DioPortImpl*>(TArray_getItem(ports, m_start + column));
                EXPECT_EQ(TDioPort_setDirection(port, direction), Success);
            }
        }
    }
    void note(const std::string& what, int64_t number) { m_random.note(what + " " + std::to_string(number)); }

    Bench& m_bench;
    RandomRun& m_random;
    DaqCtrlBaseImpl* const m_control;
    int32_t m_start = 0;
    int32_t m_count = 0;
    int64_t m_length = 0; // of its run; 0: without an end
    bool m_isOver = true; // for the program

private:
    template <class Hear>
    void listen(EventId event, Hear)
    {
        TDaqCtrlBase_addEventHandler(
            m_control, event, [](void*, void*, void* self) { Hear()(*static_cast<Function*>(self)); }, this);
    }

    const std::vector<Item> m_items;
    int32_t m_endsTold = 0;
};

class Input : public Function {
public:
    // Tells the level of a sample.
    using Decode = std::function<int32_t(const Item& item, double sample)>;
    Input(Bench& bench, const std::vector<Item>& items, const ClockedInputCalls& calls, Decode decode)
        : Function(bench, items, calls.kind, calls.dataReady, EventId(calls.dataReady + 3))
        , m_calls(calls)
        , m_decode(std::move(decode))
    {
    }

    ScanSignal signal; // that its items carry

private:
    void shape(double rate) override
    {
        if (m_calls.kind == CtrlBufferedDi) {
            turnPorts(AllLinesIn);
        }
        m_section = m_random.number(3, 25) * 4;
        m_length = m_random.chance(70) ? 0 : m_section * m_random.number(1, 10);
        m_calls.shape(m_control, {m_start, m_count, m_section, int32_t(m_length), rate});
    }
    double rate() const override { return m_calls.shapeOf(m_control).rate; }
    void prepare() override
    {
        EXPECT_EQ(m_bench.insist([this] { return m_calls.prepare(m_control); }), Success);
        m_capacity = m_calls.capacity(m_control) / m_count;
    }
    ErrorCode start() override { return m_calls.start(m_control); }
    ErrorCode stop() override { return m_calls.stop(m_control); }
    void release() override { m_calls.release(m_control); }
    int64_t done() const override { return signal.taken(); }
    void restart() override
    {
        signal.restart();
        m_next = 0;
    }

    void use() override
    {
        int32_t ready = 0;
        int32_t offset = 0;
        EXPECT_EQ(m_calls.status(m_control, &ready, &offset), Success);
        note("ready", ready / m_count);
        const int64_t unread = done() - m_next;
        const int64_t room = m_capacity - (isEndless() ? m_section : 0);
        EXPECT_LE(ready, unread * m_count);
        EXPECT_GE(ready, (std::min(unread, room) - (state() == Running ? m_section : 0)) * m_count);
        take(m_random.chance(50) ? ready / m_count : m_random.number(0, ready / m_count), unread > room);
    }

    void take(int32_t scans, bool isLate)
    {
        note("take", scans);
        if (scans == 0) {
            return;
        }
        std::vector<double> samples;
        EXPECT_EQ(m_bench.insist([&] {
            samples.clear();
            return m_calls.read(m_control, scans * m_count, samples);
        }),
                  Success);
        ASSERT_EQ(samples.size(), size_t(scans * m_count));
        // Who was late goes on with the oldest scans that are left.
        m_next = isLate ? std::max(m_next, done() - m_capacity) : m_next;
        while (isLate && levelAt(samples, 0) != levelOf(m_next, m_start) && m_next < done()) {
            m_next++;
        }
        for (size_t i = 0; i < samples.size(); i++) {
            const int32_t column = int32_t(i) % m_count;
            ASSERT_EQ(levelAt(samples, i), levelOf(m_next, m_start + column))
                << "scan " << m_next << ", column " << column;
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
    // `step`: from one level to the next
    Output(Bench& bench, const std::vector<Item>& items, const ClockedOutputCalls& calls, double step)
        : Function(bench, items, calls.kind, calls.transmitted, EventId(calls.transmitted + 4))
        , m_calls(calls)
        , m_step(step)
    {
    }

    // A module has set a channel or port.
    void hear(const sim::Card& module, uint32_t number, double value)
    {
        for (int32_t column = 0; column < m_count && !m_isOver; column++) {
            const Item item = at(column);
            if (item.module != &module || item.number != number) {
                continue;
            }
            const int64_t scan = m_played[size_t(column)]++;
            m_wasLate = m_wasLate || scan >= m_written;
            if (!m_wasLate) {
                EXPECT_EQ(lround(value / m_step), levelOf(scan, m_start + column))
                    << "scan " << scan << ", column " << column;
            }
        }
    }

private:
    void shape(double rate) override
    {
        if (m_calls.kind == CtrlBufferedDo) {
            turnPorts(AllLinesOut);
        }
        const bool isEndless = m_random.chance(50);
        m_calls.shape(m_control,
                      {m_start, m_count, m_random.number(5, 100), m_random.number(2, 5), isEndless, rate});
        m_length = !isEndless;
    }
    double rate() const override { return m_calls.shapeOf(m_control).rate; }
    void prepare() override
    {
        EXPECT_EQ(m_bench.insist([this] { return m_calls.prepare(m_control); }), Success);
        m_capacity = m_calls.capacity(m_control) / m_count;
        m_length = isEndless() ? 0 : m_capacity;
        m_written = 0;
        write(int32_t(m_capacity));
    }
    ErrorCode start() override { return m_calls.start(m_control); }
    ErrorCode stop() override { return m_calls.stop(m_control, StopAtOnce); }
    void release() override { m_calls.release(m_control); }
    int64_t done() const override { return std::ranges::min(m_played); }
    void restart() override
    {
        m_played.assign(size_t(m_count), 0);
        m_wasLate = false;
    }

    // Renews what was played. An output whose program was late plays old samples.
    void use() override
    {
        if (!isEndless() || state() != Running || m_wasLate || done() == m_written) {
            return;
        }
        const int64_t room = m_capacity - (m_written - done());
        int32_t told = 0;
        int32_t offset = 0;
        EXPECT_EQ(m_calls.status(m_control, &told, &offset), Success);
        EXPECT_EQ(told, room * m_count);
        write(m_random.number(0, int32_t(room)));
    }

    void write(int32_t scans)
    {
        note("write", scans);
        std::vector<double> samples;
        for (; scans != 0; scans--, m_written++) {
            for (int32_t column = 0; column < m_count; column++) {
                samples.push_back(levelOf(m_written, m_start + column) * m_step);
            }
        }
        if (!samples.empty()) {
            EXPECT_EQ(m_bench.insist([&] { return m_calls.write(m_control, samples); }), Success);
        }
    }

    const ClockedOutputCalls& m_calls;
    const double m_step;
    int64_t m_capacity = 0;
    int64_t m_written = 0;
    std::vector<int64_t> m_played; // for each column
    bool m_wasLate = false;
};

using Modules = std::vector<ProductId>;

class FusedDevice {
public:
    // Of modules that go together
    FusedDevice(const Modules& products, RandomRun& run)
        : m_random(run)
        , m_bench(drawModules(products, run), run)
    {
        m_bench.pass(uint64_t(ScanSignal::kLongestRun * 1e6));
        for (const auto& card : m_bench.cards()) {
            run.note(card->product.name);
            card->requestTime =
                uint64_t(run.number(0, 3000)); // one that doesn't wait for the others is ahead
            if (auto* const inputs = card->module<sim::AnalogInput>()) {
                inputs->clocked.tellsWholeSections = run.chance(50);
            }
        }
        addAnalog();
        addDigital();
    }

    ~FusedDevice() { m_bench.close(); }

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

    // ---- The functions and their signals

    // A module has `all` items in the row, of which the first `existing` can be used.
    template <class Part>
    std::vector<Item> items(uint32_t (*all)(const Part&), uint32_t (*existing)(const Part&)) const
    {
        std::vector<Item> items;
        for (const auto& card : m_bench.cards()) {
            const auto* const part = card->module<Part>();
            for (uint32_t number = 0; part && number < all(*part); number++) {
                items.push_back({card.get(), number, number < existing(*part)});
            }
        }
        return items;
    }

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

    void addAnalog()
    {
        constexpr double kVoltsApart = 0.02;
        const auto countInputs = [](const sim::AnalogInput& inputs) { return inputs.channels(); };
        const auto countOutputs = [](const sim::AnalogOutput& outputs) { return outputs.channels(); };
        const std::vector<Item> channels = items<sim::AnalogInput>(countInputs, countInputs);
        Input* const input = add<Input>(channels, kWaveformAiCalls, [this](const Item& item, double value) {
            return m_levels.at(item.module).levelOf(value);
        });
        if (input) {
            m_instant = m_bench.open(CtrlInstantAi);
            connect(channels, input->signal);
        }
        Output* const output =
            add<Output>(items<sim::AnalogOutput>(countOutputs, countOutputs), kBufferedAoCalls, kVoltsApart);
        for (const auto& card : m_bench.cards()) {
            if (auto* const outputs = card->module<sim::AnalogOutput>()) {
                outputs->watch([output, &module = *card](uint32_t channel, double volts) {
                    output->hear(module, channel, volts);
                });
            }
        }
    }

    void connect(const std::vector<Item>& channels, ScanSignal& signal)
    {
        for (size_t channel = 0; channel < channels.size(); channel++) {
            sim::Card* const module = channels[channel].module;
            auto& inputs = *module->module<sim::AnalogInput>();
            const AnalogLevels& levels =
                m_levels.try_emplace(module, m_instant, int32_t(channel), inputs).first->second;
            inputs.connect(channels[channel].number, [&, channel](double seconds) {
                return levels.atTerminal(signal.level(seconds, int32_t(channel)));
            });
        }
    }

    // One number stands for a module's input port and for its output port.
    void addDigital()
    {
        using Lines = sim::DigitalLines;
        const auto countInputs = [](const Lines& lines) { return lines.model().inputs.count; };
        const auto countOutputs = [](const Lines& lines) { return lines.model().outputs.count; };
        const auto countPorts = [](const Lines& lines) {
            return std::max(lines.model().inputs.count, lines.model().outputs.count);
        };
        const std::vector<Item> ports = items<Lines>(countPorts, countInputs);
        Input* const input =
            add<Input>(ports, kBufferedDiCalls, [](const Item&, double sample) { return int32_t(sample); });
        for (size_t port = 0; input && port < ports.size(); port++) {
            ports[port].module->module<Lines>()->connect(ports[port].number, [=](double seconds) {
                return uint8_t(input->signal.level(seconds, int32_t(port)));
            });
        }
        Output* const output = add<Output>(items<Lines>(countPorts, countOutputs), kBufferedDoCalls, 1);
        for (const auto& card : m_bench.cards()) {
            if (auto* const outputs = card->module<sim::ClockedPortOutput>()) {
                outputs->onOutput = [output, &module = *card](uint32_t port) {
                    output->hear(module, port, module.module<Lines>()->outputs(port));
                };
            }
        }
    }

    // ---- Steps

    std::vector<Function*> participants() const
    {
        std::vector<Function*> participants;
        for (const auto& function : m_functions) {
            if (m_hasRun && function->takesPart()) {
                participants.push_back(function.get());
            }
        }
        return participants;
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

    // Of one channel, to one that the signals fit into as well. Its module may not have that.
    void changeRange()
    {
        const auto all = valuesOf<ValueRange>(TAiFeatures_getValueRanges(TAiCtrlBase_getFeatures(m_instant)));
        const ValueRange range = m_random.oneOf(all);
        if (std::ranges::all_of(m_levels, [=](const auto& each) { return each.second.fitInto(range); })) {
            XArray* const channels = TAiCtrlBase_getChannels(m_instant);
            const int32_t channel = m_random.number(0, TArray_getLength(channels) - 1);
            m_random.note("range " + std::to_string(range) + " for " + std::to_string(channel));
            TAiChannel_setValueRange(static_cast<AiChannelImpl*>(TArray_getItem(channels, channel)), range);
        }
    }

    // All that are prepared begin with the last start.
    void start()
    {
        stop();
        std::ranges::for_each(m_functions, [](const auto& function) { function->release(); });
        if (m_instant) {
            changeRange();
        }
        do {
            std::ranges::for_each(m_functions, [](const auto& function) { function->choose(); });
        } while (!canRun());
        m_hasRun = true;
        std::vector<Function*> functions = participants();
        const double rate = m_random.number(50, 2000);
        std::ranges::for_each(functions, [=](Function* function) { function->shape(rate); });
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
            EXPECT_EQ(m_bench.insist([&] { return (*next)->start(); }), Success);
            functions.erase(next);
        }
        m_isRunning = true;
    }

    void pass(int32_t scans)
    {
        m_random.note(std::to_string(scans));
        const double time = floor(scans * 1e6 / m_rate);
        m_bench.pass(0); // requests have taken time, too
        const int64_t before = progress();
        m_bench.pass(uint64_t(time));
        if (!m_isRunning) {
            return;
        }
        const std::vector<Function*> functions = participants();
        const int64_t now = progress();
        if (std::ranges::any_of(functions, &Function::isEndless)) {
            EXPECT_NEAR(double(now - before), time * m_rate / 1e6, 1.001);
        }
        std::ranges::for_each(functions, [=](const Function* function) { function->checkProgress(now); });
    }
    int64_t progress() const
    {
        int64_t most = 0;
        for (const Function* const function : participants()) {
            most = std::max(most, function->done());
        }
        return most;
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
        std::ranges::for_each(participants(), &Function::checkEnd);
    }

    void use()
    {
        if (const std::vector<Function*> functions = participants(); !functions.empty()) {
            m_random.oneOf(functions)->use();
        }
    }

    // One stops all.
    void stop()
    {
        const std::vector<Function*> functions = participants();
        if (functions.empty()) {
            return;
        }
        m_isRunning = false;
        Function* const first = m_random.oneOf(functions);
        EXPECT_EQ(m_bench.insist([=] { return first->stop(); }), Success);
        for (const Function* const function : functions) {
            EXPECT_EQ(function->state(), Stopped);
        }
    }

    void replug()
    {
        std::ranges::for_each(m_functions, [](const auto& function) { function->end(); });
        m_hasRun = m_isRunning = false;
        awaitListeners();
        m_bench.replug(*m_random.oneOf(m_bench.cards()));
    }

    RandomRun& m_random;
    std::map<sim::Card*, const AnalogLevels> m_levels; // at the inputs of each module
    Bench m_bench;
    DaqCtrlBaseImpl* m_instant = nullptr; // of the analog inputs
    const int64_t m_otherThreads = otherThreads();
    std::vector<std::unique_ptr<Function>> m_functions;
    double m_rate = 1000;
    bool m_hasRun = false; // since the last re-plug
    bool m_isRunning = false;
};

TEST(FusedDevice, RunsInStep)
{
    runRandomly<FusedDevice>(Modules{ProductKODA161, ProductKODA173, ProductKODA185, ProductKODA226,
                                     ProductKODA238, ProductKODA249, ProductKODA253, ProductKODA268});
}

TEST(FusedDevice, RunsInStepAtTheFixedRatesOfAKoda214)
{
    runRandomly<FusedDevice>(Modules{ProductKODA161, ProductKODA173, ProductKODA214, ProductKODA226,
                                     ProductKODA238, ProductKODA249});
}

} // namespace

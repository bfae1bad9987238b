// Digital ports: lines move, turn and are written, while two controls watch them by interrupts.
#include <map>
#include <set>

#include "sim/modules/digital_lines.h"
#include "tests/random/bench.h"
#include "tests/support/arrays.h"
#include "tests/support/heard_events.h"
#include "tests/support/products.h"

namespace {

using Levels = std::vector<uint8_t>;

// Each byte has a bit for each line.
struct Port {
    uint8_t applied = 0;   // from outside
    uint8_t written = 0;   // by the program
    uint8_t driving = 0;   // lines that are outputs, where a port can be turned
    uint8_t fixed = 0;     // lines that are outputs elsewhere, beside an input port of the same number
    uint8_t inverted = 0;  // lines that read so
    uint8_t edges[2] = {}; // lines with an interrupt at the falling edge, and at the rising one
    uint8_t changes = 0;   // lines of which any change raises the port's interrupt
    uint8_t compared = 0;  // lines that raise another when they get to ...
    uint8_t pattern = 0;   // ... these levels

    uint8_t levels() const { return uint8_t((applied & ~driving) | (written & driving)); }
};

// A control with interrupts, and what its handlers have to hear.
struct Watcher {
    DaqCtrlBaseImpl* control = nullptr;
    std::set<EventId> armed = {};
    std::map<EventId, Levels> expected = {}; // each with the levels of all ports
    HeardEvents<DiSnapEventArgs> heard = {};
};

class Lines {
public:
    Lines(ProductId product, RandomRun& run)
        : m_run(run)
        , m_bench(product, run)
    {
        if (m_lines.model().inputs.count != 0) {
            openInputs();
        }
        if (m_lines.model().outputs.count != 0) {
            openOutputs();
        }
        DaqCtrlBaseImpl* const any = m_control ? m_control : m_watchers[0].control;
        TDeviceCtrl_addEventHandler(
            TDaqCtrlBase_getDevice(any), EvtDeviceReconnected, [](void*, void*, void*) {}, nullptr);
    }

    std::vector<Step> steps()
    {
        const int32_t ifInputs = m_inputs != 0;
        const int32_t ifOutputs = m_outputs != 0;
        return {
            {"lines", 8 * ifInputs, [this] { drive(); }},
            {"read", 4 * ifInputs, [this] { read(); }},
            {"invert", ifInputs, [this] { invert(); }},
            {"watch", 3 * ifInputs, [this] { watch(m_run.oneOf(m_watchers)); }},
            {"write", 4 * ifOutputs, [this] { write(); }},
            {"write a bit", 4 * ifOutputs, [this] { writeBit(); }},
            {"turn", m_canTurn, [this] { turn(); }},
            {"unplug", m_bench.canBeUnplugged(), [this] { replug(); }},
        };
    }

private:
    void openInputs()
    {
        for (Watcher& watcher : m_watchers) {
            watcher.control = m_bench.open(CtrlInstantDi);
            for (EventId family : {EvtDiInterrupt, EvtDiStatusChange, EvtDiPatternMatch}) {
                watcher.heard.listen(watcher.control, family);
            }
        }
        m_inputs = TDioCtrlBase_getPortCount(m_watchers[0].control);
        for (auto* channel :
             objectsOf<DiintChannelImpl>(TInstantDiCtrl_getDiintChannels(m_watchers[0].control))) {
            noteEdge(TDiintChannel_getChannel(channel), TDiintChannel_getTrigEdge(channel));
        }
    }
    void openOutputs()
    {
        m_control = m_bench.open(CtrlInstantDo);
        m_outputs = TDioCtrlBase_getPortCount(m_control);
        m_canTurn = TDioFeatures_getPortProgrammable(TDioCtrlBase_getFeatures(m_control));
        for (int32_t number = 0; number < m_outputs; number++) {
            const uint8_t lines = TDioPort_getDirection(portObject(m_control, number));
            (m_canTurn ? port(number).driving : port(number).fixed) = lines;
        }
    }

    uint8_t anyLines(uint8_t among) { return uint8_t(m_run.number(0, 0xFF) & among); }
    Port& port(int32_t number) { return m_ports[size_t(number)]; }
    static DioPortImpl* portObject(DaqCtrlBaseImpl* control, int32_t number)
    {
        return static_cast<DioPortImpl*>(TArray_getItem(TDioCtrlBase_getPorts(control), number));
    }
    uint8_t inputLines(int32_t number)
    {
        return uint8_t(m_lines.model().inputs.lines & ~port(number).driving);
    }
    uint8_t outputLines(int32_t number) { return m_canTurn ? port(number).driving : port(number).fixed; }

    // From outside. They may move again before the program hears of it.
    void drive()
    {
        do {
            const int32_t number = m_run.number(0, m_inputs - 1);
            const uint8_t before = port(number).levels();
            port(number).applied = anyLines(m_lines.model().inputs.lines);
            m_run.note(std::to_string(port(number).applied) + " at port " + std::to_string(number));
            expectEvents(number, before);
            m_lines.connect(uint32_t(number), port(number).applied);
        } while (m_run.chance(20));
        hear();
    }

    void expectEvents(int32_t number, uint8_t before)
    {
        const Port& moved = port(number);
        const uint8_t now = moved.levels();
        const uint8_t edges = uint8_t((now & ~before & moved.edges[1]) | (before & ~now & moved.edges[0]));
        std::set<EventId> events;
        for (int32_t line = 0; line < 8; line++) {
            if (edges >> line & 1) {
                events.insert(EventId(EvtDiInterrupt + 8 * number + line));
            }
        }
        if ((before ^ now) & moved.changes) {
            events.insert(EventId(EvtDiStatusChange + number));
        }
        if (((before ^ moved.pattern) & moved.compared) && !((now ^ moved.pattern) & moved.compared)) {
            events.insert(EventId(EvtDiPatternMatch + number));
        }
        for (Watcher& watcher : m_watchers) {
            for (EventId event : events) {
                if (watcher.armed.contains(event)) {
                    watcher.expected[event] = snapshot();
                }
            }
        }
    }

    Levels snapshot() const
    {
        Levels levels;
        for (int32_t number = 0; number < m_inputs; number++) {
            const Port& port = m_ports[size_t(number)];
            levels.push_back(port.levels() ^ (m_bench.canBeUnplugged() ? port.inverted : 0));
        }
        return levels;
    }

    void hear()
    {
        m_bench.callHandlers();
        for (Watcher& watcher : m_watchers) {
            std::map<EventId, Levels> heard;
            for (const DiSnapEventArgs& event : watcher.heard.take(0)) {
                EXPECT_TRUE(heard.insert({event.Id, {event.Data, event.Data + event.Length}}).second);
            }
            EXPECT_EQ(heard, std::exchange(watcher.expected, {}));
        }
    }

    void read()
    {
        DaqCtrlBaseImpl* const control = m_run.oneOf(m_watchers).control;
        const int32_t first = m_run.number(0, m_inputs - 1);
        const bool goesRound = m_inputs == int32_t(m_lines.model().inputs.count); // not on an RV-339L-BE
        Levels levels(size_t(m_run.number(1, goesRound ? m_inputs : m_inputs - first)));
        Levels expected;
        for (int32_t i = 0; i < int32_t(levels.size()); i++) {
            const Port& each = port((first + i) % m_inputs);
            expected.push_back(each.levels() ^ each.inverted);
        }
        EXPECT_EQ(m_bench.insist([&] {
            return TInstantDiCtrl_ReadAny(control, first, int32_t(levels.size()), levels.data());
        }),
                  Success);
        EXPECT_EQ(levels, expected);

        uint8_t level = 0;
        const int32_t line = m_run.number(0, 7);
        EXPECT_EQ(TInstantDiCtrl_ReadBit(control, first, line, &level), Success);
        EXPECT_EQ(level, expected[0] >> line & 1);
    }

    void invert()
    {
        const int32_t number = m_run.number(0, m_inputs - 1);
        const uint8_t inverted = anyLines(m_lines.model().inputs.lines);
        DioPortImpl* const object = portObject(m_watchers[0].control, number);
        const ErrorCode result = m_bench.insist([&] { return TDioPort_setDiInversePort(object, inverted); });
        if (result != ErrorPropNotSpted) { // as some devices answer
            EXPECT_EQ(result, Success);
            port(number).inverted = inverted;
        }
    }

    // A few of all interrupts: it takes time to arm them.
    bool isChosen() { return m_run.chance(std::max(2, 50 / m_inputs)); }

    // Chooses other interrupts, and arms them.
    void watch(Watcher& watcher)
    {
        disarm(watcher);
        for (auto* channel : objectsOf<DiintChannelImpl>(TInstantDiCtrl_getDiintChannels(watcher.control))) {
            const int32_t number = TDiintChannel_getChannel(channel);
            const bool isWatched = (inputLines(number / 8) >> number % 8 & 1) && isChosen();
            EXPECT_EQ(TDiintChannel_setEnabled(channel, isWatched), Success);
            const ActiveSignal edge = m_run.chance(50) ? RisingEdge : FallingEdge;
            if (isWatched) {
                EXPECT_EQ(m_bench.insist([&] { return TDiintChannel_setTrigEdge(channel, edge); }), Success);
                noteEdge(number, edge);
                watcher.armed.insert(EventId(EvtDiInterrupt + number));
            }
        }
        for (auto* each : objectsOf<DiCosintPortImpl>(TInstantDiCtrl_getDiCosintPorts(watcher.control))) {
            const int32_t number = TDiCosintPort_getPort(each);
            port(number).changes =
                setMask(number, [&](uint8_t mask) { return TDiCosintPort_setMask(each, mask); });
            if (port(number).changes != 0) {
                watcher.armed.insert(EventId(EvtDiStatusChange + number));
            }
        }
        for (auto* each : objectsOf<DiPmintPortImpl>(TInstantDiCtrl_getDiPmintPorts(watcher.control))) {
            const int32_t number = TDiPmintPort_getPort(each);
            port(number).compared =
                setMask(number, [&](uint8_t mask) { return TDiPmintPort_setMask(each, mask); });
            port(number).pattern = anyLines(0xFF);
            EXPECT_EQ(m_bench.insist([&] { return TDiPmintPort_setPattern(each, port(number).pattern); }),
                      Success);
            if (port(number).compared != 0) {
                watcher.armed.insert(EventId(EvtDiPatternMatch + number));
            }
        }
        hear(); // nothing of the time before
        const ErrorCode result = m_bench.insist([&] { return TInstantDiCtrl_SnapStart(watcher.control); });
        EXPECT_EQ(result, m_lines.model().events.words != 0 ? Success : ErrorFuncNotSpted);
    }

    // Lines that are outputs are left out.
    uint8_t setMask(int32_t number, const std::function<ErrorCode(uint8_t)>& set)
    {
        const uint8_t mask = isChosen() ? anyLines(0xFF) : 0;
        const uint8_t taken = mask & inputLines(number);
        m_run.note("mask " + std::to_string(taken) + " at port " + std::to_string(number));
        EXPECT_EQ(m_bench.insist([&] { return set(mask); }),
                  taken == mask ? Success : WarningPropValueConflict);
        return taken;
    }

    void disarm(Watcher& watcher)
    {
        m_bench.insist([&] { return TInstantDiCtrl_SnapStop(watcher.control); });
        watcher.armed.clear();
    }

    void noteEdge(int32_t channel, ActiveSignal edge)
    {
        const auto line = uint8_t(1u << channel % 8);
        for (const ActiveSignal each : {FallingEdge, RisingEdge}) {
            uint8_t& lines = port(channel / 8).edges[each == RisingEdge];
            lines = uint8_t((lines & ~line) | (edge & each ? line : 0));
        }
    }

    void write()
    {
        const int32_t first = m_run.number(0, m_outputs - 1);
        const bool goesRound = m_outputs == int32_t(m_lines.model().outputs.count);
        writeFrom(first, m_run.number(1, goesRound ? m_outputs : m_outputs - first));
    }

    void writeFrom(int32_t first, int32_t count)
    {
        Levels levels(static_cast<size_t>(count));
        for (int32_t i = 0; i < count; i++) {
            levels[size_t(i)] = port((first + i) % m_outputs).written = anyLines(0xFF);
        }
        EXPECT_EQ(m_bench.insist([&] {
            Levels sent = levels; // some devices put what they have written in place of it
            return TInstantDoCtrl_WriteAny(m_control, first, count, sent.data());
        }),
                  Success);
        checkOutputs();
    }

    void writeBit()
    {
        const int32_t number = m_run.number(0, m_outputs - 1);
        const int32_t line = m_run.number(0, 7);
        const bool isHigh = m_run.chance(50);
        const bool exists = m_canTurn || (port(number).fixed >> line & 1);
        EXPECT_EQ(m_bench.insist([&] { return TInstantDoCtrl_WriteBit(m_control, number, line, isHigh); }),
                  exists ? Success : ErrorParamOutOfRange);
        port(number).written = uint8_t((port(number).written & ~(1u << line)) | uint32_t(isHigh) << line);
        checkOutputs();
    }

    void checkOutputs()
    {
        Levels read(static_cast<size_t>(m_outputs));
        EXPECT_EQ(TInstantDoCtrl_ReadAny(m_control, 0, m_outputs, read.data()), Success);
        for (int32_t number = 0; number < m_outputs; number++) {
            const uint8_t expected = port(number).written & outputLines(number);
            EXPECT_EQ(m_lines.outputs(uint32_t(number)) & outputLines(number), expected) << "port " << number;
            EXPECT_EQ(read[size_t(number)] & outputLines(number), expected) << "port " << number;
        }
    }

    // The program writes the port anew: what comes of lines that were inputs is up to the device.
    void turn()
    {
        constexpr DioPortDir kDirections[] = {AllLinesIn, AllLinesOut, LowLinesOut, HighLinesOut};
        for (Watcher& watcher : m_watchers) {
            disarm(watcher);
        }
        const int32_t number = m_run.number(0, m_outputs - 1);
        const DioPortDir direction = m_run.oneOf(kDirections);
        const ErrorCode result =
            m_bench.insist([&] { return TDioPort_setDirection(portObject(m_control, number), direction); });
        if (result != ErrorPropValueNotSpted) { // as devices answer that turn whole ports only
            EXPECT_EQ(result, Success);
            port(number).driving = direction;
            m_run.note("port " + std::to_string(number) + " to " + std::to_string(direction));
        }
        writeFrom(number, 1);
    }

    // The program writes its outputs anew.
    void replug()
    {
        m_bench.replug();
        hear();
        if (m_outputs != 0) {
            writeFrom(0, m_outputs);
        }
    }

    RandomRun& m_run;
    Watcher m_watchers[2];
    Bench m_bench;
    sim::DigitalLines& m_lines = *m_bench.card.module<sim::DigitalLines>();
    DaqCtrlBaseImpl* m_control = nullptr; // of the outputs
    int32_t m_inputs = 0;                 // ports
    int32_t m_outputs = 0;
    bool m_canTurn = false;
    std::vector<Port> m_ports{std::max(m_lines.model().inputs.count, m_lines.model().outputs.count)};
};

class DigitalLines : public testing::TestWithParam<ProductId> {};
INSTANTIATE_TEST_SUITE_P(, DigitalLines, testing::ValuesIn(productsWith<sim::DigitalLines>()));

TEST_P(DigitalLines, AreReadAndHeardAsTheyAre)
{
    runRandomly<Lines>(GetParam(), 60);
}

} // namespace

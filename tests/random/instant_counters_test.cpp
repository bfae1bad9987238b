// Instant counters: controls of all kinds share the counters of a device, beside a count of every pulse.
#include <set>

#include "sim/modules/counters.h"
#include "tests/random/bench.h"
#include "tests/support/arrays.h"
#include "tests/support/heard_events.h"
#include "tests/support/products.h"

namespace {

constexpr uint64_t kSettled = 2'000'000; // microseconds, after which each measurement is of the present
constexpr double kTimeUp = 1;            // second; some devices tell this width when there is no pulse

struct Counter {
    uint32_t offered = 0;                 // a bit for each function
    CounterCapability function = CapNone; // that it runs for
    double pulses = 0;                    // taken or given since its start
    uint64_t steady = 0;                  // microseconds since something has changed
    bool isDelayed = false;               // a one-shot that is on its way

    sim::Pulses input = {};
    bool gate = true; // high

    // What programs have set
    bool isGated = false;                // while it counts events
    PulseWidth timer = {0.5e-3, 0.5e-3}; // that it gives
    PulseWidth modulated = {0.5e-3, 0.5e-3};
    uint32_t delay = 1; // of a one-shot, in pulses

    bool offers(CounterCapability wanted) const { return offered >> wanted & 1; }
    uint32_t wholePulses() const { return uint32_t(pulses + 1e-6); }
    const PulseWidth& given() const { return function == CapTimerPulse ? timer : modulated; }
    bool givesPulses() const { return function == CapTimerPulse || function == CapPwModulator; }

    // Pulses a second
    double rate() const
    {
        if (givesPulses()) {
            return 1 / (given().HiPeriod + given().LoPeriod);
        }
        const bool counts = (function == CapEventCounter && (gate || !isGated)) ||
                            (function == CapOneShot && isDelayed) || function == CapUdCounter;
        return counts ? input.frequency : 0;
    }
};

// A control, and what the program has told it.
struct User {
    CounterCapability function;
    DaqCtrlBaseImpl* control;
    bool mayWrite = true;
    int32_t start = -1;
    int32_t count = 1;
    bool isEnabled = false;
    bool runs = false;
};

class Counters {
public:
    Counters(ProductId product, RandomRun& run)
        : m_run(run)
        , m_bench(product, run)
    {
        const std::tuple<ControlKindBit, CounterCapability, AccessMode> kinds[] = {
            {CtrlEventCounter, CapEventCounter, ModeWrite}, {CtrlEventCounter, CapEventCounter, ModeWrite},
            {CtrlEventCounter, CapEventCounter, ModeRead},  {CtrlFreqMeter, CapFreqMeter, ModeWrite},
            {CtrlPwMeter, CapPwMeter, ModeWrite},           {CtrlOneShot, CapOneShot, ModeWrite},
            {CtrlTimerPulse, CapTimerPulse, ModeWrite},     {CtrlPwModulator, CapPwModulator, ModeWrite},
            {CtrlUdCounter, CapUdCounter, ModeWrite},
        };
        for (const auto& [kind, function, mode] : kinds) {
            if (DaqCtrlBaseImpl* const control = m_bench.open(kind, mode)) {
                m_users.push_back({function, control, mode == ModeWrite});
                m_pulses.listen(control, kind == CtrlOneShot ? EvtCntOneShot0 : EvtCntTimer0);
            }
        }
        DaqCtrlBaseImpl* const any = m_users[0].control;
        TDeviceCtrl_addEventHandler(
            TDaqCtrlBase_getDevice(any), EvtDeviceReconnected, [](void*, void*, void*) {}, nullptr);
        XCntrIndexer* const functions = TCntrFeatures_getCapabilities(TCntrCtrlBase_getFeatures(any));
        for (int32_t number = 0; number < m_size; number++) {
            for (CounterCapability function :
                 valuesOf<CounterCapability>(TCounterIndexer_getItem(functions, number))) {
                m_model[size_t(number)].offered |= 1u << function;
            }
        }
        for (User& user : m_users) { // what nobody has set is up to the device
            for (int32_t number = 0; number < m_size; number++) {
                setUp(user, number);
            }
        }
    }

    std::vector<Step> steps()
    {
        return {
            {"pass", 8, [this] { pass(); }},
            {"signal", 4, [this] { connect(anyCounter()); }},
            {"gate", 4, [this] { setGate(anyCounter(), m_run.chance(60)); }},
            {"first counter", 3, [this] { setStart(m_run.oneOf(m_users)); }},
            {"number of counters", 3, [this] { setCount(m_run.oneOf(m_users)); }},
            {"switch", 6, [this] { enable(m_run.oneOf(m_users)); }},
            {"set up", 6, [this] { setUp(m_run.oneOf(m_users), anyCounter()); }},
            {"read", 10, [this] { read(m_run.oneOf(m_users)); }},
            {"re-plug", m_bench.canBeUnplugged(), [this] { replug(); }},
        };
    }

private:
    int32_t anyCounter() { return m_run.number(0, m_size - 1); }
    Counter& counter(int32_t number) { return m_model[size_t(number % m_size)]; }

    // ---- The device

    void pass()
    {
        constexpr uint64_t kTimes[] = {1000, 20'000, 333'000, kSettled};
        const uint64_t time = m_run.oneOf(kTimes);
        std::set<int32_t> expected; // counters whose events are heard
        for (int32_t number = 0; number < m_size; number++) {
            Counter& each = counter(number);
            const uint32_t before = each.wholePulses();
            each.pulses += each.rate() * double(time) * 1e-6;
            each.steady += time;
            const bool isShot = each.isDelayed && each.wholePulses() >= each.delay;
            each.isDelayed = each.isDelayed && !isShot;
            if (hasEvent(each.function, number) &&
                (isShot || (each.function == CapTimerPulse && each.wholePulses() != before))) {
                expected.insert(number);
            }
        }
        m_bench.pass(time);
        m_bench.callHandlers();
        std::set<int32_t> heard;
        for (const CntrEventArgs& event : m_pulses.take(0)) {
            heard.insert(event.Channel);
        }
        EXPECT_EQ(heard, expected);
        check();
    }

    bool hasEvent(CounterCapability function, int32_t number) const
    {
        const std::string name = m_bench.card.product.name;
        return !name.starts_with("RV-339") && !(name == "KX-615" && function == CapOneShot) &&
               !(name.starts_with("KX-4") && number > 2);
    }

    void connect(int32_t number)
    {
        constexpr sim::Pulses kSignals[] = {{0}, {64, 0.25}, {1600, 0.5}, {160'000, 0.4}};
        counter(number).input = m_run.oneOf(kSignals);
        counter(number).steady = 0;
        m_counters.connect(uint32_t(number), counter(number).input);
    }

    void setGate(int32_t number, bool isHigh)
    {
        Counter& each = counter(number);
        if (each.function == CapOneShot && isHigh && !each.gate && !each.isDelayed) {
            each.isDelayed = true;
            each.pulses = 0;
        }
        each.gate = isHigh;
        m_counters.setGate(uint32_t(number), isHigh);
    }

    // The hardware does what the controls were told.
    void check()
    {
        for (uint32_t number = 0; number < m_model.size(); number++) {
            const Counter& each = m_model[number];
            EXPECT_EQ(m_counters.function(number), each.function) << "counter " << number;
            if (each.givesPulses()) {
                const auto [pulses, width] = m_counters.output(number);
                EXPECT_EQ(pulses, each.wholePulses()) << "counter " << number;
                EXPECT_NEAR(width.HiPeriod, each.given().HiPeriod, 1e-9) << "counter " << number;
                EXPECT_NEAR(width.LoPeriod, each.given().LoPeriod, 1e-9) << "counter " << number;
            }
        }
    }

    // ---- The controls

    // Its counters; none without a start.
    std::vector<int32_t> rangeOf(const User& user) const
    {
        std::vector<int32_t> range;
        for (int32_t i = 0; user.start >= 0 && i < user.count; i++) {
            range.push_back((user.start + i) % m_size);
        }
        return range;
    }

    void stop(User& user)
    {
        for (int32_t number : user.runs ? rangeOf(user) : std::vector<int32_t>()) {
            counter(number).function = CapNone;
            counter(number).isDelayed = false;
        }
        user.runs = false;
    }

    // It runs while it is enabled and has a range, unless one of these counters can't do its work or has
    // other.
    void start(User& user)
    {
        const std::vector<int32_t> range = rangeOf(user);
        user.runs = user.mayWrite && user.isEnabled && !range.empty() &&
                    std::ranges::all_of(range, [&](int32_t number) {
                        return counter(number).function == CapNone && counter(number).offers(user.function);
                    });
        for (int32_t number : user.runs ? range : std::vector<int32_t>()) {
            Counter& each = counter(number);
            if (user.function == CapOneShot) {
                setGate(number, false); // the next edge sets it off
            }
            each.function = user.function;
            each.isDelayed = false;
            each.pulses = 0;
            each.steady = 0;
        }
    }

    // Tells the control what the user has become. It is switched again in any case, as by a program that was
    // refused.
    template <class Change>
    void apply(User& user, Change change)
    {
        if (!user.runs) {
            start(user);
        }
        m_bench.insist(change);
        const ErrorCode result =
            m_bench.insist([&] { return TCntrCtrlBase_setEnabled(user.control, user.isEnabled); });
        EXPECT_EQ(result == Success, user.runs || !user.isEnabled || user.start < 0);
        EXPECT_EQ(TCntrCtrlBase_getRunning(user.control), user.runs);
        check();
    }

    void enable(User& user)
    {
        user.isEnabled = m_run.chance(70);
        if (!user.isEnabled) {
            stop(user);
        }
        apply(user, [] { return Success; });
    }

    void setStart(User& user)
    {
        const int32_t first = m_run.number(-1, m_size);
        const auto set = [&] { return TCntrCtrlBase_setChannelStart(user.control, first); };
        if (first == m_size) {
            EXPECT_EQ(set(), ErrorParamOutOfRange);
        } else if (first >= 0 && !counter(first).offers(user.function)) {
            EXPECT_EQ(set(), ErrorFuncNotSpted);
        } else {
            changeRange(user, user.start, first, set);
        }
    }

    void setCount(User& user)
    {
        const int32_t count = m_run.number(1, m_size);
        changeRange(user, user.count, count,
                    [&] { return TCntrCtrlBase_setChannelCount(user.control, count); });
    }

    template <class Set>
    void changeRange(User& user, int32_t& part, int32_t value, Set set)
    {
        if (part != value) {
            stop(user);
            part = value;
        }
        apply(user, set);
    }

    // Any control sets up any counter, whoever runs it.
    void setUp(User& user, int32_t number)
    {
        Counter& each = counter(number);
        if (!user.mayWrite || !each.offers(user.function)) {
            return;
        }
        void* const channel =
            TArray_getItem(TEventCounterCtrl_getChannels(user.control), number); // of any kind
        const auto set = [&](auto operation, auto value) {
            EXPECT_EQ(m_bench.insist([&] { return call(operation, channel, value); }), Success);
        };
        CntrFeaturesImpl* const features = TCntrCtrlBase_getFeatures(user.control);
        constexpr double kFrequencies[] = {50, 200, 500, 1000}; // that every device has exactly
        switch (user.function) {
        case CapEventCounter:
            if (const auto gated = valuesOf<int32_t>(TCntrFeatures_getEcGateControlOfChannels(features));
                !gated.empty() && gated[size_t(number)] != 0) {
                each.isGated = m_run.chance(50);
                set(TEcChannel_setGated, each.isGated);
                set(TEcChannel_setGatePolarity, PolarityNormal);
            }
            break;
        case CapFreqMeter: {
            const auto methods = valuesOf<FreqMeasureMethod>(TCntrFeatures_getFmMethods(features));
            set(TFmChannel_setFmMethod, m_run.oneOf(methods));
            each.steady = 0;
            break;
        }
        case CapOneShot:
            each.delay = uint32_t(m_run.number(1, 1000));
            set(TOsChannel_setDelayCount, int32_t(each.delay));
            set(TOsChannel_setClockSource, SignalDrop(SignalCounterClock0 + number));
            set(TOsChannel_setGateSource, SignalDrop(SignalCounterGate0 + number));
            set(TOsChannel_setGatePolarity, PolarityNormal);
            break;
        case CapTimerPulse: {
            const double frequency = m_run.oneOf(kFrequencies);
            each.timer = {0.5 / frequency, 0.5 / frequency};
            set(TTmrChannel_setFrequency, frequency);
            break;
        }
        case CapPwModulator:
            each.modulated = {m_run.number(1, 10) * 1e-4, m_run.number(1, 10) * 1e-4};
            set(TPoChannel_setPulseWidth, &each.modulated);
            break;
        default:
            break;
        }
        check();
    }
    template <class Channel, class Parameter, class Value>
    static ErrorCode call(ErrorCode (*operation)(Channel*, Parameter), void* channel, Value value)
    {
        return operation(static_cast<Channel*>(channel), value);
    }

    // ---- Reading

    void read(User& user)
    {
        const auto isCount = [](const Counter& each, uint32_t value) {
            EXPECT_EQ(value, each.wholePulses());
        };
        switch (user.function) {
        case CapEventCounter:
            compare<uint32_t>(user, TEventCounterCtrl_Read, isCount);
            break;
        case CapUdCounter:
            compare<uint32_t>(user, TUdCounterCtrl_Read, isCount);
            break;
        case CapFreqMeter:
            compare<double>(user, TFreqMeterCtrl_Read, [](const Counter& each, double value) {
                if (each.steady >= kSettled) {
                    EXPECT_NEAR(value, each.input.frequency, each.input.frequency * 1e-6);
                }
            });
            break;
        case CapPwMeter:
            compare<PulseWidth>(user, TPwMeterCtrl_Read, [](const Counter& each, PulseWidth value) {
                const bool isTimeUp = each.input.frequency == 0 && value.HiPeriod == kTimeUp;
                if (each.steady >= kSettled && !isTimeUp) {
                    EXPECT_NEAR(value.HiPeriod, each.input.high(), 1e-8);
                    EXPECT_NEAR(value.LoPeriod, each.input.low(), 1e-8);
                }
            });
            break;
        default:
            break;
        }
    }

    // What another control runs can be read as well, if it has the same function.
    template <class Value, class Check>
    void compare(User& user, ErrorCode (*read)(DaqCtrlBaseImpl*, int32_t, Value*), Check checkValue)
    {
        const std::vector<int32_t> range = rangeOf(user);
        const int32_t wanted = m_run.number(1, m_size + 1);
        std::vector<Value> values(static_cast<size_t>(wanted));
        const ErrorCode result = m_bench.insist([&] { return read(user.control, wanted, values.data()); });
        if (range.empty()) {
            EXPECT_EQ(result, ErrorFuncNotInited);
        } else if (std::ranges::all_of(range,
                                       [&](int32_t each) { return counter(each).offers(user.function); })) {
            EXPECT_EQ(result, wanted > user.count ? WarningParamOutOfRange : Success);
            for (size_t i = 0; i < std::min(range.size(), values.size()); i++) {
                if (counter(range[i]).function == user.function) {
                    checkValue(counter(range[i]), values[i]);
                }
            }
        }
    }

    // The program switches its controls on again when it wants to.
    void replug()
    {
        std::ranges::for_each(m_users, [this](User& user) { stop(user); });
        m_bench.replug();
        check();
    }

    RandomRun& m_run;
    HeardEvents<CntrEventArgs> m_pulses;
    Bench m_bench;
    sim::Counters& m_counters = *m_bench.card.module<sim::Counters>();
    const int32_t m_size = int32_t(m_counters.count());
    std::vector<Counter> m_model{m_counters.count()};
    std::vector<User> m_users;
};

class InstantCounters : public testing::TestWithParam<ProductId> {};
INSTANTIATE_TEST_SUITE_P(, InstantCounters, testing::ValuesIn(productsWith<sim::Counters>()));

TEST_P(InstantCounters, DoWhatTheirControlsWereTold)
{
    runRandomly<Counters>(GetParam());
}

} // namespace

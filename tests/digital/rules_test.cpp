// What the modules answer to bad input, and where the families differ in that.
#include <math.h>

#include "linux/ioctls.h"
#include "tests/digital/bench.h"
#include "tests/support/fault_sweep.h"
#include "tests/support/properties.h"

using testing::Each;

namespace {

// Words of the block that a test sets before the driver sees them.
using Words = std::map<uint32_t, uint32_t>;

struct OpenLines : Bench {
    explicit OpenLines(uint32_t product, AccessMode mode = ModeWrite, const Words& words = {})
        : Bench(product)
        , device(withWords(words), mode)
    {
        card.forgetRequests();
    }

    sim::Card& withWords(const Words& words)
    {
        for (const auto& [offset, value] : words) {
            card.block.set(offset, value);
        }
        return card;
    }

    ErrorCode write(PropertyId id, Bytes value, uint32_t flags = 0)
    {
        auto size = uint32_t(value.size());
        return module.PropAccess(id, size, value.data(), flags);
    }

    Bytes outputs() const
    {
        Bytes levels;
        for (uint32_t port = 0; port < lines().model().outputs.count; port++) {
            levels.push_back(lines().outputs(port));
        }
        return levels;
    }

    const OpenDevice device;
    DaqDioModule& module = *device.module<DaqDioModule>();
};

// `count` bytes that begin with these.
Bytes padded(Bytes bytes, size_t count, uint8_t rest = 0)
{
    bytes.resize(count, rest);
    return bytes;
}

TEST(DigitalRules, ReadsFoldTheirPortsAndWritesRefuseThem)
{
    for (const uint32_t product : productsWith<sim::DigitalLines>()) {
        OpenLines card(product);
        SCOPED_TRACE(card.card.product.name);
        DaqDioModule& module = card.module;
        const uint32_t hidden = product == ProductRV339LBE ? 3 : 0; // its kernel driver serves them, too
        const uint32_t inputs = card.lines().model().inputs.count - hidden;
        const uint32_t outputs = card.lines().model().outputs.count - hidden;
        Bytes data(20, 0xEE);
        if (inputs != 0) {
            card.write(CFG_DirectionOfPorts, Bytes(16, AllLinesIn));
            card.lines().connect(inputs - 1, 0x01);
            EXPECT_EQ(module.DiReadPort(0, 1, nullptr), ErrorBufferIsNull);
            EXPECT_EQ(module.DiReadPort(0, 0, data.data()), Success);
            EXPECT_THAT(data, Each(0xEE));
            EXPECT_EQ(module.DiReadPort(2 * inputs - 1, UINT32_MAX, data.data()), WarningParamOutOfRange);
            EXPECT_EQ(data, padded(padded({0x01}, inputs), 20, 0xEE));
        }
        if (outputs != 0) {
            card.write(CFG_DirectionOfPorts, Bytes(16, AllLinesOut));
            data.assign(20, 0x03);
            EXPECT_EQ(module.DoWritePort(0, 1, nullptr), ErrorBufferIsNull);
            EXPECT_EQ(module.DoReadPort(0, 1, nullptr), ErrorBufferIsNull);
            EXPECT_EQ(module.DoWritePort(outputs, 1, data.data()), ErrorParamOutOfRange);
            EXPECT_EQ(module.DoWritePort(0, outputs + 1, data.data()), ErrorParamOutOfRange);
            EXPECT_EQ(module.DoWritePort(0, 0, data.data()), Success);
            EXPECT_EQ(module.DoWriteBit(outputs, 0, 1), ErrorParamOutOfRange);
            EXPECT_EQ(module.DoWriteBit(0, 48, 1), ErrorParamOutOfRange);
            EXPECT_TRUE(ZelFailed(module.DoWriteBit(0, 8, 1)));
            EXPECT_THAT(card.outputs(), Each(0));
            if (hidden != 0) {
                continue;
            }
            data = padded({0x02}, outputs, 0x01); // from the last port on
            EXPECT_EQ(module.DoWritePort(outputs - 1, outputs, data.data()), Success);
            EXPECT_EQ(module.DoReadPort(outputs, outputs, data.data()), WarningParamOutOfRange);
            EXPECT_EQ(data, padded(Bytes(outputs - 1, 0x01), outputs, 0x02));
            EXPECT_EQ(card.outputs().front(), data.front());
        }
    }
}

TEST(DigitalRules, ADeviceOpenedForReadingChangesNothing)
{
    for (const uint32_t product : productsWith<sim::DigitalLines>()) {
        OpenLines card(product, ModeRead);
        SCOPED_TRACE(card.card.product.name);
        DaqDioModule& module = card.module;
        const bool modeFirst = card.isUsbModule() && product != ProductKODA161 && product != ProductKODA173;
        uint8_t levels = 0x01;
        if (card.lines().model().outputs.count != 0) {
            EXPECT_EQ(module.DoWritePort(0, 1, &levels), ErrorPrivilegeNotHeld);
            EXPECT_EQ(module.DoWriteBit(0, 0, 1), ErrorPrivilegeNotHeld);
            EXPECT_EQ(module.DoWritePort(0, 1, nullptr),
                      modeFirst ? ErrorPrivilegeNotHeld : ErrorBufferIsNull);
            EXPECT_EQ(module.DoReadPort(0, 1, &levels), Success);
            EXPECT_THAT(card.outputs(), Each(0));
        }
        if (card.lines().model().inputs.count != 0 && card.hasInterrupts()) {
            const EventId event =
                card.card.family.driver == std::string("zelrv339") ? EvtDiintChannel016 : EvtDiInterrupt;
            EventStatus status = {};
            if (askForSize(module, CFG_DiInversePorts) != ErrorPropNotSpted) {
                EXPECT_EQ(card.write(CFG_DiInversePorts, Bytes(16, 1)), ErrorPrivilegeNotHeld);
            }
            EXPECT_EQ(module.DiSnapStart(event, 0, 1, nullptr), modeFirst ? ErrorPrivilegeNotHeld : Success);
            EXPECT_EQ(module.DiSnapStop(event), modeFirst ? ErrorPrivilegeNotHeld : Success);
            EXPECT_EQ(module.EventClearFlag(event, status), Success);
        }
    }
}

TEST(DigitalRules, CountsOfTheKernelDriverAreNotTrusted)
{
    const struct {
        uint32_t product;
        Words words;
        uint32_t inputs;
        uint32_t outputs;
        ErrorCode snapshots;
    } cases[] = {
        {ProductKX981, {{0x70, 0}, {0x74, 0}}, 0, 0, ErrorFuncNotSpted},
        {ProductKX981, {{0x70, 9}, {0x74, 9}, {0x78, 0}, {0x7C, 0}, {0x80, 0}}, 2, 2, ErrorPropValueNotSpted},
        {ProductKX446, {{0x70, 0}, {0x78, 0}}, 0, 0, ErrorFuncNotSpted},
        {ProductKX446, {{0x70, ~0u}, {0x7C, ~0u}, {0x80, ~0u}, {0x84, ~0u}, {0x88, ~0u}}, 16, 16, Success},
        {ProductKX446, {{0x640, ~0u}, {0x644, 1 << 20}}, 0, 0, Success},
        {ProductKX412, {}, 8, 8, Success},
        {ProductKX405H, {{0x70, 99}, {0x7C, 99}, {0x80, 99}, {0x90, 99}}, 16, 16, Success},
        {ProductKX405H, {{0x74, ~0u}}, 0, 2, ErrorFuncNotSpted},
        {ProductKX487DI, {}, 16, 0, Success},
        {ProductKX487DO, {}, 0, 16, ErrorPropValueNotSpted},
        {ProductKODA185, {}, 0, 2, ErrorFuncNotSpted},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(&row - cases);
        OpenLines card(row.product, ModeWrite, row.words);
        const auto expectPorts = [&](auto read, uint32_t ports) {
            Bytes data(32, 0xEE);
            EXPECT_EQ((card.module.*read)(0, 32, data.data()),
                      ports != 0 ? WarningParamOutOfRange : ErrorFuncNotSpted);
            EXPECT_EQ(uint32_t(std::ranges::count(data, 0)), ports);
        };
        expectPorts(&DaqDioModule::DiReadPort, row.inputs);
        expectPorts(&DaqDioModule::DoReadPort, row.outputs);
        EXPECT_EQ(card.module.DoWriteBit(row.outputs, 0, 1),
                  row.outputs != 0 ? ErrorParamOutOfRange : ErrorFuncNotSpted);
        EXPECT_EQ(card.module.DiSnapStart(EvtDiInterrupt, 0, 1, nullptr), row.snapshots);
        for (int32_t id = CFG_DirectionOfPorts; id <= CFG_DoFreezeSignalState; id++) {
            Bytes value(128, 1);
            uint32_t size = 128;
            EXPECT_NE(card.module.PropAccess(PropertyId(id), size, value.data(), OpGet), ErrorBufferTooSmall);
            EXPECT_NE(card.write(PropertyId(id), value), ErrorBufferTooSmall);
        }
    }
}

TEST(DigitalRules, SettingsAreCheckedAndSent)
{
    const struct {
        uint32_t product;
        PropertyId id;
        Bytes value;
        ErrorCode answer;
        Bytes sent = {}; // command, count and bytes of the last request
    } cases[] = {
        {ProductKX679, CFG_DirectionOfPorts, {0xF0, 0x0F, 0xFF}, Success, {1, 3, 0xF0, 0x0F, 0xFF}},
        {ProductKX679, CFG_DirectionOfPorts, {0, 0x3F, 0}, ErrorPropValueNotSpted},
        {ProductKX679, CFG_DirectionOfPorts, {0, 0}, ErrorBufferTooSmall},
        {ProductKX679, CFG_NoiseFilterEnabledChannels, Bytes(24, 1), Success, {3, 3, 1, 1, 1}},
        {ProductKX679, CFG_DiintTriggerEdgeOfChannels, padded({2, 3}, 24, 1), Success, {1, 3, 2, 1, 1}},
        {ProductKX679, CFG_FeatureDiOpenStatePorts, {1, 1, 1}, ErrorPropReadOnly},
        {ProductKX679, CFG_DiOpenStatesOfPorts, {0, 0xFF, 0}, ErrorPropValueNotSpted},
        {ProductQD679, CFG_DiOpenStatesOfPorts, {0, 0x11, 0}, ErrorPropValueNotSpted},
        {ProductQD679, CFG_DiOpenStatesOfPorts, {0, 0, 0}, Success},
        {ProductQD655B, CFG_DirectionOfPorts, {0, 0, 0}, ErrorEventNotSpted},
        {ProductKL236, CFG_DirectionOfPorts, {0xFF, 0}, Success, {1, 2, 0xFF, 0}},
        {ProductKL236, CFG_DirectionOfPorts, {0xF0, 0}, ErrorPropValueNotSpted},
        {ProductKL247B, CFG_DirectionOfPorts, {0, 0}, ErrorPropNotSpted},
        {ProductKL258BE, CFG_DirectionOfPorts, {0x18, 0}, ErrorPropValueNotSpted},
        {ProductNM527, CFG_DirectionOfPorts, {0, 0xFF, 0x0F, 0}, ErrorPropValueNotSpted},
        {ProductRV862, CFG_DiintTriggerEdgeOfChannels, {1, 2, 3, 1}, Success, {3, 1, 0x06}},
        {ProductRV862, CFG_NoiseFilterEnabledChannels, {1, 0, 7, 0, 1}, Success, {3, 1, 0x05}},
        {ProductKX615, CFG_NoiseFilterEnabledChannels, {1, 0, 7, 0}, Success, {3, 4, 1, 0, 7, 0}},
        {ProductKX615, CFG_DiCosintEnabledChannels, {1, 1, 1, 1}, ErrorPropNotSpted},
        {ProductKX446, CFG_DirectionOfPorts, {0, 0}, ErrorPropNotSpted},
        {ProductKX446, CFG_DoFreezeEnabled, {1, 0, 0, 0}, ErrorPropNotSpted},
        {ProductKX438, CFG_DirectionOfPorts, Bytes(6, 0x3C), ErrorPropValueNotSpted},
        {ProductKX403H,
         CFG_DiintTriggerEdgeOfChannels,
         padded(padded({1, 2}, 16, 1), 32),
         Success,
         {1, 2, 0x02}},
        {ProductKX405H, CFG_DoCircuitTypeOfPorts, {3, 2}, WarningPropValueNotSpted, {4, 2, 1, 2}},
        {ProductKX487DO, CFG_DiInversePorts, {0}, ErrorParamNotSpted},
        {ProductRV339BE,
         CFG_DirectionOfPorts,
         {0xFF, 0, 0xF0, 0, 0xFF, 0x0F},
         Success,
         {1, 6, 0xFF, 0, 0xF0, 0, 0xFF, 0x0F}},
        {ProductRV339BE, CFG_DirectionOfPorts, padded({0x0F}, 6), ErrorPropValueNotSpted},
        {ProductRV339LBE, CFG_DirectionOfPorts, {0, 0xFF, 0x0F}, Success, {1, 6, 0, 0xFF, 0x0F}},
        {ProductRV325, CFG_DiintGateEnabledChannels, padded({1, 0, 1}, 16), Success, {4, 2, 0x05}},
        {ProductRV325, CFG_DiintGateEnabledChannels, padded({2}, 16), ErrorPropValueNotSpted},
        {ProductKODA173, CFG_DoCircuitTypeOfPorts, Bytes(6, 1), ErrorPropNotSpted},
        {ProductKODA185, CFG_DiInversePorts, {0, 0}, ErrorPropNotSpted},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(&row - cases);
        OpenLines card(row.product);
        EXPECT_EQ(card.write(row.id, row.value, NtfNow), row.answer);
        std::vector<sim::Request> sent = card.card.requests(IOCTL_DIO_SET_PORT);
        std::ranges::copy(card.card.requests(IOCTL_DIO_SET_INT), std::back_inserter(sent));
        ASSERT_EQ(sent.empty(), row.sent.empty());
        EXPECT_EQ(card.card.requests(IOCTL_DEV_TRIGGER_EVENT).size(), sent.empty() ? 0u : 1u);
        if (!sent.empty()) {
            Bytes expected = {row.sent[0], 0, 0, 0, 0, 0, 0, 0, row.sent[1], 0, 0, 0};
            std::ranges::copy(std::span(row.sent).subspan(2), std::back_inserter(expected));
            EXPECT_EQ(sent.back().bytes, padded(expected, 28));
        }
    }
}

// A kernel driver may leave them at 0, which is neither an edge nor a circuit.
TEST(DigitalRules, ASettingOfOneLineIsTakenWhenNobodyHasSetTheOthers)
{
    const std::pair<uint32_t, PropertyId> cases[] = {
        {ProductKX679, CFG_DiintTriggerEdgeOfChannels},
        {ProductRV862, CFG_DiintTriggerEdgeOfChannels},
        {ProductKODA161, CFG_DoCircuitTypeOfPorts},
    };
    for (const auto& [product, id] : cases) {
        OpenLines open(product);
        SCOPED_TRACE(open.card.product.name);
        const Bytes usual = readList<uint8_t>(open.module, id);
        const size_t last =
            usual.size() - 1 -
            size_t(std::ranges::find_if(usual.rbegin(), usual.rend(), std::identity()) - usual.rbegin());
        const sim::DigitalLinesModel& model = open.lines().model();
        for (const sim::Field& field : {model.edgeCodes, model.rising, model.circuitTypes}) {
            memset(open.card.block.at(field.offset, field.size), 0, field.size);
        }
        Bytes changed(usual.size());
        changed[last] = usual[last];
        EXPECT_EQ(open.write(id, changed), Success);
        EXPECT_EQ(readList<uint8_t>(open.module, id)[last], usual[last]);
    }
}

TEST(DigitalRules, BlockTimes)
{
    constexpr ErrorCode kBeyond = WarningPropValueOutOfRange;
    const struct {
        uint32_t product;
        double time;
        ErrorCode answer;
        uint32_t code;
        double read;
    } cases[] = {
        {ProductKX679, 0.0004, kBeyond, 1, 0.001},    {ProductKX679, 1, kBeyond, 255, 0.255},
        {ProductKX621, 0.0004, kBeyond, 1, 0.001},    {ProductKX621, 0.1, Success, 100, 0.1},
        {ProductKX621, -1, kBeyond, 255, 0.255},      {ProductKX621, 1e300, kBeyond, 255, 0.255},
        {ProductKX492, 0.03, kBeyond, 60, 0.06},      {ProductKX492BE, 0.0015, Success, 0, 0.001},
        {ProductKX492BE, NAN, kBeyond, 0, 0.001},     {ProductKL236, 0.001, Success, 5, 0.0008},
        {ProductKL236, 200, kBeyond, 22, 105},        {ProductKL236, NAN, kBeyond, 0, 25e-6},
        {ProductHZ730, 1, Success, 15, 0.8192},       {ProductHZ730, 200, kBeyond, 22, 104.8576},
        {ProductRV862, 0.001, kBeyond, 7, 0.016},     {ProductRV862, 1, Success, 13, 1.024},
        {ProductRV302, 0.001, Success, 6, 0.00128},   {ProductRV302, 100, kBeyond, 22, 83.9},
        {ProductKX634, 0.03, Success, 7, 0.032},      {ProductKX634, 200, kBeyond, 19, 131.072},
        {ProductKX459B, 0.001, Success, 6, 0.001024}, {ProductKX459B, 1e-5, kBeyond, 1, 32e-6},
        {ProductKX405H, 0.0001, kBeyond, 1, 0.00025}, {ProductKX425U, 0.0001, kBeyond, 7, 0.016},
        {ProductNM527, 0.00512, Success, 1, 0.01024}, {ProductNM527, 0.5, Success, 2, 0.16384},
        {ProductNM527, 1.3105, Success, 3, 1.31},     {ProductKX615, 1.3105, kBeyond, 3, 1.31},
        {ProductKODA161, 1, Success, 16, 1.31072},    {ProductKODA173, 0.001, kBeyond, 8, 0.00512},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(&row - cases);
        OpenLines card(row.product);
        double time = row.time;
        uint32_t size = sizeof time;
        EXPECT_EQ(card.module.PropAccess(CFG_NoiseFilterOverallBlockTime, size, &time, 0), row.answer);
        EXPECT_EQ(card.card.requests(IOCTL_DIO_SET_PORT).at(0).get<uint32_t>(12), row.code);
        EXPECT_DOUBLE_EQ(readProperty<double>(card.module, CFG_NoiseFilterOverallBlockTime), row.read);
        EXPECT_EQ(time == 105, row.product == ProductHZ730 && row.answer == kBeyond);
    }
}

TEST(DigitalRules, Events)
{
    constexpr uint32_t kNone = 0;
    const struct {
        uint32_t product;
        EventId event;
        bool hasHandle;
        uint32_t word; // offsets in the block
        uint32_t snapshot;
    } cases[] = {
        {ProductKX679, EvtDiCosintPort001, true, 0x3D8 + 14 * 4, 0x28E + 4 * 5},
        {ProductKX679, EvtDiintChannel001, false, kNone, kNone},
        {ProductKX679, EvtCntTimer0, false, 0x3D8 + 21 * 4, kNone},
        {ProductKL236, EvtDiStatusChange, false, kNone, kNone},
        {ProductKL236, EvtCntTimer1, false, 0xC650 + 37 * 4, kNone},
        {ProductKL247B, EvtCntTimer1, false, kNone, kNone},
        {ProductKL258BE, EvtBufferedAiDataReady, false, kNone, kNone},
        {ProductKL258BE, EvtBufferedAoStopped, false, 0x63B0 + 3 * 4, kNone},
        {ProductRV862, EvtPropertyChanged, false, kNone, kNone},
        {ProductKX621, EvtBufferedAiCacheOverflow, false, 0x5198 + 4 * 4, kNone},
        {ProductKX438B, EvtCntOneShot2, false, 0x58C + 65 * 4, kNone},
        {ProductKX615, EvtDiCosintPort000, true, 0x4CC + 5 * 4, 0x82},
        {ProductKX981_838, EvtDiPmintPort001, true, 0x1C4 + 6 * 4, 0xB2 + 5 * 4},
        {ProductKX981_838, EvtDiintChannel008, false, 0x1C4 + 4 * 4, 0xB2 + 3 * 4},
        {ProductKX446, EvtDiintChannel096, true, kNone, kNone},
        {ProductKX446, EvtCntTimer2, false, 0x9D8 + 47 * 4, 0x2B2 + 47 * 18},
        {ProductKX446, EvtCntTimer3, false, 0x9D8 + 48 * 4, kNone},
        {ProductKX405H, EvtDiintChannel016, false, 0xA10 + 16 * 4, kNone},
        {ProductKX487DI, EvtPropertyChanged, false, 0xA10 + 128 * 4, kNone},
        {ProductHZ730, EvtPropertyChanged, false, 0x1AC + 14 * 4, 0x6A + 14 * 4},
        {ProductRV339BE, EvtDiintChannel000, false, kNone, kNone},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(&row - cases);
        OpenLines card(row.product);
        const auto answer = [](bool served) { return served ? Success : ErrorEventNotSpted; };
        HANDLE handle = &handle;
        EXPECT_EQ(card.module.EventGetHandle(row.event, handle), answer(row.hasHandle));
        EXPECT_EQ(handle != nullptr, row.hasHandle);

        EventStatus status = {};
        if (row.word != kNone) {
            card.card.block.set(row.word, 77u);
        }
        EXPECT_EQ(card.module.EventGetStatus(row.event, status), answer(row.word != kNone));
        EXPECT_EQ(card.module.EventClearFlag(row.event, status), answer(row.word != kNone));
        if (row.word != kNone) {
            EXPECT_EQ(status.General.lParam, 77u);
            EXPECT_EQ(card.card.block.get<uint32_t>(row.word), 0u);
        }

        uint8_t other = 0;
        uint8_t* snapshot = &other;
        EXPECT_EQ(card.module.DiSnapStart(row.event, 0, 1, &snapshot), answer(row.snapshot != kNone));
        const bool stopsAnyChannel = row.product == ProductKX405H;
        EXPECT_EQ(card.module.DiSnapStop(row.event), answer(row.snapshot != kNone || stopsAnyChannel));
        ASSERT_EQ(snapshot != nullptr, row.snapshot != kNone);
        if (snapshot) {
            card.card.block.set<uint8_t>(row.snapshot, 0x77);
            EXPECT_EQ(*snapshot, 0x77);
        }
    }
}

TEST(DigitalRules, AKodaModuleSaysWhenNobodyHeardOfAnInversion)
{
    OpenLines card(ProductKODA161);
    card.card.refuse(IOCTL_DEV_TRIGGER_EVENT);
    EXPECT_EQ(card.write(CFG_DiInversePorts, {1, 2}, NtfNow), ErrorParamNotSpted);
    EXPECT_EQ(card.write(CFG_DiPmintValueOfPorts, {1, 2}, NtfNow), Success);
}

// Every refused request shows in the answer of the operation that sent it, and in no other.
TEST(DigitalFaults, InstantOperations)
{
    sweepModules<DaqDioModule>([](DaqDioModule& module, sim::Card&, MachineFault& fault) {
        const auto expectAnswer = [&](const std::function<ErrorCode()>& operation) {
            const bool failedBefore = fault.failed() != MachineFault::None;
            const ErrorCode result = operation();
            const bool failedNow = !failedBefore && fault.failed() != MachineFault::None;
            EXPECT_EQ(result == ErrorDeviceIoTimeOut, failedNow) << fault.description();
        };
        Bytes data(128);
        fault.arm();
        for (const PropertyId id :
             {CFG_DirectionOfPorts, CFG_NoiseFilterOverallBlockTime, CFG_NoiseFilterEnabledChannels,
              CFG_DiintTriggerEdgeOfChannels, CFG_DiintGateEnabledChannels, CFG_DiCosintEnabledChannels,
              CFG_DiPmintEnabledChannels, CFG_DiPmintValueOfPorts, CFG_DoInitialStateOfPorts,
              CFG_DiOpenStatesOfPorts, CFG_DoCircuitTypeOfPorts}) {
            uint32_t size = 128;
            module.PropAccess(id, size, data.data(), OpGet);
            expectAnswer([&] { return module.PropAccess(id, size, data.data(), 0); });
        }
        expectAnswer([&] { return module.DiReadPort(0, 1, data.data()); });
        expectAnswer([&] { return module.DoWritePort(0, 1, data.data()); });
        expectAnswer([&] { return module.DoWriteBit(0, 0, 1); });
        expectAnswer([&] { return module.DoReadPort(0, 1, data.data()); });
        for (const EventId event : {EvtDiintChannel000, EvtDiintChannel016}) {
            uint8_t* snapshot = nullptr;
            expectAnswer([&] { return module.DiSnapStart(event, 0, 1, &snapshot); });
            expectAnswer([&] { return module.DiSnapStop(event); });
            HANDLE handle = nullptr;
            const ErrorCode result = module.EventGetHandle(event, handle);
            EXPECT_EQ(handle != nullptr, result == Success);
        }
    });
}

} // namespace

// A plug-in of the older interface works like any other: each operation reaches the older object at its
// position, and what the older interface lacks is made up for.
#include <gmock/gmock.h>

#include <array>
#include <map>
#include <thread>
#include <utility>
#include <vector>

#include "sim/kernel.h"
#include "tests/support/fake_driver/fake_driver.h"
#include "xdev/legacy/orvello3_adaptor.h"
#include "xdev/prop_value.h"
#include "xdev/xdev_manager.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// An object of an older plug-in. Its virtual functions keep their arguments and answer their position, unless
// the test says otherwise.
class OlderObject {
public:
    using Word = uintptr_t;
    using Arguments = std::array<Word, 5>;

    const void* const* functions = kFunctions; // stands first, as in any object with virtual functions

    std::map<int, std::function<int32_t(const Arguments&)>> answers; // by position
    std::map<PropertyId, std::vector<uint32_t>> properties;
    std::vector<int> calls; // positions, those of property accesses apart
    Arguments arguments;    // of the last call

private:
    static constexpr int kPropertyAccess = 3;

    template <int position>
    static int32_t enter(OlderObject& self, Word a, Word b, Word c, Word d, Word e)
    {
        const Arguments arguments = {a, b, c, d, e};
        if (position == kPropertyAccess && !self.answers.contains(position)) {
            return self.accessProperty(PropertyId(a), *reinterpret_cast<uint32_t*>(b),
                                       reinterpret_cast<void*>(c), uint32_t(e));
        }
        self.calls.push_back(position);
        self.arguments = arguments;
        const auto answer = self.answers.find(position);
        return answer == self.answers.end() ? position : answer->second(arguments);
    }

    int32_t accessProperty(PropertyId id, uint32_t& size, void* buffer, uint32_t flags)
    {
        const auto found = properties.find(id);
        if (found == properties.end()) {
            return ErrorPropNotSpted;
        }
        std::vector<uint32_t>& value = found->second;
        if (flags & OpGet) {
            return DefCopyPtr(value.data(), uint32_t(value.size() * sizeof value[0]), buffer, size);
        }
        const auto* words = static_cast<const uint32_t*>(buffer);
        value.assign(words, words + size / sizeof *words);
        return Success;
    }

    template <int... positions>
    static constexpr auto makeFunctions(std::integer_sequence<int, positions...>)
    {
        return std::array{reinterpret_cast<const void*>(enter<positions>)...};
    }
    static const void* const* const kFunctions;
};

const void* const* const OlderObject::kFunctions = [] {
    static const auto functions = makeFunctions(std::make_integer_sequence<int, 32>());
    return functions.data();
}();

class OlderPlugIn : public testing::Test {
protected:
    static constexpr int kGetModule = 10; // of a device

    OlderPlugIn()
    {
        *m_factory = [this](int32_t, AccessMode, void** made) {
            *made = &m_device;
            return Success;
        };
        m_device.answers[kGetModule] = [this](const OlderObject::Arguments& arguments) {
            *reinterpret_cast<void**>(arguments[2]) = &m_module;
            return Success;
        };
        m_module.answers[2] = [](const auto&) { return ModeWrite; };
    }
    ~OlderPlugIn() override { XDevManager::CloseDevice(m_opened); }

    DaqDevModule& open(AccessMode mode = ModeWrite)
    {
        EXPECT_EQ(XDevManager::OpenDevice(addDevice("fakeolder", "Older"), mode, m_opened), Success);
        return *m_opened;
    }

    template <class Module>
    Module& openModule()
    {
        DaqModule* module = nullptr;
        EXPECT_EQ(open().GetModule(Module::Kind, 0, module), Success);
        m_module.calls.clear();
        return *static_cast<Module*>(module);
    }

    // The last operation reached the position with these arguments and handed back its answer.
    static void expect(const OlderObject& object, int position, int64_t answer,
                       const std::vector<OlderObject::Word>& arguments)
    {
        SCOPED_TRACE(position);
        EXPECT_EQ(answer, position);
        ASSERT_EQ(object.calls.back(), position);
        for (size_t i = 0; i < arguments.size(); i++) {
            EXPECT_EQ(uint32_t(object.arguments[i]), uint32_t(arguments[i])) << "argument " << i;
        }
    }

    template <class Target>
    static OlderObject::Word at(Target* target)
    {
        return OlderObject::Word(target);
    }

    sim::Kernel m_kernel;
    PlugInExport<FakeFactory> m_factory{"fakeolder", "fakeFactory"};
    OlderObject m_device;
    OlderObject m_module;
    DaqDevModule* m_opened = nullptr;

    // What operations are given.
    uint32_t m_words[4] = {};
    uint32_t* m_wordList = nullptr;
    uint8_t m_bytes[4] = {};
    uint8_t* m_byteList = nullptr;
    double m_reals[4] = {};
    wchar_t m_text[4] = {};
    void* m_buffer = nullptr;
    EventStatus m_status = {sizeof m_status, {{11, 12, 13, 14, 15}}};
};

TEST_F(OlderPlugIn, HasADeviceLikeAnyOther)
{
    DaqDevModule& device = open(ModeWriteWithReset);
    EXPECT_THAT(m_device.calls, ElementsAre(9));
    EXPECT_EQ(m_device.arguments[0], 1u);
    EXPECT_EQ(device.getIntfType(), 1);
    EXPECT_EQ(device.getMode(), ModeWriteWithReset);

    expect(m_device, 4, device.EventGetHandle(EvtDeviceRemoved, m_buffer), {EvtDeviceRemoved, at(&m_buffer)});
    expect(m_device, 5, device.EventGetStatus(EvtDeviceRemoved, m_status),
           {EvtDeviceRemoved, at(&m_status.Words[0]), at(&m_status.Words[1])});
    expect(m_device, 6, device.EventClearFlag(EvtDeviceRemoved, m_status), {EvtDeviceRemoved, 11, 12});
    expect(m_device, 8, device.Refresh(), {});
    expect(m_device, 13, device.ReadPrivRgn(1, 2, m_bytes), {1, 2, at(m_bytes)});
    expect(m_device, 14, device.WritePrivRgn(1, 2, m_bytes), {1, 2, at(m_bytes)});

    DaqModule* modules[3];
    EXPECT_EQ(device.GetModule(DaqAi, 0, modules[0]), Success);
    EXPECT_EQ(device.GetModule(DaqAi, 0, modules[1]), Success);
    EXPECT_EQ(device.GetModule(DaqAi, 1, modules[2]), Success);
    EXPECT_EQ(modules[0], modules[1]);
    EXPECT_NE(modules[0], modules[2]);
    EXPECT_EQ(modules[2]->getNumber(), 1);
    EXPECT_EQ(device.GetModule(DaqCali, 0, modules[0]), ErrorFuncNotSpted);
    EXPECT_EQ(modules[0], nullptr);
    EXPECT_EQ(device.GetModule(DaqAi, 1000, modules[0]), ErrorFuncNotSpted) << "a search has to end";
    m_device.answers[kGetModule] = [](const auto&) { return Success; }; // without a module
    EXPECT_EQ(device.GetModule(DaqAi, 2, modules[0]), ErrorFuncNotSpted);
    m_device.answers[kGetModule] = [](const auto&) { return ErrorParamOutOfRange; };
    EXPECT_EQ(device.GetModule(DaqCali, 0, modules[0]), ErrorParamOutOfRange);

    XDevManager::CloseDevice(&device);
    EXPECT_EQ(m_device.calls.back(), 7);
}

TEST_F(OlderPlugIn, TakesAddressesInPlaceOfRegisterSpaces)
{
    DaqDevModule& device = open();
    EXPECT_EQ(device.ReadRegister(0, 8, 4, m_bytes), ErrorParamOutOfRange);
    m_device.properties[CFG_DeviceBaseAddresses] = {0xE000};
    expect(m_device, 11, device.ReadRegister(3, 8, 4, m_bytes), {0xE008, 4, at(m_bytes)});
    m_device.properties[CFG_DeviceBaseAddresses] = {0xE000, 0, 0xF000, 0};
    expect(m_device, 12, device.WriteRegister(1, 8, 4, m_bytes), {0xF008, 4, at(m_bytes)});
    EXPECT_EQ(device.WriteRegister(2, 8, 4, m_bytes), ErrorParamOutOfRange);
}

TEST_F(OlderPlugIn, WritesAnalogOutputs)
{
    auto& ao = openModule<DaqAoModule>();
    expect(m_module, 7, ao.WriteSamples(1, 2, m_words, m_reals), {1, 2, at(m_words), at(m_reals)});
    expect(m_module, 8, ao.BfdAoPrepare(5, m_buffer), {5, at(&m_buffer)});
    expect(m_module, 9, ao.BfdAoRunOnce(true), {1});
    expect(m_module, 10, ao.BfdAoRun(), {});
    expect(m_module, 11, ao.BfdAoStop(3), {3});
    expect(m_module, 12, ao.BfdAoRelease(), {});
    expect(m_module, 13, ao.BfdAoScaleData(m_reals, m_bytes, 4, m_words),
           {at(m_reals), at(m_bytes), 4, at(m_words)});
}

TEST_F(OlderPlugIn, ReadsAndWritesPorts)
{
    auto& dio = openModule<DaqDioModule>();
    expect(m_module, 7, dio.DiReadPort(1, 2, m_bytes), {1, 2, at(m_bytes)});
    expect(m_module, 8, dio.DoWritePort(1, 2, m_bytes), {1, 2, at(m_bytes)});
    expect(m_module, 9, dio.DoWriteBit(1, 2, 1), {1, 2, 1});
    expect(m_module, 10, dio.DoReadPort(1, 2, m_bytes), {1, 2, at(m_bytes)});
    expect(m_module, 11, dio.DiSnapStart(EvtDiInterrupt, 1, 2, &m_byteList),
           {EvtDiInterrupt, 1, 2, at(&m_byteList)});
    expect(m_module, 12, dio.DiSnapStop(EvtDiInterrupt), {EvtDiInterrupt});
    expect(m_module, 23, dio.WdtExec(DaqDioModule::WdtFeed), {2});
}

TEST_F(OlderPlugIn, Counts)
{
    auto& counters = openModule<DaqCtModule>();
    expect(m_module, 7, counters.CtReset(1, 2), {1, 2});
    expect(m_module, 8, counters.CtRead(1, 2, m_words, m_words + 1), {1, 2, at(m_words), at(m_words + 1)});
    expect(m_module, 9, counters.CtStart(1, 2), {1, 2});
    expect(m_module, 10, counters.EcStart(1, 2), {1, 2});
    expect(m_module, 11, counters.EcRead(1, 2, m_words), {1, 2, at(m_words)});
    expect(m_module, 12, counters.OsStart(1, 2), {1, 2});
    expect(m_module, 13, counters.TmrStart(1, 2), {1, 2});
    expect(m_module, 14, counters.FmStart(1, 2), {1, 2});
    expect(m_module, 15, counters.FmRead(1, 2, m_reals), {1, 2, at(m_reals)});
    expect(m_module, 16, counters.PiStart(1, 2), {1, 2});
    expect(m_module, 17, counters.PiRead(1, 2, m_reals, m_reals + 1), {1, 2, at(m_reals), at(m_reals + 1)});
    expect(m_module, 18, counters.PoStart(1, 2), {1, 2});
    expect(m_module, 19, counters.UdStart(1, 2, 3), {1, 2, 3});
    expect(m_module, 20, counters.UdResetValue(1, 2), {1, 2});
    expect(m_module, 21, counters.UdRead(1, 2, m_words), {1, 2, at(m_words)});
    expect(m_module, 22, counters.CtSnapStart(EvtUdIndex0, 1, 2, &m_wordList, &m_wordList + 1),
           {EvtUdIndex0, 1, 2, at(&m_wordList), at(&m_wordList + 1)});
    expect(m_module, 23, counters.CtSnapStop(EvtUdIndex0), {EvtUdIndex0});
    expect(m_module, 24, counters.CCmpSetTable(1, 2, m_words), {1, 2, at(m_words)});
    expect(m_module, 25, counters.CCmpSetInterval(1, 2, 3, 4), {1, 2, 3, 4});
    expect(m_module, 26, counters.CCmpClear(1), {1});
    expect(m_module, 27, counters.CCmpAppendTable(1, 2, m_words), {1, 2, at(m_words)});
    expect(m_module, 28, counters.CCmpAppendInterval(1, 2, 3, 4), {1, 2, 3, 4});
}

TEST_F(OlderPlugIn, UpdatesFirmware)
{
    auto& firmware = openModule<DaqFwModule>();
    expect(m_module, 8, firmware.getCount(), {});
    expect(m_module, 9, firmware.getDescription(1, 4, m_text), {1, 4, at(m_text)});
    expect(m_module, 10, firmware.getNotice(1, 4, m_text), {1, 4, at(m_text)});
    expect(m_module, 11, firmware.getVersionOnDevice(1, 4, m_text), {1, 4, at(m_text)});
    expect(m_module, 12, firmware.getVersionOnFile(1, 4, m_text), {1, 4, at(m_text)});
    expect(m_module, 13, firmware.getOverwriteProgressing(1), {1});
    expect(m_module, 14, firmware.LoadFwFile(1, m_text), {1, at(m_text)});
    expect(m_module, 15, firmware.Overwrite(1, FwMandatory, m_text), {1, FwMandatory, at(m_text)});
}

// ---------------------------------------------------------------------------------------------
// Analog input

class OlderAnalogInput : public OlderPlugIn {
protected:
    OlderAnalogInput()
    {
        m_module.properties = {
            {CFG_FeatureDataSize, {2}}, {CFG_ScanChannelCount, {4}}, {CFG_SectionDataCount, {0}}};
        m_module.answers[8] = [this](const OlderObject::Arguments& arguments) {
            if (arguments[0] > m_room) {
                return ErrorMemoryNotEnough;
            }
            *reinterpret_cast<void**>(arguments[1]) = m_ring;
            return Success;
        };
    }

    uint32_t prepare(DaqAiModule& ai, uint32_t count = 0)
    {
        EXPECT_EQ(ai.BfdAiPrepare(count, m_buffer), Success);
        EXPECT_EQ(m_buffer, m_ring);
        return count;
    }

    uint32_t sectionSize() { return m_module.properties[CFG_SectionDataCount][0]; }

    uint32_t m_room = UINT32_MAX; // samples
    uint16_t m_ring[16] = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15};
};

ErrorCode write(DaqModule& module, PropertyId id, uint32_t value)
{
    return PropWriteHelper(module, id, sizeof value, &value, 0);
}

TEST_F(OlderAnalogInput, KeepsTheSizeOfASectionInLineWithItsChannels)
{
    auto& ai = openModule<DaqAiModule>();
    EXPECT_EQ(readValue<int32_t>(ai, CFG_RecordSectionLength), 1024);
    EXPECT_EQ(write(ai, CFG_RecordSectionLength, 100), Success);
    EXPECT_EQ(sectionSize(), 400u);
    EXPECT_EQ(write(ai, CFG_ScanChannelCount, 2), Success);
    EXPECT_EQ(sectionSize(), 200u);
    EXPECT_EQ(write(ai, CFG_SectionDataCount, 500), Success);
    EXPECT_EQ(write(ai, CFG_ScanChannelCount, 3), Success);
    EXPECT_EQ(sectionSize(), 500u);
    EXPECT_EQ(write(ai, CFG_RecordSectionLength, 100), Success);
    EXPECT_EQ(write(ai, CFG_ScanChannelCount, 2), Success);
    EXPECT_EQ(sectionSize(), 200u);
    uint8_t byte = 0;
    EXPECT_EQ(PropWriteHelper(ai, CFG_RecordSectionCount, sizeof byte, &byte, 0), ErrorBufferTooSmall);
    EXPECT_EQ(write(ai, CFG_RecordSectionCount, 2), Success);
    EXPECT_EQ(readValue<int32_t>(ai, CFG_RecordSectionCount), 2);
}

TEST_F(OlderAnalogInput, ChoosesTheSizeOfItsBuffer)
{
    auto& ai = openModule<DaqAiModule>();
    const auto setRate = [&](double rate) {
        std::vector<uint32_t>& words = m_module.properties[CFG_ConvertClockRatePerChannel];
        words.resize(2);
        memcpy(words.data(), &rate, sizeof rate);
    };
    write(ai, CFG_ScanChannelCount, 1);
    setRate(10);
    EXPECT_EQ(prepare(ai), 4096u);
    EXPECT_EQ(prepare(ai, 77), 77u);
    setRate(102400);
    EXPECT_EQ(prepare(ai), 102400u);
    m_room = 10000; // 100 sections, then 50, 25, 12, 6
    EXPECT_EQ(prepare(ai), 6u * 1024);
    m_room = 5000;
    EXPECT_EQ(prepare(ai), 4u * 1024);
    m_room = 1000;
    uint32_t count = 0;
    EXPECT_EQ(ai.BfdAiPrepare(count, m_buffer), ErrorMemoryNotEnough);
    EXPECT_EQ(m_buffer, nullptr); // the last one may be gone
    m_room = UINT32_MAX;
    setRate(1e300);
    EXPECT_EQ(prepare(ai), 0x1E00000u / 2);
    expect(m_module, 10, ai.BfdAiStart(), {});

    write(ai, CFG_ScanChannelCount, 4);
    write(ai, CFG_RecordSectionLength, 1000);
    write(ai, CFG_RecordSectionCount, 2);
    EXPECT_EQ(prepare(ai), 8000u);
    expect(m_module, 9, ai.BfdAiStart(), {1});
}

TEST_F(OlderAnalogInput, HandsOutWholeScansAcrossTheBuffersEnd)
{
    auto& ai = openModule<DaqAiModule>();
    m_module.answers[5] = [](const OlderObject::Arguments& arguments) {
        *reinterpret_cast<uint32_t*>(arguments[1]) = 10; // samples
        *reinterpret_cast<uint32_t*>(arguments[2]) = 13; // offset
        return Success;
    };
    m_module.answers[13] = [](const OlderObject::Arguments& arguments) {
        const auto* raw = reinterpret_cast<const uint16_t*>(arguments[0]);
        auto* scaled = reinterpret_cast<double*>(arguments[1]);
        auto& channel = *reinterpret_cast<uint32_t*>(arguments[3]);
        for (uint32_t i = 0; i < uint32_t(arguments[2]); i++) {
            scaled[i] = raw[i] + channel / 10.;
            channel = (channel + 1) % 4;
        }
        return Success;
    };
    uint32_t count = 100;
    uint16_t raw[16] = {};
    double scaled[16] = {};
    double startTime = 1;
    EXPECT_EQ(ai.BfdAiGetData(count, raw, nullptr, nullptr, nullptr, nullptr), ErrorFuncNotInited);
    prepare(ai, 16);
    EXPECT_EQ(ai.BfdAiGetData(count, raw, scaled, &startTime, nullptr, nullptr), Success);
    EXPECT_EQ(count, 8u);
    EXPECT_EQ(startTime, 0);
    EXPECT_THAT(raw, ElementsAre(13, 14, 15, 0, 1, 2, 3, 4, 0, 0, 0, 0, 0, 0, 0, 0));
    EXPECT_THAT(std::vector(scaled, scaled + 8), ElementsAre(13.1, 14.2, 15.3, 0, 1.1, 2.2, 3.3, 4));
    ai.BfdAiRelease();
    EXPECT_EQ(ai.BfdAiGetData(count, raw, nullptr, nullptr, nullptr, nullptr), ErrorFuncNotInited);
}

// Preparing anew, the plug-in frees the buffer that another program still reads.
TEST_F(OlderAnalogInput, KeepsABufferWhileItIsRead)
{
    auto& ai = openModule<DaqAiModule>();
    m_module.answers[5] = [](const OlderObject::Arguments& arguments) {
        *reinterpret_cast<uint32_t*>(arguments[1]) = 16;
        *reinterpret_cast<uint32_t*>(arguments[2]) = 0;
        return Success;
    };
    std::vector<uint16_t> ring(16);
    m_module.answers[8] = [&](const OlderObject::Arguments& arguments) {
        ring = std::vector<uint16_t>(16);
        *reinterpret_cast<void**>(arguments[1]) = ring.data();
        return Success;
    };
    uint32_t size = 16;
    void* buffer = nullptr;
    ai.BfdAiPrepare(size, buffer);
    const std::jthread reader([&](std::stop_token end) {
        while (!end.stop_requested()) {
            uint16_t raw[16];
            uint32_t count = 16;
            EXPECT_EQ(ai.BfdAiGetData(count, raw, nullptr, nullptr, nullptr, nullptr), Success);
        }
    });
    for (int i = 0; i < 1000; i++) {
        ai.BfdAiPrepare(size, buffer);
    }
}

TEST_F(OlderAnalogInput, HasAScaleTableForEachRange)
{
    auto& ai = openModule<DaqAiModule>();
    m_module.properties[CFG_VrgTypeOfChannels] = {V_0To5, V_0To10};
    uint32_t size = 0;
    MapFuncPiece piece;
    expect(m_module, 14, ai.GetScaleTable(1, size, &piece), {V_0To10, at(&size), at(&piece)});
    EXPECT_EQ(ai.GetScaleTable(2, size, &piece), ErrorParamOutOfRange);
    EXPECT_EQ(ai.SetScaleTable(1, size, &piece), ErrorFuncNotSpted);
}

TEST_F(OlderAnalogInput, RunsForAProgram)
{
    m_module.properties[CFG_FeatureConvertClockSources] = {SignalInternalClock};
    m_module.properties[CFG_FeatureChannelNumberMax] = {3};
    m_module.answers[9] = m_module.answers[10] = [](const auto&) { return Success; };
    addDevice("fakeolder", "Older");
    const DeviceInformation device = {
        .DeviceNumber = -1, .DeviceMode = ModeWrite, .ModuleIndex = 0, .Description = L"Older"};
    DaqCtrlBaseImpl* const control = TDaqCtrlBase_Create(CtrlBufferedAi);
    ASSERT_EQ(TDaqCtrlBase_setSelectedDevice(control, &device), Success);
    const auto lastCall = [&] { return std::pair(m_module.calls.back(), uint32_t(m_module.arguments[0])); };

    EXPECT_EQ(TBufferedAiCtrl_RunOnce(control), Success);
    EXPECT_EQ(lastCall(), std::pair(9, 0u));
    EXPECT_EQ(TDaqCtrlBase_getState(control), Stopped);
    m_module.answers[9] = [&](const auto&) {
        TBufferedAiCtrl_Release(control); // as another thread can
        return Success;
    };
    EXPECT_EQ(TBufferedAiCtrl_RunOnce(control), WarningFuncStopped);
    m_module.answers[9] = m_module.answers[10];
    EXPECT_EQ(TBufferedAiCtrl_Start(control), Success);
    EXPECT_EQ(lastCall(), std::pair(9, 1u));
    TBufferedAiCtrl_Stop(control);
    TBufferedAiCtrl_setStreaming(control, 1);
    EXPECT_EQ(TBufferedAiCtrl_Start(control), Success);
    EXPECT_EQ(m_module.calls.back(), 10);
    TDaqCtrlBase_Dispose(control);
}

} // namespace

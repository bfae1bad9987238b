// What the property gate answers when a driver does not know a property or refuses to write it.
#include <gtest/gtest.h>

#include <string.h>

#include <string>

#include "tests/support/fake_module.h"
#include "xdev/prop_access.h"

namespace {

using Bytes = std::vector<uint8_t>;

template <class Value, class... More>
Bytes bytesOf(Value first, More... more)
{
    const Value values[] = {first, static_cast<Value>(more)...};
    const auto* start = reinterpret_cast<const uint8_t*>(values);
    return {start, start + sizeof values};
}

template <class... Values>
Bytes u32(Values... values)
{
    return bytesOf<uint32_t>(uint32_t(values)...);
}

template <class... Values>
Bytes f64(Values... values)
{
    return bytesOf<double>(values...);
}

template <class... Values>
Bytes u8(Values... values)
{
    return bytesOf<uint8_t>(uint8_t(values)...);
}

Bytes range(IntervalType type, double min, double max)
{
    return bytesOf(MathInterval{type, min, max});
}

Bytes text(const std::wstring& text)
{
    const auto* start = reinterpret_cast<const uint8_t*>(text.c_str());
    return {start, start + (text.size() + 1) * sizeof(wchar_t)};
}

constexpr uint8_t kUntouched = 0xEE;

struct KnownProperty {
    PropertyId id;
    Bytes value;
};

class Module : public FakeModule<DaqModule> {
public:
    explicit Module(ModuleType type, const std::vector<KnownProperty>& known = {})
        : m_type(type)
    {
        for (const KnownProperty& property : known) {
            setBytes(property.id, property.value.data(), property.value.size());
        }
    }

    ModuleType getType() override { return m_type; }

private:
    ModuleType m_type;
};

struct ReadCase {
    ModuleType type;
    std::vector<KnownProperty> known;
    PropertyId id;
    ErrorCode answer;
    Bytes value; // what the buffer starts with afterwards; its size is reported unless not supported
};

// clang-format off
const ReadCase kReads[] = {
    {DaqDevice, {}, CFG_ComponentType, Success, u32(2)},
    {DaqDevice, {}, CFG_Description, ErrorPropNotSpted, text(L"Unknown device")},
    {DaqDevice, {}, CFG_DeviceBoardVersion, ErrorPropNotSpted, text(L"-1,-1,-1,-1")},
    {DaqDevice, {}, CFG_DeviceProductID, Success, u32(0)},
    {DaqDevice, {}, CFG_DeviceBaseAddresses, ErrorPropNotSpted, u8(kUntouched)},
    {DaqDevice, {}, CFG_DeviceTerminalBoardType, Success, u32(0)},
    {DaqDevice, {{CFG_DeviceSupportedTerminalBoardTypes, u32(7, 8)}}, CFG_DeviceTerminalBoardType, Success, u32(7)},
    {DaqDevice, {}, CFG_DeviceLoadingTimeInit, Success, u32(1)},
    {DaqDevice, {{CFG_DeviceHotResetPreventable, u32(1)}}, CFG_DeviceLoadingTimeInit, Success, u32(0)},

    {DaqAi, {}, CFG_Description, Success, text(L"AI")},
    {DaqAi, {}, CFG_FeatureResolutionInBit, ErrorPropNotSpted, u32(0, 0)},
    {DaqAi, {{CFG_FeatureResolutionInBit, u32(12)}}, CFG_FeatureDataSize, Success, u32(2)},
    {DaqAi, {{CFG_FeatureResolutionInBit, u32(20)}}, CFG_FeatureDataSize, Success, u32(4)},
    {DaqAi, {{CFG_FeatureResolutionInBit, u32(40)}}, CFG_FeatureDataSize, Success, u32(8)},
    {DaqAi, {}, CFG_FeatureDataSize, ErrorPropNotSpted, u32(0)},
    {DaqAi, {{CFG_FeatureResolutionInBit, u32(12)}}, CFG_FeatureDataMask, Success, u32(0xFFF)},
    {DaqAi, {{CFG_FeatureResolutionInBit, u32(32)}}, CFG_FeatureDataMask, Success, u32(0xFFFFFFFF)},
    {DaqAi, {{CFG_FeatureChannelNumberMax, u32(15)}}, CFG_ChannelCount, Success, u32(16)},
    {DaqAi, {{CFG_FeatureChannelNumberMax, u32(2)}, {CFG_FeatureVrgTypes, u32(5, 6)}}, CFG_VrgTypeOfChannels, Success, u32(5, 5, 5)},
    {DaqAi, {{CFG_FeatureChannelNumberMax, u32(1)}}, CFG_VrgTypeOfChannels, ErrorPropNotSpted, u32(-1, -1)},
    {DaqAi, {{CFG_FeatureChannelConnectionType, u32(ChannelsSingleEnded)}}, CFG_FeatureConnectionTypes, Success, u32(ConnectionSingleEnded)},
    {DaqAi, {{CFG_FeatureChannelConnectionType, u32(ChannelsDifferential)}}, CFG_FeatureConnectionTypes, Success, u32(ConnectionDifferential)},
    {DaqAi, {{CFG_FeatureChannelConnectionType, u32(ChannelsSwitchTogether)}}, CFG_FeatureConnectionTypes, Success, u32(ConnectionSingleEnded, ConnectionDifferential)},
    {DaqAi, {{CFG_FeatureChannelConnectionType, u32(ChannelsSwitchInPairs)}}, CFG_FeatureOverallConnection, Success, u32(0)},
    {DaqAi, {}, CFG_FeatureOverallConnection, Success, u32(1)},
    {DaqAi, {{CFG_FeatureChannelNumberMax, u32(1)}, {CFG_FeatureChannelConnectionType, u32(ChannelsDifferential)}}, CFG_ConnectionTypeOfChannels, Success, u32(ConnectionDifferential, ConnectionDifferential)},
    {DaqAi, {{CFG_FeatureChannelNumberMax, u32(7)}}, CFG_CjcChannel, ErrorPropNotSpted, u32(8)},
    {DaqAi, {{CFG_FeatureCjcChannels, u32(3)}}, CFG_CjcChannel, Success, u32(3)},
    {DaqAi, {}, CFG_OrderOfChannels, ErrorFuncNotSpted, {}},
    {DaqAi, {{CFG_FeatureConvertClockSources, u32(SignalExternalClock, SignalInternalClock)}}, CFG_ConvertClockSource, Success, u32(SignalExternalClock)},
    {DaqAi, {{CFG_FeatureConvertClockSources, u32(SignalExternalClock, SignalInternalClock)}}, CFG_FeatureScanChannelStartBase, Success, u32(1)},
    {DaqAi, {}, CFG_FeatureScanChannelStartBase, ErrorPropNotSpted, u32(1)},
    {DaqAi, {{CFG_ConvertClockRatePerChannel, f64(250.0)}}, CFG_ScanClockRate, ErrorPropNotSpted, f64(250.0)},
    {DaqAi, {{CFG_FeatureTriggerSources, u32(SignalNone, SignalAnalogTrigger0)}}, CFG_TriggerSourceEdge, Success, u32(RisingEdge)},
    {DaqAi, {}, CFG_TriggerSourceEdge, ErrorPropNotSpted, u32(RisingEdge)},
    {DaqAi, {{CFG_FeatureTrigger1Sources, u32(SignalNone)}}, CFG_Trigger1SourceLevel, Success, f64(0.0)},

    {DaqAo, {{CFG_FeatureConvertClockSources, u32(SignalInternalClock)}}, CFG_FeatureScanChannelStartBase, Success, u32(2)},
    {DaqAo, {{CFG_FeatureVrgTypes, u32(1, V_ExternalRefBipolar)}, {CFG_FeatureExtRefRange, range(IntervalClosed, 0, 10)}}, CFG_ExtRefValueForBipolar, Success, f64(10.0)},
    {DaqAo, {{CFG_FeatureVrgTypes, u32(1, V_ExternalRefBipolar)}, {CFG_FeatureExtRefRange, range(IntervalClosed, 0, 10)}}, CFG_ExtRefValueForUnipolar, ErrorPropNotSpted, f64(0.0)},

    {DaqDio, {{CFG_FeatureChannelNumberMax, u32(31)}}, CFG_FeaturePortsCount, Success, u32(4)},
    {DaqDio, {{CFG_FeatureChannelNumberMax, u32(31)}}, CFG_FeaturePortsType, Success, u8(InputAndOutputPort, InputAndOutputPort, InputAndOutputPort, InputAndOutputPort)},
    {DaqDio, {{CFG_FeatureChannelNumberMax, u32(11)}}, CFG_DiDataMaskOfPorts, Success, u8(0xFF, 0x0F)},
    {DaqDio, {{CFG_FeatureChannelNumberMax, u32(11)}, {CFG_FeaturePortsType, u8(InputPort, OutputPort, InputAndOutputPort)}, {CFG_FeaturePortsCount, u32(3)}}, CFG_DoDataMaskOfPorts, Success, u8(0, 0x0F, 0)},
    {DaqDio, {{CFG_FeatureChannelNumberMax, u32(7)}, {CFG_FeaturePortsType, u8(ProgrammablePort)}, {CFG_DirectionOfPorts, u8(LowLinesOut)}}, CFG_DiDataMaskOfPorts, Success, u8(0xF0)},
    {DaqDio, {{CFG_FeatureChannelNumberMax, u32(7)}, {CFG_FeaturePortsType, u8(ProgrammablePort)}, {CFG_DirectionOfPorts, u8(LowLinesOut)}}, CFG_DoDataMaskOfPorts, Success, u8(0x0F)},
    {DaqDio, {{CFG_FeatureDiintOfChannels, u8(4, 0, 1)}}, CFG_DiintTriggerEdgeOfChannels, Success, u8(1, 0, 1)},
    {DaqDio, {{CFG_FeatureDoReflectWdtFeedIntervalRange, range(IntervalClosed, 1, 65535)}}, CFG_DoReflectWdtFeedInterval, Success, f64(65535.0)},
    {DaqDio, {{CFG_FeatureDiTriggerSources, u32(SignalNone)}}, CFG_DiTriggerSourceEdge, Success, u32(RisingEdge)},
    {DaqDio, {{CFG_FeatureDoTriggerSources, u32(SignalNone)}}, CFG_DiTriggerSourceEdge, ErrorPropNotSpted, u32(RisingEdge)},

    {DaqCounter, {{CFG_FeatureChannelNumberMax, u32(3)}, {CFG_FeatureOsGatePolarities, u32(PolarityInverted)}}, CFG_OsGatePolarityOfCounters, Success, u32(PolarityInverted, PolarityInverted, PolarityInverted, PolarityInverted)},
    {DaqCounter, {{CFG_FeatureChannelNumberMax, u32(1)}}, CFG_OsOutSignalOfCounters, Success, u32(PositivePulse, PositivePulse)},
    {DaqCounter, {{CFG_FeatureChannelNumberMax, u32(1)}}, CFG_PoHiPeriodOfCounters, ErrorPropNotSpted, f64(0.08, 0.08)},
    {DaqCounter, {}, CFG_FeatureOsGateSourceOfCounter3, ErrorPropNotSpted, u32(SignalCounterGate0 + 3)},
    {DaqCounter, {{CFG_FeatureChannelNumberMax, u32(1)}}, CFG_ChipGateSourceOfCounters, ErrorPropNotSpted, u32(SignalCounterGate0, SignalCounterGate0 + 1)},
    {DaqCounter, {{CFG_FeatureChannelNumberMax, u32(1)}, {CFG_FeatureChipGateSourceOfCounter1, u32(SignalNone, SignalCounterGate0 + 1)}}, CFG_ChipGateSourceOfCounters, Success, u32(SignalCounterGate0, SignalNone)},
    {DaqCounter, {{CFG_FeatureChannelNumberMax, u32(1)}}, CFG_EcClkSourceOfCounters, Success, u32(SignalCounterClock0, SignalCounterClock0 + 1)},
    {DaqCounter, {{CFG_FeatureChannelNumberMax, u32(0)}, {CFG_FeatureChipOperationModes, u32(0, 1)}}, CFG_ChipSignalCountingTypeOfCounters, Success, u32(1)},
    {DaqCounter, {{CFG_FeatureChannelNumberMax, u32(0)}, {CFG_FeatureResolutionInBit, u32(24)}}, CFG_ChipLoadValueOfCounters, ErrorPropNotSpted, u32(0xFFFFFF)},
    {DaqCounter, {{CFG_FeatureResolutionInBit, u32(32)}}, CFG_FeatureOsDelayCountRange, Success, range(IntervalClosed, 1, 4294967295.0)},
    {DaqCounter, {{CFG_FeatureResolutionInBit, u32(16)}, {CFG_FeatureChipOperationModes, u32(0)}}, CFG_FeatureOsDelayCountRange, Success, range(IntervalClosed, 2, 65535)},
    {DaqCounter, {}, CFG_FeatureOsDelayCountRange, ErrorPropNotSpted, range({}, 0, 0)},

    {DaqCali, {{CFG_Description, text(L"its own")}}, CFG_Description, ErrorFuncNotSpted, u8(kUntouched)},
};
// clang-format on

TEST(PropertyGate, AnswersForPropertiesThatTheDriverLacks)
{
    for (const ReadCase& test : kReads) {
        SCOPED_TRACE("module type " + std::to_string(test.type) + ", property " + std::to_string(test.id));
        Module module(test.type, test.known);
        Bytes buffer(80, kUntouched);
        uint32_t size = uint32_t(buffer.size());
        EXPECT_EQ(PropReadHelper(module, test.id, size, buffer.data(), OpGet), test.answer);
        EXPECT_EQ(size, test.answer == Success ? test.value.size() : 0);
        buffer.resize(test.value.size());
        EXPECT_EQ(buffer, test.value);

        size = 0;
        PropReadHelper(module, test.id, size, nullptr, OpGet);
        EXPECT_EQ(size, test.answer == Success ? test.value.size() : 0) << "asked for the size alone";
    }
}

TEST(PropertyGate, UnknownPropertyClearsTheWholeBuffer)
{
    Module module(DaqDevice);
    Bytes buffer(9, kUntouched);
    uint32_t size = 8;
    EXPECT_EQ(PropReadHelper(module, CFG_DevicesNumber, size, buffer.data(), OpGet), ErrorPropNotSpted);
    EXPECT_EQ(size, 0u);
    EXPECT_EQ(buffer, u8(0, 0, 0, 0, 0, 0, 0, 0, kUntouched));
}

TEST(PropertyGate, TheDriversOwnAnswerStands)
{
    Module module(DaqAi, {{CFG_Description, text(L"A text longer than the buffer")}});
    Bytes buffer(8);
    uint32_t size = 8;
    EXPECT_EQ(PropReadHelper(module, CFG_Description, size, buffer.data(), OpGet), ErrorBufferTooSmall);
    EXPECT_EQ(size, 30 * sizeof(wchar_t));

    module.refuseRead(CFG_Description, ErrorDeviceIoTimeOut);
    EXPECT_EQ(PropReadHelper(module, CFG_Description, size, buffer.data(), OpGet), ErrorDeviceIoTimeOut);
}

struct WriteCase {
    ModuleType type;
    std::vector<KnownProperty> known;
    PropertyId id;
    Bytes value;
    ErrorCode refusal; // by the driver
    ErrorCode answer;
};

// clang-format off
const WriteCase kWrites[] = {
    {DaqAo, {{CFG_FeatureChannelNumberMax, u32(0)}, {CFG_FeatureVrgTypes, u32(5, 6)}}, CFG_VrgTypeOfChannels, u32(5), ErrorPropNotSpted, Success},
    {DaqAo, {{CFG_FeatureChannelNumberMax, u32(0)}, {CFG_FeatureVrgTypes, u32(5, 6)}}, CFG_VrgTypeOfChannels, u32(6), ErrorPropNotSpted, ErrorPropValueNotSpted},
    {DaqAo, {{CFG_FeatureChannelNumberMax, u32(1)}, {CFG_FeatureVrgTypes, u32(5, 6)}}, CFG_VrgTypeOfChannels, u32(5), ErrorPropNotSpted, ErrorBufferTooSmall},
    {DaqAi, {{CFG_ChannelCount, u32(8)}}, CFG_ChannelCount, u32(8, 1), ErrorPropReadOnly, Success},
    {DaqAi, {{CFG_ChannelCount, u32(8)}}, CFG_ChannelCount, u32(9), ErrorPropReadOnly, ErrorPropReadOnly},
    {DaqAi, {{CFG_ChannelCount, u32(8)}}, CFG_ChannelCount, u32(8), ErrorFuncBusy, ErrorFuncBusy},
    {DaqAi, {}, CFG_OrderOfChannels, u32(0), ErrorPropNotSpted, ErrorPropNotSpted},
    {DaqAi, {{CFG_FeatureChannelNumberMax, u32(1)}}, CFG_OrderOfChannels, u32(0, 1), ErrorPropNotSpted, ErrorPropReadOnly},
    {DaqDevice, {}, CFG_DeviceWaitingForReconnect, f64(0.0), ErrorPropNotSpted, ErrorPropNotSpted},
    {DaqDevice, {}, CFG_DeviceTerminalBoardType, u32(3), ErrorPropNotSpted, ErrorPropValueNotSpted},
    {DaqDio, {{CFG_FeatureDiintOfChannels, u8(1, 1)}}, CFG_DiintTriggerEdgeOfChannels, u8(1, 2), ErrorPropNotSpted, ErrorPropValueNotSpted},
    {DaqCounter, {{CFG_FeatureChannelNumberMax, u32(0)}, {CFG_FeatureFmMethods, u32(FmAutomatic)}}, CFG_FmCollectionPeriodOfCounters, f64(0.5), ErrorPropNotSpted, ErrorPropValueOutOfRange},
    {DaqFw, {}, CFG_Description, u32(0), Success, ErrorFuncNotSpted},
};
// clang-format on

TEST(PropertyGate, AcceptsRefusedWritesThatChangeNothing)
{
    for (const WriteCase& test : kWrites) {
        SCOPED_TRACE("module type " + std::to_string(test.type) + ", property " + std::to_string(test.id) +
                     ", first byte " + std::to_string(test.value[0]));
        Module module(test.type, test.known);
        module.refuseWrite(test.id, test.refusal);
        const uint32_t size = uint32_t(test.value.size());
        EXPECT_EQ(PropWriteHelper(module, test.id, size, test.value.data(), SysDB), test.answer);

        module.mode = ModeRead;
        EXPECT_EQ(PropWriteHelper(module, test.id, size, test.value.data(), 0),
                  test.type == DaqFw ? ErrorFuncNotSpted : ErrorPrivilegeNotHeld);
    }
}

// Else the settings that are written after it would be lost as well.
TEST(PropertyGate, AnswersAWriteThatCannotBeCompared)
{
    Module module(DaqDevice);
    module.refuseRead(CFG_DeviceTerminalBoardType, ErrorConfigDataLost);
    const uint32_t type = 0;
    EXPECT_EQ(PropWriteHelper(module, CFG_DeviceTerminalBoardType, sizeof type, &type), ErrorConfigDataLost);
}

// The value changes between the question for its size and the comparison.
class GrowingModule : public Module {
public:
    GrowingModule()
        : Module(DaqAi)
    {
    }

    ErrorCode PropAccess(PropertyId, uint32_t& size, void* buffer, uint32_t flags) override
    {
        if (!(flags & OpGet)) {
            return ErrorPropReadOnly;
        }
        return FillBuffer(uint32_t(0), buffer ? 1000 : 1, buffer, size);
    }
};

TEST(PropertyGate, ComparesNothingBeyondTheValueItMeasured)
{
    GrowingModule module;
    const uint32_t value = 0;
    EXPECT_EQ(PropWriteHelper(module, CFG_ChannelCount, sizeof value, &value, 0), ErrorPropReadOnly);
}

TEST(PropertyGate, HandsTheFlagsToTheDriver)
{
    Module module(DaqAi, {{CFG_ScanChannelCount, u32(1)}});
    const uint32_t count = 4;
    EXPECT_EQ(PropWriteHelper(module, CFG_ScanChannelCount, sizeof count, &count, UpdHW | NtfNow), Success);
    ASSERT_EQ(module.writes().size(), 1u);
    EXPECT_EQ(module.writes()[0].flags, 0x104u);
    EXPECT_EQ(module.get<uint32_t>(CFG_ScanChannelCount), 4u);
}

} // namespace

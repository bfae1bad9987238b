// The channels and ports of all children as one row: features, settings, and instant reads and writes.
#include "linux/ioctls.h"
#include "tests/fusion/rack.h"

namespace {

TEST(FusedInputs, AreReadAcrossTheModules)
{
    Rack rack({ProductKODA238, ProductKODA249, ProductKODA238});
    rack.in<sim::AnalogInput>(1).connect(7, sim::constant(1));
    rack.in<sim::AnalogInput>(3).connect(0, sim::constant(2));
    rack.in<sim::AnalogInput>(3).connect(7, sim::constant(-3));
    DaqCtrlBaseImpl* const control = rack.open(CtrlInstantAi);
    EXPECT_EQ(TAiCtrlBase_getChannelCount(control), 16);

    Values volts(3, 9);
    Words raw(3);
    EXPECT_EQ(TInstantAiCtrl_ReadAny(control, 7, 3, raw.data(), volts.data()), Success);
    EXPECT_THAT(volts, areNear({1, 2, 0}));
    EXPECT_GT(raw[1], raw[0]);
    EXPECT_GT(raw[0], raw[2]);
    volts.assign(3, 9);
    EXPECT_EQ(TInstantAiCtrl_ReadAny(control, 31, 3, nullptr, volts.data()), WarningParamOutOfRange);
    EXPECT_THAT(volts, areNear({-3, 9, 9})); // it does not go on with the first
    rack.slot(3).refuse(IOCTL_AI_READ_CH);
    EXPECT_EQ(TInstantAiCtrl_ReadAny(control, 7, 3, nullptr, volts.data()), ErrorDeviceIoTimeOut);
}

TEST(FusedInputs, MergeTheirFeatures)
{
    Rack rack({ProductKODA214, ProductKODA238, ProductKODA214, ProductKODA249});
    DaqAiModule& inputs = rack.inputs();
    EXPECT_EQ(readProperty<uint32_t>(inputs, CFG_FeatureResolutionInBit), 24u);
    EXPECT_EQ(readProperty<uint32_t>(inputs, CFG_FeatureDataMask), 0xFFFFFF00u);
    EXPECT_EQ(readProperty<double>(inputs, CFG_FeatureTriggerHysteresisIndexMax), 0.0039);
    EXPECT_THAT(readList<uint32_t>(inputs, CFG_FeatureVrgTypes),
                ElementsAre(1, 32, 0x8031, 0x8032, 0x8033, 0x8034, 0x8035, 0x8036, 0x8041));
    EXPECT_THAT(readList<uint32_t>(inputs, CFG_FeatureTriggerSources),
                ElementsAre(0, 23, 24, 25, 26, 35, 36, 37, 38, 822));
    EXPECT_THAT(readList<uint32_t>(inputs, CFG_FeatureConvertClockSources), ElementsAre(SignalInternalClock));
    EXPECT_THAT(readList<uint32_t>(inputs, CFG_FeatureMeasureTypes), ElementsAre());
    EXPECT_EQ(askForSize(inputs, CFG_FeatureBridgeResistances), ErrorPropNotSpted);
    const auto rates = readProperty<MathInterval>(inputs, CFG_FeatureConvertClockRateRange);
    EXPECT_THAT((Values{rates.Min, rates.Max}), ElementsAre(1000, 10'000));
    EXPECT_EQ(writeProperty(inputs, CFG_FeatureVrgTypes, 0), ErrorPropReadOnly);
    EXPECT_EQ(writeProperty(inputs, CFG_CjcValue, 0.0), ErrorPropNotSpted);
}

TEST(FusedInputs, GiveEachChildItsSettings)
{
    Rack rack({ProductKODA238, ProductKODA214});
    DaqAiModule& inputs = rack.inputs();
    Words ranges(8, V_Neg10To10);
    ranges.insert(ranges.end(), {V_Neg3To3, V_Neg6To6, V_Neg12To12, V_Neg3To3});
    EXPECT_EQ(writeList(inputs, CFG_VrgTypeOfChannels, ranges), Success);
    EXPECT_EQ(readList<uint32_t>(inputs, CFG_VrgTypeOfChannels), ranges);
    EXPECT_EQ(rack.in<sim::AnalogInput>(2).gainSet(1), 5u);
    EXPECT_EQ(writeList(inputs, CFG_VrgTypeOfChannels, Words(11)), ErrorBufferTooSmall);

    // The first child has no choice of coupling.
    Words couplings(12, CouplingDirect);
    couplings[9] = CouplingCapacitive;
    EXPECT_EQ(writeList(inputs, CFG_CouplingTypeOfChannels, couplings), Success);
    EXPECT_EQ(readList<uint32_t>(inputs, CFG_CouplingTypeOfChannels), couplings);
    EXPECT_EQ(writeList(inputs, CFG_CouplingTypeOfChannels, Words(12, CouplingCapacitive)),
              ErrorPropValueNotSpted);
    EXPECT_EQ(readList<uint32_t>(inputs, CFG_CouplingTypeOfChannels).back(), CouplingCapacitive);
    EXPECT_EQ(writeList(inputs, CFG_ImpedanceTypeOfChannels, Words(12)), ErrorPropNotSpted);

    MapFuncPiece always7 = {sizeof always7, 1, 1e10, {7, 0}};
    EXPECT_EQ(inputs.SetScaleTable(12, sizeof always7, &always7), ErrorParamOutOfRange);
    EXPECT_EQ(inputs.SetScaleTable(9, sizeof always7, &always7), Success);
    ranges[8] = V_Neg6To6; // which goes to all children
    EXPECT_EQ(writeList(inputs, CFG_VrgTypeOfChannels, ranges), Success);
    Values volts(2);
    EXPECT_EQ(inputs.ReadSamples(8, 2, nullptr, volts.data()), Success);
    EXPECT_THAT(volts, areNear({0, 7}));
    uint32_t size = 0;
    EXPECT_EQ(inputs.GetScaleTable(12 + 9, size, nullptr), WarningParamOutOfRange);
    EXPECT_EQ(size, sizeof always7);
}

TEST(FusedInputs, DescribeTheirSensorsInOneText)
{
    Rack rack({ProductKODA268, ProductKODA238});
    const auto describe = [&](const std::wstring& first, const std::wstring& fifth) {
        std::wstring text = first + first + first + first + fifth + L"{}{}{}{}{}{}{}";
        return writeList(rack.inputs(), CFG_SensorDescriptionOfChannels,
                         std::vector(text.c_str(), text.c_str() + text.size() + 1));
    };
    const std::wstring gauge = L"{type:4;method:0;res:120;gf:2;sensor:0}";
    EXPECT_EQ(describe(gauge, L"{}"), Success);
    EXPECT_EQ(describe(gauge, gauge), ErrorPropValueNotSpted);
    EXPECT_EQ(describe(gauge, L""), ErrorPropValueNotSpted);

    wchar_t text[1024] = L"";
    uint32_t size = sizeof text;
    EXPECT_EQ(rack.inputs().PropAccess(CFG_SensorDescriptionOfChannels, size, text, OpGet), Success);
    EXPECT_EQ(std::ranges::count(text, L'{'), 12);
    EXPECT_THAT(text, testing::HasSubstr(L"res:120"));
    EXPECT_THAT(text, testing::EndsWith(L"{}{}{}{}{}{}{}{}"));
}

TEST(FusedOutputs, AreWrittenAcrossTheModules)
{
    Rack rack({ProductKODA249, ProductKODA249});
    DaqCtrlBaseImpl* const control = rack.open(CtrlInstantAo);
    const auto& first = rack.in<sim::AnalogOutput>(1);
    const auto& second = rack.in<sim::AnalogOutput>(2);
    Values volts = {1, 2, 3};
    EXPECT_EQ(TInstantAoCtrl_WriteAny(control, 3, 3, nullptr, volts.data()), Success);
    EXPECT_THAT((Values{first.value(3), second.value(0), second.value(1)}), areNear(volts));
    Words raw = {0x12340000, 0x56780000};
    EXPECT_EQ(TInstantAoCtrl_WriteAny(control, 3, 2, raw.data(), nullptr), Success);
    EXPECT_THAT((Words{first.code(3), second.code(0)}), ElementsAre(0x1234, 0x5678));
    EXPECT_EQ(TInstantAoCtrl_WriteAny(control, 6, 3, nullptr, volts.data()), ErrorParamOutOfRange);
    volts.back() = NAN; // for the second module, and the first keeps its output too
    EXPECT_EQ(TInstantAoCtrl_WriteAny(control, 3, 3, nullptr, volts.data()), ErrorParamOutOfRange);
    EXPECT_EQ(first.code(3), 0x1234u);
    EXPECT_EQ(rack.outputs().WriteSamples(1, 0xFFFFFFFF, nullptr, volts.data()), ErrorParamOutOfRange);
}

TEST(FusedPorts, AreReadAndWrittenAcrossTheModules)
{
    Rack rack({ProductKODA161, ProductKODA185});
    rack.in<sim::DigitalLines>(1).connect(1, 0xA5);
    DaqCtrlBaseImpl* const outputs = rack.open(CtrlInstantDo);
    DaqCtrlBaseImpl* const inputs = rack.open(CtrlInstantDi);
    EXPECT_EQ(TDioCtrlBase_getPortCount(inputs), 4);

    Bytes data = {1, 2, 3};
    EXPECT_EQ(TInstantDoCtrl_WriteAny(outputs, 1, 3, data.data()), Success);
    EXPECT_EQ(TInstantDoCtrl_WriteBit(outputs, 3, 7, 1), Success);
    EXPECT_EQ(rack.in<sim::DigitalLines>(1).outputs(1), 1);
    EXPECT_EQ(rack.in<sim::DigitalLines>(2).outputs(1), 0x83);
    EXPECT_EQ(TInstantDoCtrl_ReadAny(outputs, 1, 3, data.data()), Success);
    EXPECT_THAT(data, ElementsAre(1, 2, 0x83));
    EXPECT_EQ(TInstantDiCtrl_ReadAny(inputs, 5, 4, data.data()), WarningParamOutOfRange);
    EXPECT_THAT(data, ElementsAre(0xA5, 2, 0x83)); // ports without inputs show their outputs
    EXPECT_EQ(TInstantDoCtrl_WriteAny(outputs, 3, 2, data.data()), ErrorParamOutOfRange);
    EXPECT_EQ(TInstantDoCtrl_WriteBit(outputs, 0, 8, 1), ErrorParamOutOfRange);

    const OpenDevice viewer("zelkoda", rack.fused, ModeRead);
    EXPECT_EQ(viewer.module<DaqDioModule>()->DoWritePort(0, 1, data.data()), ErrorPrivilegeNotHeld);
}

TEST(FusedPorts, CanAllBeTurned)
{
    constexpr size_t kModules = 6;
    constexpr int32_t kPorts = 36; // more than any other device has
    Rack rack(std::vector<uint32_t>(kModules, ProductKODA173));
    XArray* const ports = TDioCtrlBase_getPorts(rack.open(CtrlInstantDo));
    ASSERT_EQ(TArray_getLength(ports), kPorts);
    auto* const last = static_cast<DioPortImpl*>(TArray_getItem(ports, kPorts - 1));
    for (const DioPortDir direction : {AllLinesOut, AllLinesIn}) {
        EXPECT_EQ(TDioPort_setDirection(last, direction), Success);
        EXPECT_EQ(TDioPort_getDirection(last), direction);
    }
}

TEST(FusedPorts, MergeFeaturesAndSettings)
{
    Rack rack({ProductKODA185, ProductKODA173, ProductKODA161});
    DaqDioModule& ports = rack.ports();
    EXPECT_EQ(readProperty<uint32_t>(ports, CFG_FeatureChannelNumberMax), 79u);
    EXPECT_THAT(readList<uint8_t>(ports, CFG_FeaturePortsType), ElementsAre(2, 2, 3, 3, 3, 3, 3, 3, 2, 2));
    EXPECT_THAT(readList<uint8_t>(ports, CFG_FeatureDoCircuitSelectableTypes), ElementsAre(0, 1, 2));
    EXPECT_EQ(readList<uint64_t>(ports, CFG_FeatureNoiseFilterOfChannels)[1], 0u);
    EXPECT_EQ(readList<uint64_t>(ports, CFG_FeatureNoiseFilterOfChannels)[2], 0x0101010101010101u);
    EXPECT_EQ(writeProperty(ports, CFG_DoTriggerSource, SignalDigitalPort0 + 9), Success);
    EXPECT_EQ(writeProperty(ports, CFG_DoTriggerSource, SignalDigitalPort0 + 1), ErrorPropValueNotSpted);
    EXPECT_EQ(writeProperty(ports, CFG_DoTriggerSource, SignalDigitalInput0 + 15), ErrorPropValueNotSpted);

    Bytes directions = {0xFF, 0xFF, 0, 0xFF, 0, 0, 0, 0, 0, 0};
    EXPECT_EQ(writeList(ports, CFG_DirectionOfPorts, directions), Success);
    EXPECT_EQ(readList<uint8_t>(ports, CFG_DirectionOfPorts), directions);
    EXPECT_EQ(writeList(ports, CFG_DirectionOfPorts, Bytes(10, 0)), ErrorPropValueNotSpted);
    EXPECT_EQ(readList<uint8_t>(ports, CFG_DirectionOfPorts)[3], 0);
}

TEST(FusedScans, KeepToTheItemsThatCanBeScanned)
{
    const struct {
        uint32_t start;
        uint32_t count;
        ErrorCode counted;
        Words inEffect;
        Bytes enabled;
    } cases[] = {
        {0, 1, Success, {2, 1}, {0, 0, 1, 0, 0, 0, 0, 0}},
        {3, 3, Success, {3, 3}, {0, 0, 0, 1, 1, 1, 0, 0}},
        {8 + 4, 5, WarningPropValueOutOfRange, {4, 2}, {0, 0, 0, 0, 1, 1, 0, 0}},
        {2, 0, WarningPropValueOutOfRange, {2, 1}, {0, 0, 1, 0, 0, 0, 0, 0}},
        {6, 1, WarningPropValueOutOfRange, {8, 0}, Bytes(8)},
    };
    Rack rack({ProductKODA185, ProductKODA161, ProductKODA161, ProductKODA185});
    DaqDioModule& ports = rack.ports();
    const auto inEffect = [&] {
        return Words{readProperty<uint32_t>(ports, CFG_DiScanPortStart),
                     readProperty<uint32_t>(ports, CFG_DiScanPortCount)};
    };
    EXPECT_EQ(readList<uint8_t>(ports, CFG_DiScanEnabledPort), cases[0].enabled);
    for (const auto& row : cases) {
        SCOPED_TRACE(row.start);
        EXPECT_EQ(writeProperty(ports, CFG_DiScanPortStart, row.start),
                  row.start < 8 ? Success : WarningPropValueOutOfRange);
        EXPECT_EQ(writeProperty(ports, CFG_DiScanPortCount, row.count), row.counted);
        EXPECT_EQ(inEffect(), row.inEffect);
        EXPECT_EQ(readList<uint8_t>(ports, CFG_DiScanEnabledPort), row.enabled);
    }
    EXPECT_EQ(writeList(ports, CFG_DiScanEnabledPort, Bytes{1, 1, 0, 1, 0, 1, 1, 0}), Success);
    EXPECT_THAT(readList<uint8_t>(ports, CFG_DiScanEnabledPort), ElementsAre(0, 0, 0, 1, 0, 1, 0, 0));
    EXPECT_THAT(inEffect(), ElementsAre(3, 2));
}

TEST(FusedFunctions, ShareRateAndTriggers)
{
    Rack rack({ProductKODA249, ProductKODA214, ProductKODA161});
    const auto rates = [&] {
        return Values{readProperty<double>(rack.inputs(), CFG_ConvertClockRatePerChannel),
                      readProperty<double>(rack.outputs(), CFG_ConvertClockRatePerChannel),
                      readProperty<double>(rack.ports(), CFG_DiConvertClockRatePerPort),
                      readProperty<double>(rack.ports(), CFG_DoConvertClockRatePerPort)};
    };
    EXPECT_EQ(writeProperty(rack.outputs(), CFG_ConvertClockRatePerChannel, 3900.0), Success);
    EXPECT_THAT(rates(), testing::Each(4000));
    EXPECT_EQ(writeProperty(rack.ports(), CFG_DiConvertClockRatePerPort, 1e6), WarningPropValueOutOfRange);
    EXPECT_THAT(rates(), testing::Each(8000));

    EXPECT_EQ(askForSize(*rack.device().get(), PropertyId(INT32_MIN)), ErrorPropNotSpted);
    EXPECT_EQ(writeProperty(rack.ports(), CFG_DoTrigger1Source, INT32_MIN), ErrorPropValueNotSpted);
    EXPECT_EQ(writeProperty(rack.ports(), CFG_DoTrigger1Source, SignalAnalogInput0 + 2), Success);
    EXPECT_EQ(writeProperty(rack.inputs(), CFG_Trigger1Source, SignalAnalogInput0 + 4),
              ErrorPropValueNotSpted);
    EXPECT_EQ(readProperty<SignalDrop>(rack.outputs(), CFG_Trigger1Source), SignalAnalogInput0 + 2);
    EXPECT_EQ(writeProperty(rack.inputs(), CFG_TriggerSourceEdge, BothEdge), ErrorPropValueNotSpted);
    EXPECT_EQ(writeProperty(rack.inputs(), CFG_TriggerAction, TriggerMarks), ErrorPropValueNotSpted);
    EXPECT_EQ(writeProperty(rack.inputs(), CFG_TriggerDelayCount, -1), WarningPropValueOutOfRange);
    EXPECT_EQ(readProperty<uint32_t>(rack.outputs(), CFG_TriggerDelayCount), 0u);
    EXPECT_EQ(readProperty<uint32_t>(rack.ports(), CFG_DiTriggerDelayCount), 0xFFFFFFu);
    EXPECT_EQ(writeProperty(rack.inputs(), CFG_TriggerHysteresisIndex, 1.0), WarningPropValueOutOfRange);
    EXPECT_EQ(readProperty<double>(rack.inputs(), CFG_TriggerHysteresisIndex), 0.0039);
}

} // namespace

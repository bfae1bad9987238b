// The table of defaults, with the few words and conversions that it is written in.
#include "xdev/prop_defaults.h"

#include "xdev/prop_computed.h"

namespace {

// ---------------------------------------------------------------------------------------------
// The words of the table

enum Modules : uint8_t {
    Device = 1 << DaqDevice,
    Ai = 1 << DaqAi,
    Ao = 1 << DaqAo,
    Dio = 1 << DaqDio,
    Counter = 1 << DaqCounter,
    Analog = Ai | Ao,
    Functions = Analog | Dio | Counter,
    All = Device | Functions,
};

using enum PropRule::Support;
using enum PropRule::Times;

constexpr ErrorCode NoSuchChoice = ErrorPropValueNotSpted;
constexpr ErrorCode OutOfRange = ErrorPropValueOutOfRange;

uint64_t unchanged(uint64_t value)
{
    return value;
}

constexpr PropRule always(PropValue value, PropRule::Times times = Once)
{
    return {.support = Supported, .value = value, .times = times};
}

// Not supported, yet the buffer receives this value.
constexpr PropRule placeholder(PropValue value, PropRule::Times times = Once)
{
    return {.support = Unsupported, .value = value, .times = times};
}

// Not supported, yet the buffer receives the value of a property that holds a rate.
constexpr PropRule placeholderFrom(PropertyId rate)
{
    return {.support = Unsupported, .value = 0.0, .source = rate, .convert = unchanged};
}

// Not supported, and the buffer stays as it is.
constexpr PropRule untouched()
{
    return placeholder(PropValue());
}

// Supported if the module has `source`.
constexpr PropRule with(PropertyId source, PropValue value, PropRule::Times times = Once,
                        PropRule::Support support = IfRead)
{
    return {.support = support, .value = value, .times = times, .source = source};
}

// The first of the choices that the device offers; `value` if that cannot be read.
constexpr PropRule firstOf(PropertyId choices, PropValue value, PropRule::Times times = Once)
{
    return {.support = IfOffered, .value = value, .times = times, .source = choices, .convert = unchanged};
}

constexpr PropRule derived(PropertyId source, uint64_t (*convert)(uint64_t),
                           PropRule::Support support = IfRead, PropRule::Times times = Once)
{
    return {.support = support, .value = 0, .times = times, .source = source, .convert = convert};
}

constexpr PropRule computed(PropComputation* compute, PropertyId source = kNoProperty,
                            PropRule::Support support = Supported)
{
    return {.support = support, .source = source, .compute = compute};
}

// This property and the next seven, one for each counter: the value grows by one from each to the next.
constexpr PropRule fromCounter0(int32_t value)
{
    return {.support = Unsupported, .value = value, .familySize = MAX_CNTR_CH_COUNT};
}

// ---------------------------------------------------------------------------------------------
// Conversions

uint64_t sampleSize(uint64_t bits)
{
    const uint64_t bytes = (bits + 7) / 8;
    return bytes > 4 ? 8 : bytes == 3 ? 4 : bytes;
}

uint64_t maskOf(uint64_t bits)
{
    return bits < 32 ? (uint64_t(1) << bits) - 1 : UINT32_MAX;
}

uint64_t isZero(uint64_t value)
{
    return value == 0;
}

// By the method of scanning, channels start and come one by one or in pairs.
uint64_t scanBase(uint64_t method)
{
    return method == 0 ? 1 : 2;
}

// Single-ended or differential is one choice for all channels, unless each has its own.
uint64_t isOverall(uint64_t connection)
{
    return connection != ChannelsSwitchInPairs;
}

uint64_t portsUpToChannel(uint64_t highest)
{
    return uint32_t(highest + 8) / 8;
}

// ---------------------------------------------------------------------------------------------
// The table: what a property reads when the module does not know it, and the answer to a write that the
// module refuses. A property that is not here reads as zeros and is not supported.

struct Row {
    uint8_t modules;
    PropertyId id;
    PropRule rule;
    ErrorCode refusal = ErrorPropReadOnly;
};

// clang-format off
constexpr Row kRows[] = {
    {All,       CFG_Number,                             computed(moduleNumber)},
    {All,       CFG_ComponentType,                      computed(moduleType)},
    {Device,    CFG_Description,                        placeholder(L"Unknown device")},
    {Ai,        CFG_Description,                        always(L"AI")},
    {Ao,        CFG_Description,                        always(L"AO")},
    {Dio,       CFG_Description,                        always(L"DIO")},
    {Counter,   CFG_Description,                        always(L"Counter")},

    // devices
    {Device,    CFG_Parent,                             placeholder(-1)},
    {Device,    CFG_ChildList,                          untouched()},
    {Device,    CFG_DeviceGroupNumber,                  always(0)},
    {Device,    CFG_DeviceProductID,                    always(0)},
    {Device,    CFG_DeviceBoardID,                      always(0)},
    {Device,    CFG_DeviceBoardVersion,                 placeholder(L"-1,-1,-1,-1")},
    {Device,    CFG_DeviceDriverVersion,                placeholder(L"0,0,0,0")},
    {Device,    CFG_DeviceDllVersion,                   placeholder(L"0,0,0,0")},
    {Device,    CFG_DeviceLocation,                     untouched()},
    {Device,    CFG_DeviceBaseAddresses,                untouched()},
    {Device,    CFG_DeviceInterrupts,                   untouched()},
    {Device,    CFG_DeviceSupportedTerminalBoardTypes,  always(TerminalBoardDefault)},
    {Device,    CFG_DeviceTerminalBoardType,            firstOf(CFG_DeviceSupportedTerminalBoardTypes, TerminalBoardDefault), NoSuchChoice},
    {Device,    CFG_DeviceSupportedEvents,              untouched()},
    {Device,    CFG_DeviceHotResetPreventable,          always(0)},
    {Device,    CFG_DeviceLoadingTimeInit,              derived(CFG_DeviceHotResetPreventable, isZero, IfOffered), NoSuchChoice},
    {Device,    CFG_DeviceWaitingForReconnect,          placeholder(0.0), OutOfRange},
    {Device,    CFG_DeviceWaitingForSleep,              placeholder(0.0), OutOfRange},

    // samples and channels
    {Analog | Counter, CFG_FeatureDataSize,             derived(CFG_FeatureResolutionInBit, sampleSize)},
    {Analog,    CFG_FeatureDataMask,                    derived(CFG_FeatureResolutionInBit, maskOf)},
    {Functions, CFG_FeatureChannelNumberMax,            placeholder(-1)},
    {Ai,        CFG_ChannelCount,                       computed(channelCount)},
    {Ai,        CFG_OrderOfChannels,                    computed(orderOfChannels)},
    {Analog,    CFG_FeatureVrgTypes,                    untouched()},
    {Analog,    CFG_VrgTypeOfChannels,                  firstOf(CFG_FeatureVrgTypes, V_OMIT, PerChannel), NoSuchChoice},
    {Ai,        CFG_FeatureOverallVrgType,              always(0)},
    {Ai,        CFG_FeatureChannelConnectionType,       with(CFG_FeatureChannelNumberMax, ChannelsSingleEnded)},
    {Ai,        CFG_FeatureConnectionTypes,             computed(connectionTypes)},
    {Ai,        CFG_FeatureOverallConnection,           derived(CFG_FeatureChannelConnectionType, isOverall, Supported)},
    {Ai,        CFG_ConnectionTypeOfChannels,           firstOf(CFG_FeatureConnectionTypes, ConnectionSingleEnded, PerChannel), NoSuchChoice},
    {Ai,        CFG_BurnDetectedReturnTypeOfChannels,   firstOf(CFG_FeatureBurnDetectedReturnTypes, Current, PerChannel), NoSuchChoice},
    {Ai,        CFG_FeatureCjcChannels,                 untouched()},
    {Ai,        CFG_CjcChannel,                         computed(cjcChannel, CFG_FeatureCjcChannels, IfOffered), NoSuchChoice},
    {Ai,        CFG_CjcUpdateFrequency,                 placeholder(2.0)},
    {Ai,        CFG_CjcValue,                           placeholder(25.0)},
    {Ai,        CFG_ParentSignalConnectionChannel,      placeholder(-1)},
    {Ai,        CFG_ParentCjcConnectionChannel,         placeholder(-1)},
    {Ai,        CFG_ParentControlPort,                  placeholder(-1)},
    {Ao,        CFG_FeatureExtRefAntiPolar,             with(CFG_FeatureExtRefRange, 0)},
    {Ao,        CFG_ExtRefValueForUnipolar,             computed(externalReference, CFG_FeatureExtRefRange, IfRead)},
    {Ao,        CFG_ExtRefValueForBipolar,              computed(externalReference, CFG_FeatureExtRefRange, IfRead)},

    // clocked analog input and output
    {Ai,        CFG_FeatureChannelScanMethod,           with(CFG_FeatureConvertClockSources, SamplingInTurn, Once, IfOffered)},
    {Ao,        CFG_FeatureChannelScanMethod,           with(CFG_FeatureConvertClockSources, SamplingTogether, Once, IfOffered)},
    {Analog,    CFG_FeatureScanChannelStartBase,        derived(CFG_FeatureChannelScanMethod, scanBase, IfOffered)},
    {Analog,    CFG_FeatureScanChannelCountBase,        derived(CFG_FeatureChannelScanMethod, scanBase, IfOffered)},
    {Ai,        CFG_ScanChannelStart,                   placeholder(1)},
    {Ai,        CFG_ScanChannelCount,                   placeholder(1)},
    {Analog,    CFG_ConvertClockSource,                 firstOf(CFG_FeatureConvertClockSources, SignalInternalClock), NoSuchChoice},
    {Ai,        CFG_ScanClockSource,                    placeholder(0), NoSuchChoice},
    {Ai,        CFG_ScanClockRate,                      placeholderFrom(CFG_ConvertClockRatePerChannel)},
    {Ai,        CFG_RecordCycles,                       always(1)},
    {Analog,    CFG_TriggerSource,                      placeholder(0), NoSuchChoice},
    {Analog,    CFG_TriggerSourceEdge,                  with(CFG_FeatureTriggerSources, RisingEdge), NoSuchChoice},
    {Analog,    CFG_TriggerSourceLevel,                 with(CFG_FeatureTriggerSources, 0.0)},
    {Analog,    CFG_TriggerDelayCount,                  with(CFG_FeatureTriggerSources, 0)},
    {Analog,    CFG_TriggerAction,                      with(CFG_FeatureTriggerSources, TriggerDoesNothing), NoSuchChoice},
    {Analog,    CFG_Trigger1SourceEdge,                 with(CFG_FeatureTrigger1Sources, RisingEdge)},
    {Analog,    CFG_Trigger1SourceLevel,                with(CFG_FeatureTrigger1Sources, 0.0)},
    {Analog,    CFG_Trigger1DelayCount,                 with(CFG_FeatureTrigger1Sources, 0)},
    {Analog,    CFG_Trigger1Action,                     with(CFG_FeatureTrigger1Sources, TriggerDoesNothing)},

    // digital ports
    {Dio,       CFG_FeaturePortsCount,                  derived(CFG_FeatureChannelNumberMax, portsUpToChannel)},
    {Dio,       CFG_FeaturePortsType,                   with(CFG_FeaturePortsCount, uint8_t(InputAndOutputPort), PerPort)},
    {Dio,       CFG_DiDataMaskOfPorts,                  computed(dataMaskOfPorts)},
    {Dio,       CFG_DoDataMaskOfPorts,                  computed(dataMaskOfPorts)},
    {Dio,       CFG_DiintTriggerEdgeOfChannels,         computed(interruptEdgeOfChannels, CFG_FeatureDiintOfChannels), NoSuchChoice},
    {Dio | Counter, CFG_FeatureSnapEventSources,        placeholder(-1)},
    {Dio,       CFG_DoReflectWdtFeedInterval,           computed(maxOfRange, CFG_FeatureDoReflectWdtFeedIntervalRange, IfRead)},

    // clocked digital input and output
    {Dio,       CFG_FeatureDiPortScanMethod,            with(CFG_FeatureDiConvertClockSources, SamplingTogether)},
    {Dio,       CFG_FeatureDoPortScanMethod,            with(CFG_FeatureDoConvertClockSources, SamplingTogether)},
    {Dio,       CFG_DiConvertClockSource,               firstOf(CFG_FeatureDiConvertClockSources, SignalInternalClock)},
    {Dio,       CFG_DoConvertClockSource,               firstOf(CFG_FeatureDoConvertClockSources, SignalInternalClock)},
    {Dio,       CFG_DiScanClockRate,                    placeholderFrom(CFG_DiConvertClockRatePerPort)},
    {Dio,       CFG_DoScanClockRate,                    placeholderFrom(CFG_DoConvertClockRatePerPort)},
    {Dio,       CFG_DiPortCycles,                       placeholder(1)},
    {Dio,       CFG_DoPortCycles,                       placeholder(1)},
    {Dio,       CFG_DiTriggerSourceEdge,                with(CFG_FeatureDiTriggerSources, RisingEdge)},
    {Dio,       CFG_DiTriggerSourceLevel,               with(CFG_FeatureDiTriggerSources, 0.0)},
    {Dio,       CFG_DiTriggerDelayCount,                with(CFG_FeatureDiTriggerSources, 0)},
    {Dio,       CFG_DiTriggerAction,                    with(CFG_FeatureDiTriggerSources, TriggerDoesNothing)},
    {Dio,       CFG_DiTrigger1SourceEdge,               with(CFG_FeatureDiTrigger1Sources, RisingEdge)},
    {Dio,       CFG_DiTrigger1SourceLevel,              with(CFG_FeatureDiTrigger1Sources, 0.0)},
    {Dio,       CFG_DiTrigger1DelayCount,               with(CFG_FeatureDiTrigger1Sources, 0)},
    {Dio,       CFG_DiTrigger1Action,                   with(CFG_FeatureDiTrigger1Sources, TriggerDoesNothing)},
    {Dio,       CFG_DoTriggerSourceEdge,                with(CFG_FeatureDoTriggerSources, RisingEdge)},
    {Dio,       CFG_DoTriggerSourceLevel,               with(CFG_FeatureDoTriggerSources, 0.0)},
    {Dio,       CFG_DoTriggerDelayCount,                with(CFG_FeatureDoTriggerSources, 0)},
    {Dio,       CFG_DoTriggerAction,                    with(CFG_FeatureDoTriggerSources, TriggerDoesNothing)},
    {Dio,       CFG_DoTrigger1SourceEdge,               with(CFG_FeatureDoTrigger1Sources, RisingEdge)},
    {Dio,       CFG_DoTrigger1SourceLevel,              with(CFG_FeatureDoTrigger1Sources, 0.0)},
    {Dio,       CFG_DoTrigger1DelayCount,               with(CFG_FeatureDoTrigger1Sources, 0)},
    {Dio,       CFG_DoTrigger1Action,                   with(CFG_FeatureDoTrigger1Sources, TriggerDoesNothing)},

    // counter chips
    {Counter,   CFG_FeatureChipOperationModes,          placeholder(-1)},
    {Counter,   CFG_ChipOperationModeOfCounters,        placeholder(-1, PerChannel), NoSuchChoice},
    {Counter,   CFG_FeatureChipSignalCountingTypes,     with(CFG_FeatureChipOperationModes, DownCount, Once, IfOffered)},
    {Counter,   CFG_ChipSignalCountingTypeOfCounters,   computed(countingTypeOfCounters, CFG_FeatureChipOperationModes, IfOffered), NoSuchChoice},
    {Counter,   CFG_ChipLoadValueOfCounters,            derived(CFG_FeatureResolutionInBit, maskOf, Unsupported, PerChannel)},
    {Counter,   CFG_ChipOverCompareEnabledCounters,     placeholder(uint8_t(0), PerChannel), NoSuchChoice},
    {Counter,   CFG_ChipUnderCompareEnabledCounters,    placeholder(uint8_t(0), PerChannel), NoSuchChoice},
    {Counter,   CFG_ChipClkSourceOfCounters,            computed(sourceOfCounters, CFG_FeatureChipClkSourceOfCounter0), NoSuchChoice},
    {Counter,   CFG_FeatureChipGateSourceOfCounter0,    fromCounter0(SignalCounterGate0)},
    {Counter,   CFG_ChipGateSourceOfCounters,           computed(sourceOfCounters, CFG_FeatureChipGateSourceOfCounter0, IfOffered), NoSuchChoice},
    {Counter,   CFG_FeatureChipClkPolarities,           always(PolarityNormal)},
    {Counter,   CFG_FeatureChipGatePolarities,          always(PolarityNormal)},
    {Counter,   CFG_FeatureChipOutSignals,              always(PositivePulse, PerChannel)},
    {Counter,   CFG_ChipClkPolarityOfCounters,          firstOf(CFG_FeatureChipClkPolarities, PolarityNormal, PerChannel), NoSuchChoice},
    {Counter,   CFG_ChipGatePolarityOfCounters,         firstOf(CFG_FeatureChipGatePolarities, PolarityNormal, PerChannel), NoSuchChoice},
    {Counter,   CFG_ChipOutSignalOfCounters,            firstOf(CFG_FeatureChipOutSignals, PositivePulse, PerChannel), NoSuchChoice},

    // event counting
    {Counter,   CFG_FeatureEcClkSourceOfCounter0,       fromCounter0(SignalCounterClock0)},
    {Counter,   CFG_EcClkSourceOfCounters,              computed(sourceOfCounters, CFG_FeatureEcClkSourceOfCounter0), NoSuchChoice},
    {Counter,   CFG_FeatureEcClkPolarities,             always(PolarityNormal)},
    {Counter,   CFG_FeatureEcGatePolarities,            always(PolarityNormal)},
    {Counter,   CFG_FeatureEcGateControlOfCounters,     always(0, PerChannel)},
    {Counter,   CFG_EcClkPolarityOfCounters,            firstOf(CFG_FeatureEcClkPolarities, PolarityNormal, PerChannel), NoSuchChoice},
    {Counter,   CFG_EcGatePolarityOfCounters,           firstOf(CFG_FeatureEcGatePolarities, PolarityNormal, PerChannel), NoSuchChoice},
    {Counter,   CFG_EcGateEnabledOfCounters,            always(1, PerChannel), NoSuchChoice},

    // one-shot
    {Counter,   CFG_OsClkSourceOfCounters,              computed(sourceOfCounters, CFG_FeatureOsClkSourceOfCounter0), NoSuchChoice},
    {Counter,   CFG_FeatureOsGateSourceOfCounter0,      fromCounter0(SignalCounterGate0)},
    {Counter,   CFG_OsGateSourceOfCounters,             computed(sourceOfCounters, CFG_FeatureOsGateSourceOfCounter0, IfOffered), NoSuchChoice},
    {Counter,   CFG_FeatureOsClkPolarities,             always(PolarityNormal)},
    {Counter,   CFG_FeatureOsGatePolarities,            always(PolarityNormal)},
    {Counter,   CFG_FeatureOsOutSignals,                always(PositivePulse)},
    {Counter,   CFG_FeatureOsDelayCountRange,           computed(delayCountRange, CFG_FeatureResolutionInBit, IfOffered)},
    {Counter,   CFG_OsClkPolarityOfCounters,            firstOf(CFG_FeatureOsClkPolarities, PolarityNormal, PerChannel), NoSuchChoice},
    {Counter,   CFG_OsGatePolarityOfCounters,           firstOf(CFG_FeatureOsGatePolarities, PolarityNormal, PerChannel), NoSuchChoice},
    {Counter,   CFG_OsOutSignalOfCounters,              firstOf(CFG_FeatureOsOutSignals, PositivePulse, PerChannel), NoSuchChoice},

    // timer pulses
    {Counter,   CFG_FeatureTmrGateControlOfCounters,    always(0, PerChannel)},
    {Counter,   CFG_FeatureTmrGatePolarities,           always(PolarityNormal)},
    {Counter,   CFG_FeatureTmrOutSignals,               always(PositivePulse)},
    {Counter,   CFG_TmrGateEnabledOfCounters,           always(1, PerChannel), NoSuchChoice},
    {Counter,   CFG_TmrGatePolarityOfCounters,          firstOf(CFG_FeatureTmrGatePolarities, PolarityNormal, PerChannel), NoSuchChoice},
    {Counter,   CFG_TmrOutSignalOfCounters,             firstOf(CFG_FeatureTmrOutSignals, PositivePulse, PerChannel), NoSuchChoice},

    // measured frequencies, generated pulses, up/down counting; periods in seconds
    {Counter,   CFG_FmMethodOfCounters,                 firstOf(CFG_FeatureFmMethods, FmAutomatic, PerChannel), NoSuchChoice},
    {Counter,   CFG_FmCollectionPeriodOfCounters,       with(CFG_FeatureFmMethods, 0.0, PerChannel, IfOffered), OutOfRange},
    {Counter,   CFG_PoHiPeriodOfCounters,               placeholder(0.08, PerChannel)},
    {Counter,   CFG_PoLoPeriodOfCounters,               placeholder(0.02, PerChannel)},
    {Counter,   CFG_FeaturePoGateControlOfCounters,     always(0, PerChannel)},
    {Counter,   CFG_FeaturePoGatePolarities,            always(PolarityNormal)},
    {Counter,   CFG_PoGateEnabledOfCounters,            always(1, PerChannel), NoSuchChoice},
    {Counter,   CFG_PoGatePolarityOfCounters,           firstOf(CFG_FeaturePoGatePolarities, PolarityNormal, PerChannel), NoSuchChoice},
    {Counter,   CFG_PoOutCountOfCounters,               always(0, PerChannel), NoSuchChoice},
    {Counter,   CFG_FeatureUdInitialValues,             always(0)},
    {Counter,   CFG_UdCountingTypeOfCounters,           firstOf(CFG_FeatureUdCountingTypes, CountingNone, PerChannel), NoSuchChoice},
    {Counter,   CFG_UdInitialValueOfCounters,           firstOf(CFG_FeatureUdInitialValues, 0, PerChannel), NoSuchChoice},
    {Counter,   CFG_UdCountValueResetTimesByIndexs,     always(0, PerChannel)},
};
// clang-format on

const Row* findRow(ModuleType type, PropertyId id)
{
    for (const Row& row : kRows) {
        if (row.modules & (1u << type) && uint32_t(id) - uint32_t(row.id) < row.rule.familySize) {
            return &row;
        }
    }
    return nullptr;
}

uint32_t countOf(PropRule::Times times, const PropRead& read)
{
    if (times == PerChannel) {
        return GetChannelCountMax(read.module);
    }
    uint32_t ports = 0;
    read.other(CFG_FeaturePortsCount, ports);
    return ports;
}

ErrorCode copyValue(const PropRead& read, const PropRule& rule, uint32_t placeInFamily)
{
    uint64_t bits = rule.value.bits + placeInFamily;
    ErrorCode sourceAnswer = Success;
    if (rule.convert) {
        uint32_t capacity = rule.value.size;
        sourceAnswer = PropReadHelper(read.module, rule.source, capacity, &bits, read.flags);
        bits = rule.convert(bits);
    } else if (rule.source != kNoProperty) {
        sourceAnswer = read.probe(rule.source);
    }

    const void* const element = rule.value.text ? static_cast<const void*>(rule.value.text) : &bits;
    if (rule.times == Once) {
        return rule.answer(sourceAnswer, DefCopyPtr(element, rule.value.size, read.buffer, read.size));
    }
    const uint32_t count = countOf(rule.times, read);
    return rule.answer(sourceAnswer, FillWith(element, rule.value.size, count, read.buffer, read.size));
}

} // namespace

ErrorCode ReadPropDefault(DaqModule& module, PropertyId id, uint32_t& size, void* buffer, uint32_t flags)
{
    const Row* row = findRow(module.getType(), id);
    if (!row) {
        if (buffer) {
            memset(buffer, 0, size);
        }
        return ErrorPropNotSpted;
    }
    const PropRead read = {module, id, size, buffer, flags};
    return row->rule.compute ? row->rule.compute(read, row->rule) : copyValue(read, row->rule, id - row->id);
}

ErrorCode GetPropRefusal(ModuleType type, PropertyId id)
{
    const Row* row = findRow(type, id);
    return row ? row->refusal : ErrorPropReadOnly;
}

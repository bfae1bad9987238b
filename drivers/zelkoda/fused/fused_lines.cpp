// The digital ports of all children as one module.
#include "drivers/zelkoda/clocked_lines.h"
#include "drivers/zelkoda/fused/fused_module.h"

namespace KodaFused {

namespace {

using PortLines = uint64_t; // a byte for each line of a port

DaqDioModule& linesOf(const Child& child)
{
    return child.as<DaqDioModule>();
}

ErrorCode lastLine(const Children& children, const PropertyAccess& access)
{
    return access.answer(8 * children.items() - 1);
}

// Every fused port can be read and written.
ErrorCode portTypes(const Children& children, const PropertyAccess& access)
{
    auto types = gather<uint8_t>(children, access.id, [](const Child&) { return InputAndOutputPort; });
    std::ranges::replace_if(
        types, [](uint8_t type) { return type == InputPort || type == OutputPort; }, InputAndOutputPort);
    return answerList(access, types);
}

// With the 0 that the ports of a child without a choice report.
ErrorCode circuitTypes(const Children& children, const PropertyAccess& access)
{
    std::vector<uint8_t> types;
    bool known = false;
    for (const Child& child : children) {
        const auto [result, own] = askList<uint8_t>(*child.module, access.id);
        types.insert(types.end(), own.begin(), own.end());
        if (result == ErrorPropNotSpted) {
            types.push_back(0);
        } else {
            known = true;
        }
    }
    sortUnique(types);
    return known ? answerList(access, types) : answerNothing(access);
}

ErrorCode readDirections(const Children& children, const PropertyAccess& access)
{
    const auto fixed = [](const Child& child) { return child.inputs != 0 ? AllLinesIn : AllLinesOut; };
    return answerList(access, gather<uint8_t>(children, access.id, fixed));
}

bool isProgrammable(uint8_t type)
{
    return type >= ProgrammablePort && type <= ProgrammablePortC;
}

bool suits(uint8_t type, uint8_t direction)
{
    return (type != InputPort || direction == AllLinesIn) && (type != OutputPort || direction == AllLinesOut);
}

// Ports that have a fixed direction must be given that one.
ErrorCode writeDirections(const Children& children, const PropertyAccess& access)
{
    std::vector<uint8_t> directions(children.items());
    if (ErrorCode refusal = access.take(directions.data(), children.items())) {
        return refusal;
    }
    ErrorCode first = Success;
    bool known = false;
    for (const Child& child : children) {
        const uint8_t* const own = directions.data() + child.first;
        auto types = askList<uint8_t>(*child.module, CFG_FeaturePortsType).list;
        if (std::ranges::any_of(types, isProgrammable)) {
            known = true;
            keepFirst(first, tellList(*child.module, access.id, own, child.count, access.flags));
            continue;
        }
        types.resize(child.count, InputAndOutputPort);
        if (!std::equal(types.begin(), types.end(), own, suits)) {
            keepFirst(first, ErrorPropValueNotSpted);
        }
    }
    return known ? first : ErrorPropNotSpted;
}

// clang-format off
constexpr MergeRow kProperties[] = {
    {CFG_FeatureDataSize,                  sampleSize},
    {CFG_FeatureChannelNumberMax,          lastLine},
    {CFG_FeaturePortsType,                 portTypes},
    {CFG_FeatureNoiseFilterOfChannels,     ofItems<PortLines>},
    {CFG_FeatureNoiseFilterBlockTimeRange, widestInterval},
    {CFG_FeatureDoCircuitSelectableTypes,  circuitTypes},
    {CFG_FeatureRetriggerable,             allHave},
    {CFG_FeatureDiPortScanMethod,          constant<SamplingTogether>},
    {CFG_FeatureDiTriggersCount,           constant<kTriggers>},
    {CFG_FeatureDiTriggerActions,          triggerActions},
    {CFG_FeatureDiTrigger1Actions,         triggerActions},
    {CFG_FeatureDiTriggerDelayCountRange,  commonInterval},
    {CFG_FeatureDiTrigger1DelayCountRange, commonInterval},
    {CFG_FeatureDoPortScanMethod,          constant<SamplingTogether>},
    {CFG_FeatureDoTriggersCount,           constant<kTriggers>},
    {CFG_FeatureDoTriggerActions,          triggerActions},
    {CFG_FeatureDoTrigger1Actions,         triggerActions},
    {CFG_FeatureDoTriggerDelayCountRange,  commonInterval},
    {CFG_FeatureDoTrigger1DelayCountRange, commonInterval},

    {CFG_DirectionOfPorts,            readDirections, writeDirections},
    {CFG_NoiseFilterOverallBlockTime, firstNumber,    toAll<double, Side::Inputs>},
    {CFG_DiPortSectionLength,         firstAnswering, toAll<uint32_t, Side::Inputs>},
    {CFG_DiPortSectionCount,          firstAnswering, toAll<uint32_t, Side::Inputs>},
    {CFG_DiPortCycles,                firstAnswering, toAll<uint32_t, Side::Inputs>},
    {CFG_DoPortSectionLength,         firstAnswering, toAll<uint32_t, Side::Outputs>},
    {CFG_DoPortSectionCount,          firstAnswering, toAll<uint32_t, Side::Outputs>},
    {CFG_DoPortCycles,                firstAnswering, toAll<uint32_t, Side::Outputs>},
    itemSetting<PortLines>(CFG_NoiseFilterEnabledChannels),
    itemSetting<uint8_t>(CFG_DiInversePorts),
    itemSetting<uint8_t>(CFG_DoCircuitTypeOfPorts),
};
// clang-format on

// The ports of a piece that have this side.
uint32_t portsOn(Side side, const Piece& piece)
{
    const uint32_t ports = piece.child.items(side);
    return piece.start < ports ? std::min(piece.count, ports - piece.start) : 0;
}

ErrorCode readSide(Side side, const Piece& piece, uint8_t* data)
{
    const auto read = side == Side::Inputs ? &DaqDioModule::DiReadPort : &DaqDioModule::DoReadPort;
    return (linesOf(piece.child).*read)(piece.start, portsOn(side, piece), data + piece.done);
}

class FusedLines final : public FusedModule<DaqDioModule> {
public:
    using FusedModule::FusedModule;

    ErrorCode DiReadPort(uint32_t start, uint32_t count, uint8_t* data) override
    {
        return read(Side::Inputs, start, count, data);
    }
    ErrorCode DoReadPort(uint32_t start, uint32_t count, uint8_t* data) override
    {
        return read(Side::Outputs, start, count, data);
    }

    // Ports without outputs are skipped.
    ErrorCode DoWritePort(uint32_t start, uint32_t count, uint8_t* data) override
    {
        return !data ? ErrorBufferIsNull : write(start, count, [&](const Piece& piece) {
            const uint32_t ports = portsOn(Side::Outputs, piece);
            return ports != 0 ? linesOf(piece.child).DoWritePort(piece.start, ports, data + piece.done)
                              : Success;
        });
    }

    ErrorCode DoWriteBit(uint32_t port, uint32_t bit, uint8_t value) override
    {
        return bit > 7 ? ErrorParamOutOfRange : write(port, 1, [&](const Piece& piece) {
            return linesOf(piece.child).DoWriteBit(piece.start, bit, value);
        });
    }

    ErrorCode BfdDiPrepare(uint32_t& count, void*& buffer) override { return m_input.prepare(count, buffer); }
    ErrorCode BfdDiStart() override { return m_input.start(); }
    ErrorCode BfdDiStop() override { return m_input.stop(); }
    ErrorCode BfdDiRelease() override { return m_input.release(); }
    ErrorCode BfdDiGetData(uint32_t& count, void* data, double* startTime, uint32_t* markCount,
                           DataMark*) override
    {
        return m_input.getData(count, data, nullptr, startTime, markCount);
    }
    ErrorCode BfdDoPrepare(uint32_t& count, void*& buffer) override
    {
        return m_output.prepare(count, buffer);
    }
    ErrorCode BfdDoRunOnce(bool asynchronous) override { return m_output.start(false, asynchronous); }
    ErrorCode BfdDoRun() override { return m_output.start(); }
    ErrorCode BfdDoStop(uint32_t action) override { return m_output.stop(action); }
    ErrorCode BfdDoRelease() override { return m_output.release(); }
    ErrorCode BfdDoSetData(uint32_t& count, void* data) override
    {
        return m_output.setData(count, data, nullptr);
    }

private:
    ErrorCode property(const PropertyAccess& access) override
    {
        const bool busy = access.id == CFG_DirectionOfPorts && (m_input.running() || m_output.running());
        return busy ? ErrorFuncBusy : FusedModule::property(access);
    }

    // Ports that lack the side show the other one, as well as they can.
    ErrorCode read(Side side, uint32_t start, uint32_t count, uint8_t* data) const
    {
        const std::lock_guard hold(m_chassis);
        if (!data) {
            return ErrorBufferIsNull;
        }
        const bool inputs = side == Side::Inputs;
        if ((inputs ? m_input : m_output).running()) {
            return ErrorFuncBusy;
        }
        const ErrorCode warning = m_children.fitRead(start, count);
        std::fill_n(data, count, 0);
        const ErrorCode result = m_children.walk(start, count, [&](const Piece& piece) {
            if (portsOn(side, piece) != 0) {
                return readSide(side, piece, data);
            }
            readSide(inputs ? Side::Outputs : Side::Inputs, piece, data);
            return Success;
        });
        return result ? result : warning;
    }

    ErrorCode write(uint32_t start, uint32_t count, const std::function<ErrorCode(const Piece&)>& writePiece)
    {
        if (!m_children.contains(start, count)) {
            return ErrorParamOutOfRange;
        }
        if (!m_chassis.writable()) {
            return ErrorPrivilegeNotHeld;
        }
        const std::lock_guard hold(m_chassis);
        return m_output.running() ? ErrorFuncBusy : m_children.walk(start, count, writePiece);
    }
};

} // namespace

constexpr PropertyId kInputRecord[] = {CFG_DiPortSectionLength, CFG_DiPortSectionCount, CFG_DiPortCycles};
constexpr PropertyId kOutputRecord[] = {CFG_DoPortSectionLength, CFG_DoPortSectionCount, CFG_DoPortCycles};

constexpr FunctionSpec kDigitalInputFunction = {
    .type = DaqDio,
    .side = Side::Inputs,
    .firstEvent = EvtBufferedDiDataReady,
    .clock = {CFG_DiConvertClockSource, CFG_DiConvertClockRatePerPort, CFG_FeatureDiConvertClockSources,
              CFG_FeatureDiConvertClockRateRange},
    .scan = {CFG_DiScanPortStart, CFG_DiScanPortCount, CFG_DiScanEnabledPort, kInputRecord},
    .triggers =
        {
            {{CFG_DiTriggerSource, CFG_DiTriggerSourceEdge, CFG_DiTriggerDelayCount, CFG_DiTriggerAction},
             CFG_FeatureDiTriggerSources},
            {{CFG_DiTrigger1Source, CFG_DiTrigger1SourceEdge, CFG_DiTrigger1DelayCount, CFG_DiTrigger1Action},
             CFG_FeatureDiTrigger1Sources},
        },
    .calls = {
        .state = [](const Child& child) { return linesOf(child).BfdDiGetState(); },
        .prepare = [](const Child& child, uint32_t& count,
                      void*& ring) { return linesOf(child).BfdDiPrepare(count, ring); },
        .start = [](const Child& child, bool) { return linesOf(child).BfdDiStart(); },
        .stop = [](const Child& child, uint32_t) { return linesOf(child).BfdDiStop(); },
        .release = [](const Child& child) { return linesOf(child).BfdDiRelease(); },
        .read =
            [](const Child& child, uint32_t& count, void* raw, double*, double* startTime) {
                return linesOf(child).BfdDiGetData(count, raw, startTime, nullptr, nullptr);
            },
        .passed = [](const Child& child) { return child.as<KodaInputsAndOutputs>().samplesPassed(); },
    },
};

constexpr FunctionSpec kDigitalOutputFunction = {
    .type = DaqDio,
    .side = Side::Outputs,
    .firstEvent = EvtBufferedDoDataTransmitted,
    .clock = {CFG_DoConvertClockSource, CFG_DoConvertClockRatePerPort, CFG_FeatureDoConvertClockSources,
              CFG_FeatureDoConvertClockRateRange},
    .scan = {CFG_DoScanPortStart, CFG_DoScanPortCount, CFG_DoScanEnabledPort, kOutputRecord},
    .triggers =
        {
            {{CFG_DoTriggerSource, CFG_DoTriggerSourceEdge, CFG_DoTriggerDelayCount, CFG_DoTriggerAction},
             CFG_FeatureDoTriggerSources},
            {{CFG_DoTrigger1Source, CFG_DoTrigger1SourceEdge, CFG_DoTrigger1DelayCount, CFG_DoTrigger1Action},
             CFG_FeatureDoTrigger1Sources},
        },
    .calls = {
        .state = [](const Child& child) { return linesOf(child).BfdDoGetState(); },
        .prepare = [](const Child& child, uint32_t& count,
                      void*& ring) { return linesOf(child).BfdDoPrepare(count, ring); },
        .start =
            [](const Child& child, bool endless) {
                return endless ? linesOf(child).BfdDoRun() : linesOf(child).BfdDoRunOnce(true);
            },
        .stop = [](const Child& child, uint32_t action) { return linesOf(child).BfdDoStop(action); },
        .release = [](const Child& child) { return linesOf(child).BfdDoRelease(); },
    },
};

std::shared_ptr<DaqModule> makeDigitalLines(Chassis& chassis, FunctionGroup& functions)
{
    return std::make_shared<FusedLines>(chassis, kProperties, functions.digitalInput,
                                        functions.digitalOutput);
}

} // namespace KodaFused

#include "xdev/prop_computed.h"

#include <math.h>

#include <vector>

namespace {

// The lines of a port that serve as inputs or as outputs. A set bit of `direction` is an output.
uint8_t dataMask(uint8_t type, uint8_t direction, uint8_t lines, bool isOutput)
{
    switch (type) {
    case InputPort:
        return isOutput ? 0 : lines;
    case OutputPort:
        return isOutput ? lines : 0;
    case InputAndOutputPort:
        return lines;
    default:
        if (type > ProgrammablePortC) {
            return type;
        }
        return isOutput ? direction : uint8_t(~direction);
    }
}

} // namespace

ErrorCode moduleNumber(const PropRead& read, const PropRule&)
{
    return DefCopyT(read.module.getNumber(), read.buffer, read.size);
}

ErrorCode moduleType(const PropRead& read, const PropRule&)
{
    return DefCopyT(read.module.getType(), read.buffer, read.size);
}

ErrorCode maxOfRange(const PropRead& read, const PropRule& rule)
{
    MathInterval range = {};
    const ErrorCode answer = read.other(rule.source, range);
    return rule.answer(answer, DefCopyT(double(range.Max), read.buffer, read.size));
}

ErrorCode channelCount(const PropRead& read, const PropRule&)
{
    return DefCopyT(GetChannelCountMax(read.module), read.buffer, read.size);
}

// Only a driver knows the order itself; the gate tells how long the list would be.
ErrorCode orderOfChannels(const PropRead& read, const PropRule&)
{
    if (read.buffer && read.size) {
        read.size = 0;
        return ErrorFuncNotSpted;
    }
    uint32_t highest = 0;
    read.other(CFG_FeatureChannelNumberMax, highest);
    read.size = highest ? (highest + 1) * uint32_t(sizeof highest) : 0;
    return Success;
}

ErrorCode connectionTypes(const PropRead& read, const PropRule&)
{
    static const uint32_t kTypes[] = {ConnectionSingleEnded, ConnectionDifferential};

    uint32_t offered = ChannelsSingleEnded;
    read.other(CFG_FeatureChannelConnectionType, offered);
    if (offered > ChannelsDifferential) {
        return DefCopyT(kTypes, read.buffer, read.size);
    }
    return DefCopyT(kTypes[offered], read.buffer, read.size);
}

ErrorCode cjcChannel(const PropRead& read, const PropRule& rule)
{
    uint32_t channel = 0;
    const ErrorCode answer = read.other(rule.source, channel);
    if (answer == ErrorPropNotSpted) {
        channel = GetChannelCountMax(read.module);
    }
    return rule.answer(answer, DefCopyT(channel, read.buffer, read.size));
}

// The highest voltage that the device takes, if it has a range that is scaled by an external reference.
ErrorCode externalReference(const PropRead& read, const PropRule& rule)
{
    const int32_t wanted =
        read.id == CFG_ExtRefValueForBipolar ? V_ExternalRefBipolar : V_ExternalRefUnipolar;
    int32_t ranges[64] = {};
    uint32_t size = sizeof ranges;
    PropReadHelper(read.module, CFG_FeatureVrgTypes, size, ranges, OpGet);
    const int32_t* end = ranges + std::min(size, uint32_t(sizeof ranges)) / sizeof *ranges;
    if (std::count<const int32_t*>(ranges, end, wanted) == 0) {
        DefCopyT(0.0, read.buffer, read.size);
        return ErrorPropNotSpted;
    }
    return maxOfRange(read, rule);
}

ErrorCode dataMaskOfPorts(const PropRead& read, const PropRule&)
{
    uint32_t count = 0;
    if (const ErrorCode answer = read.other(CFG_FeaturePortsCount, count)) {
        return answer;
    }
    std::vector<uint8_t> types(count);
    std::vector<uint8_t> directions(count);
    uint32_t size = count;
    PropReadHelper(read.module, CFG_FeaturePortsType, size, types.data(), read.flags);
    size = count;
    PropReadHelper(read.module, CFG_DirectionOfPorts, size, directions.data(), read.flags);

    uint32_t channelsLeft = GetChannelCountMax(read.module);
    for (uint32_t port = 0; port < count; port++) {
        const uint32_t channels = std::min(channelsLeft, 8u);
        const uint8_t lines = uint8_t((1u << channels) - 1);
        types[port] = dataMask(types[port], directions[port], lines, read.id == CFG_DoDataMaskOfPorts);
        channelsLeft -= channels;
    }
    return DefCopyPtr(types.data(), count, read.buffer, read.size);
}

// One for each channel that can interrupt.
ErrorCode interruptEdgeOfChannels(const PropRead& read, const PropRule& rule)
{
    const uint32_t capacity = read.size;
    const ErrorCode answer = PropReadHelper(read.module, rule.source, read.size, read.buffer, read.flags);
    if (read.buffer) {
        auto* edges = static_cast<uint8_t*>(read.buffer);
        std::replace_if(
            edges, edges + std::min(capacity, read.size), [](uint8_t edge) { return edge != 0; }, 1);
    }
    return answer;
}

// The first of the sources that the device offers for each counter.
ErrorCode sourceOfCounters(const PropRead& read, const PropRule& rule)
{
    uint32_t sources[MAX_CNTR_CH_COUNT] = {};
    const uint32_t count = std::min(GetChannelCountMax(read.module), uint32_t(MAX_CNTR_CH_COUNT));
    ErrorCode answer = ErrorPropNotSpted;
    for (uint32_t counter = 0; counter < count; counter++) {
        if (read.other(PropertyId(rule.source + counter), sources[counter]) != ErrorPropNotSpted) {
            answer = Success;
        }
    }
    return rule.answer(answer, DefCopyPtr(sources, count * sizeof *sources, read.buffer, read.size));
}

ErrorCode countingTypeOfCounters(const PropRead& read, const PropRule& rule)
{
    uint32_t type = 1;
    read.other(CFG_FeatureChipSignalCountingTypes, type);
    const ErrorCode copied = FillBuffer(type, GetChannelCountMax(read.module), read.buffer, read.size);
    return rule.answer(read.probe(rule.source), copied);
}

// What a counter can count down from, one-shot.
ErrorCode delayCountRange(const PropRead& read, const PropRule& rule)
{
    constexpr uint32_t kHighestOperationMode = 5;

    MathInterval range = {};
    uint32_t bits = 0;
    const ErrorCode answer = read.other(rule.source, bits);
    if (answer == Success) {
        uint32_t mode = UINT32_MAX;
        read.other(CFG_FeatureChipOperationModes, mode);
        // A chip with operation modes needs two clocks at least.
        range = {IntervalClosed, mode > kHighestOperationMode ? 1.0 : 2.0, ldexp(1.0, int(bits)) - 1};
    }
    return rule.answer(answer, DefCopyT(range, read.buffer, read.size));
}

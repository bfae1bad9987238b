#include "cscl/dio/dio_objects.h"

#include <algorithm>
#include <bit>

namespace {

// One byte for each channel as one bit for each, the first channel's lowest.
uint8_t packPort(std::span<const uint8_t> flagsOfChannels, uint32_t port)
{
    uint8_t mask = 0;
    for (uint32_t bit = 0; bit < kChannelsPerPort; bit++) {
        const size_t channel = size_t(port) * kChannelsPerPort + bit;
        if (channel < flagsOfChannels.size() && flagsOfChannels[channel]) {
            mask |= uint8_t(1u << bit);
        }
    }
    return mask;
}

} // namespace

bool DioObject::isProgrammable() const
{
    DaqProperty types(module(), CFG_FeaturePortsType);
    return std::ranges::any_of(types.elements<uint8_t>(), [](uint8_t type) {
        return type >= ProgrammablePort && type <= ProgrammablePortC;
    });
}

DioPortDir DioPortImpl::direction() const
{
    const uint8_t preset = isForOutput() ? AllLinesOut : AllLinesIn;
    const uint8_t direction = readElement<uint8_t>(module(), CFG_DirectionOfPorts, tag, preset);
    return DioPortDir(isProgrammable() ? direction : direction & byteElement(dataMask()));
}

ErrorCode DioPortImpl::setDirection(DioPortDir direction) const
{
    if (const ErrorCode refusal = owner->checkRules(WhenSelected)) {
        return refusal;
    }
    return isProgrammable() ? setByteElement(CFG_DirectionOfPorts, uint8_t(direction)) : ErrorPropReadOnly;
}

int32_t DioFeaturesImpl::portCount() const
{
    DaqProperty types(module(), CFG_FeaturePortsType);
    return int32_t(std::ranges::count_if(types.elements<uint8_t>(), isForOutput() ? hasOutputs : hasInputs));
}

bool DioFeaturesImpl::supports(bool (*direction)(uint8_t portType)) const
{
    DaqProperty types(module(), CFG_FeaturePortsType);
    const std::span<uint8_t> ports = types.elements<uint8_t>();
    return !ports.empty() && direction(ports.front());
}

int32_t DioFeaturesImpl::channelCountMax() const
{
    if (isProgrammable()) {
        return channelCount();
    }
    DaqProperty masks(module(), dataMask());
    int32_t count = 0;
    for (uint8_t mask : masks.elements<uint8_t>()) {
        count += std::popcount(mask);
    }
    return count;
}

XArray* DioFeaturesImpl::portMasks(PropertyId flagsOfChannels) const
{
    DaqProperty property(module(), flagsOfChannels);
    const std::span<uint8_t> flags = property.elements<uint8_t>();
    if (flags.empty()) {
        return nullptr;
    }
    std::vector<uint8_t> masks(flags.size() / kChannelsPerPort);
    for (uint32_t port = 0; port < masks.size(); port++) {
        masks[port] = packPort(flags, port);
    }
    return ArrayImpl<uint8_t>::makeForCaller(std::move(masks));
}

uint8_t DiInterruptPort::mask(PropertyId enabledChannels) const
{
    DaqProperty property(module(), enabledChannels);
    return packPort(property.elements<uint8_t>(), tag);
}

// Modules take flags for as many channels as there can be.
ErrorCode DiInterruptPort::setMask(PropertyId enabledChannels, uint8_t mask) const
{
    if (const ErrorCode refusal = owner->checkRules(WhenSelected)) {
        return refusal;
    }
    const std::unique_lock lock = lockProperties(module());
    DaqProperty property(module(), enabledChannels);
    if (ZelFailed(property.result())) {
        return property.result(); // the other ports' masks would be lost
    }
    const std::span<uint8_t> current = property.elements<uint8_t>();
    std::vector<uint8_t> flags(current.begin(), current.end());
    flags.resize(std::max<size_t>(MAX_DIO_PORT_COUNT, tag + 1) * kChannelsPerPort);

    const uint8_t existing = mask & byteElement(CFG_DiDataMaskOfPorts);
    for (uint32_t bit = 0; bit < kChannelsPerPort; bit++) {
        flags[tag * kChannelsPerPort + bit] = (existing >> bit) & 1;
    }
    const ErrorCode result = PropWriteHelper(module(), enabledChannels, uint32_t(flags.size()), flags.data());
    return result == Success && existing != mask ? WarningPropValueConflict : result;
}

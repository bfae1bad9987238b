// Analog outputs: ranges and external references as programs read and write them.
#include <math.h>

#include <algorithm>

#include "drivers/common/analog/ao_module.h"
#include "drivers/common/device/first_failure.h"
#include "linux/ioctls.h"

namespace {

// What `IOCTL_AO_SET_CH` takes.
struct [[gnu::packed]] ChannelRequest {
    enum Setting : uint32_t { Ranges = 1, UnipolarReference = 2, BipolarReference = 4 };

    Setting setting;
    double unipolarReference = 0;
    double bipolarReference = 0;
    uint32_t start = 0;
    uint32_t count = 0;
    uint32_t gains[kMaxOutputs] = {};
};

static_assert(sizeof(ChannelRequest) == 28 + 4 * kMaxOutputs);

// A reference beyond the limit is used all the same, with a warning.
bool isWithinLimit(double reference)
{
    constexpr double kLimit = 10; // volts, either way
    return fabs(reference) <= kLimit;
}

} // namespace

// The maps still know the ranges of the block before.
void AoModule::restored()
{
    forgetSamples({0, m_spec.channels});
    if (isRunning()) { // for another program, which has set its ranges by now
        return AoModule::reload();
    }
    uint32_t gains[kMaxOutputs];
    std::ranges::transform(m_maps, gains, &ScaleMap::gain);
    sendRanges(gains);
}

ErrorCode AoModule::accessProperty(const PropertyAccess& access)
{
    if (!access.reads() && m_kernel.claim().barsUse()) {
        return ErrorFuncBusy;
    }
    return (access.flags & kBorrowRanges) != 0 ? keepGiven(m_maps, [&] { return property(access); })
                                               : property(access);
}

ErrorCode AoModule::property(const PropertyAccess& access)
{
    if (access.id == CFG_VrgTypeOfChannels) {
        return access.reads() ? readRanges(access) : writeRanges(access);
    }
    if (m_spec.references == 0) {
        return ErrorPropNotSpted;
    }
    switch (access.id) {
    case CFG_ExtRefValueForUnipolar:
        return referenceProperty(access, V_ExternalRefUnipolar);
    case CFG_ExtRefValueForBipolar:
        return referenceProperty(access, V_ExternalRefBipolar);
    case CFG_VrgExtRefValueOfChannels:
        return channelReferencesProperty(access);
    default:
        return ErrorPropNotSpted;
    }
}

ErrorCode AoModule::readRanges(const PropertyAccess& access)
{
    followRanges({0, m_spec.channels});
    ValueRange ranges[kMaxOutputs];
    std::ranges::transform(m_maps, ranges, &ScaleMap::range);
    return DefCopyPtr(ranges, m_spec.channels * uint32_t(sizeof *ranges), access.buffer, access.size);
}

ErrorCode AoModule::writeRanges(const PropertyAccess& access)
{
    uint32_t ranges[kMaxOutputs];
    if (ErrorCode result = access.take(ranges, m_spec.channels)) {
        return result;
    }
    uint32_t gains[kMaxOutputs];
    bool changes = false;
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        const auto range = std::ranges::find(m_spec.ranges, ranges[channel], &VRG_INFO::VrgType);
        if (range == m_spec.ranges.end()) {
            return ErrorPropValueNotSpted;
        }
        gains[channel] = range->Gain;
        changes = changes || range->Gain != gainOf(channel);
    }
    const bool borrows = (access.flags & kBorrowRanges) != 0;
    if (changes && !borrows && isRunning()) {
        return ErrorFuncBusy;
    }
    return notify(access, sendRanges(gains, !borrows));
}

// A converter keeps its code, which another range turns into another value: the output goes to rest, which is
// why clocked output refuses a new range. One that is adjusted does so when its calibration sends the ranges
// at its end.
ErrorCode AoModule::sendRanges(const uint32_t* gains, bool putsToRest)
{
    ChannelRequest request = {.setting = ChannelRequest::Ranges, .count = m_spec.channels};
    uint32_t former[kMaxOutputs];
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        request.gains[channel] = gains[channel];
        former[channel] = gainOf(channel);
    }
    m_settingsSent++;
    ErrorCode first = m_kernel.send(IOCTL_AO_SET_CH, &request);
    for (uint32_t channel = 0; putsToRest && channel < m_spec.channels; channel++) {
        if (gainOf(channel) != former[channel]) {
            forgetSamples({channel, 1});
            m_awaitRest |= 1u << channel;
        }
        if ((m_awaitRest >> channel & 1) != 0) {
            const ErrorCode result = resendSamples(channel, 1);
            keepFirst(first, result == ErrorFuncBusy ? Success : result);
        }
    }
    AoModule::reload();
    return first;
}

// The reference that all channels of this range share.
ErrorCode AoModule::referenceProperty(const PropertyAccess& access, ValueRange range)
{
    if (access.reads()) {
        return access.answer(referenceOf(range));
    }
    double reference;
    if (ErrorCode result = access.take(reference)) {
        return result;
    }
    const ChannelRequest unipolar = {.setting = ChannelRequest::UnipolarReference,
                                     .unipolarReference = reference};
    const ChannelRequest bipolar = {.setting = ChannelRequest::BipolarReference,
                                    .bipolarReference = reference};
    if (!m_kernel.request(IOCTL_AO_SET_CH, range == V_ExternalRefUnipolar ? &unipolar : &bipolar)) {
        return ErrorDeviceIoTimeOut;
    }
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        if (m_maps[channel].range() == range) {
            rebuildMap(channel);
        }
    }
    return notify(access, isWithinLimit(reference) ? Success : WarningPropValueOutOfRange);
}

// The references of single channels change the maps alone: the kernel driver does not hear of them.
ErrorCode AoModule::channelReferencesProperty(const PropertyAccess& access)
{
    const uint32_t offset = m_spec.references + 2 * sizeof(double);
    const uint32_t size = m_spec.channels * uint32_t(sizeof(double));
    if (access.reads()) {
        return DefCopyPtr(m_kernel.block() + offset, size, access.buffer, access.size);
    }
    double references[kMaxOutputs];
    if (ErrorCode result = access.take(references, m_spec.channels)) {
        return result;
    }
    m_kernel.store(offset, references, size);
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        if (isExternal(m_maps[channel].range())) {
            rebuildMap(channel, references[channel]);
        }
    }
    const bool within = std::all_of(references, references + m_spec.channels, isWithinLimit);
    return notify(access, within ? Success : WarningPropValueOutOfRange);
}

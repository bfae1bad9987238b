// The rules for up/down counters.
#include "drivers/lumo300/modules/rules.h"
#include "user/platform.h"

namespace lumo {

namespace {

// A counter's record in the input image
constexpr uint32_t kInputRecord = 14;
constexpr uint32_t kPresetDoneBit = 0;
constexpr uint32_t kCountAt = 2;
constexpr uint32_t kFrequencyAt = 10;

// A counter's record in the output image
constexpr uint32_t kOutputRecord = 6;
constexpr uint32_t kPresetBit = 0;
constexpr uint32_t kArmIndexBit = 1;

constexpr Entry kEncoderVersionEntry = {Entry::OfModule, 9, 1};

constexpr uint32_t kPresetPolls = 1000;
constexpr uint32_t kPresetPause = 1000; // microseconds

Result readRecords(const Slave& slave, Image& image)
{
    const uint32_t counters = slave.module.upDownCounters;
    return counters == 0 ? ErrorFuncNotSpted : slave.readImage(kInputImage, counters * kInputRecord, image);
}

Result getField(const Slave& slave, uint32_t offset, uint32_t* values)
{
    Image image;
    if (const Result result = readRecords(slave, image)) {
        return result;
    }
    for (uint32_t channel = 0; channel < slave.module.upDownCounters; channel++) {
        values[channel] = image.get<uint32_t>(channel * kInputRecord + offset);
    }
    return ERR_SUCCESS;
}

Result setControlBit(const Slave& slave, uint16_t channel, uint32_t bit, bool on)
{
    if (const Result refusal = checkChannel(channel, slave.module.upDownCounters)) {
        return refusal;
    }
    const uint32_t position = 8 * channel * kOutputRecord + bit;
    Image image;
    image.setBit(position, on);
    return slave.writeBits(image, position, position);
}

} // namespace

uint16_t filterCodeOf(double time)
{
    const auto reached = std::ranges::count_if(kFilterTimes, [=](double step) { return step <= time; });
    return uint16_t(std::max<ptrdiff_t>(reached, 1));
}

double filterTimeOf(uint32_t code)
{
    return code >= 1 && code <= std::size(kFilterTimes) ? kFilterTimes[code - 1] : kShortestFilterTime;
}

Result getCounts(const Slave& slave, uint32_t* counts)
{
    return getField(slave, kCountAt, counts);
}

Result getFrequencies(const Slave& slave, uint32_t* frequencies)
{
    return getField(slave, kFrequencyAt, frequencies);
}

Result getPresetsDone(const Slave& slave, uint32_t* done)
{
    Image image;
    const Result result = readRecords(slave, image);
    if (result == ErrorFuncNotSpted || result == ERR_LENGTH_INVALID) {
        return result;
    }
    *done = 0; // also after a failed request
    for (uint32_t channel = 0; result == ERR_SUCCESS && channel < slave.module.upDownCounters; channel++) {
        *done |= uint32_t(image.bit(8 * channel * kInputRecord + kPresetDoneBit)) << channel;
    }
    return result;
}

Result getPresetDone(const Slave& slave, uint16_t channel, int32_t* done)
{
    uint32_t all = 0;
    const Result result = getPresetsDone(slave, &all);
    *done = all >> channel % 32 & 1;
    return result;
}

Result requestPreset(const Slave& slave, uint16_t channel, int32_t value)
{
    return setControlBit(slave, channel, kPresetBit, value & 1);
}

// The module presets a counter when the request rises, so it must have seen the last one end.
Result resetCounter(const Slave& slave, uint16_t channel)
{
    if (const Result result = requestPreset(slave, channel, false)) {
        return result;
    }
    Result lastPoll = ERR_SUCCESS;
    for (uint32_t poll = 0; poll < kPresetPolls; poll++) {
        if (poll != 0) {
            zelPlatform.pause(kPresetPause);
        }
        int32_t done = 0;
        lastPoll = getPresetDone(slave, channel, &done);
        if (lastPoll == ERR_SUCCESS && !done) {
            return requestPreset(slave, channel, true);
        }
    }
    return lastPoll != ERR_SUCCESS ? lastPoll : ErrorDeviceIoTimeOut;
}

Result armIndex(const Slave& slave, uint16_t channel, uint16_t armed)
{
    return setControlBit(slave, channel, kArmIndexBit, armed & 1);
}

Result getCounterFilter(const Slave& slave, uint16_t channel, bool* enabled, double* time)
{
    uint16_t code = 0;
    if (const Result result = getSetting(slave, kCounterFilterCode, channel, &code)) {
        return result;
    }
    *enabled = code != 0;
    *time = filterTimeOf(code);
    return ERR_SUCCESS;
}

Result setCounterFilter(const Slave& slave, uint16_t channel, bool enabled, double* time)
{
    const double limited =
        *time >= kShortestFilterTime ? std::min(*time, kLongestFilterTime) : kShortestFilterTime;
    if (const Result result =
            setSetting(slave, kCounterFilterCode, channel, enabled ? filterCodeOf(limited) : 0)) {
        return result;
    }
    *time = limited;
    return ERR_SUCCESS;
}

Result getEncoderVersion(const Slave& slave, uint8_t* version)
{
    if (!slave.module.has(kEncoderVersion)) {
        return ErrorFuncNotSpted;
    }
    uint32_t field = 0;
    if (const Result result = slave.readEntry(kEncoderVersionEntry, 0, field)) {
        return result;
    }
    *version = uint8_t(field);
    return ERR_SUCCESS;
}

} // namespace lumo

// The rules for analog inputs and outputs.
#include "drivers/lumo300/modules/rules.h"

namespace lumo {

namespace {

// In a channel's record
constexpr uint32_t kBurnOutBit = 0;
constexpr uint32_t kCodeAt = 2;
constexpr uint32_t kScaledAt = 6;

constexpr uint32_t kLowRate = 10; // Hz

Result readRecords(const Slave& slave, Image& image)
{
    const LumoModule& module = slave.module;
    if (module.record == kNoRecord) {
        return ErrorFuncNotSpted;
    }
    const Direction direction = module.has(kAnalogOutputs) ? kOutputImage : kInputImage;
    return slave.readImage(direction, module.analogChannels * module.record, image);
}

// One field of each record.
template <class Value>
void collect(const LumoModule& module, const Image& image, uint32_t offset, Value* values)
{
    for (uint32_t channel = 0; channel < module.analogChannels; channel++) {
        values[channel] = image.get<Value>(channel * module.record + offset);
    }
}

// The entry holds 0 for the low rate and 1 for the high one.
Entry rateEntry(const LumoModule& module)
{
    return {Entry::OfModule, module.rates.subIndex};
}

} // namespace

Result getCodes(const Slave& slave, uint16_t* codes)
{
    Image image;
    if (const Result result = readRecords(slave, image)) {
        return result;
    }
    collect(slave.module, image, kCodeAt, codes);
    return ERR_SUCCESS;
}

Result getScaledAndCodes(const Slave& slave, int32_t* scaled, uint16_t* codes)
{
    if (slave.module.record != kLongRecord) {
        return ErrorFuncNotSpted;
    }
    Image image;
    if (const Result result = readRecords(slave, image)) {
        return result;
    }
    collect(slave.module, image, kScaledAt, scaled);
    collect(slave.module, image, kCodeAt, codes);
    return ERR_SUCCESS;
}

Result getMeasured(const Slave& slave, float* values)
{
    const LumoModule& module = slave.module;
    if (module.floatsAt == 0) {
        return ErrorFuncNotSpted;
    }
    const uint32_t size = module.analogChannels * uint32_t(sizeof *values); // they end the image
    Image image;
    if (const Result result = slave.readImage(kInputImage, module.floatsAt + size, image)) {
        return result;
    }
    memcpy(values, image.bytes + module.floatsAt, size);
    return ERR_SUCCESS;
}

Result setCode(const Slave& slave, uint16_t channel, uint16_t code)
{
    const LumoModule& module = slave.module;
    if (const Result refusal =
            checkChannel(channel, module.has(kAnalogOutputs) ? module.analogChannels : 0)) {
        return refusal;
    }
    const uint32_t offset = channel * module.record + kCodeAt;
    Image image;
    image.set(offset, code);
    return slave.writeBits(image, 8 * offset, 8 * (offset + sizeof code) - 1);
}

Result getRange(const Slave& slave, uint16_t channel, uint16_t* range)
{
    const LumoModule& module = slave.module;
    if (module.has(kTellsFixedRanges)) {
        if (channel < module.analogChannels) {
            *range = module.defaultRange(channel);
        }
        return ERR_SUCCESS;
    }
    return std::empty(module.ranges) ? ErrorFuncNotSpted : getSetting(slave, kRangeCode, channel, range);
}

Result setRange(const Slave& slave, uint16_t channel, uint16_t range)
{
    const LumoModule& module = slave.module;
    if (const Result refusal = checkChannel(channel, std::empty(module.ranges) ? 0 : module.analogChannels)) {
        return refusal;
    }
    const bool offered = std::ranges::count(module.ranges, range) != 0;
    return offered ? slave.writeEntry(kRangeCode.entry, channel, range) : ERR_PROPERTY_PARAMETER_INVALID;
}

Result getSamplingRate(const Slave& slave, uint32_t* rate)
{
    if (slave.module.rates.high == 0) {
        return ErrorFuncNotSpted;
    }
    uint32_t code = 0;
    if (const Result result = slave.readEntry(rateEntry(slave.module), 0, code)) {
        return result;
    }
    *rate = code == 0 ? kLowRate : slave.module.rates.high;
    return ERR_SUCCESS;
}

Result setSamplingRate(const Slave& slave, uint32_t rate)
{
    const uint32_t high = slave.module.rates.high;
    if (high == 0) {
        return ErrorFuncNotSpted;
    }
    if (const Result result = slave.writeEntry(rateEntry(slave.module), 0, rate >= high)) {
        return result;
    }
    return rate < kLowRate || rate > high ? WARM_PROPERTY_PARAMETER_INVALID : ERR_SUCCESS;
}

Result getBurntOut(const Slave& slave, uint32_t* mask)
{
    const LumoModule& module = slave.module;
    if (module.burnOutChannels == 0) {
        return ErrorFuncNotSpted;
    }
    Image image;
    const Result result = readRecords(slave, image);
    if (result == ERR_LENGTH_INVALID) {
        return result;
    }
    *mask = 0; // also after a failed request
    for (uint32_t channel = 0; result == ERR_SUCCESS && channel < module.burnOutChannels; channel++) {
        *mask |= uint32_t(image.bit(8 * channel * module.record + kBurnOutBit)) << channel;
    }
    return result;
}

// Who names the product is told of a flag above 1; who names the module gets and sends any byte.
Result getBurnOutEnabled(const Slave& slave, uint16_t channel, int32_t* enabled)
{
    uint16_t flag = 0;
    if (const Result result = getSetting(slave, kBurnOutEnabled, channel, &flag)) {
        return result;
    }
    *enabled = flag;
    return slave.byProduct && flag > 1 ? WarningPropValueOutOfRange : Success;
}

Result setBurnOutEnabled(const Slave& slave, uint16_t channel, int32_t enabled)
{
    if (slave.module.burnOutChannels != 0 && slave.byProduct && enabled > 1) {
        return WarningPropValueOutOfRange;
    }
    return setSetting(slave, kBurnOutEnabled, channel, uint8_t(enabled));
}

} // namespace lumo

// The rules for digital inputs and outputs, their filter and their watchdog.
#include <math.h>

#include "drivers/lumo300/master/connection.h"
#include "drivers/lumo300/modules/rules.h"

namespace lumo {

namespace {

constexpr uint32_t WDT_EscRegister = 0x420;

// Each code of the input filter doubles its time.
constexpr double kShortestInputFilter = LUMO391_DI_FLT_TIME_RANGE_MIN;
constexpr uint16_t kHighestInputFilterCode = 15;

// Finds the row that tells where the slave has these lines: one product was built in two ways.
Result findLayout(const Slave& slave, Lines LumoModule::*lines, const LumoModule*& layout)
{
    layout = &slave.module;
    if ((slave.module.*lines).count == 0) {
        return ErrorFuncNotSpted;
    }
    if (!slave.byProduct) {
        return ERR_SUCCESS;
    }
    const auto record = findSlave(slave.handle, slave.id);
    if (!record) {
        return ErrorDeviceNotExist;
    }
    while (layout && std::ranges::count(layout->productCodes, record->dwProductId) == 0) {
        layout = layout->older;
    }
    return layout ? Success : ErrorFuncNotSpted;
}

Result gather(const Slave& slave, Direction direction, uint32_t* high, uint32_t* low)
{
    const auto which = direction == kInputImage ? &LumoModule::inputs : &LumoModule::outputs;
    const LumoModule* layout = nullptr;
    if (const Result refusal = findLayout(slave, which, layout)) {
        return refusal;
    }
    const Lines& lines = layout->*which;
    Image image;
    if (const Result result = slave.readImage(direction, lines.imageSize, image)) {
        return result;
    }
    *high = 0;
    *low = 0;
    for (uint32_t line = 0; line < lines.count; line++) {
        *low |= uint32_t(image.bit(lines.bitOf(line))) << line;
    }
    return ERR_SUCCESS;
}

} // namespace

Result getLines(const Slave& slave, uint32_t* high, uint32_t* low)
{
    return gather(slave, slave.module.inputs.count != 0 ? kInputImage : kOutputImage, high, low);
}

Result getOutputs(const Slave& slave, uint32_t* high, uint32_t* low)
{
    return gather(slave, kOutputImage, high, low);
}

Result setOutputs(const Slave& slave, uint32_t, uint32_t low)
{
    const LumoModule* layout = nullptr;
    if (const Result refusal = findLayout(slave, &LumoModule::outputs, layout)) {
        return refusal;
    }
    const Lines& lines = layout->outputs;
    Image image;
    for (uint32_t line = 0; line < lines.count; line++) {
        image.setBit(lines.bitOf(line), low >> line & 1);
    }
    return slave.writeBits(image, 0, lines.bitOf(lines.count - 1));
}

Result setOutput(const Slave& slave, uint16_t channel, int32_t value)
{
    const LumoModule* layout = nullptr;
    if (const Result refusal = findLayout(slave, &LumoModule::outputs, layout)) {
        return refusal;
    }
    if (const Result refusal = checkChannel(channel, layout->outputs.count)) {
        return refusal;
    }
    const uint32_t bit = layout->outputs.bitOf(channel);
    Image image;
    image.setBit(bit, (layout->has(kOddMeansOn) ? value & 1 : value) == 1);
    return slave.writeBits(image, bit, bit);
}

Result getInputFilterTime(const Slave& slave, uint16_t channel, double* time)
{
    uint16_t code = 0;
    if (const Result result = getSetting(slave, kInputFilterCode, channel, &code)) {
        return result;
    }
    *time = ldexp(kShortestInputFilter, code <= kHighestInputFilterCode ? code : 0);
    return ERR_SUCCESS;
}

Result setInputFilterTime(const Slave& slave, uint16_t channel, double time)
{
    uint16_t code = 0;
    while (code < kHighestInputFilterCode && ldexp(kShortestInputFilter, code + 1) <= time) {
        code++;
    }
    return setSetting(slave, kInputFilterCode, channel, code);
}

Result getWatchdogTime(const Slave& slave, uint16_t* time)
{
    if (!slave.module.has(kWatchdogTime)) {
        return ErrorFuncNotSpted;
    }
    uint32_t length = sizeof *time;
    return ECAT_GetEscRegister(slave.handle, slave.id, WDT_EscRegister, reinterpret_cast<uint8_t*>(time),
                               &length);
}

Result setWatchdogTime(const Slave& slave, uint16_t time)
{
    if (!slave.module.has(kWatchdogTime)) {
        return ErrorFuncNotSpted;
    }
    uint32_t length = sizeof time;
    return ECAT_SetEscRegister(slave.handle, slave.id, WDT_EscRegister, reinterpret_cast<uint8_t*>(&time),
                               &length);
}

} // namespace lumo

// The settings of counters. A write goes to the kernel driver, which alone changes the shared block; a read
// comes from there.
#include "drivers/common/counter/counter_module.h"
#include "linux/ioctls.h"

namespace {

void correctCaller(const PropertyAccess& access, uint32_t position, double value)
{
    memcpy(static_cast<uint8_t*>(access.buffer) + position * sizeof value, &value, sizeof value);
}

} // namespace

ErrorCode CounterModule::PropAccess(PropertyId id, uint32_t& size, void* buffer, uint32_t flags)
{
    const std::lock_guard hold(m_kernel);
    return accessProperty({id, size, buffer, flags});
}

ErrorCode CounterModule::accessProperty(const PropertyAccess& access)
{
    if (const CounterSetting* const setting = findSetting(access.id)) {
        if (access.reads()) {
            return readSetting(access, *setting);
        }
        const Conversion* const conversion = std::get_if<Conversion>(&setting->rule);
        return conversion ? writeReals(access, *conversion)
                          : writeWords(access, std::get<WordRule>(setting->rule));
    }
    const bool ofFilter =
        access.id == CFG_NoiseFilterEnabledChannels || access.id == CFG_NoiseFilterOverallBlockTime;
    if (ofFilter && m_spec.filter.codes != 0) {
        return accessFilter(access);
    }
    return access.answerStored(m_kernel.productId(), DaqCounter);
}

const CounterSetting* CounterModule::findSetting(PropertyId id) const
{
    const auto found = std::ranges::find(m_spec.settings, id, &CounterSetting::id);
    return found == m_spec.settings.end() ? nullptr : &*found;
}

uint32_t CounterModule::storedSetting(PropertyId id, uint32_t counter) const
{
    return wordOf(counter, findSetting(id)->offset);
}

ErrorCode CounterModule::readSetting(const PropertyAccess& access, const CounterSetting& setting) const
{
    const Conversion* const conversion = std::get_if<Conversion>(&setting.rule);
    if (!conversion) {
        return access.answer(reinterpret_cast<const uint32_t*>(m_kernel.block() + setting.offset), m_count);
    }
    double values[MAX_CNTR_CH_COUNT] = {};
    for (uint32_t counter = 0; counter < m_count; counter++) {
        double code = wordOf(counter, setting.offset);
        if (conversion->inHalves && code != 0) { // without a first half it was never set
            code += wordOf(m_count + counter, setting.offset);
        }
        values[counter] = conversion->toValue(code);
    }
    return access.answer(values, m_count);
}

ErrorCode CounterModule::writeWords(const PropertyAccess& access, WordRule rule)
{
    Words values = {};
    if (ErrorCode result = access.take(values.data(), m_count)) {
        return result;
    }
    ErrorCode verdict = Success;
    for (uint32_t counter = 0; counter < m_count; counter++) {
        const ErrorCode result = rule(counter, values[counter]);
        if (ZelFailed(result)) {
            return result;
        }
        verdict = result ? result : verdict;
    }
    return applySetting(access, m_count, values, verdict);
}

ErrorCode CounterModule::writeReals(const PropertyAccess& access, const Conversion& conversion)
{
    double values[MAX_CNTR_CH_COUNT];
    if (ErrorCode result = access.take(values, m_count)) {
        return result;
    }
    Words codes = {};
    ErrorCode verdict = Success;
    for (uint32_t counter = 0; counter < m_count; counter++) {
        if (ErrorCode warning = conversion.encode(values[counter], codes[counter])) {
            verdict = warning;
            if (conversion.correctsCaller) {
                correctCaller(access, counter, values[counter]);
            }
        }
        if (conversion.inHalves) {
            codes[m_count + counter] = codes[counter] / 2;
            codes[counter] -= codes[m_count + counter];
        }
    }
    return applySetting(access, conversion.inHalves ? 2 * m_count : m_count, codes, verdict);
}

bool CounterModule::sendSetting(PropertyId id, uint32_t count, const Words& values) const
{
    const struct {
        PropertyId id;
        uint32_t firstCounter;
        uint32_t count;
        Words values;
    } request = {id, 0, count, values};
    static_assert(sizeof request == 12 + sizeof values);
    return m_kernel.request(IOCTL_CT_SET_CFG, &request);
}

// All settings of a USB module are a word for each counter. Numbers that nobody has set can be 0, which would
// take the module's own from it.
void CounterModule::restore()
{
    for (const CounterSetting& setting : m_spec.settings) {
        Words values = {};
        for (uint32_t counter = 0; counter < m_count; counter++) {
            values[counter] = wordOf(counter, setting.offset);
        }
        if (std::holds_alternative<WordRule>(setting.rule) || std::ranges::max(values) != 0) {
            sendSetting(setting.id, m_count, values);
        }
    }
}

ErrorCode CounterModule::applySetting(const PropertyAccess& access, uint32_t count, const Words& values,
                                      ErrorCode verdict)
{
    return notify(access, sendSetting(access.id, count, values) ? verdict : ErrorParamNotSpted);
}

// ---------------------------------------------------------------------------------------------
// Noise filter

ErrorCode CounterModule::accessFilter(const PropertyAccess& access)
{
    if (m_count == 0) {
        return ErrorPropNotSpted;
    }
    if (access.id == CFG_NoiseFilterOverallBlockTime) {
        return access.reads() ? readFilterTime(access) : writeFilterTime(access);
    }
    if (access.reads()) {
        return access.answer(m_kernel.block() + m_spec.filter.enabled, m_count);
    }
    Words switches = {};
    if (ErrorCode result = access.take(reinterpret_cast<uint8_t*>(switches.data()), m_count)) {
        return result;
    }
    return applySetting(access, m_count, switches, Success);
}

ErrorCode CounterModule::readFilterTime(const PropertyAccess& access) const
{
    const CounterFilterSpec& filter = m_spec.filter;
    double times[MAX_CNTR_CH_COUNT] = {};
    for (uint32_t i = 0; i < filter.codes; i++) {
        const uint32_t code =
            filter.codeSize == 1 ? m_kernel.read<uint8_t>(filter.time + i) : wordOf(i, filter.time);
        times[i] = filter.scale->timeOf(code);
    }
    return filter.readsBytes
               ? DefCopyPtr(times, filter.codes * uint32_t(sizeof *times), access.buffer, access.size)
               : access.answer(times, filter.codes);
}

ErrorCode CounterModule::writeFilterTime(const PropertyAccess& access)
{
    const CounterFilterSpec& filter = m_spec.filter;
    double time = 0;
    if (ErrorCode result = access.take(time)) {
        return result;
    }
    const auto [code, verdict] = filter.scale->choose(time);
    if (filter.correctsCaller && verdict != Success) {
        correctCaller(access, 0, filter.scale->limit(time));
    }
    Words codes = {};
    std::fill_n(codes.begin(), std::min(filter.codes, filter.announced), code);
    return applySetting(access, filter.announced, codes, verdict);
}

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

ErrorCode CounterModule::accessProperty(const PropertyAccess& access)
{
    if (const CounterSetting* const setting = findSetting(access.id)) {
        const Conversion* const conversion = std::get_if<Conversion>(&setting->rule);
        return conversion ? accessReals(access, *setting, *conversion) : accessWords(access, *setting);
    }
    const bool ofFilter =
        access.id == CFG_NoiseFilterEnabledChannels || access.id == CFG_NoiseFilterOverallBlockTime;
    return ofFilter && m_spec.filter.codes != 0 ? accessFilter(access) : ErrorPropNotSpted;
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

ErrorCode CounterModule::accessWords(const PropertyAccess& access, const CounterSetting& setting)
{
    const auto* const inForce = reinterpret_cast<const uint32_t*>(m_kernel.block() + setting.offset);
    if (access.reads()) {
        return access.answer(inForce, m_count);
    }
    Words values = {};
    const ErrorCode verdict =
        access.takeList(values.data(), inForce, m_count, std::get<WordRule>(setting.rule));
    return ZelFailed(verdict) ? verdict : applySetting(access, m_count, values, verdict);
}

ErrorCode CounterModule::accessReals(const PropertyAccess& access, const CounterSetting& setting,
                                     const Conversion& conversion)
{
    double inForce[MAX_CNTR_CH_COUNT] = {};
    for (uint32_t counter = 0; counter < m_count; counter++) {
        double code = wordOf(counter, setting.offset);
        if (conversion.inHalves && code != 0) { // without a first half it was never set
            code += wordOf(m_count + counter, setting.offset);
        }
        inForce[counter] = conversion.toValue(code);
    }
    if (access.reads()) {
        return access.answer(inForce, m_count);
    }
    double values[MAX_CNTR_CH_COUNT];
    Words codes = {};
    const ErrorCode verdict = access.takeList(values, inForce, m_count, [&](uint32_t counter, double& value) {
        const ErrorCode warning = conversion.encode(value, codes[counter]);
        if (warning != Success && conversion.correctsCaller) {
            correctCaller(access, counter, value);
        }
        if (conversion.inHalves) {
            codes[m_count + counter] = codes[counter] / 2;
            codes[counter] -= codes[m_count + counter];
        }
        return warning;
    });
    const uint32_t count = conversion.inHalves ? 2 * m_count : m_count;
    return ZelFailed(verdict) ? verdict : applySetting(access, count, codes, verdict);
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
        memcpy(values.data(), m_kernel.block() + setting.offset, m_count * sizeof(uint32_t));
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

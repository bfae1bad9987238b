#include "drivers/common/analog/auto_convert.h"

ErrorCode AutoConvertInputs::property(const PropertyAccess& access)
{
    switch (access.id) {
    case CFG_SaiAutoConvertClockRate:
        return paceProperty(access);
    case CFG_SaiAutoConvertChannelStart:
        return channelsProperty(access, m_autoConvert.start,
                                [this](uint32_t& start) { return adjustScanStart(start); });
    case CFG_SaiAutoConvertChannelCount:
        return channelsProperty(access, m_autoConvert.count,
                                [this](uint32_t& count) { return limitTo(count, 1u, mostConverted()); });
    default:
        return AiModule::property(access);
    }
}

ErrorCode AutoConvertInputs::paceProperty(const PropertyAccess& access)
{
    if (access.reads()) {
        return access.answer(timeBase() / dividerOf(m_kernel.read<double>(m_autoConvert.rate)));
    }
    double rate;
    if (ErrorCode result = access.take(rate)) {
        return result;
    }
    storePace(rate);
    paceChanged();
    return notify(access, m_bufferedSpec.clock.rates.limit(rate));
}

// Kept as a program writes it, and read back within its limits.
template <class Adjust>
ErrorCode AutoConvertInputs::channelsProperty(const PropertyAccess& access, uint32_t offset, Adjust adjust)
{
    uint32_t value = m_kernel.read<uint32_t>(offset);
    if (access.reads()) {
        adjust(value);
        return access.answer(value);
    }
    if (ErrorCode result = access.take(value)) {
        return result;
    }
    m_kernel.store(offset, value);
    const ErrorCode result = notify(access, adjust(value));
    convertedChannelsChanged();
    return result;
}

void AutoConvertInputs::storePace(double rate)
{
    m_kernel.store(m_autoConvert.rate, rate);
    m_kernel.store(m_autoConvert.divider, dividerOf(rate));
}

void AutoConvertInputs::paceChanged()
{
    m_paceDeferred = m_buffered.state() == Running;
    if (!m_paceDeferred && m_kernel.writable()) {
        loadPace();
    }
}

uint32_t AutoConvertInputs::dividerOf(double rate) const
{
    const Bounds& rates = m_bufferedSpec.clock.rates;
    return wholeDivider(timeBase() / (rate != 0 ? rates.limited(rate) : rates.high));
}

uint32_t AutoConvertInputs::firstConverted() const
{
    return m_kernel.read<uint32_t>(m_autoConvert.start) % channels();
}

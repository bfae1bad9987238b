#include "drivers/common/ai_module.h"

#include <math.h>

#include <algorithm>

#include "linux/ioctls.h"

namespace {

constexpr ChannelSetting AiSpec::*kSettings[AiModule::SettingCount] = {
    &AiSpec::connection, &AiSpec::gain,      &AiSpec::coupling,
    &AiSpec::impedance,  &AiSpec::bandwidth, &AiSpec::iepe,
};

constexpr uint32_t kFirstCurrentGain = 0x80; // where a card has `MapShape::LineOrCurrent`
constexpr double kMilliamperesPerVolt = 2;

bool isCurrent(const VRG_INFO& range)
{
    return range.VrgType == mA_0To20 || range.VrgType == mA_4To20;
}

// Turns the line of a range into the two pieces of `MapShape::LineOrCurrent`. A current range measures
// +-10 V at 2 mA per volt, and never less than its low end.
void addSecondPiece(const VRG_INFO& range, SCALE_TABLE* table)
{
    constexpr int32_t kSize = sizeof(MapFuncPiece);
    MapFuncPiece* pieces = table->Pieces;
    const double codes = pieces[0].UpperLimit;
    const double offset = pieces[0].Coef[0] * (isCurrent(range) ? kMilliamperesPerVolt : 1);
    const double slope = pieces[0].Coef[1] * (isCurrent(range) ? kMilliamperesPerVolt : 1);
    if (isCurrent(range)) {
        const double lowest = range.VrgType == mA_4To20 ? 4 : 0;
        pieces[0] = {kSize, 1, (lowest - offset) / slope, {lowest, 0}};
        pieces[1] = {kSize, 1, codes, {offset, slope}};
    } else {
        pieces[1] = {kSize, 1, codes - 1, {range.RangeHigh, 0}};
    }
    table->PieceCount = 2;
}

// Puts the line of a range between the two flat pieces of `MapShape::FlatEnds`.
void addFlatEnds(const VRG_INFO& range, SCALE_TABLE* table)
{
    constexpr int32_t kSize = sizeof(MapFuncPiece);
    constexpr double kHighest = 0xFFFFFF00;
    MapFuncPiece* pieces = table->Pieces;
    pieces[1] = {kSize, 1, kHighest - 1, {pieces[0].Coef[0], pieces[0].Coef[1]}};
    pieces[0] = {kSize, 1, 1, {range.RangeLow, 0}};
    pieces[2] = {kSize, 1, kHighest, {range.RangeHigh, 0}};
    table->PieceCount = 3;
}

} // namespace

AiModule::AiModule(DeviceModule& device, const AiSpec& spec, const BufferedInputSpec& bufferedSpec)
    : ModulePart(device)
    , InputModule(bufferedSpec)
    , m_spec(spec)
    , m_buffered(m_kernel, bufferedSpec, *this)
{
}

// ---------------------------------------------------------------------------------------------
// Channel settings

ErrorCode AiModule::reload()
{
    rebuildMaps();
    m_buffered.reload();
    return Success;
}

void AiModule::restore()
{
    ChannelRequest request = currentSettings();
    for (uint32_t setting = 0; setting < SettingCount; setting++) {
        request.changed |= uint32_t((m_spec.*kSettings[setting]).bytes != 0) << setting;
    }
    configure(request);
}

AiModule::ChannelRequest AiModule::currentSettings() const
{
    ChannelRequest request = {.count = m_spec.channels};
    for (uint32_t setting = 0; setting < SettingCount; setting++) {
        const uint32_t bytes = (m_spec.*kSettings[setting]).bytes;
        for (uint32_t channel = 0; channel < m_spec.channels && bytes != 0; channel++) {
            request.settings[channel][setting] = m_kernel.read<uint8_t>(bytes + channel);
        }
    }
    return request;
}

ErrorCode AiModule::configure(const ChannelRequest& request)
{
    if (!m_kernel.request(IOCTL_AI_SET_CH, &request)) {
        return ErrorDeviceIoTimeOut;
    }
    rebuildMaps();
    return Success;
}

uint32_t AiModule::gainOf(uint32_t channel) const
{
    return m_kernel.read<uint8_t>(m_spec.gain.bytes + channel);
}

// Null when the card has a range that we don't know.
const VRG_INFO* AiModule::rangeInForce(uint32_t channel) const
{
    const uint32_t count = uint32_t(m_spec.ranges.size());
    if (m_spec.rangeTypes != 0) {
        const uint32_t type = m_kernel.read<uint32_t>(m_spec.rangeTypes + channel * sizeof(uint32_t));
        return VrgFindItemByVrgType(type, m_spec.ranges.data(), count);
    }
    return VrgFindItemByGain(gainOf(channel), m_spec.ranges.data(), count);
}

const VRG_INFO& AiModule::rangeOf(const ScaleMap& map) const
{
    return *std::ranges::find_if(m_spec.ranges, [&](const VRG_INFO& range) {
        return range.Gain == map.gain() && ValueRange(range.VrgType) == map.range();
    });
}

// Every channel gets the map of its range; a client's own maps are gone.
void AiModule::rebuildMaps()
{
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        const VRG_INFO* range = rangeInForce(channel);
        if (range || !m_maps[channel].pieces()) {
            buildMap(channel, range ? *range : *m_spec.ranges.begin());
        }
    }
}

// A card that was never calibrated has equal codes, from which nothing can be told.
void AiModule::buildMap(uint32_t channel, const VRG_INFO& range)
{
    const uint32_t first = calibrationCode(channel, range.Gain, 0);
    const uint32_t second = calibrationCode(channel, range.Gain, 1);
    m_maps[channel].build([&](SCALE_TABLE* table) {
        if (!m_spec.thermometers.empty()) {
            const RTD_INFO* thermometer = RtdFindItemByVrgType(range.VrgType, m_spec.thermometers.data(),
                                                               uint32_t(m_spec.thermometers.size()));
            RtdBuildMapFuncByCalParam(thermometer, second, first, table);
        } else if (first != second) {
            const CalibrationReference reference = referenceOf(range);
            AiBuildMapFuncByCalParam(&range, m_spec.codeBits, second, first, reference.span, reference.first,
                                     table);
        } else {
            AiBuildMapFunc(&range, m_spec.codeBits, table);
        }
        if (m_spec.map == MapShape::LineOrCurrent) {
            addSecondPiece(range, table);
        } else if (m_spec.map == MapShape::FlatEnds) {
            addFlatEnds(range, table);
        }
    });
}

uint32_t AiModule::calibrationCode(uint32_t channel, uint32_t gain, uint32_t ofPair) const
{
    const CalibrationLayout& calibration = m_spec.calibration;
    if (calibration.codes == 0) {
        return 0;
    }
    uint32_t pair = channel;
    if (calibration.byGain) {
        pair = gain < kFirstCurrentGain ? gain : 0;
    } else if (calibration.byExcitation && m_kernel.read<uint8_t>(m_spec.iepe.bytes + channel) != 0) {
        pair += m_spec.channels;
    }
    const uint32_t offset = calibration.codes + (2 * pair + ofPair) * calibration.codeSize;
    const uint32_t code = calibration.codeSize == sizeof(uint16_t) ? m_kernel.read<uint16_t>(offset)
                                                                   : m_kernel.read<uint32_t>(offset);
    return code << calibration.shift;
}

CalibrationReference AiModule::referenceOf(const VRG_INFO& range) const
{
    const auto references = m_spec.calibration.references;
    const auto reference = std::ranges::find(references, range.Gain, &CalibrationReference::gain);
    if (reference != references.end()) {
        return *reference;
    }
    const double span = range.RangeHigh - range.RangeLow;
    return {range.Gain, range.RangeLow < 0 ? span / 2 : span, 0};
}

// The codes of a channel's converter, cut to as many bits as the comparators take.
TriggerScale AiModule::triggerScale(uint32_t source) const
{
    const InputTriggers& triggers = m_bufferedSpec.triggers;
    TriggerScale scale = triggers.scale;
    if (triggers.levelBits == 0) {
        return scale;
    }
    const uint32_t ofSource = source - kFirstChannelSignal;
    const ScaleMap& map = m_maps[ofSource < m_spec.channels ? ofSource : 0];
    const ScaleMap::Line line = map.hardwareLine();
    scale.codesPerUnit = ldexp(1 / line.slope, int(triggers.levelBits) - int(m_spec.codeBits));
    scale.codeAtZero = 0.5 - line.offset * scale.codesPerUnit;
    scale.highestCode = (1u << triggers.levelBits) - 1;
    if (triggers.hysteresisBits != 0) {
        const VRG_INFO& range = rangeOf(map);
        const double unitsPerVolt = isCurrent(range) ? kMilliamperesPerVolt : 1;
        scale.codesPerHysteresis = (range.RangeHigh - range.RangeLow) * unitsPerVolt * scale.codesPerUnit;
        scale.highestHysteresisCode = (1u << triggers.hysteresisBits) - 1;
    }
    return scale;
}

// ---------------------------------------------------------------------------------------------
// Samples

uint32_t AiModule::channelCount() const
{
    return std::clamp(m_kernel.read<uint32_t>(m_spec.channelCount), 1u, m_spec.channels);
}

bool AiModule::differential(uint32_t channel) const
{
    return m_spec.paired && m_kernel.read<uint8_t>(m_spec.connection.bytes + (channel & ~1u)) != 0;
}

ErrorCode AiModule::ReadSamples(uint32_t start, uint32_t count, void* raw, double* scaled)
{
    if (!raw && !scaled) {
        return ErrorBufferIsNull;
    }
    const std::lock_guard hold(m_kernel);
    if (m_buffered.state() == Running && !m_spec.readsWhileRunning) {
        return ErrorFuncBusy;
    }
    const bool cut = start >= m_spec.channels || count > channelCount();
    const ChannelList scan = channelsFrom(start, std::min(count, channelCount()));
    if (scan.count != 0) {
        uint32_t samples[kMaxChannels];
        if (ErrorCode result = readScan(scan, raw ? raw : samples, scaled)) {
            return result;
        }
    }
    return cut ? WarningParamOutOfRange : Success;
}

ErrorCode AiModule::readScan(const ChannelList& scan, void* raw, double* scaled)
{
    if (ErrorCode result = fetch(scan, raw)) {
        return result;
    }
    if (scaled) {
        scale(raw, scaled, scan.count, scan, 0);
        if (m_spec.burnout.returnTypes != 0) {
            replaceBroken(brokenSensors(scan, raw), scan, scaled);
        }
    }
    return Success;
}

ErrorCode AiModule::fetch(const ChannelList& scan, void* samples)
{
    const SampleRegisters& registers = m_spec.sampleRegisters;
    if (registers.step == 0) {
        const struct {
            uint32_t start;
            uint32_t count;
            uint64_t buffer;
        } request = {scan.channels[0], scan.count, uintptr_t(samples)};
        return m_kernel.request(IOCTL_AI_READ_CH, &request) ? Success : ErrorDeviceIoTimeOut;
    }
    if (ErrorCode result = prepareRead(scan)) {
        return result;
    }
    const uint32_t first = RegWindow::page(registers.page) + registers.first;
    for (uint32_t i = 0; i < scan.count; i++) {
        const uint32_t latest = m_registers.read<uint32_t>(first + scan.channels[i] * registers.step);
        if (m_spec.sampleSize == sizeof(uint16_t)) {
            static_cast<uint16_t*>(samples)[i] = uint16_t(latest >> 16 & m_spec.codeMask);
        } else {
            static_cast<uint32_t*>(samples)[i] = latest;
        }
    }
    return Success;
}

// A resistance thermometer that reads beyond its range is open.
AiModule::BrokenSensors AiModule::brokenSensors(const ChannelList& scan, const void* raw)
{
    BrokenSensors broken;
    for (uint32_t i = 0; !m_spec.thermometers.empty() && i < scan.count; i++) {
        const uint32_t channel = scan.channels[i];
        const bool open = static_cast<const uint32_t*>(raw)[i] > m_maps[channel].hardwareEnd();
        broken.open |= uint32_t(open) << channel;
    }
    return broken;
}

// In place of the reading of a channel with a broken sensor comes what the program has chosen.
void AiModule::replaceBroken(const BrokenSensors& broken, const ChannelList& scan, double* values)
{
    const BurnoutLayout& burnout = m_spec.burnout;
    for (uint32_t i = 0; i < scan.count; i++) {
        const uint32_t channel = scan.channels[i];
        const bool shorted = (broken.shorted >> channel & 1) != 0;
        const bool watched =
            m_spec.iepe.bytes == 0 || m_kernel.read<uint8_t>(m_spec.iepe.bytes + channel) != 0;
        if (!watched || (!shorted && (broken.open >> channel & 1) == 0)) {
            m_kernel.store(burnout.lastValues + channel * sizeof(double), values[i]);
            continue;
        }
        const VRG_INFO& range = rangeOf(m_maps[channel]);
        switch (m_kernel.read<uint32_t>(burnout.returnTypes + channel * sizeof(uint32_t))) {
        case ParticularValue:
            values[i] = m_kernel.read<double>((shorted ? burnout.shortedValues : burnout.openValues) +
                                              channel * sizeof(double));
            break;
        case UpLimit:
            values[i] = range.RangeHigh;
            break;
        case LowLimit:
            values[i] = range.RangeLow;
            break;
        case LastCorrectValue:
            values[i] = m_kernel.read<double>(burnout.lastValues + channel * sizeof(double));
            break;
        default:
            break;
        }
    }
}

namespace {

// A sample costs a multiply-add. The lines of a short scan are repeated, so that the inner loop stays long
// enough for the compiler to make good use of it.
template <class Sample>
void scaleLines(const Sample* raw, double* values, uint32_t count, uint32_t mask, const double* offsets,
                const double* slopes, uint32_t period)
{
    for (uint32_t done = 0; done < count; done += period) {
        const uint32_t samples = std::min(period, count - done);
        for (uint32_t i = 0; i < samples; i++) {
            values[done + i] = offsets[i] + slopes[i] * (raw[done + i] & mask);
        }
    }
}

} // namespace

template <class Sample>
void AiModule::scaleSamples(const Sample* raw, double* values, uint32_t count, const ChannelList& scan,
                            uint32_t position) const
{
    double offsets[kMaxChannels];
    double slopes[kMaxChannels];
    const uint32_t period = kMaxChannels / scan.count * scan.count;
    bool straight = true;
    for (uint32_t i = 0; i < std::min(period, count); i++) {
        const ScaleMap::Line& line = m_maps[scan.channels[(position + i) % scan.count]].line();
        offsets[i] = line.offset;
        slopes[i] = line.slope;
        straight = straight && line.limit >= m_spec.codeMask;
    }
    if (straight) {
        scaleLines(raw, values, count, m_spec.codeMask, offsets, slopes, period);
        return;
    }
    for (uint32_t i = 0; i < count; i++) {
        values[i] = m_maps[scan.channels[position]](raw[i] & m_spec.codeMask);
        position = position + 1 == scan.count ? 0 : position + 1;
    }
}

void AiModule::scale(const void* raw, double* values, uint32_t count, const ChannelList& scan,
                     uint32_t position) const
{
    if (m_spec.sampleSize == sizeof(uint16_t)) {
        scaleSamples(static_cast<const uint16_t*>(raw), values, count, scan, position);
    } else {
        scaleSamples(static_cast<const uint32_t*>(raw), values, count, scan, position);
    }
    for (uint32_t i = 0; m_spec.currentFromZero && i < count; i++) {
        if (m_maps[scan.channels[(position + i) % scan.count]].range() == mA_0To20) {
            values[i] = std::max(0.0, values[i]);
        }
    }
}

// ---------------------------------------------------------------------------------------------
// Scaling maps

// The channels by the numbers that the scaling maps go by.
ChannelList AiModule::mappedChannels() const
{
    if (m_spec.logicalMaps) {
        return channelsFrom(0, channelCount());
    }
    ChannelList all;
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        all.add(channel);
    }
    return all;
}

ErrorCode AiModule::GetScaleTable(uint32_t channel, uint32_t& size, MapFuncPiece* pieces)
{
    const std::lock_guard hold(m_kernel);
    const ChannelList mapped = mappedChannels();
    const ScaleMap& map = m_maps[mapped.channels[channel % mapped.count]];
    const ErrorCode result = DefCopyPtr(map.pieces(), map.size(), pieces, size);
    return result == Success && channel >= mapped.count ? WarningParamOutOfRange : result;
}

ErrorCode AiModule::SetScaleTable(uint32_t channel, uint32_t size, MapFuncPiece* pieces)
{
    const std::lock_guard hold(m_kernel);
    const ChannelList mapped = mappedChannels();
    if (channel >= mapped.count) {
        return ErrorParamOutOfRange;
    }
    ScaleMap& map = m_maps[mapped.channels[channel]];
    if (pieces && size != 0) {
        return map.setPieces(pieces, size);
    }
    buildMap(mapped.channels[channel], rangeOf(map));
    return Success;
}

// ---------------------------------------------------------------------------------------------
// Properties

ErrorCode AiModule::PropAccess(PropertyId id, uint32_t& size, void* buffer, uint32_t flags)
{
    const std::lock_guard hold(m_kernel);
    const PropertyAccess access = {id, size, buffer, flags};
    ErrorCode result = ownProperty(access);
    if (result == ErrorPropNotSpted) {
        result = m_buffered.property(access);
        if (id == CFG_ConvertClockSource && m_spec.autoConvert.clockSource != 0 && !access.reads()) {
            m_kernel.store(m_spec.autoConvert.clockSource,
                           m_buffered.settings().get(m_bufferedSpec.settings.clockSource));
        }
    }
    if (result == ErrorPropNotSpted) {
        result = channelProperty(access);
    }
    if (result == ErrorPropNotSpted && access.reads()) {
        result = PropReadValueDB(m_kernel.productId(), DaqAi, uint32_t(id), &size, buffer);
    }
    return result;
}

ErrorCode AiModule::notify(const PropertyAccess& access, ErrorCode result)
{
    if (!ZelFailed(result) && access.notifies()) {
        m_kernel.triggerEvent();
    }
    return result;
}

ErrorCode AiModule::channelProperty(const PropertyAccess& access)
{
    switch (access.id) {
    case CFG_ChannelCount:
    case CFG_OrderOfChannels:
        if (m_spec.countWritten == ErrorPropNotSpted || !access.reads()) {
            return m_spec.countWritten;
        }
        return access.id == CFG_ChannelCount ? access.answer(channelCount()) : readOrder(access);
    case CFG_VrgTypeOfChannels:
        return access.reads() ? readRanges(access) : writeSetting(access, Gain);
    case CFG_ConnectionTypeOfChannels:
        return settingProperty(access, Connection);
    case CFG_CouplingTypeOfChannels:
        return settingProperty(access, Coupling);
    case CFG_ImpedanceTypeOfChannels:
        return settingProperty(access, Impedance);
    case CFG_IepeTypeOfChannels:
        return settingProperty(access, Iepe);
    case CFG_FilterTypeOfChannels:
        return m_spec.filters.low == 0 ? ErrorPropNotSpted : filterTypeProperty(access);
    case CFG_FilterCutoffFreqOfChannels:
        return m_spec.filters.low == 0 ? ErrorPropNotSpted : filterFrequencyProperty(access);
    case CFG_BurnDetectedReturnTypeOfChannels:
        return burnoutProperty<uint32_t>(access, m_spec.burnout.returnTypes);
    case CFG_BurnoutReturnValueOfChannels:
        return burnoutProperty<double>(access, m_spec.burnout.openValues);
    case CFG_BurnShortReturnValueOfChannels:
        return burnoutProperty<double>(access, m_spec.burnout.shortedValues);
    case CFG_SaiAutoConvertClockRate:
        return m_spec.autoConvert.rate == 0 ? ErrorPropNotSpted : autoConvertRate(access);
    case CFG_SaiAutoConvertChannelStart:
        return autoConvertProperty(access, m_spec.autoConvert.start,
                                   [this](uint32_t start) { return start % m_spec.channels; });
    case CFG_SaiAutoConvertChannelCount:
        return autoConvertProperty(access, m_spec.autoConvert.count,
                                   [this](uint32_t count) { return autoConvertCount(count); });
    default:
        return ErrorPropNotSpted;
    }
}

// The logical number of each channel: both channels of a differential pair have one in common.
ErrorCode AiModule::readOrder(const PropertyAccess& access) const
{
    uint32_t order[kMaxChannels];
    uint32_t next = 0;
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        order[channel] = readChannel(channel) == channel ? next++ : next - 1;
    }
    return access.answer(order, m_spec.channels);
}

// Where someone else has changed a range, the channel's map is built anew.
ErrorCode AiModule::readRanges(const PropertyAccess& access)
{
    int32_t ranges[kMaxChannels];
    bool changed = false;
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        const VRG_INFO* range = rangeInForce(channel);
        changed = changed || range != &rangeOf(m_maps[channel]);
        ranges[channel] = range ? int32_t(range->VrgType) : int32_t(V_OMIT);
    }
    if (changed) {
        rebuildMaps();
    }
    return access.answer(ranges, m_spec.channels);
}

ErrorCode AiModule::settingProperty(const PropertyAccess& access, uint32_t index)
{
    const ChannelSetting& setting = m_spec.*kSettings[index];
    if (setting.bytes == 0 || setting.internal) {
        return ErrorPropNotSpted;
    }
    if (!access.reads()) {
        return setting.accepted == 0 ? ErrorPropReadOnly : writeSetting(access, index);
    }
    uint32_t bytes[kMaxChannels];
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        bytes[channel] = m_kernel.read<uint8_t>(setting.bytes + channel);
    }
    return access.answer(bytes, m_spec.channels);
}

// Kept as a program writes it, and read back within its limits.
template <class Limit>
ErrorCode AiModule::autoConvertProperty(const PropertyAccess& access, uint32_t offset, Limit limit)
{
    if (offset == 0) {
        return ErrorPropNotSpted;
    }
    if (access.reads()) {
        return access.answer(limit(m_kernel.read<uint32_t>(offset)));
    }
    uint32_t value;
    if (ErrorCode result = access.take(value)) {
        return result;
    }
    m_kernel.store(offset, value);
    if (const AutoConvertLayout& layout = m_spec.autoConvert; layout.mask != 0) {
        const uint32_t count = autoConvertCount(m_kernel.read<uint32_t>(layout.count));
        m_kernel.store(layout.mask, ((1u << count) - 1) << autoConvertStart());
    }
    autoConvertChanged();
    return notify(access, limit(value) == value ? Success : WarningPropValueOutOfRange);
}

ErrorCode AiModule::autoConvertRate(const PropertyAccess& access)
{
    if (access.reads()) {
        return access.answer(limitRate(m_kernel.read<double>(m_spec.autoConvert.rate)));
    }
    double rate;
    if (ErrorCode result = access.take(rate)) {
        return result;
    }
    m_kernel.store(m_spec.autoConvert.rate, rate);
    m_kernel.store(m_spec.autoConvert.divider, dividerOf(rate));
    return limitRate(rate) == rate ? Success : WarningPropValueOutOfRange;
}

uint32_t AiModule::autoConvertStart() const
{
    return m_kernel.read<uint32_t>(m_spec.autoConvert.start) % m_spec.channels;
}

uint32_t AiModule::autoConvertCount(uint32_t count) const
{
    const uint32_t left = m_spec.channels - (m_spec.autoConvert.mask != 0 ? autoConvertStart() : 0);
    return std::max(1u, std::min({left, channelCount(), count}));
}

// Nothing is sent unless every value is accepted.
ErrorCode AiModule::writeSetting(const PropertyAccess& access, uint32_t index)
{
    uint32_t written[kMaxChannels];
    if (ErrorCode result = access.take(written, m_spec.channels)) {
        return result;
    }
    uint32_t bytes[kMaxChannels];
    const bool pairs = index == Connection && m_spec.paired && m_spec.pairTest != PairTest::None;
    const auto differs = [&](uint32_t channel) { return written[channel] != written[channel & ~1u]; };
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        if (pairs && m_spec.pairTest == PairTest::PairByPair && differs(channel)) {
            return ErrorPropValueConflict;
        }
        bytes[channel] = written[channel];
        if (!encode(index, bytes[channel])) {
            return ErrorPropValueNotSpted;
        }
    }
    for (uint32_t channel = 0; pairs && channel < m_spec.channels; channel++) {
        if (differs(channel)) {
            return ErrorPropValueConflict;
        }
    }
    return index == Gain && m_spec.rangeTypes != 0 ? sendRanges(access, written, bytes)
                                                   : sendSetting(access, index, bytes);
}

// The maps are built anew with the ranges that stand in the block by then.
ErrorCode AiModule::sendRanges(const PropertyAccess& access, const uint32_t* types, const uint32_t* gains)
{
    uint32_t before[kMaxChannels];
    const uint32_t size = m_spec.channels * uint32_t(sizeof *types);
    memcpy(before, m_kernel.block() + m_spec.rangeTypes, size);
    m_kernel.store(m_spec.rangeTypes, types, size);
    const ErrorCode result = sendSetting(access, Gain, gains);
    if (ZelFailed(result)) {
        m_kernel.store(m_spec.rangeTypes, before, size);
    }
    return result;
}

ErrorCode AiModule::sendSetting(const PropertyAccess& access, uint32_t index, const uint32_t* bytes)
{
    ChannelRequest request = currentSettings();
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        request.set(Setting(index), channel, bytes[channel]);
    }
    const ErrorCode result = notify(access, configure(request));
    const bool anySet = std::any_of(bytes, bytes + m_spec.channels, [](uint32_t byte) { return byte != 0; });
    if (result == Success && anySet) {
        m_kernel.pause((m_spec.*kSettings[index]).settlingTime);
    }
    return result;
}

// Turns a property's value into the byte that the card takes.
bool AiModule::encode(uint32_t index, uint32_t& value) const
{
    if (index != Gain) {
        return value < 32 && ((m_spec.*kSettings[index]).accepted >> value & 1) != 0;
    }
    const VRG_INFO* range = VrgFindItemByVrgType(value, m_spec.ranges.data(), uint32_t(m_spec.ranges.size()));
    value = range ? range->Gain : 0;
    return range != nullptr;
}

// All filters are low-pass ones.
ErrorCode AiModule::filterTypeProperty(const PropertyAccess& access) const
{
    constexpr uint32_t kLowPass = 1;
    if (access.reads()) {
        return FillBuffer(kLowPass, m_spec.channels, access.buffer, access.size);
    }
    uint32_t types[kMaxChannels];
    if (ErrorCode result = access.take(types, m_spec.channels)) {
        return result;
    }
    const auto isLowPass = [](uint32_t type) { return type == kLowPass; };
    return std::all_of(types, types + m_spec.channels, isLowPass) ? Success : ErrorPropValueNotSpted;
}

ErrorCode AiModule::filterFrequencyProperty(const PropertyAccess& access)
{
    const FilterFrequencies& filters = m_spec.filters;
    double frequencies[kMaxChannels];
    if (access.reads()) {
        for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
            const bool high = m_kernel.read<uint8_t>(m_spec.bandwidth.bytes + channel) != 0;
            frequencies[channel] = high ? filters.high : filters.low;
        }
        return access.answer(frequencies, m_spec.channels);
    }
    if (ErrorCode result = access.take(frequencies, m_spec.channels)) {
        return result;
    }
    uint32_t selections[kMaxChannels];
    ErrorCode warning = Success;
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        selections[channel] = frequencies[channel] > filters.low;
        if (frequencies[channel] < filters.low || frequencies[channel] > filters.high) {
            warning = WarningPropValueOutOfRange;
        }
    }
    const ErrorCode result = sendSetting(access, Bandwidth, selections);
    return result == Success ? warning : result;
}

template <class Value>
ErrorCode AiModule::burnoutProperty(const PropertyAccess& access, uint32_t offset)
{
    if (offset == 0) {
        return ErrorPropNotSpted;
    }
    Value values[kMaxChannels];
    const uint32_t size = m_spec.channels * uint32_t(sizeof(Value));
    if (access.reads()) {
        memcpy(values, m_kernel.block() + offset, size);
        return access.answer(values, m_spec.channels);
    }
    if (ErrorCode result = access.take(values, m_spec.channels)) {
        return result;
    }
    const auto isType = [](Value value) { return value <= Value(LastCorrectValue); };
    if (offset == m_spec.burnout.returnTypes && !std::all_of(values, values + m_spec.channels, isType)) {
        return ErrorPropValueNotSpted;
    }
    m_kernel.store(offset, values, size);
    return Success;
}

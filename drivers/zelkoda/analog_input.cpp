#include "drivers/zelkoda/analog_input.h"

#include <bit>

#include "drivers/zelkoda/control_transfer.h"
#include "user/platform.h"

namespace {

constexpr uint32_t kRateCode = 16; // in the settings of a module with fixed rates

// Words of the shared block of a KODA-214
constexpr uint32_t kBrokenChannels = 0x7188;
constexpr uint32_t kBurnOuts = 0x719C;

constexpr uint32_t kChannelMask = 0xF;

constexpr uint32_t kSensorStatus = 0x83; // register

// Microseconds
constexpr uint32_t kExcitationSettlingTime = 200'000;
constexpr uint32_t kRingSettlingTime = 500'000;

// A module that does not answer counts as one with sound sensors.
BrokenSensors askForBrokenSensors(DaqKernStub& kernel)
{
    ControlTransfer transfer = {.request = ControlTransfer::ReadRegister, .address = kSensorStatus};
    if (controllerOf(kernel).read(ControlTransfer::Converters, transfer) != Success) {
        return {};
    }
    return {.shorted = transfer.data[0], .open = transfer.data[1]};
}

} // namespace

// ---------------------------------------------------------------------------------------------
// All modules

// The clock's words say what the module does, whatever rate stands beside them; without one, nobody has set
// them.
void KodaInputs::reload()
{
    AiModule::reload();
    InputSettings& settings = m_buffered.settings();
    if (m_buffered.settingsInForce().get<double>(kInputSettings.rate) != 0) {
        settings.set(kInputSettings.rate, rateOf(settings));
    }
}

double KodaInputs::rateOf(const InputSettings& settings) const
{
    const uint32_t divider = settings.get(m_bufferedSpec.clock.divider);
    return divider != 0 ? timeBase() / divider : settings.get<double>(kInputSettings.rate);
}

// A module without a clock of its own takes the one that the chassis gives it.
double KodaInputs::timeBase() const
{
    const double own = AiModule::timeBase();
    return own != 0 ? own : m_routing.baseClock();
}

// Without any enabled channel, the first one is scanned.
void KodaInputs::settingWritten(uint32_t offset, InputSettings& settings)
{
    if (offset == kInputSettings.enabledChannels && settings.get(offset) == 0) {
        settings.set(kInputSettings.enabledChannels, 1u);
        settings.set(kInputSettings.scanStart, 0u);
        settings.set(kInputSettings.scanCount, 1u);
    }
}

// The comparators' codes end at the left of their words.
ErrorCode KodaInputs::completeSettings(InputSettings& send) const
{
    const ErrorCode result = AiModule::completeSettings(send);
    for (uint32_t trigger : kInputSettings.triggers) {
        for (const ComparatorSetting* setting : {&m_spec.triggerLevel, &m_spec.triggerHysteresis}) {
            if (setting->code != 0) {
                send.set(trigger + setting->code, send.get(trigger + setting->code) << (32 - setting->bits));
            }
        }
    }
    return result;
}

// Of two rates that are as near, the lower one.
double FixedRateInputs::setClock(double rate, const ScanCounts& counts, InputSettings& send) const
{
    size_t i = 0;
    while (i + 1 < m_rates.size() && rate > (m_rates[i].rate + m_rates[i + 1].rate) / 2) {
        i++;
    }
    send.set(kRateCode, m_rates[i].code);
    KodaInputs::setClock(m_rates[i].rate, counts, send);
    return m_rates[i].rate;
}

double FixedRateInputs::rateOf(const InputSettings& settings) const
{
    const auto known = std::ranges::find(m_rates, settings.get(kRateCode), &FixedRate::code);
    return known != m_rates.end() ? known->rate : settings.get<double>(kInputSettings.rate);
}

// ---------------------------------------------------------------------------------------------
// KODA-214

RingProgress::Read WholeScanRing::read(uint32_t wanted) const
{
    Read read = RecordRing::read(wanted);
    const Record now = current();
    if (read.count == now.unread && !now.closed && m_kernel.read<uint32_t>(m_spec.state.state) == Running) {
        read.count = uint32_t(upToWholeUnit(now.read, now.unread, channelCount()));
    }
    return read;
}

ErrorCode Koda214Inputs::afterPrepare()
{
    zelPlatform.pause(kRingSettlingTime);
    return Success;
}

ErrorCode Koda214Inputs::property(const PropertyAccess& access)
{
    return m_burnout.serves(access.id) ? m_burnout.property(access) : AiModule::property(access);
}

ErrorCode Koda214Inputs::settingsTaken(const ChannelRequest& request)
{
    const auto excites = [](const auto& settings) { return settings[Iepe] != IepeOff; };
    if (request.changes(Iepe) && std::ranges::any_of(request.settings, excites)) {
        zelPlatform.pause(kExcitationSettlingTime);
    }
    return AiModule::settingsTaken(request);
}

ErrorCode Koda214Inputs::readChannels(uint32_t start, uint32_t count, void* raw, double* scaled)
{
    const ErrorCode result = AiModule::readChannels(start, count, raw, scaled);
    if (result == Success && scaled) {
        m_burnout.replaceBroken(askForBrokenSensors(m_kernel), start, {scaled, count});
    }
    return result;
}

// The lowest and the highest code stand for the ends of the range.
void Koda214Inputs::drawMap(uint32_t channel, const VRG_INFO& range, SCALE_TABLE* table) const
{
    constexpr int32_t kSize = sizeof(MapFuncPiece);
    constexpr double kHighest = 0xFFFFFF00;
    AiModule::drawMap(channel, range, table);
    MapFuncPiece* pieces = table->Pieces;
    pieces[1] = {kSize, 1, kHighest - 1, {pieces[0].Coef[0], pieces[0].Coef[1]}};
    pieces[0] = {kSize, 1, 1, {range.RangeLow, 0}};
    pieces[2] = {kSize, 1, kHighest, {range.RangeHigh, 0}};
    table->PieceCount = 3;
}

// A source that is no channel has no scale, and its codes are 0.
std::optional<uint32_t> Koda214Inputs::comparedChannel(SignalDrop source) const
{
    return isTriggerSource(source) ? AiModule::comparedChannel(source) : std::nullopt;
}

ErrorCode Koda214Inputs::EventGetHandle(EventId id, HANDLE& handle)
{
    if (id != EvtBufferedAiBurnOut) {
        return KodaInputs::EventGetHandle(id, handle);
    }
    return m_kernel.eventHandle(id, handle);
}

// Tells the first channel whose sensor is broken, too.
ErrorCode Koda214Inputs::EventGetStatus(EventId id, EventStatus& status)
{
    if (id != EvtBufferedAiBurnOut) {
        return KodaInputs::EventGetStatus(id, status);
    }
    status.Words[0] = m_kernel.read<uint32_t>(kBurnOuts);
    const uint32_t broken = m_kernel.read<uint32_t>(kBrokenChannels) & kChannelMask;
    if (broken != 0) {
        status.Words[1] = uint32_t(std::countr_zero(broken));
    }
    return Success;
}

ErrorCode Koda214Inputs::EventClearFlag(EventId id, EventStatus& status)
{
    if (id != EvtBufferedAiBurnOut) {
        return KodaInputs::EventClearFlag(id, status);
    }
    m_kernel.clearFlag(kBurnOuts);
    return Success;
}

// ---------------------------------------------------------------------------------------------
// KODA-226

ErrorCode Koda226Inputs::property(const PropertyAccess& access)
{
    if (access.id == CFG_TriggerSourceLevel || access.id == CFG_Trigger1SourceLevel) {
        return Success; // programs may write the levels of its triggers, which have none
    }
    if (access.id == CFG_VrgTypeOfChannels && !access.reads()) {
        return writeRanges(access);
    }
    return m_burnout.serves(access.id) ? m_burnout.property(access) : AiModule::property(access);
}

// The maps are built with the ranges that stand in the block when the module has taken the gain codes.
ErrorCode Koda226Inputs::writeRanges(const PropertyAccess& access)
{
    using Ranges = std::array<ValueRange, kInputs226.channels>;
    Ranges ranges;
    if (ErrorCode result = access.take(ranges)) {
        return result;
    }
    Ranges before;
    memcpy(&before, m_kernel.block() + kRangeTypes.offset, sizeof before);
    m_kernel.store(kRangeTypes.offset, ranges);
    const ErrorCode result = AiModule::property(access);
    if (ZelFailed(result)) {
        m_kernel.store(kRangeTypes.offset, before);
    }
    return result;
}

// A module that has come back without its settings has another gain than the range that we keep for it.
const VRG_INFO* Koda226Inputs::rangeInForce(uint32_t channel) const
{
    const uint32_t type = m_kernel.read<uint32_t>(kRangeTypes.offset + channel * sizeof(ValueRange));
    const VRG_INFO* kept = VrgFindItemByVrgType(type, m_spec.ranges.data(), uint32_t(m_spec.ranges.size()));
    return kept && kept->Gain == settingOf(Gain, channel) ? kept : AiModule::rangeInForce(channel);
}

void Koda226Inputs::drawMap(uint32_t channel, const VRG_INFO& range, SCALE_TABLE* table) const
{
    const auto [first, second] = calibrationCodes(channel, range);
    const RTD_INFO* thermometer =
        RtdFindItemByVrgType(range.VrgType, kThermometers.data(), kThermometers.size());
    RtdBuildMapFuncByCalParam(thermometer, second, first, table);
}

// A thermometer that reads beyond its range is open.
ErrorCode Koda226Inputs::readChannels(uint32_t start, uint32_t count, void* raw, double* scaled)
{
    const ErrorCode result = AiModule::readChannels(start, count, raw, scaled);
    if (result != Success || !scaled) {
        return result;
    }
    BrokenSensors broken;
    for (uint32_t i = 0; i < count; i++) {
        const uint32_t channel = (start + i) % channels();
        broken.open |= uint32_t(static_cast<const uint32_t*>(raw)[i] > mapOf(channel).hardwareEnd())
                       << channel;
    }
    m_burnout.replaceBroken(broken, start, {scaled, count});
    return Success;
}

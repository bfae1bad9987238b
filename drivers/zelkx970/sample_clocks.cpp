#include "drivers/zelkx970/sample_clocks.h"

#include <algorithm>

#include "drivers/zelkx970/block_layout.h"
#include "linux/ioctls.h"

namespace {

// Fields of the shared block. The last four belong to the settings in force.
constexpr uint32_t kReadSource = 0x130;
constexpr uint32_t kSource = kInputState.settings + kInputSettings.clockSource;
constexpr uint32_t kPlan = kInputState.settings + kBasePlanAt;
constexpr uint32_t kMode = kInputState.settings + kInterleavingAt;
constexpr uint32_t kScanCount = kInputState.settings + kInputSettings.scanCount;

// Registers. Those that take commands read `kBusy` until they are done.
constexpr uint32_t kInputUpdate = 0x040;
constexpr uint32_t kAcquisitionMode = 0x124;
constexpr uint32_t kModeHandshake = 0x128;
constexpr uint32_t kConverterBridge = 0x130;
constexpr uint32_t kConverters = 0x134;
constexpr uint32_t kClockBridge = 0x170;
constexpr uint32_t kClockControl = 0x174;

constexpr uint32_t kBusy = 0x80000000;
constexpr uint32_t kWrite = 0x800000;         // on both bridges; else they read
constexpr uint32_t kGenerator = 0x1000000;    // on the clock bridge; else the multiplier
constexpr uint32_t kAllConverters = 0xF00;    // in `kConverters`
constexpr uint32_t kReleaseReset = 0x001;     // in `kClockControl`
constexpr uint32_t kReferenceMissing = 0x400; // also there
constexpr uint32_t kStartUpdate = 0x710000;   // in `kInputUpdate`

constexpr Patience kForCommand = {.looks = 2001}; // a microsecond apart
constexpr Patience kForReference = {.looks = 5'000'001};
constexpr Patience kForStatus = {.looks = 30'001}; // each of them a command

constexpr uint32_t kMillisecond = 1000;                 // microseconds
constexpr uint32_t kSettlingTime = 1200 * kMillisecond; // until an acquisition may start

struct ChipRegister {
    uint8_t address;
    uint8_t value;
};

// The multiplier takes 10 MHz from its first input, the card's own reference, or from its second one and
// gives out 10 MHz. The last register starts its calibration.
constexpr ChipRegister kOwnReference[] = {
    {21, 0xFE}, {3, 0x00},  {2, 0x90},  {6, 0x2D},  {11, 0x02},  {25, 0x60}, {31, 0x00},
    {32, 0x00}, {33, 0x4F}, {40, 0x00}, {41, 0x02}, {42, 0xBB},  {34, 0x00}, {35, 0x00},
    {36, 0x4F}, {43, 0x00}, {44, 0x00}, {45, 0x04}, {136, 0x40},
};
constexpr ChipRegister kOutsideReference[] = {
    {21, 0xFE}, {3, 0x40},  {2, 0x90},  {6, 0x2D},  {11, 0x01},  {25, 0x60}, {31, 0x00},
    {32, 0x00}, {33, 0x4F}, {34, 0x00}, {35, 0x00}, {36, 0x4F},  {40, 0x00}, {41, 0x02},
    {42, 0xBB}, {46, 0x00}, {47, 0x00}, {48, 0x04}, {136, 0x40},
};

// The generator, before it gets its dividers
constexpr ChipRegister kGeneratorInputs[] = {
    {28, 0x00}, {29, 0x00}, {30, 0x10}, {35, 0xAA}, {36, 0x1E}, {37, 0x1E}, {38, 0x1E}, {39, 0x1E},
    {40, 0x84}, {41, 0x10}, {42, 0x24}, {31, 0xC0}, {32, 0xC0}, {33, 0xC0}, {34, 0xC0},
};

// Registers of the generator
constexpr uint32_t kAlarmMask = 6;
constexpr uint32_t kInputSelection = 28;
constexpr uint32_t kOutputDividers = 31; // R of the four outputs
constexpr uint32_t kCalibration = 45;    // three registers: the copy that the chip works with
constexpr uint32_t kLoopFilter = 48;
constexpr uint32_t kUseCalibration = 49; // bit 7
constexpr uint32_t kDividerCalibration = 50;
constexpr uint32_t kDividerSpeed = 51;
constexpr uint32_t kFirstOutput = 53; // its divider; the others follow 11 registers apart
constexpr uint32_t kFeedback = 97;
constexpr uint32_t kPhases[] = {107, 111, 115, 119}; // two registers for each output
constexpr uint32_t kStatus = 218;
constexpr uint32_t kOutputsOff = 230;
constexpr uint32_t kMeasuredCalibration = 235; // three registers
constexpr uint32_t kMonitoring = 241;
constexpr uint32_t kSoftReset = 246;

// What has to be added to these registers once the dividers are in place
constexpr ChipRegister kAfterDividers[] = {{47, 0x14}, {106, 0x80},     {116, 0x80},
                                           {42, 0x20}, {kAlarmMask, 0}, {kInputSelection, 0}};

// The chip's status
constexpr uint32_t kCalibrates = 0x01;
constexpr uint32_t kInputLost = 0x04;
constexpr uint32_t kNotLocked = 0x10;

struct TimedOut {};

template <class Sequence>
ErrorCode run(Sequence sequence)
{
    try {
        sequence();
        return Success;
    } catch (const TimedOut&) {
        return ErrorDeviceIoTimeOut;
    }
}

} // namespace

// ---------------------------------------------------------------------------------------------
// What the clocks serve

BaseClockPlan SampleClocks::planInForce() const
{
    const auto plan = m_kernel.read<BaseClockPlan>(kPlan);
    return plan.valid == BaseClockPlan::kValid ? plan : BaseClockPlan::make(plan.rate);
}

ErrorCode SampleClocks::prepareAcquisition()
{
    if (m_kernel.read<SignalDrop>(kSource) != SignalInternalClock) {
        m_setFor = SetFor::Nothing;
    }
    return serveAcquisition();
}

ErrorCode SampleClocks::serveAcquisition()
{
    const BaseClockPlan plan = planInForce();
    const Setting wanted = {m_kernel.read<uint32_t>(kSource), m_kernel.read<uint16_t>(kMode), plan.rate};
    setAcquisitionMode(wanted.mode);
    const bool hasReference = (m_registers.read<uint32_t>(kClockControl) & kReferenceMissing) == 0;
    if (m_setFor == SetFor::Acquisition && wanted == m_loaded && hasReference) {
        return Success;
    }
    m_setFor = SetFor::Nothing;
    const ErrorCode loaded = run([&] {
        loadSource(wanted.source, plan);
        loadPhases(wanted.mode, plan.n);
    });
    if (loaded != Success) {
        return loaded;
    }
    const ErrorCode result = updateInputs();
    m_timeBase.restart(); // the counter has its new clock either way
    m_loadedAt = zelPlatform.now();
    m_loaded = wanted;
    m_setFor = result == Success ? SetFor::Acquisition : SetFor::Nothing;
    return result;
}

ErrorCode SampleClocks::serveReads()
{
    if (m_setFor == SetFor::Reads) {
        return Success;
    }
    const BaseClockPlan plan = planInForce();
    const uint32_t source = m_kernel.read<uint32_t>(kReadSource);
    const bool hasSource = m_setFor == SetFor::Acquisition && source == m_loaded.source;
    m_setFor = SetFor::Nothing;
    return run([&] {
        if (!hasSource) {
            loadSource(source, plan);
        }
        loadPhases(EachAlone, plan.n);
        m_registers.write<uint32_t>(kAcquisitionMode, 0);
        const uint32_t sameSettings[16] = {0, 0, 4}; // of four channels
        if (m_kernel.read<uint16_t>(kMode) != EachAlone && !m_kernel.request(IOCTL_AI_SET_CH, sameSettings)) {
            throw TimedOut();
        }
        runInputUpdate();
        m_setFor = SetFor::Reads;
    });
}

ErrorCode SampleClocks::updateInputs()
{
    return run([this] { runInputUpdate(); });
}

void SampleClocks::runInputUpdate()
{
    command(kInputUpdate, kStartUpdate);
    zelPlatform.pause(50 * kMillisecond);
}

uint32_t SampleClocks::settlingTime() const
{
    const uint64_t elapsed = zelPlatform.now() - m_loadedAt;
    return elapsed < kSettlingTime ? uint32_t(kSettlingTime - elapsed) : 0;
}

// Tells how many channels a scan has and how their converters take turns.
void SampleClocks::setAcquisitionMode(uint16_t mode)
{
    const uint32_t handshake = m_registers.read<uint32_t>(kModeHandshake);
    const uint32_t channels = m_kernel.read<uint32_t>(kScanCount);
    uint32_t scan = 0;
    if (mode == EachAlone) {
        scan = channels / 2; // 1, 2 or 4
    } else {
        scan = mode == OneChannelOnTwo ? 1 : 2;
    }
    m_registers.write<uint32_t>(kAcquisitionMode, 0x10000 | (mode & 7u) << 8 | scan);
    if (mode != EachAlone) {
        m_registers.write(kModeHandshake, handshake);
        await(kModeHandshake, kBusy, kForCommand);
    }
}

// ---------------------------------------------------------------------------------------------
// The two chips

void SampleClocks::loadSource(uint32_t source, const BaseClockPlan& plan)
{
    const uint32_t control = m_registers.read<uint32_t>(kClockControl);
    m_registers.write(kClockControl, control & ~kReleaseReset);
    zelPlatform.pause(kMillisecond);
    m_registers.write(kClockControl, control | kReleaseReset);
    zelPlatform.pause(kMillisecond);

    for (const auto [address, value] : source == SignalInternalClock ? kOwnReference : kOutsideReference) {
        command(kClockBridge, kWrite | uint32_t(address) << 8 | value);
    }
    if (!await(kClockControl, kReferenceMissing, kForReference)) {
        throw TimedOut();
    }

    for (const auto [address, value] : kGeneratorInputs) {
        write(address, value);
    }
    for (uint32_t phase : kPhases) {
        writePair(phase, 0);
    }
    loadPlan(plan);
    lockGenerator();
    write(kOutputsOff, 0);
}

void SampleClocks::loadPlan(const BaseClockPlan& plan)
{
    write(kOutputsOff, 0x1F);
    write(kMonitoring, 0x80); // pauses it
    for (uint32_t output = 0; output < 4; output++) {
        write(kOutputDividers + output, 0xC0 + plan.rCode);
    }
    loadDivider(kFeedback, plan.feedback);
    for (uint32_t output = 0; output < 4; output++) {
        loadDivider(kFirstOutput + 11 * output, plan.output);
    }
    for (const auto [address, value] : kAfterDividers) {
        write(address, read(address) + value);
    }
    write(kLoopFilter, plan.loopFilter);
    write(kUseCalibration, 0x05);
    write(kDividerCalibration, plan.dividerCalibration - 0x40);
    write(kDividerSpeed, 0x03);
    write(kAlarmMask, 0x08);
    awaitStatus(kInputLost);
}

void SampleClocks::loadDivider(uint32_t first, const DividerWords& words)
{
    const uint64_t fields = words.p1 | uint64_t(words.p2) << 18; // 18 and 30 bits
    for (uint32_t i = 0; i < 6; i++) {
        write(first + i, uint32_t(fields >> 8 * i));
    }
    for (uint32_t i = 0; i < 4; i++) {
        write(first + 6 + i, words.p3 >> 8 * i);
    }
}

// Converters that take turns get their clocks one after the other.
void SampleClocks::loadPhases(uint16_t mode, uint32_t n)
{
    write(kOutputsOff, 0x1F);
    enableConverters(false);
    for (uint32_t output = 0; output < 4; output++) {
        const uint32_t later = 3 - output;
        const uint32_t steps = mode == EachAlone ? 0 : mode == TwoChannelsOnTwo ? later / 2 * 2 : later;
        writePair(kPhases[output], 32 * n * steps);
    }
    lockGenerator();
    zelPlatform.pause(kMillisecond);
    write(kOutputsOff, 0);
    zelPlatform.pause(kMillisecond);
    enableConverters(true);
}

void SampleClocks::enableConverters(bool enable)
{
    const auto switchOutputs = [&] {
        const uint32_t others = m_registers.read<uint32_t>(kConverters) & ~kAllConverters;
        m_registers.write(kConverters, others | (enable ? kAllConverters : 0));
    };
    if (!enable) {
        switchOutputs();
    }
    for (uint32_t converter = 0; converter < 4; converter++) {
        command(kConverterBridge, converter << 24 | kWrite | 0x0900 | uint32_t(enable));
        command(kConverterBridge, converter << 24 | kWrite | 0xFF01); // takes it over
    }
    if (enable) {
        zelPlatform.pause(kMillisecond);
        switchOutputs();
    }
}

// Resets the generator and lets it work with the calibration that it makes then.
void SampleClocks::lockGenerator()
{
    write(kSoftReset, 0x02);
    zelPlatform.pause(10 * kMillisecond);
    awaitStatus(kCalibrates);
    write(kMonitoring, 0x65);
    awaitStatus(kNotLocked);
    write(kCalibration, read(kMeasuredCalibration));
    write(kCalibration + 1, read(kMeasuredCalibration + 1));
    write(kCalibration + 2, (read(kMeasuredCalibration + 2) & 0x03) + 0x14);
    write(kUseCalibration, read(kUseCalibration) | 0x80);
}

// ---------------------------------------------------------------------------------------------
// Steps

// Until none of the bits is set in the register.
bool SampleClocks::await(uint32_t reg, uint32_t bits, Patience patience) const
{
    const auto isClear = [&] { return (m_registers.read<uint32_t>(reg) & bits) == 0; };
    const auto pause = [](uint32_t) {
        zelPlatform.pause(1);
        return true;
    };
    return waitUntil(isClear, patience, pause) == Success;
}

uint32_t SampleClocks::command(uint32_t reg, uint32_t word)
{
    m_registers.write(reg, word);
    if (!await(reg, kBusy, kForCommand)) {
        throw TimedOut();
    }
    return m_registers.read<uint32_t>(reg);
}

void SampleClocks::write(uint32_t address, uint32_t value)
{
    command(kClockBridge, kGenerator | kWrite | address << 8 | (value & 0xFF));
}

void SampleClocks::writePair(uint32_t address, uint32_t value)
{
    write(address, value);
    write(address + 1, value >> 8);
}

uint32_t SampleClocks::read(uint32_t address)
{
    return command(kClockBridge, kGenerator | address << 8) & 0xFF;
}

void SampleClocks::awaitStatus(uint32_t bits)
{
    if (waitUntil([&] { return (read(kStatus) & bits) == 0; }, kForStatus) != Success) {
        throw TimedOut();
    }
}

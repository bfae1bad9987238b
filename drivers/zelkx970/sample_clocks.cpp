#include "drivers/zelkx970/sample_clocks.h"

#include <algorithm>

#include "drivers/common/clocked/buffered_input_spec.h"

namespace {

// Fields of the shared block. The last three belong to the settings in force.
constexpr uint32_t kReadSource = 0x130;
constexpr uint32_t kSource = 0x140;
constexpr uint32_t kPlan = 0x150;
constexpr uint32_t kMode = 0x20C;
constexpr uint32_t kScanCount = 0x13C;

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

constexpr uint32_t kCommandPolls = 2000; // a microsecond apart
constexpr uint32_t kReferencePolls = 5'000'000;
constexpr uint32_t kStatusReads = 30'000;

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
constexpr uint32_t kOutputDividers = 31; // R of the four outputs
constexpr uint32_t kCalibration = 45;    // three registers: the copy that the chip works with
constexpr uint32_t kLoopFilter = 48;
constexpr uint32_t kUseCalibration = 49; // bit 7
constexpr uint32_t kFirstOutput = 53;    // its divider; the others follow 11 registers apart
constexpr uint32_t kFeedback = 97;
constexpr uint32_t kPhases[] = {107, 111, 115, 119}; // two registers for each output
constexpr uint32_t kStatus = 218;
constexpr uint32_t kOutputsOff = 230;
constexpr uint32_t kMeasuredCalibration = 235; // three registers
constexpr uint32_t kMonitoring = 241;
constexpr uint32_t kSoftReset = 246;

// Its status
constexpr uint32_t kCalibrates = 0x01;
constexpr uint32_t kInputLost = 0x04;
constexpr uint32_t kNotLocked = 0x10;

} // namespace

// ---------------------------------------------------------------------------------------------
// What the clocks serve

BaseClockPlan SampleClocks::planInForce() const
{
    const auto plan = m_kernel.read<BaseClockPlan>(kPlan);
    return plan.valid == BaseClockPlan::kValid ? plan : BaseClockPlan::make(plan.rate);
}

ErrorCode SampleClocks::serveAcquisition()
{
    m_timedOut = false;
    const BaseClockPlan plan = planInForce();
    const Setting wanted = {m_kernel.read<uint32_t>(kSource), m_kernel.read<uint16_t>(kMode), plan.rate};
    setAcquisitionMode(wanted.mode);
    const bool hasReference = (m_registers.read<uint32_t>(kClockControl) & kReferenceMissing) == 0;
    if (m_serving == Acquisition && wanted == m_loaded && hasReference) {
        return Success;
    }
    m_serving = Nobody;
    loadSource(wanted.source, plan);
    loadPhases(wanted.mode, plan.n);
    runInputUpdate();
    m_timeBase.restart();
    m_loadedAt = zelPlatform.now();
    m_loaded = wanted;
    m_serving = m_timedOut ? Nobody : Acquisition;
    return result();
}

ErrorCode SampleClocks::serveReads()
{
    if (m_serving == Reads) {
        return Success;
    }
    m_timedOut = false;
    const BaseClockPlan plan = planInForce();
    const uint32_t source = m_kernel.read<uint32_t>(kReadSource);
    if (m_serving == Nobody || source != m_loaded.source) {
        loadSource(source, plan);
    }
    loadPhases(EachAlone, plan.n);
    m_registers.write<uint32_t>(kAcquisitionMode, 0);
    if (m_kernel.read<uint16_t>(kMode) != EachAlone) {
        const uint32_t sameSettings[16] = {0, 0, 4}; // of four channels
        m_timedOut = !m_kernel.request(IOCTL_AI_SET_CH, sameSettings) || m_timedOut;
    }
    runInputUpdate();
    m_serving = m_timedOut ? Nobody : Reads;
    return result();
}

ErrorCode SampleClocks::updateInputs()
{
    m_timedOut = false;
    runInputUpdate();
    return result();
}

void SampleClocks::runInputUpdate()
{
    command(kInputUpdate, kStartUpdate);
    pause(50 * kMillisecond);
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
        await(kModeHandshake, kBusy, kCommandPolls);
    }
}

// ---------------------------------------------------------------------------------------------
// The two chips

void SampleClocks::loadSource(uint32_t source, const BaseClockPlan& plan)
{
    const uint32_t control = m_registers.read<uint32_t>(kClockControl);
    m_registers.write(kClockControl, control & ~kReleaseReset);
    pause(kMillisecond);
    m_registers.write(kClockControl, control | kReleaseReset);
    pause(kMillisecond);

    for (const auto [address, value] : source == SignalInternalClock ? kOwnReference : kOutsideReference) {
        command(kClockBridge, kWrite | uint32_t(address) << 8 | value);
    }
    m_timedOut = m_timedOut || !await(kClockControl, kReferenceMissing, kReferencePolls);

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
    for (const auto [address, value] :
         std::initializer_list<ChipRegister>{{47, 0x14}, {106, 0x80}, {116, 0x80}, {42, 0x20}}) {
        write(address, read(address) + value);
    }
    write(kLoopFilter, plan.loopFilter);
    write(kUseCalibration, 0x05);
    write(50, plan.dividerCalibration - 0x40);
    write(51, 0x03);
    write(6, 0x08);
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
    pause(kMillisecond);
    write(kOutputsOff, 0);
    pause(kMillisecond);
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
        pause(kMillisecond);
        switchOutputs();
    }
}

// Resets the generator and lets it work with the calibration that it makes then.
void SampleClocks::lockGenerator()
{
    write(kSoftReset, 0x02);
    pause(10 * kMillisecond);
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

void SampleClocks::pause(uint32_t microseconds) const
{
    if (!m_timedOut) {
        zelPlatform.pause(microseconds);
    }
}

// Until none of the bits is set in the register.
bool SampleClocks::await(uint32_t reg, uint32_t bits, uint32_t polls) const
{
    while ((m_registers.read<uint32_t>(reg) & bits) != 0) {
        if (polls-- == 0) {
            return false;
        }
        zelPlatform.pause(1);
    }
    return true;
}

uint32_t SampleClocks::command(uint32_t reg, uint32_t word)
{
    if (m_timedOut) {
        return 0;
    }
    m_registers.write(reg, word);
    m_timedOut = !await(reg, kBusy, kCommandPolls);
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
    for (uint32_t reads = 0; !m_timedOut && (read(kStatus) & bits) != 0; reads++) {
        m_timedOut = m_timedOut || reads == kStatusReads;
    }
}

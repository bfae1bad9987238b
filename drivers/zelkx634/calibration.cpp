#include "drivers/zelkx634/calibration.h"

#include "drivers/zelkx634/analog_input.h"

namespace {

// The control word of a channel
constexpr RegisterField kControl = {0x150};
constexpr RegisterField kGainSelect = {0x150, 4, 0x030};
constexpr RegisterField kCalibrationInput = {0x150, 4, 0x200};

constexpr TwoPointSpec kCard = {
    .port = slowTrimPort({.looks = 300, .milliseconds = 10}),
    .source = {0x41, 1},
    .zeroSources = {7, 7, 7, 7},
    .routing = {0x42, 2},
    .sample = {0x154, 4, 0xFFFFFF00},
    .channelStep = 8,
    .gainSelect = kGainSelect,
    .ranges = kInputs.ranges,
    .settlingTime = 500,
    .readsPerSample = 20,
    .pairs = 8,
};
constexpr uint32_t kFirstReferenceTrim = 0x10;

// The card's logic defines the three words. These are placeholders until they are matched with it.
// A run fails when the card does not take its codes.
constexpr RegisterField kUnlock = {0x80, 2};
constexpr uint32_t kUnlockWords[] = {0xA5A5, 0x5A5A, 0xC3C3};

// The serial interface to the two converters, and their registers
constexpr RegisterField kSerialControl = {0x198}; // a bit starts a transfer; the one 8 places up is busy
constexpr RegisterField kSerialAddress = {0x1A0, 4, 0x7F00};
constexpr RegisterField kSerialData = {0x1A0, 4, 0x00FF};
constexpr RegisterField kSerialRead = {0x1A0, 4, 0x8000};
constexpr uint32_t kConverterStep = 8;
constexpr Patience kForConverter = {.looks = 1002, .milliseconds = 10};
constexpr uint32_t kSynchronization = 6;
constexpr uint32_t kSynchronize = 0x80;
constexpr struct {
    uint32_t converter;
    uint32_t address;
    uint32_t data;
} kConverterSetUp[] = {{0, 4, 0x22}, {1, 4, 0x22}, {0, 1, 0x00}, {1, 1, 0x00}};

constexpr CaliText kChannelPoint = {L"Channel {channel}, {range} {kind} calibration",
                                    L"通道{channel}, {range} {kind}校准",
                                    L"通道{channel}, {range} {kind}校準"};

CaliTree tree()
{
    return TwoPointModule::treeOf(
        {.referenceType = kInputsByHand,
         .positivePoint = L"TP22",
         .negativePoint = L"TP55",
         .firstReferenceTrim = kFirstReferenceTrim},
        TwoPointModule::channelPoints(kInputs.channels, kInputs.ranges,
                                      {.description = kChannelPoint, .value = RestingValue::Code}));
}

// The code of a reference stands in the upper half of the data register.
uint32_t shiftOf(uint32_t trim)
{
    return trim >= kFirstReferenceTrim ? 16 : 0;
}

} // namespace

Kx634Calibration::Kx634Calibration(DeviceModule& device)
    : TwoPointModule(device, tree(), kCard)
{
}

ErrorCode Kx634Calibration::readTrim(uint32_t number, uint32_t& code)
{
    const ErrorCode result = TwoPointModule::readTrim(number, code);
    if (result == Success) {
        code >>= shiftOf(number);
    }
    return result;
}

ErrorCode Kx634Calibration::writeTrim(uint32_t number, uint32_t code)
{
    return TwoPointModule::writeTrim(number, code << shiftOf(number));
}

// These commands come without data.
ErrorCode Kx634Calibration::store(CaliStorage command)
{
    if (ErrorCode result = waitForPort()) {
        return result;
    }
    set(m_port.command, uint32_t(command));
    return waitForPort();
}

ErrorCode Kx634Calibration::writeConverter(uint32_t converter, uint32_t address, uint32_t data)
{
    const auto free = [&] { return (get(kSerialControl) >> (converter + 8) & 1) == 0; };
    if (ErrorCode result = waitUntil(free, kForConverter)) {
        return result;
    }
    set(kSerialAddress.of(converter, kConverterStep), address);
    set(kSerialData.of(converter, kConverterStep), data);
    set(kSerialRead.of(converter, kConverterStep), 0);
    set(kSerialControl, 1u << converter);
    return Success;
}

ErrorCode Kx634Calibration::prepareRun(const CaliSection&)
{
    for (const uint32_t word : kUnlockWords) {
        set(kUnlock, word);
    }
    for (const auto& [converter, address, data] : kConverterSetUp) {
        if (writeConverter(converter, address, data) || writeConverter(converter, kSynchronization, 0) ||
            writeConverter(converter, kSynchronization, kSynchronize)) {
            return ErrorFuncBusy;
        }
    }
    return Success;
}

bool Kx634Calibration::calibrate(const CaliSubject& subject, CaliCodes& codes)
{
    if (const CaliPlace& place = subject.place; !place.isGain()) {
        borrow(kControl.of(place.channel, kCard.channelStep), 0);
        set(kGainSelect.of(place.channel, kCard.channelStep), place.range->Gain);
        set(kCalibrationInput.of(place.channel, kCard.channelStep), 1);
    }
    return TwoPointModule::calibrate(subject, codes);
}

ErrorCode Kx634Calibration::reapplySettings()
{
    return reapply(m_inputs, {CFG_ConnectionTypeOfChannels, CFG_VrgTypeOfChannels, CFG_CouplingTypeOfChannels,
                              CFG_IepeTypeOfChannels});
}

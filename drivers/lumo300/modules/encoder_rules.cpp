// The rules for the absolute encoder. Unlike the others they replace a value that the module does not know,
// take settings of any length, and after a failed read put out what zeros stand for.
#include "drivers/lumo300/master/connection.h"
#include "drivers/lumo300/modules/rules.h"

namespace lumo {

namespace {

// The input image
constexpr uint32_t kInputSize = 9;
constexpr uint32_t kStatusAt = 0;
constexpr uint32_t kLinkErrors = 0b111; // in the status: data, frame, power
constexpr uint32_t kPositionAt = 1;
constexpr uint32_t kLatchedAt = 5;

// The output image
constexpr uint32_t kOutputSize = 10;
constexpr uint32_t kLatchRisingBit = 1;
constexpr uint32_t kLatchFallingBit = 3;
constexpr uint32_t kLastLatchBit = 4;
constexpr uint32_t kCompareBit[] = {8, 9};
constexpr uint32_t kTriggerBit[] = {10, 11};
constexpr uint32_t kCompareValueAt[] = {2, 6};

constexpr Entry kCoding = {Entry::OfChannel, 4};
constexpr Entry kBaudrate = {Entry::OfChannel, 5};
constexpr Entry kFilterCode = {Entry::OfChannel, 9, 4, 4};
constexpr Entry kTriggerMode = {Entry::OfChannel, 10};
constexpr Entry kNegativePulse[] = {{Entry::OfChannel, 11}, {Entry::OfChannel, 12}}; // of each comparator

constexpr uint32_t kBaudrates[] = {Baudrate2000KHz, Baudrate1500KHz, Baudrate1000KHz,
                                   Baudrate500KHz}; // by code
constexpr uint32_t kDefaultBaudrateCode = 2;

Result readEntry(const Slave& slave, const Entry& entry, uint32_t& value)
{
    return ofAnyLength(slave.readEntry(entry, 0, value));
}

Result readOutputs(const Slave& slave, Image& image)
{
    return slave.readImage(kOutputImage, kOutputSize, image);
}

// No bit that it gives is sent back, so its length does not matter.
Result readOutputsToChange(const Slave& slave, Image& image)
{
    return slave.handle ? ofAnyLength(readOutputs(slave, image)) : kNoHandle;
}

} // namespace

Result getPosition(const Slave& slave, uint32_t* value, uint32_t* status)
{
    Image image;
    if (const Result result = slave.readImage(kInputImage, kInputSize, image)) {
        return result == ERR_LENGTH_INVALID ? ErrorDeviceCommunicationFailed : result;
    }
    *status = image.get<uint8_t>(kStatusAt);
    *value = image.get<uint32_t>(kPositionAt);
    return *status & kLinkErrors ? ErrorDeviceCommunicationFailed : Success;
}

Result getLatchedPosition(const Slave& slave, uint32_t* value)
{
    Image image;
    const Result result = slave.readImage(kInputImage, kInputSize, image);
    *value = result == ERR_SUCCESS ? image.get<uint32_t>(kLatchedAt) : 0;
    return result;
}

Result getLatchEdge(const Slave& slave, uint32_t* edge)
{
    Image image;
    const Result result = readOutputs(slave, image);
    const bool rising = image.bit(kLatchRisingBit);
    const bool falling = image.bit(kLatchFallingBit);
    *edge = rising == falling ? ActiveNone : rising ? RisingEdge : FallingEdge;
    return result;
}

Result setLatchEdge(const Slave& slave, uint32_t edge)
{
    Image image;
    image.setBit(kLatchRisingBit, edge == RisingEdge);
    image.setBit(kLatchFallingBit, edge == FallingEdge);
    return slave.writeBits(image, kLatchRisingBit, kLastLatchBit);
}

Result getEncoderFilter(const Slave& slave, double* time)
{
    uint32_t code = 0;
    const Result result = readEntry(slave, kFilterCode, code);
    *time = code == 0 ? 0 : filterTimeOf(code);
    return result;
}

Result setEncoderFilter(const Slave& slave, double time)
{
    if (const Result result = slave.writeEntry(kFilterCode, 0, time == 0 ? 0 : filterCodeOf(time))) {
        return result;
    }
    const bool outside = (time > 0 && time < kShortestFilterTime) || time >= kLongestFilterTime;
    return outside ? WarningPropValueOutOfRange : Success;
}

Result getCoding(const Slave& slave, uint32_t* coding)
{
    *coding = BinaryCode;
    return readEntry(slave, kCoding, *coding);
}

Result setCoding(const Slave& slave, uint32_t coding)
{
    return slave.writeEntry(kCoding, 0, coding == GrayCode);
}

Result getBaudrate(const Slave& slave, uint32_t* rate)
{
    uint32_t code = 0;
    const Result result = readEntry(slave, kBaudrate, code);
    *rate = kBaudrates[code < std::size(kBaudrates) ? code : kDefaultBaudrateCode];
    return result;
}

Result setBaudrate(const Slave& slave, uint32_t rate)
{
    const uint32_t code = uint32_t(std::ranges::find(kBaudrates, rate) - kBaudrates);
    return slave.writeEntry(kBaudrate, 0, code < std::size(kBaudrates) ? code : kDefaultBaudrateCode);
}

// Both comparators are set alike. The second one, which is set last, tells how.
Result getOutSignal(const Slave& slave, uint32_t* signal)
{
    uint32_t negative = 0;
    Result result = readEntry(slave, kNegativePulse[0], negative);
    keepFirst(result, readEntry(slave, kNegativePulse[1], negative));
    *signal = negative == 1 ? NegativePulse : PositivePulse;
    return result;
}

Result setOutSignal(const Slave& slave, uint32_t signal)
{
    Result result = slave.writeEntry(kTriggerMode, 0, 0);
    for (const Entry& entry : kNegativePulse) {
        result = result ? result : slave.writeEntry(entry, 0, signal == NegativePulse);
    }
    return result;
}

template <uint32_t comparator>
Result Comparator<comparator>::getValue(const Slave& slave, uint32_t* value)
{
    Image image;
    const Result result = readOutputs(slave, image);
    *value = image.get<uint32_t>(kCompareValueAt[comparator]);
    return result;
}

template <uint32_t comparator>
Result Comparator<comparator>::setValue(const Slave& slave, uint32_t value)
{
    Image image;
    if (const Result result = readOutputsToChange(slave, image)) {
        return result;
    }
    const uint32_t offset = kCompareValueAt[comparator];
    image.set(offset, value);
    return slave.writeBits(image, 8 * offset, 8 * (offset + sizeof value) - 1);
}

template <uint32_t comparator>
Result Comparator<comparator>::getEnabled(const Slave& slave, uint32_t* enabled)
{
    Image image;
    const Result result = readOutputs(slave, image);
    *enabled = image.bit(kCompareBit[comparator]);
    return result;
}

// Setting one comparator switches the other one off.
template <uint32_t comparator>
Result Comparator<comparator>::setEnabled(const Slave& slave, uint32_t enabled)
{
    Image image;
    if (const Result result = readOutputsToChange(slave, image)) {
        return result;
    }
    for (const uint32_t each : {0u, 1u}) {
        const bool on = each == comparator && enabled == 1;
        image.setBit(kCompareBit[each], on);
        image.setBit(kTriggerBit[each], on);
    }
    return slave.writeBits(image, kCompareBit[0], kTriggerBit[1]);
}

template struct Comparator<0>;
template struct Comparator<1>;

} // namespace lumo

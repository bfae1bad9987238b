#include "drivers/lumo300/modules/slave.h"

namespace lumo {

namespace {

constexpr uint32_t Channel_Config_Start_index = 0x8000;
constexpr uint32_t Idx_Distance_ = 0x10;
constexpr uint32_t Module_Config_Start_index = 0xF600;

uint32_t indexOf(const Entry& entry, uint16_t channel)
{
    return entry.object == Entry::OfModule ? Module_Config_Start_index
                                           : Channel_Config_Start_index + Idx_Distance_ * channel;
}

} // namespace

Result Slave::readImage(Direction direction, uint32_t size, Image& image) const
{
    const auto read =
        direction == kInputImage ? ECAT_GetCyclicInputProcessData : ECAT_GetSlaveUpdateOutputData;
    uint32_t length = size;
    if (const Result result = read(handle, id, image.bytes, &length)) {
        return result;
    }
    return length == size ? ERR_SUCCESS : ERR_LENGTH_INVALID;
}

Result Slave::readEntry(const Entry& entry, uint16_t channel, uint32_t& value) const
{
    uint32_t field = 0;
    uint32_t length = entry.readSize;
    if (const Result result = ECAT_StatusQueryODEntry(handle, id, indexOf(entry, channel), entry.subIndex,
                                                      reinterpret_cast<uint8_t*>(&field), &length)) {
        return result;
    }
    value = field;
    return length == entry.readSize ? ERR_SUCCESS : ERR_LENGTH_INVALID;
}

Result Slave::writeBits(const Image& image, uint32_t first, uint32_t last) const
{
    uint32_t bits = last << 16 | first;
    return ECAT_SetCyclicOutputProcessData(handle, id, image.bytes, &bits);
}

Result Slave::writeEntry(const Entry& entry, uint16_t channel, uint32_t value) const
{
    uint32_t length = entry.writeSize;
    return ECAT_CmdRequestODEntry(handle, id, indexOf(entry, channel), entry.subIndex,
                                  reinterpret_cast<const uint8_t*>(&value), &length);
}

} // namespace lumo

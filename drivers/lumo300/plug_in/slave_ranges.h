// The ranges of a slave's analog channels and their maps, for inputs and outputs alike.
#ifndef LUMO_SLAVE_RANGES_H
#define LUMO_SLAVE_RANGES_H

#include <functional>
#include <span>

#include "drivers/common/analog/scale_map.h"
#include "drivers/lumo300/plug_in/remote_module.h"

namespace lumo {

class SlaveRanges {
public:
    using BuildMap = std::function<void(const VRG_INFO&, SCALE_TABLE*)>;

    // `rows` are the ranges that programs may ask for, with the slave's code as gain. Channels start in the
    // module's default ranges.
    SlaveRanges(RemoteDevice& device, std::span<const VRG_INFO> rows, BuildMap build);

    // Asks the slave for its ranges.
    ErrorCode follow();
    void rebuildMaps();

    ErrorCode accessRanges(const PropertyAccess& access); // `CFG_VrgTypeOfChannels`

    // The slave may be in a range that is not among the rows. Row and map are then the last known ones.
    bool isKnown(uint32_t channel) const { return m_channels[channel].code == row(channel).Gain; }
    const VRG_INFO& row(uint32_t channel) const { return *m_channels[channel].row; }
    const ScaleMap& map(uint32_t channel) const { return m_channels[channel].map; }

    ErrorCode getPieces(uint32_t channel, uint32_t& size, MapFuncPiece* pieces) const;
    // Without pieces the range's own map is back.
    ErrorCode setPieces(uint32_t channel, uint32_t size, const MapFuncPiece* pieces);

private:
    struct Channel {
        uint16_t code;
        const VRG_INFO* row;
        ScaleMap map;
    };

    void adopt(uint32_t channel, uint16_t code);
    void rebuildMap(uint32_t channel);
    ErrorCode readRanges(const PropertyAccess& access);
    ErrorCode writeRanges(const PropertyAccess& access);

    RemoteDevice& m_device;
    const uint32_t m_count;
    const std::span<const VRG_INFO> m_rows;
    const BuildMap m_build;
    Channel m_channels[kMostAnalogChannels] = {};
};

} // namespace lumo

#endif

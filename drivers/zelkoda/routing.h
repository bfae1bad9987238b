// How signals run between a module and its chassis: seven endpoints of the module, each fed by a source
// that the programs choose, and the directions of the chassis's programmable lines.
#ifndef ROUTING_H
#define ROUTING_H

#include <optional>

#include "drivers/common/device/module_part.h"

struct RoutingSpec {
    SignalDrop timeBase;     // what feeds endpoint 6 at first
    bool sharesConvertClock; // the chassis can pass the module's convert clock on
};

class Routing final : public ModulePart {
public:
    Routing(DeviceModule& device, const RoutingSpec& spec);

    ErrorCode accessDeviceProperty(const PropertyAccess& access) override;
    void restore() override;

    uint32_t baseClock() const; // of the module's converters, in Hz

private:
    static constexpr uint32_t kEndpoints = 7;

    struct Directions {
        uint32_t lines[2];
    };

    ErrorCode setSource(uint32_t endpoint, SignalDrop source);
    ErrorCode checkSource(uint32_t endpoint, SignalDrop source) const;
    uint32_t lineOf(uint32_t endpoint, SignalDrop source) const;
    ErrorCode connect(uint32_t endpoint, uint32_t line) const;
    ErrorCode setDirections(const Directions& directions);

    const RoutingSpec& m_spec;
    SignalDrop m_sources[kEndpoints];

    // What programs have set, to be set again when the module was unplugged.
    std::optional<uint32_t> m_lines[kEndpoints];
    std::optional<Directions> m_directions;
};

#endif

// The digital lines of the RV-339-BE, six ports, and of the RV-339L-BE, three. A port is input or output as a
// whole, but every third in halves. The first line of these has an interrupt.
#ifndef RV339_DIGITAL_LINES_H
#define RV339_DIGITAL_LINES_H

#include "drivers/common/digital/dio_module.h"

constexpr EventRow kDigitalEvents[] = {{.id = EvtDiintChannel016, .word = 0, .count = 2, .idStep = 24}};

// The kernel driver serves six ports on both, and a range that goes round does so after the sixth.
constexpr DioSpec digitalLines(uint32_t ports)
{
    return {
        .inputs = {.ports = ports, .inversion = {34, ports}},
        .outputs = {.ports = ports, .initialStates = {98, 6}},
        .directions = {{28, 6}},
        .edges = {.accepted = kOneOrNoEdge, .rising = {40, 6}, .falling = {46, 6}, .gates = {52, 6}},
        .events = {188, kDigitalEvents, {}, {.first = 60, .size = 8, .ports = ports}},
        .modeFirst = true,
    };
}

constexpr uint32_t kSixPorts = 6;
constexpr uint32_t kThreePorts = 3;

class Rv339Lines final : public DioModule {
public:
    Rv339Lines(DeviceModule& device, uint32_t ports)
        : DioModule(device, digitalLines(ports))
    {
    }

private:
    // The block has a bit for each half of a port; programs and requests have masks.
    PortBytes directions() const override
    {
        PortBytes masks = DioModule::directions();
        std::ranges::transform(masks, masks.begin(), outputLinesOf);
        return masks;
    }

    ErrorCode accessProperty(const PropertyAccess& access) override
    {
        if (access.id != CFG_DirectionOfPorts) {
            return DioModule::accessProperty(access);
        }
        return access.reads() ? access.answer(directions().data(), m_spec.inputs.ports)
                              : writeDirections(access);
    }

    ErrorCode writeDirections(const PropertyAccess& access)
    {
        PortBytes masks = {};
        if (ErrorCode result = access.take(masks.data(), m_spec.inputs.ports)) {
            return result;
        }
        for (uint32_t port = 0; port < m_spec.inputs.ports; port++) {
            const IsAccepted isAccepted = port % 3 == 2 ? inHalves : asWholePort;
            if (!isAccepted(masks[port])) {
                return ErrorPropValueNotSpted;
            }
        }
        return notify(access, send(kSetDirections, m_spec.directions.masks.size, masks));
    }
};

#endif

// What a driver says of its digital lines: one `DioSpec` for each kind of device. `DioModule` does the rest.
//
// Eight lines make a port; line n of port p is channel 8p + n. A setting is a range of the shared block with
// a byte for each port, which is a mask where the setting is one of channels. What a family does not have is
// left out; where only some of its cards have a setting, its size on the others is 0.
#ifndef DIO_SPEC_H
#define DIO_SPEC_H

#include <span>

#include "drivers/common/device/device_spec.h"
#include "drivers/common/device/event_set.h"
#include "drivers/common/digital/block_time.h"

constexpr uint32_t kPortWidth = 8;
constexpr uint32_t kMaxPorts = 16;

// The ports of a card are bytes of its registers; those of a USB module are reached by request.
struct DigitalInputs {
    uint32_t ports = 0;                   // up to `kMaxPorts`
    uint32_t channelsOfPort = kPortWidth; // that have settings
    uint32_t registers = 0;
    BlockRange inversion = {}; // written by the plug-in
    BlockRange openStates = {};
};

struct DigitalOutputs {
    uint32_t ports = 0;      // up to `kMaxPorts`
    uint32_t firstPort = 0;  // by the hardware's count
    uint32_t highestBit = 7; // that can be written alone
    uint32_t registers = 0;
    uint32_t copy = 0; // in the block: what was written last, for all who share the card
    BlockRange initialStates = {};
    BlockRange circuitTypes = {};
};

// The directions that a port takes.
constexpr bool asWholePort(uint8_t direction)
{
    return direction == AllLinesIn || direction == AllLinesOut;
}

constexpr bool inHalves(uint8_t direction)
{
    return asWholePort(direction) || direction == LowLinesOut || direction == HighLinesOut;
}

using IsAccepted = bool (*)(uint8_t value);

struct PortDirections {
    BlockRange masks = {};
    IsAccepted isAccepted = nullptr; // without it, the kernel driver decides
};

struct NoiseFilter {
    BlockRange masks = {};
    uint8_t lines = 0xFF;      // of each port, that have a filter
    BlockRange blockTime = {}; // its code, of one byte or four
    uint32_t timeCount = 1;    // what the request for the block time gives as its count
    const BlockTimeScale* scale = nullptr;
};

// The edges that a channel can be set to.
constexpr ActiveSignal kOneEdge[] = {RisingEdge, FallingEdge};
constexpr ActiveSignal kOneOrBothEdges[] = {RisingEdge, FallingEdge, BothEdge};
constexpr ActiveSignal kOneOrNoEdge[] = {ActiveNone, RisingEdge, FallingEdge};
constexpr ActiveSignal kAnyEdges[] = {ActiveNone, RisingEdge, FallingEdge, BothEdge};

// The edges that raise the interrupt of a channel.
struct InterruptEdges {
    std::span<const ActiveSignal> accepted = {};
    // A card has a mask for each kind of edge,
    BlockRange rising = {};
    BlockRange falling = {};
    // or an `ActiveSignal` byte for each channel that has an interrupt: 0, `channelStep` and so on.
    BlockRange codes = {};
    uint32_t channelStep = 1;
    BlockRange gates = {};
};

struct PatternMatch {
    BlockRange masks = {};
    BlockRange values = {};
};

// Where the kernel driver puts the input ports when an event happens. The records are in the order of the
// pending words, from that of the module's first own event on.
struct SnapshotRecords {
    uint32_t first = 0; // its first port
    uint32_t size = 0;
    uint32_t ports = 0;  // that a record holds
    bool unused = false; // on this card of the family, which has no interrupt of any kind
};

// The events of cards that have three for each port: its first line, a changed one, and a pattern.
template <uint32_t firstWord, uint32_t ports>
constexpr EventRow kPortEvents[] = {
    {.id = EvtDiintChannel000, .word = firstWord, .count = ports, .idStep = kPortWidth, .wordStep = 3},
    {.id = EvtDiCosintPort000, .word = firstWord + 1, .count = ports, .wordStep = 3},
    {.id = EvtDiPmintPort000, .word = firstWord + 2, .count = ports, .wordStep = 3},
};

struct DioEvents {
    uint32_t words = 0;                    // the table of pending words in the block
    std::span<const EventRow> own = {};    // with a handle and a snapshot
    std::span<const EventRow> others = {}; // of the device, whose words the module reads and clears as well
    SnapshotRecords snapshots = {};
};

// What answers `ErrorFuncBusy` during a clocked run, beside writing the outputs while they are played.
struct BusyWhileClocked {
    bool inputReads = false;  // during input
    bool snapshots = false;   // during input
    bool outputReads = false; // during output
    bool directions = false;  // during either
};

struct DioSpec {
    DigitalInputs inputs = {};
    DigitalOutputs outputs = {};
    PortDirections directions = {};
    NoiseFilter filter = {};
    InterruptEdges edges = {};
    BlockRange changeMasks = {};
    PatternMatch pattern = {};
    DioEvents events = {};
    BusyWhileClocked busy = {};
    // A device opened for reading takes no snapshots, and refuses them and writes before any other test.
    bool modeFirst = false;
};

constexpr bool isWithinLimits(const DioSpec& spec)
{
    return spec.inputs.ports <= kMaxPorts && spec.outputs.ports <= kMaxPorts;
}

// A number of ports that the kernel driver tells in a word of the block, as far as there is room for them.
inline uint32_t portCountAt(const DaqKernStub& kernel, uint32_t offset, uint32_t most = kMaxPorts)
{
    return std::min(kernel.read<uint32_t>(offset), most);
}

// The output lines of a port, from a direction that is a mask already or has a bit for each half.
constexpr uint8_t outputLinesOf(uint8_t direction)
{
    switch (direction) {
    case 0x01:
        return LowLinesOut;
    case 0x02:
    case 0x10:
        return HighLinesOut;
    case 0x03:
    case 0x11:
        return AllLinesOut;
    default:
        return direction;
    }
}

#endif

// The digital lines of every card and USB module: ports and bits, the settings of the lines, their interrupts
// and the snapshots that come with them. Clocked input and output are added by `BufferedDioModule`.
//
// A driver offers them as `part<DioModule, kDigitalLines>`. What its description cannot say, a family puts
// into a class of its own, derived from this one.
#ifndef DIO_MODULE_H
#define DIO_MODULE_H

#include <array>
#include <map>

#include "drivers/common/digital/dio_spec.h"
#include "linux/ioctls.h"

class DioModule : public FunctionModule<DaqDioModule> {
public:
    DioModule(DeviceModule& device, const DioSpec& spec);

    ErrorCode EventGetHandle(EventId id, HANDLE& handle) override;
    ErrorCode EventGetStatus(EventId id, EventStatus& status) override;
    ErrorCode EventClearFlag(EventId id, EventStatus& status) override;
    ErrorCode DiReadPort(uint32_t first, uint32_t count, uint8_t* data) override;
    ErrorCode DoWritePort(uint32_t first, uint32_t count, uint8_t* data) override;
    ErrorCode DoWriteBit(uint32_t port, uint32_t bit, uint8_t value) override;
    ErrorCode DoReadPort(uint32_t first, uint32_t count, uint8_t* data) override;
    ErrorCode DiSnapStart(EventId id, uint32_t first, uint32_t count, uint8_t** snapshot) override;
    ErrorCode DiSnapStop(EventId id) override;

    void restore() override;
    void rearm() override;

protected:
    using PortBytes = std::array<uint8_t, kMaxPorts>;
    using ChannelBytes = std::array<uint8_t, kMaxPorts * kPortWidth>;

    // How a setting is sent to the kernel driver.
    struct Command {
        uint32_t request;
        uint32_t code;
    };
    static constexpr Command kSetDirections = {IOCTL_DIO_SET_PORT, 1};
    static constexpr Command kSetBlockTime = {IOCTL_DIO_SET_PORT, 2};
    static constexpr Command kSetFilterMasks = {IOCTL_DIO_SET_PORT, 3};
    static constexpr Command kSetCircuitTypes = {IOCTL_DIO_SET_PORT, 4};
    static constexpr Command kSetOpenStates = {IOCTL_DIO_SET_PORT, 5};
    static constexpr Command kSetEdgeCodes = {IOCTL_DIO_SET_INT, 1};
    static constexpr Command kSetRisingEdges = {IOCTL_DIO_SET_INT, 2};
    static constexpr Command kSetFallingEdges = {IOCTL_DIO_SET_INT, 3};
    static constexpr Command kSetGates = {IOCTL_DIO_SET_INT, 4};
    static constexpr Command kSetChangeMasks = {IOCTL_DIO_SET_INT, 5};
    static constexpr Command kSetPatternValues = {IOCTL_DIO_SET_INT, 6};
    static constexpr Command kSetPatternMasks = {IOCTL_DIO_SET_INT, 7};

    // Hooks, called with the device locked.
    virtual bool inputRuns() const { return false; } // by a clock
    virtual bool outputRuns() const { return false; }
    ErrorCode accessProperty(const PropertyAccess& access) override;
    virtual PortBytes directions() const { return bytesAt(m_spec.directions.masks); }
    virtual bool offersHandle(EventId id) const { return m_events.contains(id); }
    virtual bool takesSnapshots(EventId id) const { return m_events.contains(id); }
    virtual bool stopsSnapshots(EventId id) const { return takesSnapshots(id); }

    // Hooks of a card. Ports count as the hardware counts them.
    virtual uint8_t readRegister(uint32_t offset) const { return m_registers.read<uint8_t>(offset); }
    virtual void writeRegister(uint32_t offset, uint8_t value) { m_registers.write(offset, value); }
    virtual void beforeOutput() {}
    virtual uint8_t outputLines(uint32_t /*port*/) const { return AllLinesOut; } // the others are not written
    // `value` becomes what was written.
    virtual void writePort(uint32_t port, uint8_t& value);

    // For hooks
    ErrorCode answerBytes(const PropertyAccess& access, BlockRange range) const;
    ErrorCode accessBytes(const PropertyAccess& access, BlockRange range, Command command,
                          IsAccepted isAccepted = nullptr);
    ErrorCode writeCircuitTypes(const PropertyAccess& access);
    ErrorCode send(Command command, uint32_t count, const PortBytes& bytes) const;
    PortBytes bytesAt(BlockRange range) const;
    uint32_t inputChannels() const { return m_spec.inputs.ports * m_spec.inputs.channelsOfPort; }

    static ErrorCode checkEdge(uint8_t edge, std::span<const ActiveSignal> accepted);
    static ChannelBytes unpack(const PortBytes& masks);
    static PortBytes pack(const ChannelBytes& channels, uint8_t bits = 0xFF); // those with one of these set

    const DioSpec m_spec;

private:
    struct PortRange {
        uint32_t first;
        uint32_t count;
    };

    bool isCard() const { return m_registers.isMapped(); }
    static ErrorCode checkRead(uint32_t ports, PortRange& range, const uint8_t* data, bool busy);
    ErrorCode checkWrite(ErrorCode ofArguments) const;
    ErrorCode checkSnapshots() const;
    bool requestPorts(uint32_t request, PortRange range, uint8_t* data) const;
    void setOutputs(uint32_t port, uint8_t value);
    bool startSnapshots(EventId id, PortRange range) const;

    // Properties
    ErrorCode accessMasks(const PropertyAccess& access, BlockRange range, Command command,
                          uint8_t lines = 0xFF);
    ErrorCode accessOwnBytes(const PropertyAccess& access, BlockRange range);
    ErrorCode accessInversion(const PropertyAccess& access);
    ErrorCode accessDirections(const PropertyAccess& access);
    ErrorCode accessBlockTime(const PropertyAccess& access);
    ErrorCode accessEdgeMasks(const PropertyAccess& access);
    ErrorCode accessEdgeCodes(const PropertyAccess& access);
    ErrorCode accessGates(const PropertyAccess& access);
    ErrorCode accessInitialStates(const PropertyAccess& access);

    EventSet m_events;
    std::map<EventId, PortRange> m_armed; // snapshots, to be armed again when a USB module was unplugged
};

#endif

// The parts of the digital controls.
#ifndef CSCL_DIO_OBJECTS_H
#define CSCL_DIO_OBJECTS_H

#include "cscl/base/sub_object.h"

constexpr int32_t kChannelsPerPort = 8;

// Any `DioPortType` but these two has inputs and outputs.
constexpr bool hasInputs(uint8_t portType)
{
    return portType != OutputPort;
}

constexpr bool hasOutputs(uint8_t portType)
{
    return portType != InputPort;
}

// A digital control is for inputs or for outputs, and so are its parts.
struct DioObject : SubObject {
    bool isForOutput() const { return owner->kind().bit & (CtrlInstantDo | CtrlBufferedDo); }
    // The channels that each port has: a byte, with a set bit for each.
    PropertyId dataMask() const { return isForOutput() ? CFG_DoDataMaskOfPorts : CFG_DiDataMaskOfPorts; }
    // Whether there are ports whose direction can be changed.
    bool isProgrammable() const;
};

struct DioPortImpl : DioObject {
    // A set bit is an output.
    DioPortDir direction() const;
    ErrorCode setDirection(DioPortDir direction) const;

    // What only inputs have.
    uint8_t inputSetting(PropertyId id) const { return isForOutput() ? 0 : byteElement(id); }
    ErrorCode setInputSetting(PropertyId id, uint8_t value) const
    {
        return isForOutput() ? ErrorFuncNotSpted : setByteElement(id, value);
    }
};

struct DioFeaturesImpl : DioObject {
    // The ports that the control can use.
    int32_t portCount() const;
    // `hasInputs` or `hasOutputs`; the first port decides.
    bool supports(bool (*direction)(uint8_t portType)) const;
    int32_t channelCountMax() const;
    // Flags of channels as masks of ports; null when there are none.
    XArray* portMasks(PropertyId flagsOfChannels) const;
};

// A channel whose edges raise an interrupt.
class DiintChannelImpl : public SubObject {
public:
    bool isEnabled() { return std::atomic_ref(m_enabled); }
    // This changes nothing on the device, so a program that only reads may do it too.
    ErrorCode setEnabled(bool enabled)
    {
        std::atomic_ref(m_enabled).store(enabled);
        return Success;
    }

private:
    bool m_enabled = false; // when the control's `SnapStart` comes
};

// A port of which some channels, those in its mask, raise an interrupt together.
struct DiInterruptPort : SubObject {
    uint8_t mask(PropertyId enabledChannels) const;
    ErrorCode setMask(PropertyId enabledChannels, uint8_t mask) const;
};

// At any change.
struct DiCosintPortImpl : DiInterruptPort {};

// At one pattern.
struct DiPmintPortImpl : DiInterruptPort {};

struct ScanPortIds {
    PropertyId start;
    PropertyId count;
    PropertyId map;
    PropertyId sectionLength;
    PropertyId sectionCount;
    PropertyId cycles;
};

constexpr ScanPortIds kDiScanPort = {CFG_DiScanPortStart,     CFG_DiScanPortCount,    CFG_DiScanEnabledPort,
                                     CFG_DiPortSectionLength, CFG_DiPortSectionCount, CFG_DiPortCycles};
constexpr ScanPortIds kDoScanPort = {CFG_DoScanPortStart,     CFG_DoScanPortCount,    CFG_DoScanEnabledPort,
                                     CFG_DoPortSectionLength, CFG_DoPortSectionCount, CFG_DoPortCycles};

// The ports that a buffered control scans, and the record of what it does.
struct ScanPortImpl : SubObject {
    const ScanPortIds& ids;
};

#endif

// The digital module of a remote device. Its ports are those of the inputs and then those of the outputs;
// the output side numbers its own from 0.
#ifndef LUMO_DIGITAL_H
#define LUMO_DIGITAL_H

#include "drivers/lumo300/plug_in/remote_module.h"

namespace lumo {

class DaqDioImpl final : public RemoteModule<DaqDioModule> {
public:
    explicit DaqDioImpl(RemoteDevice& device);

    ErrorCode DiReadPort(uint32_t start, uint32_t count, uint8_t* data) override;
    ErrorCode DoReadPort(uint32_t start, uint32_t count, uint8_t* data) override;
    ErrorCode DoWritePort(uint32_t start, uint32_t count, uint8_t* data) override;
    ErrorCode DoWriteBit(uint32_t port, uint32_t bit, uint8_t value) override;
    ErrorCode WdtExec(WdtAction action) override;

private:
    ErrorCode accessProperty(const PropertyAccess& access) override;
    ErrorCode SyncPropFromDevice() override;

    template <class Value>
    ErrorCode answerSetting(const PropertyAccess& access, const Value& setting);
    void keepSafeLevel(uint32_t channel, bool high);

    ErrorCode readPorts(Direction side, uint32_t start, uint32_t count, uint8_t* data);
    ErrorCode accessFilterEnabled(const PropertyAccess& access);
    ErrorCode accessFilterTime(const PropertyAccess& access);
    ErrorCode accessFeedInterval(const PropertyAccess& access);
    ErrorCode accessSafeValues(const PropertyAccess& access);
    ErrorCode accessSafeEnabled(const PropertyAccess& access);
    ErrorCode enableSafeStates(const uint8_t* enabled, uint32_t count);

    const uint32_t m_inputPorts;
    const uint32_t m_outputPorts;
    uint8_t m_inversion[kMostPorts] = {};

    // Copies of the slave's settings
    uint8_t m_filterEnabled[kMostPorts] = {};
    double m_filterTime[kMostPorts] = {};
    uint8_t m_safeEnabled[kMostSafeOutputs] = {};
    uint8_t m_safeLevels = 0; // a bit for each output
    double m_feedInterval = 0;
};

} // namespace lumo

#endif

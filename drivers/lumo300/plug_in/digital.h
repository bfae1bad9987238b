// The digital module of a remote device. Its ports are those of the inputs and then those of the outputs;
// the output side numbers its own from 0.
#ifndef LUMO_DIGITAL_H
#define LUMO_DIGITAL_H

#include <span>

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
    ErrorCode copySettings() override;

    ErrorCode readPorts(Direction side, uint32_t start, uint32_t count, uint8_t* data);

    ErrorCode readSetting(const PropertyAccess& access);
    ErrorCode writeSetting(const PropertyAccess& access);
    ErrorCode writeMask(const PropertyAccess& access, uint32_t ports, const Setting& setting,
                        std::span<uint8_t> copies);
    ErrorCode writeFlags(const Setting& setting, const uint8_t* flags, std::span<uint8_t> copies);
    ErrorCode writeFilterTime(const PropertyAccess& access);
    ErrorCode writeFeedInterval(const PropertyAccess& access);
    ErrorCode writeSafeEnabled(const PropertyAccess& access);

    const uint32_t m_inputPorts;
    const uint32_t m_outputPorts;
    uint8_t m_inversion[kMostPorts] = {};

    // The slave's settings as they were last
    uint8_t m_filterEnabled[kMostPorts] = {};
    double m_filterTime[kMostPorts] = {};
    uint8_t m_safeEnabled[kMostSafeOutputs] = {};
    uint8_t m_safeLevels[kMostSafeOutputs] = {};
    uint16_t m_feedSteps = 0;
};

} // namespace lumo

#endif

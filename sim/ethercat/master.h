// The simulated EtherCAT master: the device node "/dev/daq254" and the slaves on its one bus.
//
//     sim::Kernel kernel;
//     sim::ethercat::Slave& slave = kernel.hangOnBus(ProductLumo334); // with its row in the device table
//     slave.as<sim::ethercat::AnalogInputs>().connect(0, sim::constant(2.5));
#ifndef ZELK_SIM_ETHERCAT_MASTER_H
#define ZELK_SIM_ETHERCAT_MASTER_H

#include <set>

#include "sim/ethercat/slave.h"

namespace sim {
class Kernel;
}

namespace sim::ethercat {

class ZEL_EXPORT Master {
public:
    static constexpr char kPath[] = "/dev/daq254";

    explicit Master(const Clock& clock)
        : m_clock(clock)
    {
    }

    // Hangs a slave on the end of the bus and loads the master's driver. The device table is left to the
    // caller.
    Slave& add(const Product& product);
    Slave& add(uint32_t productId);
    const std::vector<std::unique_ptr<Slave>>& slaves() const { return m_slaves; }
    // Puts a new module in the place of a slave, which goes. It keeps the device number.
    Slave& replace(const Slave& slave, const Product& spare);

    // Without its driver there is no node.
    void setLoaded(bool loaded);
    void setVersion(const std::string& text);

    // Lets requests of this number fail from now on, or work again.
    void refuse(uint32_t request, bool refused = true);
    // How many of each number it has got since the last call, the refused ones included.
    std::map<uint32_t, uint32_t> takeRequests();
    std::string lastFileName() const; // of a firmware download

private:
    friend class sim::Kernel;

    // The library keeps its descriptor for the life of the process, so the node outlives every master.
    static const MemoryFile& node();

    bool request(uint32_t number, uint8_t* block);
    bool listSlaves(Memory block) const;
    bool tellVersion(Memory block) const;
    bool serve(Slave& slave, uint32_t number, uint8_t* block);
    bool exchange(Slave& slave, uint32_t number, uint8_t* block);
    static bool handOut(const Slave& slave, const Bytes& data, Memory block, uint32_t lengthAt);
    static bool accessRegister(Slave& slave, bool writes, Memory block);
    bool flash(Slave& slave, uint8_t* block);

    const Clock& m_clock;
    std::vector<std::unique_ptr<Slave>> m_slaves;
    bool m_loaded = false;
    std::string m_version = "4, 1, 9, 2";
    std::set<uint32_t> m_refused;
    std::map<uint32_t, uint32_t> m_requests;
    std::string m_lastFileName;
};

} // namespace sim::ethercat

#endif

// A simulated remote module as the master sees it: its record, working status, process images, object
// dictionary, flash and EEPROM. The kinds in the other files add the terminals.
//
// The module's flash takes an image that begins with the product's name. The version in it stands behind
// "-1234567A123".
#ifndef ZELK_SIM_ETHERCAT_SLAVE_H
#define ZELK_SIM_ETHERCAT_SLAVE_H

#include <deque>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "lumo300.h"
#include "sim/clock.h"
#include "sim/memory.h"

namespace sim::ethercat {

using Bytes = std::vector<uint8_t>;

class Slave;
struct Product;

struct Place {
    uint32_t id; // on the bus, from 1 on
    uint32_t boardId;
    const Product& product;
    const Clock& clock;
};

struct Product {
    uint32_t id; // in the device table
    const char* name;
    uint32_t code; // on the bus
    std::unique_ptr<Slave> (*make)(const Place&);
};

ZEL_EXPORT std::span<const Product> products();
// Two products were also built with other images, under a code of their own.
ZEL_EXPORT extern const Product kOlder362, kOlder373;

inline constexpr uint32_t kVendorId = 0x0005EC47;
inline constexpr uint16_t kModuleObject = 0xF600;

constexpr uint16_t channelObject(uint32_t channel)
{
    return uint16_t(0x8000 + 0x10 * channel);
}

class ZEL_EXPORT Slave {
public:
    Slave(const Place& place, size_t inputSize, size_t outputSize);
    Slave(const Slave&) = delete;
    Slave& operator=(const Slave&) = delete;
    virtual ~Slave() = default;

    const uint32_t id;
    const Product& product;
    int32_t number = -1; // its device number, once it has one

    template <class Kind>
    Kind& as()
    {
        return dynamic_cast<Kind&>(*this);
    }

    // What the start-up function is told of it.
    DEVICE_HWINFO identity() const;

    // A `SLAVE_WORKING_STATUS_...`. Unless it is running, the slave takes no data.
    void setStatus(uint32_t status);
    // The next queries get these answers, whatever the status is. `statusesLeft` tells how many are not given
    // yet.
    void scriptStatuses(const std::vector<uint32_t>& statuses);
    size_t statusesLeft() const;
    // From now on the master reports so many bytes more than images and entries have.
    void misreportLengths(int32_t bytes);

    uint32_t entry(uint16_t object, uint8_t subIndex) const;
    void setEntry(uint16_t object, uint8_t subIndex, uint32_t value); // as another program would
    void setVersion(const std::string& text);

    int32_t users() const;
    uint16_t watchdogTime() const; // in steps of 100 microseconds
    Bytes outputImage() const;
    Bytes flash() const;
    Bytes eeprom() const;

    // Wires the terminals as on the bench where unchanged programs find their modules.
    virtual void joinBench() {}

protected:
    // All with the machine locked
    virtual void catchUp() {} // with the clock, before the master changes anything
    virtual void fillInputs(Memory& /*image*/) {}
    virtual void outputsChanged() {}

    void define(uint16_t object, uint8_t subIndex, uint32_t size, uint32_t value = 0,
                uint32_t writtenSize = 0);
    bool outputBit(uint32_t position) const { return m_outputs[position / 8] >> position % 8 & 1; }
    template <class Value>
    Value output(uint32_t offset) const
    {
        return Memory(const_cast<uint8_t*>(m_outputs.data()), m_outputs.size()).get<Value>(offset);
    }
    bool watchdogHasRunOut() const;

    const Clock& m_clock;
    std::string m_version = "V1.05";

private:
    friend class Master;

    struct Entry {
        uint32_t size;
        uint32_t writtenSize;
        uint32_t value;
    };

    // What the master asks. Those with an answer tell whether the slave has done it.
    uint32_t queryStatus();
    uint32_t queryRecovery();
    void restart();
    Bytes inputImage();
    bool setOutputs(const uint8_t* image, uint32_t firstBit, uint32_t lastBit);
    Bytes readEntry(uint16_t object, uint16_t subIndex) const; // empty when there is none
    bool writeEntry(uint16_t object, uint16_t subIndex, std::span<const uint8_t> data);
    bool writeFlash(std::span<const uint8_t> image);
    bool writeEeprom(std::span<const uint8_t> image);

    const uint32_t m_boardId;
    const size_t m_inputSize;
    Bytes m_outputs;
    std::map<std::pair<uint16_t, uint16_t>, Entry> m_dictionary;
    uint32_t m_status = SLAVE_WORKING_STATUS_RUNNING;
    uint64_t m_lastFrame = 0; // the time when it stopped running
    std::deque<uint32_t> m_script;
    int32_t m_lengthError = 0;
    int32_t m_users = 0;
    uint16_t m_watchdogTime = 1000;
    uint32_t m_syncMode = EEPROM_SYNCMODE_SOF;
    uint32_t m_revision = 0x00010203;
    uint32_t m_queriesToRecover = 0; // after a download
    Bytes m_flash;
    Bytes m_eeprom;
};

} // namespace sim::ethercat

#endif

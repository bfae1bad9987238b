// The counters of a remote device: two that count up and down and measure frequencies, or one absolute
// encoder. They run all the time, so most starts only check their arguments.
#ifndef LUMO_COUNTERS_H
#define LUMO_COUNTERS_H

#include "drivers/lumo300/plug_in/remote_module.h"

namespace lumo {

class DaqCtImpl final : public RemoteModule<DaqCtModule> {
public:
    explicit DaqCtImpl(RemoteDevice& device);

    ErrorCode CtReset(uint32_t start, uint32_t count) override { return checkStart(start, count); }
    ErrorCode CtStart(uint32_t start, uint32_t count) override { return checkStart(start, count); }
    ErrorCode FmStart(uint32_t start, uint32_t count) override { return checkStart(start, count); }
    ErrorCode FmRead(uint32_t start, uint32_t count, double* values) override;
    ErrorCode UdStart(uint32_t start, uint32_t count, uint32_t) override;
    ErrorCode UdResetValue(uint32_t start, uint32_t count) override;
    ErrorCode UdRead(uint32_t start, uint32_t count, uint32_t* values) override;
    ErrorCode AbsCtStart(uint32_t, uint32_t) override { return Success; }
    ErrorCode AbsCtRead(uint32_t start, uint32_t count, uint32_t* values) override;
    ErrorCode AbsCtStatusRead(uint32_t start, uint32_t count, uint32_t* status) override;

private:
    // Properties have two slots, however many counters there are.
    template <class Value>
    using Pair = Value[kMostCounters];

    ErrorCode copySettings() override;

    bool isEncoder() const { return m_type.absoluteEncoders != 0; }
    ErrorCode checkStart(uint32_t start, uint32_t count) const;
    template <class Step>
    ErrorCode forEach(uint32_t start, uint32_t count, Step step);
    template <class Value, class ReadAll>
    ErrorCode read(uint32_t start, uint32_t count, Value* values, ReadAll readAll);

    // In counter_properties.cpp
    ErrorCode accessProperty(const PropertyAccess& access) override;
    ErrorCode accessFilters(const PropertyAccess& access);
    ErrorCode writeFiltersEnabled(const PropertyAccess& access);
    ErrorCode writeFilterTimes(const PropertyAccess& access);
    ErrorCode sendFilter(uint16_t counter, bool on, double time);
    ErrorCode readPair(const PropertyAccess& access, const Setting& setting, uint32_t ofOne,
                       uint32_t ofOthers);
    ErrorCode writeCountingTypes(const PropertyAccess& access);
    ErrorCode writeIndexResets(const PropertyAccess& access);
    ErrorCode accessEncoder(const PropertyAccess& access);

    const uint32_t m_count;
    Pair<bool> m_filterEnabled = {};
    Pair<double> m_filterTime = {};   // kept while the filter is off
    Pair<uint32_t> m_errorValue = {}; // that the encoder reads when it fails
    uint32_t m_status = 0;            // of the encoder, at its last reading
};

} // namespace lumo

#endif

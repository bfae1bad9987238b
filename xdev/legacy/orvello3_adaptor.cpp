#include "xdev/legacy/orvello3_adaptor.h"

#include <math.h>

#include <algorithm>
#include <memory>
#include <mutex>
#include <optional>
#include <utility>
#include <vector>

#include "xdev/base_addresses.h"
#include "xdev/prop_value.h"

namespace {

// Calls a virtual function of an older plug-in's object, which is known by its position alone. Arguments go
// by value: where the function takes a reference, pass an address.
template <int position, class Result = ErrorCode, class... Arguments>
Result call(void* object, Arguments... arguments)
{
    using Function = Result (*)(void*, Arguments...);
    return (*static_cast<Function**>(object))[position](object, arguments...);
}

// An operation that the older object offers in the same form.
#define FORWARD(position, operation, parameters, ...)                                                        \
    ErrorCode operation parameters override                                                                  \
    {                                                                                                        \
        return call<position>(m_older __VA_OPT__(, ) __VA_ARGS__);                                           \
    }

// What devices and modules have in common.
template <class Interface>
class Adaptor : public Interface {
public:
    explicit Adaptor(void* older)
        : m_older(older)
    {
    }

    int32_t getIntfType() override { return kOlderInterface; }
    FORWARD(3, PropAccess, (PropertyId id, uint32_t& size, void* buffer, uint32_t flags), id, &size, buffer,
            uintptr_t(0), flags)
    FORWARD(4, EventGetHandle, (EventId id, HANDLE& handle), id, &handle)
    FORWARD(5, EventGetStatus, (EventId id, EventStatus& status), id, &status.Words[0], &status.Words[1])
    FORWARD(6, EventClearFlag, (EventId id, EventStatus& status), id, status.Words[0], status.Words[1])

protected:
    void* const m_older;
};

template <class Interface>
class ModuleAdaptor : public Adaptor<Interface> {
public:
    ModuleAdaptor(void* older, uint32_t index)
        : Adaptor<Interface>(older)
        , m_index(int32_t(index))
    {
    }

    int32_t getNumber() override { return m_index; }
    AccessMode getMode() override { return call<2, AccessMode>(this->m_older); }

private:
    const int32_t m_index;
};

// An older analog module keeps a scale table for each value range, not for each channel.
template <class Interface>
class AnalogAdaptor : public ModuleAdaptor<Interface> {
public:
    using ModuleAdaptor<Interface>::ModuleAdaptor;

    ErrorCode GetScaleTable(uint32_t channel, uint32_t& size, MapFuncPiece* pieces) override
    {
        ValueRange ranges[MAX_AI_CH_COUNT] = {};
        uint32_t length = sizeof ranges;
        const ErrorCode result = this->PropAccess(CFG_VrgTypeOfChannels, length, ranges, OpGet);
        if (ZelFailed(result)) {
            return result;
        }
        return channel < length / sizeof *ranges ? call<14>(this->m_older, ranges[channel], &size, pieces)
                                                 : ErrorParamOutOfRange;
    }
};

// An older plug-in need not touch its caller's pointer when it fails. Unless it has refused to begin, the
// buffer of before counts as gone.
void forgetBuffer(ErrorCode preparation, void*& buffer)
{
    if (ZelFailed(preparation) && preparation != ErrorFuncBusy && preparation != ErrorPrivilegeNotHeld) {
        buffer = nullptr;
    }
}

// ---------------------------------------------------------------------------------------------
// Analog input

uint32_t saturated(uint64_t count)
{
    return uint32_t(std::min<uint64_t>(count, UINT32_MAX));
}

// An older module knows the size of a section in samples only, and leaves it to others to read the buffer
// that it fills.
class OV3Ai : public AnalogAdaptor<DaqAiModule> {
public:
    OV3Ai(void* older, uint32_t index)
        : AnalogAdaptor(older, index)
    {
        // A divisor that the plug-in leaves at 0 keeps its preset.
        const auto load = [](uint32_t value, uint32_t& setting) { setting = value ? value : setting; };
        load(readValue<uint32_t>(*this, CFG_FeatureDataSize), m_sampleSize);
        load(readValue<uint32_t>(*this, CFG_ScanChannelCount), m_channelCount);
        load(readValue<uint32_t>(*this, CFG_SectionDataCount) / m_channelCount, m_sectionLength);
    }

    ErrorCode PropAccess(PropertyId id, uint32_t& size, void* buffer, uint32_t flags) override;
    ErrorCode EventGetStatus(EventId id, EventStatus& status) override
    {
        return id == EvtBufferedAiStopped
                   ? call<5>(m_older, id, &status.AiDataReady.Stopped, &status.AiDataReady.DataCount)
                   : AnalogAdaptor::EventGetStatus(id, status);
    }

    FORWARD(7, ReadSamples, (uint32_t start, uint32_t count, void* raw, double* scaled), start, count, raw,
            scaled)
    ErrorCode BfdAiPrepare(uint32_t& count, void*& buffer) override;
    ErrorCode BfdAiStart() override { return m_sectionCount ? runOnce(true) : call<10>(m_older); }
    FORWARD(11, BfdAiStop, ())
    ErrorCode BfdAiRelease() override
    {
        const std::lock_guard lock(m_bufferLock);
        m_buffer = nullptr;
        return call<12>(m_older);
    }
    ErrorCode BfdAiGetData(uint32_t& count, void* raw, double* scaled, double* startTime, uint32_t* markCount,
                           DataMark*) override;

    ErrorCode runOnce(bool asynchronous) { return call<9>(m_older, asynchronous); }
    ErrorCode scale(const void* raw, double* scaled, uint32_t count, uint32_t* channel)
    {
        return call<13>(m_older, raw, scaled, count, channel);
    }

private:
    // In samples.
    uint32_t sectionSize() const { return saturated(uint64_t(m_sectionLength) * m_channelCount); }
    ErrorCode writeLayout(PropertyId id, uint32_t value, uint32_t flags);
    ErrorCode forward(PropertyId id, uint32_t value, uint32_t flags)
    {
        uint32_t size = sizeof value;
        return AnalogAdaptor::PropAccess(id, size, &value, flags);
    }
    uint32_t chooseSectionCount();

    uint32_t m_sampleSize = 4; // bytes
    uint32_t m_channelCount = 1;
    uint32_t m_sectionLength = 1024; // scans
    uint32_t m_sectionCount = 0;     // of a record; 0: without an end
    bool m_isSectionSizeSet = false; // in samples, by the program: then channels don't change it
    std::mutex m_bufferLock;         // nobody reads a buffer that the plug-in frees
    const uint8_t* m_buffer = nullptr;
    uint32_t m_bufferLength = 0; // samples
};

ErrorCode OV3Ai::PropAccess(PropertyId id, uint32_t& size, void* buffer, uint32_t flags)
{
    const bool isRead = flags & OpGet;
    const bool isRecord = id == CFG_RecordSectionLength || id == CFG_RecordSectionCount;
    if (isRead && isRecord) {
        return DefCopyT(id == CFG_RecordSectionLength ? m_sectionLength : m_sectionCount, buffer, size);
    }
    if (isRead || (!isRecord && id != CFG_ScanChannelCount)) {
        m_isSectionSizeSet |= !isRead && id == CFG_SectionDataCount;
        return AnalogAdaptor::PropAccess(id, size, buffer, flags);
    }
    uint32_t value = 0;
    if (!buffer) {
        return ErrorBufferIsNull;
    }
    if (size < sizeof value) {
        return ErrorBufferTooSmall;
    }
    memcpy(&value, buffer, sizeof value);
    return writeLayout(id, value, flags);
}

// The number of channels, or the length or count of a record's sections.
ErrorCode OV3Ai::writeLayout(PropertyId id, uint32_t value, uint32_t flags)
{
    if (id == CFG_RecordSectionCount) {
        m_sectionCount = value;
        return Success;
    }
    const bool isLength = id == CFG_RecordSectionLength;
    m_isSectionSizeSet &= !isLength;
    uint32_t& kept = isLength ? m_sectionLength : m_channelCount;
    const uint32_t before = std::exchange(kept, std::max(1u, value));
    const ErrorCode result =
        isLength ? forward(CFG_SectionDataCount, sectionSize(), flags) : forward(id, value, flags);
    if (ZelFailed(result)) {
        kept = before;
    } else if (!isLength && !m_isSectionSizeSet) {
        forward(CFG_SectionDataCount, sectionSize(), flags);
    }
    return result;
}

// For an acquisition without an end: a second's, but at least 4096 samples and at most 30 MiB.
uint32_t OV3Ai::chooseSectionCount()
{
    constexpr uint32_t kFewestSamples = 4096;
    constexpr uint32_t kMostBytes = 0x1E00000;
    const uint64_t section = sectionSize();
    const uint64_t most = kMostBytes / m_sampleSize;
    const double rate = readValue<double>(*this, CFG_ConvertClockRatePerChannel);
    const double perSecond = fmin(fmax(2, m_channelCount * rate / double(section)), kMostBytes);
    uint64_t count = uint64_t(perSecond);
    if (count * section < kFewestSamples) {
        count = kFewestSamples / section;
    }
    if (count * section > most) {
        count = most / section;
    }
    return uint32_t(std::max<uint64_t>(1, count));
}

ErrorCode OV3Ai::BfdAiPrepare(uint32_t& count, void*& buffer)
{
    const std::lock_guard lock(m_bufferLock);
    const bool isEndless = count == 0 && m_sectionCount == 0;
    uint32_t sections = isEndless ? chooseSectionCount() : m_sectionCount;
    if (count == 0) {
        count = saturated(uint64_t(sections) * sectionSize());
    }
    const void* const before = buffer;
    ErrorCode result = call<8>(m_older, count, &buffer);
    while (isEndless && result == ErrorMemoryNotEnough && sections > 1) {
        sections = sections < 11 ? sections - 1 : sections / 2;
        count = sections * sectionSize();
        result = call<8>(m_older, count, &buffer);
    }
    forgetBuffer(result, buffer);
    if (ZelFailed(result) && buffer == before) {
        return result; // the last buffer is still in use
    }
    m_buffer = ZelFailed(result) ? nullptr : static_cast<const uint8_t*>(buffer);
    m_bufferLength = count;
    return result;
}

ErrorCode OV3Ai::BfdAiGetData(uint32_t& count, void* raw, double* scaled, double* startTime,
                              uint32_t* markCount, DataMark*)
{
    const std::lock_guard lock(m_bufferLock);
    if (!m_buffer) {
        return ErrorFuncNotInited;
    }
    if (startTime) {
        *startTime = 0;
    }
    if (markCount) {
        *markCount = 0;
    }
    uint32_t ready = 0;
    uint32_t offset = 0;
    const ErrorCode result = call<5>(m_older, EvtBufferedAiDataReady, &ready, &offset);
    if (ZelFailed(result)) {
        return result;
    }
    ready = std::min(ready, m_bufferLength);
    offset %= m_bufferLength;
    count = std::min(count, ready / m_channelCount * m_channelCount);

    // What lies beyond the buffer's end continues at its start.
    const uint32_t untilEnd = std::min(count, m_bufferLength - offset);
    const uint8_t* const first = m_buffer + size_t(offset) * m_sampleSize;
    if (raw) {
        const size_t bytes = size_t(untilEnd) * m_sampleSize;
        memcpy(raw, first, bytes);
        memcpy(static_cast<uint8_t*>(raw) + bytes, m_buffer, size_t(count - untilEnd) * m_sampleSize);
    }
    if (!scaled || count == 0) {
        return Success;
    }
    uint32_t channel = offset % m_channelCount;
    const ErrorCode answer = scale(first, scaled, untilEnd, &channel);
    return ZelFailed(answer) || untilEnd == count
               ? answer
               : scale(m_buffer, scaled + untilEnd, count - untilEnd, &channel);
}

// ---------------------------------------------------------------------------------------------
// The other modules

class OV3Ao : public AnalogAdaptor<DaqAoModule> {
public:
    using AnalogAdaptor::AnalogAdaptor;

    FORWARD(7, WriteSamples, (uint32_t start, uint32_t count, void* raw, double* scaled), start, count, raw,
            scaled)
    ErrorCode BfdAoPrepare(uint32_t count, void*& buffer) override
    {
        const ErrorCode result = call<8>(m_older, count, &buffer);
        forgetBuffer(result, buffer);
        return result;
    }
    FORWARD(9, BfdAoRunOnce, (bool asynchronous), asynchronous)
    FORWARD(10, BfdAoRun, ())
    FORWARD(11, BfdAoStop, (uint32_t action), action)
    FORWARD(12, BfdAoRelease, ())
    FORWARD(13, BfdAoScaleData, (double* source, void* target, uint32_t count, uint32_t* channel), source,
            target, count, channel)
};

class OV3Dio : public ModuleAdaptor<DaqDioModule> {
public:
    using ModuleAdaptor::ModuleAdaptor;

    FORWARD(7, DiReadPort, (uint32_t start, uint32_t count, uint8_t* data), start, count, data)
    FORWARD(8, DoWritePort, (uint32_t start, uint32_t count, uint8_t* data), start, count, data)
    FORWARD(9, DoWriteBit, (uint32_t port, uint32_t bit, uint8_t value), port, bit, value)
    FORWARD(10, DoReadPort, (uint32_t start, uint32_t count, uint8_t* data), start, count, data)
    FORWARD(11, DiSnapStart, (EventId id, uint32_t start, uint32_t count, uint8_t** snapshot), id, start,
            count, snapshot)
    FORWARD(12, DiSnapStop, (EventId id), id)
    FORWARD(23, WdtExec, (WdtAction action), action)
};

class OV3Cntr : public ModuleAdaptor<DaqCtModule> {
public:
    using ModuleAdaptor::ModuleAdaptor;

    FORWARD(7, CtReset, (uint32_t start, uint32_t count), start, count)
    FORWARD(8, CtRead, (uint32_t start, uint32_t count, uint32_t* values, uint32_t* status), start, count,
            values, status)
    FORWARD(9, CtStart, (uint32_t start, uint32_t count), start, count)
    FORWARD(10, EcStart, (uint32_t start, uint32_t count), start, count)
    FORWARD(11, EcRead, (uint32_t start, uint32_t count, uint32_t* values), start, count, values)
    FORWARD(12, OsStart, (uint32_t start, uint32_t count), start, count)
    FORWARD(13, TmrStart, (uint32_t start, uint32_t count), start, count)
    FORWARD(14, FmStart, (uint32_t start, uint32_t count), start, count)
    FORWARD(15, FmRead, (uint32_t start, uint32_t count, double* values), start, count, values)
    FORWARD(16, PiStart, (uint32_t start, uint32_t count), start, count)
    FORWARD(17, PiRead, (uint32_t start, uint32_t count, double* high, double* low), start, count, high, low)
    FORWARD(18, PoStart, (uint32_t start, uint32_t count), start, count)
    FORWARD(19, UdStart, (uint32_t start, uint32_t count, uint32_t mode), start, count, mode)
    FORWARD(20, UdResetValue, (uint32_t start, uint32_t count), start, count)
    FORWARD(21, UdRead, (uint32_t start, uint32_t count, uint32_t* values), start, count, values)
    ErrorCode CtSnapStart(EventId id, uint32_t start, uint32_t count, uint32_t** values,
                          uint32_t** status) override
    {
        uint32_t* unwanted = nullptr; // the plug-in takes both outputs by reference
        return call<22>(m_older, id, start, count, values, status ? status : &unwanted);
    }
    FORWARD(23, CtSnapStop, (EventId id), id)
    FORWARD(24, CCmpSetTable, (uint32_t counter, uint32_t count, uint32_t* table), counter, count, table)
    FORWARD(25, CCmpSetInterval, (uint32_t counter, uint32_t start, uint32_t increment, uint32_t count),
            counter, start, increment, count)
    FORWARD(26, CCmpClear, (uint32_t counter), counter)
    FORWARD(27, CCmpAppendTable, (uint32_t counter, uint32_t count, uint32_t* table), counter, count, table)
    FORWARD(28, CCmpAppendInterval, (uint32_t counter, uint32_t start, uint32_t increment, uint32_t count),
            counter, start, increment, count)
};

class OV3Fw : public ModuleAdaptor<DaqFwModule> {
public:
    OV3Fw(void* older, uint32_t index, AccessMode mode)
        : ModuleAdaptor(older, index)
        , m_mode(mode)
    {
    }

    AccessMode getMode() override { return m_mode; }
    ErrorCode PropAccess(PropertyId, uint32_t&, void*, uint32_t) override { return ErrorPropNotSpted; }

    int32_t getCount() override { return call<8, int32_t>(m_older); }
    uint32_t getDescription(int32_t item, uint32_t capacity, wchar_t* text) override
    {
        return call<9, uint32_t>(m_older, item, capacity, text);
    }
    uint32_t getNotice(int32_t item, uint32_t capacity, wchar_t* text) override
    {
        return call<10, uint32_t>(m_older, item, capacity, text);
    }
    uint32_t getVersionOnDevice(int32_t item, uint32_t capacity, wchar_t* text) override
    {
        return call<11, uint32_t>(m_older, item, capacity, text);
    }
    uint32_t getVersionOnFile(int32_t item, uint32_t capacity, wchar_t* text) override
    {
        return call<12, uint32_t>(m_older, item, capacity, text);
    }
    int32_t getOverwriteProgressing(int32_t item) override { return call<13, int32_t>(m_older, item); }
    FORWARD(14, LoadFwFile, (int32_t item, const wchar_t* path), item, path)
    FORWARD(15, Overwrite, (int32_t item, FwAction action, const wchar_t* path), item, action, path)

private:
    const AccessMode m_mode;
};

// ---------------------------------------------------------------------------------------------
// The device

class OV3Device final : public Adaptor<DaqDevModule> {
public:
    OV3Device(void* older, int32_t number, AccessMode mode)
        : Adaptor(older)
        , m_number(number)
        , m_mode(mode)
    {
    }

    int32_t getNumber() override { return m_number; }
    AccessMode getMode() override { return m_mode; }

    void Close() override
    {
        m_modules.clear();
        call<7, void>(m_older);
        delete this;
    }
    FORWARD(8, Refresh, ())
    FORWARD(9, Reset, (uint32_t state), state)
    ErrorCode GetModule(ModuleType type, uint32_t index, DaqModule*& module) override;
    ErrorCode ReadRegister(uint32_t space, uint32_t offset, uint32_t length, void* data) override
    {
        const std::optional<uint32_t> address = toAddress(space, offset);
        return address ? call<11>(m_older, *address, length, data) : ErrorParamOutOfRange;
    }
    ErrorCode WriteRegister(uint32_t space, uint32_t offset, uint32_t length, void* data) override
    {
        const std::optional<uint32_t> address = toAddress(space, offset);
        return address ? call<12>(m_older, *address, length, data) : ErrorParamOutOfRange;
    }
    FORWARD(13, ReadPrivRgn, (uint32_t signature, uint32_t length, uint8_t* data), signature, length, data)
    FORWARD(14, WritePrivRgn, (uint32_t signature, uint32_t length, uint8_t* data), signature, length, data)

private:
    std::shared_ptr<DaqModule> makeModule(ModuleType type, uint32_t index, void* older) const;
    // An older plug-in takes addresses in place of register spaces.
    std::optional<uint32_t> toAddress(uint32_t space, uint32_t offset);

    const int32_t m_number;
    const AccessMode m_mode;
    std::mutex m_mutex; // of the modules
    std::vector<std::shared_ptr<DaqModule>> m_modules;
};

ErrorCode OV3Device::GetModule(ModuleType type, uint32_t index, DaqModule*& module)
{
    constexpr uint32_t kMostModules = 64; // of a type, for a plug-in that has one at every index
    module = nullptr;
    if (index >= kMostModules) {
        return ErrorFuncNotSpted;
    }
    const std::lock_guard lock(m_mutex);
    for (const auto& known : m_modules) {
        if (known->getType() == type && uint32_t(known->getNumber()) == index) {
            module = known.get();
            return Success;
        }
    }
    void* older = nullptr;
    const ErrorCode result = call<10>(m_older, type, index, &older);
    if (ZelFailed(result)) {
        return result;
    }
    std::shared_ptr<DaqModule> made = older ? makeModule(type, index, older) : nullptr;
    if (!made) {
        return ErrorFuncNotSpted;
    }
    module = made.get();
    m_modules.push_back(std::move(made));
    return Success;
}

std::shared_ptr<DaqModule> OV3Device::makeModule(ModuleType type, uint32_t index, void* older) const
{
    switch (type) {
    case DaqAi:
        return std::make_shared<OV3Ai>(older, index);
    case DaqAo:
        return std::make_shared<OV3Ao>(older, index);
    case DaqDio:
        return std::make_shared<OV3Dio>(older, index);
    case DaqCounter:
        return std::make_shared<OV3Cntr>(older, index);
    case DaqFw:
        return std::make_shared<OV3Fw>(older, index, m_mode);
    default:
        return nullptr;
    }
}

std::optional<uint32_t> OV3Device::toAddress(uint32_t space, uint32_t offset)
{
    const std::optional<BaseAddresses> addresses = readBaseAddresses(*this);
    const uint32_t entry = addresses && addresses->isSingle ? 0 : space;
    if (!addresses || entry >= addresses->bases.size()) {
        return std::nullopt;
    }
    return uint32_t(addresses->bases[entry]) + offset;
}

OV3Ai* olderAi(DaqAiModule& module)
{
    return module.getIntfType() == kOlderInterface ? static_cast<OV3Ai*>(&module) : nullptr;
}

} // namespace

ErrorCode OV3DeviceCreate(OV3DeviceFactory create, int32_t deviceNumber, AccessMode mode,
                          DaqDevModule** device)
{
    void* older = nullptr;
    const ErrorCode result = create(deviceNumber, mode, &older);
    if (!ZelFailed(result) && older) {
        *device = new OV3Device(older, deviceNumber, mode);
    }
    return result;
}

ErrorCode OV3AiRunOnce(DaqAiModule& module, bool asynchronous)
{
    OV3Ai* const older = olderAi(module);
    return older ? older->runOnce(asynchronous) : ErrorFuncNotSpted;
}

ErrorCode OV3AiScaleData(DaqAiModule& module, void* raw, double* scaled, uint32_t count, uint32_t* channel)
{
    OV3Ai* const older = olderAi(module);
    return older ? older->scale(raw, scaled, count, channel) : ErrorFuncNotSpted;
}

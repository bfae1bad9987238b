#include "drivers/common/calibration/card_cali_module.h"

#include <algorithm>
#include <bit>

namespace {

constexpr RegisterField kComparatorStart = {0x4C, 4, 0x001};
constexpr RegisterField kComparatorBusy = {0x4C, 4, 0x100};
constexpr RegisterField kComparatorResult = {0x4F, 1};
constexpr Patience kForComparator = {.looks = 10'000};

} // namespace

CardCaliModule::CardCaliModule(DeviceModule& device, CaliTree tree, const TrimPort& port)
    : CaliModule(device, std::move(tree))
    , m_port(port)
{
}

ErrorCode CardCaliModule::waitForPort() const
{
    return waitUntil([this] { return get(m_port.busy) == 0; }, m_port.patience);
}

ErrorCode CardCaliModule::readTrim(uint32_t number, uint32_t& code)
{
    const std::lock_guard hold(m_kernel);
    if (ErrorCode result = waitForPort()) {
        return result;
    }
    set(m_port.command, kReadTrim | number);
    if (ErrorCode result = waitForPort()) {
        return result;
    }
    code = get(m_port.data);
    return Success;
}

ErrorCode CardCaliModule::writeTrim(uint32_t number, uint32_t code)
{
    const std::lock_guard hold(m_kernel);
    if (ErrorCode result = waitForPort()) {
        return result;
    }
    set(m_port.data, code);
    set(m_port.command, number);
    return m_port.waitsForWrites ? waitForPort() : Success;
}

// A card that became busy at that moment has not heard of the code.
ErrorCode CardCaliModule::adjust(const CaliSubject& subject, CaliCodes& codes)
{
    if (subject.value == RestingValue::Code) {
        codes.value = codes.codes[0];
    }
    const ErrorCode result = CaliModule::adjust(subject, codes);
    return result == Success && !holds(subject.trims[0], codes.codes[0]) ? ErrorFuncBusy : result;
}

uint32_t CardCaliModule::get(RegisterField field) const
{
    return (m_registers.read(field.offset, field.size) & field.mask) >> std::countr_zero(field.mask);
}

void CardCaliModule::set(RegisterField field, uint32_t value)
{
    const std::lock_guard hold(m_kernel);
    if (~field.mask != 0) {
        const uint32_t whole = m_registers.read(field.offset, field.size);
        value = (whole & ~field.mask) | (value << std::countr_zero(field.mask) & field.mask);
    }
    m_registers.write(field.offset, value, field.size);
}

void CardCaliModule::borrow(RegisterField field, uint32_t value)
{
    const std::lock_guard hold(m_kernel);
    if (std::ranges::count(m_borrowed, field, &Borrowed::field) == 0) {
        m_borrowed.push_back({field, get(field)});
    }
    set(field, value);
}

void CardCaliModule::giveBack()
{
    const std::lock_guard hold(m_kernel);
    for (; !m_borrowed.empty(); m_borrowed.pop_back()) {
        set(m_borrowed.back().field, m_borrowed.back().former);
    }
}

std::optional<double> CardCaliModule::meanOfComparator(uint32_t count)
{
    return mean(count, [this]() -> std::optional<double> {
        if (waitUntil([this] { return get(kComparatorBusy) == 0; }, kForComparator) != Success) {
            return std::nullopt;
        }
        set(kComparatorStart, 1);
        return get(kComparatorResult);
    });
}

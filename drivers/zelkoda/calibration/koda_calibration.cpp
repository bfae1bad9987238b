#include "drivers/zelkoda/calibration/koda_calibration.h"

#include "drivers/common/analog/scale_map.h"

KodaCalibration::KodaCalibration(DeviceModule& device, CaliTree tree)
    : CaliModule(device, std::move(tree))
    , m_channels(m_inputs ? m_inputs->channels() : m_outputs->spec().channels)
{
}

// A module that was unplugged in the middle has come back with our ranges.
void KodaCalibration::restored()
{
    CaliModule::restored();
    if (!m_given.empty()) {
        cleanUp(CaliWork::Adjustment);
    }
}

ErrorCode KodaCalibration::readTrim(uint32_t number, uint32_t& code)
{
    return controller().readRegister(number, code);
}

// Whatever follows finds the command done. A module that has made a code and one that has not look the same
// when a request is lost, so the command goes out once more: then a subject that fails has left no code
// behind.
ErrorCode KodaCalibration::writeTrim(uint32_t number, uint32_t code)
{
    const std::lock_guard hold(m_kernel);
    ErrorCode result = ErrorDeviceIoTimeOut;
    for (int attempt = 0; attempt < 2 && result == ErrorDeviceIoTimeOut; attempt++) {
        result = controller().command(number, code);
        result = result ? result : controller().waitUntilReady();
    }
    return result;
}

ErrorCode KodaCalibration::accessRanges(Ranges& ranges, uint32_t flags) const
{
    DaqModule* const module = m_inputs ? static_cast<DaqModule*>(m_inputs) : m_outputs;
    uint32_t size = uint32_t(ranges.size() * sizeof ranges[0]);
    return module->PropAccess(CFG_VrgTypeOfChannels, size, ranges.data(), flags);
}

// A range that the program has chosen meanwhile counts.
KodaCalibration::Ranges KodaCalibration::programsRanges() const
{
    Ranges ranges(m_channels);
    accessRanges(ranges, OpGet);
    for (size_t channel = 0; channel < m_given.size(); channel++) {
        if (ranges[channel] == m_given[channel]) {
            ranges[channel] = m_taken[channel];
        }
    }
    return ranges;
}

ErrorCode KodaCalibration::borrowRange(const VRG_INFO& range, std::optional<uint32_t> channel)
{
    const Ranges taken = programsRanges();
    Ranges given = channel ? taken : Ranges(m_channels, range.VrgType);
    given[channel.value_or(0)] = range.VrgType;
    const ErrorCode result = accessRanges(given, kBorrowRanges);
    if (result == Success) {
        m_taken = taken;
        m_given = given;
    }
    return result;
}

ErrorCode KodaCalibration::giveRangesBack()
{
    if (m_given.empty()) {
        return Success;
    }
    Ranges ranges = programsRanges();
    const ErrorCode result = accessRanges(ranges, kBorrowRanges);
    if (result == Success) {
        m_taken.clear();
        m_given.clear();
    }
    return result;
}

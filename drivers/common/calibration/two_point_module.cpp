#include "drivers/common/calibration/two_point_module.h"

namespace {

constexpr uint32_t kSamples = 1000; // of a measurement

} // namespace

std::vector<CaliSubject> TwoPointModule::references(std::span<const TrimmedReference> list,
                                                    CaliSubject pattern)
{
    std::vector<CaliSubject> subjects;
    for (uint32_t item = 0; item < list.size(); item++) {
        CaliSubject& subject = subjects.emplace_back(pattern);
        subject.id = (item + 1) << 16 | 0x101;
        subject.description = pattern.description.with(list[item].name);
        subject.target = list[item].target;
        subject.place.item = item;
        subject.trims[0] += item;
    }
    return subjects;
}

std::vector<CaliSubject> TwoPointModule::channelPoints(uint32_t channels, std::span<const VRG_INFO> ranges,
                                                       CaliSubject pattern)
{
    std::vector<CaliSubject> subjects;
    for (uint32_t channel = 0; channel < channels; channel++) {
        for (uint32_t row = 0; row < ranges.size(); row++) {
            for (const CaliKind kind : kOffsetAndGain) {
                CaliSubject& subject = subjects.emplace_back(pattern);
                subject.id = channel << 20 | row << 17 | uint32_t(kind) << 16 | 0x201;
                subject.place = {channel, &ranges[row], kind};
                subject.trims = {2 * channel + uint32_t(kind)};
            }
        }
    }
    return subjects;
}

TwoPointModule::TwoPointModule(DeviceModule& device, CaliTree tree, const TwoPointSpec& spec)
    : CardCaliModule(device, std::move(tree), spec.port)
    , m_spec(spec)
{
}

void TwoPointModule::route(uint32_t source, uint32_t routing)
{
    set(m_spec.source, source);
    set(m_spec.routing, routing);
}

std::optional<uint32_t> TwoPointModule::measure(uint32_t channel) const
{
    const RegisterField sample = m_spec.sample.of(channel, m_spec.channelStep);
    if (!pause(m_spec.settlingTime)) {
        return std::nullopt;
    }
    return mean(kSamples, [&] {
        uint32_t code = 0;
        for (uint32_t read = 0; read < m_spec.readsPerSample; read++) {
            code = get(sample);
        }
        pause(m_spec.sampleGap);
        return code;
    });
}

bool TwoPointModule::calibrate(const CaliSubject& subject, CaliCodes& codes)
{
    if (select(subject) != Success) {
        return false;
    }
    const std::optional<uint32_t> code = measure(subject.place.channel);
    return code && writeTrim(subject.trims[0], *code) == Success &&
           readTrim(subject.trims[0], codes.codes[0]) == Success;
}

// A card tells the codes of the ranges in force, and the maps are built from the shared codes: so the
// settings come before the codes are read, and once more after it.
ErrorCode TwoPointModule::cleanUp(CaliWork ended)
{
    route(m_spec.sourceAtRest, 0);
    giveBack();
    if (ended != CaliWork::Run) {
        return Success;
    }
    if (ErrorCode result = reapplySettings(); result || m_spec.sharedCodes == 0) {
        return result;
    }
    const ErrorCode result = shareCodes();
    return result ? result : reapply(m_inputs, {CFG_VrgTypeOfChannels});
}

ErrorCode TwoPointModule::shareCodes()
{
    for (uint32_t number = 0; number < 2 * m_spec.pairs; number++) {
        uint32_t code = 0;
        if (ErrorCode result = readTrim(number, code)) {
            return result;
        }
        m_kernel.store(m_spec.sharedCodes + number * uint32_t(sizeof code), code);
    }
    return Success;
}

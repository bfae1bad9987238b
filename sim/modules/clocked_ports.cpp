#include "sim/modules/clocked_ports.h"

#include "sim/card.h"

namespace sim {

namespace {

constexpr OutputKind kDigitalOutput = {.sampleSize = 1,
                                       .setParameters = IOCTL_FDO_SET_PARAM,
                                       .setRing = IOCTL_FDO_SET_BUFFER,
                                       .execute = IOCTL_FDO_EXEC,
                                       .firstEvent = EvtBufferedDoDataTransmitted,
                                       .sectionsCountScans = true};

// Words of the parameters
constexpr uint32_t kStart = 4;
constexpr uint32_t kCount = 8;
constexpr uint32_t kMask = 12;

// The enabled ports from the first one on; without any, all of them.
std::vector<uint32_t> scanOrder(uint32_t ports, uint32_t start, uint32_t count, uint32_t mask)
{
    std::vector<uint32_t> order;
    for (uint32_t port = start; port < ports && order.size() < count; port++) {
        if (mask == 0 || (mask >> port & 1) != 0) {
            order.push_back(port);
        }
    }
    return order;
}

} // namespace

ClockedPortOutput::ClockedPortOutput(Card& card, const ClockedOutputModel& model)
    : ClockedOutput(card, kDigitalOutput, model, card.module<DigitalLines>()->model().outputs.count,
                    [this](uint32_t channel, uint32_t levels) { setPort(channel, uint8_t(levels)); })
    , m_card(card)
    , m_model(model)
    , m_lines(*card.module<DigitalLines>())
{
}

void ClockedPortOutput::powerUp()
{
    ClockedOutput::powerUp();
    m_card.preset(m_model.parameters + kMask, 1u);
    m_card.preset(m_model.parameters + m_model.layout.cycles, 1u);
}

// Channels follow each other from the start on, where ports can have gaps.
void ClockedPortOutput::setPort(uint32_t channel, uint8_t levels)
{
    const auto parameter = [this](uint32_t word) {
        return m_card.block.get<uint32_t>(m_model.parameters + word);
    };
    const std::vector<uint32_t> order =
        scanOrder(m_lines.model().outputs.count, parameter(kStart), parameter(kCount), parameter(kMask));
    const uint32_t port = order.at(channel - parameter(kStart));
    m_lines.setOutputs(port, levels);
    if (onOutput) {
        onOutput(port);
    }
}

ClockedPortInput::ClockedPortInput(Card& card, const ClockedInputModel& model)
    : ClockedInput(
          card, model, 1,
          [this](uint32_t start, uint32_t count, uint32_t mask) {
              return scanOrder(m_lines.model().inputs.count, start, count, mask);
          },
          [this](uint32_t port, double seconds) { return sample(port, seconds); })
    , m_card(card)
    , m_lines(*card.module<DigitalLines>())
{
    card.countEvents(model.eventWords, {{EvtBufferedDiDataReady},
                                        {EvtBufferedDiOverrun},
                                        {EvtBufferedDiStopped},
                                        {EvtBufferedDiCacheOverflow}});
}

void ClockedPortInput::joinBench()
{
    m_wiredOutput = m_card.module<ClockedPortOutput>();
}

// Samples are taken in bursts, after their time: they draw the clocked output along.
uint8_t ClockedPortInput::sample(uint32_t port, double seconds) const
{
    if (m_wiredOutput) {
        m_wiredOutput->playUntil(time());
    }
    return m_lines.sample(port, seconds);
}

} // namespace sim

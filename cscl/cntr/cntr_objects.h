// The parts of the counter controls.
#ifndef CSCL_CNTR_OBJECTS_H
#define CSCL_CNTR_OBJECTS_H

#include "cscl/base/sub_object.h"

// A list of arrays, one for each counter.
class XCntrIndexer {
public:
    virtual void Dispose() = 0;
    virtual int32_t getLength() = 0;
    // An array for the caller; null when the module has none for the counter.
    virtual XArray* getItem(int32_t counter) = 0;

protected:
    ~XCntrIndexer() = default;
};

// Made from one property for each counter; their identifiers follow one another. It belongs to the control.
class CounterIndexerImpl final : public XCntrIndexer {
public:
    CounterIndexerImpl(DaqCtrlBaseImpl* control, PropertyId ofCounter0)
        : m_control(*control)
        , m_ofCounter0(ofCounter0)
    {
    }

    void Dispose() override {}
    int32_t getLength() override { return int32_t(GetChannelCountMax(m_control.module())); }
    XArray* getItem(int32_t counter) override;

private:
    DaqCtrlBaseImpl& m_control;
    const PropertyId m_ofCounter0;
};

struct CntrFeaturesImpl : SubObject {
    // The kinds of controls that the counters can serve; the control sets it when it gets its module.
    std::atomic<uint32_t> kinds = 0;

    CounterIndexerImpl capabilities{owner, CFG_FeatureCapabilitiesOfCounter0};
    CounterIndexerImpl ecClockSources{owner, CFG_FeatureEcClkSourceOfCounter0};
    CounterIndexerImpl osClockSources{owner, CFG_FeatureOsClkSourceOfCounter0};
    CounterIndexerImpl osGateSources{owner, CFG_FeatureOsGateSourceOfCounter0};
    CounterIndexerImpl ecSampleClockSources{owner, CFG_FeatureEcSampleClkSourceOfCounter0};
    CounterIndexerImpl piSampleClockSources{owner, CFG_FeaturePiSampleClkSourceOfCounter0};
    CounterIndexerImpl poSampleClockSources{owner, CFG_FeaturePoSampleClkSourceOfCounter0};
    CounterIndexerImpl udSampleClockSources{owner, CFG_FeatureUdSampleClkSourceOfCounter0};
    CounterIndexerImpl poTriggerSources{owner, CFG_FeaturePoTriggerSourcesOfCounter0};

    // Null when the module serves none of the kinds.
    XArray* listFor(uint32_t wantedKinds, PropertyId id) const
    {
        return kinds & wantedKinds ? list(id) : nullptr;
    }
    XCntrIndexer* indexerFor(uint32_t wantedKinds, CounterIndexerImpl& indexer) const
    {
        return kinds & wantedKinds ? &indexer : nullptr;
    }
};

// One counter. Programs know it under the name of what the control uses it for.
struct CntrChannelImpl : SubObject {
    void getPulseWidth(PropertyId high, PropertyId low, PulseWidth& width) const;
    ErrorCode setPulseWidth(PropertyId high, PropertyId low, const PulseWidth& width) const;
};

struct EcChannelImpl : CntrChannelImpl {};  // event counting
struct FmChannelImpl : CntrChannelImpl {};  // frequency measurement
struct OsChannelImpl : CntrChannelImpl {};  // one-shot
struct TmrChannelImpl : CntrChannelImpl {}; // timer pulse
struct PiChannelImpl : CntrChannelImpl {};  // pulse-width measurement
struct PoChannelImpl : CntrChannelImpl {};  // pulse-width modulation
struct UdChannelImpl : CntrChannelImpl {};  // up/down counting
struct AbsChannelImpl : CntrChannelImpl {}; // absolute encoder

#endif

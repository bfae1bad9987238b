#include "cscl/cntr/buffered_cntr_objects.h"

int32_t BfdCntrRecordImpl::get(PropertyId id) const
{
    switch (id) {
    case CFG_RecordSectionLength:
        return sectionLength;
    case CFG_RecordSectionCount:
        return sectionCount;
    default:
        return 1; // cycle
    }
}

ErrorCode BfdCntrRecordImpl::set(PropertyId id, int32_t value)
{
    if (const ErrorCode refusal = owner->checkRules(WhenNotRunning)) {
        return refusal;
    }
    if (id == CFG_RecordCycles) {
        return value == 1 ? Success : WarningPropValueNotSpted;
    }
    (id == CFG_RecordSectionLength ? sectionLength : sectionCount) = value;
    return Success;
}

ErrorCode BfdCntrTriggerImpl::setAction(TriggerAction action)
{
    if (const ErrorCode refusal = owner->checkRules(WhenNotRunning)) {
        return refusal;
    }
    DaqProperty offered(module(), m_ids.actions);
    const std::span<TriggerAction> actions = offered.elements<TriggerAction>();
    if (!std::ranges::count(actions, action)) {
        return actions.empty() ? ErrorPropNotSpted : ErrorPropValueNotSpted;
    }
    m_action = action;
    return Success;
}

ErrorCode BfdCntrTriggerImpl::copyTo(uint32_t counter) const
{
    const SubObject other{owner, counter};
    ErrorCode result = Success;
    const auto copy = [&](PropertyId list, auto value) {
        result = ZelFailed(result) ? result : other.setElement(list, value);
    };
    copy(CFG_TriggerSources, source());
    copy(CFG_TriggerSourcesLevel, level());
    copy(CFG_TriggerSourcesEdge, edge());
    copy(CFG_TriggerSourcesHysteresisIndex, hysteresisIndex());
    return ZelFailed(result) ? result : Success;
}

#include "cscl/cntr/cntr_objects.h"

XArray* CounterIndexerImpl::getItem(int32_t counter)
{
    if (counter < 0 || counter >= MAX_CNTR_CH_COUNT) {
        return nullptr;
    }
    XArray* const list = readList<int32_t>(m_control.module(), PropertyId(m_ofCounter0 + counter));
    if (list->getLength() == 0) {
        list->Dispose();
        return nullptr;
    }
    return list;
}

void CntrChannelImpl::getPulseWidth(PropertyId high, PropertyId low, PulseWidth& width) const
{
    width = {element<double>(high), element<double>(low)};
}

// The low period is written even when it stays the same: a device may take up the pair only then.
ErrorCode CntrChannelImpl::setPulseWidth(PropertyId high, PropertyId low, const PulseWidth& width) const
{
    const ErrorCode highResult = setElement(high, width.HiPeriod);
    const ErrorCode lowResult = setElement(low, width.LoPeriod, EvenIfEqual);
    return highResult ? highResult : lowResult;
}

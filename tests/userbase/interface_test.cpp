// The order of a module interface's operations is binary interface: a plug-in built today must serve a
// library built next year.
#include <gtest/gtest.h>

#include <string.h>

#include "linux/ioctls.h"
#include "user/daq_module.h"

namespace {

// A pointer to a virtual member holds one more than the operation's offset in the table of operations.
template <class Member>
size_t position(Member member)
{
    uintptr_t encoded = 0;
    memcpy(&encoded, &member, sizeof encoded);
    return (encoded - 1) / sizeof(void*);
}

TEST(ModuleInterface, OperationsKeepTheirPositions)
{
    EXPECT_EQ(position(&DaqModule::getIntfType), 0u);
    EXPECT_EQ(position(&DaqModule::PropAccess), 4u);
    EXPECT_EQ(position(&DaqModule::EventClearFlag), 8u);

    EXPECT_EQ(position(&DaqDevModule::Close), 9u);
    EXPECT_EQ(position(&DaqDevModule::GetModule), 12u);
    EXPECT_EQ(position(&DaqDevModule::CalculateAbsoluteTime), 18u);
    EXPECT_EQ(position(&DaqDevModule::UpdateDescription), 20u);

    EXPECT_EQ(position(&DaqAiModule::ReadSamples), 9u);
    EXPECT_EQ(position(&DaqAiModule::BfdAiGetData), 14u);
    EXPECT_EQ(position(&DaqAiModule::BfdAiGetState), 18u);

    EXPECT_EQ(position(&DaqAoModule::WriteSamples), 9u);
    EXPECT_EQ(position(&DaqAoModule::BfdAoScaleData), 15u);
    EXPECT_EQ(position(&DaqAoModule::BfdAoGetState), 19u);

    EXPECT_EQ(position(&DaqDioModule::DiReadPort), 9u);
    EXPECT_EQ(position(&DaqDioModule::DiSnapStart), 15u);
    EXPECT_EQ(position(&DaqDioModule::BfdDoPrepare), 22u);
    EXPECT_EQ(position(&DaqDioModule::WdtExec), 28u);
    EXPECT_EQ(position(&DaqDioModule::BfdDoGetState), 30u);

    EXPECT_EQ(position(&DaqCtModule::CtReset), 9u);
    EXPECT_EQ(position(&DaqCtModule::UdRead), 23u);
    EXPECT_EQ(position(&DaqCtModule::BfdCtPrepare), 29u);
    EXPECT_EQ(position(&DaqCtModule::BfdCtGetState), 37u);
    EXPECT_EQ(position(&DaqCtModule::CCmpMatchedDataGet), 43u);

    EXPECT_EQ(position(&DaqCaliModule::getSolutionList), 9u);
    EXPECT_EQ(position(&DaqCaliModule::section_BatchTerminate), 24u);
    EXPECT_EQ(position(&DaqCaliModule::setLanguageType), 34u);

    EXPECT_EQ(position(&DaqFwModule::getCount), 9u);
    EXPECT_EQ(position(&DaqFwModule::getVersionOnDevice), 13u);
    EXPECT_EQ(position(&DaqFwModule::setLanguageType), 18u);
}

TEST(PublicHeader, FamiliesOfEventsAndRequestsAreNumberedThrough)
{
    EXPECT_EQ(EvtDiInterrupt, EvtDiintChannel000);
    EXPECT_EQ(EvtDiintChannel199, 211);
    EXPECT_EQ(EvtDiintChannel255, 267);
    EXPECT_EQ(EvtDiCosintPort031, 299);
    EXPECT_EQ(EvtDiPmintPort031, 331);
    EXPECT_EQ(EvtReflectWdtOccured, 341);
    EXPECT_EQ(EvtCntCompareTableEnd7, 429);
    EXPECT_EQ(EvtCntrStopped7, 498);
    EXPECT_EQ(CFG_CcpDataCtrlCodeEnabled, 568);
    EXPECT_EQ(Ntype_Neg270To1300C, 0x8042);
    EXPECT_EQ(IOCTL_KLIB_WAIT_EVENT, 0x6B05);
    EXPECT_EQ(IOCTL_DEV_MAKE_SHARED, 0x6113);
}

} // namespace

// What tests rely on when they ask the simulated kernel driver for its whims.
#include <errno.h>
#include <fcntl.h>

#include <gtest/gtest.h>

#include "linux/ioctls.h"
#include "product_id.h"
#include "sim/kernel.h"
#include "sim/machine_lock.h"
#include "sim/modules/analog_input.h"
#include "user/platform.h"
#include "user/zelutil.h"

using sim::Whim;

namespace {

// Nothing late comes while a test holds the machine's lock.
class Whims : public testing::Test {
protected:
    ~Whims() override { zelPlatform.close(m_node); }

    void plugIn(Whim whim)
    {
        m_kernel.whims().choose({whim});
        m_card = &m_kernel.plugIn(ProductRV862);
        open();
    }

    bool open()
    {
        m_node = zelPlatform.open(m_card->path.c_str(), O_RDWR);
        return m_node != -1;
    }
    int request() const
    {
        DEVICE_HWINFO_EX info = {};
        return zelPlatform.ioctl(m_node, IOCTL_DEV_GET_HWINFO, uintptr_t(&info)) == 0 ? 0 : errno;
    }
    void settle()
    {
        m_kernel.whims().settle(sim::Whims::Signals);
        m_kernel.whims().settle(sim::Whims::States);
    }

    sim::Kernel m_kernel;
    sim::Card* m_card = nullptr;
    int m_node = -1;
};

TEST_F(Whims, ShowTheEndOfARunLate)
{
    plugIn(Whim::LateEnds);
    const uint32_t state = m_card->module<sim::AnalogInput>()->model().clocked.state;
    const auto shown = [&] { return m_card->block.get<ControlState>(state); };
    {
        const sim::MachineLock lock;
        m_card->setRunState(state, Running);
        m_card->setRunState(state, Stopped);
        EXPECT_EQ(m_card->runState(state), Stopped);
        EXPECT_EQ(shown(), Running);
    }
    settle();
    EXPECT_EQ(shown(), Stopped);
    {
        const sim::MachineLock lock;
        m_card->setRunState(state, Running);
        m_card->setRunState(state, Stopped);
        m_card->setRunState(state, Running);
    }
    settle();
    EXPECT_EQ(shown(), Running) << "in the next run";
}

TEST_F(Whims, SignalLateOrOnceMore)
{
    for (const Whim whim : {Whim::LateSignals, Whim::RepeatedSignals}) {
        plugIn(whim);
        HANDLE event = CreateEvent(nullptr, 0, 0, nullptr);
        const uint32_t block[] = {EvtPropertyChanged, 0, uint32_t(uintptr_t(event)), 0};
        EXPECT_EQ(zelPlatform.ioctl(m_node, IOCTL_DEV_REGISTER_EVENT, uintptr_t(block)), 0);
        const auto isHeard = [&] { return WaitForMultipleObjects(1, &event, 0, 0) == WAIT_OBJECT_0; };
        {
            const sim::MachineLock lock;
            m_card->signal(EvtPropertyChanged);
            EXPECT_EQ(isHeard(), whim == Whim::RepeatedSignals);
        }
        settle();
        EXPECT_TRUE(isHeard());
        CloseHandle(event);
        zelPlatform.close(m_node);
    }
}

TEST_F(Whims, LeaveSettingsAtZero)
{
    plugIn(Whim::NoPresets);
    const sim::ClockedInputModel& model = m_card->module<sim::AnalogInput>()->model().clocked;
    EXPECT_EQ(m_card->block.get<double>(model.parameters + uint32_t(model.layout.rate)), 0);
}

TEST_F(Whims, KeepAModuleThatComesBackWaiting)
{
    for (const Whim whim : {Whim::LateNodes, Whim::LateService}) {
        plugIn(whim);
        m_card->unplug();
        m_card->replug();
        settle(); // nobody has asked yet
        zelPlatform.close(m_node);
        {
            const sim::MachineLock lock;
            EXPECT_EQ(open(), whim == Whim::LateService);
            EXPECT_NE(request(), 0);
        }
        settle();
        EXPECT_TRUE(m_node != -1 || open());
        EXPECT_EQ(request(), 0);
        zelPlatform.close(m_node);
    }
}

TEST_F(Whims, InterruptSomeRequests)
{
    plugIn(Whim::Interruptions);
    int interrupted = 0;
    for (int i = 0; i < 1000; i++) {
        interrupted += request() == EINTR;
    }
    EXPECT_GT(interrupted, 50);
    EXPECT_LT(interrupted, 500);
}

} // namespace

// A simulated remote module, the programs that use it, and what may disturb them. An engine derives from it,
// so that the programs' controls go first.
#ifndef REMOTE_BENCH_H
#define REMOTE_BENCH_H

#include "tests/ethercat/remote.h"
#include "tests/random/bench.h"

class RemoteBench {
public:
    RemoteBench(const RemoteBench&) = delete;
    RemoteBench& operator=(const RemoteBench&) = delete;

protected:
    RemoteBench(const sim::ethercat::Product& product, RandomRun& run)
        : m_run(run)
        , m_module(m_kernel.hangOnBus(product.id))
    {
    }
    ~RemoteBench() { ECAT_Close(nullptr); } // each run starts without a connection

    // Three programs with the same kind of control. The last one only reads.
    struct Programs {
        Programs(ControlKindBit kind, const Slave& module)
            : controls{{kind, module}, {kind, module}, {kind, module, ModeRead}}
        {
        }
        DaqCtrlBaseImpl* any(RandomRun& run) const { return controls[run.number(0, 2)]; }
        DaqCtrlBaseImpl* writer(RandomRun& run) const { return controls[run.number(0, 1)]; }

        const Control controls[3];
    };

    // Now and then the master refuses one of the requests behind a call, or hears the module's answer too
    // late.
    void insist(const std::function<ErrorCode()>& call)
    {
        constexpr int32_t kMostRequests = 20;
        EXPECT_EQ(m_run.chance(20) ? repeatIfRefused(m_run, call, kMostRequests, m_run.chance(50)) : call(),
                  Success);
    }

    // Another process changes what the module has, or a spare part does, while the module is away. The guide
    // asks for a refresh then.
    void changeElsewhere(const Programs& programs, const std::function<void()>& change)
    {
        const bool isAway = m_run.chance(50);
        m_run.note(isAway ? "(away)" : "");
        m_module.setStatus(isAway ? SLAVE_WORKING_STATUS_REMOVED : SLAVE_WORKING_STATUS_RUNNING);
        change();
        m_module.setStatus(SLAVE_WORKING_STATUS_RUNNING);
        EXPECT_EQ(TDeviceCtrl_Refresh(TDaqCtrlBase_getDevice(programs.any(m_run))), Success);
    }

    RandomRun& m_run;
    sim::Kernel m_kernel;
    Slave& m_module;
};

// All products whose simulation is of this kind.
template <class Kind>
std::vector<sim::ethercat::Product> remoteProducts()
{
    std::vector<sim::ethercat::Product> found;
    const sim::Clock clock;
    for (const sim::ethercat::Product& product : sim::ethercat::products()) {
        if (dynamic_cast<Kind*>(product.make({1, 0, product, clock}).get())) {
            found.push_back(product);
        }
    }
    return found;
}

inline std::string nameOf(const testing::TestParamInfo<sim::ethercat::Product>& test)
{
    std::string name = test.param.name;
    std::erase_if(name, [](char each) { return !isalnum(each); });
    return name + "_" + std::to_string(test.index);
}

#endif

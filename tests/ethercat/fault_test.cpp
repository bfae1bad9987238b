// Whatever request to the master fails: no operation takes it for a success, and nothing stays behind.
#include "kvx_functions.h"
#include "tests/ethercat/remote.h"
#include "tests/support/machine_fault.h"

namespace {

using RemoteFaults = Remote;
using Operation = std::function<ErrorCode(const OpenSlave&)>;

// One of each type.
std::vector<const sim::ethercat::Product*> moduleTypes()
{
    std::vector<const sim::ethercat::Product*> types = {&sim::ethercat::kOlder362, &sim::ethercat::kOlder373};
    for (const sim::ethercat::Product& product : sim::ethercat::products()) {
        const std::string_view name = product.name;
        if (name.starts_with("Lumo") && !name.ends_with("SO")) {
            types.push_back(&product);
        }
    }
    return types;
}

template <class Module, class... Parameters, class... Arguments>
Operation call(ErrorCode (Module::*operation)(Parameters...), Arguments... arguments)
{
    return [=](const OpenSlave& device) {
        Module* const module = device.module<Module>();
        return module ? (module->*operation)(arguments...) : ErrorFuncNotSpted;
    };
}

// Reads a property, or writes a value into all its elements.
template <class Element = uint32_t>
Operation access(ModuleType type, PropertyId id, std::optional<Element> value = {})
{
    return [=](const OpenSlave& device) {
        DaqModule* module = nullptr;
        std::vector<Element> elements(8, value.value_or(0));
        uint32_t size = uint32_t(elements.size() * sizeof(Element));
        const ErrorCode found = device->GetModule(type, 0, module);
        return found ? found : module->PropAccess(id, size, elements.data(), value ? 0u : OpGet);
    };
}

std::vector<Operation> operations()
{
    static uint8_t ports[2];
    static uint32_t counts[2];
    static double values[4];
    std::vector<Operation> all = {
        [](const OpenSlave& device) { return device->Refresh(); },
        call(&DaqDioModule::DiReadPort, 0u, 1u, +ports),
        call(&DaqDioModule::DoReadPort, 0u, 1u, +ports),
        call(&DaqDioModule::DoWritePort, 0u, 1u, +ports),
        call(&DaqDioModule::DoWriteBit, 0u, 1u, uint8_t(1)),
        call(&DaqDioModule::WdtExec, DaqDioModule::WdtStart),
        call(&DaqAiModule::ReadSamples, 0u, 3u, nullptr, +values),
        call(&DaqAoModule::WriteSamples, 0u, 3u, nullptr, +values),
        call(&DaqCtModule::FmRead, 0u, 2u, +values),
        call(&DaqCtModule::UdRead, 0u, 2u, +counts),
        call(&DaqCtModule::AbsCtRead, 0u, 1u, +counts),
        access<double>(DaqDio, CFG_NoiseFilterOverallBlockTime, 1),
        access<double>(DaqDio, CFG_DoReflectWdtFeedInterval, 1),
        access<uint8_t>(DaqDio, CFG_NoiseFilterEnabledChannels, 1),
        access<uint8_t>(DaqDio, CFG_DoReflectWdtLockValue, 1),
        access<uint8_t>(DaqDio, CFG_DeviceWdtDoEnabled, 1),
        access<double>(DaqAi, CFG_SaiAutoConvertClockRate, 10),
        access(DaqAi, CFG_SaiAutoConvertClockRate),
        access<double>(DaqCounter, CFG_NoiseFilterOverallBlockTime, 0.01),
        access<uint8_t>(DaqCounter, CFG_NoiseFilterEnabledChannels, 1),
        access(DaqCounter, CFG_AbsLatchedValueofCounters),
    };
    const std::tuple<ModuleType, PropertyId, uint32_t> settings[] = {
        {DaqAi, CFG_VrgTypeOfChannels, V_Neg10To10},
        {DaqAi, CFG_BurnDetectedReturnTypeOfChannels, UpLimit},
        {DaqAo, CFG_VrgTypeOfChannels, V_0To5},
        {DaqCounter, CFG_UdCountingTypeOfCounters, PulseDirection},
        {DaqCounter, CFG_UdCountValueResetTimesByIndexs, 1},
        {DaqCounter, CFG_AbsCodingTypeOfCounters, GrayCode},
        {DaqCounter, CFG_AbsBaudrateOfCounters, Baudrate500KHz},
        {DaqCounter, CFG_AbsLatchSignalEdgeOfCounters, RisingEdge},
        {DaqCounter, CFG_AbsOutSignalsOfCounters, NegativePulse},
        {DaqCounter, CFG_AbsCompareValue1OfCounters, 5},
        {DaqCounter, CFG_AbsCompare0EnableOfCounters, 1},
    };
    for (const auto& [type, id, value] : settings) {
        all.push_back(access(type, id));
        all.push_back(access<uint32_t>(type, id, value));
    }
    return all;
}

void forEachType(sim::Kernel& kernel, const std::function<void(const Slave&)>& check)
{
    int32_t number = 0;
    for (const sim::ethercat::Product* product : moduleTypes()) {
        SCOPED_TRACE(product->name);
        Slave& slave = kernel.master().add(*product);
        const DEVICE_HWINFO identity = slave.identity();
        ASSERT_EQ(KvxDeviceStartupExtECAT("/dev/daq254", &identity), Success);
        slave.number = number++;
        check(slave);
    }
}

TEST_F(RemoteFaults, ADeviceOpensOrSaysWhyNot)
{
    forEachType(m_kernel, [](const Slave& slave) {
        ECAT_Close(nullptr);
        MachineFault::sweep([&](MachineFault& fault) {
            fault.arm();
            {
                const OpenSlave device(slave);
                fault.disarm();
                const bool noMaster = fault.failed() == MachineFault::Exists ||
                                      fault.failed() == MachineFault::Open ||
                                      fault.request() == IOCTL_VXECAT_GET_SLAVE_INFO;
                const bool noVersion = slave.product.id == ProductLumo341 && device.result == ErrorUndefined;
                EXPECT_TRUE(noVersion || device.result == (noMaster ? ErrorHandleNotValid : Success))
                    << fault.description();
            }
            EXPECT_EQ(slave.users(), 0) << fault.description();
            ECAT_Close(nullptr);
        });
    });
}

TEST_F(RemoteFaults, EveryOperationTellsOfAFailedRequest)
{
    const std::vector<Operation> all = operations();
    std::set<size_t> failedOnce;
    forEachType(m_kernel, [&](const Slave& slave) {
        MachineFault::sweep([&](MachineFault& fault) {
            const OpenSlave device(slave);
            fault.arm();
            for (size_t i = 0; i < all.size() && fault.failed() == MachineFault::None; i++) {
                const ErrorCode result = all[i](device);
                if (fault.failed() != MachineFault::None) {
                    EXPECT_TRUE(ZelFailed(result)) << "operation " << i << ", " << fault.description();
                    EXPECT_EQ(all[i](device), Success) << "operation " << i << " again";
                    failedOnce.insert(i);
                }
            }
            fault.disarm();
        });
    });
    EXPECT_EQ(failedOnce.size(), all.size());
}

// A lost poll of the handshake is made up for by the next one.
TEST_F(RemoteFaults, ACounterStartTellsOfAFailedWrite)
{
    const OpenSlave device(hang(ProductLumo312));
    MachineFault::sweep([&](MachineFault& fault) {
        fault.arm();
        const ErrorCode result = device.module<DaqCtModule>()->UdStart(0, 2, 0);
        EXPECT_EQ(result, fault.request() == IOCTL_VXECAT_SET_OUTPUT_PROCESS_DATA ? ErrorUndefined : Success);
    });
}

} // namespace

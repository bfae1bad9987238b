// Each function on a handle reaches the operation that it is for, and refuses handles of other kinds.
#include <functional>

#include "kvx_functions.h"
#include "tests/support/mock_modules.h"
#include "xdev/xdev_handles.h"

using testing::_;
using testing::Eq;
using testing::NiceMock;
using testing::Return;

namespace {

using Call = ErrorCode (*)(void* handle);

struct Case {
    const char* call;
    std::function<void()> expect;
    Call run;
};

constexpr ErrorCode kAnswer = ErrorUndefined; // that no function gives by itself

// An operation of a mock, and the call that has to reach it.
#define REACHES(mock, operation, call)                                                                       \
    Case                                                                                                     \
    {                                                                                                        \
#call,                                                                                               \
            [&] { EXPECT_CALL(mock, operation).WillOnce(Return(kAnswer)); },                                 \
                                                                          [](void* handle) { return call; }  \
    }

uint8_t bytes[8];
uint32_t words[8];
double reals[8];
void* buffer;
uint8_t* snapshot;
uint32_t* counts;

class Operations : public testing::Test {
protected:
    Operations()
    {
        for (DaqModule* module : {static_cast<DaqModule*>(&m_device), static_cast<DaqModule*>(&m_ai),
                                  static_cast<DaqModule*>(&m_ao), static_cast<DaqModule*>(&m_dio),
                                  static_cast<DaqModule*>(&m_counter)}) {
            XDevHandles::Add(m_device, *module);
        }
    }
    ~Operations() override { XDevHandles::Remove(m_device); }

    template <class Mock>
    void check(Mock& module, DaqModule& other, const std::vector<Case>& cases)
    {
        for (const Case& each : cases) {
            SCOPED_TRACE(each.call);
            EXPECT_EQ(each.run(nullptr), ErrorHandleNotValid);
            EXPECT_EQ(each.run(words), ErrorHandleNotValid);
            EXPECT_EQ(each.run(&other), ErrorHandleNotValid);
            each.expect();
            EXPECT_EQ(each.run(&module), kAnswer);
            testing::Mock::VerifyAndClearExpectations(&module);
        }
    }

    NiceMock<MockDevice> m_device;
    NiceMock<MockAi> m_ai;
    NiceMock<MockAo> m_ao;
    NiceMock<MockDio> m_dio;
    NiceMock<MockCounter> m_counter;
};

TEST_F(Operations, OfAnalogModules)
{
    check(
        m_ai, m_ao,
        {
            REACHES(m_ai, ReadSamples(1, 2, nullptr, reals), KvxAiReadSamples(handle, 1, 2, nullptr, reals)),
            REACHES(m_ai, BfdAiPrepare(Eq(5u), _), KvxBufferedAiPrepare(handle, 5, &buffer)),
            REACHES(m_ai, BfdAiStart(), KvxBufferedAiRun(handle)),
            REACHES(m_ai, BfdAiStop(), KvxBufferedAiStop(handle)),
            REACHES(m_ai, BfdAiRelease(), KvxBufferedAiRelease(handle)),
            REACHES(m_ai, BfdAiGetData(Eq(5u), nullptr, reals, nullptr, nullptr, nullptr),
                    KvxBufferedAiScaleData(handle, words, reals, 5, nullptr)),
        });
    check(m_ao, m_dio,
          {
              REACHES(m_ao, WriteSamples(1, 2, words, nullptr),
                      KvxAoWriteSamples(handle, 1, 2, words, nullptr)),
              REACHES(m_ao, BfdAoPrepare(5, _), KvxBufferedAoPrepare(handle, 5, &buffer)),
              REACHES(m_ao, BfdAoRunOnce(true), KvxBufferedAoRunOnce(handle, 2)),
              REACHES(m_ao, BfdAoRun(), KvxBufferedAoRun(handle)),
              REACHES(m_ao, BfdAoStop(1), KvxBufferedAoStop(handle, 1)),
              REACHES(m_ao, BfdAoRelease(), KvxBufferedAoRelease(handle)),
              REACHES(m_ao, BfdAoScaleData(reals, bytes, 5, words),
                      KvxBufferedAoScaleData(handle, reals, bytes, 5, words)),
          });
}

TEST_F(Operations, OfDigitalModules)
{
    check(m_dio, m_counter,
          {
              REACHES(m_dio, DiReadPort(1, 2, bytes), KvxDiReadPorts(handle, 1, 2, bytes)),
              REACHES(m_dio, DoWritePort(1, 2, bytes), KvxDoWritePorts(handle, 1, 2, bytes)),
              REACHES(m_dio, DoReadPort(1, 2, bytes), KvxDoReadBackPorts(handle, 1, 2, bytes)),
              REACHES(m_dio, DiReadPort(3, 1, _), KvxDiReadBit(handle, 3, 7, bytes)),
              REACHES(m_dio, DoWritePort(3, 1, _), KvxDoWriteBit(handle, 3, 7, 1)),
              REACHES(m_dio, DoReadPort(3, 1, _), KvxDoReadBackBit(handle, 3, 7, bytes)),
              REACHES(m_dio, DiSnapStart(EvtDiInterrupt, 1, 2, &snapshot),
                      KvxDiSnapStart(handle, EvtDiInterrupt, 1, 2, &snapshot)),
              REACHES(m_dio, DiSnapStop(EvtDiInterrupt), KvxDiSnapStop(handle, EvtDiInterrupt)),
              REACHES(m_dio, WdtExec(DaqDioModule::WdtStart), KvxDoReflectWdtLockStart(handle)),
              REACHES(m_dio, WdtExec(DaqDioModule::WdtFeed), KvxDoReflectWdtFeed(handle)),
              REACHES(m_dio, WdtExec(DaqDioModule::WdtStop), KvxDoReflectWdtLockStop(handle)),
          });
}

TEST_F(Operations, OfCounters)
{
    check(
        m_counter, m_device,
        {
            REACHES(m_counter, CtReset(1, 2), KvxCounterReset(handle, 1, 2)),
            REACHES(m_counter, CtStart(1, 2), KvxCounterStart(handle, 1, 2)),
            REACHES(m_counter, CtRead(1, 2, nullptr, words), KvxCounterRead(handle, 1, 2, nullptr, words)),
            REACHES(m_counter, EcStart(1, 2), KvxEventCountStart(handle, 1, 2)),
            REACHES(m_counter, EcRead(1, 2, words), KvxEventCountRead(handle, 1, 2, words)),
            REACHES(m_counter, OsStart(1, 2), KvxOneShotStart(handle, 1, 2)),
            REACHES(m_counter, TmrStart(1, 2), KvxTimerPulseStart(handle, 1, 2)),
            REACHES(m_counter, FmStart(1, 2), KvxFrequencyMeasureStart(handle, 1, 2)),
            REACHES(m_counter, FmRead(1, 2, reals), KvxFrequencyMeasureRead(handle, 1, 2, reals)),
            REACHES(m_counter, PiStart(1, 2), KvxPwmInStart(handle, 1, 2)),
            REACHES(m_counter, PiRead(1, 2, reals, reals + 4), KvxPwmInRead(handle, 1, 2, reals, reals + 4)),
            REACHES(m_counter, PoStart(1, 2), KvxPwmOutStart(handle, 1, 2)),
            REACHES(m_counter, UdStart(1, 2, 3), KvxUpDownCountStart(handle, 1, 2, 3)),
            REACHES(m_counter, UdResetValue(1, 2), KvxUpDownCountValueReset(handle, 1, 2)),
            REACHES(m_counter, UdRead(1, 2, words), KvxUpDownCountRead(handle, 1, 2, words)),
            REACHES(m_counter, CtSnapStart(EvtUdIndex0, 1, 2, &counts, nullptr),
                    KvxCounterSnapStart(handle, EvtUdIndex0, 1, 2, &counts, nullptr)),
            REACHES(m_counter, CtSnapStop(EvtUdIndex0), KvxCounterSnapStop(handle, EvtUdIndex0)),
            REACHES(m_counter, CCmpSetTable(1, 2, words), KvxCounterCompareSetTable(handle, 1, 2, words)),
            REACHES(m_counter, CCmpAppendTable(1, 2, words),
                    KvxCounterCompareAppendTable(handle, 1, 2, words)),
            REACHES(m_counter, CCmpSetInterval(1, 2, 3, 4), KvxCounterCompareSetInterval(handle, 1, 2, 3, 4)),
            REACHES(m_counter, CCmpAppendInterval(1, 2, 3, 4),
                    KvxCounterCompareAppendInterval(handle, 1, 2, 3, 4)),
            REACHES(m_counter, CCmpClear(1), KvxCounterCompareClear(handle, 1)),
        });
}

TEST_F(Operations, WantTheirBuffers)
{
    const struct {
        DaqModule& module;
        Call run;
    } calls[] = {
        {m_ai, [](void* handle) { return KvxAiReadSamples(handle, 0, 1, nullptr, nullptr); }},
        {m_ai, [](void* handle) { return KvxBufferedAiPrepare(handle, 1, nullptr); }},
        {m_ai, [](void* handle) { return KvxAiGetScaleTable(handle, 0, nullptr, nullptr); }},
        {m_ao, [](void* handle) { return KvxBufferedAoScaleData(handle, reals, nullptr, 1, nullptr); }},
        {m_dio, [](void* handle) { return KvxDiReadBit(handle, 0, 0, nullptr); }},
        {m_dio, [](void* handle) { return KvxBufferedDiPrepare(handle, 1, nullptr); }},
        {m_counter, [](void* handle) { return KvxCounterRead(handle, 0, 1, nullptr, nullptr); }},
        {m_counter, [](void* handle) { return KvxUpDownCountRead(handle, 0, 1, nullptr); }},
        {m_counter, [](void* handle) { return KvxPwmInRead(handle, 0, 1, reals, nullptr); }},
        {m_device, [](void* handle) { return KvxDeviceGetModuleHandle(handle, DaqAi, 0, nullptr); }},
        {m_device, [](void* handle) { return KvxEventGetHandle(handle, EvtPropertyChanged, nullptr); }},
    };
    for (const auto& call : calls) {
        EXPECT_EQ(call.run(&call.module), ErrorBufferIsNull) << &call - calls;
    }
}

TEST_F(Operations, ReachRegistersWithinTheirWindow)
{
    const auto read = [&](uint32_t address, uint32_t length) {
        return KvxDeviceReadPorts(&m_device, address, length, bytes);
    };
    EXPECT_EQ(read(0xE000, 1), ErrorFuncNotSpted);

    m_device.set<uint32_t>(CFG_DeviceBaseAddresses, 0xE000);
    EXPECT_CALL(m_device, ReadRegister(0, 0xFC, 4, bytes));
    EXPECT_EQ(read(0xE0FC, 4), Success);
    EXPECT_EQ(read(0xE0FC, 5), ErrorParamOutOfRange);
    EXPECT_EQ(read(0xE100, 1), ErrorParamOutOfRange);
    EXPECT_EQ(read(0xDFFF, 1), ErrorParamOutOfRange);

    m_device.set<uint64_t>(CFG_DeviceBaseAddresses, 0xFE000000, 0xFE800000);
    EXPECT_CALL(m_device, WriteRegister(1, 0xFFF, 1, bytes));
    EXPECT_EQ(KvxDeviceWritePorts(&m_device, 0xFE800FFF, 1, bytes), Success);
    EXPECT_EQ(read(0xFE800FFF, 2), ErrorParamOutOfRange);
    EXPECT_EQ(read(0xFE800FFF, 0xFFFFFFFF), ErrorParamOutOfRange);
}

TEST_F(Operations, PassOnWhetherToNotifyAndToUpdate)
{
    int32_t value = 7;
    m_ai.set(CFG_ScanChannelCount, 1);
    const auto flagsOf = [&](uint32_t notify) {
        EXPECT_EQ(KvxPropertyWrite(&m_ai, CFG_ScanChannelCount, sizeof value, &value, notify), Success);
        return m_ai.writes().back().flags;
    };
    EXPECT_EQ(flagsOf(0), 0u);
    EXPECT_EQ(flagsOf(0x1), 0x4u);
    EXPECT_EQ(flagsOf(0x100), 0x100u);
    EXPECT_EQ(flagsOf(0x101), 0x104u);
    EXPECT_EQ(KvxPropertyWrite(&m_ai, CFG_ScanChannelCount, 0, &value, 0), ErrorBufferTooSmall);
    EXPECT_EQ(KvxPropertyWriteToRegistry(&m_ai, CFG_ScanChannelCount, 4, nullptr), ErrorBufferIsNull);
}

} // namespace

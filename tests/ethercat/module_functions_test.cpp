// The C functions for inputs, outputs and settings, where they do more than the plug-in shows of them.
#include "tests/ethercat/remote.h"

namespace {

using namespace sim::ethercat;

class ModuleFunctions : public Remote {
protected:
    template <class Kind = Slave>
    Kind& connect(const auto& product)
    {
        Slave& slave = m_master.add(product);
        EXPECT_EQ(LUMO300ECAT_Open(&m_handle, 0), ERR_SUCCESS);
        m_slave = slave.id;
        m_master.takeRequests();
        return slave.as<Kind>();
    }

    // On the slave that was connected last.
    template <class... Parameters>
    int32_t call(int32_t (*function)(void*, uint32_t, Parameters...),
                 std::type_identity_t<Parameters>... arguments)
    {
        return function(m_handle, m_slave, arguments...);
    }

    void* m_handle = nullptr;
    uint32_t m_slave = 0;
    uint32_t m_high = 9;
    uint32_t m_low = 9;
};

TEST_F(ModuleFunctions, ServeTheProductsThatHaveThem)
{
    connect(ProductLumo362);
    m_slave = 99; // every request fails
    uint16_t words[6];
    int32_t integers[6];
    uint32_t values[2];
    float floats[3];
    double time = 0;
    uint8_t byte;
    bool on;
    // The products by their last two digits.
    const std::pair<std::function<int32_t(uint32_t)>, const char*> functions[] = {
        {[&](uint32_t id) { return call(ECAT_DIO_GetValues, id, &m_high, &m_low); },
         "01 02 03 0A 0B 0C 0D 11 12 13 1A 1B 1C 1D 24 "},
        {[&](uint32_t id) { return call(ECAT_DO_SetValue, id, 0, 1); }, "02 03 0C 0D 12 13 1C 1D 24 "},
        {[&](uint32_t id) { return call(ECAT_DI_GetFilterValue, id, 0, &time); }, "24 "},
        {[&](uint32_t id) { return call(ECAT_DO_SetSafeValue, id, 0, 1); }, "24 "},
        {[&](uint32_t id) { return call(ECAT_DOAO_GetReflectTimeInterval, id, words); }, "17 24 "},
        {[&](uint32_t id) { return call(ECAT_AIO_GetValues, id, words); },
         "04 05 06 07 0E 0F 14 15 16 17 1E 1F 21 "},
        {[&](uint32_t id) { return call(ECAT_AIO_SetRange, id, 0, 0); },
         "04 05 06 07 0E 0F 14 15 16 17 1E 1F 21 "},
        {[&](uint32_t id) { return call(ECAT_AIO_GetRange, id, 0, words); },
         "04 05 06 07 0A 0E 0F 14 15 16 17 1A 1E 1F 21 "},
        {[&](uint32_t id) { return call(ECAT_AIO_GetScaleValues, id, floats); }, "09 0A 19 1A "},
        {[&](uint32_t id) { return call(ECAT_AIO_GetScaleAndRawValues, id, integers, words); },
         "04 06 14 16 "},
        {[&](uint32_t id) { return call(ECAT_AO_SetValue, id, 0, 0); }, "07 17 "},
        {[&](uint32_t id) { return call(ECAT_AI_SetSamplingRate, id, 10); },
         "04 05 06 0E 0F 14 15 16 1E 1F "},
        {[&](uint32_t id) { return call(ECAT_AI_GetBurnOutStatus, id, values); }, "04 06 0E 14 16 1E "},
        {[&](uint32_t id) { return call(ECAT_AI_SetBurnoutFunEnable, id, 0, 2); }, "04 06 0E 14 16 1E "},
        {[&](uint32_t id) { return call(ECAT_CTR_GetCounterValues, id, values); }, "08 18 "},
        {[&](uint32_t id) { return call(ECAT_CTR_ResetCounter, id, 0); }, "08 18 "},
        {[&](uint32_t id) { return call(ECAT_CTR_GetFilterSetting, id, 0, &on, &time); }, "08 18 23 "},
        {[&](uint32_t id) { return call(ECAT_GetEncoderFirmware, id, &byte); }, "18 "},
    };
    for (const auto& [function, products] : functions) {
        std::ostringstream served;
        for (uint32_t product = 0x900; product <= 0x925; product++) {
            if (function(product) != ErrorFuncNotSpted) {
                served << std::hex << std::uppercase << product / 16 % 16 << product % 16 << ' ';
            }
        }
        EXPECT_EQ(served.str(), products);
    }
}

TEST_F(ModuleFunctions, ChooseTheImageByTheSlavesProductCode)
{
    connect<DigitalLines>(kOlder362).setInputs(0xA5);
    EXPECT_EQ(call(ECAT_DIO_GetValues, ProductBrix362, &m_high, &m_low), ERR_SUCCESS);
    EXPECT_EQ(std::pair(m_high, m_low), std::pair(0u, 0xA5u));
    EXPECT_EQ(call(LUMO362_DIO_GetValues, &m_high, &m_low), ERR_LENGTH_INVALID);
    EXPECT_EQ(call(ECAT_DIO_GetValues, ProductLumo391, &m_high, &m_low), ErrorFuncNotSpted);

    const DigitalLines& older = connect<DigitalLines>(kOlder373);
    EXPECT_EQ(call(ECAT_DO_SetValues, ProductLumo373, 0, 0x181), ERR_SUCCESS);
    EXPECT_EQ(call(ECAT_DO_SetValue, ProductLumo373, 2, 3), ERR_SUCCESS);
    EXPECT_EQ(older.outputs(), 0x85u);
    EXPECT_EQ(call(LUMO373V1_DIO_GetValues, &m_high, &m_low), ERR_SUCCESS);
    EXPECT_EQ(m_low, 0x85u);

    const DigitalLines& newer = connect<DigitalLines>(ProductLumo373);
    EXPECT_EQ(call(LUMO373_DO_SetValues, 0, 0x85), ERR_SUCCESS);
    EXPECT_EQ(call(LUMO373_DO_SetValue, 2, 3), ERR_SUCCESS);
    EXPECT_EQ(newer.outputs(), 0x81u);

    m_slave = 99;
    EXPECT_EQ(call(ECAT_DIO_GetValues, ProductLumo362, &m_high, &m_low), ErrorDeviceNotExist);
}

TEST_F(ModuleFunctions, RefuseChannelsAndValuesWithoutARequest)
{
    connect(ProductLumo334);
    uint16_t word = 7;
    EXPECT_EQ(call(LUMO334_AIO_SetRange, 6, 0x141), ERR_CHANNEL_INVALID);
    EXPECT_EQ(call(LUMO334_AIO_SetRange, 5, 0x141), ERR_PROPERTY_PARAMETER_INVALID);
    EXPECT_EQ(call(LUMO334H_AIO_GetRange, 4, &word), ERR_CHANNEL_INVALID);
    EXPECT_EQ(call(LUMO334_AIO_GetValues, nullptr), ERR_FUNC_PARAMETER_INVALID);
    EXPECT_EQ(call(LUMO356_AO_SetValue, 4, 0), ERR_CHANNEL_INVALID);
    EXPECT_EQ(call(LUMO385_DO_SetValue, 16, 1), ERR_CHANNEL_INVALID);
    EXPECT_EQ(call(LUMO391_DI_SetFilterEnabled, 2, 1), ERR_CHANNEL_INVALID);
    EXPECT_EQ(call(LUMO391_DO_SetEnSafeState, 3, 2), ERR_PROPERTY_PARAMETER_INVALID);
    EXPECT_EQ(call(LUMO322_AIO_SetBurnoutValue, 3, 2), ERR_PROPERTY_PARAMETER_INVALID);
    EXPECT_EQ(call(ECAT_AI_SetBurnoutFunEnable, ProductBrix322, 0, 2), WarningPropValueOutOfRange);
    EXPECT_EQ(call(LUMO312_CTR_SetMode, 1, Mode_TwoPulse), ERR_PROPERTY_PARAMETER_INVALID);
    EXPECT_EQ(call(LUMO312_CTR_SetZLatchStatus, 2, 1), ERR_CHANNEL_INVALID);
    EXPECT_EQ(call(LUMO327_CTR_SetAbsBaudrate, 0, 1, Baudrate500KHz), ErrorFuncNotSpted);
    for (const auto& [channel, range] : {std::pair(3, 7), {1, 0xA001}, {2, 0xA002}}) {
        EXPECT_EQ(call(ECAT_AIO_GetRange, ProductLumo317, uint16_t(channel), &word), ERR_SUCCESS);
        EXPECT_EQ(word, range);
    }
    EXPECT_EQ(m_master.takeRequests(), Requests());
}

TEST_F(ModuleFunctions, LeaveTheirOutputsAfterAFailureExceptMasks)
{
    Slave& slave = connect(ProductLumo322);
    uint16_t word = 7;
    slave.misreportLengths(-1);
    EXPECT_EQ(call(LUMO322_AIO_GetRange, 0, &word), ERR_LENGTH_INVALID);
    EXPECT_EQ(call(LUMO322_AIO_GetBurnOutStatus, &m_low), ERR_LENGTH_INVALID);
    EXPECT_EQ(m_low, 9u);
    slave.setStatus(SLAVE_WORKING_STATUS_STOP);
    EXPECT_EQ(call(LUMO322_AIO_GetRange, 0, &word), ERR_INTERNAL_FAILED);
    EXPECT_EQ(word, 7);
    EXPECT_EQ(call(LUMO322_AIO_GetBurnOutStatus, &m_low), ERR_INTERNAL_FAILED);
    EXPECT_EQ(m_low, 0u);
    EXPECT_EQ(call(LUMO327_CTR_GetAbsBaudrate, 0, 0, &m_low), ERR_INTERNAL_FAILED);
    EXPECT_EQ(m_low, 2'000'000u);
}

TEST_F(ModuleFunctions, RoundRatesDown)
{
    Slave& slave = connect(ProductLumo322);
    for (const auto& [rate, result, used] :
         {std::tuple(5u, 7, 10u), {399, 0, 10}, {400, 0, 400}, {1000, 7, 400}}) {
        EXPECT_EQ(call(LUMO322_AIO_SetSamplingRate, rate), result) << rate;
        EXPECT_EQ(slave.entry(kModuleObject, 17), used == 400);
        EXPECT_EQ(call(LUMO322_AIO_GetSamplingRate, &m_low), ERR_SUCCESS);
        EXPECT_EQ(m_low, used);
    }
    slave.setEntry(kModuleObject, 17, 9);
    call(LUMO322_AIO_GetSamplingRate, &m_low);
    EXPECT_EQ(m_low, 400u);
}

TEST_F(ModuleFunctions, RoundInputFiltersDown)
{
    Slave& slave = connect(ProductLumo391);
    double used = 0;
    for (const auto& [time, code] :
         {std::pair(0.05, 0u), {0.2, 1}, {0.3, 1}, {3276.7, 14}, {3276.8, 15}, {5000, 15}}) {
        EXPECT_EQ(call(LUMO391_DI_SetFilterTimeValue, 1, time), ERR_SUCCESS);
        EXPECT_EQ(slave.entry(kModuleObject, 22), code) << time;
        EXPECT_EQ(call(LUMO391_DI_GetFilterTimeValue, 0, &used), ERR_SUCCESS);
        EXPECT_DOUBLE_EQ(used, 0.1 * (1 << code));
    }
    slave.setEntry(kModuleObject, 22, 16);
    call(LUMO391_DI_GetFilterTimeValue, 0, &used);
    EXPECT_EQ(used, 0.1);
}

TEST_F(ModuleFunctions, RoundCounterFiltersDown)
{
    const struct {
        bool on;
        double time;
        uint32_t code;
        double handedBack, read;
    } cases[] = {
        {true, 0, 1, 0.0003, 0.0003},     {true, 0.001, 2, 0.001, 0.0006}, {true, 0.0036, 5, 0.0036, 0.0036},
        {true, 0.05, 12, 0.0384, 0.0384}, {false, 0.01, 0, 0.01, 0.0003},
    };
    const Slave& slave = connect(ProductLumo312);
    for (const auto& each : cases) {
        double time = each.time;
        bool on = !each.on;
        EXPECT_EQ(call(LUMO312_CTR_SetNosFilterSetting, 1, each.on, &time), ERR_SUCCESS);
        EXPECT_EQ(std::pair(slave.entry(channelObject(1), 8), time), std::pair(each.code, each.handedBack));
        EXPECT_EQ(call(LUMO312_CTR_GetNosFilterSetting, 1, &on, &time), ERR_SUCCESS);
        EXPECT_EQ(std::pair(on, time), std::pair(each.on, each.read));
    }
}

TEST_F(ModuleFunctions, ReplaceWhatTheEncoderDoesNotKnow)
{
    const Slave& slave = connect(ProductLumo327);
    const std::tuple<double, uint32_t, ErrorCode> filters[] = {
        {0.0001, 1, WarningPropValueOutOfRange},
        {0.0383, 11, Success},
        {0.0384, 12, WarningPropValueOutOfRange},
        {-1, 1, Success},
        {0, 0, Success},
    };
    for (const auto& [time, code, result] : filters) {
        EXPECT_EQ(call(LUMO327_CTR_SetAbsNoiseFilter, 0, 0, time), result) << time;
        EXPECT_EQ(slave.entry(channelObject(0), 9), code);
    }
    for (const auto& [rate, code] : {std::pair(500'000u, 3u), {115'200, 2}, {1'500'000, 1}, {2'000'000, 0}}) {
        EXPECT_EQ(call(LUMO327_CTR_SetAbsBaudrate, 0, 0, rate), ERR_SUCCESS);
        EXPECT_EQ(slave.entry(channelObject(0), 5), code) << rate;
    }
    EXPECT_EQ(LUMO327_CTR_SetAbsCompareValue0(nullptr, m_slave, 0, 0, 1), -1);
}

TEST_F(ModuleFunctions, GiveUpOnAResetAfterASecond)
{
    UpDownCounters& slave = connect<UpDownCounters>(ProductBrix312);
    EXPECT_EQ(call(ECAT_CTR_ResetCounter, ProductBrix312, 1), ERR_SUCCESS);
    EXPECT_EQ(slave.outputImage()[6], 1);
    uint32_t waited = 0;
    m_kernel.onPause([&](uint32_t microseconds) { waited += microseconds; });
    slave.hangInPreset();
    EXPECT_EQ(call(ECAT_CTR_ResetCounter, ProductBrix312, 1), ERR_SUCCESS);
    EXPECT_EQ(slave.outputImage()[6], 0);
    EXPECT_NEAR(waited, 1'000'000, 1000);
}

} // namespace

// What only the analog inputs of USB modules do.
#include <fcntl.h>

#include <gmock/gmock.h>

#include "tests/analog_input/open_inputs.h"
#include "tests/support/properties.h"
#include "user/platform.h"

namespace {

TEST(UsbModules, ComeBackWithTheirSettings)
{
    for (uint32_t product : {ProductRV302, ProductRV318, ProductRV862, ProductRV874, ProductKODA214,
                             ProductKODA226, ProductKODA238, ProductKODA253}) {
        OpenInputs module(product);
        SCOPED_TRACE(module.m_card.product.name);
        const std::vector ranges(module.m_channels, module.list<ValueRange>(CFG_FeatureVrgTypes).at(1));
        ASSERT_EQ(module.setList(CFG_VrgTypeOfChannels, ranges), Success);
        module.m_card.module<sim::AnalogInput>()->connect(1, sim::constant(0.3));
        MapFuncPiece given = {.Size = sizeof given, .Degree = 1, .UpperLimit = 1e10, .Coef = {77, 0}};
        ASSERT_EQ(module.m_inputs.SetScaleTable(0, sizeof given, &given), Success);
        std::array<double, 2> before;
        ASSERT_EQ(module.m_inputs.ReadSamples(0, 2, nullptr, before.data()), Success);
        void* ring = nullptr;
        uint32_t samples = 1000;
        ASSERT_EQ(module.m_inputs.BfdAiPrepare(samples, ring), Success);

        module.m_card.unplug();
        module.m_device->OnDeviceStateChanged(kDeviceRemoved);
        EXPECT_EQ(module.list<ValueRange>(CFG_VrgTypeOfChannels), ranges);
        std::array<double, 2> values;
        EXPECT_EQ(module.m_inputs.ReadSamples(0, 2, nullptr, values.data()), ErrorDeviceIoTimeOut);

        module.m_card.replug();
        ASSERT_EQ(module.m_device->OnDeviceStateChanged(kDevicePresent), Success);
        EXPECT_EQ(module.list<ValueRange>(CFG_VrgTypeOfChannels), ranges);
        ASSERT_EQ(module.m_inputs.ReadSamples(0, 2, nullptr, values.data()), Success);
        EXPECT_EQ(values, before);
        EXPECT_EQ(module.m_inputs.BfdAiStart(), ErrorFuncNotInited);
        EXPECT_EQ(module.m_inputs.BfdAiPrepare(samples, ring), Success);
        EXPECT_EQ(module.m_inputs.BfdAiStart(), Success);
    }
}

// What comes back may refuse its settings, or be another module with calibration codes of its own.
TEST(UsbModules, ScaleByWhatHasComeBack)
{
    const auto comeBack = [](OpenInputs& module, const std::function<void()>& meanwhile) {
        module.m_card.unplug();
        module.m_device->OnDeviceStateChanged(kDeviceRemoved);
        module.m_card.replug();
        meanwhile();
        EXPECT_EQ(module.m_device->OnDeviceStateChanged(kDevicePresent), Success);
        module.simulated().connect(0, sim::constant(0.5));
        double value = 0;
        EXPECT_EQ(module.m_inputs.ReadSamples(0, 1, nullptr, &value), Success);
        return value;
    };
    {
        OpenInputs module(ProductRV862);
        module.setList(CFG_VrgTypeOfChannels, std::vector(4, V_Neg1To1));
        EXPECT_NEAR(comeBack(module, [&] { module.m_card.refuse(IOCTL_AI_SET_CH); }), 0.5, 1e-3);
    }
    OpenInputs module(ProductKODA238, ModeWrite,
                      [](sim::Card& first) { first.block.set<uint16_t>(0x44, 0x7000); });
    EXPECT_NEAR(comeBack(module, [] {}), 0.5, 1e-3);
}

TEST(UsbModules, TellTheRateOfTheirClockWords)
{
    const struct {
        uint32_t product;
        uint32_t word;
        double rate;
    } cases[] = {{ProductKODA214, 29, 8000},
                 {ProductKODA268, 7, 100},
                 {ProductKODA253, 200, 250e3},
                 {ProductKODA238, 0, 1000}};
    for (const auto& row : cases) {
        OpenInputs module(row.product, ModeWrite, [&](sim::Card& fresh) {
            fresh.block.set(fresh.module<sim::AnalogInput>()->model().clocked.parameters + 16, row.word);
        });
        EXPECT_EQ(module.get<double>(CFG_ConvertClockRatePerChannel), row.rate);
    }
}

TEST(UsbModules, RunOnTheTimeBaseOfTheChassis)
{
    for (uint32_t product : {ProductKODA238, ProductKODA268}) {
        OpenInputs module(product);
        ASSERT_EQ(writeProperty(*module.m_device.get(), CFG_DeviceRtEndpoint6Source, SignalChassisTimeBase),
                  Success);
        module.set(CFG_ConvertClockRatePerChannel, 400.0);
        ASSERT_EQ(module.prepare(), Success);
        ASSERT_EQ(module.m_inputs.BfdAiStart(), Success);
        module.m_kernel.advance(1'001'000);
        EXPECT_EQ(module.unread(), 400u);
    }
}

TEST(UsbModules, TheSignalFilterRefusesNotANumber)
{
    OpenInputs module(ProductKODA214);
    EXPECT_EQ(writeProperty(*module.m_device.get(), CFG_DeviceSignalOverallNoiseFilterBlockTime, double(NAN)),
              ErrorPropValueNotSpted);
    EXPECT_TRUE(module.m_card.requests(IOCTL_DEV_SIG_FLT_CFG).empty());
}

// The simulated inputs measure ohms.
TEST(UsbModules, ResistanceThermometers)
{
    const struct {
        ValueRange sensor;
        double ohms;
        double celsius;
    } cases[] = {
        {Pt100_385_3Wire, 100, 0},       {Pt100_385_24Wire, 138.51, 100}, {Pt100_385_3Wire, 60.26, -100},
        {Pt100_392_24Wire, 139.16, 100}, {Pt1000_385_3Wire, 1385.1, 100}, {Pt100_392_3Wire, 10, -200},
    };
    OpenInputs module(ProductKODA226);
    for (const auto& row : cases) {
        SCOPED_TRACE(row.ohms);
        ASSERT_EQ(module.setList(CFG_VrgTypeOfChannels, std::vector(8, row.sensor)), Success);
        EXPECT_EQ(module.get<ValueRange>(CFG_VrgTypeOfChannels), row.sensor);
        module.m_card.module<sim::AnalogInput>()->connect(3, sim::constant(row.ohms));
        double value;
        ASSERT_EQ(module.m_inputs.ReadSamples(3, 1, nullptr, &value), Success);
        EXPECT_NEAR(value, row.celsius, 0.3);
    }

    // A refused range leaves the one before, which has the same gain code.
    module.m_card.refuse(IOCTL_AI_SET_CH);
    EXPECT_EQ(module.setList(CFG_VrgTypeOfChannels, std::vector(8, Pt100_385_3Wire)), ErrorDeviceIoTimeOut);
    EXPECT_EQ(module.get<ValueRange>(CFG_VrgTypeOfChannels), Pt100_392_3Wire);

    // Beyond the range the sensor is open.
    module.m_card.module<sim::AnalogInput>()->connect(3, sim::constant(400));
    const std::pair<BurnoutRetType, double> answers[] = {
        {UpLimit, 630}, {LowLimit, -200}, {ParticularValue, 77}, {LastCorrectValue, -200}, {Current, 630}};
    module.setList(CFG_BurnoutReturnValueOfChannels, std::vector(8, 77.0));
    for (const auto& [returns, expected] : answers) {
        module.setList(CFG_BurnDetectedReturnTypeOfChannels, std::vector(8, uint32_t(returns)));
        double value;
        ASSERT_EQ(module.m_inputs.ReadSamples(3, 1, nullptr, &value), Success);
        EXPECT_EQ(value, expected) << returns;
    }
}

// Modules for special sensors, from a program's side
TEST(UsbModules, ServeControls)
{
    const struct {
        uint32_t product;
        double signal; // ohms, and a bridge's output
        double value;
    } cases[] = {{ProductKODA226, 138.51, 100}, {ProductKODA268, 0.005, 0.05}};
    for (const auto& row : cases) {
        sim::Kernel kernel;
        sim::Card& card = kernel.plugIn(row.product);
        SCOPED_TRACE(card.product.name);
        card.module<sim::AnalogInput>()->connect(1, sim::constant(row.signal));
        DaqCtrlBaseImpl* control = TDaqCtrlBase_Create(CtrlWaveformAi);
        const DeviceInformation device = {card.number, ModeWrite, 0, L""};
        ASSERT_EQ(TDaqCtrlBase_setSelectedDevice(control, &device), Success);
        TConversion_setChannelStart(TWaveformAiCtrl_getConversion(control), 1);
        TRecord_setSectionLength(TWaveformAiCtrl_getRecord(control), 100);
        ASSERT_EQ(TWaveformAiCtrl_Start(control), Success);
        card.module<sim::AnalogInput>()->clocked.acquire(100);
        double data[100];
        int32_t returned = 0;
        EXPECT_EQ(TWaveformAiCtrl_GetData(control, sizeof(double), 100, data, -1, &returned, nullptr, nullptr,
                                          nullptr),
                  Success);
        EXPECT_EQ(returned, 100);
        EXPECT_NEAR(data[99] / row.value, 1, 0.003);
        TDaqCtrlBase_Dispose(control);
    }
}

TEST(UsbModules, CurrentsOfTheRv874StartAtZero)
{
    OpenInputs module(ProductRV874);
    module.setList(CFG_VrgTypeOfChannels, std::vector(8, mA_0To20));
    module.m_card.module<sim::AnalogInput>()->connect(3, sim::constant(-2.5));
    module.m_card.module<sim::AnalogInput>()->connect(4, sim::constant(10));
    double values[2];
    ASSERT_EQ(module.m_inputs.ReadSamples(3, 2, nullptr, values), Success);
    EXPECT_EQ(values[0], 0);
    EXPECT_NEAR(values[1], 10, 0.01);
}

TEST(UsbModules, AutomaticConversionOfTheRv874)
{
    OpenInputs module(ProductRV874);
    EXPECT_EQ(module.set(CFG_SaiAutoConvertClockRate, 0.5), WarningPropValueOutOfRange);
    EXPECT_EQ(module.get<double>(CFG_SaiAutoConvertClockRate), 1);
    EXPECT_EQ(module.set(CFG_SaiAutoConvertClockRate, 3000.0), Success);
    EXPECT_EQ(module.m_card.block.get<uint32_t>(84), 13333u);
    module.set(CFG_SaiAutoConvertChannelStart, 6u);
    EXPECT_EQ(module.set(CFG_SaiAutoConvertChannelCount, 4u), WarningPropValueOutOfRange);
    EXPECT_EQ(module.m_card.block.get<uint32_t>(96), 0xC0u);
    EXPECT_EQ(module.setList(CFG_OrderOfChannels, std::vector(8, 5u)), ErrorPropNotSpted);
}

// The KODA-214 signals an event when a sensor breaks.
TEST(UsbModules, WatchSensorsDuringAnAcquisition)
{
    OpenInputs module(ProductKODA214);
    void* handle = nullptr;
    EXPECT_EQ(module.m_inputs.EventGetHandle(EvtBufferedAiBurnOut, handle), Success);
    EXPECT_NE(handle, nullptr);
    module.m_card.block.set(0x7188, 0b1100u);
    module.m_card.signal(EvtBufferedAiBurnOut);
    EventStatus status = {};
    EXPECT_EQ(module.m_inputs.EventGetStatus(EvtBufferedAiBurnOut, status), Success);
    EXPECT_EQ(status.Words[0], 1u);
    EXPECT_EQ(status.Words[1], 2u);
    module.m_inputs.EventClearFlag(EvtBufferedAiBurnOut, status);
    module.m_inputs.EventGetStatus(EvtBufferedAiBurnOut, status);
    EXPECT_EQ(status.Words[0], 0u);
}

// ---------------------------------------------------------------------------------------------
// KODA-268. Its simulated inputs measure the output of a bridge as a part of the excitation.

class Bridges : public testing::Test, protected OpenInputs {
protected:
    Bridges()
        : OpenInputs(ProductKODA268)
    {
    }

    ErrorCode describe(const std::wstring& sensor) { return describeAll(sensor + sensor + sensor + sensor); }

    ErrorCode describeAll(std::wstring text)
    {
        uint32_t size = uint32_t((text.size() + 1) * sizeof(wchar_t));
        return m_inputs.PropAccess(CFG_SensorDescriptionOfChannels, size, text.data(), NtfNow);
    }

    std::wstring description()
    {
        const auto text = list<wchar_t>(CFG_SensorDescriptionOfChannels);
        return {text.begin(), text.end() - 1};
    }

    uint32_t setting(uint32_t offset) const { return m_card.block.get<uint8_t>(offset + 2); }

    double read(double output)
    {
        m_card.module<sim::AnalogInput>()->connect(2, sim::constant(output));
        double value = 0;
        EXPECT_EQ(m_inputs.ReadSamples(2, 1, nullptr, &value), Success);
        return value;
    }
};

constexpr uint32_t kGains = 0x38;
constexpr uint32_t kHalfExcitation = 0x3C;
constexpr uint32_t kResistances = 0x40;

TEST_F(Bridges, ReadStrain)
{
    const struct {
        std::wstring wiring;
        double output;
    } cases[] = {
        {L"type:4;method:0", -0.0004998}, {L"type:3;method:3", -0.00065}, {L"type:3;method:4", -0.001},
        {L"type:2;method:0", -0.002},     {L"type:2;method:1", -0.0013},  {L"type:2;method:2", -0.0013},
    };
    for (const auto& row : cases) {
        EXPECT_EQ(describe(L"{" + row.wiring +
                           L";vex:5;min:-0.002;max:0.0015;res:350;gf:2;pos_ratio:0.3;sensor:0}"),
                  Success);
        EXPECT_EQ(get<ValueRange>(CFG_VrgTypeOfChannels), Bridge_Strain);
        EXPECT_NEAR(read(row.output), 0.001, 4e-5); // the converter's gain is adjusted with the sensor's
        EXPECT_EQ(read(-0.007), 0.0015);
    }
    EXPECT_EQ(describe(L"{type:2;method:7;res:350;gf:2;sensor:0}"), WarningPropValueOutOfRange);
    EXPECT_TRUE(std::isnan(read(0.001)));
}

TEST_F(Bridges, ChooseTheSettingsForTheirSensors)
{
    const struct {
        std::wstring sensor;
        uint32_t gain;
        uint32_t half;
        uint32_t resistance;
        ErrorCode result = Success;
    } cases[] = {
        {L"{type:4;vex:5;min:-0.001;max:0.001;res:350;gf:2;pos_ratio:0.3;method:0;sensor:0}", 7, 0, 3},
        {L"{type:4;vex:5;min:-0.1;max:0.1;res:120;gf:2;pos_ratio:0.3;method:0;sensor:0}", 4, 0, 2},
        {L"{type:2;vex:3.3;min:0;max:100;res:1000;scale:1000,0;sensor:1}", 3, 1, 4},
        {L"{type:2;vex:6;min:0;max:100;res:350;scale:1000,0;sensor:1}", 3, 0, 3, WarningPropValueOutOfRange},
        {L"{type:2;vex:5;res:350;sensor:5}", 0, 0, 3},
        {L"{type:2;vex:5;min:0;max:100;res:350;scale:100,0;sensor:1}", 0, 0, 3, WarningPropValueOutOfRange},
        {L"{type:2;vex:5;min:0;max:100;res:350;scale:-1000,0;sensor:1}", 3, 0, 3},
    };
    for (const auto& row : cases) {
        EXPECT_EQ(describe(row.sensor), row.result);
        EXPECT_EQ(setting(kGains), row.gain);
        EXPECT_EQ(setting(kHalfExcitation), row.half);
        EXPECT_EQ(setting(kResistances), row.resistance);
    }
}

TEST_F(Bridges, KeepTheirDescription)
{
    const std::wstring sensor = L"{type:3;vex:2.50;min:-10.00;max:90.00;res:350;scale:200.00,-5.00;sensor:1}";
    ASSERT_EQ(describe(sensor), Success);
    EXPECT_EQ(description(), sensor + sensor + sensor + sensor);
    EXPECT_NEAR(read(0.1), 15, 0.01);

    m_card.forgetRequests();
    for (const wchar_t* wrong : {L"{res:350;type:3}", L"{type:5;res:350}", L"{type:3;res:351}", L"",
                                 L"{type:3;res:350;scale:0,1}", L"{type:3;res:350}{type:3;res:350}"}) {
        EXPECT_EQ(describe(wrong), ErrorPropValueNotSpted);
    }
    EXPECT_TRUE(m_card.requests(IOCTL_AI_SET_CH).empty());
    EXPECT_EQ(description(), sensor + sensor + sensor + sensor);
}

// As controls do it: they read the whole text, replace one record and write all back.
TEST_F(Bridges, KeepTheirSensorsWhenANeighbourIsDescribed)
{
    const auto describeOne = [&](uint32_t channel, const std::wstring& sensor) {
        std::wstring text = description();
        size_t start = 0;
        for (uint32_t i = 0; i < channel; i++) {
            start = text.find(L'}', start) + 1;
        }
        return describeAll(text.replace(start, text.find(L'}', start) + 1 - start, sensor));
    };
    const std::wstring gauge = L"{type:2;vex:5;min:-0.001;max:0.001;res:350;gf:2.085;method:0;sensor:0}";
    const double fresh = read(0.005);
    ASSERT_EQ(describeOne(0, gauge), Success);
    EXPECT_EQ(read(0.005), fresh);

    ASSERT_EQ(describeOne(2, gauge), Success);
    const double strain = read(-0.001);
    EXPECT_NEAR(strain, 0.001 / 2.085, 2e-5);
    m_card.forgetRequests();
    ASSERT_EQ(describeOne(1, L"{type:3;min:0;max:100;res:120;scale:1000,0;sensor:1}"), Success);
    EXPECT_EQ(read(-0.001), strain);

    std::vector<uint32_t> flags;
    for (const sim::Request& request : m_card.requests(IOCTL_AI_SET_CH)) {
        flags.push_back(request.get<uint32_t>(0));
    }
    EXPECT_THAT(flags, testing::ElementsAre(0x01, 0x10, 0x20, 0x02));

    // Another program chooses a wider range.
    uint8_t wider[12 + 6] = {2, 0, 0, 0, 2, 0, 0, 0, 1, 0, 0, 0, 0, 6};
    const int descriptor = zelPlatform.open(m_card.path.c_str(), O_RDWR);
    ASSERT_EQ(zelPlatform.ioctl(descriptor, IOCTL_AI_SET_CH, uintptr_t(wider)), 0);
    zelPlatform.close(descriptor);
    EXPECT_NEAR(read(-0.001), strain, 2e-5);
}

TEST(BridgeReaders, LeaveTheControllerAloneAtARefresh)
{
    OpenInputs module(ProductKODA268, ModeRead);
    module.m_card.forgetRequests();
    module.m_device->Refresh();
    EXPECT_TRUE(module.m_card.requests(IOCTL_DEV_DBG_USB_OUT).empty());
}

TEST_F(Bridges, AcquireWithTheNearestRate)
{
    const std::pair<double, double> rates[] = {{30, 20}, {36, 50}, {7200, 7200}};
    for (const auto& [asked, rate] : rates) {
        EXPECT_EQ(set(CFG_ConvertClockRatePerChannel, asked), Success);
        EXPECT_EQ(get<double>(CFG_ConvertClockRatePerChannel), rate);
    }
    ASSERT_EQ(describe(L"{type:2;min:-100;max:100;res:350;scale:1000,0;sensor:1}"), Success);
    m_card.module<sim::AnalogInput>()->connect(0, sim::constant(0.01));
    m_card.module<sim::AnalogInput>()->connect(1, sim::constant(0.05));
    set(CFG_ScanChannelCount, 2u);
    uint32_t count = 200;
    void* ring = nullptr;
    ASSERT_EQ(m_inputs.BfdAiPrepare(count, ring), Success);
    ASSERT_EQ(m_inputs.BfdAiStart(), Success);
    m_card.module<sim::AnalogInput>()->clocked.acquire(50);
    double values[100];
    count = 100;
    ASSERT_EQ(m_inputs.BfdAiGetData(count, nullptr, values, nullptr, nullptr, nullptr), Success);
    ASSERT_EQ(count, 100u);
    for (uint32_t i = 0; i < count; i += 2) {
        ASSERT_NEAR(values[i], 10, 0.01);
        ASSERT_NEAR(values[i + 1], 50, 0.01);
    }
}

} // namespace

// Remote analog inputs and outputs.
#include "tests/ethercat/remote.h"

namespace {

using namespace sim::ethercat;
using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

using RemoteAnalog = Remote;

template <class Element>
using Six = std::array<Element, 6>;

// In the unit of samples, which is volts also for the ranges that are named in millivolts.
MathInterval limitsOf(ValueRange range)
{
    constexpr int32_t kMillivolts = 1;
    int32_t unit = 0;
    MathInterval limits = {};
    EXPECT_EQ(QueryVrgInfoDB(range, &unit, &limits, 0, nullptr), Success);
    const double scale = unit == kMillivolts ? 0.001 : 1;
    return {limits.Type, limits.Min * scale, limits.Max * scale};
}

// Another value on each channel.
std::vector<double> spreadOver(const MathInterval& limits, int32_t channels)
{
    std::vector<double> values;
    for (int32_t channel = 0; channel < channels; channel++) {
        values.push_back(limits.Min + (limits.Max - limits.Min) * channel / (channels - 1));
    }
    return values;
}

TEST_F(RemoteAnalog, InputsReadRightInEveryRange)
{
    size_t rangesSeen = 0;
    for (const Product& product : products()) {
        auto* const slave = dynamic_cast<AnalogInputs*>(&hang(product.id));
        if (!slave) {
            continue;
        }
        const Control inputs(CtrlInstantAi, *slave);
        const int32_t count = TAiCtrlBase_getChannelCount(inputs);
        for (const ValueRange range :
             takeList<ValueRange>(TAiFeatures_getValueRanges(TAiCtrlBase_getFeatures(inputs)))) {
            SCOPED_TRACE(product.name + (", range " + std::to_string(range)));
            const MathInterval limits = limitsOf(range);
            const std::vector<double> applied = spreadOver(limits, count);
            for (int32_t channel = 0; channel < count; channel++) {
                auto* const object = itemOf<AiChannelImpl>(TAiCtrlBase_getChannels(inputs), channel);
                ASSERT_EQ(TAiChannel_setValueRange(object, range), Success);
                slave->connect(uint32_t(channel), sim::constant(applied[size_t(channel)]));
            }
            std::vector<double> read(applied.size());
            EXPECT_EQ(TInstantAiCtrl_ReadAny(inputs, 0, count, nullptr, read.data()), Success);
            EXPECT_THAT(read, Pointwise(DoubleNear((limits.Max - limits.Min) * 1e-4), applied));
            rangesSeen++;
        }
    }
    EXPECT_EQ(rangesSeen, 2 * (9 + 10 + 13 + 3 + 5) + 3u);
}

TEST_F(RemoteAnalog, MetersReadTwoVoltagesAndACurrent)
{
    for (const ProductId product : {ProductBrix308, ProductLumo308, ProductBrix317, ProductLumo317}) {
        Meter& slave = hang<Meter>(product);
        slave.connect(0, sim::constant(24.5));
        slave.connect(1, sim::constant(12.25));
        slave.connect(2, sim::constant(1.5));
        const OpenSlave device(slave);
        DaqAiModule& inputs = *device.module<DaqAiModule>();
        uint16_t raw[3] = {1, 1, 1};
        double scaled[3];
        EXPECT_EQ(inputs.ReadSamples(1, 3, raw, scaled), Success);
        EXPECT_THAT(scaled, ElementsAre(12.25, 1.5, 24.5));
        EXPECT_THAT(raw, ElementsAre(0, 0, 0));

        MapFuncPiece piece;
        uint32_t size = sizeof piece;
        EXPECT_EQ(inputs.GetScaleTable(2, size, &piece), Success);
        EXPECT_EQ(inputs.SetScaleTable(2, size, &piece), ErrorFuncNotSpted) << "it would scale the raw 0";
        EXPECT_EQ(writeProperty(inputs, CFG_VrgTypeOfChannels, std::array{A_0To3, A_0To3, A_0To3}),
                  ErrorFuncNotSpted);
        EXPECT_THAT(readList<ValueRange>(inputs, CFG_VrgTypeOfChannels),
                    ElementsAre(V_0To30, V_0To30, A_0To3));
    }
}

TEST_F(RemoteAnalog, AReadFoldsItsChannelsAndCostsOneRequest)
{
    AnalogInputs& slave = hang<AnalogInputs>(ProductLumo334);
    slave.connect(0, sim::constant(-10));
    slave.connect(4, sim::constant(10));
    const OpenSlave device(slave, ModeRead);
    DaqAiModule& inputs = *device.module<DaqAiModule>();
    Six<uint16_t> raw = {};
    Six<double> scaled = {};
    m_master.takeRequests();
    EXPECT_EQ(inputs.ReadSamples(6, 7, raw.data(), scaled.data()), WarningParamOutOfRange);
    EXPECT_THAT(raw, ElementsAre(0xFFFF, 0x8000, 0, 0x8000, 0x8000, 0x8000));
    EXPECT_EQ(std::pair(scaled[0], scaled[2]), std::pair(10.0, -10.0));
    EXPECT_EQ(m_master.takeRequests(), (Requests{{0x6103, 1}}));

    EXPECT_EQ(inputs.ReadSamples(0, 1, nullptr, nullptr), ErrorBufferIsNull);
    slave.misreportLengths(4);
    EXPECT_EQ(inputs.ReadSamples(0, 1, raw.data(), nullptr), ErrorDataLenExceedLimit);
}

TEST_F(RemoteAnalog, ThermocoupleMapsTurnRawValuesIntoWhatIsRead)
{
    const struct {
        ProductId product;
        std::string version;
        ValueRange range;
        double value;
        uint32_t raw;
    } cases[] = {
        {ProductBrix341, "V1.05", Ktype_0To1370C, 234.5, 0x80000929},
        {ProductLumo341, "D2.22", Ktype_0To1370C, 234.5, 0x80000929},
        {ProductLumo341, "A3.00", Ktype_0To1370C, 234.5, 0x80000929},
        {ProductLumo341, "D2.23", Ttype_Neg100To400C, -23.45, 0x80000000 - 2345},
        {ProductLumo341, "D3" + std::string(40, '0'), Ktype_0To1370C, 23.45, 0x80000929},
        {ProductLumo341, "D2.23", mV_Neg50To50, 0.0012345, 0x80000000 + 12345},
        {ProductLumo341, "D2.23", V_Neg2pt5To2pt5, 1.2345, 0x80000000 + 12345},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.version);
        AnalogInputs& slave = hang<AnalogInputs>(each.product);
        slave.setVersion(each.version);
        slave.connect(5, sim::constant(each.value));
        const OpenSlave device(slave);
        DaqAiModule& inputs = *device.module<DaqAiModule>();
        Six<ValueRange> ranges;
        ranges.fill(each.range);
        EXPECT_EQ(writeProperty(inputs, CFG_VrgTypeOfChannels, ranges), Success);
        uint32_t raw = 0;
        double scaled = 0;
        EXPECT_EQ(inputs.ReadSamples(5, 1, &raw, &scaled), Success);
        EXPECT_EQ(std::pair(raw, scaled), std::pair(each.raw, each.value));
        MapFuncPiece piece;
        uint32_t size = sizeof piece;
        EXPECT_EQ(inputs.GetScaleTable(11, size, &piece), WarningParamOutOfRange);
        EXPECT_NEAR(piece.Coef[0] + piece.Coef[1] * raw, each.value, 1e-7);
    }
}

TEST_F(RemoteAnalog, AProgramsMapScalesItsSamplesUntilTheRangeChanges)
{
    for (const auto& [product, other] :
         {std::pair(ProductLumo334, V_Neg1To1), std::pair(ProductLumo341, V_Neg2pt5To2pt5)}) {
        const OpenSlave device(hang(product));
        DaqAiModule& inputs = *device.module<DaqAiModule>();
        MapFuncPiece own = {sizeof own, 1, 1e10, {3, 0.5}};
        EXPECT_EQ(inputs.SetScaleTable(1, sizeof own, &own), Success);
        auto ranges = readProperty<Six<ValueRange>>(inputs, CFG_VrgTypeOfChannels);
        for (const uint32_t channel : {0, 1}) {
            uint32_t raw = 0;
            double scaled = 0;
            EXPECT_EQ(inputs.ReadSamples(1, 1, &raw, &scaled), Success);
            EXPECT_EQ(scaled, 3 + 0.5 * raw);
            ranges[channel] = other;
            EXPECT_EQ(writeProperty(inputs, CFG_VrgTypeOfChannels, ranges), Success);
        }
        double scaled = 0;
        EXPECT_EQ(inputs.ReadSamples(1, 1, nullptr, &scaled), Success);
        EXPECT_NEAR(scaled, 0, 0.01);
    }
}

TEST_F(RemoteAnalog, ABrokenWireReadsAsTheProgramHasChosen)
{
    const std::tuple<ProductId, double, double, double> products[] = {
        {ProductLumo322, 0, 200, 50}, {ProductBrix334C, 4, 20, 12}, {ProductLumo341, -1, 1, 0.5}};
    for (const auto& [product, low, high, applied] : products) {
        AnalogInputs& slave = hang<AnalogInputs>(product);
        slave.connect(3, sim::constant(applied));
        const Control inputs(CtrlInstantAi, slave);
        auto* const channel = itemOf<AiChannelImpl>(TAiCtrlBase_getChannels(inputs), 3);
        EXPECT_EQ(TAiChannel_setBurnoutRetValue(channel, -999), Success);
        for (const auto& [type, broken] :
             {std::pair(ParticularValue, -999.0), {UpLimit, high}, {Current, applied}, {LowLimit, low}}) {
            EXPECT_EQ(TAiChannel_setBurnoutRetType(channel, type), Success);
            for (const uint32_t wires : {0b1000, 0b0111}) {
                slave.breakWires(wires);
                double value = 0;
                EXPECT_EQ(TInstantAiCtrl_ReadAny(inputs, 3, 1, nullptr, &value), Success);
                EXPECT_NEAR(value, wires == 0b1000 ? broken : applied, 0.01) << product << ", type " << type;
            }
        }
        EXPECT_EQ(TAiChannel_setBurnoutRetType(channel, LastCorrectValue), ErrorPropValueNotSpted);
        const OpenSlave another(slave, ModeRead);
        EXPECT_EQ(
            readList<BurnoutRetType>(*another.module<DaqAiModule>(), CFG_BurnDetectedReturnTypeOfChannels)[3],
            LowLimit);
    }
    const OpenSlave without(hang(ProductLumo334));
    EXPECT_EQ(askForSize(*without.module<DaqAiModule>(), CFG_BurnoutReturnValueOfChannels),
              ErrorPropNotSpted);
}

// A control writes the types of all channels at once.
TEST_F(RemoteAnalog, AFailedWriteKeepsTheValueForABrokenWire)
{
    AnalogInputs& slave = hang<AnalogInputs>(ProductLumo322);
    const Control inputs(CtrlInstantAi, slave);
    XArray* const channels = TAiCtrlBase_getChannels(inputs);
    EXPECT_EQ(TAiChannel_setBurnoutRetValue(itemOf<AiChannelImpl>(channels, 0), -999), Success);
    EXPECT_EQ(TAiChannel_setBurnoutRetType(itemOf<AiChannelImpl>(channels, 0), ParticularValue), Success);
    m_master.refuse(IOCTL_VXECAT_WRITE_OD_ENTRY);
    EXPECT_EQ(TAiChannel_setBurnoutRetType(itemOf<AiChannelImpl>(channels, 1), UpLimit), ErrorUndefined);
    slave.breakWires(1);
    double value = 0;
    EXPECT_EQ(TInstantAiCtrl_ReadAny(inputs, 0, 1, nullptr, &value), Success);
    EXPECT_EQ(value, -999);
}

TEST_F(RemoteAnalog, InputsFollowTheRangesThatTheSlaveIsIn)
{
    AnalogInputs& slave = hang<AnalogInputs>(ProductLumo334H);
    slave.setEntry(channelObject(3), 17, 0x182);
    for (uint32_t channel = 0; channel < 4; channel++) {
        slave.connect(channel, sim::constant(2));
    }
    const OpenSlave device(slave);
    DaqAiModule& inputs = *device.module<DaqAiModule>();
    const auto expectRightValues = [&] {
        double values[4];
        EXPECT_EQ(inputs.ReadSamples(0, 4, nullptr, values), Success);
        EXPECT_THAT(values, testing::Each(DoubleNear(2, 0.001)));
    };
    expectRightValues();
    for (const ValueRange refused : {V_Neg15To15, Jtype_0To760C}) { // by the library, by the module
        EXPECT_EQ(
            writeProperty(inputs, CFG_VrgTypeOfChannels, std::array{V_0To10, refused, V_0To10, V_0To10}),
            ErrorPropValueNotSpted);
        EXPECT_EQ(slave.entry(channelObject(0), 17), refused == V_Neg15To15 ? 0x143u : 0x148u);
        expectRightValues();
    }
    slave.setEntry(channelObject(1), 17, 0x777);
    slave.setEntry(channelObject(2), 17, 0x148);
    EXPECT_THAT(readList<ValueRange>(inputs, CFG_VrgTypeOfChannels),
                ElementsAre(V_0To10, V_OMIT, V_0To10, mA_0To20));
    expectRightValues();
}

TEST_F(RemoteAnalog, ASlaveThatWasAwayAtTheOpenIsAskedForItsRanges)
{
    AnalogInputs& inputs = hang<AnalogInputs>(ProductLumo334);
    AnalogOutputs& outputs = hang<AnalogOutputs>(ProductLumo356);
    inputs.connect(0, [&](double) { return outputs.value(0); });
    for (const auto& slave : m_master.slaves()) {
        slave->setEntry(channelObject(0), 17, 0x147);
        slave->setStatus(SLAVE_WORKING_STATUS_STOP);
    }
    const OpenSlave reader(inputs);
    const OpenSlave writer(outputs);
    ECAT_StartAutoRestart(nullptr);
    MapFuncPiece piece;
    uint32_t size = sizeof piece;
    EXPECT_EQ(reader.module<DaqAiModule>()->GetScaleTable(0, size, &piece), Success);
    EXPECT_EQ(piece.Coef[0], 0);
    double written = 4.5;
    double read = 0;
    EXPECT_EQ(writer.module<DaqAoModule>()->WriteSamples(0, 1, nullptr, &written), Success);
    EXPECT_EQ(reader.module<DaqAiModule>()->ReadSamples(0, 1, nullptr, &read), Success);
    EXPECT_NEAR(outputs.value(0), 4.5, 0.001);
    EXPECT_NEAR(read, 4.5, 0.001);
}

// What returns to the bus may be a spare part, or have lost its settings with its power.
TEST_F(RemoteAnalog, ASlaveThatReturnsIsAskedAgain)
{
    AnalogInputs& slave = hang<AnalogInputs>(ProductLumo341);
    slave.connect(0, sim::constant(23.5));
    const Control inputs(CtrlInstantAi, slave);
    auto* const first = itemOf<AiChannelImpl>(TAiCtrlBase_getChannels(inputs), 0);
    auto* const second = itemOf<AiChannelImpl>(TAiCtrlBase_getChannels(inputs), 1);
    for (AiChannelImpl* const channel : {first, second}) {
        EXPECT_EQ(TAiChannel_setBurnoutRetType(channel, ParticularValue), Success);
    }
    double value = 0;
    slave.setStatus(SLAVE_WORKING_STATUS_REMOVED);
    EXPECT_EQ(TInstantAiCtrl_ReadAny(inputs, 0, 1, nullptr, &value), ErrorDeviceNotExist);
    slave.setVersion("D2.22");
    slave.setEntry(channelObject(0), 17, 0x420);
    slave.setEntry(channelObject(0), 1, false);
    slave.setStatus(SLAVE_WORKING_STATUS_RUNNING);

    EXPECT_EQ(TAiChannel_getBurnoutRetType(first), Current);
    EXPECT_EQ(TAiChannel_getBurnoutRetType(second), ParticularValue);
    EXPECT_EQ(TInstantAiCtrl_ReadAny(inputs, 0, 1, nullptr, &value), Success);
    EXPECT_EQ(value, 23.5);
    m_master.takeRequests();
    EXPECT_EQ(TInstantAiCtrl_ReadAny(inputs, 0, 1, nullptr, &value), Success);
    EXPECT_EQ(m_master.takeRequests(), (Requests{{0x6103, 2}}));
}

// As a program asks for them that wants to set them again.
TEST_F(RemoteAnalog, SettingsAreToldWhileTheSlaveIsAway)
{
    Slave& inputSlave = hang(ProductLumo341);
    Slave& outputSlave = hang(ProductLumo356);
    const Control inputs(CtrlInstantAi, inputSlave);
    const Control outputs(CtrlInstantAo, outputSlave);
    auto* const input = itemOf<AiChannelImpl>(TAiCtrlBase_getChannels(inputs), 1);
    auto* const output = itemOf<AoChannelImpl>(TAoCtrlBase_getChannels(outputs), 1);
    EXPECT_EQ(TAiChannel_setValueRange(input, V_Neg2pt5To2pt5), Success);
    EXPECT_EQ(TAiChannel_setBurnoutRetType(input, ParticularValue), Success);
    auto* const another = itemOf<AiChannelImpl>(TAiCtrlBase_getChannels(inputs), 2);
    EXPECT_EQ(TAiChannel_setBurnoutRetType(another, UpLimit), Success);
    double value = 0;
    EXPECT_EQ(TInstantAiCtrl_ReadAny(inputs, 0, 1, nullptr, &value), Success);
    EXPECT_EQ(TAoChannel_setValueRange(output, V_0To5), Success);
    inputSlave.setStatus(SLAVE_WORKING_STATUS_REMOVED);
    outputSlave.setStatus(SLAVE_WORKING_STATUS_STOP);
    EXPECT_EQ(TAiChannel_getValueRange(input), V_Neg2pt5To2pt5);
    EXPECT_EQ(TAiChannel_getBurnoutRetType(input), ParticularValue);
    EXPECT_EQ(TAiChannel_getBurnoutRetType(another), UpLimit);
    EXPECT_EQ(TAiChannel_getBurnoutRetType(itemOf<AiChannelImpl>(TAiCtrlBase_getChannels(inputs), 0)),
              Current);
    EXPECT_EQ(TAoChannel_getValueRange(output), V_0To5);
    for (const ValueRange range : {V_0To5, V_0To10}) {
        EXPECT_EQ(TAiChannel_setValueRange(input, range), ErrorDeviceNotExist);
        EXPECT_EQ(TAoChannel_setValueRange(output, range), ErrorDeviceCommunicationFailed);
    }
}

TEST_F(RemoteAnalog, AReaderFollowsTheRangesThatAWriterSets)
{
    AnalogInputs& slave = hang<AnalogInputs>(ProductLumo334);
    slave.connect(0, sim::constant(0.5));
    const OpenSlave reader(slave, ModeRead);
    const Control writer(CtrlInstantAi, slave);
    EXPECT_EQ(TAiChannel_setValueRange(itemOf<AiChannelImpl>(TAiCtrlBase_getChannels(writer), 0), V_Neg1To1),
              Success);
    double value = 0;
    EXPECT_EQ(reader.module<DaqAiModule>()->ReadSamples(0, 1, nullptr, &value), Success);
    EXPECT_NEAR(value, 0.5, 0.001);
}

TEST_F(RemoteAnalog, AWriterDoesNotAskForWhatItHasJustWritten)
{
    const Control inputs(CtrlInstantAi, hang(ProductLumo334));
    const auto requestsOfARead = [&] {
        m_master.takeRequests();
        double value = 0;
        EXPECT_EQ(TInstantAiCtrl_ReadAny(inputs, 0, 1, nullptr, &value), Success);
        return m_master.takeRequests();
    };
    requestsOfARead();
    const Requests usual = requestsOfARead();
    EXPECT_EQ(TAiChannel_setValueRange(itemOf<AiChannelImpl>(TAiCtrlBase_getChannels(inputs), 0), V_Neg1To1),
              Success);
    EXPECT_EQ(requestsOfARead(), usual);
}

TEST_F(RemoteAnalog, AChannelTellsItsLastRangeWhileTheMasterRefusesEverything)
{
    const Control inputs(CtrlInstantAi, hang(ProductLumo334));
    auto* const channel = itemOf<AiChannelImpl>(TAiCtrlBase_getChannels(inputs), 0);
    const ValueRange known = TAiChannel_getValueRange(channel);
    for (uint32_t request = 0x6100; request < 0x6120; request++) {
        m_master.refuse(request);
    }
    EXPECT_EQ(TAiChannel_getValueRange(channel), known);
}

TEST_F(RemoteAnalog, OutputsFollowAnotherRangeAfterAReturnOrARefresh)
{
    AnalogOutputs& slave = hang<AnalogOutputs>(ProductLumo356);
    const OpenSlave device(slave);
    const auto expectRightValue = [&] {
        double value = 4.5;
        EXPECT_EQ(device.module<DaqAoModule>()->WriteSamples(0, 1, nullptr, &value), Success);
        EXPECT_NEAR(slave.value(0), value, 0.001);
    };
    slave.setEntry(channelObject(0), 17, 0x143);
    EXPECT_EQ(device->Refresh(), Success);
    expectRightValue();

    HANDLE reconnected = nullptr;
    ASSERT_EQ(device->EventGetHandle(EvtDeviceReconnected, reconnected), Success);
    slave.setEntry(channelObject(0), 17, 0x147);
    slave.scriptStatuses(std::vector<uint32_t>(11, SLAVE_WORKING_STATUS_REMOVED));
    waitUntil([&] { return WaitForMultipleObjects(1, &reconnected, false, 0) == WAIT_OBJECT_0; });
    expectRightValue();
}

TEST_F(RemoteAnalog, InputsHaveTwoRates)
{
    for (const ProductId product : {ProductLumo334, ProductBrix334C, ProductLumo334V, ProductBrix341}) {
        const OpenSlave device(hang(product));
        DaqAiModule& inputs = *device.module<DaqAiModule>();
        EXPECT_EQ(writeProperty(inputs, CFG_SaiAutoConvertClockRate, 1e30), WarningPropValueOutOfRange);
        EXPECT_EQ(readProperty<double>(inputs, CFG_SaiAutoConvertClockRate), 600);
        double rate = -5;
        uint32_t size = sizeof rate;
        EXPECT_EQ(inputs.PropAccess(CFG_SaiAutoConvertClockRate, size, &rate, 0), WarningPropValueOutOfRange);
        EXPECT_EQ(rate, 0);
        EXPECT_EQ(readProperty<double>(inputs, CFG_SaiAutoConvertClockRate), 10);
    }
    const OpenSlave without(hang(ProductLumo334H));
    EXPECT_EQ(askForSize(*without.module<DaqAiModule>(), CFG_SaiAutoConvertClockRate), ErrorPropNotSpted);
}

std::vector<double> terminalsOf(const AnalogOutputs& slave)
{
    return {slave.value(0), slave.value(1), slave.value(2), slave.value(3)};
}

TEST_F(RemoteAnalog, AnOutputRestsInANewRange)
{
    AnalogOutputs& slave = hang<AnalogOutputs>(ProductLumo356);
    const OpenSlave device(slave);
    DaqAoModule& outputs = *device.module<DaqAoModule>();
    std::array ranges = {V_Neg10To10, V_Neg10To10, V_Neg10To10, V_Neg10To10};
    EXPECT_EQ(writeProperty(outputs, CFG_VrgTypeOfChannels, ranges), Success);
    double values[] = {3, 3, 3, 3};
    EXPECT_EQ(outputs.WriteSamples(0, 4, nullptr, values), Success);
    ranges = {V_0To5, V_Neg10To10, mA_4To20, V_Neg5To5};
    EXPECT_EQ(writeProperty(outputs, CFG_VrgTypeOfChannels, ranges), Success);
    EXPECT_THAT(terminalsOf(slave), Pointwise(DoubleNear(0.0004), {0.0, 3.0, 4.0, 0.0}));
}

TEST_F(RemoteAnalog, OutputsDriveTheirTerminalsInEveryRange)
{
    for (const ProductId product : {ProductBrix356, ProductLumo356}) {
        const AnalogOutputs& slave = hang<AnalogOutputs>(product);
        const Control outputs(CtrlInstantAo, slave);
        const auto ranges =
            takeList<ValueRange>(TAoFeatures_getValueRanges(TAoCtrlBase_getFeatures(outputs)));
        EXPECT_EQ(ranges.size(), 6u);
        for (const ValueRange range : ranges) {
            for (int32_t channel = 0; channel < 4; channel++) {
                auto* const object = itemOf<AoChannelImpl>(TAoCtrlBase_getChannels(outputs), channel);
                ASSERT_EQ(TAoChannel_setValueRange(object, range), Success);
            }
            const std::vector<double> expected = spreadOver(limitsOf(range), 4);
            std::vector<double> written = {-100, expected[1], expected[2], 100};
            EXPECT_EQ(TInstantAoCtrl_WriteAny(outputs, 0, 4, nullptr, written.data()), Success);
            EXPECT_THAT(terminalsOf(slave), Pointwise(DoubleNear(0.0004), expected)) << range;
        }
    }
}

TEST_F(RemoteAnalog, OutputsTakeCodesAndMapsAndRefuseTheRest)
{
    Slave& slave = hang(ProductLumo356);
    const OpenSlave device(slave);
    DaqAoModule& outputs = *device.module<DaqAoModule>();
    uint16_t codes[] = {0x1234, 0xFFFF};
    double value = 4;
    EXPECT_EQ(outputs.WriteSamples(4, 1, codes, nullptr), ErrorParamOutOfRange);
    EXPECT_EQ(outputs.WriteSamples(0, 5, codes, nullptr), ErrorParamOutOfRange);
    EXPECT_EQ(OpenSlave(slave, ModeRead).module<DaqAoModule>()->WriteSamples(0, 1, codes, nullptr),
              ErrorPrivilegeNotHeld);
    double values[] = {1, 1, 1, NAN};
    EXPECT_EQ(outputs.WriteSamples(0, 4, nullptr, values), ErrorParamOutOfRange);
    EXPECT_EQ(outputs.WriteSamples(3, 2, codes, &value), Success);

    MapFuncPiece piece = {sizeof piece, 1, 100, {1, 0x100}};
    EXPECT_EQ(outputs.SetScaleTable(4, sizeof piece, &piece), ErrorParamOutOfRange);
    EXPECT_EQ(outputs.SetScaleTable(1, sizeof piece, &piece), Success);
    // It outlives a change of another channel's range.
    EXPECT_EQ(writeProperty(outputs, CFG_VrgTypeOfChannels, std::array{V_0To5, mA_4To20, mA_4To20, mA_4To20}),
              Success);
    EXPECT_EQ(outputs.WriteSamples(1, 1, nullptr, &value), Success);
    EXPECT_EQ(slave.outputImage(), (Bytes{0, 0, 0, 0, 0, 0, 1, 4, 0, 0, 0, 0, 0, 0, 0x34, 0x12}));
    EXPECT_EQ(outputs.SetScaleTable(1, 0, nullptr), Success);
    uint32_t size = 0;
    EXPECT_EQ(outputs.GetScaleTable(1, size, nullptr), Success);
    EXPECT_EQ(size, 64u);

    slave.setEntry(channelObject(2), 17, 0x777);
    EXPECT_EQ(readList<ValueRange>(outputs, CFG_VrgTypeOfChannels)[2], V_OMIT);
    EXPECT_EQ(outputs.WriteSamples(2, 1, nullptr, &value), ErrorFuncNotInited);
    EXPECT_EQ(outputs.WriteSamples(2, 1, codes, nullptr), Success);
}

} // namespace

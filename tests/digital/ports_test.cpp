// Ports and their settings from a program's side, on every product. What the database says that a product can
// do must work on its simulated card.
#include <thread>

#include "sim/modules/freezing_lines.h"
#include "tests/digital/bench.h"
#include "tests/support/properties.h"

namespace {

// Differs from port to port, and has both levels in the lowest two lines of the first.
uint8_t levelsOf(uint32_t port)
{
    return uint8_t(0xA5 + 0x17 * port);
}

uint8_t readPort(DaqCtrlBaseImpl* inputs, uint32_t port)
{
    uint8_t levels = 0;
    EXPECT_EQ(TInstantDiCtrl_ReadAny(inputs, int32_t(port), 1, &levels), Success);
    return levels;
}

void writePort(DaqCtrlBaseImpl* outputs, uint32_t port, uint8_t levels)
{
    EXPECT_EQ(TInstantDoCtrl_WriteAny(outputs, int32_t(port), 1, &levels), Success);
}

TEST(DigitalPorts, OfTheDatabaseAreThoseOfTheCard)
{
    ASSERT_FALSE(productsWith<sim::DigitalLines>().empty());
    forEachProduct([](Bench& bench) {
        const auto count = [&](ControlKindBit kind) {
            DaqCtrlBaseImpl* const control = bench.open(kind);
            return control ? uint32_t(TDioCtrlBase_getPortCount(control)) : 0;
        };
        const uint32_t hidden = bench.card.product.id == ProductRV339LBE ? 3 : 0;
        EXPECT_EQ(count(CtrlInstantDi), bench.lines().model().inputs.count - hidden);
        EXPECT_EQ(count(CtrlInstantDo), bench.lines().model().outputs.count - hidden);
    });
}

TEST(DigitalPorts, InputsReadTheirLinesInvertedAsSet)
{
    forEachProduct([](Bench& bench) {
        DaqCtrlBaseImpl* const inputs = bench.openTurned(CtrlInstantDi);
        if (!inputs) {
            return;
        }
        const Bytes masks = valuesOf<uint8_t>(TDioFeatures_getDiDataMask(TDioCtrlBase_getFeatures(inputs)));
        Bytes expected;
        for (uint32_t port = 0; port < uint32_t(TDioCtrlBase_getPortCount(inputs)); port++) {
            bench.lines().connect(port, 0xFF);
            EXPECT_EQ(readPort(inputs, port), masks.at(port));
            bench.lines().connect(port, levelsOf(port));
            expected.push_back(levelsOf(port) & masks[port]);
        }
        Bytes read(expected.size());
        EXPECT_EQ(TInstantDiCtrl_ReadAny(inputs, 0, int32_t(read.size()), read.data()), Success);
        EXPECT_EQ(read, expected);

        const auto last = uint32_t(read.size() - 1);
        const ErrorCode inverted = TDioPort_setDiInversePort(portOf(inputs, last), 0x01);
        if (inverted == ErrorPropNotSpted && bench.lines().model().inversion == 0) {
            return;
        }
        ASSERT_EQ(inverted, Success);
        EXPECT_EQ(TDioPort_getDiInversePort(portOf(inputs, last)), 0x01);
        expected[last] ^= 0x01;
        EXPECT_EQ(TInstantDiCtrl_ReadAny(inputs, 0, int32_t(read.size()), read.data()), Success);
        EXPECT_EQ(read, expected);
        uint8_t bit = 2;
        EXPECT_EQ(TInstantDiCtrl_ReadBit(inputs, int32_t(last), 0, &bit), Success);
        EXPECT_EQ(bit, expected[last] & 1);
    });
}

// Cards that are shared change a bit themselves, the others ask the kernel driver.
TEST(DigitalPorts, OutputsDriveTheirLines)
{
    for (const AccessMode mode : {ModeWrite, ModeWriteShared}) {
        forEachProduct([&](Bench& bench) {
            DaqCtrlBaseImpl* const outputs = bench.openTurned(CtrlInstantDo, mode);
            if (!outputs) {
                return;
            }
            ASSERT_EQ(moduleOf(outputs).getMode(), mode);
            const Bytes masks =
                valuesOf<uint8_t>(TDioFeatures_getDoDataMask(TDioCtrlBase_getFeatures(outputs)));
            Bytes levels;
            for (uint32_t port = 0; port < uint32_t(TDioCtrlBase_getPortCount(outputs)); port++) {
                levels.push_back(levelsOf(port) & masks.at(port));
            }
            const auto expectLevels = [&] {
                Bytes read(levels.size());
                EXPECT_EQ(TInstantDoCtrl_ReadAny(outputs, 0, int32_t(read.size()), read.data()), Success);
                EXPECT_EQ(read, levels);
                for (uint32_t port = 0; port < levels.size(); port++) {
                    EXPECT_EQ(bench.lines().outputs(port), levels[port]) << port;
                }
            };
            EXPECT_EQ(TInstantDoCtrl_WriteAny(outputs, 0, int32_t(levels.size()), levels.data()), Success);
            expectLevels();

            for (int32_t bit = 0; bit < 8; bit++) {
                const bool exists = masks[levels.size() - 1] >> bit & 1;
                const uint8_t other = levels.back() >> bit & 1 ? 0 : 0x80;
                EXPECT_EQ(TInstantDoCtrl_WriteBit(outputs, int32_t(levels.size() - 1), bit, other),
                          exists ? Success : ErrorParamOutOfRange);
                levels.back() ^= uint8_t(exists << bit);
                expectLevels();
            }
        });
    }
}

TEST(DigitalPorts, HalvesThatAreInputsKeepTheirOutputs)
{
    for (const uint32_t product : {ProductKL258BE, ProductKX459B, ProductKX438B}) {
        Bench bench(product);
        DaqCtrlBaseImpl* const outputs = bench.openTurned(CtrlInstantDo);
        bench.lines().connect(1, 0x90);
        writePort(outputs, 1, 0x5C);
        ASSERT_EQ(TDioPort_setDirection(portOf(outputs, 1), LowLinesOut), Success);
        EXPECT_EQ(TDioPort_getDirection(portOf(outputs, 1)), LowLinesOut);

        uint8_t levels = 0xAB;
        EXPECT_EQ(TInstantDoCtrl_WriteAny(outputs, 1, 1, &levels), Success);
        EXPECT_EQ(levels, 0x5B);
        EXPECT_EQ(TInstantDoCtrl_WriteBit(outputs, 1, 5, 1), Success);
        EXPECT_EQ(TInstantDoCtrl_WriteBit(outputs, 1, 2, 1), Success);
        EXPECT_EQ(readPort(bench.open(CtrlInstantDi), 1), 0x9F);
        ASSERT_EQ(TDioPort_setDirection(portOf(outputs, 1), AllLinesOut), Success);
        EXPECT_EQ(bench.lines().outputs(1), 0x5F);
    }
}

TEST(DigitalPorts, OfTheKl236AreNotWrittenWhileTheyAreInputs)
{
    Bench bench(ProductKL236);
    DaqCtrlBaseImpl* const outputs = bench.openTurned(CtrlInstantDo);
    writePort(outputs, 0, 0x11);
    ASSERT_EQ(TDioPort_setDirection(portOf(outputs, 0), AllLinesIn), Success);
    Bytes levels = {0x22, 0x33};
    EXPECT_EQ(TInstantDoCtrl_WriteAny(outputs, 0, 2, levels.data()), Success);
    EXPECT_EQ(levels, (Bytes{0x22, 0x33}));
    EXPECT_EQ(TInstantDoCtrl_WriteBit(outputs, 0, 7, 1), Success);
    turnPorts(outputs, AllLinesOut);
    EXPECT_EQ(bench.lines().outputs(0), 0x11);
    EXPECT_EQ(bench.lines().outputs(1), 0x33);
}

TEST(DigitalPorts, ThatAreFixedTellTheirDirection)
{
    Bench bench(ProductQD679_845);
    EXPECT_EQ(TDioPort_getDirection(portOf(bench.open(CtrlInstantDo), 0)), AllLinesOut);
    EXPECT_EQ(TDioPort_getDirection(portOf(bench.open(CtrlInstantDi), 1)), AllLinesIn);
}

TEST(DigitalPorts, LoseNoBitBetweenTwoThreads)
{
    for (const uint32_t product : {ProductKX679, ProductKX459B, ProductRV343}) {
        Bench bench(product);
        DaqCtrlBaseImpl* const outputs = bench.openTurned(CtrlInstantDo, ModeWriteShared);
        const auto toggle = [&](int32_t bit) {
            for (uint32_t i = 0; i < 2000; i++) {
                TInstantDoCtrl_WriteBit(outputs, 0, bit, i & 1);
                ASSERT_EQ(uint32_t(bench.lines().outputs(0) >> bit & 1), i & 1);
            }
        };
        const std::jthread other(toggle, 1);
        toggle(6);
    }
}

TEST(DigitalPorts, KeepTheLinesThatAnotherProcessHasWritten)
{
    forEachProduct([](Bench& bench) {
        if (DaqCtrlBaseImpl* const outputs = bench.openTurned(CtrlInstantDo, ModeWriteShared)) {
            bench.lines().setOutputs(0, 0x02);
            EXPECT_EQ(TInstantDoCtrl_WriteBit(outputs, 0, 0, 1), Success);
            EXPECT_EQ(bench.lines().outputs(0), 0x03);
        }
    });
}

TEST(DigitalSettings, OfOnePortAreNotUndoneByTheThreadOfAnother)
{
    for (const uint32_t product : {ProductKX679, ProductKODA173}) {
        Bench bench(product);
        const auto change = [](DaqCtrlBaseImpl* control, uint32_t port) {
            DioPortImpl* const own = portOf(control, port);
            const auto changes = objectsOf<DiCosintPortImpl>(TInstantDiCtrl_getDiCosintPorts(control));
            for (uint32_t i = 0; i < 1000; i++) {
                const auto direction = i % 2 ? AllLinesOut : AllLinesIn;
                ASSERT_EQ(TDioPort_setDirection(own, direction), Success);
                ASSERT_EQ(TDioPort_getDirection(own), direction);
                if (direction == AllLinesIn && !changes.empty()) {
                    ASSERT_EQ(TDiCosintPort_setMask(changes.at(port), uint8_t(i)), Success);
                    ASSERT_EQ(TDiCosintPort_getMask(changes.at(port)), uint8_t(i));
                }
            }
        };
        DaqCtrlBaseImpl* const controls[] = {bench.open(CtrlInstantDi), bench.open(CtrlInstantDi)};
        const std::jthread other(change, controls[1], 1);
        change(controls[0], 0);
    }
}

TEST(DigitalSettings, NoiseFiltersAreThoseOfTheFeatures)
{
    forEachProduct([](Bench& bench) {
        DaqCtrlBaseImpl* const inputs = bench.open(CtrlInstantDi);
        const auto filters =
            objectsOf<NosFltChannelImpl>(inputs ? TInstantDiCtrl_getNoiseFilter(inputs) : nullptr);
        const sim::Field masks = bench.lines().model().filterMasks;
        ASSERT_EQ(filters.empty(), masks.size == 0);
        if (filters.empty()) {
            return;
        }
        for (NosFltChannelImpl* filter : {filters.front(), filters.back()}) {
            ASSERT_EQ(TNosFltChannel_setEnabled(filter, true), Success);
        }
        for (NosFltChannelImpl* filter : filters) {
            EXPECT_EQ(TNosFltChannel_getEnabled(filter),
                      filter == filters.front() || filter == filters.back());
        }
        EXPECT_EQ(bench.card.block.get<uint8_t>(masks.offset) & 1, 1);

        MathInterval range = {};
        ASSERT_EQ(TDioFeatures_getDiNoiseFilterBlockTimeRange(TDioCtrlBase_getFeatures(inputs), &range),
                  Success);
        for (const double time : {range.Min, range.Max}) {
            EXPECT_EQ(TInstantDiCtrl_setNoiseFilterBlockTime(inputs, time), Success) << time;
            const double read = TInstantDiCtrl_getNoiseFilterBlockTime(inputs);
            EXPECT_NEAR(read, time, time * 0.002);
            EXPECT_EQ(TInstantDiCtrl_setNoiseFilterBlockTime(inputs, read), Success) << read;
            EXPECT_EQ(TInstantDiCtrl_getNoiseFilterBlockTime(inputs), read);
            TInstantDiCtrl_setNoiseFilterBlockTime(inputs, time == range.Min ? time / 3 : time * 3);
            EXPECT_EQ(TInstantDiCtrl_getNoiseFilterBlockTime(inputs), read);
        }
    });
}

TEST(DigitalSettings, CircuitTypesAndOpenStatesAreThoseOfTheFeatures)
{
    forEachProduct([](Bench& bench) {
        const sim::DigitalLinesModel& model = bench.lines().model();
        if (DaqCtrlBaseImpl* const outputs = bench.open(CtrlInstantDo)) {
            const auto types = valuesOf<DoCircuitType>(
                TDioFeatures_getDoCircuitSelectableTypes(TDioCtrlBase_getFeatures(outputs)));
            ASSERT_EQ(types.empty(), model.circuitTypes.size == 0);
            for (const DoCircuitType type : types) {
                const uint32_t last = model.circuitTypes.size - 1;
                EXPECT_EQ(TDioPort_setDoCircuitType(portOf(outputs, last), type), Success);
                EXPECT_EQ(TDioPort_getDoCircuitType(portOf(outputs, last)), type);
                EXPECT_EQ(bench.card.block.get<uint8_t>(model.circuitTypes.offset + last), type);
            }
        }
        DaqCtrlBaseImpl* const inputs = bench.open(CtrlInstantDi);
        if (inputs && askForSize(moduleOf(inputs), CFG_FeatureDiOpenStates) == Success) {
            EXPECT_EQ(TDioPort_setDiOpenState(portOf(inputs, 2), OpenStateAlternative), Success);
            EXPECT_EQ(TDioPort_getDiOpenState(portOf(inputs, 2)), OpenStateAlternative);
            EXPECT_EQ(bench.card.block.get<uint8_t>(model.openStates.offset + 2), OpenStateAlternative);
        }
    });
}

TEST(DigitalSettings, PowerOnStates)
{
    const struct {
        uint32_t product;
        uint32_t at; // in the block
    } cases[] = {{ProductKL236, 0x61E4}, {ProductKL247B, 0x615E}, {ProductKL258BE, 0x140},
                 {ProductKX459B, 0x749}, {ProductKX438B, 0x263},  {ProductRV339BE, 98},
                 {ProductRV325, 62},     {ProductRV343, 121}};
    for (const auto& row : cases) {
        Bench bench(row.product);
        SCOPED_TRACE(bench.card.product.name);
        DaqCtrlBaseImpl* const outputs = bench.open(CtrlInstantDo);
        EXPECT_EQ(TDioPort_setDoPresetValue(portOf(outputs, 0), 0x3C), Success);
        EXPECT_EQ(TDioPort_getDoPresetValue(portOf(outputs, 0)), 0x3C);
        EXPECT_EQ(bench.card.block.get<uint8_t>(row.at), 0x3C);
        if (bench.isUsbModule()) {
            bench.close();
            bench.card.unplug();
            bench.card.replug();
            bench.openTurned(CtrlInstantDo);
            EXPECT_EQ(bench.lines().outputs(0), 0x3C);
        }
    }
}

TEST(DigitalSettings, FrozenOutputsKeepTheirLevels)
{
    Bench bench(ProductKX474);
    auto& lines = *bench.card.module<sim::FreezingLines>();
    DaqCtrlBaseImpl* const outputs = bench.open(CtrlInstantDo);
    DaqDioModule& module = moduleOf(outputs);
    writePort(outputs, 3, 0x12);
    ASSERT_EQ(writeProperty(module, CFG_DoFreezeEnabled, 7), Success);
    EXPECT_EQ(readProperty<uint32_t>(module, CFG_DoFreezeEnabled), 1u);
    EXPECT_EQ(readProperty<uint32_t>(module, CFG_DoFreezeSignalState), 0u);

    lines.setFreezeSignal(true);
    writePort(outputs, 3, 0x34);
    EXPECT_EQ(lines.outputs(3), 0x12);
    EXPECT_EQ(readProperty<uint32_t>(module, CFG_DoFreezeSignalState), 0xE000001C);
    EXPECT_EQ(writeProperty(module, CFG_DoFreezeSignalState, 0), ErrorPropReadOnly);
    ASSERT_EQ(writeProperty(module, CFG_DoFreezeEnabled, 0), Success);
    EXPECT_EQ(lines.outputs(3), 0x34);
}

TEST(DigitalSettings, TheWatchdogDrivesItsLinesToTheirPattern)
{
    constexpr uint64_t kSecond = 1'000'000;
    for (const uint32_t product : {ProductRV862, ProductKODA161, ProductKODA173, ProductKODA185}) {
        Bench bench(product);
        SCOPED_TRACE(bench.card.product.name);
        DaqCtrlBaseImpl* const outputs = bench.openTurned(CtrlInstantDo);
        DeviceCtrlImpl* const device = TDaqCtrlBase_getDevice(outputs);
        auto& module = *static_cast<DaqDevModule*>(TDeviceCtrl_getDevice(device));
        using Lines = std::array<uint8_t, 6>;
        ASSERT_EQ(writeProperty(module, CFG_DeviceWdtDoEnabled, Lines{0x03}), Success);
        ASSERT_EQ(writeProperty(module, CFG_DeviceWdtDoPattern, Lines{0x09}), Success);
        ASSERT_EQ(writeProperty(module, CFG_DeviceWdtTime, 3), Success);
        for (int i = 0; i < 3; i++) {
            writePort(outputs, 0, 0x06);
            bench.kernel.advance(2 * kSecond);
            EXPECT_EQ(bench.lines().outputs(0), 0x06);
        }
        bench.kernel.advance(kSecond);
        EXPECT_EQ(bench.lines().outputs(0), 0x05);
        EXPECT_EQ(readProperty<uint8_t>(module, CFG_DeviceWdtFlag), 1);
    }
}

} // namespace

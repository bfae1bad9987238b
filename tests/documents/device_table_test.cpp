// docs/devices.md says of each product what a program finds on it.
#include <bit>
#include <fstream>
#include <set>
#include <sstream>

#include <gtest/gtest.h>

#include "kvx_functions.h"
#include "sim/kernel.h"
#include "user/zelutil.h"

namespace {

using Control = std::unique_ptr<DaqCtrlBaseImpl, decltype(&TDaqCtrlBase_Dispose)>;

// Null when the machine's one device does not serve such a control.
Control open(ControlKindBit kind)
{
    Control control(TDaqCtrlBase_Create(kind), TDaqCtrlBase_Dispose);
    const DeviceInformation device = {
        .DeviceNumber = 0, .DeviceMode = ModeWrite, .ModuleIndex = 0, .Description = {}};
    if (ZelFailed(TDaqCtrlBase_setSelectedDevice(control.get(), &device))) {
        control.reset();
    }
    return control;
}

std::string cell(ControlKindBit instant, ControlKindBit clocked, int32_t (*count)(DaqCtrlBaseImpl*))
{
    const Control control = open(instant);
    const int32_t channels = control ? count(control.get()) : 0;
    return channels == 0 ? "" : std::to_string(channels) + (open(clocked) ? " c" : "");
}

int32_t analogInputs(DaqCtrlBaseImpl* control)
{
    return TAiFeatures_getChannelCountMax(TAiCtrlBase_getFeatures(control));
}

int32_t analogOutputs(DaqCtrlBaseImpl* control)
{
    return TAoFeatures_getChannelCountMax(TAoCtrlBase_getFeatures(control));
}

template <XArray* (*masksOf)(DioFeaturesImpl*), DioPortType without>
int32_t lines(DaqCtrlBaseImpl* control)
{
    DioFeaturesImpl* const features = TDioCtrlBase_getFeatures(control);
    const auto element = [](XArray* list, int32_t port) {
        const uint8_t value = *static_cast<uint8_t*>(TArray_getItem(list, port));
        TArray_Dispose(list);
        return value;
    };
    int32_t count = 0;
    for (int32_t port = 0; port < TDioFeatures_getPortCount(features); port++) {
        const uint8_t type = element(TDioFeatures_getPortsType(features), port);
        if (type >= ProgrammablePort) {
            count += 8;
        } else if (type != without) {
            count += std::popcount(element(masksOf(features), port));
        }
    }
    return count;
}

std::string counters()
{
    for (const ControlKindBit kind : {CtrlEventCounter, CtrlFreqMeter, CtrlOneShot, CtrlTimerPulse,
                                      CtrlPwMeter, CtrlPwModulator, CtrlUdCounter, CtrlAbsCounter}) {
        if (open(kind)) {
            return cell(kind, CtrlBfdEventCounter, [](DaqCtrlBaseImpl* control) {
                return TCntrFeatures_getChannelCountMax(TCntrCtrlBase_getFeatures(control));
            });
        }
    }
    return "";
}

struct Product {
    uint32_t id;
    std::string bus;
    std::string driver;
};

std::string rowOf(const Product& product)
{
    sim::Kernel kernel;
    const std::string name = sim::familyOf(product.id) ? kernel.plugIn(product.id).product.name
                                                       : kernel.hangOnBus(product.id).product.name;
    std::ostringstream row;
    row << "| " << name << " | 0x" << std::hex << std::uppercase << product.id << " |";
    for (const std::string& text : {
             product.bus,
             product.driver,
             cell(CtrlInstantAi, CtrlWaveformAi, analogInputs),
             cell(CtrlInstantAo, CtrlBufferedAo, analogOutputs),
             cell(CtrlInstantDi, CtrlBufferedDi, lines<TDioFeatures_getDiDataMask, OutputPort>),
             cell(CtrlInstantDo, CtrlBufferedDo, lines<TDioFeatures_getDoDataMask, InputPort>),
             counters(),
             std::string(open(CtrlCalibration) ? "yes" : ""),
             std::string(open(CtrlFirmware) ? "yes" : ""),
         }) {
        row << ' ' << text << " |";
    }
    return row.str();
}

std::vector<Product> supportedProducts()
{
    sim::Kernel kernel;
    std::vector<Product> products;
    EnumSupportedProductDB(
        [](const char* const* row, void* list) {
            const uint32_t id = uint32_t(std::stoul(row[0], nullptr, 16));
            if (id != ProductKODAFused) {
                static_cast<std::vector<Product>*>(list)->push_back({id, row[2], row[3]});
            }
            return 0;
        },
        &products);
    return products;
}

TEST(DeviceTable, IsTrue)
{
    std::set<std::string> listed;
    std::ifstream document(DEVICE_TABLE);
    for (std::string line; std::getline(document, line);) {
        if (line.find(" | 0x") != std::string::npos) {
            listed.insert(line);
        }
    }
    const std::vector<Product> products = supportedProducts();
    ASSERT_FALSE(products.empty());
    for (const Product& product : products) {
        const std::string row = rowOf(product);
        EXPECT_TRUE(listed.erase(row)) << "The table lacks\n" << row;
    }
    EXPECT_EQ(listed, std::set<std::string>());
}

} // namespace

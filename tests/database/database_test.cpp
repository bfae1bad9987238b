// The functions on the configuration database, on a copy of the seed.
#include <gtest/gtest.h>
#include <string.h>

#include <string>
#include <vector>

#include "property_id.h"
#include "sim/kernel.h"
#include "user/wide_text.h"
#include "user/zelutil.h"

namespace {

constexpr uint32_t kProduct = ProductKX679;

class Database : public testing::Test {
protected:
    ~Database() override { CloseOrvelloConfigDB(); }

    static DEVICE_HWINFO_EX hardware(uint32_t boardId = 3)
    {
        DEVICE_HWINFO_EX device = {};
        device.ProductId = kProduct;
        device.BoardId = boardId;
        device.BusSlot = 7;
        device.DriverSpec = DRVSPEC_OV4;
        strcpy(device.DriverName, "zelkx679");
        strcpy(device.DeviceName, "KX-679");
        return device;
    }

    static int32_t add(const std::string& description)
    {
        DEVICE_HWINFO_EX device = hardware();
        strcpy(device.Description, description.c_str());
        int32_t number = -1;
        EXPECT_EQ(AllocDeviceNumberDB(device, "/dev/daq", &number), Success);
        return number;
    }

    static std::string field(int32_t number, const char* name)
    {
        char text[256] = {};
        uint32_t size = sizeof text;
        return QueryDeviceFieldADB(number, name, &size, text) == Success ? text : "?";
    }

    sim::Kernel m_kernel;
};

TEST_F(Database, GivesTheLowestFreeNumber)
{
    EXPECT_EQ(add("first"), 0);
    EXPECT_EQ(add("second"), 1);
    EXPECT_EQ(add("third"), 2);
    EXPECT_EQ(FreeDeviceNumberDB(1), Success);
    EXPECT_EQ(add("fourth"), 1);
    EXPECT_EQ(add("fifth"), 3);
}

TEST_F(Database, KeepsTextsAsTheyAre)
{
    const std::string texts[] = {
        "Test bench \"A\"", "ProductID", "x'; DROP TABLE device_map; --",
        "温度测量 2",       "100 %s %n", toUtf8(std::wstring(MAX_DEVICE_DESC_LEN - 1, L'温')),
    };
    const int32_t number = add("other");
    for (const std::string& text : texts) {
        SCOPED_TRACE(text);
        EXPECT_EQ(UpdateDeviceFieldADB(number, DFN_DESC, text.c_str()), Success);
        EXPECT_EQ(field(number, DFN_DESC), text);
        uint32_t count = 1;
        DEVICE_RECORD found;
        EXPECT_EQ(QueryDeviceInfoADB(QueryByDescription, text.c_str(), &count, &found), Success);
        EXPECT_EQ(count, 1u);
        wchar_t wide[MAX_DEVICE_DESC_LEN];
        uint32_t size = uint32_t(toWide(text).size() * sizeof(wchar_t)); // without the terminator
        EXPECT_EQ(DeviceGetDescription(number, &size, wide), ErrorBufferTooSmall);
        EXPECT_EQ(size, (text.size() + 1) * sizeof(wchar_t));
        size = sizeof wide;
        EXPECT_EQ(DeviceGetDescription(number, &size, wide), Success);
        EXPECT_EQ(toUtf8(wide), text);
        EXPECT_LE(size, sizeof wide);
    }
    EXPECT_EQ(UpdateDeviceFieldADB(number, "Active\" = 9, \"BoardID", "1"), ErrorConfigDataLost);
    EXPECT_EQ(field(number, DFN_ACTIVE), "1");
}

TEST_F(Database, LeavesTheUsersSettingsAtEachStart)
{
    const int32_t number = add("Boiler 2");
    DEVICE_HWINFO_EX device = hardware(4);
    device.DeviceNumber = uint32_t(number);
    EXPECT_EQ(UpdateDeviceInfoDB(device, "/dev/daq9"), Success);
    EXPECT_EQ(field(number, DFN_DESC), "Boiler 2");
    EXPECT_EQ(field(number, DFN_BOARDID), "4");

    device.ProductId = 0x811;
    EXPECT_EQ(UpdateDeviceInfoDB(device, "/dev/daq9"), Success);
    EXPECT_EQ(field(number, DFN_DESC), "?");
}

TEST_F(Database, ConvertsValuesByTheirType)
{
    const struct {
        PropertyId id;
        const char* text;
        std::vector<uint8_t> value;
        const char* written;
    } cases[] = {
        {CFG_DirectionOfPorts, "1,0x1F,3", {1, 31, 3}, "1,31,3"},
        {CFG_DirectionOfPorts, "1, 0x1F,", {1, 0}, "1,0"},
        {CFG_ChannelCount, "2147483648", {0, 0, 0, 0x80}, "2147483648"},
        {CFG_ConvertClockRatePerChannel,
         "1.5,2",
         {0, 0, 0, 0, 0, 0, 0xF8, 0x3F, 0, 0, 0, 0, 0, 0, 0, 0x40},
         "1.5,2"},
        {CFG_Description, "é", {0xE9, 0, 0, 0, 0, 0, 0, 0}, "é"},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.text);
        uint8_t value[64];
        uint32_t size = 0;
        EXPECT_EQ(PropStringToValueA(each.id, each.text, &size, nullptr), Success);
        EXPECT_EQ(size, each.value.size());
        size--;
        EXPECT_EQ(PropStringToValueA(each.id, each.text, &size, value), ErrorBufferTooSmall);
        EXPECT_EQ(PropStringToValueA(each.id, each.text, &size, value), Success);
        EXPECT_EQ(std::vector<uint8_t>(value, value + size), each.value);

        char text[64];
        uint32_t length = sizeof text;
        EXPECT_EQ(PropValueToStringA(each.id, size, value, &length, text), Success);
        EXPECT_STREQ(text, each.written);
        EXPECT_EQ(length, strlen(text) + 1);
    }
    const MathInterval ranges[] = {{IntervalOfValueRange, -10, 10}, {IntervalOfValueRange, 0, 5}};
    char text[64];
    uint32_t length = sizeof text;
    EXPECT_EQ(PropValueToStringA(CFG_FeatureConvertClockRateRange, sizeof ranges, ranges, &length, text),
              Success);
    EXPECT_STREQ(text, "4,-10,10;4,0,5");
}

TEST_F(Database, WritesOnlyValuesThatItHolds)
{
    const uint32_t one = 1;
    EXPECT_EQ(PropWriteValueDB(kProduct, DaqAi, CFG_FeatureResolutionInBit, sizeof one, &one),
              ErrorPropReadOnly);
    EXPECT_EQ(PropWriteValueDB(kProduct, DaqAi, CFG_CjcChannel, sizeof one, &one), ErrorFuncNotSpted);
    EXPECT_EQ(PropWriteValueDB(kProduct, DaqAi, CFG_CjcChannel, sizeof one, nullptr), ErrorBufferIsNull);
}

TEST_F(Database, NamesTheValuesOfEnumerations)
{
    wchar_t text[64];
    EXPECT_EQ(EnumToStringEx(L"ActiveSignal", RisingEdge, LanguageTraditionalChinese, 64, text), Success);
    EXPECT_STREQ(text, L"上升緣");
    EXPECT_EQ(EnumToString(L"ActiveSignal", RisingEdge, 5, text), ErrorBufferTooSmall);
    EXPECT_STREQ(text, L"");
    int32_t value = 0;
    EXPECT_EQ(StringToEnum(L"ActiveSignal", L"Falling edge", &value), Success);
    EXPECT_EQ(value, FallingEdge);
    EXPECT_EQ(EnumToString(L"propertyid", CFG_ChannelCount, 64, text), Success);
    EXPECT_EQ(StringToEnum(L"PropertyId", text, &value), Success);
    EXPECT_EQ(value, CFG_ChannelCount);

    MathInterval range = {};
    wcscpy(text, L"as before");
    EXPECT_EQ(QueryVrgInfoDB(V_Neg10To10, nullptr, &range, 8, text), Success);
    EXPECT_EQ(double(range.Min), -10);
    EXPECT_STREQ(text, L"as before");
}

} // namespace

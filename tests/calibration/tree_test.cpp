// The trees of all products: their ids, texts and limits.
#include <gmock/gmock.h>

#include "tests/calibration/open_calibration.h"

using testing::ElementsAre;

namespace {

using Cali = DaqCaliModule;

std::wstring rangeName(ValueRange range, int32_t language = LanguageEnglish)
{
    wchar_t name[64] = {};
    EXPECT_EQ(EnumToStringEx(L"ValueRange", range, language, 64, name), Success);
    return name;
}

TEST(Trees, ListTheirSolutionsAndSections)
{
    // clang-format off
    const struct {
        ProductId product;
        Ids solutions;
        Ids sections; // of all of them
    } kCases[] = {
        {ProductKX679,    {1, 2, 3, 4},    {0x101, 0x201, 0x102, 0x202, 0x103, 0x203, 0x303, 0x403, 0x104, 0x204}},
        {ProductKX655,    {1, 2, 3, 4},    {0x01, 0x11, 0x02, 0x12, 0x22, 0x32, 0x03, 0x13, 0x23, 0x33,
                                            0x04, 0x14, 0x24, 0x34, 0x44, 0x54, 0x64, 0x74,
                                            0x84, 0x94, 0xA4, 0xB4, 0xC4, 0xD4, 0xE4, 0xF4}},
        {ProductKL236,    {1, 2, 4, 3, 5}, {0x101, 0x102, 0x202, 0x302, 0x104, 0x204,
                                            0x003, 0x103, 0x203, 0x303, 0x1003, 0x1103, 0x1203, 0x1303,
                                            0x005, 0x105, 0x205, 0x305, 0x1005, 0x1105, 0x1205, 0x1305}},
        {ProductKL247LB,  {1, 2, 4},       {0x101, 0x102, 0x202, 0x302, 0x104, 0x204}},
        {ProductKL980UBE, {1, 2, 3},       {0x101, 0x102, 0x202, 0x302, 0x103, 0x203}},
        {ProductKL258BE,  {1, 2},          {0x101, 0x201, 0x301, 0x102}},
        {ProductKX621,    {1},             {0x101, 0x201, 0x301}},
        {ProductRV862,    {1},             {0x101, 0x201, 0x301}},
        {ProductRV302,    {1, 2},          {0xFF01, 0x001, 0x101, 0x201, 0x301, 0x1001, 0x1101, 0x1201, 0x1301,
                                            0x102, 0x202}},
        {ProductRV874,    {1},             {0x001, 0x101, 0x201, 0x301, 0x401, 0x501, 0x601, 0x701}},
        {ProductKODA249,  {1},             {1}},
    };
    // clang-format on
    for (const auto& [product, solutions, sections] : kCases) {
        const OpenCalibration open(product);
        SCOPED_TRACE(open.m_card.product.name);
        EXPECT_EQ(open.solutions(), solutions);
        Ids found;
        for (const uint32_t solution : solutions) {
            std::ranges::copy(open.sections(solution), std::back_inserter(found));
        }
        EXPECT_EQ(found, sections);
    }
}

TEST(Trees, ListLongRowsOfSections)
{
    // clang-format off
    const struct {
        ProductId product;
        size_t count;
        Ids first;
        uint32_t last;
    } kCases[] = {
        {ProductRV896,    24, {0x001, 0x101, 0x201}, 0x3501},
        {ProductKODA214,  56, {0x001, 0x005, 0x101}, 0x6305},
        {ProductKODA226, 128, {0x001, 0x005, 0x101}, 0x7705},
        {ProductKODA238,  32, {0x001, 0x005, 0x101}, 0x1705},
        {ProductKODA253,  80, {0x001, 0x005, 0x101}, 0x4705},
        {ProductKODA268,  16, {0x001, 0x101, 0x201}, 0x0F01},
    };
    // clang-format on
    for (const auto& [product, count, first, last] : kCases) {
        Ids sections = OpenCalibration(product).sections(1);
        ASSERT_EQ(sections.size(), count);
        EXPECT_EQ(sections.back(), last);
        sections.resize(first.size());
        EXPECT_EQ(sections, first);
    }
}

TEST(Trees, ListTheirSubjects)
{
    // clang-format off
    const struct {
        ProductId product;
        uint32_t section;
        size_t count;
        Ids first;
        uint32_t last;
    } kCases[] = {
        {ProductKX679,   0x201,  14, {0x10201, 0x20201},                           0xE0201},
        {ProductKX679,   0x204,  16, {0x10204},                                    0x100204},
        {ProductKX655,   0x11,    3, {0x11, 0x111},                                0x211},
        {ProductKX655,   0x23,    4, {0x23, 0x123},                                0x323},
        {ProductKL247B,  0x1305,  2, {0x11305},                                    0x21305},
        {ProductKL258BE, 0x301,  16, {0x301, 0x10301, 0x20301, 0x30301, 0x100301}, 0x330301},
        {ProductKL258BE, 0x102,  32, {0x102, 0x10102, 0x20102},                    0xC70102},
        {ProductKX621,   0x101,   1, {},                                           0x20101},
        {ProductKX621,   0x301,  24, {0x301, 0x10301, 0x20301, 0x100301},          0x720301},
        {ProductKX621L,  0x301,  12, {},                                           0x320301},
        {ProductNM527,   0x201,  64, {0x201, 0x10201},                             0x770201},
        {ProductNM527L,  0x201,  32, {},                                           0x370201},
        {ProductKX606A,  0x201,  64, {0x201, 0x10201, 0x20201, 0x30201, 0xA0201},  0x990201},
        {ProductKX606LA, 0x201,  32, {},                                           0x490201},
        {ProductKX634,   0x101,   4, {0x10101},                                    0x40101},
        {ProductKX648,   0x201,   8, {0x201, 0x10201},                             0x70201},
        {ProductKX693,   0x201,  64, {0x201, 0x10201, 0x20201},                    0x3F0201},
        {ProductKX693L,  0x201,  32, {},                                           0x1F0201},
        {ProductRV862,   0x101,   5, {0x101, 0x10101},                             0x40101},
        {ProductRV862,   0x201,  16, {0x201, 0x100201, 0x200201},                  0x330201},
        {ProductRV862,   0x301,   4, {0x301, 0x100301, 0x10301},                   0x110301},
        {ProductRV318,   0xFF01,  1, {},                                           0x1FF01},
        {ProductRV318,   0x1201,  2, {0x11201},                                    0x21201},
        {ProductRV318,   0x202,   1, {},                                           0x20202},
        {ProductRV874,   0x301,   2, {0x10301},                                    0x20301},
        {ProductRV896,   0x3501,  2, {0x13501},                                    0x23501},
        {ProductKODA249, 1,      48, {0, 1},                                       47},
        {ProductKODA214, 0x6305,  1, {},                                           0x6305},
        {ProductKODA268, 0x301,   1, {},                                           0x10301},
    };
    // clang-format on
    for (const auto& [product, section, count, first, last] : kCases) {
        const OpenCalibration open(product);
        SCOPED_TRACE(open.m_card.product.name);
        Ids subjects = open.subjects(section);
        ASSERT_EQ(subjects.size(), count);
        EXPECT_EQ(subjects.back(), last);
        subjects.resize(first.size());
        EXPECT_EQ(subjects, first);
    }
}

TEST(Trees, CopyNoMoreThanHasRoom)
{
    const OpenCalibration open(ProductKL236);
    uint32_t ids[3] = {};
    EXPECT_EQ(open.m_module.getSolutionList(2, ids), 5u);
    EXPECT_THAT(ids, ElementsAre(1, 2, 0));
    wchar_t text[] = L"-------";
    EXPECT_EQ(open.m_module.solution_getDescription(0x0302, 5, text), 15u); // its lowest byte counts
    EXPECT_STREQ(text, L"AI Ca--");
    EXPECT_EQ(open.m_module.solution_getDescription(2, 5, nullptr), 15u);
}

TEST(Trees, ComposeTheirTexts)
{
    constexpr auto kSection = &Cali::section_getDescription;
    constexpr auto kSubject = &Cali::subject_getDescription;
    constexpr auto kInstruction = &Cali::subject_getInstruction;
    constexpr auto kTarget = &Cali::subject_getTargetRange;
    // clang-format off
    const struct {
        ProductId product;
        CalibrationUser::Text operation;
        uint32_t id;
        const wchar_t* text; // null: none; # stands for the range's name
        ValueRange range = V_OMIT;
        int32_t language = LanguageEnglish;
    } kCases[] = {
        {ProductKX679,   kSubject,     0xC0204,  L"CH1, +/-5V, Gain"},
        {ProductKX679,   kSubject,     0x30403,  L"Adjust CH1 Offset Voltage of D/A."},
        {ProductKX679,   kTarget,      0xE0204,  L"9.999772 ~ 9.999924 V"},
        {ProductKX679,   kTarget,      0x30201,  L""},
        {ProductKX679,   kInstruction, 0x999,    L""},
        {ProductKX655,   kSection,     0xB4,     L"AO Manual Calibration Procedure 11"},
        {ProductKX655,   kSection,     0x23,     L"AO Auto Calibration #", V_0To10},
        {ProductKX655,   kSubject,     0xB4,     L"CH1, #, GainVoltage of D/A", V_Neg5To5},
        {ProductKX655,   kTarget,      0xB4,     L" 4.9965 ~ 4.9985"},
        {ProductKX655,   &Cali::solution_getTypeName, 0x23, L"Cali.Solution.AO.Auto"},
        {ProductKL236,   kSection,     0x1305,   L"Calibrate analog output 1, range #", V_0To5},
        {ProductKL236,   kSection,     0x1103,   L"模擬輸出通道1(#)的校準", V_Neg5To5, LanguageTraditionalChinese},
        {ProductKL236,   kInstruction, 0x20104,  L"当增益校准的参数值落在相应的范围内后，你还需要执行偏移的校准", V_OMIT, LanguageSimplifiedChinese},
        {ProductKL236,   kTarget,      0x10102,  nullptr},
        {ProductKL247B,  kTarget,      0x21205,  L"+9.99627 ~ +9.99641 V"},
        {ProductKL258BE, kSubject,     0x030102, L"CH#0, range #, gain calibration", V_Neg5To5},
        {ProductKX621,   kSubject,     0x320301, L"3 Channel gain calibration", V_OMIT, -1},
        {ProductKX621,   kInstruction, 0x320301, nullptr},
        {ProductNM527,   kSubject,     0x360201, L"Channel3, range #, calibrate offset", mV_Neg500To500},
        {ProductKX606A,  kSubject,     0x160201, L"Calibrate analog input channel2(#)", V_Neg12pt5To12pt5},
        {ProductKX606A,  kSubject,     0x30101,  L"参考电压(-10V)的校准", V_OMIT, LanguageSimplifiedChinese},
        {ProductKX634,   kSubject,     0x130201, L"Channel 1, # gain calibration", V_Neg5To5},
        {ProductKX634,   kInstruction, 0x20101,  L"Measure the voltage between TP22 and TP55 by a digital multimeter."},
        {ProductKX648,   kSubject,     0x40201,  L"# Offset calibration", V_Neg2To2},
        {ProductKX693,   kSubject,     0xB0201,  L"5 Channel gain calibration"},
        {ProductRV862,   kSubject,     0x20101,  L"參攷電壓+2V校準", V_OMIT, LanguageTraditionalChinese},
        {ProductRV862,   kSubject,     0x110301, L"Calibrate analog output channel 1 range #", V_Neg1To1},
        {ProductRV862,   kTarget,      0x110301, nullptr},
        {ProductRV302,   kSection,     0x202,    L"Bipolar Offset Calibration and Gain Calibration"},
        {ProductRV302,   kTarget,      0x1FF01,  L"+4.999V ~ +5.001V"},
        {ProductRV318,   kSection,     0x1201,   L"Calibrate analog output 1, range #", V_Neg5To5},
        {ProductRV874,   kSection,     0x501,    L"Channel 5 offset and gain value calibration"},
        {ProductRV874,   kTarget,      0x20001,  L"65519 ~ 65521"},
        {ProductRV896,   kTarget,      0x22501,  L"19.9872 ~ 19.9876 mA"},
        {ProductKODA249, kSubject,     17,       L"CH#1 # Gain", V_Neg5To5},
        {ProductKODA249, kTarget,      59,       L"18.998 mA ~ 19.002 mA"},
        {ProductKODA214, kSection,     0x6305,   L"CH#3 -12~12V Gain"},
        {ProductKODA214, kInstruction, 0x6305,   L""},
        {ProductKODA226, kSection,     0x3701,   L"CH#7 Pt1000 3 Wire Offset"},
        {ProductKODA253, kSubject,     0x4205,   L"Channel2, range #, Calibrate Gain", mA_Neg20To20},
        {ProductKODA268, kSection,     0xF01,    L"CH#3 +-2.5V Gain"},
    };
    // clang-format on
    for (const auto& [product, operation, id, text, range, language] : kCases) {
        const OpenCalibration open(product);
        open.m_module.setLanguageType(language);
        std::optional<std::wstring> expected = text ? std::optional<std::wstring>(text) : std::nullopt;
        if (range != V_OMIT) {
            expected->replace(expected->rfind(L'#'), 1, rangeName(range, language));
        }
        EXPECT_EQ(open.text(operation, id), expected) << open.m_card.product.name << std::hex << " " << id;
    }
}

TEST(Trees, TakeOnlyTheLanguagesThatTheyHave)
{
    EXPECT_EQ(OpenCalibration(ProductKX648).m_module.setLanguageType(3), ErrorParamOutOfRange);
    EXPECT_EQ(OpenCalibration(ProductNM527).m_module.setLanguageType(LanguageEnglish), ErrorFuncNotSpted);
}

TEST(Trees, TellTheLimitsOfEachCode)
{
    constexpr uint32_t kUntouched = 7;
    // clang-format off
    const struct {
        ProductId product;
        uint32_t id;
        uint32_t low;
        Ids highs;
    } kCases[] = {
        {ProductKX679,   0x90204, 0,   {255}},
        {ProductKX679,   0x20201, 0,   {0}},
        {ProductKX655,   0x777,   0,   {0}},
        {ProductKL236,   0x10202, 0,   {255, 255}},
        {ProductKL258BE, 0x20201, 0,   {255}},
        {ProductKX621,   0x20101, 100, {216000}},
        {ProductKX621,   0x10201, 0,   {0xFFFF}},
        {ProductKX621,   0x10301, kUntouched, {}},
        {ProductNM527,   0x999,   0,   {0x3FFF}},
        {ProductKX606A,  0x201,   0,   {0x3FFFF, 0x3FFFF}},
        {ProductKX648,   0x201,   kUntouched, {}},
        {ProductRV862,   0x201,   kUntouched, {}},
        {ProductRV302,   0x20202, 0,   {255, 255}},
        {ProductRV318,   0x20202, 0,   {255, 255, 255}},
        {ProductKODA249, 48,      0,   {0}},
        {ProductKODA226, 0x999,   0,   {0xFFFFFF}},
        {ProductKODA268, 0x10101, 0,   {0xFFFFFFFF}},
    };
    // clang-format on
    for (auto [product, id, low, highs] : kCases) {
        Ids lowsTold(3, kUntouched);
        Ids highsTold(3, kUntouched);
        OpenCalibration(product).m_module.subject_AdjCodeGetRange(id, lowsTold.data(), highsTold.data());
        highs.resize(3, kUntouched);
        EXPECT_EQ(lowsTold[0], low) << std::hex << id;
        EXPECT_EQ(highsTold, highs) << std::hex << id;
    }
}

} // namespace

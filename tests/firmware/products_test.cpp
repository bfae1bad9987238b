// Every product that has firmware: what its items tell, and how an image gets into its flash.
#include <set>

#include "tests/firmware/update.h"
#include "tests/support/products.h"

namespace {

// How the Chinese descriptions are made of the title
enum Chinese { None, Spaced, Unspaced, Untranslated, OfName };

constexpr wchar_t kColdReset[] = L"The device's firmware will be loaded after cold reset!";
constexpr wchar_t kDontClose[] = L"Don't close or remove device during the download processing!Once the "
                                 L"download is complete, please cold reset your computer!";
constexpr wchar_t kNoSleep[] =
    L"Do not close the device before the download process is finished. Entering system sleep mode during "
    L"download process could make the firmware abnormal, and it's needed to execute the download process "
    L"again!";

struct Product {
    uint32_t id;
    const char* name;
    uint32_t address;
    Chinese chinese;
    int32_t foreign = -1001;     // progress after a file with another name
    const char* title = nullptr; // before " FPGA code", if not the name
    const wchar_t* notice = kColdReset;
};

// clang-format off
const Product kProducts[] = {
    {ProductKX679,      "KX-679",     0x200000, None,     -1001, nullptr,   kDontClose},
    {ProductKX679H,     "KX-679H",    0x200000, None,     -1001, nullptr,   kDontClose},
    {ProductQD679,      "QD-679",     0x200000, None,     -1001, nullptr,   kDontClose},
    {ProductQD679_845,  "QD-679",     0x200000, None,     -1001, nullptr,   kDontClose},
    {ProductKX655,      "KX-655",     0x200000, None,     -1001, nullptr,   kDontClose},
    {ProductQD655,      "QD-655",     0x200000, None,     -1001, nullptr,   kDontClose},
    {ProductQD655B,     "QD-655",     0x200000, None,     -1001, "QD-655B", kDontClose},
    {ProductKL236,      "KL-236-BE",  0,        Spaced},
    {ProductKL247B,     "KL-247B",    0,        Spaced,   -1001, "KL-247-BE"},
    {ProductKL247LB,    "KL-247LB",   0,        Spaced,   -1001, "KL-247L-BE"},
    {ProductKL247H,     "KL-247H",    0,        Spaced,   -1001, "KL-247H-AE"},
    {ProductKL258BE,    "KL-258-BE",  0,        Spaced},
    {ProductKX621,      "KX-621",     0x200000, Spaced,   -101},
    {ProductKX621L,     "KX-621L",    0x200000, Spaced,   -101},
    {ProductNM527,      "NM-527",     0x400000, None},
    {ProductNM527L,     "NM-527L",    0x400000, None},
    {ProductKX606A,     "KX-606-A",   0,        Spaced,   -101},
    {ProductKX606LA,    "KX-606L-A",  0,        Spaced,   -101},
    {ProductKX634,      "KX-634",     0,        Spaced},
    {ProductKX648,      "KX-648",     0,        Unspaced},
    {ProductKX693,      "KX-693",     0,        Unspaced},
    {ProductKX693L,     "KX-693L",    0,        Unspaced},
    {ProductKX492BE,    "KX-492-BE",  0,        Unspaced},
    {ProductKX459B,     "KX-459-B",   0,        Unspaced},
    {ProductKX438B,     "KX-438-B",   0,        Unspaced},
    {ProductKX615,      "KX-615",     0x200000, Unspaced, -1001, nullptr,   kNoSleep},
    {ProductKL980UBE,   "KL-980U-BE", 0,        Untranslated},
    {ProductHZ730,      "HZ-730",     0,        Unspaced},
    {ProductKX446,      "KX-446",     0x200000, Unspaced},
    {ProductKX463,      "KX-463",     0x200000, Unspaced},
    {ProductKX474,      "KX-474-BE",  0,        Unspaced},
    {ProductKX412,      "KX-412-BE",  0,        Unspaced},
    {ProductKX492,      "KX-492",     0x200000, Unspaced},
    {ProductKX438,      "KX-438",     0x200000, Unspaced},
    {ProductKX459,      "KX-459",     0x200000, Unspaced},
    {ProductKX416,      "KX-416",     0,        Unspaced},
    {ProductKX412H,     "KX-412H-BE", 0,        Unspaced},
    {ProductKX474H,     "KX-474H-BE", 0,        Unspaced},
    {ProductKX403H,     "KX-403H",    0,        Unspaced},
    {ProductKX405H,     "KX-405H",    0,        Unspaced},
    {ProductKX487DIO,   "KX-487DIO",  0,        Unspaced},
    {ProductKX487DI,    "KX-487DI",   0,        Unspaced},
    {ProductKX487DO,    "KX-487DO",   0,        Unspaced},
    {ProductKX425UH,    "KX-425UH",   0,        Unspaced},
    {ProductKX425U,     "KX-425U",    0,        Unspaced},
    {ProductKX409AH,    "KX-409AH",   0,        Unspaced},
    {ProductKX409DH,    "KX-409DH",   0,        Unspaced},
    {ProductRV862,      "RV-862",     0,        Spaced},
    {ProductRV874,      "RV-874",     0x10000,  Spaced,   -101},
    {ProductRV896,      "RV-896",     0x10000,  Spaced,   -101},
    {ProductRV302,      "RV-302",     0,        None,     -1001, "RV-302A"},
    {ProductRV318,      "RV-318",     0,        None,     -1001, "RV-318B"},
    {ProductRV339BE,    "RV-339-BE",  0x40000,  OfName,   -101,  "RV-339/339L-B"},
    {ProductRV339LBE,   "RV-339L-BE", 0x40000,  OfName,   -101,  "RV-339/339L-B"},
    {ProductRV325,      "RV-325-CE",  0x40000,  Spaced},
    {ProductRV343,      "RV-343-CE",  0x40000,  Spaced,   -101},
    {ProductKODA161,    "KODA-161",   0,        None,     -1001, "KODA-161 module"},
    {ProductKODA173,    "KODA-173",   0,        None,     -1001, "KODA-173 module"},
    {ProductKODA185,    "KODA-185D",  0,        None,     -1001, "KODA-185D module"},
    {ProductKODA214,    "KODA-214",   0,        None,     -1001, "KODA-214 module"},
    {ProductKODA226,    "KODA-226",   0,        None,     -1001, "KODA-226 module"},
    {ProductKODA238,    "KODA-238",   0,        None,     -1001, "KODA-238 module"},
    {ProductKODA249,    "KODA-249",   0,        None,     -1001, "KODA-249 module"},
    {ProductKODA253,    "KODA-253",   0,        None,     -1001, "KODA-253 module"},
    {ProductKODA268,    "KODA-268",   0,        None,     -1001, "KODA-268 module"},
};
// clang-format on

std::wstring noticeNaming(const char* name)
{
    return L"The " + toWide(name) + L"'s firmware will be loaded after cold reset!";
}

std::wstring titleOf(const Product& product)
{
    return toWide(product.title ? product.title : product.name);
}

TEST(Products, WithAFlashAreAllListedHere)
{
    std::set<uint32_t> listed;
    for (const Product& product : kProducts) {
        listed.insert(product.id);
    }
    for (const ProductId product : productsWith<sim::Flash>()) {
        EXPECT_TRUE(listed.contains(product))
            << testing::PrintToString(product) << " is missing in kProducts";
    }
}

TEST(Products, TellOfTheirFirmwareAndTakeAnImage)
{
    const Bytes image = imageOf(9001);
    for (const Product& product : kProducts) {
        SCOPED_TRACE(product.name);
        Update update(product.id);
        update.open();
        EXPECT_EQ(TArray_getLength(TFirmwareCtrl_getFirmwares(update.control)), update.card.slot ? 2 : 1);
        EXPECT_EQ(TFirmware_getDescription(update.item), titleOf(product) + L" FPGA code");
        EXPECT_EQ(TFirmware_getNotice(update.item),
                  update.card.slot ? noticeNaming(product.name) : product.notice);
        EXPECT_STREQ(TFirmware_getVersionOnDevice(update.item), L"1.2.3.4");
        EXPECT_EQ(update.versionOnFile(), L"None");
        EXPECT_EQ(update.progress(), -1001);

        EXPECT_EQ(update.load(fileOf("KX-000", image)), ErrorNotCompatible);
        EXPECT_EQ(update.progress(), product.foreign);
        EXPECT_EQ(update.overwrite(FwMandatory), ErrorFuncNotInited);

        EXPECT_EQ(update.load(fileOf(product.name, image, "1.2.3.5")), Success);
        EXPECT_EQ(update.versionOnFile(), L"1.2.3.5");
        EXPECT_EQ(update.overwrite(FwAbort), Success);
        const bool abortsWhenReady =
            product.id == ProductRV896 || product.id == ProductRV339BE || product.id == ProductRV339LBE;
        EXPECT_EQ(update.progress(), abortsWhenReady ? -1 : 0);

        EXPECT_EQ(update.download(), 100);
        EXPECT_TRUE(update.holds(image));
        EXPECT_EQ(update.flash.contents().address, product.address);
        EXPECT_TRUE(update.card.flash.empty()) << "the private region was written";
    }
}

TEST(Products, SpeakTheirLanguages)
{
    const struct {
        int32_t language;
        std::wstring firmware;
        const wchar_t* notice;
        const wchar_t* none;
        const wchar_t* invalid;
    } languages[] = {
        {1, L"固件", L"设备只有断电重启后才能加载新的固件！", L"未识别！", L"无效！"},
        {2, L"韌體", L"設備只有斷電重啟后才能加載新的韌體！", L"未識別！", L"無效！"},
    };
    for (const Product& product : kProducts) {
        SCOPED_TRACE(product.name);
        Update update(product.id);
        for (const auto& texts : languages) {
            update.close(); // a control asks for a description only once
            const ErrorCode result = TFirmwareCtrl_setLanguageType(update.open().control, texts.language);
            EXPECT_EQ(result, product.chinese == None ? ErrorFuncNotSpted : Success);
            if (result != Success) {
                break;
            }
            const std::wstring title = product.chinese == OfName ? toWide(product.name) : titleOf(product);
            const std::wstring ending = product.chinese == Untranslated ? L" FPGA code"
                                        : product.chinese == Unspaced   ? texts.firmware
                                                                        : L' ' + texts.firmware;
            EXPECT_EQ(TFirmware_getDescription(update.item), title + ending);
            EXPECT_STREQ(TFirmware_getNotice(update.item),
                         product.id == ProductKX615 ? kNoSleep : texts.notice);
            EXPECT_EQ(update.versionOnFile(), texts.none);
            update.load("");
            EXPECT_EQ(update.versionOnFile(), texts.invalid);
        }
    }
}

TEST(Products, OfTheFirstBoardHaveThePlainName)
{
    const Named cards[] = {{ProductKX474, "KX-474"},
                           {ProductKX412, "KX-412"},
                           {ProductKX412H, "KX-412H"},
                           {ProductKX474H, "KX-474H"}};
    for (const auto& [product, name] : cards) {
        Update update(product);
        update.card.block.set<uint16_t>(12, 0xA100);
        EXPECT_EQ(TFirmware_getDescription(update.open().item), toWide(name) + L" FPGA code");
        EXPECT_EQ(update.load(fileOf(name, imageOf(1))), Success);
    }
}

TEST(Products, WithTwoPlacesTakeALargeFileFromZero)
{
    for (const auto& [product, name] :
         {Named{ProductKX679, "KX-679"}, {ProductKX655, "KX-655"}, {ProductKX615, "KX-615"}}) {
        Update update(product);
        const Bytes image = imageOf(0x200000 - 64);
        update.open().load(fileOf(name, image));
        EXPECT_EQ(update.overwrite(), Success);
        while (update.flash.contents().image.empty() && update.progress() >= 0) {
            std::this_thread::yield();
        }
        update.overwrite(FwAbort);
        EXPECT_FALSE(update.flash.contents().image.empty()) << name;
        EXPECT_EQ(update.flash.contents().address, 0u) << name;
    }
}

TEST(Chassis, IsTheSecondItemOfItsModules)
{
    const struct {
        uint32_t id;
        const char* name;
        const wchar_t* description;
    } chassis[] = {
        {0x6270000, "KODA-582", L"KODA-582 8-slot USB chassis FPGA code"},
        {0x7230000, "KODA-593", L"KODA-593 4-slot USB chassis FPGA code"},
        {0x1234, "KODA-571", L"KODA-571 4-slot USB chassis FPGA code"},
    };
    const Bytes image = imageOf(1000);
    for (const auto& [id, name, description] : chassis) {
        Update update(ProductKODA249, 1);
        update.card.block.set(12, id);
        EXPECT_STREQ(TFirmware_getDescription(update.open().item), description);
        EXPECT_EQ(TFirmware_getNotice(update.item), noticeNaming(name));
        // Nobody has asked for its version yet.
        EXPECT_EQ(update.load(fileOf(name, image, "1.0.0.8")), Success);
        EXPECT_STREQ(TFirmware_getVersionOnDevice(update.item), L"1.0.0.7");
        EXPECT_EQ(update.download(), 100);
        EXPECT_TRUE(update.holds(image));
        EXPECT_EQ(update.card.module<sim::Flash>()->contents().commands, 0u);
    }
}

TEST(Chassis, GetsNoFileThatWasLoadedInAnotherOne)
{
    const Bytes image = imageOf(1000);
    Update update(ProductKODA249, 1);
    EXPECT_EQ(update.open().load(fileOf("KODA-571", image)), Success);
    update.card.block.set(12, 0x6270000u);
    EXPECT_EQ(update.download(), -1001);
    EXPECT_EQ(update.flash.contents().commands, 0u);

    EXPECT_EQ(update.load(fileOf("KODA-582", image)), Success);
    EXPECT_EQ(update.download(), 100);
    EXPECT_TRUE(update.holds(image));
}

TEST(Chassis, IsAskedForItsVersionUntilItAnswers)
{
    Update update(ProductKODA161, 1);
    int failures = 2;
    update.card.answer(IOCTL_DEV_DBG_USB_IN, [&](const sim::Request& request) {
        return failures-- > 0 ? EIO : update.flash.serve(request);
    });
    EXPECT_STREQ(TFirmware_getVersionOnDevice(update.open().item), L"255.255.255.255");
    const std::string file = fileOf("KODA-571", imageOf(1));
    EXPECT_EQ(update.load(file), WarningFileMismatch);
    EXPECT_EQ(update.load(file), Success);
    EXPECT_EQ(update.load(file), Success);
    EXPECT_EQ(update.card.requests(IOCTL_DEV_DBG_USB_IN).size(), 3u);
}

} // namespace

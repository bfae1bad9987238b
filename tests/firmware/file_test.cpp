// Which files a firmware module takes, and the rules of its calls.
#include <sys/stat.h>

#include <filesystem>

#include "tests/firmware/update.h"
#include "tests/support/plug_in.h"

namespace {

const Bytes kImage = imageOf(100);

TEST(Files, ThatAreNoFirmwareOfTheDeviceNeverReachIt)
{
    const std::string good = fileOf("RV-302", kImage);
    const std::string bad[] = {
        "",
        good.substr(0, 63),
        good.substr(0, 64),
        "\xAB" + good.substr(1),
        fileOf("RV-318", kImage),
        fileOf("RV-302A", kImage),
        fileOf("rv-302", kImage),
        good.substr(0, 10) + std::string(500, 'x'), // no terminator anywhere
    };
    Update update(ProductRV302);
    update.open();
    for (const std::string& file : bad) {
        SCOPED_TRACE(&file - bad);
        EXPECT_EQ(update.load(good), Success);
        EXPECT_EQ(update.load(file), ErrorNotCompatible);
        EXPECT_EQ(update.versionOnFile(), L"Invalid");
        EXPECT_EQ(update.progress(), -1001);
        EXPECT_EQ(update.overwrite(FwMandatory), ErrorFuncNotInited);

        // Nor when they take the place of one that has passed the check.
        update.load(good);
        save(update.path(), file);
        EXPECT_EQ(update.download(FwMandatory), -1001);
    }
    update.load(good);
    save(update.path(), good.substr(0, good.size() - 1));
    EXPECT_EQ(update.download(), -1001);
    save(update.path(), fileOf("RV-302", kImage, "1.0.0.0"));
    EXPECT_EQ(update.download(), -1001);
    std::filesystem::remove(update.path());
    EXPECT_EQ(update.download(), -1001);
    EXPECT_EQ(update.flash.contents().commands, 0u);
}

TEST(Files, AreFoundByAnyPathThatNamesOne)
{
    Update update(ProductKX634);
    update.open();
    const std::string part = "/" + std::string(200, 'x');
    const std::string folder = update.kernel.folder() + part + part + part + "/größer 固件";
    std::filesystem::create_directories(folder);
    const std::wstring path = save(folder + "/\uFFFD", fileOf("KX-634", kImage));
    EXPECT_EQ(TFirmware_LoadFwFile(update.item, path.c_str()), Success);
    EXPECT_EQ(update.download(), 100);

    ASSERT_EQ(mkfifo((folder + "/pipe").c_str(), 0600), 0);
    const std::wstring wide = toWide(folder);
    for (const std::wstring& none : {wide + L"/missing", wide, wide + L"/pipe", wide + L'/' + wchar_t(0xD800),
                                     std::wstring(5000, L'x'), std::wstring()}) {
        EXPECT_EQ(TFirmware_LoadFwFile(update.item, none.c_str()), ErrorFileOpenFailed);
        EXPECT_EQ(update.versionOnFile(), L"Invalid");
        EXPECT_EQ(update.progress(), -1001);
    }
    EXPECT_EQ(TFirmware_LoadFwFile(update.item, nullptr), ErrorFileOpenFailed);
}

TEST(Files, HaveTheirVersionCompared)
{
    constexpr Named kCommon = {ProductKX634, "KX-634"};
    constexpr Named kFourParts = {ProductKX679, "KX-679"};
    const struct {
        Named device;
        const char* text;
        const wchar_t* shown;
        ErrorCode answer;
    } cases[] = {
        {kCommon, "1.2.3.4", L"1.2.3.4", WarningFileMismatch},
        {kCommon, "1.2.3.4.", L"1.2.3.4", WarningFileMismatch},
        {kCommon, "9.9.9", L"0.9.9.9", WarningFileMismatch},
        {kCommon, "", L"0.0.0.0", WarningFileMismatch},
        {kCommon, "1.2.3.4.5", L"2.3.4.5", Success},
        {kCommon, "300..1.1", L"44.0.1.1", Success},
        {kCommon, "200.0.0.A", L"200.0.0.17", Success},
        {kCommon, "1.1.1.1.1.1.1.1.1.1.2.3.4.56", L"2.3.4.56", Success}, // fills its field
        {kFourParts, "1.2.3.04", L"1.2.3.04", WarningFileMismatch},
        {kFourParts, "1..2.3.5", L"1..2.3.5", Success},
        {kFourParts, "1.256.0.0", L"1.256.0.0", Success},
        {kFourParts, "2.2.3", L"Unknown", ErrorNotCompatible},
        {kFourParts, "2.2.3.4.5", L"Unknown", ErrorNotCompatible},
        {kFourParts, "", L"Unknown", ErrorNotCompatible},
        {{ProductKL980UBE, "KL-980U-BE"}, "0.10.0.00", L"0.10.0.00", WarningFileMismatch},
        {{ProductHZ730, "HZ-730"}, "1.10.0.00", L"1.10.0.00", Success},
    };
    for (const auto& [device, text, shown, answer] : cases) {
        SCOPED_TRACE(text);
        Update update(device.product);
        EXPECT_EQ(update.open().load(fileOf(device.name, kImage, text)), answer);
        EXPECT_EQ(update.versionOnFile(), shown);
        EXPECT_EQ(update.progress(), answer == Success ? 0 : answer == WarningFileMismatch ? -101 : -1001);
    }
}

TEST(Files, ThatAreNotNewerOrForTheSiblingAreWrittenOnDemand)
{
    for (const auto& [file, answer] : {std::pair(fileOf("KX-621", kImage, "1.2.3.4"), WarningFileMismatch),
                                       std::pair(fileOf("KX-621L", kImage), ErrorNotCompatible)}) {
        Update update(ProductKX621);
        EXPECT_EQ(update.open().load(file), answer);
        EXPECT_EQ(update.download(FwNormal), -101);
        EXPECT_EQ(update.flash.contents().commands, 0u);
        EXPECT_EQ(update.download(FwMandatory), 100);
        EXPECT_TRUE(update.holds(kImage));
        EXPECT_EQ(update.overwrite(FwAbort), Success);
        EXPECT_EQ(update.progress(), 100);
    }
}

TEST(Files, StayLoadedWhenTheLanguageChanges)
{
    Update update(ProductKL236);
    update.open().load(fileOf("KL-236-BE", kImage));
    EXPECT_EQ(TFirmwareCtrl_setLanguageType(update.control, 3), ErrorParamOutOfRange);
    EXPECT_EQ(update.versionOnFile(), L"2.0.0.0");
    EXPECT_EQ(TFirmwareCtrl_setLanguageType(update.control, -1), Success);
    EXPECT_EQ(update.versionOnFile(), L"None");
    EXPECT_EQ(update.download(), 100);
}

TEST(Files, AreOnlyCheckedOnADeviceOpenedForReading)
{
    for (const auto& [product, name] : kEachLink) {
        Update update(product);
        EXPECT_EQ(update.open(ModeRead).load(fileOf(name, kImage)), Success);
        EXPECT_EQ(update.overwrite(), ErrorPrivilegeNotHeld);
        EXPECT_EQ(update.progress(), 0);
    }
}

TEST(Items, AreKnownByNumberAndCutTheirTexts)
{
    sim::Kernel kernel;
    const OpenDevice device(kernel.plugIn(ProductKX679));
    DaqFwModule& firmware = *device.module<DaqFwModule>();
    wchar_t text[] = L"......";
    for (const int32_t item : {-1, 1}) {
        for (const auto ask : {&DaqFwModule::getDescription, &DaqFwModule::getNotice,
                               &DaqFwModule::getVersionOnDevice, &DaqFwModule::getVersionOnFile}) {
            EXPECT_EQ((firmware.*ask)(item, 6, text), 0u);
        }
        EXPECT_EQ(firmware.getOverwriteProgressing(item), 0);
        EXPECT_EQ(firmware.LoadFwFile(item, L""), ErrorParamOutOfRange);
        EXPECT_EQ(firmware.Overwrite(item, FwAbort, nullptr), ErrorParamOutOfRange);
    }
    EXPECT_EQ(firmware.Overwrite(0, FwNormal, nullptr), ErrorFuncNotInited);
    EXPECT_EQ(firmware.getVersionOnFile(0, 0, nullptr), 5u);
    EXPECT_EQ(firmware.getVersionOnFile(0, 3, text), 5u);
    EXPECT_STREQ(text, L"Non...");
}

} // namespace

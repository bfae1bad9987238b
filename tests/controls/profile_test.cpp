// XML profiles write the settings of a control's module, and damaged ones do no harm.
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <fstream>

#include "sim/kernel.h"
#include "tests/support/select_fake.h"
#include "user/wide_text.h"

namespace {

class Ai : public FakeModule<DaqAiModule> {
public:
    ErrorCode ReadSamples(uint32_t, uint32_t, void*, double*) override { return Success; }
};

class Profile : public testing::Test {
protected:
    Profile()
    {
        m_ai.set(CFG_FeatureChannelNumberMax, 7);
        m_ai.set(CFG_ScanChannelStart, 0);
        m_ai.set(CFG_ConvertClockRatePerChannel, 1000.0);
        m_ai.refuseWrite(CFG_ConvertClockRatePerChannel, ErrorPropValueOutOfRange);
        m_device.modules[{DaqAi, 0}] = &m_ai;
    }
    ~Profile() override { TDaqCtrlBase_Dispose(m_control); }

    ErrorCode load(const std::string& content, const wchar_t* name = L"profile.xml")
    {
        const std::wstring path = toWide(m_kernel.folder()) + L"/" + name;
        std::ofstream(toUtf8(path)) << content;
        return TDaqCtrlBase_LoadProfile(m_control, path.c_str());
    }

    sim::Kernel m_kernel;
    FakeDevice m_device;
    Ai m_ai;
    DaqCtrlBaseImpl* m_control = TDaqCtrlBase_Create(CtrlInstantAi);
};

std::string settings(const std::string& properties)
{
    return "<?xml version=\"1.0\"?><P><DaqAo/><DaqAi>" + properties + "</DaqAi></P>";
}

std::string property(int id, const char* attribute, const char* value)
{
    return "<p ID=\"" + std::to_string(id) + "\"><Attribute>" + attribute + "</Attribute><Value>" + value +
           "</Value></p>";
}

const std::string kAccepted = property(CFG_ScanChannelStart, "3", "\n 4 ");
const std::string kPassedOver = property(CFG_ScanChannelStart, "2", "5");
const std::string kRefused = property(CFG_ConvertClockRatePerChannel, "1", "1e9");
const std::string kNotSupported = property(CFG_CjcChannel, "1", "2");

TEST_F(Profile, TellsHowMuchOfItWasWritten)
{
    const struct {
        std::string content;
        ErrorCode expected;
    } cases[] = {
        {settings(kAccepted), Success},
        {settings(kPassedOver), Success},
        {settings(kNotSupported), Success},
        {settings(""), Success},
        {settings("text<!-- comment -->" + kAccepted), Success},
        {settings(kAccepted + kRefused), WarningPropPartialFailed},
        {settings(kPassedOver + kRefused), ErrorPropAllFailed},
        {settings(kAccepted + "<p/>"), WarningPropPartialFailed},
        {settings("<p ID=\"61\"><Attribute>1</Attribute></p>"), ErrorPropAllFailed},
        {settings("<p><Attribute/><Value/></p>"), ErrorPropAllFailed},
        {settings("<p ID=\"4294967359\"><Attribute>1</Attribute><Value>4</Value></p>"), ErrorPropAllFailed},
        {"<P><DaqAi ModuleIndex=\"4294967296\">" + kAccepted + "</DaqAi></P>", WarningProfileNotValid},
        {"<P><DaqCounter/></P>", WarningProfileNotValid},
        {"<P><DaqAi ModuleIndex=\"1\">" + kAccepted + "</DaqAi></P>", WarningProfileNotValid},
        {settings(kAccepted).substr(0, 100), WarningProfileNotValid},
        {"no profile", WarningProfileNotValid},
        {"", WarningProfileNotValid},
    };
    ASSERT_EQ(selectFake(m_control, m_device), Success);
    for (const auto& each : cases) {
        m_ai.set(CFG_ScanChannelStart, 0);
        EXPECT_EQ(load(each.content), each.expected) << each.content;
        const bool isWritten =
            each.expected != WarningProfileNotValid && each.content.find(kAccepted) != std::string::npos;
        EXPECT_EQ(m_ai.get<int32_t>(CFG_ScanChannelStart), isWritten ? 4 : 0) << each.content;
    }
}

TEST_F(Profile, IsRefusedWhereItCannotBeWritten)
{
    EXPECT_EQ(load(settings(kAccepted)), ErrorFuncNotInited);
    ASSERT_EQ(selectFake(m_control, m_device), Success);
    EXPECT_EQ(load(settings(kAccepted), L"Prüfstand 电压.xml"), Success);
    EXPECT_EQ(TDaqCtrlBase_LoadProfile(m_control, nullptr), WarningProfileNotValid);
    EXPECT_EQ(TDaqCtrlBase_LoadProfile(m_control, L"/missing"), WarningProfileNotValid);
    EXPECT_EQ(TDaqCtrlBase_LoadProfile(m_control, L"/"), WarningProfileNotValid);
    const std::string pipe = std::string(m_kernel.folder()) + "/pipe";
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    EXPECT_EQ(TDaqCtrlBase_LoadProfile(m_control, toWide(pipe).c_str()), WarningProfileNotValid);
    m_device.mode = ModeRead;
    EXPECT_EQ(load(settings(kAccepted)), ErrorPrivilegeNotHeld);
}

TEST_F(Profile, HasSettingsForEachModule)
{
    m_ai.number = 1;
    ASSERT_EQ(selectFake(m_control, m_device), Success);
    EXPECT_EQ(load("<P><DaqAi>" + property(CFG_ScanChannelStart, "1", "7") +
                   "</DaqAi><DaqAi ModuleIndex=\"1\">" + kAccepted + "</DaqAi></P>"),
              Success);
    EXPECT_EQ(m_ai.get<int32_t>(CFG_ScanChannelStart), 4);
}

} // namespace

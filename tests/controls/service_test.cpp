// Calibration and firmware: the objects that a program walks through, and the texts that they keep.
#include <algorithm>
#include <numeric>

#include "sim/kernel.h"
#include "tests/support/mock_modules.h"
#include "tests/support/select_fake.h"

using testing::_;
using testing::NiceMock;
using testing::Return;

namespace {

// Answers as a module does: with the whole length, and as much of the list as there is room for.
template <class Element>
uint32_t answer(const std::vector<Element>& whole, uint32_t capacity, Element* target)
{
    std::copy_n(whole.begin(), std::min<size_t>(capacity, whole.size()), target);
    return uint32_t(whole.size());
}

std::vector<wchar_t> text(size_t length, wchar_t letter)
{
    std::vector<wchar_t> text(length, letter);
    text.push_back(L'\0');
    return text;
}

template <class Object>
Object* item(XArray* array, int32_t index)
{
    return static_cast<Object*>(TArray_getItem(array, index));
}

class ServiceControls : public testing::Test {
protected:
    ServiceControls() { m_device.modules = {{{DaqCali, 0}, &m_cali}, {{DaqFw, 0}, &m_fw}}; }
    ~ServiceControls() override { TDaqCtrlBase_Dispose(m_control); }

    void select(ControlKindBit kind)
    {
        m_control = TDaqCtrlBase_Create(kind);
        ASSERT_EQ(selectFake(m_control, m_device), Success);
    }

    sim::Kernel m_kernel;
    FakeDevice m_device;
    NiceMock<MockCali> m_cali;
    NiceMock<MockFw> m_fw;
    DaqCtrlBaseImpl* m_control = nullptr;
};

TEST_F(ServiceControls, HandOutTheObjectsOfACalibration)
{
    std::vector<DaqCaliModule::ObjectId> ids(70);
    std::iota(ids.begin(), ids.end(), 100);
    EXPECT_CALL(m_cali, getSolutionList(_, _)).WillOnce([](uint32_t, auto* list) { return *list = 7, 1; });
    EXPECT_CALL(m_cali, solution_getSectionList(7, _, _))
        .Times(2)
        .WillRepeatedly([&](auto, auto n, auto* list) { return answer(ids, n, list); });
    EXPECT_CALL(m_cali, section_BatchStart(169)).WillOnce(Return(ErrorFuncBusy));

    select(CtrlCalibration);
    XArray* const solutions = TCalibrationCtrl_getSolutions(m_control);
    ASSERT_EQ(TArray_getLength(solutions), 1);
    EXPECT_EQ(TCalibrationCtrl_getSolutions(m_control), solutions);
    auto* const solution = item<CaliSolutionImpl>(solutions, 0);
    XArray* const sections = TCaliSolution_getSections(solution);
    TArray_Dispose(sections);
    ASSERT_EQ(TArray_getLength(TCaliSolution_getSections(solution)), 70);
    EXPECT_EQ(TCaliSection_BatchStart(item<CaliSectionImpl>(sections, 69)), ErrorFuncBusy);

    TDaqCtrlBase_Cleanup(m_control);
    EXPECT_EQ(TArray_getLength(TCalibrationCtrl_getSolutions(m_control)), 0);
    EXPECT_EQ(TCalibrationCtrl_setLanguageType(m_control, 1), ErrorFuncNotSpted);
}

TEST_F(ServiceControls, KeepTextsButAskForTheVersionOfAFile)
{
    EXPECT_CALL(m_fw, getCount()).WillOnce(Return(1));
    EXPECT_CALL(m_fw, getNotice(0, _, _)).Times(2).WillRepeatedly([](int32_t, uint32_t n, wchar_t* target) {
        return answer(text(2000, L'n'), n, target);
    });
    EXPECT_CALL(m_fw, getVersionOnFile(0, _, _))
        .WillOnce([](int32_t, uint32_t n, wchar_t* target) { return answer(text(1, L'1'), n, target); })
        .WillOnce([](int32_t, uint32_t n, wchar_t* target) { return answer(text(1, L'2'), n, target); })
        .WillOnce(Return(0));

    select(CtrlFirmware);
    auto* const firmware = item<FirmwareImpl>(TFirmwareCtrl_getFirmwares(m_control), 0);
    ASSERT_TRUE(firmware);
    EXPECT_EQ(std::wstring(TFirmware_getNotice(firmware)), std::wstring(2000, L'n'));
    EXPECT_EQ(std::wstring(TFirmware_getNotice(firmware)).size(), 2000u);
    EXPECT_STREQ(TFirmware_getDescription(firmware), L"");
    EXPECT_STREQ(TFirmware_getVersionOnFile(firmware), L"1");
    EXPECT_STREQ(TFirmware_getVersionOnFile(firmware), L"2");
    EXPECT_STREQ(TFirmware_getVersionOnFile(firmware), L"2");
}

} // namespace

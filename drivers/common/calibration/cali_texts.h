// Texts that the calibrations of several families have in common, word for word.
#ifndef CALI_TEXTS_H
#define CALI_TEXTS_H

#include "drivers/common/calibration/cali_tree.h"

// clang-format off
namespace texts {

// Descriptions
constexpr CaliText kReference = {L"Voltage Reference Calibration", L"参考电压校准", L"參考電壓校準"};
constexpr CaliText kReferenceSection = {L"Voltage reference calibration", L"参考电压校准", L"參考電壓校準"};
constexpr CaliText kNamedReference = {L"Voltage reference calibration: {1}", L"参考电压校准: {1}", L"參考電壓校準: {1}"};
constexpr CaliText kInputs = {L"AI Calibration", L"模拟输入校准", L"模擬輸入校準"};
constexpr CaliText kInputsAutomatic = {L"Analog Input auto calibration", L"模拟输入自动校准", L"模擬輸入自動校準"};
constexpr CaliText kInputChannels = {L"AI Channel Calibration", L"模拟输入通道校准", L"模擬輸入通道校準"};
constexpr CaliText kOutputs = {L"AO Calibration", L"模拟输出校准", L"模擬輸出校準"};
constexpr CaliText kOutputsManual = {L"AO Manual Calibration", L"模拟输出手动校准", L"模擬輸出手動校準"};
constexpr CaliText kOutputRange = {
    L"Calibrate analog output {channel}, range {range}",
    L"模拟输出通道{channel}({range})的校准",
    L"模擬輸出通道{channel}({range})的校準"};
constexpr CaliText kOffset = {L"Offset Calibration", L"偏移校准", L"偏移校準"};
constexpr CaliText kGain = {L"Gain Calibration", L"增益校准", L"增益校準"};

// Instructions
constexpr CaliText kClickStart = {
    L"Click [Start] button to calibrate, and do nothing until the calibration is finished.",
    L"点击启动按钮开始校准，在执行过程中请勿操作板卡。",
    L"點擊啟動按鈕開始校準，在執行過程中請勿操作板卡。"};

constexpr CaliText kOffsetThenGain = {
    L"Firstly, calibrate the offset, then calibrate the gain.",
    L"首先，校准偏移，然后校准增益。",
    L"首先，校準偏移，然後校準增益。"};

constexpr CaliText kThenTheOther = {
    L"When the {kind} calibration parameter is within its own range, you should perform the {other} calibration.",
    L"当{kind}校准的参数值落在相应的范围内后，你还需要执行{other}的校准",
    L"當{kind}校準的參數值處於相應的範圍內后，你還需要執行{other}的校準"};

constexpr CaliText kReferenceFirst = {
    L"The voltage reference must be calibrated using a digital multi-meter (DMM) before performing analog input "
    L"calibration.",
    L"执行模拟输入校准前，请务必先使用数字万用表将参考电压校准通过。",
    L"執行模擬輸入校準前，請務必先使用數位電錶將參考電壓校準通過。"};

constexpr CaliText kRepeatUntilWithin = {
    L"Repeat this step until the DMM reading is within the target range.",
    L"重复此步骤，直到万用表测量的值落在指定的范围内。",
    L"重複此步驟，直到數位電錶測量的值處於指定的範圍內。"};

constexpr CaliText kFollowTheMeter = {
    L"If the DMM reading is too negative, increase the value, and decrease it otherwise. Repeat this step until the "
    L"DMM reading is within the target range.",
    L"如果数字万用表测量的值低于范围内的值，请增加校准值，反之则减小校准值。重复此步骤，直到万用表测量的值落在指定的范围内。",
    L"如果數位電錶的值低於範圍內的值，請增加校準值，反之則減小校準值。重複此步驟，直到數位電錶測量的值處於指定的範圍內。"};

// With the positive and the negative test point
constexpr CaliText kMeasureBetween = {
    L"Measure the voltage between {1} and {2} by a digital multimeter.",
    L"用数字万用表测量{1}和{2}之间的电压。",
    L"用數字萬用表量測{1}和{2}之間的電壓。"};

} // namespace texts
// clang-format on

#endif

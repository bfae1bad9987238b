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
constexpr CaliText kAmplifier = {L"Programmable Gain Amplifier Calibration", L"增益放大器校准", L"增益放大器校準"};
constexpr CaliText kBipolar = {
    L"Bipolar Offset Calibration and Gain Calibration", L"双极性输入范围的偏移和增益校准", L"雙極性輸入範圍的偏移和增益校準"};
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

constexpr CaliText kFeedChannel0 = {
    L"Before performing analog input calibration, be sure to use a digital multimeter to calibrate the reference "
    L"voltage through. Then use the signal generator to connect to AI channel 0, "
    L"provide 4.99V voltage when calibrating gain (need to ensure accuracy), "
    L"and then provide 0V voltage when calibrating offset, "
    L"adjust the calibration value to make the reading value reach the target range.",
    L"执行模拟输入校准前，请务必先使用数字万用表将参考电压校准通过。然后将信号发生器连接到模拟输入通道0，"
    L"校准增益时提供4.99V电压(需确保精度)，校准偏移时提供0V电压，调整校准值，使读数达到目标范围。",
    L"執行模擬輸入校準前，請務必先使用數字萬用表將參考電壓校准通過。然後將信號產生器連接到模擬輸入通道0，"
    L"校準增益時提供4.99V電壓(需確保精度)，校準偏移時提供0V電壓，調整校準值，使讀數達到目標範圍。"};

constexpr CaliText kExecuteOutput = {
    L"Execute the Offset calibration and Gain calibration for analog output {channel}.",
    L"模拟输出通道{channel}的偏移和增益校准。",
    L"模擬輸出通道{channel}的偏移和增益校準。"};

constexpr CaliText kRepeatUntilWithin = {
    L"Repeat this step until the DMM reading is within the target range.",
    L"重复此步骤，直到万用表测量的值落在指定的范围内。",
    L"重複此步驟，直到數位電錶測量的值處於指定的範圍內。"};

constexpr CaliText kFollowTheMeter = {
    L"If the DMM reading is too negative, increase the value, and decrease it otherwise. Repeat this step until the "
    L"DMM reading is within the target range.",
    L"如果数字万用表测量的值低于范围内的值，请增加校准值，反之则减小校准值。重复此步骤，直到万用表测量的值落在指定的范围内。",
    L"如果數位電錶的值低於範圍內的值，請增加校準值，反之則減小校準值。重複此步驟，直到數位電錶測量的值處於指定的範圍內。"};

// With the digits of the meter
constexpr CaliText kMeasureOutput = {
    L"Connect a digital multi-meter (DMM) with precision not less than {1} digits to the output terminals of the "
    L"analog output {channel}.\r\n"
    L"Configure the DMM to DC voltage (DCV) mode, and execute the Offset calibration and Gain calibration.\r\n"
    L"Note: Repeatedly calibrate the offset and gain, these parameters must be within their respective ranges.",
    L"请使用精度高于{1}位数的数字万用表连接到模拟输出通道{channel}的正负极两端上，并将数字万用表切换为数字信号测量模式。"
    L"循环校准偏移量和增益值，当这两个参数均在各自的有效范围内后，再停止校准。",
    L"請使用精度高於{1}位數的數位電錶測量連接到模擬輸出通道{channel}的正負極兩端上，并將數位電錶切換到數字信號量測模式。"
    L"循環校準偏移量和增益值，當這兩個參數均在各自的有效範圍內后，再停止校準。"};

// With the positive and the negative test point
constexpr CaliText kMeasureBetween = {
    L"Measure the voltage between {1} and {2} by a digital multimeter.",
    L"用数字万用表测量{1}和{2}之间的电压。",
    L"用數字萬用表量測{1}和{2}之間的電壓。"};

} // namespace texts
// clang-format on

#endif

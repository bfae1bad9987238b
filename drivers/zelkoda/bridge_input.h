// The analog inputs of the KODA-268: 24 bits, 4 channels, each for a sensor in a bridge that the module
// excites.
#ifndef KODA_BRIDGE_INPUT_H
#define KODA_BRIDGE_INPUT_H

#include "drivers/zelkoda/analog_input.h"
#include "drivers/zelkoda/bridge_sensor.h"

// The output of a bridge, as a part of the voltage that excites it. The narrowest range comes first.
constexpr VRG_INFO kBridgeRanges[] = {
    {uint32_t(V_OMIT), 7, -0.0078125, 0.0078125},
    {uint32_t(V_OMIT), 6, -0.015625, 0.015625},
    {uint32_t(V_OMIT), 5, -0.03125, 0.03125},
    {uint32_t(V_OMIT), 4, -0.0625, 0.0625},
    {uint32_t(V_OMIT), 3, -0.125, 0.125},
    {uint32_t(V_OMIT), 2, -0.25, 0.25},
    {uint32_t(V_OMIT), 1, -0.5, 0.5},
    {uint32_t(V_OMIT), 0, -1, 1},
};

// At four fifths of each range
constexpr CalibrationReference kBridgeReferences[] = {
    {7, 0.00625, 0}, {6, 0.0125, 0}, {5, 0.025, 0}, {4, 0.05, 0},
    {3, 0.1, 0},     {2, 0.2, 0},    {1, 0.4, 0},   {0, 0.8, 0},
};

// Programs describe the sensor of each channel in place of its settings. The bandwidth is the resistance of
// the bridge, and with `iepe` it is excited with half the voltage.
constexpr AiSpec kInputs268 = {
    .channels = 4,
    .ranges = kBridgeRanges,
    .calibration = {.codes = 0x94, .codeSize = 4, .shift = 8, .references = kBridgeReferences},
    .codeMask = 0xFFFFFFFF,
    .codeBits = 32,
    .channelCount = 0x30,
    .connection = {.bytes = 0x34, .internal = true},
    .gain = {0x38},
    .bandwidth = {0x40},
    .iepe = {.bytes = 0x3C, .internal = true},
};

constexpr FixedRate kRates268[] = {
    {2.5, 0}, {5, 1},    {10, 2},    {16.66, 3}, {20, 4},    {50, 5},     {60, 6},     {100, 7},
    {400, 8}, {1200, 9}, {2400, 10}, {4800, 11}, {7200, 12}, {14400, 13}, {19200, 14}, {25600, 15},
};

constexpr BufferedInputSpec kClockedInputs268 = clockedInputs<0x15C>(fixedClock(kRates268));

// Registers of the module's controller, five for each channel. The codes are those of the excitation that is
// selected; the others were made for one kind of sensor.
enum BridgeRegister : uint32_t {
    OffsetCode,
    GainCode,
    SensorOffset,
    SensorGain,
    AdjustedKind,
    BridgeRegisters
};

constexpr uint32_t bridgeRegister(uint32_t channel, BridgeRegister which)
{
    return channel * BridgeRegisters + which;
}

class BridgeInputs : public FixedRateInputs {
    static constexpr uint32_t kChannels = kInputs268.channels;

    // What all programs know of the sensors, for each channel. Only the plug-in writes it into the block.
    static constexpr uint32_t kGaugeFactors = 0x44;
    static constexpr uint32_t kPoissonRatios = 0x64;
    static constexpr uint32_t kSensorKinds = 0x84;

public:
    static constexpr BlockRange kOwnSettings = {kGaugeFactors, kSensorKinds + kChannels * sizeof(SensorKind) -
                                                                   kGaugeFactors};

    BridgeInputs(DeviceModule& device, const AiSpec& spec, const BufferedInputSpec& bufferedSpec,
                 std::span<const FixedRate> rates);

    // The sensor rests: from now on it reads 0 as it is.
    ErrorCode RunSensorCalibration(int32_t channel, const CalibrationData*) override;

    void scale(const void* raw, double* values, uint32_t count, const ChannelList& scan,
               uint32_t position) const override;

protected:
    ErrorCode property(const PropertyAccess& access) override;
    uint32_t calibrationPair(uint32_t channel, const VRG_INFO& range) const override;

private:
    // What the module keeps of a sensor that was adjusted
    struct Adjustment {
        int32_t offset = 0; // at its place in a sample
        float gain = 0;     // 0: none, and that of the calibration counts
    };
    // What a program has written; nothing for a channel that stays as it is.
    using NewSensors = std::array<std::optional<BridgeSensor>, kChannels>;

    BridgeSensor sensorInForce(uint32_t channel) const;
    SensorKind sharedKind(uint32_t channel) const;
    std::string describe(uint32_t channel) const;

    ErrorCode readKinds(const PropertyAccess& access) const;
    ErrorCode readDescription(const PropertyAccess& access) const;
    ErrorCode writeDescription(const PropertyAccess& access);
    bool parse(std::string_view text, NewSensors& sensors) const;
    ErrorCode setUp(NewSensors& sensors);
    void keep(uint32_t channel, const BridgeSensor& sensor);

    ErrorCode loadAdjustments();
    float calibratedGain(uint32_t channel) const;
    ErrorCode readAtRest(uint32_t channel, uint32_t& sample);
    std::optional<uint32_t> sampleOfZero(uint32_t channel) const;

    BridgeSensor m_sensors[kChannels];
    Adjustment m_adjustments[kChannels];
    bool m_described = false; // by this program
};

#endif

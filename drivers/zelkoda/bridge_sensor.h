// The sensors that a KODA-268 reads through bridges: what programs say of them, and what their output means.
#ifndef BRIDGE_SENSOR_H
#define BRIDGE_SENSOR_H

#include <stdint.h>

#include <string>
#include <string_view>

#include "drivers/common/device/bounds.h"

enum class SensorKind : int32_t { StrainGauge = 0, Scaled = 1 };

// The output of a bridge is a part of the voltage that excites it.
struct BridgeSensor {
    SensorKind kind = SensorKind::Scaled;
    MeasureType bridge = {};
    uint32_t resistance = 0; // of the bridge, in ohms
    double excitation = 5;   // volts
    double lowest = 0;       // what the program expects: readings stay between these
    double highest = 1;

    // Strain gauge
    int32_t method = 0; // how its parts lie on the material
    double gaugeFactor = 0;
    double poissonRatio = 0;

    // Scaled sensor
    double factor = 10;
    double offset = 0;

    bool hasBridge() const
    {
        return bridge == MeasureFullBridge || bridge == MeasureHalfBridge || bridge == MeasureQuarterBridge;
    }

    // From the output of a strain gauge's bridge to the strain and back, with its gauge factor and its
    // Poisson ratio. The strain is NaN when there is no such way to wire the bridge, or no gauge factor.
    using Formula = double (*)(double value, double gaugeFactor, double poissonRatio);
    struct Wiring {
        Formula strainOf;
        Formula outputOf;
    };
    Wiring wiring() const;
    // Of the bridge, between the lowest and the highest reading.
    Bounds expectedOutputs() const;

    // "{type:2;vex:5.00;...}", as programs read and write it. They may leave out what shall stay, but for
    // resistance, gauge factor and Poisson ratio.
    std::string describe() const;
    void take(std::string_view description);
};

#endif

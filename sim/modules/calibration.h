// What every simulated device with calibration has: converters that can be given an error, and trims that it
// keeps in three sets: those at work, the saved ones and the gold backup. A derived class says how a driver
// reaches the trims and what they do.
//
// A new device has no error, and trims that are right for that.
#ifndef ZELK_SIM_CALIBRATION_H
#define ZELK_SIM_CALIBRATION_H

#include <map>

#include "sim/module.h"
#include "sim/modules/back_end.h"

namespace sim {

class AnalogInput;
class AnalogOutput;
class Card;

struct ConverterError {
    double offset = 0; // as a part of the range's span
    double gain = 0;   // 0.01 makes all values 1 % larger

    double applyTo(double value, double span) const { return value * (1 + gain) + offset * span; }
};

class ZEL_EXPORT Calibration : public Module, public FrontEnd, public BackEnd {
public:
    struct Errors {
        ConverterError inputs = {};
        ConverterError outputs = {};
        double amplifier = 0; // volts of offset before the inputs' amplifier, where that has a trim
        double reference = 0; // like a gain
    };
    void setErrors(const Errors& errors);
    // The device stays busy and takes no command.
    void hang(bool hangs = true);
    // The device takes codes for its trims as if all were well, but keeps the old ones.
    void ignoreCodes();

    // A device keeps some trims once for each range: in banks.
    struct Trim {
        uint32_t number;
        uint32_t bank = 0;

        auto operator<=>(const Trim&) const = default;
    };
    using Trims = std::map<Trim, uint32_t>;
    Trims changedTrims() const; // the trims at work that are not as from the factory

    // No calibration source is switched on, and every range is as the kernel driver has set it.
    virtual bool atRest() const = 0;
    // What a meter reads at the test points of the voltage reference.
    virtual double testPoints() const { return 0; }

protected:
    // The analog modules stand before it in the family's list.
    explicit Calibration(Card& card);

    void powerUp() override { m_working = m_saved; }
    // Inputs are noisy while a calibration has to do with them, so that a mean resolves parts of a code.
    double noise() override;
    virtual bool sourceIsOn() const { return false; }

    virtual uint32_t factoryCode(Trim trim) const = 0;
    uint32_t code(Trim trim) const;
    double turn(Trim trim) const { return double(code(trim)) - factoryCode(trim); } // from its factory code
    void setCode(Trim trim, uint32_t code);
    // 0x70 loads, 0x71 saves, 0x72 and 0x73 do so with the gold backup. False for any other number.
    bool runStorageCommand(uint32_t command);

    Card& m_card;
    AnalogInput* const m_inputs; // null where the device has none
    AnalogOutput* const m_outputs;
    Errors m_errors;
    bool m_hangs = false;
    Trims m_working;
    Trims m_saved;
    Trims m_gold;

private:
    bool m_hasErrors = false;
    bool m_ignoresCodes = false;
    double m_noise = 0;
};

} // namespace sim

#endif

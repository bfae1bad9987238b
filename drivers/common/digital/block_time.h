// A noise filter blocks pulses that are shorter than its block time. The hardware knows the time by a code;
// these are the scales between the two. Times are those of `CFG_NoiseFilterOverallBlockTime`.
#ifndef BLOCK_TIME_H
#define BLOCK_TIME_H

#include "zelkctrl.h"

class BlockTimeScale {
public:
    struct Choice {
        uint32_t code;
        ErrorCode answer; // a warning when the time lies beyond the scale
    };

    virtual Choice choose(double time) const = 0;
    virtual double timeOf(uint32_t code) const = 0;
    // The time, or the end of the scale when it lies beyond.
    virtual double limit(double time) const;

protected:
    ~BlockTimeScale() = default;
};

// The code counts thousandths, up to 255. A negative time gives the longest.
class EvenTimes final : public BlockTimeScale {
public:
    constexpr explicit EvenTimes(uint32_t leastCode)
        : m_leastCode(leastCode)
    {
    }

    Choice choose(double time) const override;
    double timeOf(uint32_t code) const override;

private:
    uint32_t m_leastCode;
};

// Each code doubles the time of the one before.
class DoublingTimes : public BlockTimeScale {
public:
    struct Sheet {
        double unit; // the time of code 0
        double shortest;
        double longest;
        bool roundedTop = false; // the highest code reads as `longest`, which is not quite its time
        bool zeroIsNone = false; // code 0 reads as no time at all
    };

    constexpr explicit DoublingTimes(Sheet sheet)
        : m_sheet(sheet)
    {
    }

    Choice choose(double time) const override;
    double timeOf(uint32_t code) const override;
    double limit(double time) const override;

private:
    Sheet m_sheet;
};

// Four times to choose from: 0.00128, 0.01024, 0.16384 and 1.31.
class FourTimes final : public BlockTimeScale {
public:
    constexpr explicit FourTimes(double longest) // that is taken without a warning
        : m_longest(longest)
    {
    }

    Choice choose(double time) const override;
    double timeOf(uint32_t code) const override;

private:
    double m_longest;
};

// Scales that several families have.
constexpr EvenTimes kThousandths(1);
constexpr DoublingTimes kTimesFrom20({.unit = 20e-6, .shortest = 20e-6, .longest = 83.9, .roundedTop = true});
constexpr DoublingTimes kTimesFrom25({.unit = 25e-6, .shortest = 25e-6, .longest = 105, .roundedTop = true});

#endif

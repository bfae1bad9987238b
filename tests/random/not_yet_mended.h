// What random runs leave out as long as it is known to fail. Each line goes with its mend.
#ifndef NOT_YET_MENDED_H
#define NOT_YET_MENDED_H

struct NotYetMended {
    bool aStartHearsTheEndOfTheRunBefore = false;
    bool anUnderrunTellsNoCount = false;
    bool aRefillMeetsAStop = false;
    bool theCyclesOfAPortAreAnothers = false;
    bool aControlStartsTheCountersOfAnother = false;
    bool anOverrunTakesWhatCameSince = false;
};
constexpr NotYetMended kNotYetMended;

#endif

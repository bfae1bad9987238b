// What random runs leave out as long as it is known to fail. Each line goes with its mend.
#ifndef NOT_YET_MENDED_H
#define NOT_YET_MENDED_H

struct NotYetMended {
    bool aStartHearsTheEndOfTheRunBefore = true;
    bool aStatusAmidAScanTellsTooMuch = true;
    bool anUnderrunTellsNoCount = true;
    bool aRefillMeetsAStop = true;
    bool theCyclesOfAPortAreAnothers = true;
    bool aRefusedRequestHasLastingEffects = true;
    bool aControlStartsTheCountersOfAnother = true;
    bool anOverrunTakesWhatCameSince = true;
};
constexpr NotYetMended kNotYetMended;

#endif

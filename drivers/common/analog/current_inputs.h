// Cards whose ranges `mA_0To20` and `mA_4To20` measure +-10 V at 2 mA per volt. Their tables of ranges hold
// the limits of that voltage.
#ifndef CURRENT_INPUTS_H
#define CURRENT_INPUTS_H

#include "user/zelutil.h"

// What programs get for each volt: 2 in these ranges, else 1.
double unitsPerVolt(const VRG_INFO& range);

// Turns the line of a range into the two pieces that all maps of such a card have. A current never reads less
// than the low end of its range.
void addSecondPiece(const VRG_INFO& range, SCALE_TABLE* table);

#endif

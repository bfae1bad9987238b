// The parts of the digital controls.
#ifndef CSCL_DIO_OBJECTS_H
#define CSCL_DIO_OBJECTS_H

#include "cscl/base/sub_object.h"

struct DioPortImpl : SubObject {};

struct DioFeaturesImpl : SubObject {};

// A channel whose edges raise an interrupt.
struct DiintChannelImpl : SubObject {};

// A port of which any change raises an interrupt.
struct DiCosintPortImpl : SubObject {};

// A port of which one pattern raises an interrupt.
struct DiPmintPortImpl : SubObject {};

struct ScanPortIds {
    PropertyId start;
    PropertyId count;
    PropertyId map;
    PropertyId sectionLength;
    PropertyId sectionCount;
    PropertyId cycles;
};

constexpr ScanPortIds kDiScanPort = {CFG_DiScanPortStart,     CFG_DiScanPortCount,    CFG_DiScanEnabledPort,
                                     CFG_DiPortSectionLength, CFG_DiPortSectionCount, CFG_DiPortCycles};
constexpr ScanPortIds kDoScanPort = {CFG_DoScanPortStart,     CFG_DoScanPortCount,    CFG_DoScanEnabledPort,
                                     CFG_DoPortSectionLength, CFG_DoPortSectionCount, CFG_DoPortCycles};

// The ports that a buffered control scans, and the record of what it does.
struct ScanPortImpl : SubObject {
    const ScanPortIds& ids;
};

#endif

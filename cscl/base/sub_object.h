// A part of a control that programs reach by its address: a channel, a clock, the features. It keeps no
// settings of its own; it reads and writes the properties of the module that its control works with.
#ifndef CSCL_SUB_OBJECT_H
#define CSCL_SUB_OBJECT_H

#include "cscl/base/daq_ctrl_base.h"
#include "cscl/base/property.h"

// For settings that a prepared control has to prepare again with.
constexpr int kSettingRules = WhenNotRunning | ThenNotify;

struct SubObject {
    DaqCtrlBaseImpl* owner = nullptr;
    uint32_t tag = 0; // which one of several: the number of a channel, port, counter or trigger

    Lent<DaqModule> module() const { return owner->module(); }

    // ---- One number ----

    template <class Value>
    Value value(PropertyId id, Stored<Value> preset = {}) const
    {
        return readValue<Value>(module(), id, preset);
    }
    template <class Value>
    ErrorCode setValue(PropertyId id, Value value, int rules = 0) const
    {
        const ErrorCode refusal = owner->checkRules(rules);
        return refusal ? refusal : notify(writeValue(module(), id, value), rules);
    }

    // ---- The object's own element of a list ----

    template <class Value>
    Value element(PropertyId id, Stored<Value> preset = {}) const
    {
        return Value(readElement<Stored<Value>>(module(), id, tag, preset));
    }
    template <class Value>
    ErrorCode setElement(PropertyId id, Value value, int rules = 0) const
    {
        return setElementAs<Stored<Value>>(id, value, rules);
    }
    // An element of a list of bytes.
    uint8_t byteElement(PropertyId id) const { return readElement<uint8_t>(module(), id, tag); }
    ErrorCode setByteElement(PropertyId id, uint8_t value, int rules = 0) const
    {
        return setElementAs<uint8_t>(id, value, rules);
    }

    // ---- A map with one byte for each channel or port ----

    ErrorCode map(PropertyId id, uint32_t count, void* map) const;
    // A prepared control has to prepare again with it.
    ErrorCode setMap(PropertyId id, uint32_t count, const void* map) const;

    // ---- What the module offers ----

    bool offers(PropertyId id) const { return isOffered(module(), id); }
    int32_t channelCount() const { return int32_t(GetChannelCountMax(module())); }
    // After any answer but `Success` the range is empty and of type 10.
    ErrorCode range(PropertyId id, MathInterval& range) const;
    XArray* list(PropertyId id) const { return readList<int32_t>(module(), id); }
    XArray* byteList(PropertyId id) const { return readList<uint8_t>(module(), id); }
    XArray* widenedList(PropertyId id) const { return readList<uint8_t, int32_t>(module(), id); }

protected:
    template <class Element>
    ErrorCode setElementAs(PropertyId id, Element value, int rules) const
    {
        const ErrorCode refusal = owner->checkRules(rules);
        return refusal ? refusal
                       : notify(writeElement<Element>(module(), id, tag, value, rules & EvenIfEqual), rules);
    }

    ErrorCode notify(ErrorCode result, int rules) const;
};

#endif

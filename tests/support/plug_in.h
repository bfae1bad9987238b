// A device opened through the factory of its real plug-in, and closed with the object.
#ifndef PLUG_IN_H
#define PLUG_IN_H

#include <dlfcn.h>

#include <stdexcept>
#include <string>

#include "sim/card.h"
#include "user/daq_module.h"

class PlugIn {
public:
    using Factory = ErrorCode (*)(int32_t, AccessMode, DaqDevModule**);

    explicit PlugIn(const std::string& driver)
        : m_library(dlopen(("lib" + driver + ".so").c_str(), RTLD_NOW | RTLD_LOCAL))
        , create(m_library ? Factory(dlsym(m_library, "ZelkDeviceObjectCreate")) : nullptr)
    {
    }
    PlugIn(const PlugIn&) = delete;
    PlugIn& operator=(const PlugIn&) = delete;
    ~PlugIn()
    {
        if (m_library) {
            dlclose(m_library);
        }
    }

private:
    void* const m_library;

public:
    const Factory create; // null when there is no such plug-in
};

class OpenDevice {
public:
    explicit OpenDevice(const sim::Card& card, AccessMode mode = ModeWrite)
        : OpenDevice(card.family.driver, card.number, mode)
    {
    }
    OpenDevice(const char* driver, int32_t number, AccessMode mode)
        : m_driver(driver)
        , m_plugIn(driver)
        , result(m_plugIn.create ? m_plugIn.create(number, mode, &m_device) : ErrorDriverNotFound)
    {
    }
    OpenDevice(const OpenDevice&) = delete;
    OpenDevice& operator=(const OpenDevice&) = delete;
    ~OpenDevice()
    {
        if (m_device) {
            m_device->Close();
        }
    }

    DaqDevModule* operator->() const { return m_device; }
    DaqDevModule* get() const { return m_device; }

    // A function module; null when the device does not have it.
    template <class Module>
    Module* module() const
    {
        if (!m_device) {
            throw std::runtime_error(m_driver + " opens no device: error " + std::to_string(result));
        }
        DaqModule* found = nullptr;
        m_device->GetModule(Module::Kind, 0, found);
        return static_cast<Module*>(found);
    }

private:
    const std::string m_driver;
    PlugIn m_plugIn;
    DaqDevModule* m_device = nullptr;

public:
    const ErrorCode result;
};

#endif

// One call that the libraries make to the machine fails, to show that nothing breaks and nothing stays open.
//
//     MachineFault::sweep([&](MachineFault& fault) {
//         OpenDevice device(card); // cannot fail yet
//         fault.arm();
//         ...
//     });
#ifndef MACHINE_FAULT_H
#define MACHINE_FAULT_H

#include <errno.h>
#include <sys/mman.h>

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <fstream>
#include <functional>
#include <string>
#include <thread>

#include <gtest/gtest.h>

#include "linux/ioctls.h"
#include "sim/event_device.h"
#include "user/platform.h"
#include "user/zelutil.h"

class MachineFault {
public:
    enum Call { None, Exists, Open, Request, Map };

    // Runs the scene until it gets through: in the first run the first call after `arm` fails, in the second
    // run the second one, and so on. Of a long scene, only the first calls need all be tried; after `dense`
    // of them, the position is doubled each time.
    static void sweep(const std::function<void(MachineFault&)>& scene, uint32_t dense = ~0u)
    {
        install();
        CloseHandle(CreateEvent(nullptr, 0, 0, nullptr)); // the event device stays open from now on
        MachineFault& fault = get();
        for (uint32_t position = 0;; position += position < dense ? 1 : position) {
            fault.reset(position);
            const InUse before = InUse::now();
            scene(fault);
            fault.disarm();
            EXPECT_EQ(InUse::now(), before) << "left open after " << fault.description();
            if (fault.failed() == None) {
                break;
            }
        }
    }

    // Runs a scene once, in which a device refuses the request that comes after so many others, or does it
    // but answers too late. False when there were not as many.
    static bool refuseOne(uint32_t requestsBefore, const std::function<void()>& scene, bool isDone = false)
    {
        install();
        MachineFault& fault = get();
        fault.reset(requestsBefore);
        fault.m_onlyDevices = true;
        fault.m_isDone = isDone;
        fault.arm();
        scene();
        fault.disarm();
        return fault.failed() != None;
    }

    // For a test that starts the libraries' threads before the sweep: first, but after the simulated kernel.
    // The calls stay in place for good, since the threads go on making them.
    static void install()
    {
        static const bool installed = replaceCalls();
        (void)installed;
    }

    // With `forGood`, all calls after that one fail too, until `disarm`.
    void arm(bool forGood = false)
    {
        m_lasts = forGood;
        m_armed = true;
    }
    void disarm() { m_armed = false; }
    // For scenes with threads that wait for events all the time. Before `arm`.
    void spareOtherThreads() { m_onlyThread = std::this_thread::get_id(); }

    Call failed() const { return m_failed; }
    uint32_t request() const { return m_request; } // that failed, if it was one

    std::string description() const
    {
        static constexpr const char* kNames[] = {"no failure", "no such node", "failed open",
                                                 "failed request ", "failed mapping"};
        return kNames[m_failed] + (m_failed == Request ? std::to_string(m_request) : "");
    }

private:
    // What a device may hold.
    struct InUse {
        size_t descriptors;
        size_t mappings;
        size_t events;

        bool operator==(const InUse&) const = default;

        static InUse now()
        {
            InUse use = {};
            use.descriptors =
                size_t(std::ranges::distance(std::filesystem::directory_iterator("/proc/self/fd")));
            std::ifstream maps("/proc/self/maps");
            for (std::string line; std::getline(maps, line);) {
                use.mappings += line.find("simulated card") != std::string::npos;
            }
            use.events = sim::EventDevice::get().count();
            return use;
        }
    };

    MachineFault() = default;

    // Threads of the libraries may ask it until the process ends.
    static MachineFault& get()
    {
        static MachineFault& fault = *new MachineFault;
        return fault;
    }

    static bool replaceCalls()
    {
        s_machine = zelPlatform;
        zelPlatform.exists = [](const char* path) { return !get().fails(Exists) && s_machine.exists(path); };
        zelPlatform.open = [](const char* path, int flags) {
            return get().fails(Open) ? -1 : s_machine.open(path, flags);
        };
        zelPlatform.ioctl = [](int descriptor, unsigned long request, uintptr_t argument) {
            // What only gives back cannot fail.
            const bool fault = request != IOCTL_KLIB_CLOSE_EVENT && get().fails(Request, uint32_t(request));
            const bool isDone = !fault || get().m_isDone;
            const int result = isDone ? s_machine.ioctl(descriptor, request, argument) : -1;
            return fault ? -1 : result;
        };
        zelPlatform.mmap = [](void* address, size_t length, int protection, int flags, int descriptor,
                              off_t offset) {
            return get().fails(Map) ? MAP_FAILED
                                    : s_machine.mmap(address, length, protection, flags, descriptor, offset);
        };
        zelPlatform.copyDescriptor = [](int descriptor, int target) {
            return get().fails(Open) ? -1 : s_machine.copyDescriptor(descriptor, target);
        };
        zelPlatform.moveMapping = [](void* address, size_t length, void* target) {
            return get().fails(Map) ? MAP_FAILED : s_machine.moveMapping(address, length, target);
        };
        return true;
    }

    void reset(uint32_t callsBefore)
    {
        m_armed = false;
        m_onlyThread = std::thread::id();
        m_onlyDevices = false;
        m_isDone = false;
        m_callsBefore = callsBefore;
        m_failed = None;
        m_request = 0;
    }

    bool fails(Call call, uint32_t request = 0)
    {
        const std::thread::id only = m_onlyThread;
        const bool isDevices = call == Request && request >> 8 != IOCTL_MAGIC_KLIB; // which has the events
        if (!m_armed || (m_onlyDevices && !isDevices) ||
            (only != std::thread::id() && only != std::this_thread::get_id()) ||
            (m_failed != None && !m_lasts)) {
            return false;
        }
        if (m_failed == None) {
            if (m_callsBefore-- != 0) {
                return false;
            }
            m_failed = call;
            m_request = request;
        }
        errno = EIO;
        return true;
    }

    inline static ZelPlatform s_machine;

    std::atomic<bool> m_armed = false;
    std::atomic<bool> m_lasts = false;
    std::atomic<std::thread::id> m_onlyThread;
    std::atomic<bool> m_onlyDevices = false;
    std::atomic<bool> m_isDone = false;
    std::atomic<uint32_t> m_callsBefore = 0;
    std::atomic<Call> m_failed = None;
    std::atomic<uint32_t> m_request = 0;
};

#endif

// One way into the flash of a device, made for one download. A link waits with its worker's `pause`, and
// gives up as soon as the worker shall stop.
#ifndef FW_LINK_H
#define FW_LINK_H

#include <stdint.h>

#include <span>

// The steps of a download, of which its progress is the part that is done.
struct FwSteps {
    uint32_t erases = 0;
    bool erasesShown = true; // otherwise the progress stays at 0 until the first block is written
    uint32_t blockSize;
    uint32_t closing;         // steps that are counted after the last block
    uint32_t retryPause = 20; // milliseconds before a block is sent again
};

struct FwBlock {
    uint32_t offset; // in the image
    std::span<const uint8_t> data;
    uint32_t sum; // of all bytes of the image so far, these included
};

// Every operation answers false when it has failed.
class FwLink {
public:
    static constexpr uint32_t kAttempts = 3;

    virtual ~FwLink() = default;

    virtual FwSteps steps() const = 0;
    virtual bool erase(uint32_t /*sector*/) { return true; }
    // One attempt.
    virtual bool write(const FwBlock& block) = 0;
    // Waits until the device can take what follows a block.
    virtual bool settle() { return true; }
    // After the last block: whether the device accepts the image.
    virtual bool finish() { return true; }
};

#endif

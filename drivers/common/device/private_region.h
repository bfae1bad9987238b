// A small memory on a card that belongs to the programs: some bytes under a signature of their choice. The
// card reads and writes it through its mailbox.
#ifndef PRIVATE_REGION_H
#define PRIVATE_REGION_H

#include "drivers/common/device/mailbox.h"
#include "drivers/common/device/patience.h"

struct PrivateRegionSpec {
    uint32_t capacity = 0; // in bytes, without the signature; 0: the card has no private region
    uint32_t address = 0;  // on the card; 0: it cannot be used
    uint32_t dataAt = Mailbox::kDataAt;
    Patience patience = {.looks = 1'000'000, .milliseconds = 1};
    bool readable = true;
    bool acknowledged = true; // the card says whether it stored the data
};

// What most cards have.
constexpr PrivateRegionSpec kPrivateRegion = {.capacity = 128, .address = 0x7FF000};

// What digital cards have: it takes data but never gives them back.
constexpr PrivateRegionSpec writeOnlyRegion(uint32_t address, bool acknowledged = false)
{
    return {
        .capacity = 252,
        .address = address,
        .dataAt = 32,
        .patience = {.looks = 1, .milliseconds = 100},
        .readable = false,
        .acknowledged = acknowledged,
    };
}

class PrivateRegion {
public:
    PrivateRegion(const PrivateRegionSpec& spec, const DaqKernStub& kernel, Mailbox& mailbox)
        : m_spec(spec)
        , m_kernel(kernel)
        , m_mailbox(mailbox)
    {
    }

    ErrorCode read(uint32_t signature, uint32_t length, uint8_t* data);
    ErrorCode write(uint32_t signature, uint32_t length, const uint8_t* data);

private:
    bool isFree(Patience patience) const;
    bool isDone() const;

    const PrivateRegionSpec& m_spec;
    const DaqKernStub& m_kernel;
    Mailbox& m_mailbox;
};

#endif

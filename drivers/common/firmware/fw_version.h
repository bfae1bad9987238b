// Versions of firmware: four numbers of a byte each, the first in the highest.
#ifndef FW_VERSION_H
#define FW_VERSION_H

#include <stdint.h>

#include <optional>
#include <string>
#include <string_view>

std::wstring dottedText(uint32_t version); // as "1.2.3.4"

// What a device makes of the version text in a file.
struct FileVersion {
    std::optional<uint32_t> number; // without one the file is refused
    std::wstring shown;
};

// The last four numbers count, and are shown as they were understood: "1.2.300" is 0.1.2.44.
FileVersion readVersion(std::string_view text);
// The last four numbers count, and the text is shown as it stands.
FileVersion readVersionVerbatim(std::string_view text);
// There must be exactly four numbers, and one above 255 carries over. The text is shown as it stands.
FileVersion readFourPartVersion(std::string_view text);

#endif

// Finds a code of 24 bits in steps that get 16 times finer whenever the reading has jumped over its window.
#ifndef RV862_CODE_SEARCH_H
#define RV862_CODE_SEARCH_H

#include <stdint.h>

#include <functional>
#include <optional>

struct CodeSearch {
    struct Window {
        uint32_t low;
        uint32_t high;

        bool holds(uint32_t reading) const { return reading >= low && reading <= high; }
    };

    Window window;
    bool readingFalls = false; // as the code rises
    uint32_t retries = 0;      // of the finest steps
    std::function<bool(uint32_t code)> apply;
    std::function<std::optional<uint32_t>()> measure;

    // Starts at `code`. When it succeeds, that is the one applied last.
    bool find(uint32_t& code) const;

private:
    enum class Outcome { Found, Jumped, Unmeasured, AtLimit };

    Outcome walk(uint32_t& code, uint32_t step, std::optional<bool>& wasBelow) const;
};

#endif

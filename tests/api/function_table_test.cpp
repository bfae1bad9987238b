// The function tables and the exported names are binary interface: every function stands in its slot, and the
// library exports exactly the functions that programs may call by name.
#include <algorithm>
#include <dlfcn.h>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <memory>
#include <regex>
#include <set>
#include <string>
#include <vector>

#include "zelkctrl.h"

namespace {

enum Access { Exported, TableOnly, Empty, Reserved };

struct Slot {
    std::string table;
    int index;
    std::string function;
    Access access;
};

const Slot kSlots[] = {
#include "tests/api/slots.inc"
};

class Library : public testing::Test {
protected:
    void SetUp() override { ASSERT_TRUE(m_library) << dlerror(); }

    void* find(const std::string& function) { return dlsym(m_library, function.c_str()); }

    const ZelLibrary& record()
    {
        return *reinterpret_cast<decltype(&KvxOrvelloLibInitialize)>(find("KvxOrvelloLibInitialize"))();
    }

    const void* const* table(const std::string& name)
    {
        const ZelLibrary& library = record();
        const void* table = name == "global" ? static_cast<const void*>(library.global)
                            : name == "base" ? static_cast<const void*>(library.base)
                            : name == "ai"   ? static_cast<const void*>(library.ai)
                            : name == "ao"   ? static_cast<const void*>(library.ao)
                            : name == "dio"  ? static_cast<const void*>(library.dio)
                                             : static_cast<const void*>(library.cntr);
        return static_cast<const void* const*>(table);
    }

    std::set<std::string> exportedFunctions()
    {
        Dl_info info;
        dladdr(find("KvxOrvelloLibInitialize"), &info);
        const std::string command = std::string("nm -D --defined-only ") + info.dli_fname;
        const std::unique_ptr<FILE, int (*)(FILE*)> listing(popen(command.c_str(), "r"), pclose);
        std::set<std::string> names;
        char name[256];
        while (fscanf(listing.get(), "%*s %*s %255s", name) == 1) {
            names.insert(name);
        }
        return names;
    }

private:
    void* m_library = dlopen("libzelkor.so", RTLD_NOW | RTLD_LOCAL);
};

TEST_F(Library, HandsOutOneRecord)
{
    EXPECT_EQ(&record(), &record());
    EXPECT_EQ(record().version, 4);
    EXPECT_EQ(record().reserved, 0);
}

TEST_F(Library, HoldsEveryFunctionInItsSlot)
{
    for (const Slot& slot : kSlots) {
        SCOPED_TRACE(slot.table + " " + std::to_string(slot.index) + " " + slot.function);
        const void* function = table(slot.table)[slot.index];
        if (slot.access == Empty) {
            EXPECT_EQ(function, nullptr);
            continue;
        }
        EXPECT_NE(function, nullptr);
        if (slot.access == Exported) {
            EXPECT_EQ(function, find(slot.function));
        }
    }
}

TEST_F(Library, ExportsTheClassFunctionsAndNoOthers)
{
    std::set<std::string> expected;
    for (const Slot& slot : kSlots) {
        if (slot.access == Exported && slot.function[0] == 'T') {
            expected.insert(slot.function);
        }
    }
    std::set<std::string> exported = exportedFunctions();
    std::erase_if(exported, [](const std::string& name) { return name.starts_with("Kvx"); });
    EXPECT_EQ(exported, expected);
}

TEST_F(Library, ExportsWhatThePublicHeadersDeclare)
{
    const std::regex prototype(R"(^ZEL_API [^(]*\b(\w+)\()");
    std::set<std::string> declared;
    for (const auto& entry : std::filesystem::directory_iterator(HEADER_FOLDER)) {
        std::ifstream header(entry.path());
        for (std::string line; std::getline(header, line);) {
            if (std::smatch match; std::regex_search(line, match, prototype)) {
                declared.insert(match[1]);
            }
        }
    }
    std::vector<std::string> differences;
    std::ranges::set_symmetric_difference(declared, exportedFunctions(), std::back_inserter(differences));
    EXPECT_EQ(differences, std::vector<std::string>());
}

} // namespace

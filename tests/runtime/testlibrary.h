// A library file for a test, with entries of any bytes.
#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstddef>
#include <filesystem>
#include <string>
#include <vector>

#include "shr/library.h"

// Makes an empty library file in the temporary directory and removes it when the object goes.
// Entries are written and read through the path, and each call opens the library anew, so a test
// sees what is really in the file. The path contains the process id and the test's name, which
// keeps parallel runs apart. Copies are forbidden, since the first one to go would remove the file
// of the other.
class test_library {
  public:
    // Two libraries in one test need different names; with the same name the second would remove
    // the file of the first.
    explicit test_library(const char* name = "library")
        : file_(std::filesystem::temp_directory_path() /
                (std::string(name) + std::to_string(getpid()) + "." + test_name() + ".ovl")),
          path_(file_.u16string()) {
        std::filesystem::remove(file_);
        EXPECT_EQ(shr_lib_create(nullptr, path_.c_str(), nullptr), SHR_LIB_OK);
    }
    ~test_library() { std::filesystem::remove(file_); }
    test_library(const test_library&) = delete;
    test_library& operator=(const test_library&) = delete;

    const char16_t* path() const { return path_.c_str(); }
    // Benchmarks use libraries, too, without a current test.
    static const char* test_name() {
        const testing::TestInfo* test = testing::UnitTest::GetInstance()->current_test_info();
        return test ? test->name() : "none";
    }

    void put(const char16_t* entry, const std::vector<std::byte>& bytes) {
        shr_lib* lib = shr_lib_open(nullptr, path(), SHR_LIB_READ_WRITE);
        ASSERT_EQ(shr_lib_entry_open(lib, entry, SHR_LIB_READ_WRITE, nullptr), SHR_LIB_OK);
        auto length = static_cast<std::uint32_t>(bytes.size());
        EXPECT_EQ(shr_lib_entry_write(lib, bytes.data(), length), length);
        EXPECT_EQ(shr_lib_entry_close(lib), SHR_LIB_OK);
        shr_lib_close(lib);
    }
    void put(const char16_t* entry, std::string_view bytes) {
        auto* start = reinterpret_cast<const std::byte*>(bytes.data());
        put(entry, std::vector<std::byte>(start, start + bytes.size()));
    }

    // Returns an empty vector both for an entry that can't be opened and for one without bytes.
    // The length has to be asked for first, to size the buffer.
    std::vector<std::byte> get(const char16_t* entry) const {
        std::vector<std::byte> bytes;
        shr_lib* lib = shr_lib_open(nullptr, path(), SHR_LIB_READ);
        shr_lib_entry_data data{};
        if (shr_lib_entry_open(lib, entry, SHR_LIB_READ, nullptr) == SHR_LIB_OK &&
            shr_lib_entry_info(lib, entry, &data) == SHR_LIB_OK) {
            bytes.resize(data.length);
            shr_lib_entry_read(lib, bytes.data(), data.length);
        }
        shr_lib_close(lib);
        return bytes;
    }

    // Returns the names of all entries in their order, separated by blanks.
    std::string names() const {
        std::string all;
        shr_lib* lib = shr_lib_open(nullptr, path(), SHR_LIB_READ);
        // The callback captures nothing, so it can be passed as a plain function pointer; the
        // string reaches it through context.
        auto collect = [](const shr_lib_entry* entry, void* context) {
            std::u16string_view name = entry->name;
            auto& text = *static_cast<std::string*>(context);
            if (!text.empty()) text += ' ';
            text.append(name.begin(), name.end());
        };
        shr_lib_enum_entries(lib, nullptr, collect, &all);
        shr_lib_close(lib);
        return all;
    }

  private:
    // Must stay before path_, which is initialised from it.
    std::filesystem::path file_;
    std::u16string path_;
};

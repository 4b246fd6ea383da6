// Any bytes as a library in memory, alone or at the end of a program.
#include "shr/library.h"

#include "shr/library_image.h"

#include <string>
#include <vector>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    shr::library::image_bytes all{reinterpret_cast<const std::byte*>(data), size};
    shr::library::image_bytes image = shr::library::find_image(all);
    // With no image found inside, the whole input is tried as one.
    if (image.empty()) image = all;
    shr_lib* lib = shr_lib_open_image(nullptr, image.data(), image.size());
    if (!lib) return 0;
    // This name is tried even when the library does not list it, so opening also meets names that
    // may be absent.
    std::vector<std::u16string> names{u"a.win"};
    auto add = [](const shr_lib_entry* entry, void* found) {
        static_cast<std::vector<std::u16string>*>(found)->emplace_back(entry->name);
    };
    shr_lib_enum_entries(lib, u".*", add, &names);
    for (const std::u16string& name : names) {
        shr_lib_entry_data info;
        // An entry may refuse to open. Once it is open, its length must be known and exactly that
        // many bytes must be read, or the run traps.
        if (shr_lib_entry_open(lib, name.c_str(), SHR_LIB_READ, nullptr) != SHR_LIB_OK) continue;
        if (shr_lib_entry_info(lib, name.c_str(), &info) != SHR_LIB_OK) __builtin_trap();
        std::vector<char> bytes(info.length);
        if (shr_lib_entry_read(lib, bytes.data(), info.length) != info.length) __builtin_trap();
        shr_lib_entry_close(lib);
    }
    shr_lib_close(lib);
    return 0;
}

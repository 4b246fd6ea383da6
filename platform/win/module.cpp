#include "win/module.h"

#include <dlfcn.h>
#include <link.h>
#include <sys/mman.h>
#include <unistd.h>

#include <filesystem>
#include <mutex>

#include "win/error.h"
#include "win/file.h"
#include "win/utf8.h"

namespace win {

namespace {

// A module's handle is the C library's `link_map` of it.
const link_map* entry_of(HMODULE module) { return reinterpret_cast<const link_map*>(module); }

// Removes ".dll". Returns true as well for a bare name without any ending, which means the same.
bool strip_ending(std::string& name) {
    const std::size_t base = name.find_last_of("/\\") + 1, dot = name.rfind('.');
    if (dot == std::string::npos || dot < base) return base == 0;
    if (strcasecmp(name.c_str() + dot, ".dll") != 0) return false;
    name.resize(dot);
    return true;
}

// A shared object that is built into the program. The system's loader takes only files, so it gets a file in
// memory when it is first loaded. That stays open, or loading it again would make a second copy.
struct program_part {
    std::string name;
    std::span<const std::byte> image;
    file contents = {};

    // Returns an empty path when memory is short.
    std::string path() {
        if (!contents) {
            file memory(memfd_create(name.c_str(), MFD_CLOEXEC), true);
            if (!memory || !memory.write({reinterpret_cast<const char*>(image.data()), image.size()}))
                return {};
            contents = std::move(memory);
        }
        return "/proc/self/fd/" + std::to_string(contents.descriptor());
    }
};
struct program_parts {
    std::mutex lock;
    std::vector<program_part> all;
};
// Made at first use, since parts are registered while the process starts.
program_parts& parts() {
    static program_parts* all = new program_parts;
    return *all;
}

// The caller holds the lock. Returns null when no part has this name.
program_part* find_part(const std::string& name) {
    for (program_part& each : parts().all)
        if (strcasecmp(each.name.c_str(), name.c_str()) == 0) return &each;
    return nullptr;
}

// Returns an empty path when no part has this name.
std::string path_of_part(const std::string& name) {
    const std::lock_guard guard(parts().lock);
    program_part* const part = find_part(name);
    return part ? part->path() : std::string();
}

std::vector<std::string> candidates(std::string name) {
    if (!strip_ending(name)) return {name};
    std::replace(name.begin(), name.end(), '\\', '/');
    const std::size_t slash = name.rfind('/');
    if (std::string part = path_of_part(name.substr(slash + 1)); !part.empty()) return {part};
    const std::string own = to_utf8(runtime_folder()) + '/' + name.substr(slash + 1) + ".so";
    if (slash != std::string::npos) return {name + ".so", own};
    return {own, name + ".so", "lib" + name + ".so"};
}

}  // namespace

std::u16string module_path(HMODULE module) {
    std::error_code failed;
    const char* name = module ? entry_of(module)->l_name : "";
    const auto path = *name ? std::filesystem::absolute(name, failed)
                            : std::filesystem::read_symlink("/proc/self/exe", failed);
    return from_utf8(path.native());
}

HMODULE module_of(const void* address) {
    dl_find_object found;
    if (_dl_find_object(const_cast<void*>(address), &found) != 0) return nullptr;
    // dlsym searches a library that the program was linked with only after dlopen has been called for it.
    const char* name = found.dlfo_link_map->l_name;
    if (void* opened = *name ? dlopen(name, RTLD_NOW | RTLD_NOLOAD) : nullptr) dlclose(opened);
    return reinterpret_cast<HMODULE>(found.dlfo_link_map);
}

HMODULE hold_module(HMODULE module) {
    return module ? static_cast<HMODULE>(dlopen(entry_of(module)->l_name, RTLD_NOW | RTLD_NOLOAD)) : nullptr;
}

std::u16string load_failure(const char16_t* name) {
    // Only the first place where LoadLibraryW looks gives a useful reason.
    void* module = dlopen(candidates(to_utf8(name)).front().c_str(), RTLD_NOW | RTLD_LOCAL);
    const char* reason = module ? nullptr : dlerror();
    if (module) dlclose(module);
    return from_utf8(reason ? reason : "it can be loaded now");
}

std::u16string runtime_folder() {
    const std::u16string path = module_path(module_of(reinterpret_cast<const void*>(&runtime_folder)));
    return path.substr(0, path.rfind(u'/'));
}

void register_module(const char* name, std::span<const std::byte> image) {
    std::string part = name;
    strip_ending(part);
    const std::lock_guard guard(parts().lock);
    parts().all.push_back({std::move(part), image});
}

// /proc/self would be the started program, which has other descriptors, so the path names this process.
std::string program_file(const std::string& name) {
    constexpr std::string_view own = "/proc/self";
    const std::string part = path_of_part(name);
    if (part.empty()) return to_utf8(runtime_folder()) + '/' + name;
    return "/proc/" + std::to_string(getpid()) + part.substr(own.size());
}

std::span<const std::byte> registered_module(std::string name) {
    strip_ending(name);
    const std::lock_guard guard(parts().lock);
    const program_part* const part = find_part(name);
    return part ? part->image : std::span<const std::byte>();
}

}  // namespace win

std::uint32_t GetModuleFileNameW(HMODULE module, char16_t* buffer, std::uint32_t capacity) {
    const std::u16string path = win::module_path(module);
    if (!capacity) return 0;
    const std::size_t length = path.copy(buffer, capacity - 1);
    buffer[length] = 0;
    if (length == path.size()) return static_cast<std::uint32_t>(length);
    SetLastError(ERROR_INSUFFICIENT_BUFFER);
    return capacity;
}

HMODULE LoadLibraryW(const char16_t* name) {
    if (name && *name)
        for (const std::string& path : win::candidates(win::to_utf8(name)))
            if (void* module = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL))
                return static_cast<HMODULE>(module);
    SetLastError(ERROR_MOD_NOT_FOUND);
    return nullptr;
}

bool FreeLibrary(HMODULE module) {
    if (module && dlclose(module) == 0) return true;
    SetLastError(ERROR_INVALID_HANDLE);
    return false;
}

void* GetProcAddress(HMODULE module, const char* name) {
    void* found = dlsym(module ? static_cast<void*>(module) : RTLD_DEFAULT, name);
    if (!found) SetLastError(ERROR_PROC_NOT_FOUND);
    return found;
}

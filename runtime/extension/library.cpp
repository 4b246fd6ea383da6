#include "library.h"

#include <map>
#include <mutex>

#include "shr/trace.h"
#include "win/guard.h"
#include "win/module.h"

namespace extension {

namespace {

struct loaded_libraries {
    std::mutex lock;
    std::map<HMODULE, std::weak_ptr<library>> all;

    std::shared_ptr<library> find(HMODULE module) const {
        auto found = all.find(module);
        return found == all.end() ? nullptr : found->second.lock();
    }
};

// Never destroyed: threads may use it while the process ends.
loaded_libraries& loaded() {
    static auto& libraries = *new loaded_libraries;
    return libraries;
}

// Functions of libraries that this one is linked with are found by name, too.
void* function_of(HMODULE module, const char* name) {
    void* found = GetProcAddress(module, name);
    return found && win::module_of(found) == module ? found : nullptr;
}

// False when it crashes.
bool read_width(library& asked) {
    void* found = function_of(asked.module, "OVX_GetVersion");
    const auto get_version = reinterpret_cast<OVLibraryFunctions<IOV_Session>::get_version>(found);
    const std::optional<win_exception> crash =
        win::guard([&] { asked.is_wide = get_version && get_version() > 0xFFFF; });
    if (crash) shr_log_exception(&*crash, "OVX_GetVersion");
    return !crash;
}

}  // namespace

library::library(HMODULE its_module, const char16_t* its_path)
    : path(its_path),
      module(its_module),
      create_object(function_of(module, "OVX_CreateNonVisualObject")),
      create_visual_object(function_of(module, "OVX_CreateVisualObject")),
      invoke_global_function(function_of(module, "OVX_InvokeGlobalFunction")),
      draw_visual_object(function_of(module, "OVX_DrawVisualObject")),
      notify(function_of(module, "OVX_Notify")) {}

library::~library() { FreeLibrary(module); }

// What a library does while it is loaded, and asked, is foreign code: no lock is held then.
std::shared_ptr<library> library::load(const char16_t* path) {
    HMODULE module = nullptr;
    if (const std::optional<win_exception> crash = win::guard([&] { module = LoadLibraryW(path); }))
        shr_log_exception(&*crash, "LoadLibraryW");
    if (!module) return nullptr;
    auto made = std::make_shared<library>(module, path);
    {
        std::lock_guard lock(loaded().lock);
        if (std::shared_ptr<library> present = loaded().find(module)) return present;
    }
    if (!read_width(*made)) return nullptr;
    std::lock_guard lock(loaded().lock);
    if (std::shared_ptr<library> present = loaded().find(module)) return present;
    loaded().all[module] = made;
    return made;
}

std::shared_ptr<library> library::find(const void* module) {
    if (!module) return nullptr;
    const HMODULE around = win::module_of(module);
    std::lock_guard lock(loaded().lock);
    return loaded().find(around ? around
                                : reinterpret_cast<HMODULE>(reinterpret_cast<std::uintptr_t>(module)));
}

}  // namespace extension

#include "library.h"

#include <map>
#include <mutex>

#include "entrypoints.h"
#include "shr/trace.h"
#include "win/guard.h"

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

// Asks the library whether it uses UTF-16 texts. Returns false when it crashes.
bool read_width(library& asked) {
    const auto get_version =
        entry_point<OVLibraryFunctions<IOV_Session>::get_version>(asked.module, "OVX_GetVersion");
    const std::optional<win_exception> crash =
        win::guard([&] { asked.is_wide = get_version && get_version() >= first_wide_version; });
    if (crash) shr_log_exception(&*crash, "OVX_GetVersion");
    return !crash;
}

}  // namespace

library::library(HMODULE its_module, const char16_t* its_path)
    : path(its_path),
      module(its_module),
      create_object(entry_point<void*>(module, "OVX_CreateNonVisualObject")),
      create_visual_object(entry_point<void*>(module, "OVX_CreateVisualObject")),
      invoke_global_function(entry_point<void*>(module, "OVX_InvokeGlobalFunction")),
      draw_visual_object(entry_point<void*>(module, "OVX_DrawVisualObject")),
      notify(entry_point<void*>(module, "OVX_Notify")) {}

library::~library() { FreeLibrary(module); }

// No lock is held while foreign code runs, as it does when a library is loaded and asked.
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

/*
 * Keeps the handle of the rich-text library, looks up its functions by name, and offers small
 * helpers for rich-text windows. Loading, freeing and replacing the handle take a lock, while
 * lookups just read the atomic handle. Without a loaded library a lookup gives null, so callers
 * must be ready for that.
 */
#include "richtext/library.h"

#include <atomic>
#include <mutex>

#include "entries.h"
#include "gui/window.h"
#include "shr/dynlib.h"

namespace {

using namespace richtext;

constexpr char16_t library_name[] = u"ovrtc190.dll";

std::mutex changing;
std::atomic<HMODULE> library{nullptr};

}  // namespace

void* richtext::find_entry(const char* name) {
    // Read once, so that the check and the lookup use the same handle even if another thread
    // changes it.
    const HMODULE module = library;
    return module ? shr_get_proc_address(module, name) : nullptr;
}

rich_text::engine* richtext::load_engine() {
    FN_RTCLoadLibrary();
    auto* const get = reinterpret_cast<rich_text::engine_function*>(find_entry("rich_text_engine"));
    return get ? get() : nullptr;
}

void FN_RTCLoadLibrary() {
    const std::lock_guard lock(changing);
    // A handle that is already set is kept, also one from FN_RTCGTSetInstHandle. After a failed
    // load it stays null, and the next call tries again.
    if (!library) library = shr_load_library(library_name);
}

void FN_RTCFreeLibrary() {
    const std::lock_guard lock(changing);
    // The handle is cleared before the library is freed, so that later lookups find null.
    shr_free_library(library.exchange(nullptr));
}

void FN_RTCGTSetInstHandle(HMODULE module) {
    const std::lock_guard lock(changing);
    if (module) library = module;
}

rich_text::properties* FN_RTCGetProps(HWND window) {
    return call<entry::RTC_UtilGetProp>(window).value_or(nullptr);
}

void FN_RTCSelectBand(HWND window, std::int32_t band) {
    using namespace rich_text;
    switch (band) {
        case bands::body: SendMessageW(window, message::edit_body, 0, 0); return;
        case bands::header: SendMessageW(window, message::edit_header, 0, 0); return;
        case bands::footer: SendMessageW(window, message::edit_footer, 0, 0); return;
        default: return;
    }
}

void FN_RTCSetTransparency(HWND window, std::uint32_t percent) {
    rich_text::properties* const kept = FN_RTCGetProps(window);
    if (!kept) return;
    kept->transparency = static_cast<std::uint16_t>(percent);
    // The stored value changes nothing on screen by itself, so the whole window is marked for
    // repainting.
    InvalidateRect(window, nullptr, true);
}

std::uint32_t rtcInitParam(void* parameter) {
    return call<entry::RTC_InitParam>(static_cast<rich_text::creation_block*>(parameter)).value_or(0);
}

// Opens the display's screen, or one in memory, or none.
#include <cstdlib>
#include <mutex>

#include "gui/accessible.h"
#include "gui/screen/memory.h"
#include "gui/window/input.h"
#include "gui/window/parts.h"
#include "win/module.h"

namespace gui {

namespace {

// Passes input on to the windows. The screen calls it on a thread of its own.
class to_windows final : public input_sink {
  public:
    void take(input&& what) override {
        if (what.kind == input_kind::reader) return start_reader();
        if (what.kind == input_kind::display_lost) is_lost = true;
        if (what.window) return add_input(std::move(what));
        add_input_for_all(std::move(what));
    }
    bool offer(const display_key& key, key_answer answer) override {
        return offer_to_reader(key, std::move(answer));
    }
    std::vector<std::byte> clipboard_data(std::string_view kind) override {
        const clipboard_giver give = clipboard_source;
        return give ? give(kind) : std::vector<std::byte>();
    }

    std::vector<std::byte> dragged_data(std::string_view kind) override { return gui::dragged_data(kind); }

    std::atomic<bool> is_lost{false};
};

struct opened_screen {
    to_windows sink;
    std::atomic<screen*> found{nullptr};
    std::u16string why_not;
    std::once_flag once;
};

// Never destroyed: the screen's thread may still run while the process ends.
opened_screen& opened() {
    static opened_screen& only = *new opened_screen;
    return only;
}

void open(opened_screen& result) {
    const char* const wish = std::getenv("OV_SCREEN");
    if (wish && std::string_view(wish) == "memory") {
        result.found = &memory_screen::make(result.sink);
        return;
    }
    // Without a display, the library and a dozen others that it needs would be loaded in vain. Programs
    // without a user come here with their first message box.
    const char* const display = std::getenv("DISPLAY");
    if (!display || !*display) {
        result.why_not = u"There is no display: DISPLAY is not set.";
        return;
    }
    constexpr const char16_t* library_name = u"screenx11.dll";
    const HMODULE library = LoadLibraryW(library_name);
    const auto open = reinterpret_cast<open_screen_function>(GetProcAddress(library, "ov_open_screen"));
    if (open)
        result.found = open(result.sink, result.why_not);
    else
        result.why_not = u"The library screenx11.so, which shows windows, can't be loaded: " +
                         win::load_failure(library_name);
}

}  // namespace

std::atomic<clipboard_giver> clipboard_source{nullptr};

screen* open_screen() {
    opened_screen& all = opened();
    std::call_once(all.once, [&all] {
        open(all);
        if (all.found) std::atexit([] { the_screen()->keep_clipboard(); });
    });
    return all.found;
}

screen* the_screen() { return opened().found; }
bool has_screen() { return open_screen() != nullptr; }

bool has_lost_screen() { return opened().sink.is_lost; }

bool has_user() {
    if (!has_screen()) return false;
    const memory_screen* const in_memory = memory_screen::get();
    return !in_memory || in_memory->when_idle.load();
}

std::u16string why_no_screen() {
    open_screen();
    return opened().why_not;
}

}  // namespace gui

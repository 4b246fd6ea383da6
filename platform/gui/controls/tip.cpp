// The window of tips. It waits until the pointer has rested for a while, shows below the pointer, and goes
// after a time that is long enough for its text.
#include "gui/tips.h"

#include <algorithm>

#include "draw/text.h"
#include "gui/controls/common.h"
#include "gui/notes.h"
#include "gui/theme/theme.h"
#include "gui/window/parts.h"
#include "win/sync.h"

namespace gui {

namespace {

constexpr std::uintptr_t timer = 0xBF13;
constexpr std::uint32_t patience = 500, short_patience = 60;  // the short one just after another tip
constexpr int below_pointer = 20, margin_across = 8, margin_down = 5, widest = 600;

class tip_control final : public control {
  public:
    using control::control;

    // Starts the wait for a new tip. The same window, place and text again change nothing, so
    // pointer moves within one place neither restart the timer nor bring back a tip that has run
    // out. A note is left alone, and an empty text only ends the tip.
    void offer(HWND over, const draw::rectangle& place, std::u16string_view text) {
        if (is_note_ || (over == over_ && place == place_ && text == text_)) return;
        end();
        over_ = over;
        place_ = place;
        text_ = text;
        // end() has just set last_ if a tip was showing, so going straight from one tip to the
        // next takes the short wait. The unsigned difference stays right when the tick count
        // wraps: from 0xFFFFFFF0 to 0x10 is 32 ms.
        const bool goes_on = last_ && GetTickCount() - last_ < patience;
        if (!text.empty()) SetTimer(window(), timer, goes_on ? short_patience : patience, nullptr);
    }
    void show_note(HWND below, std::u16string_view text) {
        end();
        over_ = below;
        text_ = text;
        RECT place{};
        GetWindowRect(below, &place);
        is_note_ = true;
        // With the window's height as the distance, the note sits right under it: top 100 and
        // bottom 124 give 124. No timer is set, so the note stays until end().
        show({place.left, place.top}, place.bottom - place.top, 0);
    }
    void end() {
        is_note_ = false;
        KillTimer(window(), timer);
        if (!IsWindowVisible(window())) return;
        last_ = GetTickCount();
        ShowWindow(window(), SW_HIDE);
    }
    HWND over() const { return over_; }

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override {
        switch (number) {
            case WM_TIMER:
                if (first != timer) break;
                // One timer serves both waits: if the tip is hidden, the pointer has rested long
                // enough, and if it is visible, its time is up. Either way the timer is stopped or
                // replaced, as it would otherwise fire again.
                if (IsWindowVisible(window()) || !IsWindowVisible(over_))
                    end();
                else
                    show_at_pointer();
                return 0;
            case WM_ERASEBKGND: return 1;
            case WM_MOUSEMOVE:
                if (!is_note_) end();
                return 0;
            default: break;
        }
        return control::handle(number, first, second);
    }

  protected:
    void paint(draw::painter& on) override {
        theme::paint(on, theme::part::tip, theme::state::normal, area());
        on.write(area().shrunk(margin_across, margin_down), kept_text(window()), font(),
                 theme::text_colour(theme::part::tip), {.wrap = true});
    }

  private:
    void show_at_pointer() {
        POINT pointer{};
        GetCursorPos(&pointer);
        show({pointer.x, pointer.y}, below_pointer, 4);
        if (!gone()) SetTimer(window(), timer, 5000 + 40 * static_cast<std::uint32_t>(text_.size()), nullptr);
    }

    // Shows the tip below a place, or above it where the monitor ends.
    void show(draw::point at, int below, int above) {
        SetWindowTextW(window(), text_.c_str());
        const draw::size needed = draw::measure(font(), text_, {.wrap = true}, widest);
        const int width = needed.width + 2 * margin_across, height = needed.height + 2 * margin_down;
        const draw::rectangle room = room_on_screen(at);
        // The inner max keeps the upper bound from falling below the lower one, which std::clamp
        // forbids. A tip wider than the room starts at its left edge.
        const int left = std::clamp(at.x, room.left, std::max(room.left, room.right - width));
        // With the room ending at 1080, a pointer at 1070 and a height of 30, 1070 + 20 + 30 is
        // too low, so the top becomes 1070 - 4 - 30 = 1036.
        const int top = at.y + below + height > room.bottom ? at.y - above - height : at.y + below;
        SetWindowPos(window(), HWND_TOP, left, top, width, height, SWP_NOACTIVATE | SWP_SHOWWINDOW);
    }

    HWND over_ = nullptr;
    draw::rectangle place_;
    std::u16string text_;
    bool is_note_ = false;
    std::uint32_t last_ = 0;  // when the last tip went
};

constexpr const char16_t* window_property = u"tip window";

// The tip window that waits or shows.
HWND& current_tip() {
    static thread_local HWND window = nullptr;
    return window;
}

// Keeps one tip window for each top window, made on first use and remembered as a property there.
// The top window owns it, so Windows destroys both together.
tip_control* tip_for(HWND window) {
    const HWND top = top_of(window);
    if (!is_mine(top)) return nullptr;
    HWND tip = static_cast<HWND>(GetPropW(top, window_property));
    if (!IsWindow(tip)) {
        tip = CreateWindowExW(WS_EX_NOACTIVATE | WS_EX_TOPMOST, u"tip", u"", WS_POPUP, 0, 0, 1, 1, top,
                              nullptr, nullptr, nullptr);
        SetPropW(top, window_property, tip);
    }
    return control_of<tip_control>(tip);
}

}  // namespace

std::unique_ptr<control> make_tip(HWND window) { return std::make_unique<tip_control>(window); }

void set_tip(HWND window, std::u16string_view text) {
    on_thread_of(window, [&] {
        if (part* const found = part_of(window)) found->tip = text;
        return true;
    });
}

void offer_tip(HWND window, const draw::rectangle& place, std::u16string_view text) {
    auto* const now = control_of<tip_control>(current_tip());
    if (text.empty()) {
        // A window can only withdraw its own tip, not one that has since been offered for another
        // window.
        if (now && now->over() == window) now->offer(window, {}, {});
        return;
    }
    tip_control* const tip = tip_for(window);
    if (!tip) return;
    if (now && now != tip) now->end();
    current_tip() = tip->window();
    tip->offer(window, place, text);
}

void show_note(HWND window, std::u16string_view text) {
    tip_control* const tip = tip_for(window);
    if (!tip) return;
    end_tip();
    current_tip() = tip->window();
    tip->show_note(window, text);
}

void end_tip() {
    if (auto* const tip = control_of<tip_control>(current_tip())) tip->end();
}

void look_for_tip(HWND window) {
    const part* const found = part_of(window);
    // The empty place makes the whole window count as one place, so the tip does not start anew
    // while the pointer moves inside it.
    if (found && !found->tip.empty())
        offer_tip(window, {}, found->tip);
    else if (auto* const now = control_of<tip_control>(current_tip()))
        now->offer(window, {}, {});
}

}  // namespace gui

// The control that shows a page, and the windows of the lists and menus that the page opens.
#include <map>

#include "draw/painter.h"
#include "gui/accessible.h"
#include "gui/clipboard.h"
#include "gui/control.h"
#include "gui/controls/common.h"
#include "gui/dialogs.h"
#include "gui/keys.h"
#include "openpage.h"

namespace browsers {

namespace {

constexpr std::uint32_t double_clicks = 0x0008;  // class style
constexpr char16_t view_class[] = u"webbrowser", popup_class[] = u"webpopup";

std::uint8_t modifiers_now() {
    return static_cast<std::uint8_t>((GetKeyState(VK_SHIFT) < 0 ? MK_SHIFT : 0) |
                                     (GetKeyState(VK_CONTROL) < 0 ? MK_CONTROL : 0) |
                                     (GetKeyState(VK_MENU) < 0 ? gui::modifier_alt : 0));
}

struct button_message {
    std::uint32_t number;
    gui::input_kind kind;
    std::uint8_t button;
};
constexpr button_message buttons[]{
    {WM_LBUTTONDOWN, gui::input_kind::button_down, 1},   {WM_LBUTTONDBLCLK, gui::input_kind::button_down, 1},
    {WM_LBUTTONUP, gui::input_kind::button_up, 1},       {WM_RBUTTONDOWN, gui::input_kind::button_down, 2},
    {WM_RBUTTONDBLCLK, gui::input_kind::button_down, 2}, {WM_RBUTTONUP, gui::input_kind::button_up, 2},
    {WM_MBUTTONDOWN, gui::input_kind::button_down, 3},   {WM_MBUTTONDBLCLK, gui::input_kind::button_down, 3},
    {WM_MBUTTONUP, gui::input_kind::button_up, 3},
};

// Converts a pointer message, with the place on the screen. Returns nothing for other messages.
std::optional<gui::input> pointer_input(HWND window, std::uint32_t number, WPARAM first, LPARAM second) {
    gui::input what{};
    what.modifiers = modifiers_now();
    what.on_screen = gui::to_screen(window, gui::place_in(second));
    switch (number) {
        case WM_MOUSEMOVE: what.kind = gui::input_kind::pointer_moved; return what;
        case WM_MOUSELEAVE: what.kind = gui::input_kind::pointer_left; return what;
        case WM_MOUSEWHEEL:
        case WM_MOUSEHWHEEL:
            what.kind = gui::input_kind::wheel;
            what.on_screen = gui::place_in(second);
            what.wheel = static_cast<std::int16_t>(first >> 16);
            what.wheel_across = number == WM_MOUSEHWHEEL;
            return what;
        default: break;
    }
    const auto found = std::ranges::find(buttons, number, &button_message::number);
    if (found == std::end(buttons)) return std::nullopt;
    what.kind = found->kind;
    what.button = found->button;
    return what;
}

// While a button is pressed, the page gets the pointer also from outside of the window.
void hold_pointer(HWND window, const gui::input& what) {
    if (what.kind == gui::input_kind::button_down) SetCapture(window);
    if (what.kind == gui::input_kind::button_up && GetCapture() == window) ReleaseCapture();
}

// Paints the page, for number 0, or one of its popups.
void put_page(draw::painter& on, const browser::page& page, std::uint32_t number) {
    page.look(number, [&on, scale = page.scale()](const draw::picture& pixels) {
        const auto units = [scale](int length) { return static_cast<int>(std::lround(length / scale)); };
        on.put({}, pixels, {.area = {units(pixels.area().width), units(pixels.area().height)}});
    });
}

class popup_control final : public gui::control {
  public:
    using control::control;
    void show(std::shared_ptr<open_page> page, std::uint32_t number) {
        page_ = std::move(page);
        number_ = number;
    }
    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override {
        const auto what = pointer_input(window(), number, first, second);
        if (!what || !page_) return control::handle(number, first, second);
        page_->take(*what);
        return 0;
    }

  protected:
    void paint(draw::painter& on) override {
        if (page_) put_page(on, page_->page(), number_);
    }

  private:
    std::shared_ptr<open_page> page_;
    std::uint32_t number_ = 0;
};

class view_control final : public gui::control, private page_view {
  public:
    using control::control;
    ~view_control() override { leave(); }

    void show(std::shared_ptr<open_page> page) {
        leave();
        page_ = std::move(page);
        if (!page_) return;
        page_->show_in(this);
        take_place();
        invalidate();
    }

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override {
        if (!page_ || page_->has_ended()) return control::handle(number, first, second);
        if (const auto what = pointer_input(window(), number, first, second)) {
            take_pointer(*what);
            return 0;
        }
        switch (number) {
            case WM_KEYDOWN: take_key(gui::input_kind::key_down, first, second); return 0;
            case WM_KEYUP: take_key(gui::input_kind::key_up, first, second); return 0;
            case WM_CHAR: take_letter(static_cast<char16_t>(first)); return 0;
            case WM_SETFOCUS:
                page_->page().focus(true);
                gui::set_caret(window(), caret_);
                return tell_focus(number, first, second);
            case WM_KILLFOCUS:
                gui::hide_caret(window());
                page_->page().focus(false);
                return tell_focus(number, first, second);
            case WM_MOVE: take_place(); return control::handle(number, first, second);
            case WM_GETOBJECT:
                if (gui::accessible* const what = second == OBJID_CLIENT ? gui::asked_by(first) : nullptr) {
                    if (what->name.empty()) what->name = title_;
                    if (what->description.empty()) what->description = title_;
                    if (what->role == gui::accessible_role::unknown)
                        what->role = gui::accessible_role::document;
                }
                return control::handle(number, first, second);
            default: return control::handle(number, first, second);
        }
    }

    // For keys with Alt and keys that open menus: the page gets them before the window does. The key's next
    // message, its letter or its release, waits until the page has declined it.
    bool offer_key(std::uint32_t number, WPARAM first, LPARAM second) {
        if (!page_ || page_->has_ended() || std::exchange(offered_.goes_on, false)) return false;
        if (number == WM_SYSKEYDOWN) {
            offered_ = {.key = static_cast<std::uint16_t>(first)};
            take_key(gui::input_kind::key_down, first, second);
            return false;
        }
        if (number == WM_SYSKEYUP) take_key(gui::input_kind::key_up, first, second);
        const bool opens_menu = first == offered_.key && (first == VK_MENU || first == VK_F10);
        const bool follows = number == WM_SYSCHAR || (number == WM_SYSKEYUP && opens_menu);
        if (!follows) return number == WM_SYSKEYUP;
        if (!offered_.is_left) offered_.next = {window(), number, first, second};
        return !offered_.is_left;
    }

  protected:
    void changed() override { take_place(); }
    void composing(std::u16string_view text) override {
        if (!page_) return;
        gui::input what{};
        what.kind = gui::input_kind::composing;
        what.text = text;
        page_->take(what);
    }
    // Until the page arrives, and where it does not reach, all is white, with the reason of a failure.
    void paint(draw::painter& on) override {
        constexpr int margin = 10;
        take_place();
        on.fill(area(), draw::white);
        on.write(area().shrunk(margin), failure_, font(), draw::black, {.wrap = true});
        if (page_) put_page(on, page_->page(), 0);
    }

  private:
    std::intptr_t tell_focus(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
        constexpr std::uint16_t got_focus = 519, lost_focus = 312;  // codes that only this control has
        const std::intptr_t result = control::handle(number, first, second);
        if (!gone()) tell_parent(number == WM_SETFOCUS ? got_focus : lost_focus);
        return result;
    }

    void leave() {
        while (!popups_.empty()) close_popup(popups_.begin()->first);
        if (page_ && !page_->has_ended()) page_->show_in(nullptr);
        page_.reset();
    }

    // Tells the page its place on the screen, so that its lists open where there is room.
    void take_place() {
        const draw::rectangle place = draw::rectangle::at(gui::to_screen(window(), {}), area().area());
        if (!page_ || page_->has_ended() || place.empty() || place == place_) return;
        page_->page().place(place_ = place);
    }

    void take_pointer(const gui::input& what) {
        take_place();
        if (what.kind == gui::input_kind::button_down) {
            const HWND own = window();
            if (!focused()) SetFocus(own);
            if (gone() || !page_) return;
            constexpr int line = 16;
            caret_ = draw::rectangle::at(what.on_screen - place_.corner(), {0, line});
            gui::set_caret(own, caret_);
            if (what.button != 1) offer_clipboard();
        }
        hold_pointer(window(), what);
        if (page_) page_->take(what);
    }

    void take_key(gui::input_kind kind, WPARAM key, LPARAM details) {
        gui::input what{};
        what.kind = kind;
        what.key = static_cast<std::uint16_t>(key);
        what.modifiers = modifiers_now();
        what.scan_code = static_cast<std::uint16_t>(details >> 16 & 0xFF);
        what.repeated = kind == gui::input_kind::key_down && details >> 30 & 1;
        // The key's letter is in the queue already, as a message of its own.
        MSG letter{};
        if (kind == gui::input_kind::key_down &&
            (PeekMessageW(&letter, window(), WM_CHAR, WM_CHAR, PM_NOREMOVE) ||
             PeekMessageW(&letter, window(), WM_SYSCHAR, WM_SYSCHAR, PM_NOREMOVE)))
            what.text = static_cast<char16_t>(letter.wParam);
        const bool pastes =
            (key == 'V' && what.modifiers & MK_CONTROL) || (key == VK_INSERT && what.modifiers & MK_SHIFT);
        if (kind == gui::input_kind::key_down && pastes) offer_clipboard();
        page_->take(what);
    }

    void hand_on_key(std::uint16_t key) {
        if (key != offered_.key) return;
        offered_.is_left = true;
        if (const MSG next = std::exchange(offered_.next, {}); next.hwnd)
            offered_.goes_on = PostMessageW(next.hwnd, next.message, next.wParam, next.lParam);
    }

    // Letters come one unit at a time; one outside of the first plane has two.
    void take_letter(char16_t unit) {
        const bool is_first_half = (unit & 0xFC00) == 0xD800;
        half_ += unit;
        if (is_first_half) return;
        gui::input what{};
        what.kind = gui::input_kind::text;
        what.modifiers = modifiers_now();
        what.text = std::exchange(half_, {});
        if (unit >= u' ' || unit == u'\r') page_->take(what);
    }

    void offer_clipboard() {
        if (gui::clipboard_has_text()) page_->page().put_on_clipboard(gui::text_on_clipboard());
    }

    void take(const browser::event& event) override {
        if (const auto* changed = std::get_if<browser::painted>(&event)) {
            for (const draw::rectangle& each : changed->changed.parts()) invalidate(each);
        } else if (const auto* pointer = std::get_if<browser::pointer_changed>(&event)) {
            gui::set_pointer(window(), pointer->shape, pointer->hot_spot);
        } else if (const auto* popup = std::get_if<browser::popup_painted>(&event)) {
            show_popup(*popup);
        } else if (const auto* closed = std::get_if<browser::popup_closed>(&event)) {
            close_popup(closed->popup);
        } else if (const auto* text = std::get_if<browser::copied>(&event)) {
            gui::put_text_on_clipboard(text->text);
        } else if (const auto* title = std::get_if<browser::title_changed>(&event)) {
            title_ = title->title;
        } else if (const auto* failed = std::get_if<browser::load_failed>(&event)) {
            failure_ = failed->reason;
            invalidate();
        } else if (const auto* key = std::get_if<browser::key_unused>(&event)) {
            hand_on_key(key->key);
        } else if (const auto* files = std::get_if<browser::files_wanted>(&event)) {
            choose_files(files->several);
        }
    }

    void show_popup(const browser::popup_painted& told) {
        HWND& popup = popups_[told.popup];
        if (!popup) {
            popup = CreateWindowExW(WS_EX_NOACTIVATE | WS_EX_TOPMOST, popup_class, u"", WS_POPUP, 0, 0, 0, 0,
                                    window(), nullptr, nullptr, nullptr);
            if (auto* const its_control = gui::control_of<popup_control>(popup))
                its_control->show(page_, told.popup);
        }
        const draw::rectangle& place = told.on_screen;
        SetWindowPos(popup, nullptr, place.left, place.top, place.width(), place.height(),
                     SWP_NOZORDER | SWP_NOACTIVATE | SWP_SHOWWINDOW);
        InvalidateRect(popup, nullptr, false);
    }
    void close_popup(std::uint32_t number) {
        const auto found = popups_.find(number);
        if (found == popups_.end()) return;
        const HWND popup = found->second;
        popups_.erase(found);
        DestroyWindow(popup);
    }

    void choose_files(bool several) {
        const std::shared_ptr<open_page> page = page_;
        gui::file_question question;
        question.several = several;
        const auto chosen = gui::choose_files(GetAncestor(window(), GA_ROOT), question);
        if (!page->has_ended()) page->page().choose_files(chosen.value_or(std::vector<std::u16string>()));
    }

    std::shared_ptr<open_page> page_;
    draw::rectangle place_, caret_{0, 0, 0, 16};
    std::map<std::uint32_t, HWND> popups_;
    std::u16string half_, title_, failure_;
    struct {
        std::uint16_t key = 0;
        bool is_left = false;  // the page has declined the key
        MSG next{};            // the key's next message, while the page has the key
        bool goes_on = false;  // `next` is posted again
    } offered_;
};

template <class Control>
LRESULT procedure(HWND window, std::uint32_t message, WPARAM first, LPARAM second) {
    return gui::control_procedure(window, message, first, second, [](HWND made) {
        return std::unique_ptr<gui::control>(std::make_unique<Control>(made));
    });
}

}  // namespace

void register_view() {
    static const bool known = [] {
        WNDCLASSW described{};
        described.style = CS_GLOBALCLASS | double_clicks;
        described.lpfnWndProc = procedure<view_control>;
        described.lpszClassName = view_class;
        RegisterClassW(&described);
        described.lpfnWndProc = procedure<popup_control>;
        described.lpszClassName = popup_class;
        return RegisterClassW(&described) != 0;
    }();
    (void)known;  // after a failure no window can be made, which is reported then
}

bool offer_key(HWND window, std::uint32_t message, WPARAM first, LPARAM second) {
    if (message != WM_SYSKEYDOWN && message != WM_SYSKEYUP && message != WM_SYSCHAR) return false;
    auto* const view = gui::control_of<view_control>(window);
    return view && view->offer_key(message, first, second);
}

void show_page(HWND window, std::shared_ptr<open_page> page) {
    if (auto* const view = gui::control_of<view_control>(window)) view->show(std::move(page));
}

}  // namespace browsers

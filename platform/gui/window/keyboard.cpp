// Keys: their messages, their state, and the characters that they give.
#include <algorithm>

#include "gui/control.h"
#include "gui/controls/writtentext.h"
#include "gui/keys.h"
#include "gui/typing.h"
#include "gui/window/input.h"
#include "gui/window/parts.h"
#include "win/cause.h"

namespace gui {

namespace {

// Whether messages mark the key as extended, mostly because the number block has the same one.
bool is_extended(std::uint16_t key) {
    return (key >= VK_PRIOR && key <= VK_DOWN) || key == VK_INSERT || key == VK_DELETE || key == VK_DIVIDE ||
           key == VK_NUMLOCK || key == VK_LWIN || key == VK_RWIN || key == VK_APPS;
}

void set_key(std::uint16_t key, bool down) {
    std::uint8_t& state = mine().keys[key & 0xFF];
    state = static_cast<std::uint8_t>(down ? state | 0x80 : state & ~0x80);
}

}  // namespace

HWND window_for_keys() {
    const HWND focus = mine().focus;
    if (!focus || can_have_focus(focus)) return focus;
    const HWND around = window_around(focus);
    return can_have_focus(around) ? around : nullptr;
}

bool is_modifier(std::uint16_t key) { return key == VK_SHIFT || key == VK_CONTROL || key == VK_MENU; }

MSG key_message(const input& what) {
    const thread_state& state = mine();
    const HWND window = state.focus ? window_for_keys() : state.active;
    const bool alt = what.modifiers & modifier_alt, control = what.modifiers & MK_CONTROL;
    const bool up = what.kind == input_kind::key_up;
    const bool system = (alt && !control) || what.key == VK_MENU || what.key == VK_F10 || !state.focus;
    const bool was_down = up || what.repeated;
    const std::uint32_t details =
        1u | static_cast<std::uint32_t>(what.scan_code & 0xFF) << 16 |
        static_cast<std::uint32_t>(is_extended(what.key)) << 24 | static_cast<std::uint32_t>(alt) << 29 |
        static_cast<std::uint32_t>(was_down) << 30 | static_cast<std::uint32_t>(up) << 31;
    return {window,    (system ? WM_SYSKEYDOWN : WM_KEYDOWN) + (up ? 1u : 0u),
            what.key,  static_cast<LPARAM>(details),
            what.time, {what.on_screen.x, what.on_screen.y}};
}

void take_modifiers(std::uint8_t modifiers) {
    mine().modifiers = modifiers;
    set_key(VK_SHIFT, modifiers & MK_SHIFT);
    set_key(VK_CONTROL, modifiers & MK_CONTROL);
    set_key(VK_MENU, modifiers & modifier_alt);
    set_key(VK_LBUTTON, modifiers & MK_LBUTTON);
    set_key(VK_RBUTTON, modifiers & MK_RBUTTON);
    set_key(VK_MBUTTON, modifiers & MK_MBUTTON);
    const auto set_lock = [](std::uint16_t key, bool on) {
        std::uint8_t& state = mine().keys[key];
        state = static_cast<std::uint8_t>((state & ~1) | on);
    };
    set_lock(VK_CAPITAL, modifiers & modifier_caps_lock);
    set_lock(VK_NUMLOCK, modifiers & modifier_num_lock);
}

void forget_keys() {
    for (std::uint16_t key = VK_BACK; key <= 0xFF; ++key)
        if (!is_modifier(key)) set_key(key, false);
}

void take_key(const input& what) {
    thread_state& state = mine();
    const bool down = what.kind == input_kind::key_down;
    take_modifiers(what.modifiers);
    set_key(what.key, down);
    if (down) state.menu_key = 0;
    if (down && !what.repeated && what.key == VK_SCROLL) state.keys[what.key] ^= 1;
    state.key = what.key;
    state.key_time = what.time;
    state.key_text = down ? what.text : std::u16string();
    const bool is_command = what.modifiers & (MK_CONTROL | modifier_alt) || what.key == VK_ESCAPE ||
                            (what.key >= VK_F1 && what.key <= VK_F24);
    if (!down || is_modifier(what.key)) return;
    typed_at = is_command ? 0 : what.time;
    if (is_command || (!what.text.empty() && what.text.front() > u' ')) wrote_at = typed_at.load();
    acted_at = what.time;
}

bool is_for_writing(const MSG& pressed) {
    const thread_state& state = mine();
    if (pressed.message != WM_KEYDOWN || GetKeyState(VK_CONTROL) < 0 || GetKeyState(VK_MENU) < 0)
        return false;
    if (pressed.wParam == VK_DELETE || pressed.wParam == VK_INSERT || pressed.wParam == VK_BACK) return true;
    return state.key == pressed.wParam && !state.key_text.empty() && state.key_text.front() >= u' ';
}

bool is_written(const MSG& pressed) {
    auto* const field = is_for_writing(pressed) ? control_of<letter_taker>(pressed.hwnd) : nullptr;
    return field && (pressed.wParam == VK_DELETE ? field->takes_delete() : field->takes_letters());
}

std::uint32_t time_of_letter() { return win::cause() ? mine().key_time : GetTickCount(); }

// Posts a letter as older than all input: a loop that takes only earlier messages must not take the next key
// first.
void post_letter(const MSG& letter) { win::this_thread().queue.post(letter, nullptr, 0); }

bool translate(const MSG& message) {
    thread_state& state = mine();
    if (message.message != WM_KEYDOWN && message.message != WM_SYSKEYDOWN) return false;
    if (state.key != message.wParam || state.key_time != message.time || state.key_text.empty()) return false;
    const std::uint32_t number = message.message == WM_KEYDOWN ? WM_CHAR : WM_SYSCHAR;
    for (const char16_t unit : std::exchange(state.key_text, {}))
        post_letter({message.hwnd, number, unit, message.lParam, GetTickCount(), {}});
    return true;
}

void lead_letter(HWND from, HWND to) {
    const auto is_given = [](const MSG& each) { return each.message == WM_CHAR; };
    const auto is_letter = [](const MSG& each) { return each.message == WM_CHAR && each.wParam >= u' '; };
    win::this_thread().queue.redirect(to ? is_letter : is_given, from, to);
}

// Whether a key may be a command for the program, since no text field uses it.
static bool is_command(const MSG& key) {
    constexpr std::u16string_view for_texts = u"ACVXYZ";
    if (key.message != WM_KEYDOWN) return false;
    if (key.wParam >= VK_F1 && key.wParam <= VK_F24) return key.wParam != VK_F4;
    return key.wParam >= u'A' && key.wParam <= u'Z' && GetKeyState(VK_CONTROL) < 0 &&
           GetKeyState(VK_MENU) >= 0 && for_texts.find(static_cast<char16_t>(key.wParam)) == for_texts.npos;
}

LRESULT give_key(const MSG& key) {
    if (is_command(key)) take_typed();
    return win::call_window(key.hwnd, key.message, key.wParam, key.lParam);
}

}  // namespace gui

std::int16_t GetKeyState(int key) {
    const std::uint8_t state = gui::mine().keys[static_cast<std::size_t>(key) & 0xFF];
    return static_cast<std::int16_t>((state & 0x80 ? 0xFF80 : 0) | (state & 1));
}

std::int16_t GetAsyncKeyState(int key) {
    gui::screen* const shown_on = gui::the_screen();
    const std::uint8_t now = shown_on ? shown_on->modifiers() : 0;
    const std::uint8_t bit = key == VK_SHIFT     ? MK_SHIFT
                             : key == VK_CONTROL ? MK_CONTROL
                             : key == VK_MENU    ? gui::modifier_alt
                             : key == VK_LBUTTON ? MK_LBUTTON
                             : key == VK_RBUTTON ? MK_RBUTTON
                             : key == VK_MBUTTON ? MK_MBUTTON
                                                 : 0;
    if (!bit) return GetKeyState(key) < 0 ? INT16_MIN : 0;
    return now & bit ? INT16_MIN : 0;
}

// The default answers of windows to screen readers, and the calls from a reader's thread to those of windows.
#include <algorithm>
#include <atomic>
#include <future>

#include "gui/accessible.h"
#include "gui/controls/button/button.h"
#include "gui/controls/edit/edit.h"
#include "gui/menus/menubar.h"
#include "gui/window/input.h"
#include "gui/window/parts.h"
#include "win/cause.h"
#include "win/module.h"

namespace gui {

namespace {

constexpr std::chrono::seconds patience(1);
constexpr int longest_text = 1'000'000;

std::atomic<reader*> listening{nullptr};

std::u16string class_of(HWND window) {
    char16_t name[64];
    std::u16string result(name, static_cast<std::size_t>(GetClassNameW(window, name, std::size(name))));
    for (char16_t& letter : result)
        if (letter >= u'A' && letter <= u'Z') letter += u'a' - u'A';
    return result;
}

// Removes the ampersand before the shortcut's letter, and sets `shortcut`.
std::u16string without_mark(const std::u16string& text, std::u16string& shortcut) {
    std::u16string result;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] != u'&') {
            result += text[i];
        } else if (++i < text.size()) {
            if (text[i] != u'&' && shortcut.empty()) shortcut = std::u16string(u"Alt+") + text[i];
            result += text[i];
        }
    }
    return result;
}

std::uint32_t button_kind(const facts& window) { return window.style & 0x0F; }

bool is_label(HWND window) {
    return window && class_of(window) == u"button" && button_kind(facts_of(window)) == BS_OWNERDRAW &&
           ask_window(window).role == accessible_role::label;
}

// Names a control that has no name of its own after the label before it.
void name_by_label(HWND window, accessible& what) {
    const HWND before = GetWindow(window, GW_HWNDPREV);
    if (is_label(before)) what.name = without_mark(win::text_of(before), what.shortcut);
}

// Returns the text of the smallest group box around a window.
std::u16string name_of_group(const facts& window) {
    facts group;
    for (HWND each = GetWindow(window.window, GW_HWNDFIRST); each; each = GetWindow(each, GW_HWNDNEXT)) {
        const facts found = facts_of(each);
        if (class_of(each) == u"button" && button_kind(found) == BS_GROUPBOX && found.has(WS_VISIBLE) &&
            found.outer.contains(window.outer.corner()) && (!group || group.outer.contains(found.outer)))
            group = found;
    }
    std::u16string shortcut;
    return group ? without_mark(win::text_of(group.window), shortcut) : std::u16string();
}

void describe_button(const facts& window, accessible& what) {
    const std::uint32_t kind = button_kind(window);
    const bool box =
        kind == BS_CHECKBOX || kind == BS_AUTOCHECKBOX || kind == BS_3STATE || kind == BS_AUTO3STATE;
    const bool radio = kind == BS_RADIOBUTTON || kind == BS_AUTORADIOBUTTON;
    accessible_role role = accessible_role::button;
    if (box) role = accessible_role::check_box;
    if (radio) role = accessible_role::radio_button;
    if (kind == BS_GROUPBOX) role = accessible_role::group;
    if (kind == BS_OWNERDRAW) role = accessible_role::label;
    if (what.role == accessible_role::unknown) what.role = role;
    if (radio && what.description.empty()) what.description = name_of_group(window);
    what.checkable = box || radio;
    if (what.checkable) {
        const LRESULT check = SendMessageW(window.window, BM_GETCHECK, 0, 0);
        what.checked = check == 1;
        what.mixed = check == 2;
    }
    what.pressed = SendMessageW(window.window, BM_GETSTATE, 0, 0) & 4;
    if (what.role != accessible_role::group && what.role != accessible_role::label)
        what.action = what.checkable ? u"toggle" : u"press";
}

void describe_edit(const facts& window, accessible& what) {
    if (what.role == accessible_role::unknown) what.role = accessible_role::text;
    what.password = window.has(ES_PASSWORD);
    what.several_lines = window.has(ES_MULTILINE);
    what.read_only = window.has(ES_READONLY);
    what.text = win::beginning_of_text(window.window, longest_text);
    if (what.password) what.text->assign(what.text->size(), u'\u2022');
    std::uint32_t begin = 0, end = 0;
    SendMessageW(window.window, EM_GETSEL, reinterpret_cast<WPARAM>(&begin), reinterpret_cast<LPARAM>(&end));
    what.anchor = std::min<std::size_t>(begin, what.text->size());
    what.caret = std::min<std::size_t>(end, what.text->size());
}

void describe_scroll_bar(const facts& window, accessible& what) {
    if (what.role == accessible_role::unknown) what.role = accessible_role::scroll_bar;
    SCROLLINFO info{sizeof info, SIF_ALL, 0, 0, 0, 0, 0};
    if (GetScrollInfo(window.window, SB_CTL, &info))
        what.value = accessible::range{double(info.nMin), double(info.nMax), double(info.nPos)};
}

// Posts a call to a window's thread and waits for its answer, but not long, since that thread may be busy. An
// answer that comes too late is dropped.
template <class Call>
auto asked(HWND window, Call call) -> decltype(call()) {
    const auto answer = std::make_shared<std::promise<decltype(call())>>();
    auto result = answer->get_future();
    const bool posted = post_call(window, [answer, call = std::move(call)] { answer->set_value(call()); });
    if (!posted || result.wait_for(patience) != std::future_status::ready) return {};
    try {
        return result.get();
    } catch (const std::future_error&) {  // the window has gone meanwhile
        return {};
    }
}

// What the user does by way of the screen reader is an act, as a key or a click is.
template <class Call>
auto as_act(Call call) {
    return [call = std::move(call)] {
        const win::brought_about by_reader(win::count_act());
        return call();
    };
}

// Lets a window's thread tell the reader how things stand, after what is posted already.
void look_soon(HWND window) {
    post_call(window, [] { mine().told_reader = false; });
}

// The record that a window of this thread is being asked to fill in.
thread_local accessible* described = nullptr;

class all_windows final : public accessible_windows {
    std::vector<HWND> children(HWND window) override {
        std::scoped_lock guard(win::the_desk().lock);
        const win::window* const around = window ? win::the_desk().find(window) : &win::the_desk().desktop;
        std::vector<HWND> found;
        for (const win::window* each = around ? around->first_child : nullptr; each; each = each->next)
            if (each->part && each->style & WS_VISIBLE) found.push_back(each->handle);
        return found;
    }
    HWND parent(HWND window) override { return facts_of(window).parent; }
    std::optional<accessible> ask(HWND window, int part) override {
        return asked(window, [=]() -> std::optional<accessible> {
            accessible what = ask_window(window, part ? part : OBJID_CLIENT);
            return IsWindow(window) ? std::optional(std::move(what)) : std::nullopt;
        });
    }
    bool act(HWND window, int part) override {
        // The action may open a window and wait until that is closed, so the reader doesn't wait for the
        // action.
        const bool posted =
            post_call(window, as_act([=] { SendMessageW(window, BM_CLICK, static_cast<WPARAM>(part), 0); }));
        look_soon(window);
        return posted;
    }
    bool take_focus(HWND window) override {
        return asked(window, as_act([=] {
                         SetActiveWindow(top_of(window));
                         SetFocus(window);
                         return GetFocus() == window;
                     }));
    }
    bool select(HWND window, std::size_t anchor, std::size_t caret) override {
        return asked(window, [=] {
            SendMessageW(window, EM_SETSEL, anchor, static_cast<LPARAM>(caret));
            return true;
        });
    }
    bool write(HWND window, std::u16string_view text) override {
        return asked(window, as_act([=, text = std::u16string(text)] {
                         if (class_of(window) != u"edit" || facts_of(window).has(ES_READONLY) ||
                             !IsWindowEnabled(window))
                             return false;
                         // The text is put in as if it were typed, so that the program is told.
                         SendMessageW(window, EM_SETSEL, 0, -1);
                         SendMessageW(window, EM_REPLACESEL, 1, reinterpret_cast<LPARAM>(text.c_str()));
                         return true;
                     }));
    }
};

}  // namespace

accessible ask_window(HWND window, std::intptr_t part) {
    accessible what;
    accessible* const outer = std::exchange(described, &what);
    SendMessageW(window, WM_GETOBJECT, reinterpret_cast<WPARAM>(&what), part);
    described = outer;
    return what;
}

accessible* asked_by(std::uintptr_t first) {
    accessible* const what = described;
    return reinterpret_cast<std::uintptr_t>(what) == first ? what : nullptr;
}

void describe(HWND window, accessible& what, std::intptr_t part) {
    const auto bar = menu_bar_object(window);
    if (bar && part > 0) bar->describe_item(what, part);
    if (part != OBJID_CLIENT) return;  // what follows is about the whole window
    if (bar) bar->describe(what);
    const facts found = facts_of(window);
    const std::u16string kind = class_of(window);
    if (kind == u"button") describe_button(found, what);
    if (kind == u"edit" || kind == u"editmask") describe_edit(found, what);
    if (kind == u"scrollbar") describe_scroll_bar(found, what);
    if (what.role == accessible_role::unknown)
        what.role = found.parent  ? accessible_role::pane
                    : found.owner ? accessible_role::dialog
                                  : accessible_role::window;
    const bool shows_its_text = !what.text && what.role != accessible_role::document;
    if (what.name.empty() && shows_its_text)
        what.name = found.parent ? without_mark(win::text_of(window), what.shortcut) : win::text_of(window);
    if (what.name.empty() && found.parent && what.role != accessible_role::label) name_by_label(window, what);
    what.place = outer_on_screen(window);
    what.enabled = !found.has(WS_DISABLED);
    what.visible = IsWindowVisible(window);
    what.focusable = found.has(WS_TABSTOP) || what.text || !what.action.empty();
    what.focused = mine().focus == window;
    if (const top_part* const top = top_part_of(window)) what.modal = top->modal;
}

// Returns the open list below a field. It holds the pointer, and keys that the field gets choose its rows.
static HWND open_list() {
    const HWND holds = mine().capture;
    return is_popup(facts_of(holds)) && holds != mine().focus && ask_window(holds).current ? holds : nullptr;
}

void tell_reader() {
    const thread_state& state = mine();
    reader* const one = listening;
    if (!one) return;
    const HWND list = state.taker ? state.taker->window() : open_list();
    one->look(state.active, list ? list : state.focus);
}

bool offer_to_reader(const display_key& key, key_answer answer) {
    reader* const one = listening;
    if (one) one->offer(key, std::move(answer));
    return one;
}

void start_reader() {
    static all_windows& windows = *new all_windows;
    const auto open =
        reinterpret_cast<open_reader_function>(GetProcAddress(LoadLibraryW(u"access.dll"), "ov_open_reader"));
    if (!open || listening) return;
    listening = open(windows);
    look_soon(GetForegroundWindow());
}

}  // namespace gui

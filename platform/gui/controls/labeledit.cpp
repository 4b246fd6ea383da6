#include "gui/controls/labeledit.h"

#include <map>

#include "gui/controls/edit/edit.h"
#include "gui/keys.h"
#include "gui/theme/theme.h"
#include "gui/typing.h"
#include "gui/window/parts.h"
#include "win/cause.h"

namespace gui {

namespace {

struct running {
    WNDPROC usual = nullptr;
    std::function<void(std::optional<std::u16string>)> tell;  // null: it has ended
    std::u16string before;
    std::optional<std::u16string> taken;  // the latest
    int keys = 0;                         // that its program is hearing of
    std::optional<int> came;              // items with its label, while it waits for its own
    int same = 0;                         // those of them that have its mark, too
    std::u16string mark = {};
    std::function<void()> again = {};  // edits that item
    bool is_empty = false;             // nothing has come yet
    bool has_done = false;             // he has, before it came
};
// Those of this thread, by the edit.
std::map<HWND, running>& running_edits() {
    static thread_local std::map<HWND, running> all;
    return all;
}

// A program that leads him away may lead him back before it has done with his key.
void end_if_left(HWND edit) {
    const auto found = running_edits().find(edit);
    if (found != running_edits().end() && !found->second.keys && has_gone_on(edit))
        end_label_edit(edit, true);
}

LRESULT tell_parent(HWND edit, std::uint32_t message, WPARAM first, LPARAM second) {
    ++running_edits()[edit].keys;
    const LRESULT is_taken = SendMessageW(GetParent(edit), message, first, second);
    if (const auto found = running_edits().find(edit); found != running_edits().end()) --found->second.keys;
    end_if_left(edit);
    return is_taken;
}

// What has been taken meanwhile is told anew, as if he had typed what stood there before.
void give_up(HWND edit, const running& own) {
    const bool is_taken = own.taken.has_value();
    if (is_taken) SetWindowTextW(edit, own.before.c_str());
    end_label_edit(edit, is_taken);
}

HWND waiting_edit_in(HWND parent) {
    for (const auto& [edit, own] : running_edits())
        if (own.came && GetParent(edit) == parent) return edit;
    return nullptr;
}

bool is_label_of(const running& own, std::u16string_view label) {
    return label == own.before || label == own.taken;
}

void remove_edit(HWND edit) {
    const HWND parent = GetParent(edit);
    const bool had_focus = GetFocus() == edit;
    DestroyWindow(edit);
    if (had_focus && IsWindow(parent)) SetFocus(parent);
}

constexpr std::uintptr_t empty_timer = 0xBF11;

// What runs now may have removed the items and be waiting for others, such as an answer of a database.
void go_on_in_item(HWND edit) {
    constexpr std::uint32_t patience = 5000;
    const running& own = running_edits()[edit];
    if (!own.came) return;
    if (own.is_empty) return (void)SetTimer(edit, empty_timer, patience, nullptr);
    if (own.came == 1 || own.same == 1) std::function(own.again)();
    if (!IsWindow(edit)) return;
    if (running_edits()[edit].came) return remove_edit(edit);
    if (running_edits()[edit].has_done) end_label_edit(edit, true);
}

std::vector<HWND> edits_in(HWND window) {
    std::vector<HWND> all;
    for (const auto& [edit, own] : running_edits())
        if (own.tell && IsChild(window, edit)) all.push_back(edit);
    return all;
}

LRESULT procedure(HWND edit, std::uint32_t message, WPARAM first, LPARAM second) {
    const auto found = running_edits().find(edit);
    if (found == running_edits().end()) return DefWindowProcW(edit, message, first, second);
    const WNDPROC usual = found->second.usual;
    if (message == WM_TIMER && first == empty_timer) {
        KillTimer(edit, empty_timer);
        if (found->second.came && found->second.is_empty) remove_edit(edit);
        return 0;
    }
    if (message == WM_KEYDOWN && (first == VK_RETURN || first == VK_ESCAPE)) {
        first == VK_RETURN ? end_label_edit(edit, true) : give_up(edit, found->second);
        return 0;
    }
    if (message == WM_KEYDOWN || message == WM_SYSCHAR) {
        const LRESULT is_taken = tell_parent(edit, message, first, second);
        if (is_taken || message == WM_SYSCHAR || !IsWindow(edit)) return is_taken;
    }
    if (message == WM_NCDESTROY) running_edits().erase(found);
    const LRESULT result = CallWindowProcW(usual, edit, message, first, second);
    if (message == WM_KILLFOCUS && win::is_by_hand()) end_if_left(edit);
    if (message == WM_KILLFOCUS && is_led_back_to(edit)) take_label(edit);
    return result;
}

}  // namespace

HWND edit_label(HWND parent, const draw::rectangle& place, std::u16string_view text,
                const std::shared_ptr<const draw::font>& font,
                std::function<void(std::optional<std::u16string>)> tell) {
    if (const HWND waiting = waiting_edit_in(parent)) {
        running& own = running_edits()[waiting];
        own.came.reset();
        if (is_label_of(own, text)) {
            own.tell = std::move(tell);
            SetWindowPos(waiting, nullptr, place.left, place.top, place.width(), place.height(),
                         SWP_NOZORDER | SWP_NOACTIVATE);
            if (GetFocus() == parent) SetFocus(waiting);
            return waiting;
        }
        DestroyWindow(waiting);
    }
    const HWND edit = CreateWindowExW(
        0, u"edit", std::u16string(text).c_str(), WS_CHILD | WS_VISIBLE | WS_BORDER | ES_AUTOHSCROLL,
        place.left, place.top, place.width(), place.height(), parent, nullptr, nullptr, nullptr);
    if (!edit) return nullptr;
    set_look(edit, {.font = font, .text = theme::colours().text, .background = theme::colours().window});
    running& own = running_edits()[edit];
    own.tell = std::move(tell);
    own.before = text;
    own.usual = reinterpret_cast<WNDPROC>(GetWindowLongPtrW(edit, GWLP_WNDPROC));
    SetWindowLongPtrW(edit, GWLP_WNDPROC, reinterpret_cast<std::intptr_t>(procedure));
    SendMessageW(edit, EM_SETSEL, 0, -1);
    SetFocus(edit);
    return IsWindow(edit) ? edit : nullptr;
}

HWND label_edit_in(HWND parent) {
    for (const auto& [edit, own] : running_edits())
        if (own.tell && GetParent(edit) == parent) return edit;
    return nullptr;
}

bool return_to_label(HWND parent) {
    const HWND edit = label_edit_in(parent);
    if (edit) SetFocus(edit);
    return edit != nullptr;
}

void end_left_labels() {
    for (const auto& [edit, own] : running_edits())
        if (own.tell && has_gone_on(edit)) post_call(edit, [left = edit] { end_if_left(left); });
}

void end_labels_in(HWND closing) {
    for (HWND each : edits_in(closing)) end_label_edit(each, true);
}

void take_labels_in(HWND closing) {
    for (HWND each : edits_in(closing)) take_label(each);
}

std::u16string label_text(HWND edit) {
    std::u16string text(static_cast<std::size_t>(GetWindowTextLengthW(edit)) + 1, u'\0');
    text.resize(static_cast<std::size_t>(GetWindowTextW(edit, text.data(), static_cast<int>(text.size()))));
    return text;
}

void take_label(HWND edit) {
    const auto found = running_edits().find(edit);
    if (found == running_edits().end() || !found->second.tell) return;
    running& own = found->second;
    const std::u16string text = label_text(edit);
    if (text == own.taken.value_or(own.before)) return;
    own.taken = text;
    keep_control(GetParent(edit), [tell = own.tell, &text] { tell(text); });
}

void end_label_edit(HWND edit, bool take) {
    const auto found = running_edits().find(edit);
    if (found == running_edits().end()) return;
    if (found->second.came && !take) return remove_edit(edit);
    found->second.has_done = found->second.came.has_value();
    if (!found->second.tell) return;
    const auto tell = std::exchange(found->second.tell, nullptr);
    const std::u16string text = label_text(edit);
    const bool is_told = text == found->second.taken;
    const HWND parent = GetParent(edit);
    remove_edit(edit);
    if (!is_told && IsWindow(parent))
        keep_control(parent, [&] { tell(take ? std::optional(text) : std::nullopt); });
}

void leave_item(HWND parent, std::u16string mark, std::function<void()> edit_again) {
    const HWND open = label_edit_in(parent), edit = open ? open : waiting_edit_in(parent);
    if (!edit) return;
    running& own = running_edits()[edit];
    own.came = own.same = 0;
    own.is_empty = true;
    if (!open) return;
    own.mark = std::move(mark);
    own.again = std::move(edit_again);
    const auto tell = std::exchange(own.tell, nullptr);
    post_call(edit, [edit] { go_on_in_item(edit); });
    if (label_text(edit) != own.taken) keep_control(parent, [&] { tell(std::nullopt); });
}

bool awaits_item(HWND parent) { return waiting_edit_in(parent) != nullptr; }

bool is_awaited(HWND parent, std::u16string_view label, std::u16string_view mark) {
    const HWND edit = waiting_edit_in(parent);
    if (!edit) return false;
    running& own = running_edits()[edit];
    if (std::exchange(own.is_empty, false)) post_call(edit, [edit] { go_on_in_item(edit); });
    if (!is_label_of(own, label)) return false;
    ++*own.came;
    own.same += mark == own.mark;
    return mark == own.mark || !own.same;
}

}  // namespace gui

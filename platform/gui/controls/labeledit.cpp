#include "gui/controls/labeledit.h"

#include <map>

#include "gui/controls/edit/edit.h"
#include "gui/keys.h"
#include "gui/theme/theme.h"
#include "gui/typing.h"
#include "gui/window/parts.h"

namespace gui {

namespace {

struct running {
    WNDPROC usual = nullptr;
    std::function<void(std::optional<std::u16string>)> tell;  // null: the edit has ended
    std::u16string before;
    std::optional<std::u16string> taken;  // the latest text that was told
};
// The label edits of this thread, by their windows.
std::map<HWND, running>& running_edits() {
    static thread_local std::map<HWND, running> all;
    return all;
}

// Closes the edit without its text. If a text has been taken meanwhile, the old one is told again.
void give_up(HWND edit, const running& own) {
    const bool is_taken = own.taken.has_value();
    if (is_taken) SetWindowTextW(edit, own.before.c_str());
    end_label_edit(edit, is_taken);
}

LRESULT procedure(HWND edit, std::uint32_t message, WPARAM first, LPARAM second) {
    const auto found = running_edits().find(edit);
    if (found == running_edits().end()) return DefWindowProcW(edit, message, first, second);
    const WNDPROC usual = found->second.usual;
    if (message == WM_KEYDOWN && (first == VK_RETURN || first == VK_ESCAPE)) {
        first == VK_RETURN ? end_label_edit(edit, true) : give_up(edit, found->second);
        return 0;
    }
    if (message == WM_KEYDOWN || message == WM_SYSCHAR) {
        const LRESULT is_taken = SendMessageW(GetParent(edit), message, first, second);
        if (is_taken || message == WM_SYSCHAR || !IsWindow(edit)) return is_taken;
    }
    if (message == WM_NCDESTROY) running_edits().erase(found);
    const LRESULT result = CallWindowProcW(usual, edit, message, first, second);
    if (message == WM_KILLFOCUS) when_left(edit, [edit] { end_label_edit(edit, true); });
    return result;
}

}  // namespace

HWND edit_label(HWND parent, const draw::rectangle& place, std::u16string_view text,
                const std::shared_ptr<const draw::font>& font,
                std::function<void(std::optional<std::u16string>)> tell) {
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

void take_label(HWND edit) {
    const auto found = running_edits().find(edit);
    if (found == running_edits().end() || !found->second.tell) return;
    running& own = found->second;
    const std::u16string text = text_of(edit);
    if (text == own.taken.value_or(own.before)) return;
    own.taken = text;
    keep_control(GetParent(edit), [tell = own.tell, &text] { tell(text); });
}

void end_label_edit(HWND edit, bool take) {
    const auto found = running_edits().find(edit);
    if (found == running_edits().end() || !found->second.tell) return;
    const auto tell = std::exchange(found->second.tell, nullptr);
    const std::u16string text = text_of(edit);
    const bool is_told = text == found->second.taken, had_focus = GetFocus() == edit;
    const HWND parent = GetParent(edit);
    DestroyWindow(edit);
    if (had_focus && IsWindow(parent)) SetFocus(parent);
    if (!is_told && IsWindow(parent))
        keep_control(parent, [&] { tell(take ? std::optional(text) : std::nullopt); });
}

}  // namespace gui

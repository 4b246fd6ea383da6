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
    std::function<void(std::optional<std::u16string>)> done;
    int keys = 0;  // that its program is hearing of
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

LRESULT procedure(HWND edit, std::uint32_t message, WPARAM first, LPARAM second) {
    const auto found = running_edits().find(edit);
    if (found == running_edits().end()) return DefWindowProcW(edit, message, first, second);
    const WNDPROC usual = found->second.usual;
    if (message == WM_KEYDOWN && (first == VK_RETURN || first == VK_ESCAPE)) {
        end_label_edit(edit, first == VK_RETURN);
        return 0;
    }
    if (message == WM_KEYDOWN || message == WM_SYSCHAR) {
        const LRESULT is_taken = tell_parent(edit, message, first, second);
        if (is_taken || message == WM_SYSCHAR || !IsWindow(edit)) return is_taken;
    }
    if (message == WM_NCDESTROY) running_edits().erase(found);
    const LRESULT result = CallWindowProcW(usual, edit, message, first, second);
    if (message == WM_KILLFOCUS && win::is_by_hand()) end_if_left(edit);
    return result;
}

}  // namespace

HWND edit_label(HWND parent, const draw::rectangle& place, std::u16string_view text,
                const std::shared_ptr<const draw::font>& font,
                std::function<void(std::optional<std::u16string>)> done) {
    const HWND edit = CreateWindowExW(
        0, u"edit", std::u16string(text).c_str(), WS_CHILD | WS_VISIBLE | WS_BORDER | ES_AUTOHSCROLL,
        place.left, place.top, place.width(), place.height(), parent, nullptr, nullptr, nullptr);
    if (!edit) return nullptr;
    set_look(edit, {.font = font, .text = theme::colours().text, .background = theme::colours().window});
    running& own = running_edits()[edit];
    own.done = std::move(done);
    own.usual = reinterpret_cast<WNDPROC>(GetWindowLongPtrW(edit, GWLP_WNDPROC));
    SetWindowLongPtrW(edit, GWLP_WNDPROC, reinterpret_cast<std::intptr_t>(procedure));
    SendMessageW(edit, EM_SETSEL, 0, -1);
    SetFocus(edit);
    return IsWindow(edit) ? edit : nullptr;
}

bool return_to_label(HWND parent) {
    for (const auto& [edit, own] : running_edits())
        if (own.done && GetParent(edit) == parent) return SetFocus(edit), true;
    return false;
}

void end_left_labels() {
    for (const auto& [edit, own] : running_edits())
        if (own.done && has_gone_on(edit)) post_call(edit, [left = edit] { end_if_left(left); });
}

void end_labels_in(HWND closing) {
    std::vector<HWND> all;
    for (const auto& [edit, own] : running_edits())
        if (own.done && IsChild(closing, edit)) all.push_back(edit);
    for (HWND each : all) end_label_edit(each, true);
}

std::u16string label_text(HWND edit) {
    std::u16string text(static_cast<std::size_t>(GetWindowTextLengthW(edit)) + 1, u'\0');
    text.resize(static_cast<std::size_t>(GetWindowTextW(edit, text.data(), static_cast<int>(text.size()))));
    return text;
}

void end_label_edit(HWND edit, bool take) {
    const auto found = running_edits().find(edit);
    if (found == running_edits().end() || !found->second.done) return;
    const auto done = std::exchange(found->second.done, nullptr);
    std::optional<std::u16string> text;
    if (take) text = label_text(edit);
    const HWND parent = GetParent(edit);
    const bool had_focus = GetFocus() == edit;
    DestroyWindow(edit);
    if (had_focus && IsWindow(parent)) SetFocus(parent);
    if (IsWindow(parent)) keep_control(parent, [&] { done(std::move(text)); });
}

}  // namespace gui

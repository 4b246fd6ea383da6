#include "gui/dialogs/sheet.h"

#include "gui/controls/tabs/tabs.h"
#include "gui/keys.h"
#include "gui/theme/theme.h"

namespace gui {

sheet::sheet(HWND owner, std::u16string_view title, draw::size inner)
    : dialog(owner, title, inner), tabs_(add(u"tab", WS_TABSTOP | WS_CLIPSIBLINGS, u"", 0)) {
    look own = look_of(tabs_);
    own.background = theme::colours().face;
    set_look(tabs_, own);
}

void sheet::add_page(std::u16string_view title, std::vector<HWND> controls) {
    tabs::insert(tabs_, static_cast<int>(pages_.size()), {.title = std::u16string(title)});
    pages_.push_back(std::move(controls));
}

void sheet::show_page(int page) {
    SendMessageW(tabs_, TCM_SETCURSEL, static_cast<WPARAM>(page), 0);
    show_its_controls();
}

void sheet::show_its_controls() {
    page_ = static_cast<int>(SendMessageW(tabs_, TCM_GETCURSEL, 0, 0));
    for (int each = 0; each < static_cast<int>(pages_.size()); ++each)
        for (const HWND control : pages_[static_cast<std::size_t>(each)]) show(control, each == page_);
    page_shows();
}

draw::rectangle sheet::place_pages(draw::size room) const {
    const draw::rectangle all{margin, margin, room.width - margin, room.height - 2 * margin - button_height};
    place(tabs_, all);
    SetWindowPos(tabs_, HWND_BOTTOM, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);  // behind the controls
    RECT inner{all.left, all.top, all.right, all.bottom};
    SendMessageW(tabs_, TCM_ADJUSTRECT, 0, reinterpret_cast<LPARAM>(&inner));
    return draw::rectangle{inner.left, inner.top, inner.right, inner.bottom}.shrunk(margin);
}

std::intptr_t sheet::notified(const NMHDR& what) {
    if (what.hwndFrom != tabs_ || what.code != TCN_SELCHANGE) return 0;
    show_its_controls();
    if (GetFocus() != tabs_) move_focus(tabs_, false);
    return 0;
}

bool sheet::press_key(HWND, std::uintptr_t key) {
    if (key != VK_TAB || GetKeyState(VK_CONTROL) >= 0) return false;
    const int count = static_cast<int>(pages_.size()), step = GetKeyState(VK_SHIFT) < 0 ? count - 1 : 1;
    SetFocus(tabs_);  // the focused control of the old page hides
    show_page((page_ + step) % count);
    return true;
}

}  // namespace gui

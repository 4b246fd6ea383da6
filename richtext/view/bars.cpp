/*
 * Creates, places and updates the child windows around the text. A bar is shown exactly while its
 * handle in windows_ is not null, and the other methods rely on that alone. show() makes a window
 * without a size, so place() has to run afterwards: it cuts the bars off the edges of the area and
 * returns the rest for the text. tell_scrolled() then passes the extent of the text to a scroll
 * bar.
 */
#include "bars.h"

#include "draw/painter.h"

namespace rich_text {

namespace {

struct bar_kind {
    const char16_t* name;
    std::uint32_t style;
    int height;
};
// The rows must keep the order of bars::which, which is their index. Scroll bars have height 0
// because place() takes their size from the system; style 1 makes one vertical.
constexpr bar_kind kinds[]{{tool_bar_kind, 0, 32},
                           {ruler_kind, 0, 22},
                           {status_bar_kind, 0, 22},
                           {u"scrollbar", 1, 0},
                           {u"scrollbar", 0, 0}};

void put(HWND window, const draw::rectangle& place) {
    // Lets place() pass scroll bars that are not shown.
    if (window)
        SetWindowPos(window, nullptr, place.left, place.top, place.width(), place.height(),
                     SWP_NOZORDER | SWP_NOACTIVATE);
}

}  // namespace

void bars::show(HWND control, which bar, bool shows) {
    HWND& window = windows_[bar];
    if (shows == (window != nullptr)) return;
    if (!shows) {
        // The handle is cleared before the window is destroyed, so messages sent meanwhile already
        // find the bar hidden.
        DestroyWindow(std::exchange(window, nullptr));
        return;
    }
    const bar_kind& kind = kinds[bar];
    window = CreateWindowExW(0, kind.name, u"", WS_CHILD | WS_VISIBLE | kind.style, 0, 0, 0, 0, control,
                             nullptr, nullptr, nullptr);
    gui::set_pointer(window, IDC_ARROW);
}

draw::rectangle bars::place(const draw::rectangle& area) const {
    draw::rectangle rest = area;
    for (const which each : {tools, ruler}) {
        if (!shows(each)) continue;
        // Each bar shown moves the next one down: with both, the ruler starts at 32 and the text
        // at 54 pixels below the top.
        put(windows_[each], {rest.left, rest.top, rest.right, rest.top + kinds[each].height});
        rest.top += kinds[each].height;
    }
    if (shows(status)) {
        rest.bottom -= kinds[status].height;
        put(windows_[status], {rest.left, rest.bottom, rest.right, rest.bottom + kinds[status].height});
    }
    draw::rectangle text = rest;
    if (shows(down)) text.right -= GetSystemMetrics(SM_CXVSCROLL);
    if (shows(across)) text.bottom -= GetSystemMetrics(SM_CYHSCROLL);
    // Both scroll bars end where the text ends, so they leave the corner between them free.
    put(windows_[down], {text.right, text.top, rest.right, text.bottom});
    put(windows_[across], {text.left, text.bottom, text.right, rest.bottom});
    // In a tiny window the bars may need more than there is; the area then becomes empty instead
    // of negative.
    return {text.left, text.top, std::max(text.left, text.right), std::max(text.top, text.bottom)};
}

void bars::tell_scrolled(which bar, int length, int page, int position) const {
    if (!shows(bar)) return;
    // The range includes its last value, hence the - 1: length 500 and page 100 give 0 to 499, and
    // the thumb stops at 400. SIF_DISABLENOSCROLL greys out a bar with nothing to scroll instead
    // of hiding it.
    const SCROLLINFO info{sizeof info,
                          SIF_RANGE | SIF_PAGE | SIF_POS | SIF_DISABLENOSCROLL,
                          0,
                          std::max(length - 1, 0),
                          static_cast<std::uint32_t>(std::max(page, 1)),
                          position,
                          0};
    SetScrollInfo(windows_[bar], SB_CTL, &info, true);
}

void bars::look_again() const {
    // Scroll bars are left out, as they change through tell_scrolled(). The windows are only
    // marked here and painted later.
    for (const which each : {tools, ruler, status})
        if (shows(each)) InvalidateRect(windows_[each], nullptr, true);
}

}  // namespace rich_text

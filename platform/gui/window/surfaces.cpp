// What the display is told of top-level windows.
#include "gui/window/parts.h"

namespace gui {

namespace {

surface_state surface_state_of(std::uint32_t style) {
    return style & WS_MINIMIZE   ? surface_state::iconic
           : style & WS_MAXIMIZE ? surface_state::maximised
                                 : surface_state::normal;
}

surface_kind kind_of(const facts& window) {
    const bool tool = window.extended_style & WS_EX_TOOLWINDOW;
    if (is_popup(window)) return surface_kind::popup;
    if (!display_frame_of(window).top) return surface_kind::bare;
    return tool ? surface_kind::tool : window.owner ? surface_kind::dialog : surface_kind::window;
}

draw::rectangle place_of(const facts& window) { return display_frame_of(window).inside(window.outer); }

surface_request request_for(const facts& window) {
    surface_request request;
    request.window = window.window;
    request.kind = kind_of(window);
    request.owner = window.owner;
    request.place = place_of(window);
    request.resizable = window.has(WS_THICKFRAME);
    request.minimise = window.has(WS_MINIMIZEBOX);
    request.maximise = window.has(WS_MAXIMIZEBOX);
    request.closable = window.has(WS_SYSMENU);
    return request;
}

bool same_frame(const surface_request& a, const surface_request& b) {
    return a.kind == b.kind && a.owner == b.owner && a.resizable == b.resizable && a.minimise == b.minimise &&
           a.maximise == b.maximise && a.closable == b.closable;
}

draw::size least_inner_size(const facts& window) {
    if (!window.has(WS_THICKFRAME)) return {};
    const MINMAXINFO limits = limits_of(window.window);
    const edges frame = display_frame_of(window);
    return {std::max(1, limits.ptMinTrackSize.x - frame.left - frame.right),
            std::max(1, limits.ptMinTrackSize.y - frame.top - frame.bottom)};
}

void open_surface(HWND window) {
    screen* const shown_on = open_screen();
    const draw::size least = shown_on ? least_inner_size(facts_of(window)) : draw::size{};
    top_part* const top = top_part_of(window);
    if (!shown_on || !top) return;
    top->request = request_for(facts_of(window));
    top->shown = shown_on->open(top->request);
    top->pointer = {};
    if (!top->shown) return;
    std::u16string title;
    {
        std::scoped_lock guard(win::the_desk().lock);
        if (const win::window* record = win::the_desk().find(window)) title = record->text;
    }
    top->shown->title(title);
    if (!least.empty()) top->shown->least_size(least);
    if (top->icon) top->shown->icon(top->icon);
    if (top->modal) top->shown->modal(true);
    if (facts_of(window).extended_style & WS_EX_TOPMOST) top->shown->topmost(true);
    if (const int faded = part_of(window)->its_look.transparency) top->shown->opacity(1 - faded / 100.0);
}

}  // namespace

bool is_popup(const facts& window) { return !window.parent && window.extended_style & WS_EX_NOACTIVATE; }

void show_surface(HWND window, bool show, bool activates) {
    if (show && top_part_of(window) && !top_part_of(window)->shown) open_surface(window);
    top_part* const top = top_part_of(window);
    if (!top || !top->shown) return;
    top->shown->show(show ? surface_state_of(facts_of(window).style) : surface_state::hidden, activates);
    if (show) invalidate_outer(window);
}

void tell_surface_place(HWND window) {
    top_part* const top = top_part_of(window);
    if (!top || !top->shown || top->painting) return;
    const facts found = facts_of(window);
    if (same_frame(top->request, request_for(found))) return top->shown->place(place_of(found));
    // A surface can't change its frame, so the window gets another surface.
    top->shown.reset();
    if (found.has(WS_VISIBLE)) show_surface(window, true, mine().active == window);
}

}  // namespace gui

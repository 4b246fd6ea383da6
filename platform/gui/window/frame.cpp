// Borders and captions of windows that the display gives none: inner windows, popups, controls. Dragging them
// moves and sizes their window; the pointer's input goes here until the button is released.
#include "draw/painter.h"
#include "gui/window/input.h"
#include "gui/window/parts.h"
#include "win/cause.h"

namespace gui {

namespace {

constexpr int caption_button = 16, least_width = 48;

// Buttons of a caption from its far end on: close, maximise, minimise.
struct caption_buttons {
    draw::rectangle close, maximise, minimise;
};

draw::rectangle caption_of(const facts& window) {
    if ((window.style & WS_CAPTION) != WS_CAPTION || display_frame_of(window).top) return {};
    const edges frame = frame_of(window.style, window.extended_style);
    const int border = frame.right;  // as wide above the caption as at the sides; frame.top includes both
    return {frame.left, border, window.outer.width() - border, frame.top};
}

bool is_mirrored(const facts& window) { return window.extended_style & WS_EX_LAYOUTRTL; }

caption_buttons buttons_of(const facts& window) {
    const draw::rectangle bar = caption_of(window);
    caption_buttons found;
    if (bar.empty() || !window.has(WS_SYSMENU)) return found;
    const int size = std::min(caption_button, bar.height() - 2), top = bar.top + (bar.height() - size) / 2;
    int right = bar.right - 2;
    const auto next = [&] {
        const draw::rectangle area{right - size, top, right, top + size};
        right -= size + 2;
        return area;
    };
    found.close = next();
    if (window.has(WS_MAXIMIZEBOX)) found.maximise = next();
    if (window.has(WS_MINIMIZEBOX)) found.minimise = next();
    if (is_mirrored(window))
        for (draw::rectangle* area : {&found.close, &found.maximise, &found.minimise})
            if (!area->empty())
                *area = {window.outer.width() - area->right, area->top, window.outer.width() - area->left,
                         area->bottom};
    return found;
}

theme::state button_state(HWND window, int hit) {
    const thread_state& state = mine();
    if (state.held.window == window && state.held.hit == hit)
        return state.held.inside ? theme::state::pressed : theme::state::normal;
    return theme::when(!state.held.window && state.under_pointer == window && state.hot_frame == hit,
                       theme::state::hot);
}

void paint_caption(draw::painter& on, const facts& window) {
    const draw::rectangle bar = caption_of(window);
    if (bar.empty()) return;
    const bool active = part_of(window.window)->active_caption;
    const theme::state state = theme::when(!active, theme::state::inactive);
    theme::paint(on, theme::part::caption, state, bar);
    const caption_buttons buttons = buttons_of(window);
    const auto button = [&](theme::part part, int hit, const draw::rectangle& area) {
        if (!area.empty()) theme::paint(on, part, state | button_state(window.window, hit), area);
    };
    button(theme::part::caption_close, HTCLOSE, buttons.close);
    button(window.has(WS_MAXIMIZE) ? theme::part::caption_restore : theme::part::caption_maximise,
           HTMAXBUTTON, buttons.maximise);
    button(window.has(WS_MINIMIZE) ? theme::part::caption_restore : theme::part::caption_minimise,
           HTMINBUTTON, buttons.minimise);
    draw::rectangle room = bar.shrunk(4, 0);
    for (const draw::rectangle& taken : {buttons.close, buttons.maximise, buttons.minimise})
        if (!taken.empty()) is_mirrored(window) ? room.left = taken.right + 4 : room.right = taken.left - 4;
    on.write(room, win::text_of(window.window), *theme::caption_font(),
             theme::text_colour(theme::part::caption, state),
             {.across = is_mirrored(window) ? draw::align::right : draw::align::left,
              .down = draw::level::middle,
              .single = true,
              .too_long = draw::shorten::end,
              .right_to_left = is_mirrored(window)});
}

// The border's number for WM_SIZING: 1 left, 2 right, 3 above, 6 below, and their sums; 0: no border.
int sizing_edge(int hit) { return hit >= HTLEFT && hit <= HTBOTTOMRIGHT ? hit - HTLEFT + 1 : 0; }

void drag_border(const held_frame& held, draw::point way) {
    const int edge = sizing_edge(held.hit);
    draw::rectangle wanted = held.outer;
    if (!edge) {
        wanted = wanted.moved(way);
    } else {
        const MINMAXINFO limits = limits_of(held.window);
        const int least_w = std::max(least_width, limits.ptMinTrackSize.x), least_h = limits.ptMinTrackSize.y;
        if (edge == 1 || edge == 4 || edge == 7)
            wanted.left = std::min(wanted.left + way.x, wanted.right - least_w);
        if (edge == 2 || edge == 5 || edge == 8)
            wanted.right = std::max(wanted.right + way.x, wanted.left + least_w);
        if (edge >= 3 && edge <= 5) wanted.top = std::min(wanted.top + way.y, wanted.bottom - least_h);
        if (edge >= 6) wanted.bottom = std::max(wanted.bottom + way.y, wanted.top + least_h);
    }
    RECT area = as_rect(wanted);
    if (edge)
        SendMessageW(held.window, WM_SIZING, static_cast<WPARAM>(edge), reinterpret_cast<LPARAM>(&area));
    if (const HWND parent = facts_of(held.window).parent)
        MapWindowPoints(nullptr, parent, reinterpret_cast<POINT*>(&area), 2);
    MoveWindow(held.window, area.left, area.top, area.right - area.left, area.bottom - area.top, true);
}

void click_button(HWND window, int hit) {
    const bool changed = facts_of(window).style & (hit == HTMAXBUTTON ? WS_MAXIMIZE : WS_MINIMIZE);
    const WPARAM command = hit == HTCLOSE       ? SC_CLOSE
                           : changed            ? SC_RESTORE
                           : hit == HTMAXBUTTON ? SC_MAXIMIZE
                                                : SC_MINIMIZE;
    SendMessageW(window, WM_SYSCOMMAND, command, 0);
}

bool is_button(int hit) { return hit == HTCLOSE || hit == HTMAXBUTTON || hit == HTMINBUTTON; }

}  // namespace

int hit_test_frame(const facts& window, draw::point place) {
    if (!draw::rectangle{0, 0, window.outer.width(), window.outer.height()}.contains(place)) return HTNOWHERE;
    if (window.inner.contains(place)) return HTCLIENT;
    if (frame_bar_place(window).contains(place)) return HTMENU;
    if (bar_area(window, SB_VERT).contains(place)) return HTVSCROLL;
    if (bar_area(window, SB_HORZ).contains(place)) return HTHSCROLL;
    const caption_buttons buttons = buttons_of(window);
    if (buttons.close.contains(place)) return HTCLOSE;
    if (buttons.maximise.contains(place)) return HTMAXBUTTON;
    if (buttons.minimise.contains(place)) return HTMINBUTTON;
    if (window.has(WS_THICKFRAME) && !(window.style & (WS_MINIMIZE | WS_MAXIMIZE))) {
        static constexpr int corner = 12, border = 4;
        const int right = window.outer.width(), bottom = window.outer.height();
        if (place.x < border || place.x >= right - border || place.y < border || place.y >= bottom - border) {
            const int across = place.x < corner ? 1 : place.x >= right - corner ? 2 : 0;
            const int down = place.y < corner ? 3 : place.y >= bottom - corner ? 6 : 0;
            if (across + down) return HTLEFT + across + down - 1;
        }
    }
    return caption_of(window).contains(place) ? HTCAPTION : HTBORDER;
}

void invalidate_frame(HWND window) {
    const facts found = facts_of(window);
    draw::region frame(draw::rectangle{0, 0, found.outer.width(), found.outer.height()});
    frame.subtract(found.inner);
    for (const draw::rectangle& area : frame.parts()) invalidate_part(window, area);
}

void paint_frame(HWND window) {
    const painting painter(window);
    const facts found = facts_of(window);
    const draw::rectangle whole{0, 0, found.outer.width(), found.outer.height()};
    const edges frame = frame_of(found.style, found.extended_style), outside = display_frame_of(found);
    if (!outside.top && frame.left) {
        // On a scaled display the frame is wider than its line.
        if (const auto ground = ground_of(window)) painter->fill(whole, *ground);
        const theme::state state = theme::when(!part_of(window)->active_caption, theme::state::inactive);
        theme::paint(*painter, frame.left > 1 ? theme::part::window_frame : theme::part::thin_frame, state,
                     whole);
        paint_caption(*painter, found);
    }
    if (found.extended_style & WS_EX_CLIENTEDGE) {
        draw::rectangle field = frame.inside(whole);
        field.top += part_of(window)->bar_height;
        const draw::colour ground = ground_of(window).value_or(draw::transparent);
        if (!found.parent) painter->fill(field, ground);  // nothing else lies below the field's corners
        theme::paint_field_frame(
            *painter,
            theme::when(found.has(WS_DISABLED), theme::state::disabled) |
                theme::when(found.parent && mine().focus == window, theme::state::focused),
            field, ground);
    }
    if (const auto bar = frame_bar_of(window); bar && part_of(window)->bar_height)
        bar->paint(*painter, frame_bar_place(found));
    paint_bar(*painter, window, SB_HORZ);
    paint_bar(*painter, window, SB_VERT);
    const draw::rectangle across = bar_area(found, SB_HORZ), down = bar_area(found, SB_VERT);
    if (!across.empty() && !down.empty())
        theme::paint(*painter, theme::part::scroll_corner, theme::state::normal,
                     {down.left, across.top, down.right, across.bottom});
}

void press_frame(HWND window, int hit, draw::point on_screen) {
    if (hit == HTVSCROLL || hit == HTHSCROLL)
        return press_bar(window, hit == HTVSCROLL ? SB_VERT : SB_HORZ, on_screen);
    const facts found = facts_of(window);
    if (const auto bar = hit == HTMENU ? frame_bar_of(window) : nullptr)
        return bar->press(on_screen - frame_bar_area(window).corner());
    // The display has its own borders, but doesn't know the grip of a status bar.
    if (display_frame_of(found).top && hit != HTBOTTOMRIGHT) return;
    if (!is_button(hit) && hit != HTCAPTION && !sizing_edge(hit)) return;
    if (hit == HTCAPTION && found.style & (WS_MAXIMIZE)) return;
    SetCapture(window);
    mine().held = {window, hit, on_screen, outer_on_screen(window), 0, {}, true, 0};
    invalidate_frame(window);
}

void release_held() {
    const held_frame held = std::exchange(mine().held, {});
    if (held.timer) KillTimer(nullptr, held.timer);
    if (held.window && mine().capture == held.window) ReleaseCapture();
}

bool drag_frame(const input& what) {
    thread_state& state = mine();
    if (!state.held.window) return false;
    const win::brought_about by_user(win::latest_act());
    if (state.capture != state.held.window || !IsWindow(state.held.window)) {
        release_held();
        return false;
    }
    const bool released = what.kind == input_kind::button_up && what.button == 1;
    if (what.kind != input_kind::pointer_moved && !released) return true;
    const held_frame held = state.held;
    if (held.part != theme::scroll_part::none) {
        drag_bar(what.on_screen, released);
        return true;
    }
    if (is_button(held.hit)) {
        const draw::point place = what.on_screen - outer_on_screen(held.window).corner();
        const bool inside = hit_test_frame(facts_of(held.window), place) == held.hit;
        if (std::exchange(state.held.inside, inside) != inside) invalidate_frame(held.window);
    } else {
        drag_border(held, what.on_screen - held.from);
    }
    if (!released) return true;
    const bool clicked = is_button(held.hit) && state.held.inside;
    release_held();
    if (!IsWindow(held.window)) return true;
    invalidate_frame(held.window);
    if (clicked)
        click_button(held.window, held.hit);
    else if (!is_button(held.hit))
        SendMessageW(held.window, WM_EXITSIZEMOVE, 0, 0);
    return true;
}

}  // namespace gui

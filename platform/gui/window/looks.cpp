// Looks and styles, and the measures and colours that programs ask for.
#include "gui/controls/writtentext.h"
#include "gui/window/parts.h"

namespace gui {

namespace {

void tell_changed(HWND window) {
    tell_control_changed(window);
    invalidate_outer(window);
}

}  // namespace

void set_look(HWND window, const look& its_look) {
    on_thread_of(window, [&] {
        part* const found = part_of(window);
        if (!found) return false;
        const int before = std::exchange(found->its_look, its_look).transparency;
        found->has_look = true;
        if (found->top && found->top->shown && before != its_look.transparency)
            found->top->shown->opacity(1 - its_look.transparency / 100.0);
        tell_changed(window);
        return true;
    });
}

look look_of(HWND window) {
    return on_thread_of(window, [window] {
        const part* const found = part_of(window);
        return found ? found->its_look : look{};
    });
}

void set_style(HWND window, const styles& its_styles) {
    on_thread_of(window, [&] {
        const styles old = style_of(window);
        if (part* const found = part_of(window))
            found->wanted_bars = its_styles.style & (WS_HSCROLL | WS_VSCROLL);
        if (old.style == its_styles.style && old.extended_style == its_styles.extended_style) return false;
        {
            std::scoped_lock guard(win::the_desk().lock);
            win::window* record = win::the_desk().find(window);
            if (!record || !record->part) return false;
            // Other functions change these bits.
            constexpr std::uint32_t kept = WS_VISIBLE | WS_DISABLED | WS_CHILD | WS_MINIMIZE | WS_MAXIMIZE;
            record->style = (its_styles.style & ~kept) | (record->style & kept);
            record->extended_style = its_styles.extended_style;
        }
        SetWindowPos(window, nullptr, 0, 0, 0, 0,
                     SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED);
        tell_changed(window);
        return true;
    });
}

styles style_of(HWND window) {
    const facts found = facts_of(window);
    return {found.style, found.extended_style};
}

}  // namespace gui

int GetSystemMetrics(int measure) {
    switch (measure) {
        case SM_CXSCREEN:
        case SM_CYSCREEN: {
            gui::screen* const shown_on = gui::open_screen();
            if (!shown_on) return measure == SM_CXSCREEN ? 1920 : 1080;
            draw::rectangle whole;
            for (const gui::monitor& each : shown_on->monitors())
                if (whole.empty() || each.primary) whole = each.whole;
            return measure == SM_CXSCREEN ? whole.width() : whole.height();
        }
        case SM_CXVSCROLL:
        case SM_CYHSCROLL: return 16;
        case SM_CYCAPTION: return 18;
        case SM_CYSMCAPTION: return 15;
        case SM_CXBORDER:
        case SM_CYBORDER: return 1;
        case SM_CXICON:
        case SM_CYICON: return 32;
        case SM_CXSMICON:
        case SM_CYSMICON: return 16;
        case SM_CYMENU: return 19;
        case SM_CXFRAME:
        case SM_CYFRAME: return 4;
        case SM_CXEDGE:
        case SM_CYEDGE: return 2;
        default: return 0;
    }
}

std::uint32_t GetSysColor(int colour) { return gui::theme::system_colour(colour).number(); }

// Painting, from back to front.
//
// Each top-level window has one area that must be painted. A pass sends WM_NCPAINT, WM_ERASEBKGND and
// WM_PAINT to every window that touches it, each before its children, lower siblings before higher ones, all
// onto the same pixels. So see-through parts show what lies below, and no other window needs to know of them.
#include "draw/painter.h"
#include "gui/window/parts.h"
#include "gui/window/unveiled.h"

namespace gui {

// The window that is asked to paint at this moment.
struct paint_pass {
    draw::painter& painter;
    HWND window = nullptr;
    draw::rectangle area;  // the part of the window that must be painted
};

namespace {

// One window of a pass. Places are in the painter's coordinates.
struct painted {
    HWND window;
    draw::rectangle outer, inner;
    int transparency;
    draw::rectangle seen = {};  // the part that shows; empty: all of it
    const theme::palette* colours = nullptr;
};

// The visible windows directly inside this one that touch the area, lowest first.
std::vector<painted> children_in(HWND window, draw::point inner_corner, const draw::rectangle& area) {
    std::vector<painted> found;
    std::scoped_lock guard(win::the_desk().lock);
    const win::window* record = win::the_desk().find(window);
    if (!record) return found;
    for (const win::window* child = record->last_child; child; child = child->previous) {
        if (!(child->style & WS_VISIBLE) || !child->part || child->thread_id != record->thread_id) continue;
        const auto& its_part = static_cast<const part&>(*child->part);
        const draw::rectangle outer = seen_outer(*child).moved(inner_corner);
        if ((outer & area).empty()) continue;
        painted what{child->handle, outer, its_part.inner.moved(outer.corner()),
                     its_part.has_look ? its_part.its_look.transparency : 0};
        what.colours = its_part.its_look.colours;
        if (const unveiled* const seen = unveiled_part(*child)) {
            if (seen->area.empty()) continue;
            what.seen = seen->area.moved(outer.corner());
            what.outer = what.outer.moved(seen->by);
            what.inner = what.inner.moved(seen->by);
        }
        found.push_back(what);
    }
    return found;
}

class pass_walk {
  public:
    explicit pass_walk(draw::painter& painter) : pass_{painter}, outer_(std::exchange(mine().pass, &pass_)) {}
    ~pass_walk() { mine().pass = outer_; }

    draw::painter& painter() { return pass_.painter; }

    // Sends one of the painting messages, with the painter limited to the area and its origin moved there.
    void ask(HWND window, std::uint32_t message, const draw::rectangle& area) {
        const auto inside = pass_.painter.clip(area);
        const draw::rectangle seen = pass_.painter.clipped();
        if (seen.empty()) return;
        const auto moved = pass_.painter.move_origin(area.corner());
        pass_.window = window;
        pass_.area = seen.moved(-area.left, -area.top);
        SendMessageW(window, message, message == WM_ERASEBKGND ? pass_.painter.number() : 0, 0);
        pass_.window = nullptr;
    }

    void paint_ground(const painted& what) {
        if (what.inner != what.outer) ask(what.window, WM_NCPAINT, what.outer);
        ask(what.window, WM_ERASEBKGND, what.inner);
    }

    void paint(const painted& what) {
        const theme::with_colours its_own(what.colours);
        paint_ground(what);
        ask(what.window, WM_PAINT, what.inner);
        paint_once(what);
        if (mine().caret_window == what.window) paint_above(what);
        const auto inside = pass_.painter.clip(what.inner);
        const draw::rectangle seen = pass_.painter.clipped();
        if (seen.empty()) return;
        for (const painted& child : children_in(what.window, what.inner.corner(), seen)) paint_faded(child);
    }

    void paint_once(const painted& what) {
        part* const its_part = part_of(what.window);
        if (!its_part || its_part->once.empty()) return;
        const auto inside = pass_.painter.clip(what.inner);
        for (const painted_once& each : std::exchange(its_part->once, {}))
            pass_.painter.put(each.area.corner() + what.inner.corner(), *each.picture,
                              {.area = each.area.area()});
    }

    void paint_above(const painted& what) {
        const auto inside = pass_.painter.clip(what.inner);
        const auto moved = pass_.painter.move_origin(what.inner.corner());
        paint_caret(pass_.painter, what.window);
    }

    void paint_faded(const painted& what) {
        const auto seen = pass_.painter.clip(what.seen.empty() ? what.outer : what.seen);
        if (!what.transparency) return paint(what);
        const auto faded = pass_.painter.fade(what.transparency);
        paint(what);
    }

  private:
    paint_pass pass_;
    paint_pass* outer_;
};

painted whole(const facts& window) {
    painted made{window.window, {0, 0, window.outer.width(), window.outer.height()}, window.inner, 0};
    if (const part* const found = part_of(window.window)) made.colours = found->its_look.colours;
    return made;
}

int scaled(int place, double scale, bool up) {
    return static_cast<int>(up ? std::ceil(place * scale - 0.01) : std::floor(place * scale + 0.01));
}

// Paints an area of a top-level window onto its surface, and shows it.
template <class Paint>
void paint_on_surface(HWND window, const draw::region& area, Paint paint) {
    top_part* const top = top_part_of(window);
    if (!top || !top->shown || top->painting || area.empty()) return;
    const std::shared_ptr<surface> shown = top->shown;  // the window may be destroyed meanwhile
    const facts found = facts_of(window);
    const edges frame = display_frame_of(found);
    const draw::size pixels = shown->area();
    if (pixels.empty()) return;
    top->painting = true;
    {
        draw::painter painter(draw::canvas{shown->pixels().data(),
                                           pixels.width,
                                           pixels.height,
                                           pixels.width,
                                           shown->scale(),
                                           {frame.left, frame.top}});
        const auto inside = painter.clip(area);
        const theme::with_colours usual(&theme::program_colours());
        pass_walk walk(painter);
        paint(walk, whole(found));
    }
    if (top_part* const still = top_part_of(window)) {
        still->painting = false;
        if (!still->invalid.empty()) win::set_update_pending(window, true);
        if (still->shown != shown) return;
        const facts now = facts_of(window);
        // The window got a new size meanwhile, so all of it is painted again.
        if (display_frame_of(now).inside(now.outer).area() !=
            display_frame_of(found).inside(found.outer).area())
            return tell_surface_place(window);
    }
    draw::region changed;
    for (const draw::rectangle& part : area.parts()) {
        const draw::rectangle moved = part.moved(-frame.left, -frame.top);
        changed.add(draw::rectangle{scaled(moved.left, shown->scale(), false),
                                    scaled(moved.top, shown->scale(), false),
                                    scaled(moved.right, shown->scale(), true),
                                    scaled(moved.bottom, shown->scale(), true)} &
                    draw::rectangle{0, 0, pixels.width, pixels.height});
    }
    shown->present(changed);
}

// Marks an area as invalid as far as it can be seen. It counts from the outer or the inner corner.
void invalidate(HWND window, draw::rectangle area, bool inner) {
    HWND top = nullptr;
    {
        std::scoped_lock guard(win::the_desk().lock);
        win::desk& desk = win::the_desk();
        const win::window* record = desk.find(window);
        if (!record || !record->part) return;
        if (inner) area = area.moved(static_cast<const part&>(*record->part).inner.corner());
        for (;; record = record->parent) {
            if (!record->part || !(record->style & WS_VISIBLE)) return;
            const auto& its_part = static_cast<const part&>(*record->part);
            if (!its_part.redraws) return;
            const draw::rectangle outer = seen_outer(*record);
            const bool whole = record->handle == window && !inner;
            area = area & (whole ? draw::rectangle{0, 0, outer.width(), outer.height()} : its_part.inner);
            if (area.empty()) return;
            if (record->parent == &desk.desktop) break;
            if (!record->parent->part) return;
            area =
                area.moved(outer.corner() + static_cast<const part&>(*record->parent->part).inner.corner());
        }
        top = record->handle;
    }
    top_part* const its_top = top_part_of(top);
    if (!its_top || !its_top->shown) return;
    const bool marked = !its_top->invalid.empty();
    its_top->invalid.add(area);
    // Many small areas take longer to keep apart than to paint as one.
    constexpr std::size_t most_parts = 32;
    if (its_top->invalid.parts().size() > most_parts) its_top->invalid = its_top->invalid.bounds();
    if (!marked) win::set_update_pending(top, true);
}

draw::painter& no_painter() {
    static thread_local std::uint32_t pixel;
    static thread_local draw::painter painter(draw::canvas{&pixel, 0, 0, 0});
    return painter;
}

}  // namespace

void invalidate_outer(HWND window) {
    const draw::rectangle outer = facts_of(window).outer;
    invalidate(window, {0, 0, outer.width(), outer.height()}, false);
}

void invalidate_on_screen(HWND top, const draw::rectangle& area) {
    const draw::point corner = outer_on_screen(top).corner();
    invalidate(top, area.moved(-corner.x, -corner.y), false);
}

void invalidate_part(HWND window, const draw::rectangle& area) { invalidate(window, area, false); }

void paint_pass_for(HWND window) {
    const HWND top = top_of(window);
    top_part* const its_top = top_part_of(top);
    if (!its_top || !its_top->shown) {
        win::set_update_pending(window, false);
        return;
    }
    if (its_top->painting) {
        win::set_update_pending(top, false);  // until the present pass is done
        return;
    }
    const draw::region area = std::exchange(its_top->invalid, {});
    win::set_update_pending(top, false);
    paint_on_surface(top, area, [](pass_walk& walk, const painted& what) {
        walk.paint(what);
        if (top_part_of(what.window)) paint_floating(walk.painter(), what.window);
    });
}

void paint_ground(HWND top) {
    const facts found = facts_of(top);
    paint_on_surface(top, draw::rectangle{0, 0, found.outer.width(), found.outer.height()},
                     [](pass_walk& walk, const painted& what) { walk.paint_ground(what); });
}

painting::painting(HWND window) : painter_(&no_painter()) {
    const paint_pass* const pass = mine().pass;
    if (!pass || pass->window != window) return;
    painter_ = &pass->painter;
    area_ = pass->area;
}

void paint_into(draw::painter& target, HWND window) {
    const facts found = facts_of(window);
    if (!found || !is_mine(window)) return;
    const edges frame = display_frame_of(found);
    const auto moved = target.move_origin({-frame.left, -frame.top});
    pass_walk(target).paint(whole(found));
}

void paint_once(HWND on, draw::point place, HWND window) {
    const facts found = facts_of(window);
    part* const target = part_of(on);
    if (!found || !target || !is_mine(window) || !is_mine(on)) return;
    const top_part* const top = top_part_of(top_of(on));
    const double scale = top && top->shown ? top->shown->scale() : 1;
    const draw::size area = found.outer.area(),
                     pixels{scaled(area.width, scale, true), scaled(area.height, scale, true)};
    const auto picture = std::make_shared<draw::picture>(pixels);
    {
        draw::painter painter(
            draw::canvas{picture->pixels().data(), pixels.width, pixels.height, pixels.width, scale, {}});
        pass_walk(painter).paint(whole(found));
    }
    const draw::rectangle where = draw::rectangle::at(place, area);
    if (const painting now(on); !now.area().empty()) return now->put(place, *picture, {.area = area});
    if (part* const still = part_of(on)) still->once.push_back({where, picture});
    invalidate(on, where, true);
}

}  // namespace gui

bool InvalidateRect(HWND window, const RECT* area, bool) {
    const gui::facts found = gui::facts_of(window);
    if (!found) return IsWindow(window);
    const draw::rectangle inner{0, 0, found.inner.width(), found.inner.height()};
    const draw::rectangle wanted = area ? gui::as_rectangle(*area) : inner;
    if (gui::is_mine(window)) {
        gui::invalidate(window, wanted, true);
        return true;
    }
    // Other threads post the area, and don't wait.
    const auto join = [](int low, int high) {
        return static_cast<std::uint64_t>(static_cast<std::uint32_t>(high)) << 32 |
               static_cast<std::uint32_t>(low);
    };
    return PostMessageW(window, gui::own_invalidate, join(wanted.left, wanted.top),
                        static_cast<LPARAM>(join(wanted.right, wanted.bottom)));
}

bool UpdateWindow(HWND window) {
    return gui::on_thread_of(window, [window] {
        const gui::top_part* const top = gui::top_part_of(gui::top_of(window));
        if (top && !top->invalid.empty()) gui::paint_pass_for(window);
        return IsWindow(window);
    });
}

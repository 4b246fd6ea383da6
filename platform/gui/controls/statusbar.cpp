#include "gui/controls/statusbar.h"

#include <algorithm>
#include <numeric>

#include "gui/accessible.h"
#include "gui/control.h"
#include "gui/controls/common.h"
#include "gui/window/parts.h"

namespace gui {

namespace {

constexpr int most_panes = 256, margin = 4, line_margin = 4;

using status_bar::pane;

class status_control final : public control {
  public:
    using control::control;

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;

    std::vector<int> widths() const;

    std::vector<pane> panes = std::vector<pane>(1);
    std::optional<status_bar::colours> own;

    using control::invalidate;

  protected:
    void paint(draw::painter& on) override;
    void describe(accessible& what, std::intptr_t part) override {
        if (part != OBJID_CLIENT) return;
        what.role = accessible_role::status_bar;
        what.name = kept_text(window());
    }

  private:
    // Returns the corner where the user can resize the window; empty when there is none.
    draw::rectangle grip() const {
        const HWND frame = GetParent(window());
        if (!(style_of(frame).style & WS_THICKFRAME) || IsZoomed(frame)) return {};
        RECT bar{}, room{};
        GetClientRect(frame, &room);
        GetWindowRect(window(), &bar);
        POINT corner{room.right, room.bottom};
        if (!ClientToScreen(frame, &corner) || corner.x != bar.right || corner.y != bar.bottom) return {};
        const draw::size size = theme::size_of(theme::part::size_grip);
        return {area().right - size.width, area().bottom - size.height, area().right, area().bottom};
    }
    void paint_pane(draw::painter& on, const pane& each, const draw::rectangle& place, bool is_last) const;
};

std::vector<int> status_control::widths() const {
    std::vector<int> all;
    for (const pane& each : panes) all.push_back(each.width);
    int free = std::max(0, area().width() - std::accumulate(all.begin(), all.end(), 0));
    auto sharing = static_cast<int>(std::ranges::count(all, 0));
    for (int& each : all)
        if (!each) {
            each = free / sharing--;
            free -= each;
        }
    return all;
}

void status_control::paint_pane(draw::painter& on, const pane& each, const draw::rectangle& place,
                                bool is_last) const {
    if (each.ground) on.fill(place, *each.ground);
    if (is_last) return;
    if (own)
        on.fill({place.right - 1, place.top + line_margin, place.right, place.bottom - line_margin},
                own->line);
    else
        theme::paint(on, theme::part::status_field, theme::state::normal, place);
}

void status_control::paint(draw::painter& on) {
    const draw::rectangle whole = area();
    if (own)
        on.fill(whole, its_look().background);
    else
        theme::paint(on, theme::part::status_bar, theme::state::normal, whole);
    const std::vector<int> all = widths();
    draw::rectangle place = whole;
    for (std::size_t at = 0; at < panes.size(); ++at, place.left = place.right) {
        place.right = place.left + all[at];
        paint_pane(on, panes[at], place, at + 1 == panes.size());
    }
    const draw::colour usual = own ? its_look().text : theme::text_colour(theme::part::status_bar);
    on.write({whole.left + margin, whole.top, whole.left + all[0] - margin, whole.bottom},
             kept_text(window()), font(), panes[0].text.value_or(usual),
             {.down = draw::level::middle, .single = true, .too_long = draw::shorten::end});
    if (own && own->has_border) on.shape(draw::shape_kind::rectangle, whole, own->border, {});
    if (const draw::rectangle corner = grip(); !corner.empty())
        theme::paint(on, theme::part::size_grip, theme::state::normal, corner);
}

std::intptr_t status_control::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    switch (number) {
        case WM_ERASEBKGND: return 1;
        case WM_SETTEXT: {
            const std::intptr_t answer = control::handle(number, first, second);
            if (!gone()) invalidate();
            return answer;
        }
        case WM_NCHITTEST:
            if (grip().contains(place_in(second) - inner_on_screen(window()).corner())) return HTBOTTOMRIGHT;
            break;
        case WM_NCLBUTTONDOWN:
            if (first != HTBOTTOMRIGHT) break;
            return SendMessageW(GetParent(window()), number, first, second);
        default: break;
    }
    return control::handle(number, first, second);
}

pane* pane_at(status_control* bar, int number) {
    return bar && number >= 1 && static_cast<std::size_t>(number) <= bar->panes.size()
               ? &bar->panes[static_cast<std::size_t>(number - 1)]
               : nullptr;
}

}  // namespace

std::unique_ptr<control> make_status_bar(HWND window) { return std::make_unique<status_control>(window); }

void status_bar::set_count(HWND window, int count) {
    if (auto* const bar = control_of<status_control>(window)) {
        bar->panes.resize(static_cast<std::size_t>(std::clamp(count, 1, most_panes)));
        bar->invalidate();
    }
}

int status_bar::count(HWND window) {
    const auto* const bar = control_of<status_control>(window);
    return bar ? static_cast<int>(bar->panes.size()) : 0;
}

bool status_bar::insert(HWND window, int before, const pane& described) {
    auto* const bar = control_of<status_control>(window);
    if (!bar || before < 1 || before > count(window) + 1 || count(window) == most_panes) return false;
    bar->panes.insert(bar->panes.begin() + before - 1, described);
    bar->invalidate();
    return true;
}

bool status_bar::remove(HWND window, int number) {
    auto* const bar = control_of<status_control>(window);
    if (!pane_at(bar, number) || bar->panes.size() == 1) return false;
    bar->panes.erase(bar->panes.begin() + number - 1);
    bar->invalidate();
    return true;
}

const status_bar::pane* status_bar::find(HWND window, int number) {
    return pane_at(control_of<status_control>(window), number);
}

void status_bar::change(HWND window, int number, const pane& described) {
    auto* const bar = control_of<status_control>(window);
    pane* const changed = pane_at(bar, number);
    if (!changed) return;
    *changed = described;
    bar->invalidate();
}

int status_bar::width_of(HWND window, int number) {
    auto* const bar = control_of<status_control>(window);
    return pane_at(bar, number) ? bar->widths()[static_cast<std::size_t>(number - 1)] : 0;
}

void status_bar::set_colours(HWND window, const std::optional<colours>& own) {
    if (auto* const bar = control_of<status_control>(window)) {
        bar->own = own;
        bar->invalidate();
    }
}

}  // namespace gui

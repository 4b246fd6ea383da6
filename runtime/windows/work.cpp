#include "windows/work.h"

#include "draw/painter.h"
#include "gui/docking.h"
#include "gui/pointers.h"
#include "gui/theme/theme.h"
#include "gui/windowclass.h"
#include "menus/menus.h"
#include "objmgr/sessionwindows.h"
#include "systemtypes/ole.h"
#include "windows/frames.h"
#include "windows/windows.h"

namespace windows {

namespace {

using embed::tool_border, embed::tool_side;

// Returns the window that contains the control and shows its menus: a sheet or a window of its own.
FN_CTLDATA* document_around(HWND place) {
    for (; place; place = GetAncestor(place, GA_PARENT)) {
        FN_CTLDATA* const record = app::record_of(place);
        if (record && record->as_window && record->as_window->kind != window_kind::child) return record;
    }
    return nullptr;
}

draw::rectangle area_in(HWND around, HWND window) {
    RECT area{};
    GetClientRect(window, &area);
    POINT corner{};
    MapWindowPoints(window, around, &corner, 1);
    return {corner.x, corner.y, corner.x + area.right, corner.y + area.bottom};
}

// Cuts a strip off the area and returns it.
draw::rectangle cut(draw::rectangle& area, tool_side side, int thickness) {
    draw::rectangle strip = area;
    switch (side) {
        case tool_side::top: strip.bottom = area.top += thickness; break;
        case tool_side::bottom: strip.top = area.bottom -= thickness; break;
        case tool_side::left: strip.right = area.left += thickness; break;
        case tool_side::right: strip.left = area.right -= thickness; break;
    }
    return strip;
}

// The work on a document in a window. Any call to the document may end the work, so each call keeps a
// reference until it returns.
class work final : public ole::work_window, public std::enable_shared_from_this<work> {
  public:
    work(HWND control, HWND document, std::weak_ptr<ole::control> held)
        : control_(control), document_(document), held_(std::move(held)) {}

    void show_menus(embed::work_menus menus) override;
    HWND add_tools(tool_border at, tool_side side, int thickness) override;
    void can_end() override;
    void end() override;
    bool takes_key(const MSG& key) override;
    void place_tools(tool_border at, const draw::rectangle& inside) override { lay_out(at, inside); }

    std::shared_ptr<ole::control> held() const { return held_.lock(); }
    bool contains(HWND place) const;
    bool lies_in(HWND closing) const {
        const FN_CTLDATA* const document = app::record_of(document_);
        return document && (document_ == closing || IsChild(closing, document_) ||
                            (document->as_window->is_sheet() && document->opener == closing));
    }
    void show(bool visible);
    // Places the tools. Returns the area that is left; nothing without tools.
    std::optional<draw::rectangle> lay_out(tool_border at, draw::rectangle inside);
    LRESULT tell(HWND tools, std::uint32_t message, WPARAM wparam, LPARAM lparam);
    // Posts one message for a click on another control and the focus that follows. The document may ask the
    // user, which isn't possible while a click is handled.
    void leave() {
        if (!std::exchange(is_left_, true)) PostMessageW(control_, ole::work_is_left, 0, 0);
    }
    // Returns false when the document refuses to end.
    bool ends_for(HWND closing) {
        const auto own = held();
        is_left_ = false;
        const bool has_ended = !own || own->end_work() != ole::outcome::still_at_work;
        if (!has_ended && closing) closes_ = closing;
        return has_ended;
    }

  private:
    struct tool_window {
        HWND window;
        tool_border at;
        tool_side side;
        int thickness;
    };
    bool leaves_room(const tool_window& wanted, FN_CTLDATA& document);

    const HWND control_, document_;
    const std::weak_ptr<ole::control> held_;
    std::shared_ptr<gui::menu> own_menus_;
    std::vector<tool_window> tools_;
    HWND closes_ = nullptr;  // the window to close after the work
    bool has_ended_ = false, is_left_ = false;
};

struct work_in_window {
    std::weak_ptr<work> now;
};
struct shown_work {  // attached to a frame or a main window
    std::weak_ptr<work> now;
};

struct all_work {  // attached to a session
    std::vector<std::weak_ptr<work>> now;
};

template <class Place>
std::shared_ptr<work> work_at(const FN_CTLDATA* window) {
    const auto* const found = window ? window->attached.find<Place>() : nullptr;
    return found ? found->now.lock() : nullptr;
}

void show_anew(FN_CTLDATA& document) {
    if (FN_CTLDATA* const frame = windows::frame_of(document)) return windows::update_frame(*frame);
    const kept_control kept(&document);
    show_work(document, document);
    if (kept) menus::show_bar(document);
}

LRESULT tools_procedure(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
    switch (message) {
        case WM_ERASEBKGND: {
            const gui::painting on(window);
            RECT area{};
            GetClientRect(window, &area);
            gui::theme::paint(*on, gui::theme::part::tool_bar, gui::theme::state::normal,
                              {0, 0, area.right, area.bottom});
            return 1;
        }
        case WM_COMMAND:
        case WM_NOTIFY:
        case WM_HSCROLL:
        case WM_VSCROLL:
            if (auto* const its = reinterpret_cast<work*>(GetWindowLongPtrW(window, GWLP_USERDATA)))
                return its->tell(window, message, wparam, lparam);
            break;
        default: break;
    }
    return DefWindowProcW(window, message, wparam, lparam);
}

void work::show_menus(embed::work_menus menus) {
    FN_CTLDATA* const document = has_ended_ ? nullptr : app::record_of(document_);
    if (!document) return;
    const auto self = shared_from_this();
    own_menus_ = std::make_shared<gui::menu>();
    for (const auto& part : {menus.edit, menus.object, menus.help})
        for (const gui::menu_item& each : part) own_menus_->insert(-1, each);
    menus::merge(*document, std::move(menus));
    show_anew(*document);
}

bool work::takes_key(const MSG& key) {
    FN_CTLDATA* const document = app::record_of(document_);
    if (!document || !own_menus_) return false;
    const FN_CTLDATA* const frame = windows::frame_of(*document);
    return gui::take_shortcut(frame ? frame->window : document_, own_menus_, key);
}

// Whether the document still fits beside the wanted tools. A frame's sheets move aside for them; the controls
// of a single window don't.
bool work::leaves_room(const tool_window& wanted, FN_CTLDATA& document) {
    const FN_CTLDATA* const frame = wanted.at == tool_border::frame ? windows::frame_of(document) : nullptr;
    const HWND around = frame ? frame->window : document_;
    RECT area{};
    GetClientRect(around, &area);
    draw::rectangle inside{0, 0, area.right, area.bottom - (frame ? windows::help_line_height(*frame) : 0)};
    for (const tool_window& each : tools_)
        if (each.at == wanted.at) cut(inside, each.side, each.thickness);
    cut(inside, wanted.side, wanted.thickness);
    const draw::rectangle object = area_in(frame ? windows::sheet_area_of(around) : around, control_);
    return frame ? object.right <= inside.width() && object.bottom <= inside.height()
                 : object.left >= inside.left && object.top >= inside.top && object.right <= inside.right &&
                       object.bottom <= inside.bottom;
}

HWND work::add_tools(tool_border at, tool_side side, int thickness) {
    static const bool is_known = gui::register_kind(u"FNWORKTOOLS190", tools_procedure);
    FN_CTLDATA* const document = has_ended_ || !is_known ? nullptr : app::record_of(document_);
    if (!document || thickness <= 0) return nullptr;
    const FN_CTLDATA* const frame = windows::frame_of(*document);
    if (!frame) at = tool_border::document;
    tool_window wanted{nullptr, at, side, thickness};
    if (!leaves_room(wanted, *document)) return nullptr;
    const auto self = shared_from_this();
    wanted.window =
        CreateWindowExW(0, u"FNWORKTOOLS190", u"", WS_CHILD | WS_CLIPCHILDREN | WS_CLIPSIBLINGS, 0, 0, 0, 0,
                        at == tool_border::frame ? frame->window : document_, nullptr, nullptr, nullptr);
    if (!wanted.window) return nullptr;
    SetWindowLongPtrW(wanted.window, GWLP_USERDATA, reinterpret_cast<std::intptr_t>(this));
    tools_.push_back(wanted);
    if (FN_CTLDATA* const still = app::record_of(document_)) {
        if (at == tool_border::frame)
            show_anew(*still);
        else
            place_work_tools(*still);
    }
    return IsWindow(wanted.window) ? wanted.window : nullptr;
}

std::optional<draw::rectangle> work::lay_out(tool_border at, draw::rectangle inside) {
    const auto self = shared_from_this();
    bool has_any = false;
    for (const tool_window& each : std::vector(tools_)) {
        if (each.at != at) continue;
        has_any = true;
        const draw::rectangle strip = cut(inside, each.side, each.thickness);
        SetWindowPos(each.window, HWND_TOP, strip.left, strip.top, std::max(0, strip.width()),
                     std::max(0, strip.height()), SWP_NOACTIVATE | SWP_SHOWWINDOW);
    }
    return has_any ? std::optional(inside) : std::nullopt;
}

void work::show(bool visible) {
    const auto self = shared_from_this();
    if (!visible)
        for (const tool_window& each : std::vector(tools_))
            if (each.at == tool_border::frame) ShowWindow(each.window, SW_HIDE);
    if (const auto own = held()) own->window_activated(visible);
}

bool work::contains(HWND place) const {
    return place == control_ || IsChild(control_, place) ||
           std::ranges::any_of(tools_, [place](const tool_window& each) {
               return place == each.window || IsChild(each.window, place);
           });
}

// Handles messages of the document's tools. A clicked button gives the focus back, so the work goes on.
LRESULT work::tell(HWND tools, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
    const auto self = shared_from_this();
    const auto own = held();
    if (!own) return 0;
    const bool is_click = message == WM_COMMAND && !(wparam >> 16);
    if (!is_click) return own->take({tools, message, wparam, lparam}).value_or(0);
    if (!has_ended_ && IsChild(tools, GetFocus())) SetFocus(control_);
    own->run_command(static_cast<std::uint16_t>(wparam));
    return 0;
}

// Posted, since the document may still be working.
void work::can_end() {
    PostMessageW(control_, ole::work_can_end, reinterpret_cast<WPARAM>(std::exchange(closes_, nullptr)),
                 WM_CLOSE);
}

void work::end() {
    if (std::exchange(has_ended_, true)) return;
    const auto self = shared_from_this();
    const bool has_focus = contains(GetFocus());
    for (const tool_window& each : std::exchange(tools_, {})) {
        SetWindowLongPtrW(each.window, GWLP_USERDATA, 0);
        DestroyWindow(each.window);
    }
    FN_CTLDATA* const document = app::record_of(document_);
    if (!document) return;
    document->attached.get<work_in_window>().now.reset();
    menus::merge(*document, {});
    if (document->as_window->closing) return;
    if (has_focus && IsWindow(control_)) SetFocus(control_);
    // Toolbars return after the click that has ended the work, so that it still finds its button.
    gui::after_press(document_, [document = document_] {
        if (FN_CTLDATA* const still = app::record_of(document)) show_anew(*still);
    });
}

}  // namespace

void leave_work_now(HWND control) {
    if (const auto now = work_at<work_in_window>(document_around(control)))
        (void)now->ends_for(nullptr);  // if the document refuses, the work goes on
}

std::shared_ptr<ole::work_window> open_work(HWND control, ole::control& its) {
    const kept_control document(document_around(control));
    if (!document) return nullptr;
    if (const auto other = work_at<work_in_window>(document.get()))
        if (!other->ends_for(nullptr) || !document) return nullptr;
    const auto made = std::make_shared<work>(control, document->window, its.weak_from_this());
    document->attached.get<work_in_window>().now = made;
    auto& all = windows_of(document->session)->attached.get<all_work>().now;
    std::erase_if(all, [](const auto& each) { return each.expired(); });
    all.push_back(made);
    show_anew(*document);
    return made;
}

void leave_work(HWND place) {
    const auto now = work_at<work_in_window>(document_around(place));
    if (now && !now->contains(place)) now->leave();
}

bool end_work(HWND closing) {
    const FN_CTLDATA* const window = app::record_of(closing);
    if (!window) return true;
    const auto* const all = windows_of(window->session)->attached.find<all_work>();
    return !all || std::ranges::all_of(std::vector(all->now), [closing](const auto& each) {
        const auto its = each.lock();
        return !its || !its->lies_in(closing) || its->ends_for(closing);
    });
}

bool run_work_command(FN_CTLDATA& window, std::uint16_t command) {
    const auto now = command <= embed::last_work_command ? work_at<shown_work>(&window) : nullptr;
    const auto own = now ? now->held() : nullptr;
    if (own) own->run_command(command);
    return own != nullptr;
}

void activate_work(FN_CTLDATA& window, bool is_active) {
    const auto now = work_at<shown_work>(&window);
    if (const auto own = now ? now->held() : nullptr) own->window_activated(is_active);
}

bool take_work_key(const MSG& key) {
    const auto now = work_at<shown_work>(app::record_of(gui::docking::frame_around(key.hwnd)));
    return now && now->takes_key(key);
}

void show_work(FN_CTLDATA& frame, FN_CTLDATA& shown) {
    auto& now = frame.attached.get<shown_work>().now;
    const auto next = work_at<work_in_window>(&shown), before = now.lock();
    now = next;
    const kept_control kept(&frame);
    menus::hide_toolbars(shown, next != nullptr);
    if (before == next) return;
    if (before) before->show(false);
    if (kept && next) next->show(true);
}

std::optional<draw::rectangle> place_frame_tools(FN_CTLDATA& frame, const draw::rectangle& inside) {
    const auto now = work_at<shown_work>(&frame);
    return now ? now->lay_out(tool_border::frame, inside) : std::nullopt;
}

void place_work_tools(FN_CTLDATA& window) {
    const auto now = work_at<work_in_window>(&window);
    if (!now) return;
    RECT area{};
    GetClientRect(window.window, &area);
    now->lay_out(tool_border::document, {0, 0, area.right, area.bottom});
}

void tell_saved_documents(const FN_CTLDATA& window) {
    windows_of(window.session)->controls.for_each([](const FN_CTLDATA& each) {
        if (each.class_id() == system_type::olecontrol::id && each.window)
            SendMessageW(each.window, ole::tell_saved, 0, 0);
    });
}

}  // namespace windows

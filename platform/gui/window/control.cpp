// The objects behind controls, and the window procedures that lead to them.
#include "gui/control.h"

#include "draw/painter.h"
#include "gui/accessible.h"
#include "gui/typing.h"
#include "gui/window/parts.h"
#include "gui/windowclass.h"

namespace gui {

// Keeps a control's object as long as its window, and until the outermost call of it has returned.
struct control_life {
    explicit control_life(control& object) : object(object) { ++object.calls_; }
    ~control_life() {
        if (!--object.calls_ && object.gone_) delete &object;
    }
    control_life(const control_life&) = delete;

    static void end(control* object) {
        object->gone_ = true;
        if (!object->calls_) delete object;
    }
    static void tell_changed(control& object) {
        const control_life alive(object);
        object.changed();
    }
    static void tell_composing(control& object, std::u16string_view text) {
        const control_life alive(object);
        object.composing(text);
    }

    control& object;
};

part::~part() {
    if (object) control_life::end(object);
}

LRESULT control_procedure(HWND window, std::uint32_t message, WPARAM first, LPARAM second,
                          control_maker make) {
    part* const found = part_of(window);
    if (!found) return 0;
    if (!found->object) {
        if (message != WM_NCCREATE) return DefWindowProcW(window, message, first, second);
        found->object = make(window).release();
    }
    if (message == WM_GETOBJECT && !asked_by(first)) first = 0;
    const control_life alive(*found->object);
    return alive.object.handle(message, first, second);
}

#define OV_KIND(name, maker) std::unique_ptr<control> maker(HWND window);
#include "gui/kinds.def"
#undef OV_KIND

namespace {

// One procedure for each kind, so a class that a program derives from it makes the same object.
template <control_maker Make>
LRESULT procedure(HWND window, std::uint32_t message, WPARAM first, LPARAM second) {
    return control_procedure(window, message, first, second, Make);
}

const bool are_known[]{
#define OV_KIND(name, maker) register_kind(name, procedure<maker>),
#include "gui/kinds.def"
#undef OV_KIND
};

}  // namespace

void tell_control_changed(HWND window) {
    if (part* const found = part_of(window); found && found->object)
        control_life::tell_changed(*found->object);
}

void keep_control(HWND window, const std::function<void()>& call) {
    part* const found = part_of(window);
    if (!found || !found->object) return call();
    const control_life alive(*found->object);
    call();
}

void tell_control_composing(HWND window, std::u16string_view text) {
    if (part* const found = part_of(window); found && found->object)
        control_life::tell_composing(*found->object, text);
}

std::intptr_t control::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    switch (number) {
        case WM_PAINT: {
            const painting painter(window_);
            paint(*painter);
            return 0;
        }
        case WM_SETTEXT: {
            const LRESULT result = DefWindowProcW(window_, number, first, second);
            if (!gone_) invalidate();
            return result;
        }
        case WM_GETOBJECT:
            if (accessible* const what = asked_by(first)) describe(*what, second);
            return gone_ ? 0 : DefWindowProcW(window_, number, first, second);
        case WM_SIZE:
        case WM_ENABLE:
            changed();
            if (!gone_) invalidate_outer(window_);
            return 0;
        case WM_SETFOCUS:
        case WM_KILLFOCUS: invalidate_outer(window_); return 0;  // the frame shows the focus, too
        default: return DefWindowProcW(window_, number, first, second);
    }
}

void control::paint(draw::painter&) {}

draw::rectangle control::area() const {
    const draw::rectangle inner = facts_of(window_).inner;
    return {0, 0, inner.width(), inner.height()};
}

std::uint32_t control::style() const { return facts_of(window_).style; }

const look& control::its_look() const {
    static const look none;
    const part* const found = part_of(window_);
    return found ? found->its_look : none;
}

const draw::font& control::font() const {
    const look& own = its_look();
    return own.font ? *own.font : *theme::usual_font();
}

bool control::enabled() const { return !facts_of(window_).has(WS_DISABLED); }

bool control::focused() const { return mine().focus == window_; }
void control::invalidate() { InvalidateRect(window_, nullptr, true); }

void control::invalidate(draw::rectangle area) {
    const RECT changed = as_rect(area);
    InvalidateRect(window_, &changed, true);
}

bool control::take_press() { return lead_press(window_) && !gone_; }

std::intptr_t control::tell_parent(std::uint16_t code) {
    const auto id = static_cast<std::uint32_t>(GetDlgCtrlID(window_)) & 0xFFFF;
    return SendMessageW(GetParent(window_), WM_COMMAND, static_cast<std::uint32_t>(code) << 16 | id,
                        reinterpret_cast<LPARAM>(window_));
}

std::intptr_t control::notify_parent(NMHDR& header) {
    header.hwndFrom = window_;
    header.idFrom = static_cast<std::uintptr_t>(GetDlgCtrlID(window_));
    return SendMessageW(GetParent(window_), WM_NOTIFY, header.idFrom, reinterpret_cast<LPARAM>(&header));
}

std::intptr_t control::notify_parent(std::int32_t code) {
    NMHDR header{window_, 0, code};
    return notify_parent(header);
}

std::intptr_t control::notify_focus(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    const std::intptr_t result = control::handle(number, first, second);
    if (!gone_) notify_parent(number == WM_SETFOCUS ? NM_SETFOCUS : NM_KILLFOCUS);
    return result;
}

control* control_of(HWND window) {
    const part* const found = is_mine(window) ? part_of(window) : nullptr;
    return found ? found->object : nullptr;
}

}  // namespace gui

// The windows that extensions make, and what they paint with.
#include <unordered_map>

#include "draw/painter.h"
#include "gui/theme/theme.h"
#include "gui/window.h"
#include "gui/windowclass.h"
#include "outwardcall.h"
#include "ovxwindows.h"
#include "systemtypes/events.h"

using namespace extension;

// guarded_procedure hands message numbers on unchanged, so the extension's constants must equal
// those of Windows.
static_assert(ov_message_created == WM_CREATE && ov_message_sized == WM_SIZE &&
              ov_message_focus_comes == WM_SETFOCUS && ov_message_focus_goes == WM_KILLFOCUS &&
              ov_message_paint == WM_PAINT && ov_message_gone == WM_NCDESTROY &&
              ov_message_key == WM_KEYDOWN && ov_message_letter == WM_CHAR &&
              ov_message_command == WM_COMMAND && ov_message_pointer_moves == WM_MOUSEMOVE &&
              ov_message_button_down == WM_LBUTTONDOWN && ov_message_button_up == WM_LBUTTONUP &&
              ov_event_external01 == ovm_uonexternal01);

namespace {

// What guarded_procedure needs to call back into the extension. The width of texts is kept as it
// was when the window was made, because the session's flag may differ by the time a message comes.
struct extension_window {
    OVWindowProcedure procedure;
    void* owner;
    void* extension;  // the extension object that has made the window
    bool texts_are_wide;
};
// Windows calls a window's procedure on the thread that made the window, so a table for each
// thread needs no lock.
thread_local std::unordered_map<HWND, extension_window> windows_of_thread;

constexpr const char16_t* class_name = u"OVExtensionWindow";

LRESULT guarded_procedure(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
    // This message carries the creation parameters, which point to a local of ovx_create_window;
    // they must be copied now. The extension does not see this message, nor those that come before
    // it, as the window is not in the table yet.
    if (message == WM_NCCREATE) {
        const auto* const request = reinterpret_cast<const CREATESTRUCTW*>(lparam);
        windows_of_thread[window] = *static_cast<const extension_window*>(request->lpCreateParams);
        return DefWindowProcW(window, message, wparam, lparam);
    }
    const auto found = windows_of_thread.find(window);
    COB_THIS* session = rt_get_current_this();
    if (found == windows_of_thread.end() || !session) return DefWindowProcW(window, message, wparam, lparam);
    // A copy, because the procedure may make or destroy windows and so change the table during the
    // call.
    const extension_window asked = found->second;
    // The last message of a window. Its entry goes first, while the copy still lets the extension
    // hear of the end.
    if (message == WM_NCDESTROY) windows_of_thread.erase(found);
    COV_Session& seen = *ob_get_extension_session(session);
    outward_call call(seen, asked.texts_are_wide);
    const extension_at_work at_work(seen, asked.extension);
    LRESULT answer = 0;
    const bool returned = call.run("the procedure of an extension's window", [&] {
        answer = asked.procedure(asked.owner, window, message, wparam, lparam);
    });
    if (returned) return answer;
    // After a crash, -1 for WM_CREATE makes Windows give up the window, so CreateWindowExW returns
    // null. Other messages count as handled with 0.
    return message == WM_CREATE ? -1 : 0;
}

HWND handle(OVWindow window) { return static_cast<HWND>(window); }

// An OVPainter is a number in the shape of a pointer, not an address; it must never be
// dereferenced. The drawing functions do nothing when no painter is found for it.
draw::painter* painter(OVPainter number) {
    return draw::painter::of_number(static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(number)));
}

draw::colour ink(OVColour colour) {
    return colour == ov_no_colour ? draw::transparent : draw::colour::of_number(colour);
}

}  // namespace

// The handles are gathered first, because DestroyWindow sends WM_NCDESTROY at once, and that
// erases from the table being walked. Windows of other threads are not in this table and stay.
void extension::end_windows(const void* extension) {
    std::vector<HWND> ended;
    for (const auto& [window, made] : windows_of_thread)
        if (made.extension == extension) ended.push_back(window);
    for (const HWND each : ended) DestroyWindow(each);
}

OVWindow ovx_create_window(OVWindowProcedure procedure, void* owner, std::uint32_t extended_style,
                           const char16_t* text, std::uint32_t style, std::int32_t x, std::int32_t y,
                           std::int32_t width, std::int32_t height, OVWindow parent) {
    // Being a static local, this registers the window class once, at the first call, even if
    // several threads come here together.
    static const bool is_known = (gui::register_kind(class_name, guarded_procedure), true);
    static_cast<void>(is_known);
    COB_THIS* session = rt_get_current_this();
    if (!session || !procedure) return nullptr;
    COV_Session& seen = *ob_get_extension_session(session);
    // The window is tied to the extension object at work in the current call, by which end_windows
    // finds it later. A local is enough, since WM_NCCREATE arrives before CreateWindowExW returns.
    extension_window made{procedure, owner, seen.call().extension, seen.texts_are_wide};
    // WS_CHILD is added whatever style is asked for, so the window needs a parent.
    return CreateWindowExW(extended_style, class_name, text, style | WS_CHILD, x, y, width, height,
                           handle(parent), nullptr, nullptr, &made);
}

std::intptr_t ovx_default_answer(OVWindow window, std::uint32_t message, std::uintptr_t wparam,
                                 std::intptr_t lparam) {
    return DefWindowProcW(handle(window), message, wparam, lparam);
}

// Tells the parent in the way of a standard control, with the window's number in the low word and
// the code in the high one: number 5 and code 2 give 0x00020005. SendMessageW waits until the
// parent has answered.
void ovx_tell(OVWindow window, std::uint16_t code) {
    const auto number = static_cast<std::uint16_t>(GetDlgCtrlID(handle(window)));
    SendMessageW(GetParent(handle(window)), WM_COMMAND, number | std::uintptr_t{code} << 16,
                 reinterpret_cast<LPARAM>(window));
}

// A client area starts at 0, 0, so its right and bottom edges are its width and height.
void ovx_get_size(OVWindow window, std::int32_t* width, std::int32_t* height) {
    RECT area{};
    GetClientRect(handle(window), &area);
    *width = area.right;
    *height = area.bottom;
}

void ovx_take_focus(OVWindow window) { SetFocus(handle(window)); }
void ovx_repaint(OVWindow window) { InvalidateRect(handle(window), nullptr, true); }

OVPainter ovx_painter_of(OVWindow window) {
    const gui::painting on(handle(window));
    return reinterpret_cast<OVPainter>(std::uintptr_t{on->number()});
}

void ovx_draw_line(OVPainter on, std::int32_t from_x, std::int32_t from_y, std::int32_t to_x,
                   std::int32_t to_y, OVColour colour, std::int32_t thickness) {
    if (draw::painter* found = painter(on))
        found->line({from_x, from_y}, {to_x, to_y}, {ink(colour), static_cast<float>(thickness)});
}

// The painter wants edges rather than sizes: x 10 and width 30 give a right edge of 40. With
// ov_no_colour the border or the inside is transparent.
void ovx_draw_rectangle(OVPainter on, std::int32_t x, std::int32_t y, std::int32_t width, std::int32_t height,
                        OVColour border, OVColour inside) {
    if (draw::painter* found = painter(on))
        found->shape(draw::shape_kind::rectangle, {x, y, x + width, y + height}, ink(border), ink(inside));
}

// Writes one line centred both ways in the box and shortens it at the end if it is too long. A
// null text draws nothing.
void ovx_draw_text(OVPainter on, std::int32_t x, std::int32_t y, std::int32_t width, std::int32_t height,
                   const char16_t* text, OVColour colour) {
    draw::text_options options;
    options.across = draw::align::centre;
    options.down = draw::level::middle;
    options.single = true;
    options.too_long = draw::shorten::end;
    if (draw::painter* found = painter(on); found && text)
        found->write({x, y, x + width, y + height}, text, *gui::theme::usual_font(), ink(colour), options);
}

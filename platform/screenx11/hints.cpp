// What the window manager and other programs read about a window.
#include <unistd.h>

#include <algorithm>
#include <iterator>
#include <utility>

#include "draw/picture.h"
#include "screenx11/display.h"
#include "screenx11/toplevel.h"

namespace x11 {

namespace {

// Returns width, height and pixels of each size. The pixels are not premultiplied here.
std::vector<std::uint32_t> icon_data(const draw::picture& icon) {
    constexpr int largest = 256;
    const auto straight = [](std::uint32_t pixel) {
        const std::uint32_t alpha = pixel >> 24;
        if (alpha == 0 || alpha == 255) return alpha ? pixel : 0;
        std::uint32_t result = alpha << 24;
        for (const int shift : {0, 8, 16})
            result |= std::min<std::uint32_t>(255, (pixel >> shift & 0xFF) * 255 / alpha) << shift;
        return result;
    };
    std::vector<std::uint32_t> all;
    const draw::picture* last = nullptr;
    for (const int side : {16, 32, 48}) {
        const draw::picture& fitting = icon.for_size({side, side});
        const draw::size area = fitting.area();
        if (&fitting == std::exchange(last, &fitting) || area.empty() || area.width > largest ||
            area.height > largest)
            continue;
        all.push_back(static_cast<std::uint32_t>(area.width));
        all.push_back(static_cast<std::uint32_t>(area.height));
        std::ranges::transform(fitting.pixels(), std::back_inserter(all), straight);
    }
    return all;
}

}  // namespace

void toplevel::describe() {
    const atom_table& atoms = connection_.atoms();
    xcb_atom_t kind = atoms.kind_normal;
    // A window that has neither button counts as a dialog, since some window managers let the user minimise
    // all other kinds.
    const bool is_plain =
        !request_.minimise && !request_.maximise && request_.kind == gui::surface_kind::window;
    if (request_.kind == gui::surface_kind::dialog || is_plain) kind = atoms.kind_dialog;
    if (request_.kind == gui::surface_kind::tool) kind = atoms.kind_tool;
    if (popup()) kind = atoms.kind_popup;
    connection_.set(number_, atoms.kind, XCB_ATOM_ATOM, std::span(&kind, 1));

    // WM_CLASS has two texts, each ending with 0: the program's name, and that of its class.
    std::string name(program_invocation_short_name);
    name = name + '\0' + name + '\0';
    connection_.set(number_, XCB_ATOM_WM_CLASS, XCB_ATOM_STRING, name);
    const std::uint32_t process = static_cast<std::uint32_t>(getpid()), leader = display_.leader();
    connection_.set(number_, atoms.pid, XCB_ATOM_CARDINAL, std::span(&process, 1));
    connection_.set(number_, atoms.wm_client_leader, XCB_ATOM_WINDOW, std::span(&leader, 1));
    char machine[256]{};
    if (gethostname(machine, sizeof machine - 1) == 0)
        connection_.set(number_, XCB_ATOM_WM_CLIENT_MACHINE, XCB_ATOM_STRING, std::string_view(machine));
    const std::uint32_t protocols[]{atoms.wm_delete_window, atoms.wm_take_focus, atoms.ping};
    connection_.set(number_, atoms.wm_protocols, XCB_ATOM_ATOM, protocols);
    const std::uint32_t drag_version = 5;
    if (!popup()) connection_.set(number_, atoms.xdnd_aware, XCB_ATOM_ATOM, std::span(&drag_version, 1));
}

// Tells which frame the window has, and which buttons in it.
void toplevel::write_frame_hints() {
    enum : std::uint32_t { resize = 2, move = 4, minimise = 8, maximise = 16, close = 32 };
    enum : std::uint32_t {
        border = 2,
        handles = 4,
        caption = 8,
        menu = 16,
        icon_button = 32,
        large_button = 64
    };
    std::uint32_t functions = move, decorations = border | caption | menu;
    if (request_.resizable) functions |= resize, decorations |= handles;
    if (request_.minimise) functions |= minimise, decorations |= icon_button;
    if (request_.maximise) functions |= maximise, decorations |= large_button;
    if (request_.closable) functions |= close;
    if (request_.kind == gui::surface_kind::bare) decorations = 0;
    const std::uint32_t hints[]{3, functions, decorations, 0, 0};
    connection_.set(number_, connection_.atoms().motif_hints, connection_.atoms().motif_hints, hints);
}

void toplevel::write_size_hints() {
    if (popup()) return;
    enum : std::uint32_t {
        place_by_user = 1,
        size_by_user = 2,
        place = 4,
        size = 8,
        least = 16,
        most = 32,
        gravity = 512
    };
    std::uint32_t hints[18]{place_by_user | size_by_user | place | size | least | gravity};
    hints[1] = static_cast<std::uint32_t>(wanted_.left);
    hints[2] = static_cast<std::uint32_t>(wanted_.top);
    hints[3] = static_cast<std::uint32_t>(wanted_.width());
    hints[4] = static_cast<std::uint32_t>(wanted_.height());
    hints[5] = static_cast<std::uint32_t>(std::max(least_.width, 1));
    hints[6] = static_cast<std::uint32_t>(std::max(least_.height, 1));
    // A window may be maximised by its button though its edges can't be dragged. Then its size is not limited
    // here, and `write_frame_hints` alone forbids dragging.
    if (!request_.resizable && !request_.maximise) {
        hints[0] |= most;
        hints[5] = hints[7] = hints[3];
        hints[6] = hints[8] = hints[4];
    }
    hints[17] = XCB_GRAVITY_STATIC;  // the place is that of the inner area, not of the frame
    connection_.set(number_, XCB_ATOM_WM_NORMAL_HINTS, XCB_ATOM_WM_SIZE_HINTS, hints);
}

void toplevel::write_manager_hints() {
    enum : std::uint32_t { input = 1, state = 2, group = 64 };
    const std::uint32_t first_state = state_ == gui::surface_state::iconic ? 3 : 1;
    const std::uint32_t hints[]{input | state | group, 1, first_state, 0, 0, 0, 0, 0, display_.leader()};
    connection_.set(number_, XCB_ATOM_WM_HINTS, XCB_ATOM_WM_HINTS, hints);
}

// Writes the states that the window is to have when it appears. Later the window manager changes them.
void toplevel::write_state() {
    const atom_table& atoms = connection_.atoms();
    std::vector<std::uint32_t> states;
    if (is_modal_for_owner()) states.push_back(atoms.state_modal);
    if (topmost_) states.push_back(atoms.state_above);
    if (state_ == gui::surface_state::maximised)
        states.insert(states.end(), {atoms.state_wide, atoms.state_high});
    connection_.set(number_, atoms.state, XCB_ATOM_ATOM, states);
}

void toplevel::change_state(bool add, xcb_atom_t first, xcb_atom_t second) {
    if (mapped_ && !popup())
        connection_.tell_manager(number_, connection_.atoms().state, {add, first, second, 1, 0});
}

void toplevel::title(const std::string& text) {
    const atom_table& atoms = connection_.atoms();
    connection_.set(number_, atoms.name, atoms.utf8, text);
    connection_.set(number_, atoms.icon_name, atoms.utf8, text);
    // Older programs read these properties, and most of them only ASCII.
    const bool plain = std::ranges::all_of(text, [](char one) { return one >= 0; });
    const xcb_atom_t type = plain ? xcb_atom_t{XCB_ATOM_STRING} : atoms.utf8;
    connection_.set(number_, XCB_ATOM_WM_NAME, type, text);
    connection_.set(number_, XCB_ATOM_WM_ICON_NAME, type, text);
}

void toplevel::icon(const draw::picture* picture) {
    const std::vector<std::uint32_t> sizes = picture ? icon_data(*picture) : std::vector<std::uint32_t>();
    const std::size_t most = xcb_get_maximum_request_length(connection_) - 16;
    if (sizes.empty() || sizes.size() > most)
        xcb_delete_property(connection_, number_, connection_.atoms().icon);
    else
        connection_.set(number_, connection_.atoms().icon, XCB_ATOM_CARDINAL, sizes);
}

void toplevel::owner(HWND window) {
    request_.owner = window;
    const toplevel* const found = window ? display_.find(window) : nullptr;
    if (found)
        connection_.set(number_, XCB_ATOM_WM_TRANSIENT_FOR, XCB_ATOM_WINDOW, std::span(&found->number_, 1));
    else
        xcb_delete_property(connection_, number_, XCB_ATOM_WM_TRANSIENT_FOR);
    if (modal_) change_state(is_modal_for_owner(), connection_.atoms().state_modal);
}

// To the window manager a modal window without an owner would block all windows, also those of other threads.
bool toplevel::is_modal_for_owner() const {
    return modal_ && request_.owner && display_.find(request_.owner);
}

void toplevel::modal(bool is_modal) {
    modal_ = is_modal;
    change_state(is_modal_for_owner(), connection_.atoms().state_modal);
}

void toplevel::topmost(bool is_topmost) {
    topmost_ = is_topmost;
    change_state(topmost_, connection_.atoms().state_above);
}

void toplevel::least_size(draw::size inner) {
    least_ = inner;
    write_size_hints();
}

void toplevel::opacity(double part) {
    const auto value = static_cast<std::uint32_t>(std::clamp(part, 0.0, 1.0) * 0xFFFFFFFF);
    if (value == 0xFFFFFFFF)
        xcb_delete_property(connection_, number_, connection_.atoms().opacity);
    else
        connection_.set(number_, connection_.atoms().opacity, XCB_ATOM_CARDINAL, std::span(&value, 1));
}

}  // namespace x11

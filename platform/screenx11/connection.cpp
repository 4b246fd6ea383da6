#include "screenx11/connection.h"

#include <sys/socket.h>

#include <algorithm>

#include "win/utf8.h"

namespace x11 {

namespace {

constexpr const char* atom_names[] = {
#define OV_ATOM(member, name) name,
#include "screenx11/atoms.def"
#undef OV_ATOM
};
constexpr std::uint32_t whole_property = 0x00FFFFFF;  // in units of 4 bytes

std::u16string refusal() {
    const char* name = std::getenv("DISPLAY");
    return u"The display \"" + win::from_utf8(name ? name : "") + u"\" (DISPLAY) can't be opened.";
}

}  // namespace

std::unique_ptr<connection> connection::open(std::u16string& why_not) {
    std::unique_ptr<connection> made(new connection);
    made->raw_ = xcb_connect(nullptr, &made->number_);
    if (made->lost()) {
        why_not = refusal();
        return nullptr;
    }
    auto screens = xcb_setup_roots_iterator(xcb_get_setup(made->raw_));
    for (int i = 0; i < made->number_ && screens.rem > 1; ++i) xcb_screen_next(&screens);
    made->screen_ = screens.data;
    if (!made->choose_visual()) {
        why_not = u"The display shows too few colours.";
        return nullptr;
    }

    sockaddr_storage address{};
    socklen_t length = sizeof address;
    made->local_ = getsockname(xcb_get_file_descriptor(made->raw_), reinterpret_cast<sockaddr*>(&address),
                               &length) == 0 &&
                   address.ss_family == AF_UNIX;

    xcb_intern_atom_cookie_t asked[std::size(atom_names)];
    for (std::size_t i = 0; i < std::size(atom_names); ++i)
        asked[i] = xcb_intern_atom(made->raw_, 0, std::string_view(atom_names[i]).size(), atom_names[i]);
    xcb_atom_t* const atoms = reinterpret_cast<xcb_atom_t*>(&made->atoms_);
    for (std::size_t i = 0; i < std::size(atom_names); ++i) {
        const owned<xcb_intern_atom_reply_t> answer(xcb_intern_atom_reply(made->raw_, asked[i], nullptr));
        if (answer) atoms[i] = answer->atom;
    }

    if (made->lost()) {
        why_not = refusal();
        return nullptr;
    }
    return made;
}

connection::~connection() { xcb_disconnect(raw_); }

// Takes the screen's default visual, as long as its pixels hold colours and not numbers of a table.
bool connection::choose_visual() {
    for (auto depths = xcb_screen_allowed_depths_iterator(screen_); depths.rem; xcb_depth_next(&depths)) {
        if (depths.data->depth != screen_->root_depth) continue;
        for (auto visuals = xcb_depth_visuals_iterator(depths.data); visuals.rem;
             xcb_visualtype_next(&visuals))
            if (visuals.data->visual_id == screen_->root_visual) visual_ = visuals.data;
    }
    if (!visual_ || visual_->_class < XCB_VISUAL_CLASS_TRUE_COLOR) return false;
    auto formats = xcb_setup_pixmap_formats_iterator(xcb_get_setup(raw_));
    while (formats.rem && formats.data->depth != screen_->root_depth) xcb_format_next(&formats);
    if (formats.rem) bits_per_pixel_ = formats.data->bits_per_pixel;
    plain_pixels_ = formats.rem && bits_per_pixel_ == 32 && visual_->red_mask == 0xFF0000 &&
                    visual_->green_mask == 0xFF00 && visual_->blue_mask == 0xFF &&
                    xcb_get_setup(raw_)->image_byte_order == XCB_IMAGE_ORDER_LSB_FIRST;
    return true;
}

xcb_atom_t connection::atom(std::string_view name) const {
    const auto answer = ask(xcb_intern_atom, xcb_intern_atom_reply, 0, name.size(), name.data());
    return answer ? answer->atom : xcb_atom_t{XCB_ATOM_NONE};
}

xcb_window_t connection::make_window() const {
    const xcb_window_t window = xcb_generate_id(raw_);
    const std::uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE;
    xcb_create_window(raw_, 0, window, root(), -1, -1, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY,
                      XCB_COPY_FROM_PARENT, XCB_CW_EVENT_MASK, &events);
    return window;
}

void connection::set(xcb_window_t window, xcb_atom_t property, xcb_atom_t type,
                     std::span<const std::uint32_t> values) const {
    xcb_change_property(raw_, XCB_PROP_MODE_REPLACE, window, property, type, 32, values.size(),
                        values.data());
}

void connection::set(xcb_window_t window, xcb_atom_t property, xcb_atom_t type,
                     std::string_view bytes) const {
    xcb_change_property(raw_, XCB_PROP_MODE_REPLACE, window, property, type, 8, bytes.size(), bytes.data());
}

// Returns null when the property is missing, or has values of another size.
owned<xcb_get_property_reply_t> connection::read(xcb_window_t window, xcb_atom_t property, int bits) const {
    auto answer =
        ask(xcb_get_property, xcb_get_property_reply, 0, window, property, XCB_ATOM_ANY, 0, whole_property);
    if (answer && answer->format != bits) answer.reset();
    return answer;
}

std::vector<std::uint32_t> connection::get(xcb_window_t window, xcb_atom_t property) const {
    const auto answer = read(window, property, 32);
    if (!answer) return {};
    const auto* values = static_cast<const std::uint32_t*>(xcb_get_property_value(answer.get()));
    return {values, values + answer->value_len};
}

std::string connection::bytes(xcb_window_t window, xcb_atom_t property) const {
    const auto answer = read(window, property, 8);
    if (!answer) return {};
    return {static_cast<const char*>(xcb_get_property_value(answer.get())), answer->value_len};
}

xcb_window_t connection::owner_of(xcb_atom_t selection) const {
    const auto answer = ask(xcb_get_selection_owner, xcb_get_selection_owner_reply, selection);
    return answer ? answer->owner : xcb_window_t{XCB_WINDOW_NONE};
}

void connection::send(xcb_window_t to, std::uint32_t events, xcb_window_t about, xcb_atom_t type,
                      const std::array<std::uint32_t, 5>& data) const {
    xcb_client_message_event_t message{};
    message.response_type = XCB_CLIENT_MESSAGE;
    message.format = 32;
    message.window = about;
    message.type = type;
    std::ranges::copy(data, message.data.data32);
    xcb_send_event(raw_, 0, to, events, reinterpret_cast<const char*>(&message));
}

void connection::tell(xcb_window_t to, xcb_atom_t type, const std::array<std::uint32_t, 5>& data) const {
    send(to, 0, to, type, data);
}

void connection::tell_manager(xcb_window_t window, xcb_atom_t type,
                              const std::array<std::uint32_t, 5>& data) const {
    send(root(), XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY | XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT, window, type,
         data);
}

}  // namespace x11

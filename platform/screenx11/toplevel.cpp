#include "screenx11/toplevel.h"

#include <algorithm>
#include <cmath>

#include "gui/window.h"
#include "screenx11/display.h"

namespace x11 {

namespace {

// How long the window manager may take for what it was asked, and how long when the window has not moved at
// all, since machines can be busy.
constexpr std::chrono::milliseconds short_patience(250), long_patience(2000);

// A script may hide or minimise a window and show it again at once. So hiding waits for this time, or keys
// typed meanwhile would go to another program.
constexpr std::chrono::milliseconds moment_hidden(50);

constexpr std::uint32_t events =
    XCB_EVENT_MASK_KEY_PRESS | XCB_EVENT_MASK_KEY_RELEASE | XCB_EVENT_MASK_BUTTON_PRESS |
    XCB_EVENT_MASK_BUTTON_RELEASE | XCB_EVENT_MASK_POINTER_MOTION | XCB_EVENT_MASK_ENTER_WINDOW |
    XCB_EVENT_MASK_LEAVE_WINDOW | XCB_EVENT_MASK_EXPOSURE | XCB_EVENT_MASK_STRUCTURE_NOTIFY |
    XCB_EVENT_MASK_FOCUS_CHANGE | XCB_EVENT_MASK_PROPERTY_CHANGE;

}  // namespace

toplevel::toplevel(display& owner, const gui::surface_request& request, std::shared_ptr<canvas> pixels)
    : display_(owner),
      connection_(owner.link()),
      request_(request),
      canvas_(std::move(pixels)),
      scale_(canvas_->scale()),
      told_(request.place),
      wanted_(draw::rectangle::at(scaled(request.place.corner(), scale_), canvas_->area())),
      actual_(wanted_),
      before_(wanted_) {}

void toplevel::open() {
    number_ = xcb_generate_id(connection_);
    context_ = xcb_generate_id(connection_);
    // The old content stays in its corner while the window is resized.
    ground_ = canvas_->ground();
    const std::uint32_t values[]{ground_, XCB_GRAVITY_NORTH_WEST, popup(), events};
    xcb_create_window(
        connection_, XCB_COPY_FROM_PARENT, number_, connection_.root(),
        static_cast<std::int16_t>(wanted_.left), static_cast<std::int16_t>(wanted_.top),
        static_cast<std::uint16_t>(wanted_.width()), static_cast<std::uint16_t>(wanted_.height()), 0,
        XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT,
        XCB_CW_BACK_PIXEL | XCB_CW_BIT_GRAVITY | XCB_CW_OVERRIDE_REDIRECT | XCB_CW_EVENT_MASK, values);
    xcb_create_gc(connection_, context_, number_, 0, nullptr);
    display_.add(*this);
    describe();
    write_frame_hints();
    write_size_hints();
    owner(request_.owner);
    rescale();  // the scale may have changed meanwhile
}

void toplevel::close() {
    hide();
    display_.grab_for(*this, false);
    display_.input_method.forget(number_);
    display_.remove(*this);
    if (own_pointer_) xcb_free_cursor(connection_, own_pointer_);
    xcb_free_gc(connection_, context_);
    xcb_destroy_window(connection_, number_);
    number_ = XCB_WINDOW_NONE;
    shown_ = mapped_ = false;
    in_use_.reset();
}

void toplevel::place(const draw::rectangle& logical, draw::size pixels, bool reported) {
    // The program has taken over a reported place. When later reports are on their way, they will count.
    if (reported && logical != last_report_) return;
    if (!reported) before_ = actual_;
    told_ = logical;
    wanted_ = draw::rectangle::at(scaled(logical.corner(), scale_), pixels);
    if (!reported) {
        configure();
    } else if (wanted_ != actual_) {
        look_again(loop::clock::now() + short_patience);
    }
}

void toplevel::configure() {
    write_size_hints();
    if (state_ == gui::surface_state::maximised && display_.managed()) {
        unsent_place_ = true;  // the window manager sets the size until the window is restored
    } else {
        unsent_place_ = false;
        const std::uint32_t values[]{
            static_cast<std::uint32_t>(wanted_.left), static_cast<std::uint32_t>(wanted_.top),
            static_cast<std::uint32_t>(wanted_.width()), static_cast<std::uint32_t>(wanted_.height())};
        xcb_configure_window(
            connection_, number_,
            XCB_CONFIG_WINDOW_X | XCB_CONFIG_WINDOW_Y | XCB_CONFIG_WINDOW_WIDTH | XCB_CONFIG_WINDOW_HEIGHT,
            values);
    }
    place_patience_ = loop::clock::now() + short_patience;
    place_limit_ = loop::clock::now() + long_patience;
    if (mapped_) look_again(place_patience_);
}

void toplevel::hide() {
    if (!std::exchange(mapped_, false)) return;
    display_.grab_for(*this, false);
    // Gives the next window the focus at once: the window manager takes its time, and the user may be typing.
    const toplevel* const next = display_.next_after(*this, request_.owner);
    display_.leave_focus(*this);
    if (next && next->shown_)
        xcb_set_input_focus(connection_, XCB_INPUT_FOCUS_PARENT, next->number_, XCB_CURRENT_TIME);
    xcb_unmap_window(connection_, number_);
    if (popup()) return;
    // The window manager may have unmapped the window as an icon, and must know that it is hidden now.
    xcb_unmap_notify_event_t notice{};
    notice.response_type = XCB_UNMAP_NOTIFY;
    notice.event = connection_.root();
    notice.window = number_;
    xcb_send_event(connection_, 0, connection_.root(),
                   XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY | XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT,
                   reinterpret_cast<const char*>(&notice));
}

// Changes the way in which the window is shown.
void toplevel::change_from(gui::surface_state before) {
    const bool was_large = before == gui::surface_state::maximised,
               large = state_ == gui::surface_state::maximised;
    if (state_ == gui::surface_state::iconic) {
        display_.leave_focus(*this);
        connection_.tell_manager(number_, connection_.atoms().wm_change_state, {3, 0, 0, 0, 0});
        return;
    }
    if (before == gui::surface_state::iconic) xcb_map_window(connection_, number_);
    if (large != was_large || before == gui::surface_state::iconic)
        change_state(large, connection_.atoms().state_wide, connection_.atoms().state_high);
    if (unsent_place_ && !large) configure();
}

// Writes what the window manager reads when a window appears.
void toplevel::introduce(bool activate) {
    write_state();
    write_manager_hints();
    // 0 means that the window must not get the focus; without a value the window manager decides.
    const std::uint32_t time = activate ? display_.user_time() : 0;
    if (activate && time == 0)
        xcb_delete_property(connection_, number_, connection_.atoms().user_time);
    else
        connection_.set(number_, connection_.atoms().user_time, XCB_ATOM_CARDINAL, std::span(&time, 1));
    if (const std::string id = display_.take_startup_id(); !id.empty())
        connection_.set(number_, connection_.atoms().startup_id, connection_.atoms().utf8, id);
}

void toplevel::show(gui::surface_state state, bool activate) {
    const unsigned wish = ++wishes_;
    const bool is_seen = state != gui::surface_state::hidden && state != gui::surface_state::iconic;
    if (is_seen || !mapped_ || popup()) return change(state, activate);
    display_.jobs.later(moment_hidden, [self = shared_from_this(), wish, state, activate] {
        if (self->mapped_ && self->wishes_ == wish) self->change(state, activate);
    });
}

void toplevel::change(gui::surface_state state, bool activate) {
    const gui::surface_state before = std::exchange(state_, state);
    state_patience_ = loop::clock::now() + long_patience;
    place_patience_ = loop::clock::now() + short_patience;
    place_limit_ = loop::clock::now() + long_patience;
    if (state == gui::surface_state::hidden) return hide();
    if (mapped_) {
        change_from(before);
        if (activate) this->activate();
        return look_again(loop::clock::now() + short_patience);
    }

    mapped_ = true;
    activate_ = activate;
    ground(canvas_->ground());
    if (!popup()) introduce(activate);
    const std::uint32_t above = XCB_STACK_MODE_ABOVE;
    if (popup()) xcb_configure_window(connection_, number_, XCB_CONFIG_WINDOW_STACK_MODE, &above);
    xcb_map_window(connection_, number_);
    if (activate && display_.managed()) this->activate();
}

void toplevel::activate() {
    if (popup() || (display_.managed() && display_.is_left())) return;
    display_.move_focus(number_);
    if (display_.managed()) {
        connection_.tell_manager(number_, connection_.atoms().active_window,
                                 {1, display_.user_time(), XCB_WINDOW_NONE, 0, 0});
        return;
    }
    const std::uint32_t above = XCB_STACK_MODE_ABOVE;
    xcb_configure_window(connection_, number_, XCB_CONFIG_WINDOW_STACK_MODE, &above);
    if (shown_)
        xcb_set_input_focus(connection_, XCB_INPUT_FOCUS_PARENT, number_, XCB_CURRENT_TIME);
    else
        activate_ = true;
}

void toplevel::stack_behind(HWND other) {
    const toplevel* const sibling = display_.find(other);
    if (!sibling && other != HWND_TOP && other != HWND_BOTTOM) return;
    const std::uint32_t mode = other == HWND_TOP ? XCB_STACK_MODE_ABOVE : XCB_STACK_MODE_BELOW;
    if (sibling && !popup() && display_.managed()) {
        // The window manager's frames are siblings, not the windows in them.
        connection_.tell_manager(number_, connection_.atoms().restack, {2, sibling->number_, mode, 0, 0});
        return;
    }
    const std::uint32_t values[]{sibling ? sibling->number_ : mode, mode};
    xcb_configure_window(connection_, number_,
                         (sibling ? XCB_CONFIG_WINDOW_SIBLING : 0) | XCB_CONFIG_WINDOW_STACK_MODE, values);
}

void toplevel::pointer(int stock) {
    const xcb_cursor_t cursor = display_.pointer_shapes.stock(stock);
    xcb_change_window_attributes(connection_, number_, XCB_CW_CURSOR, &cursor);
    if (own_pointer_) xcb_free_cursor(connection_, std::exchange(own_pointer_, XCB_CURSOR_NONE));
}

void toplevel::pointer(const pixel_block& picture, draw::point hot_spot) {
    const xcb_cursor_t cursor = display_.pointer_shapes.make(picture, hot_spot);
    xcb_change_window_attributes(connection_, number_, XCB_CW_CURSOR, &cursor);
    if (own_pointer_) xcb_free_cursor(connection_, own_pointer_);
    own_pointer_ = cursor;
}

void toplevel::grab_pointer(bool grab) { display_.grab_for(*this, grab); }

draw::point toplevel::on_screen(draw::point inside) const {
    return told_.corner() + draw::point{static_cast<int>(std::floor(inside.x / scale_)),
                                        static_cast<int>(std::floor(inside.y / scale_))};
}

void toplevel::tell(gui::input&& what) const {
    what.window = request_.window;
    display_.sink().take(std::move(what));
}

void toplevel::handle(const xcb_generic_event_t& event) {
    switch (event.response_type & 0x7F) {
        case XCB_EXPOSE: {
            const auto& lost = reinterpret_cast<const xcb_expose_event_t&>(event);
            canvas_->expose(draw::rectangle::at({lost.x, lost.y}, {lost.width, lost.height}));
            if (lost.count == 0) present();
            break;
        }
        case XCB_MAP_NOTIFY:
            shown_ = true;
            place_moved_ = state_moved_ = true;
            if (activate_ && !popup() && !display_.managed()) activate();
            activate_ = false;
            display_.tell_owned(*this);
            display_.grab_again();
            break;  // an expose event follows
        case XCB_UNMAP_NOTIFY: shown_ = false; break;
        case XCB_CONFIGURE_NOTIFY: note_move((event.response_type & 0x80) != 0); break;
        case XCB_PROPERTY_NOTIFY: {
            const xcb_atom_t atom = reinterpret_cast<const xcb_property_notify_event_t&>(event).atom;
            if (atom == connection_.atoms().presented) presented();
            if (atom == connection_.atoms().wm_state || atom == connection_.atoms().state)
                state_moved_ = true;
            break;
        }
        case XCB_CLIENT_MESSAGE:
            client_message(reinterpret_cast<const xcb_client_message_event_t&>(event));
            break;
        default: break;
    }
}

void toplevel::client_message(const xcb_client_message_event_t& message) {
    const atom_table& atoms = connection_.atoms();
    if (display_.dragging.take(*this, message) || message.type != atoms.wm_protocols) return;
    const xcb_atom_t protocol = message.data.data32[0];
    if (protocol == atoms.wm_delete_window && request_.closable) {
        tell({gui::input_kind::close});
    } else if (protocol == atoms.wm_take_focus) {
        if (shown_) xcb_set_input_focus(connection_, XCB_INPUT_FOCUS_PARENT, number_, message.data.data32[1]);
    } else if (protocol == atoms.ping) {
        // Answered also while the program is busy, so that the window manager doesn't take it for dead.
        connection_.tell_manager(
            connection_.root(), atoms.wm_protocols,
            {atoms.ping, message.data.data32[1], number_, message.data.data32[3], message.data.data32[4]});
    }
}

void toplevel::settle() {
    if (std::exchange(state_moved_, false)) compare_state();
    if (std::exchange(place_moved_, false)) read_place();
}

void toplevel::look_again(moment when) {
    const moment now = loop::clock::now();
    if (next_look_ > now && next_look_ <= when) return;
    next_look_ = std::max(when, now + std::chrono::milliseconds(1));
    const auto wait = std::chrono::ceil<std::chrono::milliseconds>(next_look_ - now);
    display_.jobs.later(wait, [self = shared_from_this()] {
        if (!self->mapped_ || self->popup()) return;
        self->compare_state();
        self->compare_place();
    });
}

// Notes a move by the window manager. Most managers change size and place one after the other, and then send
// an event that tells that both are done.
void toplevel::note_move(bool done) {
    if (done || popup() || !display_.managed()) {
        place_moved_ = true;
        return;
    }
    if (std::exchange(move_begun_, true)) return;
    display_.jobs.later(short_patience / 4, [self = shared_from_this()] {
        if (self->move_begun_) self->place_moved_ = true;
    });
}

// Asks the display for the place, which events tell within the frame. Called once for all events at hand.
void toplevel::read_place() {
    move_begun_ = false;
    if (!mapped_ || popup()) return;
    const auto geometry_asked = xcb_get_geometry(connection_, number_);
    const auto place_asked = xcb_translate_coordinates(connection_, number_, connection_.root(), 0, 0);
    const owned<xcb_get_geometry_reply_t> geometry(
        xcb_get_geometry_reply(connection_, geometry_asked, nullptr));
    const owned<xcb_translate_coordinates_reply_t> place(
        xcb_translate_coordinates_reply(connection_, place_asked, nullptr));
    if (!geometry || !place) return;
    actual_ = draw::rectangle::at({place->dst_x, place->dst_y}, {geometry->width, geometry->height});
    compare_place();
}

void toplevel::compare_place() {
    if (!shown_ || state_ == gui::surface_state::iconic) return;
    if (actual_ == wanted_) {
        place_patience_ = {};  // later changes are not the program's
        return;
    }
    const moment now = loop::clock::now();
    const moment limit = actual_ == before_ ? place_limit_ : place_patience_;
    if (now < limit) return look_again(std::min(limit, now + short_patience));
    wanted_ = actual_;
    unsent_place_ = false;
    place_patience_ = place_limit_ = {};
    report(gui::input_kind::placed);
}

// Tells the program of the window's new place.
void toplevel::report(gui::input_kind kind) {
    const moment now = loop::clock::now();
    if (now > std::exchange(last_move_, now) + short_patience) before_moves_ = told_;
    const auto logical = [this](int pixels) { return static_cast<int>(std::lround(pixels / scale_)); };
    const draw::point corner{logical(wanted_.left), logical(wanted_.top)};
    told_ = draw::rectangle::at(corner, {logical(wanted_.width()), logical(wanted_.height())});
    last_report_ = told_;
    canvas_->report({told_, wanted_.area(), scale_});
    gui::input moved{kind};
    moved.place = told_;
    tell(std::move(moved));
}

// Returns the room for the inner area that leaves the whole frame on the monitor.
draw::rectangle toplevel::room() const {
    const auto pixels = [this](const draw::rectangle& logical) {
        return draw::rectangle{scaled(logical.left, scale_), scaled(logical.top, scale_),
                               scaled(logical.right, scale_), scaled(logical.bottom, scale_)};
    };
    draw::rectangle room;
    for (const gui::monitor& each : display_.monitors.get()) {
        const bool is_here = pixels(each.whole).contains(wanted_.corner());
        if (is_here || each.primary) room = pixels(each.work);
        if (is_here) break;
    }
    const auto frame = connection_.get(number_, connection_.atoms().frame_extents);
    if (frame.size() < 4) return room;
    const auto width = [&](int side) { return static_cast<int>(std::min(frame[side], 200U)); };
    return {room.left + width(0), room.top + width(2), room.right - width(1), room.bottom - width(3)};
}

// Moves and shrinks a place that has become larger, so that the user can still reach all of it.
draw::rectangle toplevel::within_reach(const draw::rectangle& place) const {
    const draw::rectangle most = room();
    draw::size area = place.area();
    if (request_.resizable)
        area = {std::min(area.width, std::max(most.width(), least_.width)),
                std::min(area.height, std::max(most.height(), least_.height))};
    return draw::rectangle::at({std::max(most.left, std::min(place.left, most.right - area.width)),
                                std::max(most.top, std::min(place.top, most.bottom - area.height))},
                               area);
}

// Resizes the window for a new scale, so that it shows as much as before. A maximised one stays maximised.
void toplevel::rescale() {
    const double change = display_.scale() / scale_;
    if (change == 1) return;
    scale_ = display_.scale();
    least_ = scaled(least_, change);
    if (state_ == gui::surface_state::maximised && display_.managed()) {
        wanted_ = actual_;
        write_size_hints();
    } else {
        wanted_ = draw::rectangle::at(wanted_.corner(), scaled(wanted_.area(), change));
        if (change > 1 && !popup()) wanted_ = within_reach(wanted_);
        configure();
    }
    report(gui::input_kind::rescaled);
}

// Some window managers, such as those of Wayland desktops, move windows without a word.
void toplevel::stands_at(draw::point corner, bool pressed) {
    if (popup() || corner == actual_.corner()) return;
    if (pressed) place_patience_ = place_limit_ = {};
    read_place();
}

gui::surface_state toplevel::managed_state() const {
    const auto states = connection_.get(number_, connection_.atoms().state);
    const auto has = [&](xcb_atom_t atom) { return std::ranges::find(states, atom) != states.end(); };
    const auto manager = connection_.get(number_, connection_.atoms().wm_state);
    if (has(connection_.atoms().state_hidden) || (!manager.empty() && manager[0] == 3))
        return gui::surface_state::iconic;
    return has(connection_.atoms().state_wide) && has(connection_.atoms().state_high)
               ? gui::surface_state::maximised
               : gui::surface_state::normal;
}

void toplevel::compare_state() {
    if (!mapped_ || popup() || !display_.managed()) return;
    const gui::surface_state now_is = managed_state();
    const moment now = loop::clock::now();
    if (now_is == state_) {
        // The window manager has changed the state, but may still be moving the window. A maximised one gets
        // a place that the program doesn't know, which is reported after a short wait. Others go to a known
        // place, so where they are on their way is not reported.
        if (std::exchange(state_patience_, {}) > now && state_ == gui::surface_state::maximised)
            look_again(place_patience_ = now + short_patience / 4);
        return;
    }
    if (now < state_patience_) return look_again(state_patience_);
    state_ = now_is;
    gui::input changed{gui::input_kind::state};
    changed.new_state = now_is;
    // Some window managers first give a window its new size, and then say that it is maximised.
    changed.place = now < last_move_ + short_patience ? before_moves_ : told_;
    tell(std::move(changed));
}

}  // namespace x11

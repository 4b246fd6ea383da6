// One window of the display: what the program wants, and what the display and the window manager make of it.
//
// The program decides: its place and state count from the moment it sets them. The window manager gets some
// time to follow; what then still differs, and whatever it changes by itself, is reported. Places are those
// of the inner area, whatever frame is drawn around it.
//
// All of this runs on the display's thread; other threads post jobs to it.
#pragma once

#include "gui/screen.h"
#include "screenx11/canvas.h"
#include "screenx11/connection.h"
#include "screenx11/loop.h"
#include "screenx11/pointers.h"

namespace x11 {

class display;

class toplevel : public std::enable_shared_from_this<toplevel> {
  public:
    toplevel(display& owner, const gui::surface_request& request, std::shared_ptr<canvas> pixels);

    // Called for the program:
    void open();
    void close();
    void place(const draw::rectangle& logical, draw::size pixels, bool reported);
    void show(gui::surface_state state, bool activate);
    void activate();
    void stack_behind(HWND other);
    void title(const std::string& text);
    void icon(const draw::picture*);
    void owner(HWND window);
    void modal(bool is_modal);
    void topmost(bool is_topmost);
    void least_size(draw::size inner);  // in pixels
    void opacity(double part);
    void pointer(int stock);
    void pointer(const pixel_block& picture, draw::point hot_spot);
    void grab_pointer(bool grab);
    void present();

    // Called for the display:
    void handle(const xcb_generic_event_t&);
    void presented();  // the display has taken the pixels that it got last
    void settle();     // after the events at hand: compares the actual state with the wanted one
    void rescale();
    // Called when an event tells where the window's corner is. `pressed`: the user has pressed a button
    // there. Then this place counts, and no longer the one that the program has asked for.
    void stands_at(draw::point corner, bool pressed);

    xcb_window_t number() const { return number_; }
    HWND window() const { return request_.window; }
    HWND owner() const { return request_.owner; }
    bool popup() const { return request_.kind == gui::surface_kind::popup; }
    bool shown() const { return shown_; }
    // Turn a point into a logical place on the screen, as the program knows it: from inside the window, from
    // the root while the window is where it is, and from the root as if it were where the program wants it.
    draw::point on_screen(draw::point inside) const;
    draw::point from_root(draw::point place) const { return on_screen(place - actual_.corner()); }
    draw::point from_wanted(draw::point place) const { return on_screen(place - wanted_.corner()); }

  private:
    bool is_modal_for_owner() const;
    using moment = loop::clock::time_point;

    void describe();  // writes the properties that never change
    void write_frame_hints();
    void write_size_hints();
    void write_manager_hints();
    void write_state();
    void change_state(bool add, xcb_atom_t first, xcb_atom_t second = XCB_ATOM_NONE);
    void introduce(bool activate);
    void change(gui::surface_state state, bool activate);
    void hide();
    void change_from(gui::surface_state before);
    void configure();
    draw::rectangle room() const;  // in pixels, as `within_reach`
    draw::rectangle within_reach(const draw::rectangle& place) const;
    void note_move(bool done);
    void read_place();
    void compare_place();
    void report(gui::input_kind);
    void compare_state();
    void look_again(moment when);
    gui::surface_state managed_state() const;
    void client_message(const xcb_client_message_event_t&);
    void ground(std::uint32_t colour);  // the colour of new areas until they are painted
    void show_part(const canvas::changes&);
    void send_part(const draw::rectangle& part);
    void tell(gui::input&&) const;

    display& display_;
    const connection& connection_;
    gui::surface_request request_;
    const std::shared_ptr<canvas> canvas_;
    double scale_;
    xcb_window_t number_ = XCB_WINDOW_NONE;
    xcb_gcontext_t context_ = 0;

    draw::rectangle told_;    // logical: the place that the program knows once it has taken all reports
    draw::rectangle wanted_;  // the place that the program wants, in pixels of the display
    draw::rectangle actual_;
    draw::rectangle before_;  // `actual_` when the program last asked for a place
    draw::rectangle last_report_;
    draw::rectangle before_moves_;  // `told_` before the latest reports, which belong together
    moment last_move_{};            // time of the latest report
    bool unsent_place_ = false;     // `wanted_` was set while the window was maximised
    moment place_patience_{}, place_limit_{}, state_patience_{}, next_look_{};

    gui::surface_state state_ = gui::surface_state::hidden;  // as the program knows it
    bool mapped_ = false;                                    // the program wants it shown
    bool shown_ = false;                                     // the display shows it
    bool place_moved_ = false, state_moved_ = false, move_begun_ = false;
    bool modal_ = false, topmost_ = false, activate_ = false;
    unsigned wishes_ = 0;  // counts calls of `show`, so that only the latest one is done
    draw::size least_;
    xcb_cursor_t own_pointer_ = XCB_CURSOR_NONE;

    std::uint32_t ground_ = 0;
    bool presenting_ = false;
    std::shared_ptr<pixel_memory> in_use_;  // the display is reading it
};

}  // namespace x11

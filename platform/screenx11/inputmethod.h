// The input method that the user's environment names (XMODIFIERS), for scripts with more characters than
// keys. While text is typed, it gets all keys first, and gives them back or sends finished and unfinished
// text.
#pragma once

#include <xcb-imdkit/imclient.h>

#include <functional>
#include <optional>

#include "draw/geometry.h"
#include "screenx11/connection.h"

namespace x11 {

class input_method {
  public:
    struct answers {
        std::function<void(const xcb_key_press_event_t&)> key;  // a key that is given back
        std::function<void(xcb_window_t, std::u16string)> text;
        // Gets all of the unfinished text; an empty one when there is none any more.
        std::function<void(xcb_window_t, std::u16string)> unfinished;
    };

    input_method(const connection&, answers);
    ~input_method();
    input_method(const input_method&) = delete;

    bool handle(xcb_generic_event_t&);             // true: a message of the input method itself
    bool takes(const xcb_key_press_event_t& key);  // true: an answer will follow
    // Tells where text is typed, in pixels of the window that has the focus; none: nowhere.
    void set_place(xcb_window_t window, std::optional<draw::rectangle> place);
    void forget(xcb_window_t window);  // call it when the window closes

  private:
    void make_context();
    void drop_context();
    void move_spot();
    void show_unfinished(std::u32string text);
    std::string decoded(const char* text, std::size_t length) const;
    static const xcb_xim_im_callback callbacks;

    const answers answers_;
    xcb_xim_t* method_ = nullptr;
    bool open_ = false;
    xcb_window_t asked_for_ = 0;  // a context for this window is being made
    xcb_xic_t context_ = 0;
    std::uint32_t style_ = 0;
    std::uint32_t wanted_keys_ = XCB_EVENT_MASK_KEY_PRESS;
    xcb_window_t window_ = 0;  // the window of the context
    std::optional<draw::rectangle> place_;
    std::u32string unfinished_;
};

}  // namespace x11

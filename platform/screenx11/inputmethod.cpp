/*
 * Connects one window at a time to an input method server, through a library that is loaded at run
 * time. Events go through handle, where the library runs the callbacks below; these find their
 * object in the data pointer and pass keys and text on to answers_. A context is made by request
 * and answer, so set_place only records window and place while one is under way, and the answer
 * catches up with what has changed. Without a named input method or the library, method_ stays
 * null and nothing here has an effect.
 */
#include "screenx11/inputmethod.h"

#include <xcb-imdkit/encoding.h>

#include <algorithm>

#include "win/latelibrary.h"
#include "win/utf8.h"

namespace x11 {

namespace {

// Loaded at the first call and kept. The constructor asks for it only after XMODIFIERS names an
// input method, so other users never load it.
const win::late_library& library() {
    static const win::late_library found("libxcb-imdkit.so.1");
    return found;
}

#define XIM(name) LATE_CALL(library(), xcb_xim_##name)

// Best first: we show the unfinished text, the method shows it at the caret, or anywhere.
constexpr std::uint32_t styles[] = {XCB_IM_PreeditCallbacks | XCB_IM_StatusNothing,
                                    XCB_IM_PreeditPosition | XCB_IM_StatusNothing,
                                    XCB_IM_PreeditNothing | XCB_IM_StatusNothing};

input_method& self_of(void* data) { return *static_cast<input_method*>(data); }

}  // namespace

// The library takes plain function pointers, so these lambdas capture nothing and get the object
// as data, which the constructor passes as this.
const xcb_xim_im_callback input_method::callbacks = {
    .set_event_mask = [](xcb_xim_t*, xcb_xic_t, std::uint32_t forwarded, std::uint32_t,
                         void* data) { self_of(data).wanted_keys_ = forwarded; },
    .forward_event = [](xcb_xim_t*, xcb_xic_t, xcb_key_press_event_t* key,
                        void* data) { self_of(data).answers_.key(*key); },
    .commit_string =
        [](xcb_xim_t*, xcb_xic_t, std::uint32_t, char* text, std::uint32_t length, std::uint32_t*,
           std::size_t, void* data) {
            input_method& self = self_of(data);
            // The unfinished text goes away first, so the program doesn't show it beside the
            // finished text that replaces it.
            self.show_unfinished({});
            self.answers_.text(self.window_, win::from_utf8(self.decoded(text, length)));
        },
    .preedit_draw =
        [](xcb_xim_t*, xcb_xic_t, xcb_im_preedit_draw_fr_t* change, void* data) {
            input_method& self = self_of(data);
            std::u32string text = self.unfinished_;  // changes count in characters
            // A start behind the end would make replace throw; a length that is too large is cut
            // by replace itself. With "abcd", first 1, length 2 and part "X", the result is "aXd".
            const std::size_t first = std::min<std::size_t>(change->chg_first, text.size());
            std::u32string part;
            if (!(change->status & 1))  // the bit says that there is no text
                part = win::characters(
                    win::from_utf8(self.decoded(reinterpret_cast<const char*>(change->preedit_string),
                                                change->length_of_preedit_string)));
            text.replace(first, change->chg_length, part);
            self.show_unfinished(std::move(text));
        },
    .preedit_done = [](xcb_xim_t*, xcb_xic_t, void* data) { self_of(data).show_unfinished({}); },
    .disconnected =
        [](xcb_xim_t*, void* data) {
            input_method& self = self_of(data);
            self.show_unfinished({});
            // The context has gone with the server, so its number is dropped without a request.
            // asked_for_ must be cleared too, or make_context would turn back when the server
            // opens again.
            self.open_ = false;
            self.asked_for_ = XCB_WINDOW_NONE;
            self.context_ = 0;
        },
};

input_method::input_method(const connection& display, answers to) : answers_(std::move(to)) {
    const char* const name = std::getenv("XMODIFIERS");
    if (!name || !std::string_view(name).starts_with("@im=") || std::string_view(name) == "@im=none" ||
        !library())
        return;
    LATE_CALL(library(), xcb_compound_text_init)();
    method_ = XIM(create)(display, display.screen_number(), nullptr);
    if (!method_) return;
    XIM(set_use_compound_text)(method_, true);
    // Both encodings are offered, and decoded asks which one is in use.
    XIM(set_use_utf8_string)(method_, true);
    XIM(set_im_callback)(method_, &callbacks, this);
    // The input method may be started later than this program, or again.
    const auto opened = [](xcb_xim_t*, void* data) {
        self_of(data).open_ = true;
        self_of(data).make_context();
    };
    XIM(open)(method_, opened, true, this);
}

input_method::~input_method() {
    if (!method_) return;
    XIM(close)(method_);
    XIM(destroy)(method_);
}

// The callbacks run inside this call, so answers_ may be called before it returns.
bool input_method::handle(xcb_generic_event_t& event) {
    return method_ && XIM(filter_event)(method_, &event);
}

// A key is forwarded only for the context's own window, while text is typed there, and if the
// server asked for this kind. Until it tells its mask, that is presses alone.
bool input_method::takes(const xcb_key_press_event_t& key) {
    const bool press = (key.response_type & 0x7F) == XCB_KEY_PRESS;
    if (!context_ || !place_ || key.event != window_ ||
        !(wanted_keys_ & (press ? XCB_EVENT_MASK_KEY_PRESS : XCB_EVENT_MASK_KEY_RELEASE)))
        return false;
    xcb_key_press_event_t copy = key;
    return XIM(forward_event)(method_, context_, &copy);
}

void input_method::set_place(xcb_window_t window, std::optional<draw::rectangle> place) {
    if (!method_) return;
    if (!place) {
        // A window that isn't the current one can't take the place away from the one that is.
        if (window != window_ || !place_) return;
        place_.reset();
        if (context_) {
            // The context stays alive without focus, so typing again in this window needs no new
            // one. No callback is given for the reply, and the program is told below that the
            // unfinished text is gone.
            XIM(reset_ic)(method_, context_, nullptr, nullptr);
            XIM(unset_ic_focus)(method_, context_);
        }
        show_unfinished({});
        return;
    }
    // Both comparisons need the old place, so they come before it is overwritten.
    const bool began = !place_;
    const bool moved = place_ != place;
    place_ = place;
    if (window != window_) {
        // This must come before window_ changes, since the empty unfinished text is reported for
        // window_ and belongs to the old window.
        drop_context();
        window_ = window;
        make_context();
    } else if (context_) {
        if (began) XIM(set_ic_focus)(method_, context_);
        if (began || moved) move_spot();
    }
}

void input_method::forget(xcb_window_t window) {
    if (window != window_) return;
    drop_context();
    place_.reset();
    window_ = XCB_WINDOW_NONE;
}

// One request is under way at most, marked by asked_for_. If it was for window 5 and window_ is 7
// when the answer comes, the context for 5 is destroyed and one for 7 is asked for.
void input_method::make_context() {
    if (!open_ || asked_for_ || !window_) return;
    asked_for_ = window_;
    const auto answered = [](xcb_xim_t*, xcb_xic_t made, void* data) {
        input_method& self = self_of(data);
        // The mark is cleared here, before make_context is called again, which would otherwise
        // return at once.
        const bool still_wanted = std::exchange(self.asked_for_, XCB_WINDOW_NONE) == self.window_;
        if (!made || !still_wanted) {
            if (made) XIM(destroy_ic)(self.method_, made, nullptr, nullptr);
            // No context means that the style was refused, so the next one in styles is tried. A
            // style that worked stays in style_ for the next window.
            if (!made) ++self.style_;
            if (self.style_ < std::size(styles)) self.make_context();
            return;
        }
        self.context_ = made;
        // Typing may have stopped while the answer was on its way. The context is kept, and
        // set_place gives it the focus later.
        if (!self.place_) return;
        XIM(set_ic_focus)(self.method_, made);
        self.move_spot();
    };
    xcb_point_t spot{};
    // The list's data is allocated for us and freed after the request. The spot is only a start
    // value; move_spot sends the real one.
    xcb_xim_nested_list where = XIM(create_nested_list)(method_, XCB_XIM_XNSpotLocation, &spot, nullptr);
    const auto create = XIM(create_ic);
    create(method_, answered, this, XCB_XIM_XNInputStyle, &styles[style_], XCB_XIM_XNClientWindow, &window_,
           XCB_XIM_XNFocusWindow, &window_, XCB_XIM_XNPreeditAttributes, &where, nullptr);
    std::free(where.data);
}

void input_method::drop_context() {
    show_unfinished({});
    if (context_) XIM(destroy_ic)(method_, std::exchange(context_, xcb_xic_t{0}), nullptr, nullptr);
}

// Needs both context_ and place_, which the callers check. The lower left corner of the place is
// sent as the spot.
void input_method::move_spot() {
    xcb_point_t spot{static_cast<std::int16_t>(place_->left), static_cast<std::int16_t>(place_->bottom)};
    xcb_xim_nested_list where = XIM(create_nested_list)(method_, XCB_XIM_XNSpotLocation, &spot, nullptr);
    XIM(set_ic_values)(method_, context_, nullptr, nullptr, XCB_XIM_XNPreeditAttributes, &where, nullptr);
    std::free(where.data);
}

// Equal text isn't reported again, so callers can clear it without asking whether there was any.
void input_method::show_unfinished(std::u32string text) {
    if (text == unfinished_) return;
    unfinished_ = std::move(text);
    answers_.unfinished(window_, win::units(unfinished_));
}

// The text has a length and needs no zero at its end. If the conversion from compound text fails,
// the result is empty.
std::string input_method::decoded(const char* text, std::size_t length) const {
    if (!text || !length) return {};
    if (XIM(get_encoding)(method_) == XCB_XIM_UTF8_STRING) return {text, length};
    std::size_t decoded_length = 0;
    const owned<char> decoded(LATE_CALL(library(), xcb_compound_text_to_utf8)(text, length, &decoded_length));
    return decoded ? std::string(decoded.get(), decoded_length) : std::string();
}

}  // namespace x11

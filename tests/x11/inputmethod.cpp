// Types with an input method, which is written here: "k" begins a text, "a" makes it "か", and space commits
// "蚊". It sends other keys back to the program.
#include <gtest/gtest.h>
#include <xcb-imdkit/encoding.h>
#include <xcb-imdkit/imdkit.h>

#include <atomic>
#include <thread>

#include "desktop.h"

using gui::input_kind;

namespace {

const HWND window = window_number(0x10001);

// An XIM server with a connection and a thread of its own. Between the constructor and the join in
// the destructor, only that thread uses the connection; the two threads share just the atomic
// flags.
class method {
  public:
    // `xcb_connect` takes the server from DISPLAY, which therefore has to name the test's server
    // by now. The wait ends when `run` has opened the input method.
    method() : link_(xcb_connect(nullptr, nullptr)), thread_([this] { run(); }) {
        EXPECT_TRUE(eventually([this] { return ready_.load(); }));
    }
    // The thread still closes and destroys the input method through `link_` before it ends, so the
    // connection may go only after the join.
    ~method() {
        ended_ = true;
        thread_.join();
        xcb_disconnect(link_);
    }

  private:
    void run() {
        xcb_compound_text_init();
        const auto* const screen = xcb_setup_roots_iterator(xcb_get_setup(link_)).data;
        const xcb_window_t own = xcb_generate_id(link_);
        xcb_create_window(link_, 0, own, screen->root, 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY,
                          XCB_COPY_FROM_PARENT, 0, nullptr);
        // The only style on offer leaves the drawing of unfinished text to the program, which gets
        // it through callbacks. That is what the test sees as `composing`.
        std::uint32_t style = XCB_IM_PreeditCallbacks | XCB_IM_StatusNothing;
        const xcb_im_styles_t styles{1, &style};
        char* encoding = const_cast<char*>("COMPOUND_TEXT");
        const xcb_im_encodings_t encodings{1, &encoding};
        // "small" is the name that XMODIFIERS selects below. The mask makes programs forward
        // presses and releases of keys, and `this` comes back as the last argument of `answer`.
        xcb_im_t* const server =
            xcb_im_create(link_, 0, own, "small", XCB_IM_ALL_LOCALES, &styles, nullptr, nullptr, &encodings,
                          XCB_EVENT_MASK_KEY_PRESS | XCB_EVENT_MASK_KEY_RELEASE, answer, this);
        // If opening fails, `ready_` stays false and the wait in the constructor fails the test.
        ready_ = xcb_im_open_im(server);
        while (!ended_) {
            while (xcb_generic_event_t* const event = xcb_poll_for_event(link_)) {
                // Handles the messages of the protocol, and calls `answer` from here, thus on this
                // thread.
                xcb_im_filter_event(server, event);
                std::free(event);
            }
            // Replies are only queued until this flush. Polling with a short sleep, instead of
            // blocking for an event, lets the loop notice `ended_`.
            xcb_flush(link_);
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
        xcb_im_close_im(server);
        xcb_im_destroy(server);
    }

    // Replaces the first `before` characters of the unfinished text. They are counted in
    // characters, not bytes: "k" gives way to "か" with `before` 1, though "か" has three bytes in
    // UTF-8.
    void draw(xcb_im_t* server, xcb_im_input_context_t* context, const std::string& text,
              std::uint32_t before) {
        std::size_t length;
        char* const encoded = xcb_utf8_to_compound_text(text.data(), text.size(), &length);
        xcb_im_preedit_draw_fr_t frame{};
        frame.chg_length = before;
        frame.length_of_preedit_string = static_cast<std::uint16_t>(length);
        frame.preedit_string = reinterpret_cast<std::uint8_t*>(encoded);
        // In XIM, 1 says that there is no string, and 2 that no feedback comes with it.
        frame.status = text.empty() ? 1 : 2;
        xcb_im_preedit_draw_callback(server, context, &frame);
        std::free(encoded);
    }

    static void answer(xcb_im_t* server, xcb_im_client_t*, xcb_im_input_context_t* context,
                       const xcb_im_packet_header_fr_t* header, void*, void* argument, void* data) {
        method& self = *static_cast<method*>(data);
        if (header->major_opcode != XCB_XIM_FORWARD_EVENT) return;
        auto* const key = static_cast<xcb_key_press_event_t*>(argument);
        // The highest bit marks events that a program sent, and is not part of the type.
        const bool press = (key->response_type & 0x7F) == XCB_KEY_PRESS;
        switch (key->detail) {  // keycodes: K, A, space
            // For the three keys handled here the release is swallowed too, so that the program
            // doesn't get a release without its press.
            case 45:
                if (press) xcb_im_preedit_start_callback(server, context), self.draw(server, context, "k", 0);
                return;
            case 38:
                if (press) self.draw(server, context, "か", 1);
                return;
            case 65:
                if (!press) return;
                // The order matters: the unfinished text is emptied, then ended, and only then is
                // the finished text committed. The test expects an empty `composing` before
                // `text`.
                self.draw(server, context, "", 1);
                xcb_im_preedit_done_callback(server, context);
                {
                    std::size_t length;
                    char* const text = xcb_utf8_to_compound_text("蚊", 3, &length);
                    xcb_im_commit_string(server, context, XCB_XIM_LOOKUP_CHARS, text,
                                         static_cast<std::uint32_t>(length), 0);
                    std::free(text);
                }
                return;
            default: xcb_im_forward_event(server, context, key);
        }
    }

    xcb_connection_t* link_;
    std::atomic<bool> ready_{false}, ended_{false};
    // Has to stay the last member: the thread starts as soon as it is made, and `run` uses the
    // connection and both flags.
    std::thread thread_;
};

// A test declares this before its desktop, so that the variable is set when the program connects
// and is unset only after the desktop has gone.
struct modifiers_variable {
    modifiers_variable() { setenv("XMODIFIERS", "@im=small", 1); }
    ~modifiers_variable() { unsetenv("XMODIFIERS"); }
};

}  // namespace

TEST(X11InputMethod, UnfinishedAndFinishedText) {
    const modifiers_variable set;
    desktop desk;
    run("setxkbmap us");
    const method japanese;  // starts after the program has connected
    const auto shown = desk.show(window, {100, 100, 400, 400});
    run("xdotool key k");  // the window has no text cursor yet, so no text is composed
    EXPECT_EQ(desk.next(input_kind::key_down, window).text, u"k");

    shown->text_place(draw::rectangle{10, 10, 11, 30});
    // The program may not have found the input method yet, and until then "k" arrives as an
    // ordinary key. So it is typed again until it begins a text.
    EXPECT_TRUE(eventually([&] {
        run("xdotool key k");
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        return desk.came(input_kind::composing, window);
    }));
    EXPECT_EQ(desk.next(input_kind::composing, window).text, u"k");
    run("xdotool key a");
    // Looked for by its text, not just its kind, because the loop above may have left further
    // inputs of the same kind.
    EXPECT_EQ(desk.next("か", [](const gui::input& what) { return what.text == u"か"; }).kind,
              input_kind::composing);
    run("xdotool key space");
    EXPECT_EQ(desk.next(input_kind::composing, window).text, u"");
    EXPECT_EQ(desk.next(input_kind::text, window).text, u"蚊");
    run("xdotool key x");
    EXPECT_EQ(desk.next(input_kind::key_down, window).text, u"x");
}

/*
 * Passes clipboard data and selected text between the screen of a test desktop and other clients
 * of its X server, in both directions. The other side is either xclip, started through a shell, or
 * a bare xcb connection that claims selections and asks for them itself. Ownership of a selection
 * changes asynchronously, so the tests poll for an expected state before they compare contents.
 * Large texts check transfers and the memory they need.
 */
#include <gtest/gtest.h>

#include <fstream>
#include <thread>

#include "../costly.h"
#include "desktop.h"
#include "gui/clipboard/offeredkinds.h"

namespace {

constexpr const char* text = "text/plain;charset=utf-8";

// A kind that cannot be fetched becomes the word "nothing", so a mismatch prints readably. No test
// may therefore copy that word as its text.
std::string fetched(desktop& desk, const std::string& kind) {
    const auto data = desk.screen().fetch(kind);
    return data ? std::string(reinterpret_cast<const char*>(data->data()), data->size()) : "nothing";
}

// Exactly one entry counts: a kind listed twice fails too, though only after eventually has run
// out of patience.
bool offers(desktop& desk, const std::string& kind) {
    return eventually([&] { return std::ranges::count(desk.screen().offered(), kind) == 1; });
}

// Each line begins with its own number, so a lost, repeated or swapped piece changes the result.
// The last line is kept whole, so the size may exceed least: the first lines have 14 bytes in
// UTF-8, and numbers(20) gives 28.
std::string numbers(std::size_t least) {
    std::string result;
    for (int i = 0; result.size() < least; ++i) result += std::to_string(i) + " – Größe\n";
    return result;
}

// The process number keeps test programs that run side by side apart. Two of these alive in one
// process would share a file.
struct scratch_file {
    std::string name = "/tmp/x11clipboard." + std::to_string(getpid());
    ~scratch_file() { std::remove(name.c_str()); }
};

// Another client of the X server, with a window that is never shown.
struct other_program {
    // A null name makes xcb read DISPLAY, so the desktop must exist first. The link is declared
    // before the window because the window's number is drawn from it.
    xcb_connection_t* link = xcb_connect(nullptr, nullptr);
    xcb_window_t window = xcb_generate_id(link);

    other_program() {
        xcb_create_window(link, 0, window, xcb_setup_roots_iterator(xcb_get_setup(link)).data->root, 0, 0, 1,
                          1, 0, XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT, 0, nullptr);
    }
    ~other_program() { xcb_disconnect(link); }
    xcb_atom_t number(const std::string& name) const {
        xcb_intern_atom_reply_t* const answer = xcb_intern_atom_reply(
            link, xcb_intern_atom(link, 0, static_cast<std::uint16_t>(name.size()), name.c_str()), nullptr);
        const xcb_atom_t found = answer->atom;
        std::free(answer);
        return found;
    }
    // The window that owns the clipboard.
    xcb_window_t owner() const {
        // The result is 0 while nobody owns the clipboard, which still differs from any later
        // owner.
        xcb_get_selection_owner_reply_t* const answer =
            xcb_get_selection_owner_reply(link, xcb_get_selection_owner(link, number("CLIPBOARD")), nullptr);
        const xcb_window_t found = answer->owner;
        std::free(answer);
        return found;
    }
    // Waits until the server has done all requests.
    void wait() const { std::free(xcb_get_input_focus_reply(link, xcb_get_input_focus(link), nullptr)); }
};

}  // namespace

TEST(X11Clipboard, TextsFromOthers) {
    desktop desk({.manager = false});
    EXPECT_TRUE(desk.screen().offered().empty());
    EXPECT_EQ(fetched(desk, text), "nothing");
    for (const std::string copied : {"Grüße, Привет", "once more", "and again"}) {
        const other_program other;
        // This must be read before xclip starts, or the wait below could take the new owner for
        // the old one.
        const xcb_window_t before = other.owner();
        run("sh -c \"printf '" + copied + "' | xclip -selection clipboard >/dev/null 2>&1\"");
        // xclip goes on in the background, and may take the clipboard only after its first process has ended.
        EXPECT_TRUE(eventually([&] { return other.owner() != before; }));
        EXPECT_EQ(fetched(desk, text), copied);  // not the text before
    }
    EXPECT_EQ(std::ranges::count(desk.screen().offered(), text), 1);
    EXPECT_EQ(fetched(desk, "image/png"), "nothing");

    const scratch_file file;
    const std::string large = numbers(10'000'000);
    // The stream is a temporary that closes at the end of this statement, so the file is complete
    // when xclip reads it.
    std::ofstream(file.name) << large;
    run("xclip -selection clipboard -t image/png " + file.name + " >/dev/null 2>&1");
    // The owner before offered no such kind, so its appearance shows that the screen has noticed
    // the new one.
    EXPECT_TRUE(offers(desk, "image/png"));
    // A plain comparison keeps a failure from printing both texts of 10 MB.
    EXPECT_TRUE(fetched(desk, "image/png") == large);
}

TEST(X11Clipboard, TextsFromBefore) {
    desktop desk({.manager = false});
    // The X server goes on running without a screen, so the text is copied while nobody here is
    // watching. The new screen has to find an owner that was there before it.
    desk.close_screen();
    run("sh -c 'printf before | xclip -selection clipboard >/dev/null 2>&1'");
    desk.open_screen();
    EXPECT_EQ(fetched(desk, text), "before");
}

TEST(X11Clipboard, TextsToOthers) {
    desktop desk({.manager = false});
    const std::string large = numbers(10'000'000);
    desk.offer({{text, "Größe"}, {"text/html", "<b>Größe</b>"}, {"image/png", large}});
    // The quotes keep the shell from ending the command at a semicolon within a kind.
    const auto take = [](const std::string& kind) {
        return run("xclip -selection clipboard -o -t '" + kind + "'");
    };
    // Polling starts with the screen's own list, because run records a failure for each command
    // that exits with an error, even inside eventually.
    EXPECT_TRUE(eventually([&] { return !desk.screen().offered().empty(); }));
    EXPECT_TRUE(eventually([&] { return take("TARGETS").find("text/html") != std::string::npos; }));
    EXPECT_EQ(take("UTF8_STRING"), "Größe");
    // STRING is Latin-1, where ö is F6 and ß is DF. The literal is split because a hexadecimal
    // escape would otherwise swallow the "e" after it.
    EXPECT_EQ(take("STRING"),
              "Gr\xF6\xDF"
              "e");
    EXPECT_EQ(take("text/html"), "<b>Größe</b>");
    EXPECT_TRUE(take("image/png") == large);

    desk.offer({{text, large}});
    EXPECT_TRUE(eventually([&] { return take("UTF8_STRING") == large; }));
    desk.offer({{text, "Größe"}});

    // What this program has copied can be pasted here at once, until another program copies something.
    EXPECT_EQ(fetched(desk, text), "Größe");
    run("sh -c 'printf other | xclip -selection clipboard >/dev/null 2>&1'");
    EXPECT_TRUE(eventually([&] { return fetched(desk, text) == "other"; }));
}

TEST(X11Clipboard, WhatNobodyTakesIsHeldOnce) {
    desktop desk({.manager = false});
    desk.offer({{"image/png", numbers(10'000'000)}});
    EXPECT_TRUE(eventually([&] { return !desk.screen().offered().empty(); }));
    const other_program other;
    const std::uint32_t changes = XCB_EVENT_MASK_PROPERTY_CHANGE;
    xcb_change_window_attributes(other.link, other.window, XCB_CW_EVENT_MASK, &changes);
    tests::most_megabytes();
    [[maybe_unused]] const std::int64_t before = tests::most_megabytes();
    constexpr int times = 30;
    // The 30 answers go to different properties, which this client never reads or deletes. A
    // separate copy of 10 MB for each would come to 300 MB, above the 200 allowed below.
    for (int i = 0; i < times; ++i)
        xcb_convert_selection(other.link, other.window, other.number("CLIPBOARD"), other.number("image/png"),
                              other.number("place" + std::to_string(i)), XCB_CURRENT_TIME);
    xcb_flush(other.link);
    for (int answers = 0; answers < times;) {
        xcb_generic_event_t* const event = xcb_wait_for_event(other.link);
        // Events sent by another client carry the top bit: 31 arrives as 159, and the mask brings
        // back 31. Property changes, asked for above, are not counted.
        answers += event && (event->response_type & 0x7F) == XCB_SELECTION_NOTIFY;
        std::free(event);
        if (!event) FAIL() << "the server has ended";
    }
#ifndef __SANITIZE_ADDRESS__  // the sanitizer keeps freed memory
    EXPECT_LT(tests::most_megabytes() - before, 200);
#endif
}

// The middle button pastes the selected text in any program. The clipboard stays as it is.
TEST(X11Clipboard, WhatIsChosen) {
    desktop desk({.manager = false});
    desk.offer({{text, "copied"}});
    desk.screen().choose("Größe");
    EXPECT_EQ(desk.screen().chosen(), "Größe");
    // Without "|| true", an early try that finds no selected text yet would be recorded by run as
    // a failure.
    EXPECT_TRUE(eventually([] { return run("xclip -selection primary -o || true") == "Größe"; }));
    run("sh -c 'printf other | xclip -selection primary >/dev/null 2>&1'");
    EXPECT_TRUE(eventually([&] { return desk.screen().chosen() == "other"; }));
    EXPECT_EQ(run("xclip -selection clipboard -o"), "copied");
}

// The desktop's clipboard manager copies what an ending program offers, and then tells the program so.
TEST(X11Clipboard, OutlivesTheProgram) {
    desktop desk({.manager = false});
    const other_program other;
    xcb_set_selection_owner(other.link, other.window, other.number("CLIPBOARD_MANAGER"), XCB_CURRENT_TIME);
    // The claim has to be in force before the screen looks for a manager.
    other.wait();

    std::string kept;
    // A thread of its own lets the manager paste and answer while the main thread is inside
    // keep_clipboard.
    std::thread manager([&] {
        xcb_generic_event_t* const event = xcb_wait_for_event(other.link);
        const auto& request = reinterpret_cast<const xcb_selection_request_event_t&>(*event);
        EXPECT_EQ(request.target, other.number("SAVE_TARGETS"));
        // The paste comes before the notification, since that tells the program that its data has
        // been saved.
        kept = run("xclip -selection clipboard -o");
        xcb_selection_notify_event_t done{};
        done.response_type = XCB_SELECTION_NOTIFY;
        done.requestor = request.requestor;
        done.selection = request.selection;
        done.target = request.target;
        done.property = request.property;
        xcb_send_event(other.link, 0, request.requestor, 0, reinterpret_cast<const char*>(&done));
        xcb_flush(other.link);
        std::free(event);
    });
    desk.offer({{text, "Größe"}});
    desk.screen().keep_clipboard();
    // Joining first makes it certain that kept has been written before it is compared.
    manager.join();
    EXPECT_EQ(kept, "Größe");
}

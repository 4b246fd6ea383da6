// Drags files between this program and one that uses GTK.
#include <gtest/gtest.h>

#include "desktop.h"

namespace {

using gui::drop_effect, gui::input_kind;

constexpr const char* files = "text/uri-list";

// A program whose window is at the right half of the screen: files are dragged from it, and dropped on it. It
// writes to a log what happens.
class other_program {
  public:
    // Writes the script, starts it with the path of the log as its argument, and returns only when
    // the window can be used. The script logs "shown" when its window is mapped, and `find_window`
    // then blocks until xdotool finds the window by its title as well, so a test may move the
    // pointer there at once.
    other_program() {
        write_file(folder_.path() / "program.py", R"(
import sys, gi
gi.require_version('Gtk', '3.0')
from gi.repository import Gtk, Gdk
def tell(text):
    with open(sys.argv[1], 'a') as log: log.write(text + ' ')
window = Gtk.Window(title='other')
window.set_default_size(300, 300)
window.move(600, 100)
area = Gtk.EventBox()
window.add(area)
kinds = [Gtk.TargetEntry.new('text/uri-list', 0, 0)]
every = Gdk.DragAction.COPY | Gdk.DragAction.MOVE | Gdk.DragAction.LINK
area.drag_source_set(Gdk.ModifierType.BUTTON1_MASK, kinds, every)
area.drag_dest_set(Gtk.DestDefaults.ALL, kinds, every)
area.connect('drag-data-get', lambda w, c, data, i, t: data.set_uris(['file:///tmp/a%20b.txt']))
area.connect('drag-data-delete', lambda *a: tell('deleted'))
area.connect('drag-end', lambda w, c: tell('end'))
area.connect('drag-data-received', lambda w, c, x, y, data, i, t: tell(' '.join(data.get_uris())))
window.connect('map-event', lambda *a: tell('shown'))
window.show_all()
Gtk.main()
)");
        program_ = child_process({"/usr/bin/python3", folder_.path() / "program.py", log()});
        EXPECT_TRUE(tells("shown"));
        run(find_window("other"));
    }
    // The log doesn't exist until the script tells something for the first time, so a missing file
    // counts as "not yet". The text is searched in the whole log, which is never emptied: an entry
    // from an earlier drag would also match.
    bool tells(const std::string& text) {
        return eventually([&] {
            return std::filesystem::exists(log()) && read_file(log()).find(text) != std::string::npos;
        });
    }
    std::string told() { return read_file(log()); }

  private:
    std::string log() const { return folder_.path() / "log"; }

    // Declared before `program_`, so that the program is ended first, while the folder with its
    // script and log still exists.
    temporary_folder folder_;
    child_process program_;
};

// Starts a drag and leaves the button down; the caller has to let it go. GTK begins a drag only
// after the pointer has moved some way with the button pressed, which is what the small step `by`
// is for. The "--" keeps xdotool from reading a negative step such as "-20 0" as an option.
void drag(const std::string& from, const std::string& by, const std::string& to) {
    run("xdotool mousemove " + from + " mousedown 1 sleep 0.2 mousemove_relative -- " + by +
        " sleep 0.2 mousemove " + to + " sleep 0.5");
}

}  // namespace

TEST(X11Dragging, AFileFromAnotherProgramStaysThere) {
    desktop desk;
    const HWND window = window_number(1);
    const auto surface = desk.show(window, {100, 100, 400, 400});
    other_program other;
    drag("750 250", "-20 0", "200 250");
    const gui::input over = desk.next(input_kind::dragged_over, window);
    EXPECT_NE(over.effect, drop_effect::none);
    desk.screen().answer_drag(window, drop_effect::copy, false);
    // The first pause gives the answer time to reach GTK before the pointer moves again and the
    // button is let go.
    run("sh -c 'sleep 0.3; xdotool mousemove 210 260 sleep 0.3 mouseup 1'");
    const gui::input last = desk.next(input_kind::dragged_over, window);
    EXPECT_EQ(last.on_screen, (draw::point{210, 260}));
    desk.next(input_kind::dropped, window);
    // The kind has to be listed exactly once, however the other program announces it.
    EXPECT_EQ(std::ranges::count(desk.screen().dragged(), files), 1);
    const auto bytes = desk.screen().fetch_dragged(files);
    ASSERT_TRUE(bytes);
    // In a list of URIs each line ends with CR and LF, even a single one, and the space stays
    // encoded as %20.
    EXPECT_EQ(std::string(reinterpret_cast<const char*>(bytes->data()), bytes->size()),
              "file:///tmp/a%20b.txt\r\n");
    // The last argument is true only here, after the drop and after the data has been fetched. GTK
    // asks its source to delete the data only for a move, so a copy must log "end" without
    // "deleted". Waiting for "end" first makes the missing "deleted" mean something.
    desk.screen().answer_drag(window, drop_effect::copy, true);
    EXPECT_TRUE(other.tells("end"));
    EXPECT_EQ(other.told().find("deleted"), std::string::npos);
}

TEST(X11Dragging, AnotherProgramTakesAFile) {
    desktop desk;
    const HWND window = window_number(1);
    const auto surface = desk.show(window, {100, 100, 400, 400});
    other_program other;
    // `drag` gets only the kinds. The bytes are asked for later through `dragged_data`, so they
    // have to be on offer before the other program wants them.
    desk.offer({{files, "file:///tmp/offer.pdf\r\n"}});
    run("xdotool mousemove 200 200 mousedown 1");
    // The drag is started from a press that the window has already got, not from one still on its
    // way.
    desk.next(input_kind::button_down, window);
    desk.screen().drag(window, {files});
    run("xdotool mousemove 700 200 sleep 0.3 mousemove 750 250 sleep 0.3 mouseup 1");
    EXPECT_NE(desk.next(input_kind::drag_ended, window).effect, drop_effect::none);
    EXPECT_TRUE(other.tells("file:///tmp/offer.pdf"));

    run("xdotool mousemove 200 200 mousedown 1");
    desk.next(input_kind::button_down, window);
    desk.screen().drag(window, {files});
    // The button is let go where no window takes the drop, so the source has to hear of an end
    // without effect.
    run("xdotool mousemove 500 500 sleep 0.3 mouseup 1");
    EXPECT_EQ(desk.next(input_kind::drag_ended, window).effect, drop_effect::none) << "nobody is there";
}

// Ctrl asks for a copy. It is let go right after the button, so the drop has to carry the effect
// that held when the button went up, not one worked out from the keys afterwards.
TEST(X11Dragging, AKeyCountsThatIsLetGoBehindTheButton) {
    desktop desk;
    const HWND from = window_number(1), to = window_number(2);
    const auto first = desk.show(from, {100, 100, 400, 400});
    const auto second = desk.show(to, {500, 100, 800, 400}, gui::surface_kind::window, nullptr, 0xFF208020);
    run("xdotool mousemove 200 200 mousedown 1");
    desk.next(input_kind::button_down, from);
    desk.screen().drag(from, {files});
    run("xdotool keydown ctrl mousemove 600 200");
    EXPECT_EQ(desk.next(input_kind::dragged_over, to).effect, drop_effect::copy);
    desk.screen().answer_drag(to, drop_effect::copy, false);
    run("sh -c 'sleep 0.2; xdotool mouseup 1 keyup ctrl'");
    EXPECT_EQ(desk.next(input_kind::dropped, to).effect, drop_effect::copy);
}

// In the first round the target never answers. In the second it accepts a move while the pointer
// is over it, but never confirms the drop. Both times the drag has to end for the source with no
// effect; if it ended with a move, the source could give up what nobody has taken.
TEST(X11Dragging, AWindowThatDoesNotAnswerHoldsNobodyUp) {
    desktop desk;
    const HWND from = window_number(1), busy = window_number(2);
    const auto first = desk.show(from, {100, 100, 400, 400});
    const auto second = desk.show(busy, {500, 100, 800, 400}, gui::surface_kind::window, nullptr, 0xFF208020);
    const auto drop_on_busy = [&] {
        run("xdotool mousemove 200 200 mousedown 1");
        desk.next(input_kind::button_down, from);
        desk.screen().drag(from, {files});
        run("xdotool mousemove 600 200 sleep 0.2 mouseup 1");
    };
    drop_on_busy();
    EXPECT_EQ(desk.next(input_kind::drag_ended, from).effect, drop_effect::none);
    // Removes what the first round left, such as its `dragged_over`, which `next` could otherwise
    // take for one of the second round.
    desk.forget_inputs();
    run("xdotool mousemove 200 200 mousedown 1");
    desk.next(input_kind::button_down, from);
    desk.screen().drag(from, {files});
    run("xdotool mousemove 600 200");
    desk.next(input_kind::dragged_over, busy);
    desk.screen().answer_drag(busy, drop_effect::move, false);
    run("sh -c 'sleep 0.2; xdotool mouseup 1'");
    desk.next(input_kind::dropped, busy);
    EXPECT_EQ(desk.next(input_kind::drag_ended, from).effect, drop_effect::none) << "and keeps what it has";
}

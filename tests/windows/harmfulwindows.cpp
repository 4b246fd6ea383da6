// Does to windows of each type what harmfulevents.cpp does to controls, and to what stands around them: the
// window behind, a frame with sheets, menus and toolbars, a user object. The test clicks and types anywhere,
// and in one of the events that follow the script closes, ends or changes one of these windows, perhaps its
// own, and another one after it. Nothing is expected but that the program goes on.
//
//     OV_HARMFUL_EVENTS=5000 OV_HARMFUL_SEED=3 window_tests --gtest_filter='HarmfulWindows*popup'
#include <random>

#include "declaredevents.h"
#include "gui/user.h"
#include "harmfulprogram.h"

namespace {

using tests::texts, tests::operator+;

// Statements that do harm to the window `it`, which may be the script's own. They run in events.
const texts harmful{"Close(it)",
                    "Close(it)",
                    "destroy it",
                    "destroy it.menuobject",
                    "CloseWithReturn(it, 'a')",
                    "it.menuname = ''",
                    "it.changemenu(menus)",
                    "it.closeuserobject(it.area)",
                    "destroy it.field",
                    "destroy it.control[Rand(UpperBound(it.control))]",
                    "destroy it.control[Rand(UpperBound(it.control))]",
                    "Yield()",
                    "throw create runtimeerror",
                    "GarbageCollect()",
                    "Open(another)",
                    "Open(another, 'child')",
                    "Open(another, 'response')",
                    "OpenSheet(another, 'victim', it)",
                    "OpenSheetDocked(another, 'victim', it, dockleft, 'a')",
                    "it.hide()",
                    "it.SetFocus()",
                    "it.enabled = Rand(3) > 1",
                    "it.windowstate = windowminimized"};
// These follow the harmful statements in `use`, so their numbers begin after the last harmful one:
// with 23 harmful and 26 harmless statements, F2 asks for 24 to 49. What they set off, such as a
// timer or a click, runs scripts that call `told`, and the harm happens there.
const texts harmless{"it.show()",
                     "it.windowstate = windowmaximized",
                     "it.windowstate = windownormal",
                     "it.resize(Rand(3000), Rand(2000))",
                     "it.move(Rand(2000), Rand(1000))",
                     "it.SetPosition(positiontop)",
                     "it.ArrangeSheets(arrangetilevertical)",
                     "it.ArrangeSheets(arrangelayer)",
                     "it.openuserobject(it.page, 'commandbutton')",
                     "it.toolbarvisible = not it.toolbarvisible",
                     "it.SetToolbar(1, Rand(2) = 1, toolbarleft)",
                     "it.SetMicroHelp('a')",
                     "it.title = 'b'",
                     "it.backcolor = Rand(9999)",
                     "Timer(0.001, it)",
                     "it.post event timer()",
                     "it.TriggerEvent('timer')",
                     "it.control[Rand(UpperBound(it.control))].hide()",
                     "it.control[Rand(UpperBound(it.control))].show()",
                     "it.control[Rand(UpperBound(it.control))].move(Rand(900), Rand(600))",
                     "it.control[Rand(UpperBound(it.control))].resize(Rand(900), Rand(600))",
                     "it.control[Rand(UpperBound(it.control))].SetPosition(positiontop)",
                     "it.area.drag(dragbegin)",
                     "it.menus.file.add.TriggerEvent('clicked')",
                     "it.menus.file.add.enabled = not it.menus.file.add.enabled",
                     "it.menus.file.PopMenu(9, 9)"};

// `steps_left`, `answer` and `closes_own` are set in one script and read in others, so they have
// to be global. `happened` counts over the whole run, and the event `close`, which harmful_program
// appends, hands it out as the result. Rand in the scripts starts from the same seed as the user's
// clicks.
constexpr const char* application = R"~(global type harmful from application
end type

global long steps_left, answer         // the event in which it happens, and what all of them return
global boolean closes_own
global long happened
global victim all[]                    // as they were opened

event open
    steering it
    Randomize(@SEED@)
    Open(it)
end event
)~";

// The events of the victims report here. `steps_left` counts down, and only the step from 1 to 0
// does harm: set to 3, it lets two events pass and strikes in the third. It is already 0 when
// `use` runs, so events caused by the harm do no more of it until the steering window sets a new
// number. `all` keeps windows that are closed by now, so the second `use` may meet one of them.
constexpr const char* told = R"~(global function long told (victim it)
    if steps_left > 0 then
        steps_left--
        if steps_left = 0 then
            happened++
            closes_own = Rand(3) = 1
            use(it, Rand(@HARMFUL@))
            if Rand(2) = 1 then use(all[Rand(UpperBound(all))], Rand(@HARMFUL@))
        end if
    end if
    return answer
end function
)~";

// A window that steers the program: F1 closes all other windows, and opens new ones when no script waits; F2
// changes something; F3 ends the program.
constexpr const char* steering = R"~(global type steering from window
    title = "Steering"
    x = 0, y = 0, width = 400, height = 200
    boolean is_opening
end type

// The second time nothing more happens.
public subroutine leave ()
    steps_left = Rand(8)
    answer = 0
    close_all()
    steps_left = 0
    close_all()
end subroutine

public subroutine close_all ()
    long i
    for i = 1 to UpperBound(all)
        try
            if IsValid(all[i]) then Close(all[i])
        catch (runtimeerror problem)
        end try
    end for
end subroutine

public subroutine begin ()
    victim behind, outer, first, second, it
    all = {}
    steps_left = Rand(60)
    if Rand(3) = 1 then answer = 1
    try
        Open(behind)
        Open(outer, "@FRAME@")
        OpenSheet(first, outer)
        OpenSheet(second, outer)
        Open(it, "@SUBJECT@")
    catch (runtimeerror problem)
    end try
end subroutine

event keydown
    if key = keyf3 then halt close
    try
        if key = keyf1 then
            leave()
            if is_opening then return
            is_opening = true
            begin()
            is_opening = false
        elseif UpperBound(all) > 0 then
            use(all[Rand(UpperBound(all))], @HARMFUL@ + Rand(@HARMLESS@))
        end if
    catch (runtimeerror problem)
        is_opening = is_opening and key <> keyf1
    end try
end event

event closequery
    return 1
end event
)~";

// A click in the menu counts as an event of the window that it belongs to, so the harm may destroy
// that window, or the menu itself, while the menu's script still runs. The harmless statements
// name `file` and `add`, and the user's keys include Alt+F, Alt+H and Ctrl+A for this menu, so
// these have to change together.
constexpr const char* menu = R"~(global type m_victim from menu
end type

type file from menu within m_victim
    text = "&File"
end type

event clicked
    told(parentwindow)
end event

type add from menu within file
    text = "&Add"
    shortcut = "Ctrl+A"
    toolbarpicturename = "New!"
end type

event clicked
    told(parentwindow)
end event

event selected
    told(parentwindow)
end event

type help from menu within m_victim
    text = "&Help"
end type
)~";

// The scripts go through `tell`, which hands the window, not the control, to `told`. The
// destructor of `area` takes part too, so harm may strike while its window is being taken down.
// The harmful statements name `field` and `area`. The line, the oval and the rectangle have no
// scripts.
constexpr const char* parts = R"~(
type field from singlelineedit within victim
    x = 40, y = 40
end type

event getfocus
    return tell()
end event

event losefocus
    return tell()
end event

type area from userobject within victim
    x = 40, y = 300, width = 900, height = 500
end type

event constructor
    return tell()
end event

event destructor
    return tell()
end event

type stroke from line within victim
    beginx = 900, beginy = 30
end type

type spot from oval within victim
    x = 1000, y = 500
end type

type box from roundrectangle within victim
    x = 900, y = 600
end type

type ok from commandbutton within area
    text = "&OK"
end type

event clicked
    return tell()
end event
)~";

std::string victim() {
    std::string window =
        "global type victim from window\n    width = 1800, height = 1000\n"
        "    menuname = \"m_victim\"\n    m_victim menus\n    dragobject page\nend type\n\n"
        "public function long tell ()\n    return told(this)\nend function\n";
    // Each script tells of its event first. Then, if `told` chose so, it closes its own window and
    // still returns a result to the event. `closes_own` is cleared before Close, because closing
    // brings further events, whose scripts would otherwise close the window again.
    for (const auto& [each, gives] : tests::declared_events().of("window")) {
        if (each == "other") continue;  // its script would take all messages from the window
        window += "\nevent " + each + "\n";
        // The window enters `all` before `told` may pick from it. UpperBound of the empty list is
        // 0, so the first window gets index 1. `menus` keeps the menu of this moment, even when a
        // statement gives the window another one.
        if (each == "constructor") window += "    all[UpperBound(all) + 1] = this\n    menus = menuobject\n";
        window +=
            "    long result = told(this)\n    if closes_own then\n        closes_own = false\n"
            "        Close(this)\n    end if\n    return result\nend event\n";
    }
    return window + parts;
}

// Writes one source file for each type or function, runs the program and returns how often harm
// was done. Names between @ signs stay in the sources until `run` replaces them.
int run_program(const std::string& type) {
    const tests::harmful_program program(application);
    program.write("told.srf", told);
    // The order of the two lists makes the numbers that `told` and the steering window ask for, so
    // the harmful ones have to come first. `another` and `menus` are declared for the statements
    // that use them.
    program.write("use.srf",
                  "global subroutine use (victim it, long what)\n    victim another\n    m_victim menus\n" +
                      tests::choice_of(harmful + harmless) + "end subroutine\n");
    program.write("steering.srw", steering);
    program.write("m_victim.srm", menu);
    program.write("victim.srw", victim());
    // One word serves as file name, type name and end of the window type: "popup" gives popup.srw
    // with `windowtype = windowpopup`. It is a std::string because + cannot join two literals.
    for (const std::string each : {"child", "popup", "response", "mdi", "mdihelp", "docking", "dockinghelp"})
        program.write(each + ".srw", "global type " + each + " from victim\n    windowtype = window" + each +
                                         "\n    menuname = \"m_victim\"\nend type\n");
    // A frame whose area for sheets is a control of its own with a given size. Through `mdi` it
    // inherits the scripts of `victim`.
    program.write("filled.srw",
                  "global type filled from mdi\n    menuname = \"m_victim\"\nend type\n\n"
                  "type sheets from mdiclient within filled\n    width = 1500, height = 700\nend type\n");
    // `filled` and the two docking types are their own frame: "dockinghelp" replaces both names,
    // while "popup" and "mdihelp" are opened beside an `mdi`. The sizes of the lists go into the
    // scripts, so a new statement needs no change there.
    return program.run({{"@FRAME@", type == "filled" || type.starts_with("docking") ? type : "mdi"},
                        {"@SUBJECT@", type},
                        {"@HARMFUL@", std::to_string(harmful.size())},
                        {"@HARMLESS@", std::to_string(harmless.size())}});
}

// A user who clicks and types anything anywhere, each time that the program waits.
class monkey {
  public:
    // The first step is queued here, and from then on each step queues the next. 30 rounds make
    // 480 steps.
    monkey(std::uint32_t seed, long rounds) : random_(seed), steps_left_(rounds * steps_of_round) { go_on(); }
    ~monkey() { MsgWaitForMultipleObjects(0, nullptr, false, 1, QS_ALLINPUT); }  // runs the user's last step

  private:
    // F1 is pressed whenever the remaining steps are a multiple of this. With 30 rounds that is
    // first at 464, so the first fifteen steps find no victim open, and last at 16, before F3 at
    // 0.
    static constexpr long steps_of_round = 16;

    void go_on() {
        user_.then([this] { act(); });
    }
    // Returns 0 to `limit` - 1. `limit` must be above 0, or this divides by zero. The plain
    // remainder gives the same numbers for a seed with any standard library, which
    // std::uniform_int_distribution does not promise.
    int below(int limit) { return static_cast<int>(random_() % static_cast<std::uint32_t>(limit)); }

    void act() {
        const auto shown = gui::memory_screen::get()->windows();
        const auto steering = std::ranges::find(shown, u"Steering", &gui::memory_screen::shown_window::title);
        // Once the steering window is gone, no further step is queued, and the user stops.
        if (steering == shown.end()) return;
        // Queued before this step acts, because a click may open a menu or a response window that
        // waits for input itself.
        go_on();
        // The count goes on below 0, so each further step presses F3 again until the steering
        // window has gone.
        if (--steps_left_ <= 0) return press(steering->window, 3);
        if (steps_left_ % steps_of_round == 0) return press(steering->window, 1);
        if (below(3) == 0) return press(steering->window, 2);
        const auto& window = shown[static_cast<std::size_t>(below(static_cast<int>(shown.size())))];
        if (window.window == steering->window || below(2) == 0) return user_.press(any_key());
        // A window without width or height still needs a limit of 1 for `below`. One at 480 with a
        // width of 420 gives 480 to 899.
        const draw::point place{window.place.left + below(std::max(1, window.place.width())),
                                window.place.top + below(std::max(1, window.place.height()))};
        // The numbers 5 to 7 all mean a plain click, which makes it three times as likely as each
        // of the others.
        switch (below(8)) {
            case 0: return user_.close(window.window);
            case 1: return user_.right_click(place);
            case 2: return user_.double_click(place);
            case 3: return user_.drag(place, draw::point{below(900), below(600)});
            case 4: return user_.resize(window.window, {200 + below(400), 100 + below(300)});
            default: return user_.click(place);
        }
    }
    // Escape stands twice, which gives it a chance of 2 in 17 to leave a menu or a dialog.
    const char* any_key() {
        constexpr const char* keys[]{"Escape", "Escape",   "Enter",   "Tab",       "Space", "Alt+F",
                                     "Alt+H",  "Down",     "Right",   "F10",       "F4",    "Alt+F4",
                                     "Ctrl+A", "Ctrl+Tab", "Ctrl+F4", "Shift+F10", "X"};
        return keys[below(std::size(keys))];
    }
    // Posted straight to the steering window, the key does not depend on which window has the
    // focus. Function key 3 gives VK_F1 + 2, which is VK_F3.
    void press(HWND window, int function_key) {
        PostMessageW(window, WM_KEYDOWN, static_cast<WPARAM>(VK_F1 + function_key - 1), 0);
        user_.wait();
    }

    tests::user user_;
    std::mt19937 random_;
    long steps_left_;
};

// The user has to exist before the program starts, since run_program returns only when the program
// has ended. With 30 rounds, harm must be done more than 10 times.
void run(const std::string& type) {
    const int rounds = std::stoi(tests::harmful_program::rounds());
    const monkey user(static_cast<std::uint32_t>(std::stoi(tests::harmful_program::seed())), rounds);
    EXPECT_GT(run_program(type), rounds / 3) << "hardly anything harmful happens";
}

// Initializing this constant registers one test for each type; its value is not used. Each test
// keeps its own copy of `type`, because the loop's string is gone when the test runs.
[[maybe_unused]] const bool are_registered = [] {
    for (const std::string type :
         {"victim", "child", "popup", "response", "mdi", "mdihelp", "filled", "docking", "dockinghelp"})
        register_test("HarmfulWindows", type, [type] { run(type); });
    return true;
}();

}  // namespace

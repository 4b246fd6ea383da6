// What people type stays theirs, whatever a program does with the field, or opens over it, between two
// letters.
#include <random>

#include "gui/controls/combobox/combobox.h"
#include "gui/controls/dates/datepicker.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/listbox/listbox.h"
#include "gui/user.h"
#include "run.h"
#include "shr/textview.h"
#include "win/cause.h"
#include "win/sync.h"
#include "win/utf8.h"
#include "windows/shortcuts.h"

namespace {

// The order of the ids carries meaning. Those below `place` are direct children of the window and
// are found by id, while `place` and `count` come last because they lie deeper, in the bar.
// Comparisons such as `each.id <= code` and `each.id >= place` rest on it too, so a new control
// belongs before `place`, and the numbers must stay those that the window gives its controls.
enum control_id {
    order = 1000,
    told,
    line,
    lines,
    town,
    price,
    code,
    due,
    began,
    letter,
    large,
    bar,
    save,
    search,
    scan,
    panel,
    choice,
    plants,  // whose labels people edit
    towns,
    remark,  // its script trims it
    born,
    rows,
    place,  // in the bar
    // This is the id of a second field in the bar, next to `place`, and not the number of ids.
    count
};

// A field with the keys that fill it. What stands there afterwards may look different, since a
// field can format or complete its text, so most comparisons are with an undisturbed run and not
// with `typed`.
struct field {
    control_id id;
    const char16_t* typed;
};
// Several tests pick entries by position: 0 is `line`, 1 `lines`, 2 `town`, 5 `due`, 6 `began`, 8
// `place`, 9 `count`, 10 `plants` and 11 `towns`. A new entry goes to the end, or those indexes
// lead to other fields.
constexpr field fields[] = {{line, u"Ann Lee"},  {lines, u"One note"},  {town, u"Paris"},
                            {price, u"1234.50"}, {code, u"ab1234"},     {due, u"05/03/2027"},
                            {began, u"14:35"},   {letter, u"A letter"}, {place, u"Paris"},
                            {count, u"125"},     {plants, u"Old oak"},  {towns, u"New York"}};

// What a program does with all of them, or with their window. It leaves them as they were.
constexpr const char16_t* happenings[] = {u"assigned", u"disabled", u"hidden",
                                          u"away",     u"lent",     u"others go"};

// Plays the person at the window and, through `happens`, also the program. The control `order`
// takes the words that make the program do something, and `told` holds the list of events that its
// scripts report. A test empties a field, types part of the text, lets something happen, types the
// rest and compares the text and the events.
class typist {
  public:
    // The window is looked up once, here, so a typist is made inside a step of `user.then`, when
    // the program has opened it. It keeps a reference to the user, who has to outlive it.
    explicit typist(tests::user& user) : user_(user), window_(user.find(u"Fields")) {
        user.takes_first = app::take_shortcut;
    }

    HWND window() const { return window_; }
    // Fields in the bar are reached by position: the first child of the bar is a page, whose first
    // child is `place` and whose second is `count`. Another control put before them there would be
    // taken for one of them.
    HWND at(int id) const {
        if (id < place) return GetDlgItem(window_, id);
        const HWND page = GetWindow(GetDlgItem(window_, bar), GW_CHILD), first = GetWindow(page, GW_CHILD);
        return id == place ? first : GetWindow(first, GW_HWNDNEXT);
    }
    // The events stand one after another, with a space behind each, as in `place=Ulm save `. The
    // tests compare whole lists, so order and repetition count as well.
    std::u16string events() const { return tests::text_of(at(told)); }
    // As a timer or another program would.
    void happens(std::u16string_view what) {
        // Setting the text hands the word to the program. It is emptied at once, so that the same
        // word given twice is a change both times. If the word opens a question or a menu, this
        // call returns only when that has closed; whatever shall answer it has to be queued with
        // `user.then` beforehand.
        SetWindowTextW(at(order), std::u16string(what).c_str());
        SetWindowTextW(at(order), u"");
        user_.wait();
    }
    // By hand, wherever it is.
    void go_to(HWND control) const {
        // The guard lives to the end of the function, so the change of focus happens within an act
        // that is counted as his. A bare `SetFocus` would look like something a script did, and
        // the tests tell the two apart.
        const win::brought_about key(win::count_act());
        SetFocus(control);
    }
    // Leaves the field empty, with him in it and with a fresh list of events. Of `which` it uses
    // just the id, so callers may pass an entry whose text is empty.
    void empty(const field& which) {
        go_to(at(which.id));
        user_.press("Ctrl+A Delete");
        // He leaves the field once after emptying it, so that the empty text counts as stored
        // before the test begins. Otherwise the deletion and the new text would be one change.
        go_to(at(order));
        // Fields of the window get the focus as if by key, those in the bar by a real click.
        which.id < place ? go_to(at(which.id)) : user_.click(at(which.id));
        // This comes after the field has been emptied and left, so that events from doing so don't
        // stand in the list that the test reads.
        happens(u"begin");
        // In these two he edits a label. Home chooses the first entry, so that repeated runs edit
        // the same one, and F2 opens its label for editing.
        if (which.id == plants || which.id == towns) user_.press("Home F2");
    }
    // Into an empty field, with something in between. What stands there then, and was told of it.
    std::u16string store(const field& into, std::size_t first, std::u16string_view what,
                         std::string_view key = {}) {
        // With `first` 3, `what` "disabled" and the text "Ann Lee" he types "Ann", the program
        // disables the fields for a moment, and he types " Lee". With `first` 0 and nothing in
        // between the same path gives the undisturbed result that others are compared with.
        empty(into);
        const std::u16string_view typed = into.typed;
        user_.type(typed.substr(0, first));
        // The key comes before the event, so it acts on the first part of the text. By default it
        // is empty and presses nothing.
        user_.press(key);
        // An empty word skips the order altogether, so that the undisturbed run has no order
        // between its letters.
        if (!what.empty()) happens(what);
        user_.type(typed.substr(first));
        return finish(into);
    }
    // The click elsewhere has to come first, because leaving a field is what stores, formats and
    // reports its text. The result reads like "Ann Lee told line=Ann Lee ", and `last_of` relies
    // on the word " told " in it.
    std::u16string finish(const field& of) {
        user_.click(at(order));
        return tests::text_of(at(of.id)) + u" told " + events();
    }

  private:
    tests::user& user_;
    HWND window_;
};

// He or a script may have ended it before, by Enter or by going elsewhere.
std::u16string last_of(std::u16string stored) {
    // Keeps the text and the value told last. "Ann told line=An line=Ann " has its list at 9 and
    // its last equals sign at 21, so twelve characters go and "Ann told =Ann " remains. The name
    // of the event goes as well, so both sides of a comparison must pass through here. Without an
    // equals sign nothing is cut. The text must contain " told ", as `finish` writes it.
    const std::size_t told = stored.find(u" told ") + 6, last = stored.rfind(u'=');
    return last == std::u16string::npos ? stored : stored.erase(told, last - told);
}

// Describes a case for the message of a failure: "Ann Lee" cut after two letters by "away" becomes
// "An [away] n Lee".
std::string said(const field& into, std::size_t first, std::u16string_view what) {
    const std::u16string_view typed = into.typed;
    return win::to_utf8(std::u16string(typed.substr(0, first)) + u" [" + std::u16string(what) + u"] " +
                        std::u16string(typed.substr(first)));
}

}  // namespace

TEST(TypingInFields, GoesOnWhateverTheProgramDoesWithThem) {
    tests::user user;
    // The steps are only queued here and run while `tests::run` has the program open. What they
    // capture by reference has to be declared outside and live until that call returns.
    user.then([&] {
        typist at(user);
        for (const field& each : fields) {
            // Taken anew for each field, by the same path as the disturbed runs, so that
            // formatting and the events on leaving are the same in both.
            const std::u16string undisturbed = at.store(each, 0, u"");
            // Each event meets each place in the text, also the one after the last letter, and
            // each of four keys. For "Ann Lee" that makes 6 * 7 * 4 = 168 runs.
            for (const char16_t* what : happenings)
                for (std::size_t first = 1; first <= std::u16string_view(each.typed).size(); ++first)
                    for (const char* const key : {"", "F7", "F11", each.id <= code ? "Escape" : "Alt+X"}) {
                        const std::u16string stored = at.store(each, first, what, key);
                        // In these two cases the text may have been told once more in between, so
                        // just the last value is compared. The views make this a comparison of
                        // letters and not of pointers.
                        const bool is_lent =
                            what == std::u16string_view(u"lent") || key == std::string_view("F11");
                        EXPECT_EQ(is_lent ? last_of(stored) : stored,
                                  is_lent ? last_of(undisturbed) : undisturbed)
                            << said(each, first, what) << key;
                    }
        }
        // The window has to be closed as the last step, since the program runs until then and
        // `tests::run` waits for it.
        user.close(at.window());
    });
    // The expectations in the steps above are checked during this call. The zero says that the
    // program itself ended well.
    EXPECT_EQ(tests::run("windows/fields"), 0);
}

// What takes his field away for a while, or opens beside it, until the second happens.
struct disturbance {
    // The two words that begin and end a state. Where both are the same, as with "copied", there
    // is no state to undo and the word is simply given twice.
    const char16_t *begins, *ends;
};
// The random test keeps one flag for each entry, found by its position here.
constexpr disturbance disturbances[] = {
    {u"copied", u"copied"},      {u"saving", u"saved"}, {u"beside", u"beside closes"},
    {u"appears", u"disappears"}, {u"off", u"on"},       {u"window off", u"window on"},
    {u"locked", u"unlocked"},    {u"gone", u"back"},    {u"turned", u"turned back"}};

// Several things at once, drawn at random. He also presses keys that no script wants.
TEST(TypingInFields, GoesOnWhateverHappensTogether) {
    tests::user user;
    // The screen is one for the whole process, so what a test changes in it outlasts the test
    // unless it is set back.
    gui::memory_screen& screen = *gui::memory_screen::get();
    user.then([&] {
        typist at(user);
        // The same seed draws the same fields, keys and events in the same order, so a failure can
        // be repeated.
        std::mt19937 random(tests::seed());
        // "Enter" stands last so that it can be left out by drawing from one entry fewer. The
        // three empty ones keep keys rare: no key follows a letter in three of seven cases, or in
        // three of six without Enter.
        constexpr const char* others[] = {"", "", "", "F7", "Alt+X", "Ctrl+J", "Enter"};
        // For this many milliseconds after something has opened, his letters still count as meant
        // for what he was writing. A minute is long enough that the speed of the machine doesn't
        // decide the result.
        screen.pause = 60'000;
        for (int turn = 0; turn < 500; ++turn) {
            const field& into = fields[random() % std::size(fields)];
            const std::u16string undisturbed = at.store(into, 0, u"");
            // The undisturbed run has filled the field and left it, so it has to be emptied again
            // before the real one.
            at.empty(into);
            std::u16string steps;
            // Starts with nothing going on in each turn, which holds because the turn before has
            // ended whatever it began.
            bool goes_on[std::size(disturbances)]{};
            // Writes the word down before it is given, so that the message of a failure shows the
            // keys and events in the order in which they came.
            const auto happens = [&](std::u16string_view what) {
                steps.append(u" [").append(what).append(u"] ");
                at.happens(what);
            };
            for (const char16_t letter : std::u16string_view(into.typed)) {
                steps += letter;
                user.type({&letter, 1});
                // Enter is pressed just in these three. In `lines`, for one, it could be part of
                // the text.
                const bool is_plain = into.id == line || into.id == price || into.id == code;
                const std::size_t keys = std::size(others) - (is_plain ? 0 : 1);
                // A key is drawn after each letter, and the first character tells whether it is
                // one of the empty entries.
                if (const char* const key = others[random() % keys]; *key) {
                    steps.append(u" ").append(key, key + std::strlen(key)).append(u" ");
                    user.press(key);
                }
                // Between none and two things happen after a letter, so a state may begin and end
                // before the next one or stretch over several.
                for (auto count = random() % 3; count; --count) {
                    // One number draws from both tables, six happenings and nine disturbances. 0
                    // to 5 choose a happening; 8 gives 8 - 6 = 2, the disturbance "beside".
                    const std::size_t which = random() % (std::size(happenings) + std::size(disturbances));
                    if (which < std::size(happenings)) {
                        happens(happenings[which]);
                        continue;
                    }
                    const std::size_t one = which - std::size(happenings);
                    const disturbance& between = disturbances[one];
                    // `exchange` returns the state from before and stores its opposite. The first
                    // draw finds false, gives the beginning and notes that it goes on; the next
                    // draw of the same entry finds true and gives the end.
                    happens(std::exchange(goes_on[one], !goes_on[one]) ? between.ends : between.begins);
                }
            }
            // What still goes on is ended before he leaves the field. Otherwise he might have to
            // finish in a field that is locked or gone, and the next turn would begin in that
            // state.
            for (std::size_t one = 0; one < std::size(disturbances); ++one)
                if (goes_on[one]) happens(disturbances[one].ends);
            const std::u16string stored = at.finish(into);
            // Enter may have told the text early, so then just the last value counts. None of the
            // typed texts contains this word, so finding it in the steps means that the key was
            // pressed.
            const bool has_ended = steps.find(u"Enter") != std::u16string::npos;
            EXPECT_EQ(has_ended ? last_of(stored) : stored, has_ended ? last_of(undisturbed) : undisturbed)
                << win::to_utf8(steps);
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
    // Set back after the run, because the screen is shared with the tests that follow.
    screen.pause = 0;
}

namespace {

// Not those in the ribbon.
std::vector<field> fields_of_window() {
    std::vector<field> all(std::begin(fields), std::end(fields));
    // This drops `place` and `count`, whose ids are the highest. The labels in `plants` and
    // `towns` stay, since these controls lie in the window itself.
    std::erase_if(all, [](const field& each) { return each.id >= place; });
    all.push_back({born, u"03.04.1980"});
    all.push_back({rows, u"one two"});
    return all;
}

// Removes what the detour itself has told and then keeps the last value. "Paris told place=X
// town=Paris " loses "place=X " and ends as "Paris told =Paris ".
std::u16string without_ribbon(std::u16string stored) {
    for (const std::u16string_view event : {u"place=", u"count="})
        for (std::size_t at; (at = stored.find(event)) != std::u16string::npos;)
            stored.erase(at, stored.find(u' ', at) + 1 - at);
    return last_of(std::move(stored));
}

}  // namespace

// A field of the ribbon leads him back when he has done, and so do the letters of the ribbon and the menu
// bar. What he had typed counts meanwhile.
TEST(TypingInFields, GoesOnAfterADetour) {
    // Each row is a way out of the field and back. The first one clicks into `place`, types X and
    // presses Enter, which has to put him back where he was, so that the rest of his text follows
    // the letters before it.
    constexpr struct {
        control_id into;  // none: by keys alone
        const char *begins, *ends;
    } detours[] = {{place, "X", "Enter"},
                   {place, "X", "Escape"},
                   {place, "", "Tab Tab"},
                   {place, "X", "Tab Tab"},
                   {count, "7", "Tab"},
                   {count, "7", "Shift+Tab Shift+Tab"},
                   {order, "F6 H P X", "Enter"},
                   {order, "Ctrl+F1 F6 H P X", "Enter Ctrl+F1"},  // minimised
                   {order, "Ctrl+F1 F6 H C 7", "Escape Ctrl+F1"},
                   {order, "F6", "Escape"},
                   {order, "F6 H", "F6"},
                   {order, "F10 Right", "Escape"},
                   {order, "Alt", "Alt"}};
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const field& each : fields_of_window()) {
            const std::u16string_view typed = each.typed;
            // On a detour the text may be told when he leaves and again at the end, so both sides
            // are cut down to the last value.
            const std::u16string undisturbed = last_of(at.store(each, 0, u""));
            for (const auto& [into, begins, ends] : detours) {
                // From a Gridlet that key leads to the next control.
                if (each.id == rows && std::string_view(begins).find("F6") != std::string_view::npos)
                    continue;
                for (std::size_t first = 1; first <= typed.size(); ++first) {
                    at.empty(each);
                    user.type(typed.substr(0, first));
                    // `order` stands for a detour by keys alone, so nothing is clicked then.
                    if (into != order) user.click(at.at(into));
                    user.press(begins);
                    // The events have to be read here, while he is still away. Once `ends` has led
                    // him back and he has finished, they would say nothing about what counted
                    // meanwhile.
                    const std::u16string meanwhile = at.events();
                    user.press(ends);
                    user.type(typed.substr(first));
                    EXPECT_EQ(without_ribbon(at.finish(each)), undisturbed)
                        << said(each, first, u"") << into << begins << ' ' << ends;
                    // An early telling is demanded just after a click into the ribbon and with a
                    // part of the text still to come. `due` is left out.
                    const bool is_told = into != order && each.id != due && first < typed.size();
                    // Written as an implication: where nothing need be told, the expectation holds
                    // whatever the list contains.
                    EXPECT_TRUE(!is_told || !meanwhile.empty()) << said(each, first, u"") << into;
                }
            }
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
}

// Who goes on elsewhere from there has done with his text, as if he had gone there at once.
TEST(TypingInFields, EndsWhereSomebodyGoesOnFromADetour) {
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const field& each : fields_of_window())
            for (std::size_t first = 1; first < std::u16string_view(each.typed).size(); ++first) {
                // Filled in the first round, without a detour, and compared in the second. The
                // order of the two values in the loop matters.
                std::u16string at_once;
                for (const bool makes_detour : {false, true}) {
                    at.empty(each);
                    user.type(std::u16string_view(each.typed).substr(0, first));
                    if (makes_detour) user.click(at.at(place));
                    // He goes on in `line`, or in `large` if `line` is the field under test, so
                    // that he really leaves it.
                    user.click(at.at(line == each.id ? large : line));
                    // He comes back as to a field that he has finished. What the rest of the
                    // letters then do to its text is taken from the round without a detour,
                    // whether they are added or replace something.
                    at.go_to(at.at(each.id));
                    user.type(std::u16string_view(each.typed).substr(first));
                    // The whole list of events is compared here, without `last_of`: a detour on
                    // the way must not add or drop a telling.
                    const std::u16string stored = at.finish(each);
                    if (makes_detour)
                        EXPECT_EQ(stored, at_once) << said(each, first, u"");
                    else
                        at_once = stored;
                }
            }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
}

// Without Alt such a letter leads somewhere only where nobody can write.
TEST(TypingInFields, TakesTheLettersThatAButtonHas) {
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const field& each : fields) {
            // Measured before a button has got one of the letters.
            const std::u16string undisturbed = at.store(each, 0, u"");
            for (const char16_t letter : std::u16string_view(each.typed)) {
                // The letter is part of the order, as in "marks A". Then the whole text is typed,
                // with that letter in it, and it must arrive as text and not press the button.
                at.happens(std::u16string(u"marks ") + letter);
                EXPECT_EQ(at.store(each, 0, u""), undisturbed) << win::to_utf8({&letter, 1});
            }
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
}

// A label without a width is longer than its text.
TEST(TypingInFields, BeginsByAClickWhereALabelReachesOverTheField) {
    tests::user user;
    user.then([&] {
        const typist at(user);
        RECT place;
        GetWindowRect(at.at(line), &place);
        POINT corner{place.left, place.top};
        // `GetWindowRect` gives places on the screen, but `SetWindowPos` wants a child's place
        // within its parent.
        ScreenToClient(at.window(), &corner);
        // The label begins 50 pixels left of the field and is 70 wide, so it covers the first 20
        // pixels. The click at 8 falls under it and must still reach the field. The label has to
        // lie on top, or the case wouldn't arise.
        SetWindowPos(at.at(told), HWND_TOP, corner.x - 50, corner.y, 70, 20, 0);
        user.click({at.at(line), {8, 10}});
        user.type(u"Ann");
        EXPECT_EQ(tests::text_of(at.at(line)), u"Ann");
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
}

TEST(TypingInFields, LeavesKeysOfARibbonFieldToTheWindow) {
    tests::user user;
    user.then([&] {
        typist at(user);
        // The text of the entry may be empty, because `empty` looks at the id alone.
        at.empty({place, u""});
        user.type(u"Ulm");
        user.press("F8");
        // The key reaches the window while his text stays unfinished: the list has no `place=`
        // yet.
        EXPECT_EQ(at.events(), u"F8 ");
        user.press("Alt+S");
        // The command with Alt does take the text, and it is told before the command runs, so that
        // a script that saves finds the new value.
        EXPECT_EQ(at.events(), u"F8 place=Ulm save ");
        // With a long pause Enter has to tell the text at once as well, and just once. `empty` has
        // started the list anew.
        gui::memory_screen::get()->pause = 60'000;
        at.empty({place, u""});
        user.type(u"Bonn");
        user.press("Enter");
        EXPECT_EQ(at.events(), u"place=Bonn ");
        gui::memory_screen::get()->pause = 0;
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
}

TEST(TypingInFields, GoesOnWhereHeClicksWhileAListOrCalendarIsOpen) {
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const control_id each : {town, due, place}) {
            // A date field has a calendar instead of a list and answers another message, with the
            // handle of the calendar or zero.
            const auto is_open = [&] {
                return each == due ? SendMessageW(at.at(each), DTM_GETMONTHCAL, 0, 0) != 0
                                   : SendMessageW(at.at(each), CB_GETDROPPEDSTATE, 0, 0) != 0;
            };
            RECT inner{};
            GetClientRect(at.at(each), &inner);
            // A point eight pixels from the right edge, where the button that opens the list or
            // the calendar is.
            const tests::spot button{at.at(each), {inner.right - 8, 8}};
            // He starts in `line`, which is empty, so that "Bert" is the whole text there at the
            // end.
            at.empty(fields[0]);
            // Three clicks on the button open it, close it and open it again, so the loop ends
            // with it open for the click elsewhere.
            for (const bool opens : {true, false, true}) {
                user.click(button);
                EXPECT_EQ(is_open(), opens) << each;
            }
            if (each != due) user.press("Down");  // to the first row
            // One click has to do two things: close what is open and put him in the field that he
            // hit.
            user.click(at.at(line));
            EXPECT_FALSE(is_open()) << each;
            user.type(u"Bert");
            EXPECT_EQ(tests::text_of(at.at(line)), u"Bert") << each;
            // The row that he reached with the Down key stays chosen although he closed the list
            // by clicking elsewhere. A calendar has no such row.
            EXPECT_TRUE(each == due || tests::text_of(at.at(each)) == u"Oslo") << "found by key";
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
}

// The menu has the shortcuts Del and N.
TEST(TypingInFields, KeepsItsKeysFromTheMenu) {
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const field& each : fields) {
            at.empty(each);
            user.type(u"n");
            // Typed small and with Shift, the letter is text, and Delete removes a character. The
            // menu must see none of it, so neither of its events may be in the list.
            user.press("Shift+N Home Delete");
            EXPECT_EQ(at.events().find(u"new"), std::u16string::npos) << each.id;
            EXPECT_EQ(at.events().find(u"delete"), std::u16string::npos) << each.id;
        }
        // The counterpart: on a button, in a list and in a locked field there is nothing to write,
        // so the same keys belong to the menu.
        at.happens(u"locked");
        at.go_to(at.at(order));
        for (const control_id each : {save, choice, line}) {
            // Empties the list in each round, because the comparison below is with the whole of
            // it.
            at.happens(u"begin");
            at.go_to(at.at(each));
            user.press("N Delete");
            EXPECT_EQ(at.events(), u"new delete ") << each;
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
}

TEST(TypingInFields, GoesOnAmongTheLettersThatAScriptHasChanged) {
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const field& each : {fields[0], fields[1], fields[2]})
            for (std::size_t first = 1; first < std::u16string_view(each.typed).size(); ++first) {
                // The script turns into capitals what stands there when it runs. With "Ann Lee"
                // and two letters typed, "AN" is changed and the rest follows as typed: "ANn Lee".
                std::u16string wanted(each.typed);
                shr::make_upper({wanted.data(), first});
                // The text is compared together with the " told" behind it, so that letters too
                // many at its end are noticed.
                EXPECT_TRUE(at.store(each, first, u"in capitals").starts_with(wanted + u" told"))
                    << said(each, first, u"in capitals");
            }
        // This field makes capitals of what he types, without an order from a script.
        EXPECT_TRUE(at.store({large, u"Ann Lee"}, 0, u"").starts_with(u"ANN LEE"));
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
}

// A text that he comes back to, whatever its events have assigned when he left.
TEST(TypingInFields, GoesOnWhereHeHasLeftALongerText) {
    // Both rows end alike. In the second his ten characters are cut to eight when he leaves, and
    // the place where he stood no longer exists; he must go on at the end of the shorter text.
    constexpr struct {
        const char16_t *typed, *stands;
    } texts[] = {{u"Dear Ada", u"Dear Ada Lee"}, {u"Dear Ada  ", u"Dear Ada Lee"}};
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const auto& [typed, stands] : texts) {
            at.empty({remark, typed});
            user.type(typed);
            at.go_to(at.at(order));
            at.go_to(at.at(remark));
            user.type(u" Lee");
            EXPECT_EQ(tests::text_of(at.at(remark)), stands) << win::to_utf8(typed);
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
}

// What a timer has selected meanwhile was for its script, wherever he comes from.
TEST(TypingInFields, GoesOnWhereHeHasLeftWhatAScriptSelects) {
    tests::user user;
    std::atomic<std::uint32_t>& pause = gui::memory_screen::get()->pause;
    user.then([&] {
        typist at(user);
        pause = 60'000;
        for (const control_id each : {line, lines, town, price, code, began, letter})
            for (const control_id other : {order, place, large, save}) {
                // The search compares the ids. Its result is used without a check, so an id listed
                // in these loops must have an entry in `fields`.
                const field& into = *std::ranges::find(fields, each, &field::id);
                std::u16string undisturbed;
                // The round without a disturbance comes first and sets the measure for the one
                // with it.
                for (const bool is_disturbed : {false, true}) {
                    at.empty(into);
                    user.type(std::u16string_view(into.typed).substr(0, 3));
                    // After "Ann" and Left he stands between the two n. That is neither the
                    // beginning nor the end nor a selection, so a caret that the script has moved
                    // shows in where the 4 lands.
                    user.press("Left");
                    at.go_to(at.at(other));
                    if (is_disturbed) at.happens(u"copied");
                    at.go_to(at.at(each));
                    user.type(u"4");
                    const std::u16string stored = tests::text_of(at.at(each));
                    if (is_disturbed)
                        EXPECT_EQ(stored, undisturbed) << each << " from " << other;
                    else
                        undisturbed = stored;
                }
            }
        // The script takes his text away after he has moved within it. The full text typed then
        // must come out as in a field that was empty from the start, although he last stood before
        // the third letter.
        for (const control_id each : {line, lines, town, price, code}) {
            const field& into = *std::ranges::find(fields, each, &field::id);
            at.empty(into);
            user.type(into.typed);
            const std::u16string wanted = tests::text_of(at.at(each));
            at.empty(into);
            user.type(std::u16string_view(into.typed).substr(0, 3));
            user.press("Left");
            at.happens(u"copied and emptied");
            user.type(into.typed);
            EXPECT_EQ(tests::text_of(at.at(each)), wanted) << each;
        }
        at.empty(fields[0]);
        user.type(u"Ann");
        at.go_to(at.at(save));
        at.happens(u"leads to all of it");
        // Here the script itself leads him to the field and selects its text, all three letters of
        // "Ann". This selection is meant for him and has to stay, unlike one that a script made
        // for its own use.
        const gui::edit::selection led = gui::edit::selected(at.at(line));
        EXPECT_EQ(led.end - led.begin, 3u) << "what it leads him to is for him";
        pause = 0;
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
}

// What a timer assigns to a text that he has left keeps his caret as if he were there, however he comes back.
TEST(TypingInFields, GoesOnInATextThatAScriptHasAssignedMeanwhile) {
    // The ways in which he is away while the script assigns. `stays` is first because the round
    // with 0 gives the result for the others, and `count` ends the loop.
    enum class way { stays, other_control, other_window, other_program, question, count };
    tests::user user;
    gui::memory_screen& screen = *gui::memory_screen::get();
    user.then([&] {
        typist at(user);
        screen.pause = 60'000;
        // Moves the clock on by twice the pause, so that he counts as having seen what has opened
        // and his next key is meant for it.
        const auto pause = [&] { win::set_tick_count(GetTickCount() + 2 * screen.pause); };
        for (const control_id each : {line, lines, town, price, code, letter, place, control_id(count)})
            for (const char16_t* const what : {u"another row", u"emptied and filled", u"assigned", u"chosen"})
                for (const char* const key : {"", "Left", "Home"}) {
                    std::u16string undisturbed;
                    for (int how = 0; how < static_cast<int>(way::count); ++how) {
                        const field& into = *std::ranges::find(fields, each, &field::id);
                        at.empty(into);
                        user.type(std::u16string_view(into.typed).substr(0, 3));
                        user.press(key);
                        // The window with the focus may lie inside the control, as the edit in a
                        // combo box does, so it is remembered to lead him back to exactly that
                        // one.
                        const HWND focus = GetFocus();
                        switch (static_cast<way>(how)) {
                            case way::other_control:
                                user.click(at.at(order));
                                at.happens(what);
                                at.go_to(focus);
                                break;
                            case way::other_window:
                                at.happens(u"beside");
                                // Having clicked into the other window he is at work there, and
                                // the script changes the text behind it.
                                user.click(u"Noting");
                                at.happens(what);
                                screen.focus(at.window());
                                user.wait();
                                break;
                            case way::other_program:
                                // No window of the program has the focus then, as when he works in
                                // another program.
                                screen.focus(nullptr);
                                user.wait();
                                at.happens(what);
                                screen.focus(at.window());
                                user.wait();
                                break;
                            case way::question:
                                // Queued before the question is asked, because the order doesn't
                                // return until it has been answered. The assignment therefore
                                // happens behind the open question.
                                user.then([&] {
                                    at.happens(what);
                                    pause();
                                    user.press("Enter");
                                });
                                at.happens(u"asked");
                                break;
                            // This is the round in which he stays, the measure for the others.
                            default: at.happens(what);
                        }
                        user.type(u"2");
                        const std::u16string stored = tests::text_of(at.at(each));
                        if (!how) undisturbed = stored;
                        // Guards the comparison below, which would also hold if the texts were
                        // lost in the same way in each round.
                        EXPECT_GT(stored.size(), 1) << each;
                        EXPECT_EQ(stored, undisturbed)
                            << each << " " << win::to_utf8(what) << " " << key << " " << how;
                        // The window beside has to go before the next round, which would otherwise
                        // start with it open.
                        if (static_cast<way>(how) == way::other_window) at.happens(u"beside closes");
                    }
                }
        screen.pause = 0;
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
    screen.pause = 0;
}

// It has no control at all, so it has no use for his keys, however late he sees it.
TEST(TypingInFields, GoesOnBehindAWindowThatOnlyTells) {
    tests::user user;
    gui::memory_screen& screen = *gui::memory_screen::get();
    user.then([&] {
        typist at(user);
        screen.pause = 60'000;
        // Typed between "car" and "con", no key gives "carcon", Space "car con", Backspace "cacon"
        // and Home "concar". A window that only tells something must not swallow the key or take
        // it for an answer.
        for (const char* const key : {"", "Space", "Enter", "Backspace", "Home", "Shift+X"}) {
            std::u16string undisturbed;
            for (const bool is_disturbed : {false, true}) {
                at.empty(fields[1]);
                user.type(u"car");
                if (is_disturbed) at.happens(u"saving");
                // The clock moves on in both rounds, so the disturbed one shows that even after he
                // has seen the window his keys go to the field.
                win::set_tick_count(GetTickCount() + 2 * screen.pause);
                user.press(key);
                user.type(u"con");
                if (is_disturbed) at.happens(u"saved");
                const std::u16string stored = tests::text_of(at.at(lines));
                // In the first round the text is compared with itself, which always holds. It
                // becomes the measure for the second.
                EXPECT_EQ(stored, is_disturbed ? undisturbed : stored) << key;
                undisturbed = stored;
            }
        }
        screen.pause = 0;
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
    screen.pause = 0;
}

TEST(TypingInFields, FindsAnOpenListBehindAMenu) {
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const control_id each : {town, due}) {
            const auto is_open = [&] {
                return each == due ? SendMessageW(at.at(each), DTM_GETMONTHCAL, 0, 0) != 0
                                   : SendMessageW(at.at(each), CB_GETDROPPEDSTATE, 0, 0) != 0;
            };
            at.go_to(at.at(each));
            user.press("Alt+Down");
            // The menu keeps the order below from returning until it closes, so the Escape that
            // closes it is queued first.
            user.then([&] { user.press("Escape"); });
            at.happens(u"menu");
            // One Escape closes just the menu. The list behind it stays open and needs the second
            // one.
            EXPECT_TRUE(is_open()) << each;
            user.press("Escape");
            EXPECT_FALSE(is_open()) << each;
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
}

TEST(TypingInFields, LeavesAMenuOpenThatHeHasOpened) {
    tests::user user;
    gui::memory_screen& screen = *gui::memory_screen::get();
    user.then([&] {
        typist at(user);
        screen.pause = 60'000;
        // Where nothing has to be undone the second word is "begin", which starts a new list of
        // events.
        for (const auto& [begins, ends] : {disturbance{u"window off and on", u"begin"},
                                           {u"away", u"begin"},
                                           {u"saving", u"saved"},
                                           {u"beside", u"beside closes"},
                                           {u"other menu", u"begin"}}) {
            at.empty(fields[0]);
            user.type(u"12");
            user.press("Alt+O");
            // The event comes while his menu is open. Then K must still choose from the menu, and
            // the 3 must follow "12" in the field, even after the pause has gone by.
            at.happens(begins);
            win::set_tick_count(GetTickCount() + 2 * screen.pause);
            user.press("K");
            user.type(u"3");
            EXPECT_EQ(at.events(), u"kept ") << win::to_utf8(begins);
            EXPECT_EQ(tests::text_of(at.at(line)), u"123") << win::to_utf8(begins);
            at.happens(ends);
        }
        screen.pause = 0;
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
    screen.pause = 0;
}

TEST(TypingInFields, FindsHisMenuOpenBehindWhatOpens) {
    // One way to open a menu, with the key that chooses from it and what must then be told and
    // stand in the field. After the A of the last row the 3 replaces the "12", so "3" alone is
    // expected.
    struct menu {
        const char* opens;  // empty: the right button
        const char* chooses;
        const char16_t *told, *typed;
        bool is_in_bar = false;
    };
    constexpr menu menus[] = {{"Alt+O", "K", u"kept ", u"123", true},
                              {"F12", "K", u"kept ", u"123"},
                              {"", "K", u"kept ", u"123"},
                              {"Shift+F10", "A", u"", u"3"}};
    // When he chooses: after the other thing has closed, or while it is open. "letter" isn't a key
    // but stands for the key that chooses from the menu at hand.
    struct way {
        const char16_t* opens;
        bool has_seen_it;
        const char *before, *in_question, *after;  // he has answered
    };
    // A plain question leaves the letter to the menu whether he has seen it or not. With "asking"
    // and "menu" the letter is pressed meanwhile only if he hasn't seen it, or else after they
    // have closed. "Up Enter" chooses by moving through the menu, which shows that the chosen row
    // outlasts the question.
    constexpr way ways[] = {
        {u"asked", true, "", "", "letter"},   {u"asked", true, "Up", "", "Enter"},
        {u"asked", false, "", "letter", ""},  {u"asked", true, "", "letter", ""},
        {u"asking", true, "", "", "letter"},  {u"asking", true, "Up", "", "Enter"},
        {u"asking", false, "", "letter", ""}, {u"menu", true, "", "", "letter"},
        {u"menu", true, "Up", "", "Enter"},
    };
    tests::user user;
    gui::memory_screen& screen = *gui::memory_screen::get();
    user.then([&] {
        typist at(user);
        screen.pause = 60'000;
        const auto pause = [&] { win::set_tick_count(GetTickCount() + 2 * screen.pause); };
        for (const menu& his : menus)
            for (const way& each : ways) {
                const auto press = [&](const char* key) {
                    user.press(key == std::string_view("letter") ? his.chooses : key);
                };
                at.empty(fields[0]);
                user.type(u"12");
                // Runs with his menu open. It queues the answer, lets the other thing open over
                // the menu, and chooses once it has closed.
                const auto work_in_menu = [&] {
                    // The right button was pressed to open the menu and is let go here, when the
                    // menu is already there.
                    if (!*his.opens) user.let_go(2);
                    user.press(each.before);
                    user.then([&] {
                        if (each.has_seen_it) pause();
                        press(each.in_question);
                        pause();
                        // A menu is left with Escape, a question is answered with Enter. The clock
                        // has been moved on before, so that the key is meant for it and not for
                        // what lies behind.
                        user.press(each.opens == std::u16string_view(u"menu") ? "Escape" : "Enter");
                    });
                    at.happens(each.opens);
                    press(each.after);
                };
                // The others wait for him in a loop of their own.
                if (!his.is_in_bar) user.then(work_in_menu);
                *his.opens ? user.press(his.opens) : user.hold(at.at(told), 2);
                // A menu of the bar lets the press return, so the work is done now. For the others
                // it was queued before the press, which waits until the menu has closed.
                if (his.is_in_bar) work_in_menu();
                user.type(u"3");
                // The difference of the pointers is the position of the row in `ways`, to find the
                // case.
                EXPECT_EQ(at.events(), his.told) << his.opens << " " << &each - ways;
                EXPECT_EQ(tests::text_of(at.at(line)), his.typed) << his.opens << " " << &each - ways;
            }
        // It has gone meanwhile, and with it what was meant for it.
        at.empty(fields[0]);
        user.type(u"12");
        user.press("Alt+O");
        user.then([&] {
            // He presses K for a menu that is replaced before the question is answered. The key
            // must not turn up in the text, where "3" still follows "12".
            user.press("K");
            at.happens(u"other menu");
            pause();
            user.press("Enter");
        });
        at.happens(u"asked");
        user.type(u"3");
        EXPECT_EQ(tests::text_of(at.at(line)), u"123");
        screen.pause = 0;
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
    screen.pause = 0;
}

// Which he hasn't seen.
TEST(TypingInFields, ReachesItsMenuBehindWhatHasNone) {
    tests::user user;
    gui::memory_screen& screen = *gui::memory_screen::get();
    user.then([&] {
        typist at(user);
        screen.pause = 60'000;
        for (const char* const keys : {"Alt+O K", "Ctrl+K"})
            for (const bool is_asked : {false, true}) {
                at.empty(fields[0]);
                user.type(u"12");
                // Presses the keys for the menu and then, if a question is open, the Enter that
                // answers it. The clock moves on before both, so he counts as having had time to
                // see it.
                const auto go_on = [&] {
                    for (const char* const each : {keys, is_asked ? "Enter" : ""}) {
                        win::set_tick_count(GetTickCount() + 2 * screen.pause);
                        user.press(each);
                    }
                };
                // A question holds the order below until it is answered, so the keys are queued.
                // The window that only tells something lets the order return, and the same keys
                // are pressed after it.
                if (is_asked) user.then(go_on);
                at.happens(is_asked ? u"question" : u"saving");
                if (!is_asked) go_on();
                user.type(u"3");
                // Searched for and not compared as a whole, since the answer to the question is
                // told in the same list.
                EXPECT_NE(at.events().find(u"kept "), std::u16string::npos) << keys << is_asked;
                EXPECT_EQ(tests::text_of(at.at(line)), u"123") << keys << is_asked;
                if (!is_asked) at.happens(u"saved");
            }
        screen.pause = 0;
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
    screen.pause = 0;
}

TEST(TypingInFields, LeavesAQuestionOpenWhenWhatLayBeforeItsWindowGoes) {
    tests::user user;
    user.then([&] {
        typist at(user);
        at.happens(u"begin");
        at.happens(u"saving");
        user.then([&] {
            // The window that lay in front when the question opened goes away under it. The
            // question must stay open and still take his answer.
            at.happens(u"saved");
            EXPECT_TRUE(user.sees(u"Delete all?"));
            user.press("Enter");
        });
        at.happens(u"question");
        EXPECT_EQ(at.events(), u"question:1 ");
        at.happens(u"begin");
        user.then([&] {
            const HWND response = user.find(u"Asking");
            user.then([&] {
                // The same with a window that waits for an answer itself. It is closed while the
                // question is open over it, and the question must again remain until he presses
                // Enter.
                SendMessageW(response, WM_CLOSE, 0, 0);
                EXPECT_TRUE(user.sees(u"Delete all?"));
                user.press("Enter");
            });
            at.happens(u"question");
            EXPECT_EQ(at.events(), u"question:1 ");
        });
        // This starts the chain queued above: "asking" opens its window, in whose loop the first
        // step runs and orders the question, in whose loop the second step closes that window.
        at.happens(u"asking");
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
}

TEST(TypingInFields, GoesOnBehindAQuestionOfAnotherWindow) {
    tests::user user;
    gui::memory_screen& screen = *gui::memory_screen::get();
    user.then([&] {
        typist at(user);
        at.happens(u"beside");
        // The first child of that window is the field in which he writes.
        const HWND note = GetWindow(user.find(u"Noting"), GW_CHILD);
        // Without a pause and with a long one, he must come back to the note and not to the window
        // that asked.
        for (const std::uint32_t pause : {0, 60'000}) {
            screen.pause = pause;
            SetWindowTextW(note, u"");
            user.click(note);
            user.type(u"one");
            user.then([&] {
                win::set_tick_count(GetTickCount() + 2 * pause);
                user.press("Enter");
            });
            at.happens(u"question");
            user.type(u" two");
            EXPECT_EQ(tests::text_of(note), u"one two") << pause;
        }
        screen.pause = 0;
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
    screen.pause = 0;
}

// Its event `getfocus` marks all, for who comes to it anew.
TEST(TypingInFields, GoesOnInAFieldThatMarksAll) {
    tests::user user;
    user.then([&] {
        typist at(user);
        // These two need more than the order itself: a question wants an answer, and the change to
        // another program is made by moving the focus.
        const std::u16string_view asked = u"asked", other_program = u"another program";
        for (const std::u16string_view what :
             {asked, other_program, std::u16string_view(u"away"), std::u16string_view(u"disabled")}) {
            // He comes from elsewhere, so that the field marks its text at the beginning, as it
            // should for a new visit.
            at.go_to(at.at(order));
            at.go_to(at.at(scan));
            user.type(u"55");
            if (what == asked) user.then([&] { user.press("Enter"); });
            at.happens(what);
            if (what == other_program)
                for (const HWND chosen : {HWND{}, at.window()}) {
                    gui::memory_screen::get()->focus(chosen);
                    user.wait();
                }
            user.type(u"66");
            // Had the return counted as a new visit, the text would be marked and "66" would
            // replace it. "5566" shows that his caret was kept.
            EXPECT_EQ(tests::text_of(at.at(scan)), u"5566") << win::to_utf8(what);
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
}

TEST(TypingInFields, CountsBeforeTheWindowAsksWhetherToClose) {
    tests::user user;
    user.then([&] {
        typist at(user);
        // The two fields of the ribbon and the two controls with labels.
        for (const field& each : {fields[8], fields[9], fields[10], fields[11]})
            for (const bool is_elsewhere : {false, true}) {
                const std::u16string_view typed = each.typed;
                at.empty(each);
                user.type(typed.substr(0, 2));
                if (is_elsewhere) at.happens(u"beside");
                at.happens(u"closing refused");
                // A script that asks whether to save must find what he has typed so far. For
                // "Paris" after two letters the list ends with "place=Pa asked ", the value before
                // the question.
                EXPECT_TRUE(at.events().ends_with(u"=" + std::u16string(typed.substr(0, 2)) + u" asked "))
                    << win::to_utf8(at.events());
                if (is_elsewhere) at.happens(u"beside closes");
                user.type(typed.substr(2));
                // The window stayed open, so he goes on in the same text, and the end of the list
                // has the whole of it.
                EXPECT_TRUE(at.finish(each).ends_with(u"=" + std::u16string(typed) + u" "))
                    << win::to_utf8(at.events());
            }
        // What counted is told anew when he gives it up, and once when he has done.
        for (const char* const key : {"Escape", "Enter"}) {
            at.empty(fields[10]);
            user.type(u"Elm");
            at.happens(u"closing refused");
            user.press(key);
            // The second letter tells "Escape" from "Enter". Escape takes the label back, so its
            // old text is told once more, while Enter adds nothing, as "Elm" has been told
            // already.
            EXPECT_EQ(at.events(), key[1] == 's' ? u"plant=Elm asked plant=Old oak " : u"plant=Elm asked ");
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
}

// Who types 9 means nine o'clock, and may go on to half past.
TEST(TypingInFields, IsWholeForWhoeverReadsIt) {
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const std::string_view way : {"Enter", "Ctrl+K", "closing refused", "beside", "Tab"}) {
            // Names that begin with a capital are keys to press, the others are words for the
            // program. Capitals come before small letters in the character set.
            const bool is_key = way[0] < 'a';
            at.empty(fields[6]);
            user.type(u"9");
            is_key ? user.press(way) : at.happens(win::from_utf8(std::string(way)));
            // Just Enter is held to this exact list; the other ways are judged by the text and by
            // the end of the list below.
            EXPECT_TRUE(way != "Enter" || at.events() == u"began=09:00 ") << win::to_utf8(at.events());
            EXPECT_TRUE(way == "beside" || tests::text_of(at.at(began)) == u"09:00") << way;
            // After "Tab" and behind the window beside he has left the field, so he types no
            // minutes and nine o'clock stays. In the other cases "30" completes 09:00 to 09:30.
            if (way != "beside" && way != "Tab") user.type(u"30");
            EXPECT_TRUE(at.finish(fields[6]).ends_with(way == "beside" || way == "Tab" ? u"began=09:00 "
                                                                                       : u"began=09:30 "))
                << way << ": " << win::to_utf8(at.events());
            if (way == "beside") at.happens(u"beside closes");
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
}

TEST(TypingInFields, IsKeptForThemWhileSomethingElseOpens) {
    tests::user user;
    std::atomic<std::uint32_t>& pause = gui::memory_screen::get()->pause;
    user.then([&] {
        typist at(user);
        pause = 60'000;  // on a slow machine, too
        for (const field& each : fields) {
            const std::u16string undisturbed = at.store(each, 0, u"");
            const std::u16string_view typed = each.typed;
            for (std::size_t first = 1; first < typed.size(); ++first) {
                at.empty(each);
                user.type(typed.substr(0, first));
                at.happens(u"saving");
                // These letters come while the new window is in front, and they must reach the
                // field as if it weren't there.
                user.type(typed.substr(first));
                at.happens(u"saved");
                EXPECT_EQ(at.finish(each), undisturbed) << said(each, first, u"saving");
            }
        }
        at.empty(fields[0]);
        user.type(u"Ann");
        user.then([&] {
            // The letters y and n could answer the question, but he is still writing, so they go
            // to the field and make "Anny Lynn".
            user.type(u"y Lynn");
            EXPECT_TRUE(user.sees(u"Delete all?"));
            // Without a pause he counts as having seen the question at once, so this N is an
            // answer, the second one, and not a letter of his text.
            pause = 0;
            user.press("N");
        });
        at.happens(u"question");
        EXPECT_EQ(tests::text_of(at.at(line)), u"Anny Lynn");
        EXPECT_TRUE(at.events().ends_with(u"question:2 "));
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
    pause = 0;
}

TEST(TypingInFields, GoesOnInHisOwnWhileSomethingTakesItAway) {
    tests::user user;
    gui::memory_screen& screen = *gui::memory_screen::get();
    user.then([&] {
        typist at(user);
        screen.pause = 60'000;  // on a slow machine, too
        for (const field& each : fields) {
            const std::u16string undisturbed = at.store(each, 0, u"");
            const std::u16string_view typed = each.typed;
            // Types the first part, begins the state, types the rest during it and ends it. The
            // text must be complete although its field was locked, hidden or gone meanwhile.
            const auto expect_undisturbed = [&](const disturbance& between, std::size_t first) {
                at.empty(each);
                user.type(typed.substr(0, first));
                at.happens(between.begins);
                user.type(typed.substr(first));
                at.happens(between.ends);
                EXPECT_EQ(at.finish(each), undisturbed) << said(each, first, between.begins);
            };
            // Every second place is enough here, for "Ann Lee" after 1, 3 and 5 letters.
            for (std::size_t first = 1; first < typed.size(); first += 2) {
                for (const disturbance& between : disturbances) expect_undisturbed(between, first);
                // A script moves the focus to another field and nothing brings it back. The empty
                // word gives no order.
                expect_undisturbed({u"elsewhere", u""}, first);
                // The letters must not have landed in the field to which the script went.
                EXPECT_EQ(tests::text_of(at.at(large)), u"");
            }
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
    screen.pause = 0;
}

// He reads for as long as he takes for a letter.
TEST(TypingInFields, EndsWithAPause) {
    tests::user user;
    gui::memory_screen& screen = *gui::memory_screen::get();
    user.then([&] {
        typist at(user);
        // Half a second, with the clock moved by hand, so that the times below are exact enough to
        // lie clearly on one side of it.
        screen.pause = 500;
        const auto wait = [](std::uint32_t milliseconds) {
            win::set_tick_count(GetTickCount() + milliseconds);
        };
        at.empty(fields[0]);
        user.type(u"A");
        wait(1200);
        at.happens(u"beside");
        // 300 milliseconds after the window opened he can't have seen it yet, so the n goes to
        // `line`, although his last letter was 1500 ago.
        wait(300);
        user.type(u"n");
        at.happens(u"beside closes");
        at.happens(u"beside");
        // After 600 he has seen it, and this n is for the new window. So "An" stands in the field
        // and "n" in the note.
        wait(600);
        user.type(u"n");
        const HWND noting = user.find(u"Noting");
        EXPECT_EQ(tests::text_of(at.at(line)), u"An");
        EXPECT_EQ(tests::text_of(GetWindow(noting, GW_CHILD)), u"n");
        user.close(noting);

        // Letters that have waited are still those of one search.
        user.click(at.at(choice));
        // In a list, letters typed quickly are one search. P comes before the question and "ra"
        // during it; together they must find the row at 2, where an "r" of its own would start a
        // new search.
        user.type(u"P");
        user.then([&] {
            user.type(u"ra");
            // By now he has seen the question, so Escape closes it.
            wait(1500);
            user.press("Escape");
        });
        at.happens(u"asked");
        EXPECT_EQ(SendMessageW(at.at(choice), LB_GETCURSEL, 0, 0), 2);
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
    screen.pause = 0;
}

// He answers it, and writes no lines.
TEST(TypingInFields, GivesTheThirdEnterToAQuestion) {
    tests::user user;
    std::atomic<std::uint32_t>& pause = gui::memory_screen::get()->pause;
    user.then([&] {
        typist at(user);
        pause = 60'000;
        at.empty({lines, u""});
        user.type(u"One");
        user.then([&] {
            user.type(u" note");
            // The first two Enters neither answer the question nor leave an empty line in the
            // text. The question is still open after them, and the third one answers it.
            user.press("Enter Enter");
            EXPECT_TRUE(user.sees(u"Delete all?"));
            user.press("Enter");
        });
        at.happens(u"question");
        // Lets whatever still waits reach the field before its text is read.
        user.wait();
        EXPECT_EQ(tests::text_of(at.at(lines)), u"One note");
        EXPECT_TRUE(at.events().ends_with(u"question:1 "));
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
    pause = 0;
}

// What he types behind it is for what it opens.
TEST(TypingInFields, PressesAButtonThatAQuestionHasTakenFromHisHand) {
    tests::user user;
    std::atomic<std::uint32_t>& pause = gui::memory_screen::get()->pause;
    user.then([&] {
        typist at(user);
        pause = 500;
        at.happens(u"begin");
        at.go_to(at.at(search));
        // The key goes down on the button and comes up only when the question has taken the focus.
        // The button must count as pressed all the same.
        user.hold_key("Space");
        user.then([&] {
            user.let_go_key("Space");
            user.type(u"Ann");
            // Twice the pause, so that the Enter below is an answer to the question and not one
            // more key for the window to come.
            win::set_tick_count(GetTickCount() + 1000);
            // Queued before the Enter, since what the button opens comes after the question has
            // closed. "Ann", typed while the question was open, must be found there.
            user.then([&] {
                const HWND asking = user.find(u"Asking");
                EXPECT_EQ(tests::text_of(GetWindow(asking, GW_CHILD)), u"Ann");
                user.close(asking);
            });
            user.press("Enter");
        });
        at.happens(u"question");
        pause = 0;
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
    pause = 0;
}

// One that follows at once he hasn't seen yet.
TEST(TypingInFields, AnswersTheNextQuestionHalfASecondLater) {
    tests::user user;
    std::atomic<std::uint32_t>& pause = gui::memory_screen::get()->pause;
    // Moves the clock on and then presses Enter, so `later` is the time that he has had to see
    // what is open.
    const auto enter = [&](std::uint32_t later) {
        win::set_tick_count(GetTickCount() + later);
        user.press("Enter");
    };
    user.then([&] {
        typist at(user);
        pause = 500;
        at.empty({line, u""});
        user.type(u"One");
        user.then([&] { enter(1000); });
        at.happens(u"question");
        EXPECT_TRUE(at.events().ends_with(u"question:1 "));
        user.then([&] {
            // Twenty milliseconds are too few for him to have seen the second question. This Enter
            // still belongs to the field and leaves the question open; half a second later the
            // next one answers it.
            enter(20);
            EXPECT_TRUE(user.sees(u"Delete all?"));
            enter(500);
        });
        at.happens(u"question");
        // The `line=One` between the two answers comes from the early Enter, which finished the
        // text in the field.
        EXPECT_TRUE(at.events().ends_with(u"question:1 line=One question:1 "));
        pause = 0;
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
    pause = 0;
}

TEST(TypingInFields, WaitsWhileAQuestionWithAFieldOrAMenuIsOpen) {
    tests::user user;
    std::atomic<std::uint32_t>& pause = gui::memory_screen::get()->pause;
    user.then([&] {
        typist at(user);
        pause = 60'000;
        for (const char16_t* const opens : {u"asking", u"menu"})
            for (const field& each : fields) {
                const std::u16string undisturbed = at.store(each, 0, u"");
                const std::u16string_view typed = each.typed;
                at.empty(each);
                user.type(typed.substr(0, 2));
                // He types the rest while the other thing is open. In the window with a field the
                // letters must not appear there, and after it has closed they must stand in his
                // own field.
                user.then([&] {
                    user.type(typed.substr(2));
                    if (opens == std::u16string_view(u"menu")) return user.press("Escape");
                    const HWND asking = user.find(u"Asking");
                    EXPECT_EQ(tests::text_of(GetWindow(asking, GW_CHILD)), u"");
                    user.close(asking);
                });
                at.happens(opens);
                EXPECT_EQ(at.finish(each), undisturbed) << said(each, 2, opens);
            }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
    pause = 0;
}

TEST(TypingInFields, BeginsAtOnceInWhatSomebodyOpensHimself) {
    tests::user user;
    gui::memory_screen& screen = *gui::memory_screen::get();
    // Checks what has arrived in the window with the question and closes it, which lets the key
    // that opened it return.
    const auto answer = [&](std::u16string_view wanted) {
        const HWND asking = user.find(u"Asking");
        EXPECT_EQ(tests::text_of(GetWindow(asking, GW_CHILD)), wanted);
        user.close(asking);
    };
    user.then([&] {
        typist at(user);
        screen.pause = 60'000;
        at.empty(fields[0]);
        user.type(u"Ann");
        user.then([&] {
            user.type(u"why");
            answer(u"why");
        });
        // Despite the long pause the letters go to the new window at once, since he opened it
        // himself and expects it.
        user.press("F3");
        EXPECT_EQ(tests::text_of(at.at(line)), u"Ann");
        // The script goes on in another field.
        user.then([&] {
            user.type(u"who");
            answer(u"who");
        });
        user.press("F9");
        user.type(u"A note");
        EXPECT_EQ(tests::text_of(at.at(lines)), u"A note");
        // A scanner, whose field is full, then one whose script opens the window a little later.
        at.go_to(at.at(scan));
        // The field takes four digits, and then its script opens the window. The other three,
        // already on their way, must arrive there.
        user.then([&] { answer(u"567"); });
        user.type(u"1234567");
        user.press("Ctrl+A");
        user.type(u"98765");
        // The letters below are only put in the queue, and this step can run after the outer one
        // has ended and its typist is gone. So it makes one of its own to find the window.
        user.then([&] {
            answer(u"321");
            user.close(typist(user).window());
        });
        for (const char16_t letter : std::u16string_view(u"4321")) screen.type_letter(letter);
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
    screen.pause = 0;
}

// Whatever he has done in the window that he opened, and however he has left it.
TEST(TypingInFields, GoesOnBehindAWindowThatSomebodyHasClosed) {
    // Most are keys; "click" stands for the button in the window and "frame" for closing it from
    // outside.
    constexpr std::string_view closes[] = {"Escape", "Enter", "Alt+F4", "Tab Tab Enter", "click", "frame"};
    tests::user user;
    std::atomic<std::uint32_t>& pause = gui::memory_screen::get()->pause;
    // Queues what he does in the window and then opens it, as the opening may not return before
    // the window is closed. The step copies the two texts, so it doesn't depend on the parameters
    // of this function.
    const auto seek = [&](std::string_view opens, std::u16string_view sought, std::string_view close) {
        user.then([&user, sought, close] {
            user.type(sought);
            const HWND asking = user.find(u"Asking");
            EXPECT_EQ(tests::text_of(GetWindow(asking, GW_CHILD)), sought);
            if (close == "click") return user.click(u"Cancel");
            if (close == "frame") return user.close(asking);
            user.press(close);
        });
        opens == "click" ? user.click(u"Find") : user.press(opens);
    };
    user.then([&] {
        typist at(user);
        pause = 60'000;
        for (const std::string_view close : closes)
            for (const char16_t* const sought : {u"", u"Ann"}) {
                for (const field& each : fields) {
                    const std::u16string undisturbed = last_of(at.store(each, 0, u""));
                    const std::u16string_view typed = each.typed;
                    at.empty(each);
                    user.type(typed.substr(0, 2));
                    seek("F3", sought, close);
                    user.type(typed.substr(2));
                    EXPECT_EQ(last_of(at.finish(each)), undisturbed)
                        << said(each, 2, u"asking") << ' ' << close;
                }
                // The script goes on in another field.
                for (const std::string_view opens : {"Alt+F", "click"}) {
                    // Both are emptied, `line` last, because he begins there. The script then
                    // leads him on to `lines`, where the second text must land whole.
                    at.empty(fields[1]);
                    at.empty(fields[0]);
                    user.type(u"Ann");
                    seek(opens, sought, close);
                    user.type(u"One note");
                    EXPECT_EQ(tests::text_of(at.at(lines)), u"One note") << opens << ' ' << close;
                }
            }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
    pause = 0;
}

TEST(TypingInFields, BeginsWhereAClickOrAKeyHasLed) {
    tests::user user;
    std::atomic<std::uint32_t>& pause = gui::memory_screen::get()->pause;
    user.then([&] {
        typist at(user);
        pause = 60'000;
        // A click or a key that led him to a field counts like letters typed there: whatever opens
        // before his first letter, it goes to that field.
        user.click(at.at(line));
        at.happens(u"beside");
        user.type(u"Ann");
        user.press("Tab");
        at.happens(u"appears");
        user.type(u"One note");
        user.press("Alt+S");
        user.click(at.at(large));
        at.happens(u"saving");
        user.type(u"x");
        EXPECT_EQ(tests::text_of(at.at(line)), u"Ann");
        EXPECT_EQ(tests::text_of(at.at(lines)), u"One note");
        EXPECT_EQ(tests::text_of(at.at(large)), u"X");
        for (const char16_t* const what : {u"beside closes", u"disappears", u"saved"}) at.happens(what);
        // The script of a window that he closes leads him on behind it.
        user.click(at.at(line));
        user.then([&] {
            // The order to go elsewhere is given within an act of his, as when the script runs
            // because he closed the window. So the focus may lead him on to `large` this time.
            const win::brought_about press(win::count_act());
            at.happens(u"elsewhere");
            user.close(u"Asking");
        });
        // End is pressed after the window has closed and puts him behind the X, so that his y
        // makes "XY".
        user.press("F3 End");
        user.type(u"y");
        EXPECT_EQ(tests::text_of(at.at(large)), u"XY");
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
    pause = 0;
}

TEST(TypingInFields, GoesNowhereElseDuringALongScript) {
    tests::user user;
    std::atomic<std::uint32_t>& pause = gui::memory_screen::get()->pause;
    user.then([&] {
        typist at(user);
        pause = 60'000;
        at.empty(fields[0]);
        user.type(u"An");
        // The letters are put in the queue without letting the program work, so they wait while
        // its script is busy. They must then follow in the field and not spill into the next one.
        for (const char16_t letter : std::u16string_view(u"n Lee"))
            gui::memory_screen::get()->type_letter(letter);
        at.happens(u"busy");
        EXPECT_EQ(tests::text_of(at.at(line)), u"Ann Lee");
        EXPECT_EQ(tests::text_of(at.at(lines)), u"");

        const HWND inner = GetWindow(at.at(panel), GW_CHILD);
        at.go_to(inner);
        user.type(u"An");
        // Hides or removes the place where he writes. "n L" is typed meanwhile and kept for it,
        // and the last letters follow when it is back.
        at.happens(u"panel gone");
        user.type(u"n L");
        at.happens(u"panel back");
        user.type(u"ee");
        EXPECT_EQ(tests::text_of(inner), u"Ann Lee");

        // Who has seen it goes on elsewhere.
        at.happens(u"panel gone");
        user.type(u"X");
        // Now he counts as having seen that the panel is gone. He goes to `lines` of his own will,
        // so the X typed before must not reach the inner field when it returns.
        pause = 0;
        at.go_to(at.at(lines));
        user.type(u"Y");
        at.happens(u"panel back");
        EXPECT_EQ(tests::text_of(at.at(lines)), u"Y");
        EXPECT_EQ(tests::text_of(inner), u"Ann Lee");
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
    pause = 0;
}

namespace {

// What somebody presses at once.
struct stroke {
    // A virtual key, or 0 when `letter` holds what is typed. `held` is Shift or Control, kept down
    // around it.
    std::uint32_t key;  // 0: the letter
    std::uint32_t held = 0;
    char16_t letter = 0;
};

// An edit, as people know it.
class plain_text {
  public:
    // Together with an anchor and a caret this is the whole state. It is a model that knows
    // nothing of windows, so it can show that the undisturbed result is itself right.
    std::u16string text;

    void press(const stroke& what) {
        // The selection lies between anchor and caret in either direction, so its ends are sorted
        // before use. If both are equal there is none.
        const std::size_t begin = std::min(anchor_, caret_), end = std::max(anchor_, caret_);
        const bool has_selection = begin != end, shift = what.held == VK_SHIFT;
        switch (what.key) {
            case 0: return replace(begin, end, {&what.letter, 1});
            case 'A': anchor_ = 0, caret_ = text.size(); return;
            // Removes the selection or else the character before the caret: with "abc" and the
            // caret at 2 it replaces 1 to 2 and leaves "ac" with the caret at 1. At the beginning
            // the range is empty.
            case VK_BACK: return replace(has_selection || !begin ? begin : begin - 1, end, u"");
            // The end is held within the text, so that Delete behind the last character removes
            // nothing.
            case VK_DELETE: return replace(begin, has_selection ? end : std::min(end + 1, text.size()), u"");
            case VK_HOME: return go_to(0, shift);
            case VK_END: return go_to(text.size(), shift);
            // Without Shift a selection collapses to its beginning instead of moving by one. At 0
            // the caret stays, which also keeps the unsigned place from wrapping.
            case VK_LEFT: return go_to(has_selection && !shift ? begin : caret_ - (caret_ ? 1 : 0), shift);
            case VK_RIGHT:
                return go_to(has_selection && !shift ? end : std::min(caret_ + 1, text.size()), shift);
            default: ADD_FAILURE() << what.key;
        }
    }

  private:
    void go_to(std::size_t place, bool selects) {
        // With Shift the anchor stays where it was, and the range between the two is selected.
        caret_ = place;
        if (!selects) anchor_ = place;
    }
    void replace(std::size_t from, std::size_t to, std::u16string_view by) {
        text.replace(from, to - from, by);
        // The caret lands behind the new text and nothing stays selected, as after any letter.
        go_to(from + by.size(), false);
    }

    std::size_t anchor_ = 0, caret_ = 0;
};

std::vector<stroke> random_strokes(std::mt19937& random, std::u16string_view letters) {
    constexpr std::uint32_t keys[] = {VK_LEFT, VK_RIGHT, VK_HOME, VK_END, VK_DELETE, VK_BACK};
    std::vector<stroke> all;
    // Between 4 and 15 strokes.
    for (auto count = 4 + random() % 12; count; --count) {
        // Of twenty numbers 0 to 10 give a letter, 11 gives Ctrl+A and 12 to 19 one of the six
        // keys. The letters come from the field's own text, so that a field for numbers gets
        // digits.
        const auto which = random() % 20;
        if (which < 11) {
            all.push_back({0, 0, letters[random() % letters.size()]});
        } else if (which < 12) {
            all.push_back({'A', VK_CONTROL});
        } else {
            const std::uint32_t key = keys[random() % std::size(keys)];
            // One in three moves selects. Delete and Backspace are left without Shift, because
            // Shift+Delete cuts to the clipboard, which the model doesn't know.
            const bool selects = random() % 3 == 0 && key != VK_DELETE && key != VK_BACK;
            all.push_back({key, selects ? std::uint32_t{VK_SHIFT} : 0u});
        }
    }
    return all;
}

// Puts the stroke in the queue and doesn't wait. The held key goes down first and comes up last,
// or the other one would arrive without it.
void press(const stroke& what) {
    gui::memory_screen& screen = *gui::memory_screen::get();
    if (!what.key) return screen.type_letter(what.letter);
    if (what.held) screen.press_key(static_cast<std::uint16_t>(what.held));
    screen.press_key(static_cast<std::uint16_t>(what.key));
    screen.release_key(static_cast<std::uint16_t>(what.key));
    if (what.held) screen.release_key(static_cast<std::uint16_t>(what.held));
}

std::string said(const std::vector<stroke>& strokes) {
    std::string all;
    for (const stroke& each : strokes) {
        if (each.held) all += each.held == VK_SHIFT ? "Shift+" : "Ctrl+";
        constexpr std::pair<std::uint32_t, const char*> names[] = {
            {VK_LEFT, "Left "}, {VK_RIGHT, "Right "},   {VK_HOME, "Home "}, {VK_END, "End "},
            {VK_BACK, "Back "}, {VK_DELETE, "Delete "}, {'A', "A "}};
        // The names cover the keys that `random_strokes` draws; another key would be missing from
        // the message.
        for (const auto& [key, name] : names)
            if (key == each.key) all += name;
        if (!each.key) all += win::to_utf8(std::u16string(1, each.letter)) + " ";
    }
    return all;
}

}  // namespace

// All of it is pressed before the program looks, whose scripts let other events run.
TEST(TypingInFields, KeepsTheOrderOfKeysWhileScriptsYield) {
    tests::user user;
    user.then([&] {
        typist at(user);
        std::mt19937 random(tests::seed());
        // Plays the same strokes in one of three ways. With an empty word the program handles each
        // before the next, which is the measure. Otherwise they are all pressed first, and a
        // script that yields or works for long runs while they wait.
        const auto take = [&](const field& into, const std::vector<stroke>& strokes,
                              std::u16string_view while_) {
            at.empty(into);
            // This order is given before the strokes too, so that they find the script already
            // running.
            if (while_ == u"yields") at.happens(while_);
            for (const stroke& each : strokes) {
                press(each);
                if (while_.empty()) user.wait();
            }
            if (while_ == u"yields") user.wait();
            at.happens(while_);
            return tests::text_of(at.at(into.id));
        };
        // With twelve fields each gets 50 turns.
        for (int turn = 0; turn < 600; ++turn) {
            const field& into = fields[static_cast<std::size_t>(turn) % std::size(fields)];
            const std::vector<stroke> strokes = random_strokes(random, into.typed);
            const std::u16string undisturbed = take(into, strokes, u"");
            // The model knows plain text only. The other fields format or refuse letters, so for
            // them just the ways of pressing are compared with each other.
            if (into.id == line || into.id == lines || into.id == town || into.id == letter ||
                into.id == place) {
                plain_text model;
                for (const stroke& each : strokes) model.press(each);
                EXPECT_EQ(undisturbed, model.text) << said(strokes);
            }
            EXPECT_EQ(take(into, strokes, u"yields"), undisturbed) << into.id << ' ' << said(strokes);
            EXPECT_EQ(take(into, strokes, u"long work"), undisturbed) << into.id << ' ' << said(strokes);
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
}

// After a double click a date is one text, and its keys are still those of the window.
TEST(TypingInFields, LeadsOnFromTheTextOfADate) {
    tests::user user;
    user.then([&] {
        typist at(user);
        // A double click turns the date into text, Ctrl+A marks it, and the new date replaces it.
        const auto begin = [&] {
            at.empty(fields[5]);
            user.double_click({at.at(due), {10, 10}});
            user.press("Ctrl+A");
            user.type(u"05/03/2027");
        };
        at.empty(fields[6]);
        at.empty(fields[5]);
        const std::u16string before = tests::text_of(at.at(due));
        begin();
        // F8 goes to the window as from another field, and Tab takes the typed date and leads on
        // to the time, where "1435" becomes 14:35.
        user.press("F8 Tab");
        EXPECT_EQ(at.events(), u"F8 ");
        const std::u16string after = tests::text_of(at.at(due));
        EXPECT_NE(after, before);
        user.type(u"1435");
        EXPECT_EQ(tests::text_of(at.at(began)), u"14:35");
        begin();
        user.press("Ctrl+K");
        EXPECT_EQ(tests::text_of(at.at(due)), after) << "a command takes it";
        // Although the command has taken the new date, he hasn't left the field, so Escape still
        // brings back the one from before.
        user.press("Escape");
        EXPECT_EQ(tests::text_of(at.at(due)), before);
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
}

TEST(TypingInFields, AreTakenBackInTheRibbonAfterACommand) {
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const field& each : {fields[8], fields[9]}) {
            at.empty(each);
            user.type(u"12");
            // Leaving and coming back makes "12" the stored text, to which Escape has to return.
            at.go_to(at.at(order));
            at.go_to(at.at(each.id));
            at.happens(u"begin");
            user.type(u"3");
            // The command takes the text with the 3 in it, and he types on. Escape then undoes
            // both parts, back to "12", and not just what came after the command.
            user.press("Ctrl+K");
            user.type(u"4");
            user.press("Escape");
            EXPECT_EQ(tests::text_of(at.at(each.id)), u"12");
            // What the command has told no longer holds, so the old value is told again at the
            // end.
            EXPECT_TRUE(at.events().ends_with(each.id == place ? u"place=12 " : u"count=12 "))
                << win::to_utf8(at.events());
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/fields"), 0);
}

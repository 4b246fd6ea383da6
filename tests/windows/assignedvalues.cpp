// Whatever a script assigns to something that shows, it then looks like a new one that began with that value,
// and its attributes tell the same.
#include "gui/user.h"
#include "run.h"
#include "units.h"

namespace {

// "@40" is a place 40 pixels from the left edge of what is tested, "#40" from its upper one.
struct kind {
    std::string name;  // of the class
    int height;        // in pixels, with all that is assigned
    // Both controls of a pair start with these, except that the one on the left leaves out the
    // attribute under test.
    std::vector<std::string> begins;
    // Each entry gets a pair of controls and a row of its own, so the assignments don't add up.
    std::vector<std::string> assigned;
    std::vector<std::string> told;  // attributes that must be equal
};

// Takes the first list by value, so the shared lists below stay as they are and calls can be
// nested.
std::vector<std::string> with(std::vector<std::string> all, const std::vector<std::string>& more) {
    all.insert(all.end(), more.begin(), more.end());
    return all;
}
// What most classes with a text have.
const std::vector<std::string> usual{"x = @40",
                                     "y = #8",
                                     "width = 300",
                                     "height = 100",
                                     "visible = false",
                                     "enabled = false",
                                     "text = 'Other'",
                                     "text = ''",
                                     "textsize = 12",
                                     "textsize = -12",
                                     "fontweight = 700",
                                     "italic = true",
                                     "underline = true",
                                     "facename = 'Courier New'",
                                     "textcolor = 255",
                                     "backcolor = 65535",
                                     "backcolor = 536870912",
                                     "transparency = 50",
                                     "righttoleft = true"};
const std::vector<std::string> framed{"border = false", "borderstyle = bordernone", "borderstyle = borderbox",
                                      "borderstyle = border3d"};

// A class stands here twice where an attribute shows only from another start: the placeholder is
// tried on a field that begins without a text. Where the last list is empty, only the pictures are
// compared. The table copies from `usual` and `framed`, which must therefore be defined above it.
const kind kinds[] = {
    {"singlelineedit",
     40,
     {"x = @0", "y = #0", "text = 'Ann Lee'"},
     with(with(usual, framed), {"password = true", "textcase = caseupper", "displayonly = true",
                                "automatichorizontalscrolling = false", "limit = 3"}),
     {"text"}},
    {"singlelineedit",
     40,
     {"x = @0", "y = #0", "placeholdertext = 'Name'"},
     {"placeholdertext = 'A name'", "transparency = 50", "text = 'x'"},
     {}},
    {"multilineedit",
     60,
     {"x = @0", "y = #0", "height = 190", "text = 'Ann Lee has~r~ntwo~tlines and a long third one'"},
     with(with(usual, framed),
          {"hscrollbar = true", "vscrollbar = false", "automatichorizontalscrolling = true",
           "alignment = center", "alignment = right", "textcase = caselower", "displayonly = true"}),
     {"text"}},
    {"editmask",
     40,
     {"x = @0", "y = #0", "text = '1234.5'", "maskdatatype = masknumeric", "mask = '0.00'"},
     with(with(usual, framed),
          {"text = '-7'", "mask = '0'", "mask = ''", "spin = true", "dropdowncalendar = true",
           "alignment = right", "displayonly = true", "maskdatatype = maskstring"}),
     {"text", "spin", "dropdowncalendar"}},
    {"statictext",
     40,
     {"x = @0", "y = #0", "text = '&Name of the person'", "width = 300", "height = 130"},
     with(usual, {"border = true", "alignment = center", "alignment = right", "embossed = true"}),
     {}},
    {"statictext",
     40,
     {"x = @0", "y = #0", "text = 'Name'", "height = 130", "border = true", "enabled = false"},
     {"bordercolor = 255", "borderstyle = border3d", "borderstyle = borderstyle5",
      "borderstyle = borderstyle6", "embossed = true"},
     {}},
    {"statichyperlink", 40, {"x = @0", "y = #0", "text = 'A link'"}, usual, {}},
    {"groupbox",
     60,
     {"x = @0", "y = #0", "text = 'Group'", "width = 600", "height = 160"},
     with(usual, {"borderstyle = borderstyle5", "borderstyle = borderstyle6"}),
     {}},
    {"hprogressbar",
     30,
     {"x = @0", "y = #0", "position = 30"},
     {"minimum = 20", "maximum = 60", "position = 45", "position = -5", "position = 300", "smooth = false",
      "visible = false", "transparency = 40", "width = 400"},
     {"position", "minimum", "maximum"}},
    {"htrackbar",
     40,
     {"x = @0", "y = #0", "position = 30"},
     {"minimum = 20", "maximum = 60", "position = 300", "tickfrequency = 25", "thumblength = 24",
      "slidershown = false", "tickmarks = tickboth", "tickmarks = ticknone", "transparency = 40"},
     {"position"}},
    {"hscrollbar",
     30,
     {"x = @0", "y = #0", "position = 30"},
     {"minimum = 20", "maximum = 60", "position = 300", "transparency = 40", "height = 100",
      "standardheight = false", "visible = false"},
     {"position", "height"}},
    {"datepicker",
     40,
     {"x = @0", "y = #0", "valueset = true", "value = DateTime(Date('2024-02-29'), Time('14:05:00'))"},
     {"format = datelong", "format = datetimeonly", "updown = true", "border = false", "enabled = false",
      "borderstyle = border3d", "dropdownontheright = true", "textsize = -12", "righttoleftlayout = true",
      "minimumdate = DateTime(Date('2024-04-01'), Time('10:00:00'))",
      "maximumdate = DateTime(Date('2023-04-01'), Time('10:00:00'))"},
     {"value", "minimumdate", "maximumdate"}},
    {"line",
     40,
     {"beginx = @0", "beginy = #0", "endx = @100", "endy = #20"},
     {"beginx = @30", "beginy = #15", "endx = @150", "endy = #3", "linethickness = 16", "linestyle = 2",
      "linecolor = 255", "linecolor = 536870912", "visible = false"},
     {}},
    {"roundrectangle",
     40,
     {"x = @10", "y = #3", "width = 457", "height = 100", "fillcolor = 65535"},
     {"x = @40", "y = #8", "width = 600", "height = 60", "linethickness = 16", "linecolor = 255",
      "fillcolor = 255", "fillpattern = 5", "cornerheight = 50", "cornerwidth = 100", "visible = false"},
     {"width"}},
};

// `half` is the distance between the two controls of a pair. It is 38 * 8, so a pattern falls on
// the same pixels of both; a distance that is no multiple of 8 would make equal controls look
// different.
constexpr int left_edge = 30, top_edge = 40,
              half = 304;  // of the window; patterns repeat every 8 pixels

// Replaces each mark and its digits by a place in the units of the script. With `left` 30, "x =
// @40" means pixel 70; with 334, for the other control of the pair, pixel 374. The loop ends
// because the number put in has no mark. A '@' or '#' in an entry is always read as a place, and
// std::stoi throws if no digit follows.
std::string with_places(std::string text, int left, int top) {
    for (std::size_t at; (at = text.find_first_of("@#")) != text.npos;) {
        // A mark's digits may end the text, and find_first_not_of then gives npos, which the
        // minimum turns into the size.
        const std::size_t end = std::min(text.find_first_not_of("0123456789", at + 1), text.size());
        const bool across = text[at] == '@';
        const int pixels = std::stoi(text.substr(at + 1, end - at - 1)) + (across ? left : top);
        text.replace(at, end - at,
                     std::to_string(FN_ConvertUnits(pixels, across ? x_pixels_to_units : y_pixels_to_units)));
    }
    return text;
}

// On the left those that begin with the values, on the right those that get them.
std::string source_of(const kind& which) {
    // `parts` collects the definitions of the controls, `script` the lines of the open event,
    // which assigns the values and then compares attributes. Entry i becomes row i, with the
    // controls "new" + i and "old" + i.
    std::string parts, script;
    for (std::size_t i = 0; i < which.assigned.size(); ++i) {
        const std::string number = std::to_string(i);
        const int top = top_edge + static_cast<int>(i) * which.height;
        // Keeps the blank before the '=': "border = false" gives "border ", which doesn't match a
        // beginning value for "borderstyle".
        const std::string changed = which.assigned[i].substr(0, which.assigned[i].find('='));
        // With an empty `more` the control gets all beginning values. Otherwise those of the
        // attribute in `more` are dropped, so that it is set once: for "x = @40" the definition
        // has no "x = @0".
        const auto add = [&](const std::string& name, int left, const std::string& more) {
            parts += "type " + name + number + " from " + which.name + " within assignments\n";
            for (const std::string& each : which.begins)
                if (more.empty() || !each.starts_with(changed))
                    parts += "    " + with_places(each, left, top) + "\n";
            parts += "    " + with_places(more, left, top) + "\nend type\n\n";
        };
        // "new" has the value in its definition, "old" gets it from the script once the window
        // opens. Places for "old" are counted from an edge 304 pixels further right, so that moved
        // controls stay the same distance apart.
        add("new", left_edge, which.assigned[i]);
        add("old", left_edge + half, "");
        script += "    old" + number + "." + with_places(which.assigned[i], left_edge + half, top) + "\n";
        // For entry 2 and the attribute "text" this writes: if String(new2.text) <>
        // String(old2.text) then wrong = wrong + '2 text; '. The test thus learns the row and the
        // attribute.
        for (const std::string& each : which.told)
            script += "    if String(new" + number + "." + each + ") <> String(old" + number + "." + each +
                      ") then wrong = wrong + '" + number + " " + each + "; '\n";
    }
    // The button `first` shows the outcome. It is the control with the number 1000 that the test
    // reads, and its text is just "Wrong:" if all attributes agree.
    return "global type assignments from window\n    title = 'Assignments'\n    x = 0, y = 0, width = 2900\n"
           "    height = 2800\n    string wrong\nend type\n\n"
           "event open\n" +
           script +
           "    first.text = 'Wrong:' + wrong\nend event\n\n"
           "type first from commandbutton within assignments\n    width = 2600, height = 100\nend type\n\n" +
           parts;
}

// As many as the screen has room for.
std::vector<kind> in_windows() {
    // Splits a kind whose rows don't fit into several with the same beginning. At 40 pixels a row
    // there is room for 18, so the 28 assignments of the first kind make windows of 18 and 10. A
    // height above 720 would give no rows, and the loop below would not end.
    std::vector<kind> all;
    for (const kind& each : kinds) {
        const auto rows = static_cast<std::size_t>(720 / each.height);
        for (std::size_t from = 0; from < each.assigned.size(); from += rows) {
            kind part = each;
            // Cuts off what earlier windows have taken, then what is too much for this one. Rows
            // count from 0 again in each window.
            part.assigned.erase(part.assigned.begin(),
                                part.assigned.begin() + static_cast<std::ptrdiff_t>(from));
            part.assigned.resize(std::min(part.assigned.size(), rows));
            all.push_back(std::move(part));
        }
    }
    return all;
}

}  // namespace

// Writes a program with one window for each part, runs it and compares the two halves of its
// picture. The attributes are checked first, by the text that the script has left in the button.
TEST(Assignments, LookLikeValuesFromTheBeginning) {
    for (const kind& each : in_windows()) {
        SCOPED_TRACE(each.name);
        const temporary_folder folder;
        std::filesystem::create_directory(folder.path() / "program");
        write_file(folder.path() / "program" / "assignments.srw", source_of(each));
        write_file(folder.path() / "program" / "program.sra",
                   "global type program from application\nend type\n\nevent open\n    assignments it\n    "
                   "Open(it)\nend event\n");
        tests::user user;
        user.then([&] {
            const HWND window = user.find(u"Assignments");
            EXPECT_EQ(tests::text_of(GetDlgItem(window, 1000)), u"Wrong:");
            if (const char* shown = std::getenv("OV_SHOW"))
                user.save_picture(std::string(shown) + "/assigned-" + each.name + ".png", window);
            // The picture is of the whole screen, so the corner of the window's inside is needed
            // in screen coordinates.
            POINT corner{};
            ClientToScreen(window, &corner);
            const draw::picture screen = user.screen();
            // Row i is a strip of each.height pixels. Its left half, from the window's edge at x =
            // 0 to 303, is held against the pixels 304 further right. The empty margin is compared
            // as well, so a control that draws outside its place is noticed.
            for (std::size_t i = 0; i < each.assigned.size(); ++i) {
                int different = 0;
                for (int y = 0; y < each.height; ++y)
                    for (int x = 0; x < half; ++x) {
                        const draw::point place{corner.x + x,
                                                corner.y + top_edge + static_cast<int>(i) * each.height + y};
                        different += screen.at(place) != screen.at(place + draw::point{half, 0});
                    }
                // A single pixel of another colour fails, and the message names the assignment of
                // that row.
                EXPECT_EQ(different, 0) << each.assigned[i];
            }
            user.close(window);
        });
        EXPECT_EQ(tests::run(folder.path() / "program"), 0);
    }
}

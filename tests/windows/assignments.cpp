// A control to which a script assigns something must look as if it had been made so. Each row of the table
// has a class, the properties of all its controls, the assignments to try, and what a script does with each
// control first.
#include <sstream>

#include "draw/painter.h"
#include "gui/user.h"
#include "run.h"

namespace {

struct tried_class {
    const char* name;
    std::vector<std::string> begins;
    std::vector<const char*> assignments;
    const char* script = "";
};

const std::vector<const char*> place{"x = 90", "y = 2000", "width = 300", "height = 140", "visible = false"};
const std::vector<const char*> font{"textsize = 12",  "textsize = -12",   "fontweight = 700",
                                    "italic = true",  "underline = true", "facename = \"Courier New\"",
                                    "textcolor = 255"};
const std::vector<const char*> frame{"border = false", "borderstyle = bordernone", "borderstyle = borderbox",
                                     "borderstyle = border3d"};
const std::vector<const char*> common{"enabled = false", "transparency = 50", "backcolor = 65535",
                                      "backcolor = 536870912"};

std::vector<const char*> all_of(std::initializer_list<std::vector<const char*>> lists) {
    std::vector<const char*> all;
    for (const auto& each : lists) all.insert(all.end(), each.begin(), each.end());
    return all;
}

const tried_class classes[] = {
    {"singlelineedit",
     {"text = \"Ann Lee\"", "width = 600", "height = 96"},
     all_of({place,
             font,
             frame,
             common,
             {"text = \"Bo\"", "text = \"\"", "password = true", "textcase = caseupper", "displayonly = true",
              "righttoleft = true", "automatichorizontalscrolling = false", "limit = 3"}})},
    {"singlelineedit",
     {"width = 600", "height = 96"},
     {"placeholdertext = \"A name\"", "transparency = 50", "text = \"x\""}},
    {"multilineedit",
     {"text = \"Ann Lee has~r~ntwo~tlines and a long third one\"", "width = 600", "height = 190"},
     all_of({place,
             font,
             frame,
             common,
             {"hscrollbar = true", "vscrollbar = false", "automatichorizontalscrolling = true",
              "alignment = center", "alignment = right", "textcase = caselower", "textcase = caseupper",
              "tabstops[1] = 20", "displayonly = true", "righttoleft = true", "text = \"a~r~nb\""}})},
    {"editmask",
     {"text = \"1234.5\"", "maskdatatype = masknumeric", "mask = \"#,##0.00\"", "width = 600", "height = 96"},
     all_of({place,
             font,
             frame,
             common,
             {"text = \"-7\"", "text = \"\"", "mask = \"0\"", "mask = \"\"", "spin = true",
              "dropdowncalendar = true", "alignment = right", "displayonly = true",
              "maskdatatype = maskstring"}})},
    {"statictext",
     {"text = \"&Name of the person\"", "width = 300", "height = 130"},
     all_of({place,
             font,
             common,
             {"border = true", "alignment = center", "alignment = right", "text = \"Other\"",
              "righttoleft = true", "embossed = true"}})},
    {"statictext",
     {"text = \"Name\"", "width = 300", "height = 130", "border = true", "enabled = false"},
     {"bordercolor = 255", "borderstyle = border3d", "borderstyle = borderstyle5",
      "borderstyle = borderstyle6", "embossed = true"}},
    {"statichyperlink", {"text = \"A link\"", "width = 300", "height = 130"}, all_of({font, common})},
    {"groupbox",
     {"text = \"Group\"", "width = 600", "height = 160"},
     all_of({place,
             font,
             common,
             {"text = \"Other\"", "borderstyle = borderstyle5", "borderstyle = borderstyle6",
              "righttoleft = true"}})},
    {"treeview",
     {"width = 500", "height = 190"},
     all_of({place,
             font,
             frame,
             common,
             {"indent = 100", "editlabels = true", "hasbuttons = false", "haslines = false",
              "linesatroot = false", "disabledraganddrop = true", "hideselection = true", "tooltips = false",
              "checkboxes = true", "trackselect = true", "fullrowselect = true", "singleexpand = true",
              "righttoleftreading = true", "righttoleftlayout = true"}})},
    {"treeview", {"width = 500", "height = 190"}, {"checkboxes = true"}, "it.insertitemlast(0, \"Oak\", 0)"},
    {"listview",
     {"width = 500", "height = 190", "item = {\"pear\", \"apple\"}"},
     {"checkboxes = true", "sorttype = ascending"}},
    {"listview",
     {"width = 500", "height = 190", "view = listviewreport", "item = {\"pear\", \"apple\"}"},
     {"checkboxes = true", "sorttype = descending"},
     "it.addcolumn(\"Name\", left, 400)"},
    {"listbox",
     {"width = 500", "height = 190", "item = {\"a~tpear\", \"an~tapple\"}"},
     {"tabstops[1] = 20", "vscrollbar = true", "sorted = true"}},
    {"listbox",
     {"width = 500", "height = 190", "item = {\"pear\", \"apple\"}", "extendedselection = true"},
     {"extendedselection = false"},
     "it.setstate(1, true)\n    it.setstate(2, true)\n    it.selectitem(2)"},
    {"userobject",
     {"width = 500", "height = 190", "border = true"},
     all_of({place, frame, common, {"hscrollbar = true", "vscrollbar = true"}})},
    {"tab",
     {"width = 500", "height = 190"},
     all_of({place,
             common,
             {"textsize = 12", "fixedwidth = true", "severalrows = true", "raggedright = true",
              "focusbypress = true", "tabposition = tabsbelow", "alignment = right"}})},
    {"hprogressbar",
     {"position = 30"},
     all_of({place,
             {"minimum = 20", "maximum = 60", "position = 45", "position = -5", "position = 300",
              "smooth = false", "transparency = 40"}})},
    {"htrackbar",
     {"position = 30"},
     all_of({place,
             {"minimum = 20", "maximum = 60", "position = 300", "tickfrequency = 25", "thumblength = 24",
              "slidershown = false", "tickmarks = tickboth", "tickmarks = ticknone", "transparency = 40"}})},
    {"hscrollbar",
     {"position = 30"},
     all_of({place,
             {"minimum = 20", "maximum = 60", "position = 300", "transparency = 40",
              "standardheight = false"}})},
    {"monthcalendar",
     {"maximumselectioncount = 7"},
     all_of({place,
             font,
             frame,
             common,
             {"titletextcolor = 255", "titlebackgroundcolor = 65535", "monthbackgroundcolor = 65535",
              "trailingtextcolor = 255", "firstdayofweek = 6", "showtoday = false", "showtodaycircle = false",
              "weeknumbers = true"}})},
    {"datepicker",
     {"valueset = true", "value = DateTime(Date('2024-02-29'), Time('14:05:00'))"},
     all_of({place,
             frame,
             {"textsize = -12", "fontweight = 700", "format = datelong", "format = datetimeonly",
              "updown = true", "enabled = false", "dropdownontheright = true",
              "minimumdate = DateTime(Date('2024-04-01'), Time('10:00:00'))",
              "maximumdate = DateTime(Date('2023-04-01'), Time('10:00:00'))"}})},
    {"graph",
     {"title = \"Orders\"", "width = 900", "height = 500"},
     all_of({place,
             frame,
             common,
             {"title = \"Bills\"", "textcolor = 255", "graphtype = graphpie", "graphtype = graphbars"}})},
    {"dropdownlistbox",
     {"width = 500", "height = 190", "item = {\"pear\", \"apple\"}", "text = \"apple\"",
      "allowediting = true"},
     all_of({place,
             font,
             common,
             {"showlist = true", "allowediting = false", "vscrollbar = false", "border = false",
              "borderstyle = borderbox", "righttoleft = true"}})},
    {"dropdownpicturelistbox",
     {"width = 500", "height = 190", "item = {\"pear\", \"apple\"}", "text = \"apple\"",
      "allowediting = true", "picturenames = {\"Save!\"}", "itempictureindex = {1, 1}"},
     {"showlist = true", "allowediting = false"}},
    {"commandbutton",
     {"text = \"&Save\"", "width = 300", "height = 130"},
     all_of({place,
             {"textsize = -12", "enabled = false", "transparency = 50", "flat = true", "text = \"Other\""}})},
    {"picture",
     {"picturename = \"Save!\"", "originalsize = false", "width = 300", "height = 130"},
     all_of({place,
             frame,
             {"enabled = false", "transparency = 50", "originalsize = true", "picturename = \"Print!\"",
              "picturename = \"\"", "invert = true", "greyed = true", "border = true"}})},
    {"picturebutton",
     {"picturename = \"Save!\"", "text = \"&Save\"", "width = 300", "height = 170"},
     all_of({place,
             font,
             common,
             {"originalsize = true", "picturename = \"Print!\"", "picturename = \"\"", "flat = true",
              "greyed = true", "alignment = left", "alignment = justify", "verticalalignment = verticaltop",
              "verticalalignment = verticalmultiline", "verticalalignment = verticalbottom", "default = true",
              "text = \"Other\""}})},
    {"picturebutton",
     {"picturename = \"Save!\"", "originalsize = true", "enabled = false"},
     {"disabledpicturename = \"Print!\"", "enabled = true"}},
};

// Makes a declaration of an assignment: an array's item, "a[1] = 5", becomes the array "a = {5}".
std::string declared(std::string assignment) {
    const std::size_t item = assignment.find("[1] = ");
    return item == std::string::npos
               ? assignment
               : assignment.substr(0, item) + " = {" + assignment.substr(item + 6) + "}";
}

// Makes pairs of controls: a has a value from the beginning, and the script assigns it to b. The first button
// shows the assignments after which the texts of a and b differ.
std::string source_of(const tried_class& tried) {
    std::ostringstream parts, script;
    int number = 0;
    const bool has_text = std::ranges::any_of(
        tried.begins, [](const std::string& each) { return each.starts_with("text = "); });
    for (const std::string each : tried.assignments) {
        const std::string changed = each.substr(0, each.find_first_of(" [")) + " ";
        std::vector<std::string> begins = tried.begins;
        begins.push_back("x = 20");
        begins.push_back("y = " + std::to_string(100 + 200 * number));
        const auto part = [&](char which) {
            parts << "type " << which << number << " from " << tried.name << " within form\n";
            for (const std::string& one : begins) parts << "    " << one << "\n";
            parts << "end type\n\n";
            script << "    it = " << which << number << "\n    " << tried.script << "\n";
        };
        part('b');
        std::erase_if(begins, [&](const std::string& one) { return one.starts_with(changed); });
        begins.push_back(declared(each));
        part('a');
        script << "    b" << number << "." << each << "\n";
        if (has_text)
            script << "    if a" << number << ".text <> b" << number << ".text then first.text += \""
                   << changed << "\"\n";
        ++number;
    }
    return "global type form from window\n    title = \"Changes\"\n    width = 2400, height = 3000\nend "
           "type\n\n"
           "event open\n    " +
           std::string(tried.name) + " it\n" + script.str() +
           "end event\n\ntype first from commandbutton within form\nend type\n\n" + parts.str();
}

draw::picture picture_of(HWND control) {
    RECT area{};
    GetWindowRect(control, &area);
    draw::picture shown({std::max(1, area.right - area.left), std::max(1, area.bottom - area.top)});
    draw::painter on(shown);
    on.fill({0, 0, shown.area().width, shown.area().height}, draw::colour::of_number(0xF0F0F0));
    gui::paint_into(on, control);
    return shown;
}

void expect_alike(HWND made, HWND changed) {
    const gui::styles wanted = gui::style_of(made), got = gui::style_of(changed);
    EXPECT_EQ(wanted.style, got.style);
    EXPECT_EQ(wanted.extended_style, got.extended_style);
    EXPECT_EQ(tests::text_of(made), tests::text_of(changed));
    RECT place_wanted{}, place_got{};
    GetWindowRect(made, &place_wanted);
    GetWindowRect(changed, &place_got);
    EXPECT_TRUE(std::tie(place_wanted.left, place_wanted.top, place_wanted.right, place_wanted.bottom) ==
                std::tie(place_got.left, place_got.top, place_got.right, place_got.bottom));
    EXPECT_TRUE(std::ranges::equal(picture_of(made).pixels(), picture_of(changed).pixels()));
}

}  // namespace

TEST(Assignments, LookAsIfTheControlHadBeenMadeSo) {
    for (const tried_class& each : classes) {
        const temporary_folder folder;
        const auto program = folder.path() / "changes";
        std::filesystem::create_directory(program);
        write_file(program / "changes.sra",
                   "global type changes from application\nend type\n\nevent open\n    form it\n    "
                   "Open(it)\nend event\n");
        write_file(program / "form.srw", source_of(each));
        tests::user user;
        user.then([&] {
            constexpr int first = 1001;  // the first one after the button
            const HWND window = user.find(u"Changes");
            EXPECT_EQ(tests::text_of(GetDlgItem(window, first - 1)), u"") << each.name;
            for (std::size_t i = 0; i < each.assignments.size(); ++i) {
                SCOPED_TRACE(std::string(each.name) + ": " + each.assignments[i]);
                const int number = first + 2 * static_cast<int>(i);
                expect_alike(GetDlgItem(window, number + 1), GetDlgItem(window, number));
            }
            DestroyWindow(window);
        });
        tests::run(program);
    }
}

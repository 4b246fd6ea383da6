// Scripts may close, destroy, empty or change anything in any event. For each class of controls a program
// opens windows with one of them and uses it at random; in one of the events that follow, chosen at random,
// the script does something of this kind. Nothing is expected but that the program goes on, also under the
// address sanitizer. The programs are written from what the classes declare, and the seed is fixed:
//
//     OV_HARMFUL_EVENTS=5000 OV_HARMFUL_SEED=3 window_tests --gtest_filter='HarmfulEvents*listview'
#include <optional>

#include "declaredevents.h"
#include "fakepages.h"
#include "gui/user.h"
#include "harmfulprogram.h"
#include "registeredcontrols.h"

namespace {

using tests::texts, tests::operator+;

// Statements that do harm to the window `this` and its control `it`. They run in events.
const texts harmful{"Close(this)",      "destroy it",       "destroy this",      "closeuserobject(it)",
                    "Yield()",          "fail()",           "it.hide()",         "it.SetFocus()",
                    "aside.SetFocus()", "GarbageCollect()", "it.resize(90, 90)", "aside.visible = false"};
const texts harmless{"press(513, 514)",
                     "press(513, 514)",
                     "press(513, 512)",
                     "press(515, 514)",
                     "press(516, 517)",
                     "press(518, 517)",
                     "key(13)",
                     "key(27)",
                     "key(32)",
                     "key(32 + Rand(8))",
                     "key(32 + Rand(8))",
                     "key(113)",
                     "key(46)",
                     "Send(it.handle, 258, 96 + Rand(3), 0)",
                     "Send(it.handle, 522, 120 * 65536, 0)",
                     "Post(it.handle, 513, 1, 655370)",
                     "it.show()",
                     "it.resize(Rand(900), Rand(900))",
                     "it.move(Rand(400), Rand(400))",
                     "it.setredraw(Rand(2) = 1)",
                     "it.setposition(positiontop)",
                     "it.drag(dragbegin)",
                     "it.accessiblename = 'a'"};

struct subject {
    std::string type;
    texts begins;   // statements for the opening of the window
    texts changes;  // statements that also run in events
    texts uses;
    std::string fields;
    std::string parts = {};  // more source: controls within this one
};

const texts of_font{"it.textsize = -5 - Rand(9)", "it.facename = 'Arial'", "it.enabled = Rand(4) > 1"};
const texts of_text = of_font + texts{"it.text = 'a'"};
const texts of_button = of_text + texts{"it.text = '&b'"};
const texts of_check = of_text + texts{"it.checked = not it.checked", "it.automatic = Rand(2) = 1"};
const texts of_edit = of_text + texts{"it.selecttext(1, 2)",
                                      "it.replacetext('cd')",
                                      "it.clear()",
                                      "it.cut()",
                                      "it.paste()",
                                      "it.undo()",
                                      "words = it.textline()",
                                      "it.limit = 3",
                                      "it.border = not it.border",
                                      "it.displayonly = Rand(2) = 1",
                                      "it.textcase = caseupper"};
const texts of_rows =
    of_font + texts{"it.additem('a')",       "it.insertitem('b', 1)",    "it.selectitem(Rand(4))",
                    "it.selectitem('a', 0)", "it.finditem('b', 0)",      "words = it.text(1)",
                    "it.sorted = true",      "it.border = not it.border"};
const texts fewer_rows{"it.deleteitem(1)", "it.reset()"};
const texts of_range{"it.minimum = Rand(50)", "it.maximum = 50 + Rand(50)", "it.position = Rand(100)"};
const texts of_tracks =
    of_range + texts{"it.setselectionrange(2, 9)", "it.pagesize = 5", "it.tickfrequency = Rand(9)"};
const texts of_picture{"it.picturename = 'save!'", "it.originalsize = Rand(2) = 1",
                       "it.border = not it.border"};
const texts of_pages{"it.selecttab(Rand(3))", "it.movetab(Rand(3), Rand(4))", "it.opentab(page, 1)",
                     "it.closetab(page)", "it.closetab(it.first)"};

std::vector<subject> subjects() {
    return {
        {"statictext", {}, {}, of_text, "text = 'a'"},
        {"statichyperlink", {}, {}, of_text},
        {"commandbutton", {}, {}, of_text, "text = '&a', default = true"},
        {"picturebutton", {}, {}, of_text + texts{"it.picturename = 'save!'"}, ""},
        {"picture", {}, {}, of_picture, "picturename = 'save!'"},
        {"picturehyperlink", {}, {}, of_picture, ""},
        {"checkbox", {}, {}, of_check, "text = '&a'"},
        {"radiobutton", {}, {}, of_check, "text = '&a'"},
        {"groupbox", {}, {}, of_text, "text = '&a'"},
        {"hprogressbar", {}, {}, of_range, ""},
        {"vprogressbar", {}, {}, of_range, ""},
        {"vscrollbar", {}, {}, of_range, ""},
        {"hscrollbar", {}, {}, of_range, ""},
        {"htrackbar", {}, {}, of_tracks, ""},
        {"vtrackbar", {}, {}, of_tracks, ""},
        {"singlelineedit", {}, {"it.text = ''"}, of_edit, "text = 'abc'"},
        {"multilineedit",
         {},
         {"it.text = ''"},
         of_edit + texts{"it.scroll(1)", "it.linecount()"},
         "text = 'abc~r~ndef'"},
        {"editmask",
         {},
         {"it.text = ''", "it.setmask(maskstring, '!!!')"},
         of_edit + texts{"it.setmask(masknumeric, '#,##0.00')", "it.setmask(maskdate, 'dd.mm.yyyy')",
                         "it.spin = true", "it.dropdowncalendar = true", "it.getdata(words)"},
         "mask = '###', maskdatatype = masknumeric"},
        {"listbox",
         {},
         fewer_rows,
         of_rows + texts{"it.setstate(1, true)", "it.settop(2)", "words = it.selecteditem()",
                         "it.multipleselection = Rand(2) = 1"},
         "item = {'a', 'b', 'c'}"},
        {"picturelistbox",
         {},
         fewer_rows + texts{"it.deletepictures()"},
         of_rows + texts{"it.addpicture('save!')", "it.additem('d', 1)"},
         "item = {'a', 'b', 'c'}"},
        {"dropdownlistbox",
         {},
         fewer_rows,
         of_rows + texts{"it.text = 'b'", "it.allowediting = Rand(2) = 1", "it.showlist = Rand(2) = 1",
                         "it.selecttext(1, 1)", "it.replacetext('x')", "Send(it.handle, 335, 1, 0)"},
         "item = {'a', 'b', 'c'}"},
        {"dropdownpicturelistbox",
         {},
         fewer_rows + texts{"it.deletepictures()"},
         of_rows + texts{"it.addpicture('save!')", "it.additem('d', 1)", "Send(it.handle, 335, 1, 0)"},
         "item = {'a', 'b', 'c'}, allowediting = true"},
        {"listview",
         {},
         {"it.deleteitem(1)", "it.deleteitems()", "it.deleteitem(it.totalitems())", "it.additem('d', 1)",
          "it.editlabel(2)", "it.deletecolumns()"},
         of_font + texts{"it.editlabel(Rand(3))", "it.editlabel(1)", "it.sort(ascending)",
                         "it.sort(userdefinedsort, 1)", "it.sorttype = userdefinedsort",
                         "it.addcolumn('x', left, 300)", "it.selectedindex()", "it.setitem(2, 1, 'e')",
                         "it.getitem(1, row)", "it.setitem(2, row)", "it.additem(row)",
                         "it.checkboxes = not it.checkboxes", "it.view = listviewlist"},
         "item = {'a', 'b', 'c'}, editlabels = true, deleteitems = true, view = listviewreport"},
        {"treeview",
         {"it.insertitemlast(0, 'a', 1)", "it.insertitemlast(1, 'b', 1)", "it.insertitemlast(0, 'c', 1)",
          "it.insertitemlast(3, 'd', 1)"},
         {"it.deleteitem(1)", "it.deleteitem(0)", "it.deleteitem(it.finditem(currenttreeitem, 0))",
          "it.insertitemfirst(0, 'e', 1)", "it.editlabel(2)", "it.selectitem(3)"},
         of_font + texts{"it.editlabel(Rand(4))", "it.editlabel(1)", "it.expanditem(Rand(3))",
                         "it.expandall(1)", "it.collapseitem(Rand(3))", "it.selectitem(Rand(4))",
                         "it.sort(0, ascending)", "it.sortall(0, userdefinedsort)",
                         "it.sorttype = userdefinedsort", "it.getitem(1, item)", "it.setitem(2, item)",
                         "it.insertitemsort(0, item)", "it.setfirstvisible(3)",
                         "it.checkboxes = not it.checkboxes", "it.singleexpand = true"},
         "editlabels = true, deleteitems = true"},
        {"tab",
         {},
         of_pages,
         of_font + texts{"it.first.text = 'x'", "it.first.visible = not it.first.visible",
                         "it.first.picturename = 'save!'", "it.createondemand = true"},
         "",
         "type first from userobject within it\n    text = 'a'\nend type\n"
         "type field from singlelineedit within first\nend type\n"
         "type second from userobject within it\n    text = 'b'\nend type\n"},
        {"userobject",
         {},
         {"it.openuserobject(page)", "it.closeuserobject(page)"},
         {"it.triggerevent('clicked')"},
         ""},
        {"dynamictab", {}, {"it.adduserobject(page, 'commandbutton')", "it.deleteuserobject(page)"}, {}, ""},
        {"statusbar",
         {},
         {"it.deletepane(1)", "it.insertpane(1, 90)"},
         {"it.setpanewidth(1, 99)", "it.panecount = 3"},
         ""},
        {"monthcalendar",
         {},
         {"it.maximumselectioncount = 5"},
         texts{"it.setselecteddate(Date('2026-05-04'))", "it.setbolddate(Today(), true)",
               "it.settoday(Today())", "it.setselectedrange(Today(), Today())", "it.weeknumbers = true",
               "it.textsize = -12"},
         ""},
        {"datepicker",
         {},
         {"it.value = DateTime('2026-05-04')"},
         texts{"it.allowediting = Rand(2) = 1", "it.updown = Rand(2) = 1", "it.format = datelong",
               "it.settoday(Today())", "Send(it.handle, 260, 40, 0)", "words = it.gettext()"},
         "allowediting = true"},
        {"animation", {}, {"it.stopanimation()"}, {"it.playanimation(0, 3, 1)", "it.seekanimation(1)"}, ""},
        {"inkedit",
         {},
         {"it.text = ''"},
         {"it.recognizetext()", "it.selecttext(1, 1)", "it.cut()", "it.paste()"},
         "text = 'a'"},
        {"inkpicture",
         {},
         {"it.resetink()", "it.resetpicture()"},
         {"it.editingmode = 2", "it.editingmode = 1", "it.editingmode = 0", "it.collectionmode = 2"},
         ""},
        {"graph", {}, {}, {"it.graphtype = graphpie", "it.title = 'a'", "it.border = not it.border"}, ""},
        {"olecontrol",
         {},
         {"it.clear()"},
         {"it.setdata('text/plain', 'a')", "it.activate(oleactivate)", "it.copy()", "it.paste()"},
         ""},
        {"olecustomcontrol",
         {},
         {"it.object.Reset()", "it.object.Value = Rand(50)"},
         {"it.object.Maximum = 50 + Rand(50)", "it.backcolor = 255", "it.enabled = Rand(4) > 1"},
         "entryname = 'Orvant.Gauge'",
         "event changed (long value)\n    parent.told(false)\nend event\n\n"
         "event clicking (ref long wanted)\n    parent.told(false)\nend event\n\n"},
        {"webbrowser",
         {},
         {"it.navigate('tell')", "it.navigate('certificates')"},
         {"it.navigate('a')", "it.refresh()", "it.stopnavigation()", "words = it.getsource()", "it.zoom(90)"},
         ""},
        {"richtextedit",
         {},
         {"it.clearall()", "it.undo()"},
         {"it.replacetext('abc')", "it.selecttextall()", "it.copy()", "it.paste()", "it.preview(Rand(2) = 1)",
          "it.inputfieldinsert('a')", "it.toolbar = not it.toolbar",
          "it.settextstyle(true, false, false, false, false, false)"},
         ""},
        {"ribbonbar",
         {"it.insertlargebuttonlast(it.insertpanellast(it.insertcategorylast('a'), 'b'), 'c')",
          "it.insertcomboboxlast(it.insertpanellast(it.insertcategorylast('d'), 'e'), 'f')"},
         {"it.deletecategory(it.insertcategorylast('g'))", "it.importjson('{}')",
          "it.setactivecategorybyindex(2)"},
         {"it.setminimized(true)", "it.setminimized(false)", "it.minimized = not it.minimized",
          "it.setactivecategorybyindex(1)", "it.getbestheight()"},
         ""},
        {"gridlet",
         {"it.create('long a~nstring b')", "it.insertrow(0)", "it.insertrow(0)"},
         {"it.reset()", "it.deleterow(1)", "it.create('string c')", "it.insertrow(1)", "it.setrow(2)"},
         {"it.setitem(1, 1, 7)", "it.setcolumn(2)", "it.settext('5')", "it.accepttext()", "it.sort()",
          "it.filter()", "it.scrolltorow(2)", "it.setfilter('a > 3')", "it.selectrow(1, true)"},
         ""},
    };
}

constexpr const char* window_head = R"~(global type victim from window
    width = 2000, height = 1400
    listviewitem row
    treeviewitem item
    string words
    userobject page
end type

public subroutine press (long down, long up)
    long place = Rand(100) * 65536 + Rand(200)
    Send(it.handle, down, 1, place)
    Send(it.handle, up, 0, place + Rand(2) * 20)
end subroutine

public subroutine key (long code)
    Send(it.handle, 256, code, 0)
    Send(it.handle, 257, code, 0)
end subroutine

public subroutine fail ()
    throw create runtimeerror
end subroutine

public function long told (boolean is_other)
    long result = answer
    if is_other then result = 0            // or the control would get no message at all
    if steps_left > 0 and (counts_others or not is_other) then
        steps_left--
        if steps_left = 0 then happened++
        if steps_left = 0 then use(deed)
    end if
    return result
end function
)~";

constexpr const char* application = R"~(global type harmful from application
end type

global long steps_left, deed, answer         // the event in which it happens, and what all of them return
global boolean counts_others
global long happened

// Errors of events arrive in whatever has caused them.
public subroutine try_once ()
    victim it
    long i
    try
        Open(it)
    catch (runtimeerror early)
    end try
    for i = 1 to 20
        try
            if IsValid(it) then it.use(@HARMFUL@ + Rand(@HARMLESS@))
        catch (runtimeerror problem)
        end try
    end for
    try
        Yield()
        steps_left = 0
        answer = 0
        if IsValid(it) then Close(it)
    catch (runtimeerror late)
    end try
end subroutine

event open
    long round
    Randomize(@SEED@)
    for round = 1 to @ROUNDS@
        counts_others = Rand(4) = 1
        steps_left = Rand(15)
        if counts_others then steps_left = Rand(200)
        deed = Rand(@HARMFUL@)
        answer = 0
        if Rand(3) = 1 then answer = 1
        try_once()
    end for
    halt close
end event
)~";

int run_program(const subject& tried) {
    const texts harms = harmful + tried.changes, others = tried.changes + tried.uses + harmless;
    std::string window = window_head;
    window += "\npublic subroutine use (long what)\n" + tests::choice_of(harms + others) +
              "end subroutine\n\nevent open\n";
    for (const std::string& each : tried.begins) window += "    " + each + "\n";
    window += "end event\n\ntype it from " + tried.type + " within victim\n    x = 100, y = 100\n    " +
              tried.fields + "\nend type\n";
    static const tests::declared_events events;
    for (const auto& [each, gives] : events.of(tried.type))
        window += "\nevent " + each + "\n    " + (gives ? "return " : "") + "parent.told(" +
                  (each == "other" ? "true" : "false") + ")\nend event\n";
    window += tried.parts;
    window += "type aside from commandbutton within victim\n    x = 1500, y = 1000\nend type\n";
    const tests::harmful_program program(application);
    program.write("victim.srw", window);
    return program.run(
        {{"@HARMFUL@", std::to_string(harms.size())}, {"@HARMLESS@", std::to_string(others.size())}});
}

// Runs the program, and closes all that it waits for, such as a menu.
void run(const subject& tried) {
    const tests::fake_engine pages;
    std::optional<tests::control_registry> controls;
    if (tried.type == "olecustomcontrol") controls.emplace();
    tests::user user;
    bool is_over = false;
    const std::function<void()> close = [&] {
        if (is_over) return;
        user.then(close);
        user.press("Escape");
    };
    user.then(close);
    EXPECT_GT(run_program(tried), 0) << "nothing harmful happens";
    is_over = true;
    MsgWaitForMultipleObjects(0, nullptr, false, 1, QS_ALLINPUT);  // runs the user's last step
}

[[maybe_unused]] const bool are_registered = [] {
    for (const subject& each : subjects()) register_test("HarmfulEvents", each.type, [each] { run(each); });
    return true;
}();

}  // namespace

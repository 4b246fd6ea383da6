// Native programs (hosts) that show objects in their windows, by the exported functions alone.
#include "olecontrols.h"
#include "olecontrolsite.h"
#include "oleink.h"

#include <sys/fsuid.h>

#include "com/com.h"
#include "com/dataobject.h"
#include "com/description.h"
#include "com/ids.h"
#include "com/registrationtext.h"
#include "com/registry.h"
#include "draw/painter.h"
#include "editor.h"
#include "embed/controlobject.h"
#include "engine/routineexec.h"
#include "gui/clipboard.h"
#include "gui/controls/listbox/listbox.h"
#include "gui/controls/treeview/treeview.h"
#include "gui/keys.h"
#include "gui/menu.h"
#include "gui/user.h"
#include "objmgr/arrays.h"
#include "objmgr/calls.h"
#include "objmgr/linker.h"
#include "objmgr/prototypes.h"
#include "oledispatchers.h"
#include "registeredcontrols.h"
#include "scripts/script.h"
#include "systemtypes/enumerations.h"
#include "values/arguments.h"
#include "values/arrays.h"
#include "values/value.h"
#include "win/utf8.h"

namespace {

// Plays a native program that holds a control and checks its statuses, calls back and pixels. This
// site is what the control calls: it lends a window, counts holders and repaints, and notes the
// ink it is given. The fixture creates an empty control on the site before each test and destroys
// it afterwards, when no holder may be left. Tests fill the control, mostly by insert(), and then
// question or draw it. Steps for a dialog must be queued with user.then() before the call that
// shows it, because that call waits for the dialog to end.
struct host_window : IROIControlSite {
    // The site offers no further interfaces, so the control has to manage with the pointer it was
    // given.
    OVRESULT QueryInterface(const OVIID&, void** object) override {
        *object = nullptr;
        return ole_untold;
    }
    // Holders are only counted. Nothing is freed at zero, because the site is a member of the
    // fixture or a local of a test.
    std::uint32_t AddRef() override { return ++holders; }
    std::uint32_t Release() override { return --holders; }
    OVRESULT InvalidateControl(ole_status) override { return ++repaints, 0; }
    OVRESULT GetControlWindow(HWND* answer, ole_status) override { return *answer = window, 0; }
    // Red, as the lowest byte of such a colour is red. Pictures of ink and of documents are
    // compared with it below.
    OVRESULT GetAmbientBackColor(std::uint32_t* colour, ole_status) override { return *colour = 0x0000FF, 0; }
    // Notes place and length, so 40 bytes of ink for place 0,1 add "0,1:40 ". The window may be
    // destroyed here, in the middle of the control's call, to test that the control survives it.
    OVRESULT TakeInk(const ole_drawn_ink* what, ole_status status) override {
        drawn += std::to_string(what->place.first) + ',' + std::to_string(what->place.second) + ':' +
                 std::to_string(what->ink->length) + ' ';
        if (closes_with_ink) DestroyWindow(window);
        return *status = 0, 0;
    }
    // Adds up the codes rather than counting calls: a single call with 6 leaves 6.
    OVRESULT NotifyDataChange(std::uint32_t code, ole_status) override { return changes += code, 0; }

    HWND window =
        CreateWindowExW(0, u"edit", u"Host", WS_VISIBLE, 0, 0, 200, 100, nullptr, nullptr, nullptr, nullptr);
    std::uint32_t holders = 0, repaints = 0, changes = 0;
    std::string drawn;
    bool closes_with_ink = false;
};

class OleHosts : public tests::registered_controls {
  protected:
    // The current folder becomes that of the test, so that plain names such as "note.txt" lead
    // there, both here and in the control.
    OleHosts() {
        tests::home_with_editor();
        std::filesystem::current_path(folder());
        const ole_control_request wanted{.name = u"Letter", .site = &host};
        EXPECT_EQ(OVROI_ControlCreate(&wanted, &control), 0U);
    }
    ~OleHosts() override {
        // A test that destroys the control itself sets the pointer to null, which prevents a
        // second destruction here.
        if (control) {
            EXPECT_EQ(OVROI_ControlDestroy(control), 0U);
        }
        // A count above zero would mean that the destroyed control still holds the site, which is
        // about to go.
        EXPECT_EQ(host.holders, 0U);
        DestroyWindow(host.window);
        std::filesystem::current_path(before_);
    }
    std::uint32_t insert(const char16_t* name) {
        ole_new_object what{};
        // Copies at most one character less than fits. As the structure starts as zeros, the name
        // ends with a null even if it was cut.
        std::u16string_view(name).copy(what.class_name, std::size(what.class_name) - 1);
        return OVROI_ControlInsertClass(control, &what);
    }
    // Draws the control on a white ground of 100 by 50, so places it leaves alone stay white.
    draw::picture picture() {
        draw::picture shown({100, 50}, draw::white);
        draw::painter on(shown);
        const ole_drawing how{on.number(), {0, 0, 100, 50}};
        EXPECT_EQ(OVROI_ControlShow(control, &how), 0U);
        return shown;
    }
    template <class Question>
    std::uint32_t ask(Question question) {
        // No test expects 77, so a function that succeeds without writing its answer is noticed.
        std::uint32_t answer = 77;
        EXPECT_EQ(question(control, &answer), 0U);
        return answer;
    }

    tests::user user;
    host_window host;
    ole::control* control = nullptr;

  private:
    // Initialised before the constructor's body changes the current folder, so it holds the
    // earlier one for the destructor.
    const std::filesystem::path before_ = std::filesystem::current_path();
};

// These call a function for a table of cases: with fixed arguments, or with a place for its answer.
template <auto function, auto... given>
std::uint32_t call(ole::control* control) {
    return function(control, given...);
}
template <auto function>
std::uint32_t question(ole::control* control) {
    std::uint32_t answer;
    // The answer is dropped; the tables compare the status alone.
    return function(control, &answer);
}
// Template arguments can point to these because they have static storage; a string literal could
// not be given directly.
constexpr char16_t letter[] = u"Letter";
constexpr RECT somewhere{0, 0, 100, 50};
constexpr MSG no_key{};
constexpr ole_save_request kept_file{.name = u"kept.ole"};

}  // namespace

// Takes a document through its stored form and back: insert, copy the bytes, clear, set. All that
// follows reads the restored document, not the inserted one.
TEST_F(OleHosts, KeepDocuments) {
    write_file("note.txt", "Ada");
    const ole_insertion note{.file = u"note.txt"};
    ASSERT_EQ(OVROI_ControlInsert(control, &note), 0U);
    EXPECT_GT(host.repaints, 0U);
    ole_binary stored{};
    ASSERT_EQ(OVROI_ControlGetBinary(control, &stored), 0U);
    // A blob is its length in four bytes, followed by the bytes themselves. It is put together
    // before the control takes its memory back.
    std::string blob(sizeof(std::uint32_t), '\0');
    std::memcpy(blob.data(), &stored.size, sizeof stored.size);
    blob.append(static_cast<const char*>(stored.bytes), stored.size);
    EXPECT_EQ(OVROI_ControlFreeBinary(control, &stored), 0U);
    EXPECT_EQ(OVROI_ControlClear(control), 0U);
    EXPECT_EQ(ask(OVROI_ControlHasBinary), 0U);
    EXPECT_EQ(OVROI_ControlSetBinary(control, reinterpret_cast<const ob_blob*>(blob.data())), 0U);

    com::reference<IDataObject> data;
    ASSERT_EQ(OVROI_ControlsysGetOleIDataObject(control, data.receive()), 0U);
    const FORMATETC text{CF_TEXT, nullptr, DVASPECT_CONTENT, -1, TYMED_ISTREAM};
    STGMEDIUM got{};
    ASSERT_EQ(data->GetData(&text, &got), S_OK);
    EXPECT_EQ(com::read_all(*got.pstm), "Ada");
    // The stream belongs to the caller after GetData(), so it has to be released here.
    got.pstm->Release();
    const ole_save_request copy{.name = u"copy.txt"};
    EXPECT_EQ(OVROI_ControlSaveAsDirect(control, &copy), 0U);
    EXPECT_EQ(read_file("copy.txt"), "Ada");

    const auto menu = std::make_shared<gui::menu>();
    // Commands for the verbs start at 500. The document has one verb, which therefore gets 500.
    const ole_verb_menu verbs{1, 0, menu->number(), 0, 500, 510};
    EXPECT_EQ(OVROI_ControlAddVerbsToMenu(control, &verbs), 0U);
    ASSERT_EQ(menu->items().size(), 1U);
    EXPECT_EQ(menu->items()[0].command, 500);
    EXPECT_EQ(ask(OVROI_ControlGetIsOCX), 0U);

    EXPECT_EQ(OVROI_ControlClear(control), 0U);
    // The data object is still held after the control was cleared. It must then refuse, and not
    // hand out the old text.
    EXPECT_NE(data->GetData(&text, &got), S_OK);
}

TEST_F(OleHosts, KeepDocumentsWhereLinksLead) {
    write_file("note.txt", "Ada");
    // Both links lead to files that do not exist yet. Saving has to create the targets and keep
    // the links, not put files in their place.
    std::filesystem::create_symlink("made.txt", "link.txt");
    std::filesystem::create_symlink("made.ole", "link.ole");
    const ole_insertion note{.file = u"note.txt"};
    const ole_save_request copy{.name = u"link.txt"}, stored{.name = u"link.ole"};
    ASSERT_EQ(OVROI_ControlInsert(control, &note), 0U);
    EXPECT_EQ(OVROI_ControlSaveAsDirect(control, &copy), 0U);
    EXPECT_EQ(OVROI_ControlSaveAs(control, &stored), 0U);
    EXPECT_EQ(read_file("made.txt"), "Ada");
    EXPECT_TRUE(std::filesystem::is_symlink("link.ole"));
    EXPECT_EQ(OVROI_ControlClear(control), 0U);

    // A user who may only read the file can open it, but not save.
    using std::filesystem::perms;
    // Another user needs to be able to enter the folder; otherwise opening would fail before the
    // permissions of the file matter.
    std::filesystem::permissions(folder(), perms(0755));
    std::filesystem::permissions("made.ole", perms(0444));
    const std::string bytes = read_file("made.ole");
    // Permissions do not stop root, so file access goes on as another user. setfsuid() returns the
    // user before, who is restored before the checks that follow, whatever the calls answered.
    const auto root = static_cast<uid_t>(setfsuid(65534));
    const ole_open_request kept{.name = u"made.ole"};
    EXPECT_EQ(OVROI_ControlOpen(control, &kept), 0U);
    EXPECT_NE(OVROI_ControlSave(control), 0U);
    setfsuid(root);
    EXPECT_EQ(ask(OVROI_ControlHasBinary), 1U);
    // The refused save must not have emptied or cut the file.
    EXPECT_EQ(read_file("made.ole"), bytes);
}

// Browsers copy a picture together with its address.
TEST_F(OleHosts, TakeAPictureThatHasAnAddress) {
    const auto png = draw::write_picture(draw::picture({5, 3}, {255, 0, 0}));
    const std::string_view address = "https://example.org/seen.png\r\n";
    const auto bytes = std::as_bytes(std::span(address));
    // The clipboard gets functions that may run later, so each captures its own copy of the bytes.
    const std::vector<std::byte> list(bytes.begin(), bytes.end());
    gui::put_on_clipboard({{"text/uri-list", [list] { return list; }}, {"image/png", [png] { return png; }}});
    EXPECT_EQ(OVROI_ControlClipboardPaste(control), 0U);
    EXPECT_EQ(ask(OVROI_ControlHasBinary), 1U);
}

TEST_F(OleHosts, ShowControlsOfOthers) {
    // A class that is not registered fails and leaves the control usable, as the next insertion
    // shows.
    EXPECT_EQ(insert(u"Missing.Gauge"), 0xEFFBFFFF);
    ASSERT_EQ(insert(u"Orvant.Gauge"), 0U);
    EXPECT_EQ(ask(OVROI_ControlGetIsOCX), 1U);
    EXPECT_EQ(ask(OVROI_ControlEatsReturn), 0U);
    const draw::picture before = picture();
    // The gauge uses the right arrow key but not the down arrow key, so the answers are 1 and then
    // 0.
    for (const std::uint32_t key : {VK_RIGHT, VK_DOWN}) {
        const MSG pressed{host.window, WM_KEYDOWN, key, 0, 0, {}};
        EXPECT_EQ(OVROI_ControlTranslateAccelerator(control, &pressed), key == VK_RIGHT);
    }
    automation::dispatcher* members = nullptr;
    IDispatch* lent = nullptr;
    ASSERT_EQ(OVROI_ControlGetDispatcher(control, &members), 0U);
    ASSERT_EQ(OVROI_DispatcherGetInterface(members, &lent), 0U);
    ASSERT_TRUE(lent);
    com::variant value;
    DISPPARAMS none{};
    EXPECT_EQ(lent->Invoke(1, GUID_NULL, 0, DISPATCH_PROPERTYGET, &none, &value, nullptr, nullptr), S_OK);
    EXPECT_EQ(value.lVal, 1);

    std::string lines;
    // A function pointer cannot carry captures, so the string to fill travels as the context.
    const auto note = [](const char16_t* line, void* context) {
        *static_cast<std::string*>(context) += win::to_utf8(line) + ";";
        return 0;
    };
    // A null ends the list of names to leave out. The text expected below therefore has no
    // Maximum.
    const char16_t* const left_out[] = {u"Maximum", nullptr};
    for (const std::uint32_t kind : {0, 1, 2}) {
        ole_members_listing wanted{kind, note, &lines, 0, left_out};
        EXPECT_EQ(OVROI_ControlEnumSyntax(control, &wanted), 0U);
    }
    EXPECT_EQ(lines, "Reset();Changed(long);Clicking(REF long);long Value;");
    // A control that is not edited in place answers each kind of activation by showing its properties.
    for (const std::uint32_t kind : {0, 2, 5}) {
        // Queued anew for each kind, as one Escape closes one dialog.
        user.then([this] { user.press("Escape"); });
        const ole_activation how{.kind = kind};
        EXPECT_EQ(OVROI_ControlActivate(control, &how), 0U) << kind;
    }
    // Room for seven characters and the null: "Orvant.Gauge" is cut to "Orvant.", and the call
    // still succeeds.
    char16_t name[8];
    EXPECT_EQ(OVROI_ControlUserClassName(control, name, std::size(name)), 0U);
    EXPECT_EQ(std::u16string_view(name), u"Orvant.");
}

// Development tools add a control's events to the class that holds it.
TEST_F(OleHosts, DeclareTheEventsOfAControl) {
    const script_program program("windows/gauges");
    script_run run(program);
    ASSERT_EQ(insert(u"Orvant.Gauge"), 0U);
    std::uint16_t group = 0;
    ob_class_hndl holder = ob_global_reference(run.session(), u"form", &group);
    // The class must lack the event at first, or finding it afterwards would prove nothing.
    EXPECT_EQ(ob_find_first_event(run.session(), &holder, u"clicking"), no_index);
    ole_events_target target{run.session(), holder};
    // This kind of listing gets no function for lines. Its context names the session and the class
    // to which the events are added.
    ole_members_listing wanted{.kind = 6, .context = &target};
    EXPECT_EQ(OVROI_ControlEnumSyntax(control, &wanted), 0U);
    EXPECT_NE(ob_find_first_event(run.session(), &holder, u"clicking"), no_index);
}

TEST_F(OleHosts, AskOfControlsWhatToolsNeed) {
    const script_program program("windows/gauges");
    script_run run(program);
    COB_THIS* const session = run.session();
    OB_OBJECT* members = nullptr;
    EXPECT_NE(OVROI_ControlGetDispatchObInst(control, session, &members), 0U) << "holds nothing";
    // The answer here is 1 for a property that exists and 0 for one that does not, unlike the
    // functions for which 0 is success. An empty control has none.
    EXPECT_EQ(OVROI_ControlGetPropertyForGT(control, session, u"ClassLongName"), 0U);
    ASSERT_EQ(insert(u"Orvant.Gauge"), 0U);
    EXPECT_EQ(OVROI_ControlGetDispatchObInst(control, session, &members), 0U);
    EXPECT_TRUE(members);
    EXPECT_EQ(OVROI_ControlGetPropertyForGT(control, session, u"classlongname"), 1U);
    EXPECT_EQ(OVROI_ControlGetPropertyForGT(control, session, u"Missing"), 0U);

    const HWND box =
        CreateWindowExW(0, u"listbox", u"", 0, 0, 0, 100, 100, nullptr, nullptr, nullptr, nullptr);
    ole_members_box where{};
    where.box = box;
    where.kind = 2;
    EXPECT_EQ(OVROI_ControlListBox(control, &where), 0U);
    EXPECT_EQ(SendMessageW(box, LB_GETCOUNT, 0, 0), 2);
    SendMessageW(box, LB_RESETCONTENT, 0, 0);
    // This row begins with the whole text of a row to come, "long Shape". The control must compare
    // entire rows, or it would take that one for present and leave it out.
    SendMessageW(box, LB_ADDSTRING, 0, reinterpret_cast<LPARAM>(u"long Shapes"));
    change(u"tellertest.dll", "DllRegisterServer");
    ASSERT_EQ(insert(u"Test.Teller"), 0U);
    // The second call finds its rows in the box and must add none of them again.
    for (int times = 0; times < 2; ++times) EXPECT_EQ(OVROI_ControlListBox(control, &where), 0U);
    std::u16string lines;
    for (int row = 0; row < SendMessageW(box, LB_GETCOUNT, 0, 0); ++row) {
        char16_t line[64];
        // The upper half of the argument tells the room in characters and the lower half the row,
        // so row 2 with room for 64 is 0x4000000002.
        const std::size_t with_room = std::size(line) << 32 | static_cast<std::size_t>(row);
        SendMessageW(box, LB_GETTEXT, with_room, reinterpret_cast<LPARAM>(line));
        lines += line + std::u16string(u";");
    }
    EXPECT_EQ(lines, u"long Shapes;long Shape;enum 0 -- round;enum 2 -- square;double Size;string Text;");
    DestroyWindow(box);

    // The host may pass messages from the control's window back to it. This control takes no colour messages.
    const std::pair<std::uint32_t, std::uint32_t> messages[] = {{WM_COMMAND, 1}, {0x138, 0}, {WM_CHAR, 0}};
    for (const auto& [message, is_taken] : messages) {
        // Starts at 7 to show that the answer is set to 0 even for a message that the control does
        // not take.
        std::intptr_t answer = 7;
        EXPECT_EQ(OVROI_ControlReflectMessage(control, host.window, message, 0, 0, &answer), is_taken);
        EXPECT_EQ(answer, 0);
    }
}

// Each method gets an array with one argument, or an empty one.
TEST_F(OleHosts, CallMethodsByName) {
    const script_program program("windows/gauges");
    script_run run(program);
    COB_THIS* const session = run.session();
    ASSERT_EQ(insert(u"Orvant.Gauge"), 0U);
    constexpr std::uint16_t kind = system_type::oleactivation::id, none = type_void;
    // 99 stands for a call that leaves no result, so it must differ from all results in the table.
    constexpr int no_result = 99, properties = -7, hide = -3;
    // A wrong value and a wrong type differ: Activate with 30 of the right type returns -9, while
    // an int in its place, or DoVerb without its argument, gives no result at all.
    constexpr struct {
        const char16_t* name;
        std::uint16_t type;
        int given, result;
        bool asks = false;  // shows the dialog of its properties
    } cases[] = {{u"Missing", none, 0, 0},
                 {u"copy", none, 0, 0},
                 {u"Copy", type_int, 1, no_result},
                 {u"Activate", none, 0, 0, true},
                 {u"Activate", kind, 1, 0, true},
                 {u"Activate", kind, 30, -9},
                 {u"Activate", type_int, 1, no_result},
                 {u"DoVerb", type_int, properties, 0, true},
                 {u"DoVerb", type_int, hide, -3},
                 {u"DoVerb", none, 0, no_result},
                 {u"UpdateLinksDialog", none, 0, 0}};
    for (const auto& each : cases) {
        // The upper 16 bits hold the type of the items and the lower ones say that there is no
        // class.
        const std::uint32_t handle = type_any << 16 | no_index;
        ob_array* const items =
            ot_array_create_unbounded(session, handle, ot_flags_for_type(session, handle));
        value_record item{static_cast<std::uint16_t>(each.given), value_word::inline32, each.type};
        if (each.type != none) *array_item(items, 0) = item;
        // The method receives three arguments: the name, the number of items (0 or 1) and the
        // array with them.
        value_record given[] = {{reinterpret_cast<std::uint64_t>(each.name),
                                 value_word::heap | value_flag::read_only, type_string},
                                {each.type != none, value_word::inline32, type_uint},
                                {reinterpret_cast<std::uint64_t>(items), value_word::array, type_any}};
        ot_set_arglist(session, given, nullptr);
        if (each.asks) user.then([this] { user.press("Escape"); });
        ASSERT_TRUE(objmgr::begin_call(session, run.object()));
        const bool has_result = OVROI_ControlInvokeOVMethod(control, session) != 0;
        objmgr::end_call(session);
        const expr_stack_slot* const left = rtReturnValGet(session);
        EXPECT_EQ(has_result && left ? left->value.as_int() : no_result, each.result)
            << win::to_utf8(each.name) << ' ' << each.given;
        rtReturnValFree(session);
        // The list still points to the array, so it is taken away before the array is freed.
        ot_set_arglist(session, nullptr, nullptr);
        ob_narray_free(session, items);
    }
}

// The dialog shows a class with the picture that the registry names.
TEST_F(OleHosts, LetPeopleChooseAnObject) {
    const auto png = draw::write_picture(draw::picture({16, 16}, {255, 0, 255}));
    // The picture is one plain colour, which makes it easy to find on the screen by counting
    // pixels.
    write_file("gauge.png", {reinterpret_cast<const char*>(png.data()), png.size()});
    const CLSID gauge = *embed::control_named(u"Orvant.Gauge");
    com::registration_text text;
    text.lines = {
        {com::class_key(gauge) + u"\\ToolboxBitmap32", u"", (folder() / "gauge.png").u16string() + u",1"}};
    ASSERT_TRUE(text.add());
    const auto sees_picture = [this](const char* name) {
        if (const char* shown = std::getenv("OV_SHOW"))
            user.save_picture(std::string(shown) + "/ole-" + name + ".png");
        // Opaque magenta, as in the file. At least 16 * 16 = 256 such pixels must be visible; a
        // picture shown larger has more.
        return std::ranges::count(user.screen().pixels(), 0xFFFF00FF) >= 16 * 16;
    };
    ole_dialog_request request{.as_content = 1};
    // A dialog left with Escape answers 1 and chooses nothing, so there is no result to free.
    user.then([this] { user.press("Escape"); });
    EXPECT_EQ(OVROI_ControlDialog(&request), 1U);
    EXPECT_EQ(request.chosen, nullptr);
    user.then([&] {
        user.press("Ctrl+Shift+Tab");
        EXPECT_TRUE(sees_picture("insert"));
        user.press("Enter");
    });
    // The checks below read through `chosen`, which is set only if the dialog was confirmed.
    ASSERT_EQ(OVROI_ControlDialog(&request), 0U);
    EXPECT_EQ(request.is_control, 1U);
    EXPECT_EQ(std::memcmp(request.chosen->class_id, &gauge, sizeof gauge), 0);
    EXPECT_EQ(OVROI_ControlInsertFromDialogResult(control, request.chosen), 0U);
    EXPECT_EQ(OVROI_ControlFreeDialogResult(request.chosen), nullptr);
    EXPECT_EQ(ask(OVROI_ControlGetIsOCX), 1U);

    user.then([&] {
        EXPECT_TRUE(sees_picture("browse"));
        user.press("Escape");
    });
    EXPECT_EQ(OVROI_ControlBrowseClass(control, nullptr), 0U);
    ASSERT_EQ(OVROI_ControlInsert_XPS(control), 0U);
    user.then([&] {
        const HWND tree = GetFocus();
        namespace shown = gui::tree_view;
        EXPECT_EQ(shown::get(tree, shown::next(tree, gui::TVGN_ROOT))->label, u"Orvant.XPSDocument");
        // The built-in class has no such entry in the registry, so the picture of the gauge must
        // be gone.
        EXPECT_FALSE(sees_picture("browse-built-in"));
        user.press("Escape");
    });
    EXPECT_EQ(OVROI_ControlBrowseClass(control, nullptr), 0U);
}

TEST_F(OleHosts, FindTheHelpInTheTypeLibrary) {
    ASSERT_EQ(insert(u"Orvant.Gauge"), 0U);
    const std::u16string id = u"{0B7A6C11-52D3-4E8F-9A64-C81F3D705E29}",
                         library = u"TypeLib\\" + id + u"\\1.0\\9\\win32",
                         its_class = com::class_key(*embed::control_named(u"Orvant.Gauge")) + u"\\TypeLib";
    // Adds one entry to the registry and asks for help again. Entries stay, so each call goes one
    // step further than the one before, and their order matters. Failures are negative numbers,
    // hence the signed type.
    const auto answer_with = [&](const std::u16string& key, const std::u16string& value) {
        com::registration_text text;
        text.lines = {{key, u"", value}};
        EXPECT_TRUE(text.add());
        return static_cast<std::int32_t>(OVROI_ControlRunHelp(control, nullptr));
    };
    const auto type = std::make_shared<com::type_description>(com::type_description{.name = u"Gauge"});
    com::library_description told{.id = *com::id_of(id), .major = 1, .name = u"Gauges", .types = {type}};
    write_file("plain.tlb", com::write_introspection(told));
    // The first library was written without a help file, the second names one. Its plain name is
    // looked for beside the library, in "helped".
    told.help_file = u"gauge.txt";
    std::filesystem::create_directory("helped");
    write_file("helped/gauge.tlb", com::write_introspection(told));
    EXPECT_EQ(answer_with(u"TypeLib", u""), -4150);
    // The class now names its library, but nothing tells yet where that library is, so the status
    // changes from -4150 to -4151.
    EXPECT_EQ(answer_with(its_class, id), -4151);
    EXPECT_EQ(answer_with(library, (folder() / "plain.tlb").u16string()), -6141);
    EXPECT_EQ(answer_with(library, (folder() / "helped/gauge.tlb").u16string()), -6119)
        << "there is no such file";
    write_file("helped/gauge.txt", "help");
    ASSERT_EQ(answer_with(library, (folder() / "helped/gauge.tlb").u16string()), 0);
    // The editor runs on its own after the call has returned, so its change to the file has to be
    // awaited.
    user.wait_for([] { return read_file("helped/gauge.txt") == "help and more!"; });
    std::filesystem::remove("helped/gauge.txt");  // ends the editor

    user.then([this] {
        namespace shown = gui::tree_view;
        std::u16string lines;
        // Walks through the visible rows of the tree from its root; item 0 means that there are no
        // more.
        for (int item = shown::next(GetFocus(), gui::TVGN_ROOT); item;
             item = shown::next(GetFocus(), gui::TVGN_NEXTVISIBLE, item))
            lines += shown::get(GetFocus(), item)->label + u";";
        EXPECT_NE(lines.find(u"TypeLib = Gauges;"), std::u16string::npos) << win::to_utf8(lines);
        if (const char* shots = std::getenv("OV_SHOW"))
            user.save_picture(std::string(shots) + "/ole-library.png");
        user.press("Escape");
    });
    EXPECT_EQ(OVROI_ControlBrowseClass(control, nullptr), 0U);
}

TEST_F(OleHosts, SetHowItIsShown) {
    using get = std::uint32_t(ole::control*, std::uint32_t*);
    using set = std::uint32_t(ole::control*, std::uint32_t);
    // The second value always differs from the first, so a function that sets nothing would be
    // noticed.
    constexpr struct {
        get* gets;
        set* sets;
        std::uint32_t first, then;
    } cases[] = {{OVROI_ControlGetDisplayType, OVROI_ControlSetDisplayType, 1, 0},
                 {OVROI_ControlGetContentsAllowed, OVROI_ControlSetContentsAllowed, 2, 1},
                 {OVROI_ControlGetLinkUpdateOptions, OVROI_ControlSetLinkUpdateOptions, 0, 1}};
    for (const auto& each : cases) {
        EXPECT_EQ(ask(each.gets), each.first);
        EXPECT_EQ(each.sets(control, each.then), 0U);
        EXPECT_EQ(ask(each.gets), each.then);
    }
}

TEST_F(OleHosts, GetTheWindowOfAControl) {
    IROIControlSite* site = nullptr;
    // The control gives out a site of its own that passes calls on to the host's site. It is held
    // here until Release() below.
    OVROI_ControlGetIROIControlSite(control, &site);
    ASSERT_TRUE(site);
    HWND found = nullptr;
    std::uint32_t status = 7;
    EXPECT_EQ(site->GetControlWindow(&found, &status), 0);
    EXPECT_EQ(found, host.window);
    EXPECT_EQ(site->NotifyDataChange(6, &status), 0);
    EXPECT_EQ(host.changes, 6U);

    host_window other;
    // The pointer obtained earlier must follow the change and lead to the new site's window.
    OVROI_ControlSetIROIClientSite(control, &other);
    EXPECT_EQ(site->GetControlWindow(&found, &status), 0);
    EXPECT_EQ(found, other.window);
    // The fixture sees the null and does not destroy the control again.
    EXPECT_EQ(OVROI_ControlDestroy(std::exchange(control, nullptr)), 0U);
    // The site outlives the control because it is still held here. It must then fail and no longer
    // reach the host.
    EXPECT_LT(site->GetControlWindow(&found, &status), 0);
    site->Release();
    EXPECT_EQ(other.holders, 0U);
    DestroyWindow(other.window);
}

// Each function is called without a control, with an empty one, and with one that holds a gauge.
TEST_F(OleHosts, AnswerEachCall) {
    constexpr std::uint32_t none = 0xF058FFF7, plain = 0xFFFFF058, no_object = 0xEFF7FFFF,
                            no_verb = 0xEFF6FFF7, no_link = 0xF03FFFFF, not_dropped = 0x0FA10001;
    // The rows run in order, and some leave things behind: the copy puts the gauge on the
    // clipboard and the last row writes kept.ole. The questions about pasting come before the
    // copy, so they meet the clipboard as it was.
    constexpr struct {
        std::uint32_t (*call)(ole::control*);
        std::uint32_t without, empty, full;
    } cases[] = {{question<OVROI_ControlCanPaste>, none, 0, 0},
                 {question<OVROI_ControlCanPasteLink>, none, 0, 0},
                 {question<OVROI_ControlCanPasteSpecial>, none, 0, 0},
                 {question<OVROI_ControlGetIsButton>, none, 0, 0},
                 {question<OVROI_ControlGetIsExclusive>, none, 0, 0},
                 {question<OVROI_ControlGetIsTriState>, none, 0, 0},
                 {question<OVROI_ControlGetOKToSetFocus>, none, 0, 0},
                 {question<OVROI_ControlGetInvisibleAtRuntime>, none, no_object, 0},
                 {question<OVROI_ControlEatsEscape>, plain, 0, 0},
                 {call<OVROI_ControlClipboardCopy>, none, no_object, 0},
                 {call<OVROI_ControlClipboardPasteLink>, none, no_link, no_link},
                 {call<OVROI_ControlDoDragDrop>, none, no_object, not_dropped},
                 {call<OVROI_ControlDoVerb, -3>, none, no_verb, no_verb},
                 {call<OVROI_ControlUIDeactivate>, none, 0, 0},
                 {call<OVROI_ControlDrawMode, 1>, none, 0, 0},
                 {call<OVROI_ControlSetResizeFlag, 1>, none, 0, 0},
                 {call<OVROI_ControlSetSizeMode, 1>, none, 0, 0},
                 {call<OVROI_ControlSetIsDropTarget, 1>, none, 0, 0},
                 {call<OVROI_ControlSetNotify, nullptr, 0>, plain, 0, 0},
                 {call<OVROI_ControlSetDisplayName, letter>, plain, 0, 0},
                 {call<OVROI_ControlDisplayAsDefault, 1>, 0, 0, 0},
                 {call<OVROI_ControlWindowAttributeChanged, 12>, 0, 0, 0},
                 {call<OVROI_ControlInPlaceWindowActivated, 1, 1>, none, 0, 0},
                 {call<OVROI_ControlInPlaceResizeBorder, 1, &somewhere>, none, 0, 0},
                 {call<OVROI_ControlInPlaceSetObjectRects, &somewhere, &somewhere>, none, 0, 0},
                 {call<OVROI_ControlInPlaceTranslateAccel, &no_key>, 0, 0, 0},
                 {call<OVROI_ControlPointInIPWindow, 500, 500>, 0, 1, 1},
                 {call<OVROI_ControlSaveSameStorage, 1>, 0xF058FFFF, no_object, 0},
                 {call<OVROI_ControlSaveAs, &kept_file>, none, no_object, 0}};
    for (const auto& each : cases) {
        // The difference of the pointers is the number of the row, which tells a failure apart
        // from the others.
        EXPECT_EQ(each.call(nullptr), each.without) << &each - cases;
        EXPECT_EQ(each.call(control), each.empty) << &each - cases;
    }
    ASSERT_EQ(insert(u"Orvant.Gauge"), 0U);
    for (const auto& each : cases) EXPECT_EQ(each.call(control), each.full) << &each - cases;
    // With an empty control the row for saving was refused, so this file comes from the control
    // with the gauge.
    EXPECT_GT(read_file("kept.ole").size(), 0U);

    com::reference<IUnknown> identity;
    EXPECT_EQ(OVROI_ControlGetIUnknown(control, identity.receive()), 0U);
    EXPECT_TRUE(identity.as<IDispatch>());
    EXPECT_EQ(ask(OVROI_ControlCanPaste), 1U) << "the copy of the gauge";
    // Leaving the dialog with Escape has a status of its own, neither 0 nor one of the failures
    // above.
    user.then([this] { user.press("Escape"); });
    EXPECT_EQ(OVROI_ControlClipboardPasteSpecial(control, nullptr), 0x00010001U);
}

// These calls get no control at all, so they need no fixture. The status for that differs between
// functions, and telling of a changed attribute counts as success.
TEST(OleControls, TellWhatHasFailed) {
    constexpr std::uint32_t no_control = 0xF058FFF7, told_to_scripts = 0xF058FFFF, plain = 0xFFFFF058;
    const std::pair<std::uint32_t (*)(ole::control*), std::uint32_t> cases[] = {
        {OVROI_ControlDestroy, no_control},          {OVROI_ControlClear, no_control},
        {OVROI_ControlSave, told_to_scripts},        {OVROI_ControlClipboardCut, no_control},
        {OVROI_ControlUIActivate, no_control},       {OVROI_ControlInvalidate, plain},
        {OVROI_ControlInPlaceDeactivate, no_control}};
    for (const auto& [function, status] : cases) EXPECT_EQ(function(nullptr), status);
    EXPECT_EQ(OVROI_ControlSelect(nullptr, nullptr), told_to_scripts);
    EXPECT_EQ(OVROI_ControlAttributeChanged(nullptr, 20), 0U);
    EXPECT_EQ(OVROI_ControlFreezeEvents(nullptr, 1), plain);
    EXPECT_EQ(OVROI_ControlSetBinary(nullptr, nullptr), plain);
}

// The control shows a line of ink in the first place, and draws the others from ink that the host has.
TEST_F(OleHosts, ShowInkInManyPlaces) {
    // In hundredths of a millimetre at 96 dots an inch, 500 is row 500 / 2540 * 96 = 18.9. That is
    // why is_dark() looks at row 19 unless told otherwise, and column 40 lies within the line's
    // length of about 75.
    constexpr std::string_view line = "<ink><trace>0 500,2000 500</trace></ink>";
    std::string blob(sizeof(std::uint32_t), static_cast<char>(0));
    // The length is 40 and fits in the first of the four bytes, the lowest one; the others stay 0.
    // A text of 256 bytes or more would need them too.
    blob[0] = static_cast<char>(line.size());
    blob += line;
    const auto* const ink = reinterpret_cast<const ob_blob*>(blob.data());
    // The rectangle from 10, 20 to 110, 70 gives the control's window a width of 100, which is
    // checked below.
    const auto activate = [&](ole_ink_place place, std::uint32_t kind, const ob_blob* with) {
        ole_ink_activation how{};
        how.place = place;
        how.how = {.kind = kind, .left = 10, .top = 20, .right = 110, .bottom = 70};
        how.ink = with;
        return OVROI_ControlActivate_InkPic(control, &how);
    };
    // White and blue grounds both have a blue part of 255, so a low one tells dark ink on either.
    // A red ground would pass for ink as well.
    const auto is_dark = [](const draw::picture& shown, int y = 19) { return shown.at({40, y}).blue < 100; };
    const auto is_drawn = [&](ole_ink_place place, const ob_blob* with) {
        draw::picture shown({100, 50}, draw::white);
        draw::painter on(shown);
        const ole_ink_drawing what{.place = place, .how = {on.number(), {0, 0, 100, 50}}, .ink = with};
        EXPECT_EQ(OVROI_ControlShow_InkPic(control, &what), 0U);
        return is_dark(shown);
    };
    constexpr std::uint32_t show = 1, hide = 2, to_save = 98;
    EXPECT_EQ(activate({0, 1}, show, ink), 0xEFF7FFF7);
    ASSERT_EQ(OVROI_ControlInsert_InkPic(control), 0U);
    EXPECT_EQ(OVROI_ControlSaveData_InkPic(control), 0xEFF7FFF7);
    constexpr draw::colour told_by_host{255, 0, 0};
    EXPECT_EQ(picture().at({5, 5}), told_by_host);
    const std::int32_t blue = 0xFF0000;
    // Property 23 is the ground, and the number is blue because its lowest byte is red. Property
    // 37 is not known, yet setting it also succeeds.
    const ole_ink_property ground{23, &blue}, unknown{37, &blue};
    EXPECT_EQ(OVROI_ControlUpdate_InkPic(control, &ground), 0U);
    EXPECT_EQ(OVROI_ControlUpdate_InkPic(control, &unknown), 0U);
    EXPECT_EQ(activate({0, 1}, 9, ink), 0xE859FFF7);
    EXPECT_EQ(activate({0, 1}, show, ink), 0U);
    RECT area{};
    GetWindowRect(host.window, &area);
    EXPECT_EQ(area.right - area.left, 100);
    EXPECT_FALSE(is_drawn({0, 1}, ink));  // the control's window shows this one
    EXPECT_TRUE(is_drawn({1, 1}, ink));
    // Without ink from the host there is nothing to draw in a place that the control's window does
    // not show.
    EXPECT_FALSE(is_drawn({2, 1}, nullptr));
    picture();  // the control knows its size only after it was drawn
    user.drag({host.window, {20, 35}}, {host.window, {80, 35}});
    // Taking the text out empties it, so the check after saving cannot succeed by what the stroke
    // left here.
    EXPECT_TRUE(std::exchange(host.drawn, "").starts_with("0,1:"));
    EXPECT_EQ(GetCapture(), nullptr);
    // The stroke ran along row 35 from column 20 to 80, so column 40 is on it.
    EXPECT_TRUE(is_dark(picture(), 35));
    EXPECT_EQ(OVROI_ControlSaveData_InkPic(control), 0U);
    EXPECT_TRUE(host.drawn.starts_with("0,1:")) << host.drawn;

    // The functions that save pictures and ink to files answer 1 for success.
    EXPECT_EQ(OVROI_ControlSavePicture_InkPic(control, u"seen.png", 1, 1), 1U);
    const std::string saved = read_file("seen.png");
    const auto seen = draw::read_picture(std::as_bytes(std::span(saved)));
    ASSERT_TRUE(seen);
    EXPECT_EQ(seen->at({5, 5}), (draw::colour{0, 0, 255}));
    EXPECT_TRUE(is_dark(*seen));
    // This place becomes the one to save and has no ink, so the file is created but stays empty.
    EXPECT_EQ(activate({1, 1}, to_save, nullptr), 0U);
    EXPECT_EQ(OVROI_ControlSaveInk_InkPic(control, u"none.xml", 0, 0), 1U);
    EXPECT_EQ(read_file("none.xml"), "");

    EXPECT_EQ(activate({0, 1}, hide, nullptr), 0U);
    EXPECT_FALSE(IsWindowVisible(host.window));
    // Once the window is hidden it no longer shows this place, so it is drawn from the host's ink
    // again.
    EXPECT_TRUE(is_drawn({0, 1}, ink));
    ASSERT_EQ(OVROI_ControlInsert_XPS(control), 0U);
    // The blue ground belonged to the ink picture. The new object starts with the colour that the
    // host tells.
    EXPECT_EQ(picture().at({5, 5}), told_by_host);
    const ole_activation shown{.kind = show};
    EXPECT_EQ(OVROI_ControlActivate_DNET(control, &shown), 0U);
    EXPECT_TRUE(IsWindowVisible(host.window));
    EXPECT_EQ(OVROI_ControlInsert_WPF(control), 0xE7CBFFF7);
    EXPECT_EQ(OVROI_ControlInsert_WPF(nullptr), 0xF058FFF7);

    ASSERT_EQ(OVROI_ControlInsert_InkPic(control), 0U);
    EXPECT_EQ(activate({0, 1}, show, ink), 0U);
    picture();
    // From now on the host destroys the window when it is given ink, which happens while the
    // control still handles the end of the stroke. The control must finish that, and be destroyed
    // later by the fixture, without its window.
    host.closes_with_ink = true;
    user.drag({host.window, {20, 35}}, {host.window, {80, 35}});
    EXPECT_FALSE(IsWindow(host.window));
}

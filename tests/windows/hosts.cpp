// Applications in a native program: in a session of a development environment, or beside its own windows.

#include "app/app.h"
#include "app/applicationruns.h"
#include "app/hostviews.h"
#include "componenthosts.h"
#include "controls/graphs.h"
#include "engine/engine.h"
#include "gui/menu.h"
#include "gui/user.h"
#include "menus/menurecord.h"
#include "objmgr/classes.h"
#include "objmgr/librarylist.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "objmgr/processmanager.h"
#include "reflect/reflection.h"
#include "run.h"
#include "shr/heap.h"
#include "windows/frames.h"

namespace {

// A session as a development environment has it.
class host_session {
  public:
    explicit host_session(const std::u16string& library) : session_(ob_mgr_init(nullptr, heap_)) {
        const char16_t* const names[] = {library.c_str()};
        rt_init(session_, heap_);
        FN_Init(session_, heap_, nullptr, 0);
        ob_set_liblist(session_, names, 1, 0);
        EXPECT_TRUE(ob_open_typedef_group(session_, runtime_library_name, typedef_entry_name, 0));
    }
    ~host_session() {
        FN_RuntimeDestroy(session_);
        shr_heap_destroy(heap_);
    }
    host_session(const host_session&) = delete;
    operator COB_THIS*() const { return session_; }

  private:
    shr_heap* heap_ = shr_heap_create(0);
    COB_THIS* session_;
};

ob_class_hndl find_class(COB_THIS* session, const char16_t* name) {
    std::uint16_t group = no_index;
    const ob_class_id found = ob_global_class_search(session, name, &group);
    EXPECT_NE(found, no_class);
    return class_handle(group, found);
}

}  // namespace

TEST(Hosts, RunAnApplicationAgainAndAgainAndItsWindowsAlone) {
    const script_program program("windows/hosted");
    ASSERT_TRUE(program);
    const std::u16string library = program.library().u16string();
    tests::user user;
    const host_session session(library);
    for (const std::uint32_t as_a_user_has_it : {0, 1}) {
        user.then([&] {
            const HWND frame = user.find(u"Desk"), area = windows::sheet_area_of(frame);
            FN_RUN_FORM form{};
            form.place = frame;
            form.sheet_area = area;
            form.active = frame;
            form.window_class = find_class(session, u"page");
            EXPECT_EQ(FN_RunForm(session, &form, nullptr, nullptr), 1);
            EXPECT_EQ(GetParent(user.find(u"Page opened")), area);
            form.sheet_area = nullptr;
            EXPECT_EQ(FN_RunForm(session, &form, nullptr, nullptr), 0);
            user.close(frame);
        });
        EXPECT_EQ(FN_RunApplication(session, nullptr, library.c_str(), u"hosted", nullptr, nullptr,
                                    as_a_user_has_it),
                  1);
        for (const std::uint32_t suspended : {0, 1}) {
            user.then([&] {
                EXPECT_FALSE(user.sees(u"Desk"));
                user.close(user.find(suspended ? u"Page" : u"Page opened"));
            });
            EXPECT_EQ(FN_RunWindow(session, nullptr, library.c_str(), u"hosted", as_a_user_has_it,
                                   find_class(session, u"page"), suspended),
                      1);
        }
    }
    EXPECT_EQ(FN_RunApplication(session, nullptr, library.c_str(), u"nothing", nullptr, nullptr, 0), 0);
    EXPECT_EQ(FN_StartMirrelDebug(session, nullptr, library.c_str(), u"hosted", nullptr, nullptr, 0), 1);
    EXPECT_TRUE(FN_RtActive(session));
    EXPECT_EQ(FN_StopMirrelDebug(session), 1);
}

TEST(Hosts, LookAtWhatIsOpen) {
    const script_program program("windows/hosted");
    ASSERT_TRUE(program);
    const std::u16string library = program.library().u16string();
    tests::user user;
    const host_session its(library);
    COB_THIS* const session = its;
    user.then([&] {
        const HWND desk = user.find(u"Desk");
        const FN_CTLDATA* const record = app::record_of(desk);
        EXPECT_EQ(FN_GetApplicationObInst(session), session->appl_object);
        EXPECT_TRUE(FN_RtHandle(session, desk));
        EXPECT_FALSE(FN_RtHandle(session, nullptr));
        EXPECT_EQ(FN_RtWndProp(desk, 0), session);
        EXPECT_EQ(FN_RtWndProp(desk, 9), nullptr);

        const auto menu = gui::menu::of_number(static_cast<std::uint32_t>(FN_RtWndMenu(desk)));
        EXPECT_TRUE(menu);
        if (!menu) return user.close(desk);
        const std::uint16_t save = menu->items()[0].below->items()[0].command;
        const LPARAM number = menu->number();
        EXPECT_EQ(std::u16string(FN_RtWndMenuSelect(desk, MF_HILITE << 16 | save, number)), u"Writes it");
        EXPECT_EQ(FN_RtWndMenuSelect(desk, 0xFFFF0000, 0), nullptr);
        FN_MENU_RECORD item{};
        EXPECT_EQ(FN_FieldGetMN(session, menus::record_of(session, save)->object, &item, 0), 1u);
        EXPECT_EQ(std::u16string(item.text), u"&Save");
        EXPECT_EQ(item.flags, MF_CHECKED);
        EXPECT_EQ(item.shortcut, std::uint32_t{'S'} | gui::shortcut_control);
        EXPECT_EQ(item.parts[0], nullptr);
        shr_heap_free(session->heap, item.parts);

        OB_OBJECT* const places = record->parts.front()->object;
        EXPECT_TRUE(GR_IsGraphTypeScatter(session, places));
        EXPECT_TRUE(GR_GetPGraph(session, places));
        EXPECT_EQ(GR_GetHandle(session, places), record->parts.front()->window);
        const gui::styles its_styles = gui::style_of(GR_GetHandle(session, places));
        gui::set_style(GR_GetHandle(session, places), {its_styles.style ^ WS_BORDER});
        FN_CtlRecreate(session, GR_GetHandle(session, places));
        EXPECT_EQ(gui::style_of(GR_GetHandle(session, places)).style, its_styles.style);
        EXPECT_FALSE(GR_IsGridlet(session, places));

        auto* const call = new (shr_heap_alloc(session->heap, sizeof(FN_EVENT_CALL), 0))
            FN_EVENT_CALL{session, record->object};
        call->name = shr_heap_strdup(session->heap, u"Ping", 0);
        FN_RunSetHelperWindow(session, desk);
        EXPECT_EQ(fnHandleTriggerEventMsg(call), 0u);
        FN_RunSetHelperWindow(session, nullptr);
        EXPECT_EQ(GetParent(user.find(u"Helper")), desk);
        EXPECT_TRUE(FN_PostedRoutine(session, record->object, 1));
        EXPECT_TRUE(user.sees(u"Pinged"));
        EXPECT_EQ(OVOLE_InvokeOVTimer(session, record->object, 0, 1), 1);
        user.wait_for([&] { return user.sees(u"Rung"); });
        user.close(desk);
    });
    EXPECT_EQ(FN_RunApplication(session, nullptr, library.c_str(), u"hosted", nullptr, nullptr, 0), 1);

    user.then([&] {
        std::uint32_t count;
        const shr::heap_owner windows(session->heap, FN_RtWndInfo(session, &count));
        EXPECT_EQ(count, 1u);
        EXPECT_EQ(std::u16string(windows ? windows->name : u""), u"page");
        EXPECT_EQ(FN_RtMenuInfo(session, &count), nullptr);
        user.close(user.find(u"Page opened"));
    });
    EXPECT_EQ(FN_RunWindow(session, nullptr, library.c_str(), u"hosted", 0, find_class(session, u"page"), 0),
              1);
}

TEST(Hosts, RunHelpersBesideThem) {
    const script_program program("windows/hosted");
    ASSERT_TRUE(program);
    const std::u16string library = program.library().u16string();
    const char16_t* const libraries[] = {library.c_str()};
    std::uint32_t status = 9;
    const auto start = [&](const char16_t* name) {
        return FN_RunHelperApp(nullptr, name, libraries, 1, 0, u"helper", nullptr, &status);
    };
    EXPECT_FALSE(start(u"nothing"));
    EXPECT_EQ(status, helper_no_runtime);
    COB_THIS* const first = start(u"hosted");
    ASSERT_TRUE(first);
    EXPECT_EQ(status, helper_started);
    const auto comes = [](std::function<bool()> condition) {
        for (int tries = 0; tries < 6000 && !condition(); ++tries) Sleep(10);
        return condition();
    };
    EXPECT_TRUE(comes([&] { return start(u"hosted") == first; })) << "its window comes to the front";
    FN_TerminateHelperApps();
    OB_IPROCESS* manager;
    ASSERT_EQ(ob_get_process_mgr(&manager), status::ok);
    EXPECT_EQ(manager->shutdown(), status::ok) << "none is left behind";
}

TEST(Hosts, GetATraceOfAProgram) {
    struct {
        std::u16string_view line;
        bool is_traced;
    } const cases[] = {
        {u"list /debug=3 more", true},
        {u"-OVDEBUG", true},
        {u"/debug=", true},
        {u"/OVD", false},
        {u"/DEBX1", false},
        {u"", false},
        {u"/debug=1 /debug=2", true},
    };
    const temporary_folder folder;
    const std::filesystem::path file = folder.path() / "bank.dbg";
    for (const auto& [line, is_traced] : cases) {
        shr_trace_context* const trace = trace_of_program(line, (folder.path() / "bank.ovl").u16string());
        EXPECT_EQ(trace != nullptr, is_traced);
        EXPECT_EQ(std::filesystem::exists(file), is_traced);
        if (!trace) continue;
        shr_trace_context_destroy(trace);
        std::filesystem::remove(file);
    }
    shr_trace_context* const both = trace_of_program(u"/debug=1 /debug=2", (folder.path() / "b").u16string());
    EXPECT_TRUE(shr_trace_category_on(both, 12));
    shr_trace_context_destroy(both);
}

// Extensions where a script alone is not enough: with sessions, threads, windows and crashes.
#include <dlfcn.h>

#include <atomic>
#include <thread>

#include "../../runtime/objmgr/objects/spareobjects.h"
#include "app/app.h"
#include "engine/engine.h"
#include "extension/visualextensions.h"
#include "objmgr/objects.h"
#include "otherlocale.h"
#include "ovx.h"
#include "script.h"
#include "win/module.h"
#include "win/utf8.h"

namespace {

// Keeps the library loaded, so that the test can read its counters.
class kept_library {
  public:
    kept_library() : library_(dlopen(path().c_str(), RTLD_NOW)) {}
    ~kept_library() { dlclose(library_); }
    kept_library(const kept_library&) = delete;

    std::pair<int, int> told() const {
        const auto& events = datum<std::atomic<std::int32_t>[3]>("told_events");
        return {events[ov_session_begins], events[ov_session_ends]};
    }
    template <typename T>
    const T& datum(const char* name) const {
        return *static_cast<T*>(dlsym(library_, name));
    }
    static bool is_loaded() {
        void* library = dlopen(path().c_str(), RTLD_NOW | RTLD_NOLOAD);
        return library && dlclose(library) == 0;
    }

  private:
    static std::string path() { return win::to_utf8(win::runtime_folder()) + "/extensiontest.so"; }
    void* library_;
};

class Extensions : public testing::Test {
  protected:
    script_program program{"extensions/hosted"};
};

TEST_F(Extensions, LibrariesKnowTheirSessions) {
    {
        kept_library library;
        {
            script_run first(program), second(program);
            EXPECT_EQ(second.call("use_extension"), "string 12");
            rt_set_current_this(first.session());
            EXPECT_EQ(first.call("use_extension"), "string 12");
            EXPECT_EQ(first.call("use_extension"), "string 12");
            EXPECT_EQ(library.told(), std::pair(2, 0));
        }
        EXPECT_EQ(library.told(), std::pair(2, 2));
    }
    EXPECT_FALSE(kept_library::is_loaded());
}

TEST_F(Extensions, CrashesInEveryFunctionAreErrors) {
    const std::pair<const char*, std::string> failures[] = {
        {"OVX_GetVersion", "100 extensiontest.dll worker create"},
        {"OVX_Notify", "100 extensiontest.dll  "},
        {"OVX_CreateNonVisualObject", "102 extensiontest.dll worker create"},
        {"OVX_InvokeGlobalFunction", "99 extensiontest.dll triple triple"},
        {"Destroy", "103 extensiontest.dll worker destroy"},
        {"OVX_Notify at the end", "12"},
    };
    for (const auto& [function, told] : failures) {
        SCOPED_TRACE(function);
        setenv("EXTENSION_FAILS_IN", function, 1);
        script_run run(program);
        EXPECT_EQ(run.call("use_extension"), "string " + told);
        if (function != std::string("OVX_Notify at the end")) unsetenv("EXTENSION_FAILS_IN");
        EXPECT_EQ(run.call("use_extension"), "string 12");
    }
    unsetenv("EXTENSION_FAILS_IN");
}

TEST_F(Extensions, LeaveNothingBehind) {
    script_run run(program);
    auto objects = [&] {
        objmgr::free_spares(run.session());
        std::uint32_t count = 0;
        for (std::uint32_t id = 0; id < run.session()->group_table_size; ++id)
            count += run.session()->group_table[id].live_instances;
        return count;
    };
    run.call("use_extension");
    const std::uint32_t before = objects();
    EXPECT_EQ(run.call("work_a_lot"), "long 100000");
    EXPECT_EQ(objects(), before);
}

TEST_F(Extensions, GetWhatBelongsToTheirWindows) {
    kept_library library;
    script_run run(program);
    COB_THIS* session = run.session();
    EXPECT_EQ(run.call("turn_panel"), "long 3");
    OB_OBJECT* panel =
        ob_get_inst_field(session, run.object(), ob_get_first_user_field(session, run.object()));
    void* extension = extension::visual_part_of(panel);
    ASSERT_TRUE(extension);
    EXPECT_FALSE(extension::visual_part_of(run.object()));
    EXPECT_EQ(extension::window_class_of(extension), u"dial");
    auto create = [&](const char16_t* text) {
        return reinterpret_cast<std::uintptr_t>(ObHvppCreateControl(
            extension, 100, text, 200, 1, 2, 3, 4, nullptr, reinterpret_cast<HMODULE>(1000)));
    };
    EXPECT_EQ(create(u"dial"), 1000u + 100 + 200 + 1 * 2 + 2 * 3 + 3 * 4 + 4 * 5);
    EXPECT_EQ(create(u"!"), 0u);
    EXPECT_EQ(ObHvppGetEventID(extension, reinterpret_cast<HWND>(1), 20, 300, 4000), 4321);
    EXPECT_EQ(ObHvppGetEventID(extension, nullptr, 0, 0, 0), -1);

    const OB_RUNTIME_CLASS& its_class = *panel->runtime_class;
    auto draw = [&](void* context) {
        DrawHvppObject(session, context, 1, 2, 3, 4, its_class.group->id, its_class.class_id, 5, 6, 7, 8, 0,
                       9);
    };
    draw(&session);
    draw(nullptr);
    EXPECT_EQ(library.datum<char16_t[16]>("drawn_class"), std::u16string_view(u"panel"));
    const OVXDrawRecord expected{{1, 2, 3, 4}, {5, 6}, {1, 0}, {9, 7}};
    EXPECT_EQ(std::memcmp(&library.datum<OVXDrawRecord>("drawn_record"), &expected, sizeof expected), 0);
    run.call("destroy_panel");
}

TEST_F(Extensions, SecuredSessionsHaveNone) {
    script_run run(program);
    run.session()->service_flags = 1;
    EXPECT_TRUE(run.call("use_extension").starts_with("error 70 "));
}

TEST(ExtensionThreads, SessionsShareALibrary) {
    kept_library library;
    script_program program("extensions/hosted");
    {
        script_run parent(program);
        std::vector<std::jthread> threads;
        for (int i = 0; i < 4; ++i)
            threads.emplace_back([&] {
                COB_THIS* session;
                ASSERT_EQ(FN_RuntimeCreateForThread(parent.session(), &session), status::ok);
                OB_OBJECT* object = nullptr;
                value_record result{};
                rt_create_obinst(session, u"hosted", &object);
                EXPECT_EQ(object->invokeDynamic(nullptr, 0, u"use_extension", 0, nullptr, &result),
                          status::ok);
                EXPECT_EQ(std::u16string(result.pointer<char16_t>()), u"12");
                ot_free_out_node(session, &result);
                shr_heap* heap = session->heap;
                FN_RuntimeDestroy(session);
                shr_heap_destroy(heap);
            });
    }
    EXPECT_EQ(library.told(), std::pair(4, 4));
}

TEST(ExtensionTexts, AreInCodePage932) {
    if (!other_locale()) return start_again("ja_JP.CP932");
    script_program("extensions/codepage932").run();
}

}  // namespace

// Extensions, where somebody outside the script has a say.
#include <dlfcn.h>

#include <atomic>
#include <thread>

#include "app.h"
#include "engine.h"
#include "objects.h"
#include "ovx.h"
#include "script.h"
#include "shr/ansi.h"
#include "win/module.h"
#include "win/utf8.h"

namespace {

// Keeps the library in memory, so that what it counts can be read.
class kept_library {
  public:
    kept_library() : library_(dlopen(path().c_str(), RTLD_NOW)) {}
    ~kept_library() { dlclose(library_); }
    kept_library(const kept_library&) = delete;

    std::pair<int, int> told() const {
        auto* events = static_cast<std::atomic<std::int32_t>*>(dlsym(library_, "told_events"));
        return {events[ov_session_begins], events[ov_session_ends]};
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

// A process has one code page, so the test starts itself again.
TEST(ExtensionTexts, AreInCodePage932) {
    if (shr::ansi_name() == std::string_view("CP932"))
        return script_program("extensions/codepage932").run();
    const std::string again = "env -u GTEST_TOTAL_SHARDS -u GTEST_SHARD_INDEX LC_ALL=ja_JP.CP932 " +
                              std::filesystem::read_symlink("/proc/self/exe").string() +
                              " --gtest_brief=1 --gtest_filter=*AreInCodePage932";
    ASSERT_STRNE(std::getenv("LC_ALL"), "ja_JP.CP932");
    EXPECT_EQ(std::system(again.c_str()), 0);
}

}  // namespace

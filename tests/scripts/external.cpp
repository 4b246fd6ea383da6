// Functions of native libraries, where the host or its settings decide.
#include <dlfcn.h>

#include <thread>

#include "app/app.h"
#include "engine/engine.h"
#include "engine/runstate.h"
#include "objmgr/dispatch.h"
#include "objmgr/objects.h"
#include "script.h"
#include "values/assign.h"
#include "win/module.h"
#include "win/utf8.h"

namespace {

class External : public testing::Test {
  protected:
    static bool is_library_loaded() {
        std::string path = win::to_utf8(win::runtime_folder()) + "/nativetest.so";
        void* module = dlopen(path.c_str(), RTLD_NOW | RTLD_NOLOAD);
        return module && dlclose(module) == 0;
    }

    script_program program{"native/hosted.sru"};
};

void end_child(COB_THIS* child) {
    shr_heap* heap = child->heap;
    FN_RuntimeDestroy(child);
    shr_heap_destroy(heap);
}

std::vector<int> reported;

void run_posted_calls(COB_THIS* session) {
    ob_host_error_hook former = session->run->host_error_hook;
    session->run->host_error_hook = [](const rt_error_record* error, std::uint32_t*, std::uint32_t* action) {
        reported.push_back(error->number);
        *action = 1;
    };
    for (std::uint32_t more = 1; more;) (void)ob_execute_single_message(session, 1, 0, &more);
    session->run->host_error_hook = former;
}

TEST_F(External, NoPathLeadsOutOfASecuredSession) {
    for (which_loop loop : {which_loop::translated, which_loop::exact}) {
        script_run run(program, loop);
        reported.clear();
        // Before the session is secured, the function is found and called, and another call is posted.
        EXPECT_EQ(run.call("directly"), "long 1");
        run.call("posted");
        run.session()->service_flags = 1;
        EXPECT_TRUE(run.call("directly").starts_with("error 70 "));
        EXPECT_TRUE(run.call("by_name").starts_with("error 70 "));
        EXPECT_TRUE(run.call("count_calls").starts_with("error 70 "));
        run.call("posted_by_name");
        run_posted_calls(run.session());
        EXPECT_EQ(reported, (std::vector{70, 70}));

        COB_THIS* child;
        ASSERT_EQ(FN_RuntimeCreateForThread(run.session(), &child), status::ok);
        EXPECT_EQ(child->service_flags, 1u);
        end_child(child);

        run.session()->service_flags = 0;
        run.call("posted");
        run_posted_calls(run.session());
        EXPECT_EQ(run.call("by_name"), "long 3");
    }
}

TEST_F(External, ALibraryStaysAsLongAsAGroupKnowsItsAddresses) {
    {
        script_run staying(program);
        EXPECT_EQ(script_run(program).call("directly"), "long 1");
        rt_set_current_this(staying.session());
        EXPECT_EQ(staying.call("directly"), "long 2");
    }
    EXPECT_FALSE(is_library_loaded());
}

TEST_F(External, BadBytesAreReplacedOnDemand) {
    script_run run(program);
    setenv("OV_REPLACE_ERRCHAR", "True", 1);
    EXPECT_EQ(run.call("with_bad_bytes"), "string a??z");
    unsetenv("OV_REPLACE_ERRCHAR");
    EXPECT_EQ(run.call("with_bad_bytes"), "string ");
}

// Settings are read only once in a process, so this test starts another one.
TEST(ExternalSettings, PackWhatIsNotDeclaredOtherwise) {
    auto packings = [] { return script_run(script_program("native/hosted.sru")).call("packings"); };
    auto packings_with_setting = [&] {
        temporary_folder folder;
        write_file(folder.path() / "settings.ini", "[ov]\nUseZp1=1\n");
        setenv("ORVANT_SETTINGS", (folder.path() / "settings.ini").c_str(), 1);
        return packings();
    };
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(std::_Exit(packings_with_setting() != "long 70"), testing::ExitedWithCode(0), "");
    EXPECT_EQ(packings(), "long 0");
}

TEST_F(External, WhoShowsAFieldSeesItsNewText) {
    static std::u16string seen;
    script_run run(program);
    COB_THIS* session = run.session();
    value_record arguments[2] = {{}, {0, value_word::heap, type_string}};
    arguments[1].set_pointer(ob_dup_string(session, u"€1"));
    ob_instance_fldupdate_refpkt(session, &arguments[0], run.object(),
                                 ob_get_no_fields(session, run.object()) - 1)
        ->update_callback = [](COB_THIS* in, OB_OBJECT* object, std::uint32_t field, std::uint32_t) {
        seen = static_cast<char16_t*>(ob_get_ptr_field(in, object, field));
        return 1u;
    };
    EXPECT_EQ(run.object()->invokeDynamic(nullptr, 0, u"copy_text", 2, arguments, nullptr), status::ok);
    rtReferenceArgFree(session, &arguments[0]);
    EXPECT_EQ(seen, u"€1");
}

// Native code gets the bytes of a blob with a fixed length within its structure.
TEST_F(External, BlobsOfFixedLengthLieWithinTheirStructure) {
    script_run run(program);
    run.call("seal_letter");
    OB_OBJECT* letter =
        ob_get_inst_field(run.session(), run.object(), ob_get_no_fields(run.session(), run.object()) - 2);
    letter->fields[1].flags |= 1 << 1;
    EXPECT_EQ(run.call("rewritten_seal"), "blob xbc");
    EXPECT_EQ(run.call("rewritten_last"), "byte 65");
}

TEST(ExternalThreads, SessionsBindOneFunctionAtOnce) {
    script_program program("native/hosted.sru");
    script_run parent(program);
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] {
            COB_THIS* session;
            OB_OBJECT* object;
            ASSERT_EQ(FN_RuntimeCreateForThread(parent.session(), &session), status::ok);
            ASSERT_TRUE(rt_create_obinst(session, u"hosted", &object));
            value_record result{1, 0, 0};
            EXPECT_EQ(object->invokeDynamic(nullptr, 0, u"packings", 0, nullptr, &result), status::ok);
            EXPECT_EQ(result.type, type_long);
            end_child(session);
        });
}

}  // namespace

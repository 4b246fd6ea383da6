// Programs as folders of source files.
#include <filesystem>
#include <fstream>
#include <thread>

#include "app.h"
#include "entryprogram.h"

namespace {

namespace fs = std::filesystem;

class Folders : public testing::Test {
  protected:
    Folders() { fs::create_directories(folder); }
    ~Folders() {
        fs::remove_all(folder);
        fs::remove(library);
    }
    void put(const char* name, const std::string& text) { std::ofstream(folder / name) << text; }

    std::string compile() {
        test_session session;
        compiler_context* context = ob_open_compiler(session);
        std::string text =
            ob_compile_program(session, folder.u16string().c_str(), library.u16string().c_str()) ? ""
                                                                                                 : "failed ";
        for (const compiler_message* each = context->messages; each; each = each->next)
            text += value_texts::narrow(each->entry) + ":" + std::to_string(each->line) + " " +
                    value_texts::narrow(each->text) + "\n";
        ob_close_compiler(session);
        return text;
    }

    std::string call(const std::u16string& class_name, const char* function) {
        test_session session;
        std::u16string name = library.u16string();
        const char16_t* names[] = {name.c_str()};
        ob_set_liblist(session, names, 1, 0);
        session->run_mode = mode_run;
        session->runtime_flag = 1;
        std::uint16_t group_id;
        OB_OBJECT* object =
            ob_create_obinst(session, ob_global_reference(session, class_name.c_str(), &group_id));
        if (!object) return "no object";
        ob_insert_instance_ref(session, object, &object);
        std::string result = call_function(session, object, function);
        ob_clear_instance_ref(session, &object);
        return result;
    }

    fs::path folder = fs::temp_directory_path() / ("folder" + std::to_string(getpid()));
    fs::path library = folder.string() + ".ovl";
};

TEST_F(Folders, AreCompiledWhenSomethingChanged) {
    put("a_heir.sru", "global type a_heir from m_middle\nend type\n");
    put("m_middle.sru",
        "global type m_middle from z_base\nend type\npublic function long f ()\nreturn g() + f_two()\nend "
        "function\n");
    put("z_base.sru",
        "global type z_base from nonvisualobject\na_heir heir\nend type\npublic function long g ()\nreturn "
        "40\nend function\n");
    put("f_two.srf", "global function long f_two ()\nreturn 2\nend function\n");
    EXPECT_EQ(compile(), "");
    EXPECT_EQ(call(u"a_heir", "f"), "long 42");
    auto made = fs::last_write_time(library);
    EXPECT_EQ(compile(), "");
    EXPECT_EQ(fs::last_write_time(library), made);
    put("f_two.srf", "global function long f_two ()\nreturn 3\nend function\n");
    EXPECT_EQ(compile(), "");
    EXPECT_EQ(call(u"a_heir", "f"), "long 43");
    put("f_two.srf", "global function long f_two ()\nreturn three\nend function\n");
    EXPECT_EQ(compile(), "failed f_two.srf:2 There is nothing called three\n");
    EXPECT_EQ(call(u"a_heir", "f"), "long 43");
}

TEST_F(Folders, RunOnAnotherThreadWithVariablesOfTheirOwn) {
    put("counter.sra",
        "global type counter from application\nend type\nglobal long count = 5\n"
        "public function long next ()\ncount++\nreturn count\nend function\n");
    EXPECT_EQ(compile(), "");
    std::u16string name = library.u16string();
    const char16_t* names[] = {name.c_str()};
    shr_heap* heap = shr_heap_create(0);
    std::uint32_t status;
    EXPECT_FALSE(FN_RuntimeCreate(nullptr, u"missing", names, 1, heap, 0, nullptr, &status));
    EXPECT_EQ(status, 0u);
    COB_THIS* session = FN_RuntimeCreate(nullptr, u"counter", names, 1, heap, 0, nullptr, &status);
    ASSERT_TRUE(session);
    EXPECT_EQ(call_function(session, session->appl_object, "next"), "long 6");
    COB_THIS* other = nullptr;
    ASSERT_EQ(FN_RuntimeCreateForThread(session, &other), status::ok);
    std::thread([&] {
        for (int i = 6; i < 9; ++i)
            EXPECT_EQ(call_function(other, other->appl_object, "next"), "long " + std::to_string(i));
    }).join();
    EXPECT_EQ(call_function(session, session->appl_object, "next"), "long 7");
    shr_heap* other_heap = other->heap;
    FN_RuntimeDestroy(other);
    shr_heap_destroy(other_heap);
    FN_RuntimeDestroy(session);
    shr_heap_destroy(heap);
}

}  // namespace

// Programs as folders of source files.
#include <sys/fsuid.h>

#include <ctime>
#include <filesystem>
#include <fstream>
#include <thread>

#include "app/app.h"
#include "entryprogram.h"
#include "folders.h"
#include "objmgr/libraryfiles.h"
#include "shr/library.h"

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
    // A file that is restored from a backup gets an older time.
    put("f_two.srf", "global function long f_two ()\nreturn 4\nend function\n");
    fs::last_write_time(folder / "f_two.srf", made - std::chrono::hours(1));
    EXPECT_EQ(compile(), "");
    EXPECT_EQ(call(u"a_heir", "f"), "long 44");
    std::ofstream{library};
    EXPECT_EQ(compile(), "");
    EXPECT_EQ(call(u"a_heir", "f"), "long 44");
    fs::remove(library);
    fs::create_directory(library);
    EXPECT_EQ(compile(), "failed :0 Can't write " + library.string() + ": Access is denied.\n");
}

TEST_F(Folders, GiveWindowsWhatTheirControlsBeginWith) {
    const auto stored = [this] {
        const libraries::open_library made = libraries::open(library.u16string().c_str(), SHR_LIB_READ);
        return libraries::bytes_of(made.get(), u"form.bin").value_or("none");
    };
    put("form.srw", "global type form from window\nend type\n");
    put("other.bin", "beside nothing");
    for (const std::string& content : {std::string("one\0two", 7), std::string("three")}) {
        put("form.bin", content);
        EXPECT_EQ(compile(), "");
        EXPECT_EQ(stored(), content);
    }
    fs::remove(folder / "form.bin");
    EXPECT_EQ(compile(), "");
    EXPECT_EQ(stored(), "none");
}

// The user can't replace the library of somebody else. It is still good while only times have changed.
TEST_F(Folders, SayThatTheirChangesCantBeStored) {
    if (geteuid()) GTEST_SKIP() << "only root can be another user";
    const std::string form = "global type form from window\nend type\n";
    put("form.srw", form);
    put("form.bin", "one");
    put("rows.zur", "long a\n");
    EXPECT_EQ(compile(), "");
    const auto put_by_other = [this](const char* name, const std::string& text) {
        put(name, text);
        setfsuid(65534);
        const std::string told = compile();
        setfsuid(0);
        return told;
    };
    setfsuid(65534);
    const bool can_read = std::ifstream(source_folder("/README.md")).good();
    setfsuid(0);
    if (!can_read) GTEST_SKIP() << "another user can't read this work tree";
    const std::string refused = "failed :0 Can't write " + library.string() + ": Access is denied.\n";
    EXPECT_EQ(put_by_other("form.srw", form), "");
    EXPECT_EQ(put_by_other("form.bin", "two"), refused);
    EXPECT_EQ(compile(), "");
    EXPECT_EQ(put_by_other("rows.zur", "long b\n"), refused);
}

// Each class descends from the next one, so that the ancestors come last by name.
TEST_F(Folders, TakeTimeForTheirEntriesAlone) {
    const auto seconds_for = [this](int levels) {
        for (int i = 0; i < levels; ++i) {
            const std::string name = "n_" + std::to_string(1000 + i),
                              ancestor = i + 1 < levels ? "n_" + std::to_string(1001 + i) : "nonvisualobject";
            put((name + ".sru").c_str(), "global type " + name + " from " + ancestor + "\nend type\n");
        }
        const std::clock_t start = std::clock();
        EXPECT_EQ(compile(), "");
        return static_cast<double>(std::clock() - start);
    };
    const double few = seconds_for(50);
    EXPECT_LT(seconds_for(200), 20 * few);  // four times as many entries
}

// The library gets an entry that no file makes. It is gone as soon as the library is made anew.
TEST_F(Folders, KeepWhatNoChangeConcerns) {
    auto base = [](const std::string& members, const std::string& head, const std::string& result) {
        return "global type base from nonvisualobject\n" + members + "\nend type\n" + head + "\nreturn " +
               result + "\nend function\n";
    };
    auto mark = [&](shr_lib_mode mode) {
        shr_lib* open = shr_lib_open(nullptr, library.u16string().c_str(), mode);
        bool is_there = shr_lib_entry_open(open, u"mark", mode, nullptr) == SHR_LIB_OK;
        shr_lib_entry_close(open);
        shr_lib_close(open);
        return is_there;
    };
    const std::string head = "public function long g (long a,\nlong b)";
    put("heir.sru",
        "global type heir from base\nend type\npublic function long f ()\nreturn g(1, 2) + more\nend "
        "function\n");
    const struct {
        std::string source, result;
        bool keeps;
    } changes[] = {
        {base("constant long more = 10", head, "a"), "long 11", false},
        {base("\n// Ten.\nconstant long  more = 10", head, "Len('text') + b"), "long 16", true},
        {base("constant long more = 20", head, "Len('text') + b"), "long 26", false},
        {base("constant long more = 20", "public function long g (long a,\ndouble b)", "b"), "long 22",
         false},
    };
    for (const auto& each : changes) {
        put("base.sru", each.source);
        EXPECT_EQ(compile(), "");
        EXPECT_EQ(call(u"heir", "f"), each.result);
        EXPECT_EQ(mark(SHR_LIB_READ), each.keeps) << each.source;
        mark(SHR_LIB_READ_WRITE);
        fs::last_write_time(library, fs::last_write_time(folder / "base.sru"));
    }
    fs::remove(folder / "base.sru");
    EXPECT_EQ(compile(), "failed heir.sru:1 The ancestor base is no known type\n");
}

TEST_F(Folders, TellWhatIsWrongBetweenEntries) {
    const struct {
        std::vector<std::pair<const char*, const char*>> files;
        const char* told;
    } cases[] = {
        {{{"hen.sru", "global type hen from egg\nend type\n"},
          {"egg.sru", "global type egg from hen\nend type\n"}},
         "egg.sru:1 The ancestor hen has mistakes itself, or descends from egg in turn\n"
         "hen.sru:1 The ancestor egg has mistakes itself, or descends from hen in turn\n"},
        {{{"box.srs", "global type box from structure\nbox spare[]\nlid top\nend type\n"},
          {"lid.srs", "global type lid from structure\nbox small[2]\nend type\n"}},
         "box.srs:3 With top a box would contain itself without end; an array that grows may do so\n"
         "lid.srs:2 With small a lid would contain itself without end; an array that grows may do so\n"},
        {{{"base.sru", "global type base from nonvisualobject\nlnog count\nend type\n"},
          {"user.srf", "global function long user (base it)\nreturn it.count\nend function\n"}},
         "base.sru:2 There is no type lnog\n"},
        {{{"message.sru", "global type message from nonvisualobject\nend type\n"}},
         "message.sru:1 message is a type of the system already\n"},
        {{{"shop.sra", "global type shop from application\nend type\n"},
          {"shop.sru", "global type shop from nonvisualobject\nend type\n"},
          {"shop.srf", "global subroutine shop ()\nend subroutine\n"}},
         ":0 shop.sru has the name of another entry, which would hide it\n"},
        {{{"pace.sru", "global type pace from enumeration\nslow, fast\nend type\n"},
          {"pace.srf", "global subroutine pace ()\nend subroutine\n"}},
         "pace.sru:1 pace is declared already\n"},
        {{{"base.sru",
           "global type base from nonvisualobject\nend type\n"
           "type part from nonvisualobject within base\nend type\n"},
          {"heir.sru",
           "global type heir from base\nend type\n"
           "type lost from nonvisualobject within part\nend type\n"}},
         "heir.sru:3 part is no type of this entry\n"},
        {{{"base.sru",
           "shared long least\nglobal type base from nonvisualobject\ntransaction db\n"
           "declare rows cursor for\nselect id from people where id >= :least using db;\nend type\n"},
          {"heir.sru",
           "global type heir from base\nend type\nsubroutine f ()\nopen rows;\nend subroutine\n"}},
         "heir.sru:4 base.rows is not accessible from here\n"},
        {{{"my prog.sru", "global type my_prog from nonvisualobject\nend type\n"}},
         "my prog.sru:1 No type can be called my prog, with a blank or another sign: the file needs another "
         "name\n"},
        {{{"heir.sru", "global type heir from base\nend type\n"},
          {"heir.bak", "global type heir from base\nend type\n"},
          {"base.txt", "global type base from nonvisualobject\nend type\n"}},
         "heir.sru:1 The ancestor base is no known type\n"
         ":0 base.txt is left out: the name of an entry ends with .sra, .sru, .srf, .srs, .srw, .srm, .srp "
         "or .zur\n"},
    };
    for (const auto& each : cases) {
        for (const auto& [name, text] : each.files) put(name, text);
        EXPECT_EQ(compile(), std::string("failed ") + each.told);
        for (const auto& [name, text] : each.files) fs::remove(folder / name);
    }
}

// This file can't be read from its beginning, whatever its permissions say.
TEST_F(Folders, TellWhatCantBeRead) {
    fs::create_symlink("/proc/self/mem", folder / "broken.sru");
    EXPECT_EQ(compile(),
              "failed :0 " + (folder / "broken.sru").string() + " can't be opened, read or written\n");
}

TEST_F(Folders, TellWhatIsTooLarge) {
    std::string fields;
    for (int i = 0; i < 4000; ++i) fields += "long field" + std::to_string(i) + "\n";
    put("wide.sru", "global type wide from nonvisualobject\n" + fields + "end type\n");
    EXPECT_EQ(compile(), "failed :0 wide.sru has too many fields, functions or variables to be stored\n");
    std::string parts;
    for (int i = 0; i < 1500; ++i)
        parts += "type part" + std::to_string(i) + " from statictext within wide\nend type\n";
    put("wide.sru", "global type wide from userobject\nend type\n" + parts);
    EXPECT_EQ(compile(), "failed wide.sru:1 wide has too many parts; let some of them hold the others\n");
}

TEST_F(Folders, HaveApplicationsWithAncestorsOfTheirOwn) {
    put("shop.sra", "global type shop from store\nend type\n");
    put("store.sru", "global type store from common\nend type\n");
    put("common.sru", "global type common from application\nend type\n");
    EXPECT_EQ(compile(), "");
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

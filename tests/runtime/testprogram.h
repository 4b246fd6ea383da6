// Compiled libraries for tests: one with a few system classes, others with objects that descend from them.
#pragma once

#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "objmgr/openentry.h"
#include "testlibrary.h"
#include "testsession.h"

// Ids of the classes that put_system_classes() declares, in the same order. They are passed as
// ancestors without a lookup, so a change of that order must be made here too.
inline constexpr ob_class_id class_object = 0x4000, class_window = 0x4001, class_function = 0x4002;

class program_writer {
  public:
    // An object whose main class descends from a system class. It has a shared variable "count" with a value.
    ob_group* make(const char16_t* entry, ob_class_id ancestor, std::uint32_t count = 7) {
        // Group and main class both get the name part of the entry.
        std::u16string name(objmgr::name_part(entry));
        ob_group* group = ob_create_group_structure(session_, name.c_str());
        group->system_type = 16522;
        declare(group, name.c_str(), 2, ancestor);
        std::uint32_t error = 0;
        // The first shared variable of a new group gets index 0, and count_of() relies on that.
        // Declare further ones after it.
        ob_index index = ob_var_declare(session_, &group->shared_variables, u"count", value_word::inline32, 0,
                                        type_long, &error);
        // Sets the value in the group's own table, before the group is written, so that it is
        // stored along with the group.
        group->shared_variables.entry(index)->value.bits = count;
        return group;
    }
    // Declares the class and then a global symbol of the same name that carries the new class id
    // and the ancestor.
    ob_class_id declare(ob_group* group, const char16_t* name, std::uint16_t kind_bits,
                        ob_class_id ancestor) {
        std::uint32_t error = 0;
        ob_class_id made =
            ob_type_declare_class(session_, group, {name, kind_bits, kind_class, ancestor}, &error);
        ob_add_glbsym_class(session_, group, name, 1, 0, no_index, made, ancestor);
        return made;
    }
    // Uses up the group: store() deletes the structure after writing it, so the caller must not
    // touch it again.
    void write(ob_group* group, const char16_t* library, const char16_t* entry) {
        ASSERT_EQ(ob_open_lib_for_write(session_, library), 0u);
        store(group, entry);
        ob_close_lib(session_);
    }
    // Stores many objects in one transaction.
    void put(const test_library& library, const std::vector<std::u16string>& entries) {
        // The library is opened once for all entries, and each store() opens and closes its own
        // entry between begin and commit. Every object descends from class_window and has the
        // default count of 7.
        ASSERT_EQ(ob_open_lib_for_write(session_, library.path()), 0u);
        ASSERT_EQ(shr_lib_begin(session_->entry->library), 0);
        for (const std::u16string& entry : entries) store(make(entry.c_str(), class_window), entry.c_str());
        ASSERT_EQ(shr_lib_commit(session_->entry->library), 0);
        ob_close_lib(session_);
    }
    void put(const test_library& library, const char16_t* entry, std::uint32_t count = 7) {
        write(make(entry, class_window, count), library.path(), entry);
    }
    void put_system_classes(const test_library& library) {
        // The first class has no ancestor and the two others descend from it. The kind bits are 1
        // here, whereas make() declares its main classes with 2.
        ob_group* group = ob_create_group_structure(session_, u"_typedef");
        declare(group, u"object", 1, no_class);
        declare(group, u"window", 1, class_object);
        declare(group, u"function", 1, class_object);
        write(group, library.path(), typedef_entry_name);
    }
    COB_THIS* session() { return session_; }

  private:
    // The entry must be open before the group is written and closed before the next one is opened.
    // Deleting the group comes last, since writing reads it.
    void store(ob_group* group, const char16_t* entry) {
        ASSERT_EQ(ob_open_entry_for_write(session_, entry, nullptr), 0u);
        EXPECT_EQ(ob_group_write(session_, group), 0u);
        EXPECT_EQ(ob_close_entry(session_), 0u);
        ob_del_group_structure(session_, group);
    }

    // The writer's own session. Loading takes a session as a parameter, so a test can read in one
    // session what another has written.
    test_session session_;
};

// Has a library of system classes and two empty libraries, which tests fill by the writer.
class ProgramTest : public testing::Test {
  protected:
    // Runs after all members are made, so the library files already exist here.
    ProgramTest() { writer.put_system_classes(system); }

    static void set_libraries(COB_THIS* session, std::vector<const test_library*> libraries) {
        // Holds pointers into the libraries' own paths, which are valid for the call because the
        // libraries belong to the caller.
        std::vector<const char16_t*> names;
        for (const test_library* library : libraries) names.push_back(library->path());
        EXPECT_EQ(ob_set_liblist(session, names.data(), static_cast<std::uint32_t>(names.size()), 0), 1);
    }
    static ob_group* load(COB_THIS* session, const test_library& library, const char16_t* entry) {
        return ob_load_group_by_lib_entry(session, library.path(), entry, lock_none, 0);
    }

    // Members are destroyed in reverse order, so the libraries go before the session that wrote to
    // them.
    program_writer writer;
    test_library system{"system"}, first{"first"}, second{"second"};
};

// Reads the variables that the session keeps for this group, found by the group's id, and not the
// table in the group itself that make() fills. Entry 0 is the variable "count". The result is a
// reference, so a test can also change the value.
inline std::uint64_t& count_of(COB_THIS* session, const ob_group* group) {
    return session->group_table[group->id].shared_variables->entry(0)->value.bits;
}

// Classes for tests, declared in a few lines of text (runtime/classes/README.md describes their form).
//
//     class_program program;                              // with the system classes below, in a library
//     ob_group* base = program.add(u"w_base.win",
//                                  "class w_base < window\n"
//                                  "  field count long = 5\n"
//                                  "class w_base`cb_ok < commandbutton\n");    // nested in w_base
//     ob_group* derived = program.add(u"w_derived.win", "class w_derived < w_base\n");
//
// A group is stored in the library at once, so that later groups find its classes; `store` does it again
// after a change. Fields are numbered in their order. A function without a native body gets an empty script,
// and so does an event, unless a system class declares it.
#pragma once

#include <ctime>
#include <string>
#include <vector>

#include "../../runtime/classes/declare.h"
#include "objmgr/classes.h"
#include "objmgr/fields.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "objmgr/prototypes.h"
#include "objmgr/variables.h"
#include "testlibrary.h"
#include "testsession.h"

inline constexpr char system_class_text[] =
    "token 20 ovm_constructor()\n"
    "token 21 ovm_clicked(int flags, int x)\n"
    "enum alignment 16385\n"
    "  item 0 left\n"
    "  item 1 center\n"
    "  item 2 right\n"
    "class kernobject 16508\n"
    "  event create() void\n"
    "  event destroy() void\n"
    "class structure 16510 < kernobject auto\n"
    "class nonvisualobject 16511 < kernobject\n"
    "class graphicobject 16512 < kernobject\n"
    "  field handle ulong\n"
    "  field visible boolean\n"
    "class window 16522 < graphicobject\n"
    "  field title string\n"
    "  event clicked ovm_clicked\n"
    "class commandbutton 16557 < graphicobject\n"
    "  field align alignment\n"
    "  event clicked ovm_clicked\n"
    "class systemfunctions 16597 < kernobject\n"
    "  function abs -(long) long\n";

// Declares the classes of a text in one group.
class class_builder {
  public:
    class_builder(COB_THIS* session, ob_group* group, const char* text)
        : all_(read(text)), declaration_(session, group, all_) {}

    void declare() {
        declaration_.declare();
        EXPECT_EQ(all_.mistakes, std::vector<std::string>());
    }
    void declare_system_classes() {
        auto numbered = classes::number_classes(all_);
        declaration_.declare_system_types(numbered);
        EXPECT_EQ(all_.mistakes, std::vector<std::string>());
    }

  private:
    static classes::declarations read(const char* text) {
        classes::declarations all;
        classes::read(all, "test", text);
        classes::insert_groups(all);
        return all;
    }

    classes::declarations all_;
    classes::group_declaration declaration_;
};

// A session at design time, with a library of system classes and one for groups.
class class_program {
  public:
    explicit class_program(const char* system_classes = system_class_text) {
        set_libraries(session_);
        EXPECT_TRUE(ob_open_typedef_group(session_, system.path(), typedef_entry_name, 1));
        ob_group* group = session_->system_typedef_group;
        class_builder(session_, group, system_classes).declare_system_classes();
        EXPECT_TRUE(classes::store(session_, group, system.path(), typedef_entry_name));
        ob_close_typedef_group(session_);
    }

    COB_THIS* session() const { return session_; }
    bool session_error(std::uint32_t message) { return session_.raised(message); }
    void set_libraries(COB_THIS* session) const {
        const char16_t* names[] = {library.path()};
        EXPECT_EQ(ob_set_liblist(session, names, 1, 0), 1);
    }

    ob_group* add(const char16_t* entry, const char* text) {
        ob_group* group = ob_load_group_by_lib_entry(session(), library.path(), entry, lock_none, 1);
        EXPECT_TRUE(group);
        class_builder(session(), group, text).declare();
        store(group);
        return group;
    }
    void store(ob_group* group) {
        group->built = static_cast<std::uint64_t>(std::time(nullptr));
        EXPECT_TRUE(classes::store(session(), group, library.path(), group->entry_name));
    }

    // Returns the class as this group refers to it; "" means the group's main class.
    ob_class_hndl handle(const ob_group* group, const char16_t* name = u"") const {
        return ob_class_reference(session(), group->id, *name ? name : group->name());
    }

  private:
    // Groups of a library stay known to the process, so no two libraries have the same name.
    static std::string next_name(const char* name) {
        static int made = 0;
        return name + std::to_string(++made) + ".";
    }

  public:
    test_library system{next_name("system").c_str()}, library{next_name("classes").c_str()};

  private:
    test_session session_{system.path()};
};

// Compares the library of the system classes with the text from which it is made.
#include <gtest/gtest.h>

#include <map>

#include "../../runtime/classes/files.h"
#include "../folders.h"
#include "classbuilder.h"
#include "objmgr/objects.h"
#include "systemtypes.h"

namespace {

// Reads the class text from the source folder, numbers it, and looks up each class, field, event
// and enumeration item in the library of system classes, where the same numbers are expected.
// Further tests compare constants for native code, the mistakes reported for unknown types, the
// sharing of the system group between sessions, and descendants that a child process stores. The
// lookups start from the session's system_typedef_group, so the fixture opens the typedef group in
// its constructor. Names are compared as narrow strings, made by cutting each UTF-16 unit to a
// char, which suits ASCII names only.
std::string narrow(const char16_t* text) {
    std::u16string_view wide(text);
    return {wide.begin(), wide.end()};
}

class SystemClasses : public testing::Test {
  protected:
    SystemClasses() { ob_open_typedef_group(session, runtime_library_name, typedef_entry_name, 0); }

    // The lookup takes the address of a group pointer, so it gets a local copy and can't change
    // the one in the session.
    ob_class_entry* record(ob_class_id class_id) {
        ob_group* group = session->system_typedef_group;
        return ob_get_class_entry(session, &group, class_id);
    }
    // Goes from a class and a slot number to the prototype in that slot, or null if the lookup
    // finds no slot. The class id is passed by address as well; it is this function's own copy, so
    // the caller's id stays as it was.
    const ob_prototype* behind(ob_class_id class_id, std::uint16_t slot) {
        ob_group* group = session->system_typedef_group;
        ob_prototype_slot* found = ob_get_prototype(session, &group, &class_id, slot);
        return found ? found->prototype : nullptr;
    }
    // The prototype holds only an offset for its name. It is resolved in the name pool of the
    // system group, so a prototype of another group must not be passed.
    std::string name_of(const ob_prototype& prototype) {
        return narrow(session->system_typedef_group->types->name_pool->text(prototype.name));
    }

    test_session session;
};

TEST_F(SystemClasses, HaveTheNumbersThatTheTextTells) {
    ob_group* group = session->system_typedef_group;
    ASSERT_TRUE(group);
    classes::declarations all = classes::read_system_types(source_folder("/runtime/classes"));
    // The text gives names and members; ids, field numbers and slots are compared only after this
    // step has run.
    classes::number_classes(all);
    std::map<std::u16string, std::uint16_t> tokens;
    for (const classes::system_event& each : all.events) tokens[each.name] = each.token;
    std::size_t fields = 0, slots = 0, bound = 0;
    for (const classes::class_declaration& each : all.classes) {
        SCOPED_TRACE(narrow(each.name.c_str()));
        // An empty id is unequal to every number, so a class without one ends the test here,
        // before *each.id is read below.
        ASSERT_EQ(ob_type_reference(session, group, each.name.c_str()), each.id);
        for (const classes::member& member : each.members) {
            if (auto* field = std::get_if<classes::field>(&member.fact)) {
                std::uint16_t type, number;
                ob_type_field_search(session, group, *each.id, field->name.c_str(), &type, &number);
                EXPECT_EQ(number, field->number);
                ++fields;
            }
            auto* event = std::get_if<classes::event>(&member.fact);
            // A slot and a token are independent facts of an event, so both are tested in turn and
            // one event can count in slots and in bound.
            if (event && event->slot) {
                const ob_prototype* prototype = behind(*each.id, *event->slot);
                ASSERT_TRUE(prototype);
                // The library writes event names with a leading plus: the event open is stored as
                // "+open".
                EXPECT_EQ(name_of(*prototype), "+" + narrow(event->name.c_str()));
                ++slots;
            }
            if (event && !event->token.empty()) {
                const ob_class_entry* owner = record(*each.id);
                ob_prototype* end = owner->prototypes + owner->ext->prototype_count;
                // Searches the class's own prototypes for one that has both the token and the
                // name. tokens.at throws if the text uses a token that no system event declares,
                // which fails the test too.
                EXPECT_TRUE(std::any_of(owner->prototypes, end, [&](const ob_prototype& prototype) {
                    return prototype.token == tokens.at(event->token) &&
                           name_of(prototype) == "+" + narrow(event->name.c_str());
                })) << narrow(event->name.c_str());
                ++bound;
            }
        }
    }
    for (const classes::enumeration& each : all.enumerations)
        for (const classes::enumeration::item& item : each.items) {
            std::int32_t value;
            std::uint16_t enumeration, group_id;
            ASSERT_TRUE(
                ob_enum_reference(session, group, item.name.c_str(), &value, &enumeration, &group_id));
            EXPECT_EQ(value, item.value);
            EXPECT_EQ(enumeration, each.id);
        }
    // The loops above pass without any check if the text is empty or its members aren't
    // recognised. These lower bounds make such a run fail.
    EXPECT_GT(fields, 1000u);
    EXPECT_GT(slots, 60u);
    EXPECT_GT(bound, 400u);
}

TEST_F(SystemClasses, HaveNamesForNativeCode) {
    EXPECT_EQ(ob_type_reference(session, session->system_typedef_group, u"window"), system_type::window::id);
    EXPECT_EQ(name_of(*behind(system_type::window::id, system_type::window::slot::open)), "+open");
    EXPECT_EQ(behind(system_type::window::id, system_type::window::slot::open)->token, ovm_open);
    std::uint16_t type, number;
    ob_type_field_search(session, session->system_typedef_group, system_type::window::id, u"title", &type,
                         &number);
    EXPECT_EQ(number, system_type::window::field::title);
    // Checked at compile time: the field x must have one number in both classes, so native code
    // can use either constant.
    static_assert(system_type::commandbutton::field::x == system_type::dragobject::field::x);
}

TEST_F(SystemClasses, DescribeAttributesByTheirFunctions) {
    ob_group* group = session->system_typedef_group;
    std::uint32_t count, status;
    shr::heap_owner list(
        session->heap,
        ob_get_type_field_info(session, group, system_type::scriptdefinition::id, &count, &status, 0));
    // Joins the function names of one attribute in their order. A null entry becomes a dash, so
    // the expected text also fixes the positions: the first of the five entries is empty and the
    // other four have names.
    std::string functions;
    for (std::uint32_t i = 0; i < count; ++i)
        if (std::u16string_view(list.get()[i].name) == u"localvariablelist")
            for (const char16_t* each : list.get()[i].functions)
                functions += (each ? narrow(each) : "-") + " ";
    EXPECT_EQ(functions,
              "- get_localvariablelist get1dlowerbound getindirectarray2upperbound item_localvariablelist ");
}

TEST_F(SystemClasses, AreAllThatADeclarationMayName) {
    test_library library;
    ob_group* group = ob_load_group_by_lib_entry(session, library.path(), u"w_main.win", lock_none, 1);
    classes::declarations all;
    // The mistakes are collected rather than thrown, and reading goes on after each, so one text
    // can hold several. string and timing are known types and yield no message.
    classes::read(all, "main.txt",
                  "class w_main < window\n"
                  "  field a nothing\n"
                  "  function f -(string|nobody a, timing b) nothing\n"
                  "class w_more < windows\n");
    classes::group_declaration(session, group, all).declare();
    EXPECT_EQ(all.mistakes,
              (std::vector<std::string>{
                  "main.txt:2: there is no type nothing", "main.txt:3: there is no type nothing",
                  "main.txt:3: there is no type nobody", "main.txt:3: there is no type nothing",
                  "main.txt:4: the class can't be declared"}));
}

TEST_F(SystemClasses, AreSharedByAllSessions) {
    test_session other;
    ob_open_typedef_group(other, runtime_library_name, typedef_entry_name, 0);
    // Compares pointers, so both sessions must use the very same group and not two equal ones.
    EXPECT_EQ(other->system_typedef_group, session->system_typedef_group);
}

// A child process declares the classes, and this one loads them.
TEST_F(SystemClasses, HaveDescendantsInOtherProcesses) {
    const struct {
        const char16_t *entry, *name;
        const char* text;
        ob_class_id system_class;
        // The expected count of the loaded class goes beyond the fields in the text: e_lost
        // declares one field but has 12, while s_point has just its own 2.
        std::uint32_t fields;
    } cases[] = {
        {u"w_main.win", u"w_main", "class w_main < window\n  field count long = 5\n", system_type::window::id,
         95},
        {u"s_point.str", u"s_point", "class s_point < structure\n  field x long\n  field y long\n",
         system_type::structure::id, 2},
        {u"e_lost.udo", u"e_lost", "class e_lost < oleruntimeerror\n  field place string\n",
         system_type::oleruntimeerror::id, 12},
    };
    test_library library;
    const char16_t* names[] = {library.path()};
    // Runs in the child process with a session of its own. It declares each class from its text
    // and stores the group under its entry in the library file, the only way by which the result
    // reaches the parent.
    auto declare = [&] {
        test_session writer;
        ob_set_liblist(writer, names, 1, 0);
        for (const auto& each : cases) {
            ob_group* group = ob_load_group_by_lib_entry(writer, library.path(), each.entry, lock_none, 1);
            class_builder(writer, group, each.text).declare();
            EXPECT_TRUE(classes::store(writer, group, library.path(), each.entry));
        }
        // The exit code carries the result: 0 if no check failed, otherwise 1. Leaving by _Exit
        // runs no destructors, so the child's copy of the library object doesn't remove the file
        // that the parent reads next.
        std::_Exit(HasFailure());
    };
    // The fast style forks at this point. The threadsafe style would start the program anew, and
    // as the library's path contains the process id, that child would write to a different file.
    GTEST_FLAG_SET(death_test_style, "fast");
    EXPECT_EXIT(declare(), testing::ExitedWithCode(0), "");

    ob_set_liblist(session, names, 1, 0);
    for (const auto& each : cases) {
        SCOPED_TRACE(narrow(each.name));
        std::uint16_t group_id;
        ob_class_id class_id = ob_global_class_search(session, each.name, &group_id);
        ASSERT_NE(class_id, no_class);
        // The ancestor search may change the group pointer it is given, so holder serves only that
        // call and the group is looked up again below.
        ob_group* holder = find_group(session, group_id);
        EXPECT_EQ(ob_get_ancestor_system_class(session, &holder, class_id), each.system_class);
        OB_RUNTIME_CLASS* runtime_class =
            ob_get_runtime_class(session, find_group(session, group_id), class_id);
        ASSERT_TRUE(runtime_class);
        EXPECT_EQ(runtime_class->field_count, each.fields);
    }
}

TEST_F(SystemClasses, IncludeAnApplication) {
    ob_index group_id =
        ob_group_reference(session, nullptr, u"__ov_default_application", system_type::application::id);
    ASSERT_NE(group_id, no_index);
    OB_OBJECT* application =
        ob_create_obinst(session, ob_class_reference(session, group_id, u"__ov_default_application"));
    ASSERT_TRUE(application);
    ob_group* group = find_group(session, group_id);
    // Must come before the loop, which expects sqlca and message to hold objects already.
    objmgr::make_global_objects(session, group);
    for (auto [name, class_id] :
         {std::pair{u"sqlca", system_type::transaction::id}, {u"message", system_type::message::id}}) {
        std::uint16_t type;
        value_record* variable;
        ASSERT_NE(ob_shared_var_reference(session, group, name, &type, &variable), no_index);
        // A variable without an object has no bits set; stopping here keeps the next check from
        // using a null pointer.
        ASSERT_TRUE(variable->bits);
        EXPECT_EQ(static_cast<ob_class_id>(
                      ob_get_obinst_class_id(session, variable->pointer<OB_OBJECT>(), nullptr)),
                  class_id);
    }
    application->end_unheld(1);
}

}  // namespace

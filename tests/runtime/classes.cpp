/*
 * Tests how classes are found, related, changed, stored and loaded when they are spread over
 * several groups. The tests declare groups from text through class_program and get handles, each
 * made of a group id and a class id, which they pass to the ob_ functions. A group goes to the
 * library when it is added, so an ancestor's group has to be added before its descendant's. Tests
 * that switch the session to running or give it a compiler context set that back, since later
 * calls in the same session depend on it.
 */
#include "classbuilder.h"
#include "objmgr/compilercontext.h"
#include "objmgr/linker.h"

namespace {

// Holds one program per test and shortens the calls that need a group and a class id instead of a
// handle.
class Classes : public testing::Test {
  protected:
    COB_THIS* session() const { return program.session(); }
    // Cuts each UTF-16 unit down to one char, which is enough for the ASCII names used here. Null
    // gives "", so a class without a name can be compared like the others.
    static std::string narrow(const char16_t* text) {
        return text ? std::string(text, text + std::char_traits<char16_t>::length(text)) : "";
    }
    std::string name(ob_class_hndl handle) const { return narrow(ob_class_name(session(), handle)); }
    ob_class_hndl system(const char16_t* class_name) const {
        return ob_class_reference(session(), typedef_group_id, class_name);
    }
    // Joins the names in field order, inherited ones first, with a blank after each; expected
    // texts therefore end in a blank.
    std::string fields(ob_class_hndl handle) const {
        std::uint32_t count = 0, status;
        // The list comes from the session's heap, and the owner gives it back there when the
        // helper returns.
        shr::heap_owner list(session()->heap, ob_get_type_field_info(session(), group(handle),
                                                                     class_of(handle), &count, &status, 0));
        std::string names;
        for (std::uint32_t i = 0; i < count; ++i) names += narrow(list.get()[i].name) + " ";
        return names;
    }
    // The sign and value of the result are explained by the table of cases in DescendAcrossGroups.
    std::int32_t relation(ob_class_hndl a, ob_class_hndl b) const {
        return ob_find_type_ancestor(session(), group(a), class_of(a), group(b), class_of(b));
    }
    ob_group* group(ob_class_hndl handle) const { return find_group(session(), group_of(handle)); }

    class_program program;
};

// The chain is window, w_base, w_middle, w_derived, with one group for each user class, so a walk
// up the ancestors has to change groups at every step.
TEST_F(Classes, DescendAcrossGroups) {
    ob_group* base = program.add(u"w_base.win", "class w_base < window\n");
    ob_group* middle = program.add(u"w_middle.win", "class w_middle < w_base\n");
    ob_group* derived = program.add(u"w_derived.win",
                                    "class w_derived < w_middle\n"
                                    "class w_derived`cb_ok < commandbutton\n"
                                    "class s_point < structure\n"
                                    "class s_space < s_point\n"
                                    "enum colour\n"
                                    "  item 1 red\n");
    ob_class_hndl top = program.handle(base), low = program.handle(derived);
    ob_class_hndl button = program.handle(derived, u"cb_ok"), point = program.handle(derived, u"s_point");
    ob_class_hndl space = program.handle(derived, u"s_space"), colour = program.handle(derived, u"colour");
    ob_class_hndl window = system(u"window");
    // The result is 1 if a is b or an ancestor of b, 2 if b is an ancestor of a, and 0 if they are
    // unrelated. Between two different structures it is negative: s_point to s_space gives -1, the
    // reverse -2. Being nested isn't descent, so the button and its window give 0.
    struct {
        ob_class_hndl a, b;
        std::int32_t relation;
    } const cases[] = {{top, low, 1},
                       {low, top, 2},
                       {low, low, 1},
                       {window, low, 1},
                       {button, low, 0},
                       {point, space, -1},
                       {space, point, -2},
                       {point, point, 1},
                       {colour, low, 0},
                       {colour, colour, 1},
                       {program.handle(middle), button, 0}};
    // The same table must hold in both modes, although they find the answer in different ways.
    for (bool running : {false, true}) {
        ob_set_runtime(session(), running);
        for (const auto& each : cases) {
            // This makes the runtime class, whose list of ancestors then gives the answer.
            if (running) ob_get_runtime_class(session(), group(each.b), class_of(each.b));
            EXPECT_EQ(relation(each.a, each.b), each.relation) << name(each.a) << ' ' << name(each.b);
            // This function gives just yes or no: yes if b is a or descends from it, with
            // structures included.
            EXPECT_EQ(ob_is_class_descendant(session(), each.a, each.b),
                      each.relation == 1 || each.relation == -1);
        }
    }
    ob_set_runtime(session(), 0);

    EXPECT_EQ(name(ob_get_parent_class(session(), low)), "w_middle");
    EXPECT_EQ(group_of(ob_get_parent_class(session(), low)), middle->id);
    // There are two kinds of nothing: a class without an ancestor gives a handle of no_index and
    // no_class, while asking about no class at all gives no_handle.
    EXPECT_EQ(ob_get_parent_class(session(), system(u"kernobject")), class_handle(no_index, no_class));
    EXPECT_EQ(ob_get_parent_class(session(), no_class_handle), no_handle);
    EXPECT_EQ(ob_get_within_class(session(), button), low);
    EXPECT_EQ(ob_get_within_class(session(), no_class_handle), no_handle);
    // The walk passes w_middle and w_base and stops at the first system class. A built-in type
    // such as type_long is its own answer.
    EXPECT_EQ(ob_get_system_class(session(), low), class_of(window));
    EXPECT_EQ(ob_get_system_class(session(), class_handle(derived->id, type_long)), type_long);

    // The group is passed by address and may be replaced, so the call gets a copy and derived
    // stays usable below.
    ob_group* holder = derived;
    // The primary class is the main class of the group, both for a nested button and for a
    // structure that merely stands beside it.
    EXPECT_EQ(ob_get_primary_class(session(), &holder, class_of(button)), class_of(low));
    EXPECT_EQ(ob_get_primary_class(session(), &holder, class_of(point)), class_of(low));

    std::uint32_t status;
    // The possible descendant comes first, then the possible ancestor. The plain form counts a
    // class as its own ancestor; the _excl form doesn't.
    EXPECT_TRUE(ob_is_an_ancestor(session(), derived, class_of(low), derived, class_of(low), &status));
    EXPECT_FALSE(ob_is_an_ancestor_excl(session(), derived, class_of(low), derived, class_of(low), &status));
    EXPECT_TRUE(ob_is_an_ancestor_excl(session(), derived, class_of(low), base, class_of(top), &status));
    // 0xBFFF is the id of no class in this group. The answer is no, without an error in status.
    EXPECT_FALSE(ob_is_an_ancestor(session(), derived, 0xBFFF, base, class_of(top), &status));
    EXPECT_EQ(status, 0u);

    // The ancestor w_middle makes w_derived a descendant of a user class. For w_base the answer is
    // no, because its parent is the system class window.
    EXPECT_TRUE(ob_is_inh_from_user_class(session(), low));
    EXPECT_FALSE(ob_is_inh_from_user_class(session(), top));
}

// The main classes of all groups have the same id, but are unrelated.
TEST_F(Classes, OfDifferentGroupsAreDifferent) {
    ob_class_hndl a = program.handle(program.add(u"w_a.win", "class w_a < window\n"));
    ob_class_hndl b = program.handle(program.add(u"w_b.win", "class w_b < window\n"));
    // Without equal ids the test would prove nothing: a comparison that ignored the groups would
    // take these two for the same class.
    ASSERT_EQ(class_of(a), class_of(b));
    EXPECT_EQ(ob_compare_class_relation(session(), group(a), class_of(a), group(b), class_of(b)), 0);
}

TEST_F(Classes, OfOtherGroupsAreEnteredOnce) {
    program.add(u"w_base.win", "class w_base < window\n");
    ob_group* derived = program.add(u"w_derived.win", "class w_derived < w_base\n");
    // Declaring w_derived has already entered w_base here, so the count is taken before the
    // lookups to show that they add no second entry.
    std::uint32_t symbols = derived->symbols->count, status = 9;
    ob_class_id first = ob_get_local_class(session(), derived, u"W_BASE", 2, &status);
    EXPECT_EQ(status, class_found);
    // Another spelling and another fourth argument still lead to the same id.
    EXPECT_EQ(ob_get_local_class(session(), derived, u"w_base", 5, &status), first);
    EXPECT_EQ(derived->symbols->count, symbols);
    // A type entry's value is the index of its symbol, through which the level is reached.
    const ob_lookup_entry* entry = derived->type_entry(first);
    EXPECT_EQ(derived->symbols->entries[entry->value.as_uint()].level(), 0u);  // level 0: it is the ancestor
    EXPECT_EQ(ob_get_local_class(session(), derived, u"w_nothing", 2, &status), no_class);
    EXPECT_EQ(status, class_not_found);

    // A class of the group itself hides a class of that name in the libraries.
    program.add(u"s_size.str", "class s_size < structure\n");
    ob_group* own = program.add(u"w_own.win", "class w_own < window\nclass s_size < structure\n");
    EXPECT_FALSE(
        ob_is_class_indirect(session(), own, ob_get_local_class(session(), own, u"s_size", 2, &status)));

    // Built-in types are in group 0; other names are answered with the group that declares them.
    std::uint32_t is_enumeration;
    EXPECT_EQ(ob_get_class_from_name(session(), u"integer", &is_enumeration), class_handle(0, type_int));
    EXPECT_EQ(ob_get_class_from_name(session(), u"alignment", &is_enumeration), system(u"alignment"));
    EXPECT_TRUE(is_enumeration);
    EXPECT_EQ(ob_get_class_from_name(session(), u"w_nothing", &is_enumeration), no_handle);
}

// A nested class has its short name in its own group and a name with the outer class in front, as
// w_base`cb_ok, in a group that refers to it from outside.
TEST_F(Classes, NestedElsewhereHaveTwoNames) {
    program.add(u"w_base.win", "class w_base < window\nclass w_base`cb_ok < commandbutton\n");
    ob_group* derived = program.add(u"w_derived.win",
                                    "class w_derived < w_base\n"
                                    "class w_derived`cb_ok < w_base`cb_ok\n");
    ob_class_hndl button = program.handle(derived, u"cb_ok");
    // This handle names the button in the group of w_base, where the short name cb_ok is enough.
    ob_class_hndl inherited = ob_get_parent_class(session(), button);
    EXPECT_EQ(name(inherited), "cb_ok");
    EXPECT_NE(group_of(inherited), derived->id);
    EXPECT_EQ(name(ob_get_parent_class(session(), inherited)), "commandbutton");
    EXPECT_EQ(narrow(ob_class_name_not_indirect(session(), program.handle(derived, u"w_base`cb_ok"))),
              "w_base`cb_ok");
    EXPECT_TRUE(ob_is_class_inherited(session(), button));

    std::uint32_t status;
    // Both parts of the name must exist: a missing nested class and a missing outer class each
    // give no_class, and nothing is declared.
    EXPECT_EQ(ob_decl_indirect_sec_class(session(), derived, u"w_base", u"cb_nothing", &status), no_class);
    EXPECT_EQ(ob_decl_indirect_sec_class(session(), derived, u"w_nothing", u"cb_ok", &status), no_class);
    // At each level, the ancestors of the button and of its window are in the same group, so there is no
    // class to name.
    EXPECT_EQ(name(ob_get_sec_class_ancestor(session(), button)), "");
}

// The classes are nested as w_main, gb, cb_1, with cb_12 directly in w_main. Deleting gb must take
// cb_1 along but spare cb_12, whose name merely begins the same way.
TEST_F(Classes, AreDeletedWithTheirDeclarations) {
    ob_group* group = program.add(u"w_main.win",
                                  "class w_main < window\n"
                                  "class w_main`gb < commandbutton\n"
                                  "class gb`cb_1 < commandbutton\n"
                                  "class w_main`cb_12 < commandbutton\n");
    std::uint32_t error, length;
    ob_class_id source = ob_type_declare(session(), group, u"_initsrc", 2, kind_initialization_text, no_class,
                                         no_class, 0, &error);
    // CB_1 is in capitals so that the deletion has to find declarations regardless of case. The
    // type cb_12 names cb_1 as its ancestor, which must not be mistaken for the declaration of
    // cb_1.
    constexpr char16_t text[] =
        u"forward\r\nglobal type w_main from window\r\nend type\r\ntype gb from commandbutton within "
        u"w_main\r\nend "
        u"type\r\ntype CB_1 from commandbutton within gb\r\nend type\r\ntype cb_12 from cb_1\r\nend "
        u"type\r\nend forward\r\n";
    // The size of the array includes the terminating zero, as does the length returned at the end.
    // The text is copied into the group's subpool, so the source doesn't point at this local
    // array.
    ob_set_class_source(session(), group, source, shr_heap_strdup(session()->heap, text, group->subpool),
                        static_cast<std::uint32_t>(std::size(text)));

    // 16557 is commandbutton, the system class that gb descends from.
    ob_class_delete_and_withinclass(session(), program.handle(group, u"gb"), 16557);
    for (const char16_t* each : {u"gb", u"cb_1"}) EXPECT_EQ(class_of(program.handle(group, each)), no_class);
    EXPECT_NE(class_of(program.handle(group, u"cb_12")), no_class);
    // The field for gb goes with its class, while the one for cb_12 stays.
    EXPECT_EQ(fields(program.handle(group)), "handle visible title cb_12 ");
    std::string rest = narrow(ob_get_class_source(session(), group, source, &length));
    // The declarations of gb and CB_1 are gone, up to their "end type". The line for cb_12 still
    // names cb_1, and the line break after "end forward" is lost.
    EXPECT_EQ(rest,
              "forward\r\nglobal type w_main from window\r\nend type\r\ntype cb_12 from cb_1\r\nend "
              "type\r\nend forward");
    EXPECT_EQ(length, rest.size() + 1);
}

// A nested class is also a field of its outer class, so a rename has to reach both the class and
// the field.
TEST_F(Classes, AreRenamed) {
    ob_group* group =
        program.add(u"w_main.win", "class w_main < window\nclass w_main`cb_ok < commandbutton\n");
    ob_class_hndl button = program.handle(group, u"cb_ok");
    EXPECT_TRUE(ob_class_rename(session(), button, u"CB_Close"));
    // The handle stays valid, since the rename keeps the id. The new name is found in lower case
    // though it was given as CB_Close, and the field shows it in lower case.
    EXPECT_EQ(program.handle(group, u"cb_close"), button);
    EXPECT_EQ(fields(program.handle(group)), "handle visible title cb_close ");
    EXPECT_EQ(class_of(program.handle(group, u"cb_ok")), no_class);
    EXPECT_FALSE(ob_class_rename(session(), class_handle(group->id, 0xBFFF), u"x"));
}

TEST_F(Classes, AreFoundInNamespaces) {
    // The part before :: in the entry's name is the namespace; the class itself is declared as
    // plain n_clock.
    program.add(u"tools::n_clock.udo", "class n_clock < nonvisualobject\n");
    ob_group* user = program.add(u"w_main.win", "class w_main < window\n");
    std::uint32_t status;
    // Without a compiler context that lists the namespace, the short name isn't found.
    EXPECT_EQ(ob_get_local_class(session(), user, u"n_clock", 2, &status), no_class);

    shr_list* namespaces = shr_list_create(session()->heap, 0);
    char16_t name[] = u"tools";
    shr_list_append(namespaces, name);
    compiler_context context{nullptr, namespaces, nullptr, 0, 0};
    session()->compiler = &context;
    ob_class_id found = ob_get_local_class(session(), user, u"n_clock", 2, &status);
    // The context is a local of this test, so the session must let go of it before the test ends,
    // and before the list it points to is destroyed.
    session()->compiler = nullptr;
    shr_list_destroy(namespaces);
    EXPECT_NE(found, no_class);
    // The entry made in the using group keeps the full name, although the lookup was for the short
    // one.
    EXPECT_EQ(narrow(ob_class_name_not_indirect(session(), class_handle(user->id, found))), "tools::n_clock");
}

// Promoting a class gives the id under which another group can refer to it. Depending on the
// class, that is an entry already there, a new reference, or a new descendant.
TEST_F(Classes, AreExpressedInOtherGroups) {
    ob_group* base = program.add(u"w_base.win",
                                 "class w_base < window\n"
                                 "class w_base`cb_ok < commandbutton\n"
                                 "class s_size < structure\n");
    ob_group* derived = program.add(u"w_derived.win", "class w_derived < w_base\nclass s_size < structure\n");
    // Names the class that encloses the nested one, which ob_promote_class gets as a list.
    char16_t outer[] = u"w_base";
    shr_list* enclosing = shr_list_create(session()->heap, 0);
    shr_list_append(enclosing, outer);
    // Puts the id that comes back together with the derived group, because it has a meaning in
    // that group alone.
    auto promote = [&](ob_class_hndl handle, std::uint32_t* status) {
        return class_handle(derived->id, ob_promote_class(session(), find_group(session(), group_of(handle)),
                                                          class_of(handle), derived, enclosing, status));
    };
    std::uint32_t status;
    // The derived group already refers to w_base as its ancestor, so that reference is used again.
    ob_class_hndl own = promote(program.handle(base), &status);
    EXPECT_EQ(own, program.handle(derived, u"w_base"));
    EXPECT_EQ(status, 0u);
    // A system class is entered as a reference to the class in its own group.
    ob_class_hndl button = promote(system(u"commandbutton"), &status);
    EXPECT_TRUE(ob_is_class_indirect(session(), derived, class_of(button)));
    // The derived group gets a descendant of the nested class, and the next call finds it.
    ob_class_hndl nested = promote(program.handle(base, u"cb_ok"), &status);
    EXPECT_EQ(status, 0u);
    // The new class descends from the button in w_base but is nested in w_derived, as if the
    // derived window had declared it.
    EXPECT_EQ(ob_get_parent_class(session(), nested), program.handle(base, u"cb_ok"));
    EXPECT_EQ(ob_get_within_class(session(), nested), program.handle(derived));
    EXPECT_EQ(promote(program.handle(base, u"cb_ok"), &status), nested);
    // The derived group has an s_size of its own, which is another class.
    ob_class_hndl size = promote(program.handle(base, u"s_size"), &status);
    // ob_classhndl_indirect follows the reference to the class it stands for. Had the names alone
    // been matched, this would be the derived group's own s_size.
    EXPECT_EQ(ob_classhndl_indirect(session(), size), program.handle(base, u"s_size"));
    shr_list_destroy(enclosing);
}

// Covers how items get their values and how names clash, both within an enumeration and between
// two of them.
TEST_F(Classes, OfAnEnumerationHaveItems) {
    ob_group* group = program.add(u"w_main.win", "class w_main < window\n");
    std::uint32_t error, count;
    ob_class_id type =
        ob_type_declare(session(), group, u"state", 2, kind_enumeration, no_class, no_class, 0, &error);
    // If given is 0, the value 99 is ignored and the item gets its position: Zeta is 0, and Beta
    // is 2 because two items come before it, not 11 after alpha's 10. ALPHA is alpha again with
    // another value, so it is refused and alpha keeps 10. The value 65535 is read back as a signed
    // 16-bit number, -1.
    struct {
        const char16_t* name;
        std::uint32_t given;
        std::uint16_t value;
        std::uint32_t declared;
    } const items[] = {{u"Zeta", 0, 99, 1},
                       {u"alpha", 1, 10, 1},
                       {u"Beta", 0, 99, 1},
                       {u"ALPHA", 1, 3, 0},
                       {u"none", 1, 65535, 1}};
    for (int pass = 0; pass < 2; ++pass) {  // declaring the items again changes nothing
        // In the second pass alpha with its old value 10 is accepted again, while ALPHA with 3 is
        // still refused.
        for (const auto& each : items)
            EXPECT_EQ(ob_enum_entry_decl(session(), group, type, each.name, each.given, each.value),
                      each.declared);
        ob_enum_decl_process(session(), group, type);
        shr::heap_owner listed(session()->heap, ob_get_type_enum_info(session(), group, type, &count));
        std::string all;
        for (std::uint32_t i = 0; i < count; ++i)
            all += narrow(listed.get()[i].name) + "=" + std::to_string(listed.get()[i].value) + " ";
        // The list is sorted by name regardless of case, not by value or by order of declaration.
        EXPECT_EQ(all, "alpha=10 Beta=2 none=-1 Zeta=0 ");
    }
    EXPECT_EQ(narrow(ob_get_enum_item_name(session(), group, type, 2)), "Beta");
    // An unused value and a type that isn't an enumeration both give nullptr.
    EXPECT_EQ(ob_get_enum_item_name(session(), group, type, 5), nullptr);
    EXPECT_EQ(ob_get_enum_item_name(session(), group, type_int, 2), nullptr);

    std::int32_t value = 0;
    std::uint16_t class_id = 0, group_id = 0;
    // An item is found by its name alone, even if its enumeration belongs to the system classes;
    // the call then reports which class and group it came from.
    EXPECT_TRUE(ob_enum_reference(session(), group, u"right", &value, &class_id, &group_id));
    EXPECT_EQ(class_handle(group_id, class_id), system(u"alignment"));
    EXPECT_EQ(value, 2);
    EXPECT_FALSE(ob_enum_reference(session(), group, u"nothing", &value, &class_id, &group_id));
    // A failed lookup leaves value as it was, so a caller has to check the result and not the
    // value.
    EXPECT_EQ(value, 2);
    ob_class_id other =
        ob_type_declare(session(), group, u"other", 2, kind_enumeration, no_class, no_class, 0, &error);
    // Item names are shared by the enumerations of a group: Beta belongs to state, so beta can't
    // be declared in other.
    EXPECT_FALSE(ob_enum_entry_decl(session(), group, other, u"beta", 0, 0));
    // 16385 is the system enumeration alignment, which is recognised through a group that doesn't
    // declare it.
    EXPECT_TRUE(ob_is_type_enum(session(), group, 16385));
    EXPECT_FALSE(ob_is_type_enum(session(), group, class_of(program.handle(group))));
}

// A descendant inherits its ancestor's fields. For a nested object it gets a class of its own, which it may
// extend.
TEST_F(Classes, InheritTheTypesOfFields) {
    ob_group* base = program.add(u"w_base.win",
                                 "class s_size < structure\n"
                                 "  field width long = 3\n"
                                 "class w_base < window\n"
                                 "  field size s_size\n"
                                 "class w_base`cb_ok < commandbutton\n"
                                 "  field count long = 5\n");
    ob_group* derived = program.add(u"w_derived.win", "class w_derived < w_base\n");
    // The inherited fields keep their order, and w_derived declares none of its own.
    EXPECT_EQ(fields(program.handle(derived)), "handle visible title size cb_ok ");
    // The text of w_derived doesn't mention cb_ok; the class was made because the ancestor has a
    // nested object of that type.
    ob_class_hndl button = program.handle(derived, u"cb_ok");
    EXPECT_EQ(ob_get_parent_class(session(), button), program.handle(base, u"cb_ok"));
    EXPECT_EQ(ob_get_within_class(session(), button), program.handle(derived));
    EXPECT_EQ(fields(button), "handle visible align count ");
    // A structure gets no descendant. The derived group merely refers to the s_size of the base
    // group.
    EXPECT_EQ(ob_classhndl_indirect(session(), program.handle(derived, u"w_base`s_size")),
              program.handle(base, u"s_size"));

    ob_class_delete(session(), button);
    EXPECT_EQ(class_of(program.handle(derived, u"cb_ok")), no_class);
    ob_class_id own = class_of(program.handle(derived));
    // Makes the deleted class again from the ancestor's field. The result is 0 here and also for
    // cb_none, which no ancestor has, so it is the parent checked next that shows the class was
    // made.
    EXPECT_EQ(ob_set_inherited_type_by_name(session(), u"cb_ok", derived, own), 0u);
    EXPECT_EQ(ob_get_parent_class(session(), program.handle(derived, u"cb_ok")),
              program.handle(base, u"cb_ok"));
    EXPECT_EQ(ob_set_inherited_type_by_name(session(), u"cb_none", derived, own), 0u);
}

// Reads the stored classes in sessions that share nothing with the one that declared them.
TEST_F(Classes, AreTheSameWhenTheyAreLoaded) {
    ob_group* base = program.add(u"w_base.win",
                                 "token 21 ovm_clicked()\n"
                                 "class w_base < window\n"
                                 "  field count long = 5\n"
                                 "  event clicked ovm_clicked\n"
                                 "  function size -(long width) long\n"
                                 "class w_base`cb_ok < commandbutton\n");
    ob_group* derived = program.add(u"w_derived.win",
                                    "class w_derived < w_base\n"
                                    "  field label string = \"ready\"\n"
                                    "  function size -(long width) long\n"
                                    "  function size -(string text) long\n");
    // Lists the number of the field label, the value of count, and the slots of size and clicked.
    auto outline = [](COB_THIS* other, ob_group* group) {
        ob_class_id class_id = ob_type_reference(other, group, u"w_derived");
        std::uint16_t type, field;
        ob_type_field_search(other, group, class_id, u"label", &type, &field);
        const ob_class_entry* record = ob_get_class_entry(other, &group, class_id);
        // Field 3 is count: handle, visible and title from the system classes take 0 to 2.
        std::string text = "label " + std::to_string(field) + ", count " +
                           std::to_string(record->instance_image[3].as_long()) + ", size";
        // Goes through the prototypes of w_derived itself; vtable_count also includes the
        // inherited slots.
        for (std::uint32_t i = 0; i < record->ext->prototype_count; ++i)
            text += " " + std::to_string(record->prototypes[i].slot);
        return text + " of " + std::to_string(record->ext->vtable_count) + ", clicked " +
               std::to_string(ob_get_event_id_from_token(other, class_handle(group->id, class_id), 21));
    };
    // Fields 0 to 3 end with count, cb_ok is 4 and label 5. Among the slots, create, destroy and
    // clicked take 0 to 2. The size with a long overrides the ancestor's slot 3, and the size with
    // a string gets the new slot 4, which makes 5.
    EXPECT_EQ(outline(session(), derived), "label 5, count 5, size 3 4 of 5, clicked 2");

    // 0 loads outside the development environment, 1 within it, and 2 within it after a change to
    // the ancestor.
    for (std::uint32_t development : {0, 1, 2}) {
        bool changed = development == 2;
        if (changed) {  // the ancestor gets a field after the descendant was compiled
            std::uint32_t is_instance_variable, status;
            ob_class_id class_id = class_of(program.handle(base));
            ob_type_field_decl(session(), base, class_id, u"more",
                               value_word::inline32 | value_flag::declared, 0, type_long, nullptr,
                               &is_instance_variable, &status);
            // The new field needs a place in the image of initial values, so the image is built
            // again before the group is stored.
            EXPECT_EQ(ob_build_instance_image(session(), base, class_id), 0u);
            // Dates the change 10 seconds after the descendant was built. The descendant isn't
            // stored again, so its stored numbers are now out of date.
            base->modified = derived->built + 10;
            program.store(base);
        }
        test_library more("more");
        test_session other(program.system.path());
        other->development_env = development != 0;
        const char16_t* libraries[] = {program.library.path(), more.path()};
        ASSERT_EQ(ob_set_liblist(other, libraries, 2, 0), 1);
        std::uint16_t group_id;
        ob_class_hndl handle = ob_global_reference(other, u"w_derived", &group_id);
        ob_group* loaded = find_group(other, group_id);
        ASSERT_TRUE(loaded);
        // If the new session got the same group object, the test would read the declared classes
        // and not the stored ones.
        ASSERT_NE(loaded, derived);
        // The new field takes number 5 in the ancestor, so label moves to 6. Count comes before it
        // and keeps its place, and the slots don't change.
        EXPECT_EQ(outline(other, loaded), changed ? "label 6, count 5, size 3 4 of 5, clicked 2"
                                                  : "label 5, count 5, size 3 4 of 5, clicked 2");
        ob_class_hndl parent = ob_get_parent_class(other, handle);
        EXPECT_EQ(narrow(ob_class_name(other, parent)), "w_base");
        // The button made for w_derived must also find its ancestor again, in whatever group id
        // the new session gave to w_base.
        EXPECT_EQ(ob_get_parent_class(other, ob_class_reference(other, group_id, u"cb_ok")),
                  ob_class_reference(other, group_of(parent), u"cb_ok"));
    }
}

// Deleting a script that overrides an inherited one must put the ancestor's script back in the
// slot, while a slot without an inherited script becomes empty.
TEST_F(Classes, GetInheritedScriptsBack) {
    ob_group* base = program.add(u"w_base.win", "class w_base < window\n  event clicked() long\n");
    ob_group* derived = program.add(u"w_derived.win",
                                    "class w_derived < w_base\n  event clicked() long\n  event own() long\n");
    ob_class_hndl handle = program.handle(derived);
    const ob_class_entry* record = ob_get_class_entry(session(), &derived, class_of(handle));
    // Prototypes are numbered within the class: 0 is clicked and 1 is own, so 2 gives no_index.
    std::uint16_t clicked = ob_get_vtable_id_from_proto_id(session(), handle, 0);
    std::uint16_t own = ob_get_vtable_id_from_proto_id(session(), handle, 1);
    EXPECT_EQ(ob_get_vtable_id_from_proto_id(session(), handle, 2), no_index);
    EXPECT_EQ(record->vtable[clicked].group_id, derived->id);
    // The second pass deletes a script that is now the ancestor's; the slot must stay as it is and
    // no further prototype may go.
    for (int pass = 0; pass < 2; ++pass) {
        ob_delete_routine(session(), handle, clicked);
        EXPECT_EQ(record->vtable[clicked].group_id, base->id);
        EXPECT_NE(record->vtable[clicked].routine_id, no_index);
        EXPECT_EQ(record->ext->prototype_count, 1);  // only the event "own"
    }
    ob_delete_routine(session(), handle, own);
    // No ancestor has the event own, so the slot stays with the derived group and no_index marks
    // it as having no routine.
    EXPECT_EQ(record->vtable[own].group_id, derived->id);
    EXPECT_EQ(record->vtable[own].routine_id, no_index);
}

}  // namespace

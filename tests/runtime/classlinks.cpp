/*
 * Checks how references from one group to classes, functions and variables elsewhere are resolved,
 * refreshed and validated. A test adds groups from source text to a program, puts further
 * references into their symbol tables, calls the linker through the session and then looks at the
 * entries, the group table and the collected errors. The runtime flag, the run mode and the build
 * request are kept in the session and change what the same call does, so the order of the steps
 * within a test matters.
 */
#include "classbuilder.h"
#include "objmgr/linker.h"

namespace {

// Google Test makes a new fixture object for each test, so groups, link errors and session flags
// do not pass from one test to the next.
class ClassLinks : public testing::Test {
  protected:
    COB_THIS* session() const { return program.session(); }
    // Turns each UTF-16 unit into one char, which suits only texts whose units fit into a char.
    // Null gives an empty string, so optional results can be compared without a check of their
    // own.
    static std::string narrow(const char16_t* text) {
        return text ? std::string(text, text + std::char_traits<char16_t>::length(text)) : "";
    }
    // Adds a reference by name and returns its entry. A kind other than class or function is added
    // as a variable, glbsym_any included. The address is worked out from the index after the call,
    // so it is right even if adding has replaced the array.
    ob_glbsym_entry* refer(ob_group* group, const char16_t* name, glbsym_kind kind) {
        ob_index index = kind == glbsym_class
                             ? ob_add_glbsym_class(session(), group, name, 0, 2, no_index, no_class, no_class)
                         : kind == glbsym_function
                             ? ob_add_glbsym_func(session(), group, name, 0, no_class, no_index)
                             : ob_add_glbsym_var(session(), group, name, 0, type_long, no_index);
        return group->symbols->entries + index;
    }
    // Returns the link errors, a line for each, and clears the list.
    std::string link_errors() {
        std::string all;
        if (shr_list* list = ob_get_link_error_list(session()))
            for (void* each = shr_list_first(list); each; each = shr_list_next(list))
                all += narrow(static_cast<char16_t*>(each)) + "\n";
        // The texts have been copied by now. Without this call the next comparison would also see
        // the messages of earlier references.
        ob_free_link_error_list(session());
        return all;
    }

    class_program program;
};

TEST_F(ClassLinks, LeadToWhatHasTheName) {
    ob_group* target = program.add(u"w_target.win", "class w_target < window\n");
    ob_group* user = program.add(u"w_user.win", "class w_user < window\n");
    ob_glbsym_entry* found = refer(user, u"w_target", glbsym_class);
    // A hit fills in both halves of the link: the id of the group that has the class, and the id
    // of the class within it.
    EXPECT_EQ(ob_resolve_indirect_reference(session(), user, found), 1u);
    EXPECT_TRUE(found->is_resolved());
    EXPECT_EQ(found->group_id, target->id);
    EXPECT_EQ(found->symbol_id, class_of(program.handle(target)));

    // A name that nobody has still gives status 1 for a class, function or variable, along with
    // one message. Callers learn from is_resolved, not from the status, whether there is a target.
    // The kind glbsym_any gives 0 and no message.
    struct {
        const char16_t* name;
        glbsym_kind kind;
        std::uint32_t status;
        const char* message;
    } const missing[] = {
        {u"w_none", glbsym_class, 1, "Unresolved external class 'w_none' referenced from object 'w_user'\n"},
        {u"f_none", glbsym_function, 1,
         "Unresolved external function 'f_none' referenced from object 'w_user'\n"},
        {u"gi_none", glbsym_variable, 1,
         "Unresolved external variable 'gi_none' referenced from object 'w_user'\n"},
        {u"odd", glbsym_any, 0, ""}};
    for (const auto& each : missing) {
        ob_glbsym_entry* reference = refer(user, each.name, each.kind);
        // The kind is in the low three bits of the flags. The last case needs this step, because
        // refer has added its entry as a variable.
        reference->flags = static_cast<std::uint16_t>((reference->flags & ~7) | each.kind);
        EXPECT_EQ(ob_resolve_indirect_reference(session(), user, reference), each.status);
        EXPECT_FALSE(reference->is_resolved());
        EXPECT_EQ(reference->group_id, no_index);
        EXPECT_EQ(link_errors(), each.message);
    }

    // With the runtime flag set, the missing class that gave status 1 above gives 0 and a session
    // error.
    ob_set_runtime(session(), 1);
    EXPECT_EQ(ob_resolve_indirect_reference(session(), user, refer(user, u"w_none", glbsym_class)), 0u);
    EXPECT_TRUE(program.session_error(20507));
    // The last status selects the error: with group_too_old the session gets 20511, although the
    // call is given 25903.
    session()->last_status = group_too_old;
    EXPECT_EQ(ob_report_link_error(session(), 25903, user, u"w_none"), 0u);
    EXPECT_TRUE(program.session_error(20511));
    ob_set_runtime(session(), 0);
}

// The application uses a, a uses b and itself; b uses the application.
TEST_F(ClassLinks, OfABuildReachEveryGroupOnce) {
    ob_group* b = program.add(u"w_b.win", "class w_b < window\n");
    ob_group* a = program.add(u"w_a.win", "class w_a < w_b\n");
    refer(a, u"w_a", glbsym_class);
    program.store(a);
    ob_group* application = program.add(u"demo.apl", "class demo < w_a\n");
    refer(application, u"w_gone", glbsym_class);
    program.store(application);
    refer(b, u"demo", glbsym_class);
    program.store(b);
    const std::uint16_t ids[] = {application->id, a->id, b->id};
    // Only b is locked. After a build link its slot therefore still has the group, while that of
    // the application is empty.
    EXPECT_TRUE(ob_lock_group(session(), ids[2], 0));

    EXPECT_TRUE(ob_link_project(session(), ids[0]));  // at design time only the group's own references
    EXPECT_EQ(session()->linking->group_count, 0u);
    EXPECT_EQ(session()->group_table[ids[1]].link_mark, 0u);
    EXPECT_EQ(session()->run_mode, mode_design);

    shr_list* libraries = shr_list_create(session()->heap, 0);
    // The list is given the address of this local, which has to stay alive until the list is
    // destroyed.
    OB_BUILD_LIBRARY separate{1, program.system.path()};
    shr_list_append(libraries, &separate);
    OB_BUILD_REQUEST request{.libraries = libraries};
    session()->linking->request = &request;
    ob_set_mode(session(), mode_build);
    // The second pass starts with the marks of the first one. It must reach the groups again and
    // count from the beginning: 4 groups and marks of 1, not 8 and 2.
    for (int pass = 0; pass < 2; ++pass) {
        EXPECT_TRUE(ob_link_project(session(), ids[0]));
        EXPECT_EQ(session()->linking->group_count, 4u);
        const ob_group_slot* slots = session()->group_table;
        for (std::uint16_t id : ids) {
            EXPECT_EQ(slots[id].link_mark, 1u);
            EXPECT_TRUE(slots[id].linker_symbols);
        }
        EXPECT_FALSE(slots[ids[0]].reference);
        EXPECT_TRUE(slots[ids[2]].reference);  // locked
        // References into a library that is delivered separately stay unresolved.
        for (std::uint32_t i = 0; i < b->symbols->count; ++i) {
            // The linker's symbols are in the same order as those of the group, so one index
            // serves both. The lock keeps b usable here.
            const ob_glbsym_entry& symbol = slots[ids[2]].linker_symbols[i];
            // Of the entries of b, only those that are no declarations and lead to the application
            // are expected to be resolved.
            bool links = !symbol.is_declaration() && symbol.group_id == ids[0];
            EXPECT_EQ(symbol.is_resolved(), links) << i;
        }
    }
    EXPECT_EQ(link_errors(), "");
    session()->stop_requested = 1;
    EXPECT_FALSE(ob_link_project(session(), ids[0]));
    // Taken back first, so that the next failure comes from the invalid group id and not from the
    // stop request.
    session()->stop_requested = 0;
    EXPECT_FALSE(ob_link_project(session(), no_index));
    // The request is a local of this test, but the session lives until the fixture is destroyed.
    // It must not keep the address.
    session()->linking->request = nullptr;
    shr_list_destroy(libraries);
}

TEST_F(ClassLinks, AreFollowedOnce) {
    ob_group* base = program.add(u"w_base.win", "class w_base < window\n");
    ob_group* derived = program.add(u"w_derived.win", "class w_derived < w_base\n");
    ob_class_hndl reference = program.handle(derived, u"w_base");
    // The first pass follows the reference by name, the second meets it after it has been
    // followed. Both must give the same handle.
    for (int pass = 0; pass < 2; ++pass)
        EXPECT_EQ(ob_classhndl_indirect(session(), reference), program.handle(base));
    // Ids that do not belong to the group itself keep their number and change only the group:
    // type_long moves to group 0, and 16522 to typedef_group_id. An id without a class, 0xBFFF,
    // gives no_class.
    EXPECT_EQ(ob_classhndl_indirect(session(), class_handle(derived->id, type_long)),
              class_handle(0, type_long));
    ob_class_hndl window = class_handle(derived->id, 16522);
    EXPECT_EQ(ob_classhndl_indirect(session(), window), class_handle(typedef_group_id, 16522));
    EXPECT_EQ(class_of(ob_classhndl_indirect(session(), class_handle(derived->id, 0xBFFF))), no_class);
}

TEST_F(ClassLinks, KeepTheGroupsThatNewClassesDescendFrom) {
    // Only the id is kept, since the test removes the group and a pointer to it might not outlive
    // that.
    const std::uint16_t base = program.add(u"w_base.win", "class w_base < window\n")->id;
    program.add(u"w_derived.win", "class w_derived < w_base\n");
    // The class w_derived descends from a class of this group, so the loader must still have the
    // group after its removal.
    ob_remove_group(session(), find_group(session(), base));
    EXPECT_TRUE(session()->group_loader->getReference(base)->group);
}

// While another session uses the groups, its program keeps the links with which it runs.
TEST_F(ClassLinks, AreRefreshedWhileNobodyElseUsesThem) {
    ob_group* target = program.add(u"w_target.win", "class w_target < window\n");
    ob_group* user = program.add(u"w_user.win", "class w_user < window\n");
    ob_glbsym_entry* link = refer(user, u"w_target", glbsym_class);
    // A link that counts as resolved and names the right group, but has 77 where the id of the
    // class belongs. Whether 77 is still there afterwards tells if the link was refreshed.
    const ob_glbsym_entry stale{link->name_offset, target->id, link->type, 77,
                                static_cast<std::uint16_t>(link->flags | 0x20)};
    // Each round starts from the stale link again, so the second does not depend on what the first
    // left behind.
    for (bool is_alone : {false, true}) {
        *link = stale;
        // A second reference to the loader stands for the other session. Linking succeeds in both
        // rounds, but with this reference the 77 stays.
        if (!is_alone) session()->group_loader->AddRef();
        EXPECT_TRUE(ob_link_project(session(), user->id));
        if (!is_alone) session()->group_loader->Release();
        EXPECT_EQ(link->symbol_id, is_alone ? class_of(program.handle(target)) : 77);
        EXPECT_TRUE(link->is_resolved());
    }
}

TEST_F(ClassLinks, ToChangedAncestorsAreChecked) {
    // The first case changes nothing and passes. The next two give the ancestor's group a class
    // whose name the derived group already uses, w_derived or cb_ok, which is 25004. The last one
    // deletes cb_old, from which a derived class descends, which is 25003.
    struct {
        const char* change;  // classes that the ancestor's group gets later; "-": it loses one
        std::uint32_t message;
    } const cases[] = {{"", 0},
                       {"class w_derived < structure\n", 25004},
                       {"class cb_ok < commandbutton\n", 25004},
                       {"-", 25003}};
    for (const auto& each : cases) {
        // Each case changes its groups, so it gets a program of its own instead of that of the
        // fixture.
        class_program other;
        COB_THIS* session = other.session();
        ob_group* base =
            other.add(u"w_base.win", "class w_base < window\nclass w_base`cb_old < commandbutton\n");
        ob_group* derived = other.add(u"w_derived.win",
                                      "class w_derived < w_base\n"
                                      "class w_derived`cb_ok < commandbutton\n"
                                      "class w_derived`cb_old < w_base`cb_old\n");
        ob_group* user = other.add(u"w_user.win", "class w_user < w_derived\n");
        // Makes the derived group look older than the last change of its ancestor, in the first
        // case too. As that case passes, age alone is no mistake: what counts is whether the
        // classes still fit together.
        derived->built = base->modified - 1;
        if (*each.change == '-')
            ob_class_delete(session, other.handle(base, u"cb_old"));
        else
            class_builder(session, base, each.change).declare();
        ob_class_id reference = class_of(other.handle(user, u"w_derived"));
        EXPECT_EQ(ob_validate_class_reference(session, user, reference), each.message == 0) << each.change;
        EXPECT_EQ(other.session_error(each.message), each.message != 0) << each.change;
        // The mark is set only after a check that succeeded.
        EXPECT_EQ(session->group_table[derived->id].validated, each.message == 0);
        std::uint32_t count;
        // The result belongs to the caller and is freed from the session's heap. The count is 0 if
        // the classes fit and 1 in each of the failing cases.
        shr_heap_free(session->heap, ob_validate_class(session, other.handle(derived), &count));
        EXPECT_EQ(count, each.message != 0);
        EXPECT_EQ(ob_is_ancestor_class_modified(session, other.handle(derived)), each.message != 0);
    }
}

TEST_F(ClassLinks, MakeNamesForMachineCode) {
    // Letters become small, so the capitals that replace other characters stand out: '#' gives N,
    // '$' L, '%' R, '-' D and '@' A. Others become X and their hexadecimal code, a space X20. The
    // capacity includes the terminating zero: "abcdef" with 4 keeps three letters, and with 5 "a
    // bc" has no room for the digits and keeps only the X.
    struct {
        const char16_t* name;
        std::uint32_t capacity;
        const char* expected;
    } const cases[] = {{u"", 10, ""},
                       {u"W_Main.win", 20, "w_main_win"},
                       {u"a#$%-@b", 20, "aNLRDAb"},
                       {u"a b\u00E4", 20, "aX20bXE4"},
                       {u"a bc", 5, "aXbc"},
                       {u"abcdef", 4, "abc"}};
    for (const auto& each : cases) {
        // Must be as long as the largest capacity in the table, which is 20.
        char16_t output[20];
        ob_sanitize_ov_name(session(), output, each.capacity, each.name);
        EXPECT_EQ(narrow(output), each.expected);
    }
}

TEST_F(ClassLinks, FindVariablesOfAGroupBeforeGlobalOnes) {
    ob_group* tools = program.add(u"tools::gn_clock.udo", "class gn_clock < nonvisualobject\n");
    ob_group* user = program.add(u"w_user.win", "class w_user < window\n");
    std::uint32_t error;
    // Both groups now have a gn_clock: this one is declared in the user's group, the next one is
    // added to the symbols of tools.
    ob_global_var_declare(session(), user, u"gn_clock", type_any, value_word::heap, 0, &error);
    ob_add_glbsym_var(session(), tools, u"gn_clock", 1, type_any, 0);
    program.store(tools);
    struct {
        ob_group* group;
        const char16_t* name;
        std::uint32_t found, kind;
        const char* qualified;
    } const cases[] = {{user, u"gn_clock", 1, 2, ""},
                       {user, u"gn_none", 0, 1, ""},
                       {tools, u"GN_Clock", 1, 1, "tools::gn_clock"}};
    for (const auto& each : cases) {
        ob_index index;
        std::uint32_t kind;
        // None of the three results has a value before the call, so the search must set them even
        // when it finds nothing. The name is freed by the caller.
        char16_t* qualified;
        EXPECT_EQ(
            ob_search_shared_or_global_var(session(), 1, each.group, each.name, &index, &kind, &qualified),
            each.found);
        EXPECT_EQ(kind, each.kind);
        EXPECT_EQ(narrow(qualified), each.qualified);
        shr_heap_free(session()->heap, qualified);
    }
}

}  // namespace

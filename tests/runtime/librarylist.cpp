/*
 * Gives a session a list of libraries and checks how names, classes and globals are found through
 * it. The fixture comes from ProgramTest, whose writer puts compiled objects into the libraries
 * first and second; set_libraries then hands these to the session. Their order decides which of
 * two equal names is found, so the tests reorder the list to change the answer. Groups are
 * numbered as they are loaded, which is why ids such as 1 and 2 can be expected. The last test
 * works on a group in memory and needs no library list.
 */
#include "testprogram.h"

namespace {

// Narrows unit by unit, which is enough for the ASCII names used here. Null becomes "(none)", so
// that a missing text shows up in a failed comparison instead of ending the test.
std::string text(const char16_t* wide) {
    std::u16string_view all = wide ? wide : u"(none)";
    return {all.begin(), all.end()};
}

class LibraryList : public ProgramTest {
  protected:
    LibraryList() : session(system.path()) {}

    ob_liblist_entry* record(const test_library& library) {
        return ob_liblist_find_library(session, library.path(), session->liblist);
    }

    test_session session;
};

TEST_F(LibraryList, TakesAndGivesNames) {
    // Starts at 9 so that the 0 expected below must have been written by the call.
    std::uint32_t count = 9;
    ob_free_memory(session, ob_get_liblist(session, &count));
    EXPECT_EQ(count, 0u);
    const char16_t* more[] = {first.path(), second.path()};
    EXPECT_EQ(ob_add_liblist(session, nullptr, 1), -2);
    EXPECT_EQ(ob_add_liblist(session, more, 0), -2);
    EXPECT_EQ(ob_add_liblist(session, more, 2), 1);
    // The second library is already in the list; adding it again succeeds but the list keeps 2
    // names.
    EXPECT_EQ(ob_add_liblist(session, more + 1, 1), 1);
    char16_t** names = ob_get_liblist(session, &count);
    ASSERT_EQ(count, 2u);
    EXPECT_EQ(std::u16string(names[1]), second.path());
    ob_free_memory(session, names);

    test_session same(system.path());
    set_libraries(same, {&first, &second});
    // Both sessions now have the same libraries in the same order and share one loader.
    EXPECT_EQ(same->group_loader, session->group_loader);
}

TEST_F(LibraryList, KeepsLibrariesWithLiveObjects) {
    writer.put(first, u"w_a.win");
    set_libraries(session, {&first});
    ASSERT_TRUE(load(session, first, u"w_a.win"));
    const char16_t* names[] = {first.path()};
    // Group 1 is the object loaded above. While it has a live instance, a list without its library
    // is refused with -2; a list that still names the library is accepted.
    session->group_table[1].live_instances = 1;
    EXPECT_EQ(ob_validate_liblist(session, names, 1), 1);
    EXPECT_EQ(ob_validate_liblist(session, names, 0), -2);
    // With no instance left, even the empty list is accepted.
    session->group_table[1].live_instances = 0;
    EXPECT_EQ(ob_validate_liblist(session, names, 0), 1);
}

TEST_F(LibraryList, NamesEntriesByTheirKind) {
    // The object name has a dot of its own, so the extension must be taken from the last dot:
    // "x.y.fun" becomes "x.y.srf", not "x.srf". Type 4 has no separate source extension and keeps
    // its name.
    struct {
        std::uint16_t type;
        const char *entry, *source, *pattern;
    } const cases[] = {{16509, "x.y.fun", "x.y.srf", ".+\\.fun$"}, {16518, "x.y.apl", "x.y.sra", ".+\\.apl$"},
                       {16522, "x.y.win", "x.y.srw", ".+\\.win$"}, {16527, "x.y.gto", "x.y.zur", ".+\\.gto$"},
                       {16602, "x.y.xxy", "x.y.srx", ".+\\.xxy$"}, {4, "x.y.grp", "x.y.grp", ".+\\.grp$"}};
    for (const auto& each : cases) {
        char16_t* entry = ob_get_qualified_name(session, u"x.y", each.type);
        EXPECT_EQ(text(entry), each.entry);
        EXPECT_EQ(text(ob_get_source_entry_name(session, entry)), each.source);
        EXPECT_EQ(text(ob_build_entry_pattern(session, each.type)), each.pattern);
    }
    // A name with an unknown extension or with none comes back unchanged.
    EXPECT_EQ(text(ob_get_source_entry_name(session, u"x.ab")), "x.ab");
    EXPECT_EQ(text(ob_get_source_entry_name(session, u"plain")), "plain");
}

TEST_F(LibraryList, ShowsWhatTheLibrariesHold) {
    writer.put(first, u"w_a.win");
    writer.put(second, u"w_b.WIN");
    for (const char16_t* entry : {u"app.apl", u"w_a.srw", u"x.str", u"grid.gto", u"f.fun", u"x.prp"})
        first.put(entry, "");
    set_libraries(session, {&first, &second});

    // Source entries and properties, here w_a.srw and x.prp, are left out in each case.
    // Applications and gridlets are added by their own flags, and the names keep the order in
    // which they were put into the library.
    struct {
        bool applications, gridlets;
        const char* entries;
    } const cases[] = {{false, false, "w_a.win x.str f.fun "},
                       {true, false, "w_a.win app.apl x.str f.fun "},
                       {true, true, "w_a.win app.apl x.str grid.gto f.fun "}};
    for (const auto& each : cases) {
        shr_list* list =
            ob_get_object_entries_of_lib(session, first.path(), each.applications, each.gridlets);
        std::string entries;
        for (void* name = shr_list_first(list); name; name = shr_list_next(list))
            entries += text(static_cast<char16_t*>(name)) + " ";
        EXPECT_EQ(entries, each.entries);
        ob_free_entry_name_list(session, list);
    }
    EXPECT_EQ(ob_get_object_entries_of_lib(session, u"/nowhere.ovl", true, true), nullptr);

    std::uint32_t count;
    char16_t** names = ob_get_objnames_of_class(session, 16522, &count);
    ASSERT_EQ(count, 2u);
    // The names come without extension, and "w_b.WIN" counts as a window in spite of its capitals.
    EXPECT_EQ(text(names[0]) + text(names[1]), "w_aw_b");
    EXPECT_TRUE(ob_has_object_of_class(session, 16509));
    EXPECT_FALSE(ob_has_object_of_class(session, 16564));
    ob_get_objnames_of_class_in_lib(session, 16522, &count, second.path());
    EXPECT_EQ(count, 1u);

    ob_class_hndl* handles = ob_get_obj_classhndls_of_class(session, 16522, &count);
    ASSERT_EQ(count, 2u);
    EXPECT_EQ(handles[1], class_handle(2, 0x8000));
    handles = ob_get_obj_classhndls_of_class(session, 16509, &count);
    ASSERT_EQ(count, 1u);
    // f.fun is empty and can't give a class, but it is still counted; its place in the array holds
    // no_class.
    EXPECT_EQ(class_of(handles[0]), no_class);

    shr_list* tables = ob_build_global_decl_hashes(session, 0);
    EXPECT_EQ(shr_list_count(tables), 3u);
    // The search ignores case and leads to the library that holds the object.
    const ob_global_decl_entry* entry = ob_find_global_decl_in_hashes(session, tables, u"W_B");
    ASSERT_TRUE(entry);
    EXPECT_EQ(std::u16string(entry->library), second.path());
    // grid.gto is in the first library, but gridlets are not among these declarations.
    EXPECT_EQ(ob_find_global_decl_in_hashes(session, tables, u"grid"), nullptr);
    ob_free_global_decl_hashes(session, tables);
}

TEST_F(LibraryList, GlobalNamesAreSearchedInItsOrder) {
    // Writes an entry that declares both names, gv_both as a variable and f_both as a function,
    // under the same index. Since each entry gets its own index, the number a search returns tells
    // which entry answered.
    auto declare = [&](const test_library& library, const char16_t* entry, std::uint16_t index) {
        ob_group* group = writer.make(entry, class_window);
        for (const char16_t* name : {u"gv_both", u"f_both"}) {
            bool function = name[0] == u'f';
            if (function)
                ob_add_glbsym_func(writer.session(), group, name, 1, 0x8000, index);
            else
                ob_add_glbsym_var(writer.session(), group, name, 1, type_long, index);
        }
        writer.write(group, library.path(), entry);
    };
    declare(first, u"gv_both.win", 1);
    declare(second, u"gv_both.win", 2);
    declare(first, u"f_both.fun", 3);
    declare(second, u"app.apl", 4);
    first.put(u"w_bad.win", "");
    writer.put(second, u"w_bad.win");
    set_libraries(session, {&first, &second});

    std::uint16_t group_id, class_id;
    // Index 1 is gv_both.win of the first library. Its f_both.fun declares the variable too, with
    // index 3, but the entry named like the global answers.
    EXPECT_EQ(ob_global_decl_search(session, u"GV_both", &group_id), 1);
    EXPECT_EQ(ob_global_func_decl_search(session, u"f_both", &group_id, &class_id), 3);
    EXPECT_EQ(class_id, 0x8000);
    // The name exists as a variable, which doesn't satisfy a search for a function; the group id
    // is reset as well.
    EXPECT_EQ(ob_global_func_decl_search(session, u"gv_both", &group_id, &class_id), no_index);
    EXPECT_EQ(group_id, no_index);
    // In each library the application is searched before all other objects.
    ob_set_default_appl(session, second.path(), u"app");
    set_libraries(session, {&second, &first});
    // Index 4 is app.apl. The entry gv_both.win in the same library would have given 2.
    EXPECT_EQ(ob_global_decl_search(session, u"gv_both", &group_id), 4);
    EXPECT_EQ(ob_global_func_decl_search(session, u"f_both", &group_id, &class_id), 4);
    EXPECT_EQ(ob_get_appl_info(session, &class_id), find_group(session, group_id));
    EXPECT_EQ(class_id, 0x8000);
    // An object of the same name in a later library doesn't replace a broken one.
    set_libraries(session, {&first, &second});
    EXPECT_EQ(ob_global_class_search(session, u"w_bad", &group_id), no_class);

    // System classes need no library; they belong to the group typedef_group_id.
    EXPECT_EQ(ob_global_class_search(session, u"Window", &group_id), class_window);
    EXPECT_EQ(group_id, typedef_group_id);
    EXPECT_TRUE(ob_is_a_system_class(session, u"window"));
    EXPECT_FALSE(ob_is_a_system_class(session, u"gv_both"));
}

TEST_F(LibraryList, RunningProgramsRememberWhatTheyFound) {
    writer.put(second, u"w_a.win");
    set_libraries(session, {&first, &second});
    ob_set_runtime(session, 1);
    std::uint16_t group_id, other_id;
    ASSERT_NE(ob_global_class_search(session, u"w_a", &group_id), no_class);
    // The search at run time has stored the entry names of the library it looked through.
    EXPECT_TRUE(record(second)->entry_names);
    writer.put(first, u"w_a.win");
    ob_global_class_search(session, u"w_a", &other_id);
    // w_a.win is now in the first library, too, but the stored names don't have it, so the object
    // from the second library is found again.
    EXPECT_EQ(other_id, group_id);
    set_libraries(session, {&first, &second});
    // Without the stored names the libraries are read again, and the one now first in order wins.
    ob_free_liblist_entry_lists(session);
    ob_global_class_search(session, u"w_a", &other_id);
    EXPECT_NE(other_id, group_id);
    ob_set_runtime(session, 0);
    EXPECT_FALSE(record(second)->entry_names);
}

TEST_F(LibraryList, SourceBlocksFindTheirOwners) {
    ob_group* group = writer.make(u"w_a.win", class_window);
    ob_class_id nested = writer.declare(group, u"cb_a", 2, class_window);
    std::uint32_t error = 0;
    // Two classes that exist to hold text. After w_a (0x8000) and cb_a (0x8001) they become 0x8002
    // and 0x8003, the ids used in the checks below.
    ob_type_declare_class(session, group, {u"_initsrc", 2, kind_initialization_text}, &error);
    ob_type_declare_class(session, group, {u"_globsrc", 2, kind_declaration_text}, &error);
    auto record = [&](ob_class_id id) { return group->types->descriptors->records[class_index(id)]; };
    record(0x8000)->header->flags |= ob_type_header::source_text | ob_type_header::instvar_text;
    record(nested)->header->flags |= ob_type_header::source_text;

    // A type block goes to the class its text names, ignoring comments and case: the first one
    // belongs to cb_a although its comment says w_a. A continuation is joined to the block before
    // it, and instance variables go to the type last named. The other two cases give 4: cb_b isn't
    // declared in the group, and the event block finds no owner.
    struct {
        std::vector<std::pair<std::uint32_t, const char16_t*>> blocks;
        std::uint32_t answer;
    } const cases[] = {{{{source_namespaces, u"vars"},
                         {source_declaration, u"forward"},
                         {source_type, u"// type w_a\ntype cb_a from"},
                         {source_variables, u"global long x"},
                         {source_type, u"global type W_A from"},
                         {source_continuation, u" more"},
                         {source_instance_variables, u"own"},
                         {source_variables, u"global long y"}},
                        0},
                       {{{source_type, u"global type w_a"}, {source_type, u"type cb_b"}}, 4},
                       {{{source_type, u"global type w_a"}, {source_event, u"event clicked"}}, 4}};
    for (const auto& each : cases) {
        std::vector<char16_t*> texts;
        std::vector<ob_source_block> blocks;
        for (const auto& [kind, source] : each.blocks) {
            texts.push_back(shr_heap_strdup(objmgr::group_heap(), source, group->subpool));
            blocks.push_back({kind, 0, 0, 0});
        }
        EXPECT_EQ(ob_distribute_source_blocks(session, group, texts.data(), blocks.data(),
                                              static_cast<std::uint32_t>(blocks.size())),
                  each.answer);
        // The good case comes first and fills the records; for the failing ones just the answer is
        // checked.
        if (each.answer) continue;
        EXPECT_EQ(text(record(0x8002)->instvar_text) + text(record(0x8002)->source), "varsforward");
        EXPECT_EQ(text(record(0x8003)->source), "global long xglobal long y");
        EXPECT_EQ(text(record(0x8000)->source), "global type W_A from more");
        // 20 characters, 5 from the continuation and the terminating zero.
        EXPECT_EQ(record(0x8000)->source_length, 26u);
        EXPECT_EQ(text(record(0x8000)->instvar_text), "own");
        EXPECT_EQ(text(record(nested)->source), "// type w_a\ntype cb_a from");
    }
    ob_del_group_structure(session, group);
}

}  // namespace

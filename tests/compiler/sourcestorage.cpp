// The texts of a source, as the development tools get and store them.
#include "entryprogram.h"
#include "loader.h"
#include "prototypes.h"

namespace {

class SourceStorage : public entry_program {
  protected:
    SourceStorage() {
        put(u"n_base.sru",
            "global type n_base from nonvisualobject\r\n  event changed (long by)\r\nend type\r\n\r\n"
            "event changed\r\n  by++\r\nend event\r\n\r\n"
            "public function long f (long a)\r\n  return a\r\nend function\r\n\r\n");
        put(u"n_heir.sru", "global type n_heir from n_base\r\nend type\r\n\r\n");
        for (const char16_t* each : {u"n_base.udo", u"n_heir.udo"})
            EXPECT_EQ(ob_compile_lib_entry(session, library(), each, 0), compiled) << program.messages();
        base = find(u"n_base");
        heir = find(u"n_heir");
        ob_get_event_token_id(session, base, u"changed", &changed);
    }
    ob_class_hndl find(const char16_t* name) {
        std::uint16_t group_id;
        return ob_global_reference(session, name, &group_id);
    }
    char16_t* text(const char16_t* of) { return ob_dup_string_in_subpool(session, of, 0); }
    static std::string narrow(const char16_t* of) { return of ? value_texts::narrow(of) : "none"; }

    ob_class_hndl base, heir;
    std::uint16_t changed;
};

TEST_F(SourceStorage, ComesFromTheLibraryWhenItIsWanted) {
    EXPECT_EQ(narrow(ob_get_routine_src(session, base, changed)), "event changed\r\n  by++\r\nend event\r\n");
    EXPECT_EQ(ob_get_curr_routine(session, base), changed);
    EXPECT_EQ(narrow(ob_get_routine_name(session, heir, changed)), "changed");
    EXPECT_EQ(narrow(ob_get_routine_src(session, heir, changed)), "none");
    std::uint32_t count;
    shr::heap_owner slots(session->heap, ob_get_function_vtable_ids(session, base, 0, 1, &count));
    ASSERT_GT(count, 0u);
    std::uint16_t last = slots.get()[count - 1];
    EXPECT_EQ(narrow(ob_get_function_name(session, base, last)), "f");
    EXPECT_TRUE(narrow(ob_get_function_src(session, base, last)).starts_with("public function long f"));
}

TEST_F(SourceStorage, GivesAClassItsOwnScriptOfAnInheritedEvent) {
    EXPECT_EQ(ob_store_routine_src(session, heir, changed, text(u"event changed\r\nend event\r\n"), 27),
              changed);
    EXPECT_EQ(narrow(ob_get_routine_src(session, heir, changed)), "event changed\r\nend event\r\n");
    ob_delete_routine(session, heir, changed);
    EXPECT_EQ(narrow(ob_get_routine_src(session, heir, changed)), "none");
    EXPECT_EQ(ob_store_routine_src(session, heir, 999, text(u"x"), 2), no_index);
    EXPECT_EQ(narrow(ob_get_routine_name(session, heir, 999)), "<UNKNOWN EVENT>");
}

TEST_F(SourceStorage, HoldsTheDeclarationsOfAGroup) {
    std::uint16_t group = group_of(heir);
    std::uint32_t length;
    EXPECT_EQ(ob_get_global_src(session, group, &length), nullptr);
    EXPECT_TRUE(ob_store_global_src(session, group, text(u"global long x\r\n"), 16));
    EXPECT_EQ(narrow(ob_get_global_src(session, group, &length)), "global long x\r\n");
    EXPECT_EQ(length, 16u);
    EXPECT_TRUE(ob_init_source(session, group, text(u"a"), 2));
    ob_class_id holder = ob_type_reference(session, find_group(session, group), u"_initsrc");
    EXPECT_EQ(narrow(ob_get_class_source(session, find_group(session, group), holder, &length)),
              "forward\r\naend forward\r\n");
    EXPECT_EQ(length, 24u);
}

TEST_F(SourceStorage, ComesInPieces) {
    ob_get_routine_src(session, base, changed);
    ob_group* group = find_group(session, group_of(base));
    std::uint32_t *kinds, count, edit_count;
    ob_last_edit* edits;
    shr::heap_owner texts(session->heap,
                          ob_get_source_from_group(session, group, &kinds, &count, 0, &edits, &edit_count));
    shr::heap_owner kinds_owner(session->heap, kinds);
    shr::heap_owner edits_owner(session->heap, edits);
    std::vector<std::uint32_t> found(kinds, kinds + count);
    EXPECT_EQ(found, (std::vector<std::uint32_t>{source_type, source_event, source_function}));
    for (std::uint32_t i = 0; i < count; ++i) ob_free_memory(session, texts.get()[i]);
    ASSERT_EQ(edit_count, 1u);
    EXPECT_EQ(edits->slot, changed);
    EXPECT_EQ(narrow(edits->class_name), "n_base");
    EXPECT_TRUE(ob_entryInheritsFromClass(session, library(), u"n_base", u"n_heir.udo"));
    EXPECT_FALSE(ob_entryInheritsFromClass(session, library(), u"n_heir", u"n_base.udo"));
}

}  // namespace

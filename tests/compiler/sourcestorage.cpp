// The texts of a source, as the development tools get and store them.
#include "../../runtime/reflect/lookup.h"
#include "devtools/queries.h"
#include "engine/debugger.h"
#include "entryprogram.h"
#include "objmgr/loader.h"
#include "objmgr/prototypes.h"
#include "reflect/reflection.h"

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

TEST_F(SourceStorage, HoldsInterfacesOfClasses) {
    const auto definition = reflection::find_class_definition(OVSession::of(session).get(), u"n_base");
    OVIClassDef* const classes[] = {definition.get()};
    EXPECT_EQ(ob_create_interface_in_library(classes, 1, library(), nullptr, 0), status::ok);
    EXPECT_EQ(source(u"n_base.srx"),
              "global type n_base from nonvisualobject\r\npublic:\r\n// public instance variables\r\n"
              "// events\r\n   event changed (long by)\r\nend type\r\n\r\nforward prototypes\r\npublic:\r\n"
              "   // public scripts from n_base\r\n   function long f (long a)\r\nend prototypes\r\n\r\n");
    ob_free_reflection_sessions(session);
}

// A source as programmers write it, with its parts in another order than tools give them.
class HandWrittenSource : public entry_program {
  protected:
    HandWrittenSource() {
        put(u"n_shop.sru",
            "// A shop.\r\nglobal type n_shop from nonvisualobject\r\n  long rows\r\n  event sold (long "
            "count)\r\n"
            "end type\r\n\r\n"
            "shared long sales\r\n\r\n"
            "public function long total (long a)\r\n  return a\r\nend function\r\n\r\n"
            "event sold\r\n  sales += count\r\nend event\r\n\r\n"
            "event constructor\r\n  rows = 1\r\nend event\r\n\r\n"
            "public function long total (string a, ref cell b[])\r\n  return 2\r\nend "
            "function\r\n\r\n"
            "type cell from structure\r\n  long n\r\nend type\r\n\r\n"
            "shared long returns\r\n");
        put(u"n_heir.sru", "global type n_heir from n_shop\r\nend type\r\n\r\n");
        compile();
    }
    void compile() {
        for (const char16_t* each : {u"n_shop.udo", u"n_heir.udo"})
            ASSERT_EQ(ob_compile_lib_entry(session, library(), each, 0), compiled) << program.messages();
        std::uint16_t group_id;
        shop = ob_global_reference(session, u"n_shop", &group_id);
        heir = ob_global_reference(session, u"n_heir", &group_id);
    }
    std::uint16_t event(ob_class_hndl handle, const char16_t* name) {
        std::uint16_t slot;
        ob_get_event_token_id(session, handle, name, &slot);
        return slot;
    }
    char16_t* text(const char16_t* of) { return ob_dup_string_in_subpool(session, of, 0); }
    static bool has(const std::string& text, const char* part) { return text.find(part) != text.npos; }
    // Writes the entry, compiles it again and returns its source.
    std::string written(ob_class_hndl handle, const std::u16string& name) {
        EXPECT_EQ(ob_write_group_entries(session, library(), group_of(handle), 1, u""), 0u);
        compile();
        return source(name);
    }

    ob_class_hndl shop, heir;
};

TEST_F(HandWrittenSource, ShowsItsVariablesToDebuggers) {
    const shr::heap_owner found(session->heap, ob_named_shared_var_info(session, group_of(shop), u"sales"));
    ASSERT_TRUE(found);
    EXPECT_EQ(value_texts::narrow(found->name), "sales");
    EXPECT_EQ(ob_named_shared_var_info(session, group_of(shop), u"rows"), nullptr);
}

TEST_F(HandWrittenSource, GivesEachScriptItsText) {
    std::string texts;
    for (std::uint16_t slot = 0; ob_is_valid_event_index(session, shop, slot); ++slot)
        if (const char16_t* script = ob_get_routine_src(session, shop, slot);
            script && value_texts::narrow(script).starts_with("event"))
            texts += value_texts::narrow(ob_get_routine_name(session, shop, slot)) + ": " +
                     value_texts::narrow(script).substr(0, 40) + '|';
    std::uint32_t count;
    shr::heap_owner slots(session->heap, ob_get_function_vtable_ids(session, shop, 0, 1, &count));
    for (std::uint32_t i = 0; i < count; ++i)
        if (const char16_t* script = ob_get_function_src(session, shop, slots.get()[i]))
            texts += value_texts::narrow(script).substr(0, 36) + '|';
    EXPECT_EQ(texts,
              "constructor: event constructor\r\n  rows = 1\r\nend event|"
              "sold: event sold\r\n  sales += count\r\nend event\r|"
              "public function long total (long a)\r|public function long total (string a|");
    std::uint32_t length;
    EXPECT_EQ(value_texts::narrow(ob_get_shared_src(session, group_of(shop), &length)),
              "shared long sales\r\nshared long returns\r\n");
    const std::string whole = written(shop, u"n_shop.sru");
    EXPECT_TRUE(has(whole, "event constructor\r\n  rows = 1")) << whole;
}

TEST_F(HandWrittenSource, KeepsWhatWasNotReadWhenATextIsStored) {
    const char16_t* const script = u"event sold\r\n  sales = 0\r\nend event\r\n";
    EXPECT_EQ(ob_store_routine_src(session, shop, event(shop, u"sold"), text(script), 39),
              event(shop, u"sold"));
    const std::string whole = written(shop, u"n_shop.sru");
    EXPECT_TRUE(has(whole, "sales = 0") && has(whole, "return 2") && !has(whole, "sales += count")) << whole;
}

TEST_F(HandWrittenSource, WritesStoredFunctionsAndNoDeletedOnes) {
    std::uint32_t count;
    const shr::heap_owner slots(session->heap, ob_get_function_vtable_ids(session, shop, 0, 1, &count));
    const std::uint16_t* const last = slots.get() + count - 1;
    constexpr char16_t script[] = u"public function long total (long a)\r\n  return 3\r\nend function\r\n";
    ob_store_function_src(session, shop, last[-1], text(script), std::size(script));
    EXPECT_EQ(ob_delete_function(session, shop, *last), 1u);
    const std::string whole = written(shop, u"n_shop.sru");
    EXPECT_TRUE(has(whole, "return 3") && !has(whole, "return a") && !has(whole, "return 2")) << whole;
}

TEST_F(HandWrittenSource, WritesTheScriptsOfNewEventsAndOfThoseThatWereDeleted) {
    EXPECT_EQ(
        ob_decl_and_store_routine_src(session, shop, u"Closed", nullptr, 0, nullptr, nullptr, nullptr,
                                      nullptr, text(u"event closed ()\r\n  rows = 9\r\nend event\r\n"), 41),
        1);
    const std::uint16_t sold = event(shop, u"sold");
    ob_delete_routine(session, shop, sold);
    EXPECT_EQ(ob_get_routine_src(session, shop, sold), nullptr);
    ob_store_routine_src(session, shop, sold, text(u"event sold\r\n  rows = 8\r\nend event\r\n"), 36);
    const std::string whole = written(shop, u"n_shop.sru");
    EXPECT_TRUE(has(whole, "rows = 9") && has(whole, "rows = 8")) << whole;

    const std::uint16_t inherited = event(heir, u"sold");
    for (int i = 0; i < 2; ++i) {
        ob_store_routine_src(session, heir, inherited, text(u"event sold\r\n  rows = 7\r\nend event\r\n"),
                             36);
        EXPECT_TRUE(has(written(heir, u"n_heir.sru"), "rows = 7"));
        ob_delete_routine(session, heir, inherited);
        EXPECT_FALSE(has(written(heir, u"n_heir.sru"), "rows = 7"));
    }
}

}  // namespace

// Source entries in a library: compiled, and written back as they were.
#include "entryprogram.h"

namespace {

using Entries = entry_program;

constexpr char whole_source[] =
    "forward\r\nglobal type n_one from nonvisualobject\r\nend type\r\nend forward\r\n\r\n"
    "global type s_pair from structure\r\n  long a\r\nend type\r\n\r\n"
    "global n_one n_one\r\n\r\n"
    "// What it is.\r\nglobal type n_one from nonvisualobject\r\n  s_pair pair\r\nend type\r\n\r\n"
    "forward prototypes\r\npublic function long f (long a)\r\nend prototypes\r\n\r\n"
    "public function long f (long a)\r\n  return a + pair.a\r\nend function\r\n\r\n";

TEST_F(Entries, AreWrittenBackAsTheyWere) {
    put(u"n_one.sru", whole_source);
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(ob_compile_lib_entry(session, library(), u"n_one.udo", 1), compiled) << program.messages();
        EXPECT_EQ(source(u"n_one.sru"), whole_source);
    }
}

TEST_F(Entries, TakeTheNameOfTheirNamespace) {
    const std::string text =
        "namespace shop\r\n\r\nglobal type n_one from nonvisualobject\r\nend type\r\n\r\n";
    put(u"n_one.sru", text);
    EXPECT_EQ(ob_compile_lib_typedefs(session, library(), u"n_one.udo", 1), compiled);
    for (const char16_t* entry : {u"n_one.udo", u"shop::n_one.udo"}) {
        EXPECT_EQ(ob_compile_lib_entry(session, library(), entry, 1), compiled) << program.messages();
        EXPECT_EQ(source(u"shop::n_one.sru"), text);
    }
    EXPECT_EQ(ob_compile_lib_entry(session, library(), u"n_one.udo", 1), compile_failed);
}

TEST_F(Entries, NameEachOther) {
    put(u"n_a.sru",
        "global type n_a from nonvisualobject\n  n_b other\nend type\npublic function long f ()\n  other = "
        "create n_b\n  return other.g()\nend function\n");
    put(u"n_b.sru",
        "global type n_b from nonvisualobject\n  n_a other\nend type\npublic function long g ()\n  return "
        "f_sum(2, 3)\nend function\n");
    put(u"f_sum.srf", "global function long f_sum (long a, long b)\n  return a + b\nend function\n");
    const char16_t* entries[] = {u"n_a.udo", u"n_b.udo", u"f_sum.fun"};
    // The first entry names others that are only declared after it, so there are two passes.
    for (int pass = 0; pass < 2; ++pass)
        for (const char16_t* each : entries) ob_compile_lib_typedefs(session, library(), each, 0);
    cm_free_error_list(program.context);
    for (const char16_t* each : entries)
        EXPECT_EQ(ob_compile_lib_entry(session, library(), each, 0), compiled) << program.messages();

    program.start();
    std::uint16_t group_id;
    ob_class_hndl handle = ob_global_reference(session, u"n_a", &group_id);
    OB_OBJECT* object = ob_create_obinst(session, handle);
    ASSERT_TRUE(object);
    ob_insert_instance_ref(session, object, &object);
    EXPECT_EQ(call_function(session, object, "f"), "long 5");
    ob_clear_instance_ref(session, &object);
}

TEST_F(Entries, StayWhenTheirSourceHasMistakes) {
    put(u"n_one.sru", whole_source);
    EXPECT_EQ(ob_compile_lib_entry(session, library(), u"n_one.udo", 0), compiled);
    put(u"n_one.sru", "global type n_one from nonvisualobject\n  nothing x\nend type\n");
    EXPECT_EQ(ob_compile_lib_entry(session, library(), u"n_one.udo", 0), compile_failed);
    EXPECT_EQ(program.messages(), "2: There is no type nothing\n");
    ob_group* group = ob_load_group_by_lib_entry(session, library(), u"n_one.udo", lock_none, 0);
    ASSERT_TRUE(group);
    EXPECT_NE(ob_type_reference(session, group, u"s_pair"), no_class);
    cm_free_error_list(program.context);
    EXPECT_EQ(ob_compile_lib_entry(session, library(), u"n_two.udo", 0), compile_failed);
    EXPECT_EQ(program.messages(), "0: n_two.sru can't be opened, read or written\n");
}

// The ancestor of a menu has lost an item.
TEST_F(Entries, OfMenusLoseTheirOrphans) {
    put(u"m_base.srm",
        "global type m_base from menu\nend type\ntype m_file from menu within m_base\nend type\n"
        "type m_edit from menu within m_base\nend type\n");
    put(u"m_child.srm",
        "global type m_child from m_base\nend type\ntype m_file from m_base`m_file within m_child\nend type\n"
        "type m_edit from m_base`m_edit within m_child\nend type\n");
    for (const char16_t* each : {u"m_base.men", u"m_child.men"})
        ASSERT_EQ(ob_compile_lib_entry(session, library(), each, 0), compiled) << program.messages();
    EXPECT_EQ(ob_find_orphan_class(session, library(), u"m_child.men", 1), 0u);
    put(u"m_base.srm",
        "global type m_base from menu\nend type\ntype m_file from menu within m_base\nend type\n");
    ASSERT_EQ(ob_compile_lib_entry(session, library(), u"m_base.men", 0), compiled) << program.messages();
    EXPECT_EQ(ob_find_orphan_class(session, library(), u"m_child.men", 1), 1u);
    EXPECT_EQ(ob_nuke_orphan_class(session, library(), u"m_child.men"), 1);
    EXPECT_EQ(ob_find_orphan_class(session, library(), u"m_child.men", 1), 0u);
    ob_group* left = ob_load_group_by_lib_entry(session, library(), u"m_child.men", lock_none, 0);
    ASSERT_TRUE(left);
    EXPECT_NE(ob_type_reference(session, left, u"m_file"), no_class);
    EXPECT_EQ(ob_type_reference(session, left, u"m_edit"), no_class);
}

}  // namespace

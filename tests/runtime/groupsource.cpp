/*
 * A built group gets short marker texts in its classes, and source_text() has to join them in the
 * order of reading, with the heads of the functions listed ahead of their bodies. The call also
 * stores that list in the class as `third_text`, which the end of the test checks and has cleared
 * again.
 */
#include "objmgr/groupsource.h"

#include <gtest/gtest.h>

#include "objmgr/loader.h"
#include "testgroup.h"
#include "testsession.h"

namespace {

// The copy lies in the group's subpool, so it is freed along with the group.
char16_t* copy(ob_group* group, std::u16string_view text) {
    return shr_heap_strdup(objmgr::group_heap(), std::u16string(text).c_str(), group->subpool);
}

ob_class_entry* declare(COB_THIS* session, group_builder& built, const char16_t* name, type_kind kind,
                        ob_class_id ancestor = no_class) {
    std::uint32_t error;
    ob_class_id made = ob_type_declare_class(session, built.group(), {name, 2, kind, ancestor}, &error);
    return built.record(made);
}

TEST(SourceText, StandsInTheOrderInWhichItIsRead) {
    test_session session;
    group_builder built(session);
    ob_group* group = built.group();
    std::uint32_t error;
    ob_index structure = ob_add_glbsym_class(session, group, u"structure", 0, 0, 0, 16510, 16510);
    ob_class_id ancestor = ob_indirect_type_declare(session, group, u"structure", structure, &error);
    // Declared in another order than the text has to show: "point" and "namespace" come out before
    // "globals".
    declare(session, built, u"_globsrc", kind_declaration_text)->source = copy(group, u"globals");
    declare(session, built, u"s_point", kind_class, ancestor)->source = copy(group, u"point");
    ob_class_entry* start = declare(session, built, u"_initsrc", kind_initialization_text);
    start->instvar_text = copy(group, u"namespace");
    start->source = copy(group, u"forward");
    built.window()->source = copy(group, u"window");
    built.window()->routines->routines[0].source = copy(group, u"event clicked");
    built.record(u"colour")->source = copy(group, u"colour");
    ob_class_entry* button = built.button();
    button->source = copy(group, u"button");
    button->prototype_text = copy(group, u"prototypes");
    button->instvar_text = copy(group, u"variables");
    // The head ends behind the last name after Throws, so " , = 5;" is cut off. The second one
    // ends before " ;", which leaves "f ()".
    button->routines->routines[1].source = copy(group, u"f (int a) Throws a_b , c`d-1 , = 5;");
    button->routines->routines[2].source = copy(group, u"f () ;return");

    std::u16string text = objmgr::source_text(session, group);
    const std::u16string expected =
        u"namespace\r\nforward\r\npoint\r\nglobals\r\nwindow\r\nevent "
        u"clicked\r\nbutton\r\nprototypes\r\nvariables\r\n"
        u"forward prototypes\r\nf (int a) Throws a_b , c`d-1\r\nf ()\r\nend prototypes\r\n\r\n"
        u"f (int a) Throws a_b , c`d-1 , = 5;\r\nf () ;return\r\ncolour\r\n";
    EXPECT_EQ(text, expected);
    // The stored length counts the closing zero.
    EXPECT_EQ(std::u16string_view(button->third_text).size() + 1, button->third_text_length);

    // A class without functions has nothing to declare ahead.
    button->routines->routines[1].source = button->routines->routines[2].source = nullptr;
    // The text from the first call has to go together with its flag in the header.
    objmgr::write_forward_prototypes(session, group, *button);
    EXPECT_FALSE(button->third_text);
    EXPECT_FALSE(button->header->flags & ob_type_header::third_text);
    ob_del_group_structure(session, group);
}

}  // namespace

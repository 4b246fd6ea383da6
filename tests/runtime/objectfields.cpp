#include "testobjects.h"

namespace {

TEST(ObjectFields, TakeValuesOfTheirType) {
    object_session session;
    ob_class_id wide = session.declare(session.group, u"wide");
    const value_record fields[] = {
        {0, 0x0500, type_int},     {0, 0x0500, type_byte},   {0, 0x1D00, type_long}, {0, 0x0900, type_real},
        {0, 0x1900, type_longptr}, {0, 0x0D00, type_string}, {0, 0x0D00, wide}};
    session.set_image(session.group, wide, fields, std::size(fields));
    session.warm_up();
    object_variable object(session, session.make(wide));
    struct {
        std::uint32_t field;
        value_record value;
        std::uint64_t stored;
    } const cases[] = {{0, {0x12345, 0x0500, type_int}, 0x2345},
                       {1, {0x123, 0x0500, type_byte}, 0x23},
                       {2, {0x1FFFFFFFF, 0x1D00, type_long}, 0xFFFFFFFF},
                       {3, {0x3F800000, 0x0900, type_real}, 0x3F800000},
                       {4, {~std::uint64_t{0}, 0x1900, type_longptr}, ~std::uint64_t{0}}};
    for (const auto& each : cases) {
        value_record value = each.value;
        EXPECT_EQ(ob_set_field(session, object.get(), each.field, &value), status::ok);
        ob_get_field(session, object.get(), each.field, &value);
        EXPECT_EQ(value.bits, each.stored) << each.field;
        value_record null{0, value_word::heap | value_flag::null, type_void};
        EXPECT_EQ(ob_set_field(session, object.get(), each.field, &null), status::ok);
        EXPECT_TRUE(object->fields[each.field].is_null());
    }

    value_record text{0, value_word::heap, type_string};
    text.set_pointer(ob_dup_string(session, u"abc"));
    std::uint64_t cell = text.bits;
    EXPECT_EQ(ob_set_field(session, object.get(), 5, &text), status::ok);
    EXPECT_EQ(object->fields[5].bits, cell);

    value_record other{0, value_word::heap, wide};
    other.set_pointer(session.make(wide));
    EXPECT_EQ(ob_set_field(session, object.get(), 6, &other), status::ok);
    EXPECT_EQ(session.objects(), 2u);
    EXPECT_EQ(ob_set_ptr_field(session, object.get(), 6, nullptr), status::ok);
    EXPECT_EQ(session.objects(), 1u);

    EXPECT_EQ(ob_set_long_field(session, object.get(), std::size(fields), 1), status::fail);
    value_record value;
    EXPECT_EQ(object->getField(std::size(fields), &value), status::fail);
    EXPECT_EQ(value.type, type_long);
    EXPECT_TRUE(value.is_null());
    EXPECT_EQ(ob_instance_lv(session, object.get(), std::size(fields)), nullptr);
    object.reset();
    EXPECT_EQ(session.left_over(), 0u);
}

// Each object of this class would contain another one, without end.
TEST(ObjectFields, CannotHoldTheirOwnClass) {
    object_session session;
    ob_class_id endless = session.declare(session.group, u"endless");
    const value_record field{0, value_word::heap | value_flag::autoinstantiated, endless};
    session.set_image(session.group, endless, &field, 1);
    object_variable object(session, session.make(endless));
    ASSERT_TRUE(object.get());
    EXPECT_TRUE(session.session.raised(20597));
    EXPECT_EQ(object->fields[0].bits, 0u);
    EXPECT_EQ(session.objects(), 1u);
}

TEST(ObjectFields, AreCopiedWithWhatTheyOwn) {
    object_session session;
    ob_class_id structure = session.declare(session.group, u"structure", no_class, no_class, true);
    ob_class_id owner = session.declare(session.group, u"owner");
    const value_record fields[] = {{0, value_word::heap | value_flag::autoinstantiated, structure},
                                   {0, value_word::heap, session.node},
                                   {0, value_word::heap, type_string}};
    session.set_image(session.group, owner, fields, std::size(fields));
    session.warm_up();
    {
        object_variable shared(session, session.make());
        object_variable original(session, session.make(owner));
        ot_assign_lvalue_obinst(session, &original->fields[1], shared.get(), 0);
        ob_set_ptr_field(session, original.get(), 2, ob_dup_string(session, u"own"));
        object_variable copy(session, ob_copy_rtinst(session, original.get()));
        ASSERT_NE(copy.get(), original.get());
        EXPECT_NE(copy->fields[0].bits, original->fields[0].bits);
        EXPECT_EQ(copy->fields[1].bits, original->fields[1].bits);
        EXPECT_NE(copy->fields[2].bits, original->fields[2].bits);
        EXPECT_EQ(shared->holder_count(), 3u);
        EXPECT_EQ(session.objects(), 5u);
        OB_OBJECT* unheld = session.make();
        EXPECT_EQ(ob_copy_rtinst(session, unheld), unheld);
        unheld->end_unheld(1);
    }
    EXPECT_EQ(session.objects(), 0u);
    EXPECT_EQ(session.left_over(), 0u);
}

TEST(ObjectFields, OfNestedClassesKnowTheirParent) {
    object_session session;
    ob_class_id nested = session.declare(session.group, u"nested", no_class, session.node);
    object_variable window(session, session.make());
    ob_set_curr_rtinst_and_return(session, window.get());
    object_variable control(session, session.make(nested));
    object_variable alone(session, session.make());
    ob_unset_curr_rtinst_and_return(session);
    EXPECT_EQ(ob_get_parent_obinst(session, control.get()), window.get());
    EXPECT_EQ(ob_get_primary_rtinst(session, control.get()), window.get());
    EXPECT_EQ(ob_get_parent_obinst(session, alone.get()), nullptr);
}

}  // namespace

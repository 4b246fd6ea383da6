#include "../../runtime/extension/value.h"

#include "testobjects.h"

namespace {

class ExtensionValues : public testing::Test {
  protected:
    ~ExtensionValues() override { ob_free_extension_sessions(session); }

    bool is_wide = true;
    object_session session;
    value_texts values{session};
};

// Each getter returns what the setter has stored in a variable of type any, which then has that type.
TEST_F(ExtensionValues, SettersAndGettersBelongTogether) {
    value_record record{0, value_word::inline32 | value_flag::null | value_flag::takes_any, type_any};
    extension::value any({session, &record, no_index}, is_wide);
#define EXPECT_KEPT(name, number, type)      \
    EXPECT_EQ(any.Set##name(number), ov_ok); \
    EXPECT_EQ(any.Get##name(), number);      \
    EXPECT_EQ(any.GetType(), type);
    EXPECT_KEPT(Int, -5, ov_int)
    EXPECT_KEPT(Uint, 50000, ov_uint)
    EXPECT_KEPT(Boolean, 1, ov_boolean)
    EXPECT_KEPT(Long, -70000, ov_long)
    EXPECT_KEPT(Ulong, 4000000000u, ov_ulong)
    EXPECT_KEPT(Real, -1.5f, ov_real)
    EXPECT_KEPT(Double, 2.25, ov_double)
    EXPECT_KEPT(LongLong, -9000000000, ov_longlong)
    EXPECT_KEPT(Char, u'x', ov_char)
    EXPECT_KEPT(Byte, 200, ov_byte)
#undef EXPECT_KEPT
    EXPECT_EQ(any.GetDouble(), 0);
    EXPECT_EQ(any.GetString(), nullptr);
    EXPECT_EQ(any.SetToNull(), ov_ok);
    EXPECT_EQ(any.GetByte(), 0);
    EXPECT_TRUE(any.IsNull());
}

TEST_F(ExtensionValues, TextsComeInTheWidthOfTheLibrary) {
    value_record record = values.make("string old"), other = values.make("string x");
    extension::value text({session, &record, no_index}, is_wide);
    EXPECT_EQ(text.SetString(u"größer"), ov_ok);
    EXPECT_EQ(values.text(*text.GetString()), "string größer");
    is_wide = false;
    EXPECT_EQ(text.SetString("plain"), ov_ok);
    EXPECT_EQ(values.text(record), "string plain");
    EXPECT_EQ(text.SetStringHandle(&other), ov_ok);
    EXPECT_EQ(text.SetStringHandle(text.GetString()), ov_ok);
    EXPECT_EQ(values.text(record), "string x");
    EXPECT_EQ(text.SetString(nullptr), ov_null_argument);
    for (value_record* each : {&record, &other}) ot_free_out_node(session, each);
}

TEST_F(ExtensionValues, ObjectsTellTheirClass) {
    value_record record{0, value_word::heap | value_flag::null, session.node};
    extension::value object({session, &record, session.group->id}, is_wide);
    ASSERT_TRUE(object.GetClass());
    EXPECT_EQ(object.GetClass()->class_id, session.node);
    EXPECT_TRUE(object.IsObject());
    EXPECT_FALSE(object.IsEnum());
    EXPECT_EQ(object.SetObject(session.make()), ov_ok);
    EXPECT_EQ(object.GetObject(), record.pointer<OB_OBJECT>());
    EXPECT_EQ(object.SetLong(1), ov_wrong_type);
    EXPECT_EQ(object.SetToNull(), ov_ok);
    EXPECT_EQ(session.objects(), 0u);
}

}  // namespace

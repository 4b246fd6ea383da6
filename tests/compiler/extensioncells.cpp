// Values that extensions make, take over and copy: texts, dates, decimals, arrays and items of enumerations.
#include "../../runtime/extension/extensionsession.h"
#include "objmgr/objects.h"
#include "shr/datetime.h"
#include "sourceprogram.h"

namespace {

class ExtensionCells : public testing::Test {
  protected:
    ExtensionCells() {
        program.add(u"colour.udo",
                    "global type colour from enumeration\n  red\n  blue = 7\n  sky = 7\nend type\n");
        program.add(u"n_one.udo",
                    "global type n_one from nonvisualobject\n  any held\n  long number = 5\nend type\n");
        program.start();
        session.PushLocalFrame();
        object =
            session.NewObject(session.FindClass(session.FindGroup(u"n_one", ov_userobject_group), u"n_one"));
    }
    ~ExtensionCells() {
        session.PopLocalFrame();
        ob_free_extension_sessions(program.session());
    }

    OVId field(const char16_t* name) { return session.GetFieldID(session.GetClass(object), name); }
    std::string take(const char16_t* text, void (COV_Session::*release)(const char16_t*)) {
        const std::string all = text ? win::to_utf8(text) : "none";
        (session.*release)(text);
        return all;
    }

    source_program program;
    COV_Session& session = *ob_get_extension_session(program.session());
    OVObject object = nullptr;
    OVBool is_null = 2;
};

TEST_F(ExtensionCells, TextsAndBlobs) {
    OVString text = session.NewString(u"");
    EXPECT_EQ(session.GetStringLength(text), 0u);
    EXPECT_EQ(session.SetString(text, u"größer"), ov_ok);
    EXPECT_EQ(session.SetString(text, session.GetString(text)), ov_ok);
    EXPECT_EQ(session.GetStringLength(text), 6u);
    EXPECT_EQ(session.SetString(nullptr, u"a"), ov_null_argument);
    EXPECT_EQ(session.FreeStringHandleText(text), ov_ok);
    EXPECT_EQ(session.GetString(text), nullptr);

    OVBlob blob = session.NewBlob("abc", 3);
    EXPECT_EQ(session.SetBlob(blob, session.GetBlob(blob), 2), ov_ok);
    EXPECT_EQ(session.GetBlobLength(blob), 2u);
    EXPECT_EQ(std::memcmp(session.GetBlob(blob), "ab", 2), 0);
    EXPECT_EQ(session.GetBlobLength(session.NewBlob(nullptr, 0)), 0u);
    EXPECT_EQ(session.SetBlob(blob, nullptr, 2), ov_null_argument);
}

TEST_F(ExtensionCells, DatesAndTimes) {
    std::uint16_t year, month, day, hour, minute;
    double second;
    OVDateTime date = session.NewDate(), time = session.NewTime(), both = session.NewDateTime();
    session.SplitDate(date, &year, &month, &day);
    EXPECT_EQ(std::tuple(year, month, day), std::tuple(1900, 1, 1));
    EXPECT_EQ(session.SetDate(date, 2026, 12, 24), ov_ok);
    EXPECT_EQ(session.SetDate(date, 2026, 13, 24), ov_wrong_type);
    EXPECT_EQ(take(session.GetDateString(date), &COV_Session::ReleaseDateString), "2026-12-24");
    EXPECT_EQ(session.SetTime(time, 12, 30, 2.3), ov_ok);
    EXPECT_EQ(session.SetTime(time, 12, 30, 61), ov_wrong_type);
    EXPECT_TRUE(shr_datetime_valid(time, shr_kind_time));
    session.SplitTime(time, &hour, &minute, &second);
    EXPECT_EQ(std::tuple(hour, minute, second), std::tuple(12, 30, 2.3));
    EXPECT_EQ(take(session.GetTimeString(time), &COV_Session::ReleaseTimeString), "12:30:02");
    EXPECT_EQ(session.SetDateTime(both, 2026, 12, 24, 23, 59, 59.9999999), ov_ok);
    EXPECT_EQ(both->microsecond, 999999u);
    EXPECT_EQ(session.CopyDateTime(date, both), ov_ok);
    EXPECT_EQ(take(session.GetDateTimeString(date), &COV_Session::ReleaseDateTimeString),
              "2026-12-24 23:59:59");
    EXPECT_EQ(session.SetTime(nullptr, 0, 0, 0), ov_null_argument);
}

TEST_F(ExtensionCells, Decimals) {
    OVDecimal number = session.NewDecimal();
    auto text = [&] { return take(session.GetDecimalString(number), &COV_Session::ReleaseDecimalString); };
    EXPECT_EQ(text(), "0");
    EXPECT_EQ(session.SetDecimal(number, u"-1234567890123456789012345678.12"), ov_ok);
    EXPECT_EQ(text(), "-1234567890123456789012345678.12");
    session.SetDecimal(number, u"12.50");
    EXPECT_EQ(session.SetDecimal(number, u"twelve"), ov_wrong_type);
    EXPECT_EQ(text(), "12.50");
}

TEST_F(ExtensionCells, Arrays) {
    const OVBounds bounds[] = {{10, 1}, {4, 2}}, reversed[] = {{0, 5}},
                   huge[] = {{0x7FFFFFFF, 1}, {0x7FFFFFFF, 1}, {4, 1}};
    OVArray table = session.NewBoundedSimpleArray(ov_int, 2, bounds);
    ASSERT_TRUE(table);
    EXPECT_EQ(session.GetArrayLength(table), 30u);
    const std::int32_t last[] = {10, 4}, outside[] = {10, 5}, below[] = {0, 2}, none[] = {0}, fifth[] = {5},
                       sixth[] = {6};
    EXPECT_EQ(session.SetIntArrayItem(table, last, 8), ov_ok);
    EXPECT_EQ(session.GetIntArrayItem(table, last, &is_null), 8);
    for (const std::int32_t* each : {outside, below}) {
        EXPECT_EQ(session.SetIntArrayItem(table, each, 9), ov_ok);
        EXPECT_TRUE(session.IsArrayItemNull(table, each));
    }
    EXPECT_EQ(table->items[29].as_uint(), 8);
    OVArrayInfo* info = session.GetArrayInfo(table);
    OVBounds second;
    std::memcpy(&second, reinterpret_cast<char*>(info) + 24, sizeof second);
    EXPECT_EQ(std::tuple(info->grows, info->item_type, info->dimensions, second.upper, second.lower),
              std::tuple(0u, ov_int, 2, 4, 2));
    session.ReleaseArrayInfo(info);
    EXPECT_EQ(session.NewBoundedSimpleArray(ov_int, 1, reversed), nullptr);
    EXPECT_EQ(session.NewBoundedSimpleArray(ov_int, 3, huge), nullptr);

    OVArray list = session.NewUnboundedSimpleArray(ov_int);
    EXPECT_EQ(session.SetIntArrayItem(list, none, 1), ov_ok);
    EXPECT_EQ(session.GetArrayLength(list), 0u);
    session.SetIntArrayItem(list, fifth, 1);
    EXPECT_EQ(session.GetArrayLength(list), 5u);
    EXPECT_EQ(session.GetIntArrayItem(list, sixth, &is_null), 0);
    EXPECT_TRUE(is_null);
    EXPECT_EQ(session.GetArrayLength(list), 5u);
}

TEST_F(ExtensionCells, ValuesAreTakenOverAndCopied) {
    const OVId held = field(u"held"), number = field(u"number");
    session.SetStringField(object, held, u"text");
    IOV_Value* acquired = session.AcquireValue(session.GetAnyField(object, held, &is_null));
    ASSERT_TRUE(acquired);
    EXPECT_TRUE(session.IsFieldNull(object, held));
    EXPECT_EQ(std::u16string_view(session.GetString(acquired->GetString())), u"text");

    session.SetLongField(object, held, 7);
    IOV_Value* in_field = session.GetAnyField(object, held, &is_null);
    session.SetValue(in_field, in_field);
    session.SetValue(acquired, in_field);
    EXPECT_EQ(acquired->GetType(), ov_long);
    EXPECT_EQ(acquired->GetLong(), 7);
    EXPECT_EQ(session.GetLongField(object, held, &is_null), 7);

    OVArray list = session.NewUnboundedSimpleArray(ov_any), copy;
    const std::int32_t fourth = 4;
    session.SetArrayItemValue(list, &fourth, acquired);
    EXPECT_EQ(session.GetArrayLength(list), 4u);
    IOV_Value* item = session.AcquireArrayItemValue(list, &fourth);
    EXPECT_EQ(item->GetLong(), 7);
    EXPECT_TRUE(session.IsArrayItemNull(list, &fourth));
    EXPECT_EQ(session.AcquireArrayItemValue(list, &(const std::int32_t&)std::int32_t{9}), nullptr);
    session.ReleaseValue(item);

    session.SetObjectField(object, held, object);
    IOV_Value* same = session.AcquireValue(session.GetAnyField(object, held, &is_null));
    EXPECT_EQ(same->GetObject(), object);
    session.ReleaseValue(same);

    session.SetArrayField(object, held, list);
    IOV_Value* taken = session.AcquireValue(session.GetAnyField(object, held, &is_null));
    copy = taken->GetArray();
    EXPECT_NE(copy, session.GetArrayField(object, held, &is_null));
    EXPECT_EQ(session.GetArrayLength(copy), 4u);
    session.SetStringArrayItem(copy, &fourth, u"from within");
    session.SetValue(taken, session.GetAnyArrayItem(copy, &fourth, &is_null));
    EXPECT_EQ(std::u16string_view(session.GetString(taken->GetString())), u"from within");
    session.ReleaseValue(taken);
    session.ReleaseValue(acquired);
    EXPECT_EQ(session.GetLongField(object, number, &is_null), 5);
}

TEST_F(ExtensionCells, ItemsOfEnumerations) {
    EXPECT_EQ(session.GetEnumItemValue(u"Colour", u"Blue"), 7);
    EXPECT_EQ(session.GetEnumItemValue(u"colour", u"green"), -1);
    EXPECT_EQ(session.GetEnumItemValue(u"missing", u"red"), -1);
    EXPECT_EQ(std::u16string_view(session.GetEnumItemName(u"colour", 7)), u"blue");
    EXPECT_EQ(session.GetEnumItemName(u"colour", 65536 + 7), nullptr);
    EXPECT_EQ(session.GetEnumItemName(u"n_one", 0), nullptr);
}

}  // namespace

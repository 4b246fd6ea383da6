// Tabular results of extensions are read back as they were given.
#include "../../runtime/extension/extensionsession.h"
#include "com/dispatch.h"
#include "extension/resultsets.h"
#include "objmgr/interopobject.h"
#include "script.h"
#include "win/utf8.h"

namespace {

struct bytes {
    std::string all;
    std::uint32_t length = 0;  // 0 for null
};
template <typename T>
bytes stored(const T& value) {
    return {std::string(reinterpret_cast<const char*>(&value), sizeof value), sizeof value};
}
bytes text(std::u16string_view value) {
    return {std::string(reinterpret_cast<const char*>(value.data()), value.size() * 2) + std::string(2, '\0'),
            static_cast<std::uint32_t>(value.size() + 1)};
}

struct column {
    std::u16string name;
    OVType type;
    std::vector<bytes> items;
};

class table final : public IOV_ResultSetAccessor {
  public:
    explicit table(std::vector<column> columns) : columns_(std::move(columns)) {}

    std::uint32_t AddRef() override { return ++counts; }
    std::uint32_t Release() override { return --counts; }
    std::uint32_t GetRowCount() override { return static_cast<std::uint32_t>(columns_[0].items.size()); }
    std::uint32_t GetColumnCount() override { return static_cast<std::uint32_t>(columns_.size()); }
    void GetColumnMetaData(std::uint32_t column, char16_t* name, std::uint32_t* type,
                           std::uint32_t*) override {
        if (name) name[columns_[column - 1].name.copy(name, 1023)] = 0;
        if (type) *type = columns_[column - 1].type;
    }
    OVBool GetItemData(std::uint32_t row, std::uint32_t column, IOV_RSItemData* item) override {
        if (crashes) *reinterpret_cast<volatile int*>(16) = 0;
        if (row > GetRowCount()) return false;
        const bytes& given = columns_[column - 1].items[row - 1];
        given.length ? item->SetData(given.length, given.all.data()) : item->SetNull();
        return true;
    }

    int counts = 0;
    bool crashes = false;

  private:
    std::vector<column> columns_;
};

class taken_item final : public IOV_RSItemData {
  public:
    void SetNull() override { is_null = true; }
    void SetData(std::uint32_t length, const void* data) override {
        taken = {std::string(static_cast<const char*>(data), length * unit), length};
    }
    std::size_t unit = 1;
    bytes taken;
    bool is_null = false;
};

class ExtensionResults : public testing::Test {
  protected:
    script_program program{"extensions/results"};
    script_run run{program};
    COB_THIS* session = run.session();
    COV_Session& seen = *ob_get_extension_session(session);
};

// Expects the given first row, a second one of nulls, and no third one.
void expect_same(IOV_ResultSetAccessor& read, table& given) {
    EXPECT_EQ(read.GetRowCount(), 2u);
    ASSERT_EQ(read.GetColumnCount(), given.GetColumnCount());
    for (std::uint32_t column = 1; column <= given.GetColumnCount(); ++column) {
        char16_t name[1024], own_name[1024];
        std::uint32_t type, own_type;
        read.GetColumnMetaData(column, name, &type, nullptr);
        given.GetColumnMetaData(column, own_name, &own_type, nullptr);
        SCOPED_TRACE(win::to_utf8(name));
        EXPECT_EQ(std::u16string_view(name), own_name);
        EXPECT_EQ(type, own_type);
        taken_item item, own, null;
        item.unit = own.unit = type == ov_string || type == ov_decimal ? 2 : 1;
        given.GetItemData(1, column, &own);
        EXPECT_TRUE(read.GetItemData(1, column, &item));
        EXPECT_EQ(item.taken.all, own.taken.all);
        EXPECT_EQ(item.taken.length, own.taken.length);
        EXPECT_TRUE(read.GetItemData(2, column, &null));
        EXPECT_TRUE(null.is_null);
        EXPECT_FALSE(read.GetItemData(3, column, &null));
    }
    taken_item none;
    EXPECT_FALSE(read.GetItemData(1, 0, &none));
    EXPECT_FALSE(read.GetItemData(1, given.GetColumnCount() + 1, &none));
}

constexpr OVDateItem day{2026, 12, 24, 0};
constexpr OVTimeItem hour{23, 30, 5, 0, 250000};

TEST_F(ExtensionResults, ComeBackAsTheyWereGiven) {
    table given({{u"int", ov_int, {stored(std::int16_t{-5}), {}}},
                 {u"uint", ov_uint, {stored(std::uint16_t{50000}), {}}},
                 {u"long", ov_long, {stored(std::int32_t{-70000}), {}}},
                 {u"ulong", ov_ulong, {stored(std::uint32_t{4000000000}), {}}},
                 {u"boolean", ov_boolean, {stored(std::int32_t{1}), {}}},
                 {u"real", ov_real, {stored(1.5f), {}}},
                 {u"double", ov_double, {stored(2.25), {}}},
                 {u"byte", ov_byte, {stored(std::uint8_t{200}), {}}},
                 {u"longlong", ov_longlong, {stored(std::int64_t{-9'000'000'000'000'000}), {}}},
                 {u"decimal", ov_decimal, {text(u"-12345678901234567890.25"), {}}},
                 {std::u16string(2000, u'ü'), ov_string, {text(u"größer"), {}}},
                 {u"date", ov_date, {stored(day), {}}},
                 {u"time", ov_time, {stored(hour), {}}},
                 {u"datetime", ov_datetime, {stored(OVDateTimeItem{day, hour}), {}}}});
    seen.PushLocalFrame();
    IOV_ResultSetAccessor* read = seen.GetResultSetAccessor(seen.CreateResultSet(&given));
    seen.PopLocalFrame();
    ASSERT_TRUE(read);
    expect_same(*read, given);
    EXPECT_EQ(given.counts, 1);
    seen.ReleaseResultSetAccessor(read);
    EXPECT_EQ(given.counts, 0);
}

TEST_F(ExtensionResults, GoThroughGridlets) {
    table given({{u"number", ov_long, {stored(std::int32_t{-70000}), {}}},
                 {u"part", ov_double, {stored(2.25), {}}},
                 {u"price", ov_decimal, {text(u"-1234567890.25"), {}}},
                 {u"name", ov_string, {text(u"größer"), {}}},
                 {u"begin", ov_datetime, {stored(OVDateTimeItem{day, hour}), {}}}});
    seen.PushLocalFrame();
    OVClass its_class = seen.FindClass(seen.FindGroup(u"results", ov_userobject_group), u"results");
    OVCallInfo call;
    const OVId method = seen.FindMatchingFunction(its_class, u"through_a_gridlet", ov_function, u"resultset");
    ASSERT_EQ(seen.InitCallInfo(its_class, method, &call), ov_ok);
    EXPECT_EQ(call.arguments->GetAt(0)->SetObject(seen.CreateResultSet(&given)), ov_ok);
    EXPECT_EQ(seen.InvokeObjectFunction(seen.NewObject(its_class), method, &call), ov_ok);
    IOV_ResultSetAccessor* read = seen.GetResultSetAccessor(call.result->GetObject());
    ASSERT_TRUE(read);
    expect_same(*read, given);
    seen.ReleaseResultSetAccessor(read);
    seen.FreeCallInfo(&call);
    seen.PopLocalFrame();
    EXPECT_EQ(given.counts, 0);
}

TEST_F(ExtensionResults, GoThroughRecordSetsOfComponents) {
    table given({{u"number", ov_long, {stored(std::int32_t{-70000}), {}}},
                 {u"name", ov_string, {text(u"größer"), {}}}});
    seen.PushLocalFrame();
    IDispatch* records = nullptr;
    ASSERT_EQ(OVADO_CreateRecordSetFromResultSet(
                  extension::result_set_of(session, seen.CreateResultSet(&given)), &records),
              0);
    seen.PopLocalFrame();
    EXPECT_EQ(given.counts, 0);
    OB_OBJECT* const made = OVADO_CreateResultSetFromDISPATCH(session, records);
    records->Release();
    records->Release();
    IOV_ResultSetAccessor* const read = seen.GetResultSetAccessor(made);
    ASSERT_TRUE(read);
    expect_same(*read, given);
    seen.ReleaseResultSetAccessor(read);
    ob_destroy_obinst(session, made);
}

TEST_F(ExtensionResults, AreReadAsTheirOwnTypeAlone) {
    table given({{u"text", ov_string, {text(u"a")}}, {u"number", ov_long, {stored(std::int32_t{7})}}});
    seen.PushLocalFrame();
    IOV_ResultSet* result = extension::result_set_of(session, seen.CreateResultSet(&given));
    ASSERT_TRUE(result);
    double number;
    std::uint32_t is_null;
    OVIString* read = nullptr;
    EXPECT_EQ(result->GetNumber(1, 1, &number, &is_null), OVRESULT_INVALID_ARGUMENT);
    EXPECT_EQ(result->GetString(1, 2, &read), OVRESULT_INVALID_ARGUMENT);
    EXPECT_EQ(result->GetNumber(1, 3, &number, &is_null), OVRESULT_INVALID_ARGUMENT);
    EXPECT_EQ(result->GetNumber(2, 2, &number, &is_null), OVRESULT_INVALID_ARGUMENT);
    EXPECT_EQ(result->GetNumber(1, 2, &number, &is_null), 0);
    EXPECT_EQ(number, 7);
    void* found = result;
    EXPECT_EQ(result->QueryInterface(OVIID_OVIString, &found), status::no_interface);
    EXPECT_EQ(found, nullptr);
    given.crashes = true;
    EXPECT_LT(result->GetNumber(1, 2, &number, &is_null), 0);
    seen.PopLocalFrame();
    EXPECT_EQ(given.counts, 0);
}

}  // namespace

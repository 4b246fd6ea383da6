// Record sets of components become tabular results, and tabular results become record sets.
#include "automation/recordsets.h"

#include <gtest/gtest.h>

#include "com/com.h"
#include "com/recordset.h"
#include "extension/resultsets.h"
#include "shr/datetime.h"
#include "win/utf8.h"

namespace {

using com::reference, com::variant;

variant call(const reference<IDispatch>& object, const char16_t* name, std::vector<variant> reversed = {},
             std::uint16_t flags = DISPATCH_METHOD | DISPATCH_PROPERTYGET, HRESULT expected = S_OK) {
    DISPID id, assigned = DISPID_PROPERTYPUT;
    EXPECT_EQ(object->GetIDsOfNames(GUID_NULL, &name, 1, 0, &id), S_OK) << win::to_utf8(name);
    std::vector<VARIANT> lent(reversed.begin(), reversed.end());
    const bool assigns = flags == DISPATCH_PROPERTYPUT;
    DISPPARAMS given{lent.data(), assigns ? &assigned : nullptr, static_cast<std::uint32_t>(lent.size()),
                     assigns};
    variant result;
    com::exception told;
    EXPECT_EQ(object->Invoke(id, GUID_NULL, 0, flags, &given, &result, &told, nullptr), expected)
        << win::to_utf8(name) << " " << win::to_utf8(com::view(told.bstrDescription));
    return result;
}
reference<IDispatch> object(const variant& value) { return reference<IDispatch>(value.pdispVal); }

std::string rows_of(IOV_ResultSet& result) {
    result_reader reader(result);
    std::string told;
    for (const shr::db::column& each : reader.columns()) told += win::to_utf8(each.name) + ";";
    for (std::vector<shr::db::value> items(reader.columns().size()); reader.next(items);) {
        told += "\n";
        for (const shr::db::value& each : items) {
            char16_t text[shr_datetime_text_size];
            if (each.is_null)
                told += "null";
            else if (each.type == shr::db::type::text)
                told += win::to_utf8(each.text);
            else if (each.type == shr::db::type::date || each.type == shr::db::type::time)
                told += win::to_utf8(
                    {text, static_cast<std::size_t>(shr_datetime_format(
                               text, &each.moment,
                               each.type == shr::db::type::date ? shr_kind_date : shr_kind_time))});
            else if (each.type == shr::db::type::decimal)
                told += std::to_string(shr_dec_to_double(&each.decimal));
            else
                told += std::to_string(each.number);
            told += ";";
        }
    }
    EXPECT_TRUE(reader.is_sound());
    return told;
}

TEST(RecordSets, AreMadeByNameAndReadAsResults) {
    CLSID id;
    reference<IDispatch> records;
    ASSERT_EQ(CLSIDFromProgID(u"adodb.recordset", &id), S_OK);
    ASSERT_EQ(CoCreateInstance(id, nullptr, CLSCTX_INPROC_SERVER, IDispatch::id, records.receive()), S_OK);
    const reference<IDispatch> fields = object(call(records, u"Fields"));
    const std::pair<const char16_t*, std::int32_t> declared[] = {
        {u"name", adVarWChar}, {u"count", adUnsignedInt}, {u"price", adNumeric}, {u"due", adDBDate},
        {u"at", adDBTime},     {u"open", adBoolean},      {u"picture", adBinary}};
    for (const auto& [name, type] : declared) call(fields, u"Append", {0, type, name});
    call(records, u"Open", {u"select *"}, DISPATCH_METHOD, DISP_E_EXCEPTION);
    call(records, u"Open");
    EXPECT_TRUE(call(records, u"EOF").boolVal);

    const auto set = [&](const char16_t* name, variant value) {
        call(object(call(fields, u"Item", {name})), u"Value", {std::move(value)}, DISPATCH_PROPERTYPUT);
    };
    call(records, u"AddNew");
    set(u"name", u"apples");
    set(u"count", 3'000'000'000U);
    set(u"price", u"1.25");
    set(u"due", variant::of_date(2));
    set(u"at", variant::of_date(0.5));
    set(u"open", true);
    call(records, u"AddNew");
    set(u"name", u"pears");
    call(object(call(fields, u"Item", {u"count"})), u"Value", {u"many"}, DISPATCH_PROPERTYPUT,
         DISP_E_TYPEMISMATCH);

    const auto result = automation::result_of(records);
    const std::string expected =
        "name;count;price;due;at;open;picture;\n"
        "apples;3000000000.000000;1.250000;1900-01-01;12:00:00;1.000000;null;\n"
        "pears;null;null;null;null;null;null;";
    EXPECT_EQ(rows_of(*result.get()), expected);
    // The new record set has all records, and the first one is its current record.
    const auto copy = automation::records_of(*result.get());
    ASSERT_TRUE(copy);
    EXPECT_EQ(com::view(call(object(call(copy, u"Fields", {0})), u"Value").bstrVal), u"apples");
    EXPECT_EQ(rows_of(*automation::result_of(copy).get()), expected);

    OVIString* text = nullptr;
    EXPECT_EQ(result->GetString(0, 1, &text), OVRESULT_INVALID_ARGUMENT);
    EXPECT_EQ(result->GetString(3, 1, &text), OVRESULT_INVALID_ARGUMENT);
    EXPECT_EQ(result->GetString(1, 2, &text), OVRESULT_INVALID_ARGUMENT);
    std::uint32_t count = 7;
    EXPECT_EQ(automation::result_of(nullptr)->GetColumnCount(&count), 0);
    EXPECT_EQ(count, 0u);
}

}  // namespace

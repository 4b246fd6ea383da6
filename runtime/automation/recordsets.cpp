// A component's record set is read by member names: its count, its fields, and one value after the other.
#include "automation/recordsets.h"

#include <optional>

#include "com/com.h"
#include "com/recordset.h"
#include "extension/resultsets.h"
#include "objmgr/interopobject.h"
#include "shr/textview.h"
#include "values/moments.h"
#include "values/value.h"
#include "win/guard.h"

namespace automation {

namespace {

using com::reference, com::variant;

// Calls a member. Nothing after a failure. The arguments stand in reverse order.
std::optional<variant> ask(const reference<IDispatch>& object, const char16_t* member,
                           std::vector<variant> reversed = {},
                           std::uint16_t flags = DISPATCH_METHOD | DISPATCH_PROPERTYGET) {
    variant result;
    if (!object) return std::nullopt;
    HRESULT done = E_UNEXPECTED;
    const auto crash = win::guard([&] {
        DISPID id, assigned = DISPID_PROPERTYPUT;
        done = object->GetIDsOfNames(GUID_NULL, &member, 1, LOCALE_SYSTEM_DEFAULT, &id);
        if (FAILED(done)) return;
        std::vector<VARIANT> lent(reversed.begin(), reversed.end());
        const bool assigns = flags == DISPATCH_PROPERTYPUT;
        DISPPARAMS arguments{lent.data(), assigns ? &assigned : nullptr,
                             static_cast<std::uint32_t>(lent.size()), assigns};
        com::exception told;
        done = object->Invoke(id, GUID_NULL, LOCALE_SYSTEM_DEFAULT, flags, &arguments,
                              assigns ? nullptr : &result, &told, nullptr);
    });
    return crash || FAILED(done) ? std::nullopt : std::optional(std::move(result));
}

template <class Value>
Value number(const std::optional<variant>& given, VARTYPE type, Value VARIANT::*member) {
    variant changed;
    return given && SUCCEEDED(VariantChangeType(&changed, &*given, 0, type)) ? changed.*member : Value{};
}
std::int32_t whole(const std::optional<variant>& given) { return number(given, VT_I4, &VARIANT::lVal); }

reference<IDispatch> object_in(const std::optional<variant>& given) {
    return given && given->vt == VT_DISPATCH ? reference<IDispatch>(given->pdispVal) : nullptr;
}

// Returns the Quillon type for the type of a component's field; type_void when there is none.
std::uint16_t script_type(std::int32_t type) {
    switch (type) {
        case adSmallInt:
        case adTinyInt: return type_int;
        case adInteger: return type_long;
        case adSingle: return type_real;
        case adDouble: return type_double;
        case adCurrency:
        case adDecimal:
        case adNumeric: return type_decimal;
        case adBSTR:
        case adChar:
        case adWChar:
        case adVarChar:
        case adLongVarChar:
        case adVarWChar:
        case adLongVarWChar: return type_string;
        case adBoolean: return type_boolean;
        case adUnsignedTinyInt: return type_byte;
        case adUnsignedSmallInt: return type_uint;
        case adUnsignedInt: return type_ulong;
        case adBigInt: return type_longlong;
        case adBinary: return type_blob;
        case adDBDate: return type_date;
        case adDBTime: return type_time;
        case adDBTimeStamp: return type_datetime;
        default: return type_void;
    }
}

std::int32_t field_type(shr::db::type type) {
    using enum shr::db::type;
    switch (type) {
        case int16: return adSmallInt;
        case int32: return adInteger;
        case uint16: return adUnsignedSmallInt;
        case uint32: return adUnsignedInt;
        case int64: return adBigInt;
        case decimal: return adNumeric;
        case byte: return adUnsignedTinyInt;
        case boolean: return adBoolean;
        case text: return adWChar;
        case blob: return adBinary;
        case date: return adDBDate;
        case time: return adDBTime;
        case datetime: return adDBTimeStamp;
        default: return adDouble;
    }
}

// Only a component_result answers to this id.
constexpr OVIID IID_component_result{
    0x6F1C52A0, 0x93B4, 0x4E07, {0x8D, 0x21, 0x5A, 0xC3, 0x70, 0x1E, 0xB6, 0x09}};

class component_result
    : public interop::object<
          interop::answers<extension::itemised_result, OVIID_IOV_ResultSet, IID_component_result>> {
  public:
    explicit component_result(reference<IDispatch> records) : records_(std::move(records)) {}

    OVRESULT GetRowCount(std::uint32_t* count) override {
        return interop::give(count,
                             static_cast<std::uint32_t>(std::max(whole(ask(records_, u"RecordCount")), 0)));
    }
    OVRESULT GetColumnCount(std::uint32_t* count) override {
        return interop::give(count, static_cast<std::uint32_t>(std::max(whole(ask(fields(), u"Count")), 0)));
    }
    OVRESULT CopyFrom(IOV_ResultSet* source) override {
        auto made = source ? records_of(*source) : nullptr;
        if (!made) return OVRESULT_FAIL;
        records_ = std::move(made);
        return 0;
    }
    OVRESULT GetKind(std::uint32_t* kind) override { return interop::give(kind, std::uint32_t{1}); }

    const reference<IDispatch>& records() const { return records_; }

  private:
    static bool is_nothing(const variant& value) { return value.vt == VT_NULL || value.vt == VT_EMPTY; }
    static std::u16string text_in(const std::optional<variant>& given) {
        variant changed;
        if (!given || FAILED(VariantChangeType(&changed, &*given, 0, VT_BSTR))) return {};
        return std::u16string(com::view(changed.bstrVal));
    }
    // Returns false when the value can't be converted.
    static bool read(const variant& value, std::uint16_t type, extension::result_item& item) {
        switch (type) {
            case type_string: item.text = text_in(value); return true;
            case type_decimal: {
                variant changed;
                if (FAILED(VariantChangeType(&changed, &value, 0, VT_DECIMAL))) return false;
                const auto decimal = com::to_decimal(changed.decVal);
                if (decimal) item.decimal = *decimal;
                return decimal.has_value();
            }
            case type_double:
                item.number = number(std::optional(value), VT_R8, &VARIANT::dblVal);
                return true;
            default: {
                const auto moment = com::datetime_of(number(std::optional(value), VT_DATE, &VARIANT::date));
                if (moment) item.moment = *moment;
                return moment.has_value();
            }
        }
    }

    reference<IDispatch> fields() { return object_in(ask(records_, u"Fields")); }
    reference<IDispatch> field(std::uint32_t column) {
        const auto all = column && column <= INT32_MAX ? fields() : nullptr;
        return object_in(ask(all, u"Item", {static_cast<std::int32_t>(column - 1)}));
    }
    bool go_to(std::uint32_t row) {
        constexpr std::int32_t from_first = 1;
        std::uint32_t count;
        return GetRowCount(&count) >= 0 && row && row <= count &&
               ask(records_, u"Move", {from_first, static_cast<std::int32_t>(row - 1)});
    }

    OVRESULT describe(std::uint32_t column, extension::result_column& told) override {
        const auto described = field(column);
        if (!described) return OVRESULT_INVALID_ARGUMENT;
        told = {text_in(ask(described, u"Name")),
                {},
                script_type(whole(ask(described, u"Type"))),
                static_cast<std::uint16_t>(whole(ask(described, u"DefinedSize")))};
        return 0;
    }
    OVRESULT find(std::uint32_t row, std::uint32_t column, std::uint16_t type,
                  extension::result_item& item) override {
        const auto read_from = field(column);
        const std::uint16_t own = read_from ? script_type(whole(ask(read_from, u"Type"))) : +type_void;
        const bool is_exact = type == type_decimal && own == type_longlong;
        if ((!is_exact && !extension::is_read_as(type, own)) || !go_to(row)) return OVRESULT_INVALID_ARGUMENT;
        const auto found = ask(read_from, u"Value");
        if (!found) return OVRESULT_FAIL;
        item.is_null = is_nothing(*found);
        return item.is_null || read(*found, type, item) ? 0 : OVRESULT_FAIL;
    }

    reference<IDispatch> records_;
};

// A number that is too large for a DECIMAL becomes a double, which its field refuses.
variant variant_of(const shr_dec& number) {
    const std::optional<DECIMAL> known = com::to_automation(number);
    if (!known) return shr_dec_to_double(&number);
    variant result;
    result.decVal = *known;
    result.vt = VT_DECIMAL;
    return result;
}

variant variant_of(const shr::db::value& item) {
    using enum shr::db::type;
    if (item.is_null) return variant::null();
    switch (item.type) {
        case text: return item.text;
        case int64: return item.integer;
        case decimal: return variant_of(item.decimal);
        case date: return variant::of_date(com::date_of(moments::date_of(item.moment)));
        case time: return variant::of_date(com::date_of(moments::time_of(item.moment)));
        case datetime: return variant::of_date(com::date_of(item.moment));
        default: return item.number;
    }
}

}  // namespace

slots::counted<IOV_ResultSet> result_of(reference<IDispatch> records) {
    return slots::counted<IOV_ResultSet>(slots::make<component_result>(std::move(records)));
}

reference<IDispatch> records_behind(IOV_ResultSet& result) {
    const auto known = interop::query<IOV_ResultSet>(&result, IID_component_result);
    return known ? static_cast<component_result&>(*known.get()).records() : records_of(result);
}

reference<IDispatch> records_of(IOV_ResultSet& result) {
    constexpr std::int32_t any_length = 0;
    result_reader reader(result);
    const auto made = com::make_record_set(), fields = object_in(ask(made, u"Fields"));
    const std::span<const shr::db::column> columns = reader.columns();
    bool is_sound = reader.is_sound();
    for (std::size_t i = 0; is_sound && i < columns.size(); ++i) {
        std::u16string name = columns[i].name;
        if (name.empty()) name = u"col" + shr::digits(i + 1);
        is_sound =
            ask(fields, u"Append", {any_length, field_type(columns[i].type), variant(name)}).has_value();
    }
    is_sound = is_sound && ask(made, u"Open");
    for (std::vector<shr::db::value> items(columns.size()); is_sound && reader.next(items);) {
        is_sound = ask(made, u"AddNew").has_value();
        for (std::size_t i = 0; is_sound && i < items.size(); ++i)
            is_sound = ask(object_in(ask(fields, u"Item", {static_cast<std::int32_t>(i)})), u"Value",
                           {variant_of(items[i])}, DISPATCH_PROPERTYPUT)
                           .has_value();
    }
    return is_sound && reader.is_sound() && ask(made, u"MoveFirst") ? made : nullptr;
}

}  // namespace automation

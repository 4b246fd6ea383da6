// A record is a row of values, each of its field's type or null. The set and its fields are objects of their
// own, which share the table; a field gives the value of the record where the set stands.
#include "com/recordset.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "com/namedmembers.h"

namespace com {

namespace {

constexpr std::u16string_view source = u"Recordset";

// The VARTYPE in which values of a field's type are kept; VT_EMPTY for types that are not known.
VARTYPE kept_type(std::int32_t type) {
    switch (type) {
        case adBinary: return VT_ARRAY | VT_UI1;
        case adChar:
        case adWChar:
        case adVarChar:
        case adLongVarChar:
        case adVarWChar:
        case adLongVarWChar: return VT_BSTR;
        case adNumeric: return VT_DECIMAL;
        case adDBDate:
        case adDBTime:
        case adDBTimeStamp: return VT_DATE;
        default:
            // From adSmallInt to adBigInt the numbers are those of the VARTYPEs themselves:
            // adInteger is 3, and so is VT_I4.
            return type >= adSmallInt && type <= adBigInt ? static_cast<VARTYPE>(type) : VARTYPE{VT_EMPTY};
    }
}

// The record set, its field lists and its fields hold the table together, so it lives until the
// last of them is gone. Each record has one value for each field, in the same order. This holds
// because fields are appended only while the set is closed, when there are no records.
struct table {
    struct field {
        std::u16string name;
        std::int32_t type;
        std::int32_t size;
    };
    std::vector<field> fields;
    std::vector<std::vector<variant>> records;
    std::size_t place = 0;  // 0 before the first record, records.size() + 1 behind the last
    bool is_open = false;

    bool has_record() const { return place > 0 && place <= records.size(); }
    // Stops at both ends instead of failing: with 3 records, 9 becomes 4 and -2 becomes 0.
    void go(std::int64_t to) {
        place = static_cast<std::size_t>(
            std::clamp<std::int64_t>(to, 0, static_cast<std::int64_t>(records.size()) + 1));
    }
};
using shared_table = std::shared_ptr<table>;

std::optional<std::int32_t> number_in(const VARIANT& given) {
    variant number;
    // An empty value would convert to 0, so an argument that was left out would pass for a real
    // number.
    if (given.vt == VT_EMPTY || FAILED(VariantChangeType(&number, &given, 0, VT_I4))) return std::nullopt;
    return number.lVal;
}

// Refers to its column by number, since appending may move the descriptions in memory. The number
// stays valid, because fields are never removed from the table.
class field : public named_members<field> {
  public:
    field(shared_table table, std::size_t column) : table_(std::move(table)), column_(column) {}

    HRESULT value(member_call& call) {
        if (!table_->has_record()) return call.fail(E_FAIL, source, u"There is no current record.");
        // Places count from 1, so the record at place 1 is `records[0]`.
        variant& held = table_->records[table_->place - 1][column_];
        if (!call.assigns()) return call.give(held);
        // The value is converted here first, so that a failed conversion leaves the record as it
        // was.
        variant taken;
        // The assigned value is the last argument in the caller's order. That makes this work both
        // for a field's own value, with one argument, and for an assignment through
        // field_list::item, where an index comes before it.
        const VARIANT given = call.argument(call.count() - 1);
        const VARTYPE type = kept_type(described().type);
        // Null and empty values are kept as they are, and so is whatever goes into an adVariant
        // field. Otherwise the field's type decides: the text "12" becomes the number 12 in an
        // adInteger field.
        const HRESULT done = given.vt == VT_NULL || given.vt == VT_EMPTY || type == VT_VARIANT
                                 ? VariantCopy(&taken, &given)
                                 : VariantChangeType(&taken, &given, 0, type);
        if (SUCCEEDED(done)) held = std::move(taken);
        return done;
    }
    HRESULT name(member_call& call) { return call.give(std::u16string_view(described().name)); }
    HRESULT type(member_call& call) { return call.give(described().type); }
    // The size is only kept and given back; no value is cut or checked by it.
    HRESULT size(member_call& call) { return call.give(described().size); }

    static constexpr named all[] = {{u"Value", &field::value},
                                    {u"Name", &field::name},
                                    {u"Type", &field::type},
                                    {u"DefinedSize", &field::size}};

  private:
    const table::field& described() const { return table_->fields[column_]; }

    const shared_table table_;
    const std::size_t column_;
};

class field_list : public named_members<field_list> {
  public:
    explicit field_list(shared_table table) : table_(std::move(table)) {}

    // The field with this place from 0, or with this name. An assignment goes to its value.
    HRESULT item(member_call& call) {
        const VARIANT wanted = call.has_index() ? call.argument(0) : VARIANT{};
        // The number of fields is no valid column, so a missing index, an unknown name, a negative
        // number and a value that is no number all end in the error below.
        std::size_t column = table_->fields.size();
        // A text is taken as a name even if it consists of digits, so "0" doesn't mean the first
        // field.
        if (wanted.vt == VT_BSTR)
            column = static_cast<std::size_t>(std::ranges::find_if(table_->fields,
                                                                   [&](const table::field& each) {
                                                                       return shr::same_name(
                                                                           each.name, view(wanted.bstrVal));
                                                                   }) -
                                              table_->fields.begin());
        else if (const auto place = number_in(wanted); place && *place >= 0)
            column = static_cast<std::size_t>(*place);
        if (column >= table_->fields.size())
            return call.fail(DISP_E_BADINDEX, source, u"There is no such field.");
        // Each call makes a new object, but those for the same column read and change the same
        // values.
        const auto found = make<field>(table_, column);
        // The call is passed on whole, with the index still in it, and field::value picks out the
        // last argument.
        return call.assigns() ? found->value(call) : call.give(static_cast<IDispatch*>(found.get()));
    }
    HRESULT count(member_call& call) { return call.give(static_cast<std::int32_t>(table_->fields.size())); }
    HRESULT append(member_call& call) {
        // A field added now would be missing from the records that exist, and field::value would
        // reach behind their ends.
        if (table_->is_open)
            return call.fail(E_FAIL, source, u"Fields are appended before the set is opened.");
        const VARIANT name = call.argument(0);
        const auto type = number_in(call.argument(1));
        // The name and a known type are required, while the size may be left out and is then 0. A
        // name may occur twice; item finds the first by name and the others only by place.
        if (name.vt != VT_BSTR || !type || kept_type(*type) == VT_EMPTY) return DISP_E_TYPEMISMATCH;
        table_->fields.push_back(
            {std::u16string(view(name.bstrVal)), *type, number_in(call.argument(2)).value_or(0)});
        return S_OK;
    }

    static constexpr named all[] = {
        {u"Item", &field_list::item}, {u"Count", &field_list::count}, {u"Append", &field_list::append}};

  private:
    const shared_table table_;
};

// Moving, adding and closing change the shared table, so a field that was handed out earlier
// follows at its next call.
class record_set : public named_members<record_set> {
  public:
    // All fields, or with an argument one of them.
    HRESULT fields(member_call& call) {
        const auto list = make<field_list>(table_);
        // With an index the list handles the same call, so a field can be read or assigned
        // directly from the set.
        return call.has_index() ? list->item(call) : call.give(static_cast<IDispatch*>(list.get()));
    }
    HRESULT open(member_call& call) {
        const VARIANT from = call.argument(0);
        // Only a source that is left out or an empty text is accepted.
        if (from.vt != VT_EMPTY && !(from.vt == VT_BSTR && view(from.bstrVal).empty()))
            return call.fail(E_NOTIMPL, source, u"This set of records reads no database.");
        table_->is_open = true;
        return S_OK;
    }
    HRESULT close(member_call&) {
        // The fields stay, so the set can be opened again with them, or get more of them first.
        table_->is_open = false;
        table_->records.clear();
        table_->place = 0;
        return S_OK;
    }
    HRESULT add(member_call& call) {
        if (!table_->is_open) return call.fail(E_FAIL, source, u"The set of records is closed.");
        // The new record starts with a null for each field and becomes the current one, so values
        // assigned next go into it.
        table_->records.emplace_back(table_->fields.size(), variant::null());
        table_->place = table_->records.size();
        return S_OK;
    }
    // Does nothing, since `add` has already put the record into the table.
    HRESULT update(member_call&) { return S_OK; }
    HRESULT count(member_call& call) { return call.give(static_cast<std::int32_t>(table_->records.size())); }
    // An empty set is at its beginning and its end at once, so a loop that runs until EOF never
    // starts. With 2 records, BOF is true at place 0 and EOF at place 3.
    HRESULT at_begin(member_call& call) { return call.give(table_->place == 0 || table_->records.empty()); }
    HRESULT at_end(member_call& call) {
        return call.give(table_->place > table_->records.size() || table_->records.empty());
    }

    // Goes on by a number of records, from the current, the first or the last one.
    HRESULT move(member_call& call) {
        enum start { from_current, from_first, from_last };
        const auto steps = number_in(call.argument(0));
        const std::int32_t from = number_in(call.argument(1)).value_or(from_current);
        if (!steps) return DISP_E_TYPEMISMATCH;
        // With 5 records, -1 from the last one leads to place 4, and 2 from the first one to place
        // 3. Any other start counts as the current place.
        const std::size_t begin = from == from_first  ? 1
                                  : from == from_last ? table_->records.size()
                                                      : table_->place;
        // The sum is made in 64 bits, so that large steps can't overflow before table::go limits
        // them.
        return go(static_cast<std::int64_t>(begin) + *steps);
    }
    // In an empty set this leads to place 1, which is already behind the last record.
    HRESULT first(member_call&) { return go(1); }
    HRESULT last(member_call&) { return go(static_cast<std::int64_t>(table_->records.size())); }
    HRESULT next(member_call&) { return go(static_cast<std::int64_t>(table_->place) + 1); }
    HRESULT previous(member_call&) { return go(static_cast<std::int64_t>(table_->place) - 1); }

    // GetIDsOfNames returns positions in this table as member numbers, and 0 is the default
    // member. With Fields in front, a program can write `set("Name")` for a field.
    static constexpr named all[] = {{u"Fields", &record_set::fields},
                                    {u"RecordCount", &record_set::count},
                                    {u"AddNew", &record_set::add},
                                    {u"Update", &record_set::update},
                                    {u"Move", &record_set::move},
                                    {u"MoveFirst", &record_set::first},
                                    {u"MoveLast", &record_set::last},
                                    {u"MoveNext", &record_set::next},
                                    {u"MovePrevious", &record_set::previous},
                                    {u"BOF", &record_set::at_begin},
                                    {u"EOF", &record_set::at_end},
                                    {u"Open", &record_set::open},
                                    {u"Close", &record_set::close}};

  private:
    HRESULT go(std::int64_t place) {
        table_->go(place);
        return S_OK;
    }

    const shared_table table_ = std::make_shared<table>();
};

}  // namespace

reference<IDispatch> make_record_set() { return make<record_set>(); }

}  // namespace com

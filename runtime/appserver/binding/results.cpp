/*
 * Sends result sets column by column and rebuilds them at the other end. write_result lets
 * result_copier ask any IOV_ResultSet for its columns and cells and record them; read_result reads
 * the same layout into columns and hands them to a received_result, which serves them as a result
 * set again. Each column has twelve sequences, of which the one for its SQL type holds the rows.
 * The table sql_types decides on both sides which one that is, so reading and writing must change
 * together.
 */
#include "results.h"

#include <algorithm>
#include <iterator>

#include "extension/resultsets.h"
#include "objmgr/interopobject.h"
#include "shr/format.h"
#include "sql/transactions.h"
#include "values/value.h"
#include "win/utf8.h"
#include "wireforms.h"

namespace appserver {

namespace {

// A bit in the flags of a column. It selects type_without_sign, and on reading the unsigned form
// of longs and shorts.
constexpr std::uint32_t without_sign = 0x80;
constexpr std::uint32_t longest_short_text = 255;

// The sequences of a column (results.h), in their order.
enum sequence {
    // These values are also the order on the wire and the index into smallest_item, so they can't
    // be rearranged freely.
    bits,
    tinies,
    decimals,
    binaries,
    texts,
    longs,
    shorts,
    doubles,
    floats,
    days,
    parts,
    datetimes
};
// Relies on datetimes being the last enumerator.
constexpr int sequence_count = datetimes + 1;

// The fewest bytes that an item of each sequence takes, by which read_count() judges whether a
// count can fit the message. A text needs 5, its length and the closing zero; a datetime needs 16
// for its two doubles.
constexpr std::uint32_t smallest_item[sequence_count] = {1, 1, 4, 4, 5, 4, 2, 8, 4, 8, 8, 16};

// How a column of an SQL type is read and written. When several entries of `sql_types` have the type of a
// value, the first one decides how the column is written.
struct sql_type {
    // `number` is the SQL type on the wire. Types that know no sign have the same entry in both
    // type fields.
    std::int32_t number;
    std::uint16_t type, type_without_sign;
    sequence items;
};
// Strings are thus written as 12, decimals as 3, doubles as 8 and blobs as -4, though the later
// numbers are understood on reading. Each sequence needs at least one entry, since read_column
// looks up an entry by its sequence to skip values.
constexpr sql_type sql_types[] = {
    {5, type_int, type_uint, shorts},
    {4, type_long, type_ulong, longs},
    {7, type_real, type_real, floats},
    {8, type_double, type_double, doubles},
    {3, type_decimal, type_decimal, decimals},
    {12, type_string, type_string, texts},
    {-7, type_boolean, type_boolean, bits},
    {-4, type_blob, type_blob, binaries},
    {91, type_date, type_date, days},
    {92, type_time, type_time, parts},
    {93, type_datetime, type_datetime, datetimes},
    {-1, type_string, type_string, texts},
    {1, type_string, type_string, texts},
    {6, type_double, type_double, doubles},
    {-6, type_int, type_uint, tinies},
    {-5, type_decimal, type_decimal, decimals},
    {2, type_decimal, type_decimal, decimals},
    {-3, type_blob, type_blob, binaries},
    {-2, type_blob, type_blob, binaries},
};
constexpr std::int32_t long_text = -1;
// Stands for all other SQL types, whose values are skipped and become null.
constexpr sql_type unknown_type{0, type_void, type_void, bits};

struct column {
    std::uint32_t flags = 0, length = 0, precision = 0;
    std::string name, label;
    // Points into sql_types or to unknown_type, and is compared by address.
    const sql_type* type = nullptr;
    // One of these has the values of the rows. A datetime takes two numbers.
    std::vector<std::string> texts;
    std::vector<double> numbers;
    // One flag for each row once a column has been read; stays empty for an unknown type.
    std::vector<bool> nulls;

    // A column of the SQL type 4 is type_long, or type_ulong if its flags contain 0x80.
    std::uint16_t value_type() const { return flags & without_sign ? type->type_without_sign : type->type; }
};

// ---- reading and writing cells

struct cell {
    // A datetime has its day in `number` and the time in `part`; decimals and texts use `text`.
    double number = 0, part = 0;
    std::string text = {};
};

void write_cell(recording& to, const column& of, const cell& value) {
    // Going through 64 bits keeps signed and unsigned values intact in the narrower casts below:
    // -1 and 4294967295 both end as the four bytes FFFFFFFF, and the column's flag tells them
    // apart.
    const auto whole = static_cast<std::int64_t>(value.number);
    switch (of.type->items) {
        case bits:
        case tinies: return to.add<&orb::stream::write_octet>(static_cast<std::uint8_t>(whole));
        case decimals:
        case binaries: return to.add_bytes<&orb::stream::write_octets>(value.text);
        case texts: return to.add_bytes<&orb::stream::write_string>(value.text);
        case longs: return to.add<&orb::stream::write_ulong>(static_cast<std::uint32_t>(whole));
        case shorts: return to.add<&orb::stream::write_ushort>(static_cast<std::uint16_t>(whole));
        case floats: return to.add<&orb::stream::write_float>(static_cast<float>(value.number));
        case doubles:
        case days:
        case parts: return to.add<&orb::stream::write_double>(value.number);
        case datetimes:
            to.add<&orb::stream::write_double>(value.number);
            return to.add<&orb::stream::write_double>(value.part);
    }
}

void read_cell(orb::stream& from, column& to) {
    const bool has_sign = !(to.flags & without_sign);
    const auto add = [&](double number) { to.numbers.push_back(number); };
    switch (to.type->items) {
        // The octet 0xFF gives -1 here, but 255 among the tinies.
        case bits: return add(static_cast<std::int8_t>(from.read_octet()));
        case tinies: return add(from.read_octet());
        case decimals:
        case binaries: return to.texts.push_back(from.read_octets());
        case texts: return to.texts.push_back(from.read_string());
        // Two calls of add() are needed. A single one around the conditional would give both
        // branches an unsigned type, and -1 would arrive as 4294967295.
        case longs: return has_sign ? add(from.read_long()) : add(from.read_ulong());
        case shorts: return has_sign ? add(from.read_short()) : add(from.read_ushort());
        case floats: return add(from.read_float());
        // Adds the day, then falls through to add the time, so that each row takes two numbers.
        case datetimes: add(from.read_double()); [[fallthrough]];
        case doubles:
        case days:
        case parts: return add(from.read_double());
    }
}

// ---- a result that has arrived

// Returns false when the cell has no such value.
bool read(const column& from, std::size_t row, extension::result_item& item) {
    switch (from.type->type) {
        case type_string: item.text = win::from_utf8(from.texts[row]); return true;
        case type_decimal: return take_decimal(from.texts[row], item.decimal);
        case type_date: return take_day(from.numbers[row], item.moment);
        case type_time: return take_part_of_day(from.numbers[row], item.moment);
        case type_datetime:
            // With row counted from 0, row 3 has its day in numbers[6] and its time in numbers[7].
            return take_day(from.numbers[2 * row], item.moment) &&
                   take_part_of_day(from.numbers[2 * row + 1], item.moment);
        default: item.number = from.numbers[row]; return true;
    }
}

// Owns the columns of a result that has been read and doesn't change them afterwards. Callers
// count rows and columns from 1, the vectors from 0.
class received_result
    : public interop::object<interop::answers<extension::itemised_result, OVIID_IOV_ResultSet>> {
  public:
    received_result(std::uint32_t rows, std::vector<column> columns)
        : rows_(rows), columns_(std::move(columns)) {}

    OVRESULT GetRowCount(std::uint32_t* count) override { return interop::give(count, rows_); }
    OVRESULT GetColumnCount(std::uint32_t* count) override {
        return interop::give(count, static_cast<std::uint32_t>(columns_.size()));
    }
    OVRESULT GetKind(std::uint32_t* kind) override { return interop::give(kind, std::uint32_t{1}); }

  private:
    OVRESULT describe(std::uint32_t number, extension::result_column& told) override {
        // For the number 0 the subtraction wraps to the largest value, so one comparison refuses
        // both 0 and numbers past the end.
        if (number - 1 >= columns_.size()) return OVRESULT_INVALID_ARGUMENT;
        const column& found = columns_[number - 1];
        // Decimals tell their precision in place of a length, the counterpart of what
        // result_copier::describe stores.
        told = {win::from_utf8(found.name), win::from_utf8(found.label), found.value_type(),
                found.type->type == type_decimal ? found.precision : found.length};
        return 0;
    }

    OVRESULT find(std::uint32_t row, std::uint32_t number, std::uint16_t type,
                  extension::result_item& item) override {
        if (row - 1 >= rows_ || number - 1 >= columns_.size()) return OVRESULT_INVALID_ARGUMENT;
        const column& found = columns_[number - 1];
        const bool is_unknown = found.type == &unknown_type;
        // A column of an unknown type can be asked for as anything but type_double, and is then
        // null. Other columns must be readable as the wanted type.
        if (is_unknown ? type == type_double : !extension::is_read_as(type, found.type->type))
            return OVRESULT_INVALID_ARGUMENT;
        // The order matters: an unknown column has no null flags that could be indexed.
        item.is_null = is_unknown || found.nulls[row - 1];
        // A null cell isn't converted, so whatever placeholder was sent for it can't make the call
        // fail. Otherwise a text that is no decimal or a number that is no day gives
        // OVRESULT_FAIL.
        return item.is_null || read(found, row - 1, item) ? 0 : OVRESULT_FAIL;
    }

    const std::uint32_t rows_;
    const std::vector<column> columns_;
};

// Null flags may be missing at the end. read_count() refuses counts that are too large for the message.
bool read_column(orb::stream& from, std::uint32_t rows, column& to) {
    to.flags = from.read_ulong();
    to.length = from.read_ulong();
    to.precision = from.read_ulong();
    to.name = from.read_string();
    to.label = from.read_string();
    const std::int32_t number = from.read_long();
    to.type = std::ranges::find(sql_types, number, &sql_type::number);
    if (to.type == std::end(sql_types)) to.type = &unknown_type;
    for (int items = 0; items < sequence_count; ++items) {
        if (to.type == &unknown_type) {
            // Serves only to tell read_cell the format. The values are dropped with it, but they
            // have to be read so that the stream reaches the next sequence.
            column passed{.type = std::ranges::find(sql_types, sequence(items), &sql_type::items)};
            for (std::uint32_t left = from.read_count(smallest_item[items]);
                 left && from.status() == orb::failure::none; --left)
                read_cell(from, passed);
            continue;
        }
        // With 3 rows and the SQL type 4, `longs` must have 3 items and the other eleven sequences
        // none. Any other count makes the whole result invalid, since find() indexes the values by
        // row without a further check.
        if (from.read_count(smallest_item[items]) != (items == to.type->items ? rows : 0)) return false;
        if (items != to.type->items) continue;
        for (std::uint32_t i = 0; i < rows && from.status() == orb::failure::none; ++i) read_cell(from, to);
    }
    // Read for unknown types as well, because the next column begins behind it.
    const std::string nulls = from.read_octets();
    if (from.status() != orb::failure::none) return false;
    if (to.type == &unknown_type) return true;
    // Rows without a flag count as not null: 3 rows with one flag leave rows 2 and 3 as values.
    to.nulls.resize(rows);
    for (std::size_t i = 0; i < std::min<std::size_t>(rows, nulls.size()); ++i) to.nulls[i] = nulls[i] != 0;
    return true;
}

// ---- any result, on its way

class result_copier {
  public:
    explicit result_copier(IOV_ResultSet& from) : from_(from) {}

    // Records while it asks the source, so after false `to` already holds a part of the result and
    // mustn't be sent.
    bool write(recording& to) {
        std::uint32_t columns = 0;
        if (from_.GetRowCount(&rows_) < 0 || from_.GetColumnCount(&columns) < 0) return false;
        to.add<&orb::stream::write_ulong>(rows_);
        to.add_count(columns);
        for (std::uint32_t i = 1; i <= columns; ++i)
            if (!write_column(to, i)) return false;
        return true;
    }

  private:
    bool describe(std::uint32_t number, column& to) {
        OVIString *name = nullptr, *label = nullptr;
        std::uint16_t type = 0;
        const bool is_told = from_.GetColumnMetaData(number, &name, &label, &type, &to.length, nullptr) >= 0;
        // Takes over both strings before anything can return, so that they are released on
        // failure, too. The text pointers below are valid only as long as these two live.
        const auto own_name = slots::counted<OVIString>::adopt(name),
                   own_label = slots::counted<OVIString>::adopt(label);
        const char16_t *const name_text = interop::text_of(name), *const label_text = interop::text_of(label);
        // The table has no entry for type_longlong, so this must precede the search. Its values
        // then travel as decimal text.
        if (type == type_longlong) type = type_decimal;
        // Column 3 without a name is sent as "col3".
        to.name = win::to_utf8(name_text ? name_text : shr::format(u"col%u", number));
        to.label = win::to_utf8(label_text ? label_text : u"");
        to.type = std::ranges::find_if(sql_types, [type](const sql_type& each) {
            return each.type == type || each.type_without_sign == type;
        });
        if (!is_told || to.type == std::end(sql_types)) return false;
        // A difference means that the entry was found by its type_without_sign: type_ulong finds
        // the entry of type_long and sets the flag.
        if (type != to.type->type) to.flags = without_sign;
        if (type == type_decimal) to.precision = to.length;
        // A length of 255 is still sent as 12, 256 as -1. Both use the sequence of texts, so only
        // the number changes.
        if (type == type_string && to.length > longest_short_text)
            to.type = std::ranges::find(sql_types, long_text, &sql_type::number);
        return true;
    }

    bool write_column(recording& to, std::uint32_t number) {
        column described;
        if (!describe(number, described)) return false;
        to.add<&orb::stream::write_ulong>(described.flags);
        to.add<&orb::stream::write_ulong>(described.length);
        to.add<&orb::stream::write_ulong>(described.precision);
        to.add_bytes<&orb::stream::write_string>(described.name);
        to.add_bytes<&orb::stream::write_string>(described.label);
        to.add<&orb::stream::write_long>(described.type->number);
        std::string nulls;
        for (int items = 0; items < sequence_count; ++items) {
            // Writes a count for each sequence, as read_column expects all twelve in order; those
            // that don't fit the type are empty.
            to.add_count(items == described.type->items ? rows_ : 0);
            for (std::uint32_t row = 1; items == described.type->items && row <= rows_; ++row) {
                cell value;
                bool is_null = true;
                if (read(row, number, described.value_type(), value, is_null) < 0) return false;
                nulls += is_null ? '\1' : '\0';
                // A null row gets a cell as well, since the reader wants exactly one item for each
                // row. The flag in `nulls` marks it.
                write_cell(to, described, value);
            }
        }
        to.add_bytes<&orb::stream::write_octets>(nulls);
        return true;
    }

    // Bytes are sent as null, since results can't express them.
    OVRESULT read(std::uint32_t row, std::uint32_t number, std::uint16_t type, cell& value, bool& is_null) {
        extension::result_item item;
        const OVRESULT done = extension::read_item(from_, row, number, sql::database_type(type), item);
        is_null = item.is_null;
        switch (type) {
            case type_blob: break;
            case type_string: value.text = win::to_utf8(item.text); break;
            // "0" keeps the text of a null cell a valid number for the other end.
            case type_decimal: value.text = is_null ? "0" : text_of(item.decimal); break;
            case type_date:
                // The moment of a null cell isn't converted; the number stays 0.
                if (!is_null) value.number = day_of(item.moment);
                break;
            case type_time:
                if (!is_null) value.number = part_of_day(item.moment);
                break;
            case type_datetime:
                if (!is_null) value = {day_of(item.moment), part_of_day(item.moment)};
                break;
            default: value.number = is_null ? 0 : item.number;
        }
        return done;
    }

    IOV_ResultSet& from_;
    std::uint32_t rows_ = 0;
};

}  // namespace

// No result is sent as one with no rows and no columns, so read_result returns an empty result for
// it, not a null pointer.
bool write_result(recording& to, IOV_ResultSet* result) {
    if (result) return result_copier(*result).write(to);
    to.add<&orb::stream::write_ulong>(0u);
    to.add_count(0);
    return true;
}

slots::counted<IOV_ResultSet> read_result(orb::stream& from) {
    // The fewest bytes of a column without rows: three numbers, two texts of 5, the SQL type,
    // twelve counts and the length of the null flags, 12 + 10 + 4 + 52 = 78. It lets read_count()
    // refuse a number of columns that the message can't hold.
    constexpr std::uint32_t smallest_column = 12 + 2 * 5 + 4 + 4 * (sequence_count + 1);
    const std::uint32_t rows = from.read_ulong();
    std::vector<column> columns;
    for (std::uint32_t left = from.read_count(smallest_column); left; --left)
        if (!read_column(from, rows, columns.emplace_back())) {
            // Marks the stream as failed also when it was read without trouble but the counts of a
            // column didn't agree with the rows.
            from.fail(orb::failure::marshal);
            return {};
        }
    if (from.status() != orb::failure::none) return {};
    // Without columns nothing backs the number of rows that was sent, so it becomes 0.
    return slots::counted<IOV_ResultSet>(
        slots::make<received_result>(columns.empty() ? 0 : rows, std::move(columns)));
}

}  // namespace appserver

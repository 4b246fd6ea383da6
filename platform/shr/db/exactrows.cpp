#include "shr/exactrows.h"

#include <unicode/utf16.h>

#include <cmath>

#include "shr/db/sqlitestatement.h"
#include "shr/smalldecimal.h"

namespace shr::db {

namespace {

// No view and no virtual table, and nothing happens to its new rows.
constexpr char16_t plain_table[] =
    u"select 1 from main.sqlite_master m where type = 'table' and rootpage and name = ? collate nocase and "
    u"not exists (select 1 from main.sqlite_master where type = 'trigger' and tbl_name = m.name "
    u"collate nocase) and "
    u"not exists (select 1 from temp.sqlite_master where tbl_name = m.name collate nocase)";

// Whether a column takes texts and null as they are, by the rules with which SQLite reads its type.
constexpr char16_t stored_column[] =
    u"select type not like '%int%' and (type = '' or type like '%char%' or type like '%clob%' or "
    u"type like '%text%' or type like '%blob%'), not \"notnull\" and not pk "
    u"from pragma_table_xinfo(?, 'main') where name = ? collate nocase and not hidden";

bool has_15_digits(const value& given) {
    constexpr std::int64_t too_many = small_decimal::power_of_ten[15];
    shr_dec exact;
    small_decimal::parts parts;
    if (given.type == type::double_) return is_in_text(given.number, exact);
    if (given.type != type::decimal) return given.integer > -too_many && given.integer < too_many;
    return small_decimal::take_apart(given.decimal, parts) && std::abs(parts.digits) < too_many;
}

value text_value(std::u16string_view text) {
    value made;
    made.text = text;
    return made;
}

}  // namespace

exact_rows::exact_rows(connection& over, std::u16string_view table, std::span<const std::u16string> columns) {
    // A name with a schema may be that of another file.
    if (over.product() != u"SQLite" || table.find(u'.') != table.npos) return;
    const std::u16string its_name = plain_name(table);
    statement asking = statement::repeated(over);
    const value name = text_value(its_name);
    value is_plain[] = {{type::int32}}, takes[] = {{type::boolean}, {type::boolean}};
    bool is_known = asking.execute(plain_table, {&name, 1}) && asking.fetch(is_plain);
    for (std::size_t i = 0; is_known && i < columns.size(); ++i) {
        const std::u16string column = plain_name(columns[i]);
        const value names[] = {name, text_value(column)};
        is_known = asking.execute(stored_column, names) && asking.fetch(takes);
        columns_.push_back({takes[0].integer != 0, takes[1].integer != 0});
    }
    if (!is_known) columns_.clear();
}

bool exact_rows::keep(std::span<const value> row) const {
    return row.size() == columns_.size() && std::ranges::equal(columns_, row, keeps);
}

bool exact_rows::keeps(const column& to, const value& given) {
    if (given.is_null) return to.takes_null;
    switch (given.type) {
        case type::text:
            return to.takes_texts && std::ranges::none_of(given.text, [](char16_t unit) {
                       return !unit || U16_IS_SURROGATE(unit);
                   });
        case type::date:
        case type::time:
        case type::datetime: return true;
        case type::real:
        case type::blob: return false;
        default: return has_15_digits(given);
    }
}

}  // namespace shr::db

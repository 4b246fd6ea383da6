#include "shr/exactrows.h"

#include <cmath>

#include "shr/db/sqlitestatement.h"
#include "shr/smalldecimal.h"

namespace shr::db {

namespace {

// Finds the table if it is no view and no virtual table, and has row numbers and no triggers.
constexpr char16_t plain_table[] =
    u"select 1 from main.sqlite_master m where type = 'table' and rootpage and name = ? collate nocase and "
    u"sql not like '%without%rowid%' and not exists "
    u"(select 1 from main.sqlite_master where type = 'trigger' and tbl_name = m.name collate nocase) and "
    u"not exists (select 1 from temp.sqlite_master where tbl_name = m.name collate nocase)";

// Whether a column takes texts and null as they are, by the rules with which SQLite reads its type.
constexpr char16_t stored_column[] =
    u"select type not like '%int%' and (type = '' or type like '%char%' or type like '%clob%' or "
    u"type like '%text%' or type like '%blob%'), not \"notnull\" and not pk, cid "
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
    // A schema before the name may mean another file.
    if (over.product() != u"SQLite" || table.find(u'.') != table.npos) return;
    const std::u16string table_name = plain_name(table);
    statement asking = statement::repeated(over);
    const value name = text_value(table_name);
    value is_plain[] = {{type::int32}}, found[] = {{type::boolean}, {type::boolean}, {type::int64}};
    bool is_known = asking.execute(plain_table, {&name, 1}) && asking.fetch(is_plain);
    for (std::size_t i = 0; is_known && i < columns.size(); ++i) {
        const std::u16string its_name = plain_name(columns[i]);
        const value names[] = {name, text_value(its_name)};
        is_known = asking.execute(stored_column, names) && asking.fetch(found) &&
                   // Each column may be named only once.
                   !std::ranges::count(columns_, found[2].integer, &column::number);
        columns_.push_back({found[0].integer != 0, found[1].integer != 0, found[2].integer});
    }
    if (!is_known) columns_.clear();
}

bool exact_rows::keeps(std::size_t column, const value& written) const {
    if (column >= columns_.size()) return false;
    if (written.is_null) return columns_[column].takes_null;
    // SQLite's driver ends a text at a 0, and changes halves of surrogate pairs.
    constexpr auto is_plain = [](char16_t unit) { return unit && unit < 0xD800; };
    switch (written.type) {
        case type::text: return columns_[column].takes_texts && std::ranges::all_of(written.text, is_plain);
        case type::date:
        case type::time:
        case type::datetime: return true;
        case type::real:
        case type::blob: return false;
        default: return has_15_digits(written);
    }
}

}  // namespace shr::db

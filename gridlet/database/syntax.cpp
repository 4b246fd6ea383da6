// Writes names for SQL, and makes definitions from a select.
#include <algorithm>

#include "access.h"
#include "compiler/syntax/scanner.h"
#include "shr/textview.h"

namespace gridlet {

namespace {

// Reserved words of SQL that are common as names of columns.
constexpr std::u16string_view reserved[] = {
    u"all",     u"and",    u"any",  u"as",     u"asc",    u"both", u"case",    u"check",   u"column",
    u"default", u"desc",   u"else", u"end",    u"except", u"for",  u"foreign", u"from",    u"grant",
    u"group",   u"having", u"in",   u"index",  u"into",   u"is",   u"join",    u"key",     u"left",
    u"limit",   u"not",    u"null", u"offset", u"on",     u"or",   u"order",   u"primary", u"references",
    u"right",   u"select", u"set",  u"table",  u"then",   u"to",   u"union",   u"unique",  u"update",
    u"user",    u"values", u"when", u"where",  u"with"};

bool is_plain(std::u16string_view name) {
    return std::ranges::all_of(name,
                               [](char16_t unit) {
                                   return (unit >= u'a' && unit <= u'z') || (unit >= u'A' && unit <= u'Z') ||
                                          unit == u'_' || (unit >= u'0' && unit <= u'9');
                               }) &&
           !name.empty() && !(name[0] >= u'0' && name[0] <= u'9');
}

}  // namespace

// Names that are in quotes already stay as they are.
std::u16string sql_name(std::u16string_view name) {
    const bool is_quoted = name.size() > 2 && name.starts_with(u'"') && name.ends_with(u'"') &&
                           name.substr(1, name.size() - 2).find(u'"') == name.npos;
    const bool is_reserved =
        std::ranges::any_of(reserved, [&](std::u16string_view each) { return same_name(each, name); });
    return is_quoted || (is_plain(name) && !is_reserved) ? std::u16string(name)
                                                         : shr::db::name_in_quotes(name);
}

std::u16string sql_name(const element& column) {
    const std::u16string_view source = column[property::source];
    return sql_name(source.empty() ? std::u16string_view(column.name) : source);
}

std::u16string free_name(std::u16string_view wanted, const definition& made) {
    std::u16string base;
    for (const char16_t unit : wanted) base += quillon::continues_name(unit) ? unit : u'_';
    if (base.empty() || !quillon::begins_name(base[0])) base = u"column_" + base;
    std::u16string name = base;
    for (int number = 2;; ++number) {
        quillon::report mistakes;
        const definition probe = read(u"long " + name, mistakes);
        if (mistakes.is_empty() && probe.elements.size() == 1 && !made.find(name)) return name;
        name = base + shr::digits(number);
    }
}

std::u16string definition_from_select(shr::db::connection& over, std::u16string_view select,
                                      std::u16string_view style, std::u16string& mistake) {
    const std::size_t end = select.find_last_not_of(u" \t\r\n;");
    select = select.substr(0, end == select.npos ? 0 : end + 1);
    shr::db::statement query(over);
    const shr::db::outcome described = query.describe(select);
    mistake = described.message;
    if (!described) return {};
    std::vector<shr::db::key_column> keys;
    const std::u16string_view table = over.find_table(select);
    if (!table.empty()) (void)over.find_keys(table, keys);  // a table may have no keys
    const bool is_postgresql = over.product() == u"PostgreSQL";
    definition made;
    std::vector<shr::db::column> columns(query.columns().begin(), query.columns().end());
    over.find_types(select, columns);
    std::vector<std::u16string> sources = over.find_sources(select);
    if (table.empty() || sources.size() != columns.size()) {
        sources.clear();
        for (const shr::db::column& each : columns) sources.push_back(each.name);
    }
    for (const shr::db::column& each : columns) {
        const std::u16string& source = sources[static_cast<std::size_t>(&each - columns.data())];
        if (each.type == type::blob) {
            mistake = u"Column " + each.name + u" holds a blob; leave it out of the select";
            return {};
        }
        element column{kinds::column, free_name(each.name, made), {kept_type(each.type), each.places}};
        // PostgreSQL turns names without quotes into small letters.
        const bool has_capitals = is_postgresql && std::ranges::any_of(source, [](char16_t unit) {
                                      return unit >= u'A' && unit <= u'Z';
                                  });
        if (has_capitals || column.name != source)
            column.set[property::source] = has_capitals ? shr::db::name_in_quotes(source) : source;
        const auto key = std::ranges::find(keys, source, &shr::db::key_column::name);
        if (key != keys.end()) column.set[property::key] = u"yes";
        if (key != keys.end() && key->is_generated) column.set[property::generated] = u"yes";
        made.elements.push_back(std::move(column));
    }
    const auto has_key = [&](const shr::db::key_column& key) {
        return std::ranges::count(sources, key.name);
    };
    if (!keys.empty() && std::ranges::all_of(keys, has_key)) made.table = table;
    made.select = select;
    if (made.elements.empty()) mistake = u"This is no select";
    if (!style.empty() && mistake.empty()) mistake = modify(made, u"gridlet " + std::u16string(style));
    return mistake.empty() ? write(made) : std::u16string();
}

}  // namespace gridlet

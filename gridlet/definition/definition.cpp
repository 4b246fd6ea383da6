#include "definition.h"

#include <algorithm>

#include "reader.h"
#include "shr/text.h"
#include "shr/textview.h"

namespace gridlet {

namespace {

constexpr std::pair<std::u16string_view, shr::db::type> types[] = {
    {u"string", shr::db::type::text},     {u"double", shr::db::type::double_},
    {u"real", shr::db::type::real},       {u"datetime", shr::db::type::datetime},
    {u"date", shr::db::type::date},       {u"time", shr::db::type::time},
    {u"decimal", shr::db::type::decimal}, {u"longlong", shr::db::type::int64},
    {u"long", shr::db::type::int32},      {u"ulong", shr::db::type::uint32},
    {u"boolean", shr::db::type::boolean}, {u"blob", shr::db::type::blob}};

constexpr std::pair<std::u16string_view, element_kind> words[] = {
    {u"computed", kinds::computed}, {u"text", kinds::text},     {u"line", kinds::line},  {u"box", kinds::box},
    {u"picture", kinds::picture},   {u"button", kinds::button}, {u"graph", kinds::graph}};

}  // namespace

std::optional<shr::db::type> find_type(std::u16string_view name) {
    for (const auto& [known, type] : types)
        if (known == name) return type;
    return {};
}

std::u16string name_of(const column_type& type) {
    const auto* found =
        std::ranges::find(types, type.type, &std::pair<std::u16string_view, shr::db::type>::second);
    std::u16string name(found->first);
    return type.detail < 0 ? name : name + u"{" + shr::digits(type.detail) + u"}";
}

std::u16string_view word_of(element_kind kind) {
    return std::ranges::find(words, kind, &std::pair<std::u16string_view, element_kind>::second)->first;
}

element_kind find_kind(std::u16string_view word) {
    for (const auto& [known, kind] : words)
        if (same_name(known, word)) return kind;
    return kinds::whole;
}

element* definition::find(std::u16string_view name) {
    auto found =
        std::ranges::find_if(elements, [&](const element& each) { return same_name(each.name, name); });
    return found == elements.end() ? nullptr : &*found;
}

band* definition::find_band(std::u16string_view name) {
    auto found = std::ranges::find_if(bands, [&](const band& each) { return same_name(each.name(), name); });
    return found == bands.end() ? nullptr : &*found;
}

std::vector<const element*> columns_of(const definition& given) {
    std::vector<const element*> columns;
    for (const element& each : given.elements)
        if (each.kind == kinds::column) columns.push_back(&each);
    return columns;
}

std::vector<column_type> types_of(const definition& given) {
    std::vector<column_type> types;
    for (const element* each : columns_of(given)) types.push_back(each->type);
    return types;
}

std::vector<std::size_t> key_columns(const definition& given) {
    const std::vector<const element*> columns = columns_of(given);
    std::vector<std::size_t> keys;
    for (std::size_t i = 0; i < columns.size(); ++i)
        if (columns[i]->is(property::key)) keys.push_back(i);
    return keys;
}

definition read(std::u16string_view text, quillon::report& mistakes) {
    definition made;
    reader(text, made, mistakes).read_definition();
    return made;
}

std::vector<value_pair> read_pairs(std::u16string_view list) {
    if (list.empty()) return {};  // most elements have no list
    quillon::report mistakes;
    definition none;
    std::vector<value_pair> all = reader(list, none, mistakes).read_pairs();
    return mistakes.is_empty() ? all : std::vector<value_pair>();
}

std::u16string modify(definition& changed, std::u16string_view lines) {
    definition made = changed;
    quillon::report mistakes;
    reader(lines, made, mistakes).read_changes();
    if (mistakes.is_empty()) changed = std::move(made);
    return text_of(mistakes, false);
}

std::u16string text_of(const quillon::report& mistakes, bool names_lines) {
    std::u16string told;
    for (const quillon::reported& each : mistakes.all()) {
        if (!told.empty()) told += u'\n';
        if (names_lines) told += u"Line " + shr::digits(each.line) + u": ";
        told += each.text;
    }
    return told;
}

}  // namespace gridlet

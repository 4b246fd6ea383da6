// What a Gridlet is: its columns and computed fields, its select, and how it looks.
//
// The text of an entry is read into this, and this writes the text again. A property is kept as the text that
// Describe gives: a text without its quotes, an expression as it was written.
//
// One list has the columns, in the order of the select, the computed fields and what is only drawn. Bands
// name what they show by its place there.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "compiler/messages.h"
#include "properties.h"
#include "shr/database.h"
#include "shr/textview.h"

namespace gridlet {

struct column_type {
    shr::db::type type = shr::db::type::text;
    std::int32_t detail = -1;  // the places of a decimal, the length of a string; -1: not told

    bool operator==(const column_type&) const = default;
};
// By its name in small letters.
std::optional<shr::db::type> find_type(std::u16string_view name);
std::u16string name_of(const column_type& type);
// The word before the name of a computed field, or of what is only drawn.
std::u16string_view word_of(element_kind kind);
element_kind find_kind(std::u16string_view word);  // `whole` for other words

struct element {
    element_kind kind = kinds::whole;
    std::u16string name;  // as written; found without regard to case
    column_type type;     // of a column
    std::map<property, std::u16string> set = {};
    std::uint32_t line = 0;  // of the text that it was read from

    std::u16string_view operator[](property each) const {
        auto found = set.find(each);
        return found == set.end() ? row_of(each).unset : std::u16string_view(found->second);
    }
    bool is(property each) const { return (*this)[each] == u"yes"; }
};

struct argument {
    std::u16string name;
    column_type type;
    bool is_array = false;
};

struct band {
    std::u16string kind;      // header, detail, summary or footer
    std::u16string group;     // the column of a group's band
    std::int32_t height = 0;  // 0: as high as what it shows
    std::u16string background = {};
    std::vector<std::size_t> shown = {};

    std::u16string name() const { return group.empty() ? kind : kind + u" " + group; }
};

struct crosstab {
    std::u16string row, column, expression;
    std::uint32_t line = 0;  // of the text that it was read from
};

struct definition {
    element whole{kinds::whole, u"gridlet", {}};
    std::u16string table;     // where changes go
    std::u16string select;    // without semicolon
    std::u16string document;  // of a letter: RTF or plain text
    std::vector<argument> arguments;
    std::vector<element> elements;
    std::vector<std::u16string> groups;  // columns, the highest level first
    std::optional<gridlet::crosstab> crosstab;
    std::vector<band> bands;

    element* find(std::u16string_view name);
    const element* find(std::u16string_view name) const { return const_cast<definition*>(this)->find(name); }
    band* find_band(std::u16string_view name);
};

// In the order of the select, and of the rows' columns.
std::vector<const element*> columns_of(const definition& given);
std::vector<column_type> types_of(const definition& given);
// The places of the keys among them.
std::vector<std::size_t> key_columns(const definition& given);

// A pair of the property "values".
struct value_pair {
    std::u16string stored, shown, written;
    bool is_text = false;  // what is stored; else a number
};
// Empty for what is no list of pairs.
std::vector<value_pair> read_pairs(std::u16string_view list);

using shr::same_name;

// What is made of a text with mistakes is not to be used.
definition read(std::u16string_view text, quillon::report& mistakes);
std::u16string write(const definition& given);
// A line for each, which names that of the definition.
std::u16string text_of(const quillon::report& mistakes, bool names_lines = true);

// "NAME" gives the whole line, "NAME PROPERTY" a value, "definition" all. Nothing for what isn't there.
std::optional<std::u16string> describe(const definition& given, std::u16string_view what);
// Each line is a name and properties with their values. Gives the mistakes; then nothing has changed.
std::u16string modify(definition& changed, std::u16string_view lines);

}  // namespace gridlet

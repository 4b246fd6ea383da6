// The definition of a Gridlet: its columns and computed fields, its select, and its look.
//
// read() makes it from the text of a library entry, and write() makes the text again. Properties are kept as
// the texts that describe() returns: texts without their quotes, expressions as they were written.
//
// One list holds the columns in the order of the select, the computed fields, and things that are only drawn.
// Bands refer to what they show by its index there.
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
    std::int32_t detail = -1;  // decimal places, or the length of a text; -1: not given

    bool operator==(const column_type&) const = default;
};
// `name` must be in small letters.
std::optional<shr::db::type> find_type(std::u16string_view name);
std::u16string name_of(const column_type& type);
// Returns the keyword that begins the line of a computed field or a drawn thing.
std::u16string_view word_of(element_kind kind);
element_kind find_kind(std::u16string_view word);  // `whole` for other words

struct element {
    element_kind kind = kinds::whole;
    std::u16string name;  // in its original case; the search ignores case
    column_type type;     // only for columns
    std::map<property, std::u16string> set = {};
    std::uint32_t line = 0;  // the line in the definition's text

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
    std::u16string group;     // the column of the band's group; empty for none
    std::int32_t height = 0;  // 0: high enough for its contents
    std::u16string background = {};
    std::vector<std::size_t> shown = {};

    std::u16string name() const { return group.empty() ? kind : kind + u" " + group; }
};

struct crosstab {
    std::u16string row, column, expression;
    std::uint32_t line = 0;  // the line in the definition's text
};

struct definition {
    element whole{kinds::whole, u"gridlet", {}};
    std::u16string table;     // where updates write
    std::u16string select;    // without semicolon
    std::u16string document;  // a letter's text: RTF or plain text
    std::vector<argument> arguments;
    std::vector<element> elements;
    std::vector<std::u16string> groups;  // columns, the highest level first
    std::optional<gridlet::crosstab> crosstab;
    std::vector<band> bands;

    element* find(std::u16string_view name);
    const element* find(std::u16string_view name) const { return const_cast<definition*>(this)->find(name); }
    band* find_band(std::u16string_view name);
};

// Return the columns in the order of the select, which is that of rows::columns().
std::vector<const element*> columns_of(const definition& given);
std::vector<column_type> types_of(const definition& given);
// Returns the indexes of the key columns in columns_of().
std::vector<std::size_t> key_columns(const definition& given);

// A pair of the property "values", such as "o" = "open". `written` is the whole pair as in the definition.
struct value_pair {
    std::u16string stored, shown, written;
    bool is_text = false;  // `stored` is a text, not a number
};
// Returns an empty list when the text is no list of pairs.
std::vector<value_pair> read_pairs(std::u16string_view list);

using shr::same_name;

// After mistakes the result must not be used.
definition read(std::u16string_view text, quillon::report& mistakes);
std::u16string write(const definition& given);
// Returns a line for each mistake, with its line number in the definition.
std::u16string text_of(const quillon::report& mistakes, bool names_lines = true);

// Returns the whole line of an element for "NAME", the value of one property for "NAME PROPERTY", and the
// whole text for "definition"; nullopt when there is no such thing.
std::optional<std::u16string> describe(const definition& given, std::u16string_view what);
// Each line has a name and properties with their values. Returns the mistakes; then nothing has changed.
std::u16string modify(definition& changed, std::u16string_view lines);

}  // namespace gridlet

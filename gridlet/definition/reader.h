// Parses definitions, and lines that change them. Words, texts and expressions are written as in scripts.
//
// Only the first mistake in a line is reported; the rest of the line is skipped.
#pragma once

#include <map>
#include <set>

#include "compiler/syntax/scanner.h"
#include "definition.h"

namespace gridlet {

class reader {
  public:
    reader(std::u16string_view text, definition& made, quillon::report& mistakes)
        : text_(text), made_(made), mistakes_(mistakes), scanner_(text, 1, names_, mistakes) {
        scanner_.move_to(0, 1);
        for (const band& each : made.bands) bands_.emplace(shr::folded(each.name()), bands_.size());
    }

    void read_definition();
    void read_changes();
    std::vector<value_pair> read_pairs();  // for a text that has only pairs

  private:
    using token_kind = quillon::token_kind;

    const quillon::token& peek(std::size_t ahead = 0) { return scanner_.peek(ahead); }
    bool at(token_kind kind) { return peek().is(kind); }
    bool at(std::u16string_view word) { return peek().word && peek().word->text == word; }
    bool take(token_kind kind) { return at(kind) && (scanner_.next(), true); }
    bool take(std::u16string_view word) { return at(word) && (scanner_.next(), true); }
    bool at_line_end() { return at(token_kind::line_end) || at(token_kind::end_of_text); }
    std::u16string spelling();
    void fail(quillon::message number, std::initializer_list<std::u16string_view> arguments);
    void expect(token_kind kind, std::u16string_view what);
    std::u16string take_name(std::u16string_view what);
    std::u16string take_text(std::u16string_view what);
    std::u16string take_number(std::u16string_view what);
    std::u16string take_expression();
    void end_line();

    void read_line();
    void read_table();
    void read_select();
    void read_document();
    std::u16string_view take_lines(std::u16string_view word, std::uint32_t first);
    void read_arguments();
    void read_group();
    void read_crosstab();
    void read_columns();
    void read_computed(band* shown_in);
    void read_band();
    void read_shown(band& in);
    bool read_type(column_type& type);
    void read_properties(element& of);
    void read_property(element& of, const property_row& row);
    std::u16string read_word(const property_row& row);
    std::u16string read_pairs(const property_row& row);
    value_pair take_pair(const property_row& row);
    void move_to_band(element& moved, const std::u16string& name);
    element* find(std::u16string_view name);
    element* add(element added);
    void show(band& in, std::size_t place);
    void check_groups();

    std::u16string_view text_;
    definition& made_;
    quillon::report& mistakes_;
    quillon::name_table names_;
    quillon::arena memory_;
    quillon::scanner scanner_;
    bool failed_ = false;
    std::map<std::u16string, std::size_t> places_, bands_;  // indexes of elements and bands by folded names
    std::set<std::u16string> arguments_;                    // folded names
    std::size_t known_elements_ = 0;                        // how many elements are in places_
    std::vector<std::uint32_t> group_lines_;                // the lines that name the groups
    std::vector<std::pair<std::uint32_t, std::u16string>> band_lines_;  // lines and groups of bands
};

}  // namespace gridlet

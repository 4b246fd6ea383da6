#include "reader.h"

#include <algorithm>
#include <charconv>

#include "compiler/syntax/parser.h"
#include "draw/papers.h"
#include "gridletgraph.h"
#include "shr/number.h"
#include "shr/textview.h"

namespace gridlet {

using quillon::message;

namespace {

bool is_band(std::u16string_view word) {
    return word == u"header" || word == u"detail" || word == u"summary" || word == u"footer";
}

// Whether the line is "end WORD". A comment may follow.
bool ends_text(std::u16string_view line, std::u16string_view word) {
    line = shr::trimmed(line);
    if (!same_name(line.substr(0, 3), u"end")) return false;
    const std::u16string_view rest = shr::trimmed(line.substr(3));
    return rest.size() + 3 < line.size() && same_name(rest.substr(0, word.size()), word) &&
           (rest.size() == word.size() || !quillon::continues_name(rest[word.size()]));
}

// Returns which values a property takes, for the error message; empty when `value` is allowed.
std::u16string what_fits(property each, const std::u16string& value) {
    const auto within = [&](int first, int last) {
        const std::int32_t number = shr_text_to_long(value.c_str());
        return number >= first && number <= last
                   ? u""
                   : u"a number from " + shr::digits(first) + u" to " + shr::digits(last);
    };
    switch (each) {
        case property::type: return within(1, static_cast<int>(graph_kind::columns_with_line));
        case property::border: return within(0, 3);
        case property::paper: {
            std::u16string papers = u"one of:";
            for (const draw::paper& known : draw::usual_papers()) {
                if (same_name(known.text, value)) return {};
                (papers += u' ') += known.text;
            }
            return papers;
        }
        default: return {};
    }
}

}  // namespace

void reader::read_definition() {
    while (!at(token_kind::end_of_text))
        if (!take(token_kind::line_end)) {
            read_line();
            end_line();
        }
    check_groups();
}

void reader::read_changes() {
    for (; !at(token_kind::end_of_text); end_line()) {
        if (at_line_end()) continue;
        element* found = at(u"gridlet") ? &made_.whole : find(spelling());
        if (!found) {
            fail(message::not_a_field, {spelling()});
            continue;
        }
        scanner_.next();
        read_properties(*found);
    }
}

std::u16string reader::spelling() {
    if (at(token_kind::line_end)) return u"the end of the line";
    if (at(token_kind::end_of_text)) return u"the end";
    return std::u16string(scanner_.text_of(peek()));
}

void reader::fail(message number, std::initializer_list<std::u16string_view> arguments) {
    if (!failed_) mistakes_.add(peek().line, number, arguments);
    failed_ = true;
}

void reader::expect(token_kind kind, std::u16string_view what) {
    if (!take(kind)) fail(message::expected_before, {what, spelling()});
}

std::u16string reader::take_name(std::u16string_view what) {
    if (!at(token_kind::name)) {
        fail(message::expected_before, {what, spelling()});
        return {};
    }
    if (peek().word->is_reserved) fail(message::reserved_word, {spelling()});
    return std::u16string(scanner_.text_of(scanner_.next()));
}

std::u16string reader::take_text(std::u16string_view what) {
    if (!at(token_kind::text)) {
        fail(message::property_value, {what, u"a text in quotes", spelling()});
        return {};
    }
    const quillon::token taken = scanner_.next();
    return quillon::without_escapes(scanner_.text_of(taken), taken.line, mistakes_);
}

std::u16string reader::take_number(std::u16string_view what) {
    std::string digits(take(token_kind::minus), '-');
    const std::u16string written = spelling();
    digits.append(written.begin(), written.end());
    std::int32_t number = 0;
    if (!at(token_kind::whole_number) ||
        std::from_chars(digits.data(), digits.data() + digits.size(), number).ec != std::errc())
        fail(message::property_value, {what, u"a whole number", written});
    else
        scanner_.next();
    return shr::digits(number);
}

std::u16string reader::take_expression() {
    const std::uint32_t start = peek().start, first = peek().line;
    std::uint32_t place = start, line = first;
    const std::size_t told = mistakes_.all().size();
    quillon::parser(text_, 1, names_, memory_, mistakes_).parse_part(place, line);
    scanner_.move_to(place, line);
    failed_ |= mistakes_.all().size() != told;
    return std::u16string(text_.substr(start, place - start));
}

void reader::end_line() {
    if (!at_line_end()) fail(message::more_than_a_statement, {spelling()});
    if (failed_) {
        const std::size_t end = std::min(text_.find(u'\n', scanner_.taken_end()), text_.size());
        scanner_.move_to(static_cast<std::uint32_t>(end), scanner_.taken_line());
    }
    take(token_kind::line_end);
    failed_ = false;
}

void reader::read_line() {
    if (!at(token_kind::name)) return fail(message::no_gridlet_line, {spelling()});
    if (is_band(peek().word->text)) return read_band();
    if (take(u"update")) return read_table();
    if (take(u"retrieve")) return read_select();
    if (take(u"document")) return read_document();
    if (take(u"group")) return read_group();
    if (take(u"crosstab")) return read_crosstab();
    if (take(u"gridlet")) return read_properties(made_.whole);
    if (take(u"computed")) return read_computed(nullptr);
    read_columns();
}

// Reads a table's name, which may have a schema and quotes. Only reserved words of the language need quotes,
// not those of the database.
void reader::read_table() {
    const std::uint32_t start = peek().start;
    do {
        if (!take(token_kind::text)) expect(token_kind::name, u"The name of a table");
    } while (!failed_ && take(token_kind::dot));
    if (!made_.table.empty()) fail(message::declared_twice, {u"update"});
    if (!failed_) made_.table = text_.substr(start, scanner_.taken_end() - start);
}

void reader::read_select() {
    const std::uint32_t first = peek().line;
    if (!made_.select.empty()) fail(message::declared_twice, {u"retrieve"});
    if (at(token_kind::open_parenthesis)) read_arguments();
    if (failed_) return;
    std::u16string_view select = take_lines(u"retrieve", first);
    if (select.ends_with(u';')) select = shr::trimmed(select.substr(0, select.size() - 1));
    made_.select = select;
}

// Reads a letter's text. Its lines are indented as the first one is: that many blanks are removed from each.
void reader::read_document() {
    if (!made_.document.empty()) return fail(message::declared_twice, {u"document"});
    std::u16string_view lines = take_lines(u"document", scanner_.taken_line());
    const std::size_t start = lines.empty() ? 0 : static_cast<std::size_t>(lines.data() - text_.data()),
                      before = start - (text_.rfind(u'\n', start) + 1);
    while (!lines.empty()) {
        const std::size_t end = std::min(lines.find(u'\n'), lines.size() - 1) + 1;
        made_.document += lines.substr(0, end);
        lines.remove_prefix(end);
        lines.remove_prefix(std::min({before, lines.find_first_not_of(u" \t"), lines.size()}));
    }
}

// Takes lines up to "end WORD" as they are: SQL, or the text of a letter.
std::u16string_view reader::take_lines(std::u16string_view word, std::uint32_t first) {
    const std::uint32_t start = scanner_.taken_end();
    std::uint32_t line = scanner_.taken_line();
    for (std::size_t place = start; place < text_.size(); ++line) {
        const std::size_t end = std::min(text_.find(u'\n', place), text_.size());
        if (ends_text(text_.substr(place, end - place), word)) {
            scanner_.move_to(static_cast<std::uint32_t>(place), line);
            scanner_.next();
            scanner_.next();
            return shr::trimmed(text_.substr(start, place - start));
        }
        place = end + 1;
    }
    mistakes_.add(
        first, message::not_closed,
        {u"\"" + std::u16string(word) + u"\"", shr::digits(first), u"\"end " + std::u16string(word) + u"\""});
    scanner_.move_to(static_cast<std::uint32_t>(text_.size()), line);
    return {};
}

// ( TYPE NAME [ "[]" ], ... )
void reader::read_arguments() {
    expect(token_kind::open_parenthesis, u"\"(\"");
    while (!failed_ && !at(token_kind::close_parenthesis)) {
        argument made;
        if (at(u"blob")) return fail(message::unknown_type, {spelling()});
        if (!read_type(made.type)) return;
        made.name = take_name(u"The name of an argument");
        if (take(token_kind::open_bracket)) {
            made.is_array = true;
            expect(token_kind::close_bracket, u"\"]\"");
        }
        if (!arguments_.insert(shr::folded(made.name)).second) fail(message::declared_twice, {made.name});
        made_.arguments.push_back(std::move(made));
        if (!take(token_kind::comma)) break;
    }
    expect(token_kind::close_parenthesis, u"\")\"");
}

void reader::read_group() {
    group_lines_.push_back(peek().line);
    made_.groups.push_back(take_name(u"The name of a column"));
}

void reader::read_crosstab() {
    crosstab made;
    made.line = peek().line;
    made.row = take_name(u"The name of a column");
    if (!take(u"by")) fail(message::expected_before, {u"\"by\"", spelling()});
    made.column = take_name(u"The name of a column");
    if (failed_) return;
    made.expression = take_expression();
    if (made_.crosstab) fail(message::declared_twice, {u"crosstab"});
    made_.crosstab = std::move(made);
}

// NAME [ "{" NUMBER "}" ]
bool reader::read_type(column_type& type) {
    const auto found = at(token_kind::name) ? find_type(peek().word->text) : std::nullopt;
    if (!found) {
        fail(message::unknown_type, {spelling()});
        return false;
    }
    scanner_.next();
    type.type = *found;
    if (!at(token_kind::open_brace)) return true;
    const bool is_text = type.type == shr::db::type::text;
    if (!is_text && type.type != shr::db::type::decimal)
        fail(message::expected_before, {u"A name", u"\"{\""});
    scanner_.next();
    const std::u16string digits = take_number(u"A type");
    type.detail = failed_ ? -1 : shr_text_to_long(digits.c_str());
    if (!failed_ && (is_text ? type.detail < 1 : type.detail < 0 || type.detail > shr_dec_max_scale))
        fail(message::property_value, {u"The type", u"another number", digits});
    expect(token_kind::close_brace, u"\"}\"");
    return !failed_;
}

// TYPE NAME, NAME ... or TYPE NAME [= VALUE] PROPERTIES
void reader::read_columns() {
    column_type type;
    if (!find_type(peek().word->text)) return fail(message::no_gridlet_line, {spelling()});
    if (!read_type(type)) return;
    const element_kind kind = type.type == shr::db::type::blob ? kinds::document : kinds::column;
    element* added;
    do {
        added = add({kind, take_name(u"The name of a column"), type});
        if (!added) return;
    } while (take(token_kind::comma));
    if (kind == kinds::column && take(token_kind::equal)) added->set[property::value] = take_expression();
    if (!failed_) read_properties(*added);
}

// NAME = EXPRESSION PROPERTIES
void reader::read_computed(band* shown_in) {
    element* added = add({kinds::computed, take_name(u"The name of a computed field"), {}});
    if (!added) return;
    expect(token_kind::equal, u"\"=\"");
    if (failed_) return;
    added->set[property::value] = take_expression();
    if (shown_in) show(*shown_in, made_.elements.size() - 1);
    if (!failed_) read_properties(*added);
}

// KIND [GROUP] [HEIGHT] [background COLOUR], then a line for each thing that is shown, up to "end KIND".
void reader::read_band() {
    const std::uint32_t first = peek().line;
    band made{std::u16string(scanner_.next().word->text), {}};
    const bool can_be_of_group = made.kind == u"header" || made.kind == u"footer";
    if (can_be_of_group && at(token_kind::name) && !at(u"background"))
        made.group = take_name(u"The name of a group");
    if (!at_line_end() && !at(u"background")) made.height = shr_text_to_long(take_number(made.kind).c_str());
    if (take(u"background")) made.background = take_number(u"background");
    if (!bands_.emplace(shr::folded(made.name()), made_.bands.size()).second)
        fail(message::declared_twice, {made.name()});
    const std::u16string kind = made.kind;
    if (!made.group.empty()) band_lines_.emplace_back(first, made.group);
    made_.bands.push_back(std::move(made));
    for (end_line(); !at(token_kind::end_of_text) && !at(u"end"); end_line())
        if (!at_line_end()) read_shown(made_.bands.back());
    if (!take(u"end"))
        mistakes_.add(first, message::not_closed,
                      {u"\"" + kind + u"\"", shr::digits(first), u"\"end " + kind + u"\""});
    else if (!take(kind))
        fail(message::expected_before, {u"\"" + kind + u"\"", spelling()});
}

void reader::read_shown(band& in) {
    if (!at(token_kind::name)) return fail(message::not_a_field, {spelling()});
    if (take(u"computed")) return read_computed(&in);
    const element_kind kind = find_kind(peek().word->text);
    element* found;
    if (kind == kinds::whole) {
        found = find(spelling());
        if (!found || !(found->kind & kinds::field)) return fail(message::not_a_field, {spelling()});
        scanner_.next();
    } else {
        scanner_.next();
        found = add({kind, take_name(u"A name"), {}});
        if (found && at(token_kind::text)) found->set[property::text] = take_text(found->name);
    }
    if (!found) return;
    show(in, static_cast<std::size_t>(found - made_.elements.data()));
    if (!failed_) read_properties(*found);
}

// Finds the same element as `definition::find`, but by an index: that function goes through all elements each
// time.
element* reader::find(std::u16string_view name) {
    for (std::size_t& known = known_elements_; known < made_.elements.size(); ++known)
        places_.emplace(shr::folded(made_.elements[known].name), known);
    const auto found = places_.find(shr::folded(name));
    return found == places_.end() ? nullptr : &made_.elements[found->second];
}

// Returns null when the name is taken.
element* reader::add(element added) {
    if (failed_) return nullptr;
    // These words mean something else where a name may stand: in the lines of a band, in Modify and in
    // Describe.
    const bool is_word = find_kind(added.name) != kinds::whole || same_name(added.name, u"gridlet") ||
                         same_name(added.name, u"definition");
    if (is_word) fail(message::reserved_word, {added.name});
    if (find(added.name)) fail(message::declared_twice, {added.name});
    if (failed_) return nullptr;
    added.line = peek().line;
    made_.elements.push_back(std::move(added));
    return &made_.elements.back();
}

void reader::show(band& in, std::size_t place) {
    element& shown = made_.elements[place];
    if (shown.set.contains(property::band)) return fail(message::shown_twice, {shown.name});
    shown.set[property::band] = in.name();
    in.shown.push_back(place);
}

void reader::read_properties(element& of) {
    while (!failed_ && !at_line_end()) {
        const property_row* row = at(token_kind::name) ? find_property(peek().word->text, of.kind) : nullptr;
        if (!row) return fail(message::no_property, {of.name, spelling()});
        scanner_.next();
        read_property(of, *row);
    }
}

void reader::read_property(element& of, const property_row& row) {
    const std::u16string written = spelling();
    std::u16string value;
    switch (row.takes) {
        case property_value::number: value = take_number(row.name); break;
        case property_value::text: value = take_text(row.name); break;
        case property_value::expression: value = take_expression(); break;
        case property_value::pairs: value = read_pairs(row); break;
        case property_value::band: return move_to_band(of, take_text(row.name));
        default: value = read_word(row);
    }
    if (const std::u16string wanted = what_fits(row.property, value); !failed_ && !wanted.empty())
        fail(message::property_value, {row.name, wanted, written});
    if (!failed_) of.set[row.property] = std::move(value);
}

// Reads a word that the property allows. A yes-or-no property without a value means yes.
std::u16string reader::read_word(const property_row& row) {
    const std::u16string_view words = words_of(row.takes);
    const std::u16string word = at(token_kind::name) ? std::u16string(peek().word->text) : u"";
    if (!word.empty() && (u" " + std::u16string(words)).find(u" " + word + u" ") != word.npos) {
        scanner_.next();
        return word;
    }
    if (row.takes != property_value::yes_or_no)
        fail(message::property_value,
             {row.name, u"one of: " + std::u16string(shr::trimmed(words)), spelling()});
    return u"yes";
}

// STORED = "SHOWN"; STORED is a text or a number.
value_pair reader::take_pair(const property_row& row) {
    value_pair made;
    const std::uint32_t start = peek().start;
    if (take(token_kind::minus)) made.stored = u"-";
    made.is_text = made.stored.empty() && at(token_kind::text);
    if (!made.is_text && !at(token_kind::whole_number) && !at(token_kind::decimal_number))
        fail(message::property_value, {row.name, u"texts and numbers", spelling()});
    if (failed_) return made;
    made.stored += made.is_text ? take_text(row.name) : std::u16string(scanner_.text_of(scanner_.next()));
    expect(token_kind::equal, u"\"=\"");
    if (!failed_) made.shown = take_text(row.name);
    made.written = text_.substr(start, scanner_.taken_end() - start);
    return made;
}

std::u16string reader::read_pairs(const property_row& row) {
    std::u16string list;
    do (list += list.empty() ? u"" : u", ") += take_pair(row).written;
    while (!failed_ && take(token_kind::comma));
    return list;
}

std::vector<value_pair> reader::read_pairs() {
    std::vector<value_pair> all;
    if (at(token_kind::end_of_text)) return all;
    do all.push_back(take_pair(row_of(property::values)));
    while (!failed_ && take(token_kind::comma));
    if (!at(token_kind::end_of_text)) fail(message::expected_before, {u"\",\"", spelling()});
    return all;
}

void reader::move_to_band(element& moved, const std::u16string& name) {
    if (failed_) return;
    const auto to = bands_.find(shr::folded(name));
    if (to == bands_.end()) return fail(message::no_such_band, {name});
    const auto place = static_cast<std::size_t>(&moved - made_.elements.data());
    for (band& each : made_.bands) std::erase(each.shown, place);
    moved.set.erase(property::band);
    show(made_.bands[to->second], place);
}

// Checks the names of groups at the end, since groups may stand before their columns.
void reader::check_groups() {
    for (std::size_t i = 0; i < made_.groups.size(); ++i) {
        const element* found = find(made_.groups[i]);
        if (!found || !(found->kind & (kinds::column | kinds::computed)))
            mistakes_.add(group_lines_[i], message::not_a_field, {made_.groups[i]});
    }
    std::set<std::u16string> groups;
    for (const std::u16string& each : made_.groups) groups.insert(shr::folded(each));
    for (const auto& named : band_lines_)
        if (!groups.contains(shr::folded(named.second)))
            mistakes_.add(named.first, message::no_group_of_band, {named.second});
}

}  // namespace gridlet

// SELECTBLOB and UPDATEBLOB. The database gets them as a SELECT and an UPDATE, whose blob is a column or a
// parameter like others. Events are shown another text, with literals, which never decides what runs.
#include "engine/errornumbers.h"
#include "rows.h"
#include "shr/textview.h"
#include "sql/embeddedsql.h"

using namespace sql;

namespace {

constexpr std::size_t nowhere = std::u16string_view::npos, longest_preview = 1024;

// Replaces the first word of the text.
std::u16string with_verb(std::u16string_view verb, std::u16string_view text) {
    return std::u16string(verb).append(text.substr(std::min(text.find(u' '), text.size())));
}

// `sought` is in small letters.
std::size_t find_any_case(std::u16string_view text, std::u16string_view sought) {
    std::u16string small(text);
    shr::make_lower(small);
    return small.find(sought);
}

// Returns the name behind the first blank from there on. It ends at a blank or comma, but quotations and
// parentheses belong to it, also a parenthesis that follows a blank.
std::u16string_view name_behind(std::u16string_view text, std::size_t from) {
    std::size_t begin = text.find_first_not_of(u' ', text.find(u' ', from));
    if (begin == nowhere) return {};
    std::size_t end = begin;
    bool is_quoted = false;
    for (int depth = 0; end < text.size(); ++end) {
        char16_t unit = text[end];
        if (unit == u'\'') is_quoted = !is_quoted;
        if (is_quoted) continue;
        depth += (unit == u'(') - (unit == u')');
        bool goes_on = unit == u' ' && shr::trim_left(text.substr(end)).starts_with(u'(');
        if (depth <= 0 && !goes_on && (unit == u' ' || unit == u',' || unit == u'=')) break;
    }
    return text.substr(begin, end - begin);
}

// Returns "SELECTBLOB", the column, and the text with blanks for all before its "from".
std::u16string select_preview(std::u16string text) {
    std::u16string preview = u"SELECTBLOB " + std::u16string(name_behind(text, 0)) + u' ';
    if (std::size_t from = find_any_case(text, u" from "); from != nowhere) text.replace(0, from, from, u' ');
    return preview + text;
}

std::u16string update_preview(std::u16string_view text) {
    std::size_t set = find_any_case(text, u" set "), where = find_any_case(text, u"where ");
    std::u16string preview = u"UPDATEBLOB ";
    preview.append(name_behind(text, 0)).append(u" set ");
    if (set != nowhere) preview += name_behind(text, set + 1);
    return preview.append(u" = ? ").append(text.substr(std::min(where, text.size())));
}

// Returns the text with its parameters written into it, except for those that are always bound.
std::u16string written_out(const rtdb_transaction& over, const command& statement, std::u16string_view verb,
                           std::size_t always_bound) {
    return with_verb(verb,
                     statement.with_literals(*over.connection, always_bound).value_or(statement.text()));
}

}  // namespace

std::int32_t rtdb_selectblob(COB_THIS* session, std::uint32_t reference, std::uint32_t input_count,
                             std::uint32_t into_count, const value_record* inputs, const value_record* into,
                             OB_OBJECT* transaction) {
    connected over = connect_through(session, transaction);
    if (!over) return over.answer;
    stored_select select(session, reference, input_count, {into, into_count});
    if (select.variables.type(0) != type_blob) return refuse(*over, error::no_blob, select.text), 1;

    command query(with_verb(u"select", select.text));
    if (!query.take_values(*over, {inputs, input_count})) return 1;
    std::u16string preview = select_preview(written_out(*over, query, u"SELECTBLOB", 0));
    query.show_as(statement_kind::select, preview.substr(0, longest_preview));
    rtdb_select_into(*over, query, select.variables);
    return 1;
}

std::int32_t rtdb_updateblob(COB_THIS* session, std::uint32_t reference, std::uint32_t input_count,
                             const value_record* inputs, OB_OBJECT* transaction, const value_record* blob) {
    connected over = connect_through(session, transaction);
    if (!over) return over.answer;
    const ob_conpool& pool = current_pool(session);
    std::u16string text = stored_text(pool, item_at<record>(pool, reference), input_count + 1);
    if (blob->type != type_blob || blob->is_array()) return refuse(*over, error::no_blob, text), 1;
    if (blob->is_null()) return refuse(*over, error::null_blob, text), 1;

    std::vector<value_record> values{*blob};
    values.insert(values.end(), inputs, inputs + input_count);
    command change(with_verb(u"update", text));
    if (!change.take_values(*over, values, 1)) return 1;
    std::u16string preview = update_preview(written_out(*over, change, u"UPDATEBLOB", 1));
    change.show_as(statement_kind::update, preview.substr(0, longest_preview));
    rtdb_execute_sql(*over, change);
    return 1;
}

/*
 * Splits an SQL text into words, quotes, markers and signs and answers questions about it from
 * that list, without a full parser. The constructor of sql_text goes through the text once:
 * first_token cuts off the next piece, and comments are dropped. Tokens are views into the
 * caller's characters, so the text must outlive the object and the views it returns. The questions
 * look at neighbouring tokens or at the first words of statements, while for_driver puts the text
 * together again from the tokens and the gaps between them.
 */
#include "shr/db/sqltext.h"

#include <unicode/utf16.h>

#include <algorithm>

#include "shr/texts/numbertext.h"

namespace shr::db {

namespace {

// Bit 32 turns capitals into small letters. Units from 0x80 on count as letters, so a name in
// another script, or both halves of a surrogate pair, stays inside one word.
bool is_letter(char16_t unit) {
    return ((unit | 32) >= u'a' && (unit | 32) <= u'z') || unit == u'_' || unit >= 0x80;
}
bool continues_word(char16_t unit) { return is_letter(unit) || is_digit(unit) || unit == u'$'; }

// These return the length of the quote or comment that a text begins with. If unclosed, it goes to the end.
std::size_t length_through(std::u16string_view text, std::u16string_view end, std::size_t from) {
    std::size_t place = text.find(end, from);
    return place == text.npos ? text.size() : place + end.size();
}

// A doubled quote stays inside: in `'a''b'` the one at 2 is followed by another at 3, so the
// search goes on, and the one at 5 ends it with length 6. With has_escapes a backslash hides the
// unit behind it.
std::size_t quote_length(std::u16string_view text, bool has_escapes) {
    for (std::size_t at = 1; at < text.size(); ++at) {
        if (has_escapes && text[at] == u'\\')
            ++at;
        else if (text[at] == text[0] && (++at == text.size() || text[at] != text[0]))
            return at;
    }
    return text.size();
}

std::size_t nested_comment_length(std::u16string_view text) {
    std::size_t at = 0;
    int depth = 0;
    do {
        int step = text.substr(at, 2) == u"/*" ? 1 : text.substr(at, 2) == u"*/" ? -1 : 0;
        depth += step;
        at += step ? 2 : 1;
    } while (depth && at < text.size());
    return at;
}

// Returns the length of a quote $tag$ ... $tag$; 0 when the text begins with none.
std::size_t dollar_quote_length(std::u16string_view text) {
    // A digit can't begin the tag, so the parameter `$1` is no quote. An empty tag, as in `$$`, is
    // one.
    std::size_t at = 1;
    while (at < text.size() && (is_letter(text[at]) || (at > 1 && is_digit(text[at])))) ++at;
    if (at == text.size() || text[at] != u'$') return 0;
    // The opening with both its dollars is also the closing: for `$a$x$a$` the search for `$a$`
    // starts at 3 and the length is 7.
    return length_through(text, text.substr(0, at + 1), at + 1);
}

// The text must not be empty, since its first unit is read. A token has at least one unit, which
// lets the constructor's loop come to an end. Quotes and comments are tried before words and
// signs, or their content would be read as SQL.
token first_token(std::u16string_view text, dialect spoken) {
    using enum token::kind;
    auto take = [&](token::kind what, std::size_t length) { return token{what, text.substr(0, length)}; };
    const char16_t first = text[0];
    if (first == u'?') return take(marker, 1);
    if (first == u'\'' || first == u'"') return take(quoted, quote_length(text, false));
    if (text.starts_with(u"--")) return take(comment, length_through(text, u"\n", 2));
    if (spoken == dialect::postgresql) {
        if (text.starts_with(u"/*")) return take(comment, nested_comment_length(text));
        // This must come before the words. Otherwise E would be a word of its own, and the quote
        // behind it would be read without escapes and end too early in `E'a\'b'`.
        if (text.starts_with(u"E'") || text.starts_with(u"e'"))
            return take(quoted, 1 + quote_length(text.substr(1), true));
        // Length 0 falls through, so `$1` becomes the sign `$` and the word `1`.
        if (std::size_t length = first == u'$' ? dollar_quote_length(text) : 0) return take(quoted, length);
    } else {
        if (text.starts_with(u"/*")) return take(comment, length_through(text, u"*/", 2));
        if (first == u'`') return take(quoted, quote_length(text, false));
        if (first == u'[' && spoken == dialect::sqlite) return take(quoted, length_through(text, u"]", 1));
    }
    // Longer operators fall apart into single signs: `::` gives two, `->>` three.
    if (!is_letter(first) && !is_digit(first)) return take(sign, 1);
    // Numbers are words as well, and `1.5` becomes `1`, `.` and `5`.
    return take(word,
                static_cast<std::size_t>(std::ranges::find_if_not(text, continues_word) - text.begin()));
}

// Returns PostgreSQL's cast for a parameter. A text gets none, so that it can be a date or a label of an
// enumeration, unless it is tested with IS, where nothing else tells its type.
std::u16string_view cast_for(type given, bool is_tested) {
    if (given == type::double_) return u"::float8";
    if (given == type::real) return u"::float4";
    if (is_tested && given == type::blob) return u"::bytea";
    if (is_tested && (given == type::text || given == type::boolean)) return u"::text";
    return {};
}

// EXEC counts as well, since a procedure may be executed in the middle of a batch.
bool changes_data(const token& each) {
    // The word counts wherever it stands, so a DELETE inside a WITH is found, and so is the UPDATE
    // of `for update`.
    constexpr std::string_view words[] = {"insert", "update", "delete", "merge", "into", "exec", "execute"};
    return std::ranges::any_of(words, [&](std::string_view word) { return each.is(word); });
}

// Whether a word before a parenthesis names no function, or one that changes nothing that is rolled back.
bool is_harmless(const token& before) {
    // only_reads takes a word that is missing here for a function that may write. A new entry must
    // therefore be sure not to.
    constexpr std::string_view words[] = {
        "all",       "and",        "any",      "array_agg", "as",        "avg",     "by",        "cast",
        "ceil",      "char",       "coalesce", "concat",    "count",     "currval", "date_part", "date_trunc",
        "decimal",   "distinct",   "else",     "except",    "exists",    "extract", "filter",    "floor",
        "from",      "greatest",   "having",   "in",        "intersect", "join",    "lastval",   "lateral",
        "least",     "left",       "length",   "like",      "limit",     "lower",   "max",       "min",
        "mod",       "nextval",    "not",      "now",       "nullif",    "numeric", "on",        "or",
        "over",      "position",   "power",    "rank",      "replace",   "right",   "round",     "row_number",
        "select",    "string_agg", "substr",   "substring", "sum",       "then",    "to_char",   "to_date",
        "to_number", "trim",       "union",    "upper",     "using",     "values",  "varchar",   "when",
        "where"};
    // A sign before the parenthesis, as in `((`, is no call. A quoted name isn't looked up and
    // counts as a possible one.
    return before.what != token::kind::word
               ? before.what == token::kind::sign
               : std::ranges::any_of(words, [&](auto word) { return before.is(word); });
}

bool ends_transaction(std::span<const token> statement, dialect spoken) {
    const auto begins_with = [&](std::string_view word) {
        return !statement.empty() && statement[0].is(word);
    };
    // `rollback to a` goes back to a savepoint and leaves the transaction open.
    if (begins_with("rollback"))
        return std::ranges::none_of(statement, [](const token& each) { return each.is("to"); });
    // `prepare transaction 'a'` takes the transaction away from the session, while `prepare a as
    // ...` merely names a statement.
    if (begins_with("prepare")) return statement.size() > 1 && statement[1].is("transaction");
    // In other databases END closes a block of statements.
    return begins_with("commit") ||
           (spoken != dialect::standard && (begins_with("end") || begins_with("abort")));
}

}  // namespace

bool token::is(std::string_view word) const {
    // The bit that makes a letter small would change an underscore.
    return what == kind::word &&
           std::ranges::equal(text, word, [](char16_t a, char b) { return a == b || (a | 32) == b; });
}

sql_text::sql_text(std::u16string_view text, dialect spoken) : text_(text), spoken_(spoken) {
    tokens_.reserve(32);
    while (!text.empty()) {
        if (text[0] <= u' ') {
            text.remove_prefix(1);
            continue;
        }
        token next = first_token(text, spoken);
        // A comment is still cut from the text below, so two neighbours in the list may have one
        // between them.
        if (next.what != token::kind::comment) tokens_.push_back(next);
        // One semicolon is enough, even at the end, so the flag means that a second statement is
        // possible. While it is false, has_statement and behind_transaction can do without a
        // search.
        has_several_ |= next.is(u';');
        markers_ += next.what == token::kind::marker;
        text.remove_prefix(next.text.size());
    }
}

bool sql_text::begins_with(std::initializer_list<std::string_view> words) const {
    return !tokens_.empty() && std::ranges::any_of(words, [&](auto word) { return tokens_[0].is(word); });
}

// The spans point into tokens_ and last no longer than the object. Empty statements are left out:
// `;a;;b;` gives a and b. So each span has a first token, on which only_reads relies.
std::vector<std::span<const token>> sql_text::statements() const {
    const auto is_end = [](const token& each) { return each.is(u';'); };
    std::vector<std::span<const token>> all;
    for (auto at = tokens_.begin(); (at = std::find_if_not(at, tokens_.end(), is_end)) != tokens_.end();) {
        const auto end = std::find_if(at, tokens_.end(), is_end);
        all.emplace_back(at, end);
        at = end;
    }
    return all;
}

bool sql_text::has_statement(std::initializer_list<std::string_view> first_words) const {
    if (begins_with(first_words)) return true;
    // The first statement was checked above; later ones begin right behind a semicolon.
    return has_several_ && std::ranges::adjacent_find(tokens_, [&](const token& a, const token& b) {
                               return a.is(u';') &&
                                      std::ranges::any_of(first_words, [&](auto word) { return b.is(word); });
                           }) != tokens_.end();
}

bool sql_text::is_for_update() const {
    return std::ranges::adjacent_find(tokens_, [](const token& a, const token& b) {
               // `key` is for the form `for no key update`.
               return (a.is("for") || a.is("key")) && b.is("update");
           }) != tokens_.end();
}

// Doubt counts as writing: for PostgreSQL `select f(1)` gives false, `select count(*)` true. A
// text without statements gives true.
bool sql_text::only_reads() const {
    constexpr std::string_view words[] = {"select", "with",  "values",   "declare", "show",     "pragma",
                                          "fetch",  "close", "set",      "begin",   "start",    "commit",
                                          "end",    "abort", "rollback", "release", "savepoint"};
    const auto may_change = [this](const token& each) {
        // The first token has none before it, so this check guards the index -1 below. `each` must
        // stay a reference into tokens_, as a copy would have no neighbours.
        const bool calls = &each != tokens_.data() && each.is(u'(') && spoken_ != dialect::sqlite;
        return changes_data(each) || (calls && !is_harmless((&each)[-1]));
    };
    return std::ranges::none_of(tokens_, may_change) &&
           std::ranges::all_of(statements(), [&](std::span<const token> each) {
               return std::ranges::any_of(words, [&](auto word) { return each[0].is(word); });
           });
}

bool sql_text::copies_through_client() const {
    return has_statement({"copy"}) && std::ranges::adjacent_find(tokens_, [](const token& a, const token& b) {
                                          return (a.is("from") && b.is("stdin")) ||
                                                 (a.is("to") && b.is("stdout"));
                                      }) != tokens_.end();
}

std::optional<std::size_t> sql_text::behind_transaction() const {
    if (!has_several_) return ends_transaction(tokens_, spoken_) ? std::optional(text_.size()) : std::nullopt;
    const auto is_between = [](const token& each) { return each.is(u';'); };
    bool has_ended = false;
    for (auto at = tokens_.begin(); at != tokens_.end();) {
        at = std::find_if_not(at, tokens_.end(), is_between);
        const auto end = std::find_if(at, tokens_.end(), is_between);
        // This comes before has_ended is set, or the ending statement would give its own place.
        // For `commit; select 1` the second round returns 8; for `commit;` nothing follows, and
        // the size of the text is returned below.
        if (has_ended && at != end) return place_of(*at);
        has_ended = has_ended || ends_transaction({at, end}, spoken_);
        at = end;
    }
    return has_ended ? std::optional(text_.size()) : std::nullopt;
}

std::u16string sql_text::for_driver(std::span<const value> parameters) const {
    std::u16string made;
    // For an unknown database comments stay, since they may be hints.
    if (spoken_ == dialect::standard) made = text_;
    std::size_t end = 0;
    for (std::size_t i = 0; spoken_ != dialect::standard && i < tokens_.size(); ++i) {
        const token& each = tokens_[i];
        std::u16string_view gap = text_.substr(end, place_of(each) - end);
        if (i) made += gap.find_first_of(u"-/") == gap.npos ? gap : u" ";
        made += each.text;
        end = place_of(each) + each.text.size();
        if (each.what != token::kind::marker || spoken_ != dialect::postgresql || parameters.empty())
            continue;
        // Markers use up the parameters in order and get no cast once these run out. With a text,
        // `? is null` becomes `?::text is null`.
        made += cast_for(parameters[0].type, i + 1 < tokens_.size() && tokens_[i + 1].is("is"));
        parameters = parameters.subspan(1);
    }
    // Nothing is left of a text that has only comments, and the result must not be empty.
    if (made.empty()) made = u" ";
    mend_halves(made);
    return made;
}

std::u16string_view text_of(std::span<const token> tokens) {
    if (tokens.empty()) return {};
    // Both tokens must be views into the same text, in its order, since one view is made from
    // their ends.
    return {tokens.front().text.begin(), tokens.back().text.end()};
}

std::u16string name_in_quotes(std::u16string_view name) {
    std::u16string made = u"\"";
    // Doubles quotes inside the name: `a"b` becomes `"a""b"`.
    for (const char16_t unit : name) made.append(unit == u'"' ? 2 : 1, unit);
    return made + u'"';
}

std::u16string list_of(std::span<const std::u16string> names) {
    std::u16string list;
    for (const std::u16string& each : names) list.append(list.empty() ? u"" : u", ").append(each);
    return list;
}

std::u16string plain_name(std::u16string_view table) {
    std::u16string name(table);
    const std::size_t quote = name.empty() ? name.npos : std::u16string_view(u"\"`]").find(name.back());
    // Without a dot rfind gives npos, and adding 1 wraps to 0, which keeps the whole name.
    if (quote == name.npos) return name.substr(name.rfind(u'.') + 1);
    // A bracket is the one quote that opens with another unit: `main.[a b]` is cut behind `[` and
    // gives `a b`.
    const char16_t opening = quote == 2 ? u'[' : name.back();
    name.pop_back();
    return name.substr(name.rfind(opening) + 1);
}

void mend_halves(std::span<char16_t> text) {
    for (std::size_t at = 0; at < text.size(); ++at) {
        if (!U16_IS_SURROGATE(text[at])) continue;
        // A whole pair is passed over. A lone half is replaced in place by one unit, so the length
        // stays the same.
        if (U16_IS_LEAD(text[at]) && at + 1 < text.size() && U16_IS_TRAIL(text[at + 1]))
            ++at;
        else
            text[at] = 0xFFFD;
    }
}

}  // namespace shr::db

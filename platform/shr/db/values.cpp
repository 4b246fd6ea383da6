/*
 * Turns values into text and back: plain text, literals within an SQL text, and PostgreSQL's form
 * of arrays. plain_text and read_plain_text choose by the value's type, and append_literal adds
 * the quotes, casts or parentheses that a dialect needs around the plain text. Several readers
 * hand on a bare pointer, so a text given to read_plain_text must have a null behind its end.
 */
#include "shr/db/values.h"

#include <strings.h>

#include <charconv>
#include <cmath>

#include "shr/crypt.h"
#include "shr/smalldecimal.h"
#include "win/utf8.h"

namespace shr::db {

namespace {

// For floating numbers to_chars writes the shortest digits that read back as the same number, so
// the type matters: 0.1 as a float gives `0.1`, but widened to double it would show many more
// digits.
template <typename Number>
std::string digits_of(Number number) {
    char digits[32];
    return {digits, std::to_chars(digits, std::end(digits), number).ptr};
}

std::string moment_text(const shr_datetime& moment, type wanted) {
    // A time without a date gets 1900-01-01 where a date is wanted.
    std::string text;
    const auto append = [&text](std::size_t digits, auto number, const char* behind = "") {
        const std::string written = std::to_string(number);
        // Fills up with zeros on the left: 1500 microseconds become `001500`. The minimum keeps
        // the subtraction from wrapping when the number is longer than asked.
        text.append(digits - std::min(digits, written.size()), '0').append(written).append(behind);
    };
    if (wanted != type::time) {
        // Years count from 1900, months from 0, and day 0 means that there is no date: year 124,
        // month 0, day 5 gives `2024-01-05`.
        append(4, moment.day ? moment.year + 1900 : 1900, "-");
        append(2, moment.day ? moment.month + 1 : 1, "-");
        append(2, moment.day ? moment.day : 1, wanted == type::datetime ? " " : "");
    }
    if (wanted != type::date) {
        append(2, moment.hour, ":");
        append(2, moment.minute, ":");
        append(2, moment.second, moment.microsecond ? "." : "");
        if (moment.microsecond) append(6, moment.microsecond);
    }
    return text;
}

template <typename Number>
bool read_whole_text(std::string_view text, Number& number) {
    auto [end, error] = std::from_chars(text.begin(), text.end(), number);
    // Something left over is a failure, so `12a` isn't read as 12.
    return error == std::errc() && end == text.end();
}

bool read_double(std::string_view text, double& number) {
    if (read_whole_text(text, number)) return true;
    shr_dec exact;
    // Gives forms that from_chars refuses, such as a leading plus, a second try as a decimal.
    if (!shr_dec_from_ansi(&exact, text.data())) return false;
    number = shr_dec_to_double(&exact);
    return true;
}

// Reads `12.0` in both modes, but `12.5` only when not `exactly`, as 12. `number` may be changed
// even if the result is false.
bool read_integer(std::string_view text, std::int64_t& number, bool exactly) {
    if (read_whole_text(text, number)) return true;
    shr_dec exact, back;
    if (!shr_dec_from_ansi(&exact, text.data())) return false;
    if (!exactly && !shr_dec_truncate(&exact, &exact, 0)) return false;
    number = shr_dec_to_longlong(&exact);
    shr_dec_from_longlong(&back, number);
    // The way back shows what was lost: a fraction or a number beyond 64 bits doesn't compare
    // equal.
    return shr_dec_compare(&exact, &back) == 0;
}

template <typename Integer>
bool read_in_range(std::string_view text, value& read, bool exactly) {
    // The number stays in `read` when it is out of range: `300` for a byte gives false and leaves
    // 300.
    return read_integer(text, read.integer, exactly) && std::in_range<Integer>(read.integer);
}

bool read_boolean(std::string_view text, value& read) {
    auto is = [&](const char* word) { return strcasecmp(text.data(), word) == 0; };
    double number = 0;
    // The assignment inside the condition is meant: "t" and "true" set the number to 1, "f" and
    // "false" leave it at 0. Numbers other than 0 are true.
    if (!read_double(text, number) && !(number = is("t") || is("true")) && !is("f") && !is("false"))
        return false;
    read.integer = number != 0;
    return true;
}

bool read_moment(std::string_view text, value& read) {
    char16_t wide[64] = {};
    // Leaves room for at least one zero at the end, which the parser needs as it gets no length.
    if (text.size() >= std::size(wide)) return false;
    std::ranges::copy(text, wide);
    shr_datetime& moment = read.moment = {};
    // A bare time is tried first, except for a date. For a datetime the day becomes 1, as
    // moment_text takes day 0 for a missing date.
    if (read.type != type::date && shr_datetime_parse(&moment, wide, shr_kind_time) == 0) {
        if (read.type == type::datetime) moment.day = 1;
        return true;
    }
    if (shr_datetime_parse(&moment, wide, shr_kind_datetime) != 0) return false;
    // Drops the part that the type doesn't have. The fields begin with the microsecond, followed
    // by year, month and day.
    if (read.type == type::date) moment = {0, moment.year, moment.month, moment.day};
    if (read.type == type::time)
        moment = {moment.microsecond, 0, 0, 0, moment.hour, moment.minute, moment.second};
    return true;
}

void append_quoted(std::u16string& sql, std::u16string_view text, dialect spoken) {
    // The form E'...' means the same under all settings of the server for backslashes.
    const bool has_escapes = spoken == dialect::postgresql && text.find(u'\\') != text.npos;
    sql += has_escapes ? u"E'" : u"'";
    // Writes a unit twice where it needs an escape: `it's` becomes `'it''s'`, and for PostgreSQL
    // `a\b` becomes `E'a\\b'`.
    for (char16_t unit : text) sql.append(unit == u'\'' || (has_escapes && unit == u'\\') ? 2 : 1, unit);
    sql += u'\'';
}

void append_blob(std::u16string& sql, std::span<const std::byte> bytes, dialect spoken) {
    // Within E'...' the server reads two backslashes as one, so the bytes 01 23 arrive as
    // `\x0123`. The other databases get `X'0123'`.
    sql += spoken == dialect::postgresql ? u"E'\\\\x" : u"X'";
    sql += win::from_utf8(crypt::encode(crypt::coding::hex, bytes));
    sql += spoken == dialect::postgresql ? u"'::bytea" : u"'";
}

// Null, text and blob must be dealt with before, as append_literal does.
std::u16string plain_literal(const value& given, dialect spoken) {
    const std::u16string text = win::from_utf8(plain_text(given));
    // Relies on the order of `type`: from date on there must be nothing but moments.
    const bool is_moment = given.type >= type::date;
    const bool is_floating = given.type == type::real || given.type == type::double_;
    if (spoken == dialect::postgresql) {
        // In quotes NaN and Infinity can be written like other numbers, and the cast gives them
        // their type.
        if (is_floating) return u"'" + text + (given.type == type::real ? u"'::float4" : u"'::float8");
        // PostgreSQL doesn't take a bare 1 for a boolean, but it does take '1'.
        if (given.type == type::boolean) return u"'" + text + u"'";
    } else if (is_floating && !std::isfinite(given.number)) {
        // 9e999 is too large for a double and so is read as infinity.
        return std::isnan(given.number) ? u"null" : given.number > 0 ? u"9e999" : u"(-9e999)";
    } else if (is_floating && text.find_first_of(u".e") == text.npos) {
        // Without a point 3 would be an integer, and dividing it by 2 could give 1. It is written
        // as `(3.0)`.
        return u"(" + text + u".0)";
    }
    if (is_moment ||
        (spoken == dialect::sqlite && given.type == type::decimal && !fits_a_double(given.decimal)))
        return u"'" + text + u"'";
    // The parentheses keep the minus with its number. In `-5::int2`, for example, the cast would
    // come first.
    return text[0] == u'-' ? u"(" + text + u")" : text;
}

}  // namespace

std::string plain_text(const value& given) {
    switch (given.type) {
        case type::real:
        case type::double_:
            if (std::isnan(given.number)) return "NaN";
            if (std::isinf(given.number)) return given.number > 0 ? "Infinity" : "-Infinity";
            // The cast to float comes first, so that digits_of doesn't write digits which a real
            // can't hold.
            return given.type == type::real ? digits_of(static_cast<float>(given.number))
                                            : digits_of(given.number);
        case type::decimal: {
            char16_t text[shr_dec_text_size];
            return {text, text + shr_dec_to_string(text, &given.decimal)};
        }
        case type::date:
        case type::time:
        case type::datetime: return moment_text(given.moment, given.type);
        case type::boolean: return given.integer ? "1" : "0";
        // What remains are the integers. Text and blob have no plain text here and must not be
        // passed.
        default: return digits_of(given.integer);
    }
}

bool fits_a_double(const shr_dec& number) {
    // Up to 15 digits always fit.
    small_decimal::parts parts;
    if (small_decimal::take_apart(number, parts) && std::abs(parts.digits) < small_decimal::power_of_ten[15])
        return true;
    char digits[32] = {};
    // The last unit stays zero, since shr_dec_from_ansi gets no length. 0.1234567890123456 has 16
    // digits, comes back as 0.123456789012346 and so doesn't fit.
    std::to_chars(digits, std::end(digits) - 1, shr_dec_to_double(&number), std::chars_format::general, 15);
    shr_dec back;
    return shr_dec_from_ansi(&back, digits) && shr_dec_compare(&back, &number) == 0;
}

// The caller sets read.type, which chooses the field to be filled. `exactly` matters to integers
// alone, where false lets a fraction be cut off.
bool read_plain_text(std::string_view text, value& read, bool exactly) {
    switch (read.type) {
        case type::boolean: return read_boolean(text, read);
        case type::byte: return read_in_range<std::uint8_t>(text, read, exactly);
        case type::int16: return read_in_range<std::int16_t>(text, read, exactly);
        case type::uint16: return read_in_range<std::uint16_t>(text, read, exactly);
        case type::int32: return read_in_range<std::int32_t>(text, read, exactly);
        case type::uint32: return read_in_range<std::uint32_t>(text, read, exactly);
        case type::int64: return read_integer(text, read.integer, exactly);
        case type::real:
            // 1e300 fits a double but is infinite as a float, so it fails. A text that already
            // means infinity passes.
            return read_double(text, read.number) &&
                   std::isinf(static_cast<float>(read.number)) == std::isinf(read.number);
        case type::double_: return read_double(text, read.number);
        case type::decimal: return shr_dec_from_ansi(&read.decimal, text.data());
        default: return read_moment(text, read);
    }
}

// Null is checked first, so its type doesn't matter. After `like` a space is put in, after `a=`
// none.
void append_literal(std::u16string& sql, const value& given, dialect spoken) {
    // The literal must not join a word before it.
    if (!sql.empty() && std::u16string_view(u" (,=").find(sql.back()) == std::u16string_view::npos)
        sql += u' ';
    if (given.is_null)
        sql += u"null";
    else if (given.type == type::text)
        append_quoted(sql, given.text, spoken);
    else if (given.type == type::blob)
        append_blob(sql, given.blob, spoken);
    else
        sql += plain_literal(given, spoken);
}

std::u16string array_text(std::span<const value> items) {
    std::u16string made = u"{";
    for (const value& item : items) {
        // The opening brace is the first unit, so a longer text already has an item.
        if (made.size() > 1) made += u',';
        if (item.is_null) {
            made += u"NULL";
        } else if (item.type == type::text) {
            made += u'"';
            // The count is 0 or 1, so a backslash is added just before a quote or a backslash:
            // `a"b` becomes `"a\"b"`. With the quotes, a text NULL stays apart from a null.
            for (char16_t unit : item.text) made.append(unit == u'"' || unit == u'\\', u'\\') += unit;
            made += u'"';
        } else {
            made += u'"' + win::from_utf8(plain_text(item)) + u'"';
        }
    }
    return made + u'}';
}

// Adds to `items` without clearing it. An array within the array gives false, and the items read
// before it stay in the list.
bool read_array_text(std::u16string_view text, std::vector<std::optional<std::u16string>>& items) {
    // `[0:1]={a,b}` loses what stands up to the equals sign. Without one npos + 1 is 0, nothing is
    // removed, and the check for the brace fails.
    if (text.starts_with(u'[')) text.remove_prefix(text.find(u'=') + 1);  // skips the array's bounds
    if (!text.starts_with(u'{') || !text.ends_with(u'}')) return false;
    text = text.substr(1, text.size() - 2);
    for (std::size_t at = 0; at < text.size(); ++at) {
        if (text[at] == u'{') return false;
        const bool is_quoted = text[at] == u'"';
        std::u16string item;
        // Inside quotes a comma is part of the item: `a,"b,c"` gives a and then b,c. The outer
        // loop's step passes over the comma between items.
        for (at += is_quoted; at < text.size() && text[at] != (is_quoted ? u'"' : u','); ++at) {
            // The unit behind a backslash is taken as it is, so an escaped quote doesn't end the
            // item.
            if (text[at] == u'\\' && at + 1 < text.size()) ++at;
            item += text[at];
        }
        at += is_quoted;
        // NULL is a null only without quotes; `"NULL"` is a text.
        items.push_back(is_quoted || item != u"NULL" ? std::optional(std::move(item)) : std::nullopt);
    }
    return true;
}

}  // namespace shr::db

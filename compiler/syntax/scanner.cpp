#include "scanner.h"
#include "objmgr/compilermessages.h"
#include "shr/textview.h"

namespace quillon {

namespace {

using shr::is_digit;
bool is_blank(char16_t unit) {
    return unit == u' ' || unit == u'\t' || unit == u'\r' || unit == u'\f' || unit == 0xA0 || unit == 0xFEFF;
}

struct escape {
    char16_t letter, meaning;
};
constexpr escape escapes[] = {{u'n', u'\n'}, {u'r', u'\r'}, {u't', u'\t'},  {u'b', u'\b'}, {u'v', u'\v'},
                              {u'f', u'\f'}, {u'"', u'"'},  {u'\'', u'\''}, {u'~', u'~'}};

// Signs of other languages, and what is written here instead.
struct foreign_sign {
    std::u16string_view foreign, own;
    token_kind kind;
};
constexpr foreign_sign foreign_signs[] = {
    {u"!=", u"<>", token_kind::not_equal}, {u"!", u"not", token_kind::name},
    {u"&&", u"and", token_kind::name},     {u"||", u"or", token_kind::name},
    {u"&", u"+ or and", token_kind::plus}, {u"**", u"^", token_kind::power},
    {u":=", u"=", token_kind::equal}};

}  // namespace

bool begins_name(char16_t unit) {
    return (unit >= u'a' && unit <= u'z') || (unit >= u'A' && unit <= u'Z') || unit == u'_' || unit == u'#' ||
           unit == u'$' || unit == u'%' || (unit >= 0xAA && unit != compile_error::unreadable);
}
bool continues_name(char16_t unit) { return begins_name(unit) || is_digit(unit); }
bool is_name(std::u16string_view text) {
    return !text.empty() && begins_name(text[0]) && std::ranges::all_of(text, continues_name);
}

void scanner::move_to(std::uint32_t place, std::uint32_t line, bool in_parenthesis) {
    at_ = taken_end_ = place;
    line_ = taken_line_ = line;
    nesting_ = in_parenthesis;
    ready_ = 0;
}

void scanner::skip_comment() {
    std::uint32_t line = line_;
    for (at_ += 2; at_ < text_.size(); ++at_) {
        if (text_[at_] == u'\n') ++line_;
        if (text_[at_] == u'*' && at(1) == u'/') {
            at_ += 2;
            return;
        }
    }
    errors_.add(line, message::comment_not_closed);
}

// Skips blanks and comments.
void scanner::skip_blanks() {
    while (at_ < text_.size()) {
        char16_t unit = text_[at_];
        if (is_blank(unit))
            ++at_;
        else if (unit == u'/' && at(1) == u'/')
            at_ = static_cast<std::uint32_t>(std::min(text_.find(u'\n', at_), text_.size()));
        else if (unit == u'/' && at(1) == u'*')
            skip_comment();
        else
            return;
    }
}

// Whether a statement begins here. Within a parenthesis that shows that it was not closed.
bool scanner::begins_statement() {
    std::uint32_t place = at_;
    while (place < text_.size() && (text_[place] == u' ' || text_[place] == u'\t')) ++place;
    std::uint32_t end = place;
    while (end < text_.size() && continues_name(text_[end])) ++end;
    if (end == place || !begins_name(text_[place])) return false;
    switch (names_.find(text_.substr(place, end - place))->meaning) {
        case word::end_:
        case word::if_:
        case word::elseif_:
        case word::else_:
        case word::while_:
        case word::case_:
        case word::when_:
        case word::return_:
        case word::try_:
        case word::catch_:
        case word::finally_:
        case word::exit_:
        case word::continue_: return true;
        default: return false;
    }
}

token scanner::scan() {
    token made;
    std::uint32_t before = at_;
    do {
        to_next_token();
        made.follows_blank = at_ != before;
        made.line = line_;
        made.start = at_;
    } while (!scan_token(made));
    made.end = at_;
    return made;
}

void scanner::to_next_token() {
    skip_blanks();
    while (nesting_ && at(0) == u'\n') {
        ++at_;
        ++line_;
        if (begins_statement()) {
            nesting_ = 0;
            --at_;
            --line_;
        }
        skip_blanks();
    }
}

bool scanner::scan_token(token& made) {
    char16_t unit = at(0);
    if (unit == u'\0') {
        made.kind = token_kind::end_of_text;
    } else if (unit == u'\n') {
        ++at_;
        ++line_;
        made.kind = token_kind::line_end;
    } else if (begins_name(unit)) {
        while (continues_name(at(0))) ++at_;
        made.kind = token_kind::name;
        made.word = names_.find(text_.substr(made.start, at_ - made.start));
    } else if (is_digit(unit) || (unit == u'.' && is_digit(at(1)))) {
        scan_number(made);
    } else if (unit == u'"' || unit == u'\'') {
        scan_text(made, unit);
    } else if (unit == u'&' && skip_continuation()) {
        return false;
    } else if (!scan_foreign_sign(made)) {
        ++at_;
        made.kind = scan_sign(unit);
        if (made.kind != token_kind::end_of_text) return true;
        if (unit == compile_error::unreadable)
            errors_.add(line_, message::not_utf8);
        else
            errors_.add(line_, message::unknown_character, {u"\"" + std::u16string(1, unit) + u"\""});
        return false;
    }
    return true;
}

void scanner::scan_number(token& made) {
    made.kind = token_kind::whole_number;
    while (is_digit(at(0))) ++at_;
    if (at(0) == u'.' && at(1) != u'.') {
        made.kind = token_kind::decimal_number;
        for (++at_; is_digit(at(0));) ++at_;
    }
    const std::size_t sign = at(1) == u'-' || at(1) == u'+' ? 1 : 0;  // the length of the exponent's sign
    if ((at(0) | 0x20) == u'e' && is_digit(at(1 + sign))) {
        made.kind = token_kind::real_number;
        for (at_ += static_cast<std::uint32_t>(1 + sign); is_digit(at(0));) ++at_;
    }
}

void scanner::scan_text(token& made, char16_t quote) {
    made.kind = token_kind::text;
    for (++at_; at_ < text_.size() && text_[at_] != u'\n'; ++at_) {
        if (text_[at_] == quote) {
            ++at_;
            return;
        }
        if (text_[at_] == compile_error::unreadable) errors_.add(line_, message::not_utf8);
        if (text_[at_] == u'~' && at(1) != u'\n' && at(1) != u'\r') ++at_;
    }
    at_ = static_cast<std::uint32_t>(std::min<std::size_t>(at_, text_.size()));
    errors_.add(line_, message::text_not_closed);
}

// The kind of the sign whose first unit has been read; end_of_text for a unit without meaning.
token_kind scanner::scan_sign(char16_t first) {
    using enum token_kind;
    switch (first) {
        case u'(': ++nesting_; return open_parenthesis;
        case u'[': ++nesting_; return open_bracket;
        case u'{': ++nesting_; return open_brace;
        case u')': nesting_ -= nesting_ > 0; return close_parenthesis;
        case u']': nesting_ -= nesting_ > 0; return close_bracket;
        case u'}': nesting_ -= nesting_ > 0; return close_brace;
        case u',': return comma;
        case u';': return semicolon;
        case u':': return take(u':') ? double_colon : colon;
        case u'.':
            if (at(0) != u'.' || at(1) != u'.') return dot;
            at_ += 2;
            return dots;
        case u'`': return grave;
        case u'+': return take(u'=') ? plus_assign : take(u'+') ? increment : plus;
        case u'-': return take(u'=') ? minus_assign : take(u'-') ? decrement : minus;
        case u'*': return take(u'=') ? times_assign : times;
        case u'/': return take(u'=') ? divide_assign : divide;
        case u'^': return power;
        case u'=': return equal;
        case u'<': return take(u'>') ? not_equal : take(u'=') ? less_equal : less;
        case u'>': return take(u'=') ? greater_equal : greater;
        default: return end_of_text;
    }
}

// Skips and reports a `&` at the end of a line, which in other languages continues the line.
bool scanner::skip_continuation() {
    std::size_t end = text_.find_first_not_of(u" \t\r", at_ + 1);
    if (end != text_.npos && text_.substr(end).starts_with(u"//")) end = text_.find(u'\n', end);
    if (end == text_.npos || text_[end] != u'\n') return false;
    errors_.add(line_++, message::line_goes_on);
    at_ = static_cast<std::uint32_t>(end + 1);
    return true;
}

// Reports a sign of other languages and reads it as what it means there, so that no further messages follow.
bool scanner::scan_foreign_sign(token& made) {
    for (const foreign_sign& each : foreign_signs) {
        if (!text_.substr(at_).starts_with(each.foreign)) continue;
        errors_.add(line_, message::written_otherwise, {each.foreign, each.own});
        at_ += static_cast<std::uint32_t>(each.foreign.size());
        made.kind = each.kind;
        if (each.kind == token_kind::name) made.word = names_.find(each.own);
        return true;
    }
    return false;
}

std::u16string without_escapes(std::u16string_view quoted, std::uint32_t line, report& errors) {
    char16_t quote = quoted[0];
    quoted.remove_prefix(1);
    if (!quoted.empty() && quoted.back() == quote) quoted.remove_suffix(1);
    std::u16string text;
    text.reserve(quoted.size());
    for (std::size_t i = 0; i < quoted.size(); ++i) {
        if (quoted[i] != u'~' || i + 1 == quoted.size()) {
            text += quoted[i];
            continue;
        }
        char16_t letter = quoted[++i];
        const escape* known = std::find_if(std::begin(escapes), std::end(escapes),
                                           [&](const escape& each) { return each.letter == letter; });
        if (known == std::end(escapes))
            errors.add(line, message::unknown_escape, {quoted.substr(i, 1)});
        else
            text += known->meaning;
    }
    return text;
}

}  // namespace quillon

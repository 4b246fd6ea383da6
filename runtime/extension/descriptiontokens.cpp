/*
 * Splits a description into lines and each line into tokens. next() moves to a line, and
 * take_from() cuts one token off the front of a view of it. Taking works on the line itself, while
 * next_is() and holds_two_words() work on a copy and so only look ahead. Words are folded to lower
 * case before kind_of() sorts them, and so the tables and letter tests here know lower case only.
 */
#include "descriptiontokens.h"

#include <algorithm>

#include "shr/textview.h"

namespace extension {

namespace {

// A longer word becomes an unknown token, which the reader refuses wherever it expects a name.
constexpr std::size_t longest_word = 40;

struct sign {
    char16_t unit;
    token_kind kind;
    const char16_t* text;
};
constexpr sign signs[] = {{u'(', token_kind::open, u"<(>"},
                          {u')', token_kind::close, u"<)>"},
                          {u'[', token_kind::open_bounds, u"<[>"},
                          {u']', token_kind::close_bounds, u"<]>"},
                          {u',', token_kind::comma, u"<,>"}};

struct keyword {
    std::u16string_view text;
    token_kind kind;
};
constexpr keyword keywords[] = {{u"class", token_kind::class_},
                                {u"function", token_kind::function_},
                                {u"subroutine", token_kind::subroutine_},
                                {u"event", token_kind::event_},
                                {u"end", token_kind::end_},
                                {u"ref", token_kind::ref_},
                                {u"readonly", token_kind::readonly_},
                                {u"to", token_kind::to_},
                                {u"from", token_kind::from_},
                                {u"globalfunctions", token_kind::globalfunctions_},
                                {u"forward", token_kind::forward_},
                                {u"type", token_kind::type_}};

// Letters are those that may stand in a Quillon name.
bool is_letter(char16_t unit) { return (unit >= u'a' && unit <= u'z') || unit >= 0xAA; }

// The text must not be empty, since its first unit is read. take_from() sees to that: it handles
// line ends and signs before it cuts a word.
bool is_word(std::u16string_view text) {
    auto continues = [](char16_t unit) {
        return is_letter(unit) || shr::is_digit(unit) ||
               std::u16string_view(u"-_$#%").find(unit) != std::u16string_view::npos;
    };
    return text.size() <= longest_word && (is_letter(text[0]) || text[0] == u'_') &&
           std::ranges::all_of(text, continues);
}

// The order matters: keywords would also pass as words. A text such as "12a" is neither a number
// nor a word, since a word cannot begin with a digit.
token_kind kind_of(std::u16string_view text) {
    const keyword* known = std::ranges::find(keywords, text, &keyword::text);
    if (known != std::end(keywords)) return known->kind;
    if (std::ranges::all_of(text, shr::is_digit<char16_t>)) return token_kind::number;
    return is_word(text) ? token_kind::word : token_kind::unknown;
}

}  // namespace

bool description_lines::next() {
    while (!text_.empty()) {
        std::size_t end = std::min(text_.find(u'\n'), text_.size());
        rest_ = text_.substr(0, end);
        // The last line may lack a line feed, and the minimum then keeps the cut inside the text.
        text_.remove_prefix(std::min(end + 1, text_.size()));
        ++number_;
        if (!rest_.empty()) return true;
    }
    return false;
}

token description_lines::take_from(std::u16string_view& rest) {
    rest.remove_prefix(std::min(rest.find_first_not_of(u" \t"), rest.size()));
    // Nothing is removed here, so taking again at the end of a line gives another line end.
    if (rest.empty()) return {token_kind::line_end, u"<EOL>"};
    if (const sign* found = std::ranges::find(signs, rest[0], &sign::unit); found != std::end(signs)) {
        rest.remove_prefix(1);
        return {found->kind, found->text};
    }
    // A word also ends at a sign: "of_add(ref" gives "of_add" and leaves the parenthesis. The
    // folded text must be as long as the original, because its size tells how much to remove.
    const std::u16string text = shr::folded(rest.substr(0, rest.find_first_of(u" \t()[],")));
    rest.remove_prefix(text.size());
    return {kind_of(text), text};
}

bool description_lines::next_is(token_kind kind) const {
    std::u16string_view rest = rest_;
    return take_from(rest).kind == kind;
}

bool description_lines::holds_two_words() const {
    std::u16string_view rest = rest_;
    // The operands run from left to right, each taking the next token from the copy.
    return take_from(rest).kind == token_kind::word && take_from(rest).kind == token_kind::word &&
           take_from(rest).kind == token_kind::line_end;
}

}  // namespace extension

// Parses expressions by operator precedence.
#include "parser.h"
#include "shr/decimal.h"

namespace quillon {

namespace {

constexpr int deepest = 200, longest = 2000;
constexpr int binding_of_not = 3, binding_of_comparison = 4, binding_of_sign = 7;

struct binary_operator {
    token_kind sign;
    operation meaning;
    int binding;
};
constexpr binary_operator operators[] = {
    {token_kind::equal, operation::equal, 4},
    {token_kind::not_equal, operation::not_equal, 4},
    {token_kind::less, operation::less, 4},
    {token_kind::greater, operation::greater, 4},
    {token_kind::less_equal, operation::less_equal, 4},
    {token_kind::greater_equal, operation::greater_equal, 4},
    {token_kind::plus, operation::add, 5},
    {token_kind::minus, operation::subtract, 5},
    {token_kind::times, operation::multiply, 6},
    {token_kind::divide, operation::divide, 6},
    {token_kind::power, operation::power, 8},
};
constexpr binary_operator word_and{token_kind::name, operation::and_, 2};
constexpr binary_operator word_or{token_kind::name, operation::or_, 1};

const binary_operator* operator_at(const token& next) {
    if (next.word) return next.is(word::and_) ? &word_and : next.is(word::or_) ? &word_or : nullptr;
    for (const binary_operator& each : operators)
        if (next.is(each.sign)) return &each;
    return nullptr;
}

}  // namespace

expression* parser::parse_condition() {
    skip_lines();
    expression* made = parse_expression();
    end_line();
    skip_lines();
    if (!at_end()) fail(message::more_than_a_statement, {text_of(peek())});
    return made;
}

expression* parser::parse_part(std::uint32_t& place, std::uint32_t& line) {
    scanner_.move_to(place, line);
    expression* made = parse_expression();
    place = scanner_.taken_end();
    line = scanner_.taken_line();
    failed_ = false;
    return made;
}

// Stops at an operator that binds no stronger than `binding`: the caller continues with that.
expression* parser::parse_expression(int binding) {
    if (depth_ >= deepest) {
        fail(message::too_deep);
        while (!at_end_of_statement()) scanner_.next();
        return make_null(peek().line);
    }
    ++depth_;
    expression* left = parse_operand();
    int length = 0;
    while (const binary_operator* found = operator_at(peek())) {
        if (found->binding <= binding) break;
        if (++length > longest) {
            fail(message::too_deep);
            while (!at_end_of_statement()) scanner_.next();
            break;
        }
        auto* made = make_expression<operation_use>(scanner_.next().line);
        made->operation = found->meaning;
        made->left = left;
        if (found->meaning == operation::equal && take(token_kind::equal))
            errors_.add(made->line, message::written_otherwise, {u"==", u"="});
        // Powers group from the right.
        made->right = parse_expression(found->binding - (found->meaning == operation::power));
        left = made;
    }
    if (at(token_kind::name) && !refuse_word(u"%", u"Mod(a, b)")) refuse_word(u"mod", u"Mod(a, b)");
    --depth_;
    return left;
}

expression* parser::parse_operand() {
    bool is_not = at(word::not_);
    while (take(token_kind::plus)) is_not = at(word::not_);
    if (!is_not && !at(token_kind::minus)) return parse_members(parse_primary());
    auto* made = make_expression<sign_use>(scanner_.next().line);
    made->is_not = is_not;
    is_negated_ = !is_not && at(token_kind::whole_number) && !peek(1).is(token_kind::power);
    made->operand = parse_expression(is_not ? binding_of_not : binding_of_sign);
    literal* number = is_not ? nullptr : when<literal>(made->operand);
    return number && negate(*number) ? static_cast<expression*>(number) : made;
}

// Negates a literal in place, so that -5 is a literal, too. False when the literal has no sign.
bool parser::negate(literal& number) {
    if (number.is_null || !number.type.code || number.type.is(type_string) || number.type.is(type_boolean))
        return false;
    if (number.type.is(type_decimal)) {
        auto* negative = memory_.make<shr_dec>(*static_cast<const shr_dec*>(number.cell));
        number.cell = shr_dec_negate(negative, negative);
    } else if (number.type.is(type_double)) {
        number.bits = std::bit_cast<std::uint64_t>(-std::bit_cast<double>(number.bits));
    } else {
        number.bits = 0 - number.bits;
    }
    return true;
}

// Refuses a time that is written as 18:30 or 18:30:00.
expression* parser::refuse_time() {
    const token first = scanner_.next();
    token last = first;
    while (at(token_kind::colon) || at(token_kind::whole_number)) last = scanner_.next();
    const std::u16string written(scanner_.text().substr(first.start, last.end - first.start));
    fail(message::written_otherwise, {written, u"Time(\"" + written + u"\")"});
    return make_null(first.line);
}

expression* parser::parse_number() {
    const bool is_negated = std::exchange(is_negated_, false);
    if (peek(1).is(token_kind::colon) && peek(2).is(token_kind::whole_number)) return refuse_time();
    token digits = scanner_.next();
    std::u16string_view text = scanner_.text_of(digits);
    std::string narrow(text.begin(), text.end());
    auto* made = make_expression<literal>(digits.line);
    if (digits.is(token_kind::decimal_number)) {
        auto* number = memory_.make<shr_dec>();
        made->type.code = type_decimal;
        made->cell = number;
        if (!shr_dec_from_string(number, std::u16string(text).c_str()))
            errors_.add(digits.line, message::number_too_large, {text});
    } else if (digits.is(token_kind::real_number)) {
        made->type.code = type_double;
        const double number = std::strtod(narrow.c_str(), nullptr);
        if (std::isinf(number)) errors_.add(digits.line, message::number_too_large, {text});
        made->bits = std::bit_cast<std::uint64_t>(number);
    } else {
        // There is one more number below zero than above.
        const std::uint64_t most = std::uint64_t{INT64_MAX} + is_negated;
        std::uint64_t number = 0;
        auto result = std::from_chars(narrow.data(), narrow.data() + narrow.size(), number);
        if (result.ec != std::errc() || number > most)
            errors_.add(digits.line, message::number_too_large, {text});
        made->type.code = number > INT32_MAX ? type_longlong : number > INT16_MAX ? type_long : type_int;
        made->bits = number;
    }
    return made;
}

expression* parser::parse_primary() {
    const token first = peek();
    switch (first.kind) {
        case token_kind::whole_number:
        case token_kind::decimal_number:
        case token_kind::real_number: return parse_number();
        case token_kind::text: {
            auto* made = make_expression<literal>(first.line);
            made->type.code = type_string;
            made->cell = take_text().data();
            return made;
        }
        case token_kind::open_parenthesis: {
            scanner_.next();
            expression* inner = parse_expression();
            expect(token_kind::close_parenthesis, u"\")\"");
            return inner;
        }
        case token_kind::open_brace: {
            scanner_.next();
            auto* made = make_expression<list_use>(first.line);
            made->items = parse_list(token_kind::close_brace, u"\"}\"");
            return made;
        }
        case token_kind::name: return parse_word();
        case token_kind::line_end:
            fail(message::expression_expected,
                 {u"the end of the line; in parentheses it goes on in the next one"});
            return make_null(first.line);
        default: fail(message::expression_expected, {text_of(first)}); return make_null(first.line);
    }
}

// Parses an expression that begins with a name or a keyword.
expression* parser::parse_word() {
    const token first = peek();
    switch (first.word->meaning) {
        case word::true_:
        case word::false_: {
            auto* made = make_expression<literal>(scanner_.next().line);
            made->type.code = type_boolean;
            made->bits = first.is(word::true_);
            return made;
        }
        case word::null_: return make_null(scanner_.next().line);
        case word::this_:
        case word::parent_: {
            auto* made = make_expression<object_use>(scanner_.next().line);
            made->word = first.word->meaning;
            return made;
        }
        case word::create_: return parse_create();
        default: return parse_name();
    }
}

expression* parser::parse_name() {
    const token first = peek();
    if (first.word->is_reserved && !first.is(word::super_)) {
        fail(message::expression_expected, {text_of(first)});
        return make_null(first.line);
    }
    if (first.is(word::super_) && peek(1).is(token_kind::dot))
        fail(message::written_otherwise, {u"super.", u"super::"});
    if (peek(1).is(token_kind::grave) ||
        (peek(1).is(token_kind::double_colon) && peek(3).is(token_kind::dot))) {
        const type_name type = parse_type_name();
        auto* made = make_expression<name_use>(first.line);
        made->word = type.word ? type.word : first.word;
        made->outer = type.outer;
        return made;
    }
    bool is_call = peek(1).is(token_kind::open_parenthesis) || peek(1).is(token_kind::double_colon) ||
                   first.is(word::super_);
    bool has_mode = (at(word::post_) || at(word::dynamic_) || at(word::event_)) &&
                    peek(1).is(token_kind::name) && !peek(1).word->is_reserved;
    if (is_call || has_mode) return parse_call(nullptr);
    if (peek(1).is(word::none)) {  // two names in a row
        if (first.is(word::ref_)) fail(message::written_otherwise, {u"ref x", u"x"});
        if (refuse_word(u"new", u"create")) return make_null(first.line);
    }
    auto* made = make_expression<name_use>(scanner_.next().line);
    made->word = first.word;
    return made;
}

// create TYPE, or create using TEXT.
expression* parser::parse_create() {
    auto* made = make_expression<create_use>(scanner_.next().line);
    if (take(word::using_))
        made->class_name = parse_expression(binding_of_comparison);
    else
        made->of_type = parse_type_name();
    if (at(token_kind::open_parenthesis)) fail(message::create_with_arguments);
    return made;
}

expression* parser::parse_members(expression* start) {
    for (int count = 0;; ++count) {
        if (count >= deepest) fail(message::too_deep);
        if (failed_) return start;
        if (take(token_kind::dot)) {
            bool has_mode =
                (at(word::post_) || at(word::dynamic_) || at(word::event_)) && peek(1).is(token_kind::name);
            if (has_mode || peek(1).is(token_kind::open_parenthesis)) {
                start = parse_call(start);
                continue;
            }
            auto* made = make_expression<member_use>(peek().line);
            made->object = start;
            // Behind a dot no word is reserved.
            made->word = at(token_kind::name) ? scanner_.next().word : take_name(u"A member");
            start = made;
        } else if (at(token_kind::open_bracket)) {
            auto* made = make_expression<item_use>(scanner_.next().line);
            made->array = start;
            made->subscripts = parse_list(token_kind::close_bracket, u"\"]\"");
            if (made->subscripts.empty()) fail(message::expression_expected, {u"\"]\""});
            start = made;
        } else {
            return start;
        }
    }
}

// [post] [dynamic] [event] [TYPE::] NAME (...)
expression* parser::parse_call(expression* object) {
    auto* made = make_expression<call_use>(peek().line);
    made->object = object;
    while (peek(1).is(token_kind::name)) {
        if (take(word::post_))
            made->is_posted = true;
        else if (take(word::dynamic_))
            made->is_dynamic = true;
        else if (take(word::event_))
            made->is_event = true;
        else
            break;
    }
    if (peek(1).is(token_kind::double_colon)) {
        made->ancestor = scanner_.next().word;
        scanner_.next();
        if (take(word::event_)) made->is_event = true;
    }
    made->word = at(token_kind::name) ? scanner_.next().word : take_name(u"The name of a function");
    expect(token_kind::open_parenthesis, u"\"(\"");
    if (!failed_) made->arguments = parse_list(token_kind::close_parenthesis, u"\")\"");
    return made;
}

// Parses a list up to the closing sign, which is taken, too.
std::span<expression*> parser::parse_list(token_kind end, std::u16string_view what) {
    std::vector<expression*> items;
    while (!at(end) && !at_end_of_statement()) {
        items.push_back(parse_expression());
        if (!take(token_kind::comma)) break;
    }
    expect(end, what);
    return memory_.keep(items);
}

}  // namespace quillon

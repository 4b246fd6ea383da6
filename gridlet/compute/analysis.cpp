/*
 * Turns the text of an expression into a list of typed steps. The parser builds a tree from the
 * text, the private analyse methods walk it, and each node appends its step after those of its
 * operands, so the last one made for the root is the result. All of them add to the one expression
 * in made_, also for the computed fields that the text names, whose own texts are parsed and
 * analysed on the way. A null step means that the analysis stops: the caller passes it on and adds
 * no second message.
 */
#include "analysis.h"

#include <bit>

#include "compiler/syntax/parser.h"
#include "shr/country.h"
#include "win/allowance.h"

namespace gridlet {

using quillon::expression_kind;
using quillon::message;
using quillon::operation;

namespace {

// The deepest nesting of expressions, including the computed fields that they name.
constexpr int deepest = 2200;

// Returns the type in which two items can be compared. Booleans count as 0 and 1.
std::optional<type> common_type(type a, type b) {
    // Two items of one type compare as they are, numbers or not.
    if (a == b) return a;
    if ((a == type::date && b == type::datetime) || (a == type::datetime && b == type::date))
        return type::datetime;
    // From here on both are numbers. A text and an int32, for instance, have no common type.
    if (!is_number(a) || !is_number(b)) return {};
    const auto either_is = [&](type each) { return a == each || b == each; };
    // The order of the tests decides: decimal with double_ gives double_, not decimal. An int32
    // with a uint32 gives int64, since neither 32-bit type holds all values of the other.
    if (either_is(type::double_) || either_is(type::real)) return type::double_;
    if (either_is(type::decimal)) return type::decimal;
    return either_is(type::int64) || either_is(type::uint32) ? type::int64 : type::int32;
}

// Returns the type in which numbers of this type are computed.
type computed_type(type of) {
    // An int32 is computed as int64 and a real as double_. Decimal is returned unchanged, and so
    // are types that are no numbers.
    if (of == type::real) return type::double_;
    return is_whole(of) ? type::int64 : of;
}

// Holds only for the literal null itself, not for an expression whose result may turn out to be
// null.
bool is_null(const quillon::expression& each) {
    return each.kind == expression_kind::literal && quillon::as<quillon::literal>(each).is_null;
}

std::u16string text_of(type of) { return name_of({of}); }

// The signs stand in the order of the operation enumeration, which serves as the index. A new
// operation needs its sign at the same place here.
std::u16string_view sign_of(operation what) {
    constexpr std::u16string_view signs[] = {u"+", u"-", u"*",  u"/",  u"^",   u"=", u"<>",
                                             u">", u"<", u">=", u"<=", u"and", u"or"};
    return signs[static_cast<std::size_t>(what)];
}

// Returns the results of a comparison for which the operation holds, as a sum: 1 less, 2 equal, 4 greater.
std::uint8_t relation_of(operation what, bool is_reversed) {
    // Indexed from operation::equal on, in the order =, <>, >, <, >=, <=. So <> is 1 + 4 = 5, and
    // >= is 4 + 2 = 6.
    constexpr std::uint8_t relations[] = {2, 5, 4, 1, 6, 3};
    const std::uint8_t relation =
        relations[static_cast<std::size_t>(what) - static_cast<std::size_t>(operation::equal)];
    if (!is_reversed) return relation;
    // Swapped operands exchange the bits for less and greater, while equal stays. For <=, 3
    // becomes 2 | 4 = 6, which is >=: 5 <= x is the same as x >= 5.
    return static_cast<std::uint8_t>((relation & 2) | (relation & 1) << 2 | relation >> 2);
}

}  // namespace

std::unique_ptr<expression> analyser::analyse(std::u16string_view text, std::uint32_t line) {
    made_ = std::make_unique<expression>();
    // The entries point to steps of the expression that was analysed before, which this one must
    // not use.
    computed_.clear();
    made_->result = analyse_text(text, line);
    return made_->result ? std::move(made_) : nullptr;
}

// Copies the condition unit by unit and tracks whether it is inside a quoted text. Line ends
// between the parts of a condition stay as they are; within a text a carriage return with a line
// feed becomes ~r~n.
std::u16string with_named_line_ends(std::u16string_view condition) {
    std::u16string made;
    char16_t quote = 0;  // the quote that opened the present text; 0 outside of texts
    bool is_escaped = false;
    for (const char16_t unit : condition) {
        const bool ends_line = quote && (unit == u'\r' || unit == u'\n');
        if (ends_line)
            made += unit == u'\r' ? u"~r" : u"~n";
        else
            made += unit;
        // Only the quote that opened a text closes it, and only without a ~ before it. In "it's"
        // the apostrophe is thus an ordinary unit.
        if (quote ? unit == quote && !is_escaped : unit == u'\'' || unit == u'"') quote = quote ? 0 : unit;
        // Set after the test for quotes, which needs the flag of the unit before. The second ~ of
        // ~~ is itself escaped and escapes nothing, so the text "a~~" ends at its last quote.
        is_escaped = quote && unit == u'~' && !is_escaped;
    }
    return made;
}

std::unique_ptr<expression> analyser::analyse_condition(std::u16string_view text, std::uint32_t line) {
    std::unique_ptr<expression> made = analyse(text, line);
    // A failed analysis passes through here as null, so that no second message is added to the
    // first.
    if (!made || made->type() == type::boolean) return made;
    fail(line, message::condition_not_boolean, {text_of(made->type())});
    return nullptr;
}

std::unique_ptr<expression> analyser::analyse_amount(std::u16string_view text, std::uint32_t line) {
    std::unique_ptr<expression> made = analyse(text, line);
    if (!made || is_number(made->type())) return made;
    // This message has places for an operation and two operand types; the single type fills both.
    fail(line, message::no_operation, {u"sum", text_of(made->type()), text_of(made->type())});
    return nullptr;
}

analyser::step_or_none analyser::analyse_text(std::u16string_view text, std::uint32_t line) {
    // The report may already hold mistakes from earlier texts, so only a growing count shows that
    // this parse failed. The tree is used only when the count stayed the same.
    const std::size_t told = mistakes_.all().size();
    const quillon::expression* tree =
        quillon::parser(text, line, names_, memory_, mistakes_).parse_condition();
    return mistakes_.all().size() == told ? analyse(*tree) : nullptr;
}

// Always gives null, so that a method can report a mistake and leave in one statement.
analyser::step_or_none analyser::fail(std::uint32_t line, message number,
                                      std::initializer_list<std::u16string_view> arguments) {
    mistakes_.add(line, number, arguments);
    return nullptr;
}

step* analyser::make(type of, step::body run, std::vector<const step*> operands) {
    // A step without operands is not constant by itself, since it may read a column or the row
    // number. The test for empty is needed because all_of holds for no operands. Steps for
    // literals set the flag afterwards.
    const bool is_constant = !operands.empty() && std::ranges::all_of(operands, &step::is_constant);
    // The last item is the step's own place in the list, taken before it is added. Operands were
    // made earlier, so their places are always lower.
    made_->steps.push_back({of, run, std::move(operands), is_constant, made_->steps.size()});
    // Other steps, computed_ and the result keep this address, so the list must not move its steps
    // when it grows.
    return &made_->steps.back();
}

// A null still needs a type, because the operations around it choose their own by the types of
// their operands.
analyser::step_or_none analyser::make_null(type of) {
    step* made = make(of, steps::read_constant);
    made->constant = {of, true};
    made->is_constant = true;
    return made;
}

// Converts the result of a step to another type. Only numbers need that, and only between whole, decimal and
// floating ones.
analyser::step_or_none analyser::turn(step_or_none given, type to) {
    const auto form = [](type of) { return is_whole(of) ? 0 : of == type::decimal ? 1 : 2; };
    // Types of one form need no step: int32 and int64 are both 0, real and double_ both 2. When
    // the target is no number, as for a date compared with a datetime, the operand also stays as
    // it is.
    if (!is_number(to) || form(given->type) == form(to)) return given;
    return make(to, steps::convert(given->type, to), {given});
}

analyser::step_or_none analyser::analyse(const quillon::expression& each) {
    // The counter is a member, so it goes on counting when a computed field starts a text of its
    // own. Without this limit a long chain of fields or brackets could use up the stack.
    if (depth_ >= deepest) return fail(each.line, message::too_deep);
    ++depth_;
    const auto one = [&]() -> step_or_none {
        switch (each.kind) {
            case expression_kind::literal: return analyse_literal(quillon::as<quillon::literal>(each));
            case expression_kind::name: return analyse_name(quillon::as<quillon::name_use>(each));
            case expression_kind::sign: return analyse_sign(quillon::as<quillon::sign_use>(each));
            case expression_kind::operation:
                return analyse_operation(quillon::as<quillon::operation_use>(each));
            case expression_kind::call: return analyse_call(quillon::as<quillon::call_use>(each));
            default: return fail(each.line, message::no_simple_value);
        }
    };
    // The switch is in a lambda so that each of its returns still comes past the decrement below.
    // Nothing else resets the counter, so a missed decrement would leave less depth to later
    // expressions.
    const step_or_none made = one();
    --depth_;
    return made;
}

analyser::step_or_none analyser::analyse_literal(const quillon::literal& each) {
    // The type is provisional: analyse_operation replaces it by that of the other operand.
    if (each.is_null) return make_null(type::text);
    // The type int32 only holds the place until the literal's own type is known. At the end the
    // step and its constant must have the same type.
    step* made = make(type::int32, steps::read_constant);
    made->is_constant = true;
    value& constant = made->constant;
    if (each.type.is(type_string)) {
        made->text = each.text();
        constant.type = type::text;
    } else if (each.type.is(type_decimal)) {
        constant.type = type::decimal;
        constant.decimal = *static_cast<const shr_dec*>(each.cell);
    } else if (each.type.is(type_double)) {
        constant.type = type::double_;
        constant.number = std::bit_cast<double>(each.bits);
    } else {
        // Booleans and whole numbers share the integer member. What is neither boolean nor
        // longlong ends up as int32.
        constant.integer = static_cast<std::int64_t>(each.bits);
        constant.type = each.type.is(type_boolean)    ? type::boolean
                        : each.type.is(type_longlong) ? type::int64
                                                      : type::int32;
    }
    made->type = constant.type;
    return made;
}

analyser::step_or_none analyser::analyse_name(const quillon::name_use& each) {
    // Counts columns only, not all elements. With a column, a computed field and another column,
    // the last one has the source 1, not 2.
    std::size_t column = 0;
    for (const element& field : scope_.of.elements) {
        // Elements of other kinds do not hide a field of the same name; the search goes on past
        // them.
        const bool is_found = same_name(field.name, each.word->text);
        if (is_found && field.kind == kinds::computed) return analyse_computed(field, each.line);
        if (is_found && field.kind == kinds::column) {
            step* made = make(field.type.type, steps::read_column);
            made->source = column;
            return made;
        }
        column += field.kind == kinds::column;
    }
    return fail(each.line, message::not_a_field, {each.word->text});
}

// Returns the steps of a computed field. They are made once, however often the expression names it.
analyser::step_or_none analyser::analyse_computed(const element& field, std::uint32_t line) {
    // Each expression gets its own steps of all fields that it names. The work is limited, since this could
    // take very long.
    constexpr std::int64_t work = 400;
    // The work is charged before the lookup, so naming a field again costs as much as naming it
    // first.
    if (!win::allow_work(work)) return fail(line, message::too_deep);
    // The null entry marks a field whose analysis has begun. If a is b + 1 and b is a + 1, then
    // naming a leads to b and back to a, whose entry is still null: that is reported instead of
    // recursing without end.
    const auto [found, is_new] = computed_.try_emplace(&field, nullptr);
    if (!is_new) return found->second ? found->second : fail(line, message::computed_by_itself, {field.name});
    // A field without a line of its own reports its mistakes at the line where it is named.
    const step_or_none made = analyse_text(field[property::value], field.line ? field.line : line);
    computed_[&field] = made;
    return made;
}

analyser::step_or_none analyser::analyse_sign(const quillon::sign_use& each) {
    const step_or_none operand = analyse(*each.operand);
    if (!operand) return nullptr;
    if (each.is_not && operand->type == type::boolean)
        return make(type::boolean, steps::negate(type::boolean), {operand});
    // Reached by "not" before anything but a boolean, and by a minus before something that is no
    // number.
    if (each.is_not || !is_number(operand->type))
        return fail(each.line, message::no_sign,
                    {each.is_not ? u"\"not\"" : u"\"-\"", text_of(operand->type)});
    // The negative of an int32 is an int64, as with other arithmetic on whole numbers.
    const type of = computed_type(operand->type);
    return make(of, steps::negate(of), {operand});
}

analyser::step_or_none analyser::analyse_operation(const quillon::operation_use& each) {
    const bool has_null = is_null(*each.left) || is_null(*each.right);
    // Looks only for the literal null, and before the operands are analysed, so this message comes
    // ahead of any mistake within them.
    if (is_comparison(each.operation) && has_null) return fail(each.line, message::compared_with_null);
    const step_or_none left = analyse(*each.left), right = left ? analyse(*each.right) : nullptr;
    if (!left || !right) return nullptr;
    // The other operand was analysed for its type and its mistakes, but its value is not needed.
    // With an int64 the null is an int64; two nulls give a text.
    if (has_null) return make_null(is_null(*each.left) ? right->type : left->type);
    const std::optional<type> common = common_type(left->type, right->type);
    if (common && is_comparison(each.operation)) return compare(each.operation, *common, left, right);
    // Relies on and_ and or_ being the last operations of the enumeration.
    if (each.operation >= operation::and_) {
        if (left->type == type::boolean && right->type == type::boolean)
            return make(type::boolean, each.operation == operation::and_ ? steps::both : steps::either,
                        {left, right});
    } else if (common) {
        const bool has_fraction = each.operation == operation::divide || each.operation == operation::power;
        // Dividing whole numbers gives a double_, so 7 / 2 is 3.5, not 3. Decimals stay decimal in
        // a division.
        const type of = has_fraction && is_whole(*common) ? type::double_ : computed_type(*common);
        // A null body means that the type has no such operation, and control goes on to the
        // messages below.
        if (const step::body run = steps::calculate(each.operation, of))
            return make(of, run, {turn(left, of), turn(right, of)});
    }
    const bool has_text = left->type == type::text || right->type == type::text;
    if (each.operation == operation::add && has_text)
        return fail(each.line, message::text_and_other,
                    {text_of(left->type == type::text ? right->type : left->type)});
    return fail(each.line, message::no_operation,
                {sign_of(each.operation), text_of(left->type), text_of(right->type)});
}

analyser::step_or_none analyser::compare(operation how, type common, step_or_none left, step_or_none right) {
    // Brings a lone constant to the right, so that x = "a" and "a" = x give the same steps. The
    // relation is mirrored below to make up for the swap.
    const bool is_reversed = left->is_constant && !right->is_constant;
    if (is_reversed) std::swap(left, right);
    // Only a text column beside a constant gets the special body. A computed text on the left
    // takes the general comparison.
    const bool is_known = common == type::text && left->run == steps::read_column && right->is_constant;
    step* made = make(type::boolean, is_known ? steps::compare_with_constant : steps::compare(common),
                      {turn(left, common), turn(right, common)});
    made->relation = relation_of(how, is_reversed);
    return made;
}

analyser::step_or_none analyser::analyse_call(const quillon::call_use& each) {
    if (each.object || each.is_posted || each.is_dynamic || each.is_event || each.ancestor)
        return fail(each.line, message::no_simple_value);
    // Null alone would be ambiguous: is_own tells a mistake in one of the engine's functions from
    // a function that is not the engine's, which the host is then asked for.
    bool is_own = true;
    const step_or_none made = analyse_own_function(each, is_own);
    return is_own ? made : analyse_host_function(each);
}

// Analyses a call of one of the engine's own functions. For any other function `is_own` becomes false.
analyser::step_or_none analyser::analyse_own_function(const quillon::call_use& each, bool& is_own) {
    constexpr std::pair<std::u16string_view, step::body> plain[] = {
        {u"row", steps::row_number}, {u"page", steps::page_number}, {u"pages", steps::page_count}};
    // Returning from here leaves is_own at the true that analyse_call gave it.
    for (const auto& [name, run] : plain)
        if (each.word->text == name && each.arguments.empty()) return make(type::int32, run);
    constexpr std::u16string_view summaries[] = {u"sum", u"average", u"lowest", u"highest", u"count"};
    // A summary's name with no argument or with three is not taken as a summary, so it goes to the
    // host's functions.
    is_own = std::ranges::find(summaries, each.word->text) != std::end(summaries) &&
             (each.arguments.size() == 1 || each.arguments.size() == 2);
    return is_own ? analyse_summary(each) : nullptr;
}

// NAME(EXPRESSION [, LEVEL])
analyser::step_or_none analyser::analyse_summary(const quillon::call_use& each) {
    const step_or_none summed = analyse(*each.arguments[0]);
    if (!summed) return nullptr;
    // Stays 0 when the call names no level.
    std::int64_t level = 0;
    if (each.arguments.size() == 2) {
        const auto* given = quillon::when<quillon::literal>(each.arguments[1]);
        const bool is_whole =
            given && !given->is_null && (given->type.is(type_int) || given->type.is(type_long));
        // The level must be written as a whole number, since it is fixed during analysis. Anything
        // else becomes -1 and fails the test below. With two groups, 1 and 2 pass and 3 is a
        // mistake; without groups every level is.
        level = is_whole ? static_cast<std::int64_t>(given->bits) : -1;
        const std::size_t levels = scope_.has_groups ? scope_.of.groups.size() : 0;
        if (level < 1 || static_cast<std::size_t>(level) > levels)
            return fail(each.line, message::no_such_group, {each.word->text});
    }
    const step::body run = steps::summarize(each.word->text, summed->type);
    if (!run)
        return fail(each.line, message::no_operation,
                    {each.word->text, text_of(summed->type), text_of(summed->type)});
    type of = kept_type(summed->type);
    // The order matters: each test may replace the type chosen before. The sum of an int32 is an
    // int64, and its average a double_, so 1 and 2 give 1.5. For lowest and highest the kept type
    // remains.
    if (each.word->text == u"count") of = type::int32;
    if (each.word->text == u"sum") of = computed_type(of);
    if (each.word->text == u"average") of = is_whole(of) ? type::double_ : computed_type(of);
    step* made = make(of, run, {summed});
    // A summary depends on the rows even when its operand does not, as in sum(1), so the flag that
    // make() took from the operand is withdrawn.
    made->is_constant = false;
    made->is_summary = true;
    made->level = static_cast<std::int32_t>(level);
    return made;
}

// Turns Date("3/5/2026") into a constant, the same day on every computer. A script may have built the text in
// the user's notation, with String(due, "[shortdate]"): when that means another day, it is a mistake.
analyser::step_or_none analyser::make_literal_date(const quillon::call_use& each,
                                                   std::span<const step* const> given) {
    const std::u16string_view function = each.word->text;
    const bool has_literal = given.size() == 1 && given[0]->run == steps::read_constant &&
                             given[0]->type == type::text && !given[0]->constant.is_null;
    const auto [of, kind] = function == u"date"       ? std::pair(type::date, shr_kind_date)
                            : function == u"time"     ? std::pair(type::time, shr_kind_time)
                            : function == u"datetime" ? std::pair(type::datetime, shr_kind_datetime)
                                                      : std::pair(type::text, 0);
    // Null without a new mistake means that this call is no literal date. The caller counts the
    // mistakes to tell the two cases apart.
    if (!has_literal || !kind) return nullptr;
    step* const made = make(of, steps::read_constant);
    made->is_constant = true;
    made->constant = {of};
    shr_datetime moment{};
    const bool is_read = shr_datetime_parse_ex(&moment, given[0]->text.c_str(), kind, 0) == 0;
    shr_datetime by_user{};
    // Reads the text a second time, after rewriting it from the notation of the user's country. If
    // one reading gives 5 March and the other 3 May, the text is refused. It is also refused when
    // only the user's reading succeeds. Times are left out of this.
    const std::u16string known = shr::date_as_plain(given[0]->text, shr::user_country());
    if (scope_.is_of_script && of != type::time && !shr_datetime_parse_ex(&by_user, known.c_str(), kind, 0) &&
        (!is_read || pack_moment(by_user) != pack_moment(moment)))
        return fail(each.line, quillon::message::unclear_date, {given[0]->text});
    // A text that cannot be read gives an otherwise empty moment, with day 1 for date and datetime
    // and day 0 for time. Only for datetime does the constant also become null.
    if (!is_read) moment = {}, moment.day = of != type::time;
    made->constant.moment = moment;
    made->constant.is_null = of == type::datetime && !is_read;
    return made;
}

// Compiles Abs, Mod and the like as steps. Called as functions, they would return a double, or 16 bits.
analyser::step_or_none analyser::compute_function(std::u16string_view name,
                                                  std::span<const step* const> given) {
    if (given.empty() || given.size() > 2) return nullptr;
    // With one argument, front and back are the same step, so the common type is simply its own.
    const std::optional<type> common = common_type(given.front()->type, given.back()->type);
    if (!common || !is_number(*common) || *common == type::boolean) return nullptr;
    const type of = computed_type(*common);
    const step::body run = steps::function(name, given.size(), of);
    // Null here is no mistake; the caller goes on to look for a function of the host.
    if (!run) return nullptr;
    std::vector<const step*> operands;
    for (const step* each : given) operands.push_back(turn(each, of));
    return make(of, run, std::move(operands));
}

analyser::step_or_none analyser::analyse_host_function(const quillon::call_use& each) {
    std::vector<const step*> arguments;
    std::vector<type> types;
    for (const quillon::expression* argument : each.arguments) {
        arguments.push_back(analyse(*argument));
        if (!arguments.back()) return nullptr;
        types.push_back(arguments.back()->type);
    }
    const std::size_t told = mistakes_.all().size();
    // Literal dates and the engine's arithmetic come first, so a function of the host with the
    // same name and fitting arguments is not reached.
    if (const step_or_none made = make_literal_date(each, arguments)) return made;
    if (mistakes_.all().size() > told) return nullptr;
    if (const step_or_none made = compute_function(each.word->text, arguments)) return made;
    // No mistake is added here, so the caller can tell a function that could not be looked up from
    // a wrong expression.
    if (!scope_.host) return nullptr;
    const function* found = scope_.host->find_function(each.word->text, types, true);
    const bool computes = found;
    // The second search takes in functions that do more than compute, and scope_ may forbid it.
    if (!found && !scope_.only_computing) found = scope_.host->find_function(each.word->text, types, false);
    if (!found) return fail(each.line, message::unknown_function, {each.word->text});
    step* made = make(kept_type(found->result), steps::call, std::move(arguments));
    // A function found only by the second search is never constant, even with constant arguments.
    // The operands are read from the step, because the vector was moved into it.
    made->is_constant = computes && std::ranges::all_of(made->operands, &step::is_constant);
    made->called = found;
    return made;
}

}  // namespace gridlet

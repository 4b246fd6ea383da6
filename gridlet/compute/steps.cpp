#include "steps.h"
#include "arithmetic.h"

namespace gridlet {

namespace {

using quillon::operation;
using text = std::u16string_view;

template <typename T, bool (*operate)(T&, std::conditional_t<sizeof(T) == 8, T, const T&>,
                                      std::conditional_t<sizeof(T) == 8, T, const T&>)>
void calculate(const step& own, frame& at, items& made) {
    const items &left = at.of(*own.operands[0]), &right = at.of(*own.operands[1]);
    const T *a = left.cells<T>(), *b = right.cells<T>();
    T* results = made.cells<T>();
    for (std::size_t i = 0; i < at.count(own); ++i) {
        made.nulls()[i] = left.nulls()[i] | right.nulls()[i];
        if (!made.nulls()[i]) made.nulls()[i] = !operate(results[i], a[i], b[i]);
    }
}

void join(const step& own, frame& at, items& made) {
    const items &left = at.of(*own.operands[0]), &right = at.of(*own.operands[1]);
    std::u16string joined;
    for (std::size_t i = 0; i < at.count(own); ++i) {
        made.nulls()[i] = left.nulls()[i] | right.nulls()[i];
        if (made.nulls()[i]) continue;
        joined = left.cells<text>()[i];
        joined += right.cells<text>()[i];
        made.cells<text>()[i] = at.keep(own, joined);
    }
}

bool holds(const step& own, int order) { return own.relation >> (order + 1) & 1; }

template <typename T>
void compare(const step& own, frame& at, items& made) {
    const items &left = at.of(*own.operands[0]), &right = at.of(*own.operands[1]);
    const T *a = left.cells<T>(), *b = right.cells<T>();
    for (std::size_t i = 0; i < at.count(own); ++i) {
        made.nulls()[i] = left.nulls()[i] | right.nulls()[i];
        made.cells<std::int64_t>()[i] = !made.nulls()[i] && holds(own, order_of(a[i], b[i]));
    }
}

template <typename From, typename To, typename Turn>
void turn(const step& own, frame& at, items& made, const Turn& each) {
    const items& given = at.of(*own.operands[0]);
    for (std::size_t i = 0; i < at.count(own); ++i) {
        made.nulls()[i] = given.nulls()[i];
        if (!made.nulls()[i]) made.cells<To>()[i] = each(given.cells<From>()[i]);
    }
}

void whole_to_double(const step& own, frame& at, items& made) {
    turn<std::int64_t, double>(own, at, made, [](std::int64_t each) { return static_cast<double>(each); });
}
void whole_to_decimal(const step& own, frame& at, items& made) {
    turn<std::int64_t, shr_dec>(own, at, made, [](std::int64_t each) {
        shr_dec number;
        shr_dec_from_longlong(&number, each);
        return number;
    });
}
void decimal_to_double(const step& own, frame& at, items& made) {
    turn<shr_dec, double>(own, at, made, [](const shr_dec& each) { return shr_dec_to_double(&each); });
}
void invert(const step& own, frame& at, items& made) {
    turn<std::int64_t, std::int64_t>(own, at, made, [](std::int64_t each) { return !each; });
}
void negate_whole(const step& own, frame& at, items& made) {
    const items& given = at.of(*own.operands[0]);
    for (std::size_t i = 0; i < at.count(own); ++i)
        made.nulls()[i] =
            given.nulls()[i] || !subtract(made.cells<std::int64_t>()[i], 0, given.cells<std::int64_t>()[i]);
}
template <typename T, T (*change)(std::conditional_t<sizeof(T) == 8, T, const T&>)>
void change_number(const step& own, frame& at, items& made) {
    turn<T, T>(own, at, made, change);
}

struct named_function {
    std::u16string_view name;
    std::size_t arguments;
    step::body run;
};
template <typename T>
constexpr named_function functions[] = {
    {u"abs", 1, change_number<T, absolute>}, {u"ceiling", 1, change_number<T, ceiling>},
    {u"int", 1, change_number<T, floor>},    {u"max", 2, calculate<T, larger>},
    {u"min", 2, calculate<T, smaller>},      {u"mod", 2, calculate<T, remainder>}};

void negate_double(const step& own, frame& at, items& made) {
    turn<double, double>(own, at, made, std::negate<>());
}
void negate_decimal(const step& own, frame& at, items& made) {
    turn<shr_dec, shr_dec>(own, at, made, [](shr_dec each) { return *shr_dec_negate(&each, &each); });
}

void fill(const step& own, frame& at, items& made, const value& given) {
    for (std::size_t i = 0; i < at.count(own); ++i) made.set(i, given);
}
}  // namespace

namespace steps {

void read_constant(const step& own, frame& at, items& made) {
    value constant = own.constant;
    constant.text = own.text;
    fill(own, at, made, constant);
}
void read_column(const step& own, frame& at, items& made) {
    const surroundings& sees = at.sees();
    if (sees.typed && sees.typed_column == own.source) return fill(own, at, made, *sees.typed);
    made.load(sees.rows.columns()[own.source], at.at_hand());
}

void call(const step& own, frame& at, items& made) {
    std::vector<const items*> given;
    for (const step* each : own.operands) given.push_back(&at.of(*each));
    std::vector<value> arguments(given.size());
    const std::size_t calls = own.is_constant ? 1 : at.count(own);
    for (std::size_t i = 0; i < calls; ++i) {
        for (std::size_t each = 0; each < arguments.size(); ++each)
            if (!i || !own.operands[each]->is_constant) arguments[each] = given[each]->get(i);
        value result{own.type, true};
        if (!at.has_failed() && !at.sees().host->call(*own.called, arguments, result)) at.fail();
        if (at.has_failed() || !gridlet::convert(result, own.type)) result = {own.type, true};
        if (own.type == type::text && !result.is_null) result.text = at.keep(own, result.text);
        made.set(i, result);
    }
    if (own.is_constant) fill(own, at, made, made.get(0));
}

void row_number(const step& own, frame& at, items& made) {
    for (std::size_t i = 0; i < at.count(own); ++i)
        made.cells<std::int64_t>()[i] = static_cast<std::int64_t>(at.first() + i + 1);
}
void page_number(const step& own, frame& at, items& made) {
    std::fill_n(made.cells<std::int64_t>(), at.count(own), at.sees().page);
}
void page_count(const step& own, frame& at, items& made) {
    std::fill_n(made.cells<std::int64_t>(), at.count(own), at.sees().pages);
}

// Compares each distinct text of the column only once, unless there are fewer rows than texts.
void compare_with_constant(const step& own, frame& at, items& made) {
    const column& texts = at.sees().rows.columns()[own.operands[0]->source];
    const items& constant = at.of(*own.operands[1]);
    const std::size_t count = texts.texts().count();
    if (at.expected() < count || at.sees().typed || constant.nulls()[0])
        return gridlet::compare<text>(own, at, made);
    enum : std::uint8_t { unknown, no, yes };
    std::vector<std::uint8_t>& answers = at.memory_of(own);
    if (answers.size() < count) answers.resize(count);
    const auto cells = texts.cells<texts::number>();
    for (std::size_t i = 0; i < at.at_hand().size(); ++i) {
        const rows::row row = at.at_hand()[i];
        made.nulls()[i] = row >= texts.size() || texts.is_null(row);
        if (made.nulls()[i]) continue;
        std::uint8_t& answer = answers[cells[row]];
        if (answer == unknown)
            answer = holds(own, order_of(texts.texts()[cells[row]], constant.cells<text>()[0])) ? yes : no;
        made.cells<std::int64_t>()[i] = answer == yes;
    }
}

// `and`: null when either side is null.
void both(const step& own, frame& at, items& made) {
    const items &left = at.of(*own.operands[0]), &right = at.of(*own.operands[1]);
    const std::int64_t *a = left.cells<std::int64_t>(), *b = right.cells<std::int64_t>();
    for (std::size_t i = 0; i < at.count(own); ++i) {
        made.nulls()[i] = left.nulls()[i] | right.nulls()[i];
        made.cells<std::int64_t>()[i] = a[i] && b[i];
    }
}
// `or`: null when both sides are null.
void either(const step& own, frame& at, items& made) {
    const items &left = at.of(*own.operands[0]), &right = at.of(*own.operands[1]);
    const std::int64_t *a = left.cells<std::int64_t>(), *b = right.cells<std::int64_t>();
    for (std::size_t i = 0; i < at.count(own); ++i) {
        const bool has_left = !left.nulls()[i], has_right = !right.nulls()[i];
        made.nulls()[i] = !has_left && !has_right;
        made.cells<std::int64_t>()[i] = (has_left && a[i]) || (has_right && b[i]);
    }
}

step::body convert(type from, type to) {
    if (to == type::decimal) return whole_to_decimal;
    return from == type::decimal ? decimal_to_double : whole_to_double;
}

step::body calculate(operation what, type of) {
    // In the order of `operation`.
    constexpr step::body wholes[] = {gridlet::calculate<std::int64_t, add>,
                                     gridlet::calculate<std::int64_t, subtract>,
                                     gridlet::calculate<std::int64_t, multiply>, nullptr, nullptr};
    constexpr step::body doubles[] = {gridlet::calculate<double, add>, gridlet::calculate<double, subtract>,
                                      gridlet::calculate<double, multiply>,
                                      gridlet::calculate<double, divide>, gridlet::calculate<double, power>};
    constexpr step::body decimals[] = {
        gridlet::calculate<shr_dec, add>, gridlet::calculate<shr_dec, subtract>,
        gridlet::calculate<shr_dec, multiply>, gridlet::calculate<shr_dec, divide>,
        gridlet::calculate<shr_dec, power>};
    const auto place = static_cast<std::size_t>(what);
    if (of == type::text) return what == operation::add ? join : nullptr;
    if (!is_number(of)) return nullptr;
    return of == type::decimal ? decimals[place] : is_whole(of) ? wholes[place] : doubles[place];
}

step::body function(std::u16string_view name, std::size_t arguments, type of) {
    const auto find = [&](std::span<const named_function> all) -> step::body {
        for (const named_function& each : all)
            if (each.name == name && each.arguments == arguments) return each.run;
        return nullptr;
    };
    return of == type::decimal ? find(functions<shr_dec>)
           : is_whole(of)      ? find(functions<std::int64_t>)
                               : find(functions<double>);
}

step::body compare(type of) {
    if (of == type::text) return gridlet::compare<text>;
    if (of == type::decimal) return gridlet::compare<shr_dec>;
    return is_number(of) && !is_whole(of) ? gridlet::compare<double> : gridlet::compare<std::int64_t>;
}

step::body negate(type of) {
    if (of == type::boolean) return invert;
    return of == type::decimal ? negate_decimal : is_whole(of) ? negate_whole : negate_double;
}

}  // namespace steps

}  // namespace gridlet

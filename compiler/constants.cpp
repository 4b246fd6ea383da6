/*
 * Computes the values of expressions while a script is compiled and keeps them as literals in the
 * memory of the unit. constant_of walks down an expression, and result_of computes on two literals
 * after turned_into has brought both to a common type. A null pointer travels upwards when a part
 * can't be computed, which leaves that work to the script. Declared constants and initial values
 * pass through the same functions, but there a failure is reported. record_of and literal_of
 * translate between literals and the records of the runtime, and set_initial writes a result into
 * the record of a variable, item by item for a list.
 */
#include "constants.h"

#include "engine/routineexec.h"

#include "objmgr/variables.h"
#include "shr/country.h"
#include "shr/datetime.h"
#include "shr/decimal.h"
#include "shr/textview.h"
#include "values/arrays.h"
#include "values/convert.h"
#include "values/moments.h"

namespace quillon {

namespace {

// A literal of these types keeps its value behind the untyped cell pointer, not in bits, so the
// type has to be checked before the cell is cast. Double and longlong are not among them: a
// literal holds them in bits, although a runtime record points to them.
bool has_cell(std::uint16_t type) {
    return type == type_string || type == type_decimal || type == type_date || type == type_time ||
           type == type_datetime;
}

// Whether another country would read the text as another date.
bool depends_on_country(std::u16string_view text) {
    // Reads the text with the day before the month. The result is compared with the trimmed text,
    // so blanks around a date don't count as a difference.
    static constexpr shr::country elsewhere{.dates = shr::country::day_first, .has_day_before_month = true};
    return shr::date_as_plain(text, elsewhere) != shr::trimmed(text);
}

// The type that Date, Time or DateTime gives; type_void for other functions.
std::uint16_t type_made_by(const call_use& call) {
    // The words are compared exactly, so a function is recognised only when its name is given in
    // lower case.
    const std::u16string_view word = call.word->text;
    return word == u"date"       ? type_date
           : word == u"time"     ? type_time
           : word == u"datetime" ? type_datetime
                                 : type_void;
}

// Whatever is neither a date nor a time counts as a datetime, so callers have to rule out
// type_void first.
int kind_of(std::uint16_t type) {
    return type == type_date ? shr_kind_date : type == type_time ? shr_kind_time : shr_kind_datetime;
}

// The value of Date("..."), Time("...") or DateTime(date, time) with constant arguments.
const literal* date_of(name_scope& scope, const call_use& call) {
    unit& unit = scope.compiled;
    const std::uint16_t type = type_made_by(call);
    // A call on an object or an ancestor is not the built-in function. The check for missing
    // arguments has to come before the first one is read below.
    if (call.object || call.ancestor || call.arguments.empty() || type == type_void) return nullptr;
    const literal* first = constant_of(scope, *call.arguments[0]);
    const literal* second = call.arguments.size() == 2 ? constant_of(scope, *call.arguments[1]) : nullptr;
    // A null argument is not computed here; the call stays in the script.
    if ((first && first->is_null) || (second && second->is_null)) return nullptr;
    auto* made = unit.memory.make<shr_datetime>();
    // Takes the whole time value first and then overwrites its day, so 2026-12-31 and 10:30 give
    // 2026-12-31 10:30. The order matters: copying the time last would wipe out the date again.
    if (type == type_datetime && second && first && first->type.is(type_date) && second->type.is(type_time)) {
        *made = *static_cast<const shr_datetime*>(second->cell);
        const auto* date = static_cast<const shr_datetime*>(first->cell);
        made->year = date->year;
        made->month = date->month;
        made->day = date->day;
    } else {
        // The other accepted form is a single text. A parse result other than 0 means that the
        // text was not understood; then the call is not constant, and no default date takes its
        // place.
        if (!first || call.arguments.size() != 1 || !first->type.is(type_string) ||
            shr_datetime_parse(made, first->text().data(), kind_of(type)) != 0)
            return nullptr;
    }
    return make_literal(unit, call.line, {type}, 0, made);
}

// Both operands have the same type here, with the sign extended to 64 bits. Division doesn't
// arrive, because result_of turns it into a double operation, so the last branch can only be a
// multiplication.
const literal* whole_result(unit& unit, operation operation, const literal& left, const literal& right) {
    auto a = static_cast<std::int64_t>(left.bits), b = static_cast<std::int64_t>(right.bits), result = a;
    bool is_too_large = operation == operation::add        ? __builtin_add_overflow(a, b, &result)
                        : operation == operation::subtract ? __builtin_sub_overflow(a, b, &result)
                                                           : __builtin_mul_overflow(a, b, &result);
    // A long also has to fit in 32 bits: 2147483647 + 1 is no overflow in 64 bits, but cut to 32
    // bits it becomes -2147483648, which differs, so the result is null.
    if (is_too_large || (left.type.is(type_long) && result != static_cast<std::int32_t>(result)))
        return nullptr;
    return make_literal(unit, left.line, left.type, static_cast<std::uint64_t>(result));
}

const literal* decimal_result(unit& unit, operation operation, const literal& left, const literal& right) {
    // The operation is the index into this table, so the enumeration has to start with add,
    // subtract, multiply and divide in this order.
    constexpr decltype(&shr_dec_add) functions[] = {shr_dec_add, shr_dec_sub, shr_dec_mul, shr_dec_div};
    const shr_dec* result = functions[static_cast<std::size_t>(operation)](
        unit.memory.make<shr_dec>(), static_cast<const shr_dec*>(left.cell),
        static_cast<const shr_dec*>(right.cell));
    // A null from the function means that there is no result, and it is passed on as not constant.
    return result ? make_literal(unit, left.line, {type_decimal}, 0, result) : nullptr;
}

const literal* double_result(unit& unit, operation operation, const literal& left, const literal& right) {
    // The bits of a double literal are the number's own representation, so they are reinterpreted
    // and not converted.
    double a = std::bit_cast<double>(left.bits), b = std::bit_cast<double>(right.bits);
    double result = operation == operation::add        ? a + b
                    : operation == operation::subtract ? a - b
                    : operation == operation::multiply ? a * b
                                                       : a / b;
    // Catches an overflow as well as a division by zero, since 1 / 0 gives infinity and 0 / 0
    // gives NaN.
    if (!std::isfinite(result)) return nullptr;
    return make_literal(unit, left.line, {type_double}, std::bit_cast<std::uint64_t>(result));
}

// Joins texts, or computes one of the four basic operations, with the types that a script would use. Null
// when the script has to compute the result itself, as after an overflow or a division by zero.
const literal* result_of(unit& unit, operation operation, const literal* left, const literal* right) {
    // The comparison relies on the four basic operations being the first ones of the enumeration;
    // all later ones are refused here, before decimal_result uses the operation as an index.
    if (!left || !right || left->is_null || right->is_null || operation > operation::divide) return nullptr;
    value_type type = common_type(unit, left->type, right->type);
    // Only add joins texts. Both sides become strings first, so the char a and the string bc give
    // abc.
    if (operation == operation::add && is_text(type.code)) {
        std::u16string text(turned_into(unit, *left, {type_string})->text());
        text += turned_into(unit, *right, {type_string})->text();
        constexpr std::size_t longest = 1 << 20;
        // A text of up to 1048576 characters is still joined here; a longer one is left to the
        // script.
        if (text.size() > longest) return nullptr;
        // The string is local, so the literal has to point to a copy that the unit keeps.
        return make_literal(unit, left->line, {type_string}, 0, unit.memory.keep(text).data());
    }
    if (!is_number(type.code)) return nullptr;
    // Has to happen before the operands are converted: 7 / 2 is then computed as 7.0 / 2.0 and
    // gives 3.5.
    if (operation == operation::divide && is_whole_number(type.code)) type = {type_double};
    left = turned_into(unit, *left, type);
    right = turned_into(unit, *right, type);
    // An operand that doesn't fit the common type has been reported by turned_into already.
    if (!left || !right) return nullptr;
    auto compute = type.is(type_double)    ? double_result
                   : type.is(type_decimal) ? decimal_result
                                           : whole_result;
    return compute(unit, operation, *left, *right);
}

// Gives the value as it appears in a message; number_as uses it to show what was out of range.
std::u16string text_of(const literal& value) {
    char16_t text[shr_dec_text_size];
    if (value.type.is(type_decimal)) {
        shr_dec_to_string(text, static_cast<const shr_dec*>(value.cell));
        return text;
    }
    if (value.type.is(type_double)) {
        // The shortest form of a double has at most 24 characters, so the buffer suffices and the
        // error code of to_chars needs no check. The pair of pointers widens each character to
        // char16_t.
        char narrow[32];
        return {narrow, std::to_chars(narrow, std::end(narrow), std::bit_cast<double>(value.bits)).ptr};
    }
    if (value.type.is(type_string)) return u"\"" + std::u16string(value.text()) + u"\"";
    return shr::digits(static_cast<std::int64_t>(value.bits));
}

// Turns the number into the wanted type. It may lose its fraction, but has to fit.
const literal* number_as(unit& unit, const literal& value, const value_type& wanted) {
    std::uint16_t type = wanted.code;
    // The getters of the runtime do the conversion, and they need a record. It points into the
    // literal, which has to stay alive meanwhile.
    value_record record = record_of(value);
    COB_THIS* session = unit.session;
    auto refuse = [&] {
        unit.errors.add(value.line, message::value_out_of_range,
                        {text_of(value), text_of(unit, value_type{type})});
        return nullptr;
    };
    // The absolute value has to stay below this: 2 to the power of 128 is where a real overflows,
    // and 2 to the power of 63 is where a 64-bit integer does. This is checked before the
    // conversion, because afterwards an overflow could not be recognised.
    const double limit = type == type_real ? 0x1p128 : type == type_decimal ? 1e33 : 0x1p63;
    // Tells whether the source type can hold a fraction, not whether this value has one: the
    // double 3.0 counts too.
    bool has_fraction = value.type.is(type_double) || (value.type.is(type_decimal) && type != type_decimal);
    if (has_fraction && type != type_double && std::abs(ot_get_double_value(session, &record)) >= limit)
        return refuse();
    switch (type) {
        case type_double:
            return make_literal(unit, value.line, {type},
                                std::bit_cast<std::uint64_t>(ot_get_double_value(session, &record)));
        // A real occupies the low 32 bits of the literal, and the upper half is zero.
        case type_real:
            return make_literal(unit, value.line, {type},
                                std::bit_cast<std::uint32_t>(ot_get_float_value(session, &record)));
        case type_decimal: {
            shr_dec* number = ot_get_dec_value(session, &record);
            if (!number) return nullptr;
            auto* kept = unit.memory.make<shr_dec>(*number);
            // The runtime allocated this decimal for the caller, so it is freed as soon as the
            // unit has its own copy.
            ob_free_memory(session, number);
            // The detail is the number of decimals plus one, and 0 means that none is given. With
            // a detail of 3, 1.239 is rounded to two decimals, 1.24.
            if (wanted.detail) shr_dec_round(kept, kept, wanted.detail - 1);
            return make_literal(unit, value.line, {type}, 0, kept);
        }
        default: break;
    }
    std::int64_t number = ot_get_longlong_value(session, &record);
    // A number fits if it survives the way through the narrow type. 70000 as an int becomes 4464
    // and is refused, and so is -1 as a uint, which becomes 65535. The types not listed take all
    // 64 bits.
    bool fits = type == type_int     ? number == static_cast<std::int16_t>(number)
                : type == type_uint  ? number == static_cast<std::uint16_t>(number)
                : type == type_byte  ? number == static_cast<std::uint8_t>(number)
                : type == type_long  ? number == static_cast<std::int32_t>(number)
                : type == type_ulong ? number == static_cast<std::uint32_t>(number)
                                     : true;
    if (!fits) return refuse();
    return make_literal(unit, value.line, {type}, static_cast<std::uint64_t>(number));
}

}  // namespace

// The cell is not copied, only pointed to, so it has to live as long as the literal; callers pass
// memory of the unit. A literal that stands for null gets its is_null from the caller afterwards.
literal* make_literal(unit& unit, std::uint32_t line, const value_type& type, std::uint64_t bits,
                      const void* cell) {
    auto* made = make_expression<literal>(unit.memory, line);
    made->type = type;
    made->bits = bits;
    made->cell = cell;
    return made;
}

// For the subscripts [2, 5] the result is the uint 2, followed by a list expression with 2 and 5.
std::vector<expression*> passed_subscripts(unit& unit, const item_use& use) {
    auto* all = make_expression<list_use>(unit.memory, use.line);
    all->items = use.subscripts;
    return {make_literal(unit, use.line, {type_uint}, use.subscripts.size()), all};
}

const literal* date_everywhere(name_scope& scope, const call_use& call) {
    unit& unit = scope.compiled;
    const std::uint16_t type = type_made_by(call);
    const literal* const text = call.arguments.size() == 1 ? constant_of(scope, *call.arguments[0]) : nullptr;
    // A text that reads the same everywhere gives null as well, and the call is left as it is.
    if (type == type_void || !text || text->is_null || !text->type.is(type_string) ||
        !depends_on_country(text->text()))
        return nullptr;
    auto* const made = unit.memory.make<shr_datetime>(moments::first_day);
    const bool is_read = shr_datetime_parse_ex(made, text->text().data(), kind_of(type), 0) == 0;
    // Cuts the parsed value down to the part that the function returns, so that no stray time is
    // left in a date and no stray day in a time.
    if (type == type_date) *made = moments::date_of(*made);
    if (type == type_time) *made = moments::time_of(*made);
    literal* const value = make_literal(unit, call.line, {type}, 0, made);
    // An unreadable text doesn't make the result a null pointer, as in date_of. DateTime gives a
    // literal that is null, while Date and Time give the value that is left in the cell.
    value->is_null = type == type_datetime && !is_read;
    return value;
}

// The name is looked up from the group of the unit. The type of the literal is the enumeration
// found, which may be another one than the caller expects, so set_initial compares the types.
const literal* find_item(unit& unit, std::uint32_t line, const name* word) {
    std::int32_t value;
    std::uint16_t class_id, group_id;
    if (!ob_enum_reference(unit.session, unit.group, word->c_str(), &value, &class_id, &group_id))
        return nullptr;
    // Only 16 bits of the value are kept: an item with the value -1 is stored as 65535.
    return make_literal(unit, line, {class_id}, static_cast<std::uint16_t>(value));
}

// Works before and after the analysis. Before it, names are looked up in the scope and operands
// are evaluated recursively; after it, the places and values found by the analysis are used.
const literal* constant_of(name_scope& scope, const expression& value) {
    unit& unit = scope.compiled;
    // Messages about a constant belong to the line that uses it.
    auto value_at = [&](const variable_place& place) -> const literal* {
        if (place.kind != variable_place::constant) return nullptr;
        // The literal belongs to the declaration and is shared by its uses, so the line is changed
        // in a copy.
        auto* copy = unit.memory.make<literal>(*place.value);
        copy->line = value.line;
        return copy;
    };
    auto value_of = [&](const name_scope::meaning& found) {
        return found.is_hidden ? nullptr : value_at(found.place);
    };
    // An expression without a type has not been analysed yet, so its place and known value can't
    // be used.
    const bool is_analysed = value.type.code != type_void;
    switch (value.kind) {
        case expression_kind::literal: return &as<literal>(value);
        case expression_kind::name: {
            const name* word = as<name_use>(value).word;
            if (is_analysed) return value_at(as<name_use>(value).place);
            return word && !as<name_use>(value).outer ? value_of(scope.find(value.line, word)) : nullptr;
        }
        case expression_kind::member: {
            const auto& use = as<member_use>(value);
            if (is_analysed) return value_at(use.place);
            // Before the analysis, only a class name in front of the dot can lead to a constant.
            ob_class_id named = scope.class_named(*use.object);
            return named == no_class ? nullptr : value_of(scope.find_field(value.line, named, use.word));
        }
        case expression_kind::sign: {
            const auto& use = as<sign_use>(value);
            if (use.is_not) return nullptr;
            // The sign is computed as a multiplication by -1, which is what ~0ull means for an
            // int. So -5 becomes -1 * 5 and goes through the same overflow checks as other
            // operations.
            return result_of(unit, operation::multiply, make_literal(unit, value.line, {type_int}, ~0ull),
                             constant_of(scope, *use.operand));
        }
        case expression_kind::operation: {
            const auto& use = as<operation_use>(value);
            if (is_analysed) return use.known;
            return result_of(unit, use.operation, constant_of(scope, *use.left),
                             constant_of(scope, *use.right));
        }
        case expression_kind::call: {
            // The program may have a `Date` function of its own, which is known only after the analysis.
            const auto& call = as<call_use>(value);
            return is_analysed ? call.known : date_of(scope, call);
        }
        default: return nullptr;
    }
}

const literal* value_of_constant(name_scope& scope, const variable& declared, const value_type& type) {
    unit& unit = scope.compiled;
    // An array is never a constant, so its initial value is not even evaluated.
    const literal* value =
        declared.initial && !type.is_array ? constant_of(scope, *declared.initial) : nullptr;
    if (value) value = turned_into(unit, *value, type);
    if (value) return value;
    // A value that could not be converted arrives here too, after turned_into has reported the
    // reason.
    unit.errors.add(declared.line,
                    type.is_array      ? message::constant_array
                    : declared.initial ? message::not_constant
                                       : message::constant_without_value,
                    {declared.word->text});
    unit.untyped.insert(declared.word);
    return nullptr;
}

// May return the very literal that was passed in, so callers must not change the result.
const literal* turned_into(unit& unit, const literal& value, const value_type& type) {
    if (type.is_array) return nullptr;
    // Has to come first, because a null literal has no cell that could be converted. It takes on
    // the wanted type and stays null.
    if (value.is_null) {
        literal* null = make_literal(unit, value.line, type, 0);
        null->is_null = true;
        return null;
    }
    if (type.is(type_any)) return &value;
    // A decimal goes on to number_as even if the type is the same, because the wanted type may ask
    // for rounding.
    if (value.type.code == type.code && type.code != type_decimal) return &value;
    if (is_number(value.type.code) && is_number(type.code)) return number_as(unit, value, type);
    // Only the first character counts: abc gives a, and an empty text gives the character 0.
    if (value.type.is(type_string) && type.is(type_char))
        return make_literal(unit, value.line, type, value.text().empty() ? 0 : value.text()[0]);
    if (value.type.is(type_char) && type.is(type_string)) {
        // The reverse of the case above: the character 0 gives an empty text, because the view
        // then has the length 0. The view refers to a local variable, so the text has to be kept
        // by the unit.
        auto unit_of_text = static_cast<char16_t>(value.bits);
        return make_literal(unit, value.line, type, 0,
                            unit.memory.keep(std::u16string_view(&unit_of_text, unit_of_text != 0)).data());
    }
    unit.errors.add(value.line, message::does_not_convert, {text_of(unit, value.type), text_of(unit, type)});
    return nullptr;
}

// The record points into the literal, for double and longlong even at its bits member, so it must
// not outlive the literal.
value_record record_of(const literal& value) {
    value_record record{value.bits, value_word::inline64, value.type.code};
    if (has_cell(value.type.code)) {
        record.flags = value_word::heap;
        record.set_pointer(value.cell);
    } else if (value.type.is(type_double) || value.type.is(type_longlong)) {
        record.flags = value_word::heap;
        record.set_pointer(&value.bits);
    }
    if (value.is_null) record.flags |= value_flag::null;
    return record;
}

literal* literal_of(unit& unit, std::uint32_t line, ob_group* group, const value_record& value) {
    value_record copy = value;
    // The pointer is resolved in a copy, which leaves the caller's record as it was. A null value
    // has nothing to resolve.
    if (!value.is_null()) ot_resolve_const_ptr(unit.session, group, &copy);
    std::uint16_t type = copy.type;
    literal* made = make_literal(unit, line, {type}, copy.bits);
    // An array can't be held by a literal, so it is represented as null.
    made->is_null = value.is_null() || value.is_array();
    if (made->is_null) return made;
    if (type == type_double || type == type_longlong) {
        // Here and below, bits of 0 mean that there is no cell, and the literal gets zero or an
        // empty text. Existing cells are copied into the unit, so that the literal doesn't depend
        // on the pool or the heap.
        made->bits = copy.bits ? *copy.pointer<const std::uint64_t>() : 0;
    } else if (type == type_string) {
        made->cell =
            unit.memory.keep(copy.bits ? copy.pointer<const char16_t>() : std::u16string_view()).data();
    } else if (type == type_decimal) {
        made->cell = unit.memory.make<shr_dec>(copy.bits ? *copy.pointer<const shr_dec>() : shr_dec_zero);
    } else if (has_cell(type)) {
        made->cell =
            unit.memory.make<shr_datetime>(copy.bits ? *copy.pointer<const shr_datetime>() : shr_datetime{});
    } else if (is_whole_number(type)) {
        // The runtime widens the number to 64 bits, which is the form whole_result computes with.
        made->bits = static_cast<std::uint64_t>(ot_get_longlong_value(unit.session, &copy));
    }
    return made;
}

namespace {

// Copies the literal into the variable, which later becomes a constant of the group.
void store(unit& unit, value_record& variable, const literal& value) {
    COB_THIS* session = unit.session;
    // A null variable without a cell would get a new one later, and would not be null any more.
    if (value.is_null) {
        // The flag is lifted only while the runtime gives the variable its cell. Class types skip
        // that step and just get the flag.
        variable.flags &= ~value_flag::null;
        if (!is_class_type(variable.type))
            ot_init_field_value(session, &variable, unit.group, session->value_subpool);
        variable.flags |= value_flag::null;
        return;
    }
    const value_record lasting = record_of(value);
    value_record copy;
    constexpr std::uint32_t with_cell = 1;
    // The first record still points into the literal. The copy gets a cell of its own, so the
    // variable doesn't depend on the memory of the unit. Only the bits are taken over; type and
    // flags stay as declared.
    rtDataCopy(session, &copy, &lasting, with_cell);
    variable.bits = copy.bits;
}

void store_list(name_scope& scope, value_record& variable, const value_type& type, const list_use& list,
                const name* word) {
    unit& unit = scope.compiled;
    if (!has_room(unit, type, list)) return;
    std::uint32_t type_handle = class_handle(unit.group->id, type.code);
    std::uint16_t flags = flags_of(unit, type.item());
    std::uint32_t room =
        type.bounds.empty()
            ? static_cast<std::uint32_t>(list.items.size())
            : ob_count_array_items(static_cast<std::uint32_t>(type.bounds.size()), type.bounds.data());
    ob_array* array =
        type.bounds.empty()
            ? ot_array_create_unbounded(unit.session, type_handle, flags)
            : ot_array_create_bounded(unit.session, room, type_handle, flags,
                                      static_cast<std::uint16_t>(type.bounds.size()), type.bounds.data());
    if (!array) return;
    // The array is attached before it is filled, so an item that is refused below doesn't cost the
    // variable its array.
    variable.set_pointer(array);
    for (std::uint32_t i = 0; i < list.items.size(); ++i) {
        // The index runs through all dimensions in one sequence. An array of 2 by 3 has 6 places;
        // a list of 4 items fills the first 4, and the others stay as they were created.
        value_record* item = ot_array_index(unit.session, array, i);
        if (item) set_initial(scope, *item, type.item(), *list.items[i], word);
    }
}

}  // namespace

bool has_room(unit& unit, const value_type& array, const list_use& list) {
    if (array.bounds.empty()) return true;
    std::uint32_t room =
        ob_count_array_items(static_cast<std::uint32_t>(array.bounds.size()), array.bounds.data());
    // Fewer items than places are fine. For 3 places, a list of 2 passes and a list of 4 is
    // reported with the number 3.
    if (list.items.size() > room) unit.errors.add(list.line, message::list_too_long, {shr::digits(room)});
    return list.items.size() <= room;
}

void set_initial(name_scope& scope, value_record& variable, const value_type& type, const expression& value,
                 const name* word) {
    unit& unit = scope.compiled;
    // The items come back to this function one by one, with the item type in place of the array
    // type.
    if (type.is_array && value.kind == expression_kind::list)
        return store_list(scope, variable, type, as<list_use>(value), word);
    const literal* known = constant_of(scope, value);
    // An item of the enumeration may have the same name as a field, as `center` has in windows.
    if (!known && value.kind == expression_kind::name && as<name_use>(value).word &&
        is_enumeration(unit, type)) {
        known = find_item(unit, value.line, as<name_use>(value).word);
        // The name may belong to another enumeration, whose item must not be stored in this
        // variable.
        if (known && known->type.code != type.code) known = nullptr;
    }
    // With an initial value, the variable would no longer count as an any.
    if (type.code == type_any && !(known && known->is_null))
        return unit.errors.add(value.line, message::any_with_value, {word->text});
    // A variable of an object type can only start as null, unless it is an enumeration, and an
    // array only accepts a list.
    if (!known || type.is_array || (type.is_object() && !is_enumeration(unit, type) && !known->is_null)) {
        unit.errors.add(value.line, message::not_constant, {word->text});
        return;
    }
    // turned_into reports a failure itself; the variable then keeps its former content.
    if (const literal* turned = turned_into(unit, *known, type)) store(unit, variable, *turned);
}

}  // namespace quillon

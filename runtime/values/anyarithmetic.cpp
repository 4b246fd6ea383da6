// Arithmetic on values of type any. Two numbers are converted to a common type and computed there; two texts
// or two blobs are joined; for other operands an error is raised.
#include "anyoperands.h"
#include "engine/errornumbers.h"
#include "values/convert.h"
#include "values/numbers.h"

using namespace values;
using numbers::number, numbers::addition, numbers::subtraction, numbers::multiplication, numbers::division;

namespace {

// Operations raise an error for operands that are no numbers. Functions (mod, min, max) leave them alone, and
// return null after an error.
enum class form { operation, function };

// The result has the operands' common type, but quotients and powers of integers are doubles.
template <std::uint16_t common, typename Result>
constexpr std::uint16_t type_of_result =
    std::is_same_v<Result, number<common>> ? common : std::uint16_t{type_double};

// Computes two numbers. The result is null when an operand is.
template <typename Operation>
std::uint32_t compute(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b,
                      Operation operation, form kind = form::operation) {
    // Arrays are refused before the types are looked at, because the record of an array can carry
    // the type number of its items.
    if (a->is_array() || b->is_array()) return refuse_array(session, a, b);
    std::uint16_t common = common_type(a->type, b->type);
    if (common == type_void)
        return kind == form::function ? leave(session, result, a, b) : refuse_pair(session, a, b);
    // visit hands the common type over as a compile-time constant, so the body is compiled
    // separately for each number type.
    return numbers::visit(common, [=](auto type) -> std::uint32_t {
        using operand = number<type>;
        using value = decltype(operation(operand(), operand()).value);
        // Only the type of the operation's value is needed here; the call inside decltype is never
        // executed. Dividing two integers yields a double, so result_type is then type_double
        // although common is an integer type.
        constexpr std::uint16_t result_type = type_of_result<type, value>;
        // A null operand ends the work before the operation runs, so null divided by 0 gives null
        // and raises no error. The null still has the type that a computed result would have.
        if (a->is_null() || b->is_null()) {
            numbers::put<result_type>(*result, numbers::zero<value>, true);
            return 1;
        }
        auto [computed, error] =
            operation(numbers::read_as<type>(session, *a), numbers::read_as<type>(session, *b));
        // A status of 1 from rt_error means that execution goes on. The result must then be filled
        // all the same: an operation stores what was computed, a function stores null.
        if (error) [[unlikely]] {
            std::uint32_t status = rt_error(session, error);
            if (status != 1) return status;
        }
        numbers::put<result_type>(*result, computed, error && kind == form::function);
        return 1;
    });
}

// Gives an empty blob in place of a null pointer, so join need not check. The empty one is static,
// and the pointer to it stays valid after the return.
const ob_blob* blob_of(COB_THIS* session, const value_record& record) {
    static constexpr ob_blob empty{};
    auto* blob = static_cast<const ob_blob*>(ot_get_valptr(session, &record));
    return blob ? blob : &empty;
}

// Looks only at the type of a, so both operands must already have the same type. ot_add_any sees
// to that.
void* join(COB_THIS* session, const value_record& a, const value_record& b) {
    if (a.type == type_blob) return ot_binary_cat(session, blob_of(session, a), blob_of(session, b));
    return ot_string_cat(session, text_of(session, a), text_of(session, b));
}

// Joins two strings or two blobs and uses up both operands, also when joining fails. They are used
// up only after join has read them.
std::uint32_t add_texts(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b) {
    bool null = a->is_null() || b->is_null();
    void* joined = null ? nullptr : join(session, *a, *b);
    use_up(session, a);
    use_up(session, b);
    // joined is null in two cases that must be told apart: a null operand, which is a valid null
    // result, and a failed join, which raises an error. If execution goes on after that error, the
    // result becomes null as well.
    std::uint32_t status = joined || null ? 1 : rt_error(session, error::size_exceeded);
    if (status != 1) return status;
    put_value(result,
              {reinterpret_cast<std::uint64_t>(joined),
               static_cast<std::uint16_t>(value_word::heap | (joined ? 0 : value_flag::null)), a->type});
    return 1;
}

template <typename Operation>
std::uint32_t compute_one(COB_THIS* session, expr_stack_slot* result, value_record* a, Operation operation) {
    if (a->is_array()) return refuse_array(session, a, a);
    if (!is_number(*a)) return refuse_type(session, a);
    // The type is paired with itself to find the type to compute in, so the result can have
    // another type than the operand.
    return numbers::visit(common_type(a->type, a->type), [=](auto type) -> std::uint32_t {
        bool null = a->is_null();
        // A null is not read. The operation gets a zero instead, and its result is stored with the
        // null flag set.
        number<type> value = null ? numbers::zero<number<type>> : numbers::read_as<type>(session, *a);
        numbers::put<type>(*result, operation(value), null);
        return 1;
    });
}

// Adds or subtracts one in place: the slot is both operand and result. A null stays as it is, and
// because that is tested before the type, a null that is no number raises no error either.
template <typename Operation>
std::uint32_t step(COB_THIS* session, expr_stack_slot* slot, Operation operation) {
    value_record* record = &slot->value;
    if (record->is_array()) return refuse_array(session, record, record);
    if (record->is_null()) return 1;
    if (!is_number(*record)) return refuse_type(session, record);
    // Visits the value's own type rather than a common one, because the value should keep its type
    // as long as the result fits.
    return numbers::visit(record->type, [=](auto type) -> std::uint32_t {
        // A result that does not fit a short integer type becomes a longer integer.
        constexpr std::uint16_t wide =
            std::is_integral_v<number<type>> ? common_types[type][type] : std::uint16_t{type};
        auto one = numbers::convert<number<wide>>(std::int32_t{1});
        auto [value, error] = operation(numbers::read_as<wide>(session, *record), one);
        // When the error stops execution, the slot still holds its old value.
        if (const std::uint32_t status = error ? rt_error(session, error) : 1; status != 1) return status;
        // For a signed 16-bit type, 32767 plus 1 is computed as 32768 in the wide type; it is out
        // of range and stored as wide, where a conversion would have changed it. 5 plus 1 fits and
        // goes back to the short type. Types that are their own wide type, such as double, skip
        // the test, which std::in_range offers for integers only.
        if constexpr (wide != type)
            if (!std::in_range<number<type>>(value)) return numbers::put<wide>(*slot, value), 1;
        numbers::put<type>(*slot, numbers::convert<number<type>>(value));
        return 1;
    });
}

}  // namespace

// Computes like compute, but instead of raising an error or storing a null it returns false and
// leaves the result untouched. The operands are not used up.
template <typename Operation>
bool values::compute_quietly(COB_THIS* session, expr_stack_slot* result, const value_record& a,
                             const value_record& b) {
    if (a.is_array() || b.is_array() || a.is_null() || b.is_null()) return false;
    return numbers::visit(common_type(a.type, b.type), [&](auto type) {
        auto [computed, error] =
            Operation()(numbers::read_as<type>(session, a), numbers::read_as<type>(session, b));
        if (!error) numbers::put<type_of_result<type, decltype(computed)>>(*result, computed);
        return !error;
    });
}
// The template's body is known only in this file, so other files can link only to the instances
// listed here. Another operation needs its own line.
#define FOR(operation)                                                                                 \
    template bool values::compute_quietly<operation>(COB_THIS*, expr_stack_slot*, const value_record&, \
                                                     const value_record&);
FOR(addition)
FOR(subtraction)
FOR(multiplication)
FOR(division)
#undef FOR

std::uint16_t ot_math_type_convert(std::uint16_t a, std::uint16_t b) {
    // A type whose attribute is 0 gives way to the other one. When both are 0, the answer is b.
    if (ot_type_attr(a) == 0) return b;
    if (ot_type_attr(b) == 0) return a;
    return common_type(a, b);
}

std::uint32_t ot_add_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b) {
    if (!a->is_array() && !b->is_array()) {
        // Both texts become strings first, so a char and a string have equal types at the next
        // test and are joined. A pair of different types, such as a blob and a string, goes on to
        // compute.
        if (is_text(*a) && is_text(*b))
            for (value_record* each : {a, b}) become_string(session, *each);
        if (a->type == b->type && (a->type == type_string || a->type == type_blob))
            return add_texts(session, result, a, b);
    }
    return compute(session, result, a, b, addition());
}

std::uint32_t ot_sub_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b) {
    return compute(session, result, a, b, subtraction());
}

std::uint32_t ot_mul_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b) {
    return compute(session, result, a, b, multiplication());
}

std::uint32_t ot_div_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b) {
    return compute(session, result, a, b, division());
}

std::uint32_t ot_pow_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b) {
    // The generic lambda lets power be chosen anew for each number type that visit passes in.
    return compute(session, result, a, b, [](const auto& x, const auto& y) { return numbers::power(x, y); });
}

std::uint32_t ot_mod_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b) {
    // As a function, mod gives null after an error that lets execution go on, where a division
    // would store its computed value.
    return compute(session, result, a, b, numbers::modulus(), form::function);
}

std::uint32_t ot_min_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b) {
    return compute(session, result, a, b, numbers::minimum(), form::function);
}

std::uint32_t ot_max_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b) {
    return compute(session, result, a, b, numbers::maximum(), form::function);
}

std::uint32_t ot_neg_any(COB_THIS* session, expr_stack_slot* result, value_record* a) {
    return compute_one(session, result, a, [](const auto& x) { return numbers::negate(x); });
}

std::uint32_t ot_abs_any(COB_THIS* session, expr_stack_slot* result, value_record* a) {
    return compute_one(session, result, a, [](const auto& x) { return numbers::absolute(x); });
}

std::uint32_t ot_ceiling_any(COB_THIS* session, expr_stack_slot* result, value_record* a) {
    return compute_one(session, result, a, [](const auto& x) { return numbers::ceiling(x); });
}

std::uint32_t ot_incr_any(COB_THIS* session, expr_stack_slot* slot) {
    return step(session, slot, addition());
}
std::uint32_t ot_decr_any(COB_THIS* session, expr_stack_slot* slot) {
    // The one is the right operand in step, so this computes the value minus one.
    return step(session, slot, subtraction());
}

// How system functions read their arguments and give their result.
//
//     OV_EXPORT std::uint32_t fnLeft(COB_THIS* session, std::uint32_t count) {
//         sysfunc::arguments given(session, count);
//         std::u16string_view text = given.text();
//         std::int32_t length = given.long_number();
//         if (given.has_null()) return sysfunc::give_null(session, type_string);
//         return sysfunc::give_text(session, text.substr(0, std::clamp<std::size_t>(...)));
//     }
//
// Arguments are read in order, each once. Their data is freed when the function has returned: a function
// frees nothing, and copies what it keeps. An argument that is missing or null reads as 0 or empty, and makes
// has_null() true. Every function gives exactly one result, or none after a runtime error. The functions that
// give a result return 1, which the system function returns, too.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "engine/engine.h"
#include "shr/datetime.h"
#include "shr/decimal.h"
#include "values/arguments.h"
#include "values/assign.h"
#include "values/convert.h"

namespace sysfunc {

inline bool is_number(const value_record& value) {
    return !value.is_array() && numbers::visit(value.type, [](auto) { return true; });
}

// A variable that the script has passed by reference. A function writes to it once it knows the new value.
class variable {
  public:
    variable() = default;
    variable(COB_THIS* session, value_record* argument) : session_(session), argument_(argument) {}

    // The record behind the reference; null for a field that only its object can read.
    const value_record* value() const;
    // Returns what the variable or field holds now, to be looked at only; a null value when there is nothing.
    value_record look() const;
    // Returns the text that the variable holds now; empty for null and for values of other types.
    std::u16string text() const;
    std::uint16_t type() const;
    ot_refpak* packet() const { return argument_->pointer<ot_refpak>(); }

    // Converts the value to the variable's type; the variable takes over its data.
    void set(value_record value) const;
    void set_text(std::u16string_view text) const;
    void set_blob(std::span<const std::byte> bytes) const;
    void set_long(std::int32_t number) const;
    // The type: type_date, type_time or type_datetime.
    void set_datetime(std::uint16_t type, const shr_datetime& value) const;
    // Null for no object. If the variable can't take the object, a runtime error is raised, and an object
    // that nobody else holds ends.
    void set_object(OB_OBJECT* object) const;
    // An unbounded array of strings takes exactly these items.
    void set_texts(std::span<const std::u16string> texts) const;
    void set_null() const;

  private:
    COB_THIS* session_ = nullptr;
    value_record* argument_ = nullptr;
};

class arguments {
  public:
    arguments(COB_THIS* session, std::uint32_t count) : session_(session), left_(count) {}

    // Whether there is an argument that hasn't been read yet.
    bool has_more() const { return left_ != 0; }
    bool has_null() const { return has_null_; }
    // Returns the type of the next argument; type_void when there is none.
    std::uint16_t next_type() const {
        const value_record* next = left_ ? values::next_evaluated(session_) : nullptr;
        if (!next) return type_void;
        --session_->arg_next;
        return next->type;
    }

    std::u16string_view text() {
        const value_record* argument = take();
        const auto* data =
            argument ? static_cast<const char16_t*>(ot_get_valptr(session_, argument)) : nullptr;
        if (!data) return {u"", 0};
        return {data, values::argument_length(session_, *argument)};
    }
    std::span<const std::byte> blob() {
        const value_record* argument = take();
        auto* data = argument ? static_cast<const ob_blob*>(ot_get_valptr(session_, argument)) : nullptr;
        if (!data) return {};
        return {data->data, data->length};
    }
    std::int16_t int_number() { return number(ot_get_int_value); }
    std::uint16_t uint_number() { return number(ot_get_uint_value); }
    std::int32_t long_number() { return number(ot_get_long_value); }
    std::uint32_t ulong_number() { return number(ot_get_ulong_value); }
    std::int64_t longlong_number() { return number(ot_get_longlong_value); }
    std::int64_t longptr_number() { return number(ot_get_longptr_value); }
    double double_number() { return number(ot_get_double_value); }
    shr_dec decimal();
    shr_datetime datetime();
    // Reads an enumeration or a boolean.
    std::int16_t enumerated() {
        const value_record* argument = take();
        return argument ? argument->as_int() : std::int16_t{0};
    }
    OB_OBJECT* object() {
        const value_record* argument = take();
        return argument ? argument->pointer<OB_OBJECT>() : nullptr;
    }
    // The value itself, whatever its type; a char arrives as a string. Null values count for has_null() too.
    value_record* value() {
        value_record* argument = values::next_evaluated(session_);
        note(argument);
        return argument;
    }
    variable reference() {
        left_ -= left_ != 0;
        std::uint16_t* group;
        return {session_, ot_get_next_lvalue_arg(session_, &group)};
    }

  private:
    void note(const value_record* argument) {
        left_ -= left_ != 0;
        has_null_ |= !argument || argument->is_null();
    }
    const value_record* take() {
        const value_record* argument = value();
        return argument && !argument->is_null() ? argument : nullptr;
    }
    template <typename T>
    T number(T (*reader)(COB_THIS*, const value_record*)) {
        const value_record* argument = take();
        return argument ? reader(session_, argument) : T{};
    }

    COB_THIS* session_;
    std::uint32_t left_;
    bool has_null_ = false;
};

// Exports a system function that another one does the work for, with these further arguments:
//
//     OV_SYSTEM_FUNCTION(fnUpper, give_changed, shr::make_upper)
#define OV_SYSTEM_FUNCTION(name, body, ...)                                \
    OV_EXPORT std::uint32_t name(COB_THIS* session, std::uint32_t given) { \
        return body(session, given __VA_OPT__(, ) __VA_ARGS__);            \
    }

// Functions that give the result. All return 1.
inline std::uint32_t give(COB_THIS* session, value_record value) {
    ot_set_return_val(session, &value);
    return 1;
}
inline std::uint32_t give_null(COB_THIS* session, std::uint16_t type) {
    ot_set_null_return_val(session, type);
    return 1;
}
// Gives a value that has no data outside of its record.
inline std::uint32_t give_plain(COB_THIS* session, value_record value) {
    if (expr_stack_slot* result = objmgr::empty_result(session)) result->value = value;
    return 1;
}
inline std::uint32_t give_int(COB_THIS* session, std::int16_t number) {
    return give_plain(session, {static_cast<std::uint16_t>(number), value_word::inline16, type_int});
}
// Gives 1 or -1.
inline std::uint32_t give_success(COB_THIS* session, bool is_done) {
    return give_int(session, is_done ? 1 : -1);
}
inline std::uint32_t give_boolean(COB_THIS* session, bool is_true) {
    return give_plain(session, {is_true, value_word::inline16, type_boolean});
}
inline std::uint32_t give_char(COB_THIS* session, char16_t unit) {
    return give_plain(session, {unit, value_word::inline16, type_char});
}
inline std::uint32_t give_long(COB_THIS* session, std::int32_t number) {
    return give_plain(session, {static_cast<std::uint32_t>(number), value_word::inline32, type_long});
}
inline std::uint32_t give_ulong(COB_THIS* session, std::uint32_t number) {
    return give_plain(session, {number, value_word::inline32, type_ulong});
}
inline std::uint32_t give_object(COB_THIS* session, OB_OBJECT* object, std::uint16_t type) {
    return give(session, {reinterpret_cast<std::uint64_t>(object), value_word::heap, type});
}
// Gives a number of any type. A null one keeps its value, unless it needs a cell.
template <std::uint16_t type>
std::uint32_t give_number(COB_THIS* session, const numbers::number<type>& number, bool null = false) {
    if (expr_stack_slot* result = objmgr::empty_result(session)) {
        numbers::put<type>(*result, number, null);
        if (numbers::storage_of<type>::in_cell && null) result->value.bits = 0;
    }
    return 1;
}
inline std::uint32_t give_double(COB_THIS* session, double number) {
    return give_number<type_double>(session, number);
}
inline std::uint32_t give_longlong(COB_THIS* session, std::int64_t number) {
    return give_number<type_longlong>(session, number);
}
// Text, blob and date results are copies. Without memory for them the runtime error 20608 is raised and the
// result is null.
std::uint32_t give_text(COB_THIS* session, std::u16string_view text);
std::uint32_t give_blob(COB_THIS* session, std::span<const std::byte> bytes);
// The type: type_date, type_time or type_datetime.
std::uint32_t give_datetime(COB_THIS* session, std::uint16_t type, const shr_datetime& value);
// Return copies in the session's heap, as variables and fields hold them. Null after runtime error 20608.
char16_t* copy_text(COB_THIS* session, std::u16string_view text);
ob_blob* copy_blob(COB_THIS* session, std::span<const std::byte> bytes);
// Returns room for a string result that the function writes itself and gives with give_cell(). The ending 0
// behind `length` units is there already. Null after runtime error 20608.
char16_t* make_text(COB_THIS* session, std::size_t length);
std::uint32_t give_cell(COB_THIS* session, std::uint16_t type, void* cell);

// Whether the session is secured against the function, which then returns 0 at once: the runtime error that
// names it has been raised. `bits`: which of the bits that secure a session refuse the function.
bool is_refused(COB_THIS* session, const char16_t* function, std::uint32_t bits = ~0u);

}  // namespace sysfunc

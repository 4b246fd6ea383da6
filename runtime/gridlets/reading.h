// Reads the arguments of functions of Gridlets, from left to right, as the types of the engine's operations.
#pragma once

#include "gridlets/gridlets.h"
#include "sysfunc/arguments.h"

namespace gridlets {

// An argument by reference. It is read before the operation, and the script's variable is set after it.
template <typename Type>
struct referred {
    Type value{};
    sysfunc::variable variable;

    operator Type&() { return value; }
};

inline void write_back(referred<std::int32_t>& given) {
    const std::uint16_t type = given.variable.type();
    if (!is_class_type(type)) return given.variable.set_long(given.value);
    given.variable.set(
        {static_cast<std::uint16_t>(given.value), value_word::inline16 | value_flag::enumerated, type});
}
inline void write_back(referred<bool>& given) {
    given.variable.set({given.value, value_word::inline16, type_boolean});
}
inline void write_back(referred<std::u16string>& given) { given.variable.set_text(given.value); }
template <typename Type>
void write_back(const Type&) {}

inline bool is_item(const value_record& value) {
    return value.flags & value_flag::enumerated || is_class_type(value.type);
}
// Sets the part of a range that stands at this place: numbers of rows, then of columns.
inline void take_number(gridlet::import_range& range, std::size_t place, std::int32_t number) {
    std::int32_t* const parts[] = {&range.first_row, &range.last_row, &range.first_column, &range.last_column,
                                   &range.gridlet_column};
    if (place < std::size(parts)) *parts[place] = number;
}

// Returns the function's name for errors: "Update" for fnUpdate and fngtUpdate.
inline const char16_t* plain_name(std::u16string_view exported) {
    return exported.data() + (exported.starts_with(u"fngt") ? 4 : 2);
}

class argument_reader {
  public:
    // `checked` is the number of arguments for which has_null() tells whether one is null.
    argument_reader(COB_THIS* session, std::uint32_t count, gridlet::semantic_functions* of,
                    std::size_t checked = SIZE_MAX)
        : session_(session), given_(session, count), gridlet_(of), checked_(checked) {}

    bool has_null() const { return has_null_; }
    // Whether reading has raised a runtime error. Then the function has no result.
    bool has_failed() const { return has_failed_; }
    // False when a number is no item of its enumeration.
    bool is_sound() const { return is_sound_; }
    bool has_more() const { return given_.has_more(); }
    sysfunc::arguments& plain() { return given_; }

    template <typename Type>
    auto read() {
        auto value = take<Type>();
        if (read_++ < checked_) has_null_ |= given_.has_null();
        return value;
    }

  private:
    template <typename Type>
    struct tag {};
    template <typename Type>
    auto take() {
        return take(tag<Type>());
    }

    // Reads a number, or an item of an enumeration.
    std::int32_t take(tag<std::int32_t>) {
        const value_record* argument = given_.value();
        if (!argument || argument->is_null()) return 0;
        return is_class_type(argument->type) ? argument->as_int() : ot_get_long_value(session_, argument);
    }
    bool take(tag<bool>) { return given_.enumerated() != 0; }
    std::u16string_view take(tag<std::u16string_view>) { return given_.text(); }
    gridlet::buffer take(tag<gridlet::buffer>) { return take_item(gridlet::buffer::deleted); }
    gridlet::status take(tag<gridlet::status>) { return take_item(gridlet::status::new_changed); }
    gridlet::column_place take(tag<gridlet::column_place>);
    gridlet::other_gridlet take(tag<gridlet::other_gridlet>);
    referred<std::int32_t> take(tag<std::int32_t&>);
    referred<bool> take(tag<bool&>);
    referred<std::u16string> take(tag<std::u16string&>);
    template <typename Type>
    std::optional<Type> take(tag<std::optional<Type>>) {
        return given_.has_more() ? std::optional<Type>(take<Type>()) : std::nullopt;
    }

    // Null stands for the default, as does a missing argument.
    std::optional<std::u16string_view> take(tag<std::optional<std::u16string_view>>) {
        const value_record* argument = given_.has_more() ? given_.value() : nullptr;
        if (!argument || argument->is_null()) return std::nullopt;
        return std::u16string_view(static_cast<const char16_t*>(ot_get_valptr(session_, argument)),
                                   values::argument_length(session_, *argument));
    }

    template <typename Item>
    Item take_item(Item last) {
        const std::int16_t item = given_.enumerated();
        const bool is_known = item >= 0 && item <= static_cast<std::int16_t>(last);
        is_sound_ &= is_known;
        return is_known ? static_cast<Item>(item) : Item{};
    }
    void fail(std::uint32_t error, const char16_t* name = nullptr);

    COB_THIS* session_;
    sysfunc::arguments given_;
    gridlet::semantic_functions* gridlet_;
    std::size_t checked_, read_ = 0;
    bool has_null_ = false, has_failed_ = false, is_sound_ = true;
};

}  // namespace gridlets

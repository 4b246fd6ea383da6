// The arguments of one call of a C function: the words that it gets, and afterwards the new values of
// variables that were passed by reference.
#pragma once

#include "nativeblocks.h"
#include "objmgr/typedef.h"
#include "shr/dllcall.h"

namespace engine {

class native_arguments {
  public:
    native_arguments(native_values& native, const char16_t* function, bool is_packed)
        : native_(native), function_(function), is_packed_(is_packed) {}

    // Makes the words, from one operand for each parameter. When one can't be passed, raises an error and
    // returns false.
    [[nodiscard]] bool build(std::span<expr_stack_slot> operands, const ob_prototype_argument* parameters);
    std::uint64_t* words() { return words_; }
    // Gives variables their new values, and then tells the native code behind objects whose fields were
    // passed.
    void write_back() {
        if (!references_.empty()) write_back_references();
    }

  private:
    struct reference {
        const ot_refpak* packet;
        native_block block = {};    // if the variable is an array or a structure
        std::uint64_t address = 0;  // the address that the function was given
        std::uint64_t sent = 0;     // the length of a text, else the word at the address before the call
    };
    using passed = std::optional<std::uint64_t>;

    passed by_value(expr_stack_slot& operand, const ob_prototype_argument& parameter);
    passed by_reference(const value_record& operand);
    passed as_block(value_record& value, native_block* kept);
    std::uint64_t as_list_of_texts(const value_record& text);
    std::uint64_t place_of(value_record& variable, reference& kept);
    passed refuse(std::uint32_t error);

    void write_back_references();
    void take_back(value_record& variable, const reference& kept);
    void take_record(value_record& variable, std::uint64_t address);

    native_values& native_;
    const char16_t* function_;
    bool is_packed_;
    std::vector<reference> references_;
    std::uint64_t words_[shr_dllcall_most_arguments];
};

}  // namespace engine

// Recognises p-code of a known shape (itemloops.h), one expected instruction after the other.
#pragma once

#include "../../operands.h"
#include "../steps/placesteps.h"

namespace engine {

// An array as the p-code names it.
struct named_array {
    array_source lies_in = array_source::slot;
    std::uint16_t variable = no_index;  // with the array, or the object that has it; none for the own object
    std::uint32_t reference = 0;        // the constant that names the field

    bool operator==(const named_array&) const = default;
};

class code_reader {
  protected:
    code_reader(const ob_pcode_blk& code, std::uint32_t start)
        : words_(code.code), count_(code.code_bytes / 2), at_(start) {}

    bool is_next(std::uint16_t opcode) const { return at_ < count_ && words_[at_] == opcode; }
    const std::uint16_t* take_any() {
        const std::uint16_t* taken = words_ + at_;
        at_ += 1 + opcode_table[*taken].words;
        return taken;
    }
    // Takes the next instruction if it is one of these, or returns null.
    template <typename... Opcode>
    const std::uint16_t* take(Opcode... opcodes) {
        return (is_next(opcodes) || ...) ? take_any() : nullptr;
    }
    // Whether `read` succeeds. If not, the reader goes back to where it was.
    template <typename Read>
    bool attempt(Read&& read) {
        const std::uint32_t before = at_;
        if (read()) return true;
        at_ = before;
        return false;
    }

    // Reads an array, or the object and the field that the array lies in.
    bool place(named_array& found) {
        const std::uint16_t* pushed = take(op_push_local_var, op_push_local_argref, op_push_this);
        if (!pushed) return false;
        found = {};
        if (*pushed == op_push_local_argref) found.lies_in = array_source::referent;
        if (*pushed != op_push_this) found.variable = pushed[1];
        const std::uint16_t* field = found.lies_in == array_source::slot ? take(op_push_const_ref) : nullptr;
        if (!field) return *pushed != op_push_this;
        found.lies_in = array_source::field;
        found.reference = wide(field + 1);
        return true;
    }
    bool whole(named_array& found) {
        return place(found) && (found.lies_in != array_source::field || take(op_dot));
    }

    const std::uint16_t* words_;
    std::uint32_t count_, at_;
};

}  // namespace engine

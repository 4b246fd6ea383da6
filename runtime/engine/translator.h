// Makes translated code of p-code.
//
// The translator follows the operands through the p-code. A push makes no instruction: the operand is
// remembered, and the instruction that reads it takes it from where it lies. A result that is assigned at
// once goes straight to its variable, a comparison and the jump behind it become one. What is not known here
// runs through its handler.
//
// A variable counts as never null until something is found that may make it null; then all is translated
// anew. The same goes for variables that other code can reach by their address.
#pragma once

#include "itemsteps.h"
#include "translations.h"
#include "verify.h"

namespace engine {

// Numbers of these types lie in the cell of their slot.
bool lies_in_cell(std::uint16_t type);
std::uint16_t flags_of_number(std::uint16_t type);
bool is_number_assignment(std::uint16_t opcode);
// Whether a variable declared so holds its value itself.
bool is_inline(const value_record& declared);

class translator {
  public:
    translator(COB_THIS* session, rt_translation& out, const code_shape& shape);
    // False when the routine is left to the exact loop.
    bool run();

  private:
    struct operand {
        operand_note::kind is = operand_note::whole;
        std::int32_t place = 0;
        std::uint64_t bits = 0;
        std::uint16_t type = 0;
        std::uint16_t flags = 0;  // with the null bit when it may be null
        std::uint16_t note = 0;
        bool is_placed = false;    // and a copy lies in its own slot
        std::int32_t maker = -1;   // the instruction that left only the number here
        step* complete = nullptr;  // its step when somebody reads the flags, too
        // Of an item that is still to be found.
        std::int32_t subscript = 0;
        const item_steps* steps = nullptr;
    };
    struct variable {
        std::uint16_t type;
        std::uint16_t flags;
        bool nullable;
        bool shared;  // other code reaches it by its address
    };
    // Where the exact loop starts again while an item is still to be found.
    struct restart {
        bool is_set = false;
        std::uint32_t at = 0;
        std::uint16_t note = 0;
    };
    struct jump {
        std::uint32_t from;
        std::uint32_t to;  // word of the p-code
        step* inverse;     // of a test, when a loop can end with it
    };

    void translate();
    void translate_opcode(const std::uint16_t* words);
    void finish_jumps();
    void turn_loops();

    // Instructions.
    std::uint32_t emit(step* run, std::int32_t a = 0, std::int32_t b = 0, std::int32_t c = 0,
                       std::uint64_t bits = 0);
    void emit_handler(const std::uint16_t* words);
    void emit_jump(step* run, std::int32_t a, std::int32_t b, std::uint64_t bits, std::uint32_t to,
                   step* inverse = nullptr);

    const void* constant(const std::uint16_t* words) const;

    // Operands.
    std::int32_t own_place(std::size_t index) const;
    operand whole_at(std::size_t index) const;
    operand pop();
    void push(operand pushed) { stack_.push_back(pushed); }
    void push_whole(std::uint32_t count = 1);
    void push_constant(std::uint64_t bits, std::uint16_t type, std::uint16_t flags);
    // A copy of a record lies in the operand's own slot; an object does not count it yet.
    void push_record(std::uint16_t type);
    void push_variable(std::uint16_t index);
    void push_number(std::uint16_t type, bool nullable, std::int32_t maker = -1, step* complete = nullptr);
    std::uint16_t note_stack();
    // Puts an operand into its own slot, with its flags.
    void place(std::size_t index);
    bool emit_whole(const operand& made, std::int32_t own);
    void place_copies();
    void place_below(std::size_t topmost);
    void need_flags(operand& read);
    std::int32_t read(operand& number, std::size_t index);
    bool is_used(std::int32_t place, std::size_t index) const;
    void save_uses(std::uint16_t variable, std::size_t topmost);
    bool may_be_object(const operand& record) const;
    void protect(std::size_t topmost);

    // Variables.
    std::int32_t place_of(std::uint16_t variable) const;
    std::int32_t variable_at(std::int32_t place) const;
    void may_be_null(std::uint16_t variable);
    void share(std::uint16_t variable);
    bool lies_in_slot(std::uint16_t variable) const;

    // Families.
    bool translate_push(const std::uint16_t* words);
    bool translate_number(const std::uint16_t* words);
    bool translate_assignment(const std::uint16_t* words);
    bool translate_control(const std::uint16_t* words);
    bool translate_call(const std::uint16_t* words);
    bool translate_object(const std::uint16_t* words);
    bool is_object(const operand& object) const;
    const value_record* own_field(const operand& object, std::uint16_t index) const;
    bool translate_field(const std::uint16_t* words);
    bool assign_field(const std::uint16_t* words);
    bool translate_method(const std::uint16_t* words);
    bool translate_item(const std::uint16_t* words);
    void read_item(const item_steps& steps, bool is_double);
    void push_item(const item_steps& steps);
    void make_items();
    bool assign_item(const std::uint16_t* words);
    bool translate_return(const std::uint16_t* words);
    bool translate_text(const std::uint16_t* words);
    operand constant_text(const std::uint16_t* words) const;
    bool is_text(const operand& text) const;
    void emit_text(const operand& text);
    std::int32_t text_variable(const operand& place) const;
    std::uint32_t find_pieces(std::vector<operand>& pieces) const;
    bool join(const std::uint16_t* words);
    bool assign_to_text(const std::uint16_t* words);
    void place_argument(std::size_t index);
    void assign(std::uint16_t variable);
    void compute_in_place(std::uint16_t variable, const operation_steps& steps, bool by_one);
    void compute(const operation_steps& steps);
    void compare(const comparison_steps& steps);
    bool take_operands(operand& a, operand& b, operand_form& form);

    bool follows(opcode next) const;
    void skip();

    COB_THIS* session_;
    rt_translation& out_;
    const code_shape& shape_;
    std::int32_t by_handler_;
    std::vector<variable> variables_;
    std::vector<operand> stack_;
    std::vector<jump> jumps_;
    std::uint32_t at_ = 0, next_ = 0;  // words of the p-code
    std::uint16_t note_ = 0;
    restart restart_;
    bool falls_through_ = false;
    bool stores_by_handler_ = false;  // results
    bool again_ = false;
    bool gives_up_ = false;
};

}  // namespace engine

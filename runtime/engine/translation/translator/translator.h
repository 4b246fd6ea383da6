// Translates p-code into instructions. What these are, and how operands are noted, stands in translation.h.
//
// The translator follows the operands through the p-code. A push makes no instruction: the operand is
// remembered, and the instruction that reads it takes it from where it lies. A result that is assigned at
// once goes straight to its variable, a comparison and the jump behind it become one. An opcode that has no
// translation runs through its handler.
//
// A variable counts as never null until something is found that may make it null; then all is translated
// anew. The same goes for variables that other code can reach by their address.
#pragma once

#include "../calls/variablesteps.h"
#include "../steps/placesteps.h"
#include "../texts/textsteps.h"
#include "../translations.h"
#include "../verify.h"

namespace engine {

struct named_array;
struct loop_array;
struct loop_number;

// Returns the flags of a record that holds a number of this type; 0 for other types.
std::uint16_t flags_of_number(std::uint16_t type);
// The number in a constant that names a field or a class.
std::uint16_t field_number(const rt_translation& code, std::uint32_t reference);

class translator {
  public:
    translator(COB_THIS* session, rt_translation& out, const code_shape& shape);
    // Returns false when the routine can't be translated, and is left to the exact loop.
    bool run();

  private:
    using rounding = shr::small_decimal::rounding;
    // How instructions reach a variable, field or item: its steps, and the a, b and bits that name it
    // (placesteps.h).
    struct access {
        const place_steps* steps = nullptr;
        std::int32_t a = 0, b = 0;
        std::uint64_t bits = 0;
    };
    struct operand {
        operand_note::kind is = operand_note::whole;
        std::int32_t place = 0;
        std::uint64_t bits = 0;
        std::uint16_t type = 0;   // void when it is not known
        std::uint16_t flags = 0;  // with the null bit when it may be null
        std::uint16_t note = 0;
        bool is_placed = false;  // a copy lies in its own slot, too

        // Indexes of instructions: `maker` left the value here, or tested that the field's object exists;
        // `loader` loaded the value from `target`; `copier` copied an argument.
        std::int32_t maker = -1;
        step* complete = nullptr;  // the step that the maker needs when the flags are read, too
        std::uint32_t loader = 0;
        std::int32_t copier = -1;

        access target;               // where the value was loaded from, or what is assigned to
        std::uint16_t form = 0;      // how the assignment in p-code names the target
        access holder;               // for an item: the field whose array is fetched again to assign it
        std::int32_t variable = -1;  // the variable that this is a copy of
        // Decimal places of the target, or of its items, as far as they are known.
        unsigned places = no_places;

        bool may_be_null() const { return flags & value_flag::null; }
    };
    struct variable {
        std::uint16_t type;
        std::uint16_t flags;
        bool nullable;
        bool shared;  // other code reaches the variable by its address
    };
    // The p-code where the exact loop starts again if it takes over before an item has been found.
    struct restart {
        bool is_set = false;
        std::uint32_t at = 0;
        std::uint16_t note = 0;
    };
    struct jump {
        std::uint32_t from;
        std::uint32_t to;  // word of the p-code
        step* inverse;     // the opposite test, for the end of a loop
    };

    // translator.cpp: the p-code, instructions.
    static bool only_computes(std::uint16_t opcode);
    void start_over();
    void translate();
    void open_routine();
    bool is_sure_number(std::uint16_t variable) const;
    void expect_parameters();
    void emit_line();
    void translate_opcode(const std::uint16_t* words);
    void finish_jumps();
    void turn_loops();
    void count_rounds();
    const std::uint16_t* word_at(std::uint32_t place) const;
    bool follows(opcode next) const;
    const std::uint16_t* skip();
    const void* constant(const std::uint16_t* words) const;
    std::uint32_t emit(step* run, std::int32_t a = 0, std::int32_t b = 0, std::int32_t c = 0,
                       std::uint64_t bits = 0);
    void emit(step* run, const access& place, std::int32_t c);
    void emit_foreign(step* run, std::int32_t a, std::int32_t b, std::int32_t c, std::uint64_t bits = 0);
    void emit_behind(step* run, std::int32_t a = 0, std::int32_t b = 0, std::int32_t c = 0);
    void emit_handler(const std::uint16_t* words);
    void emit_jump(step* run, std::int32_t a, std::int32_t b, std::uint64_t bits, std::uint32_t to,
                   step* inverse = nullptr);

    // translateoperands.cpp: operands and variables.
    operand& top(std::size_t from_top = 1) { return stack_[stack_.size() - from_top]; }
    std::int32_t own_place(std::size_t index) const;
    std::int32_t next_place() const { return own_place(stack_.size()); }
    operand whole_at(std::size_t index) const;
    operand pop();
    void push(operand pushed) { stack_.push_back(pushed); }
    void push_whole(std::uint32_t count = 1);
    void push_constant(std::uint64_t bits, std::uint16_t type, std::uint16_t flags);
    // Pushes a record that was copied into the operand's slot. An object in it doesn't count this copy yet.
    void push_record(std::uint16_t type);
    void push_held(std::int32_t place);
    void push_variable(std::uint16_t index);
    void push_number(std::uint16_t type, bool nullable, std::int32_t maker = -1, step* complete = nullptr);
    // Whether the operand is read where it lies, as a record with its type.
    static bool is_record(const operand& read) {
        return read.is == operand_note::record || read.is == operand_note::held;
    }
    // Whether the operand may be a text, a date or a time.
    static bool is_text(const operand& text);
    // Whether the value is surely a text, or may be one.
    static bool is_known_text(const operand& value);
    static bool may_be_text(const operand& value);
    // Whether steps for values of type any can take the operand.
    static bool is_value(const operand& value);
    std::uint16_t note_stack();
    // Puts an operand into its own slot, with its flags.
    void place(std::size_t index);
    bool emit_whole(const operand& made, std::int32_t own);
    void place_below(std::size_t topmost);
    void place_topmost(std::size_t count);
    void give_topmost(step* giver);
    bool is_last_made(const operand& made) const { return made.maker + 1 == std::ssize(out_.instructions); }
    bool was_just_loaded(const operand& loaded) const {
        return loaded.loader && loaded.loader + 1 == out_.instructions.size();
    }
    void need_no_group(const operand& used);
    void need_number(operand& used);
    void need_value(operand& used);
    void need_flags(operand& read);
    bool can_load_whole(const operand& made) const;
    std::int32_t read(operand& number, std::size_t index);
    bool is_used(std::int32_t place, std::size_t index) const;
    void save_uses(std::uint16_t variable, std::size_t topmost);
    void protect(std::size_t topmost);
    std::int32_t place_of(std::uint16_t variable) const;
    std::int32_t variable_at(std::int32_t place) const;
    void may_be_null(std::uint16_t variable);
    void share(std::uint16_t variable);
    bool lies_in_slot(std::uint16_t variable) const;

    // translatenumbers.cpp
    bool translate_constant(const std::uint16_t* words);
    bool translate_number(const std::uint16_t* words);
    bool translate_function(const std::uint16_t* words, const function_steps& function);
    void join_nullable();
    bool is_floor(std::uint16_t sign) const;
    bool replace_step(operand& number, const step_pair* steps);
    bool merge_rounding(operand& number, rounding how, std::uint64_t places);
    bool merge_conversion(operand& number);
    bool translate_rounding(rounding how);
    bool convert_value(std::uint16_t type);
    bool call_on_numbers(const ob_called_routine& called, std::size_t count);
    bool take_operands(std::uint16_t type, operand& a, operand& b, operand_form& form);
    void compute(std::uint16_t opcode, const operation_steps& steps);
    bool convert_constant(std::uint16_t type);
    void apply(const function_steps& steps);
    void apply_below(const function_steps& steps);
    void multiply_by_pi();
    void compare(const comparison_steps& steps);

    // translatetexts.cpp
    bool translate_text(const std::uint16_t* words);
    bool copy_text();
    bool compare_part(std::uint16_t opcode);
    void compare_pair(const pair_comparison& steps, const pair_comparison* of_texts = nullptr);
    operand constant_text(const std::uint16_t* words) const;
    void push_text();
    std::uint64_t letters() const;
    std::uint64_t lasting_text(const operand& constant);
    void emit_text(const operand& text);
    std::uint32_t emit_function(step* run, std::string_view takes, std::uint64_t bits = 0);
    bool take_length();
    bool take_letter_of(step* cut);
    void take_code_at_once();
    bool take_code_of(const operand& text, std::uint16_t type);
    bool match_pattern();
    bool call_on_texts(const ob_called_routine& called, std::size_t count);
    bool skip_concatenation();
    bool add_piece(std::vector<operand>& pieces);
    bool join();
    bool append();
    bool assign_texts(const std::vector<operand>& pieces, std::size_t operands, const std::uint16_t* words);
    void make_text(const std::vector<operand>& pieces, std::size_t operands);
    void may_be_lent(std::uint32_t copier, step* its_step, const operand& copied);

    // translatewriting.cpp
    bool write_letter();
    bool write_letter_below();
    bool write_letter_of_code();
    bool write_number(bool has_mask);
    bool write_moment(const operand& moment, const char16_t* mask);
    std::optional<rt_instruction> take_back_number(operand& written);
    void begin_at(const std::optional<rt_instruction>& number);

    // translatemoments.cpp
    bool translate_moment(const std::uint16_t* words);
    bool push_moment(const std::uint16_t* words, std::uint16_t type);
    bool copy_moment(const std::uint16_t* words, std::uint16_t type);
    bool assign_moment(const std::uint16_t* words);
    bool make_known_moment(std::uint16_t type);
    bool call_on_moments(const ob_called_routine& called, std::size_t count);
    void push_constant_moment(std::uint16_t type, const void* moment);
    void push_made_moment(std::uint16_t type, std::uint32_t maker);
    const rt_instruction* maker_of_moment(const operand& moment) const;
    void only_look_at(const operand& moment);

    // translateanys.cpp
    bool translate_any(const std::uint16_t* words);
    void emit_value(const operand& value);
    void expect_type(operand& held, std::uint16_t type);
    void join_anys();
    bool assign_sum();
    bool take_object(std::uint16_t class_id);
    bool call_on_anys(const ob_called_routine& called, std::size_t count);
    bool convert_any(std::uint16_t type);
    void complete_pair();
    void compute_anys(step* run);
    bool count_variable(std::int32_t by);
    access any_target(const operand& lvalue, std::uint16_t form) const;
    bool assign_any(const std::uint16_t* words);

    // translateplaces.cpp
    bool translate_variable(const std::uint16_t* words);
    bool push_local(std::uint16_t index, std::uint32_t form);
    void load(const access& from, reading how, std::uint16_t type);
    void push_loaded(reading how, std::uint16_t type);
    const auto& loads_of(const place_steps& steps) const {
        return out_.expects_values ? steps.load_value : steps.load;
    }
    bool translate_item(const std::uint16_t* words);
    bool translate_position(const std::uint16_t* words);
    void push_item_to_assign(item_kind kind);
    void refer_to_item(item_kind kind);
    bool use_item(const std::uint16_t* words, item_kind kind);
    restart spare_load(const operand& array, operand& subscript, item_kind kind);
    void start_before(std::size_t first, const restart& before);
    static array_source source_of(const operand& array);
    access item_of(const operand& array, bool is_spared, const operand& subscript, item_kind kind);
    bool push_field_item(item_kind kind);
    void push_item(std::size_t operands, std::int32_t array, item_kind kind);
    void make_items();
    void keep_item(operand& item, std::int32_t own);

    // patterns/translateloops.cpp
    bool may_join_lines() const;
    access find_array(named_array& array) const;
    bool name_number(loop_number& number) const;
    void name_array(loop_array& array) const;
    void find_item_loop();
    void end_item_round();
    void move_items(bool is_before_loop);

    // translateassignments.cpp
    access target_of(const operand& lvalue, std::uint16_t form) const;
    void fetch_array(const operand& lvalue);
    // Whether the operand is a reference packet that was made for one assignment, and is released behind it.
    static bool is_packed(const operand& lvalue) { return lvalue.is == operand_note::whole && lvalue.form; }
    // Where the object lies whose field or item is assigned to; 0 for other places.
    static std::int32_t owner_of(const operand& lvalue) {
        return lvalue.is == operand_note::field || lvalue.form ? lvalue.place : 0;
    }
    void begin_assignment(const operand& lvalue);
    void end_assignment(std::size_t operands, std::uint32_t behind);
    bool translate_assignment(const std::uint16_t* words);
    void assign(std::uint16_t variable);
    unsigned places_of(std::uint16_t variable) const;
    void assign_decimal(std::uint16_t variable);
    void store(const access& to, operand value, std::uint16_t type);
    bool read_target();
    void compute_in_place(std::uint16_t variable, const operation_steps& steps);
    void compute_at(const access& place, const operation_steps& steps, unsigned places);
    std::uint16_t declared_class(const operand& lvalue) const;
    bool assign_object(const std::uint16_t* words);
    bool assign_array(std::uint16_t form);

    // translateobjects.cpp
    bool translate_object(const std::uint16_t* words);
    void create_object(const std::uint16_t* words);
    void copy_array(const std::uint16_t* words);
    void copy_structure(const std::uint16_t* words);
    bool ask_null(const std::uint16_t* words);
    bool compare_objects(bool is_unequal);
    const value_record* own_field(const operand& object, std::uint16_t index) const;
    unsigned places_of_field(const operand& object, std::uint16_t index) const;
    access field_to_assign(const operand& object, std::uint16_t index) const;
    void push_field_to_assign(std::uint16_t index, std::uint16_t form);
    void read_field(std::uint16_t index, reading how);
    bool translate_field(const std::uint16_t* words);
    bool read_field_of_result(std::uint16_t index);
    bool is_own_variable(std::int32_t index) const;
    bool is_given_away(const operand& given) const;
    bool is_used_up(std::int32_t variable, std::uint32_t from) const;
    bool may_lose_objects(const operand& given) const;
    void take_values(const std::uint16_t* assignment);
    bool ask(step* question, std::uint16_t type, bool nullable);
    bool ask_at_end(step* question, const std::uint16_t* words, std::uint16_t type, bool nullable);

    // translatecontrol.cpp
    bool translate_control(const std::uint16_t* words);
    void jump_if(const std::uint16_t* words);
    bool translate_return(const std::uint16_t* words);
    void return_value();
    void release_variables();
    bool translate_call(const std::uint16_t* words);
    bool compute_call(const std::uint16_t* call);
    std::uint32_t end_of_call(std::uint32_t behind, std::uint32_t popped) const;
    bool call_function(const std::uint16_t* words, const std::uint16_t* call);
    bool call_ancestor_event(const std::uint16_t* words);
    bool will_grow() const;
    bool call_method(const std::uint16_t* words);
    bool refers_to_part(std::size_t arguments) const;
    void tell_copiers(std::size_t arguments, std::int32_t object = -1);
    void place_arguments(std::size_t count, std::size_t between = 0);

    // translatelists.cpp
    bool is_in_list();
    ob_array_bound skip_bounds(std::uint16_t count);
    bool translate_list(const std::uint16_t* words);

    COB_THIS* session_;
    rt_translation& out_;
    const code_shape& shape_;
    std::int32_t by_handler_;
    std::vector<variable> variables_;
    std::uint64_t read_only_;  // parameters that are declared read-only (lending.h)
    std::vector<operand> stack_;
    std::vector<jump> jumps_;
    std::uint32_t at_ = 0, next_ = 0;  // p-code words: of this instruction, of the next one
    std::uint32_t list_end_ = 0;       // where the list of texts ends that is being read
    std::uint16_t note_ = 0, line_ = 0;
    std::shared_ptr<item_loop> item_loop_;  // the last loop of this kind that began
    // The last instruction that may have changed the original of a copied argument.
    std::int32_t last_foreign_ = 0;
    std::size_t computes_from_ = 0;  // the first instruction behind the last one that did more than compute
    restart restart_;
    bool falls_through_ = false;
    bool stores_by_handler_ = false;  // results go through a handler
    bool again_ = false;
    bool gives_up_ = false;
};

}  // namespace engine

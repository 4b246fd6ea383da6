// What emitters write machine code with: an assembler that knows where the numbers of a frame are.
//
// A number that was read or written lately is also in a register, so emitters ask for it by its place.
// Variables are always up to date in memory, too. So the code can be left and entered anywhere: leaving
// writes back little, and entering loads what is expected in registers. Some numbers are held: they stay in
// their registers as long as a loop runs. The others replace each other, and are forgotten where jumps meet.
//
// An emitter writes one instruction, and puts numbers into the frame only through the functions here:
//
//     const reg by = code.number(ip->b), sum = code.changed(ip->c, code.number(ip->a), by);
//     code.emit(add, sum, by);
//     code.put_number(ip->c, sum);
//
// The numbers that it has asked for stay in their registers until the instruction is written. Before it puts
// anything, it may leave the instruction to its step.
//
// Operands are mostly read only once. So they are stored in memory late (latestores.cpp): when other code
// looks there, when their register is needed, or when the code is left. An emitter must not change the
// register of a number after it has put that.
//
// What has been tested or put is known until jumps meet, and is not tested again. If a single jump is the
// only way to an instruction, all is known there that was known at the jump. Where control enters from a
// step, the facts that later code relies on are tested once more, and the next instruction is left to its
// step if one does not hold. So an emitter that jumps inside of its code must not test, ask for or put
// anything between jump and label.
#pragma once

#include <array>
#include <functional>
#include <unordered_map>
#include <unordered_set>

#include "../translation/translation.h"
#include "assembler.h"

namespace engine::machine {

// The frame's address.
inline constexpr reg at_frame = rdx;
// Registers that every instruction may use.
inline constexpr std::uint32_t free_for_all = [] {
    std::uint32_t all = 0xFFFFu << xmm0;
    for (reg each : {rax, rcx, rsi, rdi, r8, r9, r10, r11}) all |= 1u << each;
    return all;
}();

inline constexpr std::int32_t cell_of(std::int32_t slot) {
    return slot + std::int32_t{offsetof(expr_stack_slot, cell)};
}
inline constexpr memory flags_at(std::int32_t slot) {
    return {at_frame, slot + std::int32_t{offsetof(value_record, flags)}};
}

// The place whose number each register has; `nothing` for none.
inline constexpr std::int32_t nothing = INT32_MIN;
struct register_contents : std::array<std::int32_t, no_register> {
    constexpr register_contents() { fill(nothing); }
    bool has_all(const register_contents& wanted) const {
        for (std::size_t i = 0; i < size(); ++i)
            if (wanted[i] != nothing && wanted[i] != (*this)[i]) return false;
        return true;
    }
};

inline constexpr register_contents nothing_held;

class writer : public assembler {
  public:
    // Writes the instructions from the first one on. `held` has the numbers that are held while each of them
    // runs, `jumps_to` how many jumps lead to it, 2 for more.
    writer(COB_THIS* session, const rt_instruction* first, std::span<const operand_note> notes,
           std::span<const register_contents* const> held, std::span<const std::uint8_t> jumps_to);

    // These store late operands first if the instruction uses their memory, and all of them before a jump.
    void emit(opcode op, reg first, reg last) { assembler::emit(op, first, last); }
    void emit(opcode op, reg first, const memory& last) {
        complete(last, width_of(op));
        assembler::emit(op, first, last);
    }
    void emit_number(opcode op, reg to, std::int32_t number) { assembler::emit_number(op, to, number); }
    void emit_number(opcode op, const memory& to, std::int32_t number) {
        complete(to, width_of(op));
        assembler::emit_number(op, to, number);
    }
    void test_byte(const memory& tested, std::uint8_t bits) {
        complete(tested, sizeof bits);
        assembler::test_byte(tested, bits);
    }
    void store_number(const memory& to, std::int32_t number, bool is_wide = false) {
        complete(to, is_wide ? 8 : 4);
        assembler::store_number(to, number, is_wide);
    }
    using assembler::jump;
    void jump(condition when, label to) {
        if (slow_way_ != to) complete_all();
        assembler::jump(when, to);
    }

    // ---- for emitters

    COB_THIS* session() const { return session_; }

    // These return the register of a value field, and of the cell of a slot.
    reg number(std::int32_t place) { return fetch(place, rax); }
    reg real(std::int32_t slot) { return fetch(cell_of(slot), xmm0); }
    // An address that was found with the numbers at these places, such as that of an item. It is valid until
    // one of them changes, or other code than machine code runs. find() may return no_register.
    struct finding {
        std::uint32_t kind;
        std::int32_t from, by;

        bool operator==(const finding&) const = default;
    };
    reg find(const finding& sought);
    void remember(const finding& found, reg address);
    // Gives up a register that the instruction doesn't need any more.
    void release(reg used) { locked_ &= ~(1u << used); }
    // Returns a register to compute in.
    reg spare() { return take(rax); }
    reg spare_real() { return take(xmm0); }
    // Takes this very register. Must be called before others are asked for.
    void claim(reg wanted);
    // Copies a number into a register where it is changed into the new number of a place. The register `kept`
    // is still needed meanwhile.
    reg changed(std::int32_t place, reg from, reg kept = no_register);
    reg changed_real(std::int32_t slot, reg from, reg kept = no_register) {
        return changed(cell_of(slot), from, kept);
    }

    void put_number(std::int32_t place, reg from);
    void put_real(std::int32_t slot, reg from) { put_number(cell_of(slot), from); }
    void put_constant(std::int32_t place, std::uint64_t bits);
    // If numbers of the type lie in cells, the value field becomes the address of the slot's own cell.
    void put_type(std::int32_t slot, std::uint16_t type, std::uint16_t flags);
    void put_own_cell(std::int32_t slot);
    // Must be called before the cell is read through its address.
    void complete_cell(std::int32_t slot) {
        complete(memory{at_frame, cell_of(slot)}, 2 * sizeof(std::uint64_t));
    }
    void copy_type(std::int32_t to, std::int32_t from);
    // These take type and flags as one word, from a register or a constant.
    void put_type(std::int32_t slot, reg word);
    void put_type(std::int32_t slot, std::uint32_t word);
    void clear_null(std::int32_t slot);
    // Stores all late operands in memory.
    void complete_all();
    // Must be called after writing to an address that may be any variable's.
    void forget_all();

    // Something that emitters have found out about the number at a place. It is forgotten when another number
    // or type is put there. `test` jumps when it does not hold, and may use rax and rcx.
    struct fact {
        void (*test)(writer& code, std::int32_t place, label otherwise);
        std::int32_t place;

        bool operator==(const fact&) const = default;
    };
    std::int32_t place_in(reg asked) const { return has_[asked]; }
    bool knows(const fact& sought) { return knows(sought, sought); }
    // Whether a fact is known. The code only relies on `needed`, which follows from it.
    bool knows(const fact& sought, const fact& needed);
    void learn(const fact& found);
    // Must be called when the number at the place, or what it leads to, has changed.
    void forget_facts(std::int32_t place);

    // Leaves the instruction to its step.
    void slow(condition when) { jump(when, slow_way()); }
    label slow_way();
    // Runs code that `write` adds at the end, and then goes on here. That code must leave registers as they
    // are expected, and may jump to `slow`.
    void detour(condition when, std::function<void(label slow)> write);
    void slow_if_null(std::int32_t slot);
    void slow_if_nothing(reg address);
    // Runs the instruction by its present step, which may be another one by now.
    void run_anew(condition when);
    // Goes on at that instruction.
    void go(condition when, const rt_instruction* to);
    // Goes on in another frame.
    void leave(reg instruction, reg frame);
    // The emitter has written the next instructions, too.
    void take_next(int count = 1) { next_ += count; }

    // ---- for those who call the emitters (stretch.cpp)

    // Begins an instruction. `follows_step`: control may also come from the step before it. `has_emitter`: it
    // becomes machine code, which steps may enter.
    void begin(const rt_instruction* ip, step* its_step, bool follows_step, bool has_emitter);
    struct entrance {
        const rt_instruction* instruction;
        label way;
    };
    std::vector<entrance> write_entrances();
    const rt_instruction* next() const { return next_; }
    // Leaves machine code.
    void leave(const rt_instruction* to) {
        complete_all();
        leave(to, held_);
        is_reached_ = false;
    }
    void write_asides();
    // The first instruction that wanted more registers than there are; null when all is well.
    const rt_instruction* short_of_registers() const { return short_of_registers_; }

    // The numbers that had to be loaded, and how often.
    struct use {
        std::int32_t place;
        bool is_real;
        std::uint32_t count;
    };
    const std::vector<use>& uses() const { return uses_; }

  private:
    // ---- registers

    reg take(reg kind);
    reg lock(reg used) {
        locked_ |= 1u << used;
        last_use_[used] = ++clock_;
        return used;
    }
    void empty(reg emptied);
    reg fetch(std::int32_t place, reg kind);
    void load_place(reg to, std::int32_t place);
    void copy(reg to, reg from);
    void count_use(std::int32_t place, bool is_real);
    // Returns the finding in a register, which has an odd number then, since places are even.
    const finding* finding_in(std::size_t each) const {
        return has_[each] & 1 ? &findings_[static_cast<std::size_t>(has_[each] >> 1)] : nullptr;
    }

    register_contents has_;
    const register_contents* held_ = &nothing_held;
    std::uint32_t locked_ = 0;  // registers that the instruction needs
    std::array<std::uint32_t, no_register> last_use_{};
    std::uint32_t clock_ = 0;
    std::vector<finding> findings_;
    std::vector<use> uses_;
    const rt_instruction* short_of_registers_ = nullptr;

    // ---- what operands still lack in memory (latestores.cpp)

    // What is stored late: the number in the register `from`; with no_register, the type and flags in `type`;
    // with at_frame, the address of the slot's own cell.
    struct late_store {
        std::int32_t place;
        reg from;
        std::uint32_t type = 0;

        bool is_number() const { return from != no_register && from != at_frame; }
        std::int32_t end() const { return place + (from == no_register ? 4 : 8); }
        bool overlaps(std::int32_t first, std::int32_t behind) const {
            return place < behind && first < end();
        }
    };
    using late_stores = std::vector<late_store>;
    void write(const late_store& each);
    void write(const late_stores& all) {
        for (const late_store& each : all) write(each);
    }
    void complete_if(const std::function<bool(const late_store&)>& condition);
    void complete(const memory& used, std::int32_t width);
    // Notes a store for later. Returns false when it has to be done at once.
    bool put_late(const late_store& put);
    std::uint16_t operands_at(const rt_instruction* target) const;
    late_stores needed_at(const rt_instruction* target) const;
    void drop_operands();

    late_stores late_;

    // ---- what is known since jumps met

    void need(const fact& used, std::size_t since);
    bool knows_no_null(std::int32_t slot);
    void learn_no_null(std::int32_t slot);
    void forget(std::int32_t place);
    void forget_facts();

    // What is known of slots: their types, as far as the bits are set in `known`; whether the value field
    // leads to the slot's own cell; and facts. `since` is the number of ways in when that was learned.
    struct known_type {
        std::uint32_t word = 0, known = 0;
        std::size_t since = 0;
    };
    struct known_fact {
        fact what;
        std::size_t since;
    };
    struct knowledge {
        std::unordered_map<std::int32_t, known_type> types;
        std::unordered_set<std::int32_t> own_cells;
        std::vector<known_fact> facts;
    };
    knowledge known_;

    // ---- where control goes (ways.cpp)

    const register_contents& held_at(const rt_instruction* ip) const { return *held_at_[ip - first_]; }
    bool is_inside(const rt_instruction* ip) const { return ip >= first_ && ip < first_ + held_at_.size(); }
    label label_of(const rt_instruction* target) const { return static_cast<label>(target - first_); }
    // Changes the held numbers from those of one instruction to those of another.
    void change_held(const register_contents* from, const register_contents& to,
                     const register_contents& present);
    void leave(const rt_instruction* to, const register_contents* held);
    label aside(std::function<void()> write);
    void let_in();
    void note_jump(const rt_instruction* to);
    bool goes_on_from_jump(const rt_instruction* ip);

    // What was known at a jump forward, and how many ways in there were. `count` is the number of such jumps.
    struct jump_state {
        register_contents has;
        const register_contents* held;
        knowledge known;
        std::size_t ways_in;
        int count;
    };
    std::unordered_map<const rt_instruction*, jump_state> jumps_;
    // Ranges of ways in that don't lead to the code that follows.
    std::vector<std::pair<std::size_t, std::size_t>> ways_past_;

    // Where control comes in from steps, and what the code from there on counts on.
    struct way_in {
        const rt_instruction* instruction;
        step* its_step;
        register_contents has;
        const register_contents* held;
        std::vector<fact> needed{};
    };
    label write_way_in(const way_in& each);

    COB_THIS* session_;
    const rt_instruction* first_;
    std::span<const operand_note> notes_;
    std::span<const register_contents* const> held_at_;
    std::span<const std::uint8_t> jumps_to_;
    const rt_instruction *ip_ = nullptr, *next_ = nullptr;
    step* step_ = nullptr;
    bool is_reached_ = false;  // control comes from the instruction before
    std::optional<label> slow_way_;
    std::uint32_t slow_way_uses_ = 0;  // registers whose late numbers the slow way stores
    std::vector<way_in> ways_in_;
    std::vector<std::pair<label, std::function<void()>>> asides_;  // code that is written at the end
};

}  // namespace engine::machine

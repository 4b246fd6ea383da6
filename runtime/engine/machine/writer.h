// What emitters write machine code with: an assembler that knows where the numbers of a frame are.
//
// A number that was read or written lately is also in a register, so emitters ask for it by its place. That
// of a variable in memory always has it, too. So the code can be left and entered anywhere: leaving writes
// back little, and entering loads what is expected in registers. Some numbers are held: they stay in their
// registers as long as a loop runs. The others give way to each other, and are forgotten where jumps meet.
//
// An emitter writes one instruction, and puts numbers into the frame through the functions here alone:
//
//     const reg by = code.number(ip->b), sum = code.changed(ip->c, code.number(ip->a), by);
//     code.emit(add, sum, by);
//     code.put_number(ip->c, sum);
//
// What it has asked for stays in its register until the instruction is written. Before it puts anything, it
// may leave the instruction to its step.
//
// Operands are mostly read once, and then gone. So they come to their places in memory late (latestores.cpp):
// when other code looks there, when their register is needed, or when the code is left. A number that was put
// must stay in its register as it is.
//
// What has been tested or put is known until jumps meet, and is not tested again. Where a single jump leads,
// and nothing else, all is known that was known at the jump. Where control comes in behind a step, what was
// counted on is tested once more, and the next instruction is left to its step if it does not hold. So an
// emitter that jumps inside of its code neither tests, asks for nor puts anything that only one way passes.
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

// For each register, the place whose number it has.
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
    // For the instructions from the first one on, with what is held while each of them runs, and how many
    // jumps lead to it, 2 for more.
    writer(COB_THIS* session, const rt_instruction* first, std::span<const operand_note> notes,
           std::span<const register_contents* const> held, std::span<const std::uint8_t> jumps_to);

    // What names memory sees it complete, and so does either way of a jump inside of an instruction.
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

    // The value field at the place, and the cell of a slot.
    reg number(std::int32_t place) { return fetch(place, rax); }
    reg real(std::int32_t slot) { return fetch(cell_of(slot), xmm0); }
    // An address that was found by way of numbers at these places. It counts as long as they stay what they
    // are, and as long as nothing runs but machine code. no_register: none is known.
    struct finding {
        std::uint32_t kind;
        std::int32_t from, by;

        bool operator==(const finding&) const = default;
    };
    reg find(const finding& sought);
    void remember(const finding& found, reg address);
    // Gives up what the instruction has asked for and doesn't need any more.
    void release(reg used) { locked_ &= ~(1u << used); }
    // A register to compute in.
    reg spare() { return take(rax); }
    reg spare_real() { return take(xmm0); }
    // That very register, before any other is asked for.
    void claim(reg wanted);
    // A copy to be changed into the new number of a place, while the kept one is still needed.
    reg changed(std::int32_t place, reg from, reg kept = no_register);
    reg changed_real(std::int32_t slot, reg from, reg kept = no_register) {
        return changed(cell_of(slot), from, kept);
    }

    void put_number(std::int32_t place, reg from);
    void put_real(std::int32_t slot, reg from) { put_number(cell_of(slot), from); }
    void put_constant(std::int32_t place, std::uint64_t bits);
    // A number that has a cell lies in that of the slot.
    void put_type(std::int32_t slot, std::uint16_t type, std::uint16_t flags);
    void put_own_cell(std::int32_t slot);
    // Before it is read through its address.
    void complete_cell(std::int32_t slot) {
        complete(memory{at_frame, cell_of(slot)}, 2 * sizeof(std::uint64_t));
    }
    void copy_type(std::int32_t to, std::int32_t from);
    // The same word as it stands in a register or the record.
    void put_type(std::int32_t slot, reg word);
    void put_type(std::int32_t slot, std::uint32_t word);
    void clear_null(std::int32_t slot);
    // Brings all operands to their places in memory.
    void complete_all();
    // An address was written to that may be any variable's.
    void forget_all();

    // What else emitters have found out about the number at a place. It ends when another number or its type
    // is put there. `test` jumps when it does not hold, and may use rax and rcx.
    struct fact {
        void (*test)(writer& code, std::int32_t place, label otherwise);
        std::int32_t place;

        bool operator==(const fact&) const = default;
    };
    std::int32_t place_in(reg asked) const { return has_[asked]; }
    bool knows(const fact& sought) { return knows(sought, sought); }
    // The same where less is counted on: what follows from it.
    bool knows(const fact& sought, const fact& needed);
    void learn(const fact& found);
    // The number there, or what it leads to, is another one.
    void forget_facts(std::int32_t place);

    // Leaves the instruction to its step.
    void slow(condition when) { jump(when, slow_way()); }
    label slow_way();
    // Goes on behind, but by way of what is written by then. That changes no register, and may give up.
    void detour(condition when, std::function<void(label slow)> write);
    void slow_if_null(std::int32_t slot);
    void slow_if_nothing(reg address);
    // The same where the instruction has got another step.
    void run_anew(condition when);
    // Goes on at that instruction.
    void go(condition when, const rt_instruction* to);
    // Goes on in another frame.
    void leave(reg instruction, reg frame);
    // The emitter has written the next instructions, too.
    void take_next(int count = 1) { next_ += count; }

    // ---- for those who call the emitters (stretch.cpp)

    // What follows is that instruction. Control may also come from the step before. `has_emitter`: it will be
    // machine code, which steps may enter.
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
    // A register that has a finding is told by an odd number, for places are even.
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

    // A number that is in a register; type and flags; or, from at_frame, the address of the slot's own cell.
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
    // Instead of a store; false when it has to be done at once.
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

    // Type words of slots, as far as the bits are set in `known`; slots whose value field leads to their own
    // cell; and facts. `since` is the first way in that they have passed.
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
    // From what one instruction holds to what another does.
    void change_held(const register_contents* from, const register_contents& to,
                     const register_contents& present);
    void leave(const rt_instruction* to, const register_contents* held);
    label aside(std::function<void()> write);
    void let_in();
    void note_jump(const rt_instruction* to);
    bool goes_on_from_jump(const rt_instruction* ip);

    // What was known at a jump forward, and which ways in came before. `count`: of the jumps.
    struct jump_state {
        register_contents has;
        const register_contents* held;
        knowledge known;
        std::size_t ways_in;
        int count;
    };
    std::unordered_map<const rt_instruction*, jump_state> jumps_;
    // Ways in that don't lead to what follows.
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
    bool is_reached_ = false;  // from the instruction before
    std::optional<label> slow_way_;
    std::uint32_t slow_way_uses_ = 0;  // registers whose late numbers it stores
    std::vector<way_in> ways_in_;
    std::vector<std::pair<label, std::function<void()>>> asides_;  // written at the end
};

}  // namespace engine::machine

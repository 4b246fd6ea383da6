// Translated code, which the fast loop runs.
//
// A compiled routine is p-code, words for a stack machine, which the exact loop (loop.cpp) interprets. When
// the routine first runs in a session, its p-code is translated into instructions, which belong to the
// session. An instruction works on variables and operands in place, by their distance from the frame. Its
// step is an ordinary function that ends with NEXT: in optimised builds that is a jump to the next step, as
// long as the step has no local with a destructor and hands out no address of a local. Longer work therefore
// stands in functions of its own.
//
// Operands. The translator keeps count of the operands that the p-code would have pushed by now. Most are
// never pushed: a note (operand_note) says where the value lies instead. Before other code runs (handlers,
// errors, releases) every operand is made whole: it is put into its stack slot as the exact loop would have
// it. Only copies of the own object or of a variable that would count an object or own a packet go on
// waiting: they are made when the exact loop takes over, so translated code has nothing to undo.
//
// Errors and rare cases are left to the exact loop. An instruction that can't do its work bails out before it
// has changed anything: with the operands in their slots and the program counter at its p-code, the exact
// loop goes on from there. Translated code takes over again at the next entry.
//
// Where things are. translator/ makes instructions of p-code. Their steps are in steps/, texts/ and calls/;
// the header of each family tells what an instruction names by a, b, c and bits. patterns/ has loops that
// become one step, and arguments that are lent or given away instead of copied.
#pragma once

#include <deque>
#include <memory>

#include "../opcodes.h"
#include "engine/engine.h"
#include "objmgr/arrays.h"
#include "objmgr/calls.h"

namespace engine {

using frame = ob_routine_instance;
// Distance from the frame of the object whose routine runs.
inline constexpr std::int32_t own_object = offsetof(frame, object);

// Where translated code goes on: the addresses of an instruction and of its frame, in one number. With a
// structure here the compiler would call the next step instead of jumping to it.
enum class position : unsigned __int128 {};
inline position go_to(const rt_instruction* ip, frame* at) {
    return position{static_cast<unsigned __int128>(reinterpret_cast<std::uintptr_t>(at)) << 64 |
                    reinterpret_cast<std::uintptr_t>(ip)};
}
inline const rt_instruction* instruction_of(position next) {
    return reinterpret_cast<const rt_instruction*>(static_cast<std::uintptr_t>(next));
}
inline frame* frame_of(position next) {
    return reinterpret_cast<frame*>(static_cast<std::uintptr_t>(static_cast<unsigned __int128>(next) >> 64));
}
// Leaves translated code, with a complete state. Null: the routine that native code called has returned.
inline position leave(frame* at) { return go_to(nullptr, at); }

using step = position(COB_THIS* session, const rt_instruction* ip, frame* at);

struct item_loop;
namespace machine {
class hot_loops;
}

// Where the value of an operand lies that the p-code would have pushed. Notes 0 and has_begun both stand for
// the empty stack: at 0 machine code drops all operands that it still has; has_begun is for an opcode some of
// whose operands have been computed already.
struct operand_note {
    enum kind : std::uint8_t {
        whole,     // in its own stack slot, as the exact loop would have it
        record,    // to be copied from the record at `place`; an object there then counts the operand
        number,    // the number at `place`, whose type and flags are noted here
        constant,  // a number: `bits` has its value, or the address of a decimal
        held,      // to be copied, with its data, from the any at `place`
        text,      // a constant text at the address `bits`
        lvalue,    // the address of the variable at `place`
        self,      // the object whose routine runs
        field,     // a reference packet for field `bits` of the object at `place`
        item,      // a packet for an item of field `bits`; the subscript lies in the operand's cell
        unmade     // an item that is still to be found; the exact loop starts before it
    };

    std::uint64_t bits;
    std::int32_t place;  // distance from the frame
    std::uint16_t type;
    std::uint16_t flags;
    std::uint16_t below;  // index of the note for the operand under this one
    std::uint16_t count;  // operands on the stack, with this one
    kind is;
    bool all_whole;  // this operand and all below are whole
};
inline constexpr std::uint16_t has_begun = 1;

// The parameters that a routine leaves unchanged, so that callers need not copy them (lending.h), as bits.
struct lendable {
    std::uint64_t parameters = 0;
    std::uint64_t borrowers = 0;  // arrays that may borrow their items: no other parameter refers to one
    bool touches_others = false;  // the routine may change data that it did not make, or call code that does
};

}  // namespace engine

struct rt_instruction {
    engine::step* run;
    std::int32_t a, b, c;  // mostly distances from the frame; c is that of the result
    std::uint16_t pc;      // index of the p-code word that the instruction begins with
    std::uint16_t note;    // index of the note for the topmost operand before the instruction
    union {
        std::uint64_t bits;
        double real;
        const std::uint16_t* words;  // p-code that runs through its handler
        const rt_instruction* start;
        void* data;
        const struct rt_translation* owner;
    };
};
static_assert(sizeof(rt_instruction) == 32);

struct rt_translation {
    // A variable that begins with data or an object of its own. The first one is made by the exact loop's
    // code; it shows how the next ones can be made without running a script.
    struct later_variable {
        std::uint16_t index;
        mutable OB_RUNTIME_CLASS* structure;
        mutable std::optional<ob_array> array;  // an empty array like the first one
    };

    static constexpr std::uint32_t no_entry = 0xFFFFFFFF;

    ob_pcode_blk* code;
    ob_routine* routine;
    ob_group* group;
    std::uint16_t class_id;
    std::uint16_t routine_index;
    std::uint32_t variable_count;
    std::uint32_t parameters;
    std::uint16_t call_kind;  // 1 for a function, 2 for an event; set when translated code calls it
    std::uint16_t slot;       // the routine's slot in its class, set together with call_kind
    std::uint32_t deepest;    // most operands at once
    std::vector<expr_stack_slot> initial;  // first values of the variables that are no parameters
    std::vector<later_variable> made_later;
    std::vector<std::int32_t> owners;           // places of the variables that may have something to release
    std::deque<std::optional<ob_array>> lists;  // a model for each list of constants (liststeps.h)
    std::vector<std::vector<char16_t>> patterns;  // compiled patterns of Match calls
    std::vector<std::shared_ptr<engine::item_loop>> item_loops;
    engine::lendable lends;  // see lending.h
    bool takes_data;         // not all arguments are numbers, objects and references
    bool is_outdated;        // routines that run in this translation leave it at the next chance
    bool may_be_renewed;     // if outdated: the routine is still there, and can be translated anew
    // Whether numbers in parameters, fields, items and results are taken as never null. When one is null, the
    // routine goes on in `with_nulls`, which is made then (translations.h).
    bool expects_values;
    std::vector<std::int32_t> values;  // places of the variables that can't be null here
    mutable std::unique_ptr<rt_translation> with_nulls;
    // the routine's names for errors, once an error was made here
    mutable std::unique_ptr<rt_error_record> place;
    // The first instruction only holds the address of this translation; the routine starts at the second.
    std::vector<rt_instruction> instructions;
    std::vector<engine::operand_note> notes;
    // For each word of the p-code: the instruction where translated code can take over, or no_entry.
    std::vector<std::uint32_t> entries;
    std::shared_ptr<engine::machine::hot_loops> loops;  // see machine/hotcode.h

    const rt_instruction* start() const { return &instructions[1]; }
    const rt_instruction* entry(const std::uint16_t* pc) const {
        std::uint32_t index = entries[pc - code->code];
        return index == no_entry ? nullptr : &instructions[index];
    }
};

namespace engine {

inline expr_stack_slot& slot(frame* at, std::int32_t distance) {
    return *reinterpret_cast<expr_stack_slot*>(reinterpret_cast<std::byte*>(at) + distance);
}
// Returns the target of a jump. c has its distance in bytes, which takes the least time to add.
inline const rt_instruction* jump_target(const rt_instruction* jump) {
    return reinterpret_cast<const rt_instruction*>(reinterpret_cast<const std::byte*>(jump) + jump->c);
}
inline void aim(rt_instruction& jump, const rt_instruction& target) {
    jump.c = static_cast<std::int32_t>((&target - &jump) * std::ptrdiff_t{sizeof jump});
}
inline const rt_translation& owner_of(const rt_instruction* start) { return *start[-1].owner; }

// Returns an address, of data or of a step, as the number that instructions and records hold.
template <typename T>
std::uint64_t bits_of(T* pointed) {
    return reinterpret_cast<std::uint64_t>(pointed);
}

}  // namespace engine

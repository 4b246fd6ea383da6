// Translated code: what the fast loop runs.
//
// A routine's p-code is translated when it first runs in a session, and belongs to the session. An
// instruction works on variables and operands in place, by their distance from the frame. Its step is an
// ordinary function that ends with NEXT: in optimised builds that is a jump to the next step, as long as the
// step has no local with a destructor and hands out no address of a local. Longer work therefore stands in
// functions of its own.
//
// Operands. The translator keeps count of the operands that the p-code would have pushed by now. Most never
// get there: their note says where the value is instead. Before other code runs (handlers, errors, releases)
// the notes are followed, and every operand then lies in its slot as the exact loop would have it. Only those
// that would count an object or own a packet while their source stays as it is, the own object or a variable,
// go on waiting: they are made when the exact loop takes over, so translated code has nothing to undo.
//
// Errors and all that is rare are left to the exact loop. An instruction that can't do its work has done
// nothing yet; it bails out: with the operands in their slots and the program counter at the p-code that it
// stands for, the exact loop goes on from there. It comes back to translated code at the next entry.
//
// Where things are. translator/ makes instructions of p-code. Their steps are in steps/, texts/ and calls/;
// the header of each family tells what an instruction names by a, b, c and bits. patterns/ has loops that
// become one step, and what is lent or given away in place of a copy.
#pragma once

#include <deque>
#include <memory>

#include "../opcodes.h"
#include "engine/engine.h"
#include "objmgr/arrays.h"
#include "objmgr/calls.h"

namespace engine {

using frame = ob_routine_instance;
// Where a frame has the object whose routine it runs.
inline constexpr std::int32_t own_object = offsetof(frame, object);

// Where translated code goes on: an instruction and its frame. It is one number, because the compiler jumps
// to the next step only as long as no structure passes through an inlined function.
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
// Translated code is left, and the session's state is complete. Without a frame: the routine that native code
// called has returned.
inline position leave(frame* at) { return go_to(nullptr, at); }

using step = position(COB_THIS* session, const rt_instruction* ip, frame* at);

struct item_loop;
namespace machine {
class hot_loops;
}

// What the p-code would have pushed. Note 0 stands for the empty stack, where machine code drops all operands
// that it still has; has_begun for one of which some have been computed already.
struct operand_note {
    enum kind : std::uint8_t {
        whole,     // it is in its slot, as the exact loop would have it
        record,    // a copy of the record at `place`; an object counts the operand
        number,    // the number at `place`, whose type and flags are noted here
        constant,  // `bits`, noted the same way; or a double's bits, or a decimal's address
        held,      // what the any at `place` holds, with data of its own
        text,      // the constant text `bits`
        lvalue,    // the address of the variable at `place`
        self,      // the object whose routine runs
        field,     // a reference packet for field `bits` of the object at `place`
        item,      // the same for an item of that field, whose subscript lies in the operand's cell
        unmade     // nothing yet: the exact loop takes over before it
    };

    std::uint64_t bits;
    std::int32_t place;  // distance from the frame
    std::uint16_t type;
    std::uint16_t flags;
    std::uint16_t below;  // the note of the operand under this one
    std::uint16_t count;  // of operands up to this one
    kind is;
    bool all_whole;  // this and all below
};
inline constexpr std::uint16_t has_begun = 1;

// The parameters of a routine that stay as they are, by their bits.
struct lendable {
    std::uint64_t parameters = 0;
    std::uint64_t borrowers = 0;  // arrays whose items no other parameter refers to
    bool touches_others = false;  // it may change what it did not make itself, or call who does
};

}  // namespace engine

struct rt_instruction {
    engine::step* run;
    std::int32_t a, b, c;  // mostly distances from the frame, c of the result
    std::uint16_t pc;      // word of the p-code that it begins with
    std::uint16_t note;    // of the topmost operand before that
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
    // A variable that needs data or an object. When it has been made for the first time, it is known here how
    // to do that without running a script.
    struct later_variable {
        std::uint16_t index;
        mutable OB_RUNTIME_CLASS* structure;
        mutable std::optional<ob_array> array;  // an empty one like it
    };

    static constexpr std::uint32_t no_entry = 0xFFFFFFFF;

    ob_pcode_blk* code;
    ob_routine* routine;
    ob_group* group;
    std::uint16_t class_id;
    std::uint16_t routine_index;
    std::uint32_t variable_count;
    std::uint32_t parameters;
    std::uint16_t call_kind;               // as in a frame, once translated code calls it
    std::uint16_t slot;                    // of the class, the same
    std::uint32_t deepest;                 // operands
    std::vector<expr_stack_slot> initial;  // variables that are no parameters, as they begin
    std::vector<later_variable> made_later;
    std::vector<std::int32_t> owners;           // places of the variables that may have something to release
    std::deque<std::optional<ob_array>> lists;  // what those of constants are like (liststeps.h)
    std::vector<std::vector<char16_t>> patterns;  // compiled, of Match
    std::vector<std::shared_ptr<engine::item_loop>> item_loops;
    engine::lendable lends;  // see lending.h
    bool takes_data;         // not all arguments are numbers, objects and references
    bool is_outdated;        // what it remembers may be gone
    bool may_be_renewed;     // it is there, but other steps tell what the session wants to be told
    // Numbers that come from elsewhere count as never null. When one is, the routine goes on in the other
    // translation, which is made then (translations.h).
    bool expects_values;
    std::vector<std::int32_t> values;  // places of the variables that can't be null here
    mutable std::unique_ptr<rt_translation> with_nulls;
    mutable std::unique_ptr<rt_error_record> place;  // its names, once an error was made here
    // The first one names the translation; the routine starts at the second.
    std::vector<rt_instruction> instructions;
    std::vector<engine::operand_note> notes;
    // For each word of the p-code: the instruction at which the exact loop can hand over there.
    std::vector<std::uint32_t> entries;
    std::shared_ptr<engine::machine::hot_loops> loops;  // machine/hotcode.h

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
// A jump has the distance of its target in c, in bytes: the next step can't begin before it is found.
inline const rt_instruction* jump_target(const rt_instruction* jump) {
    return reinterpret_cast<const rt_instruction*>(reinterpret_cast<const std::byte*>(jump) + jump->c);
}
inline void aim(rt_instruction& jump, const rt_instruction& target) {
    jump.c = static_cast<std::int32_t>((&target - &jump) * std::ptrdiff_t{sizeof jump});
}
inline const rt_translation& owner_of(const rt_instruction* start) { return *start[-1].owner; }

// An address, or a step, where instructions and records have a number.
template <typename T>
std::uint64_t bits_of(T* pointed) {
    return reinterpret_cast<std::uint64_t>(pointed);
}

}  // namespace engine

// Writes machine code for instructions in a row.
//
// Control enters the code at the targets of jumps, and behind instructions that are left to steps. Innermost
// loops that need no steps keep numbers in registers from round to round. The code is written once as a trial
// to find those that are loaded most often.
#pragma once

#include "emitters.h"

namespace engine::machine {

struct stretch {
    struct loop {
        std::uint32_t first, last;
    };

    std::span<const rt_instruction> instructions;  // more instructions follow
    std::span<const operand_note> notes;           // the operands at the routine's instructions
    std::vector<step*> steps;                      // null where the instruction has to run as it is
    std::vector<std::uint8_t> jumps_to;            // how many jumps lead to each instruction; 2 for more
    std::vector<loop> loops;                       // from the first instruction to the jump back
};

class stretch_writer {
  public:
    stretch_writer(COB_THIS* session, const stretch& written);
    // False when there is nothing to gain.
    bool write();

    std::span<const std::byte> code() const { return code_; }
    // Where the code of an instruction begins, which it runs from now on in place of its step.
    struct entrance {
        std::uint32_t instruction, start;
    };
    const std::vector<entrance>& entrances() const { return entrances_; }

  private:
    // `few` leaves out the registers that every instruction may use.
    enum held_numbers : std::uint8_t { few, many };
    struct tight_loop {
        stretch::loop all;
        held_numbers holds = many;
        register_contents held{};
    };

    void find_tight_loops();
    bool is_tight(const stretch::loop& loop) const;
    void choose_held(tight_loop& loop);
    void hold_less(std::uint32_t around);
    void write(writer& code, const stretch::loop& part) const;

    COB_THIS* session_;
    const stretch& written_;
    std::vector<const emitter_table::entry*> emitters_;
    std::vector<tight_loop> tight_;
    std::vector<const register_contents*> held_;  // the numbers held while each instruction runs
    std::vector<std::byte> code_;
    std::vector<entrance> entrances_;
};

}  // namespace engine::machine

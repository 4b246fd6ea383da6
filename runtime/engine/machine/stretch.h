// Writes machine code for instructions in a row.
//
// Control comes in where jumps lead to, and behind whatever is left to steps. Loops without other loops that
// need no steps keep numbers in registers from round to round: those that a trial loads most often.
#pragma once

#include "emitters.h"

namespace engine::machine {

struct stretch {
    struct loop {
        std::uint32_t first, last;
    };

    std::span<const rt_instruction> instructions;  // more follow
    std::span<const operand_note> notes;           // of the routine
    std::vector<step*> steps;                      // null where the instruction has to run as it is
    std::vector<std::uint8_t> jumps_to;            // how many lead there; 2 for more
    std::vector<loop> loops;                       // by their jumps back
};

class stretch_writer {
  public:
    stretch_writer(COB_THIS* session, const stretch& written);
    // False when there is nothing to gain.
    bool write();

    std::span<const std::byte> code() const { return code_; }
    // By the place of the instruction; what it runs now begins there in the code.
    struct entrance {
        std::uint32_t instruction, start;
    };
    const std::vector<entrance>& entrances() const { return entrances_; }

  private:
    enum held_numbers : std::uint8_t { few, many };  // few leave all registers that are free for steps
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
    std::vector<const register_contents*> held_;  // while each instruction runs
    std::vector<std::byte> code_;
    std::vector<entrance> entrances_;
};

}  // namespace engine::machine

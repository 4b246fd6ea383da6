// Writes the p-code of one script: instructions, jumps, and which line each comes from. Counts how many
// operands there are.
#pragma once

#include "engine/pcode.h"
#include "objmgr/routinelist.h"

namespace quillon {

// A place that jumps lead to. Jumps may come before it is known; their words then hold a chain.
struct label {
    static constexpr std::uint16_t none = 0xFFFF;

    std::uint16_t place = none, jumps = none;
};

class code_writer {
  public:
    explicit code_writer(COB_THIS* session) : session_(session) { code_.reserve(256); }

    void emit(opcode number, std::initializer_list<std::uint16_t> words = {});
    // Two words, the low one first.
    void emit_wide(opcode number, std::uint32_t wide, std::initializer_list<std::uint16_t> words = {});
    void jump(opcode number, label& to);
    void begin_try(label& handlers, label& last);
    void place(label& here);
    void begin_line(std::uint32_t line);

    bool is_too_long() const { return code_.size() >= 0x7FFF; }
    std::uint32_t depth() const { return depth_; }
    // Gives the block its code.
    bool store(shr_subpool subpool, ob_pcode_blk* block) const;

  private:
    void finish(std::size_t first);
    void add_jump(label& to);

    COB_THIS* session_;
    std::vector<std::uint16_t> code_;
    std::vector<ob_pcode_line> lines_;
    std::uint32_t depth_ = 0, deepest_ = 0;
};

}  // namespace quillon

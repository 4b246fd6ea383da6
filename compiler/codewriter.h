// Writes the p-code of one script: instructions, jumps, and the line that each comes from. Keeps count of the
// operands on the stack.
#pragma once

#include "engine/pcode.h"
#include "objmgr/routinelist.h"

namespace quillon {

// The target of jumps. Until its place is known, the jumps to it form a chain through their operands.
struct label {
    static constexpr std::uint16_t none = 0xFFFF;

    std::uint16_t place = none, jumps = none;
};

class code_writer {
  public:
    explicit code_writer(COB_THIS* session) : session_(session) { code_.reserve(256); }

    void emit(opcode number, std::initializer_list<std::uint16_t> words = {});
    // Writes `wide` as two words, the low one first.
    void emit_wide(opcode number, std::uint32_t wide, std::initializer_list<std::uint16_t> words = {});
    void jump(opcode number, label& to);
    // An exception in the code that follows goes on at `handlers`, one in a handler at `finally`.
    void begin_try(label& handlers, label& finally);
    void place(label& here);
    void begin_line(std::uint32_t line);

    bool is_too_long() const { return code_.size() >= 0x7FFF; }
    std::uint32_t depth() const { return depth_; }
    // Copies the code into the block; false when there is no memory.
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

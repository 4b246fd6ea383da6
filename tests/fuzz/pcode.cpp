// Any code of a routine: refused, or translated into instructions that stay within their frame. An odd first
// byte stands for raw words; otherwise the bytes choose instructions that find their operands.
#include "../../runtime/engine/translation/translations.h"
#include "../../runtime/engine/translation/verify.h"
#include "../runtime/assembler.h"

namespace {

// Installs fuzzed words as the code of one assembled routine, has the engine translate them, and
// checks the indices and frame offsets of the result. Session and routine are static, so each run
// swaps in its own code. routine_writer follows the stack depth while it writes, so that its
// instructions find enough operands and jump only backwards, to places of equal depth. A null
// translation is a refusal and passes.
constexpr std::uint32_t parameters = 2;

class routine_writer {
  public:
    routine_writer(const std::uint8_t* data, std::size_t size, std::uint32_t variables, std::uint32_t text)
        : data_(data), end_(data + size), variables_(variables), text_(text) {}

    // Each pass takes up input, so the loop ends. The limit is tested before an instruction is
    // added, so the code can get a little longer than 4000 words. The code is moved out, so a
    // writer serves once.
    std::vector<std::uint16_t> write() {
        while (data_ != end_ && code_.size() < 4000) add(static_cast<std::uint16_t>(next() % opcode_count));
        code_.push_back(op_return);
        return std::move(code_);
    }

  private:
    // High byte first, and missing bytes count as 0: 01 2C gives 300, a lone last 01 gives 256.
    std::uint16_t next() {
        std::uint16_t value = data_ == end_ ? 0 : *data_++;
        return static_cast<std::uint16_t>(value << 8 | (data_ == end_ ? 0 : *data_++));
    }

    // An instruction that doesn't fit the current stack, or whose jump finds no target, is
    // dropped, but the input for its operands is used up.
    void add(std::uint16_t opcode) {
        std::vector<std::uint16_t> words{opcode};
        const char* kinds = opcode_details[opcode].operands;
        for (; *kinds; ++kinds) words.push_back(operand(*kinds));
        // A 'c' operand fills two words, low half first, with the value taken from the assembled
        // push_const_string, so it names a constant that the pool holds.
        for (std::size_t i = 1; i < words.size(); ++i)
            if (opcode_details[opcode].operands[i - 1] == 'c') {
                words[i] = static_cast<std::uint16_t>(text_);
                words[++i] = static_cast<std::uint16_t>(text_ >> 16);
            }
        std::int32_t effect = engine::stack_effect(words.data());
        if (effect == varies || engine::operands_taken(words.data()) > depth_) return;
        // A negative effect works too, as unsigned arithmetic wraps: depth 3 and effect -1 give 2.
        std::uint32_t after = depth_ + static_cast<std::uint32_t>(effect);
        for (std::size_t i = 1; i < words.size(); ++i)
            if (opcode_details[opcode].operands[i - 1] == 'j' && !jump(words[i], after)) return;
        // Recorded after the jumps are resolved, so an instruction can't become its own target.
        places_.emplace_back(code_.size(), depth_);
        code_.insert(code_.end(), words.begin(), words.end());
        depth_ = after;
    }
    std::uint16_t operand(char kind) {
        std::uint16_t chosen = next();
        switch (kind) {
            case 'v': return static_cast<std::uint16_t>(chosen % variables_);
            // From 1 to the depth: with depth 3, 7 gives 1 + 7 % 3 = 2.
            case 'd': return static_cast<std::uint16_t>(depth_ ? 1 + chosen % depth_ : 1);
            case 'j': return chosen;
            default: return chosen % 8;
        }
    }
    // Points `word` to an earlier instruction that begins with `depth` operands on the stack. Returns false
    // when there is none.
    bool jump(std::uint16_t& word, std::uint32_t depth) const {
        // The word chooses where the search starts: with 5 places, 7 starts at index 2. Without
        // places the loop doesn't run, so nothing is divided by 0.
        for (std::size_t i = 0; i < places_.size(); ++i) {
            const auto& [place, before] = places_[(i + word) % places_.size()];
            if (before != depth) continue;
            // Places count words, but jump operands count bytes.
            word = static_cast<std::uint16_t>(place * 2);
            return true;
        }
        return false;
    }

    const std::uint8_t *data_, *end_;
    std::uint32_t variables_, text_, depth_ = 0;
    std::vector<std::uint16_t> code_;
    std::vector<std::pair<std::size_t, std::uint32_t>> places_;
};

void check(bool holds) {
    if (!holds) __builtin_trap();
}

void check(const rt_translation& made, const engine::code_shape& shape) {
    std::size_t count = made.instructions.size();
    for (std::uint32_t entry : made.entries) check(entry == rt_translation::no_entry || entry < count);
    for (const rt_instruction& each : made.instructions)
        check(each.note < made.notes.size() && each.pc <= made.code->code_bytes / 2);
    // A negative place may reach back over the variables' slots and no further: with 3 variables,
    // at most 3 slots.
    for (const engine::operand_note& note : made.notes)
        check(note.below < made.notes.size() && note.count <= shape.deepest &&
              note.place >= -static_cast<std::int32_t>(made.variable_count * sizeof(expr_stack_slot)));
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static code_session session;
    static ob_routine* routine =
        session.assemble("long a, long b, double x, string s, long[] items, node n, boolean f, any v",
                         "push_const_string \"text\"");
    // Copied on the first run, before the routine's code is replaced: the opcode and both halves
    // of its operand.
    static const std::vector<std::uint16_t> assembled(routine->pcode->code, routine->pcode->code + 3);
    if (size < 3) return 0;
    std::vector<std::uint16_t> code((size - 1) / 2);
    std::memcpy(code.data(), data + 1, code.size() * 2);
    if (data[0] % 2 == 0)
        code = routine_writer(data + 1, size - 1, routine->locals.names->count,
                              assembled[1] | std::uint32_t{assembled[2]} << 16)
                   .write();
    if (code.empty()) return 0;
    routine->pcode->code = code.data();
    routine->pcode->code_bytes = static_cast<std::uint32_t>(code.size() * 2);
    // The routine is the same object in each run, so a translation kept from the last one would be
    // taken for this code.
    engine::forget_code(session);
    const rt_translation* made =
        engine::translation_for(session, routine, session.group, session.node, 0, parameters);
    if (made)
        check(*made,
              engine::inspect(*routine->pcode, {session.group, routine->pool, made->variable_count, 0}));
    return 0;
}

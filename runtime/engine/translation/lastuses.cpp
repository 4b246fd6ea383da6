#include "lastuses.h"

#include "../opcodes.h"
#include "exchanges.h"

namespace engine {

namespace {

class use_search {
  public:
    use_search(const ob_pcode_blk& code, std::uint16_t variable)
        : code_(code),
          words_(code.code),
          count_(code.code_bytes / 2),
          variable_(variable),
          seen_(count_ + 1) {}

    bool finds_use(std::uint32_t from) {
        visit(from);
        while (!waiting_.empty()) {
            const std::uint32_t at = waiting_.back();
            waiting_.pop_back();
            if (at < count_ && !is_replaced(at) && !goes_on(at)) return true;
        }
        return false;
    }

  private:
    void visit(std::uint32_t at) {
        if (!seen_[at]) waiting_.push_back(at);
        seen_[at] = true;
    }
    std::uint32_t behind(std::uint32_t at) const { return at + 1 + opcode_table[words_[at]].words; }

    std::uint16_t opcode_at(std::uint32_t at) const {
        return at < count_ ? words_[at] : std::uint16_t{op_noop};
    }

    // The address, a value, its copy, the assignment.
    bool is_replaced(std::uint32_t at) const {
        if (words_[at] != op_push_local_var_lv || !is_named(at)) return false;
        if (find_item_exchange(code_, at)) return true;
        const std::uint32_t value = behind(at), copy = behind(value);
        return opcode_details[opcode_at(value)].family == opcode_family::push && !is_named(value) &&
               opcode_at(copy) == op_copy_array_instance && opcode_at(behind(copy)) == op_assign_array;
    }
    bool is_named(std::uint32_t at) const {
        return opcode_details[words_[at]].operands[0] == 'v' && words_[at + 1] == variable_;
    }
    // False at a use, and where it can't be seen how the routine goes on.
    bool goes_on(std::uint32_t at) {
        const std::uint16_t opcode = words_[at];
        const auto& details = opcode_details[opcode];
        if (is_named(at) || opcode == op_gosub || opcode == op_return_sub ||
            details.family == opcode_family::sql)
            return false;
        if (opcode == op_return) return true;
        if (details.operands[0] == 'j') visit(words_[at + 1] / 2);
        if (opcode != op_jump) visit(behind(at));
        return true;
    }

    const ob_pcode_blk& code_;
    const std::uint16_t* words_;
    std::uint32_t count_;
    std::uint16_t variable_;
    std::vector<bool> seen_;
    std::vector<std::uint32_t> waiting_;
};

}  // namespace

bool is_last_use(const ob_pcode_blk& code, std::uint32_t from, std::uint16_t variable) {
    for (std::uint32_t at = 0; at < code.code_bytes / 2; at += 1 + opcode_table[code.code[at]].words)
        if (code.code[at] == op_push_try) return false;
    return !use_search(code, variable).finds_use(from);
}

}  // namespace engine

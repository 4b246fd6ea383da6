#include "lastuses.h"

#include "../../opcodes.h"

namespace engine {

namespace {

// Follows all ways on which the routine may go on. After an error that can be wherever a `try` leads, and
// after a `finally` block wherever one was called.
class use_search {
  public:
    use_search(const ob_pcode_blk& code, std::uint16_t variable)
        : words_(code.code), count_(code.code_bytes / 2), variable_(variable), seen_(count_ + 1) {}

    bool finds_use(std::uint32_t from) {
        visit(from);
        for_each(op_push_try, [this](std::uint32_t at) { visit_targets(at); });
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
    void visit_targets(std::uint32_t at) {
        for (std::uint32_t i = 0; i < opcode_table[words_[at]].words; ++i)
            if (opcode_details[words_[at]].operands[i] == 'j') visit(words_[at + 1 + i] / 2);
    }
    std::uint32_t behind(std::uint32_t at) const { return at + 1 + opcode_table[words_[at]].words; }

    template <typename Visit>
    void for_each(std::uint16_t opcode, const Visit& visit) const {
        for (std::uint32_t at = 0; at < count_; at = behind(at))
            if (words_[at] == opcode) visit(at);
    }

    std::uint16_t opcode_at(std::uint32_t at) const {
        return at < count_ ? words_[at] : std::uint16_t{op_noop};
    }

    // Whether the variable gets another array here: its address, a value, a copy of that, the assignment.
    bool is_replaced(std::uint32_t at) const {
        if (words_[at] != op_push_local_var_lv || !is_named(at)) return false;
        const std::uint32_t value = behind(at), copy = behind(value);
        return opcode_details[opcode_at(value)].family == opcode_family::push && !is_named(value) &&
               opcode_at(copy) == op_copy_array_instance && opcode_at(behind(copy)) == op_assign_array;
    }
    bool is_named(std::uint32_t at) const {
        return opcode_details[words_[at]].operands[0] == 'v' && words_[at + 1] == variable_;
    }
    // Visits what may run next. False at a use of the variable; SQL statements name variables in their
    // records.
    bool goes_on(std::uint32_t at) {
        const std::uint16_t opcode = words_[at];
        if (is_named(at) || opcode_details[opcode].family == opcode_family::sql) return false;
        visit_targets(at);
        if (opcode == op_return_sub)
            for_each(op_gosub, [this](std::uint32_t call) { visit(behind(call)); });
        else if (opcode != op_return && opcode != op_jump && opcode != op_gosub)
            visit(behind(at));
        return true;
    }

    const std::uint16_t* words_;
    std::uint32_t count_;
    std::uint16_t variable_;
    std::vector<bool> seen_;
    std::vector<std::uint32_t> waiting_;
};

}  // namespace

bool is_last_use(const ob_pcode_blk& code, std::uint32_t from, std::uint16_t variable) {
    return !use_search(code, variable).finds_use(from);
}

bool returns_at_once(const ob_pcode_blk& code, std::uint32_t from) {
    const std::uint32_t count = code.code_bytes / 2;
    while (from < count && (opcode_details[code.code[from]].family == opcode_family::push ||
                            code.code[from] == op_store_return_val))
        from += 1 + opcode_table[code.code[from]].words;
    return from < count && code.code[from] == op_return;
}

}  // namespace engine

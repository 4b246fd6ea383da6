#include "codewriter.h"

namespace quillon {

void code_writer::finish(std::size_t first) {
    depth_ += static_cast<std::uint32_t>(ob_get_pcode_stack_effect(session_, code_.data() + first));
    deepest_ = std::max(deepest_, depth_);
}

void code_writer::emit(opcode number, std::initializer_list<std::uint16_t> words) {
    std::size_t first = code_.size();
    code_.push_back(number);
    code_.insert(code_.end(), words);
    finish(first);
}

void code_writer::emit_wide(opcode number, std::uint32_t wide, std::initializer_list<std::uint16_t> words) {
    std::size_t first = code_.size();
    code_.push_back(number);
    code_.push_back(static_cast<std::uint16_t>(wide));
    code_.push_back(static_cast<std::uint16_t>(wide >> 16));
    code_.insert(code_.end(), words);
    finish(first);
}

void code_writer::add_jump(label& to) {
    auto at = static_cast<std::uint16_t>(code_.size());
    if (to.place != label::none)
        code_.push_back(to.place);
    else
        code_.push_back(std::exchange(to.jumps, at));
}

void code_writer::jump(opcode number, label& to) {
    std::size_t first = code_.size();
    code_.push_back(number);
    add_jump(to);
    finish(first);
}

void code_writer::begin_try(label& handlers, label& finally) {
    std::size_t first = code_.size();
    code_.push_back(op_push_try);
    add_jump(handlers);
    add_jump(finally);
    finish(first);
}

void code_writer::place(label& here) {
    here.place = static_cast<std::uint16_t>(code_.size() * 2);
    if (is_too_long()) return;
    for (std::uint16_t at = here.jumps; at != label::none;) at = std::exchange(code_[at], here.place);
}

void code_writer::begin_line(std::uint32_t line) {
    auto offset = static_cast<std::uint16_t>(code_.size() * 2);
    auto number = static_cast<std::uint16_t>(std::min(line, 0xFFFEu));
    if (!lines_.empty() && lines_.back().offset == offset)
        lines_.back().line = number;
    else if (lines_.empty() || lines_.back().line != number)
        lines_.push_back({number, offset});
}

bool code_writer::store(shr_subpool subpool, ob_pcode_blk* block) const {
    auto keep = [&](const auto& items) {
        using item = typename std::remove_reference_t<decltype(items)>::value_type;
        auto bytes = static_cast<std::uint32_t>((items.size() + 1) * sizeof(item));
        void* kept = ob_realloc_in_subpool(session_, nullptr, bytes, subpool);
        if (kept) std::copy(items.begin(), items.end(), static_cast<item*>(kept));
        return static_cast<item*>(kept);
    };
    block->code = keep(code_);
    block->table = keep(lines_);
    if (!block->code || !block->table) return false;
    block->code_bytes = static_cast<std::uint32_t>(code_.size() * 2);
    block->table_count = static_cast<std::uint32_t>(lines_.size());
    block->stack_depth = static_cast<std::uint16_t>(deepest_);
    return true;
}

}  // namespace quillon

// When operands are stored in memory (writer.h).
#include <algorithm>
#include <functional>

#include "writer.h"

namespace engine::machine {

void writer::write(const late_store& each) {
    const memory place{at_frame, each.place};
    if (each.from == no_register) return assembler::store_number(place, static_cast<std::int32_t>(each.type));
    if (each.from != at_frame)
        return assembler::emit(is_real(each.from) ? store_real : wide(store), each.from, place);
    // This changes at_frame for a moment, since there may be no free register.
    const std::int32_t cell = cell_of(each.place);
    assembler::emit(load_address, at_frame, memory{at_frame, cell});
    assembler::emit(wide(store), at_frame, memory{at_frame, each.place - cell});
    assembler::emit(load_address, at_frame, memory{at_frame, -cell});
}

void writer::complete_if(const std::function<bool(const late_store&)>& condition) {
    const auto rest = std::stable_partition(late_.begin(), late_.end(), std::not_fn(condition));
    std::for_each(rest, late_.end(), [this](const late_store& each) { write(each); });
    late_.erase(rest, late_.end());
}

void writer::complete_all() {
    complete_if([](const late_store&) { return true; });
}
void writer::complete(const memory& used, std::int32_t width) {
    if (used.base != at_frame || late_.empty()) return;
    if (!width || used.index != no_register) return complete_all();
    complete_if([&](const late_store& each) { return each.overlaps(used.distance, used.distance + width); });
}

bool writer::put_late(const late_store& put) {
    // What is overwritten need not be stored.
    const auto is_covered = [&](const late_store& each) {
        return each.place >= put.place && each.end() <= put.end();
    };
    std::erase_if(late_, is_covered);
    complete_if([&](const late_store& each) { return each.overlaps(put.place, put.end()); });
    if (put.place < std::int32_t{sizeof(frame)} || std::ranges::count(*held_, put.place)) return false;
    // If the register also has another number, it may change, so the store can't wait.
    if (put.is_number() &&
        ((*held_)[put.from] != nothing || (has_[put.from] != nothing && has_[put.from] != put.place)))
        return false;
    late_.push_back(put);
    return true;
}

// Returns how many operands lie in their slots at the target of a jump. The note there may list others on
// top, which are pushed after the jump and lie elsewhere.
std::uint16_t writer::operands_at(const rt_instruction* target) const {
    const operand_note* top = &notes_[target->note];
    while (top->count && top->is != operand_note::whole) top = &notes_[top->below];
    return top->count;
}
writer::late_stores writer::needed_at(const rt_instruction* target) const {
    const auto end = static_cast<std::int32_t>(sizeof(frame) + operands_at(target) * sizeof(expr_stack_slot));
    late_stores needed = late_;
    std::erase_if(needed, [&](const late_store& each) { return each.place >= end; });
    return needed;
}

// Called when a statement begins, and all operands have been used.
void writer::drop_operands() {
    constexpr std::int32_t first = sizeof(frame);
    late_.clear();
    std::erase_if(known_.types, [](const auto& each) { return each.first >= first; });
    std::erase_if(known_.own_cells, [](std::int32_t place) { return place >= first; });
    std::erase_if(known_.facts,
                  [](const known_fact& each) { return !(each.what.place & 1) && each.what.place >= first; });
    for (std::size_t each = 0; each < no_register; ++each)
        if (!finding_in(each) && has_[each] >= first && (*held_)[each] == nothing) has_[each] = nothing;
}

// Called before a register gets another number. A way out that relies on the old one can't be used later.
void writer::empty(reg emptied) {
    complete_if([&](const late_store& each) { return each.from == emptied; });
    if (slow_way_uses_ >> emptied & 1) slow_way_.reset();
}

}  // namespace engine::machine

/*
 * Tracks which register has the number of which frame place, and what is known about variables, so
 * that emitters can skip loads, stores and tests. fetch() searches has_ and loads only on a miss,
 * into a register that take() picks; put_number() stores or notes the store for later, then
 * forgets what depended on the old number. Knowledge carries the count of ways in at the time it
 * was learned. When code relies on it, need() adds a test to the ways in opened since then.
 */
#include "writer.h"

#include "../translation/calls/variablesteps.h"
#include "shr/smalldecimal.h"

namespace engine::machine {

namespace {

// Any register can stand for its kind. The general registers must have lower numbers than xmm0.
template <typename Function>
void for_all_like(reg kind, Function function) {
    for (std::uint8_t each = is_real(kind) ? xmm0 : rax; each < (is_real(kind) ? no_register : xmm0); ++each)
        function(static_cast<reg>(each));
}

}  // namespace

writer::writer(COB_THIS* session, const rt_instruction* first, std::span<const operand_note> notes,
               std::span<const register_contents* const> held, std::span<const std::uint8_t> jumps_to)
    : session_(session), first_(first), notes_(notes), held_at_(held), jumps_to_(jumps_to) {
    // Creates one label per instruction before any other label, because label_of() uses the index
    // of an instruction as its label.
    for (std::size_t i = 0; i < held.size(); ++i) new_label();
}

// ---- registers

reg writer::take(reg kind) {
    // What was found took longer than a load, so it stays for some time more.
    constexpr std::uint32_t found_stays = 16;
    reg taken = no_register;
    std::uint32_t least = 0;
    for_all_like(kind, [&](reg each) {
        if (!(free_for_all & ~locked_ & 1u << each) || (*held_)[each] != nothing) return;
        // The register unused for longest is replaced, with a bonus for findings: one last used at
        // 10 counts as 26, so a number last used at 20 goes first.
        const std::uint32_t use = last_use_[each] + (finding_in(each) ? found_stays : 0);
        if (taken != no_register && use >= least) return;
        taken = each;
        least = use;
    });
    if (taken == no_register) {
        // Writing goes on with a register that may still be needed, so callers must check
        // short_of_registers() before they use the code.
        if (!short_of_registers_) short_of_registers_ = ip_;
        taken = kind;
    }
    has_[taken] = nothing;
    empty(taken);
    return lock(taken);
}
void writer::claim(reg wanted) {
    const std::int32_t place = has_[wanted];
    empty(wanted);
    lock(wanted);
    if (place == nothing) return;
    // The number moves elsewhere instead of being lost. `wanted` is locked by now, so take() can't
    // return it, and the new register is unlocked again as the instruction didn't ask for it.
    const reg other = take(wanted);
    copy(other, wanted);
    has_[wanted] = nothing;
    has_[other] = place;
    locked_ &= ~(1u << other);
}

reg writer::fetch(std::int32_t place, reg kind) {
    reg found = no_register;
    for_all_like(kind, [&](reg each) {
        if (has_[each] == place) found = each;
    });
    if (found != no_register) return lock(found);
    found = take(kind);
    load_place(found, place);
    has_[found] = place;
    count_use(place, is_real(kind));
    return found;
}

reg writer::find(const finding& sought) {
    for (std::uint8_t each = 0; each < xmm0; ++each)
        if (const finding* known = finding_in(each); known && *known == sought)
            return lock(static_cast<reg>(each));
    return no_register;
}
void writer::remember(const finding& found, reg address) {
    // Index 0 becomes 1 and index 1 becomes 3. Places are even, and so is `nothing`, so neither is
    // mistaken for a finding.
    has_[address] = static_cast<std::int32_t>(findings_.size() << 1 | 1);
    findings_.push_back(found);
}

void writer::count_use(std::int32_t place, bool is_real) {
    auto known = std::ranges::find_if(
        uses_, [&](const use& each) { return each.place == place && each.is_real == is_real; });
    if (known == uses_.end()) known = uses_.insert(known, {place, is_real, 0});
    ++known->count;
}

reg writer::changed(std::int32_t place, reg from, reg kept) {
    reg to = no_register;
    // Prefers the register that holds this place, since put_number() then has nothing to copy. If
    // that register is `kept`, overwriting it would destroy the other operand, so a spare one is
    // taken.
    for_all_like(from, [&](reg each) {
        if ((*held_)[each] == place && each != kept) to = each;
    });
    if (to == no_register)
        to = take(from);
    else
        lock(to);
    copy(to, from);
    has_[to] = nothing;
    return to;
}

void writer::load_place(reg to, std::int32_t place) {
    emit(is_real(to) ? load_real : wide(load), to, memory{at_frame, place});
}

// Between the two kinds the bits move unconverted. Both such opcodes take the real register first,
// hence the swapped order for bits_of_real.
void writer::copy(reg to, reg from) {
    if (to == from) return;
    if (is_real(to) && is_real(from))
        emit(copy_real, to, from);
    else if (is_real(to))
        emit(real_of_bits, to, from);
    else if (is_real(from))
        emit(bits_of_real, from, to);
    else
        emit(wide(load), to, from);
}

// ---- numbers in the frame

void writer::put_number(std::int32_t place, reg from) {
    if (!put_late({place, from}))
        emit(is_real(from) ? store_real : wide(store), from, memory{at_frame, place});
    forget(place);
    // A held register must have the present number of its place throughout the loop, so it is
    // updated with each put.
    for (std::uint8_t each = 0; each < no_register; ++each)
        if ((*held_)[each] == place) {
            copy(static_cast<reg>(each), from);
            has_[each] = place;
        }
    // After a copy from one variable to another, the register goes on counting as the source's.
    if (has_[from] == nothing) has_[from] = place;
}

void writer::put_constant(std::int32_t place, std::uint64_t bits) {
    const reg to = spare();
    load_number(to, bits);
    put_number(place, to);
    release(to);
}

void writer::put_type(std::int32_t slot, std::uint16_t type, std::uint16_t flags) {
    if (lies_in_cell(type)) put_own_cell(slot);
    put_type(slot, std::uint32_t{type} << 16 | flags);
}
void writer::put_own_cell(std::int32_t slot) {
    if (known_.own_cells.contains(slot)) return;
    if (put_late({slot, at_frame})) {
        forget(slot);
    } else {
        const reg cell = spare();
        emit(load_address, cell, memory{at_frame, cell_of(slot)});
        put_number(slot, cell);
        release(cell);
    }
    // Comes last, because both branches above call forget(), which erases this entry.
    known_.own_cells.insert(slot);
}
void writer::put_type(std::int32_t slot, reg word) {
    emit(store, word, flags_at(slot));
    known_.types.erase(slot);
    forget_facts(slot);
}
void writer::put_type(std::int32_t slot, std::uint32_t word) {
    forget_facts(slot);
    known_type& type = known_.types[slot];
    // The store is skipped only if all bits are known and equal, and no way in was opened since.
    // After an entrance, memory may have another word.
    if (!~type.known && type.word == word && type.since == ways_in_.size()) return;
    if (!put_late({flags_at(slot).distance, no_register, word}))
        store_number(flags_at(slot), static_cast<std::int32_t>(word));
    type = {word, ~std::uint32_t{0}, ways_in_.size()};
}
void writer::copy_type(std::int32_t to, std::int32_t from) {
    if (const known_type& type = known_.types[from]; !~type.known && type.since == ways_in_.size())
        return put_type(to, type.word);
    const reg word = spare();
    emit(load, word, flags_at(from));
    put_type(to, word);
    release(word);
}
void writer::clear_null(std::int32_t slot) {
    if (knows_no_null(slot)) return;
    emit_number(intersect, flags_at(slot), ~std::int32_t{value_flag::null});
    learn_no_null(slot);
}

// ---- what is known about variables

namespace {

void test_null(writer& code, std::int32_t slot, assembler::label otherwise) {
    code.emit_number(test, flags_at(slot), value_flag::null);
    code.jump(is_unequal, otherwise);
}
void test_address(writer& code, std::int32_t place, assembler::label otherwise) {
    code.emit_number(wide(compare), memory{at_frame, place}, 0);
    code.jump(is_equal, otherwise);
}

}  // namespace

void writer::need(const fact& used, std::size_t since) {
    const auto leads_here = [this](std::size_t way) {
        return std::ranges::none_of(
            ways_past_, [way](const auto& past) { return way >= past.first && way < past.second; });
    };
    // A fact learned with 2 ways in, and used when there are 4, is tested at ways 2 and 3. The
    // first two enter before the code that established it.
    for (; since < ways_in_.size(); ++since) {
        if (!leads_here(since)) continue;
        std::vector<fact>& needed = ways_in_[since].needed;
        if (std::ranges::find(needed, used) == needed.end()) needed.push_back(used);
    }
}

bool writer::knows(const fact& sought, const fact& needed) {
    const auto found = std::ranges::find(known_.facts, sought, &known_fact::what);
    if (found != known_.facts.end()) need(needed, found->since);
    return found != known_.facts.end();
}
void writer::learn(const fact& found) { known_.facts.push_back({found, ways_in_.size()}); }

bool writer::knows_no_null(std::int32_t slot) {
    const known_type& type = known_.types[slot];
    const bool is_known = type.known & ~type.word & value_flag::null;
    if (is_known) need({test_null, slot}, type.since);
    return is_known;
}
void writer::learn_no_null(std::int32_t slot) {
    known_type& type = known_.types[slot];
    // One count serves all bits of the word, so an older one is kept. This may add tests at
    // earlier ways in, but leaves none out.
    if (!type.known) type.since = ways_in_.size();
    type.word &= ~std::uint32_t{value_flag::null};
    type.known |= value_flag::null;
}

void writer::forget_facts(std::int32_t place) {
    std::erase_if(known_.facts, [place](const known_fact& each) { return each.what.place == place; });
}
void writer::forget_facts() { known_ = {}; }

// Forgets the number at a place that gets another one, and what was found out with its help.
void writer::forget(std::int32_t place) {
    // A finding goes as well if either of its numbers was at this place, since its address was
    // computed from them. Known types stay, as only the number changes.
    for (std::size_t each = 0; each < no_register; ++each) {
        const finding* found = finding_in(each);
        if (has_[each] == place || (found && (found->from == place || found->by == place)))
            has_[each] = nothing;
    }
    known_.own_cells.erase(place);
    forget_facts(place);
}

void writer::forget_all() {
    // Late operands must reach memory before the held registers are loaded from it again.
    complete_all();
    forget_facts();
    for (std::uint8_t each = 0; each < no_register; ++each) {
        has_[each] = (*held_)[each];
        if (has_[each] != nothing) load_place(static_cast<reg>(each), has_[each]);
    }
}

void writer::slow_if_null(std::int32_t slot) {
    if (knows_no_null(slot)) return;
    test_null(*this, slot, slow_way());
    learn_no_null(slot);
}
void writer::slow_if_nothing(reg address) {
    // For a finding, the place is its odd number. A register without either is tested each time,
    // as there is nothing to file the fact under.
    const fact leads_somewhere{test_address, has_[address]};
    if (leads_somewhere.place != nothing && knows(leads_somewhere)) return;
    emit(wide(test), address, address);
    slow(is_equal);
    if (leads_somewhere.place != nothing) learn(leads_somewhere);
}

}  // namespace engine::machine

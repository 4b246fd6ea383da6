#include "writer.h"

#include "../translation/steps.h"
#include "../translation/variablesteps.h"

namespace engine::machine {

namespace {

// Those that every instruction may use.
constexpr std::uint32_t free_for_all = [] {
    std::uint32_t all = 0xFFFFu << xmm0;
    for (reg each : {rax, rcx, rsi, rdi, r8, r9, r10, r11}) all |= 1u << each;
    return all;
}();
// Others belong to the callers of steps. Who holds a number there keeps what was in them below the stack's
// top, where nobody writes as long as nothing is called.
constexpr bool is_callers(std::size_t each) { return !(free_for_all >> each & 1); }
memory kept_at(std::uint8_t each) { return {rsp, -8 * (each + 1)}; }

template <typename Function>
void for_all_like(reg kind, Function function) {
    for (std::uint8_t each = is_real(kind) ? xmm0 : rax; each < (is_real(kind) ? no_register : xmm0); ++each)
        function(static_cast<reg>(each));
}

}  // namespace

writer::writer(COB_THIS* session, const rt_instruction* first, std::span<const operand_note> notes,
               std::span<const register_contents* const> held, const frame* seen)
    : session_(session), first_(first), notes_(notes), held_at_(held), seen_(seen) {
    for (std::size_t i = 0; i < held.size(); ++i) new_label();
}

// ---- registers

reg writer::take(reg kind) {
    reg taken = no_register;
    for_all_like(kind, [&](reg each) {
        const bool is_free = free_for_all & ~locked_ & 1u << each && (*held_)[each] == nothing;
        if (is_free && (taken == no_register || last_use_[each] < last_use_[taken])) taken = each;
    });
    if (taken == no_register) {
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

unsigned writer::likely_places(std::int32_t slot) const {
    constexpr unsigned usual = 2;
    const auto known = places_.find(slot);
    if (known != places_.end() && known->second <= shr::small_decimal::max_scale) return known->second;
    shr::small_decimal::parts number;
    const auto* last = reinterpret_cast<const std::byte*>(seen_) + cell_of(slot);
    return take_apart(*reinterpret_cast<const shr_dec*>(last), number) ? number.scale : usual;
}

void writer::put_number(std::int32_t place, reg from) {
    if (!put_late({place, from}))
        emit(is_real(from) ? store_real : wide(store), from, memory{at_frame, place});
    forget(place);
    for (std::uint8_t each = 0; each < no_register; ++each)
        if ((*held_)[each] == place) {
            copy(static_cast<reg>(each), from);
            has_[each] = place;
        }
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
    if (own_cells_.contains(slot)) return;
    if (put_late({slot, at_frame})) {
        forget(slot);
    } else {
        const reg cell = spare();
        emit(load_address, cell, memory{at_frame, cell_of(slot)});
        put_number(slot, cell);
        release(cell);
    }
    own_cells_.insert(slot);
}
void writer::put_type(std::int32_t slot, reg word) {
    emit(store, word, flags_at(slot));
    types_.erase(slot);
    forget_facts(slot);
}
void writer::put_type(std::int32_t slot, std::uint32_t word) {
    forget_facts(slot);
    known_type& type = types_[slot];
    if (!~type.known && type.word == word && type.since == ways_in_.size()) return;
    if (!put_late({flags_at(slot).distance, no_register, word}))
        store_number(flags_at(slot), static_cast<std::int32_t>(word));
    type = {word, ~std::uint32_t{0}, ways_in_.size()};
}
void writer::copy_type(std::int32_t to, std::int32_t from) {
    if (const known_type& type = types_[from]; !~type.known && type.since == ways_in_.size())
        return put_type(to, std::uint32_t{type.word});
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

// ---- what is known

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
    for (; since < ways_in_.size(); ++since) {
        std::vector<fact>& needed = ways_in_[since].needed;
        if (std::ranges::find(needed, used) == needed.end()) needed.push_back(used);
    }
}

bool writer::knows(const fact& sought, const fact& needed) {
    const auto found = std::ranges::find(facts_, sought, &known_fact::what);
    if (found != facts_.end()) need(needed, found->since);
    return found != facts_.end();
}
void writer::learn(const fact& found) { facts_.push_back({found, ways_in_.size()}); }

bool writer::knows_no_null(std::int32_t slot) {
    const known_type& type = types_[slot];
    const bool is_known = type.known & ~type.word & value_flag::null;
    if (is_known) need({test_null, slot}, type.since);
    return is_known;
}
void writer::learn_no_null(std::int32_t slot) {
    known_type& type = types_[slot];
    if (!type.known) type.since = ways_in_.size();
    type.word &= ~std::uint32_t{value_flag::null};
    type.known |= value_flag::null;
}

void writer::forget_facts(std::int32_t place) {
    std::erase_if(facts_, [place](const known_fact& each) { return each.what.place == place; });
}
void writer::forget_facts() {
    types_.clear();
    own_cells_.clear();
    facts_.clear();
}

// It gets something else.
void writer::forget(std::int32_t place) {
    for (std::size_t each = 0; each < no_register; ++each) {
        const finding* found = finding_in(each);
        if (has_[each] == place || (found && (found->from == place || found->by == place)))
            has_[each] = nothing;
    }
    own_cells_.erase(place);
    forget_facts(place);
}

void writer::forget_all() {
    complete_all();
    forget_facts();
    for (std::uint8_t each = 0; each < no_register; ++each) {
        has_[each] = (*held_)[each];
        if (has_[each] != nothing) load_place(static_cast<reg>(each), has_[each]);
    }
}

// ---- where control goes

assembler::label writer::aside(std::function<void()> write) {
    asides_.emplace_back(new_label(), std::move(write));
    return asides_.back().first;
}

assembler::label writer::slow_way() {
    if (slow_way_) return *slow_way_;
    slow_way_uses_ = 0;
    for (const late_store& each : late_)
        if (each.is_number()) slow_way_uses_ |= 1u << each.from;
    slow_way_ = aside([this, ip = ip_, its_step = step_, held = held_, late = late_] {
        write(late);
        change_held(held, nothing_held, {});
        load_number(rsi, reinterpret_cast<std::uint64_t>(ip));
        load_number(rdi, reinterpret_cast<std::uint64_t>(session_));
        load_number(rax, reinterpret_cast<std::uint64_t>(its_step));
        jump(rax);
    });
    return *slow_way_;
}

void writer::run_anew(condition when) {
    assembler::jump(when, aside([this, ip = ip_, held = held_, late = late_] {
                        write(late);
                        leave(ip, held);
                    }));
}

void writer::slow_if_null(std::int32_t slot) {
    if (knows_no_null(slot)) return;
    test_null(*this, slot, slow_way());
    learn_no_null(slot);
}
void writer::slow_if_nothing(reg address) {
    const fact leads_somewhere{test_address, has_[address]};
    if (leads_somewhere.place != nothing && knows(leads_somewhere)) return;
    emit(wide(test), address, address);
    slow(is_equal);
    if (leads_somewhere.place != nothing) learn(leads_somewhere);
}

void writer::change_held(const register_contents* from, const register_contents& to,
                         const register_contents& present) {
    for (std::uint8_t each = 0; each < no_register; ++each) {
        const bool was_held = (*from)[each] != nothing, is_held = to[each] != nothing;
        const reg changed = static_cast<reg>(each);
        if (is_callers(each) && was_held != is_held)
            emit(wide(is_held ? store : load), changed, kept_at(each));
        if (is_held && present[each] != to[each]) load_place(changed, to[each]);
    }
}

void writer::go(condition when, const rt_instruction* to) {
    const auto leads = [this, to, held = held_, present = has_, late = needed_at(to)] {
        write(late);
        if (!is_inside(to)) return leave(to, held);
        change_held(held, held_at(to), present);
        assembler::jump(always, label_of(to));
    };
    if (when == always) {
        late_.clear();
        is_reached_ = false;
        return leads();
    }
    const bool is_direct =
        is_inside(to) && held_ == &held_at(to) && has_.has_all(*held_) && needed_at(to).empty();
    assembler::jump(when, is_direct ? label_of(to) : aside(leads));
}

void writer::begin(const rt_instruction* ip, step* its_step, bool is_target, bool is_entrance) {
    const register_contents& held = held_at(ip);
    const bool changes = is_target || held_ != &held;
    if (is_target) late_ = needed_at(ip);
    if (!ip->note && ip->pc != ip[-1].pc) drop_operands();
    // Steps may have left other flags than the code before.
    complete_if([&](const late_store& each) { return changes || (is_entrance && !each.is_number()); });
    if (is_reached_ && changes) change_held(held_, held, has_);
    if (is_target || !is_reached_) {
        forget_facts();
        has_ = held;
    } else if (changes) {
        for (std::size_t i = 0; i < has_.size(); ++i)
            if (is_callers(i)) has_[i] = nothing;
    }
    place(label_of(ip));
    held_ = &held;
    is_reached_ = true;
    locked_ = 0;
    slow_way_.reset();
    ip_ = ip;
    next_ = ip + 1;
    step_ = its_step;
    if (is_entrance) let_in();
}

// Findings are lost there, and who else leads to a slot's own cell.
void writer::let_in() {
    own_cells_.clear();
    for (std::size_t each = 0; each < has_.size(); ++each) {
        if (!finding_in(each)) continue;
        forget_facts(has_[each]);
        has_[each] = nothing;
    }
    ways_in_.push_back({ip_, step_, has_, held_});
}

assembler::label writer::write_way_in(const way_in& each) {
    const label here = new_label(), otherwise = new_label();
    if (each.needed.empty() && nothing_held.has_all(each.has)) return label_of(each.instruction);
    place(here);
    for (const fact& needed : each.needed) needed.test(*this, needed.place, otherwise);
    change_held(&nothing_held, *each.held, *each.held);
    for (std::uint8_t i = 0; i < no_register; ++i)
        if (each.has[i] != nothing) load_place(static_cast<reg>(i), each.has[i]);
    jump(always, label_of(each.instruction));
    if (each.needed.empty()) return here;
    place(otherwise);
    load_number(rax, reinterpret_cast<std::uint64_t>(each.its_step));
    jump(rax);
    return here;
}

std::vector<writer::entrance> writer::write_entrances() {
    std::vector<entrance> all;
    for (const way_in& each : ways_in_) all.push_back({each.instruction, write_way_in(each)});
    return all;
}

void writer::leave(const rt_instruction* to, const register_contents* held) {
    change_held(held, nothing_held, {});
    const auto address = reinterpret_cast<std::uint64_t>(to);
    if (steps_return) {
        load_number(rax, address);
        return end();
    }
    load_number(rsi, address);
    load_number(rdi, reinterpret_cast<std::uint64_t>(session_));
    jump(memory{rsi, offsetof(rt_instruction, run)});
}

void writer::leave(reg instruction, reg frame) {
    late_.clear();  // whoever calls has completed the arguments, and whoever returns has no operands
    change_held(held_, nothing_held, {});
    emit(wide(load), at_frame, frame);
    is_reached_ = false;
    if (steps_return) {
        emit(wide(load), rax, instruction);
        return end();
    }
    emit(wide(load), rsi, instruction);
    load_number(rdi, reinterpret_cast<std::uint64_t>(session_));
    jump(memory{rsi, offsetof(rt_instruction, run)});
}

void writer::write_asides() {
    for (std::size_t i = 0; i < asides_.size(); ++i) {
        place(asides_[i].first);
        auto write = std::move(asides_[i].second);
        write();
    }
}

}  // namespace engine::machine

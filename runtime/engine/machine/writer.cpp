#include "writer.h"

#include "../translation/steps.h"
#include "../translation/variablesteps.h"

namespace engine::machine {

namespace {

constexpr reg numbers[] = {rax, rcx, rsi, rdi, r8, r9, r10, r11};
constexpr reg reals[] = {xmm0, xmm1, xmm2,  xmm3,  xmm4,  xmm5,  xmm6,  xmm7,
                         xmm8, xmm9, xmm10, xmm11, xmm12, xmm13, xmm14, xmm15};

std::span<const reg> all_like(reg kind) {
    return is_real(kind) ? std::span<const reg>(reals) : std::span<const reg>(numbers);
}

}  // namespace

writer::writer(COB_THIS* session, const rt_instruction* first, std::span<const register_contents* const> held)
    : session_(session), first_(first), held_at_(held) {
    for (std::size_t i = 0; i < held.size(); ++i) new_label();
}

// ---- registers

reg writer::take(reg kind) {
    reg taken = no_register;
    for (reg each : all_like(kind)) {
        const bool is_needed = locked_ >> each & 1 || (*held_)[each] != register_contents::nothing;
        if (!is_needed && (taken == no_register || last_use_[each] < last_use_[taken])) taken = each;
    }
    if (taken == no_register) {
        is_sound_ = false;
        taken = kind;
    }
    has_[taken] = register_contents::nothing;
    return lock(taken);
}

void writer::claim(reg wanted) {
    const std::int32_t place = has_[wanted];
    lock(wanted);
    if (place == register_contents::nothing) return;
    const reg other = take(wanted);
    copy(other, wanted);
    has_[wanted] = register_contents::nothing;
    has_[other] = place;
    locked_ &= ~(1u << other);
}

reg writer::fetch(std::int32_t place, reg kind) {
    for (reg each : all_like(kind))
        if (has_[each] == place) return lock(each);
    const reg to = take(kind);
    load_place(to, place);
    has_[to] = place;
    const bool real = is_real(kind);
    auto known = std::ranges::find_if(
        uses_, [&](const use& each) { return each.place == place && each.is_real == real; });
    if (known == uses_.end()) known = uses_.insert(known, {place, real, 0});
    ++known->count;
    return to;
}

reg writer::changed(std::int32_t place, reg from, reg kept) {
    for (reg each : all_like(from))
        if ((*held_)[each] == place && each != kept) {
            copy(each, from);
            has_[each] = register_contents::nothing;
            return lock(each);
        }
    const reg to = take(from);
    copy(to, from);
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

void writer::put_number(std::int32_t place, reg from) {
    emit(is_real(from) ? store_real : wide(store), from, memory{at_frame, place});
    for (std::uint8_t each = 0; each < no_register; ++each) {
        const bool stays = (*held_)[each] == place;
        if (stays) copy(static_cast<reg>(each), from);
        if (stays || has_[each] == place) has_[each] = stays ? place : register_contents::nothing;
    }
    if (has_[from] == register_contents::nothing) has_[from] = place;
}

void writer::put_constant(std::int32_t place, std::uint64_t bits) {
    const reg to = spare();
    load_number(to, bits);
    put_number(place, to);
}

void writer::put_type(std::int32_t slot, std::uint16_t type, std::uint16_t flags) {
    if (lies_in_cell(type)) {
        const reg cell = spare();
        emit(load_address, cell, memory{at_frame, cell_of(slot)});
        put_number(slot, cell);
    }
    store_number(flags_at(slot), type << 16 | flags);
}

void writer::forget(std::int32_t place) {
    for (std::int32_t& each : has_)
        if (each == place) each = register_contents::nothing;
}

// ---- where control goes

assembler::label writer::aside(std::function<void()> write) {
    asides_.emplace_back(new_label(), std::move(write));
    return asides_.back().first;
}

void writer::slow(condition when) {
    if (!slow_way_)
        slow_way_ = aside([this, ip = ip_, its_step = step_] {
            load_number(rsi, reinterpret_cast<std::uint64_t>(ip));
            load_number(rdi, reinterpret_cast<std::uint64_t>(session_));
            load_number(rax, reinterpret_cast<std::uint64_t>(its_step));
            jump(rax);
        });
    jump(when, *slow_way_);
}

void writer::slow_if_null(std::int32_t slot) {
    emit_number(test, flags_at(slot), value_flag::null);
    slow(is_unequal);
}

void writer::load_held(const register_contents& held, const register_contents& present) {
    for (std::uint8_t each = 0; each < no_register; ++each)
        if (held[each] != register_contents::nothing && present[each] != held[each])
            load_place(static_cast<reg>(each), held[each]);
}

void writer::go(condition when, const rt_instruction* to) {
    const bool is_inside = to >= first_ && to < first_ + held_at_.size();
    if (when == always) is_reached_ = false;
    const auto write = [this, to, is_inside, present = has_] {
        if (!is_inside) return leave(to);
        load_held(held_at(to), present);
        jump(always, label_of(to));
    };
    if (when == always) return write();
    const bool is_direct = is_inside && has_.has_all(held_at(to));
    jump(when, is_direct ? label_of(to) : aside(write));
}

void writer::begin(const rt_instruction* ip, step* its_step, bool is_target) {
    const register_contents& held = held_at(ip);
    if (is_target) {
        if (is_reached_) load_held(held, has_);
        place(label_of(ip));
        has_ = held;
    }
    held_ = &held;
    is_reached_ = true;
    locked_ = 0;
    slow_way_.reset();
    ip_ = ip;
    next_ = ip + 1;
    step_ = its_step;
}

assembler::label writer::enter(const rt_instruction* target) {
    if (register_contents().has_all(held_at(target))) return label_of(target);
    return aside([this, target] {
        load_held(held_at(target), {});
        jump(always, label_of(target));
    });
}

void writer::leave(const rt_instruction* to) {
    is_reached_ = false;
    const auto address = reinterpret_cast<std::uint64_t>(to);
    if (steps_return) {
        load_number(rax, address);
        return end();
    }
    load_number(rsi, address);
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

// How control enters machine code, goes from one instruction to another, and leaves it (writer.h).
#include "../translation/steps/steps.h"
#include "writer.h"

namespace engine::machine {

namespace {

// Whether the register belongs to the callers of steps. Code that holds a number in it saves its old content
// below the top of the stack, which is safe as long as nothing is called.
constexpr bool is_callers(std::size_t each) { return !(free_for_all >> each & 1); }
// Gives each register number a place of its own without moving rsp: number 0 is kept at rsp - 8,
// number 3 at rsp - 32.
memory kept_at(std::uint8_t each) { return {rsp, -8 * (each + 1)}; }

}  // namespace

// The code is written later by write_asides(), when ip_, held_ and late_ belong to other
// instructions. So `write` must carry copies of what it needs of them.
assembler::label writer::aside(std::function<void()> write) {
    asides_.emplace_back(new_label(), std::move(write));
    return asides_.back().first;
}

assembler::label writer::slow_way() {
    // All slow jumps of an instruction share one way, with the late stores as they were at the
    // first request, until begin() resets it. jump() doesn't complete operands for this label,
    // since the aside stores them itself.
    if (slow_way_) return *slow_way_;
    slow_way_uses_ = 0;
    for (const late_store& each : late_)
        if (each.is_number()) slow_way_uses_ |= 1u << each.from;
    // Late numbers are written first, while their registers still have them. They may be in rsi,
    // rdi or rax, which are overwritten last.
    slow_way_ = aside([this, ip = ip_, its_step = step_, held = held_, late = late_] {
        write(late);
        change_held(held, nothing_held, {});
        load_pointer(rsi, ip);
        load_pointer(rdi, session_);
        load_pointer(rax, its_step);
        jump(rax);
    });
    return *slow_way_;
}

void writer::detour(condition when, std::function<void(label slow)> write) {
    const label slow = slow_way(), behind = new_label();
    // Uses the assembler's jump, because the writer's own would store all late operands first.
    // They stay late on both paths, which meet again at `behind`.
    assembler::jump(when, aside([this, slow, behind, write = std::move(write)] {
                        write(slow);
                        assembler::jump(always, behind);
                    }));
    place(behind);
}

void writer::run_anew(condition when) {
    assembler::jump(when, aside([this, ip = ip_, held = held_, late = late_] {
                        write(late);
                        leave(ip, held);
                    }));
}

void writer::change_held(const register_contents* from, const register_contents& to,
                         const register_contents& present) {
    for (std::uint8_t each = 0; each < no_register; ++each) {
        const bool was_held = (*from)[each] != nothing, is_held = to[each] != nothing;
        const reg changed = static_cast<reg>(each);
        // A caller's register is saved before a held number is loaded into it, and restored when
        // it is held no longer. If it goes from one held number to another, the saved content
        // stays where it is.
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
    // A direct jump needs a way with nothing to do: no late stores, no loads and the very same
    // held numbers. These are compared by address, so an equal set elsewhere still gets an aside.
    const bool is_direct =
        is_inside(to) && held_ == &held_at(to) && has_.has_all(*held_) && needed_at(to).empty();
    assembler::jump(when, is_direct ? label_of(to) : aside(leads));
    note_jump(to);
}

void writer::note_jump(const rt_instruction* to) {
    if (!is_inside(to) || to <= ip_ || jumps_to_[to - first_] != 1 || operands_at(to)) return;
    // One instruction may call go() several times for the same target, knowing different things
    // each time. The count then exceeds 1, and goes_on_from_jump() refuses the noted state.
    const auto [noted, is_first] =
        jumps_.try_emplace(to, jump_state{has_, held_, known_, ways_in_.size(), 1});
    if (!is_first) ++noted->second.count;
}

// Takes over what was known at a jump, if this is the only way to the instruction.
bool writer::goes_on_from_jump(const rt_instruction* ip) {
    const auto found = jumps_.find(ip);
    if (is_reached_ || found == jumps_.end() || found->second.count != 1) return false;
    jump_state& jump = found->second;
    const register_contents& held = held_at(ip);
    has_ = jump.has;
    // The code of the jump has loaded the held numbers and, if the held set differs, restored
    // callers' registers. So these follow `held`, while the other registers keep what they had at
    // the jump.
    for (std::size_t i = 0; i < has_.size(); ++i)
        if (held[i] != nothing || (is_callers(i) && jump.held != &held)) has_[i] = held[i];
    known_ = std::move(jump.known);
    // Ways in that were opened since the jump lie on other paths. With 3 of them at the jump and 5
    // now, need() skips numbers 3 and 4.
    ways_past_.emplace_back(jump.ways_in, ways_in_.size());
    held_ = &held;
    drop_operands();
    return true;
}

void writer::begin(const rt_instruction* ip, step* its_step, bool follows_step, bool has_emitter) {
    const register_contents& held = held_at(ip);
    const bool goes_on = !follows_step && goes_on_from_jump(ip),
               is_target = jumps_to_[ip - first_] && !goes_on,
               is_entrance = has_emitter && (follows_step || is_target),
               changes = is_target || held_ != &held;
    if (is_target) late_ = needed_at(ip);
    if (!ip->note && ip->pc != ip[-1].pc) drop_operands();
    // Steps may have left other flags than the code before.
    complete_if([&](const late_store& each) { return changes || (is_entrance && !each.is_number()); });
    // Only control that falls through from above runs this, as the label is placed later. Jumps
    // change the held numbers on their own way, in go().
    if (is_reached_ && changes) change_held(held_, held, has_);
    if (is_target || (!is_reached_ && !goes_on)) {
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

// Lets control enter here. Findings are forgotten, and which value fields lead to their slot's own cell.
void writer::let_in() {
    known_.own_cells.clear();
    for (std::size_t each = 0; each < has_.size(); ++each) {
        if (!finding_in(each)) continue;
        // A fact about a finding is filed under the finding's odd number, which is no place in the
        // frame. So it could not be tested again at an entrance.
        forget_facts(has_[each]);
        has_[each] = nothing;
    }
    ways_in_.push_back({ip_, step_, has_, held_});
}

assembler::label writer::write_way_in(const way_in& each) {
    const label here = new_label(), otherwise = new_label();
    if (each.needed.empty() && nothing_held.has_all(each.has)) return label_of(each.instruction);
    place(here);
    // The tests come before registers are saved and loaded: they may use rax and rcx, and a failed
    // one leaves with the callers' registers untouched.
    for (const fact& needed : each.needed) needed.test(*this, needed.place, otherwise);
    // With the held numbers passed as present, this saves callers' registers but loads nothing.
    // The loop below loads.
    change_held(&nothing_held, *each.held, *each.held);
    for (std::uint8_t i = 0; i < no_register; ++i)
        if (each.has[i] != nothing) load_place(static_cast<reg>(i), each.has[i]);
    jump(always, label_of(each.instruction));
    if (each.needed.empty()) return here;
    place(otherwise);
    // Unlike slow_way(), this sets neither rsi nor rdi, so the tests must leave both as they came
    // in.
    load_pointer(rax, each.its_step);
    jump(rax);
    return here;
}

// Must be called after the last instruction is written, since later code still adds to `needed`.
std::vector<writer::entrance> writer::write_entrances() {
    std::vector<entrance> all;
    for (const way_in& each : ways_in_) all.push_back({each.instruction, write_way_in(each)});
    return all;
}

void writer::leave(const rt_instruction* to, const register_contents* held) {
    change_held(held, nothing_held, {});
    if (steps_return) {
        load_pointer(rax, to);
        return end();
    }
    load_pointer(rsi, to);
    load_pointer(rdi, session_);
    jump(memory{rsi, offsetof(rt_instruction, run)});
}

void writer::leave(reg instruction, reg frame) {
    late_.clear();  // a call has completed its arguments, and a return leaves no operands
    change_held(held_, nothing_held, {});
    emit(wide(load), at_frame, frame);
    is_reached_ = false;
    if (steps_return) {
        emit(wide(load), rax, instruction);
        return end();
    }
    emit(wide(load), rsi, instruction);
    load_pointer(rdi, session_);
    jump(memory{rsi, offsetof(rt_instruction, run)});
}

void writer::write_asides() {
    // An aside may ask for further ones while it is written. The index reaches those too, and
    // moving the function out first keeps it intact if the vector has to grow.
    for (std::size_t i = 0; i < asides_.size(); ++i) {
        place(asides_[i].first);
        auto write = std::move(asides_[i].second);
        write();
    }
}

}  // namespace engine::machine

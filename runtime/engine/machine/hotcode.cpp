#include "hotcode.h"

#include <unordered_map>

#include "../translation/calls/frames.h"
#include "stretch.h"
#include "win/codememory.h"

namespace engine::machine {

class hot_loops {
  public:
    hot_loops(std::vector<rt_instruction>& instructions, std::vector<std::uint32_t> jumps,
              std::uint32_t rounds);

    // Counts a round, and returns the step of the instruction at the end of the loop.
    step* end_round(COB_THIS* session, const rt_instruction* ip);
    void write(COB_THIS* session, std::uint32_t first, std::uint32_t last);
    void write_all(COB_THIS* session) {
        is_written_ = true;
        write(session, 1, static_cast<std::uint32_t>(instructions_.size()) - 2);
    }

  private:
    struct counted_loop {
        std::uint32_t first, last;  // the last instruction jumps to the first, and counts the rounds
        std::uint32_t rounds;       // left until the loop is written
    };

    std::uint32_t target_of(std::uint32_t jump) const {
        return static_cast<std::uint32_t>(jump_target(&instructions_[jump]) - instructions_.data());
    }
    bool is_counting(std::uint32_t index) const;
    step* step_of(std::uint32_t index) const;
    void replace(std::uint32_t index, step* by);
    void restore(std::uint32_t index);
    // Returns the outermost loop around `inner` that has machine code, or `inner` itself.
    counted_loop written_around(counted_loop inner) const {
        for (const counted_loop& each : loops_)
            if (!each.rounds && each.first <= inner.first && each.last >= inner.last) inner = each;
        return inner;
    }
    stretch describe(std::uint32_t first, std::uint32_t last) const;

    std::vector<rt_instruction>& instructions_;
    std::vector<std::uint32_t> jumps_;
    std::vector<counted_loop> loops_;
    // The former step of an instruction, and the step that took its place. The instruction may have got a
    // third one since then.
    struct replaced_step {
        step *its, *by;
    };
    std::unordered_map<std::uint32_t, replaced_step> steps_;
    bool is_written_ = false;  // the whole routine, as far as its loops had been counted
    win::code_memory memory_;
};

namespace {

position count_round(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return translation_of(at)->loops->end_round(session, ip)(session, ip, at);
}

}  // namespace

hot_loops::hot_loops(std::vector<rt_instruction>& instructions, std::vector<std::uint32_t> jumps,
                     std::uint32_t rounds)
    : instructions_(instructions), jumps_(std::move(jumps)) {
    for (std::uint32_t jump : jumps_) {
        const std::uint32_t first = target_of(jump);
        if (first > jump) continue;
        loops_.push_back({first, jump, rounds});
        replace(jump, count_round);
    }
}

bool hot_loops::is_counting(std::uint32_t index) const { return instructions_[index].run == count_round; }

step* hot_loops::step_of(std::uint32_t index) const {
    step* runs = instructions_[index].run;
    auto found = steps_.find(index);
    return found != steps_.end() && found->second.by == runs ? found->second.its : runs;
}
void hot_loops::replace(std::uint32_t index, step* by) {
    steps_[index] = {instructions_[index].run, by};
    instructions_[index].run = by;
}
void hot_loops::restore(std::uint32_t index) {
    instructions_[index].run = step_of(index);
    steps_.erase(index);
}

step* hot_loops::end_round(COB_THIS* session, const rt_instruction* ip) {
    const auto index = static_cast<std::uint32_t>(ip - instructions_.data());
    counted_loop& ended = *std::ranges::find(loops_, index, &counted_loop::last);
    step* its_step = step_of(index);
    if (--ended.rounds == 0) {
        restore(index);
        // The code around the loop, if any, does not contain it yet, and is written anew.
        const counted_loop around = written_around(ended);
        if (is_written_)
            write_all(session);
        else
            write(session, around.first, around.last);
    }
    return its_step;
}

// A loop whose rounds are still being counted is left to its counter.
stretch hot_loops::describe(std::uint32_t first, std::uint32_t last) const {
    stretch made{std::span(instructions_).subspan(first, last + 1 - first),
                 owner_of(&instructions_[1]).notes,
                 {},
                 {},
                 {}};
    for (std::uint32_t i = first; i <= last; ++i) made.steps.push_back(is_counting(i) ? nullptr : step_of(i));
    made.jumps_to.resize(made.steps.size());
    for (std::uint32_t jump : jumps_) {
        const std::uint32_t to = target_of(jump);
        if (to < first || to > last) continue;
        std::uint8_t& known = made.jumps_to[to - first];
        known = static_cast<std::uint8_t>(std::min(known + 1, 2));
        if (to <= jump && jump <= last) made.loops.push_back({to - first, jump - first});
    }
    return made;
}

void hot_loops::write(COB_THIS* session, std::uint32_t first, std::uint32_t last) {
    const stretch described = describe(first, last);
    stretch_writer made(session, described);
    const std::byte* code = made.write() ? memory_.add(made.code()) : nullptr;
    if (!code) return;
    for (std::uint32_t i = first; i <= last; ++i)
        if (!is_counting(i)) restore(i);
    for (const stretch_writer::entrance& each : made.entrances())
        replace(first + each.instruction,
                reinterpret_cast<step*>(reinterpret_cast<std::uintptr_t>(code) + each.start));
}

std::shared_ptr<hot_loops> count_rounds(std::vector<rt_instruction>& instructions,
                                        std::vector<std::uint32_t> jumps, std::uint32_t rounds) {
    return std::make_shared<hot_loops>(instructions, std::move(jumps), rounds);
}

void write_routine(COB_THIS* session, const rt_translation& code) { code.loops->write_all(session); }

}  // namespace engine::machine

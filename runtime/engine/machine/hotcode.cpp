#include "hotcode.h"

#include <map>

#include "../translation/frames.h"
#include "../translation/numbersteps.h"
#include "../translation/translations.h"
#include "emitters.h"
#include "win/codememory.h"

namespace engine::machine {

namespace {

// Instructions in a row.
struct range {
    std::uint32_t first, end;

    bool holds(std::uint32_t index) const { return index >= first && index < end; }
    bool holds(const range& other) const { return other.first >= first && other.end <= end; }
};
// A loop that keeps numbers in registers.
struct tight_loop {
    range all;
    register_contents held{};
};

using entry = emitter_table::entry;
const entry* emitter_of(step* replaced) {
    static const emitter_table table = [] {
        emitter_table made;
        add_numbers(made);
        add_comparisons(made);
        add_transfers(made);
        add_calls(made);
        add_places(made);
        return made;
    }();
    // The test behind a joined addition is written by itself.
    step* addition = addition_in(replaced);
    return table.find(addition ? addition : replaced);
}

}  // namespace

class hot_loops {
  public:
    hot_loops(std::vector<rt_instruction>& instructions, std::vector<std::uint32_t> jumps)
        : instructions_(instructions), jumps_(std::move(jumps)) {}

    void count(std::uint32_t rounds);
    step* end_round(COB_THIS* session, const rt_instruction* ip);
    void write_all(COB_THIS* session);

  private:
    friend class loop_writer;

    struct loop {
        range all;
        std::uint32_t counter;  // the instruction that counts
        std::uint32_t rounds;   // to go
    };

    std::uint32_t target_of(std::uint32_t jump) const {
        return static_cast<std::uint32_t>(jump_target(&instructions_[jump]) - instructions_.data());
    }
    // A loop that is still being counted is left to its counter.
    bool is_counting(std::uint32_t index) const;
    step* step_of(std::uint32_t index) const {
        auto found = steps_.find(index);
        return found == steps_.end() ? instructions_[index].run : found->second;
    }
    void replace(std::uint32_t index, step* by) {
        steps_.emplace(index, instructions_[index].run);
        instructions_[index].run = by;
    }
    void restore(std::uint32_t index) {
        auto found = steps_.extract(index);
        if (found) instructions_[index].run = found.mapped();
    }

    std::vector<rt_instruction>& instructions_;
    std::vector<std::uint32_t> jumps_;
    std::vector<loop> loops_;
    std::map<std::uint32_t, step*> steps_;  // of instructions that run something else now
    win::code_memory memory_;
};

namespace {

position count_round(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return translation_of(at)->loops->end_round(session, ip)(session, ip, at);
}

}  // namespace

bool hot_loops::is_counting(std::uint32_t index) const { return instructions_[index].run == count_round; }

// Writes the code of one loop.
class loop_writer {
  public:
    loop_writer(COB_THIS* session, hot_loops& loops, const range& all);
    void run();

  private:
    const rt_instruction* at(std::uint32_t index) const { return &loops_.instructions_[index]; }
    bool is_written(std::uint32_t index) const { return emitters_[index - all_.first]; }
    void find_targets();
    void find_tight_loops();
    void choose_held(tight_loop& loop);
    void write(writer& code, const range& part) const;

    COB_THIS* session_;
    hot_loops& loops_;
    range all_;
    std::vector<const entry*> emitters_;  // null for an instruction that is left to its step
    std::vector<bool> is_target_;         // of jumps, and of steps that come back
    std::vector<tight_loop> tight_;
    std::vector<const register_contents*> held_;
};

loop_writer::loop_writer(COB_THIS* session, hot_loops& loops, const range& all)
    : session_(session), loops_(loops), all_(all), held_(all.end - all.first, &nothing_held) {
    for (std::uint32_t i = all.first; i < all.end; ++i)
        emitters_.push_back(loops.is_counting(i) ? nullptr : emitter_of(loops.step_of(i)));
    find_targets();
    find_tight_loops();
}

void loop_writer::find_targets() {
    is_target_.resize(emitters_.size());
    is_target_[0] = true;
    for (std::size_t i = 1; i < emitters_.size(); ++i)
        is_target_[i] = !emitters_[i - 1] || emitters_[i - 1]->comes_back;
    const auto add = [this](std::uint32_t to) {
        if (all_.holds(to)) is_target_[to - all_.first] = true;
    };
    for (std::uint32_t jump : loops_.jumps_) {
        const std::uint32_t to = loops_.target_of(jump);
        add(to);
        // A step that counts and tests has done the test there already.
        if (addition_in(loops_.step_of(jump - 1)) && std::ranges::count(loops_.jumps_, to)) add(to + 1);
    }
}

void loop_writer::find_tight_loops() {
    std::vector<range> found;
    for (std::uint32_t jump : loops_.jumps_)
        if (std::uint32_t to = loops_.target_of(jump); to <= jump && all_.holds({to, jump + 1}))
            found.push_back({to, jump + 1});
    for (const range& each : found) {
        const bool is_innermost = std::ranges::none_of(
            found, [&](const range& other) { return other.first > each.first && each.holds(other); });
        const bool is_longest = std::ranges::none_of(
            found, [&](const range& other) { return other.first == each.first && other.end > each.end; });
        bool is_whole = true;
        for (std::uint32_t i = each.first; i < each.end; ++i) is_whole &= is_written(i);
        if (is_innermost && is_longest && is_whole) tight_.push_back({each});
    }
    for (tight_loop& each : tight_) choose_held(each);
    for (tight_loop& each : tight_)
        std::fill(held_.begin() + (each.all.first - all_.first), held_.begin() + (each.all.end - all_.first),
                  &each.held);
}

// Those that the loop reads most often.
void loop_writer::choose_held(tight_loop& loop) {
    constexpr reg for_numbers[] = {r8, r9, r10, r11, rbx, rbp, r12, r13, r14, r15},
                  for_reals[] = {xmm8, xmm9, xmm10, xmm11, xmm12, xmm13, xmm14, xmm15};
    writer trial(session_, at(all_.first), held_);
    write(trial, loop.all);
    std::vector<writer::use> uses = trial.uses();
    std::ranges::stable_sort(uses, std::ranges::greater(), &writer::use::count);
    std::size_t numbers = 0, reals = 0;
    for (const writer::use& each : uses) {
        if (each.is_real && reals < std::size(for_reals)) loop.held[for_reals[reals++]] = each.place;
        if (!each.is_real && numbers < std::size(for_numbers)) loop.held[for_numbers[numbers++]] = each.place;
    }
}

void loop_writer::write(writer& code, const range& part) const {
    for (std::uint32_t i = part.first; i < part.end;) {
        code.begin(at(i), loops_.step_of(i), is_target_[i - all_.first]);
        if (is_written(i))
            emitters_[i - all_.first]->write(code, at(i));
        else
            code.leave(at(i));
        i = static_cast<std::uint32_t>(code.next() - at(0));
    }
    code.go(always, at(part.end));
}

void loop_writer::run() {
    writer code(session_, at(all_.first), held_);
    write(code, all_);
    std::vector<std::pair<std::uint32_t, assembler::label>> entrances;
    for (std::uint32_t i = all_.first; i < all_.end; ++i)
        if (is_target_[i - all_.first] && is_written(i)) entrances.emplace_back(i, code.enter(at(i)));
    code.write_asides();
    if (!code.is_sound()) {
        if (tight_.empty()) return;
        tight_.clear();
        std::ranges::fill(held_, &nothing_held);
        return run();
    }
    const std::byte* start = loops_.memory_.add(code.finish());
    if (!start) return;
    for (std::uint32_t i = all_.first; i < all_.end; ++i)
        if (!loops_.is_counting(i)) loops_.restore(i);
    for (const auto& [index, label] : entrances)
        loops_.replace(index, reinterpret_cast<step*>(start + code.distance_of(label)));
}

void hot_loops::write_all(COB_THIS* session) {
    loop_writer(session, *this, {1, static_cast<std::uint32_t>(instructions_.size()) - 1}).run();
}

void hot_loops::count(std::uint32_t rounds) {
    for (std::uint32_t jump : jumps_) {
        const std::uint32_t first = target_of(jump);
        if (first > jump) continue;
        // A step that counts and tests doesn't come to the test behind it.
        const std::uint32_t counter = addition_in(instructions_[jump - 1].run) ? jump - 1 : jump;
        loops_.push_back({{first, jump + 1}, counter, rounds});
        replace(counter, count_round);
    }
}

step* hot_loops::end_round(COB_THIS* session, const rt_instruction* ip) {
    const auto index = static_cast<std::uint32_t>(ip - instructions_.data());
    loop& ended = *std::ranges::find(loops_, index, &loop::counter);
    step* its_step = step_of(index);
    if (--ended.rounds) return its_step;
    restore(index);
    loop_writer(session, *this, ended.all).run();
    return its_step;
}

std::shared_ptr<hot_loops> count_rounds(std::vector<rt_instruction>& instructions,
                                        std::vector<std::uint32_t> jumps, std::uint32_t rounds) {
    if (rounds == translation_options::never) return nullptr;
    auto loops = std::make_shared<hot_loops>(instructions, std::move(jumps));
    loops->count(rounds);
    return loops;
}

void write_routine(COB_THIS* session, const rt_translation& code) { code.loops->write_all(session); }

}  // namespace engine::machine

#include "stretch.h"

namespace engine::machine {

namespace {

// Returns null for a step that has no emitter.
const emitter_table::entry* emitter_of(step* replaced) {
    static const emitter_table table = [] {
        emitter_table made;
        add_numbers(made);
        add_decimals(made);
        add_comparisons(made);
        add_transfers(made);
        add_variables(made);
        add_places(made);
        add_records(made);
        add_objects(made);
        add_texts(made);
        add_letters(made);
        return made;
    }();
    return table.find(replaced);
}

}  // namespace

stretch_writer::stretch_writer(COB_THIS* session, const stretch& written)
    : session_(session), written_(written), held_(written.steps.size(), &nothing_held) {
    for (step* each : written.steps) emitters_.push_back(each ? emitter_of(each) : nullptr);
    find_tight_loops();
}

void stretch_writer::find_tight_loops() {
    for (const stretch::loop& each : written_.loops)
        if (is_tight(each)) tight_.push_back({each});
    for (tight_loop& each : tight_) choose_held(each);
    for (tight_loop& each : tight_)
        std::fill(held_.begin() + each.all.first, held_.begin() + each.all.last + 1, &each.held);
}

bool stretch_writer::is_tight(const stretch::loop& loop) const {
    const auto disturbs = [&](const stretch::loop& other) {
        const bool is_inside = other.first > loop.first && other.last <= loop.last;
        return is_inside || (other.first == loop.first && other.last > loop.last);
    };
    // An instruction without a step belongs to the one before it.
    const auto leaves = [&](std::uint32_t i) {
        return emitters_[i] ? emitters_[i]->behind == comes_back : written_.instructions[i].run != nullptr;
    };
    std::uint32_t i = loop.first;
    while (i <= loop.last && !leaves(i)) ++i;
    return i > loop.last && std::ranges::none_of(written_.loops, disturbs);
}

void stretch_writer::choose_held(tight_loop& loop) {
    constexpr reg all_numbers[] = {r8, r9, r10, r11, rbx, rbp, r12, r13, r14, r15},
                  for_reals[] = {xmm8, xmm9, xmm10, xmm11, xmm12, xmm13, xmm14, xmm15};
    const std::span for_numbers = std::span(all_numbers).subspan(loop.holds == few ? 4 : 0);
    writer trial(session_, written_.instructions.data(), written_.notes, held_, written_.jumps_to);
    write(trial, loop.all);
    std::vector<writer::use> uses = trial.uses();
    std::ranges::stable_sort(uses, std::ranges::greater(), &writer::use::count);
    std::size_t numbers = 0, reals = 0;
    for (const writer::use& each : uses)
        if (each.is_real && reals < std::size(for_reals))
            loop.held[for_reals[reals++]] = each.place;
        else if (!each.is_real && numbers < std::size(for_numbers))
            loop.held[for_numbers[numbers++]] = each.place;
}

// Holds fewer numbers in the loop with this instruction, which needs more registers than there are.
void stretch_writer::hold_less(std::uint32_t around) {
    for (tight_loop& each : tight_) {
        if (around < each.all.first || around > each.all.last || each.held == nothing_held) continue;
        const bool held_many = std::exchange(each.holds, few) == many;
        each.held = nothing_held;
        if (held_many) choose_held(each);
        return;
    }
    emitters_[around] = nullptr;
}

void stretch_writer::write(writer& code, const stretch::loop& part) const {
    const rt_instruction* all = written_.instructions.data();
    bool is_entrance = true;
    for (std::uint32_t i = part.first; i <= part.last;) {
        const emitter_table::entry* emitter = emitters_[i];
        code.begin(all + i, written_.steps[i], is_entrance, emitter);
        if (emitter)
            emitter->write(code, all + i);
        else
            code.leave(all + i);
        is_entrance = !emitter || emitter->behind != goes_on;
        i = static_cast<std::uint32_t>(code.next() - all);
    }
    code.go(always, all + part.last + 1);
}

bool stretch_writer::write() {
    writer code(session_, written_.instructions.data(), written_.notes, held_, written_.jumps_to);
    write(code, {0, static_cast<std::uint32_t>(emitters_.size()) - 1});
    code.write_asides();
    const std::vector<writer::entrance> entrances = code.write_entrances();
    if (const rt_instruction* failed = code.short_of_registers()) {
        hold_less(static_cast<std::uint32_t>(failed - written_.instructions.data()));
        return write();
    }
    const std::span<const std::byte> finished = code.finish();
    code_.assign(finished.begin(), finished.end());
    for (const auto& [instruction, way] : entrances)
        entrances_.push_back(
            {static_cast<std::uint32_t>(instruction - written_.instructions.data()), code.distance_of(way)});
    return !entrances_.empty();
}

}  // namespace engine::machine

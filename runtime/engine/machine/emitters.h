// The steps that machine code can stand for, each with its emitter.
#pragma once

#include <unordered_map>

#include "writer.h"

namespace engine::machine {

// Writes what the step of the instruction does. What it leaves to the step needs no second thought: null,
// errors, all that is rare.
using emitter = std::function<void(writer& code, const rt_instruction* ip)>;

// How control gets to the next instruction: not from steps, but for errors; also from the own step; or only
// from other code.
enum continuation { goes_on, may_come_back, comes_back };

class emitter_table {
  public:
    struct entry {
        emitter write;
        continuation behind;
    };
    void add(step* replaced, emitter write, continuation behind = goes_on) {
        all_[replaced] = {std::move(write), behind};
    }
    // Null for a step that nobody has added.
    const entry* find(step* replaced) const {
        auto found = all_.find(replaced);
        return found == all_.end() ? nullptr : &found->second;
    }

  private:
    std::unordered_map<step*, entry> all_;
};

// One family of steps each.
void add_numbers(emitter_table& table);
void add_decimals(emitter_table& table);
void add_comparisons(emitter_table& table);
void add_transfers(emitter_table& table);
void add_variables(emitter_table& table);
void add_places(emitter_table& table);
void add_records(emitter_table& table);
void add_objects(emitter_table& table);
void add_texts(emitter_table& table);
void add_letters(emitter_table& table);

}  // namespace engine::machine

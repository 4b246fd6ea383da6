// The steps that machine code can stand for, each with its emitter.
#pragma once

#include <unordered_map>

#include "writer.h"

namespace engine::machine {

// Writes machine code for the step of the instruction. Rare cases, such as null and errors, go to the step.
using emitter = std::function<void(writer& code, const rt_instruction* ip)>;

// Where control comes from to the next instruction. goes_on: from the code before, and from steps only after
// errors; may_come_back: also from the instruction's own step; comes_back: only from other code.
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
    // Returns null for a step without an emitter.
    const entry* find(step* replaced) const {
        auto found = all_.find(replaced);
        return found == all_.end() ? nullptr : &found->second;
    }

  private:
    std::unordered_map<step*, entry> all_;
};

// Each adds the emitters of one family of steps.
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

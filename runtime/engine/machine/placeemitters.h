// Code that reads and writes places: variables, fields, items, and what references lead to.
#pragma once

#include "../translation/steps/placesteps.h"
#include "layouts.h"

namespace engine::machine {

struct found_place {
    memory record;
    reg array = no_register;  // if the place is an item
};

// What differs between kinds of places. An instruction whose place doesn't exist is left to its step.
struct place_writer {
    std::function<found_place(writer& code, const rt_instruction* ip)> find;
    // Loads the group that the class id of the found record belongs to. Only some records need it, so this
    // must not ask for further registers.
    std::function<void(writer& code, const rt_instruction* ip, const found_place& place, reg to)> load_group;
    bool may_be_variable = false;  // the place may be a variable of this routine
    // Finds the place for a number that is written there, which may be the next item. Only set for items.
    std::function<found_place(writer& code, const rt_instruction* ip)> find_or_append{};

    found_place find_for_number(writer& code, const rt_instruction* ip) const {
        return (find_or_append ? find_or_append : find)(code, ip);
    }
};

// Returns the array that the instruction has an item of. It is not null.
reg find_array(writer& code, const rt_instruction* ip, array_source source);

void add_place(emitter_table& table, const place_steps& steps, const place_writer& place);
// textstores.cpp
void write_text_store(writer& code, const rt_instruction* ip, const place_writer& place);

}  // namespace engine::machine

// What is done with places, whatever they are.
#pragma once

#include "../translation/steps/placesteps.h"
#include "layouts.h"

namespace engine::machine {

struct found_place {
    memory record;
    reg array = no_register;  // that it is an item of
};

// What differs between kinds of places. One that isn't there is left to the step.
struct place_writer {
    std::function<found_place(writer& code, const rt_instruction* ip)> find;
    // The group that names the class of what has been found. Only some records need it, so it asks for no
    // register.
    std::function<void(writer& code, const rt_instruction* ip, const found_place& place, reg to)> load_group;
    bool may_be_variable = false;  // of this routine
    bool has_own_bits = false;     // in the instruction
    // The same for a number that is then written there: the next item may be it, too. Only items need this.
    std::function<found_place(writer& code, const rt_instruction* ip)> find_or_append{};

    found_place find_for_number(writer& code, const rt_instruction* ip) const {
        return (find_or_append ? find_or_append : find)(code, ip);
    }
};

// The array that the instruction has an item of. It is no null.
reg find_array(writer& code, const rt_instruction* ip, array_source source);

void add_place(emitter_table& table, const place_steps& steps, const place_writer& place);
// textstores.cpp
void write_text_store(writer& code, const rt_instruction* ip, const place_writer& place);

}  // namespace engine::machine

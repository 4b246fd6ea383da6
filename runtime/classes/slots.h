// The slots that compiled programs know, as slots.list stores them: a line for each class, with the number of
// its first own slot and the names of its events and functions, `-` for a reserved slot.
#pragma once

#include "numbers.h"

namespace classes {

std::string slot_list(const std::vector<std::unique_ptr<numbered_class>>& numbered);
// Reports the first slot that has moved or changed its name. New slots behind those of the list are no
// mistake.
void check_slots(declarations& all, const std::vector<std::unique_ptr<numbered_class>>& numbered,
                 const std::string& stored);

}  // namespace classes

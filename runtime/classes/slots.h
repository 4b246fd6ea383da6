// The slots that compiled programs know, as slots.list stores them: a line for each class, with the first
// slot of its own and the names of what has them, `-` for a reserved one.
#pragma once

#include "numbers.h"

namespace classes {

std::string slot_list(const std::vector<std::unique_ptr<numbered_class>>& numbered);
// The first slot that has moved, or has something else, is a mistake. New ones behind those of the list are
// none.
void check_slots(declarations& all, const std::vector<std::unique_ptr<numbered_class>>& numbered,
                 const std::string& stored);

}  // namespace classes

// Keys as pages know them.
#pragma once

#include <string>

#include "gui/screen.h"

namespace browser {

struct page_key {
    std::string meaning;  // "a", "Enter", or "Dead" for the first half of an accent
    std::string place;    // the name that an American keyboard has for it; empty for rare ones
    int side = 0;         // 1 left, 2 right, 3 in the number pad
};

// The text that a pressed key gives stands in the input.
page_key page_key_of(const gui::input& key);

}  // namespace browser

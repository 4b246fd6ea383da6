// Names of keys, as pages get them.
#pragma once

#include <string>

#include "gui/screen.h"

namespace browser {

struct page_key {
    std::string meaning;  // "a", "Enter", or "Dead" for the first half of an accent
    std::string place;    // the key's name on an American keyboard; empty for rare keys
    int side = 0;         // 1 left, 2 right, 3 in the number pad, 0 when there is one such key
};

// Returns the names of a key. The input also has the text that it types.
page_key page_key_of(const gui::input& key);

}  // namespace browser

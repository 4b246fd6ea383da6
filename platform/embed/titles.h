// Sorts lists that users choose from.
#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "shr/textview.h"

namespace embed {

// Ignores case. Of entries with the same title only the first stays.
template <class Entry>
void sort_by_title(std::vector<Entry>& entries, std::u16string Entry::*title) {
    const auto folded = [title](const Entry& each) { return shr::folded(each.*title); };
    std::ranges::stable_sort(entries, {}, folded);
    const auto are_same = [&](const Entry& a, const Entry& b) { return folded(a) == folded(b); };
    entries.erase(std::unique(entries.begin(), entries.end(), are_same), entries.end());
}

}  // namespace embed

// Lists for people to choose from.
#pragma once

#include <algorithm>
#include <functional>
#include <string>
#include <vector>

#include "shr/text.h"

namespace embed {

// Without regard to case. Of those with one title only the first stays.
template <class Entry>
void sort_by_title(std::vector<Entry>& entries, std::u16string Entry::*title) {
    const auto folded = [title](const Entry& each) {
        std::u16string text = each.*title;
        std::ranges::transform(text, text.begin(), shr_fold_case);
        return text;
    };
    std::ranges::stable_sort(entries, {}, folded);
    const auto again = std::ranges::unique(entries, {}, folded);
    entries.erase(again.begin(), again.end());
}

}  // namespace embed

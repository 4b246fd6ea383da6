// Reads printed letters. Joined ones are often mistaken. Tesseract does the work, loaded at first use.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <vector>

#include "ink/stroke.h"

namespace ink {

// Whether there is something to read with, and the data of a language.
bool can_read();

struct reading {
    std::u16string text;         // lines are parted by '\n'
    std::vector<stroke> unread;  // those of lines that gave none
};

// Takes about a tenth of a second for each line; other threads wait for each other. The language is the
// user's, or English when that one is not installed. Where only some letters can stand, such as digits, they
// are read better when these are given, in UTF-8.
reading read_text(std::span<const stroke>, const std::string& letters = {});

// The same on a thread of its own, which hands it over.
void read_later(std::vector<stroke>, std::string letters, std::function<void(reading)> take);

}  // namespace ink

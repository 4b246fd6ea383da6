// Reads printed handwriting; joined letters are often mistaken. Tesseract does it, loaded at first use.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <vector>

#include "ink/stroke.h"

namespace ink {

// Whether Tesseract and its data for a language are installed.
bool can_read();

struct reading {
    std::u16string text;         // with '\n' between lines
    std::vector<stroke> unread;  // strokes of lines that could not be read
};

// Takes about a tenth of a second for each line; one thread reads at a time, others wait. The language is the
// user's, or English when that one is not installed. When only some letters are possible, such as digits,
// give them as `letters` in UTF-8, and they are read better.
reading read_text(std::span<const stroke>, const std::string& letters = {});

// Reads on a new thread, which then calls `take`.
void read_later(std::vector<stroke>, std::string letters, std::function<void(reading)> take);

}  // namespace ink

// Pictures of our own for what programs do and show, such as "save", "folder" and "warning". They are sharp
// in any size; the usual one is 16. resources/drawings.def has them all, each with the words that it stands
// for.
#pragma once

#include <memory>
#include <string_view>

#include "draw/picture.h"

namespace gui {

// Returns a new picture at each call; null when no picture stands for the word.
std::shared_ptr<const draw::picture> drawing_of(std::string_view word);
// Returns the picture of a card with a number on it.
std::shared_ptr<const draw::picture> drawing_of(int number);

}  // namespace gui

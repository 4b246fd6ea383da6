// Pictures of our own for what programs do and show, such as "save", "folder" and "warning". They are sharp
// in any size; the usual one is 16. resources/drawings.def has them all, each with the words that it stands
// for.
#pragma once

#include <memory>
#include <string_view>

#include "draw/picture.h"

namespace gui {

// A new one at each call. Null for a word that none stands for.
std::shared_ptr<const draw::picture> drawing_of(std::string_view word);
// A number on a card.
std::shared_ptr<const draw::picture> drawing_of(int number);

}  // namespace gui

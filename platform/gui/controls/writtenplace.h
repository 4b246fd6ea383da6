// Where the caret belongs when the program changes a text in which the user writes.
#pragma once

#include <cstddef>
#include <string_view>

namespace gui {

// Returns where a place of the old text is in the new one. What has changed lies between the beginning and
// the end that both texts share. A place in there moves behind it, or stays when both texts are equally long.
std::size_t place_in_new_text(std::u16string_view old, std::u16string_view now, std::size_t place);

}  // namespace gui

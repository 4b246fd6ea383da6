// Where the caret belongs when the program changes a text in which the user writes.
#pragma once

#include <cstddef>
#include <string_view>

namespace gui {

// Where a place of the old text is in the new one. What has changed lies between the first and the last
// letters that both have; a place within it stays where both parts are equally long, else it is behind.
std::size_t place_in_new_text(std::u16string_view old, std::u16string_view now, std::size_t place);

}  // namespace gui

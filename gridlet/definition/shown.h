// Formats items for the user.
#pragma once

#include <array>

#include "gridlet/rows/itemtext.h"

namespace gridlet {

// The name of the column in messages.
std::u16string label_of(const element& column);

// Whether the pair stands for this item, in whatever notation it stores it.
bool is_stored(const value_pair& pair, const value& item);

// Whether the element's format fits items of that type. With a wrong one nothing is shown.
bool has_mask(const element& of, type shown);

// Formats items by the element's list of values, by its format, or else in the country's notation. A caller
// that shows many items keeps this object.
class item_format {
  public:
    item_format(const element& of, const shr::country& by);

    std::u16string text(const value& item);

  private:
    enum kind : std::uint8_t { texts, moments, numbers };
    const char16_t* mask_for(kind of);

    const shr::country& by_;
    std::vector<value_pair> pairs_;
    std::u16string mask_;
    std::array<std::u16string, 3> compiled_;  // compiled masks by `kind`; empty until needed
};

inline std::u16string shown_text(const element& of, const value& item, const shr::country& by) {
    return item_format(of, by).text(item);
}

}  // namespace gridlet

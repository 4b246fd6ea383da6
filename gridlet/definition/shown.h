// What people see of an item.
#pragma once

#include <array>

#include "gridlet/rows/itemtext.h"

namespace gridlet {

// Whether the item is what the pair names, in whatever way it is written.
bool is_stored(const value_pair& pair, const value& item);

// Whether its format is one for items of that type. A wrong one shows nothing.
bool has_mask(const element& of, type shown);

// Writes items as people read them: by the list of values of a column or computed field, or by its format, or
// else plainly. A caller that shows many items keeps this object.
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
    std::array<std::u16string, 3> compiled_;  // when first needed
};

inline std::u16string shown_text(const element& of, const value& item, const shr::country& by) {
    return item_format(of, by).text(item);
}

}  // namespace gridlet

// Pictures that scripts add to lists, views, trees and tabs. A list has pictures of one size, which fields of
// the object tell; where they tell none, the first picture decides, and they are told.
#pragma once

#include <memory>
#include <string_view>

#include "controls.h"
#include "draw/picturelist.h"

namespace ctlmethods {

struct picture_fields {
    attribute width, height, mask;
};
inline constexpr picture_fields row_picture_fields{attribute::picturewidth, attribute::pictureheight,
                                                   attribute::picturemaskcolor};

// Makes the list when there is none. Answers the place from 0 on, or -1 for a name that gives no picture.
std::int32_t add_picture(FN_CTLDATA& control, std::shared_ptr<draw::picture_list>& list,
                         std::u16string_view name, const picture_fields& fields);
// An empty list goes.
bool remove_picture(std::shared_ptr<draw::picture_list>& list, std::int32_t place);

}  // namespace ctlmethods

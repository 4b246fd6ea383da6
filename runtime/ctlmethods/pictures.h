// Pictures that scripts add to lists, views, trees and tabs. All pictures of a list have one size, which the
// object's fields tell. Fields that are 0 are set to the size of the first picture.
#pragma once

#include <map>
#include <memory>
#include <string_view>

#include "controls/controls.h"
#include "draw/picturelist.h"
#include "gui/controls/treeview/treeview.h"
#include "method.h"

namespace ctlmethods {

// What a script has set for all items on the same level of a tree view; levels count from 1. An item that is
// added later keeps the pictures that it brings.
using level_pictures = std::map<std::int32_t, gui::tree_view::item>;

struct picture_fields {
    attribute width, height, mask;
};
inline constexpr picture_fields row_picture_fields{attribute::picturewidth, attribute::pictureheight,
                                                   attribute::picturemaskcolor};
inline constexpr picture_fields state_picture_fields{
    attribute::statepicturewidth, attribute::statepictureheight, attribute::statepicturemaskcolor};

// Adds a picture, and makes the list if it is null. Returns the place from 0 on, or -1 after a failure.
std::int32_t add_picture(FN_CTLDATA& control, std::shared_ptr<draw::picture_list>& list,
                         std::u16string_view name, const picture_fields& fields);
// A list that becomes empty is released.
bool remove_picture(std::shared_ptr<draw::picture_list>& list, std::int32_t place);

// Describes one of the picture lists of a view, for methods that change it:
//
//     constexpr picture_room large{list_view::pictures, list_view::set_pictures, gui::LVSIL_NORMAL, {...}};
//     OV_METHOD(fnLVAddLargePicture, small_place, add_picture_to<large>)
struct picture_room {
    std::shared_ptr<draw::picture_list> (*get)(HWND, int);
    void (*set)(HWND, int, std::shared_ptr<draw::picture_list>);
    int number;
    picture_fields fields;
};

template <const picture_room& room>
std::int64_t add_picture_to(FN_CTLDATA& view, std::u16string_view name) {
    std::shared_ptr<draw::picture_list> pictures = room.get(view.window, room.number);
    const std::int32_t place = add_picture(view, pictures, name, room.fields);
    if (place >= 0) room.set(view.window, room.number, pictures);
    return place;
}

// Adds the pictures that an attribute names. A sign replaces a missing one, so that places don't change.
template <typename Add>
void add_named_pictures(FN_CTLDATA& control, attribute names, Add add) {
    for (const std::u16string& name : visible_fields(control).texts(names))
        if (add(control, name) < 0) add(control, u"NotFound!");
}

template <const picture_room& room>
bool remove_picture_from(HWND view, item_place at) {
    std::shared_ptr<draw::picture_list> pictures = room.get(view, room.number);
    if (!remove_picture(pictures, at.place)) return false;
    room.set(view, room.number, pictures);
    return true;
}

template <const picture_room& room>
bool remove_pictures(HWND view) {
    if (!room.get(view, room.number)) return false;
    room.set(view, room.number, nullptr);
    return true;
}

}  // namespace ctlmethods

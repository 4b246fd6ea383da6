// Methods for the pictures of a tree view.
#include "ctlmethods/ctlmethods.h"
#include "method.h"
#include "pictures.h"

using namespace ctlmethods;

namespace {

namespace tree_view = gui::tree_view;

constexpr picture_room usual{tree_view::pictures, tree_view::set_pictures, gui::TVSIL_NORMAL,
                             row_picture_fields};
constexpr picture_room state{tree_view::pictures, tree_view::set_pictures, gui::TVSIL_STATE,
                             state_picture_fields};

bool set_overlay(HWND tree, std::int32_t number, item_place picture) {
    const std::shared_ptr<draw::picture_list> pictures = tree_view::pictures(tree, gui::TVSIL_NORMAL);
    if (number < 1 || number > 15 || !pictures || !pictures->has(picture.place)) return false;
    tree_view::set_overlay(tree, number, picture.place);
    return true;
}

// Gives the pictures to all present items of the level.
void give_to_level(HWND tree, std::int32_t wanted, const tree_view::item& pictures) {
    constexpr std::uint32_t changed = gui::TVIS_STATEIMAGEMASK | gui::TVIS_OVERLAYMASK;
    std::int32_t level = 1;
    for (std::int32_t item = tree_view::next(tree, gui::TVGN_ROOT); item;) {
        if (std::optional<tree_view::item> what; level == wanted && (what = tree_view::get(tree, item))) {
            what->picture = pictures.picture;
            what->selected_picture = pictures.selected_picture;
            what->state = (what->state & ~changed) | pictures.state;
            tree_view::set(tree, item, *what);
        }
        std::int32_t next = level < wanted ? tree_view::next(tree, gui::TVGN_CHILD, item) : 0;
        if (next) ++level;
        while (!next && item && !(next = tree_view::next(tree, gui::TVGN_NEXT, item))) {
            item = tree_view::next(tree, gui::TVGN_PARENT, item);
            --level;
        }
        item = next;
    }
}

bool set_level(FN_CTLDATA& tree, std::int32_t level, std::int32_t picture, std::int32_t selected,
               std::int32_t state_picture, std::int32_t overlay) {
    if (level < 1 || picture < 0 || selected < 0 || state_picture < 0 || overlay < 0) return false;
    tree_view::item pictures;
    pictures.picture = picture - 1;
    pictures.selected_picture = selected - 1;
    pictures.state = (static_cast<std::uint32_t>(state_picture) & 15) << 12 |
                     (static_cast<std::uint32_t>(overlay) & 15) << 8;
    tree.attached.get<level_pictures>()[level] = pictures;
    give_to_level(tree.window, level, pictures);
    return true;
}

}  // namespace

OV_METHOD(fnTVAddPicture, small_place, add_picture_to<usual>)
OV_METHOD(fnTVAddStatePicture, small_place, add_picture_to<state>)
OV_METHOD(fnTVDeletePicture, success, remove_picture_from<usual>)
OV_METHOD(fnTVDeleteStatePicture, success, remove_picture_from<state>)
OV_METHOD(fnTVDeletePictures, success, remove_pictures<usual>)
OV_METHOD(fnTVDeleteStatePictures, success, remove_pictures<state>)
OV_METHOD(fnTVSetOverlayPicture, success, set_overlay)
OV_METHOD(fnTVSetLevelPictures, success, set_level)

void ctlmethods::add_tree_pictures(FN_CTLDATA& tree) {
    add_named_pictures(tree, attribute::picturenames, add_picture_to<usual>);
    add_named_pictures(tree, attribute::statepicturenames, add_picture_to<state>);
}

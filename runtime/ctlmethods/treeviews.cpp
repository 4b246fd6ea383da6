// Methods for the items of a tree view. Scripts use the numbers that the control gives to its items; 0 is the
// parent of the items on the first level.
#include "gui/controls/treeview/treeview.h"

#include "ctlmethods/ctlmethods.h"
#include "method.h"
#include "objmgr/objects.h"
#include "pictures.h"
#include "rowvalues.h"
#include "sorting.h"
#include "systemtypes/events.h"
#include "systemtypes/lists.h"

using namespace ctlmethods;

namespace {

namespace tree_view = gui::tree_view;
using item_field = system_type::treeviewitem::field;

enum class relation : std::int16_t {};  // has the numbers of TVGN_

constexpr struct {
    std::uint32_t field, state;
} states[]{{item_field::bold, gui::TVIS_BOLD},
           {item_field::cuthighlighted, gui::TVIS_CUT},
           {item_field::drophighlighted, gui::TVIS_DROPHILITED},
           {item_field::expanded, gui::TVIS_EXPANDED},
           {item_field::expandedonce, gui::TVIS_EXPANDEDONCE}};

bool is_item(HWND tree, std::int32_t item) { return tree_view::level(tree, item) != 0; }
bool is_item_or_root(HWND tree, std::int32_t item) { return !item || is_item(tree, item); }

tree_view::item read_item(FN_CTLDATA& tree, OB_OBJECT* from, std::intptr_t old_data) {
    COB_THIS* const session = tree.session;
    const auto number = [&](std::uint32_t field) { return ob_get_int_field(session, from, field); };
    tree_view::item found;
    for (const auto& each : states) found.state |= number(each.field) ? each.state : 0;
    found.state |=
        (static_cast<std::uint32_t>(number(item_field::overlaypictureindex)) << 8 & gui::TVIS_OVERLAYMASK) |
        (static_cast<std::uint32_t>(number(item_field::statepictureindex)) << 12 & gui::TVIS_STATEIMAGEMASK);
    found.children = number(item_field::children);
    found.picture = number(item_field::pictureindex) - 1;
    found.selected_picture = number(item_field::selectedpictureindex) - 1;
    if (const void* label = ob_get_ptr_field(session, from, item_field::label))
        found.label = static_cast<const char16_t*>(label);
    found.data = tree.attached.get<row_values>().take(session, old_data, from, item_field::data);
    return found;
}

// Returns false when the variable holds no structure.
bool write_item(FN_CTLDATA& tree, const sysfunc::variable& variable, std::int32_t item,
                const tree_view::item& what) {
    COB_THIS* const session = tree.session;
    const std::int32_t level = tree_view::level(tree.window, item);
    const value_record held = variable.look();
    OB_OBJECT* const to = held.is_null() ? nullptr : held.pointer<OB_OBJECT>();
    if (!to) return false;
    const auto set = [&](std::uint32_t field, std::int32_t number) {
        ob_set_int_field(session, to, field, static_cast<std::int16_t>(number));
    };
    for (const auto& each : states) set(each.field, (what.state & each.state) != 0);
    const bool selected = what.state & gui::TVIS_SELECTED;
    set(item_field::selected, selected);
    set(item_field::hasfocus, selected);
    set(item_field::children, what.children);
    set(item_field::level, level);
    set(item_field::pictureindex, what.picture + 1);
    set(item_field::selectedpictureindex, what.selected_picture + 1);
    set(item_field::overlaypictureindex, static_cast<std::int32_t>(what.state >> 8 & 15));
    set(item_field::statepictureindex, static_cast<std::int32_t>(what.state >> 12 & 15));
    ob_set_long_field(session, to, item_field::itemhandle, item);
    ob_set_ptr_field(session, to, item_field::label, ob_dup_string(session, what.label.c_str()));
    tree.attached.get<row_values>().give(session, what.data, to, item_field::data);
    return true;
}

tree_view::order order_of(FN_CTLDATA& tree, sort_type how) {
    tree_view::order order{how == sort_type::down, false, {}};
    if (how == sort_type::up || how == sort_type::down) return order;
    order.compare = [how, kept = kept_control(&tree)](std::int32_t a, std::int32_t b) {
        if (how != sort_type::by_event || !kept) return 0;
        value_record items[]{{static_cast<std::uint32_t>(a), value_word::inline32, type_long},
                             {static_cast<std::uint32_t>(b), value_word::inline32, type_long}};
        return app::fire_with(kept->session, kept->object, ovm_tvnsort, items).answer;
    };
    return order;
}

// A value for the parameter `after`, like tree_view::first and tree_view::last. Others are items.
constexpr std::int32_t in_order = -3;

std::int64_t insert(FN_CTLDATA& tree, std::int32_t parent, std::int32_t after, tree_view::item what) {
    const HWND window = tree.window;
    if (!is_item_or_root(window, parent)) return -1;
    const tree_view::item& usual = tree.attached.get<level_pictures>()[tree_view::level(window, parent) + 1];
    if (what.picture < 0) what.picture = usual.picture;
    if (what.selected_picture < 0) what.selected_picture = usual.selected_picture;
    for (const std::uint32_t mask : {gui::TVIS_STATEIMAGEMASK, gui::TVIS_OVERLAYMASK})
        if (!(what.state & mask)) what.state |= usual.state & mask;
    sort_type order = sort_type_of(tree);
    if (order == sort_type::unsorted && after == in_order) order = sort_type::up;
    const std::int32_t item = order == sort_type::unsorted
                                  ? tree_view::insert(window, parent, after, what)
                                  : tree_view::insert(window, parent, order_of(tree, order), what);
    return item ? item : -1;
}

std::int64_t insert_label(FN_CTLDATA& tree, std::int32_t parent, std::int32_t after,
                          std::u16string_view label, std::int32_t picture) {
    tree_view::item what;
    what.label = label;
    what.picture = what.selected_picture = picture - 1;
    return insert(tree, parent, after, what);
}

std::int64_t insert_item(FN_CTLDATA& tree, std::int32_t parent, std::int32_t after, passed_object from) {
    const HWND window = tree.window;
    const kept_control kept(&tree);
    const tree_view::item what = read_item(tree, from, 0);
    const std::int64_t item = insert(tree, parent, after, what);
    if (!kept) return -1;
    if (item < 0) tree.attached.get<row_values>().remove(what.data);
    if (item > 0 && what.state & gui::TVIS_DROPHILITED)
        send(window, TVM_SELECTITEM, gui::TVGN_DROPHILITE, item);
    return item;
}

std::int64_t insert_label_after(FN_CTLDATA& tree, std::int32_t parent, std::int32_t after,
                                std::u16string_view label, std::int32_t picture) {
    return after > 0 ? insert_label(tree, parent, after, label, picture) : -1;
}
std::int64_t insert_item_after(FN_CTLDATA& tree, std::int32_t parent, std::int32_t after,
                               passed_object from) {
    return after > 0 ? insert_item(tree, parent, after, from) : -1;
}

template <std::int32_t place>
std::uint32_t insert_at(COB_THIS* session, std::uint32_t count) {
    if (count == 3)
        return call(
            session, count, answer::number,
            +[](FN_CTLDATA& tree, std::int32_t parent, std::u16string_view label, std::int32_t picture) {
                return insert_label(tree, parent, place, label, picture);
            });
    return call(
        session, count, answer::number, +[](FN_CTLDATA& tree, std::int32_t parent, passed_object from) {
            return insert_item(tree, parent, place, from);
        });
}

bool remove_item(HWND tree, std::int32_t item) {
    return is_item_or_root(tree, item) && send(tree, TVM_DELETEITEM, 0, item) != 0;
}

bool get(FN_CTLDATA& tree, std::int32_t item, sysfunc::variable to) {
    const std::optional<tree_view::item> found = tree_view::get(tree.window, item);
    return found && write_item(tree, to, item, *found);
}

bool set(FN_CTLDATA& tree, std::int32_t item, passed_object from) {
    const HWND window = tree.window;
    const std::optional<tree_view::item> old = tree_view::get(window, item);
    if (!old || !from) return false;
    const tree_view::item wanted = read_item(tree, from, old->data);
    if (!tree_view::set(window, item, wanted)) return false;
    return !(wanted.state & gui::TVIS_DROPHILITED) ||
           send(window, TVM_SELECTITEM, gui::TVGN_DROPHILITE, item) != 0;
}

std::int64_t find(HWND tree, relation way, std::int32_t item) {
    const std::int32_t found = tree_view::next(tree, static_cast<std::uint16_t>(way), item);
    return found ? found : -1;
}

std::int64_t item_at_pointer(FN_CTLDATA& tree) { return ctlmethods::tree_item_at_cursor(tree); }

template <std::uint32_t what>
bool select(HWND tree, std::int32_t item) {
    return send(tree, TVM_SELECTITEM, what, item) != 0;
}

bool edit_label(HWND tree, std::int32_t item) {
    if (!is_item(tree, item)) return false;
    SetFocus(tree);
    return send(tree, TVM_EDITLABELW, 0, item) != 0;
}

// An item without children isn't expanded.
bool expand(HWND tree, std::int32_t item) {
    const std::optional<tree_view::item> found = tree_view::get(tree, item);
    return found && (found->state & gui::TVIS_EXPANDED || found->children) &&
           tree_view::expand(tree, item, true);
}

// Notifies the parent after the item has collapsed, so that it can't refuse.
bool collapse(HWND tree, std::int32_t item) {
    if (!send(tree, TVM_EXPAND, gui::TVE_COLLAPSE, item)) return false;
    const std::optional<tree_view::item> found = tree_view::get(tree, item);
    const auto number = static_cast<std::uintptr_t>(GetDlgCtrlID(tree));
    gui::NMTREEVIEW told{{tree, number, TVN_ITEMEXPANDINGW}, gui::TVE_COLLAPSE, 0, item, 0, 0, {}};
    if (found) told.state = found->state;
    for (const std::int32_t code : {TVN_ITEMEXPANDINGW, TVN_ITEMEXPANDEDW}) {
        told.hdr.code = code;
        if (IsWindow(tree)) SendMessageW(GetParent(tree), WM_NOTIFY, number, reinterpret_cast<LPARAM>(&told));
    }
    return true;
}

bool expand_all(HWND tree, std::int32_t item) {
    if (!is_item(tree, item)) return false;
    tree_view::expand_all(tree, item);
    return true;
}

bool sort(FN_CTLDATA& tree, std::int32_t parent, sort_type how) {
    return is_item_or_root(tree.window, parent) && tree_view::sort(tree.window, parent, order_of(tree, how));
}

bool sort_all(FN_CTLDATA& tree, std::int32_t parent, sort_type how) {
    tree_view::order order = order_of(tree, how);
    order.all = true;
    return is_item_or_root(tree.window, parent) && tree_view::sort(tree.window, parent, order);
}

}  // namespace

OV_EXPORT std::uint32_t fnTVInsertItem(COB_THIS* session, std::uint32_t count) {
    return count == 4 ? call(session, count, answer::number, insert_label_after)
                      : call(session, count, answer::number, insert_item_after);
}
OV_SYSTEM_FUNCTION(fnTVInsertItemFirst, insert_at<tree_view::first>)
OV_SYSTEM_FUNCTION(fnTVInsertItemLast, insert_at<tree_view::last>)
OV_SYSTEM_FUNCTION(fnTVInsertItemSort, insert_at<in_order>)
OV_METHOD(fnTVDeleteItem, success, remove_item)
OV_METHOD(fnTVGetItem, success, get)
OV_METHOD(fnTVSetItem, success, set)
OV_METHOD(fnTVFindItem, number, find)
OV_METHOD(fnTVGetItemAtPointer, number, item_at_pointer)
OV_METHOD(fnTVSelectItem, success, select<gui::TVGN_CARET>)
OV_METHOD(fnTVSetDropHighlight, success, select<gui::TVGN_DROPHILITE>)
OV_METHOD(fnTVSetFirstVisible, success, select<gui::TVGN_FIRSTVISIBLE>)
OV_METHOD(fnTVEditLabel, success, edit_label)
OV_METHOD(fnTVExpandItem, success, expand)
OV_METHOD(fnTVCollapseItem, success, collapse)
OV_METHOD(fnTVExpandAll, success, expand_all)
OV_METHOD(fnTVSort, success, sort)
OV_METHOD(fnTVSortAll, success, sort_all)

void ctlmethods::sort_tree(FN_CTLDATA& tree) {
    if (const sort_type how = sort_type_of(tree); how != sort_type::unsorted) sort_all(tree, 0, how);
}

void ctlmethods::delete_selected_item(FN_CTLDATA& tree) {
    const std::int32_t item = tree_view::next(tree.window, gui::TVGN_CARET);
    if (item && visible_fields(tree).is_true(attribute::deleteitems)) remove_item(tree.window, item);
}

void ctlmethods::forget_tree_data(FN_CTLDATA& tree, std::intptr_t data) {
    tree.attached.get<row_values>().remove(data);
}

std::int32_t ctlmethods::tree_item_at_cursor(FN_CTLDATA& tree) {
    return static_cast<std::int32_t>(hit_at_cursor<gui::TVHITTESTINFO>(tree.window, TVM_HITTEST));
}

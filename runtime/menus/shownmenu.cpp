/*
 * Builds the menus that are shown from a script's menu object and keeps them findable. Making a
 * shown_menu walks through the object's parts, gives each a command and a record, and opens
 * submenus recursively. Each record is listed in the session's item_table by command and object,
 * and by menu number if it opens a menu; the lookups at the end read these lists. The destructor
 * takes the records out again, so a record found there is valid only while its shown_menu lives.
 */
#include "shownmenu.h"

#include "objmgr/classes.h"
#include "objmgr/objects.h"
#include "objmgr/sessionwindows.h"

namespace menus {

namespace {

// Toolbars and controls use the numbers below, the window layer those above.
constexpr std::uint16_t first_command = 10001, last_command = 0xEFFF;

// Whether an object is the item or contains it. Such a part opens no menu: it would contain itself.
bool is_around(const rtmen* item, const OB_OBJECT* object) {
    while (item && item->object != object) item = item->parent;
    return item;
}

}  // namespace

std::uint16_t item_table::next_command() {
    // True once the whole range is taken. Below that a free number exists, so the loop that
    // follows must end.
    if (by_command.size() > last_command - first_command) return 0;
    // Goes on from the last number and wraps at the end, so a number that was just given back
    // isn't the next to be used.
    do last_ = last_ < first_command || last_ == last_command ? first_command : last_ + 1;
    while (by_command.contains(last_));
    return last_;
}

// One object can be shown by several items, so there may be more than one record.
std::vector<rtmen*> item_table::of_object(OB_OBJECT* object) const {
    std::vector<rtmen*> found;
    const auto [first, end] = by_object.equal_range(object);
    for (auto each = first; each != end; ++each) found.push_back(each->second);
    return found;
}

item_table& table_of(COB_THIS* session) { return windows_of(session)->attached.get<item_table>(); }

bool is_menu(const OB_OBJECT* object) {
    return object && object->runtime_class && object->runtime_class->is_menu;
}

// The object manager and the table both keep addresses within `item`, so the record must not move
// until it is unlisted and its reference cleared.
void shown_menu::hold(rtmen& item, OB_OBJECT* object) {
    item.object = object;
    ob_insert_inst_ref_dbg(session_, object, &item.object, "rtmen", __LINE__);
    table_of(session_).by_object.emplace(object, &item);
}

// Makes the menu that an item opens. No script runs here.
bool shown_menu::open_from(rtmen& item, const gui::menu_look& above) {
    item.below = std::make_shared<gui::menu>();
    item.below->set_look(look_of(session_, item.object, above));
    item_table& table = table_of(session_);
    table.by_menu[item.below->number()] = &item;
    std::vector<OB_OBJECT*> parts = parts_of(session_, item.object);
    // Parts marked to be placed last go to the end. Both groups keep their order: A, B marked, C
    // becomes A, C, B.
    if (moves_marked_)
        std::stable_partition(parts.begin(), parts.end(), [&](OB_OBJECT* each) {
            return !fields_of(session_, each).is_true(attribute::placedlast);
        });
    for (OB_OBJECT* each : parts) {
        rtmen& part = items_.emplace_back();
        part.command = table.next_command();
        // The numbers have run out. The half-built menu is given up as a whole, and make destroys
        // it.
        if (!part.command) return false;
        part.window = item.window;
        // The top record isn't an item, so the parts directly below it have no parent. Walks up
        // the parents end there.
        part.parent = &item == &top_ ? nullptr : &item;
        part.stands_in_bar = is_bar_ && !part.parent;
        part.in = item.below;
        // The part isn't inserted yet, so the present size is the place it will get. Finding the
        // default item relies on this.
        part.place = static_cast<int>(item.below->items().size());
        table.by_command[part.command] = &part;
        const bool opens = !is_around(&item, each) && !parts_of(session_, each).empty();
        hold(part, each);
        // The submenu is filled before item_of is called, which looks at `below` to decide what
        // the item can be.
        if (opens && !open_from(part, item.below->look())) return false;
        item.below->insert(-1, item_of(session_, part));
    }
    return true;
}

std::unique_ptr<shown_menu> shown_menu::make(COB_THIS* session, OB_OBJECT* object, FN_CTLDATA* window,
                                             shown_as how) {
    std::unique_ptr<shown_menu> made(new shown_menu(session, how));
    const OB_RUNTIME_CLASS& its_class = *object->runtime_class;
    made->moves_marked_ =
        ob_is_class_inherited(session, class_handle(its_class.group->id, its_class.class_id));
    made->top_.window = window;
    made->hold(made->top_, object);
    // `object` must not be null. On failure null is returned, and the destructor removes what was
    // listed so far.
    return made->open_from(made->top_, {}) ? std::move(made) : nullptr;
}

void shown_menu::unlist(rtmen& item) {
    item_table& table = table_of(session_);
    table.by_command.erase(item.command);
    if (item.below) table.by_menu.erase(item.below->number());
    const auto [first, end] = table.by_object.equal_range(item.object);
    // Other items may show the same object, so the entry is matched by the record's address and
    // the others stay.
    const auto listed = std::find_if(first, end, [&](const auto& entry) { return entry.second == &item; });
    if (listed != end) table.by_object.erase(listed);
}

shown_menu::~shown_menu() {
    unlist(top_);
    // The records are unlisted before any reference is cleared, because unlist still needs
    // `object` to find their entries.
    for (rtmen& each : items_) unlist(each);
    for (rtmen& each : items_)
        if (each.object) ob_clear_instance_ref(session_, &each.object);
    if (top_.object) ob_clear_instance_ref(session_, &top_.object);
}

}  // namespace menus

rtmen* menus::record_of(COB_THIS* session, std::uint16_t command) {
    // The tables are attached to the session's windows; without these there is nothing to search.
    if (!windows_of(session)) return nullptr;
    const auto& all = menus::table_of(session).by_command;
    const auto found = all.find(command);
    return found == all.end() ? nullptr : found->second;
}

rtmen* menus::record_of(COB_THIS* session, OB_OBJECT* item) {
    if (!windows_of(session)) return nullptr;
    const auto& all = menus::table_of(session).by_object;
    // If several items show the object, this returns one of them; of_object gives them all.
    const auto found = all.find(item);
    return found == all.end() ? nullptr : found->second;
}

std::uint32_t menus::number_of(COB_THIS* session, OB_OBJECT* item) {
    const rtmen* found = menus::record_of(session, item);
    // An item answers with the number of the menu it stands in. Only the top record stands in none
    // and gives its own menu's number. 0 means that the object isn't shown.
    return found ? (found->in ? found->in : found->below)->number() : 0;
}

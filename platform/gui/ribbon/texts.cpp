// Menus and lists as the JSON texts that scripts keep them in. Each edit changes the document in place, so
// that it also keeps what we don't know.
#include "gui/controls/typeahead.h"
#include "gui/ribbon.h"

namespace gui::ribbon {

namespace json = shr::json;

namespace {

// The key of a menu's list of items, and of the list below one of these.
constexpr std::u16string_view menu_key = u"ribbonmenuitems";
constexpr std::size_t least_text = 3;  // shorter texts count as none

// A type that is missing, no integer, not above 0 or not below menu_item::types counts as usual,
// so callers can rely on a type in range.
int type_of(const json::document& document, json::item which) {
    const std::int64_t type = document.integer(document.find(which, u"itemtype")).value_or(menu_item::usual);
    return type > 0 && type < menu_item::types ? static_cast<int>(type) : menu_item::usual;
}

// Reads one member into its place; std::visit picks the overload by the type of the member. A
// member that is missing or of another type leaves the default of the item as it is.
struct member_reader {
    const json::document& from;
    json::item which;
    menu_item& to;

    void operator()(std::u16string menu_item::*place) {
        if (std::optional<std::u16string> text = from.string(which)) to.*place = std::move(*text);
    }
    void operator()(bool menu_item::*place) { to.*place = from.boolean(which).value_or(to.*place); }
    void operator()(int menu_item::*) {}  // at() has read the type
};

// Writes all members of an item, but removes texts that are empty. Only the member `text` is written even
// then.
struct member_writer {
    json::document& into;
    json::item which;
    std::u16string_view name;
    const menu_item& from;

    void operator()(std::u16string menu_item::*place) {
        if ((from.*place).empty() && place != &menu_item::text)
            into.remove(which, name);
        else
            into.set(which, name, std::u16string_view(from.*place));
    }
    void operator()(bool menu_item::*place) { into.set(which, name, from.*place); }
    void operator()(int menu_item::*place) { into.set(which, name, std::int64_t{from.*place}); }
};

// Writes the known members over whatever the item has and then puts its list below in order.
// Members with other names stay untouched.
void write(json::document& into, json::item which, const menu_item& given, bool is_top) {
    for (const property<menu_item>& each : properties_of_menu_items())
        std::visit(member_writer{into, which, each.name, given}, each.place);
    // Only a usual item at the top can have a list below it. Any other loses the one it had, so an
    // item that becomes a heading drops its items. A list that is already there stays with its
    // content.
    if (!is_top || given.type != menu_item::usual)
        into.remove(which, menu_key);
    else if (into.kind_of(into.find(which, menu_key)) != json::kind::array)
        into.set(which, menu_key, json::empty_array());
}

}  // namespace

stored_list::stored_list(std::u16string_view key) : key_(key) {
    (void)read({});  // no text is an empty list
}

// Leaves a document with an object as its root and an array under the key, whatever the text was,
// so the list can be used even after false. A text shorter than three characters gives an empty
// list and true; one that can't be read, or whose root is no object, gives an empty list and
// false.
bool stored_list::read(std::u16string_view text) {
    // The text that the document last gave needs no second reading.
    if (!text_.empty() && text == text_) return true;
    text_.clear();
    const bool is_none = text.size() < least_text;
    bool is_good =
        !is_none && document_.read(text).empty() && document_.kind_of(document_.root()) == json::kind::object;
    if (!is_good) document_.begin(json::empty_object());
    if (document_.kind_of(list()) == json::kind::array) return true;
    // Tells a missing key from one with a wrong value: {} gets an empty list and returns true, but
    // an object with a number under the key has that replaced and returns false.
    is_good = is_good && list() == json::no_item;
    document_.set(document_.root(), key_, json::empty_array());
    return is_good || is_none;
}

const std::u16string& stored_list::text() const {
    // The text is made when first asked for and then kept; an empty text_ means that it has to be
    // made.
    if (text_.empty()) text_ = document_.text(document_.root());
    return text_;
}

// Returns the list at the top or the one below an item, whose position counts from 1 while the
// document counts from 0. There is no list when the parent is missing, isn't of the usual type or
// has no array under the key.
json::item menu_text::list_of(int parent) const {
    const json::item all = list();
    if (parent == top) return all;
    const json::item above = document_.child(all, std::int64_t{parent} - 1);
    const json::item below = document_.find(above, menu_key);
    const bool has_list = document_.kind_of(below) == json::kind::array;
    return has_list && type_of(document_, above) == menu_item::usual ? below : json::no_item;
}

// A negative count becomes 0, so that loops over a missing list simply don't run.
int menu_text::count(int parent) const { return std::max(0, document_.count(list_of(parent))); }

// The position is widened before 1 is taken off, so that even the lowest int can't overflow.
std::optional<menu_item> menu_text::at(int parent, int position) const {
    const json::item found = document_.child(list_of(parent), std::int64_t{position} - 1);
    if (found == json::no_item) return std::nullopt;
    menu_item read;
    read.type = type_of(document_, found);
    for (const property<menu_item>& each : properties_of_menu_items())
        std::visit(member_reader{document_, document_.find(found, each.name), read}, each.place);
    return read;
}

int menu_text::insert(int parent, int position, const menu_item& given) {
    json::document& into = changing();
    json::item list = list_of(parent);
    // The first item below a usual one creates the list for it. If the key is there but holds
    // something other than an array, no list is made and the insertion is left to fail with -1.
    if (const json::item above = into.child(list_of(top), std::int64_t{parent} - 1);
        list == json::no_item && into.find(above, menu_key) == json::no_item &&
        type_of(into, above) == menu_item::usual)
        list = into.set(above, menu_key, json::empty_array());
    // The item starts as an empty object, since write() only sets and removes members of one that
    // exists.
    const json::item made = into.insert(list, std::int64_t{position} - 1, json::empty_object());
    if (made == json::no_item) return -1;
    write(into, made, given, parent == top);
    return position;
}

int menu_text::set(int parent, int position, const menu_item& given) {
    const json::item found = document_.child(list_of(parent), std::int64_t{position} - 1);
    // An item that is missing or no object is refused before changing() is called, so a failed
    // call edits nothing.
    if (document_.kind_of(found) != json::kind::object) return -1;
    write(changing(), found, given, parent == top);
    return 1;
}

int menu_text::remove(int parent, int position) {
    const json::item list = list_of(parent);
    // Returns how many items are left, so 0 is a success: the last one has gone. Failure is -1.
    return changing().remove(list, std::int64_t{position} - 1) ? document_.count(list) : -1;
}

std::optional<list_text::row> list_text::at(int position) const {
    const json::item found = document_.child(list(), std::int64_t{position} - 1);
    if (found == json::no_item) return std::nullopt;
    const std::int64_t picture = document_.integer(document_.find(found, u"pictureindex")).value_or(-1);
    // A picture counts from 1 to 32767; others, such as 0 or 40000, read as -1 for none. A missing
    // text reads as an empty one.
    return row{document_.string(document_.find(found, u"text")).value_or(std::u16string()),
               picture > 0 && picture <= INT16_MAX ? static_cast<int>(picture) : -1};
}

int list_text::insert(int position, const row& given) {
    const json::item made = changing().insert(list(), std::int64_t{position} - 1, json::empty_object());
    if (made == json::no_item) return -1;
    // Without a picture the member isn't written, and at() then reads -1.
    if (given.picture > 0) document_.set(made, u"pictureindex", std::int64_t{given.picture});
    document_.set(made, u"text", std::u16string_view(given.text));
    return position;
}

int list_text::remove(int position) {
    return changing().remove(list(), std::int64_t{position} - 1) ? count() : -1;
}

int list_text::find(std::u16string_view letters, int after) const {
    // Taking the value of at() without a check relies on rows from 0 to count() - 1, for each of
    // which an item exists.
    const auto text_of = [this](std::size_t row) { return at(static_cast<int>(row) + 1)->text; };
    // Rows count from 0 here but positions from 1, so both ways are shifted: after 3 goes in as 2,
    // and row 4 comes back as 5.
    const std::int64_t row =
        find_row(static_cast<std::size_t>(count()), std::int64_t{after} - 1, letters, text_of);
    return row < 0 ? -1 : static_cast<int>(row) + 1;
}

}  // namespace gui::ribbon

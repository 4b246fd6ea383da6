// Descriptions as JSON. Elements lie in arrays that are called after what they hold; those of a panel, which
// may be of several types, name theirs.
#include <algorithm>

#include "gui/ribbon/description.h"
#include "shr/json.h"

namespace gui::ribbon {

namespace json = shr::json;

namespace {

// The lists of a description. One that may hold several types has no type here.
struct list {
    std::u16string_view key, type;
};
constexpr std::u16string_view only_element = u"applicationbutton", type_key = u"type";
// The entry without a type matches whatever list_of() looks for, so it must stay last: an entry
// after it would never be found by type.
constexpr list lists[] = {{u"tabbuttons", u"tabbutton"},
                          {u"categories", u"category"},
                          {u"panels", u"panel"},
                          {u"ribbonmenuitems", u"ribbonmenuitem"},
                          {u"masteritems", u"masteritem"},
                          {u"recentitems", u"recentitem"},
                          {u"items", u""}};

const list& list_of(std::u16string_view type) {
    // The search can't run off the end, since the last entry matches every type. "panel" finds
    // "panels"; a type that isn't in the table finds "items".
    return *std::ranges::find_if(lists,
                                 [&](const list& each) { return each.type == type || each.type.empty(); });
}

// Writes the values as members of the object, then the elements below it, each by a call of its
// own.
void write(json::document& into, json::item object, const element& from) {
    for (const element::value& each : from.values)
        if (each.is_text)
            into.set(object, each.name, std::u16string_view(each.text));
        else
            into.set(object, each.name, json::json_text{each.text});
    for (const element& each : from.below) {
        if (each.type == only_element) {
            write(into, into.set(object, only_element, json::empty_object()), each);
            continue;
        }
        const list& its_list = list_of(each.type);
        json::item array = into.find(object, its_list.key);
        // The array is made for the first element of its kind and later ones join it. Elements of
        // different lists are thus grouped: panel, category, panel becomes one array of two panels
        // and one of a category, and their order across the lists is not kept.
        if (array == json::no_item) array = into.set(object, its_list.key, json::empty_array());
        const json::item made = into.add(array, json::empty_object());
        // Only the mixed list needs the type written. A row goes without, because read_list()
        // takes a missing type for a row.
        if (its_list.type.empty() && each.type != row_type)
            into.set(made, type_key, std::u16string_view(each.type));
        write(into, made, each);
    }
}

class reader {
  public:
    // Keeps a reference, so the document must outlive the reader.
    explicit reader(const json::document& from) : from_(from) {}

    // False when something of it has another form than it must have.
    bool read(json::item object, element& to, int depth = 0) {
        if (from_.kind_of(object) != json::kind::object) return false;
        // From deepest_element on, members are passed over and the element stays empty, which
        // still counts as good. This bounds the recursion however deeply the input is nested.
        for (int place = 0; place < from_.count(object) && depth < deepest_element; ++place) {
            const json::item member = from_.child(object, place);
            const std::u16string key = from_.key(member);
            const auto* const known =
                std::ranges::find_if(lists, [&](const list& each) { return each.key == key; });
            if (known != std::end(lists)) {
                if (!read_list(member, *known, to, depth)) return false;
            } else if (key == only_element) {
                to.below.push_back({key, {}, {}});
                // The reference to the new element stays valid during the call, which adds only to
                // that element's own lists.
                if (!read(member, to.below.back(), depth + 1)) return false;
            } else {
                read_value(member, key, to);
            }
        }
        return true;
    }

  private:
    bool read_list(json::item array, const list& known, element& to, int depth) {
        if (from_.kind_of(array) != json::kind::array) return false;
        for (int place = 0; place < from_.count(array); ++place) {
            const json::item each = from_.child(array, place);
            std::u16string type(known.type);
            // In the mixed list each element names its type; one that gives no string there
            // becomes a row.
            if (type.empty())
                type = from_.string(from_.find(each, type_key)).value_or(std::u16string(row_type));
            to.below.push_back({std::move(type), {}, {}});
            if (!read(each, to.below.back(), depth + 1)) return false;
        }
        return true;
    }

    // Keeps strings as text, and numbers and booleans as written with is_text false, so that
    // write() gives them back in the same form. Null, and objects or arrays under unknown keys,
    // are left out without failing the reading.
    void read_value(json::item member, const std::u16string& key, element& to) {
        const auto kind = from_.kind_of(member);
        if (const auto text = from_.string(member))
            to.values.push_back({key, *text});
        else if (kind == json::kind::number || kind == json::kind::boolean)
            to.values.push_back({key, from_.text(member), false});
    }

    const json::document& from_;
};

}  // namespace

std::string write_json(const element& root, shr::encoding how) {
    json::document made;
    made.begin(json::empty_object());
    // The whole description is a single member of the outer object, named root_type, where
    // read_json() looks for it.
    write(made, made.set(made.root(), root_type, json::empty_object()), root);
    return made.bytes(made.root(), how);
}

std::optional<element> read_json(std::string_view bytes) {
    json::document given;
    element root{std::u16string(root_type), {}, {}};
    if (!given.read_bytes(bytes).empty()) return std::nullopt;
    // A failed reading may leave root half filled; it is dropped then, and the caller gets
    // nothing.
    const bool is_good = reader(given).read(given.find(given.root(), root_type), root);
    return is_good ? std::optional(std::move(root)) : std::nullopt;
}

}  // namespace gui::ribbon

// What each kind of item has, as tables that records and descriptions are read and written by.
#include <algorithm>

#include "gui/ribbon.h"

namespace gui::ribbon {

namespace {

// Lets a set of kinds fit into one number, so kinds must stay below the number of bits in an
// unsigned.
constexpr unsigned bit(kind which) { return 1u << static_cast<unsigned>(which); }
// Found by the number of the kind, so the order must be that of the enumeration. The count of
// names also sets how many tables there are.
constexpr std::u16string_view names[] = {
    u"applicationbutton", u"tabbutton",   u"category", u"panel",    u"group",
    u"largebutton",       u"smallbutton", u"checkbox", u"combobox", u"spin"};

struct row {
    unsigned kinds;
    property<item> what;
};

std::vector<row> all_rows() {
    // These constants are the words that properties.def uses to say which kinds have a property.
    // `all` relies on spin being the last kind: as number 9 it has the bit 512, and 512 * 2 - 1
    // sets all ten bits.
    constexpr unsigned applicationbutton = bit(kind::application_button), panel = bit(kind::panel),
                       group = bit(kind::group), checkbox = bit(kind::check_box),
                       combobox = bit(kind::combo_box), spin = bit(kind::spin), all = bit(kind::spin) * 2 - 1,
                       buttons = bit(kind::tab_button) + bit(kind::large_button) + bit(kind::small_button),
                       acting = buttons + checkbox + combobox + spin;
    std::vector<row> rows;
// Each entry of the list becomes a row with the member's name as text and a pointer to the member.
// The usual value is not needed here.
#define OV_PROPERTY(type, name, usual, kinds) rows.push_back({kinds, {u"" #name, &item::name}});
#include "gui/ribbon/properties.def"
#undef OV_PROPERTY
    // Names are written without underscores: picture_name becomes "picturename". The names in the
    // lists below must be spelt so, too.
    for (row& each : rows) std::erase(each.what.name, u'_');
    return rows;
}

using table = std::vector<property<item>>;
std::vector<table> tables_by_kind() {
    std::vector<table> tables(std::size(names));
    for (const row& each : all_rows())
        for (std::size_t which = 0; which < tables.size(); ++which)
            if (each.kinds & bit(static_cast<kind>(which))) tables[which].push_back(each.what);
    return tables;
}

// The texts that programs give go to the first of these that the kind has.
constexpr std::u16string_view titles[] = {u"text", u"label", u"tag"}, events[] = {u"clicked", u"tag"},
                              pictures[] = {u"picturename"};
constexpr std::span<const std::u16string_view> given_texts[] = {titles, events, pictures};

// Takes the first wish that the kind has and leaves the others alone; when it has none, the text
// is dropped. The property found must be a string, or std::get throws.
void set_text(item& to, std::span<const std::u16string_view> wishes, const std::u16string& text) {
    for (const std::u16string_view wish : wishes)
        for (const property<item>& each : properties_of(to.kind))
            if (each.name == wish) {
                to.*std::get<std::u16string item::*>(each.place) = text;
                return;
            }
}

}  // namespace

std::u16string_view name_of(kind which) { return names[static_cast<std::size_t>(which)]; }

std::span<const property<item>> properties_of(kind which) {
    // Built on the first call and never changed afterwards, so the spans stay valid while the
    // program runs.
    static const std::vector<table> tables = tables_by_kind();
    return tables[static_cast<std::size_t>(which)];
}

std::span<const property<menu_item>> properties_of_menu_items() {
    static const property<menu_item> all[] = {
        {u"itemtype", &menu_item::type},     {u"text", &menu_item::text},
        {u"tag", &menu_item::tag},           {u"picturename", &menu_item::picture_name},
        {u"clicked", &menu_item::clicked},   {u"selected", &menu_item::selected},
        {u"shortcut", &menu_item::shortcut}, {u"checked", &menu_item::checked},
        {u"enabled", &menu_item::enabled},   {u"visible", &menu_item::visible}};
    return all;
}

// Texts come in the order title, event, picture. Groups take only the first, and texts beyond the
// third are ignored. For the title of a field, subspan(1) skips "text", so the search starts at
// "label", which is also what title() returns for it.
item::item(ribbon::kind which, std::span<const std::u16string> texts) : kind(which) {
    const std::size_t count = which == ribbon::kind::group ? 1 : std::size(given_texts);
    for (std::size_t i = 0; i < std::min(count, texts.size()); ++i) {
        // Fields have a text, too, which their users write.
        set_text(*this, given_texts[i].subspan(is_field(which) && i == 0), texts[i]);
    }
}

const std::u16string& item::title() const {
    switch (kind) {
        case ribbon::kind::group: return tag;
        case ribbon::kind::combo_box:
        case ribbon::kind::spin: return label;
        default: return text;
    }
}

// The order is the same as for items, but every menu item has all three members, so no search is
// needed. Missing texts leave their members as they are.
menu_item::menu_item(std::span<const std::u16string> texts) {
    std::u16string menu_item::*const places[] = {&menu_item::text, &menu_item::clicked,
                                                 &menu_item::picture_name};
    for (std::size_t i = 0; i < std::min(std::size(places), texts.size()); ++i) this->*places[i] = texts[i];
}

}  // namespace gui::ribbon

/*
 * Copies ribbon items between the program's structures and the objects that scripts use. A table
 * connects system classes with kinds of items and lists their properties in field order; from it
 * fields_of builds, once, lists that pair field numbers with pointers to members. The templates
 * read and write walk such a list, so both directions share one description. item_of finds the
 * table entry by the object's class, while give finds it by the item's kind and creates an object
 * if the variable needs one. Menu items take the same path with a list of their own, but have no
 * handle and are not created here.
 */
#include "records.h"

#include "objmgr/linker.h"
#include "systemtypes/ribbon.h"

namespace ribbon {

namespace {

using namespace system_type;

// The properties that the fields of a class hold, in the order of the fields. An item's first field is its
// handle, which is left out here.
struct record_class {
    std::uint16_t id;
    kind which;
    std::u16string_view fields;
};
// Shared by tab, large and small buttons, so these three classes must keep the same fields in the
// same order.
constexpr std::u16string_view button_fields =
    u"checked defaultcommand enabled picturename tag text tip tiptitle clicked selected shortcut visible "
    u"menu";
// A name's place in its text is its field number, starting at 1: for a category, enabled is 1, tag
// 2, text 3 and visible 4. Adding or removing a name shifts those behind it, so the texts have to
// follow the classes exactly. The order of the entries themselves is free, since they are looked
// up by id or kind.
constexpr record_class classes[]{
    {ribbonapplicationbuttonitem::id, kind::application_button,
     u"enabled picturename tag visible masteritems recentitems recenttitle"},
    {ribbontabbuttonitem::id, kind::tab_button, button_fields},
    {ribboncategoryitem::id, kind::category, u"enabled tag text visible"},
    {ribbonpanelitem::id, kind::panel, u"enabled picturename tag text visible"},
    {ribbongroupitem::id, kind::group, u"enabled separator tag visible"},
    {ribbonlargebuttonitem::id, kind::large_button, button_fields},
    {ribbonsmallbuttonitem::id, kind::small_button, button_fields},
    {ribboncheckboxitem::id, kind::check_box,
     u"checked enabled tag text thirdstate threestate tip tiptitle clicked selected shortcut visible"},
    {ribboncomboboxitem::id, kind::combo_box,
     u"allowedit autosize flag3 enabled label picturename flag7 flag8 - tag text labelwidth width height tip "
     u"tiptitle shortcut modified selectionchanged visible listitems boxpicturelist selectedposition"},
    {ribbonspinitem::id, kind::spin,
     u"allowedit enabled changed - label - - flag8 - flag10 tag text tip visible tiptitle"},
};
// Menu items have no handle, so these fields are counted from 0, not from 1.
constexpr std::u16string_view menu_item_fields =
    u"checked clicked enabled itemtype picturename selected tag text shortcut visible";

// Pairs a field's number in the script object with the property it holds. The property's `place`
// is a pointer to the member of Owner, which lets read and write work without knowing the names.
template <class Owner>
struct field {
    std::uint32_t number;
    gui::ribbon::property<Owner> what;
};

// A dash in `names` stands for a field without a property.
template <class Owner>
std::vector<field<Owner>> fields_of(std::u16string_view names, std::uint32_t first,
                                    std::span<const gui::ribbon::property<Owner>> all) {
    std::vector<field<Owner>> found;
    // The number advances for a dash or an unknown name as well, so later fields keep their
    // numbers. In "allowedit enabled changed - label", counted from 1, label is field 5. A
    // misspelt name is skipped silently, just like a dash.
    for (std::uint32_t number = first; !names.empty(); ++number) {
        const std::u16string_view name = names.substr(0, names.find(u' '));
        // Removes the name and the space behind it. The last name has no space, so the minimum
        // keeps the removal within the text: for "text" it is 4, not 5.
        names.remove_prefix(std::min(name.size() + 1, names.size()));
        const auto its = std::ranges::find(all, name, &gui::ribbon::property<Owner>::name);
        if (its != all.end()) found.push_back({number, *its});
    }
    return found;
}

using item_fields = std::vector<field<item>>;
const item_fields& fields_of(const record_class& which) {
    // Built on the first call and kept from then on; the language makes this initialization safe
    // between threads.
    static const auto all = [] {
        std::array<item_fields, std::size(classes)> made;
        for (std::size_t i = 0; i < made.size(); ++i)
            made[i] = fields_of(classes[i].fields, 1, gui::ribbon::properties_of(classes[i].which));
        return made;
    }();
    // The index comes from the entry's address, so `which` must be an element of `classes` itself
    // and not a copy.
    return all[static_cast<std::size_t>(&which - classes)];
}

const std::vector<field<menu_item>>& fields_of_menu_items() {
    static const auto all = fields_of(menu_item_fields, 0, gui::ribbon::properties_of_menu_items());
    return all;
}

// A property is a text, a number or a truth value, and the type of its member pointer selects the
// branch. Here `text` and `number` point to the member pointer inside the variant, hence the
// double star. Truth values are stored as integers, and a value other than 0 counts as true.
template <class Owner>
void read(COB_THIS* session, OB_OBJECT* record, const std::vector<field<Owner>>& fields, Owner& to) {
    for (const auto& each : fields)
        if (const auto* const text = std::get_if<std::u16string Owner::*>(&each.what.place))
            to.** text = object_fields(session, record).text(each.number);
        else if (const auto* const number = std::get_if<int Owner::*>(&each.what.place))
            to.** number = ob_get_int_field(session, record, each.number);
        else
            to.*std::get<bool Owner::*>(each.what.place) =
                ob_get_int_field(session, record, each.number) != 0;
}

// Mirrors read. Numbers are cut to 16 bits for the integer field; the handle is not in these
// lists, and give stores it as a long.
template <class Owner>
void write(COB_THIS* session, OB_OBJECT* record, const std::vector<field<Owner>>& fields, const Owner& from) {
    for (const auto& each : fields)
        if (const auto* const text = std::get_if<std::u16string Owner::*>(&each.what.place))
            object_fields(session, record).set_text(each.number, from.**text);
        else if (const auto* const number = std::get_if<int Owner::*>(&each.what.place))
            ob_set_int_field(session, record, each.number, static_cast<std::int16_t>(from.**number));
        else
            ob_set_int_field(session, record, each.number, from.*std::get<bool Owner::*>(each.what.place));
}

// A null object is looked up as id 0, which is not found as long as no entry has that id. The
// result points into `classes`, as fields_of requires.
const record_class* class_of(COB_THIS* session, OB_OBJECT* record) {
    const std::uint16_t id = record ? ob_get_obinst_system_class(session, record) : std::uint16_t{};
    const auto found = std::ranges::find(classes, id, &record_class::id);
    return found == std::end(classes) ? nullptr : found;
}

constexpr std::uint32_t handle_field = 0;

// Returns the system class from which the variable's declared class inherits.
std::uint16_t declared_class(COB_THIS* session, const sysfunc::variable& held) {
    // The packet's type must be a class here, so callers ask takes_any first.
    const ot_refpak& packet = *held.packet();
    return ob_get_system_class(session, class_handle(packet.class_group, packet.type));
}

// True for a variable that no declared class restricts: its type isn't a class, or its flag says
// that it takes values of other types.
bool takes_any(const sysfunc::variable& held) {
    return !is_class_type(held.packet()->type) || held.packet()->flags & value_flag::takes_any;
}

OB_OBJECT* make_record(COB_THIS* session, const sysfunc::variable& to, const record_class& its) {
    ot_refpak* variable = to.packet();
    // The 0 stands for no declared class and sends such a variable past the direct creation below.
    const std::uint16_t declared = takes_any(to) ? std::uint16_t{} : declared_class(session, to);
    // The variable may be declared with a class of the program that inherits from the system class.
    if (declared == its.id) return ot_create_obinst_at_lval(session, &variable, 0, nullptr);
    // The class is created by name, so name_of has to supply the middle part: for
    // kind::large_button the result must be ribbonlargebuttonitem.
    const std::u16string name = u"ribbon" + std::u16string(gui::ribbon::name_of(its.which)) + u"item";
    OB_OBJECT* made = nullptr;
    if (!rt_create_obinst(session, name.c_str(), &made) || !made) return nullptr;
    // A variable declared with an ancestor of the item's class can hold the new object too, so the
    // test asks for descent, not for equality.
    if (takes_any(to) || ob_get_obinst_record(made)->descends_from(declared)) {
        to.set_object(made);
        return made;
    }
    // The object doesn't fit and no variable refers to it, so it is destroyed here; the script's
    // variable is left as it was.
    objmgr::destroy_unused(session, made);
    return nullptr;
}

}  // namespace

std::optional<kind> kind_held_by(COB_THIS* session, const sysfunc::variable& held) {
    // Such a variable can hold several kinds. One declared with a general ancestor class ends with
    // nothing as well, since its class isn't in the table.
    if (takes_any(held)) return {};
    const auto found = std::ranges::find(classes, declared_class(session, held), &record_class::id);
    return found == std::end(classes) ? std::nullopt : std::optional(found->which);
}

std::optional<item> item_of(COB_THIS* session, OB_OBJECT* record) {
    const record_class* const found = class_of(session, record);
    if (!found) return {};
    item made(found->which);
    // The handle is field 0 and a long, so it is read apart from the listed fields, which start at
    // 1.
    made.handle = ob_get_long_field(session, record, handle_field);
    read(session, record, fields_of(*found), made);
    return made;
}

std::optional<item> item_of(COB_THIS* session, OB_OBJECT* record, kind wanted) {
    std::optional<item> found = item_of(session, record);
    if (found && found->kind != wanted) found.reset();
    return found;
}

std::optional<menu_item> menu_item_of(COB_THIS* session, OB_OBJECT* record) {
    if (!record || ob_get_obinst_system_class(session, record) != ribbonmenuitem::id) return {};
    menu_item made;
    read(session, record, fields_of_menu_items(), made);
    // A script can put an arbitrary number in the itemtype field, so types outside 0 to
    // menu_item::types - 1 are refused before the item reaches a menu.
    return made.type >= 0 && made.type < menu_item::types ? std::optional(made) : std::nullopt;
}

OB_OBJECT* record_in(COB_THIS* session, const sysfunc::variable& held, std::uint16_t class_id) {
    OB_OBJECT* const object = sysfunc::object_in(held);
    return object && ob_get_obinst_system_class(session, object) == class_id ? object : nullptr;
}

bool give(COB_THIS* session, const sysfunc::variable& to, const item& given) {
    // The entry is used without a check, so a kind that is passed to give needs an entry in
    // `classes`.
    const auto its = std::ranges::find(classes, given.kind, &record_class::which);
    OB_OBJECT* record = record_in(session, to, its->id);
    // For a spin box the variable must hold an object already.
    if (!record && given.kind != kind::spin) record = make_record(session, to, *its);
    // Leaves before the first write, so a variable that can't hold the item stays unchanged.
    if (!record) return false;
    ob_set_long_field(session, record, handle_field, given.handle);
    write(session, record, fields_of(*its), given);
    return true;
}

bool give(COB_THIS* session, const sysfunc::variable& to, const menu_item& given) {
    OB_OBJECT* const record = record_in(session, to, ribbonmenuitem::id);
    if (record) write(session, record, fields_of_menu_items(), given);
    return record;
}

}  // namespace ribbon

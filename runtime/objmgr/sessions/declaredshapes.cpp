/*
 * Tells the other end in a text how this end declares the types of a call, and compares such a
 * text with the own declarations. declared_shapes writes one entry for each type, ended by a
 * semicolon: a name and its members, each after a blank. Entries that begin with an equals sign
 * describe what comes back and the room of arguments. find_other_shape(), find_other_item() and
 * why_not_run() take the text apart with take_type() and split(), and return an empty text when
 * they find no conflict.
 */
#include "objmgr/declaredshapes.h"

#include <algorithm>
#include <charconv>

#include "objmgr/classes.h"
#include "objmgr/fields.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "objmgr/prototypes.h"
#include "shr/format.h"
#include "types/classplace.h"
#include "win/utf8.h"

namespace objmgr {

namespace {

// Names in the text are folded, so a name has to pass through here before it is compared with one
// that was told.
std::string folded(std::u16string_view name) { return win::to_utf8(shr::folded(name)); }

// Describes a type as far as the layout of a message depends on it.
std::string type_code(const declared_place& place) {
    // A class is just "c", since its entry tells the rest. Each dimension adds the distance of its
    // bounds: type number 3 with bounds 1 to 10 gives "3[9,", the same as 0 to 9. The distance is
    // taken in 64 bits, as it may exceed the range of a bound.
    std::string code = is_class_type(place.type) ? "c" : std::to_string(place.type);
    if (place.is_array) code += '[';
    for (const ob_array_bound& each : place.bounds)
        code += std::to_string(std::int64_t{each.upper} - each.lower) + ',';
    return code;
}

// Describes a type as far as the receiver of the value relies on it.
std::string answer_code(COB_THIS* session, const carrier& way, const declared_place& place) {
    std::string code = type_code(place);
    for (const ob_array_bound& each : place.bounds)
        if (way.tells_types()) code += std::to_string(each.lower) + ',';
    if (!is_class_type(place.type)) return code;
    const ob_class_hndl declared = class_declared(session, place.group, place.type);
    // The letter tells an enumeration, a copied structure and an object apart, so a structure
    // point becomes "cs.point". takes() relies on the letter standing before the dot, where it is
    // compared as part of the type.
    code += ob_is_class_enum(session, declared) ? "e." : way.copies(session, declared) ? "s." : "o.";
    const char16_t* const name = ob_class_name(session, declared);
    return name ? code + folded(name) : code;
}

std::string room_code(const value_record& place) {
    // Two decimal places give "{2". Unlimited room adds nothing, and told_room() reads a missing
    // brace as unlimited.
    const std::size_t room = room_of(place);
    return room == unlimited_room ? std::string() : '{' + std::to_string(room);
}
std::size_t told_room(std::string_view code) {
    std::size_t room = unlimited_room;
    if (const std::size_t at = code.find('{'); at != code.npos)
        std::from_chars(code.data() + at + 1, code.data() + code.size(), room);
    return room;
}

// Both texts start with a blank, or are empty, so they can be put directly behind a type's name.
struct shape {
    std::string members;                 // the fields or items, each with a blank before it
    std::string answers;                 // the fields by answer_code()
    std::vector<declared_place> fields;  // the fields of class types
};

// The members stay empty for a class whose objects are not copied and for one that can't be
// resolved. Callers take that as nothing to compare.
shape shape_of(COB_THIS* session, const carrier& way, ob_class_hndl type) {
    shape found;
    const auto add = [&found](const char16_t* name, char mark, const std::string& meaning) {
        (((found.members += ' ') += folded(name)) += mark) += meaning;
    };
    if (ob_is_class_enum(session, type)) {
        class_place place = place_of(session, type);
        const ob_class_entry* const record = resolved_record(session, place);
        for (unsigned i = 0; record && i < record->header->item_count; ++i) {
            const ob_enum_item& item = record->enum_items[i];
            add(place.group->types->enum_item_names.pool->text(item.name_offset), '=',
                std::to_string(item.value));
        }
        return found;
    }
    const OB_RUNTIME_CLASS* const its_class =
        way.copies(session, type) ? runtime_class_of(session, type) : nullptr;
    if (!its_class) return found;
    const std::vector<ob_field_info> fields = fields_of(session, *its_class);
    // Begins after the inherited system fields, so those are not part of the description.
    for (std::size_t i = its_class->record->ext->first_user_field; i < fields.size(); ++i) {
        const declared_place place = place_of_field(session, fields[i]);
        // Where values tell their types, the meaning is left empty and only names and number of
        // fields are compared.
        add(fields[i].name, ':', way.tells_types() ? std::string() : type_code(place));
        found.answers += ' ' + folded(fields[i].name) + ':' + answer_code(session, way, place) +
                         room_code(fields[i].initial);
        if (is_class_type(place.type)) found.fields.push_back({place.group, place.type});
    }
    return found;
}

struct member {
    std::string_view name, meaning;
};
// Expects a blank before each member: " x:3 y:5" gives x with ":3" and y with ":5". The meaning
// keeps its mark, by which items and fields are told apart. The views point into the text, which
// must outlive the result.
std::vector<member> split(std::string_view members) {
    std::vector<member> all;
    while (!members.empty()) {
        members.remove_prefix(1);
        const std::string_view each = members.substr(0, members.find(' '));
        const std::size_t end = std::min(each.find_first_of(":="), each.size());
        all.push_back({each.substr(0, end), each.substr(end)});
        members.remove_prefix(each.size());
    }
    return all;
}

// Whether both ends declare a type alike. Items of an enumeration may be missing at either end, and all names
// may differ.
bool is_alike(const std::vector<member>& told, const std::vector<member>& own) {
    const auto is_item = [](const member& each) { return each.meaning.starts_with('='); };
    const bool are_items = std::ranges::all_of(own, is_item);
    // Equal sizes also keep own[i] in range below, since fields are compared by position.
    if (!are_items && told.size() != own.size()) return false;
    for (std::size_t i = 0; i < told.size(); ++i) {
        const auto known = std::ranges::find(own, told[i].name, &member::name);
        if (is_item(told[i]) != are_items) return false;
        // An item known at both ends must have the same number. A field must have the same type at
        // its position, and a name known here must not stand elsewhere: x, y against y, x is
        // refused even with equal types, while a, b against x, y passes as renamed.
        if (are_items ? known != own.end() && known->meaning != told[i].meaning
                      : (known != own.end() && known != own.begin() + static_cast<std::ptrdiff_t>(i)) ||
                            own[i].meaning != told[i].meaning)
            return false;
    }
    return true;
}

struct told_type {
    std::string_view name, members;
};
// Splits off the first entry and moves told behind it: "point x:3;color red=0;" gives point with "
// x:3" and leaves the entry of color. An entry that begins with a blank has an empty name, and
// min() allows for a missing last semicolon.
told_type take_type(std::string_view& told) {
    const std::string_view type = told.substr(0, told.find(';'));
    told.remove_prefix(std::min(type.size() + 1, told.size()));
    const std::size_t end = std::min(type.find(' '), type.size());
    return {type.substr(0, end), type.substr(end)};
}

// Returns what the other end has told of the type, or nothing.
std::string_view members_told(std::string_view told, std::string_view name) {
    while (!told.empty())
        if (const told_type type = take_type(told); type.name == name) return type.members;
    return {};
}

ob_class_hndl class_named(COB_THIS* session, std::string_view name) {
    std::uint16_t group_id;
    if (name.empty()) return no_class_handle;
    const ob_class_hndl found = ob_global_reference(session, win::from_utf8(name).c_str(), &group_id);
    // The handle may still name a group when the class wasn't found, so callers get one value to
    // compare with.
    return class_of(found) == no_class ? no_class_handle : found;
}

// Finds what the caller can't take of the values that come back.
class answer_comparison {
  public:
    answer_comparison(COB_THIS* session, const carrier& way, std::string_view told)
        : session_(session), way_(way), told_(told) {}

    // Looks only at entries with an equals sign. One with nothing else in its name speaks of the
    // call: a member without a name is the result, a numbered one an argument's room, which
    // loses_part() reads. The others describe classes, and those unknown here are passed over.
    std::u16string find_other(const declared_place& result) {
        for (std::string_view rest = told_; !rest.empty();) {
            const told_type type = take_type(rest);
            if (!type.name.starts_with('=')) continue;
            const std::vector<member> members = split(type.members);
            if (type.name.size() == 1) {
                const bool is_result = !members.empty() && members[0].name.empty();
                if (is_result && !takes(members[0].meaning, ':' + type_code(result))) return u"the result";
                continue;
            }
            const ob_class_hndl own = class_named(session_, type.name.substr(1));
            if (own != no_class_handle && !takes_fields(members, own))
                return win::from_utf8(type.name.substr(1));
        }
        return {};
    }

  private:
    bool takes_fields(const std::vector<member>& told, ob_class_hndl own) {
        // Kept in a variable, because split() returns views into it.
        const std::string answers = shape_of(session_, way_, own).answers;
        // Compares position by position and needs equal numbers of fields; their names don't
        // matter.
        return std::ranges::equal(told, split(answers), [this](const member& theirs, const member& ours) {
            return takes(theirs.meaning, ours.meaning);
        });
    }
    // Whether the caller's place takes every value that this end's place can hold.
    bool takes(std::string_view told, std::string_view own) {
        // The colon belongs to it, since meanings keep their mark.
        static const std::string any = ':' + std::to_string(type_any);
        if (told == own || told == any || own == any) return true;  // only the value tells what an any holds
        const auto type_end = [](std::string_view code) {
            return std::min(code.find_first_of(".{"), code.size());
        };
        const std::size_t end = type_end(told);
        // Up to the dot or brace stand the type, the bounds and the kind of class, which must be
        // the same.
        if (told.substr(0, end) != own.substr(0, type_end(own))) return false;
        if (told.substr(end).starts_with('.') != own.substr(end).starts_with('.')) return false;
        // A simple type may have more room at the caller but not less: "{4" takes what "{2" can
        // hold, and not the other way round.
        return told.substr(end).starts_with('.') ? takes_class(told.substr(end + 1), own.substr(end + 1))
                                                 : told_room(told) >= told_room(own);
    }
    // Where values tell their types, this end's class must be the caller's or descend from it. Otherwise the
    // fields must be the same, under any class name.
    bool takes_class(std::string_view told, std::string_view own) {
        const ob_class_hndl given = class_named(session_, own);
        if (way_.tells_types()) {
            const ob_class_hndl wanted = class_named(session_, told);
            // A class that this end doesn't know can't be compared and passes.
            return wanted == no_class_handle || wanted == given ||
                   ob_is_class_descendant(session_, wanted, given);
        }
        // Compares each pair once, as a structure may have an array of its own kind.
        const std::pair both{std::string(told), std::string(own)};
        // Classes of the same name pass here, because find_other() compares them by their own
        // entry.
        if (told == own || std::ranges::find(compared_, both) != compared_.end()) return true;
        // When the stack runs short, the class counts as one that the caller can't take.
        if (!may_receive_deeper()) return false;
        // Noted before the fields are compared, or two structures that refer to themselves would
        // never end.
        compared_.push_back(both);
        for (std::string_view rest = told_; !rest.empty();)
            if (const told_type type = take_type(rest);
                type.name.starts_with('=') && type.name.substr(1) == told)
                return takes_fields(split(type.members), given);
        return true;
    }

    COB_THIS* const session_;
    const carrier& way_;
    const std::string_view told_;
    std::vector<std::pair<std::string, std::string>> compared_;  // classes of the caller and of this end
};

}  // namespace

void declared_shapes::add(const declared_place& place) {
    if (is_class_type(place.type)) add_class(class_declared(session_, place.group, place.type));
}

void declared_shapes::add(std::span<const ob_class_hndl> carried) {
    for (const ob_class_hndl each : carried) add_class(each);
}

void declared_shapes::add_routine(ob_group* group, const ob_prototype& prototype) {
    const declared_place result = declared_place::of_result(group, prototype);
    // While this is set, add_class() also writes the answers of the classes it meets. A class that
    // was added before is skipped together with its answers, so this function has to run before
    // the other add() calls.
    comes_back_ = true;
    // The result is the member without a name, as in "= :3;" for type number 3.
    if (result.type != type_void) text_ += "= :" + type_code(result) + ';';
    add(result);
    const std::span parameters(arguments_of(group, prototype), prototype.argument_count());
    for (const ob_prototype_argument& each : parameters)
        if (each.mode() == pass_reference) add({group, each.type});
    comes_back_ = false;
    // Arguments that don't come back are described only by their room.
    for (std::size_t i = 0; i < parameters.size(); ++i)
        if (parameters[i].mode() != pass_reference) add_room(i, as_place(parameters[i]));
}

// Arguments are numbered from 1, so the second one with 2 places ends in "{2;" after "= 2:" and
// its type. Unlimited room is written too, as an entry without a brace, because loses_part() finds
// no loss where nothing was told.
void declared_shapes::add_room(std::size_t argument, const value_record& declared) {
    if (declared.type == type_decimal || declared.type == type_blob)
        text_ += "= " + std::to_string(argument + 1) + ':' + std::to_string(declared.type) +
                 room_code(declared) + ';';
}

// Writes the attribute as the only field of a structure without a name.
void declared_shapes::add_attribute(const ob_field_info& attribute) {
    const declared_place place = place_of_field(session_, attribute);
    if (!way_.tells_types()) text_ += ' ' + folded(attribute.name) + ':' + type_code(place) + ';';
    // The attribute takes the part of the first argument, which is how why_not_stored() looks it
    // up.
    add_room(0, attribute.initial);
    add(place);
}

// Classes of the system are left out, since they are the same everywhere.
void declared_shapes::add_class(ob_class_hndl declared) {
    if (declared == no_class_handle || !is_class_type(class_of(declared)) ||
        is_system_class(class_of(declared)) || std::ranges::find(seen_, declared) != seen_.end())
        return;
    // Noted before the fields are followed, since they may lead back to this class.
    seen_.push_back(declared);
    const char16_t* const name = ob_class_name(session_, declared);
    // The class has no name, or the other end has told of it.
    if (!name || !members_told(told_, folded(name)).empty()) return;
    const shape found = shape_of(session_, way_, declared);
    if (found.members.empty()) return;  // the class of objects that are not copied
    ((text_ += folded(name)) += found.members) += ';';
    if (comes_back_ && !found.answers.empty()) text_ += '=' + folded(name) + found.answers + ';';
    // Classes of fields are described too, and with their answers while comes_back_ is set.
    for (const declared_place& each : found.fields) add(each);
}

// Classes that this end doesn't know are passed over. Without of_attribute, the entry without a
// name isn't compared. The name returned is the folded one from the text.
std::u16string find_other_shape(COB_THIS* session, const carrier& way, std::string_view told,
                                const declared_place* of_attribute) {
    while (!told.empty()) {
        const told_type type = take_type(told);
        if (type.name.starts_with('=')) continue;
        if (type.name.empty()) {
            const std::vector<member> told_attribute = split(type.members);
            if (of_attribute && !told_attribute.empty() &&
                told_attribute[0].meaning != ':' + type_code(*of_attribute))
                return win::from_utf8(told_attribute[0].name);
            continue;
        }
        const ob_class_hndl found = class_named(session, type.name);
        if (found == no_class_handle) continue;
        const std::string own = shape_of(session, way, found).members;
        // Equal texts need no splitting; only different ones are compared member by member.
        if (own != type.members && !is_alike(split(type.members), split(own)))
            return win::from_utf8(type.name);
    }
    return {};
}

void carried_items::add(std::u16string_view type, std::uint16_t number) {
    // Looks for the view first, so that a string is made only for a new type. The set keeps a
    // repeated number once.
    auto found = numbers_.find(type);
    if (found == numbers_.end()) found = numbers_.try_emplace(std::u16string(type)).first;
    found->second.insert(number);
}

// Returns the names of all items with this number.
static std::set<std::string_view> names_of(const std::vector<member>& items, std::uint16_t number) {
    // The text has signed numbers, so 65535 is looked up as "=-1".
    const std::string meaning = '=' + std::to_string(static_cast<std::int16_t>(number));
    std::set<std::string_view> names;
    for (const member& each : items)
        if (each.meaning == meaning) names.insert(each.name);
    return names;
}

// Compares only the items that are really sent, so enumerations may differ elsewhere.
std::u16string find_other_item(COB_THIS* session, const carrier& way, std::string_view told,
                               const carried_items& items) {
    for (const auto& [type_name, numbers] : items.by_type()) {
        const std::string name = folded(type_name);
        const std::string_view theirs = members_told(told, name);
        const ob_class_hndl found = theirs.empty() ? no_class_handle : class_named(session, name);
        if (found == no_class_handle) continue;
        const std::string ours = shape_of(session, way, found).members;
        if (theirs == ours) continue;
        const std::vector<member> their_items = split(theirs), our_items = split(ours);
        for (const std::uint16_t number : numbers) {
            const std::set their_names = names_of(their_items, number),
                           our_names = names_of(our_items, number);
            const auto is_ours = [&](std::string_view each) { return our_names.contains(each); };
            // One common name is enough, as several items may share a number. A number that
            // neither end names is no conflict either.
            if (std::ranges::any_of(their_names, is_ours) || (their_names.empty() && our_names.empty()))
                continue;
            // If 2 is green there and blue here, color.green is reported; this end's name serves
            // only when the other has none.
            const std::string_view item = *(their_names.empty() ? our_names : their_names).begin();
            return type_name + u'.' + win::from_utf8(item);
        }
    }
    return {};
}

// Whether the value needs room that the caller has declared and this end lacks, or a field in it was cut.
static bool loses_part(const arrived_call& call, std::size_t number, const value_record& place) {
    // Unless it is the cut argument, number must be an index within call.arguments.
    if (number == call.cut_argument) return true;
    if (!is_cut(place, call.arguments[number])) return false;
    const std::string name = std::to_string(number + 1);
    std::string_view told = call.told;
    while (!told.empty()) {
        const told_type type = take_type(told);
        const std::vector<member> members = type.name == "=" ? split(type.members) : std::vector<member>();
        // A cut counts as a loss only if the caller declared more room: 1.2345 is refused if the
        // caller has 4 places and this end 2, but not if both have 2.
        if (!members.empty() && members[0].name == name)
            return told_room(members[0].meaning) > room_of(place);
    }
    return false;
}

static std::u16string lacks_room(const std::u16string& name) {
    return name + u" can't be passed: the other end has room for fewer places or bytes";
}

std::u16string why_not_stored(const std::u16string& name, const value_record& field,
                              const arrived_call& call) {
    return loses_part(call, 0, field) ? lacks_room(name) : std::u16string();
}

std::u16string why_not_run(COB_THIS* session, const carrier& way, ob_group* group,
                           const ob_prototype& prototype, const arrived_call& call) {
    // The call may bring more or fewer arguments than are declared, and only those present at both
    // sides can be compared.
    const std::size_t count = std::min<std::size_t>(prototype.argument_count(), call.arguments.size());
    for (std::size_t i = 0; i < count; ++i) {
        const ob_prototype_argument& parameter = arguments_of(group, prototype)[i];
        if (loses_part(call, i, as_place(parameter)))
            return lacks_room(u"the argument " + parameter_name(group, parameter) + u" of " +
                              plain_name(group, prototype));
    }
    // Nobody takes the results of a call that isn't awaited, so what would come back needs no
    // check.
    if (!call.is_awaited) return {};
    // Asks first whether the answer can be carried at all, and only then whether the caller
    // declares it in the same way.
    if (std::u16string why = why_not_answered(session, way, group, prototype); !why.empty()) return why;
    const std::u16string other =
        answer_comparison(session, way, call.told).find_other(declared_place::of_result(group, prototype));
    return other.empty() ? other : declared_otherwise(other);
}

}  // namespace objmgr

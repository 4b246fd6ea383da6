#include "types.h"

#include "objmgr/objects.h"
#include "shr/textview.h"
#include "syntax/habits.h"
#include "values/any.h"
#include "values/convert.h"

namespace quillon {

namespace {

// Finds a type that is not the main type of its entry. It is known here as ENTRY`TYPE.
ob_class_id find_other_type(unit& unit, const char16_t* entry, const char16_t* word) {
    ob_class_id known =
        ob_type_reference(unit.session, unit.group, (std::u16string(entry) + u'`' + word).c_str());
    std::uint32_t status;
    return known != no_class ? known
                             : ob_decl_indirect_sec_class(unit.session, unit.group, entry, word, &status);
}

std::uint16_t look_up(unit& unit, const type_name& named) {
    std::uint16_t simple = ot_type_srch(named.word->c_str());
    if (simple != no_index) return simple;
    if (named.outer && named.outer->text == entry_of(unit.group))
        return ob_type_reference(unit.session, unit.group, named.word->c_str());
    if (named.outer)
        return promote(unit, unit.group, find_other_type(unit, named.outer->c_str(), named.word->c_str()));
    std::uint32_t status;
    const char16_t* word = named.word->c_str();
    if (named.word->text == entry_of(unit.group)) word = without_namespace(word);
    ob_class_id own = ob_get_local_class(unit.session, unit.group, word, as_type, &status);
    // A system enumeration gets the system's own id, which its items also have.
    ob_group* group = unit.group;
    ob_class_id there = own;
    bool is_system_enumeration = own != no_class && ob_class_indirect(unit.session, &group, &there) &&
                                 is_system_class(there) && ob_is_type_enum(unit.session, group, there);
    return is_system_enumeration ? there : promote(unit, unit.group, own);
}

}  // namespace

std::uint16_t find_type(unit& unit, const type_name& named) {
    if (!named.word) return no_class;
    if (named.outer) return look_up(unit, named);
    auto [known, is_new] = unit.known_types.try_emplace(named.word, no_class);
    if (is_new) known->second = look_up(unit, named);
    return known->second;
}

value_type type_of(unit& unit, const type_name& named, bool is_array,
                   std::span<const ob_array_bound> bounds) {
    value_type type{find_type(unit, named), is_array, 0, bounds};
    if (type.code == no_class) {
        auto [foreign, own] = habit_behind(named.word ? named.word->text : u"");
        if (!own.empty()) unit.errors.add(named.line, message::written_otherwise, {foreign, own});
        if (named.word) unit.errors.add(named.line, message::unknown_type, {named.word->text});
        return {};
    }
    if (named.detail < 0) return type;
    constexpr std::int32_t most_places = 30;
    if (type.code == type_decimal && named.detail > most_places)
        unit.errors.add(named.line, message::too_many_places);
    else if (type.code == type_decimal)
        type.detail = static_cast<std::uint8_t>(named.detail + 1);
    else if (type.code == type_blob)
        unit.errors.add(named.line, message::length_not_allowed);
    else
        unit.errors.add(named.line, message::detail_not_allowed);
    return type;
}

type_family family_of(unit& unit, std::uint16_t type) {
    if (!is_class_type(type)) return type_family::simple;
    auto [known, is_new] = unit.families.try_emplace(type, type_family::object);
    if (!is_new) return known->second;
    if (ob_is_class_enum(unit.session, class_handle(unit.group->id, type))) {
        known->second = type_family::enumeration;
    } else {
        std::uint16_t flags = ot_flags_for_type(unit.session, class_handle(unit.group->id, type));
        if (flags & value_flag::autoinstantiated) known->second = type_family::structure;
    }
    return known->second;
}

std::uint16_t promote(unit& unit, ob_group* group, std::uint16_t type) {
    if (!is_group_class(type)) return type;
    // An inherited type may have a second name here, such as ENTRY`TYPE. The id of that name is the one to
    // use.
    constexpr unsigned inherited = 2;
    const ob_lookup_entry* own = group == unit.group ? group->type_entry(type) : nullptr;
    if (own && own->reference_kind() != inherited) return type;
    COB_THIS* session = unit.session;
    if (ob_class_indirect(session, &group, &type) != 1) return no_class;
    if (is_system_class(type)) return type;
    const std::u16string word = ob_class_name(session, class_handle(group->id, type)), entry(entry_of(group));
    // The class may come from an earlier compilation of this entry.
    if (entry == entry_of(unit.group)) return ob_type_reference(session, unit.group, word.c_str());
    std::uint32_t status;
    if (objmgr::name_equal()(word, group->name())) {
        ob_class_id known = ob_get_local_class(session, unit.group, entry.c_str(), as_type, &status);
        ob_group* holder = unit.group;
        ob_class_id there = known;
        // A type of this entry may hide the other one.
        return ob_class_indirect(session, &holder, &there) == 1 && holder != unit.group ? known : no_class;
    }
    return find_other_type(unit, entry.c_str(), word.c_str());
}

std::u16string text_of(unit& unit, const value_type& type) {
    std::u16string text;
    if (type.code == type_void) return u"nothing";
    if (is_class_type(type.code)) {
        const char16_t* name = ob_class_name(unit.session, class_handle(unit.group->id, type.code));
        text = name ? name : u"object";
    } else {
        text = ot_get_class_name(unit.session, unit.group, type.code);
    }
    if (type.code == type_decimal && type.detail) text += u"{" + shr::digits(type.detail - 1) + u"}";
    if (!type.is_array) return text;
    text += u"[";
    for (const ob_array_bound& each : type.bounds) {
        if (&each != type.bounds.data()) text += u", ";
        if (each.lower != 1) text += shr::digits(each.lower) + u" to ";
        text += shr::digits(each.upper);
    }
    return text + u"]";
}

std::uint16_t flags_of(unit& unit, const value_type& type) {
    std::uint16_t flags =
        ot_flags_for_type(unit.session, class_handle(unit.group->id, type.code)) | value_flag::declared;
    if (type.detail && type.code == type_decimal)
        flags = static_cast<std::uint16_t>((flags & ~value_flag::detail) | (type.detail - 1) << 1);
    return type.is_array ? flags | value_flag::array : flags;
}

// Until a blob of fixed length has bytes, its variable holds their number.
void give_length(value_record& variable, const value_type& type) {
    if (!type.length) return;
    constexpr std::uint16_t fixed = 1 << 1;
    variable.flags = static_cast<std::uint16_t>((variable.flags & ~value_flag::detail) | fixed);
    variable.set_kind(storage_kind::inline32);
    variable.bits = type.length;
}

const ob_arraydef* bounds_of(unit& unit, const value_type& type) {
    if (!type.is_array) return nullptr;
    std::size_t count = std::max<std::size_t>(type.bounds.size(), 1);
    auto* made = static_cast<ob_arraydef*>(
        unit.memory.take(offsetof(ob_arraydef, bounds) + count * sizeof(ob_array_bound)));
    constexpr unsigned bounded = 1u << 14;
    made->dims = static_cast<std::uint16_t>(type.bounds.empty() ? 1 : bounded | type.bounds.size());
    made->item_flags = flags_of(unit, type.item());
    made->bounds[0] = {};
    std::copy(type.bounds.begin(), type.bounds.end(), made->bounds);
    return made;
}

std::span<const ob_array_bound> keep_bounds(unit& unit, const ob_arraydef& declared) {
    if (declared.kind() == 0) return {};
    const ob_array_bound* first = declared.bounds;
    return unit.memory.keep(std::vector<ob_array_bound>(first, first + declared.dimensions()));
}

value_type common_type(unit& unit, const value_type& a, const value_type& b) {
    if (a.is_array || b.is_array) return is_same_array(unit, a, b) ? a : value_type{};
    if (a.code == type_any || b.code == type_any) return {type_any};
    if (is_text(a.code) && is_text(b.code)) return a.code == b.code ? a : value_type{type_string};
    if (!is_number(a.code) || !is_number(b.code)) {
        if (a.code == b.code) return a;
        if (!is_class_type(a.code) || !is_class_type(b.code)) return {};
        if (relation_of(unit, a.code, b.code) == object_relation::none) return {};
        return relation_of(unit, a.code, b.code) == object_relation::fits ? b : a;
    }
    return {ot_math_type_convert(a.code, b.code)};
}

object_relation relation_of(unit& unit, std::uint16_t from, std::uint16_t to) {
    if (from == to) return object_relation::fits;
    if (!is_class_type(from) || !is_class_type(to) || family_of(unit, from) == type_family::enumeration ||
        family_of(unit, to) == type_family::enumeration)
        return object_relation::none;
    std::int32_t found = std::abs(ob_find_type_ancestor(unit.session, unit.group, to, unit.group, from));
    if (found == 1) return object_relation::fits;
    return found == 2 ? object_relation::may_fit : object_relation::none;
}

bool is_same_array(unit& unit, const value_type& a, const value_type& b) {
    if (!a.is_array || !b.is_array || a.bounds.size() != b.bounds.size()) return false;
    if (a.code != b.code && relation_of(unit, a.code, b.code) != object_relation::fits) return false;
    return std::equal(a.bounds.begin(), a.bounds.end(), b.bounds.begin(),
                      [](const ob_array_bound& x, const ob_array_bound& y) {
                          return x.lower == y.lower && x.upper == y.upper;
                      });
}

bool converts(unit& unit, const value_type& from, const value_type& to) {
    if (to.is(type_any) || from.is(type_any)) return true;
    // The items of an array can become the fields of a structure.
    if (from.is_array && from.bounds.size() < 2 && is_structure(unit, to)) return true;
    if (from.is_array != to.is_array) {
        const value_type &array = from.is_array ? from : to, &single = from.is_array ? to : from;
        return array.code == type_char && array.bounds.size() < 2 && single.code == type_string;
    }
    if (from.is_array) {
        // The items of an any array are looked at when the program runs.
        const bool is_related = from.code == type_any || (is_number(from.code) && is_number(to.code)) ||
                                (from.code == type_char && to.code == type_string) || from.code == to.code ||
                                relation_of(unit, from.code, to.code) == object_relation::fits;
        return is_related &&
               (to.bounds.empty() || from.bounds.size() < 2 || from.bounds.size() == to.bounds.size());
    }
    if (from.code == to.code) return true;
    if (is_number(from.code) && is_number(to.code)) return true;
    if (is_text(from.code) && is_text(to.code)) return true;
    return relation_of(unit, from.code, to.code) != object_relation::none;
}

std::u16string_view function_making(const value_type& from, const value_type& to) {
    const bool is_moment = from.code >= type_date && from.code <= type_datetime;
    if (from.is_array || to.is_array || !(is_number(from.code) || is_text(from.code) || is_moment)) return {};
    switch (to.code) {
        case type_string: return u"String(...)";
        case type_date: return is_number(from.code) ? u"Date(year, month, day)" : u"Date(...)";
        case type_time: return is_number(from.code) ? u"Time(hour, minute, second)" : u"Time(...)";
        case type_datetime: return is_number(from.code) ? u"DateTime(date, time)" : u"DateTime(...)";
        case type_int: return u"Integer(...)";
        case type_long: return u"Long(...)";
        case type_longlong: return u"Longlong(...)";
        case type_real: return u"Real(...)";
        case type_double: return u"Double(...)";
        case type_decimal: return u"Dec(...)";
        default: return {};
    }
}

std::u16string_view function_computing(operation operation, const value_type& left, const value_type& right) {
    if ((operation != operation::add && operation != operation::subtract) || left.is_array || right.is_array)
        return {};
    const bool is_date = left.code == type_date;
    if (!is_date && left.code != type_time) return {};
    if (is_number(right.code)) return is_date ? u"RelativeDate(date, days)" : u"RelativeTime(time, seconds)";
    if (operation == operation::add || left.code != right.code) return {};
    return is_date ? u"DaysAfter(from, to)" : u"SecondsAfter(from, to)";
}

std::u16string_view function_taking(const value_type& type) {
    if (type.is_array) return u"UpperBound(...)";
    return type.is(type_string) ? u"Len(...)" : u"";
}

}  // namespace quillon

#include "com/description.h"

#include <algorithm>

#include "shr/textview.h"
#include "win/utf8.h"

namespace com {

namespace {

// Added to the number of a member, it means all members with the same name.
constexpr DISPID any_of_name = 1 << 30;

// Whether this is the interface's name, or the part of it after the last dot.
bool is_named(const std::string& interface, std::u16string_view name) {
    const std::u16string whole = win::from_utf8(interface);
    const std::size_t dot = whole.rfind(u'.');
    return shr::same_name(whole, name) ||
           (dot != whole.npos && shr::same_name(std::u16string_view(whole).substr(dot + 1), name));
}

bool allows(const member& member, std::uint16_t flags) {
    const std::uint32_t wanted = flags & DISPATCH_PROPERTYPUTREF ? flags | DISPATCH_PROPERTYPUT : flags;
    return member.kinds & wanted;
}

bool takes(const member& member, std::uint16_t flags, std::size_t arguments) {
    if (!(member.kinds & INVOKE_FUNC)) return arguments == (flags & DISPATCH_PROPERTYPUT ? 1 : 0);
    const auto needed = std::ranges::count_if(member.parameters, [](const parameter& each) {
        return (each.flags & (PARAMFLAG_FIN | PARAMFLAG_FOPT)) == PARAMFLAG_FIN;
    });
    return arguments >= static_cast<std::size_t>(needed) && arguments <= member.parameters.size();
}

bool is_everywhere(const type_description& type) { return type.name.starts_with(u"org.freedesktop.DBus."); }

}  // namespace

std::optional<DISPID> type_description::find(std::u16string_view sought) const {
    auto found = std::ranges::find(members, sought, &member::name);
    if (found == members.end())
        found = std::ranges::find_if(members,
                                     [&](const member& each) { return shr::same_name(each.name, sought); });
    if (found != members.end()) {
        const auto has_name = [&](const member& each) { return shr::same_name(each.name, found->name); };
        return std::ranges::count_if(members, has_name) > 1 ? found->id | any_of_name : found->id;
    }
    const std::size_t dot = sought.rfind(u'.');
    if (dot == sought.npos) return std::nullopt;
    const std::u16string_view interface_name = sought.substr(0, dot), own_name = sought.substr(dot + 1);
    found = std::ranges::find_if(members, [&](const member& each) {
        return shr::same_name(each.name, own_name) && is_named(each.interface, interface_name);
    });
    return found == members.end() ? std::nullopt : std::optional(found->id);
}

const member* type_description::choose(DISPID sought, std::uint16_t flags, std::size_t arguments) const {
    const auto exact = std::ranges::find(members, sought, &member::id);
    if (exact != members.end()) return allows(*exact, flags) ? &*exact : nullptr;
    const auto named = std::ranges::find(members, sought & ~any_of_name, &member::id);
    if (!(sought & any_of_name) || named == members.end()) return nullptr;
    std::vector<const member*> fitting;
    for (const member& each : members)
        if (shr::same_name(each.name, named->name) && allows(each, flags)) fitting.push_back(&each);
    const auto preferred = [&](const member* each) { return is_named(each->interface, name); };
    const auto by_count = [&](const member* each) { return takes(*each, flags, arguments); };
    if (std::ranges::any_of(fitting, preferred))
        std::erase_if(fitting, [&](const member* each) { return !preferred(each); });
    auto chosen = std::ranges::find_if(fitting, by_count);
    if (chosen == fitting.end()) chosen = fitting.begin();
    return chosen == fitting.end() ? nullptr : *chosen;
}

type_description joined(std::u16string_view name, const library_description& interfaces) {
    type_description whole;
    whole.name = name;
    for (const bool is_last : {false, true})
        for (const auto& type : interfaces.types)
            if (is_everywhere(*type) == is_last)
                whole.members.insert(whole.members.end(), type->members.begin(), type->members.end());
    DISPID number = 0;
    for (member& each : whole.members) each.id = ++number;
    return whole;
}

}  // namespace com

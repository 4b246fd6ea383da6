#include "members.h"

#include <list>
#include <map>

#include "automation/objectgate.h"
#include "objmgr/attachments.h"
#include "objmgr/crossing.h"
#include "sysfunc/arguments.h"
#include "values.h"
#include "values/any.h"

namespace automation::net {

namespace {

// The session's `dotnet::place` for each name and kind of use. It remembers what the name meant last, so that
// the next call is quick.
struct known_places {
    std::map<std::u16string, dotnet::place, std::less<>> all[5];

    dotnet::place& find(dotnet::member kind, std::u16string_view name) {
        auto& of_kind = all[static_cast<std::size_t>(kind)];
        const auto found = of_kind.find(name);
        if (found != of_kind.end()) return found->second;
        return of_kind.emplace(name, dotnet::place{kind, std::u16string(name)}).first->second;
    }
};

finding send(COB_THIS* session, std::span<const value_record* const> given, sent_values& sent) {
    for (std::size_t i = 0; i < given.size(); ++i)
        if (!sent.set(i, *given[i]))
            return {dotnet::wrong_argument, u"A value of the type " +
                                                std::u16string(values::type_name(session, *given[i])) +
                                                u" can't be handed to .NET."};
    return {};
}

// Assigns a date or time without a VARIANT, which would be less exact. False for other values.
bool assign_moment(COB_THIS* session, own_value& value, ot_refpak* variable) {
    const std::uint16_t type = value.record().type;
    const bool is_moment = !value.record().is_null() && !value.record().is_array() &&
                           (type == type_date || type == type_time || type == type_datetime);
    if (!is_moment || variable->type != type || variable->flags & value_flag::takes_any) return false;
    objmgr::write_back(session, variable, value.record());
    return true;
}

// Converts the value to the variable's type and assigns it; a bounded array gets as many items as it has room
// for. Returns false when the value doesn't fit.
bool assign(COB_THIS* session, own_value& value, const value_record& variable) {
    if (assign_moment(session, value, variable.pointer<ot_refpak>())) return true;
    component_objects objects;
    const conversion convert(session, objects, decimals::kept);
    // As variants the items of an array keep their types, and null stays null.
    const VARTYPE passed = value.record().is_array() ? VT_ARRAY | VT_VARIANT : VT_VARIANT;
    com::variant changed;
    const bool is_there = !value.record().is_null();
    if (is_there && is_failure(convert.to_variant(value.record(), passed, misfit::refused, changed)))
        return false;
    return !is_failure(convert.to_variable(changed, variable.pointer<ot_refpak>(), surplus::left_out));
}

// Receives all that .NET has given before a script can run. A variable that was passed twice keeps the last.
finding write_back(COB_THIS* session, dotnet::runtime& home, std::span<const value_record* const> given,
                   std::span<const dotnet::cell> cells) {
    std::list<std::pair<const value_record*, own_value>> changed;
    for (std::size_t i = 0; i < given.size(); ++i) {
        if (!given[i]->is_packet() || cells[i].flags & dotnet::by_reference) continue;
        changed.emplace_back(std::piecewise_construct, std::tuple(given[i]), std::tuple(session));
        if (!receive(session, home, cells[i], changed.back().second)) return {dotnet::no_memory, u""};
    }
    bool fit = true;
    for (auto& [variable, value] : changed) fit &= assign(session, value, *variable);
    if (fit) return {};
    return {dotnet::wrong_argument, u"The method has run, but a variable can't hold what it has given."};
}

}  // namespace

finding use(COB_THIS* session, const instance& of, const member_use& wanted, own_value& result) {
    dotnet::runtime& home = of.home();
    sent_values sent(session, home, wanted.arguments.size());
    if (finding refused = send(session, wanted.arguments, sent); !refused.is_done()) return refused;
    dotnet::place& place = session->attached->get<known_places>().find(wanted.kind, wanted.name);
    dotnet::answer answer = home.call(of.object(), place, sent.cells());
    if (answer.status != dotnet::done) return {answer.status, std::move(answer.error)};
    if (!receive(session, home, answer.result, result)) return {dotnet::no_memory, u""};
    return write_back(session, home, wanted.arguments, sent.cells());
}

made_object make(COB_THIS* session, const dotnet::loaded& assembly, std::u16string_view class_name,
                 std::span<const value_record* const> arguments) {
    sent_values sent(session, *assembly.home, arguments.size());
    if (finding refused = send(session, arguments, sent); !refused.is_done()) return {std::move(refused), {}};
    dotnet::answer answer = assembly.home->make(assembly.assembly, class_name, sent.cells());
    if (answer.status != dotnet::done) return {{answer.status, std::move(answer.error)}, {}};
    return {{}, hold(session, *assembly.home, answer.result.bits)};
}

}  // namespace automation::net

#include "combus/names.h"

#include <algorithm>

#include "com/array.h"
#include "win/utf8.h"

namespace combus {

com::variant ask_bus(const std::shared_ptr<connection>& bus, const char* member,
                     std::vector<value> arguments) {
    answer told = call({bus, bus_name, "/org/freedesktop/DBus"}, {bus_name, member, std::move(arguments)});
    return told.values.size() == 1 ? std::move(told.values[0]) : com::variant();
}

namespace {

std::vector<std::u16string> list(const std::shared_ptr<connection>& bus, const char* member) {
    std::vector<std::u16string> names;
    const com::variant told = ask_bus(bus, member);
    if (told.vt != (VT_ARRAY | VT_BSTR)) return names;
    for (const BSTR each : com::array_items<BSTR>(*told.parray)) names.emplace_back(com::view(each));
    return names;
}

}  // namespace

bool is_running(const std::shared_ptr<connection>& bus, const std::string& name) {
    const com::variant told = ask_bus(bus, "NameHasOwner", {{"s", name}});
    return told.vt == VT_BOOL && told.boolVal;
}

com::transport::presence find_name(const std::shared_ptr<connection>& bus, const std::string& name) {
    using presence = com::transport::presence;
    if (is_running(bus, name)) return presence::running;
    const std::vector<std::u16string> startable = list(bus, "ListActivatableNames");
    return std::ranges::find(startable, win::from_utf8(name)) == startable.end() ? presence::unknown
                                                                                 : presence::startable;
}

std::vector<std::u16string> names_on(const std::shared_ptr<connection>& bus) {
    std::vector<std::u16string> names = list(bus, "ListNames");
    for (std::u16string& each : list(bus, "ListActivatableNames")) names.push_back(std::move(each));
    std::erase_if(names, [](const std::u16string& each) { return each.starts_with(u':'); });
    return names;
}

std::string owner_of(const std::shared_ptr<connection>& bus, const std::string& name) {
    const com::variant told = ask_bus(bus, "GetNameOwner", {{"s", name}});
    return told.vt == VT_BSTR ? win::to_utf8(com::view(told.bstrVal)) : std::string();
}

}  // namespace combus

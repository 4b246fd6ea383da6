#include "combus/toldvalues.h"

#include <algorithm>

namespace combus {

namespace {

std::vector<value>& inside(value& of) { return std::get<std::vector<value>>(of.held); }
const std::vector<value>& inside(const value& of) { return std::get<std::vector<value>>(of.held); }

const std::string& name_of(const value& entry) { return std::get<std::string>(inside(entry)[0].held); }

value without_objects(value copy) {
    if (const auto* const object = std::get_if<com::reference<IUnknown>>(&copy.held)) {
        copy.held = std::uint64_t{reinterpret_cast<std::uintptr_t>(object->get())};
    } else if (auto* const values = std::get_if<std::vector<value>>(&copy.held)) {
        for (value& each : *values) each = without_objects(std::move(each));
    }
    return copy;
}

}  // namespace

told_values::by_name told_values::names_in(const value& all) {
    by_name result;
    for (const value& entry : inside(all)) result.emplace(name_of(entry), without_objects(inside(entry)[1]));
    return result;
}

void told_values::keep(const std::string& peer, const value& all) {
    by_name known = names_in(all);
    if (known.empty()) return;  // those of another interface
    const std::scoped_lock holding(lock_);
    by_peer_[peer] = std::move(known);
}

bool told_values::are_kept_by(const std::string& peer) const {
    const std::scoped_lock holding(lock_);
    return by_peer_.contains(peer);
}

std::optional<std::vector<value>> told_values::take_changes(const std::string& peer,
                                                            const std::string& interface, value all) {
    by_name now = names_in(all);
    std::vector<value> gone;
    const std::scoped_lock holding(lock_);
    by_name& before = by_peer_[peer];
    for (const auto& [name, known] : before)
        if (!now.contains(name)) gone.push_back({"s", name});
    std::erase_if(inside(all), [&](const value& entry) {
        const auto known = before.find(name_of(entry));
        return known != before.end() && known->second == now[name_of(entry)];
    });
    before = std::move(now);
    if (inside(all).empty() && gone.empty()) return std::nullopt;
    std::vector<value> arguments;
    arguments.push_back({"s", interface});
    arguments.push_back(std::move(all));
    arguments.push_back({"as", std::move(gone)});
    return arguments;
}

void told_values::forget(const std::string& peer) {
    const std::scoped_lock holding(lock_);
    by_peer_.erase(peer);
}

}  // namespace combus

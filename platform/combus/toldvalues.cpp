/*
 * Keeps for each peer the path where it read an object's properties and what it knows of their
 * values, so that a change message holds just what is new to it. keep() and take_changes() write a
 * peer's record, path_for() and is_known() consult it, and forget() drops it. names_in() turns a
 * dictionary of properties into records, and does so before the mutex that guards the map is
 * taken.
 */
#include "combus/toldvalues.h"

#include <algorithm>

namespace combus {

namespace {

std::vector<value>& inside(value& of) { return std::get<std::vector<value>>(of.held); }
const std::vector<value>& inside(const value& of) { return std::get<std::vector<value>>(of.held); }

const std::string& name_of(const value& entry) { return std::get<std::string>(inside(entry)[0].held); }

// An object becomes its address as a number, which is enough to compare and holds no reference.
// Lists are walked recursively, and `type` stays as it was.
value without_objects(value copy) {
    if (const auto* const object = std::get_if<com::reference<IUnknown>>(&copy.held)) {
        copy.held = std::uint64_t{reinterpret_cast<std::uintptr_t>(object->get())};
    } else if (auto* const values = std::get_if<std::vector<value>>(&copy.held)) {
        for (value& each : *values) each = without_objects(std::move(each));
    }
    return copy;
}

}  // namespace

told_values::by_name told_values::names_in(const value& all, const versions& of) {
    by_name result;
    for (const value& entry : inside(all)) {
        const auto found = of.find(name_of(entry));
        // Version 0 stands for no version: then the value itself is kept for comparing. With
        // version 4, say, an empty value is stored, and the versions alone decide whether two
        // records are equal.
        const std::uint64_t version = found == of.end() ? 0 : found->second;
        result.emplace(name_of(entry), known{version, version ? value() : without_objects(inside(entry)[1])});
    }
    return result;
}

void told_values::keep(const std::string& peer, const std::string& path, const value& all,
                       const versions& of) {
    by_name values = names_in(all, of);
    if (values.empty()) return;  // the peer has read another interface
    const std::scoped_lock holding(lock_);
    by_peer_[peer] = {path, std::move(values)};
}

std::string told_values::path_for(const std::string& peer) const {
    const std::scoped_lock holding(lock_);
    const auto found = by_peer_.find(peer);
    return found == by_peer_.end() ? std::string() : found->second.path;
}

bool told_values::is_known(const std::string& peer, const std::string& name, std::uint64_t version) const {
    const std::scoped_lock holding(lock_);
    const auto found = by_peer_.find(peer);
    if (!version || found == by_peer_.end()) return false;
    const auto told = found->second.values.find(name);
    return told != found->second.values.end() && told->second.version == version;
}

std::optional<std::vector<value>> told_values::take_changes(const std::string& peer,
                                                            const std::string& interface, value read,
                                                            const versions& of) {
    by_name now = names_in(read, of);
    std::vector<value> gone;
    const std::scoped_lock holding(lock_);
    by_name& before = by_peer_[peer].values;
    for (const auto& [name, version] : of) {
        const auto known = before.find(name);
        // A name is announced without its value when the peer knew it, `read` lacks it and the
        // version differs: known 3, now 4. Version 0 can't show that nothing changed, so such a
        // name goes to `gone` as well.
        if (known == before.end() || now.contains(name) || (version && known->second.version == version))
            continue;
        gone.push_back({"s", name});
        before.erase(known);
    }
    std::erase_if(inside(read), [&](const value& entry) {
        const auto known = before.find(name_of(entry));
        return known != before.end() && known->second == now[name_of(entry)];
    });
    // This comes after the comparison above, which needs the old records and the values still in
    // `now`.
    for (auto& [name, value] : now) before[name] = std::move(value);
    if (inside(read).empty() && gone.empty()) return std::nullopt;
    std::vector<value> arguments;
    arguments.push_back({"s", interface});
    arguments.push_back(std::move(read));
    arguments.push_back({"as", std::move(gone)});
    return arguments;
}

void told_values::forget(const std::string& peer) {
    const std::scoped_lock holding(lock_);
    by_peer_.erase(peer);
}

}  // namespace combus

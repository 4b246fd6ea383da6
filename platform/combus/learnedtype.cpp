#include "combus/learnedtype.h"

#include <algorithm>

#include "com/signature.h"
#include "combus/dictionary.h"
#include "win/utf8.h"

namespace combus {

namespace {

constexpr std::string_view everywhere = "org.freedesktop.DBus.";

struct known_place {
    std::weak_ptr<connection> bus;
    std::string service, path;

    bool operator<(const known_place& other) const {
        if (bus.owner_before(other.bus)) return true;
        if (other.bus.owner_before(bus)) return false;
        return std::tie(service, path) < std::tie(other.service, other.path);
    }
};

struct all_types {
    std::mutex lock;
    std::map<known_place, std::shared_ptr<learned_type>> types;
};
all_types& all() {
    static auto* const types = new all_types;
    return *types;
}
// Limits the cache, since services may hand out a new path with each answer.
constexpr std::size_t most_types = 1'000;

// Makes the type's name of the path: `/org/example/Shop` gives `org.example.Shop`. Among members of one name,
// those of the interface with the type's name go first.
std::u16string name_of(const std::string& path) {
    std::u16string name = win::from_utf8(path.substr(1));
    std::ranges::replace(name, u'/', u'.');
    return name;
}

// A key that no other member has: methods and properties may share a name.
std::string key_of(const com::member& member) {
    return member.interface + (member.kinds & INVOKE_FUNC ? "()" : ".") + member.called;
}

HRESULT introspect(const place& object, com::library_description& interfaces) {
    const answer told = call(object, {"org.freedesktop.DBus.Introspectable", "Introspect"});
    if (told.status == DISP_E_EXCEPTION || told.status == DISP_E_MEMBERNOTFOUND)
        return told.is_by_bus ? E_FAIL : S_OK;
    if (FAILED(told.status)) return told.status;
    if (told.values.size() != 1 || told.values[0].vt != VT_BSTR) return S_OK;
    if (auto read = com::read_introspection(win::to_utf8(com::view(told.values[0].bstrVal))))
        interfaces = std::move(*read);
    return S_OK;
}

}  // namespace

std::shared_ptr<learned_type> learned_type::of(const place& object) {
    const std::scoped_lock holding(all().lock);
    auto& types = all().types;
    if (types.size() >= most_types) types.clear();
    auto& found = types[{object.bus, object.service, object.path}];
    if (!found) found = std::make_shared<learned_type>();
    return found;
}

HRESULT learned_type::get(const place& object, description& known) {
    {
        const std::scoped_lock holding(lock_);
        known = known_;
    }
    return known ? S_OK : learn_again(object, known);
}

HRESULT learned_type::learn_again(const place& object, description& known) {
    com::library_description interfaces;
    if (const HRESULT asked = introspect(object, interfaces); FAILED(asked)) return asked;
    com::type_description type = com::joined(name_of(object.path), interfaces);
    const std::scoped_lock holding(lock_);
    interfaces_.clear();
    for (const auto& each : interfaces.types) interfaces_.push_back(win::to_utf8(each->name));
    known = keep(std::move(type));
    return S_OK;
}

// Numbers the members; the caller holds `lock_`. A type without any isn't kept: some may come later.
learned_type::description learned_type::keep(com::type_description type) {
    for (const com::member& each : properties_)
        if (std::ranges::find(type.members, key_of(each), key_of) == type.members.end())
            type.members.push_back(each);
    for (com::member& each : type.members)
        each.id = ids_.try_emplace(key_of(each), static_cast<DISPID>(ids_.size()) + 1).first->second;
    const bool is_empty = type.members.empty();
    description made = std::make_shared<const com::type_description>(std::move(type));
    if (!is_empty) known_ = made;
    return made;
}

HRESULT learned_type::learn_properties(const place& object, description& known) {
    std::vector<std::string> interfaces;
    {
        const std::scoped_lock holding(lock_);
        if (has_asked_for_properties_) return S_OK;
        interfaces = interfaces_;
    }
    std::vector<com::member> properties;
    for (const std::string& interface : interfaces) {
        if (interface.starts_with(everywhere)) continue;
        const answer told = call(object, {"org.freedesktop.DBus.Properties", "GetAll", {{"s", interface}}});
        if (told.status == RPC_E_DISCONNECTED || told.status == RPC_E_CALL_CANCELED) return told.status;
        const auto values = told.values.size() == 1 && told.values[0].vt == VT_DISPATCH
                                ? com::reference(told.values[0].pdispVal).as<dictionary>()
                                : nullptr;
        if (!values) continue;
        for (const dictionary_entry& each : values->entries()) {
            if (each.key.vt != VT_BSTR) continue;
            com::member added;
            added.name = com::view(each.key.bstrVal);
            added.called = win::to_utf8(added.name);
            added.interface = interface;
            added.kinds = INVOKE_PROPERTYGET | INVOKE_PROPERTYPUT;
            added.signature = each.type;
            added.type = com::type_of(each.type);
            properties.push_back(std::move(added));
        }
    }
    const std::scoped_lock holding(lock_);
    has_asked_for_properties_ = true;
    properties_ = std::move(properties);
    if (known_) known = keep(*known_);
    return S_OK;
}

bool learned_type::has_interface(std::string_view name) {
    const std::scoped_lock holding(lock_);
    return std::ranges::any_of(interfaces_, [&](const std::string& each) {
        return name.empty() ? !each.starts_with(everywhere) : each == name;
    });
}

}  // namespace combus

// The instances of components that wait for a call to end. Each call carries them, so that one which comes
// back to such an instance is refused, in place of waiting for ever.
#pragma once

#include "objmgr/attachments.h"
#include "objmgr/session.h"
#include "orb/orb.h"

namespace appserver {

inline constexpr std::uint32_t chain_context = 0x4F560001;
inline constexpr std::size_t instance_id_size = 16;

// Of the call that a component's session serves: their ids, one behind the other.
struct call_chain {
    std::string instances;
};

inline std::vector<orb::service_context> contexts_of(COB_THIS* session) {
    const call_chain* const chain = session->attached->find<call_chain>();
    if (!chain || chain->instances.empty()) return {};
    return {{chain_context, chain->instances}};
}

inline std::string chain_in(const orb::caller& from) {
    for (const orb::service_context& each : from.contexts)
        if (each.id == chain_context) return each.data;
    return {};
}

inline bool is_in_chain(std::string_view chain, std::string_view instance) {
    for (; chain.size() >= instance_id_size; chain.remove_prefix(instance_id_size))
        if (chain.starts_with(instance)) return true;
    return false;
}

}  // namespace appserver

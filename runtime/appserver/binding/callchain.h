// What a call carries beside its arguments: the transaction that it belongs to, the caller's declarations
// (objmgr/declaredshapes.h), and the ids of the instances that wait for it. When it comes back to one of
// these, it is refused, since both would wait for ever.
#pragma once

#include "objmgr/attachments.h"
#include "objmgr/session.h"
#include "orb/orb.h"

namespace appserver {

class awaited_call;

inline constexpr std::uint32_t transaction_context = 0, chain_context = 0x4F560001,
                               shapes_context = 0x4F560002;
inline constexpr std::size_t instance_id_size = 16;

// Belongs to the call that a component's session serves, or to the transaction that a client has begun.
struct call_chain {
    std::string instances;            // the ids of the instances that wait, one behind the other
    std::string transaction;          // as transactioncontext.h packs it
    std::string of_client;            // the transaction that the caller has begun, and will end
    bool is_awaited = true;           // the caller wants an answer
    awaited_call* awaited = nullptr;  // belongs to the instance that serves the call
};

// Returns the service contexts of a new call. A posted call leaves out the instances: none waits for it.
inline std::vector<orb::service_context> contexts_of(COB_THIS* session, bool is_awaited) {
    std::vector<orb::service_context> all;
    const call_chain* const chain = session->attached->find<call_chain>();
    if (chain && is_awaited && !chain->instances.empty()) all.push_back({chain_context, chain->instances});
    if (chain && !chain->transaction.empty()) all.push_back({transaction_context, chain->transaction});
    return all;
}

inline std::string context_in(const orb::caller& from, std::uint32_t id) {
    for (const orb::service_context& each : from.contexts)
        if (each.id == id) return each.data;
    return {};
}
inline call_chain chain_in(const orb::caller& from) {
    return {context_in(from, chain_context), context_in(from, transaction_context), {}, from.waits};
}

// The id of the instance that makes the call; empty for a client that is no instance.
inline std::string caller_in_chain(std::string_view chain) {
    chain = chain.substr(0, chain.size() / instance_id_size * instance_id_size);
    return std::string(chain.substr(chain.size() - std::min(chain.size(), instance_id_size)));
}
inline bool is_in_chain(std::string_view chain, std::string_view instance) {
    for (; chain.size() >= instance_id_size; chain.remove_prefix(instance_id_size))
        if (chain.starts_with(instance)) return true;
    return false;
}

}  // namespace appserver

// Hosts that run Quillon components, perhaps in a transaction.
//
// The host that calls a component fills in the record of its session before the first call, and reads the
// vote when the transaction ends. All threads of the session share the record; they vote one after the other.
#pragma once

#include "objmgr/attachments.h"
#include "objmgr/session.h"

namespace server_host {

// Scripts use these numbers, so they must not change.
enum class kind : std::uint16_t {
    none = 0,
    application_server = 1,
    transaction_server = 2,
    bean_server = 3,
    application = 4,
    server = 5
};

struct record {
    kind host = kind::none;
    bool is_in_transaction = false;
    bool is_aborted = false;  // the transaction can only be rolled back

    // The component's vote, which counts until the next one.
    bool may_commit = true;
    bool is_done = false;  // the component keeps nothing for its next call
    bool commits() const { return may_commit && !is_aborted; }
    void vote(bool commits, bool done) {
        may_commit = commits;
        is_done = done;
    }
    // To be called after each call from outside. A failure, or a last vote that ends the work without a
    // commit, aborts the transaction for good. After a vote by `disablecommit` the next call decides.
    void end_call(bool has_failed) {
        is_aborted = is_aborted || (is_in_transaction && (has_failed || (is_done && !may_commit)));
    }
};

// Returns the attachment of a session, or of its nearest parent that has one. Null for none.
template <typename Type>
Type* nearest(COB_THIS* session) {
    for (; session; session = session->parent)
        if (Type* const found = session->attached->find<Type>()) return found;
    return nullptr;
}

// Returns what the host has filled in; an empty record without a host or a session.
inline const record& of(COB_THIS* session) {
    static constexpr record no_host;
    const record* const told = nearest<record>(session);
    return told ? *told : no_host;
}
// The record for the host to fill in, and for votes. A host that has several components in one program first
// attaches a record to the session of each.
inline record& of_hosted(COB_THIS* session) {
    record* const told = nearest<record>(session);
    return told ? *told : objmgr::root_of(session)->attached->get<record>();
}

// Whether a user may be there to answer a dialog.
inline bool shows_dialogs() {
    const kind host = of(rt_get_current_this()).host;
    return host == kind::none || host == kind::application;
}

}  // namespace server_host

// Whether the session runs a component of a server, where no script may end the run.
inline bool rt_in_server_component(COB_THIS* session) {
    const server_host::kind host = server_host::of(session).host;
    return host != server_host::kind::none && host != server_host::kind::application;
}

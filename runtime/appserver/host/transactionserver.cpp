// The functions of the classes `transactionserver` and `errorlogging`, by which a component's scripts use
// their server. Servers on D-Bus (comserver/) have neither log-ins nor a log.
#include <grp.h>
#include <pwd.h>

#include "../client/components.h"
#include "automation/dispatcher.h"
#include "automation/outcomes.h"
#include "log.h"
#include "objmgr/classes.h"
#include "objmgr/serverhost.h"
#include "server.h"
#include "sysfunc/arguments.h"
#include "systemtypes/ole.h"
#include "systemtypes/remote.h"
#include "win/utf8.h"

using namespace sysfunc;

namespace appserver {

namespace {

using server_host::kind;

// Returns null when the session is not served by an application server.
const hosted_place* place_of(COB_THIS* session) { return server_host::nearest<hosted_place>(session); }

// Votes on the end of the transaction. Gives 1, or -1 when the script is not part of a component.
std::uint32_t vote(COB_THIS* session, bool commits, bool done) {
    // The check comes first, so of_hosted() is reached only for a session that runs in a
    // component; a script elsewhere gets -1 and no vote is cast.
    const bool is_asked = rt_in_server_component(session);
    if (is_asked) server_host::of_hosted(session).vote(commits, done);
    return give_success(session, is_asked);
}

// A user belongs to a group in one of two ways: the group's entry lists the name, or the user's
// account has the group as its primary one. Both are looked up, since such an entry usually leaves
// out its primary members. An unknown group or user gives false.
bool is_in_group(const std::string& user, const std::string& name) {
    std::string members(1 << 14, '\0');
    char texts[1 << 14];
    group found;
    passwd account;
    group* is_found = nullptr;
    passwd* has_account = nullptr;
    // ERANGE means that the buffer was too small, so it doubles from 16384 to 32768 bytes and so
    // on until the entry fits. Any other error ends the loop with `is_found` still null.
    while (getgrnam_r(name.c_str(), &found, members.data(), members.size(), &is_found) == ERANGE)
        members.resize(2 * members.size());
    if (!is_found) return false;
    // The list ends with a null pointer, and its names lie in `members`, which must not change
    // while they are read.
    for (char** each = found.gr_mem; *each; ++each)
        if (user == *each) return true;
    return !getpwnam_r(user.c_str(), &account, texts, sizeof texts, &has_account) && has_account &&
           account.pw_gid == found.gr_gid;
}

// A log-in of the component at its own server, by which an object of the session finds other components.
struct own_components {
    // Tied to the script object that asked for the connection. It becomes null when that object is
    // destroyed, and components_for() then connects anew.
    std::shared_ptr<event_of_object> event;
    held_reference log_in;
    // The user that the log-in was made for, kept to notice when the session serves another one.
    std::string user;
    distrib::connect_properties properties;
    // components_for() lends this out as a plain pointer, which is invalid after the next leave().
    std::unique_ptr<distrib::other_server> reached;

    // Also works on an empty record, as components_for() calls it before the first connection too.
    // The connection goes before the log-in that it uses, and the log-in is taken off the adapter
    // while its reference still exists.
    void leave() {
        event = nullptr;
        reached = nullptr;
        if (log_in) orb::open_adapter()->remove(log_in.get());
        log_in = {};
    }
    ~own_components() { leave(); }
};

// Returns null when no application server serves the session. Callers use the result at once and
// do not keep it, since a later call for another object or user replaces it.
distrib::other_server* components_for(COB_THIS* session) {
    const hosted_place* const place = place_of(session);
    if (!place) return nullptr;
    own_components& own = session->attached->get<own_components>();
    OB_OBJECT* const asked = session->current_object;
    // There is one connection for each session, not for each object. When objects A, B and A ask
    // in turn, each of the three calls connects anew; when A asks twice in a row, the second call
    // reuses the first connection.
    if (own.reached && own.user == place->user && own.event && own.event->is_of(asked))
        return own.reached.get();
    own.leave();
    own.event =
        std::make_shared<event_of_object>(session, asked, system_type::transactionserver::slot::error);
    own.user = place->user;
    own.log_in = place->host->make_inner_log_in(own.user);
    own.properties.set(distrib::property::application, win::from_utf8(place->host->application()));
    // The server gets a copy of the reference, because leave() still needs the original to remove
    // the log-in from the adapter.
    own.reached =
        make_component_server(session, held_reference::copy_of(own.log_in.get()), own.event, own.properties);
    return own.reached.get();
}

// Returns an object that is connected to a new component, or null. An object that was made but
// could not be connected is destroyed here, as the caller never learns of it.
OB_OBJECT* open_automation_object(COB_THIS* session, const std::u16string& name) {
    OB_OBJECT* made = nullptr;
    if (!ob_instantiate_system_object(session, system_type::oleobject::id, &made)) return nullptr;
    automation::dispatcher* const dispatcher = automation::dispatcher_of(session, made);
    if (dispatcher && dispatcher->open_new(name.c_str()) == automation::outcome::ok) return made;
    ob_destroy_obinst(session, made);
    return nullptr;
}

// Gives 0 and sets the script's variable, or gives -1 and leaves the variable as it was.
std::uint32_t give_found(COB_THIS* session, const variable& target, OB_OBJECT* found) {
    if (found) target.set_object(found);
    return give_long(session, found ? 0 : -1);
}

}  // namespace

}  // namespace appserver

using namespace appserver;

OV_EXPORT std::uint32_t fn_txnservice_srvobj_create(COB_THIS* session, std::uint32_t) {
    return give_int(session, 0);
}
OV_EXPORT std::uint32_t fn_txnservice_srvobj_destroy(COB_THIS* session, std::uint32_t) {
    // Only the connection that was opened for this very object loses its event; one that another
    // object has opened since then stays usable. The log-in remains until components_for() next
    // replaces it or the record goes.
    if (own_components* const own = session->attached->find<own_components>();
        own && own->event && own->event->is_of(session->current_object))
        own->event = nullptr;
    ot_no_return_val(session);
    return 1;
}

OV_EXPORT std::uint32_t fn_txnservice_which_server(COB_THIS* session, std::uint32_t) {
    // Scripts see the numeric value of the enumerator, so renumbering server_host::kind would
    // change what they get.
    return give_int(session, static_cast<std::int16_t>(server_host::of(session).host));
}

// ---- the transaction

OV_EXPORT std::uint32_t fn_txnservice_set_complete(COB_THIS* session, std::uint32_t) {
    // The four voting functions differ only in two flags, whether to commit and whether the work
    // is done: true and true here, false and true for set_abort, true and false for enable_commit,
    // false and false for disable_commit.
    return vote(session, true, true);
}
OV_EXPORT std::uint32_t fn_txnservice_set_abort(COB_THIS* session, std::uint32_t) {
    return vote(session, false, true);
}
OV_EXPORT std::uint32_t fn_txnservice_enable_commit(COB_THIS* session, std::uint32_t) {
    return vote(session, true, false);
}
OV_EXPORT std::uint32_t fn_txnservice_disable_commit(COB_THIS* session, std::uint32_t) {
    return vote(session, false, false);
}
OV_EXPORT std::uint32_t fn_txnservice_is_in_txn(COB_THIS* session, std::uint32_t) {
    return give_boolean(session, server_host::of(session).is_in_transaction);
}
OV_EXPORT std::uint32_t fn_txnservice_is_txn_aborted(COB_THIS* session, std::uint32_t) {
    return give_boolean(session, server_host::of(session).is_aborted);
}

// ---- who calls

OV_EXPORT std::uint32_t fn_txnservice_is_security_enabled(COB_THIS* session, std::uint32_t) {
    const hosted_place* const place = place_of(session);
    return give_boolean(session, place && place->host->asks_application());
}
// Scripts run with the rights of the server: threads have no accounts of their own.
OV_EXPORT std::uint32_t fn_txnservice_impersonate_client(COB_THIS* session, std::uint32_t) {
    return give_int(session, -1);
}
OV_EXPORT std::uint32_t fn_txnservice_revert_to_self(COB_THIS* session, std::uint32_t) {
    return give_int(session, -1);
}
OV_EXPORT std::uint32_t fn_txnservice_is_impersonating(COB_THIS* session, std::uint32_t) {
    return give_boolean(session, false);
}
OV_EXPORT std::uint32_t fn_txnservice_is_caller_in_role(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::string role = win::to_utf8(given.text());
    // A null role gives null instead of false. The check follows the reading of the argument, and
    // comes before the role is used.
    if (given.has_null()) return give_null(session, type_boolean);
    const hosted_place* const place = place_of(session);
    // A role is the name of a group in the system's group database. That is searched only when the
    // application is asked about log-ins and the caller has a name; otherwise the caller is in no
    // role.
    return give_boolean(session, place && place->host->asks_application() && !place->user.empty() &&
                                     is_in_group(place->user, role));
}

// ---- the log

OV_EXPORT std::uint32_t fn_txnservice_log_create(COB_THIS* session, std::uint32_t) {
    // There is nothing to open or close: log_report() writes each text directly, without a handle.
    return give_long(session, 0);
}
OV_EXPORT std::uint32_t fn_txnservice_log_close(COB_THIS* session, std::uint32_t) {
    ot_no_return_val(session);
    return 1;
}
OV_EXPORT std::uint32_t fn_txnservice_log_report(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string_view text = given.text();
    // A null text, or a session without an application server, writes nothing, and the script is
    // not told.
    if (!given.has_null() && place_of(session)) log_line(text);
    ot_no_return_val(session);
    return 1;
}

// ---- other components

OV_EXPORT std::uint32_t fn_txnservice_get_local_connection(COB_THIS*, std::uint32_t) { return 0; }

OV_EXPORT std::uint32_t fn_txnservice_lookup(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const variable target = given.reference();
    std::u16string names[2];  // of the component and its home
    // Names that the script leaves out stay empty, so a call with only a component passes an empty
    // home to look_up().
    for (std::u16string& each : names)
        if (given.has_more()) each = given.text();
    if (given.has_null()) return give_null(session, type_int);
    // Under this kind of server components cannot be looked up by home, and the script gets -1 at
    // once; create_instance() does have a way there, by automation.
    if (server_host::of(session).host == kind::transaction_server) return give_int(session, -1);
    OB_OBJECT* found = nullptr;
    if (distrib::other_server* const own = components_for(session))
        static_cast<void>(  // the script gets -1 after a failure
            own->look_up(names[0], distrib::class_of_variable(session, target), names[1], found));
    return give_found(session, target, found);
}

OV_EXPORT std::uint32_t fn_txnservice_create_instance(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const variable target = given.reference();
    const std::u16string name(given.text());
    if (given.has_null()) return give_null(session, type_int);
    OB_OBJECT* made = nullptr;
    // The kind of server decides what the name means: a class for automation here, a component of
    // the application's own server below. `made` stays null when neither way exists.
    if (server_host::of(session).host == kind::transaction_server)
        made = open_automation_object(session, name);
    else if (distrib::other_server* const own = components_for(session))
        static_cast<void>(  // the script gets -1 after a failure
            own->create_instance(name, distrib::class_of_variable(session, target), made));
    return give_found(session, target, made);
}

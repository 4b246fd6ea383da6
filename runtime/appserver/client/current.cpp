// The functions of the class `corbacurrent`: transactions at an application server. When the session has
// begun one, its calls belong to it.
#include <map>

#include "../binding/callchain.h"
#include "../binding/transactioncontext.h"
#include "distrib/servers.h"
#include "objmgr/classes.h"
#include "objmgr/linker.h"
#include "objmgr/serverhost.h"
#include "orboptions.h"
#include "session.h"
#include "sysfunc/nativepart.h"
#include "systemtypes/remote.h"
#include "win/utf8.h"

using namespace sysfunc;

namespace appserver {

namespace {

constexpr std::uint32_t holder = system_type::corbacurrent::field::current;
constexpr char service_id[] = "IDL:omg.org/CosTransactions/TransactionFactory:1.0";

// The codes that scripts get. Their meaning depends on the function: -2 is not_connected from
// Init, but no_transaction from commit, rollback and resume. In code_of, -4 and -5 stand for
// heuristic outcomes instead.
enum outcome : std::int16_t {
    done = 0,
    failed = -1,
    not_connected = -2,
    no_transaction = -2,
    no_orb = -3,
    no_service = -4,
    other_service = -5
};

// Belongs to one script object, whereas the current transaction is in the session's call_chain.
// Two objects of a session therefore see the same transaction, but each needs its own Init and has
// its own time limit.
struct current_part {
    held_reference service;  // null until it has been found
    std::uint32_t time_limit = 0;
};
// Belongs to the session, so a transaction suspended through one object can be resumed through
// another. `last` only grows, so numbers are not used twice, and 0 stays free to mean that nothing
// was suspended.
struct suspended_transactions {
    std::map<std::int64_t, std::string> all;
    std::int64_t last = 0;
};

// Returns null while the object has no service.
current_part* usable_part(COB_THIS* session) {
    current_part* const part = part_of<current_part>(session, session->current_object, holder);
    return part && part->service ? part : nullptr;
}
call_chain& chain_of(COB_THIS* session) { return session->attached->get<call_chain>(); }

outcome reach(current_part& part, std::string server) {
    if (!orb_options().start()) return no_orb;
    if (server.find("://") == server.npos) server = "iiop://" + server;
    orb::handle found = 0;
    if (!orb::open_adapter()->find(server + "/TransactionService", found)) return no_service;
    held_reference service(found);
    bool is_so = false;
    if (!orb::open_adapter()->is_a(found, service_id, is_so)) return no_service;
    if (!is_so) return other_service;
    part.service = std::move(service);
    return done;
}

outcome reach_own_server(COB_THIS* session, current_part& part) {
    const bool is_hosted = server_host::of(session).host == server_host::kind::application_server;
    return is_hosted ? reach(part, "iiop://0:0") : not_connected;
}

outcome reach_server_of(COB_THIS* session, current_part& part, OB_OBJECT* connection) {
    // An object that isn't connected gives -2, a connection without a location -1.
    const distrib::connect_properties* const told = distrib::properties_when_connected(session, connection);
    if (!told) return not_connected;
    const std::u16string* const location = told->get(distrib::property::location);
    return location ? reach(part, win::to_utf8(*location)) : failed;
}

// Needs a service, as usable_part checks. The factory makes a control, the control tells its
// coordinator, and the coordinator gives the context, which is packed into the chain. The chain is
// written last, so a call that fails leaves it empty.
bool begin(current_part& part, call_chain& chain) {
    // Transactions don't nest: a second begin is refused until the first has ended or been
    // suspended.
    if (!chain.transaction.empty()) return false;
    held_reference control, coordinator;
    const std::uint32_t limit = part.time_limit;
    const orb::outcome made = orb::open_adapter()->invoke(
        part.service.get(), {.operation = "create",
                             .arguments = [limit](orb::stream& to) { to.write_ulong(limit); },
                             .reply =
                                 [&](const orb::outcome& so_far, orb::stream& from) {
                                     if (so_far) control = held_reference(from.read_object());
                                 }});
    if (!made || !ask_for_object(control.get(), "get_coordinator", {}, coordinator)) return false;
    std::optional<transaction_identity> told;
    const orb::outcome known = orb::open_adapter()->invoke(
        coordinator.get(),
        {.operation = "get_txcontext", .reply = [&](const orb::outcome& so_far, orb::stream& from) {
             if (so_far) told = transaction_identity::read(from);
         }});
    if (known && told) chain.transaction = told->packed();
    return !chain.transaction.empty();
}

// Looks for the name within the exception's id: "IDL:omg.org/CosTransactions/HeuristicMixed:1.0"
// contains HeuristicMixed and gives -5. A failure with none of the names gives -1.
std::int16_t code_of(const orb::outcome& ended) {
    constexpr std::pair<std::string_view, std::int16_t> codes[] = {{"NoTransaction", no_transaction},
                                                                   {"HeuristicRollback", -4},
                                                                   {"HeuristicCommit", -4},
                                                                   {"HeuristicMixed", -5},
                                                                   {"HeuristicHazard", -6}};
    if (ended) return done;
    for (const auto& [name, code] : codes)
        if (ended.exception_id.find(name) != std::string::npos) return code;
    return failed;
}

// Calls the terminator or the coordinator of the current transaction.
std::uint32_t ask(COB_THIS* session, held_reference transaction_identity::*target, const orb::request& call,
                  bool ends) {
    // No service gives -1 and no transaction -2; both are tested before the context is unpacked.
    // `target` then picks the terminator or the coordinator out of the unpacked identity.
    if (!usable_part(session)) return give_int(session, failed);
    call_chain& chain = chain_of(session);
    if (chain.transaction.empty()) return give_int(session, no_transaction);
    const std::optional<transaction_identity> current = transaction_identity::unpack(chain.transaction);
    if (!current) return give_int(session, failed);
    // With `ends`, the chain is cleared even after most failures, as a commit with a heuristic
    // outcome is over too. After bad_inv_order it is kept, so that a later call can still end the
    // transaction.
    const orb::outcome answer = orb::open_adapter()->invoke(((*current).*target).get(), call);
    // A component stays in the transaction of its client.
    if (ends && chain.transaction != chain.of_client && answer.status != orb::failure::bad_inv_order)
        chain.transaction.clear();
    return give_int(session, code_of(answer));
}

}  // namespace

}  // namespace appserver

using namespace appserver;

OV_EXPORT std::uint32_t fnCORBACurrentCreate(COB_THIS* session, std::uint32_t) {
    if (OB_OBJECT* const object = session->current_object)
        parts_of<current_part>(session).make(session, object, holder);
    ot_no_return_val(session);
    return 1;
}
OV_EXPORT std::uint32_t fnCORBACurrentDestroy(COB_THIS* session, std::uint32_t) {
    // The part holds no transaction, so one that has begun stays in the session's chain.
    return end_part<current_part>(session, holder);
}

OV_EXPORT std::uint32_t fnCORBACurrentInit(COB_THIS* session, std::uint32_t count) {
    current_part* const part = part_of<current_part>(session, session->current_object, holder);
    if (!part) return 0;
    // Dropped first, so that after a failed Init the object has no service rather than the former
    // one.
    part->service = {};
    if (count == 0) return give_int(session, reach_own_server(session, *part));
    if (count > 1) return give_int(session, failed);
    arguments given(session, count);
    if (given.next_type() == type_string) {
        const std::string server = win::to_utf8(given.text());
        // A search that fails still returns 1, with its code as the script's result; a null text
        // gives the script -1 and returns 0.
        give_int(session, given.has_null() ? failed : reach(*part, server));
        return !given.has_null();
    }
    const value_record* const value = given.value();
    // pointer() is reached only for a single, non-null value of a class type, so these tests must
    // stay in front of it.
    OB_OBJECT* const object = value && !value->is_null() && !value->is_array() && is_class_type(value->type)
                                  ? value->pointer<OB_OBJECT>()
                                  : nullptr;
    const bool is_connection =
        object && ob_get_obinst_system_class(session, object) == system_type::connection::id;
    give_int(session, is_connection ? reach_server_of(session, *part, object) : failed);
    return is_connection;
}

OV_EXPORT std::uint32_t fnCORBACurrentBeginTransaction(COB_THIS* session, std::uint32_t) {
    current_part* const part = usable_part(session);
    return give_boolean(session, part && begin(*part, chain_of(session)));
}

OV_EXPORT std::uint32_t fnCORBACurrentCommitTransaction(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    // Only the lowest byte counts: 1 & 0xFF is 1, but 256 & 0xFF is 0 and reports nothing. The
    // count is tested first, so nothing is read here unless exactly one argument was given.
    const bool reports_parts = count == 1 && (given.int_number() & 0xFF);
    if (count != 1 || given.has_null()) return give_int(session, failed);
    return ask(session, &transaction_identity::terminator,
               {.operation = "commit",
                .arguments = [reports_parts](orb::stream& to) { to.write_boolean(reports_parts); }},
               true);
}
OV_EXPORT std::uint32_t fnCORBACurrentRollbackTransaction(COB_THIS* session, std::uint32_t) {
    return ask(session, &transaction_identity::terminator, {.operation = "rollback"}, true);
}
OV_EXPORT std::uint32_t fnCORBACurrentRollbackOnly(COB_THIS* session, std::uint32_t) {
    // Goes to the coordinator and passes false, because this only marks the transaction: it stays
    // current until a commit or rollback ends it.
    return ask(session, &transaction_identity::coordinator, {.operation = "rollback_only"}, false);
}

OV_EXPORT std::uint32_t fnCORBACurrentGetStatus(COB_THIS* session, std::uint32_t) {
    constexpr std::uint32_t last_told = 6;  // the status "no transaction"
    std::uint32_t status = last_told;
    if (!usable_part(session)) return give_int(session, failed);
    // With an empty chain the status keeps its first value, so the script gets 7 without a call to
    // the server.
    if (const std::string& context = chain_of(session).transaction; !context.empty()) {
        const std::optional<transaction_identity> current = transaction_identity::unpack(context);
        const auto read = [&](const orb::outcome& so_far, orb::stream& from) {
            if (so_far) status = from.read_ulong();
        };
        if (!current || !orb::open_adapter()->invoke(current->coordinator.get(),
                                                     {.operation = "get_status", .reply = read}))
            return give_int(session, failed);
    }
    // Scripts get the status plus one: 0 becomes 1 and 6 becomes 7. Larger ones give -1, and
    // testing for them first keeps the addition from overflowing.
    return give_int(session, status > last_told ? -1 : static_cast<std::int32_t>(status + 1));
}

OV_EXPORT std::uint32_t fnCORBACurrentGetTransactionName(COB_THIS* session, std::uint32_t) {
    const std::string& context = chain_of(session).transaction;
    std::string name;
    const auto read = [&](const orb::outcome& so_far, orb::stream& from) {
        if (so_far) name = from.read_string();
    };
    // Without a service the context isn't unpacked, and the script gets the empty name, as after a
    // failure.
    if (const auto current = usable_part(session) ? transaction_identity::unpack(context) : std::nullopt)
        static_cast<void>(  // after a failure the name is empty
            orb::open_adapter()->invoke(current->coordinator.get(),
                                        {.operation = "get_transaction_name", .reply = read}));
    return give_text(session, win::from_utf8(name));
}

// Sets the time limit of the transactions that begin afterwards.
OV_EXPORT std::uint32_t fnCORBACurrentSetTimeout(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::uint32_t seconds = given.ulong_number();
    current_part* const part = usable_part(session);
    const bool is_set = part && count == 1 && !given.has_null();
    // Kept in this object until its next begin, which sends it to the factory.
    if (is_set) part->time_limit = seconds;
    return give_boolean(session, is_set);
}

OV_EXPORT std::uint32_t fnCORBACurrentSuspendTransaction(COB_THIS* session, std::uint32_t) {
    std::string& current = chain_of(session).transaction;
    std::uint64_t number = 0;
    if (usable_part(session) && !current.empty()) {
        suspended_transactions& suspended = session->attached->get<suspended_transactions>();
        // exchange hands over the context and empties the chain in one step, so that a new
        // transaction may begin. The first suspension gets 1, the second 2; when nothing was
        // current, the script gets 0.
        suspended.all.emplace(++suspended.last, std::exchange(current, {}));
        number = static_cast<std::uint64_t>(suspended.last);
    }
    return give_plain(session, {number, value_word::inline64, type_longptr});
}

OV_EXPORT std::uint32_t fnCORBACurrentResumeTransaction(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::int64_t number = given.longptr_number();
    if (!usable_part(session) || count != 1 || given.has_null() || number < 1)
        return give_int(session, failed);
    suspended_transactions& suspended = session->attached->get<suspended_transactions>();
    // extract also removes the entry, so a number works once: a second try gives -2, while a null
    // or a number below 1 has already given -1.
    const auto found = suspended.all.extract(number);
    if (found) chain_of(session).transaction = found.mapped();
    return give_int(session, found ? done : no_transaction);
}

// Connects a dispatcher: to a new object, a running one, one from a file, or one on another machine.
#include "automation/dispatcher.h"
#include "automation/outsidecall.h"
#include "com/objects.h"
#include "com/threaduse.h"
#include "objmgr/linker.h"
#include "shr/text.h"
#include "systemtypes/ole.h"

namespace automation {

namespace {

constexpr std::uint32_t in_any_program = CLSCTX_INPROC_SERVER | CLSCTX_LOCAL_SERVER;

bool is_given(const char16_t* text) { return text && *text; }

// Finds a class by its ProgID or its id: in braces, or behind `clsid:` without them.
std::optional<CLSID> class_named(const char16_t* name) {
    CLSID id;
    // The ProgID is tried first, then the id in braces; only a name that is neither goes on to the
    // `clsid:` form.
    if (SUCCEEDED(CLSIDFromProgID(name, &id)) || SUCCEEDED(CLSIDFromString(name, &id))) return id;
    constexpr std::size_t prefix = 6, length = 36;
    const std::u16string_view text = name;
    // The prefix has 6 characters and an id without braces 36, so a text of fewer than 42 is
    // refused before it is cut up. Characters after the 42nd are ignored.
    if (text.size() < prefix + length ||
        !shr_text_same_name(std::u16string(text.substr(0, prefix)).c_str(), u"clsid:"))
        return std::nullopt;
    const std::u16string braced = u"{" + std::u16string(text.substr(prefix, length)) + u"}";
    return SUCCEEDED(CLSIDFromString(braced.c_str(), &id)) ? std::optional(id) : std::nullopt;
}

outcome create_here(const CLSID& id, com::reference<IUnknown>& made) {
    const HRESULT done = CoCreateInstance(id, nullptr, in_any_program, IUnknown::id, made.receive());
    return SUCCEEDED(done) ? outcome::ok : outcome::object_not_made;
}

outcome find_running(const CLSID& id, com::reference<IUnknown>& found) {
    return SUCCEEDED(GetActiveObject(id, nullptr, found.receive())) ? outcome::ok : outcome::not_running;
}

outcome bind_to_file(const char16_t* file, com::reference<IUnknown>& found) {
    const HRESULT done = CoGetObject(file, nullptr, IUnknown::id, found.receive());
    // A name that cannot be parsed is told apart from a file that could not be opened.
    if (done == MK_E_SYNTAX) return outcome::bad_file_name;
    return SUCCEEDED(done) ? outcome::ok : outcome::file_not_opened;
}

// Makes an empty object of the class and lets it read the file. When a later step fails, `made`
// still holds the object, and connect() drops it because the outcome is not ok.
outcome load_file(const CLSID& id, const char16_t* file, com::reference<IUnknown>& made) {
    if (create_here(id, made) != outcome::ok) return outcome::file_object_not_made;
    const auto persistent = made.as<IPersistFile>();
    if (!persistent) return outcome::no_files;
    return SUCCEEDED(persistent->Load(file, STGM_READ)) ? outcome::ok : outcome::file_not_loaded;
}

void count_active_object(bool is_new) {
    if (com::thread_use* const use = com::thread_use::current()) use->count_active_object(is_new);
}

// Both interfaces of an object on another machine.
struct remote_object {
    // COM fills in both interfaces with one call, which saves a second trip to the other machine.
    // One that was not obtained stays null, and the destructor releases the others whatever the
    // outcome.
    MULTI_QI found[2] = {{&IUnknown::id, nullptr, S_OK}, {&IDispatch::id, nullptr, S_OK}};

    ~remote_object() {
        for (const MULTI_QI& each : found)
            if (each.pItf) each.pItf->Release();
    }
    // The outcomes that both ways of connecting share; `otherwise` for any other failure.
    outcome outcome_of(HRESULT result, outcome otherwise) const {
        // This must come before the test with SUCCEEDED, since CO_S_NOTALLINTERFACES is a success
        // code: an object without IDispatch would otherwise count as ok.
        if (result == CO_S_NOTALLINTERFACES) return outcome::half_an_object;
        if (result == E_ACCESSDENIED) return outcome::access_denied;
        if (result == RPC_E_SERVER_UNAVAILABLE) return outcome::server_unavailable;
        return SUCCEEDED(result) ? outcome::ok : otherwise;
    }
};

}  // namespace

com::reference<dispatcher> dispatcher::create(COB_THIS* session, OB_OBJECT* object) {
    return com::reference<dispatcher>::taken(new dispatcher(session, object));
}

std::uint32_t dispatcher::Release() {
    // The count is copied because `count_` no longer exists after the deletion.
    const std::uint32_t left = --count_;
    if (left == 0) delete this;
    return left;
}

dispatcher::~dispatcher() {
    // The component goes first, and then the transaction context in which it may have been
    // created.
    disconnect();
    let_go(transaction.release());
}

void dispatcher::let_go(IUnknown* held) {
    if (held) (void)call_outside(session_, [held] { held->Release(); });  // the reference is gone in any case
}

// Ends the connection before the component is released, since the component may call back.
void dispatcher::disconnect() {
    // Names, ids and type information describe the old component, and must not be used for the
    // next one.
    ids_.clear();
    type_.reset();
    is_described_ = false;
    giver_ = nullptr;
    // Asked before the reference is taken out below, so that each count of an active object in
    // assign() is matched by one here.
    const bool was_active = static_cast<bool>(interface_);
    // Both members are empty before the first Release() runs, so a component that calls back
    // during it finds the dispatcher already disconnected.
    IUnknown* const identity = identity_.release();
    let_go(interface_.release());
    let_go(identity);
    if (was_active) count_active_object(false);
}

outcome dispatcher::assign(IDispatch* interface) {
    // The new interface may be the one that is held already; without this reference disconnect()
    // could release its last one.
    const com::reference<IDispatch> kept(interface);
    disconnect();
    // A component that does not give its IUnknown leaves the dispatcher disconnected, since the
    // old connection has ended by now.
    auto identity = kept.as<IUnknown>();
    if (!identity) return outcome::object_without_identity;
    identity_ = std::move(identity);
    interface_ = kept;
    count_active_object(true);
    return outcome::ok;
}

// Returns `when_crashed` when the component crashes meanwhile.
template <typename Find>
outcome dispatcher::connect(outcome when_crashed, outcome without_dispatch, Find find) {
    // This value stays when `find` never returns. Otherwise the result of `find` replaces it, and
    // only ok leads on to the question for IDispatch.
    outcome done = when_crashed;
    (void)call_outside(session_, [&] {  // `done` tells of a crash
        // Declared inside the outside call, so that its release, which may run the component's
        // code, happens there too.
        com::reference<IUnknown> found;
        done = find(found);
        if (done != outcome::ok) return;
        const auto interface = found.as<IDispatch>();
        done = interface ? assign(interface.get()) : without_dispatch;
    });
    return done;
}

bool dispatcher::is_transactional() const {
    // A dispatcher without a script object is never transactional.
    return object_ && ob_get_obinst_system_class(session_, object_) == system_type::oletxnobject::id;
}

// All objects that are created here take part in one transaction.
outcome dispatcher::create_in_transaction(const CLSID& id, com::reference<IUnknown>& made) {
    // The context is made for the first object and kept in `transaction`. disconnect() does not
    // touch it, so a second open_new() creates its object in the same transaction.
    if (!transaction && FAILED(CoCreateInstance(CLSID_TransactionContextEx, nullptr,
                                                CLSCTX_INPROC_SERVER | CLSCTX_INPROC_HANDLER,
                                                ITransactionContextEx::id, transaction.receive())))
        return outcome::no_transaction;
    const auto context = transaction;
    return SUCCEEDED(context->CreateInstance(id, IUnknown::id, made.receive())) ? outcome::ok
                                                                                : outcome::object_not_made;
}

outcome dispatcher::open_new(const char16_t* class_name) {
    if (owner) return outcome::belongs_to_control;
    // The class is resolved before disconnect(), so an unknown name leaves the present connection
    // as it was. open() differs: it disconnects before it looks at the class.
    const auto id = is_given(class_name) ? class_named(class_name) : std::nullopt;
    if (!id) return outcome::new_class_unknown;
    disconnect();
    return connect(outcome::object_not_made, outcome::new_object_without_members,
                   [&](com::reference<IUnknown>& made) {
                       return is_transactional() ? create_in_transaction(*id, made) : create_here(*id, made);
                   });
}

outcome dispatcher::open(const ole_connect_request& wanted) {
    if (owner) return outcome::belongs_to_control;
    disconnect();
    if (is_transactional()) return outcome::not_in_transaction;
    const bool has_class = is_given(wanted.class_name), has_file = is_given(wanted.file);
    const auto id = has_class ? class_named(wanted.class_name) : std::nullopt;
    if (has_class && !id) return outcome::class_unknown;
    // From here on a class or a file is given, and a given class has been found. So `id` has a
    // value wherever the choice below reads it.
    if (!has_class && !has_file) return outcome::bad_file_name;
    const outcome when_crashed = has_class ? outcome::file_object_not_made : outcome::file_not_opened;
    return connect(when_crashed, outcome::object_without_members, [&](com::reference<IUnknown>& found) {
        // A class alone means an object of it that is running already, a file alone is bound by
        // its name, and both together make a new object that loads the file.
        return !has_file    ? find_running(*id, found)
               : !has_class ? bind_to_file(wanted.file, found)
                            : load_file(*id, wanted.file, found);
    });
}

outcome dispatcher::open_new_remote(const ole_connect_request& wanted) {
    if (is_transactional()) return outcome::not_in_transaction;
    if (owner) return outcome::belongs_to_control;
    if (!is_given(wanted.server)) return outcome::no_server_name;
    const auto id = is_given(wanted.class_name) ? class_named(wanted.class_name) : std::nullopt;
    if (!id) return outcome::new_class_unknown;
    // Every check of the request comes before this, so a refused one does not cost the present
    // connection.
    disconnect();
    return connect(outcome::object_not_made, outcome::half_an_object, [&](com::reference<IUnknown>& made) {
        const COSERVERINFO server{0, wanted.server, nullptr, 0};
        remote_object object;
        const HRESULT done = CoCreateInstanceEx(*id, nullptr, CLSCTX_LOCAL_SERVER | CLSCTX_REMOTE_SERVER,
                                                &server, std::size(object.found), object.found);
        // `object` releases its pointers at the end of this function, so the interface that
        // connect() goes on with needs a reference that outlasts it.
        made = com::reference(object.found[0].pItf);
        return object.outcome_of(done, outcome::object_not_made);
    });
}

outcome dispatcher::open_remote(const ole_connect_request& wanted) {
    if (is_transactional()) return outcome::not_in_transaction;
    if (owner) return outcome::belongs_to_control;
    if (!is_given(wanted.file)) return outcome::bad_file_name;
    if (!is_given(wanted.server)) return outcome::no_server_name;
    // A missing file or server name leaves the old connection alone, but an unknown class is found
    // only after it has ended.
    disconnect();
    const bool has_class = is_given(wanted.class_name);
    const auto id = has_class ? class_named(wanted.class_name) : std::nullopt;
    if (has_class && !id) return outcome::class_unknown;
    return connect(outcome::not_running, outcome::half_an_object, [&](com::reference<IUnknown>& opened) {
        const COSERVERINFO server{0, wanted.server, nullptr, 0};
        remote_object object;
        const HRESULT done =
            CoGetInstanceFromFile(&server, id ? &*id : nullptr, nullptr, CLSCTX_REMOTE_SERVER, STGM_READ,
                                  wanted.file, std::size(object.found), object.found);
        opened = com::reference(object.found[0].pItf);
        // Only opening a file can give this result, so it is handled here and not in outcome_of(),
        // which both remote ways share.
        return done == MK_E_CANTOPENFILE ? outcome::file_not_opened
                                         : object.outcome_of(done, outcome::not_running);
    });
}

// An object of this program answers as long as it is held.
bool dispatcher::is_alive() {
    // A reference of its own keeps the identity for the whole question, even if the dispatcher is
    // disconnected meanwhile.
    const com::reference<IUnknown> asked = identity_;
    bool answers = false;
    (void)call_outside(session_, [&] {  // a component that crashes does not answer
        const auto remote = asked.as<com::remote_object>();
        // Only an object that offers com::remote_object is really asked; for others it is enough
        // that a reference is held.
        answers = remote ? remote->is_alive() : static_cast<bool>(asked);
    });
    return answers;
}

}  // namespace automation

/*
 * Serves one program's components to CORBA clients, from the registration of their factories to
 * the end of each instance. start() puts the entry objects into the adapter; a client's call then
 * goes from a log-in through look_up() to a factory, and on to create(), which wraps an active
 * hosted object in an instance. end(), the cleaner thread and the destructor take instances back
 * with withdraw() and hand the object to rest(), which pools or drops it. Threads share the
 * instances, log-ins, pool and factories under lock_, so entries are taken out under it and worked
 * on after it is released.
 */
#include "server.h"

#include <random>

#include "../binding/exceptions.h"
#include "distrib/servedobjects.h"
#include "keywords.h"
#include "log.h"
#include "objmgr/classes.h"
#include "objmgr/libraryfiles.h"
#include "objmgr/librarylist.h"
#include "objmgr/processmanager.h"
#include "objmgr/prototypes.h"
#include "objmgr/serverhost.h"
#include "plainservant.h"
#include "shr/textview.h"
#include "sql/transactions.h"
#include "systemtypes/base.h"
#include "win/utf8.h"

namespace appserver {

using namespace std::chrono_literals;
using std::chrono::steady_clock;

namespace {

constexpr auto longest_rest = 30min, time_between_looks = 1min;
constexpr std::size_t most_in_pool = 16;  // objects of one component
constexpr char server_version[] = "19.0";
constexpr char16_t component_key[] = u"com.dunmere.mirrel.component.ov.";

}  // namespace

// Keeps the low eight bits of each draw. The id may hold zero and unprintable bytes, so it has to
// be handled by its size, not as text.
std::string random_id() {
    std::random_device source;
    std::string id;
    while (id.size() < instance_id_size) id += static_cast<char>(source());
    return id;
}

// ---- what clients find first

class log_in final : public plain_servant {
  public:
    log_in(server& owner, const std::string& user)
        : plain_servant(
              "IDL:SessionManager/Session:1.0",
              {{"lookup", 1, [this, &owner, user](const plain_arguments& given, plain_answer& answer) {
                    // Stamped before the name is checked, so a failed look-up also keeps the
                    // log-in alive. The time is atomic because calls write it without the server's
                    // lock_, while the cleaner reads it.
                    last_use = steady_clock::now();
                    held_reference found = owner.look_up(given.texts[0], user);
                    if (!found) return orb::refused(orb::failure::bad_param);
                    answer.give_object(std::move(found));
                    return orb::outcome();
                }}}) {}

    std::atomic<steady_clock::time_point> last_use{steady_clock::now()};
    // Set by add_log_in() for the later removal from the adapter; stays null in a log-in from
    // make_inner_log_in().
    held_reference own;
};

// With `must_log_in`, the client has not logged in, and the application must admit it first.
static std::shared_ptr<orb::servant> make_factory(server& owner, component& made_of, const std::string& user,
                                                  bool must_log_in) {
    const auto create = [&owner, &made_of, user, must_log_in](const plain_arguments&, plain_answer& answer) {
        // Asked for each instance, not once per client, since such a factory has no log-in to
        // remember the answer.
        if (must_log_in && !owner.admits({}, {})) return orb::refused(orb::failure::no_permission);
        held_reference made;
        distrib::failure error;
        orb::outcome done = owner.create(made_of, user, made, error);
        if (done) answer.give_object(std::move(made));
        // A script's error takes precedence over the outcome of create(), so that the client gets
        // the error's text instead of a bare no_resources.
        if (!error) return done;
        answer.give_text(text_of_error(error));
        return orb::outcome{orb::failure::user_exception, std::string(script_error_id)};
    };
    // Clients share a factory, so "remove" succeeds but leaves it in place for the others.
    const auto stay = [](const plain_arguments&, plain_answer&) { return orb::outcome(); };
    return std::make_shared<plain_servant>(
        "IDL:SessionManager/Factory:1.0",
        std::vector<plain_operation>{{"create", 0, create}, {std::string(ending_operation), 0, stay}});
}

// ---- the server

server::server(COB_THIS* session, serving wanted)
    : adapter_(*orb::open_adapter()),
      wanted_(std::move(wanted)),
      is_debugged_(is_switched_on(wanted_.properties, u"debug")) {
    asks_application_ = objmgr::has_event_script(session, session->appl_class,
                                                 system_type::application::slot::connectionbegin);
    // The key is what clients look up: application "shop" and class "n_order" give "shop/n_order".
    // Factories and pooled objects refer to the mapped components by address, which works because
    // std::map doesn't move its elements.
    for (const auto& [handle, name] : hosted_classes(session))
        components_.try_emplace(wanted_.application + "/" + win::to_utf8(name), *this, name);
}

// After a failure some objects may already be registered. The destructor removes them, and joins
// the cleaner only if it was started, which happens last.
bool server::start() {
    const orb::outcome started = adapter_.start(wanted_.orb);
    if (!started && started.status != orb::failure::bad_inv_order) return false;
    if (!wanted_.orb.listen_ssl.empty() && !adapter_.set_ssl(wanted_.ssl)) return false;
    const auto create_session = [this](const plain_arguments& given, plain_answer& answer) {
        if (!admits(given.texts[0], given.texts[1])) return orb::refused(orb::failure::no_permission);
        answer.give_object(add_log_in(given.texts[0]));
        return orb::outcome();
    };
    const auto add = [this](std::shared_ptr<orb::servant> made, const std::string& name) {
        // Keeps the reference for the destructor. The loop over the components also relies on
        // named_.back() being the factory just added when it binds it in the name service.
        named_.emplace_back(adapter_.add(std::move(made), name));
        return static_cast<bool>(named_.back());
    };
    if (!add(std::make_shared<plain_servant>(
                 "IDL:SessionManager/Manager:1.0",
                 std::vector<plain_operation>{{"createSession", 2, create_session}}),
             "SessionManager"))
        return false;
    transactions_ = std::make_unique<transaction_service>(*this);
    if (!add(transactions_->make_factory(), "TransactionService")) return false;
    if (!wanted_.names.empty() && !names_.begin(wanted_.names, wanted_.application)) return false;
    for (auto& [name, each] : components_) {
        if (!add(make_factory(*this, each, {}, true), name)) return false;
        if (!wanted_.names.empty() && !names_.bind(win::to_utf8(each.class_name), named_.back().get()))
            return false;
    }
    add_own_objects();
    cleaner_ = std::thread([this] {
        std::unique_lock lock(lock_);
        // Wakes once a minute, or at once when the server ends. The lock is given up for the work,
        // since end_idle_ones() locks lock_ itself and may run scripts.
        while (!ends_.wait_for(lock, time_between_looks, [this] { return is_ending_; })) {
            lock.unlock();
            end_idle_ones();
            lock.lock();
        }
    });
    return true;
}

// Adds objects that tell the server's version, and the type and names of each component. They don't tell the
// properties that the server was started with, which may hold passwords.
void server::add_own_objects() {
    const auto tell_version = [](const plain_arguments&, plain_answer& answer) {
        answer.give_text(server_version);
        return orb::outcome();
    };
    const auto describe = [this](const plain_arguments& given, plain_answer& answer) {
        const auto found = components_.find(given.texts[1]);
        if (given.texts[0] != "component" || found == components_.end())
            return orb::refused(orb::failure::bad_param);
        const std::pair<const char*, std::string> told[] = {
            {"com.dunmere.mirrel.component.type", "ov"},
            {"com.dunmere.mirrel.component.ov.appname", wanted_.application},
            {"com.dunmere.mirrel.component.ov.class", win::to_utf8(found->second.class_name)}};
        // The count is that of the pairs, not of the strings: 3, followed by six texts.
        answer.values.add_count(std::size(told));
        for (const auto& [name, value] : told) {
            answer.give_text(name);
            answer.give_text(value);
        }
        return orb::outcome();
    };
    const auto add = [this](const char* name, plain_operation operation) {
        own_objects_[name] = held_reference(adapter_.add(std::make_shared<plain_servant>(
            "IDL:" + std::string(name) + ":1.0", std::vector<plain_operation>{std::move(operation)})));
    };
    add("Mirrel/Management", {"getServerVersion", 0, tell_version});
    add("Mirrel/Repository", {"lookup", 2, describe});
}

// The order matters. Serving stops first, and the cleaner is joined before anything it uses is
// taken apart. The transactions go next, since ending them passes objects to rest(), which still
// needs the server. is_ending_ is already set by then, so rest() no longer fills the pool.
server::~server() {
    adapter_.stop_serving();
    {
        const std::scoped_lock lock(lock_);
        is_ending_ = true;
    }
    ends_.notify_all();
    if (cleaner_.joinable()) cleaner_.join();
    transactions_ = nullptr;
    // Emptied before the loop, so that a script run by rest() that ends another instance finds
    // nothing in the set, and end() just returns true.
    for (const std::shared_ptr<instance>& each : std::exchange(instances_, {})) rest(withdraw(*each));
    for (const std::shared_ptr<log_in>& each : log_ins_) adapter_.remove(each->own.get());
    for (const auto& [of, each] : factories_) adapter_.remove(each.get());
    for (const held_reference& each : named_) adapter_.remove(each.get());
    for (const auto& [name, each] : own_objects_) adapter_.remove(each.get());
}

// The server's own objects come before components of the same name. When the application isn't
// asked about users, the name is dropped and all of them share one factory per component: three
// users then need one entry in factories_, not three.
held_reference server::look_up(std::string_view name, const std::string& user) {
    if (const auto own = own_objects_.find(name); own != own_objects_.end())
        return held_reference::copy_of(own->second.get());
    const auto found = components_.find(name);
    return found == components_.end() ? held_reference()
                                      : factory_of(found->second, asks_application_ ? user : std::string());
}

// Runs the event "connectionbegin" in a session of its own, which then ends.
bool server::admits(const std::string& user, const std::string& password) {
    if (!asks_application_) return true;
    const hosted_session session = hosted_session::make(wanted_);
    if (!session) return false;
    const thread_use use(session.context());
    offer_keywords(session.context(), wanted_.properties);
    // The user is admitted unless the event changes this value to 0. A session that can't be made
    // or a script that fails refuses the user.
    std::uint16_t granted = 1;
    const distrib::failure error =
        distrib::fire_connection_event(session.context(), system_type::application::slot::connectionbegin,
                                       {win::from_utf8(user), win::from_utf8(password), {}}, granted);
    if (error) log_line(u"Runtime Error in OV Component: " + error.text);
    return !error && granted;
}

// This log-in isn't put into log_ins_, so the cleaner doesn't end it after a rest; whoever asked
// for it has to remove it from the adapter.
held_reference server::make_inner_log_in(const std::string& user) {
    return held_reference(adapter_.add(std::make_shared<log_in>(*this, user)));
}

held_reference server::add_log_in(const std::string& user) {
    const auto made = std::make_shared<log_in>(*this, user);
    held_reference own(adapter_.add(made));
    // Set before the log-in enters log_ins_, because the cleaner uses it to remove any entry it
    // finds there.
    made->own = held_reference::copy_of(own.get());
    const std::scoped_lock lock(lock_);
    log_ins_.insert(made);
    return own;
}

held_reference server::factory_of(component& made_of, const std::string& user) {
    // Held over both the search and the registration, so that two look-ups at the same time get
    // the same factory. If the registration fails, the entry stays null and the next look-up tries
    // again.
    const std::scoped_lock lock(lock_);
    held_reference& known = factories_[{&made_of, user}];
    if (!known) known = held_reference(adapter_.add(make_factory(*this, made_of, user, false)));
    return held_reference::copy_of(known.get());
}

// ---- instances

std::unique_ptr<hosted_object> server::active_object(component& made_of, const std::string& user,
                                                     distrib::failure& error) {
    std::unique_ptr<hosted_object> object;
    {
        const std::scoped_lock lock(lock_);
        // Extracting the entry under the lock gives the object to this caller alone. Its scripts
        // can then run without the lock.
        if (const auto found = pool_.find(&made_of); found != pool_.end())
            object = std::move(pool_.extract(found).mapped());
    }
    if (!object) object = hosted_object::make(made_of, user, error);
    if (!object) return nullptr;
    bool is_active;
    {
        const thread_use use(object->session());
        // Set before activate(), so that a pooled object doesn't run its activation with the name
        // of its former user.
        object->session()->attached->get<hosted_place>().user = user;
        is_active = object->activate();
    }
    return is_active ? std::move(object) : nullptr;
}

// The instance enters instances_ last, when its reference is complete, since the cleaner may
// withdraw it from then on.
orb::outcome server::create(component& made_of, const std::string& user, held_reference& made,
                            distrib::failure& error) {
    std::unique_ptr<hosted_object> object = active_object(made_of, user, error);
    if (!object) return orb::refused(orb::failure::no_resources);
    const auto served = std::make_shared<instance>(*this, std::move(object), user);
    made = held_reference(adapter_.add(served));
    if (!made) return orb::refused(orb::failure::no_resources);
    served->own = held_reference::copy_of(made.get());
    const std::scoped_lock lock(lock_);
    instances_.insert(served);
    return {};
}

bool server::end(instance& ended) {
    {
        const std::scoped_lock lock(lock_);
        // Erasing decides who ends the instance. If the cleaner or another call was first, nothing
        // is left to do and the object isn't put to rest twice.
        if (!instances_.erase(ended.shared_from_this())) return true;
    }
    return rest(withdraw(ended));
}

std::unique_ptr<hosted_object> server::withdraw(instance& ended) {
    // Removed from the adapter before its object is taken, so that new calls no longer find an
    // instance that is losing its object.
    adapter_.remove(ended.own.get());
    return ended.take_object();
}

// The pool gets the object only when its script of the event `ovm_component_canbepooled` allows that. Without
// such a script, or when one of its scripts fails, the object is destroyed.
bool server::rest(std::unique_ptr<hosted_object> object) {
    if (!object) return true;
    bool can_serve_again, is_kept;
    {
        COB_THIS* const session = object->session();
        const thread_use use(session);
        server_host::record& host = server_host::of_hosted(session);
        if (!host.may_commit) sql::end_all(session, sql::ending::left_behind);
        host.vote(true, false);
        static_cast<void>(sql::take_refusal(session));  // forgets work that was lost in earlier calls
        // deactivate() runs in every case; the question about pooling is put only to an object
        // that was deactivated without failure and whose library isn't live.
        can_serve_again = object->deactivate() && !wanted_.live_library && object->may_be_pooled();
        if (!can_serve_again) object->end();
        // Comes after the scripts of deactivate() and end(), so that their database work is
        // settled too and counts in the result.
        is_kept = bool(sql::settle(session));
        if (can_serve_again) sql::end_all(session, sql::ending::left_behind);  // closes cursors
        session->attached->get<call_chain>() = {};
    }
    const component* const made_of = &object->its_component;
    const std::scoped_lock lock(lock_);
    // With 16 objects of the component at rest, the next one is dropped. It is destroyed when the
    // function returns, after the lock has been released, since parameters outlive local
    // variables.
    if (can_serve_again && !is_ending_ && pool_.count(made_of) < most_in_pool)
        pool_.emplace(made_of, std::move(object));
    return is_kept;
}

// Looks come a minute apart, so an entry may last a little over 30 minutes. Those found are erased
// under the lock and ended after it, while the vectors keep them alive.
void server::end_idle_ones() {
    std::vector<std::shared_ptr<instance>> idle;
    std::vector<std::shared_ptr<log_in>> forgotten;
    {
        const std::scoped_lock lock(lock_);
        for (const std::shared_ptr<instance>& each : instances_)
            if (each->idle_time() > longest_rest) idle.push_back(each);
        for (const std::shared_ptr<log_in>& each : log_ins_)
            if (steady_clock::now() - each->last_use.load() > longest_rest) forgotten.push_back(each);
        for (const auto& each : idle) instances_.erase(each);
        for (const auto& each : forgotten) log_ins_.erase(each);
    }
    for (const auto& each : idle) rest(withdraw(*each));
    for (const auto& each : forgotten) adapter_.remove(each->own.get());
}

// The last matching property wins, whether it has the short name or the one with component_key in
// front: "debug" as "true" followed by the long name as "false" gives false. A missing property
// counts as off.
bool is_switched_on(std::span<const component_property> properties, std::u16string_view name) {
    const std::u16string long_name = component_key + std::u16string(name);
    bool is_on = false;
    for (const component_property& each : properties)
        if (shr::same_name(each.name, name) || shr::same_name(each.name, long_name))
            is_on = shr::same_name(each.value, u"true");
    return is_on;
}

// The session is used only while the server is constructed. If start() fails, the server is
// destroyed here, which takes back what it had registered.
std::unique_ptr<hosted_program> serve(COB_THIS* session, serving wanted) {
    if (!orb::open_adapter()) return nullptr;
    auto made = std::make_unique<server>(session, std::move(wanted));
    return made->start() ? std::move(made) : nullptr;
}

}  // namespace appserver

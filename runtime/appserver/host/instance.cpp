#include "instance.h"

#include "distrib/servedobjects.h"
#include "errorpolicy.h"
#include "keywords.h"
#include "log.h"
#include "objmgr/callscopes.h"
#include "objmgr/currentsession.h"
#include "objmgr/processmanager.h"
#include "objmgr/prototypes.h"
#include "objmgr/requestqueue.h"
#include "objmgr/serverhost.h"
#include "server.h"
#include "sql/transactions.h"
#include "systemtypes/events.h"
#include "values/convert.h"
#include "win/utf8.h"

namespace appserver {

using namespace std::chrono_literals;
using std::chrono::steady_clock;

std::string component::name() const { return owner.application() + "/" + win::to_utf8(class_name); }

std::shared_ptr<const component_members> component::members(COB_THIS* session, OB_OBJECT* instance) {
    const auto list = [&] {
        return std::make_shared<const component_members>(session, *ob_get_obinst_record(instance));
    };
    if (owner.program().live_library) return list();
    std::call_once(once_, [&] { members_ = list(); });
    return members_;
}

void log_error(const std::u16string& work, const component& its_component, const distrib::failure& why) {
    log_line(u"Runtime Error Occurs when try to " + work + u" in OV Component " +
             win::from_utf8(its_component.name()) + u": " + why.text);
}

// ---- sessions

static void give_to_thread(COB_THIS* session, std::uint32_t thread) {
    const objmgr::session_lock lock(session);
    session->thread->owner = thread;
}

namespace {

struct parked_use {
    std::unique_ptr<com::thread_use> record;
};

}  // namespace

component_use::component_use(COB_THIS* session) : session_(session), former_(com::thread_use::detach()) {
    if (parked_use* const parked = session->attached->find<parked_use>())
        com::thread_use::attach(std::move(parked->record));
}
component_use::~component_use() {
    std::unique_ptr<com::thread_use> own = com::thread_use::detach();
    if (own && session_) session_->attached->get<parked_use>().record = std::move(own);
    com::thread_use::attach(std::move(former_));
}

thread_use::thread_use(COB_THIS* session)
    : session_(session), former_(rt_get_current_this()), components_(session) {
    shr_heap_adopt(session->heap);
    give_to_thread(session, GetCurrentThreadId());
    rt_set_current_this(session);
}
thread_use::~thread_use() {
    rt_set_current_this(former_);
    give_to_thread(session_, no_thread);
}

static OB_ILOCAL_SESSION* make_session(const serving& program) {
    OB_IPROCESS* manager;
    OB_ILOCAL_SESSION* made = nullptr;
    if (ob_get_process_mgr(&manager) < 0) return nullptr;
    ob_status done;
    if (program.live_library) {
        const std::u16string library = program.live_library();
        const char16_t* const names[] = {library.c_str()};
        done = manager->createSessionWith(win::from_utf8(program.application).c_str(), names, 1, 0, &made);
    } else {
        done = manager->createSession(&made);
    }
    return done < 0 ? nullptr : made;
}

hosted_session hosted_session::make(const serving& program) {
    hosted_session session;
    session.session_ = slots::counted<OB_ILOCAL_SESSION>::adopt(make_session(program));
    if (session)
        session.context()->attached->get<server_host::record>().host = server_host::kind::application_server;
    return session;
}

hosted_session::~hosted_session() {
    if (!*this) return;
    const kept_current_session current;
    component_use components(context());
    shr_heap_adopt(context()->heap);
    session_ = {};
    components.session_ends();
}

// ---- objects

hosted_object::hosted_object(component& made_of, hosted_session session)
    : its_component(made_of), session_(std::move(session)) {}

std::unique_ptr<hosted_object> hosted_object::make(component& made_of, const std::string& user,
                                                   distrib::failure& error) {
    const serving& program = made_of.owner.program();
    if (is_switched_on(program.properties, u"machinecode")) {
        log_line(u"OV Unable to create machine code session for " + made_of.class_name);
        return nullptr;
    }
    hosted_session session = hosted_session::make(program);
    if (!session) {
        log_line(u"OV Unable to create session for " + made_of.class_name);
        return nullptr;
    }
    std::unique_ptr<hosted_object> made(new hosted_object(made_of, std::move(session)));
    const bool has_begun = made->begin(user, error);
    log_step(u"Initialize: CreateInstance", has_begun, made_of.class_name);
    return has_begun ? std::move(made) : nullptr;
}

bool hosted_object::begin(const std::string& user, distrib::failure& error) {
    const thread_use use(session());
    const objmgr::nesting_scope nesting(session());
    session()->attached->get<hosted_place>() = {&its_component.owner, user};
    offer_keywords(session(), its_component.owner.program().properties, win::from_utf8(its_component.name()));
    OB_OBJECT* const object = distrib::make_for_others(session(), its_component.class_name, holder_);
    error = distrib::take_script_error(session());
    OB_IREMOTE_REFERENCE* exported = nullptr;
    objects_ = slots::counted<component_session>(slots::make<component_session>(session()));
    if (error || !object || !objects_ ||
        ob_get_local_session(session())->exportObject(object, &exported) < 0) {
        log_line(u"The object can't be made: " + its_component.class_name + u" " + error.text);
        if (error) answer_error(session());
        return false;
    }
    reference_ = slots::counted<OB_IREMOTE_REFERENCE>::adopt(exported);
    members_ = its_component.members(session(), object);
    return true;
}

debugged_work hosted_object::told_to_debugger() const {
    return {its_component, session(), reference_->getObject()};
}

hosted_object::~hosted_object() {
    const thread_use use(session());
    end();
    objects_ = {};
}

void hosted_object::end() {
    const OB_OBJECT* const ended = reference_ ? reference_->getObject() : nullptr;
    {
        const objmgr::nesting_scope nesting(session());
        reference_ = {};
        ot_free_out_node(session(), &holder_);
    }
    if (ended) tell_debugger_of_end(its_component, session(), ended);
    static_cast<void>(distrib::take_script_error(session()));
}

std::int32_t hosted_object::ask(question event) {
    static constexpr struct {
        std::uint16_t token;
        const char16_t* name;
    } events[] = {{ovm_component_activate, u"activate"},
                  {ovm_component_deactivate, u"deactivate"},
                  {ovm_component_canbepooled, u"canreuse"}};
    const auto [token, name] = events[event];
    OB_OBJECT* const object = reference_->getObject();
    if (!object) return -1;
    OB_RUNTIME_CLASS* const its_class = ob_get_obinst_record(object);
    const ob_class_hndl handle = class_handle(its_class->group->id, its_class->class_id);
    const std::uint16_t slot = ob_get_event_id_from_token(session(), handle, token);
    if (slot == no_index || !objmgr::has_event_script(session(), handle, slot)) return 0;
    const debugged_work work = told_to_debugger();
    const objmgr::nesting_scope nesting(session());
    value_record result{};
    const ob_status done = object->invokeStatic(its_class, slot, 0, nullptr, &result);
    const distrib::failure error = distrib::take_script_error(session());
    const std::int32_t answer = ot_get_long_value(session(), &result);
    ot_free_out_node(session(), &result);
    if (error) {
        log_error(name, its_component, error);
        answer_error(session());
    }
    const std::int32_t outcome = done < 0 || error ? -1 : answer;
    log_step(name, outcome >= 0, its_component.class_name);
    return outcome;
}

// ---- calls

class instance_call final : public orb::incoming_call {
  public:
    instance_call(std::shared_ptr<instance> called, std::string_view operation, const orb::caller& from)
        : called_(std::move(called)),
          operation_(operation),
          chain_(chain_in(from)),
          told_shapes_(context_in(from, shapes_context)) {}
    ~instance_call() override { leave(); }

    void read_arguments(orb::stream& from) override {
        lock_ = called_->take_turn(chain_);
        if (!lock_) return from.fail(orb::failure::bad_inv_order);
        if (const orb::failure why = called_->prepare(chain_.transaction, transaction_);
            why != orb::failure::none)
            return from.fail(why);
        hosted_object* const object = called_->object_.get();
        const std::optional<member> found = object->find(operation_);
        if (!found) return from.fail(orb::failure::bad_operation);
        use_.emplace(object->session());
        object->session()->attached->get<call_chain>() = {chain_.instances + called_->id_, chain_.transaction,
                                                          chain_.transaction, true, &called_->awaited_};
        call_ = slots::counted<hosted_call>(
            slots::make<hosted_call>(object->objects(), object->reference(), *found, object->its_component));
        if (!call_ || !call_->read(from, told_shapes_)) from.fail(orb::failure::marshal);
    }
    orb::outcome run() override {
        try {
            if (!call_->is_refused()) {
                const debugged_work work = called_->object_->told_to_debugger();
                call_->run();
            }
            reply_ = std::move(call_->reply);
            return call_->outcome;
        } catch (...) {
            COB_THIS* const session = called_->object_->session();
            server_host::of_hosted(session).is_aborted = transaction_ != nullptr;
            sql::end_all(session, sql::ending::rollback);
            answer_fault();
            return {orb::failure::internal};
        }
    }
    orb::outcome settle(orb::outcome outcome) override {
        if (call_->is_refused()) {
            leave();
            return outcome;
        }
        server_host::record& host = server_host::of_hosted(called_->object_->session());
        const bool has_failed =
            outcome.status > orb::failure::user_exception || outcome.exception_id == script_error_id;
        log_step(u"invoke", !has_failed, called_->component_.class_name + u"." + win::from_utf8(operation_),
                 called_->user_);
        if (has_failed) answer_error(called_->object_->session());
        host.end_call(false);
        if (!transaction_ && host.is_done && !end_own_work(host)) {
            reply_ = {};
            outcome = {orb::failure::transaction_rolledback};
        }
        leave();
        return outcome;
    }
    void write_reply(orb::stream& to) const override { reply_(to); }

  private:
    // Ends the object's own transaction as its script has voted. Returns false when a commit has failed.
    bool end_own_work(const server_host::record& host) const {
        COB_THIS* const session = called_->object_->session();
        return sql::end_together({&session, 1}, true) == sql::common_end::committed || !host.may_commit;
    }

    // Frees the session for the next call while this one's answer is sent.
    void leave() {
        call_ = {};
        std::unique_ptr<hosted_object> free_one;
        bool has_failed = false;
        if (use_) {
            COB_THIS* const session = called_->object_->session();
            const bool is_free = !transaction_ && server_host::of(session).is_done;
            has_failed = server_host::of(session).is_aborted;
            // A free object keeps the chain, since the caller still waits while its scripts run in rest().
            if (!is_free) session->attached->get<call_chain>() = {};
            use_.reset();
            if (is_free) free_one = std::move(called_->object_);
        }
        if (lock_) {
            called_->last_use_ = steady_clock::now();
            lock_.unlock();
        }
        if (free_one) called_->owner_.rest(std::move(free_one));
        if (const auto left = std::exchange(transaction_, nullptr)) left->end_call(has_failed);
    }

    const std::shared_ptr<instance> called_;
    const std::string operation_;
    const call_chain chain_;
    const std::string told_shapes_;
    std::unique_lock<std::timed_mutex> lock_;
    std::shared_ptr<transaction> transaction_;
    std::optional<thread_use> use_;
    slots::counted<hosted_call> call_;
    recording reply_;
};

// The operation "remove", by which a client gives the instance back.
class ending_call final : public orb::incoming_call {
  public:
    ending_call(server& owner, std::shared_ptr<instance> called, call_chain chain)
        : owner_(owner), called_(std::move(called)), chain_(std::move(chain)) {}
    void read_arguments(orb::stream& from) override {
        if (!called_->take_turn(chain_)) from.fail(orb::failure::bad_inv_order);
    }
    orb::outcome run() override {
        return {owner_.end(*called_) ? orb::failure::none : orb::failure::transaction_rolledback};
    }
    void write_reply(orb::stream&) const override {}

  private:
    server& owner_;
    const std::shared_ptr<instance> called_;
    const call_chain chain_;
};

// Answers `ring_question` (awaitedcall.h), also while the instance is busy.
class ring_search final : public orb::incoming_call {
  public:
    explicit ring_search(std::shared_ptr<const awaited_call> awaited) : awaited_(std::move(awaited)) {}
    std::size_t most_arguments() const override { return 1 << 16; }
    void read_arguments(orb::stream& from) override { instances_ = from.read_octets(); }
    orb::outcome run() override {
        latest_ = awaited_->latest_in_ring(instances_);
        return {};
    }
    void write_reply(orb::stream& to) const override { to.write_octets(latest_); }

  private:
    const std::shared_ptr<const awaited_call> awaited_;
    std::string instances_, latest_;
};

instance::instance(server& owner, std::unique_ptr<hosted_object> object, std::string user)
    : owner_(owner),
      id_(random_id()),
      component_(object->its_component),
      user_(std::move(user)),
      awaited_(id_),
      object_(std::move(object)),
      last_use_(steady_clock::now()) {}

std::string instance::repository_id() const { return component_.repository_id(); }

std::unique_ptr<orb::incoming_call> instance::begin(std::string_view operation, const orb::caller& from) {
    if (operation == ring_question)
        return std::make_unique<ring_search>(
            std::shared_ptr<const awaited_call>(shared_from_this(), &awaited_));
    if (operation == ending_operation)
        return std::make_unique<ending_call>(owner_, shared_from_this(), chain_in(from));
    return std::make_unique<instance_call>(shared_from_this(), operation, from);
}

std::unique_lock<std::timed_mutex> instance::take_turn(const call_chain& chain) {
    constexpr auto longest_wait = 1min;
    const std::string caller = caller_in_chain(chain.instances);
    std::unique_lock<std::timed_mutex> turn(lock_, std::defer_lock);
    if (!chain.is_awaited) turn.lock();
    bool is_refused = is_in_chain(chain.instances, id_);
    // With system_clock, since the thread sanitizer knows no other clock for locks.
    const auto gets_turn = [&](std::chrono::seconds within) {
        return turn.try_lock_until(std::chrono::system_clock::now() + within);
    };
    // An instance in the ring that could not be asked may answer later, so the ring is looked at again.
    for (auto pause = 0s; !turn && !is_refused && !gets_turn(pause); pause = std::min(2 * pause + 1s, 10s))
        is_refused = caller.empty() ? awaited_.lasts(longest_wait) &&
                                          awaited_.latest_in_ring(caller) == waits_for_stranger
                                    : awaited_.latest_in_ring(caller).ends_with(caller);
    if (is_refused)
        log_line(u"A call in " + win::from_utf8(component_.name()) +
                 u" is refused: the component waits for the caller");
    return turn;
}

steady_clock::duration instance::idle_time() {
    const std::unique_lock lock(lock_, std::try_to_lock);
    return lock ? steady_clock::now() - last_use_ : steady_clock::duration();
}

std::unique_ptr<hosted_object> instance::take_object() {
    const std::scoped_lock lock(lock_);
    is_over_ = true;
    return transaction_ ? nullptr : std::move(object_);
}

// ---- transactions

orb::failure instance::prepare(const std::string& context, std::shared_ptr<transaction>& its_transaction) {
    const bool has_ended_itself = object_ && !object_->reference()->getObject();
    if (is_over_ || has_ended_itself) return orb::failure::object_not_exist;
    std::shared_ptr<transaction> found;
    if (!context.empty() && !(found = owner_.transactions().find(context)))
        return orb::failure::invalid_transaction;
    if (transaction_ && transaction_ != found)
        return found ? orb::failure::invalid_transaction : orb::failure::transaction_required;
    distrib::failure ignored;
    if (!object_ && !(object_ = owner_.active_object(component_, user_, ignored)))
        return orb::failure::no_resources;
    if (!found) return orb::failure::none;
    if (!found->begin_call(shared_from_this(), !transaction_)) return orb::failure::transaction_rolledback;
    its_transaction = found;
    if (transaction_) return orb::failure::none;
    transaction_ = found;
    const thread_use use(object_->session());
    sql::enter_common_transaction(object_->session());
    return orb::failure::none;
}

void instance::give_up_work(const transaction& of) {
    const std::unique_lock lock(lock_, std::try_to_lock);
    if (!lock || transaction_.get() != &of) return;
    const thread_use use(object_->session());
    sql::end_all(object_->session(), sql::ending::rollback);
}

transaction_share::transaction_share(std::shared_ptr<instance> member)
    : member_(std::move(member)), lock_(member_->lock_) {
    use_.emplace(session());
}

std::unique_ptr<hosted_object> transaction_share::leave() {
    const bool is_free = member_->is_over_ || server_host::of(session()).is_done;
    sql::leave_common_transaction(session());
    use_.reset();
    member_->transaction_ = nullptr;
    return is_free ? std::move(member_->object_) : nullptr;
}

}  // namespace appserver

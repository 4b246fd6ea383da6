/*
 * Carries one request on a proxy to the object behind it: a call of a routine, reading or setting
 * a field, destroying or releasing. The work goes through setTarget(), writeRequest(), send() and
 * readReply() in this order, since each uses what the one before has left in the members.
 * Arguments are first recorded and only replayed into the stream by invoke(), so the same request
 * can go out twice. Values of the answer are gathered in this object while the stream is read, and
 * reach the caller's variables only in readReply(), after errors have been dealt with.
 */
#include "call.h"

#include <optional>

#include "../client/session.h"
#include "awaitedcall.h"
#include "callchain.h"
#include "distrib/marshalerhalf.h"
#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "exceptions.h"
#include "nullflags.h"
#include "objmgr/attachments.h"
#include "objmgr/callscopes.h"
#include "objmgr/classes.h"
#include "objmgr/declaredshapes.h"
#include "objmgr/fields.h"
#include "objmgr/loader.h"
#include "objmgr/prototypes.h"
#include "objmgr/remoteobject.h"
#include "objmgr/variables.h"
#include "operations.h"
#include "shr/textview.h"
#include "systemtypes/remote.h"
#include "values.h"
#include "values/assign.h"
#include "win/utf8.h"

namespace appserver {

using namespace objmgr;
using namespace std::chrono_literals;
using distrib::failure;

namespace {

// "shop/card" and "idl:shop/card:1.0" mean the same interface.
std::string repository_id(std::u16string_view type) {
    // The prefix is compared by same_name(), cut off and written anew in capitals, so
    // "idl:shop/card:1.0" gives "IDL:shop/card:1.0". A name with the prefix has to bring its own
    // version, because ":1.0" is added only to plain names such as "shop/card".
    constexpr std::u16string_view begin = u"IDL:";
    if (shr::same_name(type.substr(0, begin.size()), begin))
        return "IDL:" + win::to_utf8(type.substr(begin.size()));
    return "IDL:" + win::to_utf8(type) + ":1.0";
}

class component_call : public distrib::describing_half, public sendable_call {
  public:
    explicit component_call(component_session& target)
        : describing_half(target.session()), target_(&target) {}
    ~component_call() { forget_answer(); }

    OVRESULT QueryInterface(const OVIID& id, void** object) override {
        *object = id == IID_sendable_call ? static_cast<sendable_call*>(this) : nullptr;
        return *object ? status::ok : status::no_interface;
    }

    // The pointer is only borrowed until writeRequest() ends. An object without a reference is
    // refused here, before anything is written.
    ob_status setTarget(OB_OBJECT* object) override {
        proxy_ = object;
        return component_session::reference_of(object) ? status::ok : status::fail;
    }
    // Calls by name alone are impossible: only a declaration tells the types that are sent.
    ob_status setRoutineName(const char16_t*, std::uint32_t) override {
        rt_error(session_, error::no_dynamic_function);
        return status::fail;
    }
    ob_status writeRequest() override;
    void send() override;
    ob_status readReply(ob_status wait_status, OB_REQUEST* reply) override;

  private:
    // The caller's variable for an argument by reference, and the value that it gets.
    struct reference {
        // The position in arguments_, counted from 0, is kept because by-value arguments have no
        // entry here. Null flags count from 1 for arguments, so the two differ by one.
        ot_refpak* packet;
        declared_place place;
        std::size_t argument;
        value_record final{};
    };

    // The write functions return false when the request can't be made; writeRequest() turns that
    // into a failed status.
    bool write_call();
    bool write_field();
    bool write_argument(value_writer& writer, std::size_t number);
    // Raises a runtime error and returns false.
    bool refuse(const std::u16string& why);
    void write_nulls(const std::vector<bool>& of_parts);
    bool write_simply(const value_record& value, const declared_place& place) {
        return fits_place(session_, place, value) &&
               value_writer(session_, written_->arguments, value_writer::halves::refused).write(value, place);
    }
    bool ask_here();
    void invoke();
    void read(const orb::outcome& outcome, orb::stream& from);
    void read_results(orb::stream& from);
    void read_thrown(const orb::outcome& outcome, orb::stream& from);
    void forget_answer();

    slots::counted<component_session> target_;
    OB_OBJECT* proxy_ = nullptr;                 // used until the request is written
    std::optional<object_in_use> proxy_in_use_;  // empty for requests that end the proxy
    held_reference called_;
    ob_called_routine routine_;
    bool has_nulls_ = false, is_answered_here_ = false;
    std::string operation_;
    // Stays empty when the routine has an alias, and then send() has no other name to try.
    std::string simple_operation_;  // the name without tells_nulls, for servers that don't know it
    struct written_call {
        recording arguments, nulls;
    };
    // Shared, since a posted call may need them for longer than this object exists.
    const std::shared_ptr<written_call> written_ = std::make_shared<written_call>();

    declared_shapes shapes_{session_, by_call()};
    std::vector<reference> references_;
    declared_place result_place_{nullptr, type_void};
    value_record exception_{};
    orb::outcome outcome_;
    failure error_;
    // Kept apart from error_ so that send() can see it and readReply() can report it like an error
    // of the call itself.
    failure refusal_;  // set when the answer could not be sent, so that the call is not made
};

// ---- the request

ob_status component_call::writeRequest() {
    // The request needs its own copy of the reference, because proxy_ is given up at the end of
    // this function and the proxy may end before the answer is handled.
    called_ = held_reference::copy_of(component_session::reference_of(proxy_));
    if (kind_ != request_destroy && kind_ != request_release) proxy_in_use_.emplace(session_, proxy_);
    bool is_written = true;
    switch (kind_) {
        case request_invoke: is_written = write_call(); break;
        case request_set_field:
        case request_get_field: is_written = write_field(); break;
        case request_destroy:
            operation_ = "remove";
            // When the session doesn't end instances, nothing is sent, and readReply() reports
            // success at once.
            is_answered_here_ = !target_->ends_instances();
            break;
        case request_release: is_answered_here_ = true; break;
        default: is_written = false;
    }
    // This has to come before proxy_ is cleared, as the class name is read from the proxy.
    // Requests that could not be written are traced as well.
    if (const auto tracer = target_->tracer())
        tracer->trace_call({kind_, is_posted_, called_.get(), ob_get_obinst_record(proxy_)->class_name,
                            win::from_utf8(operation_), arguments_});
    proxy_ = nullptr;
    return is_written ? status::ok : status::fail;
}

bool component_call::write_call() {
    const OB_RUNTIME_CLASS* const its_class = ob_get_obinst_record(proxy_);
    routine_ = find_routine(session_, its_class, slot_);
    // The arguments are later matched to the parameters by position alone, so a different count
    // must end the call here.
    if (!routine_ || routine_.prototype().argument_count() != arguments_.size()) return false;
    const ob_prototype& prototype = routine_.prototype();
    result_place_ = declared_place::of_result(routine_.group, prototype);
    // These two functions never reach send(): the result of ask_here() serves both as the mark
    // that the call is answered and as the success of writing.
    if (its_class->descends_from(system_type::corbaobject::id) &&
        (slot_ == system_type::corbaobject::slot::isa || slot_ == system_type::corbaobject::slot::narrow))
        return is_answered_here_ = ask_here();
    // An alias is sent exactly as declared. Without one, the name is built from the signature, and
    // the form without tells_nulls is stored before the suffix is added, so that send() can fall
    // back to it.
    operation_ = alias_of(routine_);
    if (operation_.empty()) {
        const char16_t* const signature = routine_.group->types->prototype_pool->text(prototype.signature);
        simple_operation_ = operation_ =
            operation_name(routine_, session_->attached->get<distrib::proxied_classes>().told(signature));
        if (target_->may_tell_nulls(operation_, is_posted_)) operation_ += tells_nulls;
    }
    // The suffix decides, not may_tell_nulls(), so an alias that ends with it also sends and
    // expects null flags.
    has_nulls_ = operation_.ends_with(tells_nulls);
    // A posted call brings no answer, so its result need not have a form that can be sent. For
    // other calls the reason is only stored: writing goes on and succeeds, send() does nothing,
    // and readReply() passes the refusal to the session's error handling.
    const std::u16string why =
        is_posted_ ? std::u16string() : why_not_answered(session_, by_call(), routine_.group, prototype);
    if (!why.empty()) refusal_ = distrib::fail(distrib::failures::without_form, {why});
    shapes_.add_routine(routine_.group, prototype);
    value_writer writer(session_, written_->arguments, value_writer::halves::refused);
    for (std::size_t i = 0; i < arguments_.size(); ++i)
        if (!write_argument(writer, i))
            return refuse(u"the argument " +
                          parameter_name(routine_.group, arguments_of(routine_.group, prototype)[i]) +
                          u" can't be passed");
    // The flags cover all arguments and therefore come after the loop. They go to a recording of
    // their own, so that a second attempt can leave them out.
    if (has_nulls_) write_nulls(writer.null_parts());
    return true;
}

// An exception that is already pending tells the cause more exactly and is not replaced.
bool component_call::refuse(const std::u16string& why) {
    const std::u16string told = plain_name(routine_.group, routine_.prototype()) + (u": " + why);
    if (!session_->pending_exception) rt_formatted_error(session_, error::object_call_failed, told.c_str());
    return false;
}

// Flag 0 belongs to the result, so the argument at index 0 gets flag 1. For an argument by
// reference, the variable behind the packet counts. It can be used without a check, because
// write_argument() has already refused packets without a variable.
void component_call::write_nulls(const std::vector<bool>& of_parts) {
    null_flags flags(session_, arguments_.size());
    for (std::size_t i = 0; i < arguments_.size(); ++i) {
        const value_record& argument = arguments_[i];
        flags.set(i + 1,
                  (argument.is_packet() ? *packet_target(session_, *argument.pointer<ot_refpak>()) : argument)
                      .is_null());
    }
    flags.write(of_parts, written_->nulls);
}

bool component_call::write_argument(value_writer& writer, std::size_t number) {
    const ob_prototype_argument& parameter = arguments_of(routine_.group, routine_.prototype())[number];
    const value_record& argument = arguments_[number];
    const declared_place place = declared_place::of_parameter(routine_.group, parameter);
    if (parameter.mode() == pass_variable) return false;
    shapes_.add(place);
    // A plain value has no variable to write back to, so it gets no entry in references_.
    if (!argument.is_packet()) return fits_place(session_, place, argument) && writer.write(argument, place);
    auto* const packet = argument.pointer<ot_refpak>();
    const value_record* const variable = packet ? packet_target(session_, *packet) : nullptr;
    if (!variable) return false;
    // The entries keep the order of the parameters, in which read_results() takes the values from
    // the reply. An output parameter is entered, too, but its present value is not sent.
    references_.push_back({packet, place, number});
    return is_out(routine_, parameter) ||
           (fits_place(session_, place, *variable) && writer.write(*variable, place));
}

bool component_call::write_field() {
    const std::vector<ob_field_info> fields = fields_of(session_, *ob_get_obinst_record(proxy_));
    // For fields, slot_ is an index into the list of fields, not the number of a routine.
    if (slot_ >= fields.size()) return false;
    const ob_field_info& field = fields[slot_];
    const declared_place place = place_of_field(session_, field);
    shapes_.add_attribute(field);
    const bool is_set = kind_ == request_set_field;
    // CORBA names the operations of an attribute this way: a field "price" is read by "_get_price"
    // and set by "_set_price".
    operation_ = (is_set ? "_set_" : "_get_") + win::to_utf8(field.name);
    if (is_set) return write_simply(arguments_[0], place);
    // Only reading has a result. When a field is set, the place stays void and read_results()
    // takes no value from the reply.
    result_place_ = place;
    return true;
}

// Answers the functions "isa" and "narrow" here: they belong to the reference, not to the object.
bool component_call::ask_here() {
    // Both functions have the name of the type as their last argument; "narrow" has the variable
    // for the new proxy before it.
    const value_record& type = arguments_.back();
    const auto* const text =
        type.is_null() ? nullptr : static_cast<const char16_t*>(ot_get_valptr(session_, &type));
    if (!text) return false;
    bool is_so = false;
    // A question that fails counts as "no", whatever is_so holds by then.
    const orb::outcome asked = orb::open_adapter()->is_a(called_.get(), repository_id(text), is_so);
    is_so = is_so && asked;
    if (slot_ == system_type::corbaobject::slot::isa) {
        result_ = {is_so, value_word::inline16, type_boolean};
        return true;
    }
    // "narrow" returns 0 for success and 1 when the object is not of that type. In the second case
    // the caller's variable is left as it was.
    result_ = {!is_so, value_word::inline32, type_long};
    if (!is_so) return true;
    auto* const packet = arguments_[0].pointer<ot_refpak>();
    // The class of the new proxy comes from the declared type of the variable, not from the name
    // that was asked for. The type number is looked up in the group of classes that the packet
    // names.
    const ob_class_hndl declared =
        class_declared(session_, find_group(session_, packet->class_group), packet->type);
    OB_RUNTIME_CLASS* const its_class = runtime_class_of(session_, declared);
    OB_OBJECT* const made =
        its_class ? target_->make_proxy(held_reference::copy_of(called_.get()), its_class) : nullptr;
    if (!made) return false;
    value_record value{0, value_word::heap, its_class->class_id};
    hold_received(&value, made, false);
    // The value must stay alive until the variable has been written, and only then is it freed.
    write_back(session_, packet, value);
    ot_free_out_node(session_, &value);
    return true;
}

// ---- the answer

void component_call::send() {
    if (is_answered_here_ || refusal_) return;
    invoke();
    // A second attempt must not run the routine twice. It is made only if the server rejected the
    // operation name, the routine surely has not run, flags were sent and a name without them
    // exists.
    const bool asks_again = has_nulls_ && !simple_operation_.empty() && !outcome_.may_have_run &&
                            outcome_.status == orb::failure::bad_operation;
    // A posted call teaches nothing here, since no reply tells whether the name was known.
    if (has_nulls_ && !is_posted_) target_->note_nulls(simple_operation_, !asks_again);
    if (!asks_again) return;
    operation_ = simple_operation_;
    // Without this, invoke() would still send the flags, and read_results() would wait for flags
    // that a server called by the simple name doesn't send.
    has_nulls_ = false;
    invoke();
}

void component_call::invoke() {
    // On a second attempt the values of the first answer must be freed before new ones are read
    // over them.
    forget_answer();
    const auto read_reply = [this](const orb::outcome& outcome, orb::stream& from) {
        const no_collection pause(session_);
        read(outcome, from);
    };
    std::vector<orb::service_context> contexts = contexts_of(session_, !is_posted_);
    if (!shapes_.text().empty()) contexts.push_back({shapes_context, shapes_.text()});
    const std::chrono::milliseconds longest = kind_ == request_destroy ? orb::client_timeout : 0min;
    // The function for the arguments captures the shared recordings and a copy of the flag, but
    // not this object, which a posted call may outlive. The reader of the reply does use this
    // object and is therefore passed only when the call is not posted.
    const orb::request call{.operation = operation_,
                            .arguments =
                                [written = written_, has_nulls = has_nulls_](orb::stream& to) {
                                    written->arguments(to);
                                    if (has_nulls) written->nulls(to);
                                },
                            .reply = is_posted_ ? orb::reader() : read_reply,
                            .one_way = is_posted_,
                            .time_limit = longest,
                            .contexts = std::move(contexts)};
    const call_chain* const chain = session_->attached->find<call_chain>();
    // Lives until invoke() returns, so that the instance counts as waiting for exactly that long
    // and rings of calls can be found. A posted call passes null, because nobody waits for it.
    const awaited_call::entry waits(chain && !is_posted_ ? chain->awaited : nullptr, called_.get());
    outcome_ = orb::open_adapter()->invoke(called_.get(), call);
}

void component_call::read(const orb::outcome& outcome, orb::stream& from) {
    if (outcome)
        read_results(from);
    else
        read_thrown(outcome, from);
}

void component_call::read_results(orb::stream& from) {
    // The order is fixed by the reply: the result, the arguments by reference, then the null
    // flags. After a value that can't be read, the position in the stream is useless, so reading
    // stops.
    value_reader reader(*target_.get(), from);
    if (result_place_.type != type_void && !reader.read(&result_, result_place_)) return;
    for (reference& each : references_)
        if (!reader.read(&each.final, each.place)) return;
    if (!has_nulls_) return;
    null_flags flags(session_, arguments_.size());
    // Each value is registered under the number that write_nulls() uses: the third argument has
    // index 2 and flag 3. All must be registered before the flags are read.
    flags.expect(0, result_);
    for (reference& each : references_) flags.expect(each.argument + 1, each.final);
    flags.read(from);
}

// The members of an unknown exception can't be read, but the error names it.
void component_call::read_thrown(const orb::outcome& outcome, orb::stream& from) {
    // This general error is set first and remains if nothing more exact can be read below.
    error_ = failure_of_call(outcome);
    std::string id = outcome.exception_id;
    // Only the copy is put in lower case for the search; read_exception() gets the id as it was
    // sent.
    std::ranges::transform(id, id.begin(), [](char letter) { return std::tolower(letter); });
    if (id.find("ovuserexception") != id.npos) {
        const std::string text = from.read_string();
        // A text that was cut short must not replace the error that is already known.
        if (from.status() == orb::failure::none) error_ = error_in_text(text);
    } else if (!read_exception(*target_.get(), routine_, outcome.exception_id, from, &exception_)) {
        // An exception that was read halfway is dropped, so that readReply() hands over either a
        // whole object or null.
        ot_free_out_node(session_, &exception_);
        exception_ = {};
    }
}

// Runs before each attempt and again in the destructor, so everything freed is also emptied, or it
// would be freed twice. The list itself stays, because a second attempt needs its packets and
// places.
void component_call::forget_answer() {
    for (reference& each : references_) ot_free_out_node(session_, &each.final);
    for (reference& each : references_) each.final = {};
    free_result();
    ot_free_out_node(session_, &exception_);
    exception_ = {};
    outcome_ = {};
    error_ = {};
}

ob_status component_call::readReply(ob_status wait_status, OB_REQUEST*) {
    // The result, if there is one, was already set while writing. A negative wait status still
    // goes on to the error handling.
    if (is_answered_here_ && wait_status >= 0) return status::ok;
    // Scripts that run below may drop the last reference to this object while its members are
    // still in use.
    const slots::counted<component_call> kept(this);
    if (refusal_) error_ = refusal_;
    // Covers failures for which no reply was read, so that read_thrown() never set an error. An
    // aborted wait comes last and overrides every other error.
    if (!outcome_ && !error_) error_ = failure_of_call(outcome_);
    if (wait_status < 0) error_ = distrib::fail(distrib::failures::call_aborted);
    if (error_) {
        free_result();
        const bool is_gone = target_->has_lost(outcome_);
        // Destroying an object that no longer exists has reached its aim, so no error is raised.
        if (is_gone && kind_ == request_destroy) return status::ok;
        // The handler may put a substitute into result_, which is then fitted to the declared
        // type. Any other status goes back unchanged.
        const ob_status done = target_->handle(error_, &result_, exception_.pointer<OB_OBJECT>());
        // A script of the event "error" may have destroyed the proxy.
        if (is_gone && done != status::send_again && proxy_in_use_ && proxy_in_use_->exists())
            static_cast<OB_OBJECT*>(*proxy_in_use_)->end_unheld(1);
        return done == status::ok ? fit_substitute(result_place_) : done;
    }
    // Only a call with a result gets this second trace entry; the arguments were traced when the
    // request was written.
    if (const auto tracer = result_place_.type == type_void ? nullptr : target_->tracer())
        tracer->trace_call({kind_, is_posted_, called_.get(), nullptr, {}, {&result_, 1}});
    // write_back() may run scripts.
    for (reference& each : references_) {
        // A single object gets the type number that the packet uses for the variable, since the
        // number that came with the value may differ from it. Arrays keep theirs.
        if (is_class_type(each.final.type) && !each.final.is_array()) each.final.type = each.packet->type;
        write_back(session_, each.packet, each.final);
    }
    return status::ok;
}

}  // namespace

// Every request gets an object of its own, because recordings, answer and errors are all kept in
// its members.
OB_IMARSHALING* component_session::make_marshaler() { return slots::make<component_call>(*this); }

}  // namespace appserver

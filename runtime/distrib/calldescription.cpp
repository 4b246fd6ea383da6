// The caller's half of a call: writes the request, and reads the reply.
#include "calltrace.h"
#include "distrib/marshalerhalf.h"
#include "objectsinmessages.h"
#include "objmgr/attachments.h"
#include "objmgr/calls.h"
#include "objmgr/crossing.h"
#include "objmgr/declaredshapes.h"
#include "objmgr/fields.h"
#include "objmgr/loader.h"
#include "objmgr/prototypes.h"
#include "objmgr/remoteobject.h"
#include "objmgr/variables.h"
#include "peersession.h"
#include "shr/format.h"
#include "valueforms.h"
#include "values/assign.h"

namespace distrib {

namespace {

using namespace objmgr;

// Serves one call. The target, name and arguments are set first, writeRequest() turns them into a
// message, QueryInterface() hands that message out, and readReply() finishes the call. Between the
// two halves it remembers the variables passed by reference and the type expected of the result,
// as the reply is checked against both.
class call_description : public describing_half {
  public:
    explicit call_description(peer_session& target)
        : describing_half(target.session()), target_(&target), objects_(target.talk(), target.session()) {}

    // The pointer leads to a member, so it is good only while this object lives. Before
    // writeRequest() has succeeded there is nothing to hand out, and the answer is no_interface.
    OVRESULT QueryInterface(const OVIID& id, void** object) override {
        *object = id == IID_request_message && request_ ? &request_ : nullptr;
        return *object ? status::ok : status::no_interface;
    }

    // Must succeed before writeRequest(), which uses the proxy without a check. An object that is
    // not a proxy is refused.
    ob_status setTarget(OB_OBJECT* object) override {
        proxy_ = as_proxy(object);
        if (!proxy_) return status::fail;
        objects_.prefer_proxies_for(*ob_get_obinst_record(proxy_));
        return status::ok;
    }
    ob_status setRoutineName(const char16_t* name, std::uint32_t wants_reply) override {
        name_ = name;
        // A call that wants no reply is a posted one, which changes the kind of the request.
        is_posted_ = !wants_reply;
        return status::ok;
    }
    ob_status writeRequest() override;
    ob_status readReply(ob_status wait_status, OB_REQUEST* reply) override;

  private:
    traced_call told() const {
        return {kind_of(kind_, is_posted_), target_->getSessionId(), proxy_->getTargetId()};
    }
    [[nodiscard]] failure write_call(message& to);
    [[nodiscard]] failure write_field(message& to);
    void write_shapes(message& to, const ob_called_routine& routine,
                      std::span<const ob_class_hndl> carried) const;
    [[nodiscard]] failure write_argument(message& to, value_writer& writer, const value_record& argument,
                                         const char16_t* declared_class);
    [[nodiscard]] failure read(const message& reply);
    [[nodiscard]] failure read_result(message_reader& body);
    bool fits(const ot_refpak& packet, value_record& value);
    // Null for types that are not classes. write_argument() takes that as no declared class.
    const char16_t* class_name(const ob_group* group, std::uint16_t type) {
        return is_class_type(type) ? ot_get_class_name(session_, const_cast<ob_group*>(group), type)
                                   : nullptr;
    }

    slots::counted<peer_session> target_;
    objects_in_messages objects_;
    OB_OBJECT_REMOTE* proxy_ = nullptr;  // used until the request is written
    std::u16string name_;
    // Kept in the order of the request. The reply brings the final values in the same order and
    // without names, so the position alone connects them.
    std::vector<ot_refpak*> references_;  // the caller's variables that are passed by reference
    message_pointer request_;
    // The type that compiled code expects of the result.
    declared_place result_place_{nullptr, type_any};
};

// ---- the request

ob_status call_description::writeRequest() {
    // Each request starts alike, with the call id and the id of the target object; what follows
    // depends on the kind.
    message made = session_request(kind_of(kind_, is_posted_), getSequenceNo());
    write_call_id(made, session_);
    made.write_uint32(proxy_->getTargetId());
    // A request that may be sent again needs copies of large blobs, since scripts may run in between.
    if (!target_->may_send_again()) made.borrow();
    failure error;
    if (kind_ == request_invoke)
        error = write_call(made);
    else if (kind_ == request_set_field || kind_ == request_get_field)
        error = write_field(made);
    else
        trace_call(objects_.trace(), told());
    // The half-written message is dropped and request_ stays null, so it cannot be sent.
    if (error) {
        raise(session_, error);
        return status::fail;
    }
    request_ = std::make_shared<const message>(std::move(made));
    return status::ok;
}

// Writes a plain value directly. A reference is written as a mark, a class name, the flags of the
// variable and then its present value.
failure call_description::write_argument(message& to, value_writer& writer, const value_record& argument,
                                         const char16_t* declared_class) {
    if (!argument.is_packet()) return writer.write(argument, declared_class);
    auto* const packet = argument.pointer<ot_refpak>();
    const value_record* const variable = packet ? packet_target(session_, *packet) : nullptr;
    if (!variable) return fail(failures::internal);
    // Must happen for each reference that is written, because read_result() compares this number
    // with the count in the reply.
    references_.push_back(packet);
    // Without a declared class, as in a call by name, the class of the variable is used. A
    // variable that takes any type has none to offer, and an empty name is sent.
    if (!declared_class && !values::takes_any(*variable) && is_class_type(variable->type))
        declared_class = class_name(find_group(session_, packet->class_group), packet->type);
    to.write_byte(form::reference);
    to.write_text(declared_class ? objects_.name_there(declared_class) : u"");
    to.write_uint16(variable->flags);
    return writer.write(*variable, declared_class);
}

void call_description::write_shapes(message& to, const ob_called_routine& routine,
                                    std::span<const ob_class_hndl> carried) const {
    // Collects the types that the routine declares as well as the classes of the values actually
    // sent, since a value can be of another class than its parameter.
    declared_shapes shapes(session_, by_message());
    if (routine) {
        const ob_prototype& prototype = routine.prototype();
        shapes.add_routine(routine.group, prototype);
        for (const ob_prototype_argument& each :
             std::span(arguments_of(routine.group, prototype), prototype.argument_count()))
            shapes.add({routine.group, each.type});
    }
    shapes.add(carried);
    distrib::write_shapes(to, shapes);
}

// Calls a routine in one of two ways. With a slot, the routine is looked up and its name and
// signature are sent; without one, the given name goes out with an empty signature, and a result
// of any type is accepted.
failure call_description::write_call(message& to) {
    ob_called_routine routine;
    traced_call traced = told();
    traced.class_name = ob_get_obinst_record(proxy_)->class_name;
    traced.member = name_.c_str();
    traced.arguments = arguments_.size();
    if (slot_ != no_index) {
        routine = find_routine(session_, ob_get_obinst_record(proxy_), slot_);
        if (!routine) return fail(failures::internal);
        const ob_prototype& prototype = routine.prototype();
        to.write_text(traced.member = objmgr::name_of(routine.group, prototype));
        traced.type = routine.group->types->prototype_pool->text(prototype.signature);
        to.write_text(session_->attached->get<proxied_classes>().told(traced.type));
        result_place_ = declared_place::of_result(routine.group, prototype);
    } else {
        to.write_text(name_);
        to.write_text(u"");
    }
    const ob_prototype_argument* const parameters =
        routine ? arguments_of(routine.group, routine.prototype()) : nullptr;
    // Zero without a routine, so that the null parameters are not touched. Arguments beyond the
    // declared ones are written without a declared class.
    const std::size_t known = routine ? routine.prototype().argument_count() : 0;
    to.write_uint16(static_cast<std::uint16_t>(arguments_.size()));
    traced_values values(objects_.trace(), u"Write", traced);
    value_writer writer(to, objects_);
    for (std::size_t i = 0; i < arguments_.size(); ++i) {
        const char16_t* const declared = i < known ? class_name(routine.group, parameters[i].type) : nullptr;
        if (failure error = write_argument(to, writer, arguments_[i], declared)) {
            // An argument without a parameter is named by its position from 1: with two
            // parameters, the one at index 2 is reported as "argument 3".
            const std::u16string name =
                i < known ? parameter_name(routine.group, parameters[i]) : shr::format(u"%u", i + 1);
            error.text += u" (argument " + name + u" of " + traced.member + u')';
            return error;
        }
    }
    // Has to follow the arguments, because the writer knows the classes of the values only after
    // writing them.
    write_shapes(to, routine, writer.classes());
    values.end();
    trace_call(objects_.trace(), traced);
    return {};
}

failure call_description::write_field(message& to) {
    const OB_RUNTIME_CLASS& its_class = *ob_get_obinst_record(proxy_);
    const std::vector<ob_field_info> fields = fields_of(session_, its_class);
    // The slot is an index into the fields of the proxy's class; one beyond the end fails before
    // anything is written.
    if (slot_ >= fields.size()) return fail(failures::internal);
    const ob_field_info& field = fields[slot_];
    ob_group* const group = find_group(session_, field.asked_group);
    const char16_t* const type = ot_get_class_name(session_, group, field.initial.type);
    to.write_text(field.name);
    to.write_text(type ? objects_.name_there(type) : u"");
    // A field that takes any type puts no limit on the result. For the others the reply must fit
    // the declared type, and an array stays an array.
    result_place_ = field.initial.flags & value_flag::takes_any
                        ? declared_place{group, type_any}
                        : declared_place{group, field.initial.type, field.initial.is_array()};
    traced_call traced = told();
    traced.class_name = its_class.class_name;
    traced.member = field.name;
    traced.type = type;
    traced_values values(objects_.trace(), u"Write", traced);
    failure error;
    value_writer writer(to, objects_);
    // Only setting a field sends a value, which is the first argument; it must be there.
    if (kind_ == request_set_field)
        error = write_argument(to, writer, arguments_[0], class_name(group, field.initial.type));
    // Also runs after an error. That does no harm, as writeRequest() then discards the whole
    // message.
    declared_shapes shapes(session_, by_message());
    shapes.add_attribute(field);
    shapes.add(writer.classes());
    distrib::write_shapes(to, shapes);
    values.end();
    trace_call(objects_.trace(), traced);
    return error;
}

// ---- the reply

ob_status call_description::readReply(ob_status wait_status, OB_REQUEST* reply) {
    // Both references last until the return, so this object and its session outlive the handling
    // of an error, even if the other holders let go of them meanwhile.
    const slots::counted<call_description> kept(this);
    const slots::counted<peer_session> target(target_.get());
    failure error;
    if (wait_status < 0)
        error = fail(failures::call_aborted);
    else if (const received_reply& received = received_reply::of(reply); received.reply())
        error = read(*received.reply());
    else
        error = received.error();
    // Handling an error can end well, with a substitute in result_. The substitute then has to fit
    // the expected type just as a real result would.
    ob_status result = error ? target->handle(error, &result_) : status::ok;
    if (error && result == status::ok) result = fit_substitute(result_place_);
    // Reached after success and failure alike, and only once the error has been handled.
    target->end_wait();
    return result;
}

failure call_description::read(const message& reply) {
    message_reader body{{}};
    const bool has_result = kind_ == request_invoke || kind_ == request_get_field;
    if (failure error = read_reply(reply, has_result ? reply_kind::result : reply_kind::done, body))
        return error;
    // The values just read are held by local records until they are written back, so collection
    // pauses for the whole reading.
    const no_collection pause(session_);
    return has_result ? read_result(body) : failure();
}

// Converts a value to the type of the caller's variable; returns false when that is impossible.
bool call_description::fits(const ot_refpak& packet, value_record& value) {
    const value_record* const target = packet_target(session_, packet);
    if (!target) return true;  // a script has destroyed its object, and write_back() raises that error
    const value_record& variable = *target;
    if (values::takes_any(variable)) {
        // The caller's variable accepts each type and must go on doing so after the new value
        // replaces the old one.
        value.flags |= value_flag::takes_any;
        return true;
    }
    declared_place place{find_group(session_, packet.class_group), packet.type, variable.is_array()};
    // The bounds come from the variable, so an array is checked against what the caller really
    // has.
    place.take_bounds(variable);
    if (!fit_into_place(session_, place, value)) return false;
    // The number of a class depends on its group, so a single object takes the number under which
    // the caller's group declares it.
    if (is_class_type(value.type) && !value.is_array()) value.type = packet.type;
    return true;
}

// Changes the caller's variables only after the whole reply has been read.
failure call_description::read_result(message_reader& body) {
    const traced_values values(objects_.trace(), u"Read Invoke Reply:");
    value_reader reader(body, objects_);
    failure error = reader.read(&result_);
    const std::uint32_t count = body.read_uint32();
    // Checked before the count is used as a size. With two references and a count of 3 the reply
    // is refused as cut, and no values are read.
    if (!error && (body.failed() || count != references_.size())) error = fail(failures::message_cut);
    std::vector<value_record> finals(error ? 0 : count);
    for (std::size_t i = 0; i < finals.size() && !error; ++i) {
        error = reader.read(&finals[i]);
        if (!error && !fits(*references_[i], finals[i])) error = fail(failures::wrong_format, {0u});
    }
    // The shapes follow the values in the message, so they can be read only here. A mismatch still
    // comes early enough to leave the caller's variables unchanged.
    if (!error) error = compare_shapes(session_, read_shapes(body), reader.items());
    if (!error) result_place_.take_bounds(result_);
    // A routine without a result has type_void, and nothing is fitted then.
    if (!error && result_place_.type != type_void && !fit_into_place(session_, result_place_, result_))
        error = fail(failures::wrong_format, {0u});
    // Runs after an error too: the values are written back only on success but freed in both
    // cases. If an earlier value failed, the remaining records are still in their initial state.
    for (std::size_t i = 0; i < finals.size(); ++i) {
        if (!error) write_back(session_, references_[i], finals[i]);
        ot_free_out_node(session_, &finals[i]);
    }
    if (!error) return {};
    // A result that was read before the error is dropped, so that a failed call does not leave one
    // behind.
    free_result();
    return error;
}

}  // namespace

OB_IMARSHALING* peer_session::make_marshaler() { return slots::make<call_description>(*this); }

}  // namespace distrib

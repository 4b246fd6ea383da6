#include "call.h"

#include "../binding/operations.h"
#include "../binding/values.h"
#include "../client/session.h"
#include "distrib/servedobjects.h"
#include "objmgr/callscopes.h"
#include "objmgr/classes.h"
#include "objmgr/declaredshapes.h"
#include "objmgr/fields.h"
#include "objmgr/objectrequests.h"
#include "objmgr/prototypes.h"
#include "server.h"
#include "values/assign.h"

namespace appserver {

using namespace objmgr;

hosted_call::hosted_call(component_session& objects, OB_IREMOTE_REFERENCE* target, const member& called,
                         const component& its_component)
    : answering_half(objects.session(), target, true),
      objects_(objects),
      called_(called),
      component_(its_component) {
    slot_ = called.number;
}

hosted_call::~hosted_call() {
    for (reference& each : references_) {
        shr_heap_free(session_->heap, each.packet);
        ot_free_out_node(session_, &each.variable);
    }
}

// ---- the request

std::u16string hosted_call::find_other(const carried_items& items) const {
    const std::u16string other = find_other_item(session_, by_call(), told_shapes_, items);
    return other.empty() ? other : declared_otherwise(other);
}

bool hosted_call::read(orb::stream& from, std::string_view told_shapes) {
    told_shapes_ = told_shapes;
    const no_collection pause(session_);
    OB_OBJECT* const object = target_->getObject();
    if (!object) return false;
    ob_called_routine routine;
    if (called_.kind == member::routine) {
        routine = find_routine(session_, ob_get_obinst_record(object), called_.number);
        if (!routine) return false;
    }
    name_ = routine ? plain_name(routine.group, routine.prototype()) : u"attribute";
    if (!routine) result_place_ = declared_place::of_field(object, called_.number);
    if (const std::u16string other = find_other_shape(session_, by_call(), told_shapes, &result_place_);
        !other.empty()) {
        from.leave_rest();
        refuse(declared_otherwise(other));
        return true;
    }
    if (routine) return read_routine(routine, from);
    return called_.kind == member::read || read_field(from);
}

bool hosted_call::read_field(orb::stream& from) {
    value_reader reader(objects_, from);
    if (!make_arguments(1) || !reader.read(arguments_, result_place_)) return false;
    value_record field{};
    if (target_->getObject()->getField(called_.number, &field) < 0) return false;
    const std::size_t cut_argument = reader.has_cut() ? 0 : arrived_call::no_argument;
    std::u16string why = find_other(reader.items());
    if (why.empty())
        why = why_not_stored(u"the value", field, {told_shapes_, {arguments_, count_}, cut_argument});
    if (!why.empty()) refuse(why);
    return true;
}

bool hosted_call::read_routine(const ob_called_routine& routine, orb::stream& from) {
    const ob_prototype& prototype = routine.prototype();
    result_place_ = declared_place::of_result(routine.group, prototype);
    if (!make_arguments(prototype.argument_count())) return false;
    references_.reserve(count_);  // packets refer to its items, which must not move
    const ob_prototype_argument* const parameters = arguments_of(routine.group, prototype);
    value_reader reader(objects_, from);
    std::size_t cut_argument = arrived_call::no_argument;
    for (std::size_t i = 0; i < count_; ++i) {
        const declared_place place = declared_place::of_parameter(routine.group, parameters[i]);
        const bool is_read =
            parameters[i].mode() == pass_reference
                ? read_reference(reader, i, place, !is_out(routine, parameters[i]))
                : parameters[i].mode() != pass_variable && reader.read(&arguments_[i], place);
        if (!is_read) return false;
        if (reader.has_cut() && cut_argument == arrived_call::no_argument) cut_argument = i;
    }
    if (called_.tells_nulls) read_nulls(from);
    std::u16string why = find_other(reader.items());
    if (why.empty())
        why = why_not_run(session_, by_call(), routine.group, prototype,
                          {told_shapes_, {arguments_, count_}, cut_argument});
    if (!why.empty()) refuse(why);
    return from.status() == orb::failure::none;
}

void hosted_call::read_nulls(orb::stream& from) {
    nulls_.emplace(session_, count_);
    std::size_t next = 0;
    for (std::size_t i = 0; i < count_; ++i)
        nulls_->expect(i + 1, arguments_[i].is_packet() ? references_[next++].variable : arguments_[i]);
    nulls_->read(from);
}

bool hosted_call::read_reference(value_reader& reader, std::size_t number, const declared_place& place,
                                 bool comes) {
    reference& made = references_.emplace_back(reference{number, place});
    value_record& variable = made.variable;
    if (comes ? !reader.read(&variable, place) : !make_first_value(session_, &variable, place)) return false;
    std::uint16_t class_group = session_->system_typedef_group_id;
    if (variable.is_array()) {
        class_group = variable.pointer<ob_array>()->item_group;
    } else if (is_class_type(place.type)) {
        // The routine may store any object of the declared class.
        const ob_class_hndl declared = class_declared(session_, place.group, place.type);
        variable.type = class_of(declared);
        class_group = group_of(declared);
    }
    made.packet = refer_to(session_, &arguments_[number], &variable, class_group);
    return made.packet;
}

template <typename Request, typename... Arguments>
static void perform(COB_THIS* session, hosted_call* call, Arguments... arguments) {
    const slots::counted<Request> request(slots::make<Request>(call, arguments...));
    // The request answers the call itself, also after a failure.
    if (request) static_cast<void>(request->execute(session));
}

void hosted_call::run() {
    outcome.status = orb::failure::internal;  // until there is an answer
    switch (called_.kind) {
        case member::routine: return perform<OB_OREQ_INVOKE>(session_, this, 1u, false);
        case member::read: return perform<OB_OREQ_GET_PROP>(session_, this);
        case member::write: return perform<OB_OREQ_SET_PROP>(session_, this);
    }
}

// ---- the answer

bool hosted_call::write_values(value_writer& writer, value_record* result) {
    if (result && result_place_.type != type_void) {
        // A returned array may have bounds, but is sent without them, as it is declared.
        declared_place own = result_place_;
        own.take_bounds(*result);
        if (!fits_place(session_, own, *result) || !writer.write(*result, result_place_)) return false;
    }
    for (const reference& each : references_)
        if (!writer.write(each.variable, each.place)) return false;
    return true;
}

bool hosted_call::write(value_record* result) {
    value_writer writer(session_, reply);
    const bool is_written = write_values(writer, result);
    if (session_->pending_exception) return false;  // a union's script has failed
    const std::u16string& refused = writer.refused_class();
    const std::u16string why = is_written ? find_other(writer.items())
                               : refused.empty()
                                   ? u"the answer of " + name_ + u" can't be passed"
                                   : u"the answer of " + name_ + u" can't be passed: there is a " + refused +
                                         u" in it, which lives in this server";
    if (!why.empty()) {
        answer(distrib::fail(distrib::failures::without_form, {why}));
        has_told_why_ = true;
        return false;
    }
    if (!nulls_) return true;
    // Arguments by value get the flags that came with the request.
    null_flags flags(session_, count_);
    for (std::size_t i = 1; i <= count_; ++i) flags.set(i, nulls_->is_null(i));
    if (result && result_place_.type != type_void) flags.set(0, result->is_null());
    for (const reference& each : references_) flags.set(each.argument + 1, each.variable.is_null());
    flags.write(writer.null_parts(), reply);
    return true;
}

ob_status hosted_call::writeReply(value_record* result, std::uint32_t free_result) {
    bool is_written;
    if (called_.kind == member::routine && result_place_.type != type_void) {
        // Holds the result, since writing may run scripts, which could destroy it.
        value_record own{};
        take_result(session_, &own);
        if (own.bits && holds_object(own)) ob_add_reference_entry(own.pointer<OB_OBJECT>(), &own, 0);
        is_written = write(&own);
        ot_free_out_node(session_, &own);
    } else {
        is_written = write(result);
    }
    if (result && free_result) ot_free_out_node(session_, result);
    if (!is_written) {
        if (!has_told_why_) reply = {};
        return status::fail;
    }
    outcome = {};
    return status::ok;
}

ob_status hosted_call::writeError(const rt_error_record* record) {
    if (!has_told_why_) answer(distrib::failure_of(record));
    return status::ok;
}

void hosted_call::refuse(const std::u16string& why) {
    is_refused_ = true;
    answer(distrib::fail(distrib::failures::without_form, {why}));
}

void hosted_call::answer(const distrib::failure& why) {
    log_error(u"invoke " + name_, component_, why);
    outcome = {orb::failure::user_exception, std::string(script_error_id)};
    reply = {};
    reply.add_bytes<&orb::stream::write_string>(text_of_error(why));
}

ob_status hosted_call::writeException(OB_OBJECT* exception) {
    reply = {};
    if (write_exception(session_, exception, component_.owner.application(), outcome, reply))
        return status::ok;
    reply = {};
    return status::not_supported;
}

}  // namespace appserver

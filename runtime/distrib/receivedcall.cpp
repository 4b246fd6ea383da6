#include "receivedcall.h"

#include "calltrace.h"
#include "distrib/marshalerhalf.h"
#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "engine/routineexec.h"
#include "objectsinmessages.h"
#include "objmgr/callscopes.h"
#include "objmgr/classes.h"
#include "objmgr/crossing.h"
#include "objmgr/declaredshapes.h"
#include "objmgr/fields.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "objmgr/objectrequests.h"
#include "objmgr/prototypes.h"
#include "objmgr/variables.h"
#include "valueforms.h"
#include "values/any.h"
#include "values/assign.h"
#include "values/convert.h"

namespace distrib {

namespace {

using namespace objmgr;

// Reads the call and answers it. The call may hold anything: only public members can be reached, and a call
// by signature, which runs without conversions, must have the arguments that the routine expects.
class serving_marshaler final : public answering_half {
  public:
    serving_marshaler(conversation& from, COB_THIS* session, request_kind kind, std::uint32_t sequence,
                      OB_IREMOTE_REFERENCE* target)
        : answering_half(session, target, kind != request_kind::invoke_posted),
          from_(from),
          objects_(from, session),
          kind_(kind),
          sequence_(sequence) {}
    ~serving_marshaler() {
        for (reference& each : references_) {
            shr_heap_free(session_->heap, each.packet);
            ot_free_out_node(session_, &each.variable);
        }
    }

    void* destroy(std::uint32_t flags) override { return slots::destroy(this, flags); }

    [[nodiscard]] failure read(message_reader body);

    ob_status writeReply(value_record* result, std::uint32_t free_result) override;
    ob_status writeError(const rt_error_record* error) override;
    ob_status releaseTarget() override {
        from_.take_back(target_->getId());
        return status::ok;
    }

  private:
    // A variable that the caller has passed by reference.
    struct reference {
        value_record variable{};
        ot_refpak* packet = nullptr;
        std::u16string declared_class;
    };

    traced_call told() const {
        return {kind_, session_id(), target_->getId(),
                ob_get_obinst_record(target_->getObject())->class_name};
    }
    std::uint32_t session_id() const { return ob_get_local_session(session_)->getSessionId(); }
    [[nodiscard]] failure read_call(message_reader& body);
    [[nodiscard]] failure read_field(message_reader& body);
    [[nodiscard]] failure read_arguments(message_reader& body, const traced_call& traced);
    [[nodiscard]] failure read_reference(message_reader& body, value_reader& reader, value_record* argument);
    [[nodiscard]] failure find_by_signature(const std::u16string& signature);
    [[nodiscard]] failure check_named();
    [[nodiscard]] failure check_call(ob_group* group, const ob_prototype& prototype) const;
    arrived_call arrived() const { return {told_shapes_, {arguments_, count_}, cut_argument_, is_awaited_}; }
    bool fits(const ob_prototype_argument& parameter, ob_group* group, value_record& argument);

    conversation& from_;
    objects_in_messages objects_;
    const request_kind kind_;
    const std::uint32_t sequence_;
    std::u16string result_class_;
    std::vector<reference> references_;
    std::string told_shapes_;
    std::size_t cut_argument_ = arrived_call::no_argument;
    bool has_told_why_ = false;  // the caller knows that the result can't be sent
};

// Makes a failure with the number and text of a runtime error.
failure script_error(COB_THIS* session, std::uint32_t message, const char16_t* name) {
    rt_error_record* const error = rt_build_error_struct(session, message, name);
    failure told = failure_of(error);
    rt_free_error_struct(session, error);
    return told;
}

// Returns a failure if an argument or the result can't be passed. This is found out before the routine runs:
// otherwise its work would be done although the caller hears of a failure.
failure serving_marshaler::check_call(ob_group* group, const ob_prototype& prototype) const {
    const std::u16string why = why_not_run(session_, by_message(), group, prototype, arrived());
    return why.empty() ? failure() : fail(failures::without_form, {why});
}

failure serving_marshaler::read(message_reader body) {
    if (!target_->getObject()) return fail(failures::no_such_object);
    switch (kind_) {
        case request_kind::invoke:
        case request_kind::invoke_posted: return read_call(body);
        case request_kind::get_property:
        case request_kind::set_property: return read_field(body);
        default: trace_call(objects_.trace(), told()); return {};
    }
}

// ---- calls

failure serving_marshaler::read_call(message_reader& body) {
    name_ = body.read_text().value_or(u"");
    const std::u16string signature = body.read_text().value_or(u"");
    const std::uint16_t count = body.read_uint16();
    if (body.failed() || count > body.size_left()) return fail(failures::message_cut);
    traced_call traced = told();
    traced.member = name_.c_str();
    traced.type = signature.c_str();
    traced.arguments = count;
    if (failure error = read_arguments(body, traced)) return error;
    if (!signature.empty()) return find_by_signature(signature);
    return check_named();
}

failure serving_marshaler::read_arguments(message_reader& body, const traced_call& traced) {
    const auto count = static_cast<std::uint16_t>(traced.arguments);
    if (!make_arguments(count)) return fail(failures::no_memory);
    // Packets refer to the variables, which must not move.
    references_.reserve(count);
    value_reader reader(body, objects_);
    traced_values values(objects_.trace(), u"Read", traced);
    for (value_record& argument : std::span(arguments_, count)) {
        const bool is_reference = body.next_byte() == form::reference;
        failure error = is_reference ? read_reference(body, reader, &argument) : reader.read(&argument);
        if (error) return error;
        if (reader.has_cut() && cut_argument_ == arrived_call::no_argument)
            cut_argument_ = static_cast<std::size_t>(&argument - arguments_);
    }
    values.end();
    trace_call(objects_.trace(), traced);
    told_shapes_ = read_shapes(body);
    return compare_shapes(session_, told_shapes_, reader.items());
}

failure serving_marshaler::read_reference(message_reader& body, value_reader& reader,
                                          value_record* argument) {
    body.read_byte();
    reference& made = references_.emplace_back();
    made.declared_class = body.read_text().value_or(u"");
    const std::uint16_t flags = body.read_uint16();
    value_record& variable = made.variable;
    if (failure error = reader.read(&variable)) return error;
    variable.flags |= declaration_of(variable, flags);
    std::uint16_t class_group = session_->system_typedef_group_id;
    if (variable.type == no_class) {
        // A null value of an enumeration does not name its class, so the declared class counts.
        std::uint16_t group_id;
        const ob_class_hndl declared = ob_global_reference(session_, made.declared_class.c_str(), &group_id);
        if (!ob_is_class_enum(session_, declared))
            return fail(failures::no_such_enumeration, {made.declared_class});
        variable.type = class_of(declared);
        class_group = group_of(declared);
    } else if (is_object_variable(variable)) {
        std::uint16_t group_id;
        const ob_class_hndl declared = ob_global_reference(session_, made.declared_class.c_str(), &group_id);
        if (class_of(declared) != no_class) {
            if (!fits_place(session_, {find_group(session_, group_of(declared)), class_of(declared)},
                            variable))
                return fail(failures::wrong_format, {0u});
            variable.type = class_of(declared);
            class_group = group_of(declared);
        } else if (variable.bits) {
            class_group = ob_get_obinst_record(variable.pointer<OB_OBJECT>())->group->id;
        }
    } else if (variable.is_array()) {
        class_group = variable.pointer<ob_array>()->item_group;
    }
    made.packet = refer_to(session_, argument, &variable, class_group);
    if (!made.packet) return fail(failures::no_memory);
    return {};
}

bool serving_marshaler::fits(const ob_prototype_argument& parameter, ob_group* group,
                             value_record& argument) {
    const declared_place place = declared_place::of_parameter(group, parameter);
    const bool is_packet = argument.is_packet();
    if (parameter.mode() != pass_reference) return !is_packet && fit_into_place(session_, place, argument);
    if (!is_packet) return false;
    auto& packet = *argument.pointer<ot_refpak>();
    value_record& variable = *packet_target(session_, packet);
    // The routine may store any type in the variable, if it is declared as any.
    if (values::takes_any(variable) != (place.type == type_any && !place.is_array)) return false;
    if (values::is_enumerated(variable)) {
        packet.class_group = is_system_class(place.type) ? session_->system_typedef_group_id : group->id;
        packet.type = place.type;
        return fit_into_place(session_, place, variable);
    }
    if (!is_object_variable(variable)) return fits_place(session_, place, variable);
    return ot_types_match(session_, group, parameter.type, find_group(session_, packet.class_group),
                          variable.type);
}

failure serving_marshaler::find_by_signature(const std::u16string& signature) {
    const OB_RUNTIME_CLASS* const its_class = ob_get_obinst_record(target_->getObject());
    ob_group *group = its_class->group, *routine_group = nullptr;
    ob_class_id class_id = its_class->class_id;
    ob_prototype_slot* found = nullptr;
    std::uint32_t why;
    if (ob_find_class_routine_by_signature(session_, &group, &class_id, name_.c_str(), signature.c_str(),
                                           &slot_, &routine_group, &found, &why, 1) < 0)
        return script_error(session_, error::no_dynamic_function, name_.c_str());
    const ob_prototype& prototype = *found->prototype;
    const ob_prototype_argument* const parameters = arguments_of(routine_group, prototype);
    const std::uint32_t count = prototype.argument_count();
    const bool has_list = count && parameters[count - 1].mode() == pass_variable;
    const std::uint32_t single = count - has_list;
    bool is_right = count_ >= single && (has_list || count_ == single);
    for (std::uint32_t i = 0; is_right && i < single; ++i)
        is_right = fits(parameters[i], routine_group, arguments_[i]);
    for (std::uint32_t i = single; is_right && i < count_; ++i) is_right = !arguments_[i].is_packet();
    if (!is_right) return script_error(session_, error::bad_arguments, name_.c_str());
    if (is_class_type(prototype.return_type))
        if (const char16_t* const name = ot_get_class_name(session_, routine_group, prototype.return_type))
            result_class_ = name;
    return check_call(routine_group, prototype);
}

// Refuses routines that are not public. When there is none of that name, the call itself reports it.
failure serving_marshaler::check_named() {
    OB_RUNTIME_CLASS* const its_class = ob_get_obinst_record(target_->getObject());
    const bool is_event = name_.starts_with(u'+');
    const ob_found_routine found = find_routine_for(session_, its_class->group, its_class->class_id,
                                                    name_.c_str() + is_event, is_event, {arguments_, count_});
    if (!found.routine) return {};
    const ob_prototype& prototype = *found.routine->prototype;
    return prototype.access() == access_public ? check_call(found.group, prototype)
                                               : script_error(session_, error::not_accessible, name_.c_str());
}

// ---- fields

failure serving_marshaler::read_field(message_reader& body) {
    name_ = body.read_text().value_or(u"");
    const std::u16string type_name = body.read_text().value_or(u"");
    if (body.failed()) return fail(failures::message_cut);
    OB_OBJECT* const object = target_->getObject();
    const bool is_set = kind_ == request_kind::set_property;
    const std::vector<ob_field_info> fields = fields_of(session_, *ob_get_obinst_record(object));
    for (std::uint32_t i = 0; i < fields.size(); ++i) {
        const ob_field_info& field = fields[i];
        const char16_t* const type =
            ot_get_class_name(session_, find_group(session_, field.asked_group), field.initial.type);
        const bool is_public = field.access == access_public &&
                               (is_set ? field.write_access : field.read_access) == access_public;
        if (!same_name(name_, field.name) || !is_public || !type || !same_name(type_name, type)) continue;
        slot_ = static_cast<std::uint16_t>(i);
        if (is_class_type(field.initial.type)) result_class_ = type;
        traced_call traced = told();
        traced.member = field.name;
        traced.type = type;
        traced.arguments = is_set;
        if (failure error = read_arguments(body, traced); error || !is_set) return error;
        if (!fit_into_place(session_, declared_place::of_field(object, i), *arguments_)) break;
        const std::u16string refusal = why_not_stored(field.name, field.initial, arrived());
        return refusal.empty() ? failure() : fail(failures::without_form, {refusal});
    }
    return script_error(session_, error::property_access_failed, name_.c_str());
}

// ---- answers

ob_status serving_marshaler::writeReply(value_record* result, std::uint32_t free_result) {
    connection_trace& trace = objects_.trace();
    trace.message(trace_object_life, error::call_succeeded, {0u});
    failure error;
    if (is_awaited_) {
        message reply = session_reply(result ? reply_kind::result : reply_kind::done, sequence_);
        if (result) {
            const traced_values values(trace, u"Write Invoke Reply:");
            reply.borrow();
            value_writer writer(reply, objects_);
            error = writer.write(*result, result_class_.c_str());
            reply.write_uint32(static_cast<std::uint32_t>(references_.size()));
            for (const reference& each : references_)
                if (!error) error = writer.write(each.variable, each.declared_class.c_str());
            if (!error) error = compare_items(session_, told_shapes_, writer.items());
            declared_shapes untold(session_, by_message(), told_shapes_);
            untold.add(writer.classes());
            write_shapes(reply, untold);
        }
        if (error)
            from_.answer_error(error, sequence_);
        else
            from_.answer(std::move(reply));
        trace.message(trace_object_life, error::result_sent, {session_id(), error.outcome(), error.bits()});
    }
    if (result && free_result) ot_free_out_node(session_, result);
    has_told_why_ = bool(error);
    return error ? status::fail : status::ok;
}

ob_status serving_marshaler::writeError(const rt_error_record* record) {
    if (has_told_why_) return status::ok;
    const failure why = failure_of(record);
    connection_trace& trace = objects_.trace();
    trace.message(trace_object_life, error::call_failed, {why.bits()});
    trace.message(trace_errors, error::error_in_call,
                  {session_id(), why.text, std::uint32_t{why.number}, why.group_name, why.class_name,
                   why.routine_name, std::uint32_t{why.line}});
    from_.answer_error(why, sequence_);
    return status::ok;
}

template <typename Request, typename... Arguments>
ob_status run(COB_THIS* session, serving_marshaler* marshaler, Arguments... arguments) {
    const slots::counted<Request> request(slots::make<Request>(marshaler, arguments...));
    return request ? request->execute(session) : status::out_of_memory;
}

}  // namespace

received_call::received_call(std::shared_ptr<conversation> from, request_kind kind, message_pointer request,
                             const message_reader& body, slots::counted<OB_IREMOTE_REFERENCE> target)
    : from_(std::move(from)),
      kind_(kind),
      sequence_(request->header().sequence),
      request_(std::move(request)),
      body_(body),
      target_(std::move(target)) {}

ob_status received_call::abort(COB_THIS*) {
    from_->answer_error(fail(failures::call_aborted), sequence_);
    return status::fail;
}

ob_status received_call::execute(COB_THIS* session) {
    const slots::counted<serving_marshaler> marshaler(
        slots::make<serving_marshaler>(*from_, session, kind_, sequence_, target_.get()));
    if (!marshaler) return abort(session);
    failure error;
    {
        const no_collection pause(session);
        error = marshaler->read(body_);
        request_.reset();
    }
    if (error) {
        from_->answer_error(error, sequence_);
        return status::fail;
    }
    if (isSynchronous() && from_->has_lost_caller()) return abort(session);
    switch (kind_) {
        case request_kind::invoke: return run<OB_OREQ_INVOKE>(session, marshaler.get(), 1u);
        case request_kind::invoke_posted: return run<OB_OREQ_INVOKE>(session, marshaler.get(), 0u);
        case request_kind::get_property: return run<OB_OREQ_GET_PROP>(session, marshaler.get());
        case request_kind::set_property: return run<OB_OREQ_SET_PROP>(session, marshaler.get());
        case request_kind::delete_instance: return run<OB_OREQ_DESTROY>(session, marshaler.get());
        default: return run<OB_OREQ_RELEASE>(session, marshaler.get());
    }
}

}  // namespace distrib

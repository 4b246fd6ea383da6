// The requests of a proxy to its object: calls, fields, and the end.
//
// Scripts run while the proxy waits, and may destroy it: members that are needed later are copied before.
#include <optional>

#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "engine/runstate.h"
#include "keptoperands.h"
#include "objects/objectparts.h"
#include "objects/proxyparts.h"
#include "objmgr/callscopes.h"
#include "objmgr/fields.h"
#include "objmgr/linker.h"
#include "objmgr/objectrequests.h"
#include "objmgr/remoteobject.h"
#include "objmgr/tracecategories.h"
#include "objmgr/variables.h"
#include "sessionobject.h"
#include "sessionwaits.h"
#include "systemtypes/gridlet.h"
#include "systemtypes/remote.h"
#include "types/overloads.h"
#include "types/routineplace.h"
#include "values/arguments.h"
#include "values/assign.h"
#include "values/dynamiccalls.h"

using namespace objmgr;

namespace {

// Whether the object is a result that gets copied, as only this program's own sessions can share it.
bool is_copied_result(COB_THIS* session, OB_OBJECT* object, bool stays_in_program) {
    return !stays_in_program && ob_get_obinst_system_class(session, object) == system_type::resultset::id;
}

// Returns false, after a runtime error, when an argument can't be sent.
bool check_arguments(COB_THIS* session, std::span<value_record> arguments, bool waits, bool by_name,
                     bool stays_in_program) {
    for (value_record& value : arguments) {
        // A call by name passes every variable by reference; a posted one takes their values.
        if (value.is_packet() && by_name && !waits) {
            const value_record* variable = packet_target(session, *value.pointer<ot_refpak>());
            if (!variable) return false;
            value = *variable;
        }
        bool is_object = holds_object(value) && value.bits && !value.is_null();
        auto* const object = is_object ? value.pointer<OB_OBJECT>() : nullptr;
        std::uint32_t error =
            object && !may_travel(session, object) && !is_copied_result(session, object, stays_in_program)
                ? error::visual_argument
            : value.is_packet() && !waits ? error::posted_reference
                                          : 0;
        if (!error) continue;
        rt_error(session, error);
        return false;
    }
    return true;
}

// Whether the argument refers to an item of an array, which a callback may replace.
bool refers_to_item(const expr_stack_slot& operand) {
    const auto* packet = operand.value.is_packet() ? operand.value.pointer<ot_refpak>() : nullptr;
    return packet && packet->kind == refpak_variable && packet->item_index;
}

// Makes an array without items, as a new variable of the type has, or a null one. `group_id` is the group
// that declares the type.
bool make_empty_array(COB_THIS* session, value_record& value, std::uint16_t group_id, std::uint16_t type,
                      std::uint16_t null = 0) {
    const ob_class_hndl items = declared_class(session, group_id, type);
    const auto flags = static_cast<std::uint16_t>(flags_of_received(session, items) | null);
    value = {0, static_cast<std::uint16_t>(value_word::array | null), type};
    return make_received_array(session, &value, items, flags, {}, 0);
}

// Makes the value the running call's result. The group is the one that its type belongs to, unless it is an
// object. The value is void when a script has ignored a failure.
void give_result(COB_THIS* session, value_record& value, std::uint16_t group_id,
                 const ob_prototype* prototype) {
    const std::uint16_t declared = prototype ? prototype->return_type : std::uint16_t{type_void};
    if (value.type == type_void && !declared) return;
    if (value.type == type_void) {
        const bool is_array = prototype->flags & ob_prototype::returns_array;
        if (!is_array || !make_empty_array(session, value, group_id, declared))
            return ot_set_null_return_val(session, declared);
    }
    if (value.bits && holds_object(value))
        group_id = ob_get_obinst_record(value.pointer<OB_OBJECT>())->group->id;
    else if (value.bits && value.is_array())
        group_id = value.pointer<ob_array>()->item_group;
    ot_set_return_val(session, &value);
    if (is_class_type(value.type)) session->return_record->group_id = group_id;
}

// Sets the declared type, since a value may come with another one of the same layout.
void name_type(value_record& value, const value_record& declared) {
    const bool is_simple = !value.is_array() && !is_class_type(value.type) && !values::takes_any(declared);
    if (is_simple || value.type == type_void) value.type = declared.type;
}

// Raises the error of a failed request, unless one is pending already.
void report(COB_THIS* session, ob_status done, std::uint32_t message, const char16_t* name) {
    if (done >= 0 || session->pending_exception || session->run->current_error) return;
    std::u16string told = name ? name : u"<unknown>";
    if (done == endless_wait) told += u": the object's session waits for this one";
    rt_formatted_error(session, message, told.c_str());
}

void report_field(COB_THIS* session, ob_status done, const OB_RUNTIME_CLASS* its_class,
                  std::uint32_t number) {
    if (done >= 0) return;
    const std::vector<ob_field_info> fields = fields_of(session, *its_class);
    const char16_t* name = number < fields.size() ? fields[number].name : nullptr;
    report(session, done, error::property_access_failed, name);
}

}  // namespace

bool objmgr::may_travel(COB_THIS* session, OB_OBJECT* object) {
    switch (ob_get_obinst_system_class(session, object)) {
        case system_type::nonvisualobject::id:
        case system_type::corbaobject::id:
        case system_type::adoresultset::id:
        case system_type::resultsets::id: return true;
        default: return ob_is_rtinst_autoinstantiate(session, object);
    }
}

// One request of a proxy, from its marshaler to its reply.
template <typename Request>
class OB_OBJECT_REMOTE::exchange {
  public:
    template <typename... Arguments>
    explicit exchange(OB_OBJECT_REMOTE& proxy, Arguments... arguments)
        : session_(proxy.session), connection_(proxy.connection_.get()) {
        auto factory = ask_for<OB_IMARSHALING_FACTORY>(connection_.get(), IID_OB_IMARSHALING_FACTORY);
        OB_IMARSHALING* made = nullptr;
        if (!factory || factory->createMarshaler(proxy.local_, &made) < 0) return;
        auto marshaler = slots::counted<OB_IMARSHALING>::adopt(made);
        request_ = slots::counted<Request>(slots::make<Request>(made, arguments...));
    }

    Request* operator->() const { return request_.get(); }

    // Has the request set up, sends it, and reads the reply unless it is posted.
    template <typename Setup>
    ob_status run(Setup setup) {
        ob_status result = request_ ? setup(*request_.get()) : status::fail;
        if (result < 0) return result;
        if (!request_->isSynchronous()) return connection_->addRequest(request_.get());
        do {
            slots::counted<OB_REQUEST> reply;
            bool was_sent;
            result = send_and_wait(session_, connection_.get(), request_.get(), reply, was_sent);
            if (result >= 0) connection_->endCall();
            if (was_sent) result = request_->readReply(result, reply.get());
        } while (result == status::send_again);
        return result;
    }

  private:
    COB_THIS* session_;
    slots::counted<OB_IREMOTE_SESSION> connection_;
    slots::counted<Request> request_;
};

ob_status OB_OBJECT_REMOTE::send_end(bool release_only, bool is_silent) {
    auto setup = [this](auto& request) { return request.setup(this); };
    ob_status done = release_only ? exchange<OB_OREQ_RELEASE>(*this).run(setup)
                                  : exchange<OB_OREQ_DESTROY>(*this).run(setup);
    if (!is_silent) report(session, done, error::object_call_failed, u"destroy");
    return done;
}

// ---- calls

// Sends a call with the topmost operands. When it waits, its result becomes that of the running call.
ob_status OB_OBJECT_REMOTE::send_call(const ob_call_name& called, bool waits, std::uint16_t count,
                                      const ob_called_routine& routine) {
    COB_THIS* caller = session;
    std::span<const expr_stack_slot> operands(caller->expr_stack_top - count, count);
    short_array<value_record, usual_arguments> arguments(count);
    std::ranges::transform(operands, arguments.get(), &expr_stack_slot::value);
    if (!check_arguments(caller, {arguments.get(), count}, waits, called.name, static_cast<bool>(home())))
        return status::fail;
    std::optional<kept_operands> kept;
    if (std::ranges::any_of(operands, refers_to_item)) kept.emplace(caller);

    const std::uint16_t group_id = (routine ? routine.group : class_->group)->id;
    exchange<OB_OREQ_INVOKE> call(*this, waits);
    ob_status done = call.run([&](OB_OREQ_INVOKE& request) {
        if (!called.name) return request.setupById(this, called.slot, count, arguments.get(), waits);
        std::u16string name = called.mode == 1 ? u"+" : u"";
        return request.setupByName(this, name.append(called.name).c_str(), count, arguments.get(), waits);
    });
    value_record result{};
    if (done >= 0 && waits && call->getResult(&result) >= 0)
        give_result(caller, result, group_id, routine ? &routine.prototype() : nullptr);
    return done;
}

// Looks up a name here if the class is the same on both sides: only the caller knows the classes of its
// arguments, and whether it may call the routine. A positive status means that there is nothing to call.
ob_status OB_OBJECT_REMOTE::resolve(ob_call_name& called, std::uint32_t count, ob_called_routine& routine) {
    if (!called.name) {
        routine = find_routine(session, class_, called.slot);
        return status::ok;
    }
    if (!has_real_class_) return status::ok;
    ob_status found = find_called(session, class_, called, count, &routine);
    if (found == status::ok) called = {routine.prototype().slot};
    if (found < 0) report_failed_call(session, found, error::no_dynamic_function);
    return found;
}

ob_status OB_OBJECT_REMOTE::call(ob_call_name called, bool waits, std::uint32_t count,
                                 value_record* arguments, value_record* result) {
    COB_THIS* caller = session;
    if (result) *result = {0, value_word::inline32 | value_flag::null, type_any};
    object_in_use in_use(caller, this);
    call_arguments operands(caller, arguments, count, class_->group->id);
    if (!operands || count > no_index) return status::fail;
    ob_called_routine routine;
    ob_status done = resolve(called, count, routine);
    if (done > 0) leave_null_result(caller, type_void);
    if (done != status::ok) return done;

    const char16_t* name = routine ? plain_name(routine.group, routine.prototype()) : called.name;
    if (trace_active(caller) && shr_trace_category_on(caller->trace, trace::calls))
        ot_dbg_funccall(caller, waits ? u"Executing remote function" : u"Executing POSTED remote function",
                        class_->group, class_->class_id, name);
    if (!begin_call(caller, this)) return status::fail;
    done = send_call(called, waits, static_cast<std::uint16_t>(count), routine);
    end_call(caller);
    if (done >= 0 && result && caller->last_return_record->flags & expr_stack_slot::is_set)
        take_result(caller, result);
    report(caller, done, error::object_call_failed, name);
    return done;
}

ob_status OB_OBJECT_REMOTE::invokeDynamic(OB_RUNTIME_CLASS*, std::uint32_t mode, const char16_t* name,
                                          std::uint32_t count, value_record* arguments,
                                          value_record* result) {
    return call({no_index, name, mode}, true, count, arguments, result);
}

ob_status OB_OBJECT_REMOTE::invokeStatic(OB_RUNTIME_CLASS*, std::uint16_t routine_id, std::uint32_t count,
                                         value_record* arguments, value_record* result) {
    return call({routine_id}, true, count, arguments, result);
}

ob_status OB_OBJECT_REMOTE::invokeDynamicAsync(OB_RUNTIME_CLASS*, std::uint32_t mode, const char16_t* name,
                                               std::uint32_t count, value_record* arguments) {
    return call({no_index, name, mode}, false, count, arguments, nullptr);
}

ob_status OB_OBJECT_REMOTE::invokeStaticAsync(OB_RUNTIME_CLASS*, std::uint16_t routine_id,
                                              std::uint32_t count, value_record* arguments) {
    return call({routine_id}, false, count, arguments, nullptr);
}

// ---- fields

// The record of the field takes the value over, in place of the one that was read before.
void OB_OBJECT_REMOTE::remember(std::uint32_t field, const value_record& value) {
    COB_THIS* owner = session;
    value_record& place = read_fields_[field];
    value_record old = std::exchange(place, value);
    if (holds_object(old) && holds_object(value) && old.bits == value.bits) return;
    if (value.bits && holds_object(value)) ob_add_reference_entry(value.pointer<OB_OBJECT>(), &place, 1);
    if (old.kind() != storage_kind::heap || !old.bits) return;
    kept_operands kept(owner);
    values::let_go(owner, &place, old);
}

value_record OB_OBJECT_REMOTE::null_for(std::uint32_t field) const {
    if (!class_->instance_image || field >= class_->field_count)
        return {0, value_word::inline32 | value_flag::null, type_any};
    const value_record& first = class_->instance_image[field];
    const unsigned word =
        first.kind() == storage_kind::constant ? value_word::heap : first.flags & value_flag::storage;
    const unsigned kept = first.flags & (value_flag::enumerated | value_flag::takes_any);
    return {0, static_cast<std::uint16_t>(word | kept | value_flag::null), first.type};
}

value_record* OB_OBJECT_REMOTE::getFieldLvalue(std::uint32_t field) {
    COB_THIS* caller = session;
    const OB_RUNTIME_CLASS* its_class = class_;
    object_in_use in_use(caller, this);
    exchange<OB_OREQ_GET_PROP> read(*this);
    ob_status done = read.run([&](OB_OREQ_GET_PROP& request) {
        return request.setup(this, static_cast<std::uint16_t>(std::min<std::uint32_t>(field, no_index)));
    });
    value_record result{};
    if (done >= 0) done = read->getResult(&result);
    if (done >= 0 && in_use.exists())
        remember(field, result.type == type_void ? null_for(field) : result);
    else if (done >= 0 && !holds_object(result))
        ot_free_out_node(caller, &result);
    value_record* value = done >= 0 && in_use.exists() ? &read_fields_[field] : nullptr;
    report_field(caller, value || done < 0 ? done : status::fail, its_class, field);
    return value;
}

ob_status OB_OBJECT_REMOTE::getField(std::uint32_t field, value_record* value) {
    const value_record* read = getFieldLvalue(field);
    if (!read) return status::fail;
    *value = *read;
    return status::ok;
}

ob_status OB_OBJECT_REMOTE::write_field(std::uint32_t field, value_record value) {
    COB_THIS* caller = session;
    const OB_RUNTIME_CLASS* its_class = class_;
    const value_record* const declared =
        class_->instance_image && field < class_->field_count ? &class_->instance_image[field] : nullptr;
    value_record list{};
    const bool lacks_list = value.is_null() && !value.bits && declared && declared->is_array();
    // Native code may give a null without a type.
    if (lacks_list && make_empty_array(caller, list, class_->group->id, declared->type, value_flag::null))
        value = list;
    else if (value.type == type_any && value.is_null())
        value = null_for(field);
    else if (declared)
        name_type(value, *declared);
    ob_status done = exchange<OB_OREQ_SET_PROP>(*this).run([&](OB_OREQ_SET_PROP& request) {
        return request.setup(this, static_cast<std::uint16_t>(std::min<std::uint32_t>(field, no_index)),
                             &value);
    });
    ot_free_out_node(caller, &list);
    report_field(caller, done, its_class, field);
    return done;
}

ob_status OB_OBJECT_REMOTE::setField(std::uint32_t field, value_record* value) {
    COB_THIS* caller = session;
    ob_status done = write_field(field, *value);
    bool stays = holds_object(*value) || (value->type == type_decimal && !value->is_array());
    if (done >= 0 && !stays) ot_free_out_node(caller, value);
    return done;
}

ob_status OB_OBJECT_REMOTE::send_field(std::uint32_t field) {
    auto read = read_fields_.find(field);
    return read == read_fields_.end() ? status::fail : write_field(field, read->second);
}

std::uint32_t objmgr::send_remote_array(COB_THIS*, OB_OBJECT* proxy, std::uint32_t field, std::uint32_t) {
    return as_proxy(proxy)->send_field(field) >= 0;
}

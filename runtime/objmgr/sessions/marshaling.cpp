// The marshaler between two sessions of one process. Both threads use the same object in turn; the queues
// order their steps.
//
// The request is one parcel with all arguments. An argument that is passed by reference travels as the value
// of its variable, and the target gets a packet to a variable of the marshaler's. The reply is another
// parcel: the final values of these variables and the result, or what went wrong. The caller's variables
// change only when the whole reply has arrived.
#include "engine/engine.h"
#include "engine/pendingexception.h"
#include "objmgr/crossing.h"
#include "objmgr/linker.h"
#include "objmgr/remoteobject.h"
#include "objmgr/variables.h"
#include "parcel.h"
#include "sessionobject.h"
#include "systemtypes/base.h"
#include "values/assign.h"

using namespace objmgr;

namespace {

constexpr ob_status not_implemented = status::code(0x80004001);

class OB_INPROC_MARSHALING : public slots::self_counting<OB_IMARSHALING> {
  public:
    OB_INPROC_MARSHALING(OB_ILOCAL_SESSION* caller, OB_ILOCAL_SESSION* target)
        : target_(target), caller_(caller->getObThis()) {}

    ob_status setRequestKind(std::uint32_t kind) override {
        kind_ = kind;
        return status::ok;
    }
    ob_status setTarget(OB_OBJECT* object) override {
        OB_OBJECT_REMOTE* proxy = as_proxy(object);
        target_id_ = proxy ? proxy->getTargetId() : 0;
        return proxy ? status::ok : status::fail;
    }
    ob_status setRoutineId(std::uint16_t routine_id, std::uint32_t wants_reply) override {
        routine_id_ = routine_id;
        routine_name_.clear();
        wants_reply_ = wants_reply;
        return status::ok;
    }
    ob_status setRoutineName(const char16_t* name, std::uint32_t wants_reply) override {
        routine_id_ = no_index;
        wants_reply_ = wants_reply;
        routine_name_ = name;
        return status::ok;
    }
    ob_status setPropertyId(std::uint16_t field) override {
        field_ = field;
        return status::ok;
    }
    ob_status setArguments(std::uint16_t count, value_record* arguments) override {
        argument_count_ = count;
        arguments_ = arguments;
        return status::ok;
    }
    ob_status writeRequest() override;

    ob_status writeReply(value_record* result, std::uint32_t free_result) override;
    ob_status writeError(const rt_error_record* error) override;
    ob_status writeException(OB_OBJECT* exception) override;
    ob_status readReply(ob_status wait_status, OB_REQUEST*) override;

    ob_status releaseTarget() override;
    ob_status getTargetReference(OB_IREMOTE_REFERENCE** reference) override {
        *reference = nullptr;
        return is_prepared_ ? target_->getExportedReference(target_id_, reference) : status::fail;
    }
    ob_status getRoutineId(std::uint16_t* routine_id, std::uint32_t* wants_reply) override {
        *wants_reply = wants_reply_;
        return tell(routine_id, routine_id_);
    }
    ob_status getRoutineName(const char16_t** name, std::uint32_t* wants_reply) override {
        *wants_reply = wants_reply_;
        return tell(name, routine_name_.c_str());
    }
    ob_status getPropertyId(std::uint16_t* field) override { return tell(field, field_); }
    // Only the caller's side knows the name.
    ob_status getMemberName(const char16_t**) override { return status::fail; }
    ob_status getArgumentCount(std::uint16_t* count) override { return tell(count, argument_count_); }
    ob_status getArguments(value_record** arguments) override;
    ob_status getResult(value_record* result) override;

  private:
    enum class answer : std::uint8_t { none, values, failure, error, exception, read };

    // An argument that is passed by reference.
    struct reference {
        ot_refpak* callers;
        value_record variable{};  // on the target's side
        ot_refpak* targets = nullptr;
    };

    template <typename T>
    ob_status tell(T* to, T value) const {
        *to = value;
        return is_prepared_ ? status::ok : status::fail;
    }
    bool is_described() const;
    bool pack_argument(const value_record& argument);
    bool unpack_reference(COB_THIS* session, reference& each, value_record* argument);
    ob_status send(answer kind, parcel& content);
    ob_status read_values();
    ob_status read_error();
    ob_status read_exception();

    slots::counted<OB_ILOCAL_SESSION> target_;
    COB_THIS* caller_;                           // for the caller's side alone
    slots::counted<OB_ILOCAL_SESSION> waiting_;  // the caller, when it wants a reply
    slots::counted<OB_REQUEST> wake_up_;
    std::uint32_t kind_ = 0;
    std::uint32_t target_id_ = 0;
    std::uint32_t wants_reply_ = 1;
    std::uint16_t routine_id_ = no_index, field_ = no_index, argument_count_ = 0;
    bool is_prepared_ = false, are_arguments_taken_ = false, is_answered_ = false;
    answer answer_ = answer::none;
    std::u16string routine_name_;
    value_record* arguments_ = nullptr;
    std::vector<reference> references_;
    parcel request_, reply_;
    value_record result_{};  // on the caller's side
};

bool OB_INPROC_MARSHALING::is_described() const {
    switch (kind_) {
        case request_invoke: return arguments_ || !argument_count_;
        case request_set_field: return field_ != no_index && argument_count_ == 1 && arguments_;
        case request_get_field: return field_ != no_index && !argument_count_;
        case request_destroy:
        case request_release: return target_id_ && !argument_count_;
        default: return false;
    }
}

ob_status OB_INPROC_MARSHALING::writeRequest() {
    if (is_prepared_ || !is_described()) return status::fail;
    for (std::uint32_t i = 0; i < argument_count_; ++i)
        if (!pack_argument(arguments_[i])) return status::fail;
    if (wants_reply_ && kind_ != request_release) {
        // Made here, so that no lack of memory can leave the caller waiting.
        wake_up_ = slots::counted<OB_REQUEST>(slots::make<OB_REPLY_REQUEST>());
        if (!wake_up_) return status::out_of_memory;
        waiting_ = slots::counted<OB_ILOCAL_SESSION>(caller_->local_session);
    }
    is_prepared_ = true;
    return status::ok;
}

// An object variable is sent with its class, since the routine may assign any object that fits.
bool OB_INPROC_MARSHALING::pack_argument(const value_record& argument) {
    request_.put(argument.is_packet());
    if (!argument.is_packet()) return request_.pack(caller_, argument);
    auto* packet = argument.pointer<ot_refpak>();
    const value_record* variable = packet ? packet_target(caller_, *packet) : nullptr;
    if (!variable || !request_.pack(caller_, *variable)) return false;
    references_.push_back({packet});
    return !is_object_variable(*variable) ||
           request_.pack_class(caller_, class_handle(packet->class_group, packet->type));
}

bool OB_INPROC_MARSHALING::unpack_reference(COB_THIS* session, reference& each, value_record* argument) {
    if (!request_.unpack(session, &each.variable)) return false;
    std::uint16_t class_group = session->system_typedef_group_id;
    if (is_object_variable(each.variable)) {
        ob_class_hndl declared = request_.unpack_class(session);
        if (declared == no_class_handle) return false;
        each.variable.type = class_of(declared);
        class_group = group_of(declared);
    } else if (each.variable.is_array() && each.variable.bits) {
        class_group = each.variable.pointer<ob_array>()->item_group;
    }
    each.targets = refer_to(session, argument, &each.variable, class_group);
    return each.targets;
}

ob_status OB_INPROC_MARSHALING::getArguments(value_record** arguments) {
    *arguments = nullptr;
    if (!argument_count_) return status::ok;
    if (!is_prepared_ || std::exchange(are_arguments_taken_, true)) return status::fail;
    *arguments = static_cast<value_record*>(shr_new(argument_count_ * sizeof(value_record)));
    if (!*arguments) return status::out_of_memory;
    std::fill_n(*arguments, argument_count_, value_record{});
    COB_THIS* session = target_->getObThis();
    no_collection pause(session);
    auto next = references_.begin();
    for (value_record& argument : std::span(*arguments, argument_count_)) {
        bool has_arrived = request_.take<bool>() ? unpack_reference(session, *next++, &argument)
                                                 : request_.unpack(session, &argument);
        if (!has_arrived) return status::fail;
    }
    return status::ok;
}

// Frees the target's variables first: once the reply is sent, only the caller may use the marshaler.
ob_status OB_INPROC_MARSHALING::send(answer kind, parcel& content) {
    if (is_answered_) return status::fail;
    COB_THIS* session = target_->getObThis();
    for (reference& each : references_) {
        shr_heap_free(session->heap, std::exchange(each.targets, nullptr));
        ot_free_out_node(session, &each.variable);
    }
    is_answered_ = true;
    if (!waiting_) return status::ok;
    reply_ = std::move(content);
    answer_ = kind;
    wake_up_->setSequenceNo(getSequenceNo());
    return waiting_->addRequest(wake_up_.get());
}

ob_status OB_INPROC_MARSHALING::writeReply(value_record* result, std::uint32_t free_result) {
    COB_THIS* session = target_->getObThis();
    parcel content;
    bool is_packed = true;
    if (waiting_) {
        for (const reference& each : references_)
            is_packed = is_packed && content.pack(session, each.variable);
        content.put(result != nullptr);
        is_packed = is_packed && (!result || content.pack(session, *result));
    }
    if (result && free_result) ot_free_out_node(session, result);
    return is_packed ? send(answer::values, content) : status::fail;
}

// Without an error record the caller's side says what has failed.
ob_status OB_INPROC_MARSHALING::writeError(const rt_error_record* error) {
    parcel content;
    if (!error) return send(answer::failure, content);
    for (const char16_t* text : {error->text, error->group_name, error->class_name, error->routine_name})
        content.put_text(text);
    content.put(error->number);
    content.put(error->line);
    return send(answer::error, content);
}

// The caller gets a copy. Only exceptions of these system classes can be copied: others have native parts.
ob_status OB_INPROC_MARSHALING::writeException(OB_OBJECT* exception) {
    COB_THIS* session = target_->getObThis();
    const OB_RUNTIME_CLASS* its_class = ob_get_obinst_record(exception);
    ob_class_id system_class = ob_get_obinst_system_class(session, exception);
    bool is_plain = system_class == system_type::nonvisualobject::id ||
                    system_class == system_type::structure::id ||
                    (its_class && its_class->descends_from(system_type::runtimeerror::id));
    if (!is_plain) return not_implemented;
    parcel content;
    return content.pack_copy(session, exception) ? send(answer::exception, content) : status::fail;
}

ob_status OB_INPROC_MARSHALING::releaseTarget() {
    OB_IREMOTE_REFERENCE* exported;
    ob_status result = getTargetReference(&exported);
    if (result < 0) return result;
    // Releases the count of the lookup, and that of the proxy.
    exported->Release();
    exported->Release();
    return status::ok;
}

// Without a reply the target may still use the marshaler, so nothing may be read.
ob_status OB_INPROC_MARSHALING::readReply(ob_status wait_status, OB_REQUEST*) {
    if (wait_status < 0) return wait_status;
    if (answer_ == answer::none) return status::fail;
    no_collection pause(caller_);
    switch (std::exchange(answer_, answer::read)) {
        case answer::values: return read_values();
        case answer::failure: return status::fail;
        case answer::error: return read_error();
        case answer::exception: return read_exception();
        default: return status::ok;
    }
}

ob_status OB_INPROC_MARSHALING::read_values() {
    std::vector<value_record> finals(references_.size());
    bool have_arrived =
        std::ranges::all_of(finals, [&](value_record& each) { return reply_.unpack(caller_, &each); });
    if (have_arrived && reply_.take<bool>()) have_arrived = reply_.unpack(caller_, &result_);
    for (std::size_t i = 0; i < finals.size(); ++i) {
        if (have_arrived) write_back(caller_, references_[i].callers, finals[i]);
        ot_free_out_node(caller_, &finals[i]);
    }
    if (have_arrived) return status::ok;
    ot_free_out_node(caller_, &result_);
    result_ = {};
    return status::fail;
}

ob_status OB_INPROC_MARSHALING::read_error() {
    std::u16string texts[4];
    for (std::u16string& text : texts) text = reply_.take_text();
    auto number = reply_.take<std::uint16_t>(), line = reply_.take<std::uint16_t>();
    const rt_error_record error{caller_,          texts[0].c_str(), number,          line,
                                texts[1].c_str(), texts[2].c_str(), texts[3].c_str()};
    rt_error_using_struct(caller_, &error, nullptr);
    return status::fail;
}

ob_status OB_INPROC_MARSHALING::read_exception() {
    value_record exception;
    if (reply_.unpack(caller_, &exception))
        engine::set_pending_exception(caller_, exception.pointer<OB_OBJECT>());
    ot_free_out_node(caller_, &exception);
    return status::fail;
}

ob_status OB_INPROC_MARSHALING::getResult(value_record* result) {
    if (answer_ != answer::read) return status::fail;
    *result = result_;
    if (holds_object(result_)) ob_clear_instance_ref_no_del(caller_, &result_);
    result_ = {};
    return status::ok;
}

}  // namespace

OVRESULT OB_INPROC_MARSHALING_FACTORY::QueryInterface(const OVIID&, void** object) {
    *object = nullptr;
    return status::no_interface;
}

ob_status OB_INPROC_MARSHALING_FACTORY::createMarshaler(OB_ILOCAL_SESSION* caller,
                                                        OB_IMARSHALING** marshaler) {
    *marshaler = slots::make<OB_INPROC_MARSHALING>(caller, target_);
    if (!*marshaler) return status::out_of_memory;
    (*marshaler)->AddRef();
    return status::ok;
}

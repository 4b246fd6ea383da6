// Quillon objects that components use.
//
// A call runs on the caller's thread, and no other thread uses the runtime meanwhile. An exception that the
// script did not handle goes to the caller, and the runtime goes on.
#include "engine/engine.h"
#include "interopstring.h"
#include "interopvalues.h"
#include "objmgr/calls.h"
#include "objmgr/crossing.h"
#include "objmgr/names.h"
#include "recordcopy.h"
#include "reflect/publicmembers.h"
#include "shr/textview.h"
#include "systemtypes/base.h"
#include "values/assign.h"
#include "values/convert.h"

using namespace interop;

namespace {

// An exception object that keeps a counted reference to its message. message_ is not null:
// CreateOVIException makes a string when the caller has none, and SetMessage refuses null, so
// GetMessage uses it without a check.
class OVIExceptionImpl : public object<answers<OVIException, OVIID_OVIException>> {
  public:
    explicit OVIExceptionImpl(slots::counted<OVIString> message) : message_(std::move(message)) {}

    OVRESULT GetMessage(OVIString** message) override {
        if (!message) return OVRESULT_FAIL;
        // The new reference is taken before the former string is released, because the caller's
        // variable may already hold this very message. The variable must be null or own a string,
        // since what it held is released.
        message_->AddRef();
        if (OVIString* former = std::exchange(*message, message_.get())) former->Release();
        return 0;
    }
    OVRESULT SetMessage(OVIString* message) override {
        if (!message) return OVRESULT_FAIL;
        message_ = slots::counted(message);
        return 0;
    }
    // The copy shares the string but holds its own reference, so a later SetMessage on one of the
    // two leaves the other as it was.
    OVRESULT Clone(OVIException** copy) override { return CreateOVIException(message_.get(), copy); }

  private:
    slots::counted<OVIString> message_;
};

struct error_info {
    std::u16string description, source;
};
// Written by run and taken by OVUtil_GetErrorInfo, which must be called on the same thread. A
// later script exception replaces one that was not fetched.
thread_local std::optional<error_info> last_error;

// Replaces the exception in the caller's variable by one with this message.
void tell(OVIException** exception, const std::u16string& message) {
    OVIString* text = nullptr;
    OVIException* made;
    // Without a variable to fill, or when the string can't be made, the caller's former exception
    // stays in place.
    if (!exception || CreateOVIString(message.c_str(), &text)) return;
    // made has no value after a failure, so it is set to null before the exchange stores it; the
    // caller then finds null instead of the former exception.
    if (CreateOVIException(text, &made) < 0) made = nullptr;
    text->Release();
    if (OVIException* former = std::exchange(*exception, made)) former->Release();
}

// Whether the field can take the value. Objects must be of the declared class.
bool can_take(COB_THIS* runtime, OB_OBJECT* object, std::uint32_t field, const value_record& value) {
    const auto place = objmgr::declared_place::of_field(object, field);
    // For these three the declared type gives nothing to compare with, so they pass here without a
    // further check.
    if (place.type == type_any || place.is_array || value.is_null()) return true;
    // An object has to pass both tests. A null reference has bits 0 and skips the second one, as
    // there is no object whose class could be compared.
    return fits_number(runtime, place.type, value) &&
           (!holds_object(value) || !value.bits || objmgr::fits_place(runtime, place, value));
}

// Copies a value and its data, as for a script's variable. A structure is copied, too.
void copy_value(COB_THIS* runtime, value_record given, value_record& copy) {
    auto* const object = holds_object(given) ? given.pointer<OB_OBJECT>() : nullptr;
    // given is a copy of the caller's record, so the flag can be set here without changing the
    // original. It makes rtDataCopy duplicate the object instead of sharing it.
    if (object && ob_is_rtinst_autoinstantiate(runtime, object)) given.flags |= value_flag::autoinstantiated;
    // A null object can't tell its class, and the number of a declared class means nothing in other entries.
    if (holds_object(given) && !object) given.type = system_type::kernobject::id;
    rtDataCopy(runtime, &copy, &given, 1);
}

// The arguments of a call. Those by reference refer to the caller's values; all others are copies.
class call_arguments {
  public:
    // The records get their full number here and add fills them from the front, so add may be
    // called at most count times.
    call_arguments(COB_THIS* runtime, std::uint32_t count) : runtime_(runtime), records_(count) {}
    // Frees just the records that add completed: if the third argument fails, records 0 and 1 are
    // freed and record 2 is left alone. A packet came from rtReferenceArgCreate and needs the
    // matching function.
    ~call_arguments() {
        for (std::uint32_t i = 0; i < added_; ++i) {
            if (records_[i].is_packet())
                rtReferenceArgFree(runtime_, &records_[i]);
            else
                rtDataFree(runtime_, &records_[i]);
        }
    }
    call_arguments(const call_arguments&) = delete;
    call_arguments& operator=(const call_arguments&) = delete;

    bool add(OVIArgument* argument) {
        OVIValue* value = nullptr;
        std::uint32_t mode;
        if (!argument || argument->GetValue(&value) < 0 || !value) return false;
        // GetValue hands over a reference, which adopt takes without adding another, so the
        // returns below release it.
        auto owner = slots::counted<OVIValue>::adopt(value);
        value_record* record = record_for(runtime_, value);
        if (!record || argument->GetMode(&mode) < 0) return false;
        value_record& made = records_[added_];
        if (mode == OV_BY_REFERENCE) {
            if (!is_own(value)) return false;
            // The reference points at the caller's own record, so that value has to stay alive
            // until the call has ended.
            const rt_reference reference{0, record};
            if (!rtReferenceArgCreate(runtime_, &made, &reference)) return false;
        } else {
            copy_value(runtime_, *record, made);
        }
        // Counted last, so that a record whose making failed is not freed by the destructor.
        ++added_;
        return true;
    }
    value_record* data() { return records_.data(); }

  private:
    // Whether the value belongs to this runtime. A routine can only write to such values.
    bool is_own(OVIValue* value) const {
        OVISession* session = nullptr;
        if (value->GetSession(&session) < 0) return false;
        auto owner = slots::counted<OVISession>::adopt(session);
        return session_link(session).runtime() == runtime_;
    }

    COB_THIS* runtime_;
    std::vector<value_record> records_;  // never moves: objects know the addresses of their holders
    std::uint32_t added_ = 0;
};

// Returns the message for the caller of a call that ended with an exception.
std::u16string message_of(const reflection::left_exception& left) {
    // A text of "Bad index" with the number 3 becomes "Bad index : 3 :". The fixed text stands in
    // when the exception brought none.
    return (left.text.empty() ? u"Unknown Signaled By Component" : left.text) + u" : " +
           shr::digits(left.number) + u" :";
}

// Lets a component use one script object through two interfaces. Members are reached by name or by
// an id from GetIDsOfNames, and the calls end in read, write or call. These put the runtime in use
// first and then check object_, because the object may have ended since the last call. Functions
// and property accessors go through run, which turns a script exception into a failure status.
class OVIInstanceImpl : public object<answers<OVIInstance, OVIID_OVIInstance>,
                                      answers<OVIInstanceRuntime, OVIID_OVIInstanceRuntime>> {
  public:
    OVIInstanceImpl(const session_link& link, OB_OBJECT* object) : link_(link), object_(object) {
        // Registers the address of object_, not its value, so that the runtime can clear the
        // pointer when the object ends. The instance must therefore stay where it was created
        // until the destructor has removed the entry.
        ob_insert_instance_ref(link_.runtime(), object_, &object_);
    }
    // When the object has ended, object_ is null.
    ~OVIInstanceImpl() {
        if (!object_ || !link_) return;
        std::lock_guard lock(link_.definitions()->lock());
        // The session may have closed while this thread waited for the lock, so the link is tested
        // again before the runtime is used.
        if (link_) ob_clear_instance_ref(link_.runtime(), &object_);
    }

    OVRESULT GetProperty(OVIString* name, OVIValue** value) override {
        return name ? read(text_of(name), value) : OVRESULT_FAIL;
    }
    OVRESULT SetProperty(OVIString* name, OVIValue* value) override {
        return name ? write(text_of(name), value) : OVRESULT_FAIL;
    }
    // For an id that was not given out name_of returns null, which read and write refuse.
    OVRESULT GetPropertyByID(std::uint32_t id, OVIValue** value) override { return read(name_of(id), value); }
    OVRESULT SetPropertyByID(std::uint32_t id, OVIValue* value) override { return write(name_of(id), value); }

    OVRESULT Invoke(OVIString* name, OVIArgument** arguments, std::uint32_t count, OVIValue** result,
                    OVIException** exception, std::uint32_t* failing_argument) override {
        const char16_t* text = text_of(name);
        if (text) return call(text, arguments, count, result, exception, failing_argument);
        tell(exception, u"Badly formed member name value");
        return OVRESULT_FAIL;
    }
    OVRESULT InvokeByID(std::uint32_t id, OVIArgument** arguments, std::uint32_t count, OVIValue** result,
                        OVIException** exception, std::uint32_t* failing_argument) override {
        const char16_t* text = name_of(id);
        if (text) return call(text, arguments, count, result, exception, failing_argument);
        tell(exception, u"No method for the member id");
        return OVRESULT_FAIL;
    }

    OVRESULT EnterCallLevel() override {
        runtime_use runtime(link_);
        if (!runtime) return OVRESULT_FAIL;
        // Stays raised after the return, so the component has to match it with LeaveCallLevel.
        // Invoke doesn't need this, as run opens a level of its own.
        ++link_.runtime()->nesting_depth;
        return 0;
    }
    OVRESULT LeaveCallLevel() override {
        runtime_use runtime(link_);
        if (!runtime) return OVRESULT_FAIL;
        // At depth 0 there is no level to leave, and the call succeeds without an effect.
        if (link_.runtime()->nesting_depth > 0) objmgr::leave_level(runtime);
        return 0;
    }

    // The id of the first name is its place in names_ plus 1. With two names stored, asking for
    // the second again gives 2, and a new member gets 3. Stored names are compared exactly, so
    // another spelling that has_member accepts gets its own id.
    OVRESULT GetIDsOfNames(OVIString** names, std::int32_t count, std::uint32_t* ids) override {
        const char16_t* first = names && count > 0 && ids ? text_of(names[0]) : nullptr;
        if (!first || !has_member(first)) return OVRESULT_FAIL;
        auto known = std::find(names_.begin(), names_.end(), first);
        // Worked out before emplace_back, which can move the strings and make the iterator
        // invalid.
        ids[0] = static_cast<std::uint32_t>(known - names_.begin()) + 1;
        if (known == names_.end()) names_.emplace_back(first);
        for (std::int32_t i = 1; i < count; ++i) ids[i] = static_cast<std::uint32_t>(i) + 2;
        return 0;
    }

    OVRESULT GetSession(OVISession** session) override { return link_.give(session); }
    OVRESULT GetReserved(std::uint32_t* value) override { return give(value, 0u); }
    OVRESULT GetContext(OVIContext** context) override { return link_.session()->GetContext(context); }
    OVRESULT Clone(OVIInstance** copy) override {
        // An ordinary object is shared by both instances, while wrap copies an autoinstantiated
        // one. Once the object has ended, wrap refuses the null pointer.
        return link_ ? CreateOVIInstanceByID(object_, link_.session(), copy) : OVRESULT_FAIL;
    }

    OVRESULT IsSameObject(OB_OBJECT* object, std::uint32_t* same) override {
        return object_ ? give(same, std::uint32_t{object == object_}) : OVRESULT_FAIL;
    }
    OVRESULT GetObjectInstance(OB_OBJECT** object) override {
        return link_ ? give(object, object_) : OVRESULT_FAIL;
    }

  private:
    const char16_t* name_of(std::uint32_t id) const {
        // One comparison covers both ends: for id 0 the subtraction wraps to 4294967295, which is
        // not below the number of names.
        return id - 1 < names_.size() ? names_[id - 1].c_str() : nullptr;
    }

    // To be called only while the runtime is in use.
    const reflection::public_members& members() {
        // Collected at the first use and then kept. properties_ points into members_->variables,
        // so that list must not be changed or built anew while the map exists. When variables
        // share a name, try_emplace keeps the first.
        if (!members_) {
            members_ = reflection::public_members::of(link_.runtime(), object_);
            for (const reflection::public_variable& each : members_->variables)
                if (!each.is_constant) properties_.try_emplace(each.name, &each);
        }
        return *members_;
    }
    const reflection::public_variable* find(const char16_t* name) {
        // Fills properties_ at the first lookup; without this the map would still be empty.
        members();
        const auto found = properties_.find(name);
        return found == properties_.end() ? nullptr : found->second;
    }

    bool has_member(const char16_t* name) {
        runtime_use runtime(link_);
        return runtime && object_ &&
               (find(name) || std::ranges::any_of(members().functions, [&](const auto& each) {
                    return shr::same_name(each.name, name);
                }));
    }

    // To be called only while the runtime is in use. Without arguments, the slot is cached by name.
    std::uint16_t slot_of(const char16_t* name, std::span<const value_record> arguments) {
        // With arguments, the choice between functions of one name depends on the values given, so
        // the name alone can't be the key and the search is repeated.
        const bool is_kept = arguments.empty();
        for (const called& each : called_)
            if (is_kept && each.name == name) return each.slot;
        const std::uint16_t slot =
            reflection::find_public_function(link_.runtime(), *object_->runtime_class, name, arguments);
        // A failed search is not kept. Once 16 names are stored, further ones are still found, but
        // by a search each time.
        if (is_kept && slot != no_index && called_.size() < most_called) called_.push_back({name, slot});
        return slot;
    }

    // Runs the function. An exception in it becomes the thread's last error, and is given to the caller.
    OVRESULT run(COB_THIS* runtime, const ob_call_name& called, value_record* arguments, std::uint32_t count,
                 value_record* result, OVIException** exception) {
        objmgr::nesting_scope nesting(runtime);
        const ob_status done =
            object_->runtime_class->invoke(runtime, object_, called, count, arguments, result);
        // Taking the exception out lets the runtime go on. Without one, the status goes back as it
        // is and can still be negative, for example when the script has ended the program.
        const auto left = reflection::take_exception(runtime);
        if (!left) return done;
        const std::u16string error = message_of(*left);
        last_error = error_info{error, u"Orvant Generated Component"};
        // read and write pass null here, so tell does nothing and their caller can learn the
        // reason from OVUtil_GetErrorInfo alone.
        tell(exception, error);
        return OVRESULT_FAIL;
    }

    OVRESULT read(const char16_t* name, OVIValue** value) {
        runtime_use runtime(link_);
        // The order of the tests matters: find may have to collect the members, which needs the
        // runtime in use and a living object.
        const auto* const known = name && value && runtime && object_ ? find(name) : nullptr;
        if (!known || !known->can_be_read) return OVRESULT_FAIL;
        value_record record{};
        // A property is either a field or backed by accessor functions, in which case its field is
        // no_index. The result of a reader belongs to this method and is freed once make_value has
        // used it; a field's record is not freed.
        if (known->field != no_index) {
            return ob_get_field(runtime, object_, known->field, &record) ? make_value(link_, record, value)
                                                                         : OVRESULT_FAIL;
        }
        if (run(runtime, {no_index, known->reader.c_str()}, nullptr, 0, &record, nullptr) < 0)
            return OVRESULT_FAIL;
        OVRESULT status = make_value(link_, record, value);
        rtDataFree(runtime, &record);
        return status;
    }

    OVRESULT write(const char16_t* name, OVIValue* value) {
        runtime_use runtime(link_);
        const auto* const known = name && value && runtime && object_ ? find(name) : nullptr;
        const value_record* record = known && known->can_be_written ? record_for(runtime, value) : nullptr;
        // With a writer function there is no field to check against, so the value goes to the
        // function as it is.
        const bool is_taken =
            record && (known->field == no_index || can_take(runtime, object_, known->field, *record));
        if (!is_taken) return OVRESULT_FAIL;
        value_record copy;
        // The routine or field gets a copy, so the component keeps its value. The copy is freed
        // below whether the assignment worked or not.
        copy_value(runtime, *record, copy);
        OVRESULT done = OVRESULT_FAIL;
        if (known->field != no_index)
            done = ot_set_obinst_var(runtime, object_, known->field, &copy) ? 0 : OVRESULT_FAIL;
        else
            done = run(runtime, {no_index, known->writer.c_str()}, &copy, 1, nullptr, nullptr);
        rtDataFree(runtime, &copy);
        return done < 0 ? OVRESULT_FAIL : 0;
    }

    OVRESULT call(const char16_t* name, OVIArgument** given, std::uint32_t count, OVIValue** result,
                  OVIException** exception, std::uint32_t* failing_argument) {
        runtime_use runtime(link_);
        if (!runtime || !object_ || (count && !given)) return OVRESULT_FAIL;
        // Declared after runtime and so destroyed before it, which means that the records are
        // freed while the runtime is still in use.
        call_arguments arguments(runtime, count);
        for (std::uint32_t i = 0; i < count; ++i) {
            if (arguments.add(given[i])) continue;
            // Counts from 0: when the third argument can't be converted, the caller gets 2.
            if (failing_argument) *failing_argument = i;
            tell(exception, u"Argument conversion failed");
            return OVRESULT_FAIL;
        }
        value_record told{};
        // The arguments have to be converted before this, because their values help to choose
        // between functions of one name.
        const std::uint16_t slot = slot_of(name, {arguments.data(), count});
        const OVRESULT done = slot == no_index
                                  ? status::routine_not_found
                                  : run(runtime, {slot, name}, arguments.data(), count, &told, exception);
        if (done < 0) {
            const bool has_halted = done == status::unwound || done == status::stopping;
            // OVRESULT_FAIL means that run has already told the script's own message, which a
            // general one must not replace.
            if (done != OVRESULT_FAIL)
                tell(exception, has_halted ? u"The script has ended the program" : u"No matching method");
            return OVRESULT_FAIL;
        }
        OVRESULT status = 0;
        // A call that failed has returned by now, so it leaves the caller's variable untouched.
        // After a routine without a return value the variable is null.
        if (result) *result = nullptr;
        // told starts out zeroed and can't show whether something was returned, so the runtime's
        // record of the last return decides.
        const expr_stack_slot* const last = link_.runtime()->last_return_record;
        const bool is_function = last && last->flags & expr_stack_slot::is_set;
        if (result && is_function) status = make_value(link_, told, result);
        rtDataFree(runtime, &told);
        return status;
    }

    struct called {
        std::u16string name;
        std::uint16_t slot;
    };
    static constexpr std::size_t most_called = 16;

    session_link link_;
    OB_OBJECT* object_;
    std::vector<called> called_;
    std::optional<reflection::public_members> members_;
    // variables in members_, without constants
    objmgr::name_map<const reflection::public_variable*> properties_;
    // Names are added at the end and not removed, since a shift would change the meaning of ids
    // that components already hold.
    std::vector<std::u16string> names_;
};

// Makes an instance of either interface for an existing object. After the first check the caller's
// variable is null unless an instance was made.
template <typename Interface>
OVRESULT wrap(OB_OBJECT* object, OVISession* session, Interface** instance) {
    if (!instance) return OVRESULT_FAIL;
    *instance = nullptr;
    if (!object || !session) return OVRESULT_FAIL;
    session_link link(session);
    runtime_use runtime(link);
    // Objects of another runtime are refused, because the instance would register and call them
    // through the wrong one.
    if (!runtime || object->session != link.runtime()) return OVRESULT_FAIL;
    // An autoinstantiated object is copied, so changes made through the instance don't reach the
    // object that was given.
    OB_OBJECT* shown =
        ob_is_rtinst_autoinstantiate(runtime, object) ? ob_copy_rtinst(runtime, object) : object;
    return shown ? create<OVIInstanceImpl>(instance, link, shown) : OVRESULT_FAIL;
}

}  // namespace

OVRESULT CreateOVIInstanceByName(OVIString* class_name, OVISession* session, OVIInstance** instance) {
    const char16_t* name = text_of(class_name);
    if (!name || !session || !instance) return OVRESULT_FAIL;
    *instance = nullptr;
    session_link link(session);
    runtime_use runtime(link);
    OB_OBJECT* object = nullptr;
    if (!runtime) return OVRESULT_FAIL;
    // Lasts until create has returned, so the instance has registered its reference to the new
    // object before this level ends.
    objmgr::nesting_scope nesting(runtime);
    if (!rt_create_obinst(runtime, name, &object) || !object) {
        (void)reflection::take_exception(runtime);  // the caller is told that there is no object
        return OVRESULT_FAIL;
    }
    return create<OVIInstanceImpl>(instance, link, object);
}

OVRESULT CreateOVIInstanceByID(OB_OBJECT* object, OVISession* session, OVIInstance** instance) {
    return wrap(object, session, instance);
}
OVRESULT CreateOVIInstanceRuntime(OB_OBJECT* object, OVISession* session, OVIInstanceRuntime** instance) {
    return wrap(object, session, instance);
}

// Gives this thread's last script error and clears it, so a second call fails until another
// exception is recorded. Null arguments leave the error in place.
OVRESULT OVUtil_GetErrorInfo(OVIString** description, OVIString** source) {
    if (!description || !source || !last_error) return OVRESULT_FAIL;
    const error_info taken = *std::exchange(last_error, std::nullopt);
    OVRESULT status = CreateOVIString(taken.description.c_str(), description);
    return status ? status : CreateOVIString(taken.source.c_str(), source);
}

OVRESULT CreateOVIException(OVIString* message, OVIException** exception) {
    OVIString* text = message;
    if (!exception) return OVRESULT_FAIL;
    if (!message && CreateOVIString(u"", &text)) return OVRESULT_FAIL;
    // A message from the caller gets a further reference, whereas the string made above comes with
    // one that is adopted. Treating both alike would leak the one or release the other too early.
    auto held = message ? slots::counted(message) : slots::counted<OVIString>::adopt(text);
    return create<OVIExceptionImpl>(exception, std::move(held));
}

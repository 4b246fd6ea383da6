#include "comserver/callables.h"

#include <algorithm>
#include <bit>
#include <unordered_map>

#include "automation/objectgate.h"
#include "com/answeredcall.h"
#include "engine/engine.h"
#include "engine/routineexec.h"
#include "errorinfo.h"
#include "functioncall.h"
#include "objecttype.h"
#include "objmgr/attachments.h"
#include "objmgr/callscopes.h"
#include "objmgr/classes.h"
#include "objmgr/currentsession.h"
#include "objmgr/fields.h"
#include "objmgr/prototypes.h"
#include "objmgr/requestqueue.h"
#include "objmgr/systemevents.h"
#include "shr/textview.h"
#include "sql/transactions.h"
#include "sysfunc/arguments.h"
#include "systemtypes/events.h"
#include "win/utf8.h"

namespace comserver {

namespace {

using automation::is_failure, automation::outcome;
using com::reference, com::variant;

constexpr std::uint16_t assigns = DISPATCH_PROPERTYPUT | DISPATCH_PROPERTYPUTREF;

// An interface by which these functions recognise their own objects.
class own_object : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id{0x3B7E92D1, 0x4A06, 0x4F5C, {0x8D, 0x13, 0x6A, 0x2B, 0xE9, 0x70, 0x54, 0xC8}};

    virtual OB_OBJECT* behind() const = 0;
    virtual COB_THIS* session() const = 0;
    // The next call comes from a script, which gets decimals for an any, where others get doubles.
    virtual void expect_script() = 0;
    virtual DISPID function_meant(COB_THIS* caller, DISPID id,
                                  std::span<const value_record* const> arguments) = 0;

  protected:
    ~own_object() = default;
};

// Finds an array's item by its subscripts: all arguments from `end` on, in reverse order.
HRESULT find_item(COB_THIS* session, const value_record& value, const DISPPARAMS& given, std::uint32_t end,
                  std::uint32_t& item, std::uint32_t& wrong_argument) {
    const auto* const array = value.is_array() ? value.pointer<ob_array>() : nullptr;
    const std::uint32_t count = given.cArgs - end;
    if (!array || count != (array->is_unbounded() ? 1u : array->dimensions)) return DISP_E_BADPARAMCOUNT;
    std::vector<std::int32_t> subscripts;
    for (wrong_argument = given.cArgs; wrong_argument-- > end;) {
        variant subscript;
        const HRESULT done = VariantChangeType(&subscript, &given.rgvarg[wrong_argument], 0, VT_I4);
        if (FAILED(done)) return DISP_E_TYPEMISMATCH;
        const ob_array_bound bound =
            array->is_unbounded() ? ob_array_bound{1, INT32_MAX} : array->bounds()[subscripts.size()];
        if (subscript.lVal < bound.lower || subscript.lVal > bound.upper) return DISP_E_BADINDEX;
        subscripts.push_back(subscript.lVal);
    }
    item = ob_array_get_index_from_subs(session, array, subscripts.data());
    return S_OK;
}

// Returns the same hash for equal values that are stored alike. Objects are hashed by their address.
std::uint64_t hash_of(COB_THIS* session, const value_record& value) {
    std::uint64_t hash = std::uint64_t{value.type} << 32 | value.flags;
    const auto add = [&hash](std::uint64_t part) { hash = std::rotl(hash, 5) * 0x9E3779B97F4A7C15 ^ part; };
    if (const auto* const array = value.is_array() ? value.pointer<ob_array>() : nullptr) {
        for (std::uint32_t i = 0; i < array->size();) {
            const std::span<value_record> run = array->run(i);
            for (const value_record& item : run) add(hash_of(session, item));
            i += static_cast<std::uint32_t>(run.size());
        }
        return hash;
    }
    const bool has_cell = !value.is_null() && !holds_object(value) && value.kind() == storage_kind::heap;
    const void* const cell = has_cell ? ot_get_valptr(session, &value) : nullptr;
    std::size_t size = cell ? ot_value_cell_size(session, &value, session->current_group) : 0;
    if (size && value.type == type_blob) --size;  // without the spare byte
    add(size ? std::hash<std::string_view>()({static_cast<const char*>(cell), size}) : value.bits);
    return hash;
}

class callable : public com::object<IDispatch, com::members, IObjectControl, ISupportErrorInfo, own_object,
                                    com::remote_object, com::answered_call> {
  public:
    callable(COB_THIS* session, OB_OBJECT* object, IUnknown* keeper)
        : keeper_(keeper), session_(session), object_(object) {
        ob_insert_instance_ref(session_, object_, &object_);
    }
    ~callable() override;
    // Called when the session has ended.
    void forget_session() { session_ = nullptr; }

    OB_OBJECT* behind() const override { return object_; }
    COB_THIS* session() const override { return session_; }
    void expect_script() override { expects_script_ = true; }
    DISPID function_meant(COB_THIS* caller, DISPID id,
                          std::span<const value_record* const> arguments) override;
    bool is_alive() override { return object_ && !session_->stop_requested; }
    std::uint64_t version_of(DISPID id) override;
    void ask_before_end(std::function<bool()> can_be_sent) override { can_be_sent_ = std::move(can_be_sent); }

    HRESULT InterfaceSupportsErrorInfo(const IID&) override { return S_OK; }
    void describe(com::type_description& told) override {
        if (object_) told = *type().description;
    }

    HRESULT GetTypeInfoCount(std::uint32_t* count) override {
        *count = 1;
        return S_OK;
    }
    HRESULT GetTypeInfo(std::uint32_t index, LCID, ITypeInfo** info) override {
        *info = nullptr;
        if (index != 0) return DISP_E_BADINDEX;
        if (!object_) return RPC_E_DISCONNECTED;
        *info = com::type_info(type().description).release();
        return S_OK;
    }
    HRESULT GetIDsOfNames(const IID& reserved, const char16_t* const* names, std::uint32_t count, LCID,
                          DISPID* ids) override;
    HRESULT Invoke(DISPID id, const IID& reserved, LCID, std::uint16_t flags, DISPPARAMS* given,
                   VARIANT* result, EXCEPINFO* exception, std::uint32_t* wrong_argument) override;

    HRESULT Activate() override {
        fire(u"ovm_component_activate");
        return S_OK;
    }
    void Deactivate() override {
        fire(u"ovm_component_deactivate");
        if (object_) rtdb_free_all_transactions(session_);
    }
    std::int32_t CanBePooled() override { return fire(u"ovm_component_canbepooled"); }

  private:
    const object_type& type() {
        if (!type_) type_ = object_type::of(session_, object_);
        return *type_;
    }
    std::int32_t fire(const char16_t* event);

    struct request {
        const DISPPARAMS& given;
        VARIANT* result;
        EXCEPINFO* exception;
        std::uint32_t& wrong_argument;
        automation::decimals decimals;  // how the caller gets decimals for an any
    };
    automation::conversion answers(automation::object_gate& objects, const request& asked) const {
        return {session_, objects, asked.decimals, automation::letters::as_texts};
    }
    HRESULT read(const reflection::public_variable& variable, const com::member& told, const request& asked);
    HRESULT write(const reflection::public_variable& variable, const request& asked);
    HRESULT call(const reflection::public_function& function, const request& asked);
    HRESULT run(const char16_t* function, value_record* arguments, std::uint32_t count, value_record& result,
                const request& asked);
    HRESULT give(const value_record& value, VARTYPE type, std::u16string_view declared, const request& asked);
    DISPID id_of(const reflection::public_function& function) const {
        return static_cast<DISPID>(type_->members.variables.size() +
                                   (&function - type_->members.functions.data()));
    }
    // Chooses, among functions with one name, the one that fits the arguments best.
    const reflection::public_function* choose(const com::member& told, const DISPPARAMS& given);
    const reflection::public_function* choose(const com::member& told, std::span<const value_record> given);
    // Tells the caller why the call has failed.
    HRESULT refuse(const request& asked, known_failure why, std::u16string_view details = {}) const {
        return fail(asked.exception, type_->description->name.c_str(), why, details);
    }
    // Passes an error that was raised in a call to its caller.
    HRESULT finish(HRESULT done, const request& asked);

    const reference<IUnknown> keeper_;  // released last
    COB_THIS* session_;
    OB_OBJECT* object_;  // null when it has ended
    const OB_OBJECT* const known_as_ = object_;
    std::optional<object_type> type_;
    std::function<bool()> can_be_sent_;  // for the next call
    bool expects_script_ = false;
};

struct known_callables {
    ~known_callables() {
        for (const auto& [object, each] : all) each->forget_session();
    }
    std::unordered_map<const OB_OBJECT*, callable*> all;
};

callable::~callable() {
    if (!session_) return;
    const kept_current_session using_it(session_);
    auto& known = session_->attached->get<known_callables>().all;
    if (const auto found = known.find(known_as_); found != known.end() && found->second == this)
        known.erase(found);
    if (!object_) return;
    objmgr::nesting_scope nesting(session_);
    ob_clear_instance_ref(session_, &object_);
}

HRESULT callable::GetIDsOfNames(const IID& reserved, const char16_t* const* names, std::uint32_t count, LCID,
                                DISPID* ids) {
    if (reserved != GUID_NULL) return DISP_E_UNKNOWNINTERFACE;
    if (!object_ || count == 0) return DISP_E_MEMBERNOTFOUND;
    const std::u16string_view name = names[0];
    const auto& members = type().description->members;
    auto found = type().description->find(name);
    // Type libraries add "@" and a number to a name that several functions share.
    if (const std::size_t mark = name.find(u'@'); !found && mark != name.npos)
        for (const com::member& each : members)
            if (shr::same_name(each.name, name.substr(0, mark)) &&
                each.called.ends_with('_' + win::to_utf8(name.substr(mark + 1))))
                found = each.id;
    ids[0] = found.value_or(DISPID_UNKNOWN);
    if (!found) return DISP_E_MEMBERNOTFOUND;
    constexpr DISPID first_parameter = 3;
    for (std::uint32_t i = 1; i < count; ++i) ids[i] = first_parameter + static_cast<DISPID>(i) - 1;
    return S_OK;
}

// Returns a number that changes with the variable's value; 0 when there is none, as when a function reads the
// value.
std::uint64_t callable::version_of(DISPID id) {
    value_record value{};
    const auto* const variable = object_ && type().description ? type_->variable(id) : nullptr;
    if (!variable || variable->is_constant) return variable != nullptr;
    const bool is_read =
        variable->field != no_index && ob_get_field(session_, object_, variable->field, &value);
    return is_read ? std::max<std::uint64_t>(hash_of(session_, value), 1) : 0;
}

std::int32_t callable::fire(const char16_t* event) {
    if (!object_) return 0;
    const kept_current_session using_it(session_);
    const OB_RUNTIME_CLASS& its_class = *object_->runtime_class;
    const ob_class_hndl handle = class_handle(its_class.group->id, its_class.class_id);
    const std::uint16_t slot = ob_get_event_id_from_token(session_, handle, FN_SysEvtSrch(event));
    if (slot == no_index) return 0;
    objmgr::nesting_scope nesting(session_);
    value_record result{};
    const ob_status done = its_class.invoke(session_, object_, {slot}, 0, nullptr, &result);
    (void)reflection::take_exception(session_);  // the host can't be told
    return done < 0 || result.is_null() ? 0 : static_cast<std::int32_t>(result.bits);
}

HRESULT callable::give(const value_record& value, VARTYPE type, std::u16string_view declared,
                       const request& asked) {
    if (!asked.result) return S_OK;
    automation::component_objects objects;
    variant told;
    if (is_failure(comserver::give(answers(objects, asked), value, type, declared, told)))
        return refuse(asked, known_failure::unfit_value);
    *asked.result = told.release();
    return S_OK;
}

HRESULT callable::run(const char16_t* function, value_record* arguments, std::uint32_t count,
                      value_record& result, const request& asked) {
    const ob_status done =
        object_->runtime_class->invoke(session_, object_, {no_index, function}, count, arguments, &result);
    if (done >= 0 || session_->pending_exception) return S_OK;
    return refuse(asked, known_failure::failed_script);
}

HRESULT callable::read(const reflection::public_variable& variable, const com::member& told,
                       const request& asked) {
    if (variable.is_constant)
        return asked.given.cArgs ? DISP_E_BADPARAMCOUNT
                                 : give(variable.constant, told.type, told.declared, asked);
    if (variable.field == no_index) {
        if (asked.given.cArgs) return DISP_E_BADPARAMCOUNT;
        value_record value{};
        const HRESULT done = run(variable.reader.c_str(), nullptr, 0, value, asked);
        if (FAILED(done) || session_->pending_exception) return done;
        const HRESULT given = give(value, told.type, told.declared, asked);
        rtDataFree(session_, &value);
        return given;
    }
    value_record value{};
    if (!ob_get_field(session_, object_, variable.field, &value)) return DISP_E_MEMBERNOTFOUND;
    if (asked.given.cArgs == 0) return give(value, told.type, told.declared, asked);
    std::uint32_t item = 0;
    if (const HRESULT found = find_item(session_, value, asked.given, 0, item, asked.wrong_argument);
        FAILED(found))
        return found;
    auto* const array = value.pointer<ob_array>();
    if (item >= array->size()) return DISP_E_BADINDEX;
    return give(*array_item(array, item), told.type & VT_TYPEMASK, told.declared, asked);
}

HRESULT callable::write(const reflection::public_variable& variable, const request& asked) {
    const DISPPARAMS& given = asked.given;
    if (given.cArgs == 0) return DISP_E_BADPARAMCOUNT;
    automation::component_objects objects;
    const automation::conversion convert(session_, objects);
    asked.wrong_argument = 0;
    if (variable.field == no_index) {
        if (given.cArgs != 1) return DISP_E_BADPARAMCOUNT;
        automation::own_value value(session_);
        if (is_failure(convert.to_value(given.rgvarg[0], value)))
            return refuse(asked, known_failure::unfit_value);
        value_record passed = value.record(), result{};
        if (!holds_object(passed)) value.forget();
        const HRESULT done = run(variable.writer.c_str(), &passed, 1, result, asked);
        rtDataFree(session_, &result);
        return done;
    }
    value_record now{};
    if (!ob_get_field(session_, object_, variable.field, &now)) return DISP_E_MEMBERNOTFOUND;
    const std::uint16_t group_id = variable.place.group->id;
    ot_refpak* packet;
    if (given.cArgs == 1) {
        packet = ot_build_field_refpak(session_, group_id, object_, variable.field, 0, 1);
    } else {
        std::uint32_t item = 0;
        if (const HRESULT found = find_item(session_, now, given, 1, item, asked.wrong_argument);
            FAILED(found))
            return found;
        packet = ot_build_obinst_field_refpak(session_, 0, group_id, object_, variable.field, item);
    }
    if (!packet) return E_OUTOFMEMORY;
    value_record carrier{};
    objmgr::carry_packet(&carrier, packet, packet->flags, packet->type);
    const outcome done = take_value(convert, given.rgvarg[0], packet);
    rtReferenceArgFree(session_, &carrier);
    return is_failure(done) ? DISP_E_TYPEMISMATCH : S_OK;
}

const reflection::public_function* callable::choose(const com::member& told, const DISPPARAMS& given) {
    const reflection::public_function* const first = type_->function(told.id);
    automation::component_objects objects;
    const automation::conversion convert(session_, objects);
    std::deque<automation::own_value> values;
    std::vector<value_record> records;
    for (std::uint32_t i = given.cArgs; i-- > 0;) {
        if (is_failure(convert.to_value(given.rgvarg[i], values.emplace_back(session_)))) return first;
        records.push_back(values.back().record());
    }
    return choose(told, records);
}

const reflection::public_function* callable::choose(const com::member& told,
                                                    std::span<const value_record> given) {
    const reflection::public_function* const first = type_->function(told.id);
    const std::uint16_t slot =
        reflection::find_public_function(session_, *object_->runtime_class, first->name.c_str(), given);
    const auto found = std::ranges::find_if(
        type_->members.functions, [slot](const auto& each) { return each.routine.prototype().slot == slot; });
    return found == type_->members.functions.end() ? first : &*found;
}

// Compares simple values as they are: converted for components they lose their type, such as a date without a
// time. Objects are converted, as the function gets them.
DISPID callable::function_meant(COB_THIS* caller, DISPID id, std::span<const value_record* const> arguments) {
    if (!object_ || !ob_is_owner_thread(session_)) return id;
    const com::member* const told = type().description->choose(id, DISPATCH_METHOD, arguments.size());
    if (!told || told->id == id || !type_->function(told->id)) return id;
    const kept_current_session using_it(session_);
    automation::component_objects objects;
    const automation::conversion from(caller, objects), to(session_, objects);
    std::deque<automation::own_value> values;
    std::deque<value_record> held;
    std::vector<value_record> given;
    for (const value_record* each : arguments) {
        value_record packet = *each;
        value_record& value =
            held.emplace_back(each->is_packet() ? sysfunc::variable(caller, &packet).look() : *each);
        variant sent;
        if (is_class_type(value.type) && !is_failure(from.to_variant(value, sent)) &&
            !is_failure(to.to_value(sent, values.emplace_back(session_))))
            value = values.back().record();
        given.push_back(value);
        const rt_reference reference{refpak_variable, &value};
        if (each->is_packet()) rtReferenceArgCreate(session_, &given.back(), &reference);
    }
    const reflection::public_function* const chosen = choose(*told, given);
    for (value_record& each : given)
        if (each.is_packet()) rtReferenceArgFree(session_, &each);
    return id_of(*chosen);
}

HRESULT callable::call(const reflection::public_function& function, const request& asked) {
    const com::member& told = type_->description->members[static_cast<std::size_t>(id_of(function))];
    automation::component_objects objects;
    const automation::conversion convert = answers(objects, asked);
    function_call calling(convert, function);
    const ob_called_routine& routine = function.routine;
    if (const std::u16string why =
            objmgr::why_not_answered(session_, by_component(), routine.group, routine.prototype());
        !why.empty())
        return refuse(asked, known_failure::unfit_value, why);
    if (const outcome taken = calling.take(asked.given, asked.wrong_argument); is_failure(taken))
        return refuse(asked, taken == outcome::wrong_argument_count ? known_failure::no_such_function
                                                                    : known_failure::unfit_value);
    value_record result{};
    if (calling.run(object_, result) < 0 && !session_->pending_exception)
        return refuse(asked, known_failure::failed_script);
    if (session_->pending_exception) return S_OK;
    HRESULT done = told.type == VT_VOID ? S_OK : give(result, told.type, told.declared, asked);
    if (is_failure(calling.write_back(asked.given, told)) && SUCCEEDED(done))
        done = refuse(asked, known_failure::unfit_value);
    rtDataFree(session_, &result);
    return done;
}

HRESULT callable::finish(HRESULT done, const request& asked) {
    if (const auto left = reflection::take_exception(session_)) tell(session_, *left, asked.exception);
    const HRESULT raised = take_pending_error(session_);
    return FAILED(done) || raised == S_OK ? done : raised;
}

HRESULT callable::Invoke(DISPID id, const IID& reserved, LCID, std::uint16_t flags, DISPPARAMS* given,
                         VARIANT* result, EXCEPINFO* exception, std::uint32_t* wrong_argument) {
    const std::function<bool()> can_be_sent = std::exchange(can_be_sent_, nullptr);
    const bool is_for_script = std::exchange(expects_script_, false);
    if (reserved != GUID_NULL) return E_INVALIDARG;
    const reference<IDispatch> kept(this);
    if (!object_) return RPC_E_DISCONNECTED;
    if (!ob_is_owner_thread(session_)) return RPC_E_WRONG_THREAD;
    const kept_current_session using_it(session_);
    (void)take_pending_error(session_);  // an error of a posted function is not for this caller
    const bool writes = flags & assigns;
    const std::uint32_t count = given->cArgs - (writes && given->cArgs ? 1 : 0);
    const com::member* const told = type().description->choose(id, flags, count);
    if (!told) return DISP_E_MEMBERNOTFOUND;
    std::uint32_t wrong = 0;
    const request asked{*given, result, exception, wrong,
                        is_for_script ? automation::decimals::kept : automation::decimals::as_doubles};
    HRESULT done;
    {
        objmgr::nesting_scope nesting(session_);
        sql::served_call served(session_);
        const objmgr::object_in_use in_use(session_, object_);
        if (const auto* const variable = type_->variable(told->id))
            done = writes ? write(*variable, asked) : read(*variable, *told, asked);
        else
            done = call(told->id == id ? *type_->function(id) : *choose(*told, *given), asked);
        if (can_be_sent && SUCCEEDED(done) && !session_->pending_exception && !can_be_sent()) done = E_FAIL;
        served.end(FAILED(done));
        done = finish(done, asked);
    }
    if (wrong_argument && (done == DISP_E_TYPEMISMATCH || done == DISP_E_OVERFLOW)) *wrong_argument = wrong;
    return done;
}

}  // namespace

reference<IDispatch> callable_for(COB_THIS* session, OB_OBJECT* object, IUnknown* keeper) {
    if (!object || ob_is_rtinst_autoinstantiate(session, object)) return nullptr;
    auto& known = session->attached->get<known_callables>().all;
    if (const auto found = known.find(object); found != known.end()) {
        if (found->second->behind() == object) return reference<IDispatch>(found->second);
        known.erase(found);  // another object has its address now
    }
    const auto made = com::make<callable>(session, object, keeper);
    known.emplace(object, made.get());
    return made;
}

OB_OBJECT* object_behind(COB_THIS* session, IUnknown& component) {
    const auto own = reference(&component).as<own_object>();
    OB_OBJECT* const object = own ? own->behind() : nullptr;
    return object && object->session == session ? object : nullptr;
}

DISPID function_meant(COB_THIS* session, IUnknown& component, DISPID id,
                      std::span<const value_record* const> arguments) {
    const auto own = reference(&component).as<own_object>();
    return own ? own->function_meant(session, id, arguments) : id;
}

void expect_script(IUnknown& component) {
    if (const auto own = reference(&component).as<own_object>()) own->expect_script();
}

COB_THIS* session_behind(IUnknown& component) {
    const auto own = reference(&component).as<own_object>();
    return own ? own->session() : nullptr;
}

}  // namespace comserver

/*
 * Carries out one call from the bus on an object of this program and reports the outcome to the
 * caller. The call is about properties or about a method of the object's own interface; its member
 * is looked up in the type description, called through IDispatch, and the results are converted to
 * bus values. A failure travels back as an empty `results` with the error in `why`, which run
 * turns into a refusal. Changed property values are sent before the answer, so the order at the
 * end of run matters. The code has to run on the object's thread.
 */
#include "combus/receivedcall.h"

#include <algorithm>

#include "com/answeredcall.h"
#include "combus/server.h"
#include "combus/types.h"
#include "shr/textview.h"
#include "win/utf8.h"

namespace combus {

namespace {

// null_value is also a signal between the functions here: invoke compares `why.error` with it and
// lets a call that gave a null end as a success.
constexpr const char *invalid_arguments = "org.freedesktop.DBus.Error.InvalidArgs",
                     *unknown_property = "org.freedesktop.DBus.Error.UnknownProperty",
                     *null_value = "org.orvant.Error.Null",
                     *null_among_results = "org.orvant.Error.NullAmongResults";

constexpr struct {
    HRESULT status;
    const char* error;
    const char16_t* text;
} known_failures[] = {
    {DISP_E_MEMBERNOTFOUND, "org.freedesktop.DBus.Error.UnknownMethod", u"There is no such member"},
    {DISP_E_TYPEMISMATCH, invalid_arguments, u"A value does not fit its type"},
    {DISP_E_OVERFLOW, invalid_arguments, u"A number is too large for its type"},
    {DISP_E_BADPARAMCOUNT, invalid_arguments, u"The number of arguments is wrong"},
    {DISP_E_BADINDEX, invalid_arguments, u"There is no such item"},
    {E_ACCESSDENIED, "org.freedesktop.DBus.Error.AccessDenied", u"This is not allowed"},
    {E_OUTOFMEMORY, "org.freedesktop.DBus.Error.NoMemory", u"There is not enough memory"}};

// An exact match returns at once, and otherwise the first member that shr::same_name accepts is
// taken, so two members with similar names can both be reached. What isn't INVOKE_FUNC counts as a
// property. The result points into `type` and is valid as long as that is.
const com::member* find_member(const com::type_description& type, std::string_view name, bool is_method) {
    const std::u16string wanted = win::from_utf8(name);
    const com::member* found = nullptr;
    for (const com::member& each : type.members) {
        if (bool(each.kinds & INVOKE_FUNC) != is_method) continue;
        if (each.called == name) return &each;
        if (!found && shr::same_name(win::from_utf8(each.called), wanted)) found = &each;
    }
    return found;
}

bool comes_out(const com::parameter& told) { return told.flags & PARAMFLAG_FOUT; }
bool goes_in(const com::parameter& told) { return told.flags & PARAMFLAG_FIN || !comes_out(told); }

std::u16string text_of(const com::variant& given) {
    return given.vt == VT_BSTR ? std::u16string(com::view(given.bstrVal)) : std::u16string();
}

// Describes the result of a method, or the value of a property.
com::parameter result_of(const com::member& told, const std::u16string& name) {
    return {name, told.type, PARAMFLAG_FOUT, told.signature, told.declared};
}

value any(value inside) {
    std::vector<value> held;
    held.push_back(std::move(inside));
    return {"v", std::move(held)};
}

}  // namespace

received_call::failure received_call::failure_of(HRESULT status, com::exception told) {
    // The object may put off filling in the texts until they are needed, so this has to run before
    // bstrDescription is read.
    if (told.pfnDeferredFillIn) told.pfnDeferredFillIn(&told);
    if (told.bstrDescription) {
        const std::string source = win::to_utf8(com::view(told.bstrSource));
        // An error name on the bus follows the rules of an interface name, so an object can choose
        // the error through its source: `com.example.Busy` is sent as it is, while `My program`
        // has no dot and gives Failed.
        const bool is_name = sd_bus_interface_name_is_valid(source.c_str()) > 0;
        return {is_name ? source : "org.freedesktop.DBus.Error.Failed",
                std::u16string(com::view(told.bstrDescription))};
    }
    const auto known =
        std::ranges::find(known_failures, status, [](const auto& each) { return each.status; });
    if (known != std::end(known_failures)) return {known->error, known->text};
    return {"org.freedesktop.DBus.Error.Failed", u"The call has failed"};
}

// Converts a result to its type on the bus. A null has an error of its own where the type has no null.
bool received_call::to_value(const com::variant& given, const com::parameter& told, value& result,
                             failure& why) {
    const HRESULT done = to_bus(given, told.signature, result, told.declared);
    if (SUCCEEDED(done)) return true;
    if (given.vt == VT_NULL || given.vt == VT_EMPTY)
        why = {null_value, u"The value is null"};
    else
        why = {"org.freedesktop.DBus.Error.Failed", u"The result can't be sent"};
    return false;
}

// Calls the object. One with com::answered_call has the answer made before its call ends, so that the call
// itself fails when the answer can't be sent. The error null_value counts as an answer.
received_call::results received_call::invoke(IDispatch& called, DISPID id, std::uint16_t flags,
                                             DISPPARAMS& parameters, com::variant& result,
                                             const std::function<results()>& take, failure& why) const {
    com::exception told;
    results answer;
    // Set when `ask` has run, whether inside Invoke or after it. It keeps the answer from being
    // made twice and later tells a failed conversion from a failed call.
    bool is_asked = false;
    const auto ask = [&] {
        is_asked = true;
        answer = take();
        // can_send also replaces objects in the answer by paths. received_message::answer calls it
        // again, but finds strings by then, so an object isn't handed out twice for one answer.
        if (answer && flags == DISPATCH_METHOD && !message->can_send(*answer)) {
            why = {"org.freedesktop.DBus.Error.LimitsExceeded", u"The answer is too long"};
            answer = std::nullopt;
        }
        // Tells the object whether its call may succeed: with an answer, with a null that the
        // caller learns of as null_value, or when nobody waits. A result that doesn't fit its type
        // gives false for a waiting caller.
        return answer || why.error == null_value || !message->wants_answer();
    };
    // `ask` refers to locals of this function, so it can be used only until invoke returns. It has
    // to be set before Invoke, which may run it.
    if (const auto own = com::reference<IDispatch>(&called).as<com::answered_call>())
        own->ask_before_end(ask);
    const HRESULT done =
        called.Invoke(id, GUID_NULL, LOCALE_SYSTEM_DEFAULT, flags, &parameters, &result, &told, nullptr);
    if (SUCCEEDED(done) && !is_asked) ask();
    // After a failed conversion `why` already holds the exact reason and is kept, even if Invoke
    // then fails because `ask` said no. If Invoke fails after a good answer, that answer is
    // dropped and the status is reported.
    if (SUCCEEDED(done) || (is_asked && !answer)) return answer;
    why = failure_of(done, std::move(told));
    return std::nullopt;
}

received_call::results received_call::call_method(IDispatch& called, const com::type_description& type,
                                                  failure& why) {
    const com::member* const method = find_member(type, member, true);
    if (!method) {
        why = failure_of(DISP_E_MEMBERNOTFOUND);
        return std::nullopt;
    }
    const std::size_t count = method->parameters.size();
    // The caller sends just the parameters that go in: a method with one in, one out and one
    // in-out parameter takes 2 arguments, though `count` is 3.
    if (static_cast<std::size_t>(std::ranges::count_if(method->parameters, goes_in)) != arguments.size()) {
        why = failure_of(DISP_E_BADPARAMCOUNT);
        return std::nullopt;
    }
    // A parameter that may come back changed is passed as a reference to a VARIANT.
    std::vector<com::variant> variables(count);
    // These are plain copies that own nothing; `variables` owns the values and must keep its size
    // and outlive the call, as `given` points into it.
    std::vector<VARIANT> given(count);
    auto next = arguments.begin();
    for (std::size_t i = 0; i < count; ++i) {
        const com::parameter& parameter = method->parameters[i];
        if (goes_in(parameter)) variables[i] = std::move(*next++);
        // IDispatch takes arguments last first: with 3 parameters, the first goes to given[2] and
        // the last to given[0].
        given[count - 1 - i] = comes_out(parameter)
                                   ? com::variant_to(VT_VARIANT, static_cast<VARIANT*>(&variables[i]))
                                   : variables[i];
    }
    DISPPARAMS parameters{given.data(), nullptr, static_cast<std::uint32_t>(count), 0};
    com::variant result;
    // With variables, a null gets another error: after null_value callers would not assign their variables.
    const bool has_variables = std::ranges::any_of(method->parameters, comes_out);
    // The answer holds the return value first, unless the method is void, and then the output
    // parameters in their declared order. It reads `result` and `variables`, so it has a meaning
    // only once the method has filled them.
    const auto take = [&]() -> results {
        std::vector<value> answer;
        const auto add = [&](const com::variant& one, const com::parameter& declared) {
            if (to_value(one, declared, answer.emplace_back(), why)) return true;
            if (why.error == null_value && has_variables)
                why = {null_among_results, u"A null can't be sent: " + declared.name};
            return false;
        };
        if (method->type != VT_VOID && !add(result, result_of(*method, u"the result"))) return std::nullopt;
        for (std::size_t i = 0; i < count; ++i)
            if (const com::parameter& each = method->parameters[i];
                comes_out(each) && !add(variables[i], each))
                return std::nullopt;
        return answer;
    };
    return invoke(called, method->id, DISPATCH_METHOD, parameters, result, take, why);
}

received_call::results received_call::read(IDispatch& called, const com::member& property,
                                           failure& why) const {
    com::variant result;
    DISPPARAMS nothing{};
    const auto take = [&]() -> results {
        value read;
        if (!to_value(result, result_of(property, property.name), read, why)) return std::nullopt;
        std::vector<value> answer;
        answer.push_back(any(std::move(read)));
        return answer;
    };
    return invoke(called, property.id, DISPATCH_PROPERTYGET, nothing, result, take, why);
}

static told_values::versions versions_of(IDispatch& called, const com::type_description& type) {
    const auto told = com::reference<IDispatch>(&called).as<com::remote_object>();
    told_values::versions versions;
    for (const com::member& each : type.members)
        if (each.kinds & INVOKE_PROPERTYGET) versions[each.called] = told ? told->version_of(each.id) : 0;
    return versions;
}

received_call::results received_call::read_all(IDispatch& called, const com::type_description& type,
                                               const served_object* known_of,
                                               const told_values::versions& versions) const {
    std::vector<value> entries;
    for (const com::member& each : type.members) {
        if (!(each.kinds & INVOKE_PROPERTYGET)) continue;
        // `at` throws for an unknown name, so with `known_of` the versions must come from
        // versions_of for the same type.
        if (known_of && known_of->told.is_known(message->sender(), each.called, versions.at(each.called)))
            continue;
        failure why;
        results one = read(called, each, why);
        if (!one) continue;
        one->insert(one->begin(), value{"s", each.called});
        entries.push_back({"{sv}", std::move(*one)});
    }
    // There is one value even when no property could be read, an empty dictionary, so callers may
    // use element 0 without a test.
    std::vector<value> answer;
    answer.push_back({"a{sv}", std::move(entries)});
    return answer;
}

received_call::results received_call::write(IDispatch& called, const com::member& property, failure& why) {
    com::exception told;
    VARIANT given = arguments[2];
    // IDispatch wants the new value of a property as a named argument with this id.
    DISPID assigned = DISPID_PROPERTYPUT;
    DISPPARAMS parameters{&given, &assigned, 1, 1};
    const HRESULT done = called.Invoke(property.id, GUID_NULL, LOCALE_SYSTEM_DEFAULT, DISPATCH_PROPERTYPUT,
                                       &parameters, nullptr, &told, nullptr);
    if (SUCCEEDED(done)) return std::vector<value>();
    why = failure_of(done, std::move(told));
    return std::nullopt;
}

received_call::results received_call::use_properties(IDispatch& called, const com::type_description& type,
                                                     failure& why) {
    // The number of arguments also says which member it is: 1 for GetAll, 2 for Get, 3 for Set,
    // and 0 for a name that doesn't exist.
    const std::size_t wanted = member == "GetAll" ? 1 : member == "Get" ? 2 : member == "Set" ? 3 : 0;
    if (wanted == 0 || arguments.size() != wanted) {
        why = failure_of(wanted ? DISP_E_BADPARAMCOUNT : DISP_E_MEMBERNOTFOUND);
        return std::nullopt;
    }
    const std::u16string asked = text_of(arguments[0]);
    const bool is_own = asked.empty() || shr::same_name(asked, type.name);
    // For another interface GetAll gives an empty dictionary, since the empty description has no
    // members, whereas Get and Set end in unknown_property.
    if (wanted == 1) return read_all(called, is_own ? type : com::type_description());
    const com::member* const property =
        is_own ? find_member(type, win::to_utf8(text_of(arguments[1])), false) : nullptr;
    if (!property) {
        why = {unknown_property, u"There is no such property"};
        return std::nullopt;
    }
    const bool writes = wanted == 3;
    if (property->kinds & (writes ? INVOKE_PROPERTYPUT : INVOKE_PROPERTYGET))
        return writes ? write(called, *property, why) : read(called, *property, why);
    why = writes ? failure{"org.freedesktop.DBus.Error.PropertyReadOnly", u"The property can't be written"}
                 : failure{"org.freedesktop.DBus.Error.AccessDenied", u"The property can't be read"};
    return std::nullopt;
}

// Tells a client that keeps property values which of them have changed, before it gets its answer.
void received_call::tell_changes(served_object& object) const {
    const std::string& peer = message->sender();
    const com::reference<IDispatch> asked(object.called());
    const served_object::description type = object.type();
    if (!asked || !type) return;
    // The versions are taken before the values, so a change in between can't put a newer version
    // beside an older value.
    const told_values::versions versions = versions_of(*asked, *type);
    results now = read_all(*asked, *type, &object, versions);
    auto changes = object.told.take_changes(peer, win::to_utf8(type->name), std::move((*now)[0]), versions);
    if (changes)
        message->tell_sender(object.told.path_for(peer), properties_interface.data(), "PropertiesChanged",
                             std::move(*changes));
}

void received_call::run(served_object& object) {
    const com::reference<IDispatch> called(object.called());
    const served_object::description type = object.type();
    if (!called || !type) return object.refuse(*message);
    // A caller that has left the bus would never get the answer, and may have called another server since.
    if (message->wants_answer() && !message->receiver().has_caller(message->sender())) return;
    failure why;
    const bool is_about_properties = interface == properties_interface;
    const bool reads_all = is_about_properties && member == "GetAll";
    const told_values::versions versions = reads_all ? versions_of(*called, *type) : told_values::versions();
    results answer;
    if (is_about_properties)
        answer = use_properties(*called, *type, why);
    else if (interface.empty() || shr::same_name(win::from_utf8(interface), type->name))
        answer = call_method(*called, *type, why);
    else
        why = {"org.freedesktop.DBus.Error.UnknownInterface", u"The object has no such interface"};
    // An object whose program has ended can't be read either, so its end is looked for first and
    // the changes are then skipped.
    const bool has_ended = !answer && object.look_for_end();
    if (reads_all && answer)
        message->receiver().keep_values(object, *message, (*answer)[0], versions);
    else if (!has_ended)
        for (const auto& each : message->receiver().objects_known_to(message->sender(), object))
            tell_changes(*each);
    if (answer)
        message->answer(std::move(*answer));
    else if (has_ended)
        object.refuse(*message);
    else
        message->refuse(why.error, why.text);
}

}  // namespace combus

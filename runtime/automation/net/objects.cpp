// The functions of the class dotnetobject, whose members are those of its instance.
#include "../memberarguments.h"
#include "automation/failures.h"
#include "automation/steppingin.h"
#include "automation/threads.h"
#include "engine/debugger.h"
#include "engine/errornumbers.h"
#include "members.h"
#include "objectpart.h"
#include "objmgr/backing.h"
#include "objmgr/linker.h"
#include "objmgr/shortarray.h"
#include "sysfunc/nativepart.h"

using namespace automation;
using sysfunc::arguments;

namespace {

struct known_failure {
    std::int32_t status;
    std::uint32_t message;
};
constexpr known_failure known_failures[] = {
    {dotnet::no_memory, error::out_of_memory},
    {dotnet::property_threw, error::property_access_failed},
    {dotnet::out_of_bounds, error::boundary_exceeded},
    {dotnet::null_reference, error::null_object},
    {dotnet::divided_by_zero, error::divide_by_zero},
    {dotnet::wrong_value, error::wrong_object_property_type},
    {dotnet::no_property, error::unknown_object_property},
    {dotnet::method_threw, error::object_call_failed},
    {dotnet::no_method, error::unknown_object_function},
    {dotnet::wrong_count, error::object_argument_count},
    {dotnet::wrong_argument, error::wrong_object_argument},
    {dotnet::no_object, error::no_object_instance},
};

std::uint32_t message_for(std::int32_t status) {
    const auto* const found = std::ranges::find(known_failures, status, &known_failure::status);
    return found == std::end(known_failures) ? error::component_failed : found->message;
}

// The message names the member and the exception; the whole text of that is the description.
std::uint32_t fail(COB_THIS* session, std::u16string_view name, const net::finding& found) {
    std::u16string detail(name.empty() ? found.text : name);
    if (!name.empty() && !found.text.empty()) detail += u" (" + found.text + u")";
    const com::exception told(E_FAIL, u"", found.text);
    raise_failure(session, {message_for(found.status), detail.c_str(), told, false});
    return 0;
}

net::object_part* own_part(COB_THIS* session) {
    return sysfunc::part_of<net::object_part>(session, session->current_object, net::object_field);
}

std::uint32_t use_member(COB_THIS* session, net::member_use wanted) {
    if (wanted.name.empty()) return fail(session, u"", {dotnet::failed, u"The name of a member is missing."});
    const auto* const part = own_part(session);
    if (!part || !part->held) return fail(session, wanted.name, {dotnet::no_object, u""});
    own_value result(session);
    const net::finding found = net::use(session, *part->held, wanted, result);
    if (!found.is_done()) return fail(session, wanted.name, found);
    if (session->pending_exception) return 0;
    result.give_as_result();
    return 1;
}

std::uint32_t call_method(COB_THIS* session, std::u16string_view name,
                          std::span<const value_record* const> given) {
    if (!given.empty() && is_call_type(*given.back())) given = given.first(given.size() - 1);
    if (OVDebug_GetStepInStatus())
        if (const auto* const part = own_part(session))
            tell_step_in(part->file.c_str(), part->class_name.c_str(), name.data(),
                         static_cast<std::uint32_t>(given.size()));
    return use_member(session, {dotnet::member::method, name, given});
}

// An item has one or two indexes.
std::uint32_t use_item(COB_THIS* session, arguments& given, dotnet::member kind) {
    const std::u16string_view name = given.text();
    const std::vector<std::int32_t> subscripts = read_subscripts(given, true);
    if (subscripts.empty() || subscripts.size() > 2)
        return fail(session, name, {dotnet::wrong_count, u"Items have one or two indexes."});
    value_record indexes[2];
    std::vector<const value_record*> values;
    for (std::size_t i = 0; i < subscripts.size(); ++i) {
        indexes[i] = {static_cast<std::uint32_t>(subscripts[i]), value_word::inline32, type_long};
        values.push_back(&indexes[i]);
    }
    if (kind == dotnet::member::set_item) values.push_back(values::next_argument(session));
    return use_member(session, {kind, name, values});
}

}  // namespace

net::object_part* net::part_in(COB_THIS* session, OB_OBJECT* object) {
    const bool is_one = object && !object->isRemote() &&
                        ob_get_obinst_system_class(session, object) == system_type::dotnetobject::id;
    return is_one ? sysfunc::part_of<object_part>(session, object, object_field) : nullptr;
}

namespace backing {

const object_backing& net_objects() {
    static constexpr struct : object_backing {
        member_call* own_call() const override {
            return [](COB_THIS* session, const char16_t* name, std::span<expr_stack_slot> operands) {
                objmgr::short_array<const value_record*, objmgr::usual_arguments> given(operands.size());
                for (std::size_t i = 0; i < operands.size(); ++i) given[i] = &operands[i].value;
                return call_method(session, name, {given.get(), operands.size()});
            };
        }
    } of_net_objects;
    return of_net_objects;
}

}  // namespace backing

com::reference<net::instance> net::instance_in(COB_THIS* session, OB_OBJECT* object) {
    if (const auto* const part = part_in(session, object)) return part->held;
    const dispatcher* const its = dispatcher_of(session, object);
    return its && its->interface() ? com::reference<IDispatch>(its->interface()).as<instance>() : nullptr;
}

bool net::connect_again(COB_THIS* session, OB_OBJECT* object, const com::reference<IDispatch>& given) {
    object_part* const part = part_in(session, object);
    const com::reference<instance> next = part ? given.as<instance>() : nullptr;
    if (next) part->held = next;
    return static_cast<bool>(next);
}

OV_EXPORT std::uint32_t fnDotNetObject_CreateObject(COB_THIS* session, std::uint32_t) {
    use_components(session);
    return sysfunc::give_new_part<net::object_part>(session, net::object_field);
}

OV_EXPORT std::uint32_t fnDotNetObject_DestroyObject(COB_THIS* session, std::uint32_t) {
    return sysfunc::end_part<net::object_part>(session, net::object_field);
}

OV_EXPORT std::uint32_t fnDotNetObject_InvokeMethod(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string_view name = given.text();
    const std::uint16_t wanted = given.uint_number();
    return call_method(session, name, items_of(array_in(given.value()), wanted));
}

OV_EXPORT std::uint32_t fnDotNetObject_GetProperty(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string_view name = given.text();
    return use_member(session, {dotnet::member::get_property, name, {}});
}

OV_EXPORT std::uint32_t fnDotNetObject_SetProperty(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string_view name = given.text();
    const value_record* const value = values::next_argument(session);  // a char stays a char
    return use_member(session, {dotnet::member::set_property, name, {&value, 1}});
}

OV_EXPORT std::uint32_t fnDotNetObject_GetPropertyItem(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    return use_item(session, given, dotnet::member::get_item);
}

OV_EXPORT std::uint32_t fnDotNetObject_SetPropertyItem(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    return use_item(session, given, dotnet::member::set_item);
}

#include "application.h"

#include "com/namedmembers.h"
#include "com/plainvalues.h"
#include "com/registry.h"
#include "comserver/callables.h"
#include "deployment.h"
#include "engine/engine.h"
#include "hostcontext.h"
#include "objmgr/attachments.h"
#include "objmgr/currentsession.h"
#include "objmgr/interopobject.h"
#include "objmgr/requestqueue.h"
#include "shr/textview.h"
#include "sysfunc/version.h"

namespace comserver {

namespace {

using com::member_call, com::reference, com::variant;

constexpr char type_library[] =
#include "applicationtype.inc"
    ;

slots::counted<OVIString> interop_text(const std::u16string& text) {
    OVIString* made = nullptr;
    return CreateOVIString(text.c_str(), &made) < 0 ? slots::counted<OVIString>()
                                                    : slots::counted<OVIString>::adopt(made);
}

std::u16string text(const char16_t* given) { return given ? given : u""; }

// An argument for a function of IOrvantApplication, made from that of an Invoke(). A value behind a pointer
// goes back to the caller's variable or, if the call has no argument for it, becomes the result.
template <class Value>
struct passed {
    Value value{};
    HRESULT take(const VARIANT& given) { return com::read(given, value); }
    Value pass() const { return value; }
    void give_back(member_call&, std::size_t) const {}
};
template <>
struct passed<const char16_t*> {
    std::u16string value;
    HRESULT take(const VARIANT& given) { return given.vt == VT_NULL ? S_OK : com::read(given, value); }
    const char16_t* pass() const { return value.c_str(); }
    void give_back(member_call&, std::size_t) const {}
};
template <class Value>
struct passed<Value*> {
    Value value{};
    HRESULT take(const VARIANT&) { return S_OK; }
    Value* pass() { return &value; }
    void give_back(member_call& asked, std::size_t place) const {
        if (place < asked.count())
            asked.give_back(place, variant(value));
        else
            asked.give(variant(value));
    }
};
template <>
struct passed<BSTR*> {
    com::bstr value;
    HRESULT take(const VARIANT&) { return S_OK; }
    BSTR* pass() { return value.receive(); }
    void give_back(member_call& asked, std::size_t place) const {
        asked.give_back(place, variant(value.view()));
    }
};

variant result_of(std::int32_t number) { return variant(number); }
variant result_of(BSTR text) {
    VARIANT made{};
    made.vt = VT_BSTR;
    made.bstrVal = text;
    return variant::taken(made);
}
variant result_of(IDispatch* object) { return variant(reference<IDispatch>::taken(object).get()); }

template <auto Function>
struct by_name;
template <class Result, class... Values, Result (IOrvantApplication::*Function)(Values...)>
struct by_name<Function> {
    static HRESULT answer(IOrvantApplication& its, member_call& asked, bool has_result) {
        return answer_with(its, asked, has_result, std::index_sequence_for<Values...>());
    }
    template <std::size_t... place>
    static HRESULT answer_with(IOrvantApplication& its, member_call& asked, bool has_result,
                               std::index_sequence<place...>) {
        std::tuple<passed<Values>...> values;
        HRESULT taken = S_OK;
        ((taken = FAILED(taken) ? taken : std::get<place>(values).take(asked.argument(place))), ...);
        if (FAILED(taken)) return taken;
        variant result = result_of((its.*Function)(std::get<place>(values).pass()...));
        if (has_result) asked.give(std::move(result));
        (std::get<place>(values).give_back(asked, place), ...);
        return S_OK;
    }
};

using answer = HRESULT (*)(IOrvantApplication& its, member_call& asked, bool has_result);
using its = IOrvantApplication;
constexpr struct {
    DISPID id;
    answer call, assign;
} known_members[] = {{7, by_name<&its::get_LibraryList>::answer, by_name<&its::put_LibraryList>::answer},
                     {9, by_name<&its::get_MachineCode>::answer, by_name<&its::put_MachineCode>::answer},
                     {11, by_name<&its::CreateObject>::answer, nullptr},
                     {12, by_name<&its::GenerateGUID>::answer, nullptr},
                     {13, by_name<&its::GenerateRegFile>::answer, nullptr},
                     {14, by_name<&its::GenerateTypeLib>::answer, nullptr},
                     {15, by_name<&its::get_Version>::answer, nullptr},
                     {16, by_name<&its::GetVersionInfo>::answer, nullptr}};

}  // namespace

const com::type_description& application_type() {
    static const auto library = com::read_introspection(type_library);
    return *library->types[0];
}

std::optional<deployed_class> deployed_class::find(const CLSID& id) {
    const std::u16string key = com::class_key(id) + u"\\Orvant\\";
    deployed_class found{com::registered_text(key + u"ClassName"), com::registered_text(key + u"LibraryList"),
                         com::registered_text(key + u"BinaryType")};
    return found.class_name.empty() ? std::nullopt : std::optional(std::move(found));
}

application::application() { com::this_library().count_object(true); }

application::~application() {
    const kept_current_session kept;
    session_ = {};
    com::this_library().count_object(false);
}

COB_THIS* application::session() {
    COB_THIS* runtime = nullptr;
    if (!session_) {
        OVIContextRuntime* made = nullptr;
        const auto services = make_host_context();
        if (CreateOVIContextRuntime(services.get(), &made) < 0) return nullptr;
        const auto held = slots::counted<OVIContextRuntime>::adopt(made);
        const auto context = interop::query<OVIContext>(made, OVIID_OVIContext);
        OVISession* started = nullptr;
        if (CreateOVISession(nullptr, interop_text(libraries_).get(), !machine_code_, context.get(),
                             &started) < 0)
            return nullptr;
        session_ = slots::counted<OVISession>::adopt(started);
        const auto inner = interop::query<OVISessionRuntime>(session_.get(), OVIID_OVISessionRuntime);
        if (inner->GetRuntimeContext(&runtime) < 0) {
            session_ = {};
            return nullptr;
        }
        constexpr std::uint32_t no_message_box = 1;
        runtime->run->host_error_hook = keep_errors_for_callers;
        runtime->run->error_flags |= no_message_box;
        ob_set_external_message_loop(runtime, 1);  // posted calls run in the thread's own message loop
        if (host_.host != server_host::kind::none) server_host::of_hosted(runtime) = host_;
        com::this_library().stay();
    }
    return session_->GetRuntimeContext(&runtime) < 0 ? nullptr : runtime;
}

reference<IDispatch> application::create(const std::u16string& class_name) {
    COB_THIS* const its = session();
    if (!its) {
        tell_failure(known_failure::no_object);
        return nullptr;
    }
    const kept_current_session kept(its);
    objmgr::nesting_scope nesting(its);
    OB_OBJECT* object = nullptr;
    const bool is_made = rt_create_obinst(its, class_name.c_str(), &object) && object;
    if (const auto left = reflection::take_exception(its)) {
        tell(its, *left, nullptr);
        (void)take_pending_error(its);  // the error is not returned: the caller gets null
        if (is_made) ob_destroy_obinst(its, object);
        return nullptr;
    }
    if (!is_made) tell_failure(known_failure::no_object_in_libraries);
    return is_made ? callable_for(its, object, static_cast<IDispatch*>(this)) : nullptr;
}

reference<IDispatch> application::create_deployed(const deployed_class& deployed,
                                                  const server_host::record& host) {
    const bool is_interpreted =
        deployed.binary_type.empty() || shr::same_name(deployed.binary_type, u"PCODE");
    machine_code_ = shr::same_name(deployed.binary_type, u"MCODE");
    if (deployed.libraries.empty() || (!is_interpreted && !machine_code_)) {
        tell_failure(is_interpreted ? known_failure::no_object_in_libraries
                                    : known_failure::other_binary_type);
        return nullptr;
    }
    libraries_ = u"vade190.dll;" + deployed.libraries;
    host_ = host;
    return create(deployed.class_name);
}

// ---- its members

void application::describe(com::type_description& told) { told = application_type(); }

HRESULT application::GetTypeInfo(std::uint32_t index, LCID, ITypeInfo** info) {
    *info = nullptr;
    if (index != 0) return DISP_E_BADINDEX;
    *info = com::type_info(std::make_shared<const com::type_description>(application_type())).release();
    return S_OK;
}

HRESULT application::GetIDsOfNames(const IID& reserved, const char16_t* const* names, std::uint32_t count,
                                   LCID, DISPID* ids) {
    if (reserved != GUID_NULL) return DISP_E_UNKNOWNINTERFACE;
    reference<ITypeInfo> info;
    const HRESULT told = GetTypeInfo(0, LOCALE_SYSTEM_DEFAULT, info.receive());
    return FAILED(told) ? told : info->GetIDsOfNames(names, count, ids);
}

HRESULT application::Invoke(DISPID id, const IID& reserved, LCID, std::uint16_t flags, DISPPARAMS* given,
                            VARIANT* result, EXCEPINFO* exception, std::uint32_t*) {
    if (reserved != GUID_NULL) return E_INVALIDARG;
    const reference<IDispatch> held(this);
    const auto found = std::ranges::find_if(known_members, [id](const auto& each) { return each.id == id; });
    const com::member* const told = application_type().choose(id, flags, given->cArgs);
    if (found == std::end(known_members) || !told) return DISP_E_MEMBERNOTFOUND;
    if (told->kinds & INVOKE_FUNC && given->cArgs != told->parameters.size()) return DISP_E_BADPARAMCOUNT;
    const kept_current_session kept;
    member_call asked(flags, *given, result, exception);
    return asked.assigns() ? found->assign(*this, asked, false)
                           : found->call(*this, asked, told->type != VT_VOID);
}

HRESULT application::put_LibraryList(const char16_t* libraries) {
    libraries_ = text(libraries);
    return S_OK;
}

IDispatch* application::CreateObject(const char16_t* class_name) {
    const std::u16string name = text(class_name);
    if (com::id_of(name) == CLSID_Application) return reference<IDispatch>(this).release();
    return create(name).release();
}

std::int32_t application::GenerateGUID(BSTR* made) {
    constexpr std::int32_t not_made = -3, no_memory = -4;
    GUID id;
    if (CoCreateGuid(&id) < 0) return not_made;
    *made = com::new_bstr(com::text_of(id));
    return *made ? 0 : no_memory;
}

std::int32_t application::GenerateRegFile(const char16_t* class_id, const char16_t* class_name,
                                          const char16_t* prog_id, std::uint16_t major, std::int16_t minor,
                                          const char16_t* description, const char16_t* file) {
    return write_registration({text(class_id), text(class_name), text(prog_id), major, minor,
                               text(description), text(file), libraries_, machine_code_});
}

std::int32_t application::GenerateTypeLib(const char16_t* class_id, const char16_t* class_name,
                                          const char16_t* prog_id, std::int32_t locale, std::int16_t major,
                                          std::int16_t minor, const char16_t* description,
                                          std::int32_t help_context, const char16_t* help_file,
                                          const char16_t* library_id, const char16_t* library_file,
                                          const char16_t* registration_file) {
    constexpr std::int32_t no_file = -2, no_instance = -14;
    const library_request wanted{text(class_id),
                                 text(class_name),
                                 text(prog_id),
                                 locale,
                                 major,
                                 minor,
                                 text(description),
                                 text(library_id),
                                 text(library_file),
                                 text(registration_file),
                                 text(help_file),
                                 static_cast<std::uint32_t>(help_context)};
    if (wanted.file.empty()) return no_file;
    const auto described = create(wanted.class_name);
    return described ? write_type_library(wanted, *com::describe(*described)) : no_instance;
}

HRESULT application::get_Version(float* number) {
    *number = static_cast<float>(version::major) + static_cast<float>(version::minor) / 10;
    return S_OK;
}

HRESULT application::GetVersionInfo(std::int32_t* major, std::int32_t* minor, std::int32_t* fix,
                                    std::int32_t* build, std::int32_t* kind) {
    constexpr std::int32_t this_kind = 0x10010;
    const std::pair<std::int32_t*, std::int32_t> told[] = {{major, version::major},
                                                           {minor, version::minor},
                                                           {fix, version::fix},
                                                           {build, version::build},
                                                           {kind, this_kind}};
    for (const auto& [place, number] : told)
        if (place) *place = number;
    return S_OK;
}

}  // namespace comserver

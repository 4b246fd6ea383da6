#include "application.h"

#include "com/registry.h"
#include "comserver/callables.h"
#include "deployment.h"
#include "engine/engine.h"
#include "hostcontext.h"
#include "objmgr/currentsession.h"
#include "reflect/interopobject.h"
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

std::u16string text_at(const member_call& asked, std::size_t place) {
    variant text;
    const VARIANT given = asked.argument(place);
    const bool is_text = SUCCEEDED(VariantChangeType(&text, &given, 0, VT_BSTR));
    return is_text ? std::u16string(com::view(text.bstrVal)) : std::u16string();
}

template <class Number>
Number number_at(const member_call& asked, std::size_t place) {
    variant number;
    const VARIANT given = asked.argument(place);
    return SUCCEEDED(VariantChangeType(&number, &given, 0, VT_I4)) ? static_cast<Number>(number.lVal) : 0;
}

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
    const kept_current_session kept;
    rt_set_current_this(its);
    objmgr::nesting_scope nesting(its);
    OB_OBJECT* object = nullptr;
    const bool is_made = rt_create_obinst(its, class_name.c_str(), &object) && object;
    if (const auto left = reflection::take_exception(its)) {
        tell(its, *left, nullptr);
        (void)take_pending_error(its);  // the caller gets no object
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

const application::known_member application::all_members[] = {{7, &application::use_libraries},
                                                              {9, &application::use_machine_code},
                                                              {11, &application::create_object},
                                                              {12, &application::generate_id},
                                                              {13, &application::generate_registration},
                                                              {14, &application::generate_library},
                                                              {15, &application::version},
                                                              {16, &application::version_numbers}};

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
    const auto found = std::ranges::find(all_members, id, &known_member::id);
    const com::member* const told = application_type().choose(id, flags, given->cArgs);
    if (found == std::end(all_members) || !told) return DISP_E_MEMBERNOTFOUND;
    if (told->kinds & INVOKE_FUNC && given->cArgs != told->parameters.size()) return DISP_E_BADPARAMCOUNT;
    const kept_current_session kept;
    call asked(flags, *given, result, exception);
    return (this->*found->answer)(asked);
}

// What has started keeps its libraries.
HRESULT application::use_libraries(call& asked) {
    if (!asked.assigns()) return asked.give(variant(std::u16string_view(libraries_)));
    libraries_ = text_at(asked, 0);
    return S_OK;
}

HRESULT application::use_machine_code(call& asked) {
    if (!asked.assigns()) return asked.give(variant(std::int32_t{machine_code_}));
    machine_code_ = number_at<std::int32_t>(asked, 0) != 0;
    return S_OK;
}

HRESULT application::create_object(call& asked) {
    const std::u16string name = text_at(asked, 0);
    if (com::id_of(name) == CLSID_Application) return asked.give(variant(static_cast<IDispatch*>(this)));
    return asked.give(variant(create(name).get()));
}

HRESULT application::generate_id(call& asked) {
    GUID made;
    constexpr std::int32_t not_made = -3;
    if (CoCreateGuid(&made) < 0) return asked.give(variant(not_made));
    asked.give_back(0, variant(std::u16string_view(com::text_of(made))));
    return asked.give(variant(std::int32_t{0}));
}

HRESULT application::generate_registration(call& asked) {
    return asked.give(
        variant(write_registration({text_at(asked, 0), text_at(asked, 1), text_at(asked, 2),
                                    number_at<std::uint16_t>(asked, 3), number_at<std::int16_t>(asked, 4),
                                    text_at(asked, 5), text_at(asked, 6), libraries_, machine_code_})));
}

HRESULT application::generate_library(call& asked) {
    constexpr std::int32_t no_file = -2, no_instance = -14;
    const library_request wanted{text_at(asked, 0),
                                 text_at(asked, 1),
                                 text_at(asked, 2),
                                 number_at<std::int32_t>(asked, 3),
                                 number_at<std::int16_t>(asked, 4),
                                 number_at<std::int16_t>(asked, 5),
                                 text_at(asked, 6),
                                 text_at(asked, 9),
                                 text_at(asked, 10),
                                 text_at(asked, 11)};
    if (wanted.file.empty()) return asked.give(variant(no_file));
    const auto described = create(wanted.class_name);
    return asked.give(
        variant(described ? write_type_library(wanted, *com::describe(*described)) : no_instance));
}

HRESULT application::version(call& asked) {
    return asked.give(variant(static_cast<float>(version::major) + static_cast<float>(version::minor) / 10));
}

HRESULT application::version_numbers(call& asked) {
    constexpr std::int32_t kind = 0x10010;
    const std::int32_t numbers[] = {version::major, version::minor, version::fix, version::build, kind};
    for (std::size_t i = 0; i < std::size(numbers); ++i) asked.give_back(i, variant(numbers[i]));
    return S_OK;
}

}  // namespace comserver

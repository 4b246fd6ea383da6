// The function that finds services, and two services: one for keywords, one for the names of the product. A
// host that has supplied the service answers first.
#include "hostservices.h"
#include "objmgr/context.h"
#include "shr/format.h"
#include "sysfunc/arguments.h"
#include "sysfunc/version.h"
#include "systemtypes/remote.h"
#include "win/utf8.h"

using namespace sysfunc;

namespace {

constexpr std::uint32_t keyword_host = system_type::contextkeyword::field::interface,
                        information_host = system_type::contextinformation::field::interface;

template <typename T>
using information = ob_status (OB_ICONTEXTINFO::*)(COB_THIS*, T*);

template <typename T>
ob_status ask_host(COB_THIS* session, information<T> question, T* answer) {
    auto* host = host_service<OB_ICONTEXTINFO>(session, information_host);
    return host && question ? (host->*question)(session, answer) : context_not_implemented;
}

std::uint32_t tell_text(COB_THIS* session, std::uint32_t count, information<char16_t*> question,
                        std::u16string_view built_in) {
    variable target = arguments(session, count).reference();
    if (target.look().is_null()) return give_null(session, type_int);
    char16_t* text = nullptr;
    ob_status answer = ask_host(session, question, &text);
    if (answer < 0 && answer != context_not_implemented) return give_int(session, -1);
    shr::heap_owner owned(session->heap, text);
    target.set_text(answer < 0 ? built_in : text ? text : u"");
    return give_int(session, 1);
}

std::uint32_t tell_number(COB_THIS* session, std::uint32_t count, information<std::int16_t> question,
                          std::int16_t built_in) {
    variable target = arguments(session, count).reference();
    if (target.look().is_null()) return give_null(session, type_int);
    std::int16_t number = 0;
    ob_status answer = ask_host(session, question, &number);
    if (answer < 0 && answer != context_not_implemented) return give_int(session, -1);
    target.set_long(answer < 0 ? built_in : number);
    return give_int(session, 1);
}

std::u16string version_name() {
    return shr::format("%d.%d.%d", version::major, version::minor, version::fix);
}

// False after a runtime error, if the variable has another class. An object without other holders ends then.
bool assign(COB_THIS* session, const variable& target, OB_OBJECT* object) {
    ob_group* group;
    auto class_id = static_cast<ob_class_id>(ob_get_obinst_class_id(session, object, &group));
    ob_insert_instance_ref(session, object, &object);
    bool is_assigned = ot_assign_ref_obinst(session, target.packet(), object, 0, class_id) == 1;
    ob_clear_instance_ref(session, &object);
    return is_assigned;
}

// Returns 1 when the service is found, 0 when there is none, and -1 when the session has no context. For a
// service that is not usable, returns its status.
std::int16_t find_service(COB_THIS* session, const char16_t* name, const variable& target) {
    OB_OBJECT* service = nullptr;
    auto gives = [&](OB_ICONTEXT* context) {
        return context && context->getService(session, name, session->current_object, &service) >= 0 &&
               service;
    };
    if (!gives(session->context_info) && !gives(session->context)) return session->context ? 0 : -1;
    std::int16_t state = ob_get_int_field(session, service, system_type::service::field::status);
    if (state == 0) return assign(session, target, service);
    ob_destroy_obinst(session, service);
    return state;
}

bool find_keywords(COB_THIS* session, const std::u16string& name, const variable& target) {
    auto* host = host_service<OB_ICONTEXTKEYWD>(session, keyword_host);
    ob_array* values = nullptr;
    ob_status answer =
        host ? host->getContextKeywords(session, name.c_str(), &values) : context_not_implemented;
    if (answer >= 0) ot_assign_ref_array(session, target.packet(), values, !values, type_string);
    if (answer != context_not_implemented) return answer >= 0;
    std::vector<std::u16string> texts;
    if (const char* value = std::getenv(win::to_utf8(name).c_str())) texts.push_back(win::from_utf8(value));
    target.set_texts(texts);
    return !texts.empty();
}

}  // namespace

std::uint32_t sysfunc::release_host_service(COB_THIS* session, std::uint32_t field) {
    if (auto* host = host_service<OVIUnknown>(session, field)) {
        ob_set_longptr_field(session, session->current_object, field, 0);
        host->Release();
    }
    ot_no_return_val(session);
    return 1;
}

OV_EXPORT std::uint32_t ob_get_service(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    std::u16string name(given.text());
    variable target = given.reference();
    if (given.has_null()) return give_null(session, type_int);
    return give_int(session, find_service(session, name.c_str(), target));
}

OV_EXPORT std::uint32_t ob_get_context_keywords(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    std::u16string name(given.text());
    variable target = given.reference();
    if (given.has_null()) return give_null(session, type_int);
    return give_success(session, find_keywords(session, name, target));
}

OV_EXPORT std::uint32_t ob_destroy_ck(COB_THIS* session, std::uint32_t) {
    return release_host_service(session, keyword_host);
}

OV_SYSTEM_FUNCTION(ob_get_ci_name, tell_text, &OB_ICONTEXTINFO::getName, u"Orvant Runtime")
OV_SYSTEM_FUNCTION(ob_get_ci_short_name, tell_text, &OB_ICONTEXTINFO::getShortName, u"OVRun")
OV_SYSTEM_FUNCTION(ob_get_ci_co_name, tell_text, &OB_ICONTEXTINFO::getCompanyName, u"Kestrane")
OV_SYSTEM_FUNCTION(ob_get_ci_ver_name, tell_text, &OB_ICONTEXTINFO::getVersionName, version_name())
OV_SYSTEM_FUNCTION(ob_get_ci_ver_build_info, tell_text, nullptr,
                   version_name() + shr::format(".%d", version::build))
OV_SYSTEM_FUNCTION(ob_get_ci_regver, tell_text, nullptr, shr::format("%d.0", version::major))
OV_SYSTEM_FUNCTION(ob_get_ci_majver, tell_number, &OB_ICONTEXTINFO::getMajorVersion, version::major)
OV_SYSTEM_FUNCTION(ob_get_ci_minver, tell_number, &OB_ICONTEXTINFO::getMinorVersion, version::minor)
OV_SYSTEM_FUNCTION(ob_get_ci_fixver, tell_number, &OB_ICONTEXTINFO::getFixesVersion, version::fix)

OV_EXPORT std::uint32_t ob_get_ci_host_object(COB_THIS* session, std::uint32_t count) {
    variable target = arguments(session, count).reference();
    OB_OBJECT* object = nullptr;
    bool is_there = ask_host(session, &OB_ICONTEXTINFO::getHostObject, &object) >= 0 && object;
    return give_success(session, is_there && assign(session, target, object));
}

OV_EXPORT std::uint32_t ob_destroy_ci(COB_THIS* session, std::uint32_t) {
    return release_host_service(session, information_host);
}

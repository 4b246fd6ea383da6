// The Internet service. A response goes whole to the function "internetdata" of the script's result object.
#include "shr/internet.h"

#include "engine/routineexec.h"
#include "hostservices.h"
#include "objmgr/context.h"
#include "shr/process.h"
#include "sysfunc/arguments.h"
#include "systemtypes/remote.h"

using namespace sysfunc;

namespace {

constexpr std::uint32_t host_field = system_type::inet::field::interface;

OB_IINTERNET* host(COB_THIS* session) { return host_service<OB_IINTERNET>(session, host_field); }

// Whether the session may not use the service. A script can make the object without asking for the service.
bool is_withheld(const COB_THIS* session) { return session->service_flags & service_withholds_internet; }

bool deliver(COB_THIS* session, OB_OBJECT* result, const std::string& body) {
    if (!result || body.empty()) return false;
    value_record data;
    ob_inet_binary_arg(session, &data, body.data(), 0, static_cast<std::uint32_t>(body.size()));
    if (data.is_null()) return false;
    const rt_call_target target{0, result, target_object, 0};
    std::uint32_t outcome = rtRoutineExecByName(session, u"InternetData", &target, &data, 1, 0, 1);
    if (data.bits) ot_free_val_ptr(session, &data);
    rtReturnValFree(session);
    return outcome == routine_ran;
}

std::uint32_t give_response(COB_THIS* session, OB_OBJECT* result, const shr::internet_response& response) {
    if (response.failure) return give_int(session, response.failure);
    return give_success(session, deliver(session, result, response.body));
}

}  // namespace

std::uint32_t ob_inet_binary_arg(COB_THIS* session, value_record* argument, const void* data, std::uint32_t,
                                 std::uint32_t length) {
    auto* blob = static_cast<ob_blob*>(shr_heap_alloc(session->heap, sizeof(ob_blob) + length, 0));
    *argument = {0, value_word::heap | value_flag::null, type_blob};
    if (!blob) return 1;
    blob->length = length;
    std::copy_n(static_cast<const std::byte*>(data), length, blob->data);
    *argument = {reinterpret_cast<std::uint64_t>(blob), value_word::heap, type_blob};
    return 1;
}

OV_EXPORT std::uint32_t ob_get_url(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    std::u16string url(given.text());
    OB_OBJECT* result = given.object();
    if (given.has_null()) return give_null(session, type_int);
    if (OB_IINTERNET* service = host(session))
        return give_success(session, service->getURL(session, url.c_str(), result) == status::ok);
    if (is_withheld(session)) return give_int(session, -1);
    return give_response(session, result, shr::get_url(url));
}

OV_EXPORT std::uint32_t ob_put_url(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    std::u16string url(given.text());
    std::span<const std::byte> data = given.blob();
    std::u16string headers(given.text());
    std::int32_t port = count > 4 ? given.long_number() : 0;
    OB_OBJECT* result = given.object();
    if (given.has_null()) return give_null(session, type_int);
    if (OB_IINTERNET* service = host(session)) {
        auto pairs = static_cast<std::uint32_t>(data.size() / 2);
        return give_success(session, service->postURL(session, url.c_str(), data.data(), pairs,
                                                      headers.c_str(), result) == 0);
    }
    if (is_withheld(session)) return give_int(session, -1);
    return give_response(session, result, shr::post_url(url, port, headers, data));
}

OV_EXPORT std::uint32_t ob_hlink_to_url(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    std::u16string url(given.text());
    if (given.has_null()) return give_null(session, type_int);
    if (OB_IINTERNET* service = host(session))
        return give_success(session, service->hyperlinkToURL(session, url.c_str()) == status::ok);
    return give_success(session, !is_withheld(session) && shr_open_hyperlink(url) == 0);
}

OV_EXPORT std::uint32_t ob_destroy_inet(COB_THIS* session, std::uint32_t) {
    return release_host_service(session, host_field);
}

#include "engine.h"
#include "shr/format.h"
#include "win/module.h"

// Runtime errors: their records, and the session's current one.

namespace {

constexpr std::size_t longest_message = 999;
constexpr std::uint32_t first_fatal = 25000;

std::u16string message_text(std::uint32_t message) {
    return std::u16string(win::find_string(message).substr(0, longest_message));
}

std::u16string formatted_text(std::uint32_t message, va_list arguments) {
    return shr::format_list(message_text(message).c_str(), arguments).substr(0, longest_message);
}

// A copy with texts of its own, in the session's heap.
rt_error_record* copy_error(COB_THIS* session, const rt_error_record& error) {
    auto* copy = static_cast<rt_error_record*>(shr_heap_alloc(session->heap, sizeof(rt_error_record), 0));
    if (!copy) return nullptr;
    *copy = error;
    copy->session = session;
    for (auto text : {&rt_error_record::text, &rt_error_record::group_name, &rt_error_record::class_name,
                      &rt_error_record::routine_name})
        copy->*text = ob_dup_string_in_subpool(session, error.*text, 0);
    return copy;
}

// The texts stay the caller's.
rt_error_record describe_error(COB_THIS* session, std::uint32_t message, std::u16string& text) {
    return {session, text.data(), rt_normalize_error_id(session, message), 0, nullptr, nullptr, nullptr};
}

}  // namespace

std::uint16_t rt_normalize_error_id(COB_THIS*, std::uint32_t message) {
    return static_cast<std::uint16_t>(message < first_fatal ? message - 20500 : message - 24999);
}

std::uint32_t rt_error(COB_THIS* session, std::uint32_t message) {
    std::u16string text = message_text(message);
    rt_error_record error = describe_error(session, message, text);
    return rt_error_using_struct(session, &error, nullptr);
}

std::uint32_t rt_formatted_error(COB_THIS* session, std::uint32_t message, ...) {
    va_list arguments;
    va_start(arguments, message);
    std::u16string text = formatted_text(message, arguments);
    va_end(arguments);
    rt_error_record error = describe_error(session, message, text);
    return rt_error_using_struct(session, &error, nullptr);
}

std::uint32_t rt_error_using_struct(COB_THIS* session, const rt_error_record* error, const char16_t*) {
    rt_error_record* previous = std::exchange(session->current_error, copy_error(session, *error));
    rt_free_error_struct(session, previous);
    return 1;
}

rt_error_record* rt_build_error_struct(COB_THIS* session, std::uint32_t message, ...) {
    va_list arguments;
    va_start(arguments, message);
    std::u16string text = formatted_text(message, arguments);
    va_end(arguments);
    return copy_error(session, describe_error(session, message, text));
}

rt_error_record* rt_get_current_error_struct(COB_THIS* session, COB_THIS* allocating_session) {
    return session->current_error ? copy_error(allocating_session, *session->current_error) : nullptr;
}

void rt_free_error_struct(COB_THIS* session, rt_error_record* error) {
    if (!error) return;
    for (char16_t* text : {error->text, error->group_name, error->class_name, error->routine_name})
        shr_heap_free(session->heap, text);
    shr_heap_free(session->heap, error);
}

char16_t* rt_load_message_text(COB_THIS* session, std::uint32_t message, shr_subpool subpool) {
    return ob_dup_string_in_subpool(session, message_text(message).c_str(), subpool);
}

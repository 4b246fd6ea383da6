/*
 * Loads the compiler library once, finds its functions by name, and makes, uses and frees the
 * compiler context. The context hangs on the session's `compiler` field. The functions that tell
 * or forget errors pass this field on unchecked, so a context has to be opened before them; an
 * expression can be evaluated without one.
 */
#include "compilerlibrary.h"

#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "shr/dynlib.h"

namespace {

constexpr char16_t compiler_name[] = u"vazov190.dll";

HMODULE compiler_module() {
    // The result is kept as long as the process runs, even a null: after a failed load the library
    // isn't tried again.
    static const HMODULE module = shr_load_library(compiler_name);
    return module;
}

using create_function = compiler_context*(COB_THIS* session);
using free_function = void(compiler_context* context);
using evaluate_function = std::uint32_t(compiler_context* context, const char16_t* expression,
                                        value_record* value);
constinit devtools::compiler_function<create_function> cm_create_context(u"cm_create_context");
constinit devtools::compiler_function<free_function> cm_free_context(u"cm_free_context");
constinit devtools::compiler_function<evaluate_function> cm_evaluate_expression(u"cm_evaluate_expression");

using tell_function = void(compiler_context* context, std::uint32_t number, const char16_t* text);
constinit devtools::compiler_function<tell_function> cm_compiler_error(u"_cm_compiler_error");
constinit devtools::compiler_function<free_function> cm_free_error_list(u"cm_free_error_list");

}  // namespace

// `compiler_function::find` caches only an address that was found, so each later call for a
// missing function comes here and raises the error again.
void* devtools::find_compiler_function(COB_THIS* session, const char16_t* name) {
    HMODULE module = compiler_module();
    void* found = module ? shr_get_proc_address(module, name) : nullptr;
    if (!module)
        rt_formatted_error(session, error::library_missing, compiler_name);
    else if (!found)
        rt_formatted_error(session, error::external_call_failed, name);
    return found;
}

bool devtools::tell_compiler_error(COB_THIS* session, std::uint32_t number, const char16_t* text) {
    if (tell_function* tell = cm_compiler_error.find(session)) tell(session->compiler, number, text);
    return false;
}
void devtools::forget_compiler_errors(COB_THIS* session) {
    if (free_function* forget = cm_free_error_list.find(session)) forget(session->compiler);
}

compiler_context* ob_open_compiler(COB_THIS* session) {
    create_function* create = cm_create_context.find(session);
    // This overwrites the field without freeing what it held, so call it only while the field is
    // null, as `ob_compile_program` does.
    return session->compiler = create ? create(session) : nullptr;
}
void ob_close_compiler(COB_THIS* session) {
    // The field is cleared before the context is freed, so the session doesn't point to a freed
    // one, and a second call frees nothing.
    compiler_context* context = std::exchange(session->compiler, nullptr);
    free_function* release = cm_free_context.find(session);
    if (context && release) release(context);
}

// Makes a compiler context for the call if there is none: mostly, nothing is being compiled.
std::uint32_t ob_cm_evaluate_expression(COB_THIS* session, const char16_t* expression, value_record* value) {
    // All three are looked up before a context is made, since one without its free function would
    // stay allocated.
    evaluate_function* evaluate = cm_evaluate_expression.find(session);
    create_function* create = cm_create_context.find(session);
    free_function* release = cm_free_context.find(session);
    if (!evaluate || !create || !release) return 0;
    if (session->compiler) return evaluate(session->compiler, expression, value);
    std::unique_ptr<compiler_context, free_function*> context(create(session), release);
    return evaluate(context.get(), expression, value);
}

#include "compilerlibrary.h"

#include "engine.h"
#include "shr/dynlib.h"

namespace {

constexpr char16_t compiler_name[] = u"vazov190.dll";
constexpr std::uint32_t library_missing = 20514, entry_missing = 20515;

HMODULE compiler_module() {
    static const HMODULE module = shr_load_library(compiler_name);
    return module;
}

using evaluate_function = std::uint32_t(compiler_context* context, const char16_t* expression,
                                        value_record* value);
constinit devtools::compiler_function<evaluate_function> evaluate(u"cm_evaluate_expression");

}  // namespace

void* devtools::find_compiler_function(COB_THIS* session, const char16_t* name) {
    HMODULE module = compiler_module();
    void* found = module ? shr_get_proc_address(module, name) : nullptr;
    if (!module)
        rt_formatted_error(session, library_missing, compiler_name);
    else if (!found)
        rt_formatted_error(session, entry_missing, name);
    return found;
}

std::uint32_t ob_cm_evaluate_expression(COB_THIS* session, const char16_t* expression, value_record* value) {
    evaluate_function* function = evaluate.find(session);
    return function ? function(session->local_class, expression, value) : 0;
}

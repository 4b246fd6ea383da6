// A program that is linked with vade190.so alone. It writes the sources of an application into a library,
// compiles them and runs a function.
#include <cstdio>
#include <string>

#include "app/app.h"
#include "comserver.h"
#include "devtools/sources.h"
#include "engine/engine.h"
#include "engine/routineexec.h"
#include "objmgr/calls.h"
#include "objmgr/librarylist.h"

struct entry {
    const char16_t *source, *compiled;
    std::u16string_view text;
};
constexpr entry entries[] = {
    {u"linked.sra", u"linked.apl",
     u"global type linked from application\r\nend type\r\n\r\n"
     u"public function string greeting ()\r\n  return f_name() + \" runs\"\r\nend function\r\n"},
    {u"f_name.srf", u"f_name.fun",
     u"global function string f_name ()\r\n  return \"linked\"\r\nend function\r\n"}};

bool write_sources(shr_heap* heap, const char16_t* library) {
    if (shr_lib_create(heap, library, u"") != SHR_LIB_OK) return false;
    shr_lib* const opened = shr_lib_open(heap, library, SHR_LIB_READ_WRITE);
    bool is_written = opened;
    for (const entry& each : entries) {
        const auto size = static_cast<std::uint32_t>(each.text.size() * sizeof(char16_t));
        is_written = is_written &&
                     shr_lib_entry_open(opened, each.source, SHR_LIB_READ_WRITE, nullptr) == SHR_LIB_OK &&
                     shr_lib_entry_write(opened, each.text.data(), size) == size &&
                     shr_lib_entry_close(opened) == SHR_LIB_OK;
    }
    shr_lib_close(opened);
    return is_written;
}

bool compile(shr_heap* heap, const char16_t* library) {
    COB_THIS* const session = ob_mgr_init(nullptr, heap);
    rt_init(session, heap);
    bool is_compiled = ob_set_liblist(session, &library, 1, 0) == 1 && ob_open_compiler(session);
    for (const entry& each : entries)
        is_compiled = is_compiled && ob_compile_lib_typedefs(session, library, each.compiled, 1) == compiled;
    for (const entry& each : entries)
        is_compiled = is_compiled && ob_compile_lib_entry(session, library, each.compiled, 0) == compiled;
    ob_close_compiler(session);
    ob_mgr_terminate(session);
    return is_compiled;
}

bool run(shr_heap* heap, const char16_t* library) {
    std::uint32_t status;
    COB_THIS* const session = FN_RuntimeCreate(nullptr, u"linked", &library, 1, heap, 0, nullptr, &status);
    if (!session) return false;
    const rt_call_target application{0, session->appl_object, target_object, 0};
    const bool ran = rtRoutineExecByName(session, u"greeting", &application, nullptr, 0, 0, 0) == routine_ran;
    if (const expr_stack_slot* const result = ran ? rtReturnValGet(session) : nullptr)
        for (const char16_t* each = result->value.pointer<char16_t>(); *each; ++each) std::putchar(*each);
    rtReturnValFree(session);
    FN_RuntimeDestroy(session);
    return ran;
}

// The runtime calls this when the last session ends.
OV_EXPORT void OVGTEUnregister() { std::printf(" and ends"); }

bool can_unload_after(std::int32_t is_locked) {
    OVROI_LockServer(is_locked);
    return DllCanUnloadNow() == 0;
}

int main(int, char** arguments) {
    const std::string_view path = arguments[1];
    const std::u16string library(path.begin(), path.end());
    shr_heap* const heap = shr_heap_create(0);
    const bool is_counted = can_unload_after(0) && !can_unload_after(1) && can_unload_after(0);
    const bool done = is_counted && write_sources(heap, library.c_str()) && compile(heap, library.c_str()) &&
                      run(heap, library.c_str());
    shr_heap_destroy(heap);
    return !done;
}

#include "nativetables.h"
#include "engine/errornumbers.h"

#include "engine/engine.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "objmgr/objects.h"
#include "objmgr/rtdata.h"
#include "vtableinfo.h"
#include "win/module.h"

// Entry points for the entries of the runtime's own library, which are found by name.
OV_EXPORT void getVtableInfo___ov_default_application(COB_THIS*, std::uint32_t, const ov_vtable_info**) {}
OV_EXPORT void getVtableInfo__typedef(COB_THIS*, std::uint32_t, const ov_vtable_info**) {}
OV_EXPORT void getVtableInfo_plugincontextkeyword(COB_THIS*, std::uint32_t, const ov_vtable_info**) {}

namespace {

std::u16string entry_point_name(COB_THIS* session, const char16_t* entry, bool own) {
    std::u16string name(objmgr::name_part(entry));
    if (own) return u"getVtableInfo_" + name;
    char16_t legal[124];
    ob_sanitize_ov_name(session, legal, 123, name.c_str());
    legal[123] = 0;
    return std::u16string(u"_getVtableInfo_") + legal + u"@12";
}

ov_get_vtable_info find_entry_point(COB_THIS* session, const char16_t* entry, const char16_t* library) {
    bool own = shr_text_same_name(library, runtime_library_name);
    HMODULE module;
    if (own) {
        module = win::module_of(reinterpret_cast<const void*>(&getVtableInfo__typedef));
    } else if (session->exe_path && shr_text_same_name(library, session->exe_path)) {
        module = FN_GetExeInstance(session);
    } else {
        std::uint32_t status = 0;
        module = ot_get_dll_handle(session, library, &status);
        if (!module) {
            rt_formatted_error(session, error::library_missing, library);
            return nullptr;
        }
    }
    std::u16string name = entry_point_name(session, entry, own);
    std::string narrow(name.begin(), name.end());
    void* found = GetProcAddress(module, narrow.c_str());
    if (!found) rt_formatted_error(session, error::external_call_failed, name.c_str());
    return reinterpret_cast<ov_get_vtable_info>(found);
}

// Fills the functions of a class, which begin with those of its ancestor.
void fill(COB_THIS* session, ob_group* group, OB_RUNTIME_CLASS* target, const ov_vtable_info& table,
          const ov_class_functions& own) {
    std::uint32_t count = target->record->ext->vtable_count;
    auto** functions =
        static_cast<void**>(shr_heap_alloc(session->heap, (count + 1) * sizeof(void*), group->subpool));
    if (!functions) return;
    std::fill_n(functions, count + 1, nullptr);
    if (const OB_RUNTIME_CLASS* ancestor = target->ancestor; ancestor && ancestor->functions)
        std::copy_n(ancestor->functions, std::min<std::uint32_t>(count, ancestor->record->ext->vtable_count),
                    functions);
    for (std::uint32_t i = 0; i < own.count; ++i) {
        const ov_slot_function& each = table.functions[own.first + i];
        if (each.slot < count) functions[each.slot] = each.function;
    }
    target->functions = functions;
}

}  // namespace

void objmgr::bind_native_tables(COB_THIS* session, ob_group* group, const char16_t* entry,
                                const char16_t* library) {
    if (!session->native_code_app) return;
    ov_get_vtable_info entry_point = find_entry_point(session, entry, library);
    const ov_vtable_info* table = nullptr;
    if (entry_point) entry_point(session, group->id, &table);
    if (!table) return;
    const ov_class_functions* own = table->classes;
    for (const ob_class_entry* record : *group->types->descriptors) {
        if (!record->header->is_in_use() || !record->ext) continue;
        if (OB_RUNTIME_CLASS* target = ob_get_runtime_class(session, group, record->header->class_id))
            fill(session, group, target, *table, *own);
        ++own;
    }
}

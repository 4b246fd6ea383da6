// Functions that host programs call directly. Each runs scripts in a nesting_scope of its own.
#include <deque>

#include "automation/dispatcher.h"
#include "automation/failures.h"
#include "automation/objectgate.h"
#include "componenthosts.h"
#include "devtools/queries.h"
#include "engine/engine.h"
#include "engine/routineexec.h"
#include "engine/runstate.h"
#include "objmgr/linker.h"
#include "objmgr/prototypes.h"
#include "systemtypes/windows.h"

std::int32_t OVOLE_InvokeOVFunction(COB_THIS* session, OB_OBJECT* object, std::uint32_t,
                                    std::uint32_t is_event, const char16_t* name, std::uint32_t count,
                                    VARIANT* arguments, VARIANT* result) {
    const bool has_array =
        count > 0 && arguments && arguments->vt == (VT_ARRAY | VT_VARIANT) && arguments->parray;
    if (count > 0 && !has_array) return DISP_E_EXCEPTION;
    automation::component_objects objects;
    const automation::conversion convert(session, objects);
    objmgr::nesting_scope nesting(session);
    std::deque<automation::received_argument> taken;
    std::vector<value_record> passed;
    if (has_array) {
        for (VARIANT& each : com::array_items<VARIANT>(*arguments->parray)) {
            if (passed.size() == count) break;
            // Passed by reference, so that the array gets what the routine leaves in it.
            const VARIANT variable = each.vt & VT_BYREF ? each : com::variant_to(VT_VARIANT, &each);
            if (is_failure(taken.emplace_back(session).take(convert, variable))) return DISP_E_EXCEPTION;
            passed.push_back(taken.back().pass());
        }
    }
    const rt_call_target target{0, object, target_object, 1};
    const std::uint32_t ran = rtRoutineExecByName(session, name, &target, passed.data(),
                                                  static_cast<std::uint32_t>(passed.size()), is_event, 0);
    if (const expr_stack_slot* const told = rtReturnValGet(session); ran == routine_ran && told && result) {
        com::variant value;
        if (!is_failure(convert.to_variant(told->value, value))) *result = value.release();
    }
    rtReturnValFree(session);
    for (auto& each : taken)
        (void)each.write_back(convert);  // an item that can't take its value stays as it was
    return S_OK;
}

std::uint32_t OVOLE_CheckFuncConvertToBlob(COB_THIS* session, OB_OBJECT* object, const char16_t* name,
                                           const VARIANT* arguments, std::uint32_t count,
                                           std::uint32_t* flags) {
    std::fill_n(flags, count, 0u);
    std::uint16_t slot = no_index, *types = nullptr;
    std::uint32_t matches = 0, is_event = 0, expected = 0, takes_list = 0;
    if (ob_lookup_routine_by_name(session, object, name, &slot, &matches, &is_event, &expected, &types,
                                  &takes_list) >= 0 &&
        matches > 0 && expected == count && types)
        for (std::uint32_t i = 0; i < count; ++i)
            flags[i] =
                com::value_in(arguments[i]).vt == (VT_ARRAY | VT_UI1) && types[count - 1 - i] == type_blob;
    shr_delete(types);
    return 0;
}

std::int32_t OVOLE_InvokeOVTimer(COB_THIS* session, OB_OBJECT* window, std::uint32_t, std::int32_t seconds) {
    value_record arguments[] = {{static_cast<std::uint32_t>(seconds), value_word::inline32, type_long},
                                {0, value_word::heap, system_type::window::id}};
    arguments[1].set_pointer(window);
    std::uint16_t group_id;
    const rt_call_target functions{ob_global_reference(session, u"SystemFunctions", &group_id), nullptr,
                                   target_class, 1};
    objmgr::nesting_scope nesting(session);
    const std::uint32_t ran =
        rtRoutineExecByName(session, u"Timer", &functions, arguments, std::size(arguments), 0, 0);
    rtReturnValFree(session);
    return ran == routine_ran ? 1 : -1;
}

std::uint32_t OVOLE_ObGlobalRefInLib(COB_THIS* session, const char16_t* library, const char16_t* const* names,
                                     std::uint32_t count) {
    return std::any_of(names, names + count, [&](const char16_t* name) {
        std::uint16_t group_id;
        return class_of(ob_global_reference_in_lib(session, name, library, &group_id,
                                                   system_type::application::id)) != no_class;
    });
}

std::uint32_t OVOLE_InitContextInfo(COB_THIS*, std::uint32_t, OB_OBJECT** object, std::uint16_t second,
                                    std::uint32_t first) {
    value_record values[] = {{first, value_word::inline32, type_ulong},
                             {second, value_word::inline16, type_int}};
    for (std::uint32_t i = 0; i < std::size(values); ++i)
        (void)(*object)->setField(i + 1, &values[i]);  // an object without such fields stays as it is
    return 0;
}

std::int32_t OVOLE_InitContextKeyword() { return E_FAIL; }
std::int32_t OVOLE_InitContextInet() { return E_FAIL; }

ole_error_hook OVOLE_AccessErrCallBack(COB_THIS* session, ole_error_hook hook, std::uint32_t sets) {
    if (!session) return nullptr;
    if (!sets) return session->run->host_error_hook;
    session->run->host_error_hook = hook;
    return nullptr;
}

std::uint32_t OVOLE_SetSecureMode(COB_THIS* session, std::uint32_t is_secured) {
    constexpr std::uint32_t secured = 0xFFFFFF9F;
    if (!session) return 0;
    return session->service_flags = is_secured ? secured : 0;
}

std::int32_t OVOLE_CreateHostObject(COB_THIS* session, OB_OBJECT** object, IDispatch* host) {
    *object = nullptr;
    if (!rt_create_obinst(session, u"oleObject", object)) return E_FAIL;
    automation::dispatcher* const its = automation::dispatcher_of(session, *object);
    return its && !is_failure(its->assign(host)) ? S_OK : E_FAIL;
}

std::int32_t OVOLE_ObDataToVariant(COB_THIS* session, const value_record* value, VARIANT* result,
                                   std::uint32_t) {
    automation::component_objects objects;
    com::variant made;
    const automation::outcome done = automation::conversion(session, objects).to_variant(*value, made);
    if (!is_failure(done)) *result = made.release();
    return static_cast<std::int32_t>(done);
}

std::int32_t OVOLE_VariantToObData(COB_THIS* session, const VARIANT* given, value_record* value,
                                   std::uint32_t) {
    automation::component_objects objects;
    value_record reference{};
    ot_refpak* const target = objmgr::refer_to(session, &reference, value, session->system_typedef_group_id);
    if (!target) return static_cast<std::int32_t>(automation::outcome::no_memory);
    const automation::outcome done = automation::conversion(session, objects).to_variable(*given, target);
    rtReferenceArgFree(session, &reference);
    return static_cast<std::int32_t>(done);
}

std::int32_t OVROI_PopulateOLEException(const void*, EXCEPINFO* told, const char16_t* source,
                                        std::uint32_t failure) {
    return automation::fail(told, source, static_cast<automation::known_failure>(failure));
}

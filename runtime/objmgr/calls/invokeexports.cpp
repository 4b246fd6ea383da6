/*
 * Forwards each exported call to the matching member of the object and returns its status
 * unchanged. The session parameter is ignored, because the object works with the session that it
 * holds. The object itself is not tested, so callers must pass one; a null runtime_class is fine
 * and selects the object's own class.
 */
#include "invoke.h"

ob_status ob_invoke_dynamic(COB_THIS*, OB_OBJECT* object, OB_RUNTIME_CLASS* runtime_class, std::uint32_t mode,
                            const char16_t* name, std::uint32_t count, value_record* arguments,
                            value_record* result) {
    return object->invokeDynamic(runtime_class, mode, name, count, arguments, result);
}

ob_status ob_invoke_static(COB_THIS*, OB_OBJECT* object, OB_RUNTIME_CLASS* runtime_class,
                           std::uint16_t routine_id, std::uint32_t count, value_record* arguments,
                           value_record* result) {
    return object->invokeStatic(runtime_class, routine_id, count, arguments, result);
}

// There is no result parameter, since the routine runs after this has returned.
ob_status ob_invoke_dynamicAsync(COB_THIS*, OB_OBJECT* object, OB_RUNTIME_CLASS* runtime_class,
                                 std::uint32_t mode, const char16_t* name, std::uint32_t count,
                                 value_record* arguments) {
    return object->invokeDynamicAsync(runtime_class, mode, name, count, arguments);
}

ob_status ob_invoke_staticAsync(COB_THIS*, OB_OBJECT* object, OB_RUNTIME_CLASS* runtime_class,
                                std::uint16_t routine_id, std::uint32_t count, value_record* arguments) {
    return object->invokeStaticAsync(runtime_class, routine_id, count, arguments);
}

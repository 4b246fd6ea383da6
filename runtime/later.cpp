// What parts of the runtime that are not built yet answer: each operation fails as its callers expect.
// A definition elsewhere takes the place of the one here; then the line goes.
#include "any.h"
#include "app.h"
#include "arrays.h"
#include "assign.h"
#include "calls.h"
#include "classes.h"
#include "context.h"
#include "convert.h"
#include "engine.h"
#include "fields.h"
#include "group.h"
#include "linker.h"
#include "loader.h"
#include "localsession.h"
#include "objects.h"
#include "ole.h"
#include "prototypes.h"
#include "reflection.h"
#include "typedef.h"
#include "variables.h"

// any.h
[[gnu::weak]] std::uint32_t ot_add_any(COB_THIS*, value_record*, value_record*, value_record*) { return 0; }
[[gnu::weak]] std::uint32_t ot_sub_any(COB_THIS*, value_record*, value_record*, value_record*) { return 0; }
[[gnu::weak]] std::uint32_t ot_mul_any(COB_THIS*, value_record*, value_record*, value_record*) { return 0; }
[[gnu::weak]] std::uint32_t ot_div_any(COB_THIS*, value_record*, value_record*, value_record*) { return 0; }
[[gnu::weak]] std::uint32_t ot_pow_any(COB_THIS*, value_record*, value_record*, value_record*) { return 0; }
[[gnu::weak]] std::uint32_t ot_mod_any(COB_THIS*, value_record*, value_record*, value_record*) { return 0; }
[[gnu::weak]] std::uint32_t ot_min_any(COB_THIS*, value_record*, value_record*, value_record*) { return 0; }
[[gnu::weak]] std::uint32_t ot_max_any(COB_THIS*, value_record*, value_record*, value_record*) { return 0; }
[[gnu::weak]] std::uint32_t ot_neg_any(COB_THIS*, value_record*, value_record*) { return 0; }
[[gnu::weak]] std::uint32_t ot_abs_any(COB_THIS*, value_record*, value_record*) { return 0; }
[[gnu::weak]] std::uint32_t ot_ceiling_any(COB_THIS*, value_record*, value_record*) { return 0; }
[[gnu::weak]] std::uint32_t ot_incr_any(COB_THIS*, value_record*) { return 0; }
[[gnu::weak]] std::uint32_t ot_decr_any(COB_THIS*, value_record*) { return 0; }
[[gnu::weak]] std::uint16_t ot_math_type_convert(std::uint16_t, std::uint16_t) { return 0; }
[[gnu::weak]] std::uint32_t ot_eq_any(COB_THIS*, value_record*, value_record*, value_record*) { return 0; }
[[gnu::weak]] std::uint32_t ot_ne_any(COB_THIS*, value_record*, value_record*, value_record*) { return 0; }
[[gnu::weak]] std::uint32_t ot_gt_any(COB_THIS*, value_record*, value_record*, value_record*) { return 0; }
[[gnu::weak]] std::uint32_t ot_lt_any(COB_THIS*, value_record*, value_record*, value_record*) { return 0; }
[[gnu::weak]] std::uint32_t ot_ge_any(COB_THIS*, value_record*, value_record*, value_record*) { return 0; }
[[gnu::weak]] std::uint32_t ot_le_any(COB_THIS*, value_record*, value_record*, value_record*) { return 0; }
[[gnu::weak]] std::uint32_t ot_and_any(COB_THIS*, value_record*, value_record*, value_record*) { return 0; }
[[gnu::weak]] std::uint32_t ot_or_any(COB_THIS*, value_record*, value_record*, value_record*) { return 0; }
[[gnu::weak]] std::uint32_t ot_not_any(COB_THIS*, value_record*, value_record*) { return 0; }
[[gnu::weak]] std::uint32_t ot_check_any_exact_type(COB_THIS*, value_record*, std::uint16_t) { return 0; }
[[gnu::weak]] std::uint32_t ot_check_any_string_type(COB_THIS*, value_record*, std::uint16_t) { return 0; }
[[gnu::weak]] std::uint32_t ot_check_any_binary_type(COB_THIS*, value_record*, std::uint16_t) { return 0; }
[[gnu::weak]] std::uint32_t ot_check_any_math_type(COB_THIS*, value_record*, std::uint16_t) { return 0; }
[[gnu::weak]] std::uint32_t ot_check_any_enum_type(COB_THIS*, value_record*, ob_group*, std::uint16_t) {
    return 0;
}
[[gnu::weak]] std::uint32_t ot_check_any_object_type(COB_THIS*, value_record*, ob_group*, std::uint16_t) {
    return 0;
}

// app.h
[[gnu::weak]] void FN_MailSetState(std::uint32_t) {}
[[gnu::weak]] void FN_AppReleaseResources(COB_THIS*) {}
[[gnu::weak]] bool shr_pretranslate_message(const MSG*) { return 0; }
[[gnu::weak]] bool FN_TranslateAccelerators(FN_RTDATA*, const MSG*) { return 0; }
[[gnu::weak]] std::uint32_t FN_TranslateExtraAccelerators(FN_RTDATA*, const MSG*) { return 0; }
[[gnu::weak]] bool FN_TranslateSheetAccelerators(FN_RTDATA*, const MSG*) { return 0; }
[[gnu::weak]] bool FN_MouseMoveChanged(const MSG*) { return 0; }
[[gnu::weak]] std::uint32_t FN_ProcessAttach(HMODULE) { return 0; }
[[gnu::weak]] std::uint32_t FN_ProcessDetach(std::uint32_t) { return 0; }

// arrays.h
[[gnu::weak]] ob_array* ob_narray_create_static(COB_THIS*, shr_subpool, std::uint32_t, std::uint32_t,
                                                std::uint16_t, std::uint16_t, const ob_array_bound*,
                                                std::uint16_t, std::uint32_t, std::uint16_t,
                                                ob_item_callback) {
    return nullptr;
}
[[gnu::weak]] ob_array* ob_narray_create_dynamic(COB_THIS*, shr_subpool, std::uint32_t, std::uint16_t,
                                                 std::uint16_t, std::uint32_t, std::uint16_t,
                                                 ob_item_callback) {
    return nullptr;
}
[[gnu::weak]] void ob_narray_free(COB_THIS*, ob_array*) {}
[[gnu::weak]] void ob_narray_clear(COB_THIS*, ob_array*) {}
[[gnu::weak]] ob_array* ob_narray_duplicate(COB_THIS*, shr_subpool, const ob_array*) { return nullptr; }
[[gnu::weak]] value_record* ob_dynarray_index(COB_THIS*, ob_dynarray*, std::uint32_t, std::uint32_t) {
    return nullptr;
}
[[gnu::weak]] ob_flag ob_dynarray_grow(COB_THIS*, ob_dynarray*, std::uint32_t, std::uint32_t) { return 0; }
[[gnu::weak]] void ob_set_arraydef(COB_THIS*, ob_arraydef*, std::uint32_t, std::int16_t,
                                   const ob_array_bound*) {}
[[gnu::weak]] std::uint32_t ob_get_array_len(COB_THIS*, const ob_arraydef*) { return 0; }
[[gnu::weak]] ob_status ob_copy_array_bounds(COB_THIS*, ob_arraydef**, const ob_arraydef*) {
    return status::fail;
}
[[gnu::weak]] std::uint32_t ob_array_calc_index(COB_THIS*, std::uint32_t, const ob_array_bound*,
                                                const std::int32_t*) {
    return 0;
}
[[gnu::weak]] std::uint32_t ob_array_index_from_subscripts(COB_THIS*, const ob_array*, const std::int32_t*) {
    return 0;
}
[[gnu::weak]] char16_t* ob_format_array_bounds(COB_THIS*, std::uint32_t, const ob_array_bound*,
                                               std::uint32_t) {
    return nullptr;
}
[[gnu::weak]] ob_array* ob_init_array(COB_THIS*, const ob_arraydef*, ob_group*, std::uint16_t,
                                      std::uint32_t) {
    return nullptr;
}
[[gnu::weak]] void ob_init_array_field(COB_THIS*, value_record*, std::uint16_t) {}
[[gnu::weak]] std::uint32_t ob_store_array_as_const(COB_THIS*, ob_group*, value_record*) { return 0; }
[[gnu::weak]] std::uint32_t ob_array_item_init_callback(COB_THIS*, ob_array*, value_record*) { return 0; }
[[gnu::weak]] void ob_remove_array_data(COB_THIS*, ob_array*, std::uint16_t) {}
[[gnu::weak]] void ob_reset_array_elements(COB_THIS*, ob_array*, std::uint32_t) {}
[[gnu::weak]] std::uint16_t ob_array_varinfo_nullval(COB_THIS*, const ob_array*) { return 0; }
[[gnu::weak]] void ob_array_set_varinfo_nullval(COB_THIS*, ob_array*, std::uint16_t) {}
[[gnu::weak]] value_record* ob_array_index(COB_THIS*, ob_array*, std::uint32_t, std::uint16_t*) {
    return nullptr;
}
[[gnu::weak]] value_record* ob_array_item(COB_THIS*, ob_array*, std::uint32_t) { return nullptr; }
[[gnu::weak]] value_record* ot_array_index(COB_THIS*, ob_array*, std::uint32_t) { return nullptr; }
[[gnu::weak]] std::uint32_t ob_array_get_index_from_subs(COB_THIS*, const ob_array*, const std::int32_t*) {
    return 0;
}
[[gnu::weak]] void ob_free_array(COB_THIS*, ob_array*) {}
[[gnu::weak]] ob_flag ob_convert_chararray_to_string(COB_THIS*, value_record*) { return 0; }
[[gnu::weak]] ob_class_hndl ot_array_class_hndl(COB_THIS*, const ob_array*) { return no_class_handle; }
[[gnu::weak]] std::uint16_t ot_array_class_id(COB_THIS*, const ob_array*) { return 0; }
[[gnu::weak]] std::uint16_t ot_array_num_dimensions(COB_THIS*, const ob_array*) { return 0; }
[[gnu::weak]] std::uint32_t ot_array_num_items(COB_THIS*, const ob_array*) { return 0; }
[[gnu::weak]] ob_flag ot_is_array_unbounded(COB_THIS*, const ob_array*) { return 0; }
[[gnu::weak]] std::int16_t ot_array_free_data(COB_THIS*, const ob_array*) { return 0; }
[[gnu::weak]] void ot_array_set_free_data(COB_THIS*, ob_array*, std::uint16_t) {}
[[gnu::weak]] std::uint32_t ot_get_arraydef_no_dims(COB_THIS*, const ob_arraydef*) { return 0; }
[[gnu::weak]] std::uint32_t ot_get_arraydef_style(COB_THIS*, const ob_arraydef*) { return 0; }
[[gnu::weak]] std::uint16_t ot_get_arraydef_varinfo(COB_THIS*, const ob_arraydef*) { return 0; }
[[gnu::weak]] ob_array_bound* ot_get_arraydef_bounds(COB_THIS*, ob_arraydef*) { return nullptr; }
[[gnu::weak]] std::int32_t ot_get_arraydef_lower_bound(COB_THIS*, const ob_arraydef*, std::uint32_t) {
    return 0;
}
[[gnu::weak]] std::int32_t ot_get_arraydef_upper_bound(COB_THIS*, const ob_arraydef*, std::uint32_t) {
    return 0;
}
[[gnu::weak]] ob_array* ot_array_create_bounded(COB_THIS*, std::uint32_t, std::uint32_t, std::uint16_t,
                                                std::uint16_t, const ob_array_bound*) {
    return nullptr;
}
[[gnu::weak]] ob_array* ot_array_create_unbounded(COB_THIS*, std::uint32_t, std::uint16_t) { return nullptr; }
[[gnu::weak]] ob_array* ot_copy_array(COB_THIS*, ob_array*) { return nullptr; }
[[gnu::weak]] void ot_free_array(COB_THIS*, value_record*) {}
[[gnu::weak]] ob_array* ot_get_array_values(COB_THIS*, ob_array**, std::uint32_t*) { return nullptr; }
[[gnu::weak]] std::uint32_t ot_reset_array(COB_THIS*, value_record*, std::uint32_t) { return 0; }
[[gnu::weak]] ob_array* ot_convert_bounded_to_bounded(COB_THIS*, ob_array*, std::uint16_t, std::uint32_t,
                                                      std::uint32_t, const ob_array_bound*, std::uint32_t) {
    return nullptr;
}
[[gnu::weak]] ob_array* ot_convert_bounded_to_unbounded(COB_THIS*, ob_array*, std::uint16_t) {
    return nullptr;
}
[[gnu::weak]] ob_array* ot_convert_unbounded_to_bounded(COB_THIS*, ob_array*, std::uint16_t, std::uint32_t,
                                                        std::uint32_t, const ob_array_bound*) {
    return nullptr;
}
[[gnu::weak]] ob_array* ot_convert_unbounded_to_unbounded(COB_THIS*, ob_array*, std::uint16_t) {
    return nullptr;
}
[[gnu::weak]] ob_array* ot_convert_any_to_bounded(COB_THIS*, value_record*, std::uint16_t, std::uint32_t,
                                                  std::uint32_t, const ob_array_bound*) {
    return nullptr;
}
[[gnu::weak]] ob_array* ot_convert_any_to_unbounded(COB_THIS*, value_record*, std::uint16_t) {
    return nullptr;
}
[[gnu::weak]] OB_OBJECT* ot_convert_array_to_object(COB_THIS*, ob_array*, std::uint16_t) { return nullptr; }

// assign.h
[[gnu::weak]] ot_refpak* ot_build_simple_refpak(COB_THIS*, value_record*, std::uint16_t) { return nullptr; }
[[gnu::weak]] ot_refpak* ot_build_field_refpak(COB_THIS*, std::uint16_t, OB_OBJECT*, std::uint32_t,
                                               std::uint32_t, std::uint32_t) {
    return nullptr;
}
[[gnu::weak]] ot_refpak* ot_build_obinst_field_refpak(COB_THIS*, std::uint32_t, std::uint16_t, OB_OBJECT*,
                                                      std::uint32_t, std::uint32_t) {
    return nullptr;
}
[[gnu::weak]] std::uint32_t rtReferenceArgFree(COB_THIS*, value_record*) { return 0; }
[[gnu::weak]] void ot_assign_ref_int(COB_THIS*, ot_refpak*, std::int16_t, std::uint32_t) {}
[[gnu::weak]] void ot_assign_ref_uint(COB_THIS*, ot_refpak*, std::uint16_t, std::uint32_t) {}
[[gnu::weak]] void ot_assign_ref_byte(COB_THIS*, ot_refpak*, std::uint8_t, std::uint32_t) {}
[[gnu::weak]] void ot_assign_ref_bool(COB_THIS*, ot_refpak*, std::int16_t, std::uint32_t) {}
[[gnu::weak]] void ot_assign_ref_char(COB_THIS*, ot_refpak*, char16_t, std::uint32_t) {}
[[gnu::weak]] void ot_assign_ref_enum(COB_THIS*, ot_refpak*, std::int16_t, std::uint32_t, std::uint16_t) {}
[[gnu::weak]] void ot_assign_ref_long(COB_THIS*, ot_refpak*, std::int32_t, std::uint32_t) {}
[[gnu::weak]] void ot_assign_ref_ulong(COB_THIS*, ot_refpak*, std::uint32_t, std::uint32_t) {}
[[gnu::weak]] void ot_assign_ref_longptr(COB_THIS*, ot_refpak*, std::int64_t, std::uint32_t) {}
[[gnu::weak]] void ot_assign_ref_float(COB_THIS*, ot_refpak*, float, std::uint32_t) {}
[[gnu::weak]] void ot_assign_ref_double(COB_THIS*, ot_refpak*, double, std::uint32_t) {}
[[gnu::weak]] void ot_assign_ref_longlong(COB_THIS*, ot_refpak*, std::int64_t, std::uint32_t) {}
[[gnu::weak]] void ot_assign_ref_dec(COB_THIS*, ot_refpak*, const shr_dec*, std::uint32_t) {}
[[gnu::weak]] void ot_assign_ref_string(COB_THIS*, ot_refpak*, char16_t*, std::uint32_t) {}
[[gnu::weak]] void ot_assign_ref_blob(COB_THIS*, ot_refpak*, ob_blob*, std::uint32_t) {}
[[gnu::weak]] void ot_assign_ref_date(COB_THIS*, ot_refpak*, shr_datetime*, std::uint32_t) {}
[[gnu::weak]] void ot_assign_ref_time(COB_THIS*, ot_refpak*, shr_datetime*, std::uint32_t) {}
[[gnu::weak]] void ot_assign_ref_datetime(COB_THIS*, ot_refpak*, shr_datetime*, std::uint32_t) {}
[[gnu::weak]] std::uint32_t ot_assign_ref_obinst(COB_THIS*, ot_refpak*, OB_OBJECT*, std::uint32_t,
                                                 std::uint16_t) {
    return 0;
}
[[gnu::weak]] void ot_assign_ref_array(COB_THIS*, ot_refpak*, ob_array*, std::uint32_t, std::uint16_t) {}
[[gnu::weak]] void ot_assign_ref_any(COB_THIS*, ot_refpak*, value_record*, std::uint16_t) {}
[[gnu::weak]] std::uint32_t ot_set_lvalue(COB_THIS*, std::uint16_t, value_record*, value_record*,
                                          std::uint32_t) {
    return 0;
}
[[gnu::weak]] void ot_assign_lvalue_array(COB_THIS*, value_record*, ob_array*, std::uint32_t) {}
[[gnu::weak]] void ot_assign_lvalue_dec(COB_THIS*, value_record*, const shr_dec*, std::uint32_t) {}
[[gnu::weak]] void ot_assign_lvalue_double(COB_THIS*, value_record*, double, std::uint32_t) {}
[[gnu::weak]] void ot_assign_lvalue_longlong(COB_THIS*, value_record*, std::int64_t, std::uint32_t) {}
[[gnu::weak]] void ot_assign_lvalue_blob(COB_THIS*, value_record*, ob_blob*, std::uint32_t) {}
[[gnu::weak]] void ot_assign_lvalue_obinst(COB_THIS*, value_record*, OB_OBJECT*, std::uint32_t) {}
[[gnu::weak]] std::uint32_t ot_assign_lvalue_obinst_checked(COB_THIS*, value_record*, OB_OBJECT*,
                                                            std::uint32_t, std::uint16_t) {
    return 0;
}
[[gnu::weak]] void ot_assign_lvalue_any(COB_THIS*, value_record*, value_record*, std::uint16_t) {}
[[gnu::weak]] ob_flag ot_assign_global_var_obinst(COB_THIS*, const char16_t*, OB_OBJECT*) { return 0; }
[[gnu::weak]] OB_OBJECT* ot_create_obinst_at_lval(COB_THIS*, ot_refpak**, std::uint32_t, OB_OBJECT*) {
    return nullptr;
}
[[gnu::weak]] OB_OBJECT* ot_create_obinst_with_name(COB_THIS*, ot_refpak**, std::uint32_t, const char16_t*,
                                                    OB_OBJECT*) {
    return nullptr;
}
[[gnu::weak]] ob_blob* ot_string_to_binary(COB_THIS*, const char16_t*, std::uint32_t, std::uint32_t) {
    return nullptr;
}
[[gnu::weak]] ob_blob* ot_bytearray_to_binary(COB_THIS*, ob_array*) { return nullptr; }
[[gnu::weak]] ob_blob* ot_any_to_binary(COB_THIS*, value_record*) { return nullptr; }

// calls.h
[[gnu::weak]] expr_stack_slot* ob_set_curr_rtinst_and_return(COB_THIS*, OB_OBJECT*) { return nullptr; }
[[gnu::weak]] ob_instance_frame* ob_unset_curr_rtinst_and_return(COB_THIS*) { return nullptr; }
[[gnu::weak]] void ob_forget_instance_in_frames(COB_THIS*, OB_OBJECT*) {}
[[gnu::weak]] ob_flag ob_is_instance_in_frames(COB_THIS*, OB_OBJECT*) { return 0; }
[[gnu::weak]] ob_routine* ob_push_routine(COB_THIS*, ob_routine*, shr_subpool, std::uint16_t, std::uint16_t,
                                          std::uint16_t, std::uint32_t, std::uint32_t) {
    return nullptr;
}
[[gnu::weak]] ob_routine* ob_pop_routine(COB_THIS*) { return nullptr; }
[[gnu::weak]] std::uint32_t ob_open_routine_inst(COB_THIS*, ob_group*, ob_class_entry*, std::uint16_t,
                                                 value_record*, std::uint32_t, std::uint32_t) {
    return 0;
}
[[gnu::weak]] void ob_close_routine_inst(COB_THIS*) {}
[[gnu::weak]] void ob_push_event_nesting(COB_THIS*) {}
[[gnu::weak]] void ob_pop_event_nesting(COB_THIS*) {}
[[gnu::weak]] ob_flag ob_is_current_event_nesting(COB_THIS*) { return 0; }
[[gnu::weak]] ob_routine* ob_find_routine_locals(COB_THIS*, std::uint16_t, std::uint16_t, std::uint16_t) {
    return nullptr;
}
[[gnu::weak]] ob_status ob_resolve_call(COB_THIS*, ob_resolved_call*) { return status::fail; }
[[gnu::weak]] void ob_get_arg_lvalue_info(COB_THIS*, const value_record*, std::uint16_t, std::uint16_t*,
                                          std::uint16_t*, std::uint32_t*) {}
[[gnu::weak]] ob_status ob_invoke_native_method(OB_RUNTIME_CLASS*, COB_THIS*, OB_OBJECT*, std::uint16_t,
                                                std::uint32_t, value_record*, value_record*) {
    return status::fail;
}
[[gnu::weak]] ob_status ob_invoke_dynamic_native(OB_RUNTIME_CLASS*, COB_THIS*, OB_OBJECT*, std::uint32_t,
                                                 const char16_t*, std::uint32_t, value_record*,
                                                 value_record*) {
    return status::fail;
}
[[gnu::weak]] ob_status ob_post_method_call(OB_RUNTIME_CLASS*, COB_THIS*, OB_OBJECT*, std::uint16_t,
                                            std::uint32_t, value_record*) {
    return status::fail;
}
[[gnu::weak]] ob_status ob_post_dynamic_call(OB_RUNTIME_CLASS*, COB_THIS*, OB_OBJECT*, std::uint32_t,
                                             const char16_t*, std::uint32_t, value_record*) {
    return status::fail;
}
[[gnu::weak]] void ot_set_arglist(COB_THIS*, value_record*, std::uint16_t*) {}
[[gnu::weak]] std::uint32_t ot_init_arglist(COB_THIS*, std::uint32_t) { return 0; }
[[gnu::weak]] OB_OBJECT** ot_get_curr_obinst_expr(COB_THIS*, OB_OBJECT**, std::uint32_t*) { return nullptr; }
[[gnu::weak]] value_record* ot_get_next_evaled_arg(COB_THIS*) { return nullptr; }
[[gnu::weak]] value_record* ot_get_next_evaled_arg_no_convert(COB_THIS*) { return nullptr; }
[[gnu::weak]] value_record* ot_get_next_lvalue_arg(COB_THIS*, std::uint16_t**) { return nullptr; }
[[gnu::weak]] std::int32_t ot_get_simple_intarg(COB_THIS*, std::uint32_t*) { return 0; }
[[gnu::weak]] std::uint32_t ot_get_simple_longarg(COB_THIS*, std::uint32_t*) { return 0; }
[[gnu::weak]] std::int16_t ot_get_intarg(COB_THIS*, std::uint32_t*) { return 0; }
[[gnu::weak]] std::uint16_t ot_get_uintarg(COB_THIS*, std::uint32_t*) { return 0; }
[[gnu::weak]] std::int32_t ot_get_longarg(COB_THIS*, std::uint32_t*) { return 0; }
[[gnu::weak]] std::int64_t ot_get_longptrarg(COB_THIS*, std::uint32_t*) { return 0; }
[[gnu::weak]] std::uint32_t ot_get_ulongarg(COB_THIS*, std::uint32_t*) { return 0; }
[[gnu::weak]] struct shr_dec* ot_get_decarg(COB_THIS*, std::uint32_t*) { return nullptr; }
[[gnu::weak]] float* ot_get_floatarg(COB_THIS*, float*, std::uint32_t*) { return nullptr; }
[[gnu::weak]] double* ot_get_doublearg(COB_THIS*, double*, std::uint32_t*) { return nullptr; }
[[gnu::weak]] std::int64_t* ot_get_longlongarg(COB_THIS*, std::int64_t*, std::uint32_t*) { return nullptr; }
[[gnu::weak]] OB_OBJECT** ot_get_obinstarg(COB_THIS*, OB_OBJECT**, std::uint32_t*) { return nullptr; }
[[gnu::weak]] void* ot_get_valptr_arg(COB_THIS*, std::uint32_t*) { return nullptr; }
[[gnu::weak]] void ot_set_return_val(COB_THIS*, value_record*) {}
[[gnu::weak]] void ot_set_return_double(COB_THIS*, const double*, std::uint32_t) {}
[[gnu::weak]] void ot_set_return_longlong(COB_THIS*, const std::int64_t*, std::uint32_t) {}
[[gnu::weak]] void ot_set_return_dec(COB_THIS*, struct shr_dec*, std::uint32_t) {}
[[gnu::weak]] void ot_no_return_val(COB_THIS*) {}
[[gnu::weak]] void ot_set_null_return_val(COB_THIS*, std::uint16_t) {}
[[gnu::weak]] void ot_store_return_val(COB_THIS*, const value_record*, std::uint16_t) {}
[[gnu::weak]] std::uint16_t ot_get_call_return_type(COB_THIS*) { return 0; }
[[gnu::weak]] expr_stack_slot* ot_get_call_return_val(COB_THIS*, std::uint16_t*) { return nullptr; }
[[gnu::weak]] expr_stack_slot* ot_get_call_return_double(COB_THIS*, double*, std::uint16_t*) {
    return nullptr;
}
[[gnu::weak]] expr_stack_slot* ot_get_call_return_longlong(COB_THIS*, std::int64_t*, std::uint16_t*) {
    return nullptr;
}
[[gnu::weak]] expr_stack_slot* ot_get_call_return_dec(COB_THIS*, struct shr_dec*, std::uint16_t*) {
    return nullptr;
}
[[gnu::weak]] std::uint32_t ot_process_dotfunccall(COB_THIS*, std::uint32_t, std::uint32_t, std::uint16_t) {
    return 0;
}
[[gnu::weak]] std::uint32_t ot_process_classcall(COB_THIS*, std::uint16_t, ob_class_entry*, std::uint16_t,
                                                 std::uint16_t, std::uint16_t, std::uint8_t) {
    return 0;
}
[[gnu::weak]] std::uint32_t ot_process_eventcall(COB_THIS*, std::uint16_t, std::uint16_t, std::uint16_t) {
    return 0;
}
[[gnu::weak]] std::uint32_t ot_post_call(COB_THIS*, OB_RUNTIME_CLASS*, std::uint16_t, std::uint16_t,
                                         std::uint64_t) {
    return 0;
}
[[gnu::weak]] expr_stack_slot* ot_eval_expr(COB_THIS*, ob_group*, const std::uint16_t*, void*,
                                            value_record*) {
    return nullptr;
}
[[gnu::weak]] void ot_dbg_funccall(COB_THIS*, const char16_t*, ob_group*, std::uint16_t, const char16_t*) {}
[[gnu::weak]] std::uint32_t ot_find_new_class(COB_THIS*, ob_group*, std::uint16_t, const char16_t*,
                                              ob_group**, std::uint16_t*) {
    return 0;
}
[[gnu::weak]] value_record* ot_get_local_var(COB_THIS*, std::uint16_t, std::uint16_t) { return nullptr; }
[[gnu::weak]] value_record* ot_get_shared_var(COB_THIS*, std::uint16_t, std::uint16_t) { return nullptr; }
[[gnu::weak]] ob_flag ot_set_local_var(COB_THIS*, std::uint16_t, value_record*) { return 0; }
[[gnu::weak]] ob_flag ot_set_shared_var(COB_THIS*, std::uint16_t, std::uint16_t, value_record*) { return 0; }
[[gnu::weak]] ob_flag ot_set_obinst_var(COB_THIS*, OB_OBJECT*, std::uint32_t, value_record*) { return 0; }
[[gnu::weak]] ob_flag ot_set_local_array_item(COB_THIS*, std::uint16_t, std::uint32_t, value_record*) {
    return 0;
}
[[gnu::weak]] ob_flag ot_set_shared_array_item(COB_THIS*, std::uint16_t, std::uint16_t, std::uint32_t,
                                               value_record*) {
    return 0;
}
[[gnu::weak]] ob_flag ot_set_obinst_array_item(COB_THIS*, OB_OBJECT*, std::uint32_t, std::uint32_t,
                                               value_record*) {
    return 0;
}

// classes.h
[[gnu::weak]] ob_class_hndl ob_classhndl_indirect(COB_THIS*, ob_class_hndl) { return no_class_handle; }
[[gnu::weak]] ob_class_hndl ob_class_declare(COB_THIS*, std::uint16_t, const char16_t*, ob_class_id,
                                             ob_class_id) {
    return no_class_handle;
}
[[gnu::weak]] ob_class_hndl ob_class_declare_inh(COB_THIS*, std::uint16_t, const char16_t*, ob_class_hndl,
                                                 ob_class_id) {
    return no_class_handle;
}
[[gnu::weak]] ob_class_hndl ob_class_reference(COB_THIS*, std::uint16_t, const char16_t*) {
    return no_class_handle;
}
[[gnu::weak]] ob_flag ob_class_rename(COB_THIS*, ob_class_hndl, const char16_t*) { return 0; }
[[gnu::weak]] void ob_class_delete(COB_THIS*, ob_class_hndl) {}
[[gnu::weak]] void ob_class_delete_and_withinclass(COB_THIS*, ob_class_hndl, std::uint16_t) {}
[[gnu::weak]] ob_class_hndl ob_get_parent_class(COB_THIS*, ob_class_hndl) { return no_class_handle; }
[[gnu::weak]] ob_class_hndl ob_get_within_class(COB_THIS*, ob_class_hndl) { return no_class_handle; }
[[gnu::weak]] ob_class_id ob_get_primary_class(COB_THIS*, ob_group**, ob_class_id) { return no_class; }
[[gnu::weak]] ob_class_hndl ob_get_sec_class_ancestor(COB_THIS*, ob_class_hndl) { return no_class_handle; }
[[gnu::weak]] ob_flag ob_is_inh_from_user_class(COB_THIS*, ob_class_hndl) { return 0; }
[[gnu::weak]] ob_flag ob_is_class_inherited(COB_THIS*, ob_class_hndl) { return 0; }
[[gnu::weak]] const char16_t* ob_class_name(COB_THIS*, ob_class_hndl) { return nullptr; }
[[gnu::weak]] const char16_t* ob_class_name_not_indirect(COB_THIS*, ob_class_hndl) { return nullptr; }
[[gnu::weak]] const char16_t* ob_get_type_name(COB_THIS*, const value_record*) { return nullptr; }
[[gnu::weak]] const char16_t* ob_get_full_qualified_typename(COB_THIS*, std::uint16_t, ob_class_id) {
    return nullptr;
}
[[gnu::weak]] OB_RUNTIME_CLASS* ob_get_system_func_class(COB_THIS*) { return nullptr; }
[[gnu::weak]] OB_RUNTIME_CLASS* ob_get_global_func_class(COB_THIS*, ob_group*, ob_class_id, std::uint16_t) {
    return nullptr;
}
[[gnu::weak]] std::uint16_t ob_update_glob_class_instflag(COB_THIS*, ob_group*, ob_class_id, std::uint32_t) {
    return 0;
}
[[gnu::weak]] void ob_update_class_ref(COB_THIS*, ob_group*, ob_class_id, std::uint16_t, std::uint16_t) {}
[[gnu::weak]] ob_flag ob_type_matches_filter(COB_THIS*, ob_group*, std::uint16_t, ob_group*, std::uint16_t) {
    return 0;
}
[[gnu::weak]] ob_class_id ob_get_local_class(COB_THIS*, ob_group*, const char16_t*, std::uint16_t,
                                             std::uint32_t*) {
    return no_class;
}
[[gnu::weak]] ob_class_id ob_add_external_class_ref(COB_THIS*, const char16_t*, ob_group*, std::uint16_t,
                                                    ob_class_id, std::uint16_t, std::uint32_t*) {
    return no_class;
}
[[gnu::weak]] ob_class_hndl ob_get_class_from_name(COB_THIS*, const char16_t*, std::uint32_t*) {
    return no_class_handle;
}
[[gnu::weak]] ob_class_id ob_find_type_by_name(COB_THIS*, ob_group*, const char16_t*) { return no_class; }
[[gnu::weak]] char16_t* ob_build_qual_sec_class_name(COB_THIS*, const char16_t*, const char16_t*) {
    return nullptr;
}
[[gnu::weak]] ob_class_id ob_decl_indirect_sec_class(COB_THIS*, ob_group*, const char16_t*, const char16_t*,
                                                     std::uint32_t*) {
    return no_class;
}
[[gnu::weak]] ob_class_id ob_promote_class(COB_THIS*, ob_group*, ob_class_id, ob_group*, shr_list*,
                                           std::uint32_t*) {
    return no_class;
}
[[gnu::weak]] ob_flag ob_is_an_ancestor(COB_THIS*, ob_group*, ob_class_id, ob_group*, ob_class_id,
                                        std::uint32_t*) {
    return 0;
}
[[gnu::weak]] ob_flag ob_is_an_ancestor_excl(COB_THIS*, ob_group*, ob_class_id, ob_group*, ob_class_id,
                                             std::uint32_t*) {
    return 0;
}
[[gnu::weak]] ob_class_id ob_find_ancestor_in_chain(COB_THIS*, ob_group**, const ob_class_entry*, ob_group*,
                                                    ob_class_id) {
    return no_class;
}
[[gnu::weak]] ob_flag ob_is_class_descendant(COB_THIS*, ob_class_hndl, ob_class_hndl) { return 0; }
[[gnu::weak]] std::int32_t ob_find_type_ancestor(COB_THIS*, ob_group*, ob_class_id, ob_group*, ob_class_id) {
    return 0;
}
[[gnu::weak]] std::int32_t ob_compare_class_relation(COB_THIS*, ob_group*, ob_class_id, ob_group*,
                                                     ob_class_id) {
    return 0;
}
[[gnu::weak]] ob_class_id ob_find_common_ancestor(COB_THIS*, ob_group*, ob_class_id, ob_group**,
                                                  ob_class_id) {
    return no_class;
}
[[gnu::weak]] ob_class_id ob_find_sec_class_in_ancestors(COB_THIS*, ob_group**, ob_class_id, ob_group*,
                                                         ob_class_id) {
    return no_class;
}
[[gnu::weak]] ob_class_id ob_get_ancestor_system_class(COB_THIS*, ob_group**, ob_class_id) {
    return no_class;
}
[[gnu::weak]] ob_flag ob_is_ancestor_newer(COB_THIS*, ob_group*, ob_class_id) { return 0; }
[[gnu::weak]] std::uint32_t ob_type_declare_vtab(COB_THIS*, ob_group*, ob_class_id, ob_class_id,
                                                 std::uint32_t*) {
    return 0;
}
[[gnu::weak]] std::uint32_t ob_set_inherited_field_types(COB_THIS*, ob_group*, ob_class_id, ob_class_id) {
    return 0;
}
[[gnu::weak]] std::uint32_t ob_set_inherited_struct_types(COB_THIS*, ob_group*, ob_class_id, ob_class_id) {
    return 0;
}
[[gnu::weak]] std::uint32_t ob_set_inherited_type_by_name(COB_THIS*, const char16_t*, ob_group*,
                                                          ob_class_id) {
    return 0;
}
[[gnu::weak]] ob_class_id ob_declare_actual_inherited_class(COB_THIS*, ob_group*, const char16_t*,
                                                            const char16_t*, ob_class_id, std::uint32_t*) {
    return no_class;
}
[[gnu::weak]] std::uint32_t ob_validate_class_reference(COB_THIS*, ob_group*, ob_class_id) { return 0; }
[[gnu::weak]] ob_flag ob_is_type_enum(COB_THIS*, ob_group*, std::uint16_t) { return 0; }

// context.h
[[gnu::weak]] OB_CONTEXT* ob_create_context() { return nullptr; }

// convert.h
[[gnu::weak]] std::int16_t ot_get_int_value(COB_THIS*, const value_record*) { return 0; }
[[gnu::weak]] std::uint16_t ot_get_uint_value(COB_THIS*, const value_record*) { return 0; }
[[gnu::weak]] std::uint8_t ot_get_byte_value(COB_THIS*, const value_record*) { return 0; }
[[gnu::weak]] std::int32_t ot_get_long_value(COB_THIS*, const value_record*) { return 0; }
[[gnu::weak]] std::uint32_t ot_get_ulong_value(COB_THIS*, const value_record*) { return 0; }
[[gnu::weak]] std::int64_t ot_get_longptr_value(COB_THIS*, const value_record*) { return 0; }
[[gnu::weak]] std::int64_t ot_get_longlong_value(COB_THIS*, const value_record*) { return 0; }
[[gnu::weak]] float ot_get_float_value(COB_THIS*, const value_record*) { return 0; }
[[gnu::weak]] double ot_get_double_value(COB_THIS*, const value_record*) { return 0; }
[[gnu::weak]] shr_dec* ot_get_dec_value(COB_THIS*, const value_record*) { return nullptr; }
[[gnu::weak]] std::int16_t ot_convert_to_int(COB_THIS*, value_record*) { return 0; }
[[gnu::weak]] std::uint16_t ot_convert_to_uint(COB_THIS*, value_record*) { return 0; }
[[gnu::weak]] std::uint8_t ot_convert_to_byte(COB_THIS*, value_record*) { return 0; }
[[gnu::weak]] std::int32_t ot_convert_to_long(COB_THIS*, value_record*) { return 0; }
[[gnu::weak]] std::uint32_t ot_convert_to_ulong(COB_THIS*, value_record*) { return 0; }
[[gnu::weak]] std::int64_t ot_convert_to_longptr(COB_THIS*, value_record*) { return 0; }
[[gnu::weak]] std::int64_t ot_convert_to_longlong(COB_THIS*, value_record*) { return 0; }
[[gnu::weak]] float ot_convert_to_float(COB_THIS*, value_record*) { return 0; }
[[gnu::weak]] double ot_convert_to_double(COB_THIS*, value_record*) { return 0; }
[[gnu::weak]] shr_dec* ot_convert_to_dec(COB_THIS*, value_record*) { return nullptr; }
[[gnu::weak]] ot_conversion ot_find_conversion(std::uint16_t, std::uint16_t) { return 0; }
[[gnu::weak]] std::uint32_t ot_cnv_string_to_chararray(COB_THIS*, value_record*) { return 0; }
[[gnu::weak]] std::uint32_t ot_cnv_chararray_to_string(COB_THIS*, value_record*) { return 0; }
[[gnu::weak]] char16_t* ot_get_string_value(COB_THIS*, const value_record*) { return nullptr; }
[[gnu::weak]] char16_t ot_get_char_value(COB_THIS*, const value_record*) { return 0; }
[[gnu::weak]] char16_t* ot_get_string_from_char(COB_THIS*, char16_t) { return nullptr; }
[[gnu::weak]] char16_t* ot_get_string_from_chararray(COB_THIS*, ob_array*) { return nullptr; }
[[gnu::weak]] value_record* ot_create_chararray_from_string(COB_THIS*, const char16_t*, value_record*) {
    return nullptr;
}
[[gnu::weak]] value_record* ot_create_bounded_chararray_from_string(COB_THIS*, const char16_t*,
                                                                    const ob_array_bound*, value_record*) {
    return nullptr;
}
[[gnu::weak]] char16_t* ot_string_cat(COB_THIS*, const char16_t*, const char16_t*) { return nullptr; }
[[gnu::weak]] ob_blob* ot_binary_cat(COB_THIS*, const ob_blob*, const ob_blob*) { return nullptr; }
[[gnu::weak]] char16_t* ot_ansi_upper(COB_THIS*, char16_t*) { return nullptr; }
[[gnu::weak]] char16_t* ot_ansi_lower(COB_THIS*, char16_t*) { return nullptr; }
[[gnu::weak]] std::int32_t ot_ansi_strcmp(COB_THIS*, const char16_t*, const char16_t*) { return 0; }
[[gnu::weak]] std::int32_t ot_swap_utf16_bytes(char16_t*) { return 0; }
[[gnu::weak]] void* ot_copy_const_to_heap(COB_THIS*, ob_group*, value_record*) { return nullptr; }
[[gnu::weak]] void* ot_resolve_const_ptr(COB_THIS*, ob_group*, value_record*) { return nullptr; }
[[gnu::weak]] std::uint32_t ot_move_value_to_const(COB_THIS*, value_record*, std::uint32_t*) { return 0; }
[[gnu::weak]] std::uint32_t ot_set_value_const_ref(COB_THIS*, value_record*, std::uint32_t*) { return 0; }
[[gnu::weak]] void ot_store_class_ref_as_const(COB_THIS*, value_record*, std::uint16_t, std::uint32_t*) {}
[[gnu::weak]] void* ot_copy_group_const_to_heap(COB_THIS*, value_record*, std::uint16_t) { return nullptr; }
[[gnu::weak]] void ot_dup_heap_cell(COB_THIS*, value_record*) {}
[[gnu::weak]] void ot_dup_value_data(COB_THIS*, std::uint16_t, value_record*, std::uint32_t, std::uint32_t,
                                     std::uint32_t) {}
[[gnu::weak]] std::uint32_t ot_duplicate_any(COB_THIS*, value_record*) { return 0; }
[[gnu::weak]] void ot_init_field_value(COB_THIS*, value_record*, ob_group*, shr_subpool) {}
[[gnu::weak]] void ot_init_value_storage(COB_THIS*, ob_group*, value_record*) {}
[[gnu::weak]] void ot_reset_array_elements(COB_THIS*, ob_array*, std::uint32_t) {}
[[gnu::weak]] std::uint32_t ot_is_value_eq(COB_THIS*, const value_record*, const value_record*) { return 0; }
[[gnu::weak]] std::uint32_t ot_is_typed_value_eq(COB_THIS*, const value_record*, const value_record*,
                                                 std::uint32_t*) {
    return 0;
}
[[gnu::weak]] std::uint32_t ot_is_array_eq(COB_THIS*, ob_array*, ob_array*, std::uint32_t*) { return 0; }
[[gnu::weak]] std::uint32_t ot_is_typed_array_eq(COB_THIS*, ob_array*, ob_array*, std::uint32_t*) {
    return 0;
}
[[gnu::weak]] std::uint32_t ot_is_any_array_eq(COB_THIS*, ob_array*, ob_array*, std::uint32_t*) { return 0; }
[[gnu::weak]] std::uint32_t ot_is_struct_eq(COB_THIS*, OB_OBJECT*, OB_OBJECT*, std::uint32_t*) { return 0; }
[[gnu::weak]] ob_flag ot_types_match(COB_THIS*, ob_group*, std::uint16_t, ob_group*, std::uint16_t) {
    return 0;
}
[[gnu::weak]] ob_flag ot_class_compare(COB_THIS*, ob_class_hndl, ob_class_hndl) { return 0; }
[[gnu::weak]] ob_flag ot_is_type_assignable(COB_THIS*, ob_group*, std::uint16_t, ob_group*, std::uint16_t,
                                            std::int32_t*) {
    return 0;
}
[[gnu::weak]] std::uint32_t ot_check_types(COB_THIS*, ob_group*, std::uint16_t, std::uint32_t, ob_group*,
                                           std::uint16_t, std::uint32_t, std::int32_t*) {
    return 0;
}

// engine.h
[[gnu::weak]] void rt_hit_level_0(COB_THIS*) {}
[[gnu::weak]] COB_THIS* rt_init(COB_THIS*, shr_heap*) { return nullptr; }
[[gnu::weak]] std::uint32_t rt_start_run(COB_THIS*) { return 0; }
[[gnu::weak]] std::uint32_t rt_stop_run(COB_THIS*) { return 0; }
[[gnu::weak]] void ot_free_loaded_dlls(COB_THIS*) {}
[[gnu::weak]] HMODULE ot_get_dll_handle(COB_THIS*, const char16_t*, std::uint32_t*) { return 0; }
[[gnu::weak]] std::uint32_t rt_create_obinst(COB_THIS*, const char16_t*, OB_OBJECT**) { return 0; }

// fields.h
[[gnu::weak]] ob_index ob_type_field_decl(COB_THIS*, ob_group*, ob_class_id, const char16_t*, std::uint16_t,
                                          std::uint16_t, std::uint16_t, const ob_arraydef*, std::uint32_t*,
                                          std::uint32_t*) {
    return no_index;
}
[[gnu::weak]] std::uint32_t ob_type_field_add(COB_THIS*, ob_group*, ob_class_id, const char16_t*,
                                              std::uint16_t) {
    return 0;
}
[[gnu::weak]] ob_index ob_type_field_search(COB_THIS*, ob_group*, ob_class_id, const char16_t*,
                                            std::uint16_t*, std::uint16_t*) {
    return no_index;
}
[[gnu::weak]] ob_index ob_type_field_ref(COB_THIS*, ob_group**, ob_class_id*, const char16_t*, ob_group*,
                                         ob_class_id, ob_field_reference*) {
    return no_index;
}
[[gnu::weak]] void ob_type_field_delete(COB_THIS*, ob_group*, ob_class_id, const char16_t*) {}
[[gnu::weak]] ob_flag ob_type_field_rename(COB_THIS*, ob_group*, ob_class_id, const char16_t*,
                                           const char16_t*) {
    return 0;
}
[[gnu::weak]] ob_flag ob_is_class_member_accessable(COB_THIS*, std::uint32_t, std::uint32_t, std::uint32_t,
                                                    std::uint32_t) {
    return 0;
}
[[gnu::weak]] ob_field_info* ob_get_type_field_info(COB_THIS*, ob_group*, ob_class_id, std::uint32_t*,
                                                    std::uint32_t*, std::uint32_t) {
    return nullptr;
}
[[gnu::weak]] ob_field_info* ob_type_field_info(COB_THIS*, ob_group*, ob_class_id, shr_list*, std::uint32_t*,
                                                std::uint32_t*, std::uint32_t) {
    return nullptr;
}
[[gnu::weak]] void ob_set_field_init_value(COB_THIS*, ob_group*, ob_class_id, std::uint16_t, std::uint32_t) {}
[[gnu::weak]] value_record* ob_get_field_init_value(COB_THIS*, ob_group*, ob_class_id, std::uint16_t) {
    return nullptr;
}
[[gnu::weak]] void ob_type_field_clear_instvars(COB_THIS*, ob_group*, ob_class_id) {}
[[gnu::weak]] ob_flag ob_convert_fields_to_const(COB_THIS*, ob_group*, ob_class_id) { return 0; }
[[gnu::weak]] std::uint32_t ob_field_decl_indattr_funcs(COB_THIS*, ob_group*, ob_class_id, std::uint16_t,
                                                        const void*, std::uint32_t) {
    return 0;
}
[[gnu::weak]] void* ob_field_get_indattr_funcs(COB_THIS*, ob_group*, ob_class_id, std::uint16_t,
                                               std::uint32_t*) {
    return nullptr;
}
[[gnu::weak]] ob_flag ob_field_requires_update_notification(COB_THIS*, ob_group*, ob_class_id,
                                                            std::uint32_t) {
    return 0;
}
[[gnu::weak]] ob_looksym* ob_get_field_symtab(COB_THIS*, ob_group*, ob_class_id) { return nullptr; }
[[gnu::weak]] void ob_type_fields_rebuild(COB_THIS*, ob_group*, ob_class_id) {}
[[gnu::weak]] std::uint32_t ob_build_instance_image(COB_THIS*, ob_group*, ob_class_id) { return 0; }

// group.h
[[gnu::weak]] ob_group* ob_group_read(COB_THIS*, std::uint32_t*, const char16_t*, const char16_t*,
                                      std::uint16_t) {
    return nullptr;
}
[[gnu::weak]] ob_group* ob_group_glbsym_read(COB_THIS*, std::uint32_t*) { return nullptr; }
[[gnu::weak]] std::uint32_t ob_group_write(COB_THIS*, ob_group*) { return 0; }
[[gnu::weak]] ob_group* ob_read_group_from_lib(COB_THIS*, const char16_t*, const char16_t*, std::uint16_t,
                                               std::uint32_t*) {
    return nullptr;
}
[[gnu::weak]] ob_group* ob_read_group_glbsym_from_lib(COB_THIS*, const char16_t*, const char16_t*,
                                                      std::uint32_t*) {
    return nullptr;
}
[[gnu::weak]] ob_group* ob_read_group_header(COB_THIS*, const char16_t*, const char16_t*, std::uint32_t*) {
    return nullptr;
}
[[gnu::weak]] void ob_free_group_property_list(OB_PROPERTY_LIST*) {}

// linker.h
[[gnu::weak]] ob_class_hndl ob_global_reference(COB_THIS*, const char16_t*, std::uint16_t*) {
    return no_class_handle;
}
[[gnu::weak]] ob_class_hndl ob_global_reference_of_class(COB_THIS*, const char16_t*, std::uint16_t*,
                                                         ob_class_hndl) {
    return no_class_handle;
}
[[gnu::weak]] const char16_t* ob_get_enum_item_name(COB_THIS*, ob_group*, std::uint16_t, std::int16_t) {
    return nullptr;
}
[[gnu::weak]] ob_class_id ob_get_system_class(COB_THIS*, ob_class_hndl) { return no_class; }
[[gnu::weak]] ob_class_id ob_get_obinst_system_class(COB_THIS*, OB_OBJECT*) { return no_class; }
[[gnu::weak]] ob_group_type* ob_get_classes_within_group(COB_THIS*, std::uint16_t, std::uint16_t,
                                                         std::uint32_t*) {
    return nullptr;
}
[[gnu::weak]] ob_index ob_get_vtable_id_from_proto_id(COB_THIS*, ob_class_hndl, std::uint16_t) {
    return no_index;
}
[[gnu::weak]] std::uint32_t ob_resolve_indirect_reference(COB_THIS*, ob_group*, ob_glbsym_entry*) {
    return 0;
}
[[gnu::weak]] std::uint32_t ob_report_link_error(COB_THIS*, std::uint32_t, ob_group*, ...) { return 0; }
[[gnu::weak]] ob_flag ob_search_shared_or_global_var(COB_THIS*, std::uint32_t, ob_group*, const char16_t*,
                                                     ob_index*, std::uint32_t*, char16_t**) {
    return 0;
}
[[gnu::weak]] void ob_delete_routine(COB_THIS*, ob_class_hndl, std::uint16_t) {}
[[gnu::weak]] std::uint32_t ob_write_group_entries(COB_THIS*, const char16_t*, std::uint16_t, std::uint32_t,
                                                   const char16_t*) {
    return 0;
}
[[gnu::weak]] void ob_dump_group(COB_THIS*, ob_group*) {}
[[gnu::weak]] void ob_sanitize_ov_name(COB_THIS*, char16_t*, std::uint32_t, const char16_t*) {}
[[gnu::weak]] void ob_free_class_variable_defs(COB_THIS*, void*, std::uint32_t) {}
[[gnu::weak]] void ob_free_class_script_defs(COB_THIS*, void*, std::uint32_t) {}

// loader.h
[[gnu::weak]] ObHvppMgr* ob_create_extension_manager(shr_heap*) { return nullptr; }
[[gnu::weak]] void ob_free_extension_manager(ObHvppMgr*) {}
[[gnu::weak]] void ob_release_extension_group(ObHvppDll*, ob_group*) {}

// localsession.h
[[gnu::weak]] OB_ILOCAL_SESSION* ob_get_local_session(COB_THIS*) { return nullptr; }

// objects.h
[[gnu::weak]] OB_OBJECT* ob_create_obinst(COB_THIS*, ob_class_hndl) { return nullptr; }
[[gnu::weak]] std::uint32_t ob_create_object(COB_THIS*, value_record*, ob_group*, ob_class_id) { return 0; }
[[gnu::weak]] ob_status ob_create_object_using(COB_THIS*, value_record*, OB_OBJECT*, const char16_t*) {
    return status::fail;
}
[[gnu::weak]] ob_flag ob_instantiate_child_object(COB_THIS*, OB_OBJECT*, ob_class_id, std::uint32_t,
                                                  OB_OBJECT**) {
    return 0;
}
[[gnu::weak]] ob_flag ob_instantiate_system_object(COB_THIS*, ob_class_id, OB_OBJECT**) { return 0; }
[[gnu::weak]] ob_status ob_runtime_class_create_instance(OB_RUNTIME_CLASS*, OB_ILOCAL_SESSION*, OB_OBJECT**) {
    return status::fail;
}
[[gnu::weak]] OB_OBJECT* ob_copy_rtinst(COB_THIS*, OB_OBJECT*) { return nullptr; }
[[gnu::weak]] void ob_init_group_objects(COB_THIS*, ob_group*) {}
[[gnu::weak]] ob_flag ob_clear_group_objects(COB_THIS*, ob_group*) { return 0; }
[[gnu::weak]] ob_flag ob_destroy_obinst(COB_THIS*, OB_OBJECT*) { return 0; }
[[gnu::weak]] ob_flag ob_destroy_rtinst(COB_THIS*, OB_OBJECT*) { return 0; }
[[gnu::weak]] std::uint32_t ob_object_reference_count(COB_THIS*, OB_OBJECT*) { return 0; }
[[gnu::weak]] OB_OBJECT* ob_get_primary_rtinst(COB_THIS*, OB_OBJECT*) { return nullptr; }
[[gnu::weak]] OB_RUNTIME_CLASS* ob_get_obinst_record(OB_OBJECT*) { return nullptr; }
[[gnu::weak]] std::uint32_t ob_get_obinst_class_id(COB_THIS*, OB_OBJECT*, ob_group**) { return 0; }
[[gnu::weak]] ob_flag ob_is_rtinst_autoinstantiate(COB_THIS*, OB_OBJECT*) { return 0; }
[[gnu::weak]] ob_flag ob_object_compare(COB_THIS*, OB_OBJECT*, OB_OBJECT*) { return 0; }
[[gnu::weak]] ob_flag obIsClassAutoinstantiate(COB_THIS*, ob_class_hndl) { return 0; }
[[gnu::weak]] ob_flag ob_is_class_enum(COB_THIS*, ob_class_hndl) { return 0; }
[[gnu::weak]] ob_flag ob_validate_type_name(COB_THIS*, std::uint16_t, const char16_t*) { return 0; }
[[gnu::weak]] void ob_insert_instance_ref(COB_THIS*, OB_OBJECT*, void*) {}
[[gnu::weak]] void ob_insert_inst_ref_dbg(COB_THIS*, OB_OBJECT*, void*, const char*, std::uint32_t) {}
[[gnu::weak]] void ob_insert_local_inst_ref_dbg(COB_THIS*, OB_OBJECT*, void*, const char*, std::uint32_t) {}
[[gnu::weak]] void ob_update_back_reference(COB_THIS*, OB_OBJECT*, void*, void*) {}
[[gnu::weak]] void ob_clear_instance_ref(COB_THIS*, void*) {}
[[gnu::weak]] void ob_clear_instance_ref_no_del(COB_THIS*, void*) {}
[[gnu::weak]] std::uint32_t ob_collect_released_instance(COB_THIS*) { return 0; }
[[gnu::weak]] ob_flag ob_is_instance_held(COB_THIS*, OB_OBJECT*) { return 0; }
[[gnu::weak]] ob_status ob_add_reference_entry(OB_OBJECT*, void*, std::uint32_t, const char*, std::uint32_t) {
    return status::fail;
}
[[gnu::weak]] ob_status ob_remove_reference_entry(OB_OBJECT*, void*) { return status::fail; }
[[gnu::weak]] value_record* ob_get_field(COB_THIS*, OB_OBJECT*, std::uint32_t, value_record*) {
    return nullptr;
}
[[gnu::weak]] ob_status ob_set_field(COB_THIS*, OB_OBJECT*, std::uint32_t, value_record*) {
    return status::fail;
}
[[gnu::weak]] value_record* ob_get_field_data(COB_THIS*, OB_OBJECT*, std::uint32_t) { return nullptr; }
[[gnu::weak]] std::uint32_t ob_get_no_fields(COB_THIS*, OB_OBJECT*) { return 0; }
[[gnu::weak]] OB_OBJECT* ob_get_parent_obinst(COB_THIS*, OB_OBJECT*) { return nullptr; }
[[gnu::weak]] std::uint32_t ob_get_first_user_field(COB_THIS*, OB_OBJECT*) { return 0; }
[[gnu::weak]] std::uint16_t ob_get_field_type(COB_THIS*, OB_OBJECT*, std::uint32_t) { return 0; }
[[gnu::weak]] std::int16_t ob_get_int_field(COB_THIS*, OB_OBJECT*, std::uint32_t) { return 0; }
[[gnu::weak]] std::uint16_t ob_get_uint_field(COB_THIS*, OB_OBJECT*, std::uint32_t) { return 0; }
[[gnu::weak]] std::uint8_t ob_get_byte_field(COB_THIS*, OB_OBJECT*, std::uint32_t) { return 0; }
[[gnu::weak]] std::int32_t ob_get_long_field(COB_THIS*, OB_OBJECT*, std::uint32_t) { return 0; }
[[gnu::weak]] std::uint32_t ob_get_ulong_field(COB_THIS*, OB_OBJECT*, std::uint32_t) { return 0; }
[[gnu::weak]] std::int64_t ob_get_longptr_field(COB_THIS*, OB_OBJECT*, std::uint32_t) { return 0; }
[[gnu::weak]] void* ob_get_ptr_field(COB_THIS*, OB_OBJECT*, std::uint32_t) { return nullptr; }
[[gnu::weak]] OB_OBJECT* ob_get_inst_field(COB_THIS*, OB_OBJECT*, std::uint32_t) { return nullptr; }
[[gnu::weak]] float* ob_get_float_field(COB_THIS*, OB_OBJECT*, std::uint32_t, float*) { return nullptr; }
[[gnu::weak]] ob_status ob_set_int_field(COB_THIS*, OB_OBJECT*, std::uint32_t, std::int16_t) {
    return status::fail;
}
[[gnu::weak]] ob_status ob_set_uint_field(COB_THIS*, OB_OBJECT*, std::uint32_t, std::uint16_t) {
    return status::fail;
}
[[gnu::weak]] ob_status ob_set_long_field(COB_THIS*, OB_OBJECT*, std::uint32_t, std::int32_t) {
    return status::fail;
}
[[gnu::weak]] ob_status ob_set_ulong_field(COB_THIS*, OB_OBJECT*, std::uint32_t, std::uint32_t) {
    return status::fail;
}
[[gnu::weak]] ob_status ob_set_float_field(COB_THIS*, OB_OBJECT*, std::uint32_t, float) {
    return status::fail;
}
[[gnu::weak]] ob_status ob_set_longptr_field(COB_THIS*, OB_OBJECT*, std::uint32_t, std::int64_t) {
    return status::fail;
}
[[gnu::weak]] ob_status ob_set_ptr_field(COB_THIS*, OB_OBJECT*, std::uint32_t, void*) { return status::fail; }
[[gnu::weak]] ob_status ob_set_array_field(COB_THIS*, OB_OBJECT*, std::uint32_t, ob_array*) {
    return status::fail;
}
[[gnu::weak]] value_record* ob_set_obinst_field(COB_THIS*, OB_OBJECT*, std::uint32_t, OB_OBJECT*) {
    return nullptr;
}
[[gnu::weak]] ob_array* ob_get_array_field(COB_THIS*, OB_OBJECT*, std::uint32_t, std::uint32_t*) {
    return nullptr;
}
[[gnu::weak]] std::uint32_t ob_get_obinst_group_flag(COB_THIS*, OB_OBJECT*) { return 0; }
[[gnu::weak]] void ob_set_obinst_group_flag(COB_THIS*, OB_OBJECT*, std::uint32_t) {}
[[gnu::weak]] void ob_set_underlying_object(COB_THIS*, OB_OBJECT*, void*) {}
[[gnu::weak]] void* ob_get_underlying_object(COB_THIS*, OB_OBJECT*) { return nullptr; }
[[gnu::weak]] value_record* ob_instance_lv(COB_THIS*, OB_OBJECT*, std::uint32_t) { return nullptr; }
[[gnu::weak]] struct ot_refpak* ob_instance_fldupdate_refpkt(COB_THIS*, value_record*, OB_OBJECT*,
                                                             std::uint32_t) {
    return nullptr;
}
[[gnu::weak]] std::uint16_t ob_instance_flditemupdate_refpkt(COB_THIS*, value_record*, OB_OBJECT*,
                                                             std::uint32_t, std::uint32_t, value_record*,
                                                             std::uint32_t) {
    return 0;
}
[[gnu::weak]] std::uint16_t ob_instance_simple_refpkt(COB_THIS*, value_record*, OB_OBJECT*, std::uint32_t) {
    return 0;
}
[[gnu::weak]] value_record* ot_get_field_lv(COB_THIS*, OB_OBJECT*, std::uint32_t) { return nullptr; }
[[gnu::weak]] value_record* ot_get_field_item_lv(COB_THIS*, OB_OBJECT*, std::uint32_t, std::uint32_t) {
    return nullptr;
}
[[gnu::weak]] OB_OBJECT* ot_get_nested_obinst(COB_THIS*, OB_OBJECT*) { return nullptr; }
[[gnu::weak]] std::uint32_t ob_run_garbage_collection(COB_THIS*, std::uint32_t) { return 0; }
[[gnu::weak]] void ob_mark_value_references(COB_THIS*, value_record*) {}
[[gnu::weak]] void ob_mark_object_references_in_stacks(COB_THIS*) {}
[[gnu::weak]] void ob_mark_group_if_on_routine_stack(COB_THIS*, ob_group*) {}
[[gnu::weak]] void ob_mark_group_referenced(COB_THIS*, ob_group*) {}

// ole.h
[[gnu::weak]] std::uint32_t OVROI_ProcessAttach(HMODULE) { return 0; }
[[gnu::weak]] void OVROI_ProcessDetach() {}
[[gnu::weak]] bool FN_OlePreTranslateMessage(COB_THIS*, const MSG*) { return 0; }

// prototypes.h
[[gnu::weak]] ob_index ob_type_proto_decl(COB_THIS*, ob_group*, ob_class_id, const ob_prototype_declaration*,
                                          std::uint32_t*) {
    return no_index;
}
[[gnu::weak]] ob_flag ob_create_proto_args(COB_THIS*, ob_class_hndl, const char16_t*, std::uint32_t,
                                           const std::uint16_t*, const char16_t* const*,
                                           const char16_t* const*, const std::uint16_t*, std::uint16_t*,
                                           ob_prototype_argument**) {
    return 0;
}
[[gnu::weak]] ob_flag ob_create_proto_throws_list(COB_THIS*, ob_class_hndl, std::uint32_t,
                                                  const char16_t* const*, std::uint16_t**) {
    return 0;
}
[[gnu::weak]] char16_t* ob_build_proto_signature(COB_THIS*, ob_group*, const char16_t*, std::uint16_t,
                                                 const ob_prototype_argument*, std::uint32_t) {
    return nullptr;
}
[[gnu::weak]] std::uint32_t ob_type_process_protos(COB_THIS*, ob_group*, ob_class_id) { return 0; }
[[gnu::weak]] std::uint32_t ob_type_reprocess_protos(COB_THIS*, ob_group*, ob_class_id, const char16_t*,
                                                     std::uint32_t, const ob_prototype_argument*,
                                                     std::uint32_t, std::uint32_t) {
    return 0;
}
[[gnu::weak]] ob_index ob_type_proto_add(COB_THIS*, ob_group*, ob_class_id, const ob_prototype_declaration*,
                                         std::uint32_t*) {
    return no_index;
}
[[gnu::weak]] ob_index ob_type_proto_clone(COB_THIS*, ob_group*, ob_class_id, std::uint16_t, ob_group*,
                                           ob_class_id, std::uint32_t*) {
    return no_index;
}
[[gnu::weak]] ob_flag ob_type_proto_delete(COB_THIS*, ob_group*, ob_class_id, std::uint16_t) { return 0; }
[[gnu::weak]] ob_prototype* ob_update_proto_mod_id(COB_THIS*, std::uint16_t, std::uint16_t) {
    return nullptr;
}
[[gnu::weak]] ob_prototype* ob_update_proto_rout_id(COB_THIS*, std::uint16_t, std::uint16_t) {
    return nullptr;
}
[[gnu::weak]] ob_proto_name* ob_get_type_proto_names(COB_THIS*, ob_group*, ob_class_id, std::uint32_t,
                                                     std::uint32_t, std::uint32_t, std::uint32_t*,
                                                     std::uint32_t*) {
    return nullptr;
}
[[gnu::weak]] ob_proto_name* ob_get_type_proto_names_for_ide(COB_THIS*, ob_group*, ob_class_id, std::uint32_t,
                                                             std::uint32_t, std::uint32_t, std::uint32_t*,
                                                             std::uint32_t*) {
    return nullptr;
}
[[gnu::weak]] std::uint32_t ob_build_proto_vtable(COB_THIS*, ob_group*, ob_class_entry*) { return 0; }
[[gnu::weak]] ob_vtable_override* ob_collect_own_vtable_entries(COB_THIS*, ob_group*, ob_class_entry*) {
    return nullptr;
}
[[gnu::weak]] std::uint32_t ob_load_class_vtable(COB_THIS*, ob_group*, ob_class_entry*, bool) { return 0; }
[[gnu::weak]] ob_index ob_type_vtable_module_srch(COB_THIS*, ob_group**, ob_class_id*, std::uint16_t) {
    return no_index;
}
[[gnu::weak]] ob_prototype_slot* ob_get_prototype(COB_THIS*, ob_group**, ob_class_id*, std::uint16_t) {
    return nullptr;
}
[[gnu::weak]] std::uint32_t ob_get_routine_type(COB_THIS*, ob_class_hndl, std::uint16_t) { return 0; }
[[gnu::weak]] ob_index ob_get_event_token_id(COB_THIS*, ob_class_hndl, const char16_t*, std::uint16_t*) {
    return no_index;
}
[[gnu::weak]] ob_index ob_get_event_id_from_token(COB_THIS*, ob_class_hndl, std::uint16_t) {
    return no_index;
}
[[gnu::weak]] ob_index ob_find_first_event(COB_THIS*, ob_class_hndl*, const char16_t*) { return no_index; }
[[gnu::weak]] ob_index ob_type_event_script_srch(COB_THIS*, ob_group**, ob_class_id*, const char16_t*,
                                                 std::uint32_t*) {
    return no_index;
}
[[gnu::weak]] const char16_t* ob_event_module_name(COB_THIS*, ob_group*, ob_class_entry*, std::uint16_t) {
    return nullptr;
}
[[gnu::weak]] ob_flag ob_has_events(COB_THIS*, ob_class_hndl) { return 0; }
[[gnu::weak]] ob_flag ob_has_scripts(COB_THIS*, ob_class_hndl) { return 0; }
[[gnu::weak]] ob_index ob_get_routid_from_vtable_id(COB_THIS*, ob_class_hndl, std::uint16_t) {
    return no_index;
}
[[gnu::weak]] ob_flag ob_does_event_script_exist(COB_THIS*, ob_class_hndl, std::uint16_t) { return 0; }
[[gnu::weak]] std::uint32_t ob_proto_error_upgrade(COB_THIS*, std::uint32_t, std::uint32_t) { return 0; }
[[gnu::weak]] ob_prototype_slot* ob_type_proto_search(COB_THIS*, ob_group**, ob_class_id*, const char16_t*,
                                                      std::uint32_t, std::uint32_t,
                                                      const ob_given_argument* const*, std::uint32_t,
                                                      std::uint32_t*, std::uint16_t*, std::uint16_t*,
                                                      std::uint32_t) {
    return nullptr;
}
[[gnu::weak]] ob_index ob_type_proto_ref(COB_THIS*, ob_group**, ob_class_id*, const char16_t*, std::uint32_t,
                                         std::uint32_t, const ob_given_argument* const*, std::uint32_t,
                                         std::uint16_t*, std::uint32_t*, const char16_t**, std::uint16_t*,
                                         std::uint16_t*, std::uint32_t*, std::uint32_t) {
    return no_index;
}
[[gnu::weak]] std::uint32_t ob_get_proto_access_type(COB_THIS*, ob_group*, ob_class_id, ob_group*,
                                                     ob_class_id) {
    return 0;
}

// reflection.h
[[gnu::weak]] void ob_free_reflection_sessions(COB_THIS*) {}

// typedef.h
[[gnu::weak]] ob_typedef* ob_typedef_read(COB_THIS*, std::uint32_t, ob_group*, shr_subpool) {
    return nullptr;
}
[[gnu::weak]] std::uint32_t ob_typedef_write(COB_THIS*, ob_group*) { return 0; }
[[gnu::weak]] std::uint32_t ob_build_typedef_tables(COB_THIS*, ob_group*) { return 0; }
[[gnu::weak]] std::uint32_t ob_resolve_inherited_type(COB_THIS*, ob_group*, ob_class_entry*) { return 0; }

// variables.h
[[gnu::weak]] ob_index ob_rout_declare(COB_THIS*, ob_group*, ob_class_entry*, const char16_t*,
                                       const char16_t*, std::uint32_t, std::uint32_t, std::uint16_t,
                                       std::uint16_t, std::uint16_t*, shr_subpool, std::uint32_t,
                                       std::uint32_t*) {
    return no_index;
}
[[gnu::weak]] ob_routine* ob_open_routine(COB_THIS*, ob_class_entry*, std::uint16_t) { return nullptr; }
[[gnu::weak]] void ob_close_routine(COB_THIS*) {}
[[gnu::weak]] const char16_t* ob_get_module_name(COB_THIS*, ob_group*, ob_class_entry*, std::uint16_t) {
    return nullptr;
}
[[gnu::weak]] ob_index ob_local_var_declare(COB_THIS*, ob_group*, const char16_t*, std::uint16_t,
                                            std::uint16_t, std::uint16_t, std::uint32_t*) {
    return no_index;
}
[[gnu::weak]] ob_index ob_local_array_declare(COB_THIS*, ob_group*, const char16_t*, std::uint16_t,
                                              std::uint16_t, std::uint16_t, const ob_arraydef*,
                                              std::uint32_t*) {
    return no_index;
}
[[gnu::weak]] ob_index ob_global_var_declare(COB_THIS*, ob_group*, const char16_t*, std::uint16_t,
                                             std::uint16_t, std::uint16_t, std::uint32_t*) {
    return no_index;
}
[[gnu::weak]] ob_index ob_global_array_declare(COB_THIS*, ob_group*, const char16_t*, std::uint16_t,
                                               std::uint16_t, std::uint16_t, const ob_arraydef*,
                                               std::uint32_t*) {
    return no_index;
}
[[gnu::weak]] ob_index ob_local_var_reference(COB_THIS*, const char16_t*, std::uint16_t*, value_record**) {
    return no_index;
}
[[gnu::weak]] ob_index ob_shared_var_reference(COB_THIS*, ob_group*, const char16_t*, std::uint16_t*,
                                               value_record**) {
    return no_index;
}
[[gnu::weak]] std::uint32_t ob_set_const(COB_THIS*, ob_group*, const void*, std::uint32_t, std::uint16_t,
                                         std::uint32_t) {
    return 0;
}
[[gnu::weak]] void* ob_get_const(COB_THIS*, ob_group*, std::uint32_t) { return nullptr; }
[[gnu::weak]] void* ob_get_group_const(COB_THIS*, std::uint16_t, std::uint32_t) { return nullptr; }
[[gnu::weak]] std::uint32_t ob_convert_vars_to_const(COB_THIS*, ob_group*) { return 0; }
[[gnu::weak]] void ob_clear_shared_vars(COB_THIS*, ob_group*, std::uint32_t) {}
[[gnu::weak]] std::uint32_t ob_func_indirect(COB_THIS*, ob_group**, ob_class_entry**, std::uint16_t*) {
    return 0;
}
[[gnu::weak]] value_record* ob_get_var(COB_THIS*, ob_group**, ob_looksym*, std::uint16_t) { return nullptr; }
[[gnu::weak]] value_record* ob_global_indirect(COB_THIS*, ob_group**, std::uint16_t*) { return nullptr; }
[[gnu::weak]] ob_group* ob_get_global_var_lvalue(COB_THIS*, ob_group*, std::uint16_t) { return nullptr; }
[[gnu::weak]] value_record* ob_get_unupdated_var(COB_THIS*, ob_group**, ob_looksym*, std::uint16_t) {
    return nullptr;
}
[[gnu::weak]] ob_looksym* ob_get_symtab(COB_THIS*, ob_group**, ob_looksym*, std::uint16_t*) {
    return nullptr;
}
[[gnu::weak]] value_record* ob_get_unupdated_global_var(COB_THIS*, ob_group**, std::uint16_t) {
    return nullptr;
}
[[gnu::weak]] value_record* ob_get_global_var_data(COB_THIS*, const char16_t*) { return nullptr; }
[[gnu::weak]] value_record* ob_get_shared_var_of_group(COB_THIS*, ob_group**, std::uint16_t) {
    return nullptr;
}
[[gnu::weak]] value_record* ob_get_shared_var_of_obinst(COB_THIS*, ob_group**, std::uint16_t) {
    return nullptr;
}
[[gnu::weak]] value_record* ob_get_unconverted_var(COB_THIS*, ob_group**, std::uint16_t, std::uint32_t) {
    return nullptr;
}
[[gnu::weak]] ob_looksym* ob_get_local_symtab(COB_THIS*, ob_group**, std::uint16_t*) { return nullptr; }
[[gnu::weak]] value_record* ob_get_local_var_lvalue(COB_THIS*, std::uint16_t*, std::uint16_t) {
    return nullptr;
}
[[gnu::weak]] std::uint32_t ob_resolve_local_indirect(COB_THIS*, ob_group**, std::uint16_t*) { return 0; }
[[gnu::weak]] void ob_init_var_data(COB_THIS*, value_record*, ob_group*) {}
[[gnu::weak]] void ob_init_group_vars(COB_THIS*, ob_group*) {}
[[gnu::weak]] value_record* ob_local_global_lv(COB_THIS*, ob_group*, std::uint16_t) { return nullptr; }
[[gnu::weak]] value_record* ob_shared_global_lv(COB_THIS*, ob_group*, std::uint16_t) { return nullptr; }
[[gnu::weak]] value_record* ob_shared_lv(COB_THIS*, ob_group*, std::uint16_t) { return nullptr; }

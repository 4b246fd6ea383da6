// Calls of functions in native libraries.
//
// The first call works out all that the declaration says, and keeps it in the prototype's slot for every
// session that shares the group. The operands stay on the stack; what they own is freed with them.
//
// A crash of the function is a runtime error. The call then ends as if the function had returned zero, so
// that variables keep what it wrote before.
#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "nativearguments.h"
#include "nativelibraries.h"
#include "objmgr/calls.h"
#include "objmgr/prototypes.h"
#include "shr/datetime.h"
#include "shr/profile.h"
#include "shr/text.h"
#include "values/arguments.h"
#include "win/guard.h"

namespace {

using namespace engine;

// Whether texts are passed in UTF-16. Options such as ";ansi" follow the name in the alias.
bool ot_extcall_is_unicode(const char16_t* alias) {
    std::u16string options = std::u16string(alias) + u';';
    shr_text_lower(options.data());
    return options.find(u";ansi;") == options.npos;
}

bool is_packed(const ob_prototype& prototype) {
    const unsigned packing = prototype.flags >> 4 & 0xF;
    if (packing == 1 || packing == 8) return packing == 1;
    return shr_profile_get_int(u"ov", u"UseZp1", 0) != 0;
}

shr_dllcall_type call_type_of(std::uint16_t type) {
    if (type == type_double || type == type_decimal) return shr_dllcall_type::double_real;
    return type == type_real ? shr_dllcall_type::real : shr_dllcall_type::integer;
}

// Returns the parameters, except for a list of any length at the end.
inline std::span<const ob_prototype_argument> parameters_of(const ob_group* group,
                                                            const ob_prototype& prototype) {
    std::span all(objmgr::arguments_of(group, prototype), prototype.argument_count());
    return all.first(all.size() - (!all.empty() && all.back().mode() == pass_variable));
}

shr_dllcall_owner signature_of(const ob_group* group, const ob_prototype& prototype) {
    std::vector<shr_dllcall_type> types;
    for (const ob_prototype_argument& each : parameters_of(group, prototype))
        types.push_back(each.is_array() || each.mode() == pass_reference ? shr_dllcall_type::integer
                                                                         : call_type_of(each.type));
    return shr_dllcall_describe(call_type_of(prototype.return_type), types);
}

// Finds the function. Returns null after a runtime error; the next call tries again.
[[gnu::noinline]] const ob_bound_entry* bind(COB_THIS* session, ob_group* group, const char16_t* name,
                                             ob_prototype_slot* slot) {
    const ob_prototype& prototype = *slot->prototype;
    const ob_conpool* names = group->types->name_pool;
    const char16_t* library =
        prototype.external_name == no_offset ? u"" : names->text(prototype.external_name);
    const char16_t* alias = prototype.alias == no_offset ? name : names->text(prototype.alias);
    shr_dllcall_owner signature = signature_of(group, prototype);
    if (!signature) {
        const char16_t* missing = shr_dllcall_missing_library();
        rt_formatted_error(session, missing ? error::library_missing : error::bad_signature,
                           missing ? missing : name);
        return nullptr;
    }
    ob_bound_entry* entry = bind_entry(session, group, library, alias,
                                       {.signature = std::move(signature),
                                        .is_unicode = ot_extcall_is_unicode(alias),
                                        .is_packed = is_packed(prototype)});
    if (entry) std::atomic_ref(slot->entry_point).store(entry, std::memory_order_release);
    return entry;
}

// Copies a text or date that the function has returned. The function goes on owning its own.
void* result_cell(native_values& native, std::uint16_t type, std::uint64_t address) {
    if (type == type_string) return ob_dup_string(native.session(), native.text_at(address, false).c_str());
    shr_datetime time{};
    if (address && !native.read(&time, address, sizeof time)) time = {};
    return ob_dup_time(native.session(), &time);
}

// Sets the call's result. Returns false after a runtime error.
bool ot_extcall_set_result(native_values& native, const char16_t* name, std::uint16_t type,
                           std::uint64_t word) {
    COB_THIS* session = native.session();
    if (type == type_void) return true;
    if (type == type_blob) {
        rt_formatted_error(session, error::unsupported_type, name);
        return false;
    }
    if (native.has_data(type)) {
        value_record value{0, value_word::heap, type};
        value.set_pointer(result_cell(native, type, word));
        if (!value.bits) {
            rt_error(session, error::out_of_memory);
            return false;
        }
        ot_set_return_val(session, &value);
        return true;
    }
    expr_stack_slot plain{};
    native.make_plain(plain, type, type == type_char && !native.is_unicode() ? word & 0xFF : word);
    ot_set_return_val(session, &plain.value);
    return true;
}

bool can_return(const native_values& native, const ob_prototype& prototype) {
    if (prototype.flags & ob_prototype::returns_array) return false;
    return prototype.return_type == type_void || native.size_of(prototype.return_type);
}

}  // namespace

std::uint32_t ot_run_dllfunccall(COB_THIS* session, const ob_called_routine& routine, std::uint32_t count) {
    const auto [group, record, slot] = routine;
    const ob_prototype& prototype = *slot->prototype;
    const char16_t* name = objmgr::plain_name(group, prototype);
    const auto* function = static_cast<const ob_bound_entry*>(
        std::atomic_ref(slot->entry_point).load(std::memory_order_acquire));
    if (!function && !(function = bind(session, group, name, slot))) return 0;
    const std::span parameters = parameters_of(group, prototype);
    native_values native(session, function->is_unicode);
    native_arguments arguments(native, name, function->is_packed);
    // Arguments in a list of any length have no declared type.
    const bool is_declared = count == parameters.size();
    if (is_declared && !arguments.build({session->expr_stack_top - count, count}, parameters.data()))
        return 0;
    if (!is_declared || !can_return(native, prototype)) {
        rt_formatted_error(session, error::unsupported_type, name);
        return 0;
    }

    std::uint64_t result = 0;
    const std::optional<win_exception> crash = win::guard(
        [&] { result = shr_dllcall_invoke(*function->signature, function->address, arguments.words()); });
    if (crash) shr_log_exception(&*crash, "ot_run_dllfunccall");
    const bool has_result = ot_extcall_set_result(native, name, prototype.return_type, result);
    arguments.write_back();
    if (crash || native.met_bad_address()) rt_formatted_error(session, error::external_call_failed, name);
    return has_result;
}

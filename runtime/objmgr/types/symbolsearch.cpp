// What a name in an expression means, and which function a call without an object reaches: for tools that
// compile or evaluate expressions.
#include <vector>

#include "objmgr/fields.h"
#include "objmgr/librarylist.h"
#include "objmgr/linker.h"
#include "routineplace.h"
#include "systemtypes/functions.h"
#include "tables/create.h"

using namespace objmgr;

namespace {

constexpr ob_class_id system_functions = system_type::systemfunctions::id;

struct found_field {
    bool is_constant = false, is_private = false;
};

bool find_field(COB_THIS* session, const class_place& start, const char16_t* name, found_field* found) {
    auto has_field = [&](const class_place& place) {
        std::uint16_t type, number;
        ob_index index = ob_type_field_search(session, place.group, place.id, name, &type, &number);
        if (index == no_index) return false;
        const ob_lookup_entry* entry = place.record()->fields.entry(index);
        *found = {(entry->attributes & field_attribute::constant) != 0,
                  entry->value.flags >> field_flag::access_shift == access_private};
        return true;
    };
    return start && (has_field(start) || find_ancestor(session, start, has_field));
}

class_place outer_class(COB_THIS* session, const class_place& place) {
    const ob_class_entry* record = place.record();
    class_place outer{place.group, record && record->ext ? record->ext->outer_class : no_class};
    return resolve(session, outer) == 1 ? outer : no_place;
}

bool find_outer_field(COB_THIS* session, const class_place& place, const char16_t* name, found_field* found) {
    class_place outer = outer_class(session, place);
    if (!outer) return false;
    if (find_field(session, outer, name, found)) return true;
    class_place primary = primary_of(session, outer);
    return resolve(session, primary) == 1 && primary != outer && find_field(session, primary, name, found);
}

// Tries one class after the other and keeps the most severe reason why none has the function.
class function_search {
  public:
    function_search(COB_THIS* session, const char16_t* name, const std::uint16_t* types, std::uint32_t count)
        : session_(session), name_(name), types_(types, types + count) {
        for (std::uint16_t type : types_) arguments_.push_back({type, no_index, 0, 0, nullptr});
    }

    bool search(class_place place) {
        const ob_routine_search search{place.group, place.id, name_, false, arguments_, from_anywhere, true};
        if (!ob_find_called_routine(session_, &search, &found_)) {
            add_failure(found_.status);
            return false;
        }
        return_type = found_.routine->prototype->return_type;
        return true;
    }
    void add_failure(std::uint32_t reason) { status = ob_proto_error_upgrade(session_, status, reason); }

    bool is_external() const { return found_.routine->prototype->kind() == routine_external; }

    ob_funccall_info* call_of(function_scope scope) {
        status = proto_found;
        shr_heap* heap = session_->heap;
        shr_subpool subpool = session_->record_subpool;
        auto* call = create<ob_funccall_info>(session_, subpool);
        if (!call) return nullptr;
        const ob_prototype& found = *found_.routine->prototype;
        call->name = shr_heap_strdup(heap, name_, subpool);
        if (!types_.empty())
            call->argument_types = create_array<std::uint16_t>(session_, types_.size(), subpool);
        if (call->argument_types) std::copy(types_.begin(), types_.end(), call->argument_types);
        call->argument_count = static_cast<std::uint32_t>(types_.size());
        call->return_type = return_type;
        call->module_index = found.module_index;
        call->scope = scope;
        if (scope == application_function && found.external_name != no_offset)
            call->external_name =
                shr_heap_strdup(heap, found_.group->types->name_pool->text(found.external_name), subpool);
        call->group_id = found_.group->id;
        call->class_id = found_.class_id;
        return call;
    }

    std::uint32_t status = proto_found;
    std::uint16_t return_type = type_void;

  private:
    COB_THIS* session_;
    const char16_t* name_;
    std::vector<std::uint16_t> types_;
    std::vector<ob_given_argument> arguments_;
    ob_found_routine found_{};
};

ob_funccall_info* find_function(COB_THIS* session, const char16_t* name, function_search& search) {
    ob_class_id application;
    ob_group* group = ob_get_appl_info(session, &application);
    if (group && search.search({group, application}) && search.is_external())
        return search.call_of(application_function);

    session->last_status = 0;
    std::uint16_t group_id = no_index;
    ob_class_id function_class = no_class;
    ob_index function = ob_global_func_decl_search(session, name, &group_id, &function_class);
    if (session->last_status == group_too_old) {
        search.status = proto_group_unusable;
        return nullptr;
    }
    if (function == no_index)
        search.add_failure(proto_no_name);
    else if (search.search({find_group(session, group_id), function_class}))
        return search.call_of(global_function);
    return search.search({session->system_typedef_group, system_functions}) ? search.call_of(system_function)
                                                                            : nullptr;
}

}  // namespace

ob_flag ob_symbol_search(COB_THIS* session, ob_class_hndl handle, std::uint32_t qualified,
                         const char16_t* name, std::uint32_t skip_variables, std::uint32_t from_ancestor,
                         std::uint32_t* kind, std::uint32_t* is_constant) {
    std::uint32_t is_private;
    char16_t* qualified_name;
    ob_flag found = ob_symbol_search_extended(session, handle, qualified, name, skip_variables, from_ancestor,
                                              kind, is_constant, &is_private, &qualified_name);
    if (qualified_name) shr_heap_free(session->heap, qualified_name);
    return found;
}

ob_flag ob_symbol_search_extended(COB_THIS* session, ob_class_hndl handle, std::uint32_t qualified,
                                  const char16_t* name, std::uint32_t skip_variables,
                                  std::uint32_t from_ancestor, std::uint32_t* kind,
                                  std::uint32_t* is_constant, std::uint32_t* is_private,
                                  char16_t** qualified_name) {
    *is_constant = *is_private = 0;
    *qualified_name = nullptr;
    class_place place = place_of(session, handle);
    ob_index variable;
    if (!place.group) return 0;
    if (!skip_variables && ob_search_shared_or_global_var(session, qualified, place.group, name, &variable,
                                                          kind, qualified_name))
        return 1;
    const ob_class_entry* record = resolved_record(session, place);
    if (!record || !record->ext) return 0;
    found_field found;
    if (find_field(session, from_ancestor ? ancestor_of(session, place) : place, name, &found)) {
        *kind = symbol_field;
        *is_private = found.is_private;
    } else if (find_outer_field(session, place, name, &found)) {
        *kind = symbol_outer_field;
    } else {
        return 0;
    }
    *is_constant = found.is_constant;
    return 1;
}

ob_funccall_info* ob_func_search(COB_THIS* session, const char16_t* name, const std::uint16_t* types,
                                 std::uint32_t count, std::uint32_t* status, std::uint16_t* return_type) {
    function_search search(session, name, types, count);
    ob_funccall_info* call = find_function(session, name, search);
    *status = search.status;
    *return_type = search.return_type;
    return call;
}

void ob_del_funccall_info(COB_THIS* session, ob_funccall_info* call) {
    if (!call) return;
    free_block(session, call->name);
    free_block(session, call->argument_types);
    free_block(session, call->external_name);
    shr_heap_free(session->heap, call);
}

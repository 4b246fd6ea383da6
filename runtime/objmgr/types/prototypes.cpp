// Prototypes as they are declared: the signature, and the record in the session's table.
#include <string>
#include <vector>

#include "objmgr/tracecategories.h"
#include "prototypesearch.h"
#include "routineplace.h"
#include "shr/format.h"
#include "tables/create.h"
#include "types/declared.h"

using namespace objmgr;

namespace {

constexpr std::uint32_t most_prototypes = no_index, most_arguments = 0xFF, most_throws = 0xFF;

std::u16string type_code(COB_THIS* session, ob_group* group, std::uint16_t type) {
    constexpr char16_t codes[] = u"QILFDMSBANUOYTWJPGHZKE";
    if (type < simple_type_count) return {codes[type]};
    class_place place{group, type};
    const char16_t* name = resolve(session, place) == 1 ? place.name() : nullptr;
    return u"C" + std::u16string(name ? name : u"") + u".";
}

std::u16string bounds_code(const ob_arraydef* definition) {
    std::u16string text = u"[";
    for (unsigned i = 0; definition && i < definition->dimensions(); ++i) {
        const ob_array_bound& bound = definition->bounds[i];
        if (i > 0) text += u',';
        if (bound.lower != 1) text += shr::format("%ldTO", bound.lower);
        text += shr::format("%ld", bound.upper);
    }
    return text + u"]";
}

// An array may also be declared by bounds at the end of the argument's name.
bool is_array(const ob_group* group, const ob_prototype_argument& argument) {
    return argument.is_array() ||
           (argument.name != no_offset && shr_find_char(group->types->name_pool->text(argument.name), u'['));
}

std::u16string signature(COB_THIS* session, ob_group* group, std::uint16_t return_type,
                         const ob_prototype_argument* arguments, std::uint32_t count) {
    constexpr const char16_t* modes[] = {u"", u"R", u"V", u"X"};
    std::u16string text = type_code(session, group, return_type);
    for (std::uint32_t i = 0; i < count; ++i) {
        const ob_prototype_argument& argument = arguments[i];
        text += modes[argument.mode()];
        if (argument.mode() != pass_variable) text += type_code(session, group, argument.type);
        if (is_array(group, argument)) text += bounds_code(bounds_of(group, argument));
    }
    return text;
}

// The texts and arguments of a declaration may lie in pools that grow meanwhile, so all are copied first.
class declaration_store {
  public:
    declaration_store(COB_THIS* session, ob_group* group, const ob_prototype_declaration& from)
        : session_(session),
          group_(group),
          from_(from),
          name_(std::u16string(from.is_event ? u"+" : u"") +
                (from.is_event ? without_mark(from.name) : from.name)),
          alias_(from.alias ? from.alias : u""),
          external_name_(from.external_name ? from.external_name : u""),
          arguments_(from.arguments, from.arguments + from.argument_count),
          throws_(from.throws, from.throws + from.throws_count) {
        if (from.is_event) shr_text_lower(name_.data());
        for (ob_prototype_argument& argument : arguments_) argument.flags |= is_array(group, argument);
    }

    // Finds the same prototype in the session's table.
    ob_index find() const {
        std::uint32_t difference;
        return find_prototype(session_, group_,
                              {session_->declared->prototypes, session_->declared->prototype_count},
                              {group_, name_.c_str(), from_.is_event ? proto_events : proto_functions,
                               arguments_, from_.return_type},
                              &difference);
    }

    // Writes the record; false when a pool has no room.
    bool write(ob_prototype& record) {
        ob_conpool* names = group_->types->name_pool;
        ob_conpool* prototypes = group_->types->prototype_pool;
        record = {};
        record.name = add_text(session_, names, name_.c_str());
        record.signature = add_text(
            session_, prototypes,
            signature(session_, group_, from_.return_type, arguments_.data(), from_.argument_count).c_str());
        record.arguments = store_items(prototypes, arguments_, conpool_argument);
        record.throws = store_items(names, throws_, conpool_throws);
        record.alias = from_.alias ? add_text(session_, names, alias_.c_str()) : no_offset;
        bool has_library = names_library(from_.kind) && from_.external_name;
        record.external_name = has_library ? add_text(session_, names, external_name_.c_str()) : no_offset;
        store_numbers(record);
        return !refused_ && record.name != no_offset && record.signature != no_offset &&
               (!from_.alias || record.alias != no_offset) &&
               (!has_library || record.external_name != no_offset);
    }

  private:
    template <typename T>
    std::uint32_t store_items(ob_conpool* pool, const std::vector<T>& items, conpool_kind kind) {
        if (items.empty()) return no_offset;
        auto count = static_cast<std::uint32_t>(items.size());
        std::uint32_t offset =
            ob_add_const_data(session_, pool, items.data(), kind, count, count * std::uint32_t{sizeof(T)});
        refused_ = refused_ || offset == no_offset;
        return offset;
    }

    void store_numbers(ob_prototype& record) const {
        record.slot = record.routine_id = no_index;
        record.module_index = from_.module_index;
        record.kind3_value = from_.kind3_value;
        record.return_type = from_.return_type;
        record.token = from_.token;
        record.shape =
            static_cast<std::uint16_t>(from_.argument_count | from_.is_event << 8 | (from_.kind & 7) << 9 |
                                       (from_.access & 3) << 12 | from_.declaration_kind << 14);
        record.flags = static_cast<std::uint16_t>(from_.returns_array | from_.declared << 1 |
                                                  from_.only_computes << 2 | from_.external_event << 3 |
                                                  (from_.extra & 0xF) << 4 | from_.throws_count << 8);
    }

    COB_THIS* session_;
    ob_group* group_;
    const ob_prototype_declaration& from_;
    std::u16string name_, alias_, external_name_;
    std::vector<ob_prototype_argument> arguments_;
    std::vector<std::uint16_t> throws_;
    bool refused_ = false;
};

ob_prototype* make_current(COB_THIS* session, std::uint16_t prototype) {
    if (prototype >= session->declared->prototype_count) return nullptr;
    session->declared->current_prototype = prototype;
    return session->declared->prototypes + prototype;
}

}  // namespace

ob_prototype* objmgr::add_prototype(COB_THIS* session, const ob_prototype& record) {
    if (session->declared->prototype_count == most_prototypes) return nullptr;
    if (session->declared->prototype_count == session->declared->prototype_capacity) {
        std::uint32_t capacity = std::max(16u, 2 * session->declared->prototype_capacity);
        void* moved = shr_heap_realloc(session->heap, session->declared->prototypes, capacity * sizeof record,
                                       session->list_subpool);
        if (!moved) return nullptr;
        session->declared->prototypes = static_cast<ob_prototype*>(moved);
        session->declared->prototype_capacity = capacity;
    }
    session->declared->current_prototype = static_cast<std::uint16_t>(session->declared->prototype_count);
    session->declared->prototypes[session->declared->prototype_count] = record;
    return &session->declared->prototypes[session->declared->prototype_count++];
}

ob_index ob_type_proto_decl(COB_THIS* session, ob_group* group, ob_class_id,
                            const ob_prototype_declaration* declaration, std::uint32_t* status) {
    shr::trace_scope trace(session->trace, trace::general, "ob_type_proto_decl");
    declaration_store store(session, group, *declaration);
    ob_index known = store.find();
    *status = known == no_index ? proto_refused : proto_declared_before;
    ob_prototype record;
    if (known != no_index || declaration->argument_count > most_arguments ||
        declaration->throws_count > most_throws || !store.write(record) || !add_prototype(session, record))
        return known;
    *status = proto_declared;
    return session->declared->current_prototype;
}

ob_prototype* ob_update_proto_mod_id(COB_THIS* session, std::uint16_t prototype, std::uint16_t module_index) {
    ob_prototype* record = make_current(session, prototype);
    if (record) record->module_index = module_index;
    return record;
}

ob_prototype* ob_update_proto_rout_id(COB_THIS* session, std::uint16_t prototype, std::uint16_t routine_id) {
    ob_prototype* record = make_current(session, prototype);
    if (record) record->routine_id = routine_id;
    return record;
}

char16_t* ob_build_proto_signature(COB_THIS* session, ob_group* group, const char16_t*,
                                   std::uint16_t return_type, const ob_prototype_argument* arguments,
                                   std::uint32_t count) {
    std::u16string text = signature(session, group, return_type, arguments, count);
    return shr_heap_strdup(session->heap, text.c_str(), session->list_subpool);
}

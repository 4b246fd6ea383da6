/*
 * Turns parsed declarations into the types, fields, prototypes and variables of one group, and
 * writes a finished group to a library entry. For an ordinary group, declare completes one class
 * before the next; declare_system_types first fixes the ids and declares the types, then adds
 * members, so that members can refer to types further down. enter_class selects the class that the
 * add overloads work on, and where_ holds the source line that report attaches to a message.
 * Mistakes are gathered in the declarations, so a caller must check that list before it calls
 * store.
 */
#include "declare.h"

#include "objmgr/classes.h"
#include "objmgr/librarylist.h"
#include "objmgr/variables.h"
#include "shr/textview.h"

namespace classes {

namespace {

enum id_kind : std::uint16_t { system_kind = 1, group_kind = 2 };

}  // namespace

void group_declaration::report(const std::string& message) { all_.mistakes.push_back(where_.with(message)); }

// Finds a class by name. Outside the system group a grave accent separates an outer class from one
// inside it: "w_main`cb_ok" is split into "w_main" and "cb_ok" and declared as an indirect
// reference if the whole name isn't known yet. Other names, and known ones with a grave accent, go
// to the local lookup.
ob_class_id group_declaration::known(const std::u16string& name) {
    if (is_system_) return ob_type_reference(session_, group_, name.c_str());
    std::uint32_t status;
    std::size_t grave = name.find(u'`');
    if (grave != name.npos && ob_type_reference(session_, group_, name.c_str()) == no_class)
        return ob_decl_indirect_sec_class(session_, group_, name.substr(0, grave).c_str(),
                                          name.c_str() + grave + 1, &status);
    return ob_get_local_class(session_, group_, name.c_str(), 0, &status);
}

std::uint16_t group_declaration::type(const std::u16string& name) {
    // Looks each name up once and keeps the result, failures included. A missing type is therefore
    // reported at each place that uses it, with that place's source line.
    auto [place, is_new] = types_.try_emplace(name, no_class);
    if (is_new) {
        // Simple types are tried before classes. The type void is listed under a name that starts
        // with the character 1, so it needs its own spelling here.
        std::uint16_t simple = ot_type_srch(name == u"void" ? u"\1void" : name.c_str());
        place->second = simple == no_index ? known(name) : simple;
    }
    if (place->second == no_class) report("there is no type " + narrow(name));
    return place->second;
}

std::uint16_t group_declaration::flags_of(std::uint16_t type) {
    return ot_flags_for_type(session_, class_handle(group_->id, type)) | value_flag::declared;
}

void group_declaration::declare() {
    for (const enumeration& each : all_.enumerations) declare_enumeration(each);
    for (const class_declaration& each : all_.classes) {
        // Set before the class is declared, so that a failure in enter_class is reported at the
        // class's own line.
        where_ = each.where;
        enter_class(declare_class(each));
        // Without a class entry there is nothing to add members to; enter_class has reported that
        // already.
        if (record_) add_members(each, prototypes_of(all_, each));
    }
}

void group_declaration::declare_system_types(const std::vector<std::unique_ptr<numbered_class>>& classes) {
    // Must come first, since known and declare_enumeration choose their way by this flag.
    is_system_ = true;
    place_names();
    for (const enumeration& each : all_.enumerations) declare_enumeration(each);
    std::vector<ob_class_id> ids;
    // The ids keep the order of classes, so the second loop can pair them by index.
    for (const auto& each : classes) ids.push_back(declare_system_class(*each->declared));
    for (std::size_t i = 0; i < classes.size(); ++i) {
        enter_class(ids[i]);
        if (!record_) continue;
        add_members(*classes[i]->declared, classes[i]->prototypes);
        // Field numbers, slots and the prototype count exist only after the members have been
        // added.
        check_numbers(*classes[i]);
    }
}

// Gives each type the place that its id says. Ids without a type get a name, too, which is deleted again.
void group_declaration::place_names() {
    std::vector<std::u16string> names;
    auto place = [&names](const auto& each) {
        std::size_t index = class_index(*each.id);
        // Grows the list as far as the index needs and leaves gaps empty: indexes 0 and 3 give
        // four places, with 1 and 2 unnamed.
        if (names.size() <= index) names.resize(index + 1);
        names[index] = each.name;
    };
    for (const enumeration& each : all_.enumerations) place(each);
    for (const class_declaration& each : all_.classes) place(each);
    ob_looksym* table = &group_->types->type_names;
    for (std::size_t i = 0; i < names.size(); ++i) {
        std::u16string name = names[i];
        // The index in the name keeps the fillers for different gaps apart.
        if (name.empty()) name = u"reserved" + shr::digits(0x4000 + i);
        std::uint32_t status;
        // Names are declared in ascending order, and each must get exactly index i. Any other
        // result means that the type wouldn't have the id that its declaration states.
        if (ob_looksym_declare(session_, table, name.c_str(), &status) != i)
            report("the type " + narrow(name) + " has another id");
        // The filler has done its work once its index is taken, and mustn't remain as a type that
        // can be found.
        if (names[i].empty()) ob_looksym_delete(session_, table, static_cast<ob_index>(i));
    }
}

void group_declaration::declare_enumeration(const enumeration& declared) {
    where_ = declared.where;
    std::uint32_t error;
    ob_class_id made =
        ob_type_declare(session_, group_, declared.name.c_str(), is_system_ ? system_kind : group_kind,
                        kind_enumeration, no_class, no_class, 0, &error);
    for (const enumeration::item& each : declared.items)
        if (!ob_enum_entry_decl(session_, group_, made, each.name.c_str(), 1,
                                static_cast<std::uint16_t>(each.value)))
            report("the item " + narrow(each.name) + " is there already");
    // Processing comes after the loop, when the items have been declared.
    ob_enum_decl_process(session_, group_, made);
    ob_add_glbsym_class(session_, group_, declared.name.c_str(), 1, 0, no_index, made, made);
}

ob_class_id group_declaration::declare_class(const class_declaration& declared) {
    std::size_t grave = declared.name.find(u'`');
    // For "w_main`cb_ok" this gives "cb_ok", and the outer class is "w_main". Without a grave
    // accent, npos + 1 wraps to 0, so the whole name is kept.
    std::u16string name = declared.name.substr(grave + 1);
    ob_class_id outer = grave == name.npos ? no_class : known(declared.name.substr(0, grave));
    ob_class_id made =
        class_of(ob_class_declare(session_, group_->id, name.c_str(), known(declared.ancestor), outer));
    // A class inside another gets no global symbol; it is reached through its outer class. The
    // symbol of an outermost class also records its system ancestor.
    if (made != no_class && outer == no_class) {
        ob_group* holder = group_;
        ob_class_id system = ob_get_ancestor_system_class(session_, &holder, made);
        ob_add_glbsym_class(session_, group_, name.c_str(), 1, 0, group_->id, made, system);
    }
    return made;
}

ob_class_id group_declaration::declare_system_class(const class_declaration& declared) {
    where_ = declared.where;
    std::uint32_t error;
    // An empty ancestor marks a class at the root of the hierarchy, which is declared with
    // no_class.
    ob_class_id ancestor = declared.ancestor.empty() ? no_class : known(declared.ancestor);
    ob_class_id made = ob_type_declare(session_, group_, declared.name.c_str(), system_kind, kind_class,
                                       ancestor, no_class, declared.is_autoinstantiated, &error);
    ob_add_glbsym_class(session_, group_, declared.name.c_str(), 1, 0, no_index, made, made);
    return made;
}

// Compares the numbers with those in the headers for native code.
void group_declaration::check_numbers(const numbered_class& numbered) const {
    // Builds messages such as "slot 12 came out as 13" and adds them to the mistakes at the given
    // line.
    auto check = [&](const source_line& where, const char* what, std::size_t wanted, std::size_t made) {
        if (wanted != made)
            all_.mistakes.push_back(
                where.with(what + std::to_string(wanted) + " came out as " + std::to_string(made)));
    };
    const class_declaration& declared = *numbered.declared;
    check(declared.where, "id ", *declared.id, record_->header->class_id);
    check(declared.where, "number of prototypes ", numbered.prototypes.size(), record_->ext->prototype_count);
    // Stops at the shorter list. A difference in length is reported just above, and reading on
    // would leave one of the two arrays.
    for (std::size_t i = 0;
         i < std::min<std::size_t>(numbered.prototypes.size(), record_->ext->prototype_count); ++i)
        check(numbered.prototypes[i].where, "slot ", *numbered.prototypes[i].slot,
              record_->prototypes[i].slot);
    for (const member& each : declared.members) {
        auto* one = std::get_if<field>(&each.fact);
        std::uint16_t type, number;
        if (!one) continue;
        ob_type_field_search(session_, group_, record_->header->class_id, one->name.c_str(), &type, &number);
        check(each.where, "field ", *one->number, number);
    }
}

// Makes a class the current one for the members that follow. On failure record_ is null, and
// callers test that before they add anything.
void group_declaration::enter_class(ob_class_id class_id) {
    ob_group* holder = group_;
    class_id_ = class_id;
    record_ = class_id == no_class ? nullptr : ob_get_class_entry(session_, &holder, class_id);
    if (!record_) report("the class can't be declared");
}

// The order is fixed: fields with their initial values, then their conversion to constants, then
// prototypes, the virtual table and finally the instance image, which is built from the finished
// class.
void group_declaration::add_members(const class_declaration& declared,
                                    const std::vector<prototype>& prototypes) {
    ob_type_init_process(session_, group_, class_id_, 1);
    // Counts the array attributes of the current class, so it starts again for each class.
    arrays_ = 0;
    for (const member& each : declared.members) {
        where_ = each.where;
        // The type of the stored fact picks the overload of add.
        std::visit([this](const auto& fact) { add(fact); }, each.fact);
    }
    if (!ob_convert_fields_to_const(session_, group_, class_id_))
        report("the initial values can't be stored");
    for (const prototype& each : prototypes) {
        where_ = each.where;
        add(each);
    }
    // Goes back to the class's line, as the remaining messages concern the class and not its last
    // prototype.
    where_ = declared.where;
    // A system class is processed even without prototypes; another class without any is left out.
    // Success is 1 here, but 0 for the instance image below.
    if ((is_system_ || !prototypes.empty()) && ob_type_process_protos(session_, group_, class_id_) != 1)
        report("the class gets no virtual table");
    if (ob_build_instance_image(session_, group_, class_id_)) report("the class gets no instance image");
}

ob_index group_declaration::declare_field(const std::u16string& name, const type_choice& of_type,
                                          std::uint16_t attributes, bool is_private) {
    std::uint16_t code = type(of_type.name);
    // The lookup has reported the missing type, so no second message is needed.
    if (code == no_class) return no_index;
    std::uint16_t flags = flags_of(code);
    // Takes the flags before the array bit is added, because they describe one element and not the
    // array itself.
    const ob_arraydef unbounded{1, flags, {}};
    if (of_type.is_array) flags |= value_flag::array;
    if (is_private) flags |= access_private << field_flag::access_shift;
    std::uint32_t instance_variable, status;
    ob_index entry = ob_type_field_decl(session_, group_, class_id_, name.c_str(), flags, attributes, code,
                                        of_type.is_array ? &unbounded : nullptr, &instance_variable, &status);
    if (entry == no_index) report("the field can't be declared");
    return entry;
}

void group_declaration::add(const field& declared) {
    ob_index entry =
        declare_field(declared.name, declared.type, 0, declared.is_hidden || declared.is_private);
    if (entry != no_index && declared.initial)
        set_initial(entry, type(declared.type.name), *declared.initial);
}

// Stores an initial value in one of three forms: a string as a place in the group's pool, marked
// as a pool reference; a double as a pointer to a copy, since the number here is a local variable;
// and anything else as 32 bits in the value itself.
void group_declaration::set_initial(ob_index entry, std::uint16_t of_type, const std::u16string& text) {
    if (of_type == type_string) {
        std::uint32_t place = objmgr::add_text(session_, group_->pool, text.c_str());
        ob_set_field_init_value(session_, group_, class_id_, entry, place | group_pool_reference);
        return;
    }
    value_record* value = ob_get_field_init_value(session_, group_, class_id_, entry);
    if (of_type == type_double) {
        const double number = std::strtod(narrow(text).c_str(), nullptr);
        return value->set_pointer(ob_dup_double(session_, &number));
    }
    // Gives 1 for "true" and 0 for other text, which settles booleans. For other types the number
    // is replaced below, by an enumeration's item or by the parsed text.
    std::int32_t number = text == u"true";
    std::uint16_t enumeration, group_id;
    if (of_type != type_boolean &&
        !ob_enum_reference(session_, group_, text.c_str(), &number, &enumeration, &group_id))
        number = static_cast<std::int32_t>(std::strtoll(narrow(text).c_str(), nullptr, 0));
    value->bits = static_cast<std::uint32_t>(number);
}

void group_declaration::add(const initial_value& declared) {
    // An empty type name means that the field wasn't found in any ancestor, so there is no type to
    // declare it with.
    if (declared.type.name.empty()) return report("no ancestor has the field " + narrow(declared.field));
    // A new initial value for an inherited field is declared as a field of this class with the
    // same name and type.
    add(field{{}, declared.field, declared.type, declared.value});
}

void group_declaration::add(const attribute& declared) {
    ob_index entry = declare_field(declared.name, declared.type, field_attribute::indirect, false);
    std::vector<ob_indattr_item> items;
    for (const attribute_function& each : functions_of(declared, arrays_)) {
        // The position decides the kind: the first function is the setter, the second the getter,
        // and so on. functions_of must therefore return them in this order, and no more than five.
        constexpr std::uint16_t kinds[] = {attribute_set, attribute_get, attribute_lower_bound,
                                           attribute_upper_bound, attribute_item};
        std::uint32_t name = each.name.empty()
                                 ? no_offset
                                 : objmgr::add_text(session_, group_->types->name_pool, each.name.c_str());
        items.push_back(
            {name, 0, static_cast<std::uint16_t>(each.shape.arguments.size()), kinds[items.size()], 0});
    }
    // Adds 1 for an array. It comes after functions_of, which must see the count of the array
    // attributes before this one.
    arrays_ += declared.type.is_array;
    if (entry != no_index)
        ob_field_decl_indattr_funcs(session_, group_, class_id_, entry, items.data(),
                                    static_cast<std::uint32_t>(items.size()));
}

void group_declaration::add(const global_variable& declared) {
    std::uint16_t code = type(declared.type.name);
    if (code == no_class) return;
    std::uint32_t error;
    ob_index index =
        ob_global_var_declare(session_, group_, declared.name.c_str(), code, flags_of(code), 0, &error);
    // The variable needs both its declaration and a global symbol that leads to it; the symbol is
    // tried only if the declaration gave an index.
    if (index == no_index ||
        ob_add_glbsym_var(session_, group_, declared.name.c_str(), 1, code, index) == no_index)
        report("the variable can't be declared");
}

std::vector<ob_prototype_argument> group_declaration::arguments_of(const prototype& declared) {
    std::vector<ob_prototype_argument> arguments;
    for (const argument& each : declared.shape.arguments) {
        // Bit 0 tells an array and the mode starts at bit 1: an array with mode 2 gives 1 | 4 = 5.
        auto flags = static_cast<std::uint16_t>(each.types[0].is_array | each.mode << 1);
        std::uint32_t name = each.name.empty()
                                 ? no_offset
                                 : objmgr::add_text(session_, group_->types->name_pool, each.name.c_str());
        arguments.push_back({name, 0, type(each.types[0].name), flags});
    }
    return arguments;
}

void group_declaration::add(const prototype& declared) {
    // The count shows whether the lookups below report anything. The arguments and the result are
    // looked up before the test, so one pass lists their unknown types together, and the prototype
    // isn't declared.
    std::size_t mistakes = all_.mistakes.size();
    std::vector<ob_prototype_argument> arguments = arguments_of(declared);
    // The declaration holds plain pointers to this string and to the arguments, so both must live
    // until the last call that uses it.
    std::u16string external(declared.exported.begin(), declared.exported.end());
    ob_prototype_declaration declaration{declared.name.c_str(), declared.is_event};
    declaration.return_type = type(declared.shape.result.name);
    if (all_.mistakes.size() != mistakes) return;
    declaration.returns_array = declared.shape.result.is_array;
    declaration.arguments = arguments.data();
    declaration.argument_count = static_cast<std::uint32_t>(arguments.size());
    declaration.declared = true;
    declaration.only_computes = declared.only_computes;
    declaration.token = declared.token.value_or(no_index);
    if (declared.is_hidden) declaration.access = access_private;
    if (!external.empty()) {
        declaration.kind = routine_system;
        declaration.external_name = external.c_str();
    }
    std::uint32_t status;
    ob_index prototype = ob_type_proto_decl(session_, group_, class_id_, &declaration, &status);
    if (status != proto_declared) report("the function can't be declared");
    // A system class's function without a native one has just a prototype. Others go on to get a
    // routine.
    if (prototype == no_index || (is_system_ && external.empty())) return;
    std::uint16_t routine;
    std::uint32_t duplicate;
    ob_index module =
        ob_rout_declare(session_, group_, record_, declaration.name, nullptr, declaration.is_event,
                        declaration.kind, prototype, prototype, &routine, group_->subpool, 1, &duplicate);
    // Writes the ids of the module and routine back into the prototype, which was declared before
    // they existed.
    ob_update_proto_mod_id(session_, prototype, module);
    ob_update_proto_rout_id(session_, prototype, routine);
}

bool store(COB_THIS* session, ob_group* group, const char16_t* library, const char16_t* entry) {
    if (ob_open_lib_for_write(session, library)) return false;
    bool stored =
        ob_open_entry_for_write(session, entry, nullptr) == 0 && ob_group_write(session, group) == 0;
    // The entry is closed before stored is tested, so it is closed after a failed write too, and a
    // failure to close makes the whole result false.
    stored = ob_close_entry(session) == 0 && stored;
    ob_close_lib(session);
    return stored;
}

}  // namespace classes

/*
 * Turns the parsed contents of one source entry into types, variables and members of a group, and
 * returns the classes it made. A single object works in passes: types first, then global and
 * shared variables, then the members of each class, and last the checks and the instance images.
 * The passes share the set of types already handled, the list of declared classes and a name
 * scope, which is set anew for each class before its members are read. Errors are added to the
 * unit and the work goes on, so that one run can report several.
 */
#include "declare.h"

#include <set>

#include "constants.h"
#include "declareroutine.h"
#include "inheritedcursors.h"
#include "inheritedtypes.h"
#include "lifetime.h"
#include "objmgr/fields.h"
#include "objmgr/librarylist.h"
#include "objmgr/objects.h"
#include "objmgr/prototypes.h"
#include "objmgr/usualglobals.h"
#include "objmgr/variables.h"
#include "parts.h"
#include "signatures.h"
#include "systemtypes/base.h"

namespace quillon {

namespace {

constexpr std::uint16_t own_type = 2;  // the upper two bits in the id of a type that the group declares

// Serves a single call of run(), which moves the class list out of the object at its end.
class declaration {
  public:
    declaration(unit& unit, const source_entry& entry)
        : unit_(unit), entry_(entry), session_(unit.session), scope_(std::in_place, unit) {}

    // The order matters. Variables and fields may have types of this entry, so the types are there
    // first. The usual globals are added only where the entry has not declared them, so they
    // follow its own variables. Each member pass runs over all classes before the next one begins,
    // so the contents of a class are checked when the members of every class in the list are
    // declared.
    std::vector<declared_class> run() {
        declare_types();
        check_globals();
        declare_variables(entry_.globals, true);
        declare_variables(entry_.shared, false);
        declare_usual_globals();
        if (!ob_convert_vars_to_const(session_, unit_.group)) fail(1, message::entry_too_large);
        for (declared_class& each : classes_) declare_members(each);
        for (declared_class& each : classes_) check_contents(unit_, each);
        // A result other than zero means that the image could not be built. It is reported at the
        // line of the type, and the class stays in the returned list.
        for (declared_class& each : classes_)
            if (ob_build_instance_image(session_, unit_.group, each.id))
                unit_.errors.add(each.source->line, message::type_refused, {each.source->word->text});
        return std::move(classes_);
    }

  private:
    void fail(std::uint32_t line, message number, std::initializer_list<std::u16string_view> arguments = {}) {
        unit_.errors.add(line, number, arguments);
    }

    // Types.

    const type_declaration* find(const name* word) const {
        // Names are compared by address, so both must come from the same name table. The first
        // type with the name wins, and declare_types() relies on this to recognise duplicates.
        for (const type_declaration& each : entry_.types)
            if (each.word == word) return &each;
        return nullptr;
    }
    // A null type counts as declared. find() gives null for a name that this entry doesn't
    // declare, and there is nothing to wait for then.
    bool is_declared(const type_declaration* type) const { return !type || done_.count(type); }

    // Declares ancestors and outer types first. Types that depend on themselves are left, and reported.
    void declare_types() {
        // Repeats until a pass handles nothing new. If B descends from A but is written before it,
        // the first pass skips B and declares A, the second declares B, and the third finds done_
        // still at two and ends the loop.
        std::size_t before;
        do {
            before = done_.size();
            for (const type_declaration& each : entry_.types) {
                // A type waits for its outer type and its ancestor. It doesn't wait for an
                // ancestor that is named with an outer type of its own, nor for one with its own
                // name, which could never be done before it.
                bool is_ready = !done_.count(&each) && is_declared(find(each.outer)) &&
                                (each.ancestor.outer || each.ancestor.word == each.word ||
                                 is_declared(find(each.ancestor.word)));
                if (!is_ready) continue;
                // Marked before the attempt, so a type that fails counts as handled, too. Its
                // descendants are then tried and get a message about their ancestor, instead of
                // being reported as types that depend on themselves.
                done_.insert(&each);
                if (find(each.word) != &each) continue;  // a duplicate
                if (is_of_system(each)) fail(each.line, message::name_of_system, {each.word->text});
                each.is_enumeration ? declare_enumeration(each) : declare_class(each);
            }
        } while (done_.size() != before);
        // What is left here waits for itself. With A from B and B from A, neither is ever ready,
        // and both are reported.
        for (const type_declaration& each : entry_.types)
            if (!done_.count(&each)) fail(each.line, message::own_ancestor, {each.word->text});
    }

    // Whether the type takes the name of a system type, which other entries would find in its place. A type
    // that the entry keeps to itself may hide a system class.
    bool is_of_system(const type_declaration& type) const {
        if (type.is_implied) return false;
        // The first search applies to every type that is written in the source, the second only to
        // global ones.
        return ot_type_srch(type.word->c_str()) != no_index ||
               (type.is_global &&
                ob_type_reference(session_, session_->system_typedef_group, type.word->c_str()) != no_class);
    }

    // Looks only in the library of this group, and says no if the group has none. The header call
    // returns zero when it finds the entry; the position it writes is not used.
    bool has_source(const std::u16string& entry) const {
        const ob_liblist_entry* library = session_->group_table[unit_.group->id].library;
        std::uint64_t start;
        return library && !ob_read_entry_header(session_, library->name, entry.c_str(), &start);
    }

    // Chooses the message for an ancestor that find_type() didn't find. A type that names itself
    // is told so. If the ancestor is declared in this entry or has a source in the library under
    // one of the four extensions, it exists but failed; otherwise it is unknown.
    void tell_missing_ancestor(const type_declaration& type) {
        const std::u16string ancestor(type.ancestor.word->text);
        if (type.ancestor.word == type.word) return fail(type.line, message::own_ancestor, {ancestor});
        auto has_type = [&](const char16_t* extension) { return has_source(ancestor + extension); };
        bool is_written = find(type.ancestor.word) ||
                          std::ranges::any_of(std::array{u".sru", u".srs", u".srw", u".srm"}, has_type);
        fail(type.line, is_written ? message::ancestor_failed : message::ancestor_unknown,
             {ancestor, type.word->text});
    }

    // Makes a finished type known by its name to later lookups in the unit. Only a type without an
    // outer type gets a global symbol, since a part is reached through its outer type.
    void enter(const type_declaration& type, ob_class_id made, ob_class_id system_class) {
        unit_.known_types[type.word] = made;
        if (!type.outer)
            ob_add_glbsym_class(session_, unit_.group, type.word->c_str(), 1, 0, unit_.group->id, made,
                                system_class);
    }

    void declare_enumeration(const type_declaration& type) {
        // A function with the name of the type would be called where an item is named.
        if (type.is_global && has_source(std::u16string(type.word->text) + u".srf"))
            return fail(type.line, message::declared_twice, {type.word->text});
        std::uint32_t error;
        ob_class_id made = ob_type_declare(session_, unit_.group, type.word->c_str(), own_type,
                                           kind_enumeration, no_class, no_class, 0, &error);
        if (made == no_class) return fail(type.line, message::type_refused, {type.word->text});
        ob_type_init_process(session_, unit_.group, made, 1);
        for (const enumeration_item& each : type.items) {
            // Null comes from an item without a value, from an expression that isn't constant and
            // from a constant that doesn't turn into an int. The test of each.value below keeps
            // the first case from being reported.
            const literal* value = each.value ? constant_of(*scope_, *each.value) : nullptr;
            if (value) value = turned_into(unit_, *value, {type_int});
            if (each.value && !value) fail(each.line, message::not_constant, {each.word->text});
            // An item whose value was refused is still declared, as one without a value. Whether
            // there is a value is passed separately, so a written 0 differs from none. The cast
            // keeps 16 bits: -1 is stored as 65535.
            if (!ob_enum_entry_decl(session_, unit_.group, made, each.word->c_str(), value != nullptr,
                                    value ? static_cast<std::uint16_t>(value->bits) : std::uint16_t{0}))
                fail(each.line, message::declared_twice, {each.word->text});
        }
        // Follows the last item, since it completes the enumeration from the items declared above.
        ob_enum_decl_process(session_, unit_.group, made);
        enter(type, made, made);
    }

    // Every early return leaves the type out of classes_, so no members are declared for it and
    // descendants fail in their turn. The class is entered and listed only after the group has
    // accepted it.
    void declare_class(const type_declaration& type) {
        if (!type.ancestor.word) return;  // a syntax error
        ob_class_id ancestor = find_type(unit_, type.ancestor);
        if (ancestor == no_class) return tell_missing_ancestor(type);
        if (!is_class_type(ancestor) || ob_is_class_enum(session_, class_handle(unit_.group->id, ancestor)))
            return fail(type.line, message::ancestor_not_class, {type.ancestor.word->text});
        ob_class_id outer = no_class;
        if (type.outer) {
            // An outer type that only an ancestor declares would not get the part.
            if (find(type.outer)) outer = ob_type_reference(session_, unit_.group, type.outer->c_str());
            if (outer == no_class) return fail(type.line, message::outer_unknown, {type.outer->text});
            // Applies to a part that names the part of the same name in another type as its
            // ancestor. A type between the two may have redeclared the part, and then that newer
            // one is the ancestor.
            if (type.ancestor.outer && type.ancestor.word == type.word)
                ancestor = latest_part(type, outer, ancestor);
        }
        name_inherited_types(unit_, entry_, ancestor);
        std::uint32_t error;
        ob_class_id made = ob_type_declare(session_, unit_.group, type.word->c_str(), own_type, kind_class,
                                           ancestor, outer, type.is_autoinstantiated, &error);
        if (made == no_class) return fail(type.line, message::type_refused, {type.word->text});
        // The outer type gets a field with the name of the part, through which the part is
        // reached.
        if (outer != no_class) ob_type_field_add(session_, unit_.group, outer, type.word->c_str(), made);
        ob_group* holder = unit_.group;
        ob_class_id system_class = ob_get_ancestor_system_class(session_, &holder, made);
        enter(type, made, system_class);
        // The lookup above may have moved holder to the group of an ancestor, so it is set back
        // before the next lookup by an id of this group.
        holder = unit_.group;
        classes_.push_back({&type, made, system_class, ob_get_class_entry(session_, &holder, made), {}});
    }

    // Returns the class that the nearest ancestor uses for the part, which may descend from `named`.
    ob_class_id latest_part(const type_declaration& type, ob_class_id outer, ob_class_id named) {
        // Climbs from the outer type through its ancestors, with group following the class,
        // because an ancestor id counts in the group that holds the record. If w_c descends from
        // w_b and w_b from w_a, and both ancestors have the part, the one in w_b is found first.
        // It is used if it fits the named part of w_a; if not, the named part stays.
        ob_group* group = unit_.group;
        while (is_group_class(outer)) {
            const ob_class_entry* record = ob_get_class_entry(session_, &group, outer);
            if (!record || !record->ext) break;
            // Classes of this group are passed over, among them the outer type where the climb
            // begins.
            const ob_class_id part =
                group == unit_.group ? no_class : ob_type_reference(session_, group, type.word->c_str());
            if (part != no_class) {
                // The id counts in the group where the part was found, so it is promoted to one
                // that this unit can use before it is compared.
                const ob_class_id latest = promote(unit_, group, part);
                return relation_of(unit_, latest, named) == object_relation::fits ? latest : named;
            }
            outer = record->ext->ancestor;
        }
        return named;
    }

    // Other entries find a global type or variable only in the application, or in the entry of its name.
    void check_globals() {
        // An application may declare any globals, so nothing is checked there. This needs
        // classes_, which declare_types() has filled by now.
        if (std::ranges::any_of(classes_, is_application)) return;
        auto check = [this](const auto& each) {
            if (!objmgr::name_equal()(each.word->text, unit_.group->name()))
                fail(each.line, message::not_found_by_others, {each.word->text});
        };
        // Structures are exempt from the rule about the name of the entry.
        for (const declared_class& each : classes_)
            if (each.source->is_global && each.system_class != system_type::structure::id)
                check(*each.source);
        std::ranges::for_each(entry_.globals, check);
    }

    // Variables.

    void declare_variables(const std::vector<variable>& variables, bool is_global) {
        // Global and shared variables go into the same table of the group, so a shared variable
        // can't take the name of a global one. A variable that fails is skipped and the rest are
        // still declared.
        for (const variable& each : variables) {
            value_type type = type_of(*scope_, each);
            if (!can_declare(each, type)) continue;
            std::uint16_t attributes = each.is_constant ? field_attribute::constant : 0;
            std::uint32_t error;
            // Looked up before declaring, so that a repeated name gets its own message and
            // no_index from the calls below can be reported as lack of room.
            ob_index taken =
                ob_looksym_reference(session_, &variables_of(session_, unit_.group), each.word->c_str());
            if (taken != no_index) {
                fail(each.line, message::declared_twice, {each.word->text});
                continue;
            }
            ob_index index =
                type.is_array
                    ? ob_global_array_declare(session_, unit_.group, each.word->c_str(), type.code,
                                              flags_of(unit_, type), 0, bounds_of(unit_, type), &error)
                    : ob_global_var_declare(session_, unit_.group, each.word->c_str(), type.code,
                                            flags_of(unit_, type), attributes, &error);
            if (index == no_index) {
                fail(each.line, message::entry_too_large);
                continue;
            }
            // Only global variables get a global symbol; shared ones are left in the table of the
            // group.
            if (is_global) ob_add_glbsym_var(session_, unit_.group, each.word->c_str(), 1, type.code, index);
            initialise(variables_of(session_, unit_.group).entry(index)->value, each, type);
        }
    }
    // Declares the global variables that every application has. Entries of its ancestors are no applications:
    // their scripts use the variables that are declared here.
    void declare_usual_globals() {
        if (unit_.group->system_type != system_type::application::id) return;
        auto application = std::find_if(classes_.begin(), classes_.end(), is_application);
        if (application == classes_.end()) return;
        std::vector<variable> missing;
        // Collects a variable only if the table doesn't have its name yet, so an entry that
        // declares one of them itself gets no message about a second declaration.
        auto add = [&](const name* word, const name* type) {
            if (ob_looksym_reference(session_, &variables_of(session_, unit_.group), word->c_str()) ==
                no_index)
                missing.push_back({word, 0, {type}});
        };
        for (const auto& [word, type] : usual_globals) add(unit_.names.find(word), unit_.names.find(type));
        // The application is itself a variable: one called shop gets a global variable shop of
        // type shop.
        add(application->source->word, application->source->word);
        declare_variables(missing, true);
    }
    static bool is_application(const declared_class& each) {
        return each.source->is_global && each.system_class == system_type::application::id;
    }

    // A constant needs a value that is known now, since later declarations may be computed from it.
    bool can_declare(const variable& each, const value_type& type) {
        // The type is tested first, so no value is computed for a variable whose type is
        // type_void. A refused variable is skipped by the callers without a further message.
        return type.code != type_void && (!each.is_constant || value_of_constant(*scope_, each, type));
    }

    void initialise(value_record& value, const variable& source, const value_type& type) {
        // The length is set even without an initial value, and before one is stored.
        give_length(value, type);
        if (source.initial) set_initial(*scope_, value, type, *source.initial, source.word);
    }

    // Members.

    void declare_members(declared_class& made) {
        // Replaces the scope of the entry, or of the class before, so that names in types and
        // constants are looked up from this class.
        scope_.emplace(unit_, made.id);
        ob_type_init_process(session_, unit_.group, made.id, 1);
        for (const variable& each : made.source->fields) declare_field(made, each);
        // Stops at the first cursor that finds no room. The fields are then not converted either,
        // and both failures share one message.
        const bool has_room = std::ranges::all_of(
            made.source->cursors, [&](sql_statement* each) { return keep_cursor(unit_, made, *each); });
        if (!has_room || !ob_convert_fields_to_const(session_, unit_.group, made.id))
            fail(made.source->line, message::entry_too_large);
        // An event is declared together with its script, if the class has one. Such a script is
        // noted in made.scripts, and the loop over the scripts below passes over it.
        for (const routine& each : made.source->prototypes)
            declare_routine(made, each, each.is_event ? event_script(*made.source, each.word) : nullptr);
        for (const routine* each : routines_of_library(unit_, made)) declare_routine(made, *each, nullptr);
        for (const routine& each : made.source->scripts) {
            if (is_of_library(*made.source, each)) continue;
            // Scripts are told apart by address, not by name, since overloaded functions share a
            // name.
            auto is_this = [&](const declared_script& script) { return script.source == &each; };
            if (std::none_of(made.scripts.begin(), made.scripts.end(), is_this))
                declare_routine(made, each, &each);
        }
        if (unit_.group->system_type == system_type::remoteproxy::id) declare_remote_functions(made);
        if (const routine* maker = script_for_parts(unit_, entry_, made))
            declare_routine(made, *maker, maker);
        for (const routine* each : implied_scripts(unit_, made)) declare_routine(made, *each, each);
        // Works on the prototypes of the class, so each routine, including the implied ones, is
        // declared before it. Success is 1 here, not zero.
        if (ob_type_process_protos(session_, unit_.group, made.id) != 1)
            fail(made.source->line, message::type_refused, {made.source->word->text});
    }

    // Declares the functions of a proxy, which run in another program and have no script here.
    void declare_remote_functions(declared_class& made) {
        // Compares names alone: one script called total keeps every forward declaration of total
        // from being declared here.
        for (const routine& each : made.source->forward)
            if (std::ranges::none_of(made.source->scripts,
                                     [&](const routine& script) { return script.word == each.word; }))
                declare_routine(made, each, nullptr);
    }

    // Returns null if the event has no script in this class, and the event is then declared
    // without a routine. Scripts that belong to a library don't count.
    static const routine* event_script(const type_declaration& type, const name* word) {
        for (const routine& each : type.scripts)
            if (each.is_event && each.word == word && !is_of_library(type, each)) return &each;
        return nullptr;
    }

    // Takes a copy of the field, because the name and the initial value may be replaced on the
    // way. The inherited meaning is looked up first, since it supplies the type where the source
    // gives only a name and a value.
    void declare_field(declared_class& made, variable field) {
        name_scope::meaning theirs = scope_->find_field(field.line, made.id, field.word);
        if (theirs.is_indirect) theirs = find_kept_field(made, field);
        if (!field.type.word && !theirs.is_known)
            return fail(field.line, message::nothing_inherited, {made.source->word->text, field.word->text});
        value_type type = field.type.word ? type_of(*scope_, field) : theirs.type;
        if (!can_declare(field, type)) return;
        if (theirs.is_of_system) field.initial = initial_of_system_field(unit_, *scope_, made, field);
        // Fields of the system's classes are no instance variables.
        auto flags = static_cast<std::uint16_t>(flags_of(unit_, type) |
                                                (theirs.is_of_system ? 0 : field_flag::instance_variable) |
                                                field.access << field_flag::access_shift);
        constexpr unsigned read_shift = 4, write_shift = 6;
        // Read access starts at bit 4 and write access at bit 6, so read access must stay below 4.
        // With 1 for reading and 2 for writing, this gives 16 + 128 = 144, plus the attribute of a
        // constant.
        auto attributes =
            static_cast<std::uint16_t>((field.is_constant ? field_attribute::constant : 0) |
                                       field.read_access << read_shift | field.write_access << write_shift);
        std::uint32_t is_there, status;
        ob_index entry =
            ob_type_field_decl(session_, unit_.group, made.id, field.word->c_str(), flags, attributes,
                               type.code, bounds_of(unit_, type), &is_there, &status);
        if (entry == no_index) {
            // The call doesn't tell why it refused the field. If the class has the name in its own
            // table, it is a duplicate; otherwise the field clashes with one of an ancestor.
            bool is_own =
                ob_looksym_reference(session_, &made.record->fields, field.word->c_str()) != no_index;
            return fail(field.line, is_own ? message::declared_twice : message::field_differs,
                        {field.word->text});
        }
        ob_lookup_entry* declared = made.record->fields.entry(entry);
        if (!declared) return fail(field.line, message::type_refused, {made.source->word->text});
        const bool is_inherited = declared->attributes & field_attribute::redeclared;
        initialise(declared->value, field, type);
        if (is_inherited) check_inherited(made, field, type);
    }

    // Finds the field kept_NAME, which has the initial value of a field that functions write.
    name_scope::meaning find_kept_field(const declared_class& made, variable& field) {
        // For a field total this looks for kept_total. Only if that is found does the declaration
        // move to it, so the new initial value lands there.
        const name* kept = unit_.names.find(u"kept_" + std::u16string(field.word->text));
        const name_scope::meaning found = scope_->find_field(field.line, made.id, kept);
        if (found.is_known) field.word = kept;
        return found;
    }

    // Checks a declaration that repeats an ancestor's field to give it another initial value.
    void check_inherited(const declared_class& made, const variable& field, const value_type& type) {
        const name_scope::meaning theirs = scope_->find_field(field.line, made.id, field.word);
        if (!theirs.is_known) return fail(field.line, message::private_in_ancestor, {field.word->text});
        // Neither side may be a constant: an inherited constant can't get another value, and a
        // variable can't become a constant.
        if (field.is_constant || theirs.place.kind == variable_place::constant)
            return fail(field.line, message::declared_twice, {field.word->text});
        // The repeated field must have the same detail and array shape as the inherited one, and
        // may not state a length.
        if (type.detail != theirs.type.detail || type.length ||
            (type.is_array && !is_same_array(unit_, type, theirs.type)))
            fail(field.line, message::field_differs, {field.word->text});
    }

    void declare_routine(declared_class& made, const routine& source, const routine* script) {
        // The qualified name is needed, since this method hides the free function of the same
        // name.
        quillon::declare_routine(unit_, *scope_, made, source, script);
    }

    unit& unit_;
    const source_entry& entry_;
    COB_THIS* session_;
    std::optional<name_scope> scope_;  // of the entry, then of each class
    // Also holds duplicates and types that failed, so it can have more members than classes_.
    std::set<const type_declaration*> done_;
    std::vector<declared_class> classes_;
};

}  // namespace

// The returned classes point into the entry and the group, so both must outlive them.
std::vector<declared_class> declare(unit& unit, const source_entry& entry) {
    return declaration(unit, entry).run();
}

}  // namespace quillon

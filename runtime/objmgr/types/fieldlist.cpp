#include "fieldlist.h"

#include "shr/text.h"

namespace objmgr {

namespace {

class field_collector {
  public:
    field_collector(COB_THIS* session, const class_place& asked, fields_wanted wanted)
        : session_(session), asked_(asked), wanted_(wanted), types_(session, asked) {}

    field_list run() {
        if (!climb()) list_.status = field_class_missing;
        while (list_.status == field_ok && !way_.empty()) {
            const level& here = way_.back();
            types_.descend(here.passed);
            add_own(here.place);
            if (way_.size() == length_ || is_system_class(here.place.id))
                list_.from_system_classes = static_cast<std::uint32_t>(list_.fields.size());
            way_.pop_back();
        }
        return std::move(list_);
    }

  private:
    struct level {
        class_place place;
        std::size_t passed;
    };

    // Lists the classes from this one to its root.
    bool climb() {
        class_place place = asked_;
        while (way_.size() < deepest_ancestry) {
            const ob_class_entry* record = place.record();
            if (!record || !record->ext) return false;
            way_.push_back({place, types_.passed()});
            length_ = way_.size();
            if (record->ext->ancestor == no_class) return true;
            class_place ancestor{place.group, record->ext->ancestor};
            if (resolve(session_, ancestor) != 1) return false;
            types_.climb(place, ancestor);
            place = ancestor;
        }
        return false;
    }

    void add_own(const class_place& place) {
        const ob_looksym& table = place.record()->fields;
        for (std::uint32_t i = 0; list_.status == field_ok; ++i) {
            const ob_lookup_entry* entry = table.entry(i);
            if (!entry) return;
            if (!entry->is_declared() || entry->attributes & field_attribute::hidden) continue;
            if (entry->attributes & field_attribute::redeclared)
                declare_again(place.group, table, *entry);
            else if (wanted_ == fields_wanted::all || !(entry->attributes & field_attribute::unnumbered))
                declare(place.group, table, *entry);
        }
    }

    void declare(ob_group* group, const ob_looksym& table, const ob_lookup_entry& entry) {
        std::uint16_t type = types_.express(group, entry.value.type, &list_.status);
        if (list_.status == field_ok)
            list_.fields.push_back({group, &table, &entry, type, group, &table, &entry});
    }

    void declare_again(ob_group* group, const ob_looksym& table, const ob_lookup_entry& entry) {
        const char16_t* name = table.name(entry);
        for (class_field& field : list_.fields) {
            if (!shr_text_same_name(field.name(), name)) continue;
            field.last_group = group;
            field.last_table = &table;
            field.last_entry = &entry;
            return;
        }
    }

    COB_THIS* session_;
    class_place asked_;
    fields_wanted wanted_;
    ancestor_types types_;
    std::vector<level> way_;
    std::size_t length_ = 0;
    field_list list_;
};

}  // namespace

field_list collect_fields(COB_THIS* session, class_place asked, fields_wanted wanted) {
    return field_collector(session, asked, wanted).run();
}

// System classes have the same id everywhere.
std::uint16_t ancestor_types::express(ob_group* source, std::uint16_t type, std::uint32_t* status) const {
    if (source == asked_.group || !is_group_class(type)) return type;
    shr_list* enclosing = shr_list_create(session_->heap, session_->list_subpool);
    for (const class_place& ancestor : passed_) {
        class_place primary = primary_of(session_, ancestor);
        const char16_t* name =
            primary ? ob_get_full_qualified_typename(session_, primary.group->id, primary.id) : nullptr;
        if (name) shr_list_append(enclosing, const_cast<char16_t*>(name));
    }
    std::uint16_t known = ob_promote_class(session_, source, type, asked_.group, enclosing, status);
    shr_list_destroy(enclosing);
    if (!is_of_other_part({asked_.group, known}, {source, type})) return known;
    const std::uint16_t unchanged = express_unchanged({source, type});
    return unchanged == no_class ? known : unchanged;
}

// Two classes of the group may have the same ancestor, while only one of them has a type `street` of its own.
bool ancestor_types::is_of_other_part(class_place known, class_place wanted) const {
    if (!is_group_class(known.id) || resolve(session_, known) != 1 || resolve(session_, wanted) != 1 ||
        known == wanted)
        return false;
    const ob_class_entry* record = known.record();
    std::uint32_t status;
    return record && record->ext && record->ext->outer_class != no_class &&
           !ob_is_an_ancestor(session_, asked_.group, asked_.id, known.group, record->ext->outer_class,
                              &status);
}

// Returns the id that the ancestor's own type has in the group. Only the development tools may add one:
// running programs share the group.
std::uint16_t ancestor_types::express_unchanged(class_place wanted) const {
    if (resolve(session_, wanted) != 1) return no_class;
    class_place primary = primary_of(session_, wanted);
    const char16_t* outer = ob_get_full_qualified_typename(session_, primary.group->id, primary.id);
    if (!outer) return no_class;
    const std::u16string name = std::u16string(outer) + u'`' + wanted.name();
    const ob_class_id known = ob_type_reference(session_, asked_.group, name.c_str());
    std::uint32_t status;
    return known != no_class || session_->runtime_flag
               ? known
               : ob_decl_indirect_sec_class(session_, asked_.group, outer, wanted.name(), &status);
}

}  // namespace objmgr

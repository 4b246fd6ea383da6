// Stores the source texts of an entry with its types and routines, so that its source can be written again.
#include "keepsources.h"

#include "objmgr/variables.h"

namespace quillon {

namespace {

class source_keeper {
  public:
    source_keeper(unit& unit, const source_entry& entry)
        : unit_(unit), entry_(entry), session_(unit.session) {}

    void run(std::vector<declared_class>& classes) {
        keep_group_texts();
        for (const type_declaration& each : entry_.types)
            if (ob_class_entry* record =
                    record_of(ob_type_reference(session_, unit_.group, each.word->c_str())))
                keep_texts(each, *record);
        for (declared_class& each : classes)
            for (const declared_script& script : each.scripts) keep_script(*each.record, script);
    }

  private:
    ob_class_entry* record_of(ob_class_id class_id) {
        ob_group* group = unit_.group;
        return class_id == no_class ? nullptr : ob_get_class_entry(session_, &group, class_id);
    }

    bool keep(std::u16string_view text, char16_t*& kept, std::uint32_t& length) {
        if (text.empty()) return false;
        kept = ob_dup_string_in_subpool(session_, std::u16string(text).c_str(), unit_.group->subpool);
        length = kept ? static_cast<std::uint32_t>(text.size() + 1) : 0;
        return kept != nullptr;
    }

    // Declares a type that holds a text of the whole group.
    ob_class_entry* holder(const char16_t* name, type_kind kind) {
        constexpr std::uint16_t own_type = 2;
        std::uint32_t error;
        return record_of(
            ob_type_declare(session_, unit_.group, name, own_type, kind, no_class, no_class, 0, &error));
    }
    void keep_holder(const char16_t* name, type_kind kind, std::u16string_view text) {
        if (text.empty()) return;
        if (ob_class_entry* record = holder(name, kind)) keep_source(*record, text);
    }
    void keep_source(ob_class_entry& record, std::u16string_view text) {
        if (keep(text, record.source, record.source_length))
            record.header->flags |= ob_type_header::source_text;
    }

    void keep_group_texts() {
        if (!entry_.forward_source.empty() || !entry_.namespace_source.empty())
            if (ob_class_entry* record = holder(u"_initsrc", kind_initialization_text)) {
                keep_source(*record, entry_.forward_source);
                keep(entry_.namespace_source, record->instvar_text, record->instvar_text_length);
            }
        keep_holder(u"_globsrc", kind_declaration_text, entry_.global_source);
        keep_holder(u"_sharsrc", kind_declaration_text, entry_.shared_source);
    }

    void keep_texts(const type_declaration& type, ob_class_entry& record) {
        auto& flags = record.header->flags;
        keep_source(record, type.source);
        if (keep(type.prototype_source, record.prototype_text, record.prototype_text_length))
            flags |= ob_type_header::prototype_text;
        if (keep(type.variable_source, record.instvar_text, record.instvar_text_length))
            flags |= ob_type_header::instvar_text;
        if (keep(type.forward_source, record.third_text, record.third_text_length))
            flags |= ob_type_header::third_text;
    }

    void keep_script(const ob_class_entry& record, const declared_script& script) {
        std::uint32_t inherited;
        ob_routine* routine =
            ob_fetch_routine(const_cast<ob_class_entry*>(&record), script.routine_id, &inherited);
        if (routine) keep(script.source->source, routine->source, routine->source_length);
    }

    unit& unit_;
    const source_entry& entry_;
    COB_THIS* session_;
};

}  // namespace

void keep_sources(unit& unit, const source_entry& entry, std::vector<declared_class>& classes) {
    source_keeper(unit, entry).run(classes);
}

}  // namespace quillon

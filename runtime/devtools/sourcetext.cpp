// The order of the texts is that in which they are read: declarations of the whole group, structures,
// variables of the group, then each class with its own declarations and its scripts.
#include "sourcetext.h"

#include "sourcetexts.h"

using objmgr::for_each_declared_type;
using objmgr::for_each_own_routine;
using objmgr::is_structure;

namespace {

// Goes over the declared types once for each section and picks the records that belong there. The
// order of the sections therefore does not depend on the order of declaration, which only counts
// within a section.
class source_writer {
  public:
    source_writer(COB_THIS* session, ob_group* group) : session_(session), group_(group) {}

    std::u16string write() {
        for_each_declared_type(group_, [this](ob_class_entry& each) {
            // Returning true goes on to the next type, false stops. Only the first holder of this
            // kind is written, its namespace declaration ahead of the forward declarations.
            if (each.header->kind() != kind_initialization_text) return true;
            add(each.instvar_text);
            add(each.source);
            return false;
        });
        for_each([this](ob_class_entry& each) {
            if (is_structure(group_, each)) add(each.source);
        });
        for_each([this](ob_class_entry& each) {
            if (each.header->kind() == kind_declaration_text) add(each.source);
        });
        for_each([this](ob_class_entry& each) {
            type_kind kind = each.header->kind();
            if (kind != kind_class && kind != kind_enumeration) return;
            // Structures were written in their own pass and would appear twice without this test.
            if (!is_structure(group_, each)) add(each.source);
            if (kind == kind_class) add_members(each);
        });
        // Moves the text out, so a writer serves for one call only.
        return std::move(text_);
    }

  private:
    template <typename Visit>
    void for_each(Visit visit) {
        for_each_declared_type(group_, [&visit](ob_class_entry& each) {
            visit(each);
            return true;
        });
    }

    void add(const char16_t* text) {
        // Skips null and empty texts, so that an absent text leaves no blank line.
        if (text && *text) text_.append(text).append(u"\r\n");
    }

    void add_members(ob_class_entry& record) {
        add(record.prototype_text);
        add(record.instvar_text);
        // Made on demand and kept in the record, so a later call finds it there. A class without
        // functions still has null afterwards, which add() skips.
        if (!record.third_text) devtools::write_forward_prototypes(session_, group_, record);
        add(record.third_text);
        for_each_own_routine(record, [this](const ob_prototype&, const ob_routine* routine) {
            // A prototype may have no routine, and a routine in another state adds no script.
            if (routine && routine->header->state == 1) add(routine->source);
            return true;
        });
    }

    COB_THIS* session_;
    ob_group* group_;
    std::u16string text_;
};

}  // namespace

std::u16string devtools::source_text(COB_THIS* session, ob_group* group) {
    return source_writer(session, group).write();
}

// The texts come in the order of a source entry: declarations of the whole group, structures, variables of
// the group, then each class with its own declarations and its scripts.
#include "objmgr/groupsource.h"

#include "objmgr/sourcetexts.h"

using objmgr::for_each_declared_type;
using objmgr::for_each_own_routine;
using objmgr::is_structure;
using objmgr::source_piece;

namespace {

class source_walk {
  public:
    source_walk(COB_THIS* session, ob_group* group, bool declares_functions)
        : session_(session), group_(group), declares_functions_(declares_functions) {}

    std::vector<source_piece> run() {
        for_each_declared_type(group_, [this](ob_class_entry& each) {
            if (each.header->kind() != kind_initialization_text) return true;
            add(source_namespaces, each.instvar_text);
            add(source_declaration, each.source);
            return false;
        });
        for_each([this](ob_class_entry& each) {
            if (is_structure(group_, each)) add(source_type, each.source);
        });
        for_each([this](ob_class_entry& each) {
            if (each.header->kind() == kind_declaration_text) add(source_variables, each.source);
        });
        for_each([this](ob_class_entry& each) {
            type_kind kind = each.header->kind();
            if (kind != kind_class && kind != kind_enumeration) return;
            if (!is_structure(group_, each)) add(source_type, each.source);
            if (kind == kind_class) add_members(each);
        });
        return std::move(pieces_);
    }

  private:
    template <typename Visit>
    void for_each(Visit visit) {
        for_each_declared_type(group_, [&visit](ob_class_entry& each) {
            visit(each);
            return true;
        });
    }

    void add(source_block_kind kind, const char16_t* text) {
        if (text && *text) pieces_.push_back({kind, text});
    }

    void add_members(ob_class_entry& record) {
        add(source_prototypes, record.prototype_text);
        add(source_instance_variables, record.instvar_text);
        if (!record.third_text && declares_functions_)
            objmgr::write_forward_prototypes(session_, group_, record);
        add(source_forward_prototypes, record.third_text);
        for_each_own_routine(record, [this](const ob_prototype& prototype, const ob_routine* routine) {
            if (routine && routine->header->state == 1)
                add(prototype.is_event() ? source_event : source_function, routine->source);
            return true;
        });
    }

    COB_THIS* session_;
    ob_group* group_;
    bool declares_functions_;
    std::vector<source_piece> pieces_;
};

}  // namespace

std::vector<source_piece> objmgr::source_pieces(COB_THIS* session, ob_group* group, bool declares_functions) {
    return source_walk(session, group, declares_functions).run();
}

std::u16string objmgr::source_text(COB_THIS* session, ob_group* group) {
    std::u16string text;
    for (const source_piece& each : source_pieces(session, group, true))
        text.append(each.text).append(u"\r\n");
    return text;
}

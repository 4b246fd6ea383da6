// Hands the blocks of a source text to the classes and routines that they belong to. The texts come in a
// fixed order: instance variables and declarations of the group, structures, declaration texts, then each
// class with its own declarations and its routines.
#include "groups.h"
#include "librarylist.h"
#include "sourcetexts.h"
#include "systemtypes.h"

using namespace objmgr;

namespace {

class distribution {
  public:
    distribution(COB_THIS* session, ob_group* group, char16_t** texts, const ob_source_block* blocks,
                 std::uint32_t count)
        : session_(session), group_(group), texts_(texts), blocks_(blocks), count_(count) {}

    // Nothing changes unless there is a block for each text.
    bool run() {
        if (!walk()) return false;
        assigns_ = true;
        next_ = 0;
        return walk();
    }

  private:
    bool walk() {
        return initialization_text() && for_each_type([this](ob_class_entry& each) {
                   return !is_structure(group_, each) || take(each.source, each.source_length);
               }) &&
               for_each_type([this](ob_class_entry& each) {
                   return each.header->kind() != kind_declaration_text ||
                          take(each.source, each.source_length);
               }) &&
               for_each_type([this](ob_class_entry& each) { return class_texts(each); });
    }

    template <typename Visit>
    bool for_each_type(Visit visit) {
        return for_each_declared_type(group_, visit);
    }

    bool next_is(std::uint32_t kind) const { return next_ < count_ && blocks_[next_].kind == kind; }

    bool take(char16_t*& text, std::uint32_t& length) {
        if (next_ == count_) return false;
        char16_t* found = texts_[next_++];
        if (!assigns_) return true;
        text = found;
        length = static_cast<std::uint32_t>(std::char_traits<char16_t>::length(text)) + 1;
        return true;
    }
    bool take_if(const ob_class_entry& owner, std::uint16_t flag, char16_t*& text, std::uint32_t& length) {
        return !(owner.header->flags & flag) || take(text, length);
    }

    // A text with the continuations behind it.
    bool take_joined(char16_t*& text, std::uint32_t& length) {
        if (!take(text, length)) return false;
        if (!next_is(source_continuation)) return true;
        std::u16string whole = texts_[next_ - 1];
        std::uint32_t first = next_ - 1;
        while (next_is(source_continuation)) whole += texts_[next_++];
        if (!assigns_) return true;
        char16_t* joined = shr_heap_strdup(session_->heap, whole.c_str(), group_->subpool);
        if (!joined) return false;
        for (std::uint32_t i = first; i < next_; ++i) shr_heap_free(session_->heap, texts_[i]);
        text = joined;
        length = static_cast<std::uint32_t>(whole.size()) + 1;
        return true;
    }

    // Only the first such type of a group is served.
    bool initialization_text() {
        bool served = false;
        return for_each_type([&](ob_class_entry& each) {
            if (served || each.header->kind() != kind_initialization_text) return true;
            served = true;
            return (!next_is(source_namespaces) || take(each.instvar_text, each.instvar_text_length)) &&
                   (!next_is(source_declaration) || take(each.source, each.source_length));
        });
    }

    bool class_texts(ob_class_entry& each) {
        type_kind kind = each.header->kind();
        if (kind != kind_enumeration && (kind != kind_class || is_structure(group_, each))) return true;
        if ((each.header->flags & ob_type_header::source_text) &&
            !take_joined(each.source, each.source_length))
            return false;
        return take_if(each, ob_type_header::prototype_text, each.prototype_text,
                       each.prototype_text_length) &&
               take_if(each, ob_type_header::instvar_text, each.instvar_text, each.instvar_text_length) &&
               take_if(each, ob_type_header::third_text, each.third_text, each.third_text_length) &&
               routine_texts(each);
    }

    bool routine_texts(ob_class_entry& each) {
        return for_each_own_routine(each, [this](const ob_prototype&, ob_routine* routine) {
            return !routine || routine->header->state != 1 || take(routine->source, routine->source_length);
        });
    }

    COB_THIS* session_;
    ob_group* group_;
    char16_t** texts_;
    const ob_source_block* blocks_;
    std::uint32_t count_;
    std::uint32_t next_ = 0;
    bool assigns_ = false;
};

}  // namespace

bool objmgr::has_source_texts(const ob_group* group) {
    return !for_each_declared_type(group, [](ob_class_entry& each) {
        return !each.source && !each.instvar_text && !each.prototype_text &&
               for_each_own_routine(each, [](const ob_prototype&, const ob_routine* routine) {
                   return !routine || !routine->source;
               });
    });
}

bool objmgr::is_structure(const ob_group* group, const ob_class_entry& record) {
    constexpr ob_class_id structure_class = system_type::structure::id;
    if (record.header->kind() != kind_class || !record.ext || !is_group_class(record.ext->ancestor))
        return false;
    const ob_lookup_entry* ancestor = group->type_entry(record.ext->ancestor);
    if (!ancestor || ancestor->reference_kind() != 1) return false;
    auto symbol = static_cast<std::uint16_t>(ancestor->value.bits);
    return symbol < group->symbols->count && group->symbols->entries[symbol].type == structure_class;
}

std::uint32_t ob_distribute_source_blocks(COB_THIS* session, ob_group* group, char16_t** texts,
                                          const ob_source_block* blocks, std::uint32_t count) {
    return distribution(session, group, texts, blocks, count).run() ? 0 : 4;
}

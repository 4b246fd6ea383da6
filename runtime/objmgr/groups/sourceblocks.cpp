// Gives the blocks of a source text to the classes and routines that they belong to. Users write them in any
// order: the first line of a type names it, the blocks up to the next type are its own, and the first line of
// a script names its event or function. Scripts that the compiler has added stand in no source.
#include <map>

#include "groups.h"
#include "objmgr/librarylist.h"
#include "objmgr/names.h"
#include "objmgr/prototypes.h"
#include "objmgr/sourcetexts.h"
#include "systemtypes/base.h"

using namespace objmgr;

namespace {

// Reads the words with which a block begins, after any comments.
class block_head {
  public:
    explicit block_head(std::u16string_view text) : text_(text) { skip_blanks(); }

    // Returns the longest run of word characters, which is empty at a sign or at the end, and
    // moves past the blanks and comments behind it. The result is a view, so the text must outlive
    // it.
    std::u16string_view word() {
        std::size_t end = at_;
        while (end < text_.size() && is_in_word(text_[end])) ++end;
        return take(end - at_);
    }
    // Takes the word only if it stands there whole, and otherwise leaves the position, so callers
    // can try several words in turn. At "only", the word "on" is refused because "l" continues it.
    bool take(std::u16string_view word) {
        if (!name_equal()(text_.substr(at_, word.size()), word)) return false;
        if (at_ + word.size() < text_.size() && is_in_word(text_[at_ + word.size()])) return false;
        take(word.size());
        return true;
    }
    // Zero marks the end of the text, which lets the loops that wait for a sign stop there.
    char16_t sign() const { return at_ < text_.size() ? text_[at_] : u'\0'; }
    // Skips a part in brackets, with all that is nested in it.
    void skip_enclosed(char16_t opening, char16_t closing) {
        // The closing sign brings depth to 0 and is skipped by the step of the loop. Another
        // opening sign right behind it goes on, so "[3][4]" is skipped as a whole. Without an
        // opening sign nothing is skipped, and an unclosed part ends with the text.
        for (std::size_t depth = 0; sign() == opening || depth; take(1)) {
            if (!sign()) return;
            depth += sign() == opening;
            depth -= sign() == closing;
        }
    }
    void skip_sign() { take(sign() != 0); }

  private:
    static bool is_in_word(char16_t unit) {
        // Names the signs that end a word instead of the letters that form one, so characters such
        // as $, # and - belong to names.
        return unit > u' ' &&
               std::u16string_view(u"()[]{}.,=/\"'`:;").find(unit) == std::u16string_view::npos;
    }
    // The length must not exceed what is left: substr cuts it, but at_ grows by the full length,
    // and substr throws beyond the end.
    std::u16string_view take(std::size_t length) {
        std::u16string_view taken = text_.substr(at_, length);
        at_ += length;
        skip_blanks();
        return taken;
    }
    void skip_blanks() {
        // Blanks and comments can alternate, so this repeats until neither is found.
        for (;;) {
            at_ = std::min(text_.find_first_not_of(u" \t\r\n\uFEFF", at_), text_.size());
            const std::u16string_view begins = text_.substr(at_, 2);
            // A comment that isn't closed runs to the end of the text: with 10 units, the npos of
            // the search is cut to 8, and 8 + 2 gives 10.
            if (begins == u"//")
                at_ = std::min(text_.find(u'\n', at_), text_.size());
            else if (begins == u"/*")
                at_ = std::min(text_.find(u"*/", at_ + 2), text_.size() - 2) + 2;
            else
                return;
        }
    }

    std::u16string_view text_;
    std::size_t at_ = 0;
};

// Takes apart the first line of a script. owner and name are copies, but parameters are views into
// the text, which must stay alive as long as they are used.
struct script_head {
    std::u16string owner, name;  // the owner is empty unless the script names it
    std::vector<std::u16string_view> parameters;

    explicit script_head(block_head head) {
        const bool is_global = head.take(u"global");
        // A word that isn't there changes nothing, so no access word is required.
        for (const char16_t* access : {u"public", u"private", u"protected", u"system"}) head.take(access);
        if (head.take(u"on")) {
            // In "on w_main.open" the owner is w_main and the name open. This form has no
            // parameters to read.
            owner = head.word();
            head.skip_sign();
            name = head.word();
            return;
        }
        // An event has a result only if "type" follows. "event clicked" takes "event" and goes on
        // to the name, while in "event type long changed" the type long is skipped first.
        const bool has_result = head.take(u"function") || (head.take(u"event") && head.take(u"type"));
        if (has_result)
            skip_type(head);
        else
            head.take(u"subroutine");
        name = head.word();
        // A global function belongs to a type with its own name, so that type is looked up and not
        // the current one.
        if (is_global) owner = name;
        if (head.sign() == u'(') read_parameters(head);
    }

  private:
    // Skips the name of a type and returns its last part: a type may be nested in another, or in a namespace.
    static std::u16string_view skip_type(block_head& head) {
        std::u16string_view type = head.word();
        // In "ns::item" the first pass skips one colon and sees the second, so no word is read
        // yet; the next pass skips that one and reads "item". In "outer`item" one pass does both.
        while (head.sign() == u'`' || head.sign() == u':') {
            head.skip_sign();
            if (head.sign() != u':') type = head.word();
        }
        // A type may carry a part in braces, as in decimal{2}, or be an array; neither belongs to
        // its name.
        head.skip_enclosed(u'{', u'}');
        head.skip_enclosed(u'[', u']');
        return type;
    }
    void read_parameters(block_head& head) {
        do {
            // Skips the opening bracket on the first pass and a comma on later ones. From "(ref
            // long a[], string b)" come the types long and string; the names are dropped.
            head.skip_sign();
            if (!head.take(u"ref")) head.take(u"readonly");
            const std::u16string_view type = skip_type(head);
            // Empty brackets give an empty type, which must not count as a parameter, or the
            // comparison of counts in has_parameters would fail.
            if (!type.empty()) parameters.push_back(type);
            head.word();
            head.skip_enclosed(u'[', u']');
        } while (head.sign() == u',');
    }
};

bool has_name(const ob_group* group, const ob_prototype& prototype, const script_head& head) {
    return name_equal()(plain_name(group, prototype), head.name);
}
bool has_parameters(COB_THIS* session, ob_group* group, const ob_prototype& prototype,
                    const script_head& head) {
    const ob_prototype_argument* arguments = arguments_of(group, prototype);
    // Comparing the counts first also keeps the loop below within the arguments of the prototype.
    if (prototype.argument_count() != head.parameters.size()) return false;
    for (std::size_t i = 0; i < head.parameters.size(); ++i) {
        // Types are compared by name as written in the text. One that has no name counts as
        // different.
        const char16_t* name = ot_get_class_name(session, group, arguments[i].type);
        if (!name || !name_equal()(name, head.parameters[i])) return false;
    }
    return true;
}

// Collects the blocks per owner first and stores them afterwards. The order of the blocks matters:
// current_ is the type named last, and latest_ is the owner that a continuation adds to.
class distribution {
  public:
    distribution(COB_THIS* session, ob_group* group, char16_t** texts, const ob_source_block* blocks,
                 std::uint32_t count)
        : session_(session), group_(group), texts_(texts, count), blocks_(blocks, count) {}

    // Nothing changes unless each block has an owner.
    bool run() {
        for (std::size_t i = 0; i < blocks_.size(); ++i) {
            if (!texts_[i]) continue;
            // A continuation keeps the owner of the block before it. If it comes first, latest_ is
            // still empty and the whole run is refused.
            if (blocks_[i].kind != source_continuation) latest_ = owner_of(blocks_[i].kind, texts_[i]);
            if (!latest_.text) return false;
            given_[latest_.text].first = latest_.length;
            // Blocks with the same owner are joined in their order, with nothing put between them.
            given_[latest_.text].second += texts_[i];
        }
        return !given_.empty() && give();
    }

  private:
    // Points to the fields of a record that hold a text and its length. A null text means that no
    // owner was found, which makes run fail.
    struct place {
        char16_t** text = nullptr;
        std::uint32_t* length = nullptr;
    };

    bool give() {
        for (auto& [text, given] : given_) {
            // The stored length counts the closing zero, so a text of 3 units gets length 4.
            char16_t* whole = shr_heap_strdup(session_->heap, given.second.c_str(), group_->subpool);
            if (!whole) return false;
            *text = whole;
            *given.first = static_cast<std::uint32_t>(given.second.size()) + 1;
        }
        // Frees the blocks after the last copy is made, and clears the caller's pointers so that
        // they aren't used or freed again. The blocks must come from the session's heap.
        for (char16_t*& each : texts_) shr_heap_free(session_->heap, std::exchange(each, nullptr));
        return true;
    }

    place owner_of(std::uint32_t kind, const char16_t* text) {
        block_head head(text);
        switch (kind) {
            case source_declaration: return source_of(first_of_kind(kind_initialization_text));
            case source_namespaces: return variables_of(first_of_kind(kind_initialization_text));
            case source_variables: return source_of(type(head.take(u"shared") ? u"_sharsrc" : u"_globsrc"));
            case source_type:
                if (!head.take(u"global")) head.take(u"system");
                head.take(u"type");
                // Later blocks without an owner of their own go to this type. If the name is
                // unknown, current_ becomes null, and such blocks are refused instead of going to
                // the type before.
                return source_of(current_ = type(std::u16string(head.word())));
            case source_prototypes:
                return current_ ? place{&current_->prototype_text, &current_->prototype_text_length}
                                : place{};
            case source_instance_variables: return variables_of(current_);
            case source_forward_prototypes:
                return current_ ? place{&current_->third_text, &current_->third_text_length} : place{};
            // The script gets the head at its start, since no word has been taken from it in this
            // case.
            default: return script_of(kind == source_event, script_head(head));
        }
    }
    static place source_of(ob_class_entry* record) {
        return record ? place{&record->source, &record->source_length} : place{};
    }
    static place variables_of(ob_class_entry* record) {
        return record ? place{&record->instvar_text, &record->instvar_text_length} : place{};
    }

    ob_class_entry* type(const std::u16string& name) {
        // ob_get_class_entry receives the address of this copy, so group_ keeps its value whatever
        // the call does.
        ob_group* group = group_;
        const ob_class_id found = ob_type_reference(session_, group, name.c_str());
        return found == no_class ? nullptr : ob_get_class_entry(session_, &group, found);
    }
    ob_class_entry* first_of_kind(type_kind kind) {
        ob_class_entry* found = nullptr;
        for_each_declared_type(group_, [&](ob_class_entry& each) {
            if (each.header->kind() == kind) found = &each;
            // False ends the walk, so the first type of the kind is the one returned.
            return !found;
        });
        return found;
    }

    // Finds the script that a block belongs to. Functions of one name are told apart by their parameters;
    // where these are written differently, blocks follow the order of the declarations.
    place script_of(bool is_event, const script_head& head) {
        // A script that names no owner belongs to the type whose blocks are being read.
        ob_class_entry* record = head.owner.empty() ? current_ : type(head.owner);
        if (!record) return {};
        ob_routine *fitting = nullptr, *next = nullptr;
        for_each_own_routine(*record, [&](const ob_prototype& prototype, ob_routine* routine) {
            // A routine that already has a text in given_ is passed over. Take f(long) and
            // f(string) whose blocks match neither by type: the first block gets the first f, and
            // the second block gets the other one.
            if (!routine || routine->header->state != 1 || prototype.is_event() != is_event ||
                given_.contains(&routine->source) || !has_name(group_, prototype, head))
                return true;
            // Remembers the first routine with the right name, for the case that no parameters
            // fit.
            if (!next) next = routine;
            if (has_parameters(session_, group_, prototype, head)) fitting = routine;
            return !fitting;
        });
        if (!fitting) fitting = next;
        return fitting ? place{&fitting->source, &fitting->source_length} : place{};
    }

    COB_THIS* session_;
    ob_group* group_;
    std::span<char16_t*> texts_;
    std::span<const ob_source_block> blocks_;
    ob_class_entry* current_ = nullptr;  // the type whose blocks are being read
    place latest_;
    // Keyed by the address of the text field, so blocks for one field meet in one entry; the value
    // has the matching length field and the joined text.
    std::map<char16_t**, std::pair<std::uint32_t*, std::u16string>> given_;
};

}  // namespace

std::uint32_t objmgr::likeness_of_script(COB_THIS* session, ob_group* group, const ob_prototype& prototype,
                                         const char16_t* text) {
    // Gives 0 for another name, 1 if just the name fits and 2 if the parameters fit too, so a
    // caller can pick the highest.
    const script_head head{block_head(text)};
    return has_name(group, prototype, head) ? 1 + has_parameters(session, group, prototype, head) : 0;
}

bool objmgr::has_source_texts(const ob_group* group) {
    // The inner functions return true while no text is found. The first text stops the walk with
    // false, which is turned round into the answer.
    return !for_each_declared_type(group, [](ob_class_entry& each) {
        return !each.source && !each.instvar_text && !each.prototype_text &&
               for_each_own_routine(each, [](const ob_prototype&, const ob_routine* routine) {
                   return !routine || !routine->source;
               });
    });
}

bool objmgr::is_structure(const ob_group* group, const ob_class_entry& record) {
    constexpr ob_class_id structure_class = system_type::structure::id;
    // The ancestor must be given in the group's own numbering, because it is looked up in this
    // group's type table next.
    if (record.header->kind() != kind_class || !record.ext || !is_group_class(record.ext->ancestor))
        return false;
    const ob_lookup_entry* ancestor = group->type_entry(record.ext->ancestor);
    if (!ancestor || ancestor->reference_kind() != 1) return false;
    // The value of the ancestor's entry is an index into the symbols, cut to 16 bits. It is
    // compared with the count before it is used, and the symbol's type tells whether the ancestor
    // is the structure class.
    auto symbol = static_cast<std::uint16_t>(ancestor->value.bits);
    return symbol < group->symbols->count && group->symbols->entries[symbol].type == structure_class;
}

// Returns 0 on success and 4 otherwise. On success the passed texts have been freed and their
// pointers set to null; if a block has no owner, they are left as they were.
std::uint32_t ob_distribute_source_blocks(COB_THIS* session, ob_group* group, char16_t** texts,
                                          const ob_source_block* blocks, std::uint32_t count) {
    return distribution(session, group, texts, blocks, count).run() ? 0 : 4;
}

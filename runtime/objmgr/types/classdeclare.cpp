// Declaring, renaming and deleting classes, as the development tools do it. A nested class is also a field of
// its outer class, with the same name, and the two stay together.
#include <algorithm>
#include <string>

#include "classplace.h"
#include "objmgr/fields.h"
#include "objmgr/linker.h"
#include "objmgr/tracecategories.h"

using namespace objmgr;

namespace {

// Works on a copy, so the caller's text stays as it was. The copy is built directly from the
// pointer, so name must not be null.
std::u16string lower(const char16_t* name) {
    std::u16string text = name;
    shr_text_lower(text.data());
    return text;
}

// The ancestor is given by name and looked up first, because the new type must record the id that
// the ancestor has in this group, not one from elsewhere. If the ancestor lives in a library, this
// lookup also gives the group an id for it.
ob_class_hndl declare(COB_THIS* session, std::uint16_t group_id, const char16_t* name,
                      const char16_t* ancestor_name, ob_class_id outer) {
    // A failure still carries the group's id; only the class part is no_class, so callers must
    // test that part and not compare with no_handle.
    const ob_class_hndl failed = class_handle(group_id, no_class);
    ob_group* group = find_group(session, group_id);
    // The ancestor's name is null when the caller could not name the ancestor it was given.
    if (!group || !ancestor_name) return failed;
    std::uint32_t status;
    constexpr std::uint16_t level_ancestor = 0, kind_bits = 2;
    ob_class_id ancestor = ob_get_local_class(session, group, ancestor_name, level_ancestor, &status);
    if (ancestor == no_class) return failed;
    std::u16string own_name = lower(name);
    std::uint32_t error;
    ob_class_id made =
        ob_type_declare(session, group, own_name.c_str(), kind_bits, kind_class, ancestor, outer, 0, &error);
    // The field comes second because its type is the id just made. Here 0 means success, while
    // ob_type_field_rename, used further down, answers 0 for failure.
    if (made != no_class && outer != no_class &&
        ob_type_field_add(session, group, outer, own_name.c_str(), made) != 0)
        return failed;
    return class_handle(group_id, made);
}

// The forward declarations of a group's classes: "forward", a block "type NAME ... end type" for each, and
// "end forward". What stands between the blocks goes when one is taken out.
class forward_text {
  public:
    // Keeps only a view, so the text must outlive this object.
    explicit forward_text(std::u16string_view text) : text_(text) {}

    // Copies what stands before the first block, then each block whose name differs, and closes
    // with a new last line. From "forward", blocks a and b, "end forward", without(u"a") gives
    // "forward", block b, "end forward". Text that has no block at all comes back unchanged.
    std::u16string without(std::u16string_view name) const {
        std::size_t block = text_.find(opening);
        std::u16string kept(text_.substr(0, block));
        if (block == text_.npos) return kept;
        // The search goes on behind the closing words of the last block, so nothing within a block
        // is taken for the start of another.
        for (; block != text_.npos; block = text_.find(opening, block)) {
            std::size_t end = text_.find(closing, block);
            if (end == text_.npos) return kept.append(text_.substr(block));  // cut off: stays as it is
            end += closing.size();
            std::u16string_view whole = text_.substr(block, end - block);
            // The text between blocks is not copied, so every block that stays needs a line break
            // of its own.
            if (!name_equal()(declared_name(whole), name)) kept.append(whole).append(u"\r\n");
            block = end;
        }
        // Whatever followed the last block has been left out, the old last line included, so that
        // line is written anew.
        return kept + u"end forward";
    }

  private:
    static constexpr std::u16string_view opening = u"type ", closing = u"end type", blanks = u" \t\r\n";

    // For "type  w_main from window" the search starts at index 5, finds the name at index 6 and
    // cuts it at the next blank, which gives "w_main". If only blanks follow, the search yields
    // npos; the minimum turns that into the block's size, as remove_prefix must not go beyond the
    // end.
    static std::u16string_view declared_name(std::u16string_view block) {
        block.remove_prefix(std::min(block.find_first_not_of(blanks, opening.size()), block.size()));
        return block.substr(0, block.find_first_of(blanks));
    }

    std::u16string_view text_;
};

// The forward declarations are kept as the source text of the class "_initsrc". A group without
// that class or without that text has nothing to forget, and the function returns quietly.
void forget_forward_declaration(COB_THIS* session, ob_group* group, const char16_t* name) {
    ob_class_id holder = ob_type_reference(session, group, u"_initsrc");
    std::uint32_t length = 0;
    const char16_t* text =
        holder == no_class ? nullptr : ob_get_class_source(session, group, holder, &length);
    if (!text || !name) return;
    std::u16string rest = forward_text(text).without(name);
    // The new text goes over as a heap copy, since rest ends with this function. If the copy
    // cannot be made, the old source stays in place. The length passed includes the terminating
    // zero, hence the 1.
    if (char16_t* copy = shr_heap_strdup(session->heap, rest.c_str(), group->subpool))
        ob_set_class_source(session, group, holder, copy, static_cast<std::uint32_t>(rest.size() + 1));
}

// Lists a class behind those that are nested in it; once, even when damaged classes are nested in each other.
void list_with_nested(ob_group* group, ob_class_id class_id, const std::vector<ob_class_id>& candidates,
                      std::vector<ob_class_id>& visited, std::vector<ob_class_id>& listed) {
    // Marked before the candidates are tried: if B and C each name the other as outer class, the
    // call for C finds B already visited and stops. Marking afterwards would recurse without end.
    visited.push_back(class_id);
    for (ob_class_id candidate : candidates) {
        const ob_class_entry* record = class_place{group, candidate}.record();
        if (record && record->ext && record->ext->outer_class == class_id &&
            std::find(visited.begin(), visited.end(), candidate) == visited.end())
            list_with_nested(group, candidate, candidates, visited, listed);
    }
    // Added after the recursion, so with C in B and B in A the list reads C, B, A.
    listed.push_back(class_id);
}

}  // namespace

// Both ancestor and outer are ids of the group group_id. The ancestor is turned into its name
// because the shared declare looks it up by name.
ob_class_hndl ob_class_declare(COB_THIS* session, std::uint16_t group_id, const char16_t* name,
                               ob_class_id ancestor, ob_class_id outer) {
    shr::trace_scope trace(session->trace, trace::classes, "ob_class_declare");
    trace_line(session, trace::classes, "Class : %s\n", name);
    const char16_t* ancestor_name = place_of(session, class_handle(group_id, ancestor)).name();
    return declare(session, group_id, name, ancestor_name, outer);
}

// Here the ancestor may belong to another group, where its id means nothing to group_id. Its
// qualified name is what both groups can understand; outer is still an id of group_id.
ob_class_hndl ob_class_declare_inh(COB_THIS* session, std::uint16_t group_id, const char16_t* name,
                                   ob_class_hndl ancestor, ob_class_id outer) {
    shr::trace_scope trace(session->trace, trace::classes, "ob_class_declare_inh");
    trace_line(session, trace::classes, "Class : %s\n", name);
    const char16_t* ancestor_name =
        ob_get_full_qualified_typename(session, group_of(ancestor), class_of(ancestor));
    return declare(session, group_id, name, ancestor_name, outer);
}

ob_class_hndl ob_class_reference(COB_THIS* session, std::uint16_t group_id, const char16_t* name) {
    shr::trace_scope trace(session->trace, trace::classes, "ob_class_reference");
    if (group_id == no_index) return no_handle;
    std::u16string wanted = lower(name);
    // Drops the namespace: "sys::thing" becomes "thing". Without a colon rfind gives npos, and
    // npos + 1 wraps to 0, so nothing is erased.
    wanted.erase(0, wanted.rfind(u':') + 1);
    return class_handle(group_id, ob_type_reference(session, find_group(session, group_id), wanted.c_str()));
}

ob_flag ob_class_rename(COB_THIS* session, ob_class_hndl handle, const char16_t* new_name) {
    class_place place = place_of(session, handle);
    const char16_t* name = place.name();
    if (!name) return 0;
    trace_line(session, trace::classes, "Old Class : %s, New Class : %s\n", name, new_name);
    // The old name is copied before the rename, because name points to text held elsewhere that
    // the rename may replace, and it is needed again for the field.
    std::u16string old_name = name, own_name = lower(new_name);
    if (!ob_type_rename(session, place.group, place.id, own_name.c_str())) return 0;
    // A class that is not nested has no field to keep in step, so the rename of the type is all
    // there is to do.
    ob_class_id outer = ob_get_nested_class(session, place.group, place.id);
    if (outer == no_class ||
        !ob_type_field_rename(session, place.group, outer, old_name.c_str(), own_name.c_str()))
        return 1;
    // The ancestor's type of the old name was hidden until now.
    return ob_set_inherited_type_by_name(session, old_name.c_str(), place.group, outer) == 0;
}

void ob_class_delete(COB_THIS* session, ob_class_hndl handle) {
    class_place place = place_of(session, handle);
    if (!place.name()) return;
    ob_class_id outer = ob_get_nested_class(session, place.group, place.id);
    // The field goes first, while the type still exists to supply its name.
    if (outer != no_class) ob_type_field_delete(session, place.group, outer, place.name());
    ob_type_delete(session, place.group, place.id);
}

void ob_class_delete_and_withinclass(COB_THIS* session, ob_class_hndl handle, std::uint16_t ancestor_type) {
    class_place place = place_of(session, handle);
    if (!place.group) return;
    std::uint32_t count = 0;
    shr::heap_owner types(session->heap,
                          ob_get_classes_within_group(session, place.group->id, ancestor_type, &count));
    std::vector<ob_class_id> candidates, visited, listed;
    // The ids are copied out, so the walk does not depend on the array of types once classes start
    // to disappear.
    for (std::uint32_t i = 0; i < count; ++i) candidates.push_back(types.get()[i].class_id);
    list_with_nested(place.group, place.id, candidates, visited, listed);
    // Nested classes come first in the list, so each one can still find its outer class and remove
    // its field there. The forward declaration is removed before the class, as its name cannot be
    // read afterwards.
    for (ob_class_id each : listed) {
        forget_forward_declaration(session, place.group, class_place{place.group, each}.name());
        ob_class_delete(session, class_handle(place.group->id, each));
    }
}

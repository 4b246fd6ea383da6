// Copies of groups. What the original would write to a library is read as a group of its own, so a copy has
// all that the original has: code with its constants, variables with their present values, links to other
// groups.
#include "groups.h"
#include "objmgr/companions.h"
#include "objmgr/editing.h"
#include "objmgr/loader.h"
#include "objmgr/names.h"
#include "objmgr/openentry.h"
#include "objmgr/properties.h"
#include "objmgr/tracecategories.h"
#include "shr/text.h"

namespace {

// The texts of a class, each with its length.
constexpr struct {
    // Pointers to members keep each text paired with its length, so the loop in copy_texts sets
    // both from one row. It handles just the pairs that have a row here.
    char16_t* ob_class_entry::*text;
    std::uint32_t ob_class_entry::*length;
} class_texts[] = {
    {&ob_class_entry::source, &ob_class_entry::source_length},
    {&ob_class_entry::instvar_text, &ob_class_entry::instvar_text_length},
    {&ob_class_entry::prototype_text, &ob_class_entry::prototype_text_length},
    {&ob_class_entry::third_text, &ob_class_entry::third_text_length},
};

// Works in two passes over one buffer: first the group itself is written to image_ and read back,
// then its property list. Each write empties the buffer, so what it holds must have been read
// before the next write begins.
class group_copy {
  public:
    group_copy(COB_THIS* session, ob_group* original) : session_(session), original_(original) {}

    // Returns null when memory runs out, or when the original is too large to be stored.
    ob_group* make() {
        // The record comes first because the other two steps fill it in. When one of them fails,
        // the partly filled copy is deleted here, so the caller gets a finished group or null.
        ob_group* copy = copy_record();
        if (!copy) return nullptr;
        if (copy_texts(copy) && copy_properties(copy)) return copy;
        ob_del_group_structure(session_, copy);
        return nullptr;
    }

  private:
    template <typename Write>
    bool write(Write write) {
        image_.clear();
        objmgr::library_aside aside(session_);
        session_->entry->image = &image_;
        bool written = write();
        // Done whether or not the writing succeeded, so that a later write to the entry does not
        // still go into image_.
        session_->entry->image = nullptr;
        return written;
    }
    template <typename Read>
    auto read(Read read) {
        // Lives until read() has delivered its result, so the whole reading runs under it.
        objmgr::library_aside aside(session_);
        // The entry reads straight from the vector's memory; image_ must not change or grow before
        // read() has returned.
        session_->entry->buffer = image_.data();
        session_->entry->size = static_cast<std::uint32_t>(image_.size());
        return read();
    }

    ob_group* copy_record() {
        // The original's mark is kept and put back even after a failed write, so making a copy
        // does not alter whether the original counts as unsaved.
        std::uint32_t unsaved = original_->unsaved;
        bool written = write([this] { return ob_group_write(session_, original_) == group_ok; });
        original_->unsaved = unsaved;
        if (!written) return nullptr;
        return read([this] {
            std::uint32_t status;
            // The copy is read under the original's entry name and id; ob_copy_group gives it its
            // own name afterwards.
            return ob_group_read(session_, &status, original_->entry_name, u"", original_->id);
        });
    }

    bool copy_properties(ob_group* copy) {
        // Set before anything can fail, so the copy has a defined value here on every return. A
        // null from load_group_properties means two things: if the original is marked as having no
        // list, there is nothing to copy and the result is true, otherwise loading failed.
        copy->properties = no_property_list;
        ob_group_properties* properties = objmgr::load_group_properties(session_, original_);
        if (!properties) return original_->properties == no_property_list;
        if (!write([&] { return ob_write_group_properties(properties, session_) == status::ok; }))
            return false;
        ob_group_properties* copied = read([&] { return objmgr::read_group_properties(session_, copy); });
        // A null list leaves the marker in place and turns into false, which makes make() delete
        // the copy.
        if (copied) copy->properties = copied;
        return copied;
    }

    // A null text counts as success and leaves the copy's field as it is; false means only that a
    // text was there and could not be duplicated.
    bool copy_text(const char16_t* text, char16_t*& copy, shr_subpool subpool) {
        if (text) copy = shr_heap_strdup(session_->heap, text, subpool);
        return !text || copy;
    }
    bool copy_texts(const ob_class_entry& from, ob_class_entry& to, shr_subpool subpool) {
        for (const auto& each : class_texts) {
            to.*each.length = from.*each.length;
            if (!copy_text(from.*each.text, to.*each.text, subpool)) return false;
        }
        // Routines are paired by position, as classes are below: routine i of the copy gets the
        // text of routine i of the original. This relies on writing and reading keeping their
        // number and order.
        for (std::uint32_t i = 0; to.routines && i < to.routines->count; ++i) {
            const ob_routine& routine = from.routines->routines[i];
            to.routines->routines[i].source_length = routine.source_length;
            if (!copy_text(routine.source, to.routines->routines[i].source, subpool)) return false;
        }
        return true;
    }
    bool copy_texts(ob_group* copy) {
        const ob_type_descript* types = copy->types->descriptors;
        for (std::uint32_t i = 0; i < types->used; ++i)
            if (!copy_texts(*original_->types->descriptors->records[i], *types->records[i], copy->subpool))
                return false;
        return true;
    }

    COB_THIS* session_;
    ob_group* original_;
    std::vector<std::byte> image_;
};

}  // namespace

// Also renames the main class, in the group and in its declarations for other groups.
bool objmgr::name_group(COB_THIS* session, ob_group* group, const char16_t* new_name) {
    // The old name is needed after the declarations have been renamed, to look up the main class.
    // The class name is a lower-case copy, while the group keeps the case it was given: "Order"
    // names the group "Order" and its class "order".
    std::u16string old_name = group->name(), class_name = new_name;
    shr_text_lower(class_name.data());
    std::uint32_t offset = add_text(session, group->pool, new_name);
    if (offset == no_offset || !rename_declarations(session, group, old_name.c_str(), class_name.c_str()))
        return false;
    ob_class_id main = ob_type_reference(session, group, old_name.c_str());
    // A group without a class of its own name is no failure; then there is just no class to
    // rename.
    if (main != no_class && !ob_type_rename(session, group, main, class_name.c_str())) return false;
    // The name is switched last, so name() still gives the old one when an earlier step fails.
    group->name_offset = offset;
    return true;
}

ob_index ob_copy_group(COB_THIS* session, std::uint16_t group_id, const char16_t* new_name,
                       const char16_t* library) {
    shr::trace_scope trace(session->trace, trace::groups, "ob_copy_group");
    ob_group* original = find_group(session, group_id);
    if (!original) return no_index;
    trace_line(session, trace::groups, "Old Group : %s, NewGroup : %s\n", original->name(), new_name);
    const ob_group_slot& slot = session->group_table[group_id];
    // Taken from the slot before clear_place, which may clear a slot of the table.
    std::u16string entry = objmgr::renamed_entry(slot.entry_name, new_name);
    std::uint32_t compile_result = slot.compile_result;
    if (!objmgr::clear_place(session, original, library, entry.c_str())) return no_index;

    ob_group* copy = group_copy(session, original).make();
    if (!copy) return no_index;
    // Until takeGroup is called the copy belongs to this function alone, so a failed renaming has
    // to delete it.
    if (!objmgr::name_group(session, copy, new_name)) {
        ob_del_group_structure(session, copy);
        return no_index;
    }
    objmgr::keep_place_of_entry(session, original, copy);
    // The copy came out of memory and was not stored under its new name, so it has to count as
    // unsaved.
    copy->unsaved = 1;
    if (session->group_loader->takeGroup(session, copy, library, entry.c_str(), lock_none, compile_result) <
        0)
        return no_index;
    ob_touch_group_time(session, copy);
    return copy->id;
}

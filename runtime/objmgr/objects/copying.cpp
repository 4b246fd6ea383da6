// Copies of structures, and of what they hold, that run no script and raise no error.
#include <algorithm>
#include <cstring>
#include <span>

#include "objectparts.h"
#include "objmgr/activities.h"
#include "objmgr/arrays.h"
#include "objmgr/objects.h"
#include "objmgr/plainvalues.h"
#include "shr/datetime.h"
#include "shr/decimal.h"
#include "spareobjects.h"
#include "values/lastingtexts.h"
#include "values/numbers.h"

namespace {

using contents = OB_RUNTIME_CLASS::contents;

// The bits of such a record name neither an array nor a heap cell, so copying the record copies
// the value. Arrays are tested apart from the storage kind.
inline bool is_inline_value(const value_record& value) {
    return !value.is_array() && value.kind() != storage_kind::heap;
}
// Returns type and flags as one number.
inline std::uint32_t form_of(const value_record& value) {
    // One 32-bit read covers both 16-bit members, so this relies on the type lying directly behind
    // the flags in value_record.
    std::uint32_t form;
    std::memcpy(&form, &value.flags, sizeof form);
    return form;
}

// Checks whether an object holds only cells, structures and arrays of these, which can simply be copied.
class plain_search {
  public:
    bool has_plain_fields(const OB_OBJECT* object) {
        // An object without a runtime class is refused before the cast, as it can't be taken for a
        // local one. The depth limit bounds the recursion through is_plain().
        if (depth_ > deepest_plain_structure || !object->runtime_class) return false;
        const auto* local = static_cast<const OB_OBJECT_LOCAL*>(object);
        // An object with a parent is refused. The fields are looked at one by one only if the
        // class may hold anything; otherwise the class itself answers.
        return !local->parent && (local->runtime_class->holds != contents::anything ||
                                  are_plain({local->fields, local->field_count}));
    }

  private:
    bool are_plain(std::span<const value_record> all) {
        return std::all_of(all.begin(), all.end(),
                           [this](const value_record& each) { return is_plain(each); });
    }
    bool is_plain(const value_record& value) {
        // Empty bits lead nowhere, so they count as plain whatever the type is.
        if (!value.bits || is_inline_value(value)) return true;
        if (value.is_array()) return has_plain_items(*value.pointer<ob_array>());
        // A null value that still has a cell is refused here, which leaves it to the general way
        // of copying.
        if (!holds_structure(value)) return values::has_plain_cell(value) && !value.is_null();
        // The depth grows only while a nested structure is searched, so neighbouring fields don't
        // add up: two structures side by side both count as one level.
        ++depth_;
        const bool plain = has_plain_fields(value.pointer<OB_OBJECT>());
        --depth_;
        return plain;
    }
    bool has_plain_items(const ob_array& array) {
        if (!array.may_own_cells()) return true;
        for (std::uint32_t i = 0; i < array.size();) {
            // Items are reached by runs, and the index moves on by the length of the run just
            // checked.
            const std::span<value_record> run = array.run(i);
            if (!are_plain(run)) return false;
            i += static_cast<std::uint32_t>(run.size());
        }
        return true;
    }

    int depth_ = 0;
};

// Whether nothing but its one holder refers to the object.
inline bool is_known_to_holder_alone(const OB_OBJECT_LOCAL& object) {
    // An underlying object would be a second way to reach the data, so it rules this out as a
    // second holder does.
    return object.is_held_once() && object.phase == OB_OBJECT_LOCAL::life::alive && !object.underlying;
}
// Tells whether the object's fields may be overwritten in place where otherwise a new object would
// replace it.
inline bool is_replaced_unseen(COB_THIS* session, const OB_OBJECT_LOCAL& object) {
    return is_known_to_holder_alone(object) && !session->shared_operands &&
           objmgr::come_and_go_unseen(session, object.runtime_class);
}

// Copies a text into the block of the old one, if it has room. Lasting texts are shared.
inline bool take_text(COB_THIS* session, value_record& to, char16_t* text) {
    auto* cell = to.pointer<char16_t>();
    // With the same text on both sides there is nothing to copy, and the block must not be freed
    // below.
    if (cell == text) return true;
    if (values::is_lasting(text)) {
        // A lasting text doesn't belong to the value that points to it, so only an own block is
        // freed before the pointer changes.
        if (!values::is_lasting(cell)) shr_heap_free(session->heap, cell);
        return to.set_pointer(text), true;
    }
    const shr_block_measure room = shr_heap_measure(cell), length = shr_heap_measure(text);
    // The size is in bytes, the number in characters without the final zero. A block of 20 bytes
    // has room for 10 characters: a text of 9 fits with its zero, one of 10 is refused.
    if (!room.number || !length.number || *length.number >= room.size / sizeof(char16_t)) return false;
    std::memcpy(cell, text, (*length.number + 1) * sizeof(char16_t));
    *room.number = *length.number;
    return true;
}

// Copies the contents of a cell into the cell of a value of the same type.
[[gnu::always_inline]] inline bool take_cell(COB_THIS* session, value_record& to, const value_record& from) {
    // Both values must have a cell and the same type, which take_value() checks before the call.
    void *cell = to.pointer<void>(), *other = from.pointer<void>();
    switch (from.type) {
        case type_string: return take_text(session, to, from.pointer<char16_t>());
        case type_double:
        case type_longlong: std::memcpy(cell, other, sizeof(double)); return true;
        case type_decimal: numbers::copy_decimal(cell, other); return true;
        case type_date:
        case type_time:
        case type_datetime: std::memcpy(cell, other, sizeof(shr_datetime)); return true;
        // Types without a case here go on to take_other_value().
        default: return false;
    }
}

// Copies an array to a value that has one. Returns false when plain copying can't do it; the value is valid
// in any case.
bool take_array(COB_THIS* session, value_record& to, const value_record& from) {
    auto *former = to.pointer<ob_array>(), *array = from.pointer<ob_array>();
    if (!former || !array || to.is_null() || from.is_null()) return false;
    // The first attempt reuses the items of the old array. If it fails midway, some items are
    // already new, but the whole copy made next replaces them all.
    if (values::take_items(session, *former, *array)) return true;
    ob_array* copy = values::copy_plain_array(session, *array);
    if (!copy) return false;
    // The old array is released only after the copy exists. If it can't be freed plainly, the
    // value keeps it and the copy is dropped.
    if (values::free_plain_array(session, former)) return to.set_pointer(copy), true;
    ob_free_array(session, copy);
    return false;
}

bool take_structure(const value_record& to, const value_record& from) {
    auto *structure = to.pointer<OB_OBJECT_LOCAL>(), *other = from.pointer<OB_OBJECT_LOCAL>();
    // The value itself stays as it is, since the structure it points to takes over the fields.
    return structure && other && !to.is_null() && !from.is_null() && structure->take_values(*other);
}

[[gnu::noinline]] bool take_other_value(COB_THIS* session, value_record& to, const value_record& from) {
    // References come first: they share the object, so they must not reach the copying of
    // structures below.
    if (values::refers_to_object(from)) return values::refer_to_same(to, from);
    if (from.is_array()) return take_array(session, to, from);
    if (holds_structure(from)) return take_structure(to, from);
    if ((from.bits && from.is_null()) || (to.bits && to.is_null())) return false;
    const bool is_cell = from.bits && !is_inline_value(from), had_cell = to.bits && !is_inline_value(to);
    void* cell = to.pointer<void>();
    // The copy is made before the field changes, so a failure leaves the field with its former
    // value.
    void* copy = is_cell ? values::copy_of_cell(session, from) : nullptr;
    if (is_cell && !copy) return false;
    to = from;
    if (is_cell) to.set_pointer(copy);
    if (had_cell) shr_heap_free(session->heap, cell);
    return true;
}

// Copies the value of a field without running a script. Returns false when that is not possible; the field
// has a valid value in any case.
[[gnu::always_inline]] inline bool take_value(COB_THIS* session, value_record& to, const value_record& from) {
    constexpr std::uint16_t shape = value_flag::storage | value_flag::array | value_flag::null;
    // Records that differ in type or any flag take the slow way. Below this line, what is known of
    // the flags of one side holds for the other.
    if (form_of(to) != form_of(from)) return take_other_value(session, to, from);
    if (is_inline_value(from)) return to = from, true;
    // The shape must be heap storage without the array and null flags, and both cells must exist,
    // since take_cell() writes through both pointers.
    const bool are_cells = (from.flags & shape) == (value_word::heap & shape) && to.bits && from.bits;
    return (are_cells && take_cell(session, to, from)) || take_other_value(session, to, from);
}

}  // namespace

static inline bool is_copied_by_fields(COB_THIS* session, const OB_RUNTIME_CLASS* its_class) {
    // The place found may belong to another class, so its class is compared before its flag is
    // believed.
    const ob_spare_objects& known = objmgr::place_of_spares(session, its_class);
    return its_class->holds != contents::anything ||
           (known.its_class == its_class && known.is_copied_by_fields);
}

// Structures with other fields than plain ones are refused, since they may hold the array itself.
bool objmgr::can_take_items(const ob_array& to, const ob_array& from) {
    // A record without bits lets the tests for values be asked about the items' declared type and
    // flags.
    const value_record item{0, from.item_flags, from.item_type};
    const bool lead_nowhere = !from.size() || from.plain_items || values::has_plain_cell(item) ||
                              values::refers_to_object(item) ||
                              (from.structure && is_copied_by_fields(from.session, from.structure) &&
                               come_and_go_unseen(from.session, from.structure));
    // The target must own its items. Items of type any are refused even if the array is empty.
    return to.item_type == from.item_type && to.item_flags == from.item_flags &&
           to.item_group == from.item_group && to.owns_items && from.item_type != type_any && lead_nowhere;
}

static bool can_take_all(const ob_array& to, const ob_array& from) {
    return to.is_unbounded() == from.is_unbounded() && to.dimensions == from.dimensions &&
           objmgr::can_take_items(to, from);
}

bool values::take_items(COB_THIS* session, ob_array& to, const ob_array& from) {
    const std::uint32_t count = from.size();
    // The checks come before the resizing, so a refused array keeps its size.
    if (!can_take_all(to, from) || !resize_plainly(to, count)) return false;
    if (!from.is_unbounded()) std::copy_n(from.bounds(), from.dimensions, to.bounds());
    for (std::uint32_t i = 0; i < count;) {
        // The target is indexed up to the length of the source's run, so both arrays must be
        // divided into runs alike.
        const std::span<value_record> source = from.run(i), target = to.run(i);
        if (from.plain_items) std::copy(source.begin(), source.end(), target.begin());
        for (std::size_t k = 0; !from.plain_items && k < source.size(); ++k)
            if (!take_value(session, target[k], source[k])) return false;
        i += static_cast<std::uint32_t>(source.size());
    }
    return true;
}

// Nothing that the target held is released, so it must be a field not yet in use.
bool values::copy_data(COB_THIS* session, value_record& to, const value_record& from) {
    if (refers_to_object(from)) {
        // The bits start as zero, so that no pointer is in place before the reference is set up.
        to = {0, from.flags, from.type};
        return refer_to_same(to, from);
    }
    to = from;
    if (!from.bits || is_inline_value(from)) return true;
    to.set_pointer(from.is_array()         ? copy_plain_array(session, *from.pointer<ob_array>())
                   : holds_structure(from) ? from.pointer<OB_OBJECT_LOCAL>()->clone_fields()
                                           : copy_of_cell(session, from));
    // The new structure has to know the field as its holder.
    objmgr::hold_structure(to);
    // The source had bits, so zero here means that no copy could be made.
    return to.bits;
}

OB_OBJECT* OB_OBJECT_LOCAL::clone_plain() const {
    // The result is also null if the fields are plain but the copy fails, so callers can't tell
    // the two apart.
    return plain_search().has_plain_fields(this) ? clone_fields() : nullptr;
}

OB_OBJECT* objmgr::copy_unseen(const OB_OBJECT_LOCAL& object) {
    return come_and_go_unseen(object.session, object.runtime_class) ? object.clone_plain() : nullptr;
}

// Copies all fields. Both objects must have plain ones.
bool OB_OBJECT_LOCAL::take_cells(const OB_OBJECT_LOCAL& from) {
    // Both objects must have the same number of fields, as only the target's end is checked. After
    // a failure the fields before it are already new.
    const value_record* value = from.fields;
    for (value_record *to = fields, *end = to + field_count; to != end; ++to, ++value)
        if (!take_value(session, *to, *value)) return false;
    return true;
}

OB_OBJECT* OB_OBJECT_LOCAL::clone_fields() const {
    // An object with an underlying one takes no spare, because allocate_twin() has to pass the
    // underlying object on.
    if (OB_OBJECT_LOCAL* spare = underlying ? nullptr : objmgr::take_spare(session, runtime_class)) {
        if (spare->take_cells(*this)) return spare;
        // The fields of a spare hold valid values even after a failed copy, so all of them are
        // released.
        objmgr::free_object(spare, field_count);
    }
    OB_OBJECT_LOCAL* copy = allocate_twin();
    // Fields from i on are not written yet and must not be released. If field 3 fails, only fields
    // 0, 1 and 2 are.
    for (std::uint32_t i = 0; copy && i < field_count; ++i)
        if (!values::copy_data(session, copy->fields[i], fields[i]))
            return objmgr::free_object(copy, i), nullptr;
    return copy;
}

bool OB_OBJECT_LOCAL::take_values(const OB_OBJECT_LOCAL& from) {
    // The class test also ensures equal field counts for take_cells(). Taking over its own values
    // succeeds without a copy.
    return runtime_class == from.runtime_class && is_copied_by_fields(session, runtime_class) &&
           is_replaced_unseen(session, *this) && (this == &from || take_cells(from));
}

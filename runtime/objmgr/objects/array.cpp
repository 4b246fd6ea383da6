// Descriptors of arrays and the memory of their items.
#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "objectparts.h"
#include "objmgr/arrays.h"
#include "objmgr/calls.h"
#include "objmgr/fields.h"
#include "objmgr/loader.h"
#include "objmgr/nocollection.h"
#include "objmgr/plainvalues.h"
#include "objmgr/prepareditems.h"
#include "objmgr/tracecategories.h"
#include "spareobjects.h"
#include "values/assign.h"

#include <cassert>

namespace {

using objmgr::plain_item;

std::nullptr_t fail(COB_THIS* session, std::uint32_t message) {
    rt_error(session, message);
    return nullptr;
}

// Whether the range ends before its start; an empty one may end just one below it.
bool is_reversed(const ob_array_bound& bound) {
    return std::int64_t{bound.upper} < std::int64_t{bound.lower} - 1;
}

// Whether all new items are copies of one record, without memory of their own.
bool has_plain_items(COB_THIS* session, const ob_array& array) {
    value_record item{0, array.item_flags, array.item_type};
    bool is_inline = item.kind() == storage_kind::inline16 || item.kind() == storage_kind::inline32 ||
                     item.kind() == storage_kind::inline64 || item.kind() == storage_kind::inline_real;
    return array.item_callback == ob_array_item_init_callback && is_inline && !ot_type_loc(session, &item);
}

// Returns a descriptor for arrays of this item type, without size and place. Item flags without a storage
// kind get that of the type. Flags of a field's declaration are dropped: all arrays of a type are alike.
ob_array model_of(COB_THIS* session, std::uint32_t item_type, std::uint16_t item_flags,
                  std::uint16_t owns_items, ob_item_callback callback) {
    ob_array model{};
    model.item_group = group_of(item_type);
    model.item_type = class_of(item_type);
    constexpr std::uint16_t of_fields = field_flag::instance_variable | 3u << field_flag::access_shift;
    model.item_flags = item_flags & ~of_fields;
    if (!(item_flags & value_flag::storage)) model.item_flags |= ot_flags_for_type(session, item_type);
    model.session = session;
    model.item_callback = callback;
    model.owns_items = owns_items;
    model.plain_items = has_plain_items(session, model);
    return model;
}

// Makes a bounded array, whose items the caller writes. Returns null when memory runs out.
ob_array* make_bounded_quietly(const ob_array& model, shr_subpool subpool, std::uint32_t count,
                               std::span<const ob_array_bound> bounds) {
    std::size_t head = sizeof(ob_array) + bounds.size_bytes();
    void* block =
        shr_heap_alloc(model.session->heap, head + std::size_t{count} * sizeof(value_record), subpool);
    if (!block) return nullptr;
    auto* array = new (block) ob_array(model);
    array->shape = 0;
    array->subpool = subpool;
    array->count = count;
    array->dimensions = static_cast<std::uint16_t>(bounds.size());
    array->items = reinterpret_cast<value_record*>(static_cast<std::byte*>(block) + head);
    std::copy(bounds.begin(), bounds.end(), array->bounds());
    return array;
}

ob_array* make_bounded(const ob_array& model, shr_subpool subpool, std::uint32_t count,
                       std::span<const ob_array_bound> bounds) {
    if (std::any_of(bounds.begin(), bounds.end(), is_reversed))
        return fail(model.session, error::boundary_exceeded);
    ob_array* array =
        count > largest_item_count ? nullptr : make_bounded_quietly(model, subpool, count, bounds);
    return array ? array : fail(model.session, error::out_of_memory);
}

// `describe` returns the descriptor, which is built in place: copying a new one would stall the processor.
template <typename Describe>
ob_array* make_unbounded_quietly(COB_THIS* session, shr_subpool subpool, Describe&& describe) {
    void* block = shr_heap_alloc(session->heap, sizeof(ob_array) + sizeof(ob_dynarray), subpool);
    if (!block) return nullptr;
    auto* array = new (block) ob_array(describe());
    objmgr::begin_unbounded(*array, session, subpool);
    // The pointers to blocks need no clearing. Machine code finds all blocks through the table.
    auto* elements = new (array->elements()) ob_dynarray;
    elements->used = elements->room = 0;
    elements->table = elements->blocks;
    return array;
}

ob_array* make_unbounded(const ob_array& model, shr_subpool subpool) {
    ob_array* array = make_unbounded_quietly(model.session, subpool, [&] { return model; });
    return array ? array : fail(model.session, error::out_of_memory);
}

void drop_blocks(COB_THIS* session, ob_dynarray& elements, std::uint32_t room) {
    const bool has_table = elements.room > ob_dynarray::near_room;
    while (elements.room > room) {
        elements.room -= (elements.room + ob_dynarray::first_block) / 2;
        shr_heap_free(session->heap, elements.at(elements.room));
    }
    if (has_table && elements.room <= ob_dynarray::near_room)
        shr_heap_free(session->heap, std::exchange(elements.table, elements.blocks));
}

// Makes a table of its own for the pointers to blocks, when the descriptor has no room for more.
bool add_table(ob_array& array) {
    constexpr std::size_t most = ob_dynarray::last_bit - ob_dynarray::first_bit + 1;
    ob_dynarray& elements = *array.elements();
    void* table = shr_heap_alloc(array.session->heap, most * sizeof(std::uintptr_t), array.subpool);
    if (!table) return false;
    elements.table = static_cast<std::uintptr_t*>(table);
    std::copy(std::begin(elements.blocks), std::end(elements.blocks), elements.table);
    return true;
}

bool add_block(ob_array& array) {
    ob_dynarray& elements = *array.elements();
    const std::uint32_t size = elements.room + ob_dynarray::first_block;
    const std::size_t bytes = std::size_t{size} * sizeof(value_record);
    const std::size_t behind = elements.room ? 0 : sizeof(ob_prepared_items);
    void* block = shr_heap_alloc(array.session->heap, bytes + behind, array.subpool);
    if (!block) return false;
    if (elements.room == ob_dynarray::near_room && !add_table(array)) {
        shr_heap_free(array.session->heap, block);
        return false;
    }
    elements.table[ob_dynarray::block_bit(elements.room) - ob_dynarray::first_bit] =
        reinterpret_cast<std::uintptr_t>(block) - bytes;
    elements.room += size;
    if (behind) ob_prepared_items::end_in(array) = 0;
    return true;
}

bool add_blocks(ob_array& array, std::uint32_t index) {
    if (index >= largest_item_count) return false;
    ob_dynarray& elements = *array.elements();
    std::uint32_t old_room = elements.room;
    while (elements.room <= index)
        if (!add_block(array)) return drop_blocks(array.session, elements, old_room), false;
    return true;
}

// Ends lending or borrowing by an unbounded array. Returns false when memory runs out.
bool end_sharing(ob_array& array) {
    return !array.partner || values::end_lending(array.is_lending() ? array : *array.partner);
}

// Whether new items are structures that are made without running a script.
bool makes_plain_structures(const ob_array& array) {
    return array.structure && array.item_callback == ob_array_item_init_callback &&
           !array.session->development_env && OB_OBJECT_LOCAL::makes_unseen(array.session);
}

[[gnu::noinline]] bool start_other_item(const ob_array& array, value_record& place) {
    value_record item = plain_item(array);
    if (array.item_callback != ob_array_item_init_callback || item.is_null()) return false;
    if (values::refers_to_object(item)) return place = item, true;
    if (values::has_plain_cell(item))
        item.set_pointer(values::first_cell(array.session, item, array.session->value_subpool));
    else if (makes_plain_structures(array))
        item.set_pointer(OB_OBJECT_LOCAL::create_plain(array.session, array.structure));
    if (!item.bits) return false;
    place = item;
    objmgr::hold_structure(place);
    return true;
}
// Writes a new item to an empty place. Returns false when that may run a script, or memory runs out.
inline bool start_item(const ob_array& array, value_record& place) {
    if (!array.plain_items) return start_other_item(array, place);
    place = plain_item(array);
    return true;
}

// Returns the place for the next item, for which there must be room. Frees an item that was prepared there.
inline value_record& next_record(ob_array& array) {
    const std::uint32_t index = array.elements()->used;
    value_record& place = *array.elements()->at(index);
    if (index < ob_prepared_items::end_in(array) && !array.plain_items)
        shr_heap_free(array.session->heap, std::exchange(place, {}).pointer<void>());
    return place;
}

// Like next_record(), but makes room. Returns null when the next item has another index, or memory runs out.
inline value_record* next_place(ob_array& array, std::uint32_t index) {
    ob_dynarray& elements = *array.elements();
    if (index != elements.used || !end_sharing(array) ||
        (index >= elements.room && !add_blocks(array, index)))
        return nullptr;
    return &next_record(array);
}

// Makes the next item. When that fails, drops the prepared items, since next_record() has freed the first.
inline bool start_next(ob_array& array, value_record& place) {
    if (start_item(array, place)) return ++array.elements()->used, true;
    objmgr::drop_prepared_items(array);
    return false;
}

// Allocates the cell of an item; dates and times need a first value in it, numbers none.
void* new_cell(const ob_array& array, const value_record& item) {
    COB_THIS* session = array.session;
    return values::is_number_in_cell(item)
               ? shr_heap_alloc(session->heap, sizeof(shr_dec), session->value_subpool)
               : values::first_cell(session, item, session->value_subpool);
}

// Prepares as many items as the array has, within a block and within limits. Returns false when it can't.
[[gnu::noinline]] bool prepare_items(ob_array& array) {
    constexpr std::uint32_t least = 4, most = 64;
    value_record item = plain_item(array);
    ob_dynarray& elements = *array.elements();
    const std::uint32_t first = elements.used;
    if (!objmgr::can_prepare(array, item) || (first >= elements.room && !add_blocks(array, first)))
        return false;
    const std::uint32_t block_end = (2u << ob_dynarray::block_bit(first)) - ob_dynarray::first_block,
                        count = std::min(std::clamp(first, least, most), block_end - first);
    value_record* const places = elements.at(first);
    std::uint32_t made = 0;
    for (; made < count; ++made) {
        if (!array.plain_items) item.set_pointer(new_cell(array, item));
        if (!array.plain_items && !item.bits) break;
        places[made] = item;
    }
    ob_prepared_items::end_in(array) = first + made;
    return made;
}

// Returns the next item; null when it has another index, or can't be prepared.
inline value_record* take_prepared(ob_array& array, std::uint32_t index) {
    ob_dynarray& elements = *array.elements();
    if (index != elements.used || !end_sharing(array) ||
        (index >= ob_prepared_items::end_of(array) && !prepare_items(array)))
        return nullptr;
    ++elements.used;
    return elements.at(index);
}

void start_items(ob_array& array, std::uint32_t first, bool initialise) {
    value_record empty = initialise && array.plain_items ? plain_item(array) : value_record{};
    std::uint32_t end = array.size();
    for (std::uint32_t i = first; i < end;) {
        std::span<value_record> run = array.run(i);
        std::fill(run.begin(), run.end(), empty);
        i += static_cast<std::uint32_t>(run.size());
    }
    if (!initialise || array.plain_items || !array.item_callback) return;
    std::uint32_t i = first;
    while (i < end && start_item(array, *array_item(&array, i))) ++i;
    if (i == end) return;
    objmgr::no_collection meanwhile(array.session);
    // An item may run a constructor, which may change the array.
    for (; i < std::min(end, array.size()); ++i)
        if (!array.item_callback(array.session, &array, array_item(&array, i))) return;
}

}  // namespace

ob_array* ob_narray_create_static(COB_THIS* session, shr_subpool subpool, std::uint32_t count,
                                  std::uint32_t item_type, std::uint16_t item_size, std::uint16_t dimensions,
                                  const ob_array_bound* bounds, std::uint16_t item_flags, std::uint32_t,
                                  std::uint16_t owns_items, ob_item_callback callback) {
    shr::trace_scope trace(session->trace, trace::general, "ob_narray_create_static");
    assert(item_size == sizeof(value_record));
    ob_array* array = make_bounded(model_of(session, item_type, item_flags, owns_items, callback), subpool,
                                   count, {bounds, dimensions});
    if (array) start_items(*array, 0, true);
    return array;
}

ob_array* ob_narray_create_dynamic(COB_THIS* session, shr_subpool subpool, std::uint32_t item_type,
                                   std::uint16_t item_size, std::uint16_t item_flags, std::uint32_t,
                                   std::uint16_t owns_items, ob_item_callback callback) {
    shr::trace_scope trace(session->trace, trace::general, "ob_narray_create_dynamic");
    assert(item_size == sizeof(value_record));
    return make_unbounded(model_of(session, item_type, item_flags, owns_items, callback), subpool);
}

ob_array* values::make_empty_array(COB_THIS* session, std::uint32_t item_type, std::uint16_t item_flags) {
    ob_array* array = make_unbounded_quietly(session, session->value_subpool, [=] {
        return model_of(session, item_type, item_flags, 1, ob_array_item_init_callback);
    });
    if (array) learn_structure(session, *array);
    return array;
}

void values::learn_structure(COB_THIS* session, ob_array& array) {
    if (!holds_structure({0, array.item_flags, array.item_type})) return;
    ob_group* group = find_group(session, array.item_group);
    OB_RUNTIME_CLASS* structure = group ? ob_get_runtime_class(session, group, array.item_type) : nullptr;
    if (structure && OB_OBJECT_LOCAL::is_plain(session, structure)) array.structure = structure;
}

ob_array* values::make_empty_twin(COB_THIS* session, const ob_array& array) {
    ob_array* twin = objmgr::make_borrower(session, array);
    if (twin) twin->owns_items = 1;
    return twin;
}

ob_array* objmgr::make_borrower(COB_THIS* session, const ob_array& lender) {
    return make_unbounded_quietly(session, session->value_subpool, [&] { return lender; });
}

ob_array* values::make_unwritten_twin(COB_THIS* session, const ob_array& array, std::uint32_t count,
                                      ob_array_bound bounds) {
    if (!array.is_unbounded())
        return make_bounded_quietly(array, session->value_subpool, count, {&bounds, 1});
    ob_array* twin = make_empty_twin(session, array);
    if (!twin || !count) return twin;
    if (add_blocks(*twin, count - 1)) {
        twin->elements()->used = count;
        return twin;
    }
    ob_narray_free(session, twin);
    return nullptr;
}

ob_array* values::make_unwritten_twin(COB_THIS* session, const ob_array& array) {
    if (array.is_unbounded()) return make_unwritten_twin(session, array, array.size(), {});
    return make_bounded_quietly(array, session->value_subpool, array.count,
                                {array.bounds(), array.dimensions});
}

void ob_narray_free(COB_THIS* session, ob_array* array) {
    if (!array) return;
    shr::trace_scope trace(session->trace, trace::general, "ob_narray_free");
    if (array->is_lending()) values::end_lending_now(*array);
    if (array->is_borrowing()) {
        array->partner->shape = ob_array::unbounded;
        array->partner->partner = nullptr;
    } else if (array->is_unbounded()) {
        objmgr::drop_prepared_items(*array);
        drop_blocks(session, *array->elements(), 0);
    }
    shr_heap_free(session->heap, array);
}

void ob_narray_clear(COB_THIS* session, ob_array* array) {
    if (!array->is_unbounded()) return;
    if (array->is_lending()) values::end_lending_now(*array);
    objmgr::cut_items(*array, 0);
    bool keeps_blocks = session->shared_operands && objmgr::leave_items_to_operand(session, *array);
    if (!keeps_blocks) drop_blocks(session, *array->elements(), 0);
}

ob_array* ob_narray_duplicate(COB_THIS* session, shr_subpool subpool, const ob_array* source) {
    shr::trace_scope trace(session->trace, trace::general, "ob_narray_duplicate");
    ob_array model = *source;
    model.session = session;
    std::uint32_t count = source->size();
    ob_array* copy = source->is_unbounded()
                         ? make_unbounded(model, subpool)
                         : make_bounded(model, subpool, count, {source->bounds(), source->dimensions});
    if (!copy) return nullptr;
    if (copy->is_unbounded() && count) {
        if (!add_blocks(*copy, count - 1)) {
            ob_narray_free(session, copy);
            return fail(session, error::out_of_memory);
        }
        copy->elements()->used = count;
    }
    for (std::uint32_t i = 0; i < count;) {
        std::span<value_record> run = source->run(i);
        std::copy(run.begin(), run.end(), copy->run(i).begin());
        i += static_cast<std::uint32_t>(run.size());
    }
    return copy;
}

ob_flag ob_dynarray_extend(ob_dynarray* elements, std::uint32_t index, std::uint32_t initialise) {
    ob_array& array = *elements->owner();
    if (!end_sharing(array) || (index >= elements->room && !add_blocks(array, index))) {
        rt_error(array.session, error::out_of_memory);
        return 0;
    }
    if (index < elements->used) return 1;
    objmgr::drop_prepared_items(array);
    std::uint32_t first = std::exchange(elements->used, index + 1);
    start_items(array, first, initialise);
    return 1;
}

ob_flag ob_dynarray_grow(COB_THIS*, ob_dynarray* elements, std::uint32_t count, std::uint32_t initialise) {
    return count == 0 || ob_dynarray_extend(elements, count - 1, initialise);
}

value_record* ob_dynarray_index(COB_THIS*, ob_dynarray* elements, std::uint32_t index, std::uint32_t grow) {
    if (index >= elements->used && !grow) return nullptr;
    if (!ob_dynarray_extend(elements, index, 1)) return nullptr;
    return elements->at(index);
}

bool objmgr::reach_item_quietly(ob_array* array, std::uint32_t index) {
    constexpr std::uint32_t most = 1 << 16;  // a larger gap is left to ob_dynarray_extend
    ob_dynarray& elements = *array->elements();
    if (!end_sharing(*array)) return false;
    if (index >= elements.used + most || (index >= elements.room && !add_blocks(*array, index))) return false;
    while (elements.used <= index)
        if (!start_next(*array, next_record(*array))) return false;
    return true;
}

bool values::append_copy(ob_array& array, std::uint32_t index, const value_record& structure) {
    const auto* from = structure.pointer<OB_OBJECT>();
    value_record item = plain_item(array);
    if (!from || structure.is_null() || structure.is_array() || item.is_null() ||
        from->runtime_class != array.structure || !makes_plain_structures(array))
        return false;
    value_record* const place = next_place(array, index);
    if (!place) return false;
    item.set_pointer(objmgr::copy_unseen(*static_cast<const OB_OBJECT_LOCAL*>(from)));
    if (!item.bits) return false;
    *place = item;
    objmgr::hold_structure(*place);
    ++array.elements()->used;
    return true;
}

value_record* values::append_item(ob_array& array, std::uint32_t index) {
    const value_record item = plain_item(array);
    if (!values::is_number_in_cell(item) && objmgr::can_prepare(array, item))
        return take_prepared(array, index);
    value_record* const place = next_place(array, index);
    return place && start_next(array, *place) ? place : nullptr;
}

value_record* values::append_number(ob_array& array, std::uint32_t index) {
    return is_number_in_cell(plain_item(array)) ? take_prepared(array, index) : nullptr;
}

bool objmgr::keep_as_prepared(ob_array& array, std::uint32_t count) {
    const value_record item = plain_item(array);
    if (!values::is_number_in_cell(item) || !objmgr::can_prepare(array, item)) return false;
    const auto is_prepared = [&item](const value_record& each) {
        return each.bits && each.type == item.type && each.flags == item.flags;
    };
    ob_dynarray& elements = *array.elements();
    for (std::uint32_t i = count; i < elements.used;) {
        const std::span<value_record> run = array.run(i);
        if (!std::all_of(run.begin(), run.end(), is_prepared)) return false;
        i += static_cast<std::uint32_t>(run.size());
    }
    if (elements.used) {
        std::uint32_t& end = ob_prepared_items::end_in(array);
        end = std::max(end, elements.used);
    }
    elements.used = count;
    return true;
}

void objmgr::drop_prepared_items(ob_array& array) {
    const ob_dynarray& elements = *array.elements();
    if (!elements.room) return;
    const std::uint32_t end = std::exchange(ob_prepared_items::end_in(array), 0);
    for (std::uint32_t i = elements.used; i < end && !array.plain_items; ++i)
        shr_heap_free(array.session->heap, elements.at(i)->pointer<void>());
}

value_record* objmgr::reach_item(ob_array* array, std::uint32_t index) {
    if (!array->is_unbounded()) return fail(array->session, error::boundary_exceeded);
    ob_dynarray& elements = *array->elements();
    if (index == elements.used && objmgr::reach_item_quietly(array, index)) return elements.at(index);
    return ob_dynarray_extend(&elements, index, 1) ? elements.at(index) : nullptr;
}

// Arrays and their items.
//
// An item has one index for each dimension. In an unbounded array it counts from 1, and writing an item makes
// all before it.
#include "objmgr/arrays.h"

#include "located.h"
#include "objmgr/loader.h"
#include "objmgr/objects.h"
#include "values/arrays.h"

using namespace extension;

namespace {

constexpr std::uint32_t no_item = 0xFFFFFFFF;

// Returns the index of an item from 0, or no_item.
std::uint32_t position(COB_THIS* session, const ob_array* array, const std::int32_t* indexes) {
    if (!array || !indexes) return no_item;
    // Only the first index counts here, and index 1 is item 0. The sign is tested before the cast,
    // which would turn a negative index into a large positive one.
    if (array->is_unbounded())
        return indexes[0] >= 1 && static_cast<std::uint32_t>(indexes[0]) <= largest_item_count
                   ? static_cast<std::uint32_t>(indexes[0]) - 1
                   : no_item;
    const ob_array_bound* bounds = array->bounds();
    // Both bounds are inclusive, and each dimension is checked by itself. With bounds 1 to 2 and 1
    // to 3, the indexes 1 and 4 are refused although the array has six items.
    for (std::uint32_t i = 0; i < array->dimensions; ++i)
        if (indexes[i] < bounds[i].lower || indexes[i] > bounds[i].upper) return no_item;
    const std::uint32_t found = ob_array_index_from_subscripts(session, array, indexes);
    return found < array->count ? found : no_item;
}

// Turns no_item into a null record, so callers can test the result instead of the number.
located at(COB_THIS* session, ob_array* array, std::uint32_t item) {
    value_record* record = item == no_item ? nullptr : ot_array_index(session, array, item);
    return {session, record, array ? array->group_of_items(no_index) : no_index};
}

// Makes an array that the session owns; 0 dimensions make an unbounded one, for which bounds may
// be null. Returns null when an upper bound lies below its lower one, when there would be too many
// items, or when the array can't be made or kept.
OVArray create(COV_Session& extension_session, ob_group* group, OVType type, std::uint16_t dimensions,
               const OVBounds* bounds) {
    std::vector<ob_array_bound> limits;
    for (const OVBounds& each : std::span(bounds, dimensions)) {
        if (each.upper < each.lower) return nullptr;
        limits.push_back({each.lower, each.upper});
    }
    // Tested before the array is made. Bounds 1 to 10 and 0 to 4 give 10 times 5, or 50 items.
    if (ob_count_array_items(dimensions, limits.data()) > largest_item_count) return nullptr;
    // One block holds the definition with its bounds behind it. It lasts only until this function
    // returns.
    std::vector<std::byte> room(sizeof(ob_arraydef) + limits.size() * sizeof(ob_array_bound));
    auto* definition = new (room.data()) ob_arraydef{};
    ob_set_arraydef(extension_session.session, definition, dimensions, dimensions ? 1 : 0, limits.data());
    ob_array* made = ob_init_array(extension_session.session, definition, group, type, 1);
    if (!made) return nullptr;
    const value_record* kept =
        extension_session.own({reinterpret_cast<std::uint64_t>(made), value_word::array, type});
    return kept ? made : nullptr;
}

// Relies on the order of the type ids: the simple types lie between ov_void and ov_byte, which is
// included.
bool is_simple(OVType type) { return type != ov_void && type <= ov_byte; }

}  // namespace

// Refuses 0 dimensions, because create() would make an unbounded array of them.
OVArray COV_Session::NewBoundedSimpleArray(OVType type, std::uint16_t dimensions, const OVBounds* bounds) {
    return is_simple(type) && dimensions && bounds ? create(*this, nullptr, type, dimensions, bounds)
                                                   : nullptr;
}
OVArray COV_Session::NewUnboundedSimpleArray(OVType type) {
    return is_simple(type) ? create(*this, nullptr, type, 0, nullptr) : nullptr;
}
OVArray COV_Session::NewBoundedObjectArray(OVClass its_class, std::uint16_t dimensions,
                                           const OVBounds* bounds) {
    return its_class && dimensions && bounds
               ? create(*this, its_class->group, its_class->class_id, dimensions, bounds)
               : nullptr;
}
OVArray COV_Session::NewUnboundedObjectArray(OVClass its_class) {
    return its_class ? create(*this, its_class->group, its_class->class_id, 0, nullptr) : nullptr;
}

std::uint32_t COV_Session::GetArrayLength(OVArray array) { return array ? array->size() : 0; }

// An unbounded array has one dimension, from 1 to its present length.
OVArrayInfo* COV_Session::GetArrayInfo(OVArray array) {
    if (!array) return nullptr;
    const std::size_t dimensions = array->is_unbounded() ? 1 : array->dimensions;
    // The bounds share one allocation with the description, so that ReleaseArrayInfo can free both
    // at once.
    auto* info = static_cast<OVArrayInfo*>(
        shr_heap_alloc(session->heap, sizeof(OVArrayInfo) + dimensions * sizeof(OVBounds), 0));
    if (!info) return nullptr;
    info->grows = array->is_unbounded();
    info->item_group = array->item_group == no_index ? nullptr : give(find_group(session, array->item_group));
    info->item_type = array->item_type;
    info->dimensions = static_cast<std::uint16_t>(dimensions);
    // Takes the place of the missing bounds of an unbounded array. Five items give 1 to 5; an
    // empty array gives 1 to 0, with the upper bound below the lower.
    const ob_array_bound whole{1, static_cast<std::int32_t>(array->size())};
    const ob_array_bound* bounds = array->is_unbounded() ? &whole : array->bounds();
    for (std::size_t i = 0; i < dimensions; ++i) {
        // The two structures order their members differently: OVBounds has the upper bound first,
        // ob_array_bound the lower.
        const OVBounds given{bounds[i].upper, bounds[i].lower};
        // Written by offset, since the number of bounds is known only at run time.
        std::memcpy(reinterpret_cast<std::byte*>(info) + offsetof(OVArrayInfo, bounds) + i * sizeof given,
                    &given, sizeof given);
    }
    return info;
}
OVStatus COV_Session::ReleaseArrayInfo(OVArrayInfo* info) {
    ob_free_memory(session, info);
    return ov_ok;
}

// Finds an item only if it exists already, so that reading doesn't lengthen an unbounded array.
// With 3 items, index 4 finds nothing here, while reach_item passes position 3 on to
// ot_array_index.
located extension::find_item(COB_THIS* session, OVArray array, const std::int32_t* indexes) {
    const std::uint32_t item = position(session, array, indexes);
    return at(session, array, item != no_item && item < array->size() ? item : no_item);
}
located extension::reach_item(COB_THIS* session, OVArray array, const std::int32_t* indexes) {
    return at(session, array, position(session, array, indexes));
}

OVBool COV_Session::IsArrayItemNull(OVArray array, const std::int32_t* indexes) {
    return find_item(session, array, indexes).is_null();
}
void COV_Session::SetArrayItemToNull(OVArray array, const std::int32_t* indexes) {
    // Clearing is a kind of writing, hence reach_item and not find_item.
    reach_item(session, array, indexes).clear();
}
OVType COV_Session::GetArrayItemType(OVArray array, const std::int32_t* indexes) {
    const located item = find_item(session, array, indexes);
    // An item that isn't there has the type ov_void.
    return item ? item.where().record().type : OVType{ov_void};
}

// Makes a getter for each type that typedslots.def lists with OV_GET. The value class does the
// conversion, through the member of the same name.
#define OV_GET(name, type)                                                                                \
    type COV_Session::Get##name##ArrayItem(OVArray array, const std::int32_t* indexes, OVBool* is_null) { \
        return find_item(session, array, indexes).read(&value::Get##name, is_null);                       \
    }
// The setter reaches for the item, which can lengthen an unbounded array. Indexes that lead to no
// item leave the array as it is and give ov_ok.
#define OV_SET(name, type)                                                                               \
    OVStatus COV_Session::Set##name##ArrayItem(OVArray array, const std::int32_t* indexes, type given) { \
        located item = reach_item(session, array, indexes);                                              \
        return item ? item.write(&value::Set##name, given) : OVStatus{ov_ok};                            \
    }
#include "typedslots.def"

IOV_Value* COV_Session::GetAnyArrayItem(OVArray array, const std::int32_t* indexes, OVBool* is_null) {
    return find_item(session, array, indexes).show(*this, is_null);
}

// The description isn't needed, since the array knows its bounds.
OVStatus COV_Session::SetByteArrayItemWithInfo(OVArray array, const std::int32_t* indexes, std::uint8_t given,
                                               const OVArrayInfo* info) {
    // Nothing is written when info is null.
    return info ? SetByteArrayItem(array, indexes, given) : OVStatus{ov_ok};
}

// Arrays that components read and write.
#include "objmgr/arrays.h"

#include "cardinality.h"
#include "engine/pendingexception.h"
#include "interopstring.h"
#include "interopvalues.h"
#include "lookup.h"
#include "recordcopy.h"
#include "values/arrays.h"
#include "values/assign.h"

using namespace interop;

namespace {

// An unbounded array counts as one dimension from 1 to its size. With no items that is 1 to 0, so
// find() refuses each position.
std::vector<ob_array_bound> bounds_of(const ob_array& array) {
    if (array.is_unbounded()) return {{1, static_cast<std::int32_t>(array.size())}};
    return {array.bounds(), array.bounds() + array.dimensions};
}

// Returns nothing for an empty list or reversed bounds.
std::optional<std::vector<ob_array_bound>> read_bounds(OVIArrayBoundsList* list) {
    std::vector<ob_array_bound> all;
    OVIArrayBounds* item = nullptr;
    // A nonzero status from GetFirst or GetNext ends the loop, and the bounds read up to then are
    // used.
    for (OVRESULT status = list->GetFirst(&item); status == 0; status = list->GetNext(&item)) {
        // The reference that the list handed out is taken over here, so it is also released on the
        // early return.
        auto owner = slots::counted<OVIArrayBounds>::adopt(item);
        ob_array_bound each;
        // Equal bounds pass, as they describe one item. A failing getter is treated like reversed
        // bounds.
        if (item->getLowerbound(&each.lower) || item->getUpperbound(&each.upper) || each.upper < each.lower)
            return std::nullopt;
        all.push_back(each);
    }
    // make_array narrows the number of dimensions to 16 bits, so a longer list has to end here.
    return all.empty() || all.size() > UINT16_MAX ? std::nullopt : std::optional(std::move(all));
}

// Holds its own copy of the array value, and beside it a list of bounds that was built once by
// wrap(). Only GetNumDimensions and GetBoundsList use that list. Positions are checked against the
// bounds in the array itself, so a caller who changes the list does not change which items can be
// reached.
class OVIArrayImpl
    : public object<answers<OVIArray, OVIID_OVIArray>, answers<OVIArrayRuntime, OVIID_OVIArrayRuntime>> {
  public:
    OVIArrayImpl(const session_link& link, const value_record& value,
                 slots::counted<OVIArrayBoundsList> bounds)
        : value_(link, value), bounds_(std::move(bounds)) {}

    OVRESULT GetValueRecord(value_record** record) override { return value_.give(record); }
    OVRESULT GetSession(OVISession** session) override { return value_.link().give(session); }
    OVRESULT IsNull(std::uint32_t* null) override { return give(null, std::uint32_t{value_->is_null()}); }
    OVRESULT SetNull() override {
        if (!value_.is_usable()) return OVRESULT_FAIL;
        constexpr std::uint16_t null_array = value_word::array | value_flag::null;
        // The new record has no array behind it but keeps the type, so a null array still tells
        // what its items would be.
        value_.replace({0, null_array, value_->type});
        return 0;
    }
    OVRESULT GetNumDimensions(std::uint32_t* count) override { return bounds_->GetCount(count); }
    OVRESULT GetBoundsList(OVIArrayBoundsList** bounds) override {
        if (!bounds) return OVRESULT_FAIL;
        *bounds = bounds_.get();
        // The caller gets a reference of its own to the shared list and has to release it.
        bounds_->AddRef();
        return 0;
    }
    OVRESULT Clone(OVIArray** copy) override;

    OVRESULT GetItem(const std::int32_t* positions, std::uint32_t count, OVIValue** item) override {
        // A null result pointer is ruled out before the lookup, so make_value is reached only with
        // a place to write to and an item that exists.
        const value_record* found = item ? find(positions, count) : nullptr;
        return found ? make_value(value_.link(), *found, item) : OVRESULT_FAIL;
    }

    // The value is converted to the type of the items.
    OVRESULT SetItem(const std::int32_t* positions, std::uint32_t count, OVIValue* item) override {
        runtime_use runtime(value_.link());
        value_record* found = runtime ? find(positions, count) : nullptr;
        const value_record* theirs = found ? record_for(runtime, item) : nullptr;
        const auto* const array = value_->pointer<ob_array>();
        // The order of the tests matters: `theirs` is set only if find() succeeded, and find()
        // succeeds only with an array, so `array` can be read in the second test.
        if (!theirs || !fits_number(runtime, array->item_type, *theirs)) return OVRESULT_FAIL;
        value_record copy;
        // The assignment gets a copy as its source, so a conversion can't alter the caller's
        // record. The copy is freed whether or not the item was stored.
        rtDataCopy(runtime, &copy, theirs, 1);
        const bool is_stored = ot_set_lvalue(runtime, array->item_group, found, &copy, 1) != 0;
        rtDataFree(runtime, &copy);
        // A failed conversion may leave an exception pending in the runtime. The caller learns of
        // the failure by the status alone, so the exception is cleared and doesn't surface in
        // whatever runs next.
        if (value_.runtime()->pending_exception) engine::set_pending_exception(runtime, nullptr);
        return is_stored ? OVRESULT{0} : OVRESULT_FAIL;
    }

  private:
    // The first position varies fastest.
    value_record* find(const std::int32_t* positions, std::uint32_t count) {
        // Returns null for a null array, a wrong number of positions or a position out of bounds.
        // For the bounds 1 to 3 and 1 to 2, the positions 2 and 2 give (2 - 1) * 1 + (2 - 1) * 3 =
        // 4, the fifth item.
        auto* array = value_.is_usable() ? value_->pointer<ob_array>() : nullptr;
        if (!array || !positions) return nullptr;
        const std::vector<ob_array_bound> bounds = bounds_of(*array);
        if (count != bounds.size()) return nullptr;
        std::int64_t index = 0, stride = 1;
        for (std::uint32_t i = 0; i < count; ++i) {
            // This holds for unbounded arrays too, so SetItem never makes an array grow.
            if (positions[i] < bounds[i].lower || positions[i] > bounds[i].upper) return nullptr;
            index += (std::int64_t{positions[i]} - bounds[i].lower) * stride;
            // The sum is done in 64 bits because the distance between two 32-bit bounds may not
            // fit in 32.
            stride *= std::int64_t{bounds[i].upper} - bounds[i].lower + 1;
        }
        return array_item(array, static_cast<std::uint32_t>(index));
    }

    record_copy value_;
    slots::counted<OVIArrayBoundsList> bounds_;
};

// Makes an object with a copy of the array.
template <typename Interface>
OVRESULT wrap(const session_link& link, const value_record& value, Interface** array) {
    OVIArrayBoundsList* list = nullptr;
    if (OVRESULT status = CreateOVIArrayBoundsList(&list)) return status;
    auto owner = slots::counted<OVIArrayBoundsList>::adopt(list);
    // A null array has nothing to read bounds from, so its list stays empty and it reports no
    // dimensions.
    if (value.bits)
        for (ob_array_bound each : bounds_of(*value.pointer<ob_array>())) {
            slots::counted made(
                slots::make<OVArrayBoundsLocal>(link.definitions(), ov_bounds{each.lower, each.upper}));
            list->Add(made.get());
        }
    return create<OVIArrayImpl>(array, link, value, std::move(owner));
}

// The copy gets a new list of bounds, read from the array, and shares none with this object.
OVRESULT OVIArrayImpl::Clone(OVIArray** copy) {
    return copy && value_.is_usable() ? wrap(value_.link(), *value_, copy) : OVRESULT_FAIL;
}

// Makes the array in the runtime, wraps a copy of it and frees the first one. An unbounded array
// takes only the number of items from the bounds. wrap() then describes it as 1 to its size,
// whatever lower bounds were asked for.
OVRESULT make_array(OVIArrayBoundsList* list, const session_link& link, reflection::described_type type,
                    bool is_bounded, OVIArray** array) {
    runtime_use runtime(link);
    std::optional<std::vector<ob_array_bound>> bounds = read_bounds(list);
    if (!runtime || !bounds) return OVRESULT_FAIL;
    const auto dimensions = static_cast<std::uint16_t>(bounds->size());
    const std::uint32_t count = ob_count_array_items(dimensions, bounds->data());
    const std::uint32_t handle = class_handle(type.group_id, type.type);
    const std::uint16_t flags = ot_flags_for_type(runtime, handle);
    // Too large a count is refused before anything is allocated, so there is nothing to free on
    // this path.
    if (count > largest_item_count) return OVRESULT_FAIL;
    ob_array* made = is_bounded
                         ? ot_array_create_bounded(runtime, count, handle, flags, dimensions, bounds->data())
                         : ot_array_create_unbounded(runtime, handle, flags);
    if (!made) return OVRESULT_FAIL;
    value_record value{reinterpret_cast<std::uint64_t>(made), value_word::array, type.type};
    // An unbounded array is created without a count, so its items are added here. A bounded one
    // already has them.
    const bool has_grown = is_bounded || ob_dynarray_grow(runtime, made->elements(), count, 1);
    OVRESULT status = has_grown ? wrap(link, value, array) : OVRESULT_FAIL;
    // The object made by wrap() has its own copy, so this array is freed on success as well as
    // after a failed growth or wrap.
    rtDataFree(runtime, &value);
    return status;
}

OVRESULT make_simple(OVIArrayBoundsList* bounds, std::uint32_t type, OVISession* session, bool is_bounded,
                     OVIArray** array) {
    // The range test comes first because type_of_code should see only codes of simple types.
    // Classes go through make_of_objects instead.
    if (!bounds || !session || !array || type < OV_CHAR || type > OV_BLOB) return OVRESULT_FAIL;
    return make_array(bounds, session_link(session), {no_index, type_of_code(type)}, is_bounded, array);
}

OVRESULT make_of_objects(OVIArrayBoundsList* bounds, OVIString* class_name, OVISession* session,
                         bool is_bounded, OVIArray** array) {
    const char16_t* name = text_of(class_name);
    if (!bounds || !name || !session || !array) return OVRESULT_FAIL;
    session_link link(session);
    runtime_use runtime(link);
    reflection::described_type found;
    // Without a usable runtime `found` keeps its initial value, so that case and an unknown class
    // name both end at the is_none() test.
    if (runtime) found = reflection::find_class_type(runtime, name);
    return found.is_none() ? OVRESULT_FAIL : make_array(bounds, link, found, is_bounded, array);
}

}  // namespace

// This factory and the three after it differ only in how the item type is given, by code or by
// class name, and in the flag that chooses between bounded and unbounded.
OVRESULT CreateOVIArray(OVIArrayBoundsList* bounds, std::uint32_t type, OVISession* session,
                        OVIArray** array) {
    return make_simple(bounds, type, session, true, array);
}
OVRESULT CreateOVIUnboundedArray(OVIArrayBoundsList* bounds, std::uint32_t type, OVISession* session,
                                 OVIArray** array) {
    return make_simple(bounds, type, session, false, array);
}
OVRESULT CreateOVIArrayOfObject(OVIArrayBoundsList* bounds, OVIString* class_name, OVISession* session,
                                OVIArray** array) {
    return make_of_objects(bounds, class_name, session, true, array);
}
OVRESULT CreateOVIUnboundedArrayOfObject(OVIArrayBoundsList* bounds, OVIString* class_name,
                                         OVISession* session, OVIArray** array) {
    return make_of_objects(bounds, class_name, session, false, array);
}

OVRESULT CreateOVIArrayRuntime(const value_record* record, OVISession* session, OVIArrayRuntime** array) {
    if (!record || !session || !array) return OVRESULT_FAIL;
    session_link link(session);
    // The test for an array is made on the record that referred_record returns, which need not be
    // the one passed in.
    const value_record* found = link ? referred_record(link.runtime(), record) : nullptr;
    return found && found->is_array() ? wrap(link, *found, array) : OVRESULT_FAIL;
}

OVRESULT CreateOVIArrayBounds(std::int32_t lower, std::int32_t upper, OVISession* session,
                              OVIArrayBounds** bounds) {
    // Reversed bounds are accepted here. They are refused only when read_bounds meets them while
    // an array is made.
    if (!session || !bounds) return OVRESULT_FAIL;
    *bounds = nullptr;
    session_link link(session);
    if (!link) return OVRESULT_FAIL;
    return reflection::give_definition(
        bounds, slots::make<OVArrayBoundsLocal>(link.definitions(), ov_bounds{lower, upper}), OVRESULT_FAIL);
}

// The VARTYPE of the items stands in the four bytes before the SAFEARRAY, where all components look for it.
#include "com/array.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "com/unknown.h"

namespace {

// Builds, reads and frees arrays whose record and items lie in two separate blocks of memory.
// SafeArrayCreate sets the layout that the rest rely on: 16 bytes, of which the last four hold the
// item type, then the record with its bounds in reverse, and the items behind pvData. The feature
// flags decide whether items own something; if so, copies and releases go through a VARIANT, so
// one pair of functions serves texts, objects and variants. The lock count, raised by
// SafeArrayAccessData, holds off SafeArrayDestroy and SafeArrayRedim until it is back at 0.
constexpr std::size_t before_record = 16;

// Index -1 names bytes 12 to 15 of the block that SafeArrayCreate allocates. For a record from
// elsewhere they mean something only when FADF_HAVEVARTYPE is set.
std::uint32_t& type_before(const SAFEARRAY& array) {
    return reinterpret_cast<std::uint32_t*>(const_cast<SAFEARRAY*>(&array))[-1];
}

std::uint16_t features_of(VARTYPE type) {
    switch (type) {
        case VT_BSTR: return FADF_HAVEVARTYPE | FADF_BSTR;
        case VT_UNKNOWN: return FADF_HAVEVARTYPE | FADF_UNKNOWN;
        case VT_DISPATCH: return FADF_HAVEVARTYPE | FADF_DISPATCH;
        case VT_VARIANT: return FADF_HAVEVARTYPE | FADF_VARIANT;
        default: return FADF_HAVEVARTYPE;
    }
}

// The bytes that so many items take; nothing when they are too many for any memory.
std::optional<std::size_t> byte_count(std::span<const SAFEARRAYBOUND> bounds, std::size_t item_size) {
    // Looked for first, since a product such as 4294967295 * 4294967295 * 8 would overflow before
    // a later 0 could make the array empty.
    if (std::ranges::any_of(bounds, [](const SAFEARRAYBOUND& each) { return each.cElements == 0; })) return 0;
    std::size_t size = item_size;
    for (const SAFEARRAYBOUND& each : bounds)
        if (__builtin_mul_overflow(size, each.cElements, &size)) return std::nullopt;
    return size < PTRDIFF_MAX ? std::optional(size) : std::nullopt;
}

// The bounds in stored order, the last dimension first. Callers that need the first one first must
// walk backwards.
std::span<SAFEARRAYBOUND> bounds_of(const SAFEARRAY& array) {
    return {const_cast<SAFEARRAYBOUND*>(array.rgsabound), array.cDims};
}

// Goes by the flags and not by the VARTYPE, so it also works for records without FADF_HAVEVARTYPE.
bool owns_items(const SAFEARRAY& array) {
    return array.fFeatures & (FADF_BSTR | FADF_UNKNOWN | FADF_DISPATCH | FADF_VARIANT);
}

// Wraps an item that owns a text or an object in a VARIANT, without a copy.
VARIANT as_variant(const SAFEARRAY& array, const void* item) {
    VARIANT held{};
    if (array.fFeatures & FADF_VARIANT) {
        std::memcpy(&held, item, sizeof held);
    } else {
        // IDispatch derives from IUnknown, so VT_UNKNOWN counts references correctly for both
        // kinds of object.
        held.vt = array.fFeatures & FADF_BSTR ? VT_BSTR : VT_UNKNOWN;
        std::memcpy(&held.byref, item, sizeof held.byref);
    }
    return held;
}

// Frees an item that owns a text or an object, and leaves bytes of 0.
void release_item(const SAFEARRAY& array, void* item) {
    // `held` takes over what the item owns. The zero bytes afterwards keep a second release from
    // freeing the same text or object.
    VARIANT held = as_variant(array, item);
    VariantClear(&held);
    std::memset(item, 0, array.cbElements);
}

// Copies an item to `target`, whose old bytes are not freed.
HRESULT copy_item(const SAFEARRAY& array, void* target, const void* source) {
    // This is the whole copy for plain items. For owning items the bytes are replaced below, even
    // after a failure, so that source and target don't both own one pointer.
    std::memcpy(target, source, array.cbElements);
    if (!owns_items(array)) return S_OK;
    VARIANT copy{};
    const VARIANT held = as_variant(array, source);
    const HRESULT result = VariantCopy(&copy, &held);
    if (array.fFeatures & FADF_VARIANT)
        std::memcpy(target, &copy, sizeof copy);
    else
        std::memcpy(target, &copy.byref, sizeof copy.byref);
    return result;
}

// Takes places in memory order, without `end` itself. With `first` equal to `end`, as when an
// array grows, it does nothing.
void release_items(const SAFEARRAY& array, std::size_t first, std::size_t end) {
    if (!owns_items(array)) return;
    for (std::size_t i = first; i < end; ++i)
        release_item(array, static_cast<std::byte*>(array.pvData) + i * array.cbElements);
}

}  // namespace

SAFEARRAY* SafeArrayCreate(VARTYPE type, std::uint32_t dimensions, const SAFEARRAYBOUND* bounds) {
    const std::size_t size = com::item_size(type);
    // A size of 0 marks a type that can't be an item, and cDims has just 16 bits for the number of
    // dimensions.
    if (size == 0 || dimensions == 0 || dimensions > UINT16_MAX) return nullptr;
    const auto bytes = byte_count({bounds, dimensions}, size);
    if (!bytes) return nullptr;
    // The record already contains one bound, so three dimensions take 16 + 32 + 2 * 8 = 64 bytes.
    // The zeros from calloc also start the array without locks.
    void* const block =
        std::calloc(1, before_record + sizeof(SAFEARRAY) + (dimensions - 1) * sizeof(SAFEARRAYBOUND));
    if (!block) return nullptr;
    auto* const array = reinterpret_cast<SAFEARRAY*>(static_cast<std::byte*>(block) + before_record);
    type_before(*array) = type;
    array->cDims = static_cast<std::uint16_t>(dimensions);
    array->fFeatures = features_of(type);
    array->cbElements = static_cast<std::uint32_t>(size);
    // Callers give the first dimension first, and the record keeps the last one first.
    std::reverse_copy(bounds, bounds + dimensions, array->rgsabound);
    // Asks for at least one byte, since calloc may return null for 0 bytes, and an empty array
    // would then look like a lack of memory.
    array->pvData = std::calloc(1, std::max<std::size_t>(*bytes, 1));
    if (array->pvData) return array;
    std::free(block);
    return nullptr;
}

SAFEARRAY* SafeArrayCreateVector(VARTYPE type, std::int32_t lower, std::uint32_t count) {
    // The record's field order is count, then lower bound, the reverse of the parameters.
    const SAFEARRAYBOUND bound{count, lower};
    return SafeArrayCreate(type, 1, &bound);
}

HRESULT SafeArrayDestroy(SAFEARRAY* array) {
    if (!array) return S_OK;
    if (array->cLocks > 0) return DISP_E_ARRAYISLOCKED;
    // Items are released for FADF_AUTO and FADF_STATIC arrays, too; just their memory stays, with
    // zero bytes in place of owning items.
    release_items(*array, 0, com::item_count(*array));
    if (array->fFeatures & (FADF_AUTO | FADF_STATIC)) return S_OK;
    std::free(array->pvData);
    // The allocation began 16 bytes before the record, and free must get that address.
    std::free(reinterpret_cast<std::byte*>(array) - before_record);
    return S_OK;
}

HRESULT SafeArrayCopy(SAFEARRAY* array, SAFEARRAY** copy) {
    *copy = nullptr;
    if (!array) return S_OK;
    // Turned round because SafeArrayCreate reverses the bounds again. The copy gets its own flags
    // and no locks, whatever the source has.
    std::vector<SAFEARRAYBOUND> bounds(bounds_of(*array).rbegin(), bounds_of(*array).rend());
    com::owned_array result(SafeArrayCreate(com::item_type(*array), array->cDims, bounds.data()));
    if (!result) return E_OUTOFMEMORY;
    const std::size_t count = com::item_count(*array), size = array->cbElements;
    if (!owns_items(*array)) {
        std::memcpy(result->pvData, array->pvData, count * size);
    } else {
        for (std::size_t place = 0; place < count * size; place += size) {
            const HRESULT copied = copy_item(*array, static_cast<std::byte*>(result->pvData) + place,
                                             static_cast<const std::byte*>(array->pvData) + place);
            // `result` then frees the copies made so far; the places after them still hold zero
            // bytes.
            if (FAILED(copied)) return copied;
        }
    }
    *copy = result.release();
    return S_OK;
}

HRESULT SafeArrayRedim(SAFEARRAY* array, const SAFEARRAYBOUND* last) {
    if (!array || !last) return E_INVALIDARG;
    if (array->cLocks > 0 || array->fFeatures & FADF_FIXEDSIZE) return DISP_E_ARRAYISLOCKED;
    const std::size_t before = com::item_count(*array);
    std::vector<SAFEARRAYBOUND> bounds(bounds_of(*array).begin(), bounds_of(*array).end());
    // The last dimension changes slowest in memory, so a new count adds or cuts items at the end
    // alone. From 2 x 3 to 2 x 5, the 6 old items stay at places 0 to 5 of 10.
    bounds[0] = *last;
    const auto bytes = byte_count(bounds, array->cbElements);
    if (!bytes) return E_OUTOFMEMORY;
    const std::size_t after = *bytes / array->cbElements;
    // Allocated before anything is released, so a lack of memory leaves the array as it was.
    void* const items = std::calloc(1, std::max<std::size_t>(*bytes, 1));
    if (!items) return E_OUTOFMEMORY;
    // From 2 x 3 to 2 x 1, places 2 to 5 are released here. Places 0 and 1 then move as plain
    // bytes with what they own, which is why the old block is freed without releasing them.
    release_items(*array, std::min(before, after), before);
    std::memcpy(items, array->pvData, std::min(before, after) * array->cbElements);
    std::free(std::exchange(array->pvData, items));
    array->rgsabound[0] = *last;
    return S_OK;
}

std::uint32_t SafeArrayGetDim(const SAFEARRAY* array) { return array ? array->cDims : 0; }
HRESULT SafeArrayGetLBound(const SAFEARRAY* array, std::uint32_t dimension, std::int32_t* bound) {
    if (!array) return E_INVALIDARG;
    // Of three dimensions, the first is at rgsabound[2] and the third at rgsabound[0].
    if (dimension == 0 || dimension > array->cDims) return DISP_E_BADINDEX;
    *bound = array->rgsabound[array->cDims - dimension].lLbound;
    return S_OK;
}

HRESULT SafeArrayGetUBound(const SAFEARRAY* array, std::uint32_t dimension, std::int32_t* bound) {
    const HRESULT result = SafeArrayGetLBound(array, dimension, bound);
    if (FAILED(result)) return result;
    // Counted in 64 bits: a lower bound of 2147483647 with 2 items ends at 2147483648, which is
    // refused. An empty dimension from 0 ends at -1.
    const std::int64_t upper =
        std::int64_t{*bound} + array->rgsabound[array->cDims - dimension].cElements - 1;
    if (upper > INT32_MAX) return DISP_E_OVERFLOW;
    *bound = static_cast<std::int32_t>(upper);
    return S_OK;
}

HRESULT SafeArrayAccessData(SAFEARRAY* array, void** items) {
    if (!array) return E_INVALIDARG;
    ++array->cLocks;
    *items = array->pvData;
    return S_OK;
}

HRESULT SafeArrayUnaccessData(SAFEARRAY* array) {
    // A call too many is refused, as the unsigned count would wrap round and lock the array for
    // good.
    if (!array || array->cLocks == 0) return E_UNEXPECTED;
    --array->cLocks;
    return S_OK;
}

// Adds up distance times step, where a step is the bytes between neighbours in that dimension. For
// 2 x 3 items of 4 bytes from 0, the indices 1, 2 give 1 * 4 + 2 * 8 = 20, the sixth item. It
// takes no lock.
HRESULT SafeArrayPtrOfIndex(const SAFEARRAY* array, const std::int32_t* indices, void** item) {
    if (!array || !indices) return E_INVALIDARG;
    std::size_t place = 0, step = array->cbElements;
    for (std::size_t dimension = 0; dimension < array->cDims; ++dimension) {
        const SAFEARRAYBOUND& bound = array->rgsabound[array->cDims - 1 - dimension];
        // In 64 bits, since two 32-bit values can lie further apart than 32 bits can tell.
        const std::int64_t distance = std::int64_t{indices[dimension]} - bound.lLbound;
        if (distance < 0 || distance >= bound.cElements) return DISP_E_BADINDEX;
        place += static_cast<std::size_t>(distance) * step;
        step *= bound.cElements;
    }
    *item = static_cast<std::byte*>(array->pvData) + place;
    return S_OK;
}

HRESULT SafeArrayGetElement(SAFEARRAY* array, const std::int32_t* indices, void* item) {
    void* place;
    const HRESULT result = SafeArrayPtrOfIndex(array, indices, &place);
    return FAILED(result) ? result : copy_item(*array, item, place);
}

HRESULT SafeArrayPutElement(SAFEARRAY* array, const std::int32_t* indices, const void* item) {
    void* place;
    if (const HRESULT result = SafeArrayPtrOfIndex(array, indices, &place); FAILED(result)) return result;
    // copy_item wants the address where the item's bytes lie. For these types the bytes are the
    // pointer itself, hence the address of the parameter.
    const bool is_pointer = array->fFeatures & (FADF_BSTR | FADF_UNKNOWN | FADF_DISPATCH);
    std::array<std::byte, sizeof(VARIANT)> copy;
    const HRESULT result =
        copy_item(*array, copy.data(), is_pointer ? static_cast<const void*>(&item) : item);
    if (FAILED(result)) return result;
    // The old item goes after the new one is copied: a failed copy leaves it in place, and an item
    // may be put over itself. The copy's ownership then moves in with its bytes.
    if (owns_items(*array)) release_item(*array, place);
    std::memcpy(place, copy.data(), array->cbElements);
    return S_OK;
}

namespace com {

// Also the gate for new arrays: SafeArrayCreate refuses each type that gets 0 here. Texts and
// objects count as pointers of 64 bits.
std::size_t item_size(VARTYPE type) {
    switch (type) {
        case VT_I1:
        case VT_UI1: return 1;
        case VT_I2:
        case VT_UI2:
        case VT_BOOL: return 2;
        case VT_I4:
        case VT_UI4:
        case VT_INT:
        case VT_UINT:
        case VT_R4:
        case VT_ERROR: return 4;
        case VT_I8:
        case VT_UI8:
        case VT_R8:
        case VT_CY:
        case VT_DATE:
        case VT_BSTR:
        case VT_DISPATCH:
        case VT_UNKNOWN: return 8;
        case VT_DECIMAL: return sizeof(DECIMAL);
        case VT_VARIANT: return sizeof(VARIANT);
        default: return 0;
    }
}

VARTYPE item_type(const SAFEARRAY& array) {
    // Without the flag the four bytes before the record can't be relied on, so the type is told
    // from what the items own.
    if (array.fFeatures & FADF_HAVEVARTYPE) return static_cast<VARTYPE>(type_before(array));
    if (array.fFeatures & FADF_BSTR) return VT_BSTR;
    if (array.fFeatures & FADF_UNKNOWN) return VT_UNKNOWN;
    if (array.fFeatures & FADF_DISPATCH) return VT_DISPATCH;
    return array.fFeatures & FADF_VARIANT ? VT_VARIANT : VT_EMPTY;
}

std::size_t item_count(const SAFEARRAY& array) {
    std::size_t count = 1;
    for (const SAFEARRAYBOUND& each : bounds_of(array)) count *= each.cElements;
    // Without dimensions the product would still be 1, its starting value.
    return array.cDims ? count : 0;
}

VARIANT item_at(const SAFEARRAY& array, std::size_t place) {
    // `place` counts items in memory order and isn't checked, so it must be below item_count.
    void* const item = static_cast<std::byte*>(array.pvData) + place * array.cbElements;
    return value_in(variant_to(item_type(array), item));
}

void put_item(SAFEARRAY& array, std::size_t place, variant item) {
    // The variant gives up its content, and the array owns it from the copied bytes on, without
    // another reference.
    const VARIANT given = item.release();
    const VARTYPE type = item_type(array);
    // A VARIANT item is stored whole and a decimal from decVal. Other values begin at the same
    // address as byref, and cbElements says how many bytes of them count.
    const void* const held = type == VT_VARIANT   ? static_cast<const void*>(&given)
                             : type == VT_DECIMAL ? static_cast<const void*>(&given.decVal)
                                                  : &given.byref;
    std::memcpy(static_cast<std::byte*>(array.pvData) + place * array.cbElements, held, array.cbElements);
}

owned_array array_of_bytes(std::span<const std::byte> bytes) {
    // Keeps the count within the range of the signed 32-bit indices.
    if (bytes.size() > INT32_MAX) return nullptr;
    owned_array array(SafeArrayCreateVector(VT_UI1, 0, static_cast<std::uint32_t>(bytes.size())));
    // An empty span may have a null pointer, which memcpy must not be given.
    if (array && !bytes.empty()) std::memcpy(array->pvData, bytes.data(), bytes.size());
    return array;
}

}  // namespace com

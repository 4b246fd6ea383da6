// Arrays that components hand to each other: any number of dimensions, each with its lower bound.
//
// Dimensions count from 1, and an item is named by one index for each, the first dimension's first. The first
// index changes fastest from item to item in memory. Texts, objects and variants in an array are its own:
// what is put in is copied, and what is taken out belongs to the caller.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

#include "com/variant.h"

struct SAFEARRAYBOUND {
    std::uint32_t cElements;
    std::int32_t lLbound;
};

inline constexpr std::uint16_t FADF_AUTO = 0x0001;    // SafeArrayDestroy frees neither the record nor pvData
inline constexpr std::uint16_t FADF_STATIC = 0x0002;  // as FADF_AUTO
inline constexpr std::uint16_t FADF_FIXEDSIZE = 0x0010;  // SafeArrayRedim refuses such an array
inline constexpr std::uint16_t FADF_HAVEVARTYPE = 0x0080;
inline constexpr std::uint16_t FADF_BSTR = 0x0100;
inline constexpr std::uint16_t FADF_UNKNOWN = 0x0200;
inline constexpr std::uint16_t FADF_DISPATCH = 0x0400;
inline constexpr std::uint16_t FADF_VARIANT = 0x0800;

struct SAFEARRAY {
    std::uint16_t cDims;
    std::uint16_t fFeatures;
    std::uint32_t cbElements;
    std::uint32_t cLocks;
    void* pvData;
    SAFEARRAYBOUND rgsabound[1];  // one for each dimension, the last one first
};
static_assert(sizeof(SAFEARRAY) == 32);

// `bounds` begins with the first dimension. Null without a dimension or memory, and for a type that can't be
// in an array.
[[nodiscard]] SAFEARRAY* SafeArrayCreate(VARTYPE type, std::uint32_t dimensions,
                                         const SAFEARRAYBOUND* bounds);
[[nodiscard]] SAFEARRAY* SafeArrayCreateVector(VARTYPE type, std::int32_t lower, std::uint32_t count);
// Returns DISP_E_ARRAYISLOCKED while the array's items are in use.
HRESULT SafeArrayDestroy(SAFEARRAY* array);
[[nodiscard]] HRESULT SafeArrayCopy(SAFEARRAY* array, SAFEARRAY** copy);
// Changes the bounds of the last dimension, which are rgsabound[0]. Items keep their places, counted from the
// lower bound.
[[nodiscard]] HRESULT SafeArrayRedim(SAFEARRAY* array, const SAFEARRAYBOUND* last);

std::uint32_t SafeArrayGetDim(const SAFEARRAY* array);
[[nodiscard]] HRESULT SafeArrayGetLBound(const SAFEARRAY* array, std::uint32_t dimension,
                                         std::int32_t* bound);
[[nodiscard]] HRESULT SafeArrayGetUBound(const SAFEARRAY* array, std::uint32_t dimension,
                                         std::int32_t* bound);

// Hands out the items as they lie in memory. Until SafeArrayUnaccessData the array can't be freed or resized.
[[nodiscard]] HRESULT SafeArrayAccessData(SAFEARRAY* array, void** items);
HRESULT SafeArrayUnaccessData(SAFEARRAY* array);
[[nodiscard]] HRESULT SafeArrayPtrOfIndex(const SAFEARRAY* array, const std::int32_t* indices, void** item);
// For texts and objects `item` points to the pointer that receives the copy.
[[nodiscard]] HRESULT SafeArrayGetElement(SAFEARRAY* array, const std::int32_t* indices, void* item);
// For texts and objects `item` is the pointer itself.
[[nodiscard]] HRESULT SafeArrayPutElement(SAFEARRAY* array, const std::int32_t* indices, const void* item);

namespace com {

struct array_deleter {
    void operator()(SAFEARRAY* array) const { SafeArrayDestroy(array); }
};
using owned_array = std::unique_ptr<SAFEARRAY, array_deleter>;

// The type of the items; VT_EMPTY for an array of records.
VARTYPE item_type(const SAFEARRAY& array);
// How many items all dimensions have together.
std::size_t item_count(const SAFEARRAY& array);
// The bytes of an item of this type; 0 when it can't be in an array.
std::size_t item_size(VARTYPE type);

// Returns the item at this place in memory as a value, which stays the array's.
VARIANT item_at(const SAFEARRAY& array, std::size_t place);
// Moves an item, which has the array's type, to a place in memory that is still empty.
void put_item(SAFEARRAY& array, std::size_t place, variant item);

// Copies the bytes into an array whose index begins at 0. Returns null without memory, and above 2 GiB.
owned_array array_of_bytes(std::span<const std::byte> bytes);

// Locks an array and gives access to its items; has none when they are not of the size of `Item`.
template <class Item>
class array_items {
  public:
    explicit array_items(SAFEARRAY& array) : array_(array) {
        void* data = nullptr;
        if (FAILED(SafeArrayAccessData(&array, &data))) return;
        is_used_ = true;
        if (array.cbElements == sizeof(Item)) items_ = {static_cast<Item*>(data), item_count(array)};
    }
    ~array_items() {
        if (is_used_) SafeArrayUnaccessData(&array_);
    }
    array_items(const array_items&) = delete;
    array_items& operator=(const array_items&) = delete;

    Item* begin() const { return items_.data(); }
    Item* end() const { return items_.data() + items_.size(); }
    std::size_t size() const { return items_.size(); }
    Item& operator[](std::size_t place) const { return items_[place]; }

  private:
    SAFEARRAY& array_;
    std::span<Item> items_;
    bool is_used_ = false;
};

}  // namespace com

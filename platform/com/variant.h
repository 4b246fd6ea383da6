// Values of any type, as automation passes them on.
//
// A VARIANT owns its text, array or object, unless its type has VT_BYREF: then it leads to a variable that it
// doesn't own. VT_ARRAY means an array of such items, VT_ERROR with DISP_E_PARAMNOTFOUND an argument that was
// left out.
#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <string_view>
#include <utility>

#include "com/result.h"
#include "com/text.h"

class IDispatch;
class IUnknown;
struct SAFEARRAY;

using VARTYPE = std::uint16_t;
enum : VARTYPE {
    VT_EMPTY = 0,
    VT_NULL = 1,
    VT_I2 = 2,
    VT_I4 = 3,
    VT_R4 = 4,
    VT_R8 = 5,
    VT_CY = 6,
    VT_DATE = 7,
    VT_BSTR = 8,
    VT_DISPATCH = 9,
    VT_ERROR = 10,
    VT_BOOL = 11,
    VT_VARIANT = 12,
    VT_UNKNOWN = 13,
    VT_DECIMAL = 14,
    VT_I1 = 16,
    VT_UI1 = 17,
    VT_UI2 = 18,
    VT_UI4 = 19,
    VT_I8 = 20,
    VT_UI8 = 21,
    VT_INT = 22,
    VT_UINT = 23,
    // Only in type information and storages.
    VT_VOID = 24,
    VT_HRESULT = 25,
    VT_PTR = 26,
    VT_SAFEARRAY = 27,
    VT_CARRAY = 28,
    VT_USERDEFINED = 29,
    VT_LPSTR = 30,
    VT_LPWSTR = 31,
    VT_RECORD = 36,
    VT_FILETIME = 64,
    VT_BLOB = 65,
    VT_STREAM = 66,
    VT_STORAGE = 67,
    VT_STREAMED_OBJECT = 68,
    VT_STORED_OBJECT = 69,
    VT_BLOB_OBJECT = 70,
    VT_CF = 71,
    VT_CLSID = 72,
    // The bits of the type itself, and those that are added to it.
    VT_TYPEMASK = 0x0FFF,
    VT_ARRAY = 0x2000,
    VT_BYREF = 0x4000
};

using VARIANT_BOOL = std::int16_t;
inline constexpr VARIANT_BOOL VARIANT_TRUE = -1, VARIANT_FALSE = 0;

// Days since 1899-12-30; the fraction is the time of day, which counts forwards also before that.
using DATE = double;
// An amount of money in ten-thousandths.
struct CY {
    std::int64_t int64;
};

// The magnitude, of 96 bits, has `scale` decimal places, at most 28. The sign is 0 or 0x80.
struct DECIMAL {
    std::uint16_t wReserved;
    std::uint8_t scale;
    std::uint8_t sign;
    std::uint32_t Hi32;
    std::uint64_t Lo64;
};
static_assert(sizeof(DECIMAL) == 16);

struct VARIANT {
    union {
        struct {
            VARTYPE vt;
            std::uint16_t wReserved1, wReserved2, wReserved3;
            union {
                std::int8_t cVal;
                std::uint8_t bVal;
                std::int16_t iVal;
                std::uint16_t uiVal;
                std::int32_t lVal;
                std::uint32_t ulVal;
                std::int32_t intVal;
                std::uint32_t uintVal;
                std::int64_t llVal;
                std::uint64_t ullVal;
                float fltVal;
                double dblVal;
                VARIANT_BOOL boolVal;
                HRESULT scode;
                CY cyVal;
                DATE date;
                BSTR bstrVal;
                IUnknown* punkVal;
                IDispatch* pdispVal;
                SAFEARRAY* parray;

                // For types with VT_BYREF.
                void* byref;
                std::int8_t* pcVal;
                std::uint8_t* pbVal;
                std::int16_t* piVal;
                std::uint16_t* puiVal;
                std::int32_t* plVal;
                std::uint32_t* pulVal;
                std::int32_t* pintVal;
                std::uint32_t* puintVal;
                std::int64_t* pllVal;
                std::uint64_t* pullVal;
                float* pfltVal;
                double* pdblVal;
                VARIANT_BOOL* pboolVal;
                HRESULT* pscode;
                CY* pcyVal;
                DATE* pdate;
                DECIMAL* pdecVal;
                BSTR* pbstrVal;
                IUnknown** ppunkVal;
                IDispatch** ppdispVal;
                SAFEARRAY** pparray;
                VARIANT* pvarVal;

                struct {
                    void* pvRecord;
                    void* pRecInfo;
                };
            };
        };
        DECIMAL decVal;  // its first field is the type
    };
};
static_assert(sizeof(VARIANT) == 24 && offsetof(VARIANT, lVal) == 8);

void VariantInit(VARIANT* variant);
// Frees what the variant owns and makes it empty. DISP_E_ARRAYISLOCKED while the array's items are in use.
HRESULT VariantClear(VARIANT* variant);
// Frees what the target held. Texts and arrays are copied, objects referenced. The target may be the source.
[[nodiscard]] HRESULT VariantCopy(VARIANT* target, const VARIANT* source);
// Works as VariantCopy, but copies the value that a source with VT_BYREF leads to.
[[nodiscard]] HRESULT VariantCopyInd(VARIANT* target, const VARIANT* source);

// Gives the value another type. Nothing is cut: what is too large gives DISP_E_OVERFLOW, what has no meaning
// in the new type DISP_E_TYPEMISMATCH, and the target stays as it was. The target may be the source.
//
// Fractions are rounded to whole numbers, halves to the even one. Numbers, dates and truth values are written
// and read in the forms of shr/number.h and shr/datetime.h, "True" and "False", whatever the locale; with
// VARIANT_ALPHABOOL truth values are written so, else as -1 and 0. An object gives its default property.
inline constexpr std::uint16_t VARIANT_NOVALUEPROP = 1;  // an object's default property is not asked for
inline constexpr std::uint16_t VARIANT_ALPHABOOL = 2;
[[nodiscard]] HRESULT VariantChangeType(VARIANT* target, const VARIANT* source, std::uint16_t flags,
                                        VARTYPE type);

namespace com {

// Returns the value that a variant with VT_BYREF leads to, or any other as it is. The result owns nothing.
VARIANT value_in(const VARIANT& variant);
// Returns a variant with VT_BYREF that leads to a variable of this type.
VARIANT variant_to(VARTYPE type, void* variable);

// A VARIANT that owns its value.
class variant : public VARIANT {
  public:
    variant() : variant(typed{VT_EMPTY}) {}
    // A template, so that no pointer becomes a truth value.
    template <std::same_as<bool> Bool>
    variant(Bool value) : variant(typed{VT_BOOL}) {
        boolVal = value ? VARIANT_TRUE : VARIANT_FALSE;
    }
    variant(std::int16_t value) : variant(typed{VT_I2}) { iVal = value; }
    variant(std::int32_t value) : variant(typed{VT_I4}) { lVal = value; }
    variant(std::int64_t value) : variant(typed{VT_I8}) { llVal = value; }
    variant(std::uint8_t value) : variant(typed{VT_UI1}) { bVal = value; }
    variant(std::uint16_t value) : variant(typed{VT_UI2}) { uiVal = value; }
    variant(std::uint32_t value) : variant(typed{VT_UI4}) { ulVal = value; }
    variant(std::uint64_t value) : variant(typed{VT_UI8}) { ullVal = value; }
    variant(float value) : variant(typed{VT_R4}) { fltVal = value; }
    variant(double value) : variant(typed{VT_R8}) { dblVal = value; }
    variant(std::u16string_view value) : variant(typed{VT_BSTR}) { bstrVal = new_bstr(value); }
    variant(const char16_t* value) : variant(std::u16string_view(value)) {}
    // Both add a reference to the object.
    variant(IDispatch* value);
    variant(IUnknown* value);

    static variant null() { return variant(typed{VT_NULL}); }
    static variant missing();  // an argument that is left out
    static variant of_date(DATE value);
    // Both take the value over.
    static variant taken(const VARIANT& value);
    static variant taken(SAFEARRAY* array);

    // The copy is empty when there is no memory for its text or array.
    variant(const variant& other);
    variant(variant&& other) noexcept : VARIANT(other.release()) {}
    variant& operator=(variant other) noexcept {
        std::swap<VARIANT>(*this, other);
        return *this;
    }
    ~variant() { VariantClear(this); }

    // Hands the value over, and is empty afterwards.
    [[nodiscard]] VARIANT release() {
        const VARIANT value = *this;
        VariantInit(this);
        return value;
    }
    // The place for a value that a called function hands out. Frees the present value.
    VARIANT* receive() {
        *this = variant();
        return this;
    }
    [[nodiscard]] HRESULT change_type(VARTYPE type) { return VariantChangeType(this, this, 0, type); }

  private:
    struct typed {
        VARTYPE type;
    };
    explicit variant(typed kind) : VARIANT{} { vt = kind.type; }
};

// Gives a value another type without loss or guess, between programs that know each other's types: a fraction
// becomes no whole number, a date no number. True counts as 1, its text is "True". `result` must be another
// variant than `given`.
[[nodiscard]] HRESULT change_exactly(const VARIANT& given, VARTYPE type, variant& result);

// Replaces the value behind a variant with VT_BYREF. The new value must have the variable's type.
void replace(const VARIANT& reference, variant value);

}  // namespace com

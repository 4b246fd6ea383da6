/*
 * Implements the VARIANT functions and the `com::variant` helpers on top of them.
 * `release_contents` and `copy_contents` hold the rules of ownership: texts, arrays and object
 * references belong to the VARIANT, while what lies behind VT_BYREF belongs to someone else.
 * `value_in` looks through a reference without taking ownership, so its result must be copied
 * before it is kept, as VariantCopyInd does.
 */
#include "com/variant.h"

#include <cstring>

#include "com/array.h"
#include "com/dispatch.h"

namespace {

// VT_BYREF is tested first, because a reference to a text or an array must not free it. Only
// destroying an array can fail.
HRESULT release_contents(const VARIANT& variant) {
    if (variant.vt & VT_BYREF) return S_OK;
    if (variant.vt & VT_ARRAY) return SafeArrayDestroy(variant.parray);
    if (variant.vt == VT_BSTR) SysFreeString(variant.bstrVal);
    if ((variant.vt == VT_DISPATCH || variant.vt == VT_UNKNOWN) && variant.punkVal)
        variant.punkVal->Release();
    return S_OK;
}

// Gives a bytewise copy of a VARIANT a text, an array or a reference of its own.
HRESULT copy_contents(VARIANT& copy) {
    if (copy.vt & VT_BYREF) return S_OK;
    if (copy.vt & VT_ARRAY) {
        // The pointer still belongs to the source, so it is taken out first; a failed copy then
        // doesn't leave the source's array behind in `copy`.
        SAFEARRAY* const array = std::exchange(copy.parray, nullptr);
        return array ? SafeArrayCopy(array, &copy.parray) : S_OK;
    }
    if (copy.vt == VT_BSTR && copy.bstrVal) {
        copy.bstrVal = com::new_bstr(com::view(copy.bstrVal));
        return copy.bstrVal ? S_OK : E_OUTOFMEMORY;
    }
    if ((copy.vt == VT_DISPATCH || copy.vt == VT_UNKNOWN) && copy.punkVal) copy.punkVal->AddRef();
    return S_OK;
}

}  // namespace

void VariantInit(VARIANT* variant) { *variant = VARIANT{}; }

HRESULT VariantClear(VARIANT* variant) {
    const HRESULT result = release_contents(*variant);
    // When an array can't be destroyed, the VARIANT keeps it, and the caller sees the error.
    if (SUCCEEDED(result)) VariantInit(variant);
    return result;
}

HRESULT VariantCopy(VARIANT* target, const VARIANT* source) {
    if (target == source) return S_OK;
    VARIANT copy = *source;
    // The copy is complete before the target is cleared, so a failure leaves the target as it was,
    // and a source that lives inside the target's contents is still there to be read.
    if (const HRESULT result = copy_contents(copy); FAILED(result)) return result;
    const HRESULT result = VariantClear(target);
    if (SUCCEEDED(result))
        *target = copy;
    else
        release_contents(copy);
    return result;
}

HRESULT VariantCopyInd(VARIANT* target, const VARIANT* source) {
    // A reference copied onto itself goes on, since it must become the value that it refers to.
    if (target == source && !(source->vt & VT_BYREF)) return S_OK;
    const VARIANT value = com::value_in(*source);
    return VariantCopy(target, &value);
}

namespace com {

VARIANT value_in(const VARIANT& variant) {
    if (!(variant.vt & VT_BYREF)) return variant;
    if (variant.vt == (VT_BYREF | VT_VARIANT)) {
        // A VARIANT behind VT_BYREF may be a reference itself, but not to another VARIANT.
        const VARIANT inner = *variant.pvarVal;
        // Stopping at a second VT_BYREF | VT_VARIANT gives an empty value and limits the recursion
        // to one step.
        return inner.vt == variant.vt ? VARIANT{} : value_in(inner);
    }
    VARIANT value{};
    const VARTYPE type = variant.vt & static_cast<VARTYPE>(~VT_BYREF);
    void* const place = type == VT_DECIMAL ? static_cast<void*>(&value.decVal) : &value.byref;
    std::memcpy(place, variant.byref, type & VT_ARRAY ? sizeof(SAFEARRAY*) : item_size(type));
    // Set after the copy, because a DECIMAL covers the whole VARIANT, its type included.
    value.vt = type;
    return value;
}

// The result only points at `variable`, which must outlive it.
VARIANT variant_to(VARTYPE type, void* variable) {
    VARIANT result{};
    result.vt = type | VT_BYREF;
    result.byref = variable;
    return result;
}

variant::variant(IDispatch* value) : variant(typed{VT_DISPATCH}) {
    pdispVal = value;
    if (value) value->AddRef();
}

variant::variant(IUnknown* value) : variant(typed{VT_UNKNOWN}) {
    punkVal = value;
    if (value) value->AddRef();
}

variant::variant(const variant& other) : variant() {
    // A constructor can't return the error, so a failed copy becomes an empty value.
    if (FAILED(VariantCopy(this, &other))) VariantInit(this);
}

// Automation's sign for an optional argument that was left out.
variant variant::missing() {
    variant result(typed{VT_ERROR});
    result.scode = DISP_E_PARAMNOTFOUND;
    return result;
}

variant variant::of_date(DATE value) {
    variant result(typed{VT_DATE});
    result.date = value;
    return result;
}

// Takes the contents over bytewise without adding a reference, so the caller must no longer
// release them.
variant variant::taken(const VARIANT& value) {
    variant result;
    static_cast<VARIANT&>(result) = value;
    return result;
}

variant variant::taken(SAFEARRAY* array) {
    variant result(typed{static_cast<VARTYPE>(VT_ARRAY | item_type(*array))});
    result.parray = array;
    return result;
}

// The value must already have the type that the reference names, since its own type sets how many
// bytes are written.
void replace(const VARIANT& reference, variant value) {
    if (reference.vt == (VT_BYREF | VT_VARIANT)) {
        std::swap(*reference.pvarVal, static_cast<VARIANT&>(value));
        return;
    }
    // Keeps the old contents aside, to be freed only once the new ones are in place.
    VARIANT old = value_in(reference);
    const VARIANT made = value.release();
    if (made.vt == VT_DECIMAL)
        *reference.pdecVal = made.decVal;
    else
        std::memcpy(reference.byref, &made.byref,
                    made.vt & VT_ARRAY ? sizeof(SAFEARRAY*) : item_size(made.vt));
    // An old array whose items are in use is not freed.
    VariantClear(&old);
}

}  // namespace com

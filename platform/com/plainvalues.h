// Values of C++ in place of VARIANTs: truth values, numbers, texts and objects.
#pragma once

#include <concepts>
#include <string>

#include "com/dispatch.h"

namespace com {

template <class Value>
constexpr VARTYPE type_for() {
    if constexpr (std::same_as<Value, void>) return VT_VOID;
    if constexpr (std::same_as<Value, bool>) return VT_BOOL;
    if constexpr (std::same_as<Value, std::int16_t>) return VT_I2;
    if constexpr (std::same_as<Value, std::uint16_t>) return VT_UI2;
    if constexpr (std::same_as<Value, std::int32_t>) return VT_I4;
    if constexpr (std::same_as<Value, std::int64_t>) return VT_I8;
    if constexpr (std::same_as<Value, float>) return VT_R4;
    if constexpr (std::same_as<Value, double>) return VT_R8;
    if constexpr (std::same_as<Value, std::u16string>) return VT_BSTR;
    if constexpr (std::same_as<Value, reference<IDispatch>>) return VT_DISPATCH;
}

// Converts a VARIANT to a truth value, a number or a text, which stays as it was when that fails.
template <class Value>
[[nodiscard]] HRESULT read(const VARIANT& from, Value& to) {
    variant given;
    const VARIANT source = value_in(from);
    if (const HRESULT done = VariantChangeType(&given, &source, 0, type_for<Value>()); FAILED(done))
        return done;
    if constexpr (std::same_as<Value, bool>)
        to = given.boolVal != VARIANT_FALSE;
    else if constexpr (std::same_as<Value, std::int16_t>)
        to = given.iVal;
    else if constexpr (std::same_as<Value, std::uint16_t>)
        to = given.uiVal;
    else if constexpr (std::same_as<Value, std::int32_t>)
        to = given.lVal;
    else if constexpr (std::same_as<Value, std::int64_t>)
        to = given.llVal;
    else if constexpr (std::same_as<Value, float>)
        to = given.fltVal;
    else if constexpr (std::same_as<Value, double>)
        to = given.dblVal;
    else
        to = view(given.bstrVal);
    return S_OK;
}

}  // namespace com

/*
 * Measures types in D-Bus signatures and translates between them and VARTYPEs. `type_length` walks
 * a signature recursively and tells where its first whole type ends; `type_of` relies on such a
 * whole type and looks at no more than its first two letters. The two translations are not exact
 * inverses, since several VARTYPEs share a letter and containers inside containers become plain
 * variants.
 */
#include "com/signature.h"

namespace com {

namespace {

// Bounds the recursion, so that a long run of `a` or `(` can't use up the stack.
constexpr int deepest_type = 64;

// Returns 0 for a broken type at any depth, and each caller passes that 0 on. For `a{sv}i` the
// entry has length 4, the array 5, and the `i` is left over.
std::size_t type_length(std::string_view signature, int depth) {
    constexpr std::string_view basic = "ybnqiuxtdsogh";
    if (signature.empty() || depth > deepest_type) return 0;
    const char first = signature[0];
    if (first == 'v' || basic.find(first) != basic.npos) return 1;
    if (first == 'a') {
        const std::size_t item = type_length(signature.substr(1), depth + 1);
        return item ? item + 1 : 0;
    }
    if (first != '(' && first != '{') return 0;
    std::size_t place = 1, members = 0;
    while (place < signature.size() && signature[place] != ')' && signature[place] != '}') {
        const std::size_t member = type_length(signature.substr(place), depth + 1);
        if (member == 0) return 0;
        place += member;
        ++members;
    }
    const char end = first == '(' ? ')' : '}';
    // A structure needs at least one member, an entry exactly two, and the closing sign must match
    // the opening one.
    const bool is_whole =
        place < signature.size() && signature[place] == end && (first == '(' ? members > 0 : members == 2);
    return is_whole ? place + 1 : 0;
}

VARTYPE basic_type(char letter) {
    switch (letter) {
        case 'y': return VT_UI1;
        case 'b': return VT_BOOL;
        case 'n': return VT_I2;
        case 'q': return VT_UI2;
        case 'i': return VT_I4;
        case 'u': return VT_UI4;
        case 'x': return VT_I8;
        case 't': return VT_UI8;
        case 'd': return VT_R8;
        case 's':
        case 'g': return VT_BSTR;
        case 'o': return VT_DISPATCH;
        // Reached for `v` and `h`, and for the first letter of a container within an array: `aas`
        // becomes an array of variants.
        default: return VT_VARIANT;
    }
}

}  // namespace

std::size_t type_length(std::string_view signature) { return type_length(signature, 0); }

// The signature must not be empty. Entries are tested first, as `a{` would otherwise pass for an
// array of variants.
VARTYPE type_of(std::string_view signature) {
    if (signature.starts_with("a{")) return VT_DISPATCH;
    if (signature[0] == '(') return VT_ARRAY | VT_VARIANT;
    return signature[0] == 'a' ? VT_ARRAY | basic_type(signature[1]) : basic_type(signature[0]);
}

std::string signature_of(VARTYPE type) {
    // The mask drops VT_ARRAY, so this recurses just once: VT_ARRAY | VT_BSTR gives `as`.
    if (type & VT_ARRAY) return "a" + signature_of(type & VT_TYPEMASK);
    switch (type & VT_TYPEMASK) {
        case VT_I1:
        case VT_UI1: return "y";
        case VT_BOOL: return "b";
        case VT_I2: return "n";
        case VT_UI2: return "q";
        case VT_I4:
        case VT_INT:
        case VT_ERROR: return "i";
        case VT_UI4:
        case VT_UINT: return "u";
        case VT_I8: return "x";
        case VT_UI8: return "t";
        case VT_R4:
        case VT_R8:
        case VT_CY:
        case VT_DECIMAL: return "d";
        case VT_DATE:
        case VT_BSTR: return "s";
        case VT_DISPATCH:
        case VT_UNKNOWN: return "o";
        default: return "v";
    }
}

}  // namespace com

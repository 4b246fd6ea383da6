/*
 * Puts together a readable name for a type described in a type library, from texts in the module's
 * string table. The walk follows pointers, arrays and aliases down to a plain type, one level
 * deeper at each step, and sets the marks for reference and array around the name found there. An
 * empty name stands for void or for a type that could not be followed; behind a pointer, a general
 * name replaces it.
 */
#include "automation/typenames.h"

#include "win/module.h"

namespace automation {

namespace {

// Numbers in the table of texts.
enum : std::uint32_t {
    // A type's number added to 9000 gives its text, up to VT_CLSID: VT_R8 is 5 and has text 9005.
    // The table must keep this order.
    of_vartypes = 9000,
    long_name = 9003,
    string_name = 9008,
    unknown_name = 9013,
    int_name = 9022,
    letter_name = 9023,
    void_name = 9024,
    pointer_name = 9026,
    other_name = 9029,
    object_name = 9032,
    any_name = 9033,
    reference_mark = 9100,
    array_mark = 9101
};

// Ends the walk through aliases or pointers that lead back to themselves; the name at this depth
// is empty.
constexpr int deepest_type = 32;

std::u16string_view text(std::uint32_t number) { return win::find_string(number); }

std::u16string_view plain_name(VARTYPE type) {
    switch (type) {
        case VT_NULL:
        case VT_VARIANT: return text(any_name);
        case VT_I2:
        case VT_INT: return text(int_name);
        case VT_ERROR: return text(long_name);
        case VT_I4: return text(long_name);
        case VT_DISPATCH: return text(object_name);
        case VT_UI2:
        case VT_UINT: return text(letter_name);
        case VT_UNKNOWN:
        case VT_DECIMAL:
        case VT_RECORD: return text(unknown_name);
        case VT_VOID: return {};
        default: return text(type > VT_CLSID ? std::uint32_t{unknown_name} : of_vartypes + type);
    }
}

std::u16string name_of(ITypeInfo* info, const TYPEDESC& type, std::uint16_t flags, int depth);

// Bytes behind an address are a text.
std::u16string name_behind_pointer(ITypeInfo* info, const TYPEDESC& type, int depth) {
    const std::u16string name = type.lptdesc ? name_of(info, *type.lptdesc, 0, depth) : std::u16string();
    if (name == plain_name(VT_UI1)) return std::u16string(text(string_name));
    if (name == text(void_name)) return std::u16string(text(long_name));
    // The name is empty for void, for a missing description and at the depth limit.
    return name.empty() ? std::u16string(text(pointer_name)) : name;
}

std::u16string name_of_named(ITypeInfo& info, const TYPEDESC& type, int depth) {
    com::reference<ITypeInfo> named;
    TYPEATTR* attributes;
    if (FAILED(info.GetRefTypeInfo(type.hreftype, named.receive())) ||
        FAILED(named->GetTypeAttr(&attributes)))
        return {};
    std::u16string name(text(object_name));
    if (attributes->typekind == TKIND_ENUM) name = text(int_name);
    if (attributes->typekind == TKIND_MODULE || attributes->typekind == TKIND_UNION) name = text(other_name);
    // The description of the alias lies inside the attributes, so they may be released only after
    // this call.
    if (attributes->typekind == TKIND_ALIAS) name = name_of(named.get(), attributes->tdescAlias, 0, depth);
    named->ReleaseTypeAttr(attributes);
    return name;
}

std::u16string name_of(ITypeInfo* info, const TYPEDESC& type, std::uint16_t flags, int depth) {
    if (depth == deepest_type) return {};
    const bool is_array = type.vt & VT_ARRAY || type.vt == VT_SAFEARRAY;
    // Flags, when given, decide alone: with PARAMFLAG_FIN, VT_BYREF is ignored. An output
    // parameter that points to a VT_I4 becomes the reference mark, a space and the name for long.
    const bool is_reference = flags ? flags & PARAMFLAG_FOUT : type.vt & VT_BYREF;
    std::u16string name;
    if (is_reference) name.append(text(reference_mark)) += u' ';
    switch (const VARTYPE plain = type.vt & VT_TYPEMASK) {
        case VT_PTR: name += name_behind_pointer(info, type, depth + 1); break;
        case VT_SAFEARRAY:
            if (type.lptdesc) name += name_of(info, *type.lptdesc, 0, depth + 1);
            break;
        case VT_USERDEFINED:
            if (info) name += name_of_named(*info, type, depth + 1);
            break;
        default: name += plain_name(plain);
    }
    if (is_array) name += text(array_mark);
    return name;
}

}  // namespace

std::u16string type_name(ITypeInfo* info, const TYPEDESC& type, std::uint16_t parameter_flags) {
    return name_of(info, type, parameter_flags, 0);
}

}  // namespace automation

// Turns type information back into a description.
#include <algorithm>
#include <memory>

#include "com/describedtype.h"

namespace com {

namespace {

constexpr int deepest_type = 32;

// The plain type behind pointers and names. Types with members count as objects.
VARTYPE plain_type(ITypeInfo& info, const TYPEDESC& told, int depth = 0) {
    if (depth > deepest_type) return VT_VARIANT;
    if (told.vt == VT_PTR && told.lptdesc) return plain_type(info, *told.lptdesc, depth + 1);
    if (told.vt == VT_SAFEARRAY && told.lptdesc)
        return VT_ARRAY | (plain_type(info, *told.lptdesc, depth + 1) & VT_TYPEMASK);
    if (told.vt != VT_USERDEFINED) return told.vt & static_cast<VARTYPE>(~VT_BYREF);
    reference<ITypeInfo> named;
    TYPEATTR* attributes;
    if (FAILED(info.GetRefTypeInfo(told.hreftype, named.receive())) ||
        FAILED(named->GetTypeAttr(&attributes)))
        return VT_VARIANT;
    VARTYPE type = VT_DISPATCH;
    if (attributes->typekind == TKIND_ENUM) type = VT_I4;
    if (attributes->typekind == TKIND_ALIAS) type = plain_type(*named, attributes->tdescAlias, depth + 1);
    named->ReleaseTypeAttr(attributes);
    return type;
}

std::vector<named_value> items_of(ITypeInfo& info, std::uint16_t count);

// The items of the enumeration behind pointers and names; empty for other types.
std::vector<named_value> choices_of(ITypeInfo& info, const TYPEDESC& told, int depth = 0) {
    if (depth > deepest_type) return {};
    if (told.vt == VT_PTR && told.lptdesc) return choices_of(info, *told.lptdesc, depth + 1);
    reference<ITypeInfo> named;
    TYPEATTR* attributes;
    if (told.vt != VT_USERDEFINED || FAILED(info.GetRefTypeInfo(told.hreftype, named.receive())) || !named ||
        FAILED(named->GetTypeAttr(&attributes)))
        return {};
    std::vector<named_value> found;
    if (attributes->typekind == TKIND_ENUM) found = items_of(*named, attributes->cVars);
    if (attributes->typekind == TKIND_ALIAS) found = choices_of(*named, attributes->tdescAlias, depth + 1);
    named->ReleaseTypeAttr(attributes);
    return found;
}

std::vector<bstr> names_of(ITypeInfo& info, MEMBERID id, std::size_t count) {
    std::vector<BSTR> names(count, nullptr);
    std::uint32_t found = 0;
    if (FAILED(info.GetNames(id, names.data(), static_cast<std::uint32_t>(count), &found))) found = 0;
    std::vector<bstr> owned(count);
    for (std::size_t i = 0; i < std::min<std::size_t>(found, count); ++i) *owned[i].receive() = names[i];
    return owned;
}

// Returns nothing for a variable that is no constant.
std::optional<std::int32_t> constant_in(const VARDESC& variable) {
    variant value;
    const bool is_read =
        variable.varkind == VAR_CONST && SUCCEEDED(VariantChangeType(&value, variable.lpvarValue, 0, VT_I4));
    return is_read ? std::optional(value.lVal) : std::nullopt;
}

std::vector<named_value> items_of(ITypeInfo& info, std::uint16_t count) {
    std::vector<named_value> items;
    VARDESC* variable;
    for (std::uint32_t i = 0; i < count && SUCCEEDED(info.GetVarDesc(i, &variable)); ++i) {
        if (const auto value = constant_in(*variable); value && !(variable->wVarFlags & VARFLAG_FHIDDEN))
            items.push_back({*value, std::u16string(names_of(info, variable->memid, 1)[0].view())});
        info.ReleaseVarDesc(variable);
    }
    return items;
}

void add_function(ITypeInfo& info, const FUNCDESC& function, type_description& type) {
    const auto known = std::ranges::find(type.members, function.memid, &member::id);
    if (known != type.members.end() && function.invkind != INVOKE_FUNC) {
        known->kinds |= function.invkind;
        return;
    }
    const auto count = static_cast<std::size_t>(std::max<int>(function.cParams, 0));
    const std::vector<bstr> names = names_of(info, function.memid, count + 1);
    member added;
    added.id = function.memid;
    added.name = names[0].view();
    added.kinds = function.invkind;
    added.type = plain_type(info, function.elemdescFunc.tdesc);
    added.is_hidden = function.wFuncFlags & FUNCFLAG_FHIDDEN;
    for (std::size_t i = 0; i < count; ++i) {
        const ELEMDESC& told = function.lprgelemdescParam[i];
        parameter one{std::u16string(names[i + 1].view()), plain_type(info, told.tdesc),
                      told.paramdesc.wParamFlags};
        if (told.tdesc.vt == VT_PTR || told.tdesc.vt & VT_BYREF) one.flags |= PARAMFLAG_FOUT;
        added.parameters.push_back(std::move(one));
    }
    const bool is_assignment = function.invkind & (INVOKE_PROPERTYPUT | INVOKE_PROPERTYPUTREF);
    if (is_assignment && !added.parameters.empty()) {
        added.type = added.parameters.back().type;
        added.parameters.pop_back();
    }
    if (function.invkind == INVOKE_PROPERTYGET) added.choices = choices_of(info, function.elemdescFunc.tdesc);
    type.members.push_back(std::move(added));
}

void add_variable(ITypeInfo& info, const VARDESC& variable, type_description& type) {
    member added;
    added.id = variable.memid;
    added.name = names_of(info, variable.memid, 1)[0].view();
    added.kinds = INVOKE_PROPERTYGET;
    if (!(variable.wVarFlags & VARFLAG_FREADONLY) && variable.varkind != VAR_CONST)
        added.kinds |= INVOKE_PROPERTYPUT;
    added.type = plain_type(info, variable.elemdescVar.tdesc);
    added.is_hidden = variable.wVarFlags & VARFLAG_FHIDDEN;
    added.value = constant_in(variable);
    added.choices = choices_of(info, variable.elemdescVar.tdesc);
    type.members.push_back(std::move(added));
}

void add_interface(ITypeInfo& info, std::uint32_t index, type_description& type) {
    std::int32_t flags;
    HREFTYPE named;
    reference<ITypeInfo> interface;
    if (SUCCEEDED(info.GetImplTypeFlags(index, &flags)) &&
        SUCCEEDED(info.GetRefTypeOfImplType(index, &named)) &&
        SUCCEEDED(info.GetRefTypeInfo(named, interface.receive())) && interface)
        type.interfaces.push_back({description_in(interface), flags});
}

type_description read(ITypeInfo& info) {
    type_description type;
    bstr name;
    if (SUCCEEDED(info.GetDocumentation(MEMBERID_NIL, name.receive(), nullptr, nullptr, nullptr)))
        type.name = name.view();
    TYPEATTR* attributes;
    if (FAILED(info.GetTypeAttr(&attributes))) return type;
    type.id = attributes->guid;
    type.kind = attributes->typekind;
    for (std::uint32_t i = 0; i < attributes->cFuncs; ++i) {
        FUNCDESC* function;
        if (FAILED(info.GetFuncDesc(i, &function))) break;
        add_function(info, *function, type);
        info.ReleaseFuncDesc(function);
    }
    for (std::uint32_t i = 0; i < attributes->cVars; ++i) {
        VARDESC* variable;
        if (FAILED(info.GetVarDesc(i, &variable))) break;
        add_variable(info, *variable, type);
        info.ReleaseVarDesc(variable);
    }
    if (type.kind == TKIND_COCLASS)
        for (std::uint32_t i = 0; i < attributes->cImplTypes; ++i) add_interface(info, i, type);
    info.ReleaseTypeAttr(attributes);
    return type;
}

}  // namespace

std::shared_ptr<const type_description> description_in(const reference<ITypeInfo>& info) {
    const auto made = info.as<described>();
    return made ? made->description() : std::make_shared<type_description>(read(*info));
}

std::shared_ptr<const type_description> describe(IUnknown& object) {
    const reference<IUnknown> held(&object);
    if (const auto telling = held.as<members>()) {
        const auto type = std::make_shared<type_description>();
        telling->describe(*type);
        return type;
    }
    const auto called = held.as<IDispatch>();
    reference<ITypeInfo> info;
    if (!called || FAILED(called->GetTypeInfo(0, LOCALE_SYSTEM_DEFAULT, info.receive())) || !info)
        return nullptr;
    return description_in(info);
}

}  // namespace com

// Type information as components ask for it, made of a description. Each record that it hands out is
// allocated by itself, and freed when it is given back.
#include "com/typeinfo.h"

#include <algorithm>

#include "com/classes.h"
#include "com/describedtype.h"
#include "shr/textview.h"

namespace com {

namespace {

// A null place means that the caller doesn't want the text, which is no failure. An empty text
// still gets a block of its own, so a null from `new_bstr` can only mean that memory or the length
// failed.
HRESULT hand_out(std::u16string_view text, BSTR* place) {
    if (!place) return S_OK;
    *place = new_bstr(text);
    return *place ? S_OK : E_OUTOFMEMORY;
}

// Describes one parameter or result. What the function hands out is passed by address: VT_I4 with
// PARAMFLAG_FOUT becomes VT_BYREF | VT_I4, and without that flag it stays VT_I4.
ELEMDESC element(VARTYPE type, std::uint16_t flags) {
    ELEMDESC result{};
    result.tdesc.vt = flags & PARAMFLAG_FOUT ? type | VT_BYREF : type;
    result.paramdesc.wParamFlags = flags;
    return result;
}

// Keeps the parameters in the same allocation scheme as the FUNCDESC that points to them, so that
// one delete frees both. It must be deleted as this type, since FUNCDESC has no virtual
// destructor.
struct function_record : FUNCDESC {
    std::vector<ELEMDESC> elements;
};

// Holds the constant that `lpvarValue` points to. A copy of the record would still point into the
// first one.
struct variable_record : VARDESC {
    variant value;
};

// Answers ITypeInfo2 from a description that doesn't change. The constructor sorts the members
// into two lists, functions and constants, and the indexes that callers pass or receive are places
// in these lists, not in the description. Attributes, functions and variables are handed out as
// records made for that one call, which the caller gives back to the matching Release method.
// Except where a method tests for null, the places for results must be there.
class described_type : public object<ITypeInfo2, described> {
  public:
    described_type(std::shared_ptr<const type_description> type, reference<ITypeLib> library,
                   std::uint32_t index)
        : type_(std::move(type)), library_(std::move(library)), index_(index) {
        // A member with a value is a constant and goes to the variables alone. Any other gets one
        // function entry for each kind it has, in the order of this list: a property that can be
        // read and assigned takes two indexes in a row, the get first.
        for (const member& each : type_->members) {
            if (each.value) variables_.push_back(&each);
            for (const INVOKEKIND kind :
                 {INVOKE_FUNC, INVOKE_PROPERTYGET, INVOKE_PROPERTYPUT, INVOKE_PROPERTYPUTREF})
                if (!each.value && each.kinds & kind) functions_.push_back({&each, kind});
        }
    }

    std::shared_ptr<const type_description> description() const override { return type_; }

    HRESULT GetTypeAttr(TYPEATTR** attributes) override;
    // Callers find null and E_NOTIMPL, here and for the other requests that go to `refuse`.
    HRESULT GetTypeComp(ITypeComp** compiler) override { return refuse(compiler); }
    HRESULT GetFuncDesc(std::uint32_t index, FUNCDESC** function) override;
    HRESULT GetVarDesc(std::uint32_t index, VARDESC** variable) override;
    HRESULT GetNames(MEMBERID id, BSTR* names, std::uint32_t room, std::uint32_t* count) override;
    HRESULT GetRefTypeOfImplType(std::uint32_t index, HREFTYPE* type) override;
    HRESULT GetImplTypeFlags(std::uint32_t index, std::int32_t* flags) override;
    HRESULT GetIDsOfNames(const char16_t* const* names, std::uint32_t count, MEMBERID* ids) override;
    HRESULT Invoke(void* instance, MEMBERID id, std::uint16_t flags, DISPPARAMS* arguments, VARIANT* result,
                   EXCEPINFO* exception, std::uint32_t* wrong_argument) override;
    HRESULT GetDocumentation(MEMBERID id, BSTR* name, BSTR* description, std::uint32_t* context,
                             BSTR* file) override;
    HRESULT GetDllEntry(MEMBERID, INVOKEKIND, BSTR*, BSTR*, std::uint16_t*) override {
        return DISP_E_MEMBERNOTFOUND;
    }
    HRESULT GetRefTypeInfo(HREFTYPE type, ITypeInfo** info) override;
    HRESULT AddressOfMember(MEMBERID, INVOKEKIND, void** address) override { return refuse(address); }
    HRESULT CreateInstance(IUnknown* outer, const IID& interface, void** object) override;
    HRESULT GetMops(MEMBERID, BSTR* marshaling) override { return refuse(marshaling); }
    HRESULT GetContainingTypeLib(ITypeLib** library, std::uint32_t* index) override;
    void ReleaseTypeAttr(TYPEATTR* attributes) override { delete attributes; }
    // Undoes the `new` in GetFuncDesc, so it may only get what that method handed out; the cast
    // back lets the vector of parameters be freed as well.
    void ReleaseFuncDesc(FUNCDESC* function) override { delete static_cast<function_record*>(function); }
    void ReleaseVarDesc(VARDESC* variable) override { delete static_cast<variable_record*>(variable); }

    HRESULT GetTypeKind(TYPEKIND* kind) override;
    HRESULT GetTypeFlags(std::uint32_t* flags) override;
    HRESULT GetFuncIndexOfMemId(MEMBERID id, INVOKEKIND kind, std::uint32_t* index) override;
    HRESULT GetVarIndexOfMemId(MEMBERID id, std::uint32_t* index) override;
    // The null name makes `hand_out` skip the name. The language makes no difference.
    HRESULT GetDocumentation2(MEMBERID id, LCID, BSTR* help, std::uint32_t* context, BSTR* library) override {
        return GetDocumentation(id, nullptr, help, context, library);
    }
    // Descriptions have no custom data here.
    HRESULT GetCustData(const GUID&, VARIANT* data) override { return no_data(data); }
    HRESULT GetFuncCustData(std::uint32_t, const GUID&, VARIANT* data) override { return no_data(data); }
    HRESULT GetParamCustData(std::uint32_t, std::uint32_t, const GUID&, VARIANT* data) override {
        return no_data(data);
    }
    HRESULT GetVarCustData(std::uint32_t, const GUID&, VARIANT* data) override { return no_data(data); }
    HRESULT GetImplTypeCustData(std::uint32_t, const GUID&, VARIANT* data) override { return no_data(data); }
    HRESULT GetAllCustData(CUSTDATA* data) override { return no_data(data); }
    HRESULT GetAllFuncCustData(std::uint32_t, CUSTDATA* data) override { return no_data(data); }
    HRESULT GetAllParamCustData(std::uint32_t, std::uint32_t, CUSTDATA* data) override {
        return no_data(data);
    }
    HRESULT GetAllVarCustData(std::uint32_t, CUSTDATA* data) override { return no_data(data); }
    HRESULT GetAllImplTypeCustData(std::uint32_t, CUSTDATA* data) override { return no_data(data); }

  private:
    struct function {
        const member* told;
        INVOKEKIND kind;
    };
    // Succeeds with an empty value, so that a caller who looks for custom data sees that there is
    // none instead of an error.
    template <class Data>
    static HRESULT no_data(Data* data) {
        *data = Data{};
        return S_OK;
    }
    template <class Pointer>
    static HRESULT refuse(Pointer* place) {
        *place = nullptr;
        return E_NOTIMPL;
    }
    // Gives the first member with the id, or null. The pointer is good for as long as `type_`
    // holds the description.
    const member* find(MEMBERID id) const {
        const auto found = std::ranges::find(type_->members, id, &member::id);
        return found == type_->members.end() ? nullptr : &*found;
    }

    // Must live as long as this object: `functions_` and `variables_` point to members inside it.
    const std::shared_ptr<const type_description> type_;
    // Null for a type that was made without a library.
    const reference<ITypeLib> library_;
    const std::uint32_t index_;
    std::vector<function> functions_;
    std::vector<const member*> variables_;
};

HRESULT described_type::GetTypeAttr(TYPEATTR** attributes) {
    auto* const result = new TYPEATTR{};
    result->guid = type_->id;
    result->memidConstructor = result->memidDestructor = MEMBERID_NIL;
    result->typekind = type_->kind;
    // The fields have 16 bits. Without the limit, 65536 functions would be reported as 0.
    result->cFuncs = static_cast<std::uint16_t>(std::min<std::size_t>(functions_.size(), UINT16_MAX));
    result->cVars = static_cast<std::uint16_t>(std::min<std::size_t>(variables_.size(), UINT16_MAX));
    result->cImplTypes =
        static_cast<std::uint16_t>(std::min<std::size_t>(type_->interfaces.size(), UINT16_MAX));
    if (type_->kind == TKIND_DISPATCH) result->wTypeFlags = TYPEFLAG_FDISPATCHABLE;
    *attributes = result;
    return S_OK;
}

HRESULT described_type::GetFuncDesc(std::uint32_t index, FUNCDESC** function) {
    *function = nullptr;
    if (index >= functions_.size()) return TYPE_E_ELEMENTNOTFOUND;
    const auto& [told, kind] = functions_[index];
    auto* const result = new function_record{};
    // Only the INVOKE_FUNC entry lists parameters. An assignment has a single one, the new value,
    // and a get has none.
    if (kind == INVOKE_FUNC)
        for (const parameter& each : told->parameters)
            result->elements.push_back(element(each.type, each.flags));
    const bool is_assignment = kind == INVOKE_PROPERTYPUT || kind == INVOKE_PROPERTYPUTREF;
    if (is_assignment) result->elements.push_back(element(told->type, PARAMFLAG_FIN));
    result->memid = told->id;
    // Taken after the last `push_back`, as a growing vector moves its items and would leave this
    // pointer behind.
    result->lprgelemdescParam = result->elements.data();
    result->funckind = FUNC_DISPATCH;
    result->invkind = kind;
    result->callconv = CC_CDECL;
    result->cParams = static_cast<std::int16_t>(std::min<std::size_t>(result->elements.size(), INT16_MAX));
    // An assignment returns nothing, so the member's type moves from the result to the parameter.
    result->elemdescFunc = element(is_assignment ? VARTYPE{VT_VOID} : told->type, 0);
    if (told->is_hidden) result->wFuncFlags = FUNCFLAG_FHIDDEN;
    *function = result;
    return S_OK;
}

HRESULT described_type::GetVarDesc(std::uint32_t index, VARDESC** variable) {
    *variable = nullptr;
    if (index >= variables_.size()) return TYPE_E_ELEMENTNOTFOUND;
    const member& told = *variables_[index];
    auto* const result = new variable_record{};
    result->value = variant(*told.value);
    result->memid = told.id;
    // Points into the record itself, so the value lasts until ReleaseVarDesc.
    result->lpvarValue = &result->value;
    result->elemdescVar = element(VT_I4, 0);
    result->wVarFlags = VARFLAG_FREADONLY;
    result->varkind = VAR_CONST;
    *variable = result;
    return S_OK;
}

// Fills in the member's name and then its parameters' names, as far as there is room. With two
// parameters and room for 2, the caller gets the member and the first parameter, and a count of 2.
// The caller frees the names.
HRESULT described_type::GetNames(MEMBERID id, BSTR* names, std::uint32_t room, std::uint32_t* count) {
    *count = 0;
    const member* const told = find(id);
    if (!told) return TYPE_E_ELEMENTNOTFOUND;
    for (std::size_t i = 0; i <= told->parameters.size() && *count < room; ++i) {
        names[i] = new_bstr(i == 0 ? told->name : told->parameters[i - 1].name);
        ++*count;
    }
    return S_OK;
}

// The reference is simply the index of the interface, which GetRefTypeInfo takes back as such.
HRESULT described_type::GetRefTypeOfImplType(std::uint32_t index, HREFTYPE* type) {
    *type = index;
    return index < type_->interfaces.size() ? S_OK : TYPE_E_ELEMENTNOTFOUND;
}

HRESULT described_type::GetImplTypeFlags(std::uint32_t index, std::int32_t* flags) {
    *flags = 0;
    if (index >= type_->interfaces.size()) return TYPE_E_ELEMENTNOTFOUND;
    *flags = type_->interfaces[index].flags;
    return S_OK;
}

// The first name is the member's, and the others are names of its parameters, whose ids are their
// positions from 0.
HRESULT described_type::GetIDsOfNames(const char16_t* const* names, std::uint32_t count, MEMBERID* ids) {
    if (count == 0) return E_INVALIDARG;
    // Set before anything is looked up, so that names which aren't found keep DISPID_UNKNOWN on
    // every later return.
    std::fill_n(ids, count, DISPID_UNKNOWN);
    const auto id = type_->find(names[0]);
    if (!id) return DISP_E_UNKNOWNNAME;
    ids[0] = *id;
    const member* const told = type_->choose(*id, INVOKE_FUNC, count - 1);
    bool are_known = true;
    for (std::uint32_t i = 1; i < count; ++i) {
        // Null matters only when parameters are named. A single name has its id by now and never
        // gets here.
        if (!told) return DISP_E_UNKNOWNNAME;
        const auto found = std::ranges::find_if(
            told->parameters, [&](const parameter& each) { return shr::same_name(each.name, names[i]); });
        if (found != told->parameters.end())
            ids[i] = static_cast<MEMBERID>(found - told->parameters.begin());
        else
            are_known = false;
    }
    return are_known ? S_OK : DISP_E_UNKNOWNNAME;
}

HRESULT described_type::Invoke(void* instance, MEMBERID id, std::uint16_t flags, DISPPARAMS* arguments,
                               VARIANT* result, EXCEPINFO* exception, std::uint32_t* wrong_argument) {
    // The cast below can't check anything: `instance` has to be an IDispatch pointer that was
    // turned into `void*`, not a pointer to another interface of the object. The object itself
    // then carries out the call.
    if (!instance || type_->kind != TKIND_DISPATCH) return E_INVALIDARG;
    return static_cast<IDispatch*>(instance)->Invoke(id, GUID_NULL, LOCALE_SYSTEM_DEFAULT, flags, arguments,
                                                     result, exception, wrong_argument);
}

HRESULT described_type::GetDocumentation(MEMBERID id, BSTR* name, BSTR* description, std::uint32_t* context,
                                         BSTR* file) {
    const member* const told = find(id);
    // Cleared before the id is judged and before the library is asked, so they have a value even
    // if the type has no library.
    if (description) *description = nullptr;
    if (context) *context = 0;
    if (file) *file = nullptr;
    // MEMBERID_NIL asks about the type itself, and is thus the one id that needs no member.
    if (!told && id != MEMBERID_NIL) return TYPE_E_ELEMENTNOTFOUND;
    // Types have the description and the help file of their library, members only the help file.
    if (library_) (void)library_->GetDocumentation(-1, nullptr, told ? nullptr : description, nullptr, file);
    // Only the name decides the result; a failure of the library is ignored, and its texts are
    // then left out.
    return hand_out(told ? told->name : type_->name, name);
}

HRESULT described_type::GetRefTypeInfo(HREFTYPE type, ITypeInfo** info) {
    *info = nullptr;
    // `type` is an index from GetRefTypeOfImplType. The info below is made anew for each call and
    // without a library, so its own GetContainingTypeLib returns TYPE_E_ELEMENTNOTFOUND.
    if (type >= type_->interfaces.size()) return TYPE_E_ELEMENTNOTFOUND;
    *info = type_info(type_->interfaces[type].type).release();
    return S_OK;
}

HRESULT described_type::CreateInstance(IUnknown* outer, const IID& interface, void** object) {
    *object = nullptr;
    // Only a TKIND_COCLASS description has an id that can be created; other kinds leave the object
    // null.
    return type_->kind == TKIND_COCLASS
               ? CoCreateInstance(type_->id, outer, CLSCTX_INPROC_SERVER | CLSCTX_LOCAL_SERVER, interface,
                                  object)
               : E_INVALIDARG;
}

// Releases a copy of the reference to the caller, who thus owns a count of its own while
// `library_` keeps this object's. The index is filled in even when there is no library.
HRESULT described_type::GetContainingTypeLib(ITypeLib** library, std::uint32_t* index) {
    *library = reference(library_).release();
    if (index) *index = index_;
    return *library ? S_OK : TYPE_E_ELEMENTNOTFOUND;
}

HRESULT described_type::GetTypeKind(TYPEKIND* kind) {
    *kind = type_->kind;
    return S_OK;
}

// Must agree with `wTypeFlags` in GetTypeAttr, which works out the same flag by itself.
HRESULT described_type::GetTypeFlags(std::uint32_t* flags) {
    *flags = type_->kind == TKIND_DISPATCH ? TYPEFLAG_FDISPATCHABLE : 0;
    return S_OK;
}

// `kind` may combine several bits, and the first entry that has one of them wins: asked for get
// and put together, a property gives the index of its get. When nothing fits, the index is the
// size of the list, which GetFuncDesc refuses.
HRESULT described_type::GetFuncIndexOfMemId(MEMBERID id, INVOKEKIND kind, std::uint32_t* index) {
    const auto found = std::ranges::find_if(
        functions_, [&](const function& each) { return each.told->id == id && each.kind & kind; });
    *index = static_cast<std::uint32_t>(found - functions_.begin());
    return found == functions_.end() ? TYPE_E_ELEMENTNOTFOUND : S_OK;
}

// The index counts constants only, as GetVarDesc expects it.
HRESULT described_type::GetVarIndexOfMemId(MEMBERID id, std::uint32_t* index) {
    const auto found = std::ranges::find(variables_, id, &member::id);
    *index = static_cast<std::uint32_t>(found - variables_.begin());
    return found == variables_.end() ? TYPE_E_ELEMENTNOTFOUND : S_OK;
}

}  // namespace

// For a type that stands alone: without a library, the index 0 has no meaning.
reference<ITypeInfo> type_info(std::shared_ptr<const type_description> type) {
    return type_info(std::move(type), {}, 0);
}

reference<ITypeInfo> type_info(std::shared_ptr<const type_description> type, reference<ITypeLib> library,
                               std::uint32_t index) {
    return make<described_type>(std::move(type), std::move(library), index);
}

}  // namespace com

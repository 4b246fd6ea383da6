// Type information: what an object's members are called, and what they take and give.
//
// Records that an interface hands out belong to it and are given back to the interface that they came from.
// `com::type_description` (description.h) says the same in plain words; this is its form for components.
#pragma once

#include <cstdint>

#include "com/dispatch.h"

class ITypeComp;
class ITypeInfo;
class ITypeLib;

using MEMBERID = DISPID;
using HREFTYPE = std::uint32_t;  // names another type, for GetRefTypeInfo
inline constexpr MEMBERID MEMBERID_NIL = -1;

enum TYPEKIND : std::uint32_t {
    TKIND_ENUM,
    TKIND_RECORD,
    TKIND_MODULE,
    TKIND_INTERFACE,
    TKIND_DISPATCH,
    TKIND_COCLASS,
    TKIND_ALIAS,
    TKIND_UNION
};

// `vt` has VT_BYREF for a reference and VT_ARRAY for an array. Some components say VT_PTR and VT_SAFEARRAY
// instead, with the type itself at `lptdesc`.
struct TYPEDESC {
    union {
        TYPEDESC* lptdesc;          // VT_PTR, VT_SAFEARRAY
        struct ARRAYDESC* lpadesc;  // VT_CARRAY
        HREFTYPE hreftype;          // VT_USERDEFINED
    };
    VARTYPE vt;
};
static_assert(sizeof(TYPEDESC) == 16);

struct PARAMDESCEX {
    std::uint32_t cBytes;
    VARIANT varDefaultValue;
};
inline constexpr std::uint16_t PARAMFLAG_FIN = 0x01;
inline constexpr std::uint16_t PARAMFLAG_FOUT = 0x02;
inline constexpr std::uint16_t PARAMFLAG_FRETVAL = 0x08;
inline constexpr std::uint16_t PARAMFLAG_FOPT = 0x10;
inline constexpr std::uint16_t PARAMFLAG_FHASDEFAULT = 0x20;
struct PARAMDESC {
    PARAMDESCEX* pparamdescex;
    std::uint16_t wParamFlags;
};

struct ELEMDESC {
    TYPEDESC tdesc;
    PARAMDESC paramdesc;
};
static_assert(sizeof(ELEMDESC) == 32);

enum INVOKEKIND : std::uint32_t {
    INVOKE_FUNC = 1,
    INVOKE_PROPERTYGET = 2,
    INVOKE_PROPERTYPUT = 4,
    INVOKE_PROPERTYPUTREF = 8
};
enum FUNCKIND : std::uint32_t { FUNC_VIRTUAL, FUNC_PUREVIRTUAL, FUNC_NONVIRTUAL, FUNC_STATIC, FUNC_DISPATCH };
enum CALLCONV : std::uint32_t { CC_CDECL = 1 };
inline constexpr std::uint16_t FUNCFLAG_FHIDDEN = 0x40;

struct FUNCDESC {
    MEMBERID memid;
    HRESULT* lprgscode;
    ELEMDESC* lprgelemdescParam;
    FUNCKIND funckind;
    INVOKEKIND invkind;
    CALLCONV callconv;
    std::int16_t cParams;
    std::int16_t cParamsOpt;
    std::int16_t oVft;
    std::int16_t cScodes;
    ELEMDESC elemdescFunc;  // the result
    std::uint16_t wFuncFlags;
};
static_assert(sizeof(FUNCDESC) == 88);

enum VARKIND : std::uint32_t { VAR_PERINSTANCE, VAR_STATIC, VAR_CONST, VAR_DISPATCH };
inline constexpr std::uint16_t VARFLAG_FREADONLY = 0x01;
inline constexpr std::uint16_t VARFLAG_FHIDDEN = 0x40;

struct VARDESC {
    MEMBERID memid;
    char16_t* lpstrSchema;
    union {
        std::uint32_t oInst;
        VARIANT* lpvarValue;  // VAR_CONST
    };
    ELEMDESC elemdescVar;
    std::uint16_t wVarFlags;
    VARKIND varkind;
};
static_assert(sizeof(VARDESC) == 64);

inline constexpr std::uint16_t TYPEFLAG_FHIDDEN = 0x0010;
inline constexpr std::uint16_t TYPEFLAG_FDISPATCHABLE = 0x1000;

struct TYPEATTR {
    GUID guid;
    LCID lcid;
    std::uint32_t dwReserved;
    MEMBERID memidConstructor;
    MEMBERID memidDestructor;
    char16_t* lpstrSchema;
    std::uint32_t cbSizeInstance;
    TYPEKIND typekind;
    std::uint16_t cFuncs;
    std::uint16_t cVars;
    std::uint16_t cImplTypes;
    std::uint16_t cbSizeVft;
    std::uint16_t cbAlignment;
    std::uint16_t wTypeFlags;
    std::uint16_t wMajorVerNum;
    std::uint16_t wMinorVerNum;
    TYPEDESC tdescAlias;
    std::uint32_t dwIDLReserved[4];
};

struct TLIBATTR {
    GUID guid;
    LCID lcid;
    std::uint32_t syskind;
    std::uint16_t wMajorVerNum;
    std::uint16_t wMinorVerNum;
    std::uint16_t wLibFlags;
};

// What an interface is to its class, as GetImplTypeFlags tells it.
inline constexpr std::int32_t IMPLTYPEFLAG_FDEFAULT = 1;
inline constexpr std::int32_t IMPLTYPEFLAG_FSOURCE = 2;  // the class fires these events

// Texts that are handed out belong to the caller, who may pass null for those that it doesn't need.
class ITypeInfo : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id = com::classic_id(0x00020401);

    virtual HRESULT GetTypeAttr(TYPEATTR** attributes) = 0;
    virtual HRESULT GetTypeComp(ITypeComp** compiler) = 0;
    virtual HRESULT GetFuncDesc(std::uint32_t index, FUNCDESC** function) = 0;
    virtual HRESULT GetVarDesc(std::uint32_t index, VARDESC** variable) = 0;
    // The member's name, then those of its parameters.
    virtual HRESULT GetNames(MEMBERID member, BSTR* names, std::uint32_t room, std::uint32_t* count) = 0;
    virtual HRESULT GetRefTypeOfImplType(std::uint32_t index, HREFTYPE* type) = 0;
    virtual HRESULT GetImplTypeFlags(std::uint32_t index, std::int32_t* flags) = 0;
    virtual HRESULT GetIDsOfNames(const char16_t* const* names, std::uint32_t count, MEMBERID* ids) = 0;
    virtual HRESULT Invoke(void* instance, MEMBERID member, std::uint16_t flags, DISPPARAMS* arguments,
                           VARIANT* result, EXCEPINFO* exception, std::uint32_t* wrong_argument) = 0;
    virtual HRESULT GetDocumentation(MEMBERID member, BSTR* name, BSTR* description,
                                     std::uint32_t* help_context, BSTR* help_file) = 0;
    virtual HRESULT GetDllEntry(MEMBERID member, INVOKEKIND kind, BSTR* library, BSTR* name,
                                std::uint16_t* ordinal) = 0;
    virtual HRESULT GetRefTypeInfo(HREFTYPE type, ITypeInfo** info) = 0;
    virtual HRESULT AddressOfMember(MEMBERID member, INVOKEKIND kind, void** address) = 0;
    virtual HRESULT CreateInstance(IUnknown* outer, const IID& interface, void** object) = 0;
    virtual HRESULT GetMops(MEMBERID member, BSTR* marshaling) = 0;
    virtual HRESULT GetContainingTypeLib(ITypeLib** library, std::uint32_t* index) = 0;
    virtual void ReleaseTypeAttr(TYPEATTR* attributes) = 0;
    virtual void ReleaseFuncDesc(FUNCDESC* function) = 0;
    virtual void ReleaseVarDesc(VARDESC* variable) = 0;

  protected:
    ~ITypeInfo() = default;
};

struct CUSTDATAITEM {
    GUID guid;
    VARIANT varValue;
};
struct CUSTDATA {
    std::uint32_t cCustData;
    CUSTDATAITEM* prgCustData;
};

class ITypeInfo2 : public ITypeInfo {
  public:
    using parent = ITypeInfo;
    static constexpr IID id = com::classic_id(0x00020412);

    virtual HRESULT GetTypeKind(TYPEKIND* kind) = 0;
    virtual HRESULT GetTypeFlags(std::uint32_t* flags) = 0;
    virtual HRESULT GetFuncIndexOfMemId(MEMBERID member, INVOKEKIND kind, std::uint32_t* index) = 0;
    virtual HRESULT GetVarIndexOfMemId(MEMBERID member, std::uint32_t* index) = 0;
    // Custom data, which the author of a library has attached to a type or its parts under GUIDs.
    virtual HRESULT GetCustData(const GUID& kind, VARIANT* data) = 0;
    virtual HRESULT GetFuncCustData(std::uint32_t function, const GUID& kind, VARIANT* data) = 0;
    virtual HRESULT GetParamCustData(std::uint32_t function, std::uint32_t parameter, const GUID& kind,
                                     VARIANT* data) = 0;
    virtual HRESULT GetVarCustData(std::uint32_t variable, const GUID& kind, VARIANT* data) = 0;
    virtual HRESULT GetImplTypeCustData(std::uint32_t index, const GUID& kind, VARIANT* data) = 0;
    virtual HRESULT GetDocumentation2(MEMBERID member, LCID locale, BSTR* help, std::uint32_t* help_context,
                                      BSTR* help_library) = 0;
    virtual HRESULT GetAllCustData(CUSTDATA* data) = 0;
    virtual HRESULT GetAllFuncCustData(std::uint32_t function, CUSTDATA* data) = 0;
    virtual HRESULT GetAllParamCustData(std::uint32_t function, std::uint32_t parameter, CUSTDATA* data) = 0;
    virtual HRESULT GetAllVarCustData(std::uint32_t variable, CUSTDATA* data) = 0;
    virtual HRESULT GetAllImplTypeCustData(std::uint32_t index, CUSTDATA* data) = 0;

  protected:
    ~ITypeInfo2() = default;
};

class ITypeLib : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id = com::classic_id(0x00020402);

    virtual std::uint32_t GetTypeInfoCount() = 0;
    virtual HRESULT GetTypeInfo(std::uint32_t index, ITypeInfo** info) = 0;
    virtual HRESULT GetTypeInfoType(std::uint32_t index, TYPEKIND* kind) = 0;
    virtual HRESULT GetTypeInfoOfGuid(const GUID& type, ITypeInfo** info) = 0;
    virtual HRESULT GetLibAttr(TLIBATTR** attributes) = 0;
    virtual HRESULT GetTypeComp(ITypeComp** compiler) = 0;
    // The index -1 means the library itself.
    virtual HRESULT GetDocumentation(std::int32_t index, BSTR* name, BSTR* description,
                                     std::uint32_t* help_context, BSTR* help_file) = 0;
    virtual HRESULT IsName(char16_t* name, std::uint32_t hash, std::int32_t* is_name) = 0;
    virtual HRESULT FindName(char16_t* name, std::uint32_t hash, ITypeInfo** infos, MEMBERID* members,
                             std::uint16_t* count) = 0;
    virtual void ReleaseTLibAttr(TLIBATTR* attributes) = 0;

  protected:
    ~ITypeLib() = default;
};

class IProvideClassInfo : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id{0xB196B283, 0xBAB4, 0x101A, {0xB6, 0x9C, 0x00, 0xAA, 0x00, 0x34, 0x1D, 0x07}};

    // Gives the type information of the object's class, of the kind TKIND_COCLASS.
    virtual HRESULT GetClassInfo(ITypeInfo** info) = 0;

  protected:
    ~IProvideClassInfo() = default;
};

// A type library is a file of interfaces as D-Bus describes them (description.h).
[[nodiscard]] HRESULT LoadTypeLib(const char16_t* file, ITypeLib** library);
// Loads the file that the registry has for this id and version.
[[nodiscard]] HRESULT LoadRegTypeLib(const GUID& library_id, std::uint16_t major, std::uint16_t minor,
                                     LCID locale, ITypeLib** library);

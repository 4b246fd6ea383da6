// Plain records that describe a type: the members of an object, of a class or of an enumeration.
//
// A description comes from an object that has the interface `members`, or from an introspection text, the XML
// of D-Bus and of type libraries, and serves as type information for components. In such a text these
// annotations add what the bus can't express:
// - `org.orvant.Id`: the GUID of an interface, or the number of a member
// - `org.orvant.Name`: the name for scripts, where the name on the bus can't be the same
// - `org.orvant.Kind` of an interface: `enum`, whose properties are its items
// - `org.orvant.Value` of a property: the number of the enumeration's item
// - `org.orvant.Type` of a property or an argument: the number of its VARTYPE
// - `org.orvant.Declared` of a property or a result: its Quillon type (declaredtype.h)
// - `org.orvant.Class` of an interface: id and name of the class whose objects have it
// - `org.orvant.Library` of any interface: id, version and name of the library, with blanks between them
// - `org.orvant.About` of the same interface: the library's description
// - `org.orvant.Help` of the same interface: the number of a page in the library's help, and the help file
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "com/typeinfo.h"

namespace com {

struct parameter {
    std::u16string name = {};
    VARTYPE type = VT_VARIANT;  // with VT_ARRAY for arrays
    std::uint16_t flags = PARAMFLAG_FIN;
    std::string signature = {};    // its type on the bus, if it came from there
    std::u16string declared = {};  // its Quillon type (declaredtype.h)
};

struct named_value {
    std::int32_t value;
    std::u16string name;
};

struct member {
    DISPID id = DISPID_UNKNOWN;
    std::u16string name = {};
    std::uint32_t kinds = INVOKE_FUNC;  // the ways to use the member, of INVOKEKIND
    VARTYPE type = VT_VOID;             // of the result, or of the property
    std::string signature = {};
    // The caller's arguments, then further results, which have PARAMFLAG_FOUT alone.
    std::vector<parameter> parameters = {};
    bool is_hidden = false;
    std::optional<std::int32_t> value = {};  // of an item of an enumeration
    std::vector<named_value> choices = {};   // of a property whose type is an enumeration

    // The interface on the bus that has the member.
    std::string interface = {};
    std::string called = {};  // its name on the bus
    bool is_answered = true;
    // For each value of the bus's answer the index of its parameter, or -1 for the result.
    std::vector<int> answers = {};
    std::u16string declared = {};  // the Quillon type of the result or property
};

struct type_description {
    GUID id{};
    std::u16string name;
    TYPEKIND kind = TKIND_DISPATCH;
    std::vector<member> members;

    // A class's interfaces: those of its objects, and those that get their events (IMPLTYPEFLAG_FSOURCE).
    struct implemented {
        std::shared_ptr<const type_description> type;
        std::int32_t flags;
    };
    std::vector<implemented> interfaces;

    // Finds a member by its exact name, else without regard to case. `Interface.Member` chooses among members
    // of one name; the name alone gives an id that stands for all of them.
    std::optional<DISPID> find(std::u16string_view name_of_member) const;
    // Returns the member that a call with these flags means, or null. Among several of one name, those of the
    // interface that is named as the type go first, then the first that takes so many arguments.
    const member* choose(DISPID id, std::uint16_t flags, std::size_t arguments) const;
};

// An interface of objects that describe their members themselves. Their type information is made of that.
class members : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id{0x6F0E6A3B, 0x52C4, 0x4D0B, {0x9A, 0x4E, 0x1B, 0x7C, 0x35, 0xD2, 0x80, 0x16}};

    virtual void describe(type_description& type) = 0;

  protected:
    ~members() = default;
};

// Describes an object by its own interface `members`, else by its type information. Null when it has neither.
std::shared_ptr<const type_description> describe(IUnknown& object);

// The type information has ITypeInfo2 as well.
reference<ITypeInfo> type_info(std::shared_ptr<const type_description> type);

// Base of objects that are called by name and describe themselves: `Invoke` is left to them.
template <class... Interfaces>
class described_object : public object<IDispatch, members, Interfaces...> {
  public:
    void describe(type_description& type) override { type = *described(); }
    HRESULT GetTypeInfoCount(std::uint32_t* count) override {
        *count = 1;
        return S_OK;
    }
    HRESULT GetTypeInfo(std::uint32_t index, LCID, ITypeInfo** info) override {
        *info = index ? nullptr : type_info(described()).release();
        return index ? DISP_E_BADINDEX : S_OK;
    }
    HRESULT GetIDsOfNames(const IID&, const char16_t* const* names, std::uint32_t count, LCID,
                          DISPID* ids) override {
        return type_info(described())->GetIDsOfNames(names, count, ids);
    }

  protected:
    virtual std::shared_ptr<const type_description> described() = 0;
};

struct library_description {
    GUID id{};
    std::uint16_t major = 0, minor = 0;
    std::u16string name;
    std::vector<std::shared_ptr<const type_description>> types = {};
    std::u16string description = {}, help_file = {};
    std::uint32_t help_context = 0;
};
reference<ITypeLib> type_library(library_description library);

// Reads the interfaces in an introspection text, XML in UTF-8, each as a type. Nothing when it is damaged.
std::optional<library_description> read_introspection(std::string_view text);
// Writes an introspection text, for the bus and for type libraries. A member without a name on the bus gets
// one that is allowed there, and a type without a signature the one that fits it best.
std::string write_introspection(const library_description& library);
// Makes a name that the bus allows: letters, digits and `_`, and no digit first. Other letters become their
// numbers, as in `Gr_00f6_00dfe`, so that different names stay different.
std::string name_on_bus(std::u16string_view name);
// Joins all interfaces of an object into one type, those that every object has last. Members get new numbers.
type_description joined(std::u16string_view name, const library_description& interfaces);

}  // namespace com

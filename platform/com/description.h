// What a type has to offer, in plain words: the members of an object, of a class or of an enumeration.
//
// It comes from an object that tells its members itself, or from a text of introspection, as the bus and type
// libraries have them, and serves as type information for components.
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
    std::u16string name;
    VARTYPE type = VT_VARIANT;  // with VT_ARRAY for arrays
    std::uint16_t flags = PARAMFLAG_FIN;
    std::string signature;  // the type on the bus, where it came from there
};

struct member {
    DISPID id = DISPID_UNKNOWN;
    std::u16string name;
    std::uint32_t kinds = INVOKE_FUNC;  // all that one may do with it, of INVOKEKIND
    VARTYPE type = VT_VOID;             // of the result, or of the property
    std::string signature;
    // Those that go in, then further results, which are marked PARAMFLAG_FOUT.
    std::vector<parameter> parameters;
    bool is_hidden = false;
    std::optional<std::int32_t> value;  // of an item of an enumeration

    // On the bus.
    std::string interface;
    std::string called;  // its name there
    // What each value of the answer belongs to: the place of a parameter, or -1 for the result.
    std::vector<int> answers;
};

struct type_description {
    GUID id{};
    std::u16string name;
    TYPEKIND kind = TKIND_DISPATCH;
    std::vector<member> members;

    // Exactly, else without regard to case. `Interface.Member` chooses among members of one name; the name
    // alone then stands for all of them.
    std::optional<DISPID> find(std::u16string_view name) const;
    // The member that such a call means: of several the one whose interface is named as the type, else the
    // first that takes so many arguments. Null when there is none of this kind.
    const member* choose(DISPID id, std::uint16_t flags, std::size_t arguments) const;
};

// An object that tells its members. Its type information is made of that.
class members : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id{0x6F0E6A3B, 0x52C4, 0x4D0B, {0x9A, 0x4E, 0x1B, 0x7C, 0x35, 0xD2, 0x80, 0x16}};

    virtual void describe(type_description& type) = 0;

  protected:
    ~members() = default;
};

// Answers ITypeInfo2 as well.
reference<ITypeInfo> type_info(std::shared_ptr<const type_description> type);

// The interfaces in a text of introspection, XML in UTF-8, each as a type; nothing when it is damaged.
std::optional<std::vector<type_description>> read_introspection(std::string_view text);
// All interfaces of one object as one type. What every object has comes last.
type_description joined(std::u16string_view name, std::vector<type_description> interfaces);

}  // namespace com

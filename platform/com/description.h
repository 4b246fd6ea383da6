// What a type has to offer, in plain words: the members of an object, of a class or of an enumeration.
//
// It comes from an object that tells its members itself, or from a text of introspection, as the bus and type
// libraries have them, and serves as type information for components. In such a text these annotations add
// what the bus has no words for:
// - `org.orvant.Id`: of an interface, or the number of a member
// - `org.orvant.Name`: as people call it, where a name on the bus can't be the same
// - `org.orvant.Kind` of an interface: `enum`, whose properties are its items
// - `org.orvant.Value` of such a property
// - `org.orvant.Type` of a property or an argument: the number of its VARTYPE
// - `org.orvant.Declared` beside it: its type in the language (declaredtype.h). What goes in has none
// - `org.orvant.Class` of an interface: id and name of the class whose objects have it
// - `org.orvant.Library` of any interface: id, version and name of the whole, with blanks between them
// - `org.orvant.About` beside it: what the whole is
// - `org.orvant.Help` beside it: the number of a page in its help, and the file with that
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
    std::string signature = {};    // the type on the bus, where it came from there
    std::u16string declared = {};  // as in declaredtype.h
};

struct named_value {
    std::int32_t value;
    std::u16string name;
};

struct member {
    DISPID id = DISPID_UNKNOWN;
    std::u16string name = {};
    std::uint32_t kinds = INVOKE_FUNC;  // all that one may do with it, of INVOKEKIND
    VARTYPE type = VT_VOID;             // of the result, or of the property
    std::string signature = {};
    // Those that go in, then further results, which are marked PARAMFLAG_FOUT.
    std::vector<parameter> parameters = {};
    bool is_hidden = false;
    std::optional<std::int32_t> value = {};  // of an item of an enumeration
    std::vector<named_value> choices = {};   // of a property whose type is an enumeration

    // On the bus.
    std::string interface = {};
    std::string called = {};  // its name there
    bool is_answered = true;
    // What each value of the answer belongs to: the place of a parameter, or -1 for the result.
    std::vector<int> answers = {};
    std::u16string declared = {};  // of the result, or of the property
};

struct type_description {
    GUID id{};
    std::u16string name;
    TYPEKIND kind = TKIND_DISPATCH;
    std::vector<member> members;

    // Of a class: the interfaces that its objects have, and those that they fire events to
    // (IMPLTYPEFLAG_FSOURCE).
    struct implemented {
        std::shared_ptr<const type_description> type;
        std::int32_t flags;
    };
    std::vector<implemented> interfaces;

    // Exactly, else without regard to case. `Interface.Member` chooses among members of one name; the name
    // alone then stands for all of them.
    std::optional<DISPID> find(std::u16string_view name_of_member) const;
    // The member that such a call means: of several the first that takes so many arguments, from the
    // interface that is named as the type if there is one. Null when there is none that allows it.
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

// What the object tells of its members: by itself, else by its type information. Nothing when it does
// neither.
std::shared_ptr<const type_description> describe(IUnknown& object);

// Answers ITypeInfo2 as well.
reference<ITypeInfo> type_info(std::shared_ptr<const type_description> type);

struct library_description {
    GUID id{};
    std::uint16_t major = 0, minor = 0;
    std::u16string name;
    std::vector<std::shared_ptr<const type_description>> types = {};
    std::u16string description = {}, help_file = {};
    std::uint32_t help_context = 0;
};
reference<ITypeLib> type_library(library_description library);

// The interfaces in a text of introspection, XML in UTF-8, each as a type; nothing when it is damaged.
std::optional<library_description> read_introspection(std::string_view text);
// The same as a text, for the bus and for type libraries. A member without a name on the bus gets one that is
// allowed there, and a type without a signature that which fits it best.
std::string write_introspection(const library_description& library);
// As near as the bus allows: letters, digits and `_`, and no digit first. Letters that it doesn't have become
// their numbers, as in `Gr_00f6_00dfe`, so that different names stay so.
std::string name_on_bus(std::u16string_view name);
// All interfaces of one object as one type. What every object has comes last, and members get new numbers.
type_description joined(std::u16string_view name, const library_description& interfaces);

}  // namespace com

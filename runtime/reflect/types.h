// Definitions of simple types and enumerations, and what the definitions of all types have in common.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "definition.h"
#include "interopstring.h"
#include "objmgr/interopobject.h"
#include "places.h"

namespace reflection {

// Returns null when the session is closed or the class can't be loaded.
slots::counted<OVITypeDef> define_type(OVSession* session, described_type type);
// The caller gets a reference to the definition.
OVRESULT define_class(OVSession* session, described_type type, OVIClassDef** definition);

// Looks up what the definition of a type has to tell. Only used while the runtime exists.
class type_questions {
  public:
    type_questions(COB_THIS* runtime, described_type type) : runtime_(runtime), type_(type) {}

    ov_type_category category() const;
    // Returns nothing when there is no type.
    std::optional<std::u16string> name() const;
    std::optional<std::u16string> library() const;
    // The type itself; of a class of a program the system class that it descends from.
    described_type data_type() const;
    std::u16string data_type_name() const;
    bool is_variable_length() const;
    bool is_system_type() const;
    bool is_visual() const;
    bool is_structure() const;

  private:
    bool descends_from(std::uint16_t system_class) const;

    COB_THIS* runtime_;
    described_type type_;
};

inline OVRESULT give_answer(std::uint32_t* result, std::uint32_t answer) {
    return interop::give(result, answer);
}
inline OVRESULT give_answer(OVIString** result, const std::optional<std::u16string>& text) {
    return CreateOVIString(text ? text->c_str() : nullptr, result);
}

}  // namespace reflection

// The base class of all definitions of types.
template <typename Interface, const OVIID&... ids>
class OVTypeDefinitionLocal : public shown_definition<Interface, ids...> {
  protected:
    using type_questions = reflection::type_questions;

  public:
    OVRESULT GetName(OVIString** name) final { return answer(name, &type_questions::name); }
    OVRESULT GetLibraryName(OVIString** library) final {
        if (!library) return OVRESULT_FAIL;
        std::optional<std::u16string> found;
        if (this->runtime()) found = type_questions(this->runtime(), type_).library();
        return found ? reflection::give_answer(library, found) : reflection::not_found;
    }
    OVRESULT GetDataTypeOf(OVIString** name) final { return answer(name, &type_questions::data_type_name); }
    OVRESULT GetCategory(std::uint32_t* category) final {
        return answer(category, &type_questions::category);
    }
    OVRESULT GetIsVariableLength(std::uint32_t* result) final {
        return answer(result, &type_questions::is_variable_length);
    }
    OVRESULT GetIsSystemType(std::uint32_t* result) final {
        OVRESULT given = answer(result, &type_questions::is_system_type);
        return given == 0 && type_.is_none() ? reflection::not_found : given;
    }
    OVRESULT GetIsVisualType(std::uint32_t* result) final {
        return answer(result, &type_questions::is_visual);
    }
    OVRESULT GetIsStructure(std::uint32_t* result) final {
        return answer(result, &type_questions::is_structure);
    }

  protected:
    OVTypeDefinitionLocal(OVSession* session, reflection::described_type type)
        : shown_definition<Interface, ids...>(session, type.group_id), type_(type) {}
    ~OVTypeDefinitionLocal() = default;

    reflection::described_type type_;

  private:
    template <typename Result, typename Answer>
    OVRESULT answer(Result* result, Answer (type_questions::*question)() const) {
        if (!result) return OVRESULT_FAIL;
        if (!this->runtime()) return reflection::not_found;
        return reflection::give_answer(result, (type_questions(this->runtime(), type_).*question)());
    }
};

class OVEnumerationItemDefinitionLocal
    : public shown_definition<OVIEnumerationItemDef, OVIID_OVIEnumerationItemDef> {
  public:
    OVEnumerationItemDefinitionLocal(OVSession* session, std::uint16_t owner_group, const char16_t* name,
                                     std::int32_t value)
        : shown_definition(session, owner_group), name_(name), value_(value) {}
    const char16_t* scriptClassName() override { return u"EnumerationItemDefinition"; }

    OVRESULT getName(OVIString** name) override { return CreateOVIString(name_.c_str(), name); }
    OVRESULT getValue(std::uint32_t* value) override {
        return interop::give(value, static_cast<std::uint32_t>(value_));
    }

  private:
    std::u16string name_;
    std::int32_t value_;
};

// The items are read when the definition is made, in the reverse order of their names, and count from 1.
class OVEnumerationDefinitionLocal
    : public OVTypeDefinitionLocal<OVIEnumerationDef, OVIID_OVIEnumerationDef, OVIID_OVITypeDef> {
  public:
    OVEnumerationDefinitionLocal(OVSession* session, reflection::described_type type);
    const char16_t* scriptClassName() override { return u"EnumerationDefinition"; }

    OVRESULT GetItemValue(std::uint32_t number, std::uint32_t* value) override;
    OVRESULT GetItemName(std::uint32_t number, OVIString** name) override;
    OVRESULT EnumUpperBound(std::uint32_t* count) override;
    // Null when there is no item with this number.
    OVEnumerationItemDefinitionLocal* item_at(std::uint32_t number) const;

  private:
    std::vector<slots::counted<OVEnumerationItemDefinitionLocal>> items_;
};

// The functions for properties that definitions of classes, routines, variables and arguments have in common.
#pragma once

#include "definition.h"
#include "interopstring.h"
#include "objmgr/interopobject.h"
#include "objmgr/properties.h"

namespace reflection {

// Gives an empty text when there is no such property.
inline OVRESULT give_text(const OB_PROPERTY_LIST* list, std::uint32_t index,
                          std::uint32_t OB_PROPERTY_LIST::item::*part, OVIString** text) {
    bool is_there = list && index < list->items.size();
    return CreateOVIString(is_there ? list->pool->text(list->items[index].*part) : u"", text);
}

// The first property of that name, with regard to case; position 0 and an empty text when there is none.
OVRESULT find_property(const OB_PROPERTY_LIST* list, std::uint32_t* index, OVIString* name,
                       OVIString** value);

template <typename Base>
class propertied : public Base {
    using item = OB_PROPERTY_LIST::item;

  public:
    OVRESULT GetPropertyName(std::uint32_t index, OVIString** name) final {
        return give_text(known_properties(), index, &item::name, name);
    }
    OVRESULT GetPropertyValue(std::uint32_t index, OVIString** value) final {
        return give_text(known_properties(), index, &item::value, value);
    }
    OVRESULT FindProperty(std::uint32_t* index, OVIString* name, OVIString** value) final {
        return find_property(known_properties(), index, name, value);
    }
    OVRESULT GetNumProperties(std::uint32_t* count) final {
        const OB_PROPERTY_LIST* list = known_properties();
        return interop::give(count, static_cast<std::uint32_t>(list ? list->items.size() : 0));
    }

  protected:
    using Base::Base;
    ~propertied() = default;

    // Null when there are no properties. Only asked while the session is open.
    virtual const OB_PROPERTY_LIST* properties() const = 0;

  private:
    const OB_PROPERTY_LIST* known_properties() const { return this->runtime() ? properties() : nullptr; }
};

template <typename Entry>
const OB_PROPERTY_LIST* list_of(const Entry* entry) {
    return entry ? &entry->properties : nullptr;
}

}  // namespace reflection

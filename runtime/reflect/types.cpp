#include "types.h"

#include "devtools/queries.h"
#include "objmgr/classes.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "systemtypes/base.h"

using namespace reflection;

ov_type_category type_questions::category() const {
    if (!is_class_type(type_.type) || type_.is_none()) return OV_SIMPLE_TYPE;
    ob_group* group = find_group(runtime_, type_.group_id);
    return group && ob_is_type_enum(runtime_, group, type_.type) ? OV_ENUMERATION : OV_CLASS;
}

// A class that is nested in another one has that one's name in front.
std::optional<std::u16string> type_questions::name() const {
    if (type_.is_none()) return std::nullopt;
    ob_group* group = find_group(runtime_, type_.group_id);
    const char16_t* name = type_.type ? ot_get_class_name(runtime_, group, type_.type) : nullptr;
    if (!name || is_internal(name)) return u"";
    ob_class_id class_id = type_.type;
    if (!is_group_class(class_id) || ob_class_indirect(runtime_, &group, &class_id) != 1 ||
        shr_text_same_name(group->name(), name))
        return name;
    return group->name() + std::u16string(u"`") + name;
}

std::optional<std::u16string> type_questions::library() const {
    const char16_t* library =
        type_.group_id == no_index ? nullptr : ob_get_group_lib(runtime_, type_.group_id);
    return library ? std::optional<std::u16string>(library) : std::nullopt;
}

described_type type_questions::data_type() const {
    ob_group* group = is_group_class(type_.type) ? find_group(runtime_, type_.group_id) : nullptr;
    if (!group || category() != OV_CLASS) return type_;
    ob_class_id system_class = ob_get_ancestor_system_class(runtime_, &group, type_.type);
    return {group ? group->id : type_.group_id, system_class};
}

std::u16string type_questions::data_type_name() const {
    described_type data = data_type();
    if (data.type == 0 || data.is_none()) return u"[No Type]";
    const char16_t* name = ot_get_class_name(runtime_, find_group(runtime_, data.group_id), data.type);
    return name ? name : u"";
}

bool type_questions::is_variable_length() const {
    return type_.type == type_string || type_.type == type_any || type_.type == type_blob;
}

bool type_questions::is_system_type() const {
    ob_class_id class_id = type_.type;
    ob_group* group = type_.is_none() ? nullptr : find_group(runtime_, type_.group_id);
    return is_class_type(class_id) && group && ob_class_indirect(runtime_, &group, &class_id) == 1 &&
           is_system_class(class_id);
}

bool type_questions::descends_from(std::uint16_t system_class) const {
    ob_group* group = is_class_type(type_.type) ? find_group(runtime_, type_.group_id) : nullptr;
    std::uint32_t status;
    return group && !type_.is_none() &&
           ob_is_an_ancestor(runtime_, group, type_.type, runtime_->system_typedef_group, system_class,
                             &status);
}

bool type_questions::is_visual() const { return descends_from(system_type::graphicobject::id); }
bool type_questions::is_structure() const { return descends_from(system_type::structure::id); }

namespace {

class OVSimpleTypeDefinitionLocal
    : public OVTypeDefinitionLocal<OVISimpleTypeDef, OVIID_OVISimpleTypeDef, OVIID_OVITypeDef> {
  public:
    OVSimpleTypeDefinitionLocal(OVSession* session, described_type type)
        : OVTypeDefinitionLocal(session, type) {}
    const char16_t* scriptClassName() override { return u"SimpleTypeDefinition"; }
};

template <typename Definition>
slots::counted<OVITypeDef> made(OVSession* session, described_type type) {
    return slots::counted<OVITypeDef>(slots::make<Definition>(session, type));
}

}  // namespace

OVEnumerationDefinitionLocal::OVEnumerationDefinitionLocal(OVSession* session, described_type type)
    : OVTypeDefinitionLocal(session, type) {
    std::uint32_t count;
    shr::heap_owner infos(runtime()->heap,
                          ob_get_enum_info(runtime(), class_handle(type.group_id, type.type), &count));
    while (count--) {
        const ob_enum_item_info& info = infos.get()[count];
        items_.emplace_back(
            slots::make<OVEnumerationItemDefinitionLocal>(session, owner_group_, info.name, info.value));
    }
}

OVEnumerationItemDefinitionLocal* OVEnumerationDefinitionLocal::item_at(std::uint32_t number) const {
    return number - 1 < items_.size() ? items_[number - 1].get() : nullptr;
}
OVRESULT OVEnumerationDefinitionLocal::GetItemValue(std::uint32_t number, std::uint32_t* value) {
    OVEnumerationItemDefinitionLocal* item = item_at(number);
    return item ? item->getValue(value) : no_items;
}
OVRESULT OVEnumerationDefinitionLocal::GetItemName(std::uint32_t number, OVIString** name) {
    OVEnumerationItemDefinitionLocal* item = item_at(number);
    return item ? item->getName(name) : no_items;
}
OVRESULT OVEnumerationDefinitionLocal::EnumUpperBound(std::uint32_t* count) {
    OVRESULT given = interop::give(count, static_cast<std::uint32_t>(items_.size()));
    return given == 0 && items_.empty() ? no_items : given;
}

slots::counted<OVITypeDef> reflection::define_type(OVSession* session, described_type type) {
    if (!session->runtime()) return {};
    switch (type_questions(session->runtime(), type).category()) {
        case OV_SIMPLE_TYPE: return made<OVSimpleTypeDefinitionLocal>(session, type);
        case OV_ENUMERATION: return made<OVEnumerationDefinitionLocal>(session, type);
        case OV_CLASS: break;
    }
    OVIClassDef* found;
    define_class(session, type, &found);
    return slots::counted<OVITypeDef>::adopt(found);
}

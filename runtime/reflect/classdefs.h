// Definitions of classes, and the lists of their members.
//
// A list is made when it is first needed. The session caches it, since all definitions of a class share it.
// The list holds a reference to each definition in it.
#pragma once

#include "propertied.h"
#include "scriptdefs.h"
#include "types.h"

class OVClassDefLocal
    : public reflection::propertied<OVTypeDefinitionLocal<OVIClassDef, OVIID_OVIClassDef, OVIID_OVITypeDef>> {
  public:
    OVClassDefLocal(OVSession* session, reflection::described_type type) : propertied(session, type) {}
    const char16_t* scriptClassName() override { return u"ClassDefinition"; }

    OVRESULT GetAncestor(OVIClassDef** ancestor) override;
    OVRESULT GetWithInClass(OVIClassDef** enclosing) override;
    OVRESULT GetIsAutoinstantiate(std::uint32_t* answer) override;
    OVRESULT GetNestedClass(std::uint32_t index, OVIClassDef** nested) override;
    OVRESULT GetNestedClassList(OVIClassDefList** nested) override;
    OVRESULT GetVariable(std::uint32_t index, OVIVariableDef** variable) override;
    OVRESULT GetVariableList(OVIVariableDefList** variables) override;
    OVRESULT GetRoutine(std::uint32_t index, OVIScriptDef** routine) override;
    OVRESULT GetRoutineList(OVIScriptDefList** routines) override;
    OVRESULT FindMatchingFunction(OVIString* name, OVIString** argument_types, std::uint32_t count,
                                  OVIScriptDef** function) override;
    OVRESULT GetBinEntryText(OVIString** text) override;
    OVRESULT GetNumNstClasses(std::uint32_t* count) override;
    OVRESULT GetNumVariables(std::uint32_t* count) override;
    OVRESULT GetNumScripts(std::uint32_t* count) override;

  private:
    reflection::found_class find() const;
    template <typename List>
    const List* known(std::optional<List> reflection::class_members::*part,
                      std::optional<List> (*collect)(OVSession*, const reflection::found_class&)) const;
    const std::vector<slots::counted<OVVariableDefLocal>>* variables() const;
    const std::vector<slots::counted<OVScriptDefLocal>>* routines() const;
    const std::vector<slots::counted<OVClassDefLocal>>* nested_classes() const;
    const OB_PROPERTY_LIST* properties() const override;
};

namespace reflection {

using variable_list = std::vector<slots::counted<OVVariableDefLocal>>;
using routine_list = std::vector<slots::counted<OVScriptDefLocal>>;
using class_list = std::vector<slots::counted<OVClassDefLocal>>;

struct class_members {
    std::optional<variable_list> variables;
    std::optional<routine_list> routines;
    std::optional<class_list> nested_classes;
};

// Returns variables, those of the ancestors first. Nothing when an ancestor can't be loaded.
std::optional<variable_list> collect_variables(OVSession* session, const found_class& described);
// Returns functions, then events. Of several with one slot, only the last is there, in the first one's place.
std::optional<routine_list> collect_routines(OVSession* session, const found_class& described);
// Returns the nested classes, then the structures in the same entry, then those of ancestors' entries.
std::optional<class_list> collect_nested_classes(OVSession* session, const found_class& described);

}  // namespace reflection

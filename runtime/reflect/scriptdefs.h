// Definitions of functions and events.
#pragma once

#include "cardinality.h"
#include "places.h"
#include "propertied.h"
#include "variabledefs.h"

// Describes one routine of a class or group to callers of the interface. It keeps the class that
// lists the routine apart from the routine's own description, which names its owner in turn, so an
// inherited routine can be told from one declared in the listing class. The base only gets the
// group of the listing class.
class OVScriptDefLocal : public reflection::propertied<shown_definition<OVIScriptDef, OVIID_OVIScriptDef>> {
  public:
    // The owner is the class that lists the routine; a global function has none but its group.
    OVScriptDefLocal(OVSession* session, reflection::described_type owner,
                     const reflection::described_routine& routine)
        : propertied(session, owner.group_id), owner_(owner), routine_(routine) {}
    const char16_t* scriptClassName() override { return u"ScriptDefinition"; }

    OVRESULT GetName(OVIString** name) override;
    OVRESULT GetSignature(OVIString** signature) override;
    OVRESULT GetKind(std::uint32_t* kind) override;
    OVRESULT GetReturnType(OVITypeDef** type) override;
    OVRESULT GetReturnCardinality(OVIVariableCardinalityDef** cardinality) override;
    OVRESULT GetRoutineID(std::uint16_t* id) override;
    OVRESULT GetSource(OVIString** source) override;
    OVRESULT GetIsScripted(std::uint32_t* answer) override;
    OVRESULT GetIsLocallyDefined(std::uint32_t* answer) override;
    OVRESULT GetIsLocallyScripted(std::uint32_t* answer) override;
    OVRESULT GetExternalUserFunction(OVIString** name) override;
    OVRESULT GetSystemFunction(OVIString** name) override;
    OVRESULT GetAliasName(OVIString** name) override;
    OVRESULT GetEventIdName(OVIString** name) override;
    OVRESULT GetEventId(std::int32_t* id) override;
    OVRESULT GetIsRPCFunction(std::uint32_t* answer) override;
    OVRESULT GetIsExternalEvent(std::uint32_t* answer) override;
    OVRESULT ArgsUpperBound(std::int32_t* count) override;
    OVRESULT GetArgument(std::int32_t index, OVIVariableDef** argument) override;
    OVRESULT GetArgumentList(OVIVariableDefList** arguments) override;
    OVRESULT LocsUpperBound(std::int32_t* count) override;
    OVRESULT GetLocalVariable(std::int32_t index, OVIVariableDef** variable) override;
    OVRESULT GetLocalVariableList(OVIVariableDefList** variables) override;
    OVRESULT GetAccess(std::uint32_t* access) override;
    OVRESULT GetThrownException(std::int32_t index, OVIClassDef** exception) override;
    OVRESULT GetThrownExceptionCount(std::int32_t* count) override;

    // The reference points into this object, so it is valid no longer than the definition itself.
    const reflection::described_routine& routine() const { return routine_; }
    // ScriptDef_GetReturnType asks this first: without a result it gives a typed reference with no
    // object and leaves GetReturnType uncalled.
    bool has_result() const;

  private:
    using variable_list = std::vector<slots::counted<OVVariableDefLocal>>;

    reflection::found_routine find() const;
    // Gives what `answer` returns for the routine, or returns not_found when there is no such routine.
    template <typename Result, typename Answer>
    OVRESULT answer(Result* result, Answer answer) const;
    OVRESULT give_external_name(OVIString** name, routine_kind kind) const;
    // Compares the routine's own owner with the class that lists it; for a routine listed by a
    // descendant the two differ, and the answer is false.
    bool is_declared_here() const { return routine_.owner == owner_; }
    bool is_scripted_by(ob_class_hndl handle) const;
    const variable_list& arguments();
    const variable_list& locals();
    const OB_PROPERTY_LIST* properties() const override;

    reflection::described_type owner_;
    // Copied from the constructor's reference, so the caller's description need not outlive this
    // object.
    reflection::described_routine routine_;
    // Kept apart from the lists, because an empty list alone cannot tell a routine without
    // variables from one whose variables have not been collected.
    bool knows_arguments_ = false, knows_locals_ = false;
    variable_list arguments_, locals_;
    slots::counted<OVITypeDef> return_type_;
};

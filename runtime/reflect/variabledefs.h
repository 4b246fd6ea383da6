// Definitions of variables and arguments.
#pragma once

#include "cardinality.h"
#include "places.h"
#include "propertied.h"

class OVVariableDefLocal
    : public reflection::propertied<shown_definition<OVIVariableDef, OVIID_OVIVariableDef>> {
  public:
    // The owner is the class that lists the variable, or that of the routine.
    OVVariableDefLocal(OVSession* session, reflection::described_type owner,
                       const reflection::described_variable& variable)
        : propertied(session, owner.group_id), owner_(owner), variable_(variable), valued_(variable) {}
    const char16_t* scriptClassName() override { return u"VariableDefinition"; }

    OVRESULT GetName(OVIString** name) override;
    OVRESULT GetTypeDefinition(OVITypeDef** type) override;
    OVRESULT GetCardinalityType(std::uint32_t* cardinality) override;
    OVRESULT GetCardinality(OVIVariableCardinalityDef** cardinality) override;
    OVRESULT GetInitialValue(OVIValue** value) override;
    OVRESULT GetOverridesAncestorValue(std::uint32_t* answer) override;
    OVRESULT GetReadAccess(std::uint32_t* access) override;
    OVRESULT GetWriteAccess(std::uint32_t* access) override;
    OVRESULT GetIsConstant(std::uint32_t* answer) override;
    OVRESULT GetArgumentKind(std::uint32_t* kind) override;
    OVRESULT GetKind(std::uint32_t* kind) override;
    OVRESULT GetIsLocallyDefined(std::uint32_t* answer) override;
    OVRESULT GetIsUserDefined(std::uint32_t* answer) override;
    OVRESULT GetArrayDimensions(std::int32_t* count) override;
    OVRESULT GetArrayBounds(std::int32_t dimension, ov_bounds* bounds) override;

    // Called when a descendant of the declaring class gives the variable another initial value.
    void override_value(const reflection::described_variable& valued) { valued_ = valued; }
    const char16_t* name() const { return find().name; }
    // Whether the variable is a control of a window, or another visual part of it.
    OVRESULT GetIsControl(std::uint32_t* answer);
    // Copies the initial value for a session, which may be the runtime itself. The caller owns the copy.
    OVRESULT copy_initial_value(COB_THIS* caller, value_record* value) const;

  private:
    reflection::found_variable find() const;
    bool is_argument() const { return variable_.kind == OV_ARGUMENT; }
    bool has_bounds(const reflection::found_variable& found) const;
    template <typename Answer>
    OVRESULT answer_as_variable(std::uint32_t* result, Answer answer) const;
    OVRESULT give_access(std::uint32_t* access, unsigned shift) const;
    const OB_PROPERTY_LIST* properties() const override;

    reflection::described_type owner_;
    reflection::described_variable variable_, valued_;
    slots::counted<OVITypeDef> type_;
    slots::counted<OVVariableCardinalityDefLocal> cardinality_;
};

// Definitions of what a program or library contains: classes, their variables and scripts, types,
// enumerations.
//
// QueryInterface of a definition differs from that of all other interop objects: it returns 1 when it gives
// an interface, for which it counts no reference, and 0 when there is none. Definitions and texts from the
// other functions have one reference, which the caller releases.
//
// Positions count from 0, but dimensions and the items of an enumeration from 1. A function that does not
// apply to a definition fails with a status of its own; all failures are negative.
#pragma once

#include "interoplist.h"

class OVIValue;

// Codes of OVITypeDef::GetCategory.
enum ov_type_category : std::uint32_t { OV_SIMPLE_TYPE = 0, OV_ENUMERATION = 1, OV_CLASS = 2 };

class OV_INTERFACE OVITypeDef : public OVIUnknown {
  public:
    virtual OVRESULT GetName(OVIString** name) = 0;
    virtual OVRESULT GetLibraryName(OVIString** library) = 0;
    // Gives the name of the type itself or, for a class, of its system class.
    virtual OVRESULT GetDataTypeOf(OVIString** name) = 0;
    virtual OVRESULT GetCategory(std::uint32_t* category) = 0;
    virtual OVRESULT GetIsVariableLength(std::uint32_t* answer) = 0;
    virtual OVRESULT GetIsSystemType(std::uint32_t* answer) = 0;
    virtual OVRESULT GetIsVisualType(std::uint32_t* answer) = 0;
    virtual OVRESULT GetIsStructure(std::uint32_t* answer) = 0;

  protected:
    ~OVITypeDef() = default;
};

class OV_INTERFACE OVISimpleTypeDef : public OVITypeDef {
  protected:
    ~OVISimpleTypeDef() = default;
};

class OV_INTERFACE OVIEnumerationDef : public OVITypeDef {
  public:
    virtual OVRESULT GetItemValue(std::uint32_t item, std::uint32_t* value) = 0;
    virtual OVRESULT GetItemName(std::uint32_t item, OVIString** name) = 0;
    virtual OVRESULT EnumUpperBound(std::uint32_t* count) = 0;

  protected:
    ~OVIEnumerationDef() = default;
};

class OV_INTERFACE OVIEnumerationItemDef : public OVIUnknown {
  public:
    virtual OVRESULT getName(OVIString** name) = 0;
    virtual OVRESULT getValue(std::uint32_t* value) = 0;

  protected:
    ~OVIEnumerationItemDef() = default;
};

class OV_INTERFACE OVIArrayBounds : public OVIUnknown {
  public:
    virtual OVRESULT getLowerbound(std::int32_t* bound) = 0;
    virtual OVRESULT setLowerbound(std::int32_t bound) = 0;
    virtual OVRESULT getUpperbound(std::int32_t* bound) = 0;
    virtual OVRESULT setUpperbound(std::int32_t bound) = 0;

  protected:
    ~OVIArrayBounds() = default;
};

// Codes of OVIVariableCardinalityDef::GetCardinality.
enum ov_cardinality : std::uint32_t { OV_SCALAR = 0, OV_UNBOUNDED_ARRAY = 1, OV_BOUNDED_ARRAY = 2 };

class OV_INTERFACE OVIVariableCardinalityDef : public OVIUnknown {
  public:
    virtual OVRESULT GetCardinality(std::uint32_t* cardinality) = 0;
    virtual OVRESULT GetLowerBound(std::int32_t dimension, std::int32_t* bound) = 0;
    virtual OVRESULT GetUpperBound(std::int32_t dimension, std::int32_t* bound) = 0;
    // Gives the number of dimensions with bounds; 1 for an unbounded array, -1 for a scalar.
    virtual OVRESULT UpperBound(std::int32_t* count) = 0;

  protected:
    ~OVIVariableCardinalityDef() = default;
};

// Codes of OVIVariableDef::GetKind.
enum ov_variable_kind : std::uint32_t {
    OV_GLOBAL_VARIABLE = 0,
    OV_SHARED_VARIABLE = 1,
    OV_INSTANCE_VARIABLE = 2,
    OV_ARGUMENT = 3,
    OV_LOCAL_VARIABLE = 4
};

struct ov_bounds {
    std::int32_t lower;
    std::int32_t upper;
};

class OV_INTERFACE OVIVariableDef : public OVIUnknown {
  public:
    virtual OVRESULT GetName(OVIString** name) = 0;
    virtual OVRESULT GetTypeDefinition(OVITypeDef** type) = 0;
    virtual OVRESULT GetCardinalityType(std::uint32_t* cardinality) = 0;
    virtual OVRESULT GetCardinality(OVIVariableCardinalityDef** cardinality) = 0;
    virtual OVRESULT GetInitialValue(OVIValue** value) = 0;
    virtual OVRESULT GetOverridesAncestorValue(std::uint32_t* answer) = 0;
    virtual OVRESULT GetReadAccess(std::uint32_t* access) = 0;   // returns 1 on success
    virtual OVRESULT GetWriteAccess(std::uint32_t* access) = 0;  // returns 1 on success
    virtual OVRESULT GetIsConstant(std::uint32_t* answer) = 0;
    virtual OVRESULT GetArgumentKind(std::uint32_t* kind) = 0;
    virtual OVRESULT GetKind(std::uint32_t* kind) = 0;
    virtual OVRESULT GetIsLocallyDefined(std::uint32_t* answer) = 0;
    virtual OVRESULT GetIsUserDefined(std::uint32_t* answer) = 0;
    virtual OVRESULT GetArrayDimensions(std::int32_t* count) = 0;
    virtual OVRESULT GetArrayBounds(std::int32_t dimension, ov_bounds* bounds) = 0;
    virtual OVRESULT GetPropertyName(std::uint32_t index, OVIString** name) = 0;
    virtual OVRESULT GetPropertyValue(std::uint32_t index, OVIString** value) = 0;
    virtual OVRESULT FindProperty(std::uint32_t* index, OVIString* name, OVIString** value) = 0;
    virtual OVRESULT GetNumProperties(std::uint32_t* count) = 0;

  protected:
    ~OVIVariableDef() = default;
};

class OV_INTERFACE OVIScriptDef : public OVIUnknown {
  public:
    virtual OVRESULT GetName(OVIString** name) = 0;
    virtual OVRESULT GetSignature(OVIString** signature) = 0;
    virtual OVRESULT GetKind(std::uint32_t* kind) = 0;  // 0 event, 1 function
    virtual OVRESULT GetReturnType(OVITypeDef** type) = 0;
    virtual OVRESULT GetReturnCardinality(OVIVariableCardinalityDef** cardinality) = 0;
    virtual OVRESULT GetRoutineID(std::uint16_t* id) = 0;
    virtual OVRESULT GetSource(OVIString** source) = 0;
    virtual OVRESULT GetIsScripted(std::uint32_t* answer) = 0;
    virtual OVRESULT GetIsLocallyDefined(std::uint32_t* answer) = 0;
    virtual OVRESULT GetIsLocallyScripted(std::uint32_t* answer) = 0;
    virtual OVRESULT GetExternalUserFunction(OVIString** name) = 0;
    virtual OVRESULT GetSystemFunction(OVIString** name) = 0;
    virtual OVRESULT GetAliasName(OVIString** name) = 0;
    virtual OVRESULT GetEventIdName(OVIString** name) = 0;
    virtual OVRESULT GetEventId(std::int32_t* id) = 0;  // -1 for none
    virtual OVRESULT GetIsRPCFunction(std::uint32_t* answer) = 0;
    virtual OVRESULT GetIsExternalEvent(std::uint32_t* answer) = 0;
    virtual OVRESULT ArgsUpperBound(std::int32_t* count) = 0;
    virtual OVRESULT GetArgument(std::int32_t index, OVIVariableDef** argument) = 0;
    virtual OVRESULT GetArgumentList(OVIVariableDefList** arguments) = 0;
    virtual OVRESULT LocsUpperBound(std::int32_t* count) = 0;
    virtual OVRESULT GetLocalVariable(std::int32_t index, OVIVariableDef** variable) = 0;
    virtual OVRESULT GetLocalVariableList(OVIVariableDefList** variables) = 0;
    virtual OVRESULT GetAccess(std::uint32_t* access) = 0;  // returns 1 on success
    virtual OVRESULT GetPropertyName(std::uint32_t index, OVIString** name) = 0;
    virtual OVRESULT GetPropertyValue(std::uint32_t index, OVIString** value) = 0;
    virtual OVRESULT FindProperty(std::uint32_t* index, OVIString* name, OVIString** value) = 0;
    virtual OVRESULT GetNumProperties(std::uint32_t* count) = 0;
    virtual OVRESULT GetThrownException(std::int32_t index, OVIClassDef** exception) = 0;
    virtual OVRESULT GetThrownExceptionCount(std::int32_t* count) = 0;

  protected:
    ~OVIScriptDef() = default;
};

class OV_INTERFACE OVIClassDef : public OVITypeDef {
  public:
    virtual OVRESULT GetAncestor(OVIClassDef** ancestor) = 0;
    virtual OVRESULT GetWithInClass(OVIClassDef** enclosing) = 0;
    virtual OVRESULT GetIsAutoinstantiate(std::uint32_t* answer) = 0;
    virtual OVRESULT GetNestedClass(std::uint32_t index, OVIClassDef** nested) = 0;
    virtual OVRESULT GetNestedClassList(OVIClassDefList** nested) = 0;
    virtual OVRESULT GetVariable(std::uint32_t index, OVIVariableDef** variable) = 0;
    virtual OVRESULT GetVariableList(OVIVariableDefList** variables) = 0;
    virtual OVRESULT GetRoutine(std::uint32_t index, OVIScriptDef** routine) = 0;
    virtual OVRESULT GetRoutineList(OVIScriptDefList** routines) = 0;
    virtual OVRESULT FindMatchingFunction(OVIString* name, OVIString** argument_types, std::uint32_t count,
                                          OVIScriptDef** function) = 0;
    virtual OVRESULT GetBinEntryText(OVIString** text) = 0;
    virtual OVRESULT GetNumNstClasses(std::uint32_t* count) = 0;
    virtual OVRESULT GetNumVariables(std::uint32_t* count) = 0;
    virtual OVRESULT GetNumScripts(std::uint32_t* count) = 0;
    virtual OVRESULT GetPropertyName(std::uint32_t index, OVIString** name) = 0;
    virtual OVRESULT GetPropertyValue(std::uint32_t index, OVIString** value) = 0;
    virtual OVRESULT FindProperty(std::uint32_t* index, OVIString* name, OVIString** value) = 0;
    virtual OVRESULT GetNumProperties(std::uint32_t* count) = 0;

  protected:
    ~OVIClassDef() = default;
};

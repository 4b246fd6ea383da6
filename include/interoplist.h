// Lists of interop objects with a cursor. A list holds one reference to each of its items; an item that it
// hands out has one more, for the caller. Steps past either end fail and give null, and the cursor then
// stands at no item until GetFirst or GetLast.
#pragma once

#include "interop.h"

template <typename Item>
class OV_INTERFACE OVIListOf : public OVIUnknown {
  public:
    // At the end. The same item may stand in a list several times.
    virtual OVRESULT Add(Item* item) = 0;
    // The first such item.
    virtual OVRESULT Remove(Item* item) = 0;
    virtual OVRESULT GetCount(std::uint32_t* count) = 0;
    virtual OVRESULT GetFirst(Item** item) = 0;
    virtual OVRESULT GetNext(Item** item) = 0;
    virtual OVRESULT GetLast(Item** item) = 0;
    virtual OVRESULT GetPrevious(Item** item) = 0;

  protected:
    ~OVIListOf() = default;
};

class OVIString;
class OVIClassDef;
class OVIVariableDef;
class OVIScriptDef;
class OVIArrayBounds;

using OVIStringList = OVIListOf<OVIString>;
using OVIClassDefList = OVIListOf<OVIClassDef>;
using OVIVariableDefList = OVIListOf<OVIVariableDef>;
using OVIScriptDefList = OVIListOf<OVIScriptDef>;
using OVIArrayBoundsList = OVIListOf<OVIArrayBounds>;

// Each makes an empty list.
OV_EXPORT_RESULT OVRESULT CreateOVIStringList(OVIStringList** list);
OV_EXPORT_RESULT OVRESULT CreateOVIClassDefList(OVIClassDefList** list);
OV_EXPORT_RESULT OVRESULT CreateOVIVariableDefList(OVIVariableDefList** list);
OV_EXPORT_RESULT OVRESULT CreateOVIScriptDefList(OVIScriptDefList** list);
OV_EXPORT_RESULT OVRESULT CreateOVIArrayBoundsList(OVIArrayBoundsList** list);

// Lists of interop objects with a cursor. A list holds one reference to each of its items; the caller gets a
// further one with each item and releases it. Steps past either end fail and give null; the cursor then
// stands at no item until GetFirst, GetLast or Add.
#pragma once

#include "interop.h"

template <typename Item>
class OV_INTERFACE OVIListOf : public OVIUnknown {
  public:
    // Adds the item at the end. The same one may be in a list several times.
    virtual OVRESULT Add(Item* item) = 0;
    // Removes the first entry of this item.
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

// These make an empty list.
OV_EXPORT_RESULT OVRESULT CreateOVIStringList(OVIStringList** list);
OV_EXPORT_RESULT OVRESULT CreateOVIClassDefList(OVIClassDefList** list);
OV_EXPORT_RESULT OVRESULT CreateOVIVariableDefList(OVIVariableDefList** list);
OV_EXPORT_RESULT OVRESULT CreateOVIScriptDefList(OVIScriptDefList** list);
OV_EXPORT_RESULT OVRESULT CreateOVIArrayBoundsList(OVIArrayBoundsList** list);

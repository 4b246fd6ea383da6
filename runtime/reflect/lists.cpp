/*
 * Lists of counted interface pointers, one template for five item types. The list holds a
 * reference to its items, and its getters add another for the caller. Reading moves a position
 * inside items_, so all users of one list share it and a GetFirst starts the walk again for
 * everyone.
 */
#include "containers.h"
#include "interopdefinitions.h"
#include "interopstring.h"
#include "objmgr/interopobject.h"

namespace {

using namespace interop;

template <typename Item, const OVIID& id>
class list : public object<answers<OVIListOf<Item>, id>> {
  public:
    ~list() {
        // Null marks the end of the walk, which works because Add refuses null items.
        for (Item* item = at(items_.GetFirst()); item; item = at(items_.GetNext())) item->Release();
    }

    OVRESULT Add(Item* item) override {
        if (!item) return OVRESULT_FAIL;
        item->AddRef();
        return items_.Append(item);
    }
    OVRESULT Remove(Item* item) override {
        // The reference is given back only if the item was in the list; otherwise the caller's own
        // would be lost.
        if (!item || !items_.Remove(item)) return OVRESULT_FAIL;
        item->Release();
        return 0;
    }
    OVRESULT GetCount(std::uint32_t* count) override { return give(count, items_.GetCount()); }
    OVRESULT GetFirst(Item** item) override { return step(&OVLinkedList::GetFirst, item); }
    OVRESULT GetNext(Item** item) override { return step(&OVLinkedList::GetNext, item); }
    OVRESULT GetLast(Item** item) override { return step(&OVLinkedList::GetLast, item); }
    OVRESULT GetPrevious(Item** item) override { return step(&OVLinkedList::GetPrevious, item); }

  private:
    static Item* at(void* item) { return static_cast<Item*>(item); }

    OVRESULT step(void* (OVLinkedList::*move)(), Item** item) {
        if (!item) return OVRESULT_FAIL;
        *item = at((items_.*move)());
        // Past either end, or in an empty list, the caller gets null together with a failure, so a
        // loop can test either.
        if (!*item) return OVRESULT_FAIL;
        (*item)->AddRef();
        return 0;
    }

    OVLinkedList items_;
};

}  // namespace

OVRESULT CreateOVIStringList(OVIStringList** made) {
    return create<list<OVIString, OVIID_OVIStringList>>(made);
}
OVRESULT CreateOVIClassDefList(OVIClassDefList** made) {
    return create<list<OVIClassDef, OVIID_OVIClassDefList>>(made);
}
OVRESULT CreateOVIVariableDefList(OVIVariableDefList** made) {
    return create<list<OVIVariableDef, OVIID_OVIVariableDefList>>(made);
}
OVRESULT CreateOVIScriptDefList(OVIScriptDefList** made) {
    return create<list<OVIScriptDef, OVIID_OVIScriptDefList>>(made);
}
OVRESULT CreateOVIArrayBoundsList(OVIArrayBoundsList** made) {
    return create<list<OVIArrayBounds, OVIID_OVIArrayBoundsList>>(made);
}

// Native objects that stand behind an object of a system class, such as definitions, profiles and traces.
//
// Either may end first, and the other then forgets it. A plain level object holds its script object, a
// HeldLevelObject is held by its own.
#pragma once

#include "objmgr/session.h"

class OV_INTERFACE QuillonLevelObject {
  public:
    // The system class of the script object.
    virtual const char16_t* scriptClassName() = 0;
    // The destructor, as an operation (slots.h).
    virtual void* destroy(std::uint32_t flags) = 0;
    // Returns the script object, which is made at the first call; null when it can't be made.
    virtual OB_OBJECT* getScriptObject(COB_THIS* session);
    // Null unbinds.
    virtual void setScriptObject(COB_THIS* session, OB_OBJECT* object);
    virtual std::uint32_t AddRef() { return 1; }
    virtual std::uint32_t Release() { return 1; }

    // Binds the two objects to each other. What the script object was bound to is unbound.
    static void bindInstance(COB_THIS* session, OB_OBJECT* object, QuillonLevelObject* level);
    static QuillonLevelObject* fromInstance(COB_THIS* session, OB_OBJECT* object);
    // Returns the script object. One that is made here gets a reference to the level object.
    static OB_OBJECT* getInstanceForReturn(QuillonLevelObject* level, COB_THIS* session);

  protected:
    ~QuillonLevelObject();

    OB_OBJECT* script_object_ = nullptr;
};

// The script object releases it at its end, if its class has ClassDefinitionObject_destroyObject as the event
// `destroy`.
class OV_INTERFACE HeldLevelObject : public QuillonLevelObject {
  public:
    void setScriptObject(COB_THIS* session, OB_OBJECT* object) override;

  protected:
    ~HeldLevelObject();
};

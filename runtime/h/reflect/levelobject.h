// Native objects that stand behind an object of a system class, such as definitions, profiles and traces.
//
// The script object keeps the address of the native one in its first field, and either may end first: each
// then forgets the other. Who keeps whom alive differs: a plain level object holds its script object, others
// are held by theirs.
#pragma once

#include "objmgr/session.h"

class OV_INTERFACE QuillonLevelObject {
  public:
    // The system class of the script object.
    virtual const char16_t* scriptClassName() = 0;
    // Each class that has instances ends their life here (slots.h).
    virtual void* destroy(std::uint32_t flags) = 0;
    // Made when it is first asked for; null when it can't be made.
    virtual OB_OBJECT* getScriptObject(COB_THIS* session);
    // Null unbinds.
    virtual void setScriptObject(COB_THIS* session, OB_OBJECT* object);
    virtual std::uint32_t AddRef() { return 1; }
    virtual std::uint32_t Release() { return 1; }

    // Binds the two objects to each other. What the script object was bound to is unbound.
    static void bindInstance(COB_THIS* session, OB_OBJECT* object, QuillonLevelObject* level);
    static QuillonLevelObject* fromInstance(COB_THIS* session, OB_OBJECT* object);
    // The script object, which gets a count of its own of the level object when it is made.
    static OB_OBJECT* getInstanceForReturn(QuillonLevelObject* level, COB_THIS* session);

  protected:
    ~QuillonLevelObject();

    OB_OBJECT* script_object_ = nullptr;
};

// The end of the script object releases this one, if its class has ClassDefinitionObject_destroyObject as its
// event.
class OV_INTERFACE HeldLevelObject : public QuillonLevelObject {
  public:
    void setScriptObject(COB_THIS* session, OB_OBJECT* object) override;

  protected:
    ~HeldLevelObject();
};

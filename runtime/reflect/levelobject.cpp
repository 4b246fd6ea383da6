/*
 * Ties native level objects to script objects, in both directions. The script object's native part
 * leads to the level, and script_object_ leads back. bindInstance and setScriptObject call each
 * other to keep the two in step, and stop when their side already has the wanted value. The script
 * object is made when it is first asked for.
 */
#include "reflect/levelobject.h"

#include "sysfunc/nativepart.h"

namespace {

constexpr std::uint32_t field = 0;

using bound_level = QuillonLevelObject*;  // the native part of a script object

void set_level(OB_OBJECT* object, QuillonLevelObject* level) {
    auto& all = sysfunc::parts_of<bound_level>(object->session);
    if (level)
        all.make(object->session, object, field) = level;
    else
        all.end(object->session, object, field);
}

}  // namespace

QuillonLevelObject* QuillonLevelObject::fromInstance(COB_THIS*, OB_OBJECT* object) {
    const bound_level* const found =
        object ? sysfunc::part_of<bound_level>(object->session, object, field) : nullptr;
    return found ? *found : nullptr;
}

void QuillonLevelObject::bindInstance(COB_THIS* session, OB_OBJECT* object, QuillonLevelObject* level) {
    QuillonLevelObject* bound = fromInstance(session, object);
    if (bound == level) return;
    // Stored before the calls below, so that the former level sees it is no longer bound and the
    // new one finds itself bound, which ends the recursion.
    set_level(object, level);
    if (bound) bound->setScriptObject(session, nullptr);
    if (level) level->setScriptObject(session, object);
}

OB_OBJECT* QuillonLevelObject::getScriptObject(COB_THIS* session) {
    if (script_object_) return script_object_;
    value_record made;
    if (ob_create_object_using(session, &made, nullptr, scriptClassName()) < 0) return nullptr;
    setScriptObject(session, made.pointer<OB_OBJECT>());
    return script_object_;
}

void QuillonLevelObject::setScriptObject(COB_THIS* session, OB_OBJECT* object) {
    if (object == script_object_) return;
    if (script_object_) {
        if (fromInstance(session, script_object_) == this) set_level(script_object_, nullptr);
        // Must come before script_object_ changes, as the runtime knows this pointer by its
        // address.
        ob_clear_instance_ref(session, &script_object_);
    }
    script_object_ = object;
    if (!object) return;
    ob_insert_instance_ref(session, object, &script_object_);
    bindInstance(session, object, this);
}

OB_OBJECT* QuillonLevelObject::getInstanceForReturn(QuillonLevelObject* level, COB_THIS* session) {
    // Read before getScriptObject, which does the binding. The level gains one reference when its
    // script object is made, and none on later returns.
    bool is_bound = level->script_object_;
    OB_OBJECT* object = level->getScriptObject(session);
    if (object && !is_bound) level->AddRef();
    return object;
}

QuillonLevelObject::~QuillonLevelObject() {
    if (script_object_) QuillonLevelObject::setScriptObject(script_object_->session, nullptr);
}

void HeldLevelObject::setScriptObject(COB_THIS* session, OB_OBJECT* object) {
    OB_OBJECT* old = std::exchange(script_object_, object);
    if (object == old) return;
    // The nested call sets script_object_ to null; the binding below sets it again.
    if (old && fromInstance(session, old) == this) bindInstance(session, old, nullptr);
    if (object) bindInstance(session, object, this);
}

HeldLevelObject::~HeldLevelObject() {
    if (script_object_) HeldLevelObject::setScriptObject(script_object_->session, nullptr);
}

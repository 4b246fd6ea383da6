#include "objmgr/request.h"

#include "engine/engine.h"
#include "interopstring.h"
#include "objmgr/requestqueue.h"
#include "objmgr/session.h"
#include "shr/bytes.h"

OB_REQUEST::OB_REQUEST() : sequence_(shr_new_sequence_number()) {}

std::uint32_t OB_REQUEST::Release() {
    if (--count_ == 0) destroy(slots::free_memory);
    return 0;
}

OB_REQUEST* OB_REQUEST::setCallIdFromText(const char16_t* text) {
    call_id_ = {};
    OVIString* string;
    if (CreateOVIString(text, &string) == 0) {
        (void)OVUtil_OVIIDForString(string, &call_id_);  // call_id_ stays empty when the text is no id
        string->Release();
    }
    return this;
}

OVIID* OB_REQUEST::setCallId(const OVIID* id) {
    call_id_ = *id;
    return &call_id_;
}

std::uint32_t OB_REQUEST::getCallId(OVIID* id) {
    *id = call_id_;
    return 0;
}

OB_REQUEST* OB_REQUEST::setSequenceNo(std::uint32_t number) {
    sequence_ = number;
    return this;
}

OB_SHAREDCREATE_REQUEST::OB_SHAREDCREATE_REQUEST(const char16_t* class_name, OB_ILOCAL_SESSION* target,
                                                 OB_ILOCAL_SESSION* requester)
    : class_name_(shr_strdup(class_name)), target_(target), requester_(requester) {}

ob_status OB_SHAREDCREATE_REQUEST::execute(COB_THIS*) {
    COB_THIS* session = target_->getObThis();
    objmgr::nesting_scope nesting(session);
    OB_OBJECT* object = nullptr;
    OB_IREMOTE_REFERENCE* reference = nullptr;
    bool is_made = class_name_ && rt_create_obinst(session, class_name_, &object) == 1;
    // The reference's count belongs to the entry of the shared object.
    if (is_made && !session->pending_exception && target_->exportObject(object, &reference) >= 0)
        object_id_ = reference->getId();
    return answer();
}

ob_status OB_SHAREDCREATE_REQUEST::answer() {
    slots::counted<OB_REQUEST> reply(slots::make<OB_REPLY_REQUEST>());
    if (!reply) return status::out_of_memory;
    reply->setSequenceNo(getSequenceNo());
    return requester_->addRequest(reply.get());
}

ob_status OB_SHAREDDESTROY_REQUEST::execute(COB_THIS*) {
    if (OB_IREMOTE_REFERENCE* reference = std::exchange(reference_, nullptr)) reference->Release();
    return status::ok;
}

ob_status OB_INPROCCONNECT_REQUEST::execute(COB_THIS* session) {
    OB_ILOCAL_SESSION* own = ob_get_local_session(session);
    if (own) own->addIncoming(connecting_);
    return own ? status::ok : status::fail;
}

ob_status OB_INPROCDISCONNECT_REQUEST::execute(COB_THIS* session) {
    OB_ILOCAL_SESSION* own = ob_get_local_session(session);
    if (own) own->removeIncoming(leaving_);
    return own ? status::ok : status::fail;
}

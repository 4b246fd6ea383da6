// The directory of shared objects belongs to the root session, whose lock guards it. Under the lock, entries
// are only unlinked: freeing one sends requests, and its session needs the same lock to end.
#include "objmgr/sharedobjects.h"

#include <list>

#include "objmgr/processmanager.h"
#include "objmgr/rtdata.h"
#include "parcel.h"
#include "sessionobject.h"
#include "shr/text.h"

using namespace objmgr;

namespace {

struct entry {
    std::u16string name, class_name;
    exported_object object;
};
using entry_list = std::list<entry>;

}  // namespace

class OB_SharedObjectDirectory {
  public:
    entry_list entries;
};

namespace {

// Locks the directory, and removes entries whose object is gone. Removed entries are freed after unlocking.
class open_directory {
  public:
    explicit open_directory(COB_THIS* session) : root_(root_of(session)), lock_(root_) {
        if (!root_->shared_object_dir) return;
        for (auto each = entries().begin(); each != entries().end();) {
            auto looked_at = each++;
            if (!looked_at->object.reference->getObject()) remove(looked_at);
        }
    }

    entry_list& entries() { return root_->shared_object_dir ? root_->shared_object_dir->entries : none_; }
    entry_list::iterator end() { return entries().end(); }
    entry_list::iterator find(const char16_t* name) {
        return std::ranges::find_if(
            entries(), [name](const entry& each) { return shr_text_same_name(each.name.c_str(), name); });
    }
    void remove(entry_list::iterator each) { removed_.splice(removed_.end(), entries(), each); }

    // Takes the entry over; after a failure it stays the caller's.
    ob_status insert(entry& made) {
        if (find(made.name.c_str()) != end()) return status::shared_name;
        // An object that is registered after its root has closed would never be cleaned up.
        if (root_->local_session->getCloseState() != session_open) return status::no_session;
        if (!root_->shared_object_dir) root_->shared_object_dir = new OB_SharedObjectDirectory;
        entries().push_back(std::move(made));
        return status::ok;
    }

    void free() {
        removed_.splice(removed_.end(), entries());
        delete std::exchange(root_->shared_object_dir, nullptr);
    }

  private:
    COB_THIS* root_;
    entry_list none_, removed_;
    session_lock lock_;
};

bool is_taken(COB_THIS* session, const char16_t* name) {
    open_directory directory(session);
    return directory.find(name) != directory.end();
}

// Has the owner's thread make the object. The count of its export is the entry's.
ob_status create_object(COB_THIS* session, entry& made) {
    OB_ILOCAL_SESSION* owner = made.object.owner.get();
    slots::counted<OB_SHAREDCREATE_REQUEST> request(
        slots::make<OB_SHAREDCREATE_REQUEST>(made.class_name.c_str(), owner, session->local_session));
    slots::counted<OB_REQUEST> reply;
    bool was_sent;
    OB_IREMOTE_REFERENCE* reference;
    if (!request || send_and_wait(session, owner, request.get(), reply, was_sent) < 0 ||
        owner->getExportedReference(request->object_id(), &reference) < 0)
        return status::no_shared_object;
    reference->Release();
    made.object.reference = slots::counted<OB_IREMOTE_REFERENCE>::adopt(reference);
    return status::ok;
}

}  // namespace

ob_status ob_shared_object_register_entry(COB_THIS* session, const char16_t* class_name,
                                          const char16_t* name) {
    if (is_taken(session, name)) return status::shared_name;
    bind_to_this_thread(session);
    OB_ILOCAL_SESSION* owner;
    if (!ob_get_local_session(session) || objmgr::make_session_for(session, &owner) < 0)
        return status::no_session;
    entry made{name, class_name, {slots::counted<OB_ILOCAL_SESSION>::adopt(owner)}};
    if (session->rtdata) owner->getObThis()->rtdata->has_shown_error = session->rtdata->has_shown_error;
    if (owner->activate() < 0) return status::no_session;
    ob_status result = create_object(session, made);
    return result < 0 ? result : open_directory(session).insert(made);
}

ob_status objmgr::find_shared_object(COB_THIS* session, const char16_t* name, OB_OBJECT** object) {
    *object = nullptr;
    exported_object exported;
    std::u16string class_name;
    {
        open_directory directory(session);
        auto found = directory.find(name);
        if (found == directory.end()) return status::shared_name;
        exported.owner = slots::counted<OB_ILOCAL_SESSION>(found->object.owner.get());
        exported.reference = slots::counted<OB_IREMOTE_REFERENCE>(found->object.reference.get());
        class_name = found->class_name;
    }
    OB_RUNTIME_CLASS* its_class = nullptr;
    if (OB_ILOCAL_SESSION* local = ob_get_local_session(session))
        its_class = local->getRuntimeClass(class_name.c_str());
    if (its_class) *object = exported.arrive(session, its_class, its_class->class_name, nullptr);
    return *object ? status::ok : status::fail;
}

ob_status ob_shared_directory_remove(COB_THIS* session, const char16_t* name) {
    open_directory directory(session);
    auto found = directory.find(name);
    if (found == directory.end()) return status::shared_name;
    directory.remove(found);
    return status::ok;
}

ob_shared_listing objmgr::list_shared_objects(COB_THIS* session) {
    ob_shared_listing listing;
    open_directory directory(session);
    for (const entry& each : directory.entries()) {
        listing.names.push_back(each.name);
        listing.class_names.push_back(each.class_name);
    }
    return listing;
}

void ob_SharedObjectCleanup(COB_THIS* session) {
    if (!session->parent) open_directory(session).free();
}

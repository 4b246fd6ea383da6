// Loading groups: one factory for the process, one loader for each distinct library list, one reference for
// each group id of a loader. Every group is read at most once; sessions with equal lists share it.
//
// The first thread that wants a group reads its entry, holding no lock; others that want the same group wait
// for it. Then the group is linked: its classes get their tables, for which groups of any library may be
// needed. One thread at a time links in a loader, and links on the way what others have read. Sessions other
// than the linking one see a group when it is linked.
//
// Ids belong to a loader and lead to the same entry as long as it lives; id 0 is that of the system class
// group, which opens before any other. A session that changes its libraries moves to another loader and takes
// its groups along, with their ids. When other sessions still use such a group, both loaders hold it, and the
// new one keeps the group's links to other groups in a table of its own: see linked_symbol. A group keeps the
// groups that its classes descend from.
//
// Locks, taken in this order: linking, factory, loader, session. Nobody loads or releases a group while
// holding a lock of the factory, a loader or a session.
#pragma once

#include <atomic>
#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

#include "objmgr/group.h"
#include "objmgr/names.h"

struct shr_kept_library;
class OB_GroupReference;
class OB_GroupLoader;

inline constexpr char16_t runtime_library_name[] = u"vade190.dll";
inline constexpr char16_t typedef_entry_name[] = u"_typedef.grp";
inline constexpr std::uint16_t typedef_group_id = 0;

enum load_state : std::uint32_t {
    load_none = 0,
    load_symbols_only = 1,
    load_development_only = 2,
    load_full = 3
};

// A library of a loader, with the references of its groups by entry name.
struct ob_loader_library {
    std::u16string name;
    objmgr::name_map<OB_GroupReference*> references;
    std::shared_ptr<shr_kept_library> kept = nullptr;  // null until a running program reads it

    OB_GroupReference* find(const char16_t* entry) const {
        auto found = references.find(entry);
        return found == references.end() ? nullptr : found->second;
    }
    // Another group may have taken the name meanwhile.
    void remove(const char16_t* entry, const OB_GroupReference* reference) {
        auto found = references.find(entry);
        if (found != references.end() && found->second == reference) references.erase(found);
    }
};

class OV_INTERFACE OB_GroupReference final : public OVIUnknown {
  public:
    explicit OB_GroupReference(OB_GroupLoader* owner) : loader(owner) {}
    OB_GroupReference(const OB_GroupReference&) = delete;
    ~OB_GroupReference();

    OVRESULT QueryInterface(const OVIID& id, void** object) override;
    std::uint32_t AddRef() override;
    // Does nothing; releaseGroup drops a count.
    std::uint32_t Release() override { return 0; }

    // Drops a count. The last one unloads the group, unless `retention` keeps it.
    void releaseGroup(COB_THIS* session);
    void rename(const char16_t* entry);
    // Makes the id free. Only for references that no session holds.
    void reset();

    std::uint16_t id = no_index;  // 65535: not in use
    char16_t* entry_name = nullptr;
    std::atomic<std::uint32_t> count{0};
    std::atomic<ob_group*> group{nullptr};
    std::atomic<std::uint32_t> state{load_none};
    std::uint32_t retention = lock_none;
    ob_loader_library* library = nullptr;  // null: to be found through the library list
    std::uint32_t source_value = 0;

    OB_GroupLoader* const loader;
    // The group's global symbols as this loader has linked them; empty when the group itself has the links.
    std::vector<ob_glbsym_entry> links;

    // Guarded by the loader's lock.
    enum class stage { absent, reading, read, linking, ready };
    stage progress = stage::absent;
    std::uint32_t failure = 0;
    std::vector<OB_GroupReference*> ancestors;  // this reference holds a count of each
};

namespace objmgr {

class loader_move;

// Holds one count of a reference, so that its group stays.
class held_group {
  public:
    held_group() = default;
    held_group(COB_THIS* session, OB_GroupReference* reference) : session_(session), reference_(reference) {}
    held_group(held_group&& other) noexcept
        : session_(other.session_), reference_(std::exchange(other.reference_, nullptr)) {}
    held_group& operator=(held_group&& other) noexcept {
        std::swap(session_, other.session_);
        std::swap(reference_, other.reference_);
        return *this;
    }
    ~held_group() {
        if (reference_) reference_->releaseGroup(session_);
    }
    OB_GroupReference* get() const { return reference_; }
    OB_GroupReference* operator->() const { return reference_; }
    OB_GroupReference& operator*() const { return *reference_; }
    explicit operator bool() const { return reference_ != nullptr; }
    [[nodiscard]] OB_GroupReference* release() { return std::exchange(reference_, nullptr); }

  private:
    COB_THIS* session_ = nullptr;
    OB_GroupReference* reference_ = nullptr;
};

}  // namespace objmgr

// How a group that did not come from a library becomes one of a loader's.
struct ob_group_registration {
    const char16_t* library;
    const char16_t* entry;
    std::uint32_t lock_state = lock_none;
    std::uint32_t load_state = load_full;
    std::uint32_t source_value = 1;
    std::uint16_t wanted_id = no_index;  // 65535: any
};

class OV_INTERFACE OB_GroupLoader final : public OVIUnknown {
  public:
    OB_GroupLoader(const char16_t* first_library, const char16_t* const* libraries, std::uint32_t count);
    OB_GroupLoader(const OB_GroupLoader&) = delete;
    ~OB_GroupLoader();

    OVRESULT QueryInterface(const OVIID& id, void** object) override;
    std::uint32_t AddRef() override;
    std::uint32_t Release() override;

    // These return null when the group can't be loaded; the session's last_status tells why.
    ob_group* loadGroupById(COB_THIS* session, std::uint16_t id, bool require_full);
    ob_group* loadGroupByName(COB_THIS* session, const char16_t* library, const char16_t* entry,
                              std::uint32_t lock_state, bool create);
    // Enters a group that was made in memory, or only the id of a null group.
    ob_status registerGroup(COB_THIS* session, ob_group* group, const ob_group_registration& how);
    // Enters a group that was read elsewhere, and links it as if it came from the library. The loader owns
    // the group, also when this fails.
    ob_status takeGroup(COB_THIS* session, ob_group* group, const char16_t* library, const char16_t* entry,
                        std::uint32_t lock_state, std::uint32_t source_value);
    void moveGroup(OB_GroupReference& reference, const char16_t* library);
    ob_group* createGroup(COB_THIS* session, const char16_t* library, const char16_t* entry,
                          std::uint32_t lock_state, std::uint32_t load_state);
    // Fills the session's group table. The names lie one behind the other, each with its ending 0.
    ob_status loadGroupTable(COB_THIS* session, const char16_t* names, std::uint32_t count);
    void clearGroups(COB_THIS* session, bool keep_typedef, std::uint16_t kept_id, bool keep_locked);
    ob_loader_library* findOrAddLibrary(const char16_t* name, bool add);
    // Adds a count to the reference that it finds.
    ob_status findGroupReference(COB_THIS* session, std::uint16_t lowest_id, const char16_t* library,
                                 const char16_t* entry, OB_GroupReference** reference);
    // Finds the reference in any library, adds a count, and enters the group into the session's table.
    ob_status attachGroupByName(COB_THIS* session, const char16_t* entry, OB_GroupReference** reference);
    OB_GroupReference* getReference(std::uint16_t id);
    const char16_t* getLibraryName(std::uint16_t index);
    // Returns one of the loader's libraries as it was when it was first read. Running programs need that,
    // since entries of two versions don't fit together. Null when there is no such file.
    std::shared_ptr<shr_kept_library> keep_library(const char16_t* name);
    // Returns which library has changed or is damaged, if that kept something from being read; else empty.
    std::u16string library_fault();
    // Takes over the system classes of another loader, if this one has none yet.
    void share_system_classes(COB_THIS* session, ob_group* group);

    // Stores what a symbol refers to, once for all sessions.
    void publish_link(ob_glbsym_entry* entry, const ob_glbsym_entry& found);
    // Calls `change` if only one session has this loader. No other session can get the loader meanwhile.
    void change_alone(const std::function<void()>& change);
    // Keeps the groups that a new group's classes descend from in memory for as long as the group.
    void keep_ancestors(COB_THIS* session, ob_group* group);

  private:
    friend class OB_GroupReference;
    friend class OB_GroupLoaderFactory;
    friend class objmgr::loader_move;
    struct linking_scope;

    bool is_for(const char16_t* first_library, const char16_t* const* libraries, std::uint32_t count) const;
    void open_system_classes(COB_THIS* session);
    // These work under the loader's lock.
    ob_loader_library* find_library(const char16_t* name) const;
    ob_loader_library* add_library(const char16_t* name);  // returns the present one if there is one
    OB_GroupReference* reference_at(std::uint32_t id) const;
    // Null without memory.
    OB_GroupReference* make_reference(std::uint16_t id, ob_loader_library* library, const char16_t* entry);
    objmgr::held_group reserve(COB_THIS* session, ob_loader_library* library, const char16_t* entry,
                               std::uint16_t wanted_id);
    // Returns nothing when the id has no library yet.
    objmgr::held_group hold(COB_THIS* session, std::uint16_t id);
    // Finds the library of an id that has none yet.
    bool place(COB_THIS* session, std::uint16_t id);
    void place(OB_GroupReference& reference, ob_loader_library* library);
    void give_back(objmgr::held_group reference);
    std::uint32_t load(COB_THIS* session, OB_GroupReference& wanted, std::uint32_t lock_state, bool full);
    std::uint32_t read(COB_THIS* session, OB_GroupReference& wanted, bool symbols_only,
                       OB_GroupReference::stage* reached);
    bool link(COB_THIS* session, OB_GroupReference& wanted, std::uint32_t lock_state);
    void share_variables(COB_THIS* session, ob_group* group);
    void replace(COB_THIS* session, OB_GroupReference& reference, ob_group* group, std::uint32_t load_state,
                 OB_GroupReference::stage reached);
    void forget(COB_THIS* session, std::uint16_t id);

    std::vector<std::unique_ptr<ob_loader_library>> libraries_;
    std::size_t listed_;  // number of libraries in the list that the loader was made for; they come first
    ob_loader_library unplaced_;  // groups whose library is not known yet
    std::vector<std::unique_ptr<OB_GroupReference>> references_;
    std::uint32_t next_id_ = typedef_group_id + 1;
    std::vector<ob_group*> replaced_;  // sessions may still look at them
    std::atomic<bool> no_system_classes_{false};
    std::atomic<std::uint32_t> count_{0};
    std::mutex lock_;
    std::condition_variable progress_;

    std::recursive_mutex linking_;
    std::atomic<std::thread::id> linker_;
    std::vector<std::uint16_t> uninitialised_;  // groups whose variables get their values after linking
};

class OV_INTERFACE OB_GroupLoaderFactory final : public OVIUnknown {
  public:
    static OB_GroupLoaderFactory& getInstance();
    // To be called when all sessions have ended.
    static void destroyInstance();

    OVRESULT QueryInterface(const OVIID& id, void** object) override;
    std::uint32_t AddRef() override { return 1; }
    std::uint32_t Release() override { return 1; }

    // Finds or makes the loader for a list of libraries, and moves the session with its groups to it. The
    // caller gets a reference.
    OB_GroupLoader* getLoader(COB_THIS* session, const char16_t* const* libraries, std::uint32_t count,
                              bool keep_current, bool create, bool force_new);
    ob_status findLoader(COB_THIS* session, const char16_t* first_library, const char16_t* const* libraries,
                         std::uint32_t count, OB_GroupLoader** loader);
    void removeLoader(OB_GroupLoader* loader);
    // Opens the system class group for the session and makes it current.
    ob_status setTypedefGroup(COB_THIS* session, const char16_t* library, const char16_t* entry,
                              std::uint32_t create);
    // Where the records of all groups lie.
    shr_heap* group_heap() const { return heap_; }

    // The system class group of a library is shared by all loaders whose first library it is. Finding it adds
    // a holder.
    ob_group* find_system_classes(const std::u16string& library);
    void share_system_classes(const std::u16string& library, ob_group* group);

  private:
    friend class OB_GroupLoader;
    OB_GroupLoaderFactory();
    ~OB_GroupLoaderFactory();

    shr_heap* heap_;
    std::vector<OB_GroupLoader*> loaders_;
    objmgr::name_map<ob_group*> system_classes_;  // by library
    std::mutex lock_;
};

void ob_enter_group_in_session(COB_THIS* session, OB_GroupReference* reference, std::uint32_t lock_state,
                               bool copy_shared);
// Gives the session its own values of the group's shared variables; 0 when it has them already.
ob_flag ob_copy_shared_symbols(COB_THIS* session, ob_group* group, bool initialise);
namespace objmgr {
// The heap in which all groups lie; a group's sub-pool belongs to it.
shr_heap* group_heap();
}  // namespace objmgr

// The group of an id, loaded when needed; null for none.
inline ob_group* find_group(COB_THIS* session, std::uint16_t group_id) {
    if (group_id < session->group_table_size) {
        OB_GroupReference* reference = session->group_table[group_id].reference;
        if (reference && reference->state != load_symbols_only) return reference->group;
    }
    return group_id == no_index ? nullptr : ob_group_data_srch(session, group_id);
}

// A global symbol of the group with the link to the group that declares it, as it is for this session. Links
// are stored with publish_link; is_resolved tells whether that has happened.
inline ob_glbsym_entry* linked_symbol(COB_THIS* session, ob_group* group, std::uint32_t index) {
    if (index >= group->symbols->count) return nullptr;
    if (group->id < session->group_table_size) {
        OB_GroupReference* reference = session->group_table[group->id].reference;
        if (reference && index < reference->links.size() && reference->group == group)
            return &reference->links[index];
    }
    return group->symbols->entries + index;
}

namespace extension {
// Ends what extensions keep for the classes of a group.
void release_native_classes(ob_group* group);
}  // namespace extension

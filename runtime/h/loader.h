// Loading groups: one factory for the process, one loader for each distinct library list, one reference for
// each group id of a loader. Every group is read at most once; sessions with equal lists share it.
//
// Locks, taken in this order: session, factory, loader library, loader. References are released after the
// session's lock is left, since that may destroy objects.
#pragma once

#include <atomic>
#include <mutex>
#include <vector>

#include "group.h"

class ObHvppMgr;
class OB_GroupReference;
class OB_GroupLoader;

inline constexpr char16_t runtime_library_name[] = u"vade190.dll";
inline constexpr char16_t typedef_entry_name[] = u"_typedef.grp";

enum load_state : std::uint32_t {
    load_none = 0,
    load_symbols_only = 1,
    load_development_only = 2,
    load_full = 3
};

// A library of a loader, with the references of its groups in the order in which they came.
struct ob_loader_library {
    char16_t* name = nullptr;
    std::vector<OB_GroupReference*> references;
    std::recursive_mutex lock;
};

class OV_INTERFACE OB_GroupReference : public OVIUnknown {
  public:
    OVRESULT QueryInterface(const OVIID& id, void** object) override;
    std::uint32_t AddRef() override;
    // Does nothing; releaseGroup drops a count.
    std::uint32_t Release() override { return 0; }

    ob_status releaseGroup(COB_THIS* session);
    void rename(const char16_t* entry);
    void reset();

    std::uint16_t id = no_index;
    char16_t* entry_name = nullptr;
    std::atomic<std::uint32_t> count{0};
    std::atomic<ob_group*> group{nullptr};
    std::atomic<std::uint32_t> state{load_none};
    std::uint32_t retention = lock_none;
    ob_loader_library* library = nullptr;
    std::uint32_t source_value = 0;
};

class OV_INTERFACE OB_GroupLoader : public OVIUnknown {
  public:
    OVRESULT QueryInterface(const OVIID& id, void** object) override;
    std::uint32_t AddRef() override;
    std::uint32_t Release() override;

    ob_status loadGroupById(COB_THIS* session, std::uint16_t id, ob_group** group, bool require_full);
    ob_status loadGroupByName(COB_THIS* session, const char16_t* library, const char16_t* entry,
                              std::uint32_t lock_state, bool create, ob_group** group);
    ob_status registerGroup(COB_THIS* session, ob_group* group, const char16_t* library,
                            const char16_t* entry, std::uint32_t lock_state, std::uint32_t load_state,
                            std::uint32_t source_value, std::uint16_t wanted_id);
    ob_status createGroup(COB_THIS* session, const char16_t* library, const char16_t* entry,
                          std::uint32_t lock_state, std::uint32_t load_state, ob_group** group);
    ob_status loadGroupTable(COB_THIS* session, const char16_t* names, std::uint32_t count);
    ob_status clearGroups(COB_THIS* session, bool keep_typedef, std::uint16_t kept_id, bool keep_locked);
    ob_status findOrAddLibrary(const char16_t* name, ob_loader_library** library, bool add);
    ob_status findGroupReference(COB_THIS* session, std::uint16_t lowest_id, const char16_t* library,
                                 const char16_t* entry, OB_GroupReference** reference);
    ob_status attachGroupByName(COB_THIS* session, const char16_t* entry, OB_GroupReference** reference);
    OB_GroupReference* getReference(std::uint16_t id);
    const char16_t* getLibraryName(std::uint16_t index);
    ObHvppMgr* extension_manager() const { return extensions_; }

  private:
    friend class OB_GroupLoaderFactory;
    friend struct loader_internals;

    std::vector<ob_loader_library*> libraries_;
    std::vector<OB_GroupReference*> references_;
    std::uint16_t next_id_ = 0;
    std::atomic<std::uint32_t> count_{0};
    std::recursive_mutex lock_;
    ObHvppMgr* extensions_ = nullptr;
};

class OV_INTERFACE OB_GroupLoaderFactory : public OVIUnknown {
  public:
    static ob_status getInstance(OB_GroupLoaderFactory** factory);
    static void destroyInstance();

    OVRESULT QueryInterface(const OVIID& id, void** object) override;
    std::uint32_t AddRef() override { return 1; }
    std::uint32_t Release() override { return 1; }

    // The loader carries one reference for the caller.
    ob_status getLoader(COB_THIS* session, const char16_t* const* libraries, std::uint32_t count,
                        bool keep_current, bool create, bool force_new, OB_GroupLoader** loader);
    ob_status findLoader(COB_THIS* session, const char16_t* first_library, const char16_t* const* libraries,
                         std::uint32_t count, OB_GroupLoader** loader);
    ob_status removeLoader(OB_GroupLoader* loader);
    ob_status setTypedefGroup(COB_THIS* session, const char16_t* library, const char16_t* entry,
                              std::uint32_t flag);
    // Where the records of all groups lie.
    shr_heap* group_heap() const { return heap_; }

  private:
    friend struct loader_internals;

    shr_heap* heap_ = nullptr;
    std::vector<OB_GroupLoader*> loaders_;
    std::recursive_mutex lock_;
    ob_group* typedef_group_ = nullptr;
    char16_t* typedef_library_ = nullptr;
    char16_t* typedef_entry_ = nullptr;
};

void ob_enter_group_in_session(COB_THIS* session, OB_GroupReference* reference, std::uint32_t lock_state,
                               bool copy_shared);
void ob_copy_shared_symbols(COB_THIS* session, ob_group* group, bool initialise);
inline std::uint32_t ob_get_group_load_state(const OB_GroupReference* reference) { return reference->state; }
inline ob_group* ob_get_groupref_group(const OB_GroupReference* reference) { return reference->group; }
// The heap in which all groups lie; a group's sub-pool belongs to it.
shr_heap* ob_group_heap();

// The group of an id, loaded when needed; null for none.
inline ob_group* find_group(COB_THIS* session, std::uint16_t group_id) {
    if (group_id < session->group_table_size) {
        OB_GroupReference* reference = session->group_table[group_id].reference;
        if (reference && reference->state != load_symbols_only) return reference->group;
    }
    return group_id == no_index ? nullptr : ob_group_data_srch(session, group_id);
}

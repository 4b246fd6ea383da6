// A loader's libraries, ids and references. How groups come in stands in grouploading.cpp.
#include "objmgr/loader.h"

#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "groups.h"
#include "objmgr/librarylist.h"
#include "objmgr/tracecategories.h"
#include "shr/library.h"
#include "win/module.h"

using stage = OB_GroupReference::stage;

OB_GroupLoader::OB_GroupLoader(const char16_t* first_library, const char16_t* const* libraries,
                               std::uint32_t count)
    : listed_(count + 1) {
    auto list = [this](const char16_t* name) {
        libraries_.push_back(std::make_unique<ob_loader_library>());
        libraries_.back()->name = name;
    };
    list(first_library);
    for (std::uint32_t i = 0; i < count; ++i) list(libraries[i]);
    if (auto* const classes = make_reference(typedef_group_id, libraries_.front().get(), typedef_entry_name))
        classes->retention = lock_kept;

    COB_THIS* session = rt_get_current_this();
    if (!session) return;
    trace_line(session, trace::loader, "GroupLoader Created : 0x%08x NumLibs : %d ObThis : 0x%08x\n",
               trace_address(this), static_cast<std::uint32_t>(listed_), trace_address(session));
    for (const auto& library : libraries_)
        trace_line(session, trace::loader, "Library Added (0x%08x) %s\n", trace_address(library.get()),
                   library->name.c_str());
}

OB_GroupLoader::~OB_GroupLoader() {
    COB_THIS* session = rt_get_current_this();
    for (const auto& reference : references_)
        if (reference && reference->group) objmgr::let_go(session, reference->group);
    for (ob_group* group : replaced_) objmgr::let_go(session, group);
}

OVRESULT OB_GroupLoader::QueryInterface(const OVIID&, void** object) {
    *object = nullptr;
    return status::no_interface;
}

std::uint32_t OB_GroupLoader::AddRef() { return ++count_; }

std::uint32_t OB_GroupLoader::Release() {
    std::uint32_t left = --count_;
    if (left) return left;
    OB_GroupLoaderFactory::getInstance().removeLoader(this);
    return 0;
}

bool OB_GroupLoader::is_for(const char16_t* first_library, const char16_t* const* libraries,
                            std::uint32_t count) const {
    if (listed_ != count + std::size_t{1}) return false;
    auto same = [this](std::size_t index, const char16_t* name) {
        return shr_text_same_name(libraries_[index]->name.c_str(), name);
    };
    for (std::uint32_t i = 0; i < count; ++i)
        if (!same(i + 1, libraries[i])) return false;
    return same(0, first_library);
}

ob_loader_library* OB_GroupLoader::find_library(const char16_t* name) const {
    for (const auto& library : libraries_)
        if (shr_text_same_name(library->name.c_str(), name)) return library.get();
    return nullptr;
}

ob_loader_library* OB_GroupLoader::add_library(const char16_t* name) {
    if (ob_loader_library* library = find_library(name)) return library;
    libraries_.push_back(std::make_unique<ob_loader_library>());
    libraries_.back()->name = name;
    return libraries_.back().get();
}

ob_loader_library* OB_GroupLoader::findOrAddLibrary(const char16_t* name, bool add) {
    ob_loader_library* library;
    {
        std::lock_guard lock(lock_);
        library = find_library(name);
        if (library || !add) return library;
        library = add_library(name);
    }
    if (COB_THIS* session = rt_get_current_this())
        trace_line(session, trace::loader, "Library Added (0x%08x) %s\n", trace_address(library), name);
    return library;
}

const char16_t* OB_GroupLoader::getLibraryName(std::uint16_t index) {
    std::lock_guard lock(lock_);
    return index < libraries_.size() ? libraries_[index]->name.c_str() : nullptr;
}

std::shared_ptr<shr_kept_library> OB_GroupLoader::keep_library(const char16_t* name) {
    {
        std::lock_guard lock(lock_);
        const ob_loader_library* library = find_library(name);
        if (!library || library->kept) return library ? library->kept : nullptr;
    }
    std::shared_ptr<shr_kept_library> kept = shr_lib_keep(name);
    std::lock_guard lock(lock_);
    ob_loader_library* library = find_library(name);
    if (!library->kept) library->kept = std::move(kept);
    return library->kept;
}

std::u16string OB_GroupLoader::library_fault() {
    std::lock_guard lock(lock_);
    for (const auto& each : libraries_) {
        const std::int32_t fault = each->kept ? shr_lib_kept_fault(*each->kept) : std::int32_t{SHR_LIB_OK};
        if (fault != SHR_LIB_OK)
            return each->name +
                   std::u16string(win::find_string(fault == SHR_LIB_CHANGED ? error::library_changed
                                                                            : error::library_damaged));
    }
    return {};
}

OB_GroupReference* OB_GroupLoader::reference_at(std::uint32_t id) const {
    return id < references_.size() ? references_[id].get() : nullptr;
}

OB_GroupReference* OB_GroupLoader::getReference(std::uint16_t id) {
    std::lock_guard lock(lock_);
    if (id >= references_.size()) references_.resize(id + std::size_t{1});
    if (!references_[id]) references_[id] = std::make_unique<OB_GroupReference>(this);
    return references_[id].get();
}

OB_GroupReference* OB_GroupLoader::make_reference(std::uint16_t id, ob_loader_library* library,
                                                  const char16_t* entry) {
    char16_t* const name = shr_strdup(entry);
    if (!name) return nullptr;
    if (id >= references_.size()) references_.resize(id + std::size_t{1});
    if (!references_[id]) references_[id] = std::make_unique<OB_GroupReference>(this);
    OB_GroupReference& reference = *references_[id];
    reference.id = id;
    reference.entry_name = name;
    reference.library = library;
    (library ? *library : unplaced_).references.insert_or_assign(entry, &reference);
    next_id_ = std::max(next_id_, id + std::uint32_t{1});
    return &reference;
}

void OB_GroupLoader::place(OB_GroupReference& reference, ob_loader_library* library) {
    unplaced_.remove(reference.entry_name, &reference);
    reference.library = library;
    library->references.insert_or_assign(reference.entry_name, &reference);
}

objmgr::held_group OB_GroupLoader::reserve(COB_THIS* session, ob_loader_library* library,
                                           const char16_t* entry, std::uint16_t wanted_id) {
    std::unique_lock lock(lock_);
    OB_GroupReference* reference = library->find(entry);
    if (!reference && (reference = unplaced_.find(entry))) place(*reference, library);
    if (!reference) {
        std::uint32_t id = wanted_id == no_index ? next_id_ : wanted_id;
        if (id >= no_index) return {};
        const OB_GroupReference* there = reference_at(id);
        if (there && there->id != no_index) return {};
        reference = make_reference(static_cast<std::uint16_t>(id), library, entry);
        if (!reference) {
            lock.unlock();
            rt_error(session, error::out_of_memory);
            return {};
        }
    }
    ++reference->count;
    return {session, reference};
}

void OB_GroupLoader::moveGroup(OB_GroupReference& reference, const char16_t* library) {
    std::lock_guard lock(lock_);
    (reference.library ? *reference.library : unplaced_).remove(reference.entry_name, &reference);
    reference.library = add_library(library);
    reference.library->references.insert_or_assign(reference.entry_name, &reference);
}

// Frees an id whose entry could not be loaded, unless another thread has got a higher one meanwhile.
void OB_GroupLoader::give_back(objmgr::held_group reference) {
    std::lock_guard lock(lock_);
    if (reference->count != 1 || reference->progress != stage::absent || reference->id + 1u != next_id_ ||
        reference->id == typedef_group_id)
        return;
    (reference->library ? *reference->library : unplaced_).remove(reference->entry_name, reference.get());
    --next_id_;
    references_[next_id_].reset();
    (void)reference.release();
}

ob_status OB_GroupLoader::findGroupReference(COB_THIS*, std::uint16_t lowest_id, const char16_t* library,
                                             const char16_t* entry, OB_GroupReference** reference) {
    std::lock_guard lock(lock_);
    ob_loader_library* place = find_library(library);
    *reference = place ? place->find(entry) : nullptr;
    if (!*reference || (*reference)->id < lowest_id) {
        *reference = nullptr;
        return status::fail;
    }
    ++(*reference)->count;
    return status::ok;
}

ob_status OB_GroupLoader::attachGroupByName(COB_THIS* session, const char16_t* entry,
                                            OB_GroupReference** reference) {
    *reference = nullptr;
    {
        std::lock_guard lock(lock_);
        for (const auto& each : references_) {
            // An entry can't be loaded before its library is known.
            if (!each || !each->library || !each->entry_name || !shr_text_same_name(each->entry_name, entry))
                continue;
            *reference = each.get();
            ++(*reference)->count;
            break;
        }
    }
    if (!*reference) return status::fail;
    ob_enter_group_in_session(session, *reference, lock_none, true);
    return status::ok;
}

void OB_GroupLoader::publish_link(ob_glbsym_entry* entry, const ob_glbsym_entry& found) {
    std::lock_guard lock(lock_);
    if (entry->is_resolved()) return;
    entry->group_id = found.group_id;
    if (found.kind() == glbsym_function) entry->type = found.type;
    entry->symbol_id = found.symbol_id;
    entry->set_resolved(true);
}

void OB_GroupLoader::change_alone(const std::function<void()>& change) {
    std::lock_guard lock(OB_GroupLoaderFactory::getInstance().lock_);
    if (count_ == 1) change();
}

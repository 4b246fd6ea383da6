// Definitions: native objects that tell scripts and components about types, classes, routines and variables.
//
// A definition has no pointers into groups. It keeps numbers, and each call looks up what they stand for in
// the runtime of its reflection session. When that runtime's run has ended, the session is closed: it stays
// until the last definition has gone, and all calls return `not_found`.
//
// Scripts and components use the same public interfaces. Components hold references to definitions, and a
// script object holds one. While a definition has several references, it locks its group against edits and
// unloading. Groups that are kept anyway refuse the lock, and need none.
#pragma once

#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "interopdefinitions.h"
#include "interopids.h"
#include "objmgr/slots.h"
#include "objmgr/status.h"
#include "reflect/levelobject.h"
#include "scriptsources.h"

namespace reflection {

inline constexpr ob_status not_supported = status::code(0x80040C80);  // by this kind of definition
// Means that the question has no answer for the variable or routine of this definition.
inline constexpr ob_status not_applicable = status::code(0x80040C82);
inline constexpr ob_status not_found = status::code(0x80040C83);
inline constexpr ob_status no_items = status::code(0x80040C86);
// Functions that give an access level return this for success, not 0.
inline constexpr OVRESULT access_told = 1;

// A query for this id gives the OVLocalDef behind any interface of a definition.
inline constexpr OVIID definition_id{
    0x2C1D7F52, 0x63A4, 0x4B0E, {0x9E, 0x21, 0x5A, 0x77, 0x0C, 0x3D, 0x84, 0x16}};

using library_names = std::vector<std::u16string>;
struct class_members;

}  // namespace reflection

// A reflection session: the caller's own session, or a runtime for libraries, which runs none of their
// scripts.
class OVSession {
  public:
    // Finds or makes the reflection session for a list of libraries; an empty list stands for the caller
    // itself. Returns null when no runtime can be made for the libraries.
    static slots::counted<OVSession> of(COB_THIS* caller, const reflection::library_names& libraries = {});

    std::uint32_t AddRef() { return ++count_; }
    std::uint32_t Release();
    // Null when the run has ended.
    COB_THIS* runtime() const { return runtime_; }
    void close();

    // To be held while a component uses the runtime, whose stacks serve one thread at a time.
    std::recursive_mutex& lock() { return lock_; }

    // The cached member lists of a class.
    reflection::class_members& members_of(ob_class_hndl handle);
    void forget_members();
    reflection::script_sources& sources() { return sources_; }

  private:
    OVSession(COB_THIS* runtime, reflection::library_names libraries);
    ~OVSession();

    COB_THIS* runtime_;
    reflection::library_names libraries_;
    // The caller's own session keeps the reflection sessions for lists of libraries here.
    std::vector<slots::counted<OVSession>> others_;
    std::map<ob_class_hndl, std::unique_ptr<reflection::class_members>> members_;
    reflection::script_sources sources_;
    std::recursive_mutex lock_;
    std::atomic<std::uint32_t> count_{0};
};
using reflection_session = slots::counted<OVSession>;

class OVLocalDef : public HeldLevelObject {
  public:
    std::uint32_t AddRef() override;
    std::uint32_t Release() override;

    // Keeps the session for a component that found the definition without a session of its own.
    void keep(OVIUnknown* session) { kept_ = slots::counted<OVIUnknown>(session); }

  protected:
    // The group to lock, 65535 for none.
    OVLocalDef(OVSession* session, std::uint16_t owner_group)
        : session_(session), owner_group_(owner_group) {}
    ~OVLocalDef();

    COB_THIS* runtime() const { return session_->runtime(); }

    slots::counted<OVIUnknown> kept_;  // released last
    reflection_session session_;
    std::uint16_t owner_group_;

  private:
    bool can_lock() const;

    std::atomic<std::uint32_t> count_{0};
    bool is_locked_ = false;
};

// A definition with the interface that components see.
template <typename Interface, const OVIID&... ids>
class shown_definition : public OVLocalDef, public Interface {
  public:
    OVRESULT QueryInterface(const OVIID& id, void** result) final {
        if (!result) return 0;
        if (((id == ids) || ...))
            *result = static_cast<Interface*>(this);
        else if (id == reflection::definition_id)
            *result = static_cast<OVLocalDef*>(this);
        else
            return 0;
        return 1;
    }
    std::uint32_t AddRef() final { return OVLocalDef::AddRef(); }
    std::uint32_t Release() final { return OVLocalDef::Release(); }

  protected:
    using OVLocalDef::OVLocalDef;
    ~shown_definition() = default;
};

namespace reflection {

inline OVLocalDef* definition_behind(OVIUnknown* shown) {
    void* found = nullptr;
    return shown && shown->QueryInterface(definition_id, &found) == 1 ? static_cast<OVLocalDef*>(found)
                                                                      : nullptr;
}

// Gives the definition with a reference for the caller. When it is null, returns `without`.
template <typename Interface, typename Definition>
OVRESULT give_definition(Interface** result, Definition* definition, OVRESULT without = not_found) {
    if (!result) return OVRESULT_FAIL;
    *result = definition;
    if (!definition) return without;
    static_cast<Interface*>(definition)->AddRef();
    return 0;
}

}  // namespace reflection

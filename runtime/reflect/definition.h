// Definitions: native objects that tell scripts and components about types, classes, routines and variables.
//
// A definition points into no group. It keeps numbers, and looks up at each question what they name, in the
// runtime of its reflection session. When that runtime's run has ended, the session is closed: it stays until
// the last definition has gone, and every question is answered with `not_found`.
//
// Components hold definitions by counts, and a script object holds one count. From the second count on, the
// definition locks its group, so that nobody edits or unloads what several ask about. Groups that are kept
// anyway refuse the lock, and need none.
#pragma once

#include <atomic>

#include "interopdefinitions.h"
#include "interopids.h"
#include "levelobject.h"
#include "slots.h"
#include "status.h"

namespace reflection {

inline constexpr ob_status not_found = status::code(0x80040C83);
inline constexpr ob_status no_items = status::code(0x80040C86);

}  // namespace reflection

// A session that answers questions: the caller itself.
class OVSession {
  public:
    // Made at the first question of a run.
    static slots::counted<OVSession> of(COB_THIS* caller);

    std::uint32_t AddRef() { return ++count_; }
    std::uint32_t Release();
    // Null when the run has ended.
    COB_THIS* runtime() const { return runtime_; }
    void close() { runtime_ = nullptr; }

  private:
    explicit OVSession(COB_THIS* runtime) : runtime_(runtime) {}

    COB_THIS* runtime_;
    std::atomic<std::uint32_t> count_{0};
};
using reflection_session = slots::counted<OVSession>;

class OVLocalDef : public QuillonLevelObject {
  public:
    // The script object holds the definition, not the other way round.
    void setScriptObject(COB_THIS* session, OB_OBJECT* object) override;
    std::uint32_t AddRef() override;
    std::uint32_t Release() override;

  protected:
    // The group to lock, 65535 for none.
    OVLocalDef(OVSession* session, std::uint16_t owner_group)
        : session_(session), owner_group_(owner_group) {}
    ~OVLocalDef();

    COB_THIS* runtime() const { return session_->runtime(); }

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
        if (!result || !((id == ids) || ...)) return 0;
        *result = static_cast<Interface*>(this);
        return 1;
    }
    std::uint32_t AddRef() final { return OVLocalDef::AddRef(); }
    std::uint32_t Release() final { return OVLocalDef::Release(); }

  protected:
    using OVLocalDef::OVLocalDef;
    ~shown_definition() = default;
};

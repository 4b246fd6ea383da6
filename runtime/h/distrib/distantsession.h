// The session in another program to which proxies send their calls. Only the thread of this end's session
// uses it.
#pragma once

#include <memory>

#include "distrib/servers.h"
#include "objmgr/marshaling.h"
#include "objmgr/slots.h"

namespace distrib {

class OV_INTERFACE distant_session : public slots::self_counting<OB_IREMOTE_SESSION> {
  public:
    COB_THIS* session() const { return session_; }
    // Returns what failure_handler::handle() returns. Without a handler, the failure becomes a runtime error.
    ob_status handle(const failure& why, value_record* substitute, OB_OBJECT* exception = nullptr) const {
        if (const std::shared_ptr<failure_handler> told = handler_.lock())
            return told->handle(why, substitute, exception);
        raise(session_, why, exception);
        return status::fail;
    }

    OVRESULT QueryInterface(const OVIID& id, void** object) override {
        *object = id == IID_OB_IMARSHALING_FACTORY ? &factory_ : nullptr;
        if (!*object) return status::no_interface;
        AddRef();
        return status::ok;
    }
    std::uint32_t isBusy() final { return 0; }
    void close() final {}  // the connection ends the session
    ob_status createObject(const char16_t*, OB_OBJECT** object) final {
        *object = nullptr;
        return status::fail;
    }
    OB_ISESSION* getTarget() final { return this; }

    // Makes the marshaler of one call; returns null when memory runs out.
    virtual OB_IMARSHALING* make_marshaler() = 0;

  protected:
    distant_session(COB_THIS* session, std::weak_ptr<failure_handler> handler)
        : session_(session), handler_(std::move(handler)) {}
    ~distant_session() = default;

    COB_THIS* const session_;
    std::weak_ptr<failure_handler> handler_;

  private:
    // Shares the reference count of the session.
    class factory final : public OB_IMARSHALING_FACTORY {
      public:
        explicit factory(distant_session& owner) : owner_(owner) {}
        OVRESULT QueryInterface(const OVIID&, void** object) override {
            *object = nullptr;
            return status::no_interface;
        }
        std::uint32_t AddRef() override { return owner_.AddRef(); }
        std::uint32_t Release() override { return owner_.Release(); }
        void* destroy(std::uint32_t) override { return this; }
        ob_status createMarshaler(OB_ILOCAL_SESSION*, OB_IMARSHALING** marshaler) override {
            *marshaler = owner_.make_marshaler();
            if (!*marshaler) return status::out_of_memory;
            (*marshaler)->AddRef();
            return status::ok;
        }

      private:
        distant_session& owner_;
    };

    factory factory_{*this};
};

}  // namespace distrib

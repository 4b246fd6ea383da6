// A call between programs has two marshalers: one describes it and reads the reply, the other reads it and
// answers. What a half does not do fails.
#pragma once

#include <atomic>

#include "objmgr/marshaling.h"
#include "objmgr/slots.h"

namespace distrib {

class OV_INTERFACE marshaler_half : public OB_IMARSHALING {
  public:
    OVRESULT QueryInterface(const OVIID&, void** object) override {
        *object = nullptr;
        return status::no_interface;
    }
    std::uint32_t AddRef() final { return ++count_; }
    std::uint32_t Release() final {
        if (--count_ == 0) destroy(slots::free_memory);
        return 0;
    }

    ob_status setRequestKind(std::uint32_t) override { return status::fail; }
    ob_status setTarget(OB_OBJECT*) override { return status::fail; }
    ob_status setRoutineId(std::uint16_t, std::uint32_t) override { return status::fail; }
    ob_status setRoutineName(const char16_t*, std::uint32_t) override { return status::fail; }
    ob_status setPropertyId(std::uint16_t) override { return status::fail; }
    ob_status setArguments(std::uint16_t, value_record*) override { return status::fail; }
    ob_status writeRequest() override { return status::fail; }
    ob_status writeReply(value_record*, std::uint32_t) override { return status::fail; }
    ob_status writeError(const rt_error_record*) override { return status::fail; }
    ob_status writeException(OB_OBJECT*) override { return status::not_supported; }
    ob_status readReply(ob_status, OB_REQUEST*) override { return status::fail; }
    ob_status releaseTarget() override { return status::fail; }
    ob_status getTargetReference(OB_IREMOTE_REFERENCE**) override { return status::fail; }
    ob_status getRoutineId(std::uint16_t*, std::uint32_t*) override { return status::fail; }
    ob_status getRoutineName(const char16_t**, std::uint32_t*) override { return status::fail; }
    ob_status getPropertyId(std::uint16_t*) override { return status::fail; }
    ob_status getMemberName(const char16_t**) override { return status::fail; }
    ob_status getArgumentCount(std::uint16_t*) override { return status::fail; }
    ob_status getArguments(value_record**) override { return status::fail; }
    ob_status getResult(value_record*) override { return status::fail; }

  protected:
    ~marshaler_half() = default;

  private:
    std::atomic<std::uint32_t> count_{0};
};

}  // namespace distrib

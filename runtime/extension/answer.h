// Calls of extensions by scripts. The extension gets the arguments and the place for the result as
// OVCallInfo.
#pragma once

#include <memory_resource>
#include <vector>

#include "outwardcall.h"

namespace extension {

class operand_list final : public IOV_Arguments {
  public:
    operand_list(COV_Session& session, const ob_called_routine& routine, std::uint32_t count);
    operand_list(const operand_list&) = delete;

    std::uint16_t GetCount() override { return static_cast<std::uint16_t>(values_.size()); }
    IOV_Value* GetAt(std::int16_t index) override {
        return index >= 0 && index < GetCount() ? &values_[static_cast<std::size_t>(index)] : nullptr;
    }

  private:
    std::byte room_[8 * sizeof(value)];  // enough for most calls
    std::pmr::monotonic_buffer_resource memory_{room_, sizeof room_};
    std::pmr::vector<value> values_{&memory_};
};

// A call with the topmost operands as arguments, which can be used as long as this lives.
class answered_call {
  public:
    answered_call(COV_Session& session, bool texts_are_wide, const ob_called_routine& routine,
                  std::uint32_t count);
    answered_call(const answered_call&) = delete;
    ~answered_call();

    // Runs call(), which gets the OVCallInfo and returns a status. Its result becomes that of the running
    // call. Returns false when it has failed or crashed.
    template <typename Call>
    bool run(Call&& call) {
        OVStatus status = ov_failed;
        if (!can_run_ || !outward_.run("Invoke", [&] { status = call(&info_); }) || status != ov_ok)
            return false;
        give_result();
        return true;
    }

  private:
    void give_result();

    COV_Session& session_;
    const ob_called_routine& routine_;
    std::uint32_t count_;
    outward_call outward_;
    bool can_run_;
    operand_list arguments_;
    owned_value result_;
    OVCallInfo info_;
};

}  // namespace extension

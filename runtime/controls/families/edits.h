// The family of edits, on which those of edit masks and ink edits are based.
#pragma once

#include "controls/controls.h"

class edit_family : public control_family {
  public:
    void made(FN_CTLDATA& edit) const override;
    void assigned(FN_CTLDATA& edit, attribute changed) const override;
    bool takes_text(const FN_CTLDATA&) const override { return true; }
    bool wants_key(FN_CTLDATA& edit, std::uint32_t key) const override;
    std::optional<LRESULT> take(FN_CTLDATA& edit, std::uint32_t message, WPARAM wparam,
                                LPARAM lparam) const override;
    void tell_typed(FN_CTLDATA& edit) const override;
    std::uint16_t tells(FN_CTLDATA& edit, std::int32_t code, std::uint16_t event,
                        LPARAM lparam) const override;
};

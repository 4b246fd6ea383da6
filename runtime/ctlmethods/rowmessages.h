// The messages for rows of list boxes and of drop-downs, which differ only in their numbers.
#pragma once

#include "gui/controls/combobox/combobox.h"
#include "gui/numbers.h"

namespace ctlmethods {

struct row_messages {
    std::uint32_t add, insert, remove, reset, find, count, select, select_text;
    std::uint32_t set_data;
    bool sorts_inserted;  // a sorted list ignores the place for a new row
};
inline constexpr row_messages list_rows{
    LB_ADDSTRING, LB_INSERTSTRING, LB_DELETESTRING, LB_RESETCONTENT, LB_FINDSTRING,
    LB_GETCOUNT,  LB_SETCURSEL,    LB_SELECTSTRING, LB_SETITEMDATA,  true};
inline constexpr row_messages drop_down_rows{
    CB_ADDSTRING, CB_INSERTSTRING, CB_DELETESTRING, CB_RESETCONTENT, CB_FINDSTRING,
    CB_GETCOUNT,  CB_SETCURSEL,    CB_SELECTSTRING, CB_SETITEMDATA,  false};

}  // namespace ctlmethods

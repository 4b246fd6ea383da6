// Pictures for all items of a tree view on the same level. An item that is added later keeps those that it
// brings.
#pragma once

#include <vector>

#include "gui/controls/treeview/treeview.h"

namespace ctlmethods {

class level_pictures {
  public:
    struct row {  // pictures from 0 on, -1 for none; state and overlay from 1 on, 0 for none
        int picture = -1, selected_picture = -1;
        std::uint32_t state = 0;
    };

    // Levels count from 1.
    void set(int level, const row& pictures) {
        if (static_cast<std::size_t>(level) > rows_.size()) rows_.resize(static_cast<std::size_t>(level));
        rows_[static_cast<std::size_t>(level) - 1] = pictures;
    }
    void give_to(gui::tree_view::item& item, int level) const {
        if (level < 1 || static_cast<std::size_t>(level) > rows_.size()) return;
        const row& own = rows_[static_cast<std::size_t>(level) - 1];
        if (item.picture < 0) item.picture = own.picture;
        if (item.selected_picture < 0) item.selected_picture = own.selected_picture;
        for (const std::uint32_t mask : {gui::TVIS_STATEIMAGEMASK, gui::TVIS_OVERLAYMASK})
            if (!(item.state & mask)) item.state |= own.state & mask;
    }

  private:
    std::vector<row> rows_;
};

}  // namespace ctlmethods

// The changes of an edit's text that can be taken back and made again.
#pragma once

#include <string>

#include "gui/controls/edit/texthistory.h"

namespace gui {

struct text_change {
    std::size_t place;
    std::u16string removed, inserted;

    bool join(const text_change& next);
    std::size_t units() const { return removed.size() + inserted.size(); }
};

struct marked_text {
    std::size_t anchor, caret;
    friend bool operator==(const marked_text&, const marked_text&) = default;
};

using edit_history = text_history<text_change, marked_text>;

}  // namespace gui

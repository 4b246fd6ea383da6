#include "gui/controls/edit/edithistory.h"

namespace gui {

// Takes in a change within the inserted text, or an erasure beside an erased place; false for others.
bool text_change::join(const text_change& next) {
    const std::size_t end = next.place + next.removed.size();
    if (next.place >= place && end <= place + inserted.size()) {
        inserted.replace(next.place - place, next.removed.size(), next.inserted);
        return true;
    }
    if (!inserted.empty() || !next.inserted.empty() || next.place > place || end < place) return false;
    const std::size_t before = place - next.place;
    removed = next.removed.substr(0, before) + removed + next.removed.substr(before);
    place = next.place;
    return true;
}

}  // namespace gui

// Dragging between programs, and between windows of this one: documents, files, pictures.
//
// What is dragged is offered in several kinds, as on the clipboard.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "gui/clipboard.h"
#include "gui/screen.h"

namespace gui {

// Takes what is dragged over a window. `wanted` is the effect that the user asks for by keys, as far as the
// source program allows it. `move` lets that program delete its data: return it only when all has arrived.
class drop_target {
  public:
    virtual ~drop_target() = default;
    virtual drop_effect enter(drop_effect wanted) = 0;
    virtual drop_effect within(drop_effect wanted) = 0;
    virtual void leave() = 0;  // without a drop
    virtual drop_effect drop(drop_effect wanted) = 0;
};

void take_drops(HWND window, std::shared_ptr<drop_target> target);  // null: the window takes none any more

// What is being dragged, for calls from a drop target.
std::vector<std::string> dragged_kinds();
std::optional<std::vector<std::byte>> fetch_dragged(const std::string& media_type);

// Drags from a window until the user releases the left button, and runs messages meanwhile. Returns `none`
// when the user has cancelled it or no window has taken the data; nothing when it could not begin.
// `show_taken` sets the pointer's shape over a window that would take the data; without it that is the arrow.
std::optional<drop_effect> drag(HWND from, std::vector<clipboard_kind> kinds,
                                std::function<void()> show_taken = {});

}  // namespace gui

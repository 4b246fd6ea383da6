// The pictures of a document as they were painted last. They are decoded when somebody first sees them, and
// kept in the size in which the screen shows them.
#pragma once

#include <memory>
#include <vector>

#include "../document/format.h"
#include "draw/painter.h"

namespace rich_text {

class picture_shelf {
  public:
    // False when no decoder knows it. On paper it keeps all its pixels.
    [[nodiscard]] bool paint(draw::painter& on, const draw::rectangle& area,
                             const std::shared_ptr<const inset>& which, bool on_paper);

  private:
    struct kept {
        std::shared_ptr<const inset> of;
        draw::size size;  // in pixels; {} for its own
        std::shared_ptr<const draw::picture> decoded;
    };
    const draw::picture* find(const std::shared_ptr<const inset>& which, draw::size pixels);
    void make_room();

    std::vector<kept> all_;  // the last one was used last
};

}  // namespace rich_text

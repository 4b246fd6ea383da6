// A cache of decoded pictures in the size in which they are shown. Decoding all pictures of a document counts
// against one allowance (win/allowance.h), but each picture only the first time, so that one can scroll up
// and down in a long document for ever.
#pragma once

#include <memory>
#include <vector>

#include "../document/format.h"
#include "draw/painter.h"
#include "win/allowance.h"

namespace rich_text {

class picture_shelf {
  public:
    // Returns false when the picture can't be decoded. On paper it keeps its full resolution.
    [[nodiscard]] bool paint(draw::painter& on, const draw::rectangle& area,
                             const std::shared_ptr<const inset>& which, bool on_paper);

  private:
    struct wanted {
        shared_bytes of;
        draw::size size;  // in pixels; empty: the original size
        bool operator==(const wanted& other) const {
            return of.data() == other.of.data() && size == other.size;
        }
    };
    struct kept {
        wanted which;
        std::shared_ptr<const draw::picture> decoded;
    };
    const draw::picture* find(const wanted& which);
    std::shared_ptr<const draw::picture> decode(const wanted& which);
    void make_room();

    std::vector<kept> all_;  // the last one was used last

    struct seen {
        wanted which;
        bool is_shown;
    };
    std::vector<seen> seen_;
    double scale_ = 0;  // pixels per unit; when it changes, seen_ is cleared
    win::allowance allowance_{0};
};

}  // namespace rich_text

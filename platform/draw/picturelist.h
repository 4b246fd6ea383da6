// The pictures of a list, a tree, tabs or a toolbar: all of one size, and named by their index from 0. One
// may be drawn over another. A picture list belongs to one thread.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "draw/painter.h"
#include "draw/picture.h"

namespace draw {

class picture_list {
  public:
    explicit picture_list(size each) : each_(each) {}

    size each() const { return each_; }
    int count() const { return static_cast<int>(pictures_.size()); }
    bool has(int place) const { return place >= 0 && place < count(); }

    // The pixels that are kept of each picture at most: enough to magnify it on any screen.
    static size enough_for(size each) { return {4 * each.width, 4 * each.height}; }

    // Returns the index of the added picture. It is scaled to `each`; pixels of the key colour are not drawn.
    int add(std::shared_ptr<const picture>, std::optional<colour> key = {});
    bool replace(int place, std::shared_ptr<const picture>, std::optional<colour> key = {});
    bool remove(int place);  // the following ones move up
    void clear() { pictures_.clear(); }

    std::shared_ptr<const picture> at(int place) const;  // null when there is none

    struct options {
        int overlay = -1;  // index of a picture that is drawn over it
        bool grey = false;
        int transparency = 0;
    };
    // Draws the picture and its overlay, as far as the list has them.
    void put(painter&, point, int place, const options&) const;
    void put(painter& on, point where, int place) const { put(on, where, place, options{}); }

  private:
    struct entry {
        std::shared_ptr<const picture> shown;
        std::optional<colour> key;
    };

    size each_;
    std::vector<entry> pictures_;
};

}  // namespace draw

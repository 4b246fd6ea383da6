// The controls that are registered here, in a list of a dialog, where users can register others.
#pragma once

#include <memory>
#include <vector>

#include "com/classes.h"
#include "draw/picture.h"
#include "gui/window.h"

namespace embed {

// The picture that the class names for toolboxes, a file beside its control; null for none.
std::shared_ptr<const draw::picture> toolbox_picture(const com::class_entry& its_class);

class control_list {
  public:
    // `list` is a list view that shows a report.
    void show_in(HWND list);
    void fit();  // to the list's width

    bool is_empty() const { return controls_.empty(); }
    const com::class_entry* chosen() const;

    // Both show messages to the user. `owner` may have been destroyed when they return.
    void register_new(HWND owner);
    void unregister(HWND owner);

  private:
    void fill();

    HWND list_ = nullptr;
    std::vector<com::class_entry> controls_;
};

}  // namespace embed

// The controls that are registered here, in a list of a dialog, where people can register others.
#pragma once

#include <vector>

#include "com/classes.h"
#include "gui/window.h"

namespace embed {

class control_list {
  public:
    // A list view as a report.
    void show_in(HWND list);
    void fit();  // to the list's width

    bool is_empty() const { return controls_.empty(); }
    const com::class_entry* chosen() const;

    // Both ask and tell the user what there is to say. The owner may be gone then.
    void register_new(HWND owner);
    void unregister(HWND owner);

  private:
    void fill();

    HWND list_ = nullptr;
    std::vector<com::class_entry> controls_;
};

}  // namespace embed

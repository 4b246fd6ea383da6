// What list views and tree views share: items with labels, which people edit and type the beginnings of.
#pragma once

#include <array>
#include <string>

#include "gui/control.h"
#include "gui/controls/typeahead.h"

namespace gui {

class label_control : public control {
  public:
    // The picture that lies over those of items with this number; counts from 1 on.
    void set_overlay(int number, int picture);

  protected:
    explicit label_control(HWND window) : control(window), style_(style()) {}

    // While the parent is told of one that goes, or compares, items stay as they are.
    struct hold {
        explicit hold(int& count) : count(count) { ++count; }
        ~hold() { --count; }
        hold(const hold&) = delete;
        int& count;
    };

    bool is(std::uint32_t bits) const { return (style_ & bits) == bits; }
    // The state of an item among others with boxes: an empty one is state picture 1, which all have that had
    // none before. Without boxes they have none again.
    static std::uint32_t with_box(std::uint32_t state, bool has_boxes) {
        const std::uint32_t picture = state >> 12 & 15;
        return picture > 1 ? state : (state & ~0xF000U) | (has_boxes ? 0x1000 : 0);
    }
    int overlay_of(std::uint32_t state) const { return overlays_[state >> 8 & 15] - 1; }
    // Whether what was typed leads to an item.
    bool is_search(char16_t letter) const;

    // A click on the label of the chosen item edits it when no second one follows: the press sets
    // `edits_next_`, the release starts the timer, and the next press stops it.
    void forget_click();
    void edit_after_click();
    bool has_waited(std::uintptr_t timer);  // to edit the label

    // An edit stays over its item, whatever moves that: call `place_edit` when it may have gone elsewhere.
    HWND open_edit() const;  // of a label; null: none
    virtual draw::rectangle edited_label() = 0;
    draw::rectangle room_to_edit(draw::rectangle label, std::u16string_view text) const;
    void place_edit();

    std::uint32_t style_;
    int held_ = 0;  // see `hold`
    bool edits_next_ = false;
    int edited_ = -1;  // the item of the edit

  private:
    std::array<int, 16> overlays_{};  // places from 1 on
};

}  // namespace gui

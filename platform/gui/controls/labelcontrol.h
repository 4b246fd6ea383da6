// What list views and tree views share: items with labels, which the user edits, or finds by typing.
#pragma once

#include <array>

#include "gui/control.h"
#include "gui/controls/typeahead.h"

namespace gui {

// The number of an item. Its control finds it in `all`, and keeps it right while scripts add or remove items.
class followed {
  public:
    followed(std::vector<int*>& all, int number) : all_(all), number_(number) { all_.push_back(&number_); }
    ~followed() { std::erase(all_, &number_); }
    followed(const followed&) = delete;
    operator int() const { return number_; }

  private:
    std::vector<int*>& all_;
    int number_;
};

class label_control : public control {
  public:
    // Sets the picture drawn over those of items with this overlay number, which counts from 1.
    void set_overlay(int number, int picture);

  protected:
    explicit label_control(HWND window) : control(window), style_(style()) {}

    // Keeps the items as they are while the parent is told of a removal, or compares items.
    struct hold {
        explicit hold(int& count) : count(count) { ++count; }
        ~hold() { --count; }
        hold(const hold&) = delete;
        int& count;
    };

    bool is(std::uint32_t bits) const { return (style_ & bits) == bits; }
    // Returns an item's state after check boxes have come or gone. An item without a state picture gets
    // picture 1, the empty box; without boxes that goes again.
    static std::uint32_t with_box(std::uint32_t state, bool has_boxes) {
        const std::uint32_t picture = state >> 12 & 15;
        return picture > 1 ? state : (state & ~0xF000U) | (has_boxes ? 0x1000 : 0);
    }
    int overlay_of(std::uint32_t state) const { return overlays_[state >> 8 & 15] - 1; }
    // Whether a typed letter searches for an item.
    bool is_search(char16_t letter) const;

    // A click on the label of the chosen item edits it when no second one follows: the press sets
    // `edits_next_`, the release starts the timer, and the next press stops it.
    void forget_click();
    void edit_after_click();
    bool has_waited(std::uintptr_t timer);  // whether no second click came; stops the timer

    // Whether the place is so far from that of the press that the pointer drags what was pressed.
    bool is_far(draw::point place) const {
        const draw::point way = place - from_;
        return std::abs(way.x) > drag_distance || std::abs(way.y) > drag_distance;
    }
    // An edit stays over its item: call `place_edit` when the item may have moved.
    HWND open_edit() const;  // of a label; null: none
    virtual draw::rectangle edited_label() = 0;
    draw::rectangle room_to_edit(draw::rectangle label, std::u16string_view text) const;
    void place_edit();

    static constexpr int drag_distance = 4;
    std::uint32_t style_;
    draw::point from_;  // where a button was pressed
    int held_ = 0;      // see `hold`
    bool edits_next_ = false;
    int edited_ = -1;  // the item whose label is edited

  private:
    std::array<int, 16> overlays_{};  // by overlay number: the picture + 1, or 0
};

}  // namespace gui

// What list views and tree views share: items with labels, which people edit and type the beginnings of.
#pragma once

#include <array>
#include <deque>
#include <functional>
#include <string>

#include "gui/control.h"
#include "gui/controls/shownlately.h"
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
    virtual HWND edit(int item) = 0;
    // What tells it from others with its label, as far as it is known when it comes.
    virtual std::u16string mark_of(int item) const = 0;
    // Programs refill a view by removing all items and adding them anew. Call these for each. He goes on in
    // the same one, with its label, or where he had chosen it.
    void edited_goes();
    void chosen_goes(int item, std::u16string_view label);
    void ticked_goes(int item, std::u16string_view label, std::uint32_t box);  // by hand, or not any more
    void item_comes(int item, std::u16string_view label);
    void return_lost();   // as soon as all have come, and have their other texts
    void forget_lost() {  // something else is chosen
        std::erase_if(lost_, [](const lost_item& each) { return !each.box; });
    }
    virtual void for_each_label(const std::function<void(int, std::u16string_view)>&) const = 0;
    // One that only comes when what it lies in opens; -1: there is none.
    virtual int fetch_item(const std::u16string&, const std::u16string&) { return -1; }
    // True when he may have chosen others, too. It is no other choice, so nobody is told.
    virtual bool choose_again(int item) = 0;
    virtual void tick(int item, std::uint32_t box) = 0;

    // As it is painted.
    struct shown_item {
        std::uint32_t born;
        std::u16string label, mark;
        draw::rectangle place;
        bool operator==(const shown_item&) const = default;
    };
    shown_lately<std::vector<shown_item>> shown_lately_;
    // Where what he pressed there stands now, wherever a timer has moved it since; in no item when it has
    // gone.
    draw::point place_pressed(draw::point place);
    virtual shown_item shown(int item) = 0;
    virtual std::uint32_t born(int item) const = 0;
    virtual void come_into_view(int item) = 0;

    std::uint32_t style_;
    int held_ = 0;            // see `hold`
    std::uint32_t born_ = 0;  // so many items until now
    bool edits_next_ = false;
    int edited_ = -1;  // the item of the edit

  private:
    struct lost_item {
        std::u16string label, mark;
        std::uint32_t box;  // the state of what he has ticked; 0: he has chosen it
    };

    std::array<int, 16> overlays_{};  // places from 1 on
    std::deque<lost_item> lost_;
    bool returns_lost_ = false;  // soon
};

}  // namespace gui

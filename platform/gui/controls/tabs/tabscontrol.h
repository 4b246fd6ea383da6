// The object behind tabs. Messages, keys and the pointer stand in tabs.cpp, places and look in tabsview.cpp.
#pragma once

#include <vector>

#include "gui/control.h"
#include "gui/controls/tabs/tabs.h"
#include "gui/theme/theme.h"

namespace gui {

class tabs_control final : public control {
  public:
    using control::control;

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;

    bool choose(int place);
    void set_side(tabs::side where);
    void set_alignment(draw::align where);
    void set_pictures(std::shared_ptr<draw::picture_list> its_pictures);
    const std::shared_ptr<draw::picture_list>& pictures() const { return pictures_; }

  protected:
    void paint(draw::painter&) override;
    void changed() override;

  private:
    static constexpr int none = -1;

    // tabs.cpp
    bool has(int place) const { return place >= 0 && place < static_cast<int>(items_.size()); }
    const tabs::item& at(int place) const { return items_[static_cast<std::size_t>(place)]; }
    bool can_choose(int place) const { return has(place) && at(place).enabled && at(place).visible; }
    std::optional<std::intptr_t> answer_items(std::uint32_t number, std::uintptr_t first,
                                              std::intptr_t second);
    std::optional<std::intptr_t> answer_input(std::uint32_t number, std::uintptr_t first,
                                              std::intptr_t second);
    int insert(int place, const tabs::item& what);
    bool remove(int place);
    int set_chosen(int place);
    bool remove_picture(int picture);
    void press(draw::point place, bool twice);
    bool press_key(std::uintptr_t key);
    int next(int from, int step) const;  // the next tab that can be chosen, or none
    void set_hot(int place);

    // tabsview.cpp
    bool upright() const { return side_ == tabs::side::left || side_ == tabs::side::right; }
    int row_height() const;
    int length_of(const tabs::item&) const;
    void arrange();
    static int last_first(const std::vector<int>& lengths, int room);
    void place_rows(const std::vector<int>& lengths, int room, bool several);
    draw::rectangle place_in_strip(int along, int length, int row) const;
    void show(int place);
    draw::rectangle page() const;  // with its border
    void adjust(RECT& area, bool outwards);
    int hit(draw::point place, std::uint32_t* where = nullptr);
    bool press_arrow(draw::point place);
    void paint_tab(draw::painter& on, int place);
    void paint_title(draw::painter& on, int place, theme::state how);
    void describe(accessible& what, std::intptr_t part) override;

    std::vector<tabs::item> items_;
    std::shared_ptr<draw::picture_list> pictures_;
    tabs::side side_ = tabs::side::top;
    draw::align alignment_ = draw::align::centre;
    int chosen_ = none, hot_ = none, pressed_ = none;

    // Places of the tabs; {} for those that don't show.
    std::vector<draw::rectangle> places_;
    bool arranged_ = false;
    int rows_ = 1;
    int first_ = 0;                 // the first tab that shows, when there is no room for all
    draw::rectangle back_, forth_;  // arrows, when there is no room for all
    bool more_before_ = false, more_behind_ = false;  // tabs that the arrows lead to
};

}  // namespace gui

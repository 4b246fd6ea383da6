// Items that are changed by a click, without an editor: boxes to tick, and radio buttons.
#include "gridlet/definition/shown.h"
#include "gridlet/view/looks.h"
#include "itemkind.h"

namespace gridlet {

namespace {

using gui::theme::part;
using gui::theme::state;

constexpr std::int32_t mark_size = 14;    // the size of a radio button
constexpr std::int32_t choice_mark = 18;  // from the left of a radio button to its text
constexpr std::int32_t choice_gap = 8;    // from a text to the next radio button

value value_of(const placed_item& item) {
    value found;
    if (item.in.of().get_item(item.row, {item.at.column}, buffer::main, false, found) == answer::not_there)
        found.is_null = true;
    return found;
}

// The values for ticked and not ticked: the first two of the column's `values`. When there are fewer, 1 and 0
// stand for each other, and the opposite of another text is the empty text.
std::vector<value_pair> states_of(const element& column) {
    std::vector<value_pair> states = read_pairs(column[property::values]);
    if (states.empty()) states.push_back({u"1", u"1"});
    if (states.size() > 1) return states;
    const std::u16string& ticked = states[0].stored;
    const bool has_word = column.type.type == type::text && ticked != u"1";
    const std::u16string other = ticked == u"0" ? u"1" : has_word ? u"" : u"0";
    states.push_back({other, other});
    return states;
}

class ticked_kind final : public item_kind {
  public:
    constexpr ticked_kind() : item_kind(change::by_press) {}

    bool paint(draw::painter& on, const placed_item& item, const item_look& look) const override {
        const bool is_set = is_ticked(item);
        const std::int32_t side =
            look.on_screen ? gui::theme::size_of(part::check_mark).width : side_on_paper;
        draw::rectangle box = item.at.area.shrunk(item.at.margin, 0);
        if (item.at.align == draw::align::centre)
            box.left = (box.left + box.right - side) / 2;
        else if (item.at.from_right)
            box.left = box.right - side;
        box.right = box.left + side;
        if (look.on_screen)
            gui::theme::paint(on, part::check_mark,
                              *look.on_screen | gui::theme::when(is_set, state::checked), box);
        else
            paint_tick(on, {box.left, (box.top + box.bottom - side) / 2}, is_set, look.ink);
        return true;
    }

    std::optional<bool> ticked(const placed_item& item) const override { return is_ticked(item); }

    std::optional<std::u16string> pressed(const placed_item& item,
                                          std::optional<draw::point>) const override {
        return states_of(*item.at.of)[is_ticked(item)].shown;
    }

    std::vector<value_pair> offers(looks&, const element& column) const override { return states_of(column); }

  private:
    static constexpr int side_on_paper = 11;

    static bool is_ticked(const placed_item& item) {
        return is_stored(states_of(*item.at.of)[0], value_of(item));
    }

    static void paint_tick(draw::painter& on, draw::point corner, bool is_set, draw::colour ink) {
        on.shape(draw::shape_kind::rectangle, draw::rectangle::at(corner, {side_on_paper, side_on_paper}),
                 ink, {});
        const draw::point tick[]{corner + draw::point{2, 5}, corner + draw::point{4, 8},
                                 corner + draw::point{8, 2}};
        if (is_set) on.lines(tick, {ink, 1.5});
    }
};

class marked_kind final : public item_kind {
  public:
    constexpr marked_kind() : item_kind(change::by_press) {}

    std::int32_t width(const element& column, type its_type, const draw::font& font) const override {
        std::int32_t all = 0;
        for (const value_pair& each : read_pairs(column[property::values]))
            all += choice_mark + font.width(each.shown) + choice_gap;
        return all ? all : item_kind::width(column, its_type, font);
    }

    // On paper only the text of the chosen value is printed.
    bool paint(draw::painter& on, const placed_item& item, const item_look& look) const override {
        if (!look.on_screen) return false;
        const std::vector<value_pair> pairs = read_pairs((*item.at.of)[property::values]);
        const std::vector<draw::rectangle> places = places_of(item.at, pairs);
        const auto inside = on.clip(item.at.area);
        const value now = value_of(item);
        const draw::text_options options =
            in_middle(item.at.from_right ? draw::align::right : draw::align::left, item.at.from_right);
        for (std::size_t i = 0; i < pairs.size(); ++i) {
            draw::rectangle mark = places[i], text = places[i];
            if (item.at.from_right) {
                mark.left = mark.right - mark_size;
                text.right -= choice_mark;
            } else {
                mark.right = mark.left + mark_size;
                text.left += choice_mark;
            }
            const state how = *look.on_screen | gui::theme::when(is_stored(pairs[i], now), state::checked);
            gui::theme::paint(on, part::radio_mark, how, mark);
            on.write(text, pairs[i].shown, *draw::find_font(item.at.font), look.ink, options);
        }
        return true;
    }

    // The space key chooses the next value.
    std::optional<std::u16string> pressed(const placed_item& item,
                                          std::optional<draw::point> place) const override {
        const std::vector<value_pair> pairs = read_pairs((*item.at.of)[property::values]);
        if (pairs.empty()) return {};
        if (!place) {
            const value now = value_of(item);
            const auto chosen =
                std::ranges::find_if(pairs, [&](const auto& each) { return is_stored(each, now); });
            return (chosen == pairs.end() || chosen + 1 == pairs.end() ? pairs.front() : chosen[1]).shown;
        }
        const std::vector<draw::rectangle> places = places_of(item.at, pairs);
        for (std::size_t i = 0; i < places.size(); ++i)
            if (place->x >= places[i].left && place->x < places[i].right) return pairs[i].shown;
        return {};
    }

  private:
    // The areas of the radio buttons with their texts.
    static std::vector<draw::rectangle> places_of(const element_place& item,
                                                  const std::vector<value_pair>& pairs) {
        const auto font = draw::find_font(item.font);
        std::vector<draw::rectangle> places;
        std::int32_t left = item.area.left + item.margin;
        for (const value_pair& each : pairs) {
            const std::int32_t right = left + choice_mark + font->width(each.shown) + choice_gap;
            places.push_back({left, item.area.top, right, item.area.bottom});
            if (item.from_right) {
                const std::int32_t both = item.area.left + item.area.right;
                places.back() = {both - right, item.area.top, both - left, item.area.bottom};
            }
            left = right;
        }
        return places;
    }
};

}  // namespace

const item_kind& ticked_items() {
    static constexpr ticked_kind kind;
    return kind;
}

const item_kind& marked_items() {
    static constexpr marked_kind kind;
    return kind;
}

}  // namespace gridlet

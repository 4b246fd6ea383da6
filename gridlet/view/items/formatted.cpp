// Items with formatted texts. They are stored as plain text as long as nothing is formatted.
#include "gridlet/operations/contents.h"
#include "gridlet/view/looks.h"
#include "gui/controls/edit/edit.h"
#include "itemkind.h"

namespace gridlet {

namespace {

class formatted_kind final : public item_kind {
  public:
    constexpr formatted_kind() : item_kind(change::by_field) {}

    std::optional<std::u16string> text(looks& in, const element&, const value& item) const override {
        if (item.is_null || item.type != type::text || !is_formatted(item.text)) return {};
        rich_text::engine* const engine = in.of().host().rich_text();
        return engine ? std::optional(engine->read(item.text, {})->words()) : std::nullopt;
    }

    std::int32_t width(const element&, type, const draw::font& font) const override {
        return longest_text * font.average_width();
    }

    bool paint(draw::painter& on, const placed_item& item, const item_look& look) const override {
        value stored;
        if (item.in.of().get_item(item.row, {item.at.column}, buffer::main, false, stored) < 0) return false;
        const auto shown = item.in.formatted_text(stored.text, item.at.font);
        if (!shown) return false;
        const std::int32_t margin = item.at.margin;
        shown->paint(on, item.at.area.shrunk(margin, margin / 2), look.ink);
        return true;
    }

    HWND make_window(HWND view, const placed_item& item) const override {
        // The library that this loads registers the kind of window.
        if (!item.in.of().host().rich_text()) return nullptr;
        return make_editor(view, item, rich_text::gridlet_kind, ES_MULTILINE);
    }

    draw::size least_room() const override { return {260, 90}; }

    editor_event event_of(std::uint16_t code) const override {
        return code == static_cast<std::uint16_t>(rich_text::told::other_format) ? editor_event::other_format
                                                                                 : item_kind::event_of(code);
    }
};

}  // namespace

const item_kind& formatted_items() {
    static constexpr formatted_kind kind;
    return kind;
}

}  // namespace gridlet

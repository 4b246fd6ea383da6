// Items with documents. They show a sheet of paper; a double click opens the document in the database.
#include "draw/painter.h"
#include "itemkind.h"

namespace gridlet {

namespace {

class document_kind final : public item_kind {
  public:
    constexpr document_kind() : item_kind(change::by_field) {}

    std::optional<std::u16string> text(looks&, const element&, const value&) const override { return u""; }
    std::int32_t width(const element&, type, const draw::font&) const override { return sheet.width; }

    // Draws a sheet with a folded corner and some lines.
    bool paint(draw::painter& on, const placed_item& item, const item_look& look) const override {
        const draw::rectangle& room = item.at.area;
        const draw::rectangle page = draw::rectangle::at(
            {room.left + (room.width() - sheet.width) / 2, room.top + (room.height() - sheet.height) / 2},
            sheet);
        const int fold = page.right - 5, below = page.top + 4;
        on.line({page.left, page.top}, {fold, page.top}, look.ink);
        on.line({fold, page.top}, {page.right - 1, below}, look.ink);
        on.line({page.right - 1, below}, {page.right - 1, page.bottom - 1}, look.ink);
        on.line({page.right - 1, page.bottom - 1}, {page.left, page.bottom - 1}, look.ink);
        on.line({page.left, page.bottom - 1}, {page.left, page.top}, look.ink);
        for (int line = below + 2; line < page.bottom - 2; line += 3)
            on.line({page.left + 3, line}, {page.right - 4, line}, look.ink);
        return true;
    }

  private:
    static constexpr draw::size sheet{13, 16};
};

}  // namespace

const item_kind& document_items() {
    static constexpr document_kind kind;
    return kind;
}

}  // namespace gridlet

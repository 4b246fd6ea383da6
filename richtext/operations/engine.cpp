// The interface of the library for Gridlets.
#include "../document/texts.h"
#include "../formats/storedtext.h"
#include "../layout/layout.h"
#include "../letters/rowletters.h"
#include "../view/letterformat.h"
#include "control.h"
#include "gui/theme/theme.h"

namespace rich_text {

namespace {

// Keeps the layout for the last width.
class text_of_item final : public shown_text {
  public:
    text_of_item(std::u16string_view stored, const text_format& usual)
        : contents_(read_stored(stored, {.usual = usual})),
          words_(text_of(contents_.of(band::body), all_of(contents_.of(band::body)))) {}

    const std::u16string& words() const override { return words_; }
    std::int32_t height(std::int32_t width) const override {
        return (laid_out(width).area().height + units_per_pixel - 1) / units_per_pixel;
    }
    void paint(draw::painter& on, const draw::rectangle& area, draw::colour ink) const override {
        const auto inside = on.clip(area);
        const auto moved = on.move_origin(area.corner());
        const auto units = on.scale(96.0 / units_per_inch, 96.0 / units_per_inch);
        painted_look look;
        look.text = ink;
        if (ink.brightness() > 127) look.ground = gui::theme::colours().window;
        laid_out(area.width())
            .paint(on, {0, 0, area.width() * units_per_pixel, area.height() * units_per_pixel}, look);
    }

  private:
    const layout& laid_out(std::int32_t width) const {
        const layout_options wanted{.width = std::max(width, 1) * units_per_pixel};
        if (!layout_)
            layout_ = std::make_unique<layout>(contents_, wanted);
        else if (layout_->options() != wanted)
            layout_->lay_out(wanted);
        return *layout_;
    }

    const contents contents_;
    const std::u16string words_;
    mutable std::unique_ptr<layout> layout_;
};

class library_engine final : public engine {
  public:
    std::shared_ptr<const shown_text> read(std::u16string_view stored,
                                           const draw::font_request& font) override {
        return std::make_shared<text_of_item>(stored, with_font({}, *draw::find_font(font)));
    }
    std::int32_t alignment(HWND window) override { return RTC_GetAlignment(window); }
    std::int32_t set_alignment(HWND window, std::int32_t wanted) override {
        return RTC_SetAlignment(window, wanted);
    }

    HWND open_letter(HWND over, std::u16string_view document, rows& from, painting above) override {
        creation_block how;
        set_usual(how);
        how.is_read_only = how.headers_and_footers = how.horizontal_scroll_bar = 1;
        how.pop_up_menu = 0;
        const HWND made = CreateWindowExW(0, control_kind, u"", WS_CHILD | WS_VISIBLE, 0, 0, 0, 0, over,
                                          nullptr, nullptr, &how);
        if (rich_control* const control = control_of(made)) {
            control->replace_all(read_stored(document, {.usual = control->edited().usual()}));
            control->letters().share(from.shared_from_this());
            control->paint_above(std::move(above));
        }
        return made;
    }
    std::vector<field_place> fields(HWND letter) override {
        const rich_control* const control = control_of(letter);
        return control ? control->fields() : std::vector<field_place>();
    }
    void scroll_to_field(HWND letter, std::u16string_view name) override {
        if (rich_control* const control = control_of(letter)) control->scroll_to_field(name);
    }
    std::unique_ptr<row_letters> letters(std::u16string_view document, rows& from) override {
        const text_format usual = with_font({}, *gui::theme::usual_font());
        return std::make_unique<laid_out_letters>(read_stored(document, {.usual = usual}),
                                                  from.shared_from_this());
    }
};

}  // namespace

}  // namespace rich_text

rich_text::engine* rich_text_engine() {
    static rich_text::library_engine the_engine;
    return &the_engine;
}

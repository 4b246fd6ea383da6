// The document as the control shows it. It shares most paragraphs with the document itself. But input fields
// may show their names instead of their data, and text that an input method is still composing is at the
// caret.
//
// All places that the functions take and return are those of the document.
#pragma once

#include <optional>
#include <string_view>

#include "../document/document.h"
#include "../layout/layout.h"

namespace rich_text {

class shown_document {
  public:
    explicit shown_document(const document& of) : of_(of) { take_all(); }

    void lay_out(const layout_options& options);
    // These return the area to repaint.
    draw::rectangle follow(const change& made);
    // An empty text ends the composing.
    draw::rectangle compose(band in, place where, std::u16string_view text);

    void show_names(bool shows);

    const layout& papers() const { return layout_; }  // only for questions without a place in the text
    draw::rectangle caret(band in, place where, std::size_t page) const;
    place place_at(band in, draw::point at, std::size_t page, draw::nearest wanted) const;
    std::optional<place> place_beside_line(band in, place where, bool below, std::int32_t x) const;
    std::size_t line_of(band in, place where) const { return layout_.line_of(in, to_shown(in, where)); }
    range line(band in, std::size_t number) const;
    void paint(draw::painter& on, const draw::rectangle& part, const painted_look& look) const;

  private:
    struct composed_text {
        band in = band::body;
        place at;  // in the shown text
        std::size_t length = 0;
    };

    void take_all();
    paragraph_pointer shown(const paragraph_pointer& of) const;
    draw::rectangle show_again(band in, std::size_t from, std::size_t removed, std::size_t added);
    bool is_composed(band in, std::size_t paragraph) const {
        return composed_ && composed_->in == in && composed_->at.paragraph == paragraph;
    }
    place to_shown(band in, place where) const;
    place from_shown(band in, place where) const;

    const document& of_;
    bool shows_names_ = false;
    std::optional<composed_text> composed_;
    contents contents_;
    layout layout_{contents_};
};

}  // namespace rich_text

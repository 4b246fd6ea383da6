// The lines of an edit's text: where each begins, how long and wide it is. After a change only the
// paragraphs that it touches are measured again.
#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "draw/text.h"

namespace gui {

class edit_lines {
  public:
    struct shape {
        std::shared_ptr<const draw::font> font;
        draw::text_options options;
        std::vector<int> stops;  // of tabs, in pixels
        int width = 0;           // where lines are wrapped; 0: only where the text says so

        bool operator==(const shape&) const;
    };
    // Answers whether all lines had to be measured anew.
    bool set_shape(shape its_shape, std::u16string_view text);
    void rebuild(std::u16string_view text);
    // `text` has `inserted` units at `place`, where `removed` ones stood before.
    void replaced(std::u16string_view text, std::size_t place, std::size_t removed, std::size_t inserted);

    std::size_t count() const { return lines_.size(); }
    const draw::text_line& operator[](std::size_t line) const { return lines_[line]; }
    std::size_t at(std::size_t position) const;  // the line that a position belongs to
    // Whether the next line goes on where this one was wrapped.
    bool wraps(std::size_t line) const;
    int widest() const;  // the width of the widest line
    const draw::text_options& options() const { return shape_.options; }

  private:
    static constexpr int unknown = -1;
    std::vector<draw::text_line> measure(std::u16string_view text) const;

    shape shape_;
    std::vector<draw::text_line> lines_{{0, 0, 0}};
    mutable int widest_ = unknown;
};

}  // namespace gui

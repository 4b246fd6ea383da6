// A print job as scripts use it, with a cursor that moves from line to line, numbered fonts, and places in
// display units from the corner of the printable area. Its first output makes it one of pages or of raw
// bytes.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "draw/painter.h"
#include "gui/dialogs.h"

namespace desktop {

class printed_job {
  public:
    // Returns null when there is no printer, or when the file can't be written.
    static std::unique_ptr<printed_job> open(std::u16string_view title, const gui::printer_choice& choice);

    // In display units. A value below 0 stands for the cursor's.
    struct place {
        std::int32_t x, y;
    };
    struct box {
        std::int32_t x, y, width, height;
    };

    // These return false in a job of raw bytes.
    bool write_line(std::u16string_view text);  // breaks a text that is too long into several lines
    bool write(std::u16string_view text, place where = {-1, -1});
    bool move_to(std::int32_t x);
    bool next_page();
    bool line(place from, place to, std::int32_t thickness);
    bool shape(draw::shape_kind kind, const box& where, place corner, std::int32_t thickness);
    // Width or height 0 stands for the picture's own.
    bool put(const draw::picture& picture, const box& where);
    // Prints what `paint` draws in an area of `from` pixels.
    bool put(draw::size from, const box& where, const std::function<void(draw::painter&)>& paint);

    // Prints what `paint` draws on a page of its own, in pixels from the corner of the printable area.
    bool put_page(const std::function<void(draw::painter&)>& paint);
    draw::size pixels_on_page() const;

    bool send(std::string_view bytes);

    std::int32_t x() const;
    std::int32_t y() const;
    std::int32_t width_of(std::u16string_view text) const;
    std::int32_t line_height() const;

    void define_font(std::int32_t number, std::shared_ptr<const draw::font> font) {
        fonts_[number] = std::move(font);
    }
    bool use_font(std::int32_t number);  // 0 is the font that a job begins with
    std::int32_t font_in_use() const { return font_; }
    void set_spacing(double lines) { spacing_ = lines; }
    static std::shared_ptr<const draw::font> find_font(draw::font_request request, std::int32_t size);

    [[nodiscard]] bool close() { return job_->close(); }

  private:
    explicit printed_job(std::unique_ptr<draw::print_job> job, const gui::printer_choice& choice);

    bool draws();
    bool is_wanted() const { return number_ >= first_page_ && (!last_page_ || number_ <= last_page_); }
    draw::painter& page();
    draw::rectangle on_page(const box& where) const;
    draw::point on_page(place where) const;
    const draw::font& font() const { return *fonts_.at(font_); }
    void write_here(std::u16string_view text);
    void break_line();

    std::unique_ptr<draw::print_job> job_;
    int number_ = 1, first_page_, last_page_;  // pages outside this range aren't printed
    std::unique_ptr<draw::picture> nothing_;
    std::unique_ptr<draw::painter> nowhere_;
    bool is_touched_ = false, is_full_ = false;  // the present page has contents; it is complete
    draw::rectangle room_;
    draw::point cursor_;  // in units of the page, from the corner of the printable area
    std::map<std::int32_t, std::shared_ptr<const draw::font>> fonts_;
    std::int32_t font_ = 0;
    double spacing_ = 1;
    enum class content : unsigned char { none, pages, raw } content_ = content::none;
};

}  // namespace desktop

// Fonts and styles of .doc files. A style may be based on another one.
#pragma once

#include "look.h"

namespace rich_text::binary {

struct style {
    letter_look letters;
    paragraph_look paragraph;
    // Only for character styles:
    std::uint32_t base = 0;
    std::string_view letter_changes;
};

class style_table {
  public:
    style_table(const file& from, const text_format& usual);

    const style& operator[](std::size_t number) const { return number < all_.size() ? all_[number] : plain_; }
    const binary::faces& faces() const { return faces_; }
    // Applies a character style to letters that look like `around`.
    void apply_letters(letter_look& to, std::uint32_t number, const letter_look& around, int depth = 0) const;

  private:
    struct definition {
        std::uint32_t base;
        std::string_view paragraph, letters;
        bool is_read = false;
    };

    void read_faces(std::string_view fonts, const face_name& usual);
    std::vector<definition> definitions_in(std::string_view styles) const;
    void resolve(std::vector<definition>& from, std::size_t number, int depth);

    binary::faces faces_;
    style plain_;
    std::vector<style> all_;
};

}  // namespace rich_text::binary

// Reads .doc files.
#pragma once

#include <map>

#include "lists.h"
#include "pictures.h"
#include "styles.h"

namespace rich_text::binary {

class reader {
  public:
    reader(const file& from, const reading& how);

    contents read();

  private:
    struct field {
        std::u16string code, form_name;
        bool has_result = false, is_open = false, counts = false;
        std::shared_ptr<const inset> number;  // until it is put into the text
    };
    struct shape {
        std::uint32_t id;
        std::int32_t width, height;
    };

    story_builder& text() { return builders_[static_cast<std::size_t>(in_)]; }

    void find_notes(table places, table texts, section in);
    void find_shapes();
    void read_sections();
    void read_bands();

    void read(stretch where);
    void put_list_mark(std::size_t letter);
    void end_paragraph(std::size_t mark);
    paragraph_look look_of_paragraph(std::size_t mark);
    const letter_look& look_of_letter(std::size_t letter, std::uint32_t style);

    void put_letters(std::size_t begin, std::size_t end, std::uint32_t style);
    void put_special(std::size_t letter, const letter_look& look);
    void put(std::u16string_view letters, const letter_look& look);
    void put_picture(const letter_look& look);
    std::shared_ptr<const inset> counted(std::shared_ptr<const inset> made);
    void put_shape(std::size_t letter, const letter_look& look);
    void put_note(std::size_t letter);
    void begin_result(const letter_look& look);
    void end_field(const letter_look& look);

    const file& file_;
    const reading& how_;
    contents done_;
    std::array<story_builder, all_bands.size()> builders_;
    band in_ = band::body;
    style_table styles_;
    list_table lists_;
    shape_pictures shape_pictures_;

    std::map<std::size_t, bool> sections_;  // whether each section begins a page, by its first letter
    std::map<std::size_t, stretch> notes_;  // by the letter that refers to them
    std::map<std::size_t, shape> shapes_;
    std::map<std::uint32_t, stretch> boxes_;  // by shape
    std::map<std::uint32_t, std::shared_ptr<const inset>> pictures_;
    std::vector<field> fields_;
    std::size_t open_codes_ = 0;  // number of fields whose result has not begun
    paragraph_look paragraph_;    // the format of the current paragraph
    // Limits for damaged files, which may refer to the same texts again and again.
    std::size_t letters_left_, picture_bytes_left_;

    const format_run* last_run_ = nullptr;  // cached by look_of_letter()
    std::uint32_t last_style_ = 0;
    letter_look last_look_;
    bool in_note_ = false, note_began_ = false, in_box_ = false, box_in_cell_ = false, begins_page_ = false;
};

}  // namespace rich_text::binary

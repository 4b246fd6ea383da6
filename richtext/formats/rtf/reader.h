// Reads RTF in one pass. Each group in braces starts with the formats of the one around it. The effects of
// control words are in words.cpp, tablewords.cpp and destinations.cpp.
#pragma once

#include <unordered_map>

#include "../codepages.h"
#include "../letters.h"
#include "scanner.h"

namespace rich_text::rtf {

// Where the text of a group goes.
enum class target : std::uint8_t {
    story,
    nowhere,
    groups_alone,  // only text in inner groups is read
    fonts,
    colours,
    picture,        // as hexadecimal digits
    instruction,    // of a field
    form_name,      // the name of a form field
    page_number,    // replaced by the page number, in the format of the first letter
    property_name,  // of a shape's property
};

struct font {
    face_name face;
    std::shared_ptr<const code_page> letters;  // null for symbol fonts
};

struct group {
    text_format format;
    script_format complex, asian;
    const font* letters = nullptr;
    paragraph_format paragraph;
    tab_stop next_tab;  // collects kind and leader until the word for its position
    target to = target::story;
    std::int32_t replacements = 1;  // how many letters after \u are for programs without Unicode
    bool in_table = false, is_hidden = false;
    bool is_note = false;                     // a note, put into the line in brackets
    bool is_in_cell = false;                  // the text of a box in a cell
    bool is_list_mark = false;                // a list's number or bullet, in the paragraph's format
    script told = script::western;            // the script that words such as \af set
    void (*at_end)(class reader&) = nullptr;  // called when this group ends; not inherited
};

struct open_field {
    target around = target::story;
    std::u16string instruction, form_name;
    bool has_result = false, is_open = false;
    std::shared_ptr<const inset> number;  // the page number, until it is put into the text
};

struct picture {
    enum class kind : std::uint8_t { file, bitmap, metafile, unknown } is = kind::unknown;
    std::string bytes;
    int half = -1;  // the first digit of a byte; -1: none
    std::int32_t goal_width = 0, goal_height = 0, scale_across = 100, scale_down = 100;
};

struct row_definition {
    table_row row;
    std::vector<table_cell> cells;
    std::vector<bool> joined;  // merged with the cell before
    table_cell next;
    bool next_joined = false;
    std::int32_t edge = 0;  // the right edge of the last cell
};

// The state of the reader, which control words change.
class reader {
  public:
    reader(std::string_view bytes, const reading& how) : how(how), done(how.usual), scanner_(bytes) {
        done.page = how.page;
    }

    std::optional<contents> read();

    group& top() { return groups.back(); }
    story_builder& story() { return builders[static_cast<std::size_t>(in)]; }
    text_format plain() const;  // the format after \plain
    std::shared_ptr<const code_page> page(std::uint32_t number);
    draw::colour colour(std::int32_t number) const;
    const font* find_font(std::int32_t number) const;  // null when there is none

    void put(std::u16string_view text);
    void put_letter(char16_t letter);  // unless it is a replacement for \u
    void put_unicode(std::int32_t number);
    void end_paragraph();

    const reading how;
    contents done;  // without the body
    std::array<story_builder, all_bands.size()> builders;
    band in = band::body;
    std::vector<group> groups;

    std::unordered_map<std::int32_t, font> fonts;
    std::int32_t usual_font = 0, told_font = 0;  // told_font: the current one in the font table
    std::u16string font_name;
    std::uint32_t usual_page = 1252;
    std::vector<draw::colour> colours;
    draw::colour next_colour = draw::transparent;

    std::vector<open_field> fields;
    rtf::picture picture;
    row_definition row;
    border* told_border = nullptr;  // the border that the next words describe
    text_format list_format;
    std::u16string property_name;
    bool list_mark_began = false, note_began = false;
    bool begins_page = false;      // for the next paragraph
    bool in_first_section = true;  // only its page setup and headers are used

  private:
    void read(const token& next);
    void begin_group();
    void end_group();
    void read_word(const token& word);
    void read_symbol(char symbol);
    void read_letters(std::string_view bytes);
    void flush();
    void put_in_story(std::u16string_view text);

    scanner scanner_;
    std::string letters_;            // not yet decoded
    std::int32_t replacements_ = 0;  // letters still to be skipped after \u
    bool is_optional_ = false;       // after \*: an unknown group is skipped
    bool has_ended_ = false;
    std::unordered_map<std::uint32_t, std::shared_ptr<const code_page>> pages_;
};

struct word {
    enum class kind : std::uint8_t { format, letter, destination };

    std::int32_t usual;  // the number when the word has none
    void (*read)(reader&, std::int32_t number);
    kind is = kind::format;
};
using word_table = std::vector<std::pair<std::string_view, word>>;

const word_table& letter_words();
const word_table& underline_words();
const word_table& paragraph_words();
const word_table& table_words();
const word_table& picture_words();
const word_table& destinations();
const word_table& document_words();

void add_digits(picture& to, std::string_view digits);
// Returns null when the picture is empty or unreadable.
std::shared_ptr<const inset> finish(picture& read);

// Converts twips to units, and limits the length.
std::int32_t length_of(std::int32_t twips);

}  // namespace rich_text::rtf

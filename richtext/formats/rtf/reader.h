// Reads RTF in one pass. Each group in braces begins with the formats of the one around it. What the words do
// stands in words.cpp, tablewords.cpp and destinations.cpp.
#pragma once

#include <unordered_map>

#include "../codepages.h"
#include "../letters.h"
#include "scanner.h"

namespace rich_text::rtf {

// Where text goes.
enum class target : std::uint8_t {
    story,
    nowhere,
    groups_alone,  // what stands in groups within it
    fonts,
    colours,
    picture,        // as hexadecimal digits
    instruction,    // of a field
    form_name,      // of one that people fill in
    page_number,    // which has the format of the first letter that stands there
    property_name,  // of a shape
};

struct font {
    face_name face;
    std::shared_ptr<const code_page> letters;  // null for symbols
};

struct group {
    text_format format;
    script_format complex, asian;
    const font* letters = nullptr;
    paragraph_format paragraph;
    tab_stop next_tab;  // its kind and leader are told before its place
    target to = target::story;
    std::int32_t replacements = 1;  // letters behind \u, for those who don't know it
    bool in_table = false, is_hidden = false;
    bool is_note = false;                     // which stands in the line
    bool is_in_cell = false;                  // text of a box, whatever its paragraphs say
    bool is_list_mark = false;                // a number or bullet, which looks like the paragraph
    script told = script::western;            // what words as \af are about
    void (*at_end)(class reader&) = nullptr;  // of this one alone
};

struct open_field {
    target around = target::story;
    std::u16string instruction, form_name;
    bool has_result = false, is_open = false;
    std::shared_ptr<const inset> number;  // of pages, until it stands in the text
};

struct picture {
    enum class kind : std::uint8_t { file, bitmap, metafile, unknown } is = kind::unknown;
    std::string bytes;
    int half = -1;  // the first digit of a byte, if it has been read
    std::int32_t goal_width = 0, goal_height = 0, scale_across = 100, scale_down = 100;
};

struct row_definition {
    table_row row;
    std::vector<table_cell> cells;
    std::vector<bool> joined;  // with the cell before
    table_cell next;
    bool next_joined = false;
    std::int32_t edge = 0;  // where the last one ends
};

// The whole state, for the words.
class reader {
  public:
    reader(std::string_view bytes, const reading& how) : how(how), done(how.usual), scanner_(bytes) {
        done.page = how.page;
    }

    std::optional<contents> read();

    group& top() { return groups.back(); }
    story_builder& story() { return builders[static_cast<std::size_t>(in)]; }
    text_format plain() const;  // what \plain goes back to
    std::shared_ptr<const code_page> page(std::uint32_t number);
    draw::colour colour(std::int32_t number) const;
    const font* find_font(std::int32_t number) const;  // null when there is none

    void put(std::u16string_view text);
    void put_letter(char16_t letter);  // may be a replacement
    void put_unicode(std::int32_t number);
    void end_paragraph();

    const reading how;
    contents done;  // all but the body
    std::array<story_builder, all_bands.size()> builders;
    band in = band::body;
    std::vector<group> groups;

    std::unordered_map<std::int32_t, font> fonts;
    std::int32_t usual_font = 0, told_font = 0;  // the latter in the table of fonts
    std::u16string font_name;
    std::uint32_t usual_page = 1252;
    std::vector<draw::colour> colours;
    draw::colour next_colour = draw::transparent;

    std::vector<open_field> fields;
    rtf::picture picture;
    row_definition row;
    border* told_border = nullptr;  // of the cell that is defined
    text_format list_format;
    std::u16string property_name;
    std::int32_t shape_width = 0, shape_height = 0;
    bool list_mark_began = false, note_began = false;
    bool begins_page = false;      // the next paragraph
    bool in_first_section = true;  // whose paper and headers count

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
    std::string letters_;            // not decoded yet
    std::int32_t replacements_ = 0;  // that are left to be passed over
    bool is_optional_ = false;       // what begins with \* may be passed over
    bool has_ended_ = false;
    std::unordered_map<std::uint32_t, std::shared_ptr<const code_page>> pages_;
};

struct word {
    enum class kind : std::uint8_t { format, letter, destination };

    std::int32_t usual;  // when it has no number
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
// Null when there is nothing in it.
std::shared_ptr<const inset> finish(picture& read);

// Twips become units. No document has a length beyond this.
std::int32_t length_of(std::int32_t twips);

}  // namespace rich_text::rtf

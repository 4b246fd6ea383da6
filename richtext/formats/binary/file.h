// The structure of a .doc file: the text in pieces, and format changes for ranges of its bytes.
#pragma once

#include <string>
#include <vector>

#include "../bytes.h"

namespace rich_text::binary {

// The file's tables, by their index in its table of contents.
enum class table : std::size_t {
    styles = 1,
    note_places = 2,
    note_texts = 3,
    sections = 6,
    bands = 11,
    letter_formats = 12,
    paragraph_formats = 13,
    fonts = 15,
    pieces = 33,
    shape_places = 40,
    end_note_places = 46,
    end_note_texts = 47,
    drawings = 50,
    box_texts = 56,
    lists = 73,
    used_lists = 74,
};

// The parts of the text, in their order.
enum class section : std::size_t { body, notes, bands, macros, remarks, end_notes, boxes, band_boxes };

struct format_run {
    std::uint32_t begin = 0, end = 0;  // offsets in the file
    std::uint32_t style = 0;           // only for paragraphs
    std::string_view changes;
};

struct stretch {  // part of the text, [begin, end)
    std::size_t begin = 0, end = 0;
};

class file {
  public:
    // Returns false when the file is no .doc file, or is damaged, encrypted or too old.
    [[nodiscard]] bool open(std::string_view bytes);

    const std::u16string& text() const { return text_; }
    stretch text_of(section which) const;
    std::string_view main() const { return main_; }
    std::string_view data() const { return data_; }
    std::string_view table_of(table which) const;
    std::string_view behind(std::string_view table) const;  // returns all that follows the table

    // Returns the offset of a letter in the file.
    std::uint32_t byte_of(std::size_t letter) const;
    // Returns the end of the letters that are contiguous in the file and have the same format.
    std::size_t end_of_run(std::size_t letter) const;
    // Null when there is no format at this offset.
    const format_run* letter_format_at(std::uint32_t byte) const { return find(letter_formats_, byte); }
    const format_run* paragraph_format_at(std::uint32_t byte) const { return find(paragraph_formats_, byte); }

  private:
    struct piece {
        std::size_t begin, end;
        std::uint32_t byte;
        bool is_wide;
    };

    const piece* piece_at(std::size_t letter) const;
    [[nodiscard]] bool read_pieces();
    std::vector<format_run> read_formats(table which) const;
    static const format_run* find(const std::vector<format_run>& in, std::uint32_t byte);

    std::string main_, table_, data_;
    std::u16string text_;
    std::vector<piece> pieces_;
    std::vector<format_run> letter_formats_, paragraph_formats_;
};

// A table of n entries for parts of the text: n + 1 positions, followed by entries of `size` bytes.
class place_table {
  public:
    place_table(std::string_view bytes, std::size_t size)
        : bytes_(bytes), size_(size), count_(bytes.size() < 4 ? 0 : (bytes.size() - 4) / (size + 4)) {}

    std::size_t count() const { return count_; }
    std::uint32_t begin(std::size_t number) const { return number_at(bytes_, number * 4, 4); }
    std::uint32_t end(std::size_t number) const { return begin(number + 1); }
    std::string_view operator[](std::size_t number) const {
        return part_of(bytes_, (count_ + 1) * 4 + number * size_, size_);
    }

  private:
    std::string_view bytes_;
    std::size_t size_, count_;
};

// Calls `take` with the code and the data of each format change.
template <class Take>
void for_changes(std::string_view changes, Take take) {
    constexpr std::uint32_t table_definition = 0xD608, tabs = 0xC615;
    constexpr std::size_t sizes[] = {1, 1, 2, 4, 2, 2, 0, 3};
    while (changes.size() > 2) {
        const std::uint32_t code = number_at(changes, 0, 2);
        changes.remove_prefix(2);
        std::size_t size = sizes[code >> 13], before = 0;
        if (code == table_definition) {
            before = 2;
            size = std::max<std::size_t>(number_at(changes, 0, 2), 1) - 1;
        } else if (size == 0) {
            before = 1;
            size = number_at(changes, 0, 1);
            const std::size_t removed = number_at(changes, 1, 1);
            if (code == tabs && size == 255)
                size = 2 + removed * 4 + number_at(changes, 2 + removed * 4, 1) * 3;
        }
        take(code, part_of(changes, before, size));
        changes.remove_prefix(std::min(before + size, changes.size()));
    }
}

}  // namespace rich_text::binary

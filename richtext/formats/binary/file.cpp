/*
 * Takes the streams out of a compound file and builds from them the text and sorted lists of
 * format runs. open() has to succeed before the lookups are used. A letter's index leads through
 * its piece to a byte offset in the main stream, and this offset to the run with its format. The
 * runs hold views into the main stream, which therefore must stay unchanged.
 */
#include "file.h"

#include "../codepages.h"
#include "shr/compound.h"

namespace rich_text::binary {

namespace {

constexpr std::size_t page_size = 512, contents_place = 154, lengths_place = 76;

}  // namespace

bool file::open(std::string_view bytes) {
    constexpr std::uint32_t is_document = 0xA5EC, first_version = 0xC1;
    constexpr std::uint32_t is_encrypted = 0x100, has_second_table = 0x200;
    const auto root = shr::read_compound(bytes);
    const auto take = [&](std::u16string_view name) {
        const auto found = root ? root->find(name) : nullptr;
        return found && !found->is_folder ? std::move(found->bytes) : std::string();
    };
    main_ = take(u"WordDocument");
    const std::uint32_t flags = number_at(main_, 10, 2);
    if (number_at(main_, 0, 2) != is_document || number_at(main_, 2, 2) < first_version ||
        flags & is_encrypted)
        return false;
    // A flag tells which of two table streams is in use. It has to be loaded before read_pieces()
    // and read_formats(), which find their tables in it.
    table_ = take(flags & has_second_table ? u"1Table" : u"0Table");
    data_ = take(u"Data");
    if (!read_pieces()) return false;
    letter_formats_ = read_formats(table::letter_formats);
    paragraph_formats_ = read_formats(table::paragraph_formats);
    return true;
}

stretch file::text_of(section which) const {
    // Sections follow each other, so one begins at the sum of the lengths before it: with lengths
    // 100, 20 and 30, the third is [120, 150). Both ends are limited to the text that was read.
    std::size_t begin = 0;
    for (std::size_t each = 0; each < static_cast<std::size_t>(which); ++each)
        begin += number_at(main_, lengths_place + each * 4, 4);
    const std::size_t size = number_at(main_, lengths_place + static_cast<std::size_t>(which) * 4, 4);
    return {std::min(begin, text_.size()), std::min(begin + size, text_.size())};
}

std::string_view file::table_of(table which) const {
    // An entry has eight bytes, an offset and a size; the one for pieces, 33, is at 154 + 33 * 8 =
    // 418.
    const std::size_t entry = contents_place + static_cast<std::size_t>(which) * 8;
    return part_of(table_, number_at(main_, entry, 4), number_at(main_, entry + 4, 4));
}

bool file::read_pieces() {
    constexpr std::uint32_t changes = 1, pieces = 2, is_narrow = 0x40000000;
    std::string_view list = table_of(table::pieces);
    while (number_at(list, 0, 1) == changes)
        list.remove_prefix(std::min<std::size_t>(3 + number_at(list, 1, 2), list.size()));
    if (number_at(list, 0, 1) != pieces) return false;
    const code_page western(1252);
    const place_table all(part_of(list, 5, number_at(list, 1, 4)), 8);
    for (std::size_t number = 0; number < all.count(); ++number) {
        const std::uint32_t told = number_at(all[number], 2, 4);
        const bool is_wide = !(told & is_narrow);
        // Narrow pieces have one byte per letter and store twice their offset beside the flag:
        // 0x40000800 means byte 0x400.
        const std::uint32_t byte = is_wide ? told : (told & ~is_narrow) / 2;
        // If the end is before the begin, the size becomes 0 instead of wrapping around.
        const std::size_t size = std::max(all.end(number), all.begin(number)) - all.begin(number);
        const std::string_view bytes = part_of(main_, byte, is_wide ? size * 2 : size);
        // The text can't be longer than the file: a damaged list may name the same bytes again and again.
        if (all.begin(number) != text_.size() || text_.size() + bytes.size() > main_.size()) return false;
        // A piece that reaches beyond the main stream makes the whole file unreadable, rather than
        // shifting all later positions.
        if (bytes.size() != (is_wide ? size * 2 : size)) return false;
        if (is_wide)
            for (std::size_t unit = 0; unit < size; ++unit)
                text_ += static_cast<char16_t>(number_at(bytes, unit * 2, 2));
        else
            western.decode(bytes, text_);
        pieces_.push_back({all.begin(number), text_.size(), byte, is_wide});
    }
    return true;
}

// `table` has to be a view into table_, as from table_of(), because the offset is the difference
// of their pointers.
std::string_view file::behind(std::string_view table) const {
    const std::string_view all = table_;
    return all.substr(std::min<std::size_t>(table.data() + table.size() - all.data(), all.size()));
}

const file::piece* file::piece_at(std::size_t letter) const {
    // Pieces follow each other without gaps from letter 0, so the first that ends behind the
    // letter contains it. Empty pieces are passed over.
    const auto found = std::upper_bound(pieces_.begin(), pieces_.end(), letter,
                                        [](std::size_t wanted, const piece& of) { return wanted < of.end; });
    return found == pieces_.end() ? nullptr : &*found;
}

std::uint32_t file::byte_of(std::size_t letter) const {
    const piece* found = piece_at(letter);
    return found
               ? found->byte + static_cast<std::uint32_t>((letter - found->begin) * (found->is_wide ? 2 : 1))
               : 0;
}

std::size_t file::end_of_run(std::size_t letter) const {
    const piece* found = piece_at(letter);
    if (!found) return letter + 1;
    const std::uint32_t byte = byte_of(letter);
    const format_run* run = letter_format_at(byte);
    // Turns the bytes left in the run into letters: 10 bytes are 5 wide letters. Without a run it
    // is one letter, and the result is always greater than `letter`, so that loops advance.
    const std::size_t left = run ? (run->end - byte) / (found->is_wide ? 2 : 1) : 1;
    return std::min(letter + std::max<std::size_t>(left, 1), found->end);
}

// Each page begins with the offsets of its runs, and has their formats at its end.
std::vector<format_run> file::read_formats(table which) const {
    const bool of_paragraphs = which == table::paragraph_formats;
    const place_table pages(table_of(which), 4);
    std::vector<format_run> runs;
    for (std::size_t number = 0; number < std::min(pages.count(), main_.size() / page_size); ++number) {
        const std::size_t begin = std::size_t{number_at(pages[number], 0, 4) & 0x3FFFFF} * page_size;
        const std::string_view page = part_of(main_, begin, page_size);
        const std::size_t count = number_at(page, page_size - 1, 1), entry = of_paragraphs ? 13 : 1;
        for (std::size_t each = 0; each < count; ++each) {
            format_run run{number_at(page, each * 4, 4), number_at(page, each * 4 + 4, 4), 0, {}};
            // Drops empty, reversed and overlapping runs, because the binary search in find()
            // needs them sorted and disjoint.
            if (run.end <= run.begin || (!runs.empty() && run.begin < runs.back().end)) continue;
            // The entries follow count + 1 offsets of four bytes. Their first byte gives the place
            // in the page in units of two bytes, and 0 means no changes.
            std::size_t place = number_at(page, (count + 1) * 4 + each * entry, 1) * 2;
            if (place) {
                std::size_t size = number_at(page, place++, 1);
                // For paragraphs, a size byte of 5 means 2 * 5 - 1 = 9 bytes; if it is 0, the next
                // byte gives the size in pairs.
                if (of_paragraphs) size = size ? size * 2 - 1 : number_at(page, place++, 1) * 2;
                run.changes = part_of(page, place, size);
            }
            if (of_paragraphs) {
                run.style = number_at(run.changes, 0, 2);
                run.changes = part_of(run.changes, 2, run.changes.size());
            }
            runs.push_back(run);
        }
    }
    return runs;
}

const format_run* file::find(const std::vector<format_run>& in, std::uint32_t byte) {
    const auto found =
        std::upper_bound(in.begin(), in.end(), byte,
                         [](std::uint32_t wanted, const format_run& of) { return wanted < of.end; });
    // Unlike pieces, runs may have gaps between them, so the begin has to be checked too.
    return found == in.end() || found->begin > byte ? nullptr : &*found;
}

}  // namespace rich_text::binary

/*
 * Builds the faces and styles of a .doc file from two of its tables. The constructor reads the
 * faces first, because applying changes needs them, then cuts the style table into definitions and
 * resolves each into a finished look that includes its base. Definitions and letter_changes are
 * views into the file's tables, so those bytes must outlive the style_table. apply_letters() uses
 * the kept changes later, to lay a character style over letters that already have a look.
 */
#include "styles.h"

namespace rich_text::binary {

namespace {

constexpr std::uint32_t no_style = 0xFFF;
constexpr int deepest = 20;

// Takes a part that begins with its size. The next part begins at an even offset.
std::string_view take_sized(std::string_view& from) {
    // An odd size is followed by a filler byte: a size of 5 removes 2 + 5 + 1 = 8 bytes. Even a
    // size of 0 removes the size itself, so loops over parts come to an end.
    const std::size_t size = number_at(from, 0, 2);
    const std::string_view taken = part_of(from, 2, size);
    from.remove_prefix(std::min(2 + size + size % 2, from.size()));
    return taken;
}

}  // namespace

style_table::style_table(const file& from, const text_format& usual) {
    read_faces(from.table_of(table::fonts), usual.face);
    std::string_view styles = from.table_of(table::styles);
    const std::string_view head = part_of(styles, 2, number_at(styles, 0, 2));
    const std::size_t face = number_at(head, 12, 2);
    plain_.letters.format.face = face < faces_.size() ? faces_[face] : usual.face;
    plain_.letters.format.size = 10 * units_per_point;
    std::vector<definition> definitions = definitions_in(styles);
    // Gives each style its place before resolve() runs, which holds references into all_.
    all_.assign(definitions.size(), plain_);
    for (std::size_t number = 0; number < definitions.size(); ++number) resolve(definitions, number, 0);
}

void style_table::read_faces(std::string_view fonts, const face_name& usual) {
    constexpr std::size_t name_place = 40;
    const std::size_t count = number_at(fonts, 0, 2);
    fonts = part_of(fonts, 4, fonts.size());
    while (faces_.size() < count && !fonts.empty()) {
        const std::size_t size = number_at(fonts, 0, 1) + 1;
        const std::string_view one = part_of(fonts, 0, size);
        std::u16string name;
        // Ends at a zero unit, or at the end of the entry, where number_at() gives 0.
        for (std::size_t place = name_place; const std::uint32_t unit = number_at(one, place, 2); place += 2)
            name += static_cast<char16_t>(unit);
        faces_.push_back(clean_face(name, usual));
        fonts.remove_prefix(std::min(size, fonts.size()));
    }
}

std::vector<style_table::definition> style_table::definitions_in(std::string_view styles) const {
    constexpr std::uint32_t of_paragraphs = 1, of_letters = 2;
    const std::string_view head = part_of(styles, 2, number_at(styles, 0, 2));
    const std::size_t count = number_at(head, 0, 2), fixed = number_at(head, 2, 2);
    styles = part_of(styles, 2 + head.size(), styles.size());
    std::vector<definition> all;
    while (all.size() < count && !styles.empty()) {
        const std::string_view one = take_sized(styles);
        const std::uint32_t kind = number_at(one, 2, 2);
        definition made{kind >> 4, {}, {}};
        const std::size_t name_size = number_at(one, fixed, 2);
        // Skips the name's size, its letters and a closing zero: with fixed = 10 and 6 letters,
        // the changes begin at 10 + 2 + 14 = 26.
        std::string_view changes = part_of(one, fixed + 2 + (name_size + 1) * 2, one.size());
        if ((kind & 15) == of_paragraphs) {
            const std::string_view paragraph = take_sized(changes);
            made.paragraph = part_of(paragraph, 2, paragraph.size());  // skips the style's own number
        }
        if ((kind & 15) == of_paragraphs || (kind & 15) == of_letters) made.letters = take_sized(changes);
        // Entries of other kinds are kept too, as styles refer to each other by their place in the
        // list.
        all.push_back(made);
    }
    return all;
}

void style_table::resolve(std::vector<definition>& from, std::size_t number, int depth) {
    definition& own = from[number];
    // Marked before the base is resolved, so styles that are based on each other in a circle don't
    // recurse forever.
    if (std::exchange(own.is_read, true)) return;
    style& made = all_[number];
    if (own.base != no_style && own.base < from.size() && own.base != number && depth < deepest) {
        resolve(from, own.base, depth + 1);
        made = all_[own.base];
    }
    made.base = own.base;
    made.letter_changes = own.letters;
    // A copy, as apply() changes made.letters while it still needs the look of the base.
    const letter_look base = made.letters;
    apply(made.letters, own.letters, base, faces_);
    apply(made.paragraph, own.paragraph);
}

void style_table::apply_letters(letter_look& to, std::uint32_t number, const letter_look& around,
                                int depth) const {
    if (number >= all_.size() || depth == deepest) return;
    // The base goes first, so that the style's own changes win. The depth ends circles here, as
    // nothing marks the styles already visited.
    apply_letters(to, all_[number].base, around, depth + 1);
    apply(to, all_[number].letter_changes, around, faces_);
}

}  // namespace rich_text::binary

/*
 * Turns a text into placed glyphs and groups of letters, with indexes into the UTF-16 text.
 * shape() first looks in a table of earlier results; otherwise the shaper converts the text to
 * UTF-8, has Pango lay it out and rounds the groups to whole pixels. One lock guards both the
 * table and Pango's objects, which are used again for the next text. Without Pango, letters are
 * placed one by one with the widths in the font's pages. needs_shaping() uses neither and just
 * searches a list of ranges.
 */
#include "draw/shaping.h"

#include <pango/pangofc-font.h>
#include <pango/pangoft2.h>
#include <unicode/utf16.h>
#include <unicode/utf8.h>

#include <cmath>
#include <mutex>
#include <optional>
#include <string>
#include <unordered_map>
#include <utility>

#include "draw/libraries.h"

namespace draw {

namespace {

// Ranges of letters that need no shaping.
constexpr struct {
    // The ranges must be in ascending order without overlap, as needs_shaping() decides at the
    // first one that does not end before the letter.
    char16_t first, last;
} plain[] = {
    {0x0020, 0x02FF},                                      // Latin
    {0x0370, 0x0482},                                      // Greek, Cyrillic
    {0x048A, 0x058F},                                      // Cyrillic, Armenian
    {0x10A0, 0x10FF},                                      // Georgian
    {0x1E00, 0x1FFF},                                      // Latin and Greek with accents
    {0x2000, 0x200A}, {0x2010, 0x2027}, {0x202F, 0x205F},  // punctuation
    {0x2070, 0x20CF}, {0x2100, 0x2DDF},                    // signs
    {0x2E80, 0x3029}, {0x3030, 0x3098}, {0x309B, 0xA4CF},  // Chinese, Japanese
    {0xAC00, 0xD7A3},                                      // Korean
    {0xF000, 0xFAFF},                                      // a font's own signs, more Chinese
    {0xFF01, 0xFFEE},
};

// The text as UTF-8, and for each byte the index of its UTF-16 unit, with one more for the end.
struct bytes_and_units {
    std::string bytes;
    // For "aé", which takes 1 + 2 bytes, this is 0, 1, 1, 2.
    std::vector<std::uint32_t> units;

    explicit bytes_and_units(std::u16string_view text) {
        // Three bytes for a unit are enough: a surrogate pair takes four for its two units.
        bytes.reserve(text.size() * 3);
        units.reserve(text.size() * 3 + 1);
        for (std::size_t next = 0; next < text.size();) {
            const std::size_t at = next;
            UChar32 letter = 0;
            // Moves `next` by one unit, or two for a surrogate pair. A lone surrogate becomes
            // U+FFFD, so the bytes are valid UTF-8.
            U16_NEXT_OR_FFFD(text.data(), next, text.size(), letter);
            if (is_control(text[at])) letter = 0x200B;  // zero-width space
            char encoded[U8_MAX_LENGTH];
            std::size_t count = 0;
            U8_APPEND_UNSAFE(encoded, count, letter);
            bytes.append(encoded, count);
            units.resize(bytes.size(), static_cast<std::uint32_t>(at));
        }
        units.push_back(static_cast<std::uint32_t>(text.size()));
    }
};

// Holds Pango's objects; shape() locks them.
class shaper {
  public:
    // Leaves layout_ null when there is no Pango, which shape() tests.
    shaper() {
        if (!pango_library()) return;
        PangoFontMap* const fonts = PANGO(ft2_font_map_new)();
        PANGO(ft2_font_map_set_resolution)(reinterpret_cast<PangoFT2FontMap*>(fonts), 96, 96);
        context_ = PANGO(font_map_create_context)(fonts);
        layout_ = PANGO(layout_new)(context_);
        // Keeps the text in one paragraph, since shape() reads only the first line.
        PANGO(layout_set_single_paragraph_mode)(layout_, TRUE);
        // The direction comes from choose(), not from the letters of the text.
        PANGO(layout_set_auto_dir)(layout_, FALSE);
        PangoAttrList* const attributes = PANGO(attr_list_new)();
        // Without kerning and these ligatures, the width of a plain letter does not depend on its
        // neighbours.
        PANGO(attr_list_insert)(attributes, PANGO(attr_font_features_new)("kern=0,liga=0,clig=0"));
        PANGO(layout_set_attributes)(layout_, attributes);
    }

    std::shared_ptr<const shaped_line> shape(const scaled_font& font, std::u16string_view text,
                                             bool right_to_left) {
        auto line = std::make_shared<shaped_line>();
        if (!layout_) {
            place_one_by_one(font, text, *line);
            return line;
        }
        const bytes_and_units source(text);
        choose(font, right_to_left);
        PANGO(layout_set_text)(layout_, source.bytes.data(), static_cast<int>(source.bytes.size()));
        const PangoLayoutLine* const made = PANGO(layout_get_line_readonly)(layout_, 0);
        // Pango lists the runs from left to right as they are seen, so add_run() can append each
        // at the current width.
        for (const GSList* at = made ? made->runs : nullptr; at; at = at->next)
            add_run(font, text, source, *static_cast<const PangoGlyphItem*>(at->data), *line);
        return line;
    }

  private:
    void choose(const scaled_font& font, bool right_to_left) {
        if (font.serial() != chosen_) {
            PangoFontDescription* const wanted = PANGO(font_description_new)();
            PANGO(font_description_set_family)(wanted, font.face().family().c_str());
            PANGO(font_description_set_weight)(wanted, static_cast<PangoWeight>(font.request().weight));
            if (font.request().italic) PANGO(font_description_set_style)(wanted, PANGO_STYLE_ITALIC);
            // The size is in device units, not points: an em of 16 gives 16 * 1024.
            PANGO(font_description_set_absolute_size)(wanted, font.em() * PANGO_SCALE);
            PANGO(layout_set_font_description)(layout_, wanted);
            PANGO(font_description_free)(wanted);
            chosen_ = font.serial();
        }
        if (right_to_left != right_to_left_) {
            PANGO(context_set_base_dir)(context_, right_to_left ? PANGO_DIRECTION_RTL : PANGO_DIRECTION_LTR);
            // The layout does not notice a change of its context by itself and would keep the old
            // direction.
            PANGO(layout_context_changed)(layout_);
            right_to_left_ = right_to_left;
        }
    }

    static void add_run(const scaled_font& font, std::u16string_view text, const bytes_and_units& source,
                        const PangoGlyphItem& run, shaped_line& line) {
        const PangoItem& item = *run.item;
        const PangoGlyphString& glyphs = *run.glyphs;
        const bool backwards = item.analysis.level % 2 != 0;
        const typeface* face = &font.face();
        if (item.analysis.font) {
            const typeface* const found = typeface::of_pattern(
                PANGO(fc_font_get_pattern)(reinterpret_cast<PangoFcFont*>(item.analysis.font)));
            // Keeps the font's own face if the file is the same, because the faces are compared by
            // address below.
            if (found && !found->same_file(*face)) face = found;
        }
        // Glyphs of the same cluster, such as a letter and its accent, form one group.
        for (int first = 0, next; first < glyphs.num_glyphs; first = next) {
            for (next = first + 1; next < glyphs.num_glyphs; ++next)
                if (glyphs.log_clusters[next] != glyphs.log_clusters[first]) break;
            // A group ends where the next one of the text begins, which from right to left is the one before.
            const int other = backwards ? first - 1 : next;
            // In a run of 6 bytes from right to left with clusters 4, 2, 0, the first group has no
            // glyph before it and ends at 6; the second ends at 4.
            const int end =
                other >= 0 && other < glyphs.num_glyphs ? glyphs.log_clusters[other] : item.length;
            letter_group group{source.units[item.offset + glyphs.log_clusters[first]],
                               source.units[item.offset + end], line.width, line.width, backwards};
            // A single letter in the font's own face takes its width from the table, so that
            // shaped text is as wide as plain_width() says. A negative width there leaves Pango's
            // in use.
            const int own = next == first + 1 && group.end == group.begin + 1 && face == &font.face()
                                ? font.letters(text[group.begin]).width[text[group.begin] & 255]
                                : -1;
            int across = 0;
            for (int i = first; i < next; ++i) {
                const PangoGlyphInfo& info = glyphs.glyphs[i];
                // An empty glyph is left out but keeps its width; an unknown letter is shown as
                // glyph 0 of the font.
                if (info.glyph != PANGO_GLYPH_EMPTY && !(info.glyph & PANGO_GLYPH_UNKNOWN_FLAG))
                    line.glyphs.push_back({face, info.glyph,
                                           static_cast<float>(line.width + (across + info.geometry.x_offset) /
                                                                               double{PANGO_SCALE}),
                                           static_cast<float>(info.geometry.y_offset / double{PANGO_SCALE})});
                else if (info.glyph & PANGO_GLYPH_UNKNOWN_FLAG)
                    line.glyphs.push_back({&font.face(), 0, static_cast<float>(line.width), 0});
                across += info.geometry.width;
            }
            // Rounds once for the whole group, so the next one starts at a whole pixel.
            line.width += own >= 0 ? own : static_cast<int>(std::lround(across / double{PANGO_SCALE}));
            group.right = line.width;
            line.groups.push_back(group);
        }
    }

    // Places letters from left to right whatever the direction. Control characters get a group but
    // no glyph, so indexes still match the text.
    static void place_one_by_one(const scaled_font& font, std::u16string_view text, shaped_line& line) {
        for (std::size_t i = 0; i < text.size(); ++i) {
            const scaled_font::page& letters = font.letters(text[i]);
            const int left = line.width, width = letters.width[text[i] & 255];
            line.width += width >= 0 ? width : font.average_width();
            if (!is_control(text[i]))
                line.glyphs.push_back(
                    {&font.face(), letters.glyph[text[i] & 255], static_cast<float>(left), 0});
            line.groups.push_back({i, i + 1, left, line.width, false});
        }
    }

    PangoContext* context_ = nullptr;
    PangoLayout* layout_ = nullptr;
    // The serial of the font now set in the layout; 0 stands for none yet.
    std::uint64_t chosen_ = 0;
    bool right_to_left_ = false;
};

}  // namespace

bool needs_shaping(char16_t unit) {
    for (const auto& range : plain)
        if (unit <= range.last) return unit < range.first;
    return true;
}

namespace {

struct shaped_texts {
    static constexpr std::size_t most = 1000, longest = 500;
    std::mutex lock;
    std::optional<shaper> pango;
    std::unordered_map<std::u16string, std::shared_ptr<const shaped_line>> lines;
};

}  // namespace

std::shared_ptr<const shaped_line> shape(const scaled_font& font, std::u16string_view text,
                                         bool right_to_left) {
    // Is not destroyed at exit, so it outlasts other static objects.
    static shaped_texts& texts = *new shaped_texts;
    std::u16string key(text);
    // The four parts of the serial and the sign for the direction make a tail of fixed length, so
    // different requests cannot share a key.
    for (int part = 0; part < 4; ++part) key += static_cast<char16_t>(font.serial() >> part * 16);
    key += right_to_left ? u'<' : u'>';
    // Held while Pango works too, since there is one layout for all threads.
    const std::lock_guard hold(texts.lock);
    if (const auto found = texts.lines.find(key); found != texts.lines.end()) return found->second;
    if (!texts.pango) texts.pango.emplace();
    std::shared_ptr<const shaped_line> line = texts.pango->shape(font, text, right_to_left);
    if (text.size() > texts.longest) return line;
    // Empties the whole table at 1000 lines. Callers that still hold a line keep it alive through
    // their pointer.
    if (texts.lines.size() >= texts.most) texts.lines.clear();
    return texts.lines.emplace(std::move(key), line).first->second;
}

}  // namespace draw

// The clipboard. The copy shares the document's paragraphs, which never change; it is converted to a format
// only when another program or control asks for it.
#include "../document/editing.h"
#include "../document/texts.h"
#include "../formats/formats.h"
#include "../formats/picturefiles.h"
#include "gui/clipboard.h"
#include "richcontrol.h"

namespace rich_text {

namespace {

constexpr char rtf_kind[] = "text/rtf", html_kind[] = "text/html", png_kind[] = "image/png";
constexpr const char* picture_kinds[]{png_kind, "image/jpeg", "image/bmp", "image/gif", "image/tiff"};

std::vector<std::byte> bytes_of(std::string_view text) {
    const auto* const begin = reinterpret_cast<const std::byte*>(text.data());
    return {begin, begin + text.size()};
}
std::string_view text_in(const std::vector<std::byte>& bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

// Returns null unless the selection is a single picture.
std::shared_ptr<const inset> single_picture(const story& copied) {
    // The text must be exactly one letter, so a picture with even one space beside it does not
    // count.
    if (copied.size() != 1 || copied.front()->text.size() != 1) return nullptr;
    const auto& found = copied.front()->runs.front().format.inset;
    return found && found->is == inset::kind::picture ? found : nullptr;
}

// Puts tabs between the cells of a row, as spreadsheets expect.
std::u16string plain_text(const story& of, range where) {
    std::u16string text;
    // Goes on at the start of each following paragraph; the loop is left by the break at the last
    // one, so no line break follows the text.
    for (place from = where.begin; from <= where.end; from = {from.paragraph + 1, 0}) {
        const paragraph& each = *of[from.paragraph];
        const bool is_last = from.paragraph == where.end.paragraph;
        text += text_of(of, {from, is_last ? where.end : place{from.paragraph, each.text.size()}});
        if (is_last) break;
        const paragraph& next = *of[from.paragraph + 1];
        // A tab stands only between different cells of the same row. Cells a and b followed by c
        // in the next row give "a\tb\r\nc", while two paragraphs within one cell are parted by a
        // line break.
        text += each.row && each.row == next.row && each.cell != next.cell ? u"\t" : u"\r\n";
    }
    return text;
}

}  // namespace

contents rich_control::copy_of_selected() const {
    contents copied(document_.usual());
    // The copy is put into the body even if it comes from a header or footer, as paste() and the
    // code for pictures look for it there.
    copied.of(band::body) = rich_text::copy(edited_story(), selected());
    return copied;
}

bool rich_control::copy() {
    if (!has_selection()) return false;
    // The functions below run later and share this copy, so they deliver what was selected now,
    // even if the document has changed or the control is gone by then.
    const auto copied = std::make_shared<const contents>(copy_of_selected());
    std::vector<gui::clipboard_kind> kinds{
        {rtf_kind, [copied] { return bytes_of(write_rtf(*copied, extent::piece)); }},
        {html_kind, [copied] { return bytes_of(write_html(*copied)); }},
        gui::text_for_clipboard(plain_text(edited_story(), selected()))};
    if (const auto shown = single_picture(copied->of(band::body)))
        kinds.push_back({png_kind, [shown] { return bytes_of(png_of_picture(shown->bytes.view())); }});
    gui::put_on_clipboard(std::move(kinds));
    return true;
}

bool rich_control::cut() {
    // Without a selection, copy() fails and nothing is removed.
    if (!copy()) return false;
    replace_selection({}, by::pasting);
    return true;
}

bool rich_control::can_paste() const {
    const std::vector<std::string> offered = gui::kinds_on_clipboard();
    const auto is_there = [&](const char* kind) { return std::ranges::count(offered, kind) > 0; };
    // Has to accept the same kinds that paste() tries. It looks only at what is offered, so
    // paste() can still fail if the data cannot be read.
    return gui::clipboard_has_text() || is_there(rtf_kind) || is_there(html_kind) ||
           std::ranges::any_of(picture_kinds, is_there);
}

// Pastes the richest format on the clipboard. Fetching may take a while, but runs no window procedure.
bool rich_control::paste() {
    const std::vector<std::string> offered = gui::kinds_on_clipboard();
    const auto fetch = [&](const char* kind) {
        // Asks for the data only if the kind is offered, which avoids waiting for nothing.
        return std::ranges::count(offered, kind) ? gui::fetch_from_clipboard(kind) : std::nullopt;
    };
    std::optional<contents> found;
    const reading how{document_.usual(), document_.page(), extent::piece};
    // Pasted content is read as a piece, with this document's usual format and page. HTML is tried
    // if RTF is not offered or could not be read.
    if (const auto rtf = fetch(rtf_kind)) found = read_rtf(text_in(*rtf), how);
    if (!found)
        if (const auto html = fetch(html_kind)) found = read_html(text_in(*html), how);
    if (found) {
        // Only the body is inserted; headers and footers of the source are dropped.
        put(found->of(band::body));
        was_typed_ = true;
        return true;
    }
    // Text comes before pictures, so a source that offers both is pasted as text.
    if (const std::u16string text = gui::text_on_clipboard(); !text.empty()) {
        replace_selection(text, by::pasting);
        return true;
    }
    // A kind that cannot be read does not end the search; the next one is tried. The 0 means that
    // no percentage is given.
    for (const char* const kind : picture_kinds)
        if (const auto picture = fetch(kind); picture && put_picture(std::string(text_in(*picture)), 0))
            return true;
    return false;
}

// Without a percentage, a picture has its own size, but is no wider than the text.
bool rich_control::put_picture(std::string bytes, std::int32_t percent) {
    const std::shared_ptr<const inset> found = inset_of_picture(std::move(bytes));
    if (!found) return false;
    // The inset found is constant and may be shared, so the size is changed in a copy.
    inset sized = *found;
    const page_setup& page = document_.page();
    // Margins wider than the page would leave nothing or less, so at least one pixel remains.
    const std::int32_t most = std::max(page.width - page.left - page.right, units_per_pixel);
    // Holds the scale as a fraction. A picture 12,000 wide with 9,000 of room gets 9,000/12,000,
    // so a height of 8,000 becomes 6,000. A given percentage is followed even if the picture then
    // gets wider than the text.
    const std::pair<std::int64_t, std::int64_t> by = percent > 0          ? std::pair(percent, 100)
                                                     : sized.width > most ? std::pair(most, sized.width)
                                                                          : std::pair(1, 1);
    // The fraction was copied beforehand, so shrinking the width does not disturb the height. The
    // product needs 64 bits, and the limits keep a thin picture from vanishing.
    for (std::int32_t* const length : {&sized.width, &sized.height})
        *length = static_cast<std::int32_t>(
            std::clamp<std::int64_t>(*length * by.first / by.second, 1, 100'000'000));
    text_format format = format_for_next();
    format.inset = std::make_shared<const inset>(std::move(sized));
    paragraph shown = plain_paragraph({inset_letter}, format);
    // Takes over the format of the paragraph where the selection begins, so that the picture keeps
    // its alignment and indents.
    shown.format = edited_story()[selected().begin.paragraph]->format;
    put({std::make_shared<const paragraph>(std::move(shown))});
    return true;
}

}  // namespace rich_text

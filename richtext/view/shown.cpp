/*
 * Keeps a second list of paragraphs for the layout, which differs from the document only where
 * field names or composed text are shown. Changes to the document arrive through follow, which
 * renews the same range here and lays it out again. Places are translated on the way into the
 * layout and back on the way out. Both lists must have the same number of paragraphs in each band,
 * since a paragraph is found by the same index in both.
 */
#include "shown.h"

#include <algorithm>

namespace rich_text {

void shown_document::take_all() {
    contents_.page = of_.page();
    for (const band each : all_bands) {
        story& to = contents_.of(each);
        to.clear();
        for (const paragraph_pointer& from : of_.of(each)) to.push_back(shown(from));
    }
}

// The page is compared too, because its change requires a new layout even with equal options.
void shown_document::lay_out(const layout_options& options) {
    if (options == layout_.options() && contents_.page == of_.page()) return;
    contents_.page = of_.page();
    layout_.lay_out(options);
}

paragraph_pointer shown_document::shown(const paragraph_pointer& of) const {
    if (!shows_names_ || of->fields.empty()) return of;
    // The document holds the original, so the names go into a copy. Paragraphs that need no names
    // are shared, and the translation of places relies on comparing these pointers.
    auto named = std::make_shared<paragraph>(*of);
    for (std::size_t number = 0; number < named->fields.size(); ++number)
        set_data(*named, number, std::u16string(named->fields[number].name));
    return named;
}

draw::rectangle shown_document::show_again(band in, std::size_t from, std::size_t removed,
                                           std::size_t added) {
    story made;
    for (std::size_t number = from; number < from + added; ++number)
        made.push_back(shown(of_.of(in)[number]));
    story& to = contents_.of(in);
    // Overwrites what both ranges have in common, then erases or inserts the rest. With 3 removed
    // and 1 added, one paragraph is replaced and two are erased.
    const std::size_t common = std::min(removed, added);
    const auto first = to.begin() + static_cast<std::ptrdiff_t>(from);
    const auto after = std::copy_n(made.begin(), common, first);
    if (removed > common)
        to.erase(after, after + static_cast<std::ptrdiff_t>(removed - common));
    else
        to.insert(after, made.begin() + static_cast<std::ptrdiff_t>(common), made.end());
    return layout_.lay_out_again({in, from, removed, added});
}

// Any change ends the composing. The paragraph that had the composed text is also renewed, unless
// it was among the changed ones.
draw::rectangle shown_document::follow(const change& made) {
    const auto ended = std::exchange(composed_, std::nullopt);
    const draw::rectangle changed = show_again(made.in, made.from, made.removed, made.added);
    if (!ended) return changed;
    std::size_t paragraph = ended->at.paragraph;
    if (ended->in == made.in && paragraph >= made.from) {
        if (paragraph < made.from + made.removed) return changed;
        // Follows the paragraph to its new index: 5 becomes 7 when one paragraph before it is
        // replaced by three. If more are removed than added, the unsigned difference wraps around,
        // but the sum is still right.
        paragraph += made.added - made.removed;
    }
    if (paragraph >= of_.of(ended->in).size()) return changed;
    return changed | show_again(ended->in, paragraph, 1, 1);
}

draw::rectangle shown_document::compose(band in, place where, std::u16string_view text) {
    draw::rectangle changed;
    // Takes out the earlier text first, so that the new one isn't added to it and the place is
    // translated without it.
    if (const auto ended = std::exchange(composed_, std::nullopt))
        changed = show_again(ended->in, ended->at.paragraph, 1, 1);
    if (text.empty()) return changed;
    const place at = to_shown(in, where);
    paragraph_pointer& to = contents_.of(in)[at.paragraph];
    auto with_text = std::make_shared<paragraph>(*to);
    text_format format = format_for_typing(*to, at.unit);
    format.underlined = true;
    replace(*with_text, at.unit, at.unit, plain_paragraph(std::u16string(text), format));
    // Only the shown list gets the new paragraph. The document doesn't learn of the text while it
    // is being composed.
    to = std::move(with_text);
    composed_ = {in, at, text.size()};
    return changed | layout_.lay_out_again({in, at.paragraph, 1, 1});
}

void shown_document::show_names(bool shows) {
    if (std::exchange(shows_names_, shows) == shows) return;
    // Must precede the rebuilding, which drops the composed text from the paragraphs. Otherwise
    // places would still be moved by its length.
    composed_.reset();
    take_all();
    layout_.lay_out();
}

place shown_document::to_shown(band in, place where) const {
    const paragraph_pointer& own = of_.of(in)[where.paragraph];
    if (own == contents_.of(in)[where.paragraph]) return where;
    where.unit = moved_unit(*own, *shown(own), where.unit);
    // The place where the composing began lands behind the text. With 3 units composed at 10,
    // place 10 becomes 13 and 9 stays.
    if (is_composed(in, where.paragraph) && where.unit >= composed_->at.unit) where.unit += composed_->length;
    return where;
}

place shown_document::from_shown(band in, place where) const {
    const paragraph_pointer& own = of_.of(in)[where.paragraph];
    if (own == contents_.of(in)[where.paragraph]) return where;
    // Undoes the steps of to_shown in reverse order. With 3 units composed at 10, place 15 becomes
    // 12, and places within the text all become 10.
    if (is_composed(in, where.paragraph) && where.unit > composed_->at.unit)
        where.unit = std::max(composed_->at.unit, where.unit - std::min(where.unit, composed_->length));
    where.unit = moved_unit(*shown(own), *own, where.unit);
    return where;
}

draw::rectangle shown_document::caret(band in, place where, std::size_t page) const {
    return layout_.caret(in, to_shown(in, where), page);
}

place shown_document::place_at(band in, draw::point at, std::size_t page, draw::nearest wanted) const {
    return from_shown(in, layout_.place_at(in, at, page, wanted));
}

std::optional<place> shown_document::place_beside_line(band in, place where, bool below,
                                                       std::int32_t x) const {
    const auto found = layout_.place_beside_line(in, to_shown(in, where), below, x);
    if (!found) return std::nullopt;
    return from_shown(in, *found);
}

range shown_document::line(band in, std::size_t number) const {
    const range found = layout_.line(in, number);
    return {from_shown(in, found.begin), from_shown(in, found.end)};
}

void shown_document::paint(draw::painter& on, const draw::rectangle& part, const painted_look& look) const {
    painted_look shown = look;
    // Lives outside the condition because the look keeps a pointer to it until the painting is
    // done.
    selection selected;
    if (look.selected) {
        const band in = look.selected->in;
        selected = {in, to_shown(in, look.selected->anchor), to_shown(in, look.selected->caret)};
        shown.selected = &selected;
    }
    layout_.paint(on, part, shown);
}

}  // namespace rich_text

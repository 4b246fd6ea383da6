/*
 * Gives items short signs to type and shows these above a window. signs_for() chooses the signs;
 * show() keeps the tips and enters shown_ in the list of what the top window draws above its
 * contents. That list holds a pointer into this object, so hide() must take it out again, and
 * show() starts with hide(). In between, type() collects letters in typed_, and paint() leaves out
 * the tips that no longer fit.
 */
#include "gui/ribbon/keytips.h"

#include <algorithm>
#include <set>

#include "draw/painter.h"
#include "gui/theme/theme.h"
#include "shr/country.h"
#include "shr/text.h"
#include "shr/textview.h"

namespace gui::ribbon {

namespace {

std::u16string large(char16_t letter) {
    letter = shr::folded_letter(letter);
    shr::make_upper({&letter, 1});
    return {letter};
}

// Units whose folded and large forms are the same, such as digits, spaces and &, don't count as
// letters.
bool is_letter(char16_t unit) { return shr_fold_case(unit) != large(unit)[0]; }

}  // namespace

std::vector<std::u16string> signs_for(std::span<const std::u16string> texts) {
    std::vector<std::u16string> signs(texts.size());
    std::set<std::u16string> taken;
    const auto take = [&](std::size_t which, char16_t letter) {
        // The insertion comes last, so a letter is taken only when it becomes a sign.
        if (signs[which].empty() && is_letter(letter) && taken.insert(large(letter)).second)
            signs[which] = large(letter);
    };
    // Marked letters are given out first, for all texts, so that no plain letter takes them.
    // "Save", "&Sort" and "Open" get A, S and O.
    for (std::size_t i = 0; i < texts.size(); ++i)
        if (const std::size_t mark = texts[i].find(u'&'); mark + 1 < texts[i].size() && mark != texts[i].npos)
            take(i, texts[i][mark + 1]);
    std::size_t left = 0;
    for (std::size_t i = 0; i < texts.size(); ++i) {
        for (const char16_t letter : texts[i]) take(i, letter);
        left += signs[i].empty() && texts[i] != no_sign;
    }
    // With 12 texts left the numbers run from 01 to 12. Equal length matters because type()
    // accepts a full match at once: a sign 1 would hide 12.
    const std::size_t digits = left > 9 ? 2 : 1;
    for (std::size_t i = 0, number = 0; i < texts.size(); ++i) {
        if (!signs[i].empty() || texts[i] == no_sign) continue;
        const std::u16string written = shr::digits(++number);
        // The minimum keeps the subtraction from going below zero when the number is longer than
        // `digits`.
        signs[i].assign(digits - std::min(digits, written.size()), u'0');
        signs[i] += written;
    }
    return signs;
}

draw::rectangle key_tips::place_of(const tip& which) {
    constexpr int beside = 4;
    const draw::font& font = *theme::usual_font();
    const int width = font.width(which.sign) + 2 * beside, height = font.height() + 1;
    return draw::rectangle::at({which.middle.x - width / 2, which.middle.y - height / 2}, {width, height});
}

void key_tips::show(HWND window, std::vector<tip> tips) {
    hide();
    tips_ = std::move(tips);
    top_ = top_of(window);
    top_part* const top = top_part_of(top_);
    if (!top) return;
    for (const tip& each : tips_) shown_.area = shown_.area | place_of(each);
    shown_.draws = [this](draw::painter& on) { paint(on); };
    top->above.push_back(&shown_);
    invalidate_on_screen(top_, shown_.area);
}

void key_tips::hide() {
    typed_.clear();
    tips_.clear();
    if (top_part* const top = top_part_of(top_)) {
        std::erase(top->above, &shown_);
        // The area is needed here to repaint what lay below the tips, so shown_ is reset only
        // afterwards.
        invalidate_on_screen(top_, shown_.area);
    }
    shown_ = {};
    top_ = nullptr;
}

bool key_tips::has_letter(std::span<const tip> tips, char16_t letter) {
    const std::u16string sign = large(letter);
    return std::ranges::any_of(tips, [&](const tip& each) { return each.sign.starts_with(sign); });
}

// Returns nothing when no sign fits, leaving typed_ as it was, and 0 when more must be typed. With
// signs 01 to 12, typing 1 gives 0 and leaves 10, 11 and 12; 2 then gives the handle of 12.
std::optional<int> key_tips::type(char16_t letter) {
    const std::u16string typed = typed_ + large(letter);
    const auto fits = [&](const tip& each) { return each.sign.starts_with(typed); };
    const auto found = std::ranges::find_if(tips_, fits);
    if (found == tips_.end()) return std::nullopt;
    if (found->sign == typed) return found->handle;
    typed_ = typed;
    invalidate_on_screen(top_, shown_.area);
    return 0;
}

void key_tips::paint(draw::painter& on) const {
    for (const tip& each : tips_) {
        if (!each.sign.starts_with(typed_)) continue;
        const draw::rectangle place = place_of(each);
        on.fill(place, theme::colours().tip);
        on.write(place, each.sign, *theme::usual_font(), theme::text_colour(theme::part::tip),
                 {.across = draw::align::centre, .down = draw::level::middle});
    }
}

}  // namespace gui::ribbon

/*
 * Finds an installed typeface for a request and makes a font with pixel measures and glyph widths
 * from it. `find_font` looks on a shelf of fonts first; on a miss `make_font` asks `match`, which
 * tries the stored answers before fontconfig, and may take a replacement with the measures of the
 * face that was asked for. `scaled_font` scales these to pixels, and `make_page` works out widths
 * for 256 characters at a time. The shelf and `match` have a lock each, taken in that order; pages
 * are shared between threads without one.
 */
#include "draw/font.h"

#include <cmath>
#include <cstdlib>
#include <map>
#include <mutex>
#include <tuple>

#include "draw/fontanswers.h"
#include "draw/libraries.h"
#include "draw/scaledfont.h"
#include "draw/shaping.h"
#include "win/names.h"
#include "win/path.h"
#include "win/utf8.h"

namespace draw {

namespace {

constexpr struct replaced_face {
    std::u16string_view name, replacement;
    double ascent, descent, average_width;
} faces[]{
#define DRAW_FACE(name, replacement, ascent, descent, average) {name, replacement, ascent, descent, average},
#include "draw/faces.def"
#undef DRAW_FACE
};

// Bits of font_request::pitch_and_family.
constexpr int fixed_pitch = 1, roman = 0x10, modern = 0x30;

const char* usual_family(const font_request& request) {
    // The lowest two bits are the pitch, the high four the family: 0x31 gives monospace, 0x12
    // serif and 0 sans-serif.
    if ((request.pitch_and_family & 3) == fixed_pitch || (request.pitch_and_family & 0xF0) == modern)
        return "monospace";
    return (request.pitch_and_family & 0xF0) == roman ? "serif" : "sans-serif";
}

// The answers are stored in a file, except when the environment names other settings for fontconfig.
font_answers& known_answers() {
    static font_answers& answers = *new font_answers(
        std::getenv("FONTCONFIG_FILE") || std::getenv("FONTCONFIG_PATH") || std::getenv("FONTCONFIG_SYSROOT")
            ? ""
            : win::user_file("ORVANT_FONTS", "fonts"));
    return answers;
}

FcPattern* ask_fontconfig(std::u16string_view family, const font_request& request) {
    FcPattern* const wanted = FONTCONFIG(PatternCreate)();
    const auto name = [&](const char* text) {
        FONTCONFIG(PatternAddString)(wanted, FC_FAMILY, reinterpret_cast<const FcChar8*>(text));
    };
    if (!family.empty()) name(win::to_utf8(family).c_str());
    // fontconfig prefers families in the order in which they were added, so the usual one is a
    // fallback for the one asked for.
    name(usual_family(request));
    const int weight = FONTCONFIG(WeightFromOpenType)(request.weight ? request.weight : 400);
    FONTCONFIG(PatternAddInteger)(wanted, FC_WEIGHT, weight);
    FONTCONFIG(PatternAddInteger)(wanted, FC_SLANT, request.italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
    FONTCONFIG(PatternAddDouble)(wanted, FC_PIXEL_SIZE, std::abs(request.pixels));
    FONTCONFIG(PatternAddBool)(wanted, FC_OUTLINE, FcTrue);
    // Both substitutions must come before the match: the first applies the configured rules, the
    // second fills in what is still unset.
    FONTCONFIG(ConfigSubstitute)(nullptr, wanted, FcMatchPattern);
    FONTCONFIG(DefaultSubstitute)(wanted);
    FcResult result{};
    FcPattern* const found = FONTCONFIG(FontMatch)(nullptr, wanted, &result);
    FONTCONFIG(PatternDestroy)(wanted);
    return found;
}

const typeface* match(std::u16string_view family, const font_request& request) {
    std::string question;
    for (const int part : {request.pixels, request.weight, int{request.italic}})
        question += std::to_string(part) + ' ';
    // The key holds all that `ask_fontconfig` reads, such as "12 400 0 sans-serif Arial" for
    // upright Arial of 12 pixels and weight 400.
    question += usual_family(request) + (' ' + win::to_utf8(family));

    static std::mutex lock;
    const std::lock_guard hold(lock);
    FcPattern* found = known_answers().find(question);
    const typeface* face = found ? typeface::of_pattern(found) : nullptr;
    // A stored answer may no longer lead to a usable typeface; then it is dropped and fontconfig
    // is asked again.
    if (!face) {
        if (found) FONTCONFIG(PatternDestroy)(found);
        found = ask_fontconfig(family, request);
        if (!found) return nullptr;
        known_answers().keep(question, found);
        face = typeface::of_pattern(found);
    }
    FONTCONFIG(PatternDestroy)(found);
    return face;
}

std::shared_ptr<const font> make_font(const font_request& request) {
    const std::u16string name = win::folded(request.face);
    const replaced_face* known = nullptr;
    for (const replaced_face& face : faces)
        if (name == win::folded(face.name)) known = &face;
    if (name.empty()) known = &faces[0];

    const typeface* face = match(request.face, request);
    scaled_font::measures measures;
    // fontconfig answers with another family when the one asked for is missing, so only the name
    // of the found family tells whether the face is installed.
    if (known && (!face || win::folded(win::from_utf8(face->family())) != name)) {
        face = match(known->replacement, request);
        // The known width is that of upright letters of normal weight, so it is compared with the same
        // letters of the replacement; bold ones differ alike in both.
        const typeface* const plain = match(known->replacement, {.pixels = request.pixels});
        // A known width of 0.44 against 0.50 narrows the letters to 0.88; the limits keep the
        // distortion small.
        if (face && plain)
            measures = {known->ascent, known->descent,
                        std::clamp(known->average_width / plain->average_width(), 0.8, 1.25)};
    }
    if (!face) {
        std::fputs("No font can be read on this machine; nothing can be written without one.\n", stderr);
        std::_Exit(1);
    }
    return std::make_shared<scaled_font>(request, *face, measures);
}

}  // namespace

scaled_font::scaled_font(const font_request& request, const typeface& face, const measures& wanted)
    : font(request), face_(face), serial_([] {
          // Numbers start at 1, and the atomic counter keeps them distinct even when threads make
          // fonts at once.
          static std::atomic<std::uint64_t> last;
          return ++last;
      }()) {
    const double ascent = wanted.ascent > 0 ? wanted.ascent : face.ascent();
    const double descent = wanted.ascent > 0 ? wanted.descent : face.descent();
    // The limit keeps widths within 16 bits, and their sums within 32.
    const int pixels = std::clamp(request.pixels ? request.pixels : 12, -30000, 30000);
    // A positive size is that of the em, a negative one the height of ascent and descent together:
    // -24 with 0.9 and 0.3 gives an em of 20.
    em_ = pixels > 0 ? pixels : -pixels / (ascent + descent);
    stretch_ = wanted.stretch;
    ascent_ = static_cast<int>(std::lround(ascent * em_));
    height_ = std::max(1, ascent_ + static_cast<int>(std::lround(descent * em_)));
    gap_ = static_cast<int>(std::lround(face.gap() * em_));
    // If the replacement's letters reach lower than the face's did, the baseline moves up, if there is room.
    const int below = static_cast<int>(std::lround(face.descent() * em_)) - (height_ - ascent_);
    // With an em of 20, wanted measures of 0.9 and 0.2 and a face of 0.75 and 0.3, letters reach 2
    // pixels too low and 3 are free above. So the ascent goes from 18 to 16, and the height stays
    // 22.
    const int above = ascent_ - static_cast<int>(std::lround(face.ascent() * em_));
    if (wanted.ascent > 0) ascent_ -= std::clamp(below, 0, std::max(above, 0));
    average_width_ = std::max(1, static_cast<int>(std::lround(face.average_width() * stretch_ * em_)));
    // Comes last, since widths depend on `em_` and `stretch_`. The average is the least value, as
    // a W without a glyph has the width -1.
    widest_ = std::max<int>(average_width_, letters(u'W').width[u'W']);
}

scaled_font::~scaled_font() {
    for (auto& slot : pages_) delete slot.load(std::memory_order_relaxed);
}

const scaled_font::page& scaled_font::make_page(unsigned high) const {
    auto made = std::make_unique<page>();
    for (unsigned low = 0; low < 256; ++low) {
        const char16_t unit = static_cast<char16_t>(high << 8 | low);
        std::uint16_t& glyph = made->glyph[low];
        std::int16_t& width = made->width[low];
        if (is_control(unit)) continue;
        // Stays -1 for characters that need shaping, have no glyph or have one beyond 16 bits;
        // control characters have kept 0.
        width = -1;
        if (needs_shaping(unit)) continue;
        const std::uint32_t found = face_.glyph(unit);
        if (found == 0 || found > 0xFFFF) continue;
        glyph = static_cast<std::uint16_t>(found);
        width = static_cast<std::int16_t>(std::lround(face_.advance(found) * em_ * stretch_));
    }
    const page* first = nullptr;
    // Threads may make the same page at once. The first to store it wins; the others delete theirs
    // and use the stored one, so a page that has been handed out is never replaced.
    if (pages_[high].compare_exchange_strong(first, made.get(), std::memory_order_acq_rel))
        return *made.release();
    return *first;  // another thread was faster
}

int font::plain_width(std::u16string_view text) const { return scaled_font::of(*this).plain_width(text); }

int font::width(std::u16string_view text) const {
    const scaled_font& self = scaled_font::of(*this);
    // A negative result means that the text has characters whose width isn't known without
    // shaping.
    const int plain = self.plain_width(text);
    return plain >= 0 ? plain : shape(self, text, false)->width;
}

namespace {

struct request_order {
    bool operator()(const font_request& a, const font_request& b) const {
        const auto parts = [](const font_request& r) {
            return std::tie(r.pixels, r.weight, r.italic, r.underlined, r.struck, r.char_set,
                            r.pitch_and_family, r.face);
        };
        return parts(a) < parts(b);
    }
};

// Keeps fonts after their last use, since the next window needs them again; beyond `most`, unused ones go.
struct font_shelf {
    static constexpr std::size_t most = 100;
    std::mutex lock;
    std::map<font_request, std::shared_ptr<const font>, request_order> fonts;
};

}  // namespace

std::shared_ptr<const font> find_font(const font_request& request) {
    static font_shelf& shelf = *new font_shelf;  // never destroyed: threads may draw until the process ends
    const std::lock_guard hold(shelf.lock);
    if (const auto found = shelf.fonts.find(request); found != shelf.fonts.end()) return found->second;
    // A count of 1 means that only the shelf holds the font, and under the lock no new copy can be
    // taken from it. Fonts in use stay, so the shelf can grow beyond `most`.
    if (shelf.fonts.size() >= shelf.most)
        std::erase_if(shelf.fonts, [](const auto& entry) { return entry.second.use_count() == 1; });
    // The lock is still held while the font is made, so two threads can't make the same one twice.
    return shelf.fonts.emplace(request, make_font(request)).first->second;
}

}  // namespace draw

// Turns pictures in RTF into files, adding file headers that RTF leaves out.
#include <algorithm>
#include <utility>

#include "../picturefiles.h"
#include "reader.h"

namespace rich_text::rtf {

namespace {

// Limits lengths and percentages alike. The product in finish() can then reach 200,000 * 200,000 =
// 40,000,000,000, which is why it is worked out in 64 bits.
template <std::int32_t picture::*Member>
void set(reader& to, std::int32_t number) {
    to.picture.*Member = std::clamp(number, 0, 200'000);
}

}  // namespace

// The half byte outlives the call, because line ends in the file split the digits: 4 in one call
// and D in the next give 4 * 16 + 13 = 77. Characters that are no digits are passed over.
void add_digits(picture& to, std::string_view digits) {
    for (const char each : digits) {
        const int digit = digit_of(each);
        if (digit < 0) continue;
        if (to.half < 0) {
            to.half = digit;
        } else {
            to.bytes += static_cast<char>(to.half * 16 + digit);
            to.half = -1;
        }
    }
}

std::shared_ptr<const inset> finish(picture& read) {
    picture done = std::exchange(read, {});
    if (done.is == picture::kind::unknown || done.bytes.empty()) return nullptr;
    // A goal of 1440 twips at 50 percent gives 720 twips, which length_of turns into units.
    const auto scaled = [](std::int64_t twips, std::int64_t percent) {
        return length_of(static_cast<std::int32_t>(std::min<std::int64_t>(twips * percent / 100, INT32_MAX)));
    };
    const std::int32_t width = scaled(done.goal_width, done.scale_across);
    const std::int32_t height = scaled(done.goal_height, done.scale_down);
    // The sizes are worked out before this, as the metafile's header is made with them. Pictures
    // of kind file go on unchanged.
    if (done.is == picture::kind::bitmap) done.bytes = file_of_bitmap(done.bytes);
    if (done.is == picture::kind::metafile) done.bytes = file_of_metafile(done.bytes, width, height);
    return inset_of_picture(std::move(done.bytes), width, height);
}

const word_table& picture_words() {
    using kind = picture::kind;
    // A scale word without a number means 100 percent, the same as no scale word.
    static const word_table words{
        {"pngblip", {0, [](reader& to, std::int32_t) { to.picture.is = kind::file; }}},
        {"jpegblip", {0, [](reader& to, std::int32_t) { to.picture.is = kind::file; }}},
        {"emfblip", {0, [](reader& to, std::int32_t) { to.picture.is = kind::file; }}},
        {"wmetafile", {0, [](reader& to, std::int32_t) { to.picture.is = kind::metafile; }}},
        {"dibitmap", {0, [](reader& to, std::int32_t) { to.picture.is = kind::bitmap; }}},
        {"picwgoal", {0, set<&picture::goal_width>}},
        {"pichgoal", {0, set<&picture::goal_height>}},
        {"picscalex", {100, set<&picture::scale_across>}},
        {"picscaley", {100, set<&picture::scale_down>}},
    };
    return words;
}

}  // namespace rich_text::rtf

/*
 * Reads an AVI file into a `clip` and decodes its frames when they are asked for. `clip_reader`
 * walks the nested lists once, notes size, format, colours and delay, and records where each frame
 * lies; then it moves all this into the clip, together with the file's bytes. `frame` draws into
 * the one picture `shown_`: with `show` for uncompressed frames, with `unpack` for run-length
 * encoded ones, which build on the picture before and so are decoded in order.
 */
#include "draw/clip.h"

#include <algorithm>
#include <string_view>

#include "draw/filenumbers.h"

namespace draw {

namespace {

using bytes = std::span<const std::byte>;

constexpr std::uint32_t opaque = 0xFF000000;
constexpr std::int64_t most_pixels = 1 << 24;

bytes part(const std::string& file, std::size_t begin, std::size_t length) {
    return std::as_bytes(std::span(file)).subspan(begin, length);
}

}  // namespace

// Reads the lists of an AVI file. If the end of the file is missing, the frames that are there can be played.
class clip_reader {
  public:
    explicit clip_reader(std::string file) : file_(std::move(file)) {}

    std::shared_ptr<clip> read() {
        if (!is(0, "RIFF") || !is(8, "AVI ")) return nullptr;
        // Starts behind "RIFF", the size and "AVI ". The stated size isn't used: the real length
        // of the file bounds the walk.
        read_list(12, file_.size(), 0);
        if (frames_.empty() || streams_ != 1 || !is_known()) return nullptr;
        // `make_shared` can't reach the private constructor, so this friend uses `new`.
        std::shared_ptr<clip> made(new clip({width_, std::abs(height_)}));
        made->file_ = std::move(file_);
        made->frames_ = std::move(frames_);
        made->format_ = std::move(format_);
        made->delay_ = std::clamp(delay_, 10, 60'000);
        return made;
    }

  private:
    bool is(std::size_t place, std::string_view name) const {
        return place <= file_.size() && std::string_view(file_).substr(place).starts_with(name);
    }

    // Walks the chunks between `from` and `end`. Lists nested beyond the eighth level are skipped,
    // which bounds the recursion.
    void read_list(std::size_t from, std::size_t end, int depth) {
        constexpr int deepest = 8;
        constexpr std::size_t head = 8;
        while (from + head <= end && depth < deepest) {
            const std::size_t begin = from + head;
            // Cut to what the enclosing list has left, so `part` never reaches beyond the file.
            const std::size_t length =
                std::min<std::size_t>(number(part(file_, from, head), 4, 4), end - begin);
            if (is(from, "LIST"))
                read_list(begin + 4, begin + length, depth + 1);
            else
                read_chunk(from, {begin, length});
            // Chunks start at even places: after 5 bytes, one byte of padding follows.
            from = begin + length + length % 2;
        }
    }

    void read_chunk(std::size_t name, clip::chunk chunk) {
        const bytes data = part(file_, chunk.begin, chunk.length);
        if (is(name, "avih")) {
            // The file counts microseconds: 66,667 become 66 milliseconds.
            delay_ = static_cast<int>(number(data, 0, 4) / 1000);
            streams_ = number(data, 24, 4);
        } else if (is(name, "strf")) {
            read_format(data);
        } else if (is(name, "00db") || is(name, "00dc")) {
            frames_.push_back(chunk);
        }
    }

    void read_format(bytes data) {
        const std::size_t head = number(data, 0, 4);
        width_ = static_cast<std::int32_t>(number(data, 4, 4));
        height_ = static_cast<std::int32_t>(number(data, 8, 4));
        format_.from_top = height_ < 0;
        format_.bits = number(data, 14, 2);
        packing_ = number(data, 16, 4);
        format_.packed = packing_ == run_lengths;
        // All 256 places are filled, so that each byte of a frame has a colour even if the file's
        // table is short.
        format_.colours.assign(256, opaque);
        for (std::size_t place = 0; place < 256 && head + place * 4 + 4 <= data.size(); ++place)
            format_.colours[place] = number(data, head + place * 4, 4) | opaque;
    }

    bool is_known() const {
        // `abs` has no valid result for INT32_MIN, so that is ruled out first; the product is made
        // in 64 bits, since 32 could overflow.
        if (width_ <= 0 || !height_ || height_ == INT32_MIN ||
            std::int64_t{width_} * std::abs(height_) > most_pixels)
            return false;
        const int bits = format_.bits;
        return packing_ == run_lengths ? bits == 8 && !format_.from_top
                                       : !packing_ && (bits == 8 || bits == 16 || bits == 24 || bits == 32);
    }

    static constexpr std::uint32_t run_lengths = 1;

    std::string file_;
    std::vector<clip::chunk> frames_;
    clip::format format_;
    std::int32_t width_ = 0, height_ = 0;
    std::uint32_t packing_ = 0, streams_ = 0;
    int delay_ = 0;
};

std::shared_ptr<clip> clip::read(std::string file) { return clip_reader(std::move(file)).read(); }

std::uint32_t* clip::row_from_below(int row) {
    // Row 0 is the lowest: at a height of 100 it is row 99 of the picture.
    return shown_.pixels().data() + std::ptrdiff_t{area().height - 1 - row} * area().width;
}

std::uint32_t clip::pixel(bytes row, int place) const {
    const auto at = static_cast<std::size_t>(place);
    switch (format_.bits) {
        case 8: return format_.colours[static_cast<std::uint8_t>(row[at])];
        case 16: {
            const std::uint32_t packed = number(row, at * 2, 2);
            // Spreads 0 to 31 over 0 to 255: 31 becomes 255, and 16 becomes 131.
            const auto widen = [](std::uint32_t five) { return (five & 31) * 255 / 31; };
            return opaque | widen(packed >> 10) << 16 | widen(packed >> 5) << 8 | widen(packed);
        }
        case 24: return opaque | number(row, at * 3, 3);
        default: return opaque | number(row, at * 4, 4);
    }
}

// Draws an uncompressed frame, whose rows are padded to 4 bytes; of a cut one, the complete rows.
void clip::show(bytes data) {
    // With 10 pixels of 24 bits, 30 bytes are used and a row takes 32.
    const auto used = static_cast<std::size_t>(area().width) * static_cast<std::size_t>(format_.bits) / 8;
    const std::size_t stride = (used + 3) / 4 * 4;
    for (int row = 0; row < area().height; ++row) {
        const std::size_t begin = static_cast<std::size_t>(row) * stride;
        if (begin + used > data.size()) return;
        std::uint32_t* const to = row_from_below(format_.from_top ? area().height - 1 - row : row);
        for (int place = 0; place < area().width; ++place)
            to[place] = pixel(data.subspan(begin, used), place);
    }
}

// Draws a run-length encoded frame of byte pairs: a count and a colour. A count of 0 has a special second
// byte: 0 ends the row, 1 the frame, 2 is followed by a move, more is a number of single colours that follow.
void clip::unpack(bytes data) {
    const auto byte = [&](std::size_t place) { return std::to_integer<int>(data[place]); };
    int x = 0, row = 0;
    const auto put = [&](int colour) {
        // A run may go beyond the right edge; the rest of it is dropped, not wrapped.
        if (x >= area().width) return;
        row_from_below(row)[x++] = format_.colours[static_cast<std::size_t>(colour)];
    };
    // A move can lead below the last row, so `row` is checked again before each pair.
    for (std::size_t at = 0; at + 2 <= data.size() && row < area().height;) {
        const int count = byte(at), what = byte(at + 1);
        at += 2;
        if (count) {
            for (int each = 0; each < count; ++each) put(what);
        } else if (what == 0) {
            x = 0;
            ++row;
        } else if (what == 1) {
            return;
        } else if (what == 2) {
            if (at + 2 > data.size()) return;
            x += byte(at);
            row += byte(at + 1);
            at += 2;
        } else {
            const auto singles = static_cast<std::size_t>(what);
            for (std::size_t each = 0; each < singles && at + each < data.size(); ++each)
                put(byte(at + each));
            // Single colours are padded to an even number of bytes: 3 of them take 4.
            at += singles + singles % 2;
        }
    }
}

const picture& clip::frame(int number) {
    number = std::clamp(number, 0, frames() - 1);
    // A run-length encoded frame has only the changes since the one before.
    if (!format_.packed)
        at_ = number - 1;
    else if (number < at_)
        at_ = -1;
    // For run-length encoding, going from frame 5 to 8 decodes 6, 7 and 8, and going back to 3
    // decodes 0 to 3. An uncompressed frame takes a single step.
    while (at_ < number) {
        const chunk& next = frames_[static_cast<std::size_t>(++at_)];
        const bytes data = part(file_, next.begin, next.length);
        format_.packed ? unpack(data) : show(data);
    }
    return shown_;
}

}  // namespace draw

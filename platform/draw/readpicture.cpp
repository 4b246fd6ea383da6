// Reads pictures from files, databases, the clipboard and other programs. The first bytes tell the format,
// and only decoders that are named here are used. Icons and pointers are split first, since a decoder would
// give only one of their pictures.
#include <gdk-pixbuf/gdk-pixbuf.h>

#include <algorithm>
#include <cstring>
#include <deque>
#include <mutex>
#include <string_view>

#include "draw/fewerpixels.h"
#include "draw/filenumbers.h"
#include "draw/jpeg.h"
#include "draw/libraries.h"
#include "draw/metafile.h"
#include "draw/metafileprogram.h"
#include "draw/picture.h"
#include "draw/pixels.h"
#include "win/allowance.h"

namespace draw {

namespace {

using bytes = std::span<const std::byte>;

// More pixels than the best compression stores in a byte.
constexpr std::int64_t most_in_a_byte = 10'000;
// Pixels in a byte of a white page, scanned in black and white.
constexpr std::int64_t usual_in_a_byte = 250;

// Limits the pixels of a file. Large plans have more than screens or printed pages show, but also more bytes.
std::int64_t most_in(bytes file) {
    constexpr std::int64_t most = 250'000'000;
    const auto size = static_cast<std::int64_t>(file.size());
    return std::min({most, size * most_in_a_byte, most_pixels + size * usual_in_a_byte});
}

bool begins(bytes from, std::string_view with, std::size_t place = 0) {
    return from.size() >= place + with.size() &&
           std::memcmp(from.data() + place, with.data(), with.size()) == 0;
}

bool is_png(bytes file) { return begins(file, "\x89PNG\r\n\x1A\n"); }

const char* format_of(bytes file) {
    using namespace std::string_view_literals;
    if (is_png(file)) return "png";
    if (begins(file, "\xFF\xD8\xFF")) return "jpeg";
    if (begins(file, "GIF8")) return "gif";
    if (begins(file, "BM")) return "bmp";
    if (begins(file, "II*\0"sv) || begins(file, "MM\0*"sv)) return "tiff";
    return nullptr;
}

// Whether lengths in a bitmap file lie inside it: the decoder reserves memory for whatever they claim.
bool places_inside(bytes bitmap_file) {
    return number(bitmap_file, 10, 4) <= bitmap_file.size() &&
           number(bitmap_file, 14, 4) <= bitmap_file.size();
}

void copy_pixels(GdkPixbuf* from, std::uint32_t* to) {
    const int width = PIXBUF(get_width)(from), height = PIXBUF(get_height)(from),
              parts = PIXBUF(get_n_channels)(from);
    const std::size_t stride = PIXBUF(get_rowstride)(from);
    const std::uint8_t* const first = PIXBUF(read_pixels)(from);
    for (int y = 0; y < height; ++y) {
        const std::uint8_t* at = first + y * stride;
        if (parts == 4)
            for (int x = 0; x < width; ++x, at += 4) *to++ = premultiplied(at[0], at[1], at[2], at[3]);
        else
            for (int x = 0; x < width; ++x, at += parts)
                *to++ = 0xFF000000 | static_cast<std::uint32_t>(at[0] << 16 | at[1] << 8 | at[2]);
    }
}

std::vector<std::uint32_t> pixels_of(GdkPixbuf* from) {
    std::vector<std::uint32_t> pixels(static_cast<std::size_t>(PIXBUF(get_width)(from)) *
                                      PIXBUF(get_height)(from));
    copy_pixels(from, pixels.data());
    return pixels;
}

// The number of frames in a GIF file, which the decoder doesn't tell: it repeats them endlessly.
struct gif_frames {
    int count;
    std::size_t end;  // of the last frame
};

gif_frames find_frames(bytes file, int most) {
    const auto table = [&](std::size_t flags) {
        const std::uint32_t value = number(file, flags, 1);
        return value & 0x80 ? std::size_t{3} << ((value & 7) + 1) : 0;
    };
    gif_frames found{0, 13 + table(10)};
    std::size_t at = found.end;
    const auto skip_blocks = [&] {
        while (at < file.size() && file[at] != std::byte{0}) at += 1 + number(file, at, 1);
        ++at;
    };
    while (at < file.size() && found.count < most) {
        const std::uint32_t kind = number(file, at, 1);
        const bool is_frame = kind == ',';
        if (kind == ';') break;
        if (!is_frame && kind != '!') {
            ++at;  // the decoder skips such a byte, too
            continue;
        }
        at += is_frame ? 10 + table(at + 9) + 1 : 2;
        skip_blocks();
        if (is_frame) found = {found.count + 1, std::min(at, file.size())};
    }
    return found;
}

// Limits the frames: the decoder reads all before it gives the first, in time that grows with their square.
int most_frames(bytes gif) {
    constexpr std::int64_t always = 25'000'000, most = 5000;
    const std::int64_t pixels = std::int64_t{number(gif, 6, 2)} * number(gif, 8, 2),
                       all = always + std::ssize(gif) * usual_in_a_byte;
    return static_cast<int>(std::clamp<std::int64_t>(std::min(all, most_pixels) / (pixels + 1), 1, most));
}

void add_frames(picture& to, GdkPixbufAnimation* from, int frames) {
    const std::int64_t each = std::int64_t{to.area().width} * to.area().height;
    G_GNUC_BEGIN_IGNORE_DEPRECATIONS
    GTimeVal time{};
    GdkPixbufAnimationIter* const frame = PIXBUF(animation_get_iter)(from, &time);
    // The decoder goes through all former frames for each one, hence `+ i`.
    for (int i = 0; i < frames && win::allow_work(each + i); ++i) {
        GdkPixbuf* const shown = PIXBUF(animation_iter_get_pixbuf)(frame);
        if (!shown || PIXBUF(get_width)(shown) != to.area().width ||
            PIXBUF(get_height)(shown) != to.area().height)
            break;
        const int delay = std::max(PIXBUF(animation_iter_get_delay_time)(frame), 0);
        if (i == 0)
            copy_pixels(shown, to.pixels().data()), to.set_delay(0, delay);
        else
            to.add_frame(pixels_of(shown), delay);
        if (delay == 0) break;
        time.tv_usec += delay * 1000L;
        time.tv_sec += time.tv_usec / 1'000'000;
        time.tv_usec %= 1'000'000;
        PIXBUF(animation_iter_advance)(frame, &time);
    }
    G_GNUC_END_IGNORE_DEPRECATIONS
    LATE_CALL(pixbuf_library(), g_object_unref)(frame);
}

struct wish {
    std::int64_t most;  // the limit for the number of pixels
    size enough = {};   // the size that a photograph needs at least; {}: all pixels
    int frames = 1;
    std::int64_t scans = 0;
};

// Counts the scans of a photograph, each of which goes over all its pixels. An empty scan has only ten bytes,
// so a small file can have very many.
std::int64_t count_scans(bytes jpeg) {
    constexpr std::string_view mark = "\xFF\xDA";
    const std::string_view all(reinterpret_cast<const char*>(jpeg.data()), jpeg.size());
    std::int64_t count = 0;
    for (std::size_t at = 0; (at = all.find(mark, at)) != all.npos; at += mark.size()) ++count;
    return count;
}

// Called when the decoder has read the size of a picture.
void choose_size(GdkPixbufLoader* loader, int width, int height, void* its) {
    const wish& wanted = *static_cast<const wish*>(its);
    const std::int64_t pixels = std::int64_t{width} * height;
    constexpr std::int64_t scans_at_once = 8;  // so many take as long as reading the pixels
    if (pixels > wanted.most || !win::allow_work(pixels + pixels * wanted.scans / scans_at_once))
        return PIXBUF(loader_set_size)(loader, 0, 0);
    constexpr int smallest = 8;  // the decoder can shrink each side to an eighth
    int part = 1;
    while (part < smallest && !wanted.enough.empty() && width / part / 2 >= wanted.enough.width &&
           height / part / 2 >= wanted.enough.height)
        part *= 2;
    if (part > 1) PIXBUF(loader_set_size)(loader, (width + part - 1) / part, (height + part - 1) / part);
}

bool write(GdkPixbufLoader* loader, bytes part) {
    return part.empty() ||
           PIXBUF(loader_write)(loader, reinterpret_cast<const guchar*>(part.data()), part.size(), nullptr);
}

// Leaves out texts in a PNG file, which may unpack to gigabytes. The parts that are needed to show it have
// names that begin with a capital, except for transparent colours. The pixels are given to the decoder only
// after it has accepted the size, since it unpacks all that it gets.
bool write_without_texts(GdkPixbufLoader* loader, bytes png) {
    // Lengths of the signature, of a part before its data, and of all in a part but its data.
    constexpr std::size_t mark = 8, head = 8, around = 12;
    std::size_t written = 0;
    for (std::size_t at = mark; at + around <= png.size();) {
        const std::size_t length = number(png, at, 4, std::endian::big);
        const bool has_pixels = begins(png, "IDAT", at + 4);
        const bool is_needed = !(number(png, at + 4, 1) & 0x20) || begins(png, "tRNS", at + 4);
        if (has_pixels || !is_needed) {
            const std::size_t end = has_pixels ? at + head : at;
            if (!write(loader, png.subspan(written, end - written))) return false;
            written = end;
        }
        if (length > png.size() - at - around) break;
        at += around + length;
        if (!is_needed) written = at;
    }
    return write(loader, png.subspan(written));
}

// Returns false when the file is damaged, or `prepared` has refused its size.
bool load(GdkPixbufLoader* loader, bytes file, void (*prepared)(GdkPixbufLoader*, int, int, void*),
          void* its) {
    const auto call = reinterpret_cast<GCallback>(prepared);
    LATE_CALL(pixbuf_library(), g_signal_connect_data)(loader, "size-prepared", call, its, nullptr, {});
    const bool written = is_png(file) ? write_without_texts(loader, file) : write(loader, file);
    return PIXBUF(loader_close)(loader, nullptr) && written;
}

std::shared_ptr<picture> decode(bytes file, const char* format, wish wanted) {
    if (!pixbuf_library()) return nullptr;
    GdkPixbufLoader* const loader = PIXBUF(loader_new_with_type)(format, nullptr);
    if (!loader) return nullptr;
    const bool whole = load(loader, file, choose_size, &wanted);
    std::shared_ptr<picture> result;
    GdkPixbuf* const first = whole ? PIXBUF(loader_get_pixbuf)(loader) : nullptr;
    if (first && PIXBUF(get_width)(first) > 0 && PIXBUF(get_height)(first) > 0) {
        result = std::make_shared<picture>(size{PIXBUF(get_width)(first), PIXBUF(get_height)(first)});
        GdkPixbufAnimation* const all = PIXBUF(loader_get_animation)(loader);
        if (wanted.frames > 1 && all && !PIXBUF(animation_is_static_image)(all))
            add_frames(*result, all, wanted.frames);
        else
            copy_pixels(first, result->pixels().data());
    }
    LATE_CALL(pixbuf_library(), g_object_unref)(loader);
    return result;
}

std::shared_ptr<picture> read_gif(bytes file) {
    const int most = most_frames(file);
    const gif_frames all = find_frames(file, most);
    if (all.count < most) return decode(file, "gif", {most_in(file), {}, all.count});
    std::vector<std::byte> first(file.begin(), file.begin() + static_cast<std::ptrdiff_t>(all.end));
    first.push_back(std::byte{';'});
    return decode(first, "gif", {most_in(file), {}, all.count});
}

// Remembers the contents of files that took long and gave no picture, so as not to read them again.
class failed_files {
  public:
    bool has(bytes file) {
        const std::scoped_lock lock(lock_);
        const auto same_size = [&](const known& each) { return each.size == file.size(); };
        return std::ranges::any_of(all_, same_size) && std::ranges::find(all_, known(file)) != all_.end();
    }
    void add(bytes file) {
        constexpr std::size_t most = 1000;
        const std::scoped_lock lock(lock_);
        if (all_.size() == most) all_.pop_front();
        all_.emplace_back(file);
    }

  private:
    struct known {
        explicit known(bytes file)
            : size(file.size()),
              hash(std::hash<std::string_view>()({reinterpret_cast<const char*>(file.data()), size})) {}
        bool operator==(const known&) const = default;
        std::size_t size, hash;
    };
    std::mutex lock_;
    std::deque<known> all_;
};

struct icon_entry {
    int width, height, depth;
    point hot_spot;
    bytes data;
};

// Returns the best entry of each size, the smallest first.
std::vector<icon_entry> icon_entries(bytes file) {
    static constexpr std::size_t head = 6, row = 16, most = 64;
    std::vector<icon_entry> entries;
    const std::size_t count = std::min<std::size_t>(number(file, 4, 2), most);
    for (std::size_t at = head; at < head + count * row; at += row) {
        const std::size_t length = number(file, at + 8, 4), from = number(file, at + 12, 4);
        if (from >= file.size() || length > file.size() - from || length < 40) continue;
        const auto side = [](std::uint32_t value) { return value ? static_cast<int>(value) : 256; };
        icon_entry entry{
            side(number(file, at, 1)), side(number(file, at + 1, 1)), 0, {}, file.subspan(from, length)};
        // An entry that is no PNG begins with a bitmap header, which has the depth.
        entry.depth = is_png(entry.data) ? 32 : static_cast<int>(number(entry.data, 14, 2));
        if (number(file, 2, 2) == 2)
            entry.hot_spot = {static_cast<int>(number(file, at + 4, 2)),
                              static_cast<int>(number(file, at + 6, 2))};
        entries.push_back(entry);
    }
    std::stable_sort(entries.begin(), entries.end(), [](const icon_entry& a, const icon_entry& b) {
        return a.width != b.width ? a.width < b.width : a.depth > b.depth;
    });
    const auto same = [](const icon_entry& a, const icon_entry& b) { return a.width == b.width; };
    entries.erase(std::unique(entries.begin(), entries.end(), same), entries.end());
    return entries;
}

std::shared_ptr<picture> read_entry(const icon_entry& entry, std::int64_t most) {
    if (is_png(entry.data)) return decode(entry.data, "png", {most});
    if (number(entry.data, 0, 4) > entry.data.size()) return nullptr;  // the length of its header is damaged
    // Makes an icon file with only this picture.
    const auto low = [](auto value, int shift) { return static_cast<std::byte>(value >> shift & 255); };
    const std::uint32_t length = static_cast<std::uint32_t>(entry.data.size());
    std::vector<std::byte> file{
        std::byte{0},   std::byte{0},        std::byte{1},         std::byte{0},  std::byte{1},
        std::byte{0},   low(entry.width, 0), low(entry.height, 0), std::byte{0},  std::byte{0},
        std::byte{1},   std::byte{0},        low(entry.depth, 0),  std::byte{0},  low(length, 0),
        low(length, 8), low(length, 16),     low(length, 24),      std::byte{22}, std::byte{0},
        std::byte{0},   std::byte{0}};
    file.insert(file.end(), entry.data.begin(), entry.data.end());
    return decode(file, "ico", {most});
}

std::shared_ptr<picture> read_icon(bytes file, size wanted) {
    if (wanted.empty()) wanted = {32, 32};
    const bool pointer = number(file, 2, 2) == 2;
    std::vector<std::shared_ptr<picture>> sizes;
    std::int64_t most =
        std::min(most_pixels, most_in(file));  // for all sizes together, since several may use the same bytes
    for (const icon_entry& entry : icon_entries(file)) {
        std::shared_ptr<picture> one = read_entry(entry, most);
        if (!one) continue;
        most -= std::int64_t{one->area().width} * one->area().height;
        if (pointer) one->set_hot_spot(entry.hot_spot);
        sizes.push_back(std::move(one));
    }
    if (sizes.empty()) return nullptr;
    auto chosen = std::find_if(sizes.begin(), sizes.end(),
                               [&](const auto& one) { return one->area().width >= wanted.width; });
    if (chosen == sizes.end()) --chosen;
    const std::shared_ptr<picture> result = *chosen;
    for (const auto& other : sizes)
        if (other != result) result->add_size(other);
    return result;
}

}  // namespace

std::shared_ptr<picture> draw_metafile(bytes file) {
    using namespace std::string_view_literals;
    const auto readable = readable_metafile(file);
    if (!readable) return nullptr;
    // A few drawing commands may make a large picture, so their limit doesn't depend on the file's length.
    const bool has_pixels = readable->format == "bmp"sv;
    return decode(readable->bytes, readable->format, {has_pixels ? most_in(file) : most_pixels});
}

static std::shared_ptr<picture> photograph_of(bytes jpeg, std::shared_ptr<picture> stored, bool has_all) {
    const turning how = turning_of(jpeg);
    if (how.moves()) {
        auto upright = std::make_shared<picture>(how.area_of(stored->area()));
        turn_pixels(std::as_const(*stored).pixels(), stored->area(), how, upright->pixels());
        stored = std::move(upright);
    }
    if (has_all && has_usual_colours(jpeg))
        stored->set_photograph(std::make_shared<const std::vector<std::byte>>(jpeg.begin(), jpeg.end()));
    return stored;
}

static std::shared_ptr<picture> read_known(bytes file, size wanted, bool has_all) {
    using namespace std::string_view_literals;
    if (begins(file, "\0\0\1\0"sv) || begins(file, "\0\0\2\0"sv)) return read_icon(file, wanted);
    if (is_metafile(file)) return ask_for_metafile(file);
    const char* const format = format_of(file);
    if (!format || (begins(file, "BM") && !places_inside(file))) return nullptr;
    if (format == "gif"sv) return read_gif(file);
    if (format != "jpeg"sv) return decode(file, format, {most_in(file)});
    const size enough = has_all ? size{} : turning_of(file).area_of(wanted);
    std::shared_ptr<picture> stored = decode(file, format, {most_in(file), enough, 1, count_scans(file)});
    return stored ? photograph_of(file, std::move(stored), has_all) : nullptr;
}

size measure_picture(bytes file) {
    using namespace std::string_view_literals;
    const char* const format = format_of(file);
    const bool is_known = format && (format == "png"sv || format == "jpeg"sv) && pixbuf_library();
    GdkPixbufLoader* const loader = is_known ? PIXBUF(loader_new_with_type)(format, nullptr) : nullptr;
    if (!loader) return {};
    size found;
    const auto keep = [](GdkPixbufLoader* from, int width, int height, void* its) {
        *static_cast<size*>(its) = {width, height};
        PIXBUF(loader_set_size)(from, 0, 0);  // stops the decoder
    };
    (void)load(loader, file, keep, &found);
    LATE_CALL(pixbuf_library(), g_object_unref)(loader);
    return std::int64_t{found.width} * found.height <= most_in(file) ? found : size{};
}

static std::shared_ptr<picture> read(bytes file, size wanted, bool has_all) {
    // Never destroyed: other threads may read while the process ends.
    static failed_files& failed = *new failed_files;
    if (failed.has(file)) return nullptr;
    const win::opened_allowance opened(file.size());
    const std::int64_t before = win::work_left();
    std::shared_ptr<picture> made = read_known(file, wanted, has_all);
    const bool was_long = before - win::work_left() > work_for_metafile / 20;
    if (!made && was_long && before >= work_for_metafile) failed.add(file);
    return made;
}

std::shared_ptr<picture> read_picture(bytes file, size wanted) { return read(file, wanted, true); }
std::shared_ptr<picture> read_for_area(bytes file, size area) { return read(file, area, area.empty()); }

}  // namespace draw

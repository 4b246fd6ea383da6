// Pictures come from files, databases, the clipboard and other programs. Their first bytes tell the format,
// so only the decoders named here ever see them. Icons and pointers are taken apart here, since they hold
// several pictures, of which a decoder would give one.
#include <algorithm>
#include <cstring>
#include <deque>
#include <mutex>
#include <string_view>

#include "draw/jpeg.h"
#include "draw/littleendian.h"
#include "draw/metafile.h"
#include "draw/metafileprogram.h"
#include "draw/picture.h"
#include "draw/pixbuf.h"
#include "draw/pixels.h"
#include "win/allowance.h"

namespace draw {

namespace {

using bytes = std::span<const std::byte>;

// More than the best packed format holds.
constexpr std::int64_t most_in_a_byte = 10'000;

std::int64_t most_in(bytes file) {
    return std::min(most_pixels, static_cast<std::int64_t>(file.size()) * most_in_a_byte);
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

// The decoder makes room for whatever these places claim.
bool places_inside(bytes bitmap_file) {
    return number(bitmap_file, 10, 4) <= bitmap_file.size() &&
           number(bitmap_file, 14, 4) <= bitmap_file.size();
}

void copy_pixels(GdkPixbuf* from, std::uint32_t* to) {
    const auto& p = pixbuf();
    const int width = p.get_width(from), height = p.get_height(from), parts = p.get_n_channels(from);
    const std::size_t stride = p.get_rowstride(from);
    const std::uint8_t* const first = p.read_pixels(from);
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
    std::vector<std::uint32_t> pixels(static_cast<std::size_t>(pixbuf().get_width(from)) *
                                      pixbuf().get_height(from));
    copy_pixels(from, pixels.data());
    return pixels;
}

// How many pictures a GIF holds, since the decoder repeats them for ever.
int gif_frames(bytes file) {
    const auto table = [&](std::size_t flags) {
        const std::uint32_t value = number(file, flags, 1);
        return value & 0x80 ? std::size_t{3} << ((value & 7) + 1) : 0;
    };
    std::size_t at = 13 + table(10);
    const auto skip_blocks = [&] {
        while (at < file.size() && file[at] != std::byte{0}) at += 1 + number(file, at, 1);
        ++at;
    };
    int frames = 0;
    while (at < file.size()) {
        const std::uint32_t kind = number(file, at, 1);
        if (kind == 0x21) {
            at += 2;
        } else if (kind == 0x2C) {
            ++frames;
            at += 10 + table(at + 9) + 1;
        } else {
            break;
        }
        skip_blocks();
    }
    return frames;
}

void add_frames(picture& to, GdkPixbufAnimation* from, int frames, std::int64_t most) {
    const auto& p = pixbuf();
    const std::int64_t each = std::int64_t{to.area().width} * to.area().height;
    G_GNUC_BEGIN_IGNORE_DEPRECATIONS
    GTimeVal time{};
    GdkPixbufAnimationIter* const frame = p.animation_get_iter(from, &time);
    // The decoder goes through those before each time.
    for (int i = 0; i < frames && each * i <= most && win::allow_work(each + i); ++i) {
        GdkPixbuf* const shown = p.animation_iter_get_pixbuf(frame);
        if (!shown || p.get_width(shown) != to.area().width || p.get_height(shown) != to.area().height) break;
        const int delay = std::max(p.animation_iter_get_delay_time(frame), 0);
        if (i == 0)
            copy_pixels(shown, to.pixels().data()), to.set_delay(0, delay);
        else
            to.add_frame(pixels_of(shown), delay);
        if (delay == 0) break;
        time.tv_usec += delay * 1000L;
        time.tv_sec += time.tv_usec / 1'000'000;
        time.tv_usec %= 1'000'000;
        p.animation_iter_advance(frame, &time);
    }
    G_GNUC_END_IGNORE_DEPRECATIONS
    p.unref(frame);
}

void refuse_giants(GdkPixbufLoader* loader, int width, int height, void* most) {
    const std::int64_t pixels = std::int64_t{width} * height;
    if (pixels > *static_cast<const std::int64_t*>(most) || !win::allow_work(pixels))
        pixbuf().loader_set_size(loader, 0, 0);
}

std::shared_ptr<picture> decode(bytes file, const char* format, std::int64_t most) {
    const auto& p = pixbuf();
    if (!pixbuf_library()) return nullptr;
    GdkPixbufLoader* const loader = p.loader_new_with_type(format, nullptr);
    if (!loader) return nullptr;
    p.connect(loader, "size-prepared", reinterpret_cast<GCallback>(refuse_giants), &most, nullptr,
              GConnectFlags{});
    const bool written =
        p.loader_write(loader, reinterpret_cast<const guchar*>(file.data()), file.size(), nullptr);
    const bool whole = p.loader_close(loader, nullptr) && written;
    std::shared_ptr<picture> result;
    GdkPixbuf* const first = whole ? p.loader_get_pixbuf(loader) : nullptr;
    if (first && p.get_width(first) > 0 && p.get_height(first) > 0) {
        result = std::make_shared<picture>(size{p.get_width(first), p.get_height(first)});
        GdkPixbufAnimation* const all = p.loader_get_animation(loader);
        const int frames = std::string_view(format) == "gif" ? gif_frames(file) : 1;
        if (frames > 1 && all && !p.animation_is_static_image(all))
            add_frames(*result, all, frames, most);
        else
            copy_pixels(first, result->pixels().data());
    }
    p.unref(loader);
    return result;
}

// Those that took long and gave nothing, whatever their names: nobody waits for them again.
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

// The best entry of each size, from the smallest on.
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
        // Pictures that are no PNG begin with a header that tells their depth.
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
    if (is_png(entry.data)) return decode(entry.data, "png", most);
    if (number(entry.data, 0, 4) > entry.data.size()) return nullptr;  // the length of its header
    // A file with this picture alone.
    const auto low = [](auto value, int shift) { return static_cast<std::byte>(value >> shift & 255); };
    const std::uint32_t length = static_cast<std::uint32_t>(entry.data.size());
    std::vector<std::byte> file{
        std::byte{0},   std::byte{0},        std::byte{1},         std::byte{0},  std::byte{1},
        std::byte{0},   low(entry.width, 0), low(entry.height, 0), std::byte{0},  std::byte{0},
        std::byte{1},   std::byte{0},        low(entry.depth, 0),  std::byte{0},  low(length, 0),
        low(length, 8), low(length, 16),     low(length, 24),      std::byte{22}, std::byte{0},
        std::byte{0},   std::byte{0}};
    file.insert(file.end(), entry.data.begin(), entry.data.end());
    return decode(file, "ico", most);
}

std::shared_ptr<picture> read_icon(bytes file, size wanted) {
    if (wanted.empty()) wanted = {32, 32};
    const bool pointer = number(file, 2, 2) == 2;
    std::vector<std::shared_ptr<picture>> sizes;
    std::int64_t most = most_in(file);  // in all together: several may have the same bytes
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
    // A few commands may draw a large picture, whose size is limited already.
    const bool has_pixels = readable->format == "bmp"sv;
    return decode(readable->bytes, readable->format, has_pixels ? most_in(file) : most_pixels);
}

static std::shared_ptr<picture> photograph_of(bytes jpeg, std::shared_ptr<picture> stored) {
    const turning how = turning_of(jpeg);
    if (how.moves()) {
        const size area = stored->area();
        auto upright = std::make_shared<picture>(how.area_of(area));
        std::ranges::copy(turned(std::as_const(*stored).pixels(), area, how), upright->pixels().begin());
        stored = std::move(upright);
    }
    if (has_usual_colours(jpeg))
        stored->set_photograph(std::make_shared<const std::vector<std::byte>>(jpeg.begin(), jpeg.end()));
    return stored;
}

static std::shared_ptr<picture> read_known(bytes file, size wanted) {
    using namespace std::string_view_literals;
    if (begins(file, "\0\0\1\0"sv) || begins(file, "\0\0\2\0"sv)) return read_icon(file, wanted);
    if (is_metafile(file)) return ask_for_metafile(file);
    const char* const format = format_of(file);
    if (!format || (begins(file, "BM") && !places_inside(file))) return nullptr;
    std::shared_ptr<picture> read = decode(file, format, most_in(file));
    return read && format == "jpeg"sv ? photograph_of(file, std::move(read)) : read;
}

std::shared_ptr<picture> read_picture(bytes file, size wanted) {
    static failed_files& failed = *new failed_files;  // others may read while the process ends
    if (failed.has(file)) return nullptr;
    const win::opened_allowance opened(file.size());
    const std::int64_t before = win::work_left();
    std::shared_ptr<picture> made = read_known(file, wanted);
    const bool was_long = before - win::work_left() > work_for_metafile / 20;
    if (!made && was_long && before >= work_for_metafile) failed.add(file);
    return made;
}

}  // namespace draw

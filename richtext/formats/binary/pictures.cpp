/*
 * Finds pictures in the nested records of drawings and turns them into insets. take_record cuts
 * one record off, and for_records walks through a tree of them with a callback that keeps what it
 * needs. picture_in_data reads a picture in the text directly. shape_pictures first collects where
 * the pictures are and which shape uses which, then reads a picture when find first asks for it
 * and keeps it for further shapes.
 */
#include "pictures.h"

#include <zlib.h>

#include "look.h"
#include "win/allowance.h"
#include "win/latelibrary.h"

namespace rich_text::binary {

namespace {

// Types of the records that drawings consist of. Some contain others.
enum record : std::uint32_t {
    // The order of the numbers matters: types up to `shape` contain records, those from
    // first_picture to last_picture are pictures, and file_of tells packed metafiles from other
    // pictures by comparing with `metafile`.
    shape = 0xF004,
    picture_entry = 0xF007,
    shape_id = 0xF00A,
    shape_options = 0xF00B,
    first_picture = 0xF01A,
    metafile = 0xF01B,
    old_drawing = 0xF01C,
    bitmap = 0xF01F,
    last_picture = 0xF02A,
};
constexpr std::size_t head_size = 8, entry_size = 36;

// Removes the first record, and returns its contents.
std::string_view take_record(std::string_view& from, std::uint32_t& type, std::uint32_t& instance) {
    // The lower four bits are not part of the instance: 0x0630 gives 0x63.
    instance = number_at(from, 0, 2) >> 4;
    type = number_at(from, 2, 2);
    const std::string_view body = part_of(from, head_size, number_at(from, 4, 4));
    // At least the head is removed, even for a record without contents, so loops over records
    // always come to an end.
    from.remove_prefix(std::min(head_size + body.size(), from.size()));
    return body;
}

bool has_records(std::uint32_t type) { return type >= 0xF000 && type <= shape; }

// Calls `take` for all records. A shape comes before its contents.
template <class Take>
void for_records(std::string_view from, Take& take, int depth = 0) {
    // Contents nested deeper than this are not visited, which bounds the recursion. The record
    // that holds them is still passed to `take`.
    constexpr int deepest = 20;
    while (from.size() > head_size) {
        std::uint32_t type = 0, instance = 0;
        const std::string_view body = take_record(from, type, instance);
        take(type, instance, body);
        if (has_records(type) && depth < deepest) for_records(body, take, depth + 1);
    }
}

// Returns an empty string when the library is absent, the work is not allowed or the data is
// damaged. The callers take that as no picture.
std::string unpacked(std::string_view bytes, std::size_t size) {
    constexpr std::size_t most = 100'000'000, most_in_a_byte = 1032;
    static const win::late_library library("libz.so.1");
    // The size is what the file claims. Deflate cannot expand a byte to more than about 1032, so
    // 1000 packed bytes never get more than 1,032,000, whatever is claimed.
    size = std::min({size, most, bytes.size() * most_in_a_byte});
    if (!win::allow_work(static_cast<std::int64_t>(size / 10))) return {};
    std::string made(size, '\0');
    // Goes in as the room available and comes out as the bytes written, to which the string is cut
    // below.
    uLongf length = made.size();
    if (!library || LATE_FUNCTION(library, uncompress)(reinterpret_cast<Bytef*>(made.data()), &length,
                                                       reinterpret_cast<const Bytef*>(bytes.data()),
                                                       bytes.size()) != Z_OK)
        return {};
    made.resize(length);
    return made;
}

// Returns the picture file in a record.
std::string file_of(std::uint32_t type, std::uint32_t instance, std::string_view body, std::int32_t width,
                    std::int32_t height) {
    constexpr std::size_t id_size = 16, metafile_head = 34;
    // An odd instance means that two ids of 16 bytes precede the picture, an even one that there
    // is one.
    body = part_of(body, instance % 2 ? 2 * id_size : id_size, body.size());
    // This kind is not converted. The empty result lets first_in go on to the next picture. The
    // check has to precede the next one, which would take it for a bitmap format.
    if (type == old_drawing) return {};
    if (type > metafile) {
        const std::string_view bytes = part_of(body, 1, body.size());
        return type == bitmap ? file_of_bitmap(bytes) : std::string(bytes);
    }
    // Metafiles have a head of 34 bytes: the unpacked size at 0, the stored size at 28, and at 32
    // a byte that is 0 for packed data.
    const std::string_view bytes = part_of(body, metafile_head, number_at(body, 28, 4));
    const bool is_packed = number_at(body, 32, 1) == 0;
    const std::string plain = is_packed ? unpacked(bytes, number_at(body, 0, 4)) : std::string(bytes);
    return type == metafile && !plain.empty() ? file_of_metafile(plain, width, height) : plain;
}

// The first picture among records.
std::shared_ptr<const inset> first_in(std::string_view records, std::int32_t width, std::int32_t height) {
    std::string file;
    // An empty `file` also means that nothing was found yet, so the first readable picture wins
    // and later ones are not unpacked.
    auto take = [&](std::uint32_t type, std::uint32_t instance, std::string_view body) {
        if (type == picture_entry && file.empty()) {
            // for_records does not look inside an entry, so its picture is taken out here. It
            // follows 36 bytes and a name whose length is at byte 33: with a name of 10 bytes it
            // begins at 46.
            body = part_of(body, entry_size + number_at(body, 33, 1), body.size());
            if (body.size() <= head_size) return;
            // Overwrites type and instance with those of the inner record, so that the check below
            // sees the picture.
            body = take_record(body, type, instance);
        }
        if (type >= first_picture && type <= last_picture && file.empty())
            file = file_of(type, instance, body, width, height);
    };
    for_records(records, take);
    return file.empty() ? nullptr : inset_of_picture(std::move(file), width, height);
}

}  // namespace

std::shared_ptr<const inset> picture_in_data(std::string_view data, std::size_t place) {
    constexpr std::uint32_t has_name = 0x66;
    const std::string_view all = part_of(data, place, number_at(data, place, 4));
    const auto measure = [&](std::size_t goal) {
        // 1440 twips at 500 per mille are 720, half an inch; a scale of 0 means full size. Even
        // the largest product, 65535 * 65535, fits in 32 bits without a sign.
        const std::uint32_t scale = number_at(all, goal + 4, 2);  // per mille
        return length_of(static_cast<std::int32_t>(number_at(all, goal, 2) * (scale ? scale : 1000) / 1000));
    };
    std::size_t begin = number_at(all, 4, 2);
    // A name, with its length in one byte before it, stands between the head and the records.
    if (number_at(all, 6, 2) == has_name) begin += 1 + number_at(all, begin, 1);
    return first_in(part_of(all, begin, all.size()), measure(0x1C), measure(0x1E));
}

// main_ refers to bytes of `from`, which has to outlive this object.
shape_pictures::shape_pictures(const file& from) : main_(from.main()) {
    constexpr std::uint32_t picture_option = 0x104, option_number = 0x3FFF;
    // Kept between calls: the options of a shape do not name it, so they belong to the id that
    // came last.
    std::uint32_t shape = 0;
    auto take = [&](std::uint32_t type, std::uint32_t instance, std::string_view body) {
        // Entries are stored even when they cannot be used, because shapes refer to them by their
        // position, counting from 1.
        if (type == picture_entry) places_.push_back(number_at(body, 28, 4));
        if (type == shape_id) shape = number_at(body, 0, 4);
        if (type != shape_options) return;
        // The instance is the number of options, six bytes each: two of number and flags, four of
        // value. The two highest bits are flags, so 0x4104 is option 0x104 too.
        for (std::size_t each = 0; each < std::min<std::size_t>(instance, body.size() / 6); ++each)
            if ((number_at(body, each * 6, 2) & option_number) == picture_option)
                numbers_[shape] = number_at(body, each * 6 + 2, 4);
    };
    std::string_view drawings = from.table_of(table::drawings);
    std::uint32_t type = 0, instance = 0;
    // The first record holds the pictures that the drawings behind it share.
    for_records(take_record(drawings, type, instance), take);
    // A byte before each drawing tells which part of the document it belongs to.
    while (drawings.size() > 1 + head_size) {
        drawings.remove_prefix(1);
        for_records(take_record(drawings, type, instance), take);
    }
}

std::shared_ptr<const inset> shape_pictures::find(std::uint32_t shape, std::int32_t width,
                                                  std::int32_t height) {
    const auto number = numbers_.find(shape);
    if (number == numbers_.end() || number->second == 0 || number->second > places_.size()) return nullptr;
    // The entry is made before reading, so a picture that cannot be read stays as null and is not
    // tried again.
    const auto [found, is_new] = read_.try_emplace(number->second);
    if (is_new) {
        std::string_view record = part_of(main_, places_[number->second - 1], main_.size());
        std::uint32_t type = 0, instance = 0;
        const std::string_view body = take_record(record, type, instance);
        const bool is_picture = type >= first_picture && type <= last_picture;
        std::string file = is_picture ? file_of(type, instance, body, width, height) : "";
        if (!file.empty()) found->second = inset_of_picture(std::move(file), width, height);
    }
    if (!found->second || width <= 0 || height <= 0) return found->second;
    // The stored picture has the size of the shape that asked first and may be in use there, so
    // other sizes get a copy.
    auto made = std::make_shared<inset>(*found->second);
    made->width = width;
    made->height = height;
    return made;
}

}  // namespace rich_text::binary

/*
 * Writes and reads the stream that makes a storage a link. `put_link` and `link_in` go through the
 * same fields in the same order, so a change to one needs the other changed too. The file is named
 * twice, relative and in full. Each name is a record behind its length, with the path in 8 bits
 * and again in UTF-16.
 */
#include "embed/storedlink.h"

#include <algorithm>
#include <climits>
#include <cstring>

#include "com/ids.h"
#include "embed/records.h"
#include "embed/storedfile.h"
#include "shr/ansi.h"

namespace embed {

namespace {

constexpr std::u16string_view object_stream = u"\1Ole";
constexpr GUID file_name = com::classic_id(0x00000303);
constexpr std::uint32_t is_link = 1, always_updated = 1;

std::string written(const GUID& id) { return {reinterpret_cast<const char*>(&id), sizeof id}; }

// A name of a file as other programs take it: in 8 bits, then whole.
std::string name_record(std::u16string_view path) {
    std::string record = written(file_name);
    put_number(record, 0, 2);  // folders to go up first
    put_counted_text(record, shr::to_ansi_replacing(path));
    put_number(record, 0xDEADFFFF);
    record.append(20, '\0');
    const std::size_t bytes = path.size() * sizeof(char16_t);
    // Counts the four bytes of the next number and the two after it as well: 5 units give 16 here
    // and 10 below.
    put_number(record, bytes + 6);
    put_number(record, bytes);
    put_number(record, 3, 2);
    record.append(reinterpret_cast<const char*>(path.data()), bytes);
    return record;
}

// Writes a name behind its length, which counts its own four bytes, too.
void put_name(std::string& to, std::u16string_view path) {
    const std::string record = path.empty() ? "" : name_record(path);
    put_number(to, record.empty() ? 0 : record.size() + 4);
    to += record;
}

// The outer reader passes the whole name before its content is looked at, so the next one is found
// even when this one gives nothing.
std::u16string take_name(record_reader& from) {
    const std::uint32_t length = from.number();
    // A length below its own four bytes would wrap in the subtraction.
    if (length < 4) return {};
    record_reader record(from.take(length - 4));
    if (record.take(sizeof(GUID)) != written(file_name)) return {};
    const std::uint32_t upwards = record.number(2);
    std::u16string path = shr::from_ansi_replacing(record.counted_text());
    record.take(24);
    // More than the bare six bytes means that a path in UTF-16 follows, which replaces the one in
    // 8 bits.
    if (record.number() > 6) {
        const std::uint32_t size = record.number();
        record.number(2);
        const std::string_view bytes = record.take(size);
        path.resize(bytes.size() / sizeof(char16_t));
        if (!path.empty()) std::memcpy(path.data(), bytes.data(), path.size() * sizeof(char16_t));
    }
    constexpr std::u16string_view folder_above = u"../";
    // Checked before the loop, as the count may be up to 65535. A count of 2 puts `../../` in
    // front.
    if (record.failed() || upwards * folder_above.size() + path.size() > PATH_MAX) return {};
    std::u16string whole;
    for (std::uint32_t i = 0; i < upwards; ++i) whole += folder_above;
    return whole + path;
}

}  // namespace

void put_link(shr::compound_member& storage, const stored_link& link) {
    constexpr GUID link_class = com::classic_id(0x00000300);
    storage.is_folder = true;
    std::memcpy(storage.class_id.data(), &link_class, sizeof link_class);
    std::string stream;
    for (const std::uint32_t value : {0x02000001U, is_link, always_updated, 0U, 0U})
        put_number(stream, value);
    put_name(stream, link.relative);
    put_name(stream, link.path);
    put_number(stream, 0xFFFFFFFF);
    stream += written(GUID_NULL);  // no class, so any program for the file will do
    for (int i = 0; i < 2; ++i) put_number(stream, 0);
    for (const std::uint64_t time : {link.seen, link.seen, link.seen}) put_number(stream, time, 8);
    put_stream(storage, object_stream, std::move(stream));
}

std::optional<stored_link> link_in(const shr::compound_member& storage) {
    const auto stream = storage.find(object_stream);
    if (!stream || stream->is_folder) return {};
    record_reader reader(stream->bytes);
    reader.number();
    if (!(reader.number() & is_link)) return {};
    reader.take(8);
    // Skips a name whose length counts itself: 24 skips 20 more bytes, and 0 is raised to 4 so
    // that nothing wraps.
    reader.take(std::max(reader.number(), 4U) - 4);
    stored_link link;
    link.relative = take_name(reader);
    link.path = take_name(reader);
    // The 28 bytes that `put_link` writes between the names and the times.
    reader.take(sizeof(GUID) + 12);
    // The first of the three times. A stream that ends before it still gives a link, with 0 here.
    link.seen = reader.number();
    link.seen |= std::uint64_t{reader.number()} << 32;
    if (link.path.empty() && link.relative.empty()) return {};
    return link;
}

}  // namespace embed

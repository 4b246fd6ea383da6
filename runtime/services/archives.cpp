// The compressor and the extractor of scripts.
#include "archiverun.h"
#include "objmgr/arrays.h"
#include "sysfunc/objectfields.h"
#include "systemtypes/services.h"

using namespace services;
using shr::archive_failure;
using shr::archive_kind;
using sysfunc::arguments;
using sysfunc::object_fields;
using sysfunc::variable;
using system_type::compressor;
using system_type::extractor;

namespace {

using name_list = std::vector<std::u16string>;

// Reads a text or an array of texts. Returns nothing when it or an item is null.
std::optional<name_list> names_in(COB_THIS* session, const value_record* given) {
    // An empty array is not null: it gives an empty list, not nothing.
    if (!given || given->is_null()) return std::nullopt;
    const auto text_of = [session](const value_record& value) -> std::u16string {
        const auto* text = static_cast<const char16_t*>(ot_get_valptr(session, &value));
        return text ? text : u"";
    };
    if (!given->is_array()) return name_list{text_of(*given)};
    name_list names;
    const auto* array = given->pointer<ob_array>();
    // The array hands out its items in runs, and the inner loop moves `i` on. Five items in runs
    // of three and two take `run(0)` and `run(3)`. A run without items would keep the outer loop
    // from ending.
    for (std::uint32_t i = 0; i < array->size();)
        for (const value_record& each : array->run(i)) {
            if (each.is_null()) return std::nullopt;
            names.push_back(text_of(each));
            ++i;
        }
    return names;
}

// Copies by length, so zero bytes inside the blob are kept.
std::string copy_of(std::span<const std::byte> blob) {
    return {reinterpret_cast<const char*>(blob.data()), blob.size()};
}

// Unknown numbers count as archive_kind::as_named.
archive_kind read_format(arguments& given) {
    // A missing argument becomes 0, which fails the test below just as a negative number or one
    // above `xz` does.
    const std::int16_t number = given.has_more() ? given.enumerated() : std::int16_t{0};
    const bool is_known = number > 0 && number <= static_cast<std::int16_t>(archive_kind::xz);
    return is_known ? static_cast<archive_kind>(number) : archive_kind::as_named;
}

// Gives a copy of the text, so a script that changes the field in an event doesn't affect the
// running call. It reads the extractor's field number and so fits only calls of that class.
std::u16string password_of(COB_THIS* session) {
    return std::u16string(object_fields(session, session->current_object).text(extractor::field::password));
}

// Stores the bytes in the variable, or none after a failure.
std::uint32_t end_with_bytes(archive_run& run, const variable& target, archive_failure failure,
                             std::string_view bytes) {
    // Drops what was unpacked or packed before the failure, so a script never gets part of a
    // result.
    if (failure != archive_failure::none) bytes = {};
    // The variable is set before `end` fires the last events, so their handlers already see the
    // result.
    target.set_blob(std::as_bytes(std::span(bytes)));
    return run.end(failure);
}

// Reads the compressor's settings once, before the run begins. Later changes by an event handler
// then apply to the next call, not to this one.
struct packing_fields {
    explicit packing_fields(COB_THIS* session) {
        const object_fields fields(session, session->current_object);
        level = fields.int_number(compressor::field::level);
        password = fields.text(compressor::field::password);
    }
    int level;
    std::u16string password;
};

// Takes the blob, the variable and an optional format, in this order. Each read moves on to the
// next argument, so the reads can't be rearranged.
std::uint32_t compress_blob(COB_THIS* session, arguments& given) {
    const std::string source = copy_of(given.blob());
    const variable target = given.reference();
    const archive_kind format = read_format(given);
    // Returns before the run exists, so a null argument fires no events and leaves the object's
    // state alone.
    if (given.has_null()) return sysfunc::give_null(session, type_long);
    const packing_fields fields(session);
    // The run must be constructed before the packing starts, which reports to it as its watcher,
    // and must last until `end` has given the result.
    archive_run run(session, compressor::slot::total);
    std::string packed;
    const archive_failure failure =
        shr::pack_bytes(source, packed, {format, fields.level, fields.password, &run});
    return end_with_bytes(run, target, failure, packed);
}

// Mirrors `compress_blob`, with the archive read from memory instead of from a path.
std::uint32_t extract_blob(COB_THIS* session, arguments& given) {
    const std::string source = copy_of(given.blob());
    const variable target = given.reference();
    read_format(given);  // the archive itself tells its format
    if (given.has_null()) return sysfunc::give_null(session, type_long);
    const std::u16string password = password_of(session);
    archive_run run(session, extractor::slot::total);
    shr::archive_reader archive(std::string_view(source), password);
    std::string bytes;
    const archive_failure failure = shr::read_packed(archive, u"", bytes, &run);
    return end_with_bytes(run, target, failure, bytes);
}

// Unpacks a single named entry into a variable, with the same events as the other forms of
// extraction.
std::uint32_t extract_one(COB_THIS* session, const std::u16string& path, const std::u16string& name,
                          const variable& target) {
    const std::u16string password = password_of(session);
    archive_run run(session, extractor::slot::total);
    shr::archive_reader archive(path, password);
    std::string bytes;
    const archive_failure failure = shr::read_packed(archive, name, bytes, &run);
    return end_with_bytes(run, target, failure, bytes);
}

// Without a value in `names` no selection is passed on, which differs from passing an empty list.
std::uint32_t extract_to_folder(COB_THIS* session, const std::u16string& path,
                                std::optional<std::span<const std::u16string>> names,
                                const std::u16string& folder) {
    const std::u16string password = password_of(session);
    archive_run run(session, extractor::slot::total);
    // The argument is evaluated first, so the whole unpacking and its events are over when `end`
    // fires the closing ones.
    return run.end(shr::unpack_archive(path, password, folder, names, &run));
}

// Returns the names in an archive, those of folders with `/` at the end; nothing when it can't be read.
std::optional<name_list> list_archive(COB_THIS* session, const std::u16string& path) {
    // Listing creates no `archive_run`, so it fires no events and `cancel` doesn't see it as a
    // running call.
    const std::u16string password = password_of(session);
    shr::archive_reader archive(path, password);
    name_list names;
    // The loop ends both after the last entry and at a failure. Only the question after it tells
    // the two apart, and then the names read so far are dropped.
    while (const auto entry = archive.next()) {
        names.push_back(entry->name);
        // A folder stored as `docs` is listed as `docs/`, and one stored as `docs/` stays as it
        // is.
        if (entry->kind == shr::packed_kind::folder && !entry->name.ends_with(u'/')) names.back() += u'/';
    }
    if (archive.failure() != archive_failure::none) return std::nullopt;
    return names;
}

}  // namespace

OV_EXPORT std::uint32_t fnCompress(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    // A blob as the first argument selects the form that stores its result in a variable.
    // `next_type` only looks ahead, so `compress_blob` still reads the blob itself.
    if (given.next_type() == type_blob) return compress_blob(session, given);
    if (sysfunc::is_refused(session, u"Compress")) return 0;
    // Sources, target and format are copied or converted here, before the run can fire an event.
    const std::optional<name_list> sources = names_in(session, given.value());
    const std::u16string target(given.text());
    const archive_kind format = read_format(given);
    // `names_in` reports null through its own result, since an item inside an array may be null as
    // well.
    if (!sources || given.has_null()) return sysfunc::give_null(session, type_long);
    const packing_fields fields(session);
    archive_run run(session, compressor::slot::total);
    return run.end(shr::pack_archive(*sources, target, {format, fields.level, fields.password, &run}));
}

// Apart from a blob, there are three forms: path and folder; path, one name and a variable; path,
// an array of names and a folder. The number of arguments and the type of the second one decide
// between them.
OV_EXPORT std::uint32_t fnExtract(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    if (given.next_type() == type_blob) return extract_blob(session, given);
    if (sysfunc::is_refused(session, u"Extract")) return 0;
    const std::u16string path(given.text());
    // Kept apart from the copied names, because whether it was an array decides the form further
    // down.
    const value_record* second = given.value();
    const std::optional<name_list> names = names_in(session, second);
    if (given.has_null() || !names) return sysfunc::give_null(session, type_long);
    // With two arguments the second text is the folder, not the name of an entry.
    if (count == 2) return extract_to_folder(session, path, std::nullopt, names->front());
    // The third argument is read only once its role is known: a variable for one name, a text for
    // an array.
    if (!second->is_array()) return extract_one(session, path, names->front(), given.reference());
    const std::u16string folder(given.text());
    // The earlier check ran before the folder was read, so it needs one of its own.
    if (given.has_null()) return sysfunc::give_null(session, type_long);
    return extract_to_folder(session, path, *names, folder);
}

OV_EXPORT std::uint32_t fnExtGetFilesCount(COB_THIS* session, std::uint32_t count) {
    if (sysfunc::is_refused(session, u"GetFilesCount")) return 0;
    arguments given(session, count);
    const std::u16string path(given.text());
    if (given.has_null()) return sysfunc::give_null(session, type_long);
    const std::optional<name_list> names = list_archive(session, path);
    // An archive without entries gives 0, while one that can't be read gives -1. Folders with
    // entries of their own count too.
    return sysfunc::give_long(session, names ? static_cast<std::int32_t>(names->size()) : -1);
}

OV_EXPORT std::uint32_t fnExtGetFilesList(COB_THIS* session, std::uint32_t count) {
    if (sysfunc::is_refused(session, u"GetFilesList")) return 0;
    arguments given(session, count);
    const std::u16string path(given.text());
    const variable target = given.reference();
    if (given.has_null()) return sysfunc::give_null(session, type_long);
    const std::optional<name_list> names = list_archive(session, path);
    // After a failure the variable keeps its old value, unlike in the forms that extract into a
    // variable.
    if (names) target.set_texts(*names);
    return sysfunc::give_long(session, names ? 1 : -1);
}

// Both classes can use the same `cancel`, because it works on the session's current object and
// their state has the same field number.
OV_EXPORT std::uint32_t fnCompressorCancel(COB_THIS* session, std::uint32_t) {
    return archive_run::cancel(session);
}
OV_EXPORT std::uint32_t fnExtractorCancel(COB_THIS* session, std::uint32_t) {
    return archive_run::cancel(session);
}

// Reading and writing open files.
//
// FileRead and FileWrite move no more than an int can count, and cut text between characters; their Ex forms
// move all. Results count the file's bytes, without byte-order mark and line end.
#include "engine/errornumbers.h"
#include "filetable.h"
#include "shr/text.h"
#include "sysfunc/arguments.h"
#include "win/error.h"

using namespace sysfunc;

namespace {

// Negative like file_failed, but a different number, so callers can tell the end from an error and
// both from a byte count, which is at least 0.
constexpr std::int16_t end_of_file = -100;
// The short limit keeps each count within the 16-bit result of FileRead and FileWrite, and the
// long one within the 32-bit result of the Ex forms. no_limit switches off one of the two limits,
// bytes or units, that whole_characters takes.
constexpr std::size_t short_limit = 32765, long_limit = INT32_MAX, no_limit = SIZE_MAX;

// Nothing after a runtime error.
using result = std::optional<std::int32_t>;

// The cast loses nothing as long as callers keep the size within long_limit, which they check or
// ask for beforehand.
result count_of(std::size_t bytes) { return static_cast<std::int32_t>(bytes); }

// A number that is open for the other kind of access is treated like one that is not open.
FN_FILEDATA* find_for(COB_THIS* session, std::int16_t number, file_access access) {
    FN_FILEDATA* data = FN_FileFind(session, number);
    return data && data->access == access ? data : nullptr;
}

// One call of a function that reads. The variable is set last: that may run a script, which may close the
// file.
class reading {
  public:
    reading(COB_THIS* session, FN_FILEDATA& data, variable target)
        : session_(session),
          file_(data.file),
          encoding_(data.encoding),
          mark_(shr::byte_order_mark(data.encoding)),
          target_(target) {}

    // Reads a line up to the limit. The rest is the next line, even if that is only the line's end.
    result short_line() {
        skip_mark();
        // Looks at enough bytes for one character more than the limit, so that a line that goes on
        // beyond it can be told from one that fits.
        const auto line = file_.look_at_line(encoding_, (short_limit + 1) * shr::longest_character, false);
        if (!line) return failure();
        // An empty line still has its line end and gives 0; only when both are missing has the
        // file ended.
        if (line->text.empty() && !line->end_size) return end_of_file;
        // Fewer bytes than the limit can't hold too many units, so ordinary lines skip the search
        // for a place to cut.
        if (line->text.size() >= short_limit) {
            const shr::text_extent part =
                shr::whole_characters(encoding_, line->text, {no_limit, short_limit});
            // A text of exactly 32765 units is taken without its line end, so the next call finds
            // an empty line and gives 0.
            if (part.bytes < line->text.size() || part.units == short_limit) {
                file_.take(part.bytes);
                return store_text(line->text.substr(0, part.bytes), short_limit, false);
            }
        }
        // The file moves on before the text is stored, because storing may close it. The bytes
        // looked at are still read after that, so take has to leave them in place.
        file_.take(line->text.size() + line->end_size);
        // The limit counts units but the result counts bytes, so it is capped: a UTF-8 line of
        // 20000 two-byte characters is stored whole, and its 40000 bytes are reported as 32765.
        return store_text(line->text, std::min(line->text.size(), short_limit), false);
    }

    result whole_line() {
        skip_mark();
        const auto line = file_.look_at_line(encoding_, long_limit, shr::unit_size(encoding_) == 2);
        if (!line) return failure();
        if (line->text.size() > long_limit) return out_of_memory();
        file_.take(line->text.size() + line->end_size);
        const result count = store_unmarked_text(line->text);
        // The end is recognized only after storing, so at the end of the file the variable becomes
        // empty, whereas short_line leaves it alone. An error has no count, does not equal 0 and
        // is passed on. Only local values are used here, as the file may be closed by now.
        return count == 0 && !line->end_size ? end_of_file : count;
    }

    result short_text() {
        // Has to be asked before take moves the position.
        const bool is_at_start = file_.is_at_start();
        std::optional<std::string_view> bytes = file_.look(short_limit + shr::longest_character);
        if (!bytes) return failure();
        if (bytes->empty()) return end_of_file;
        // Cuts by bytes, not units: in UTF-16 the odd limit of 32765 leaves at most 32764 bytes.
        // The few bytes looked at beyond the limit show whether the last character is whole.
        if (bytes->size() > short_limit)
            bytes = bytes->substr(0, shr::whole_characters(encoding_, *bytes, {short_limit, no_limit}).bytes);
        file_.take(bytes->size());
        // The mark is removed after it was taken from the file, so it uses up part of the limit
        // but is not counted. A file that holds nothing but a mark gives 0 here, not the end of
        // the file.
        if (is_at_start && bytes->starts_with(mark_)) bytes->remove_prefix(mark_.size());
        return store_text(*bytes, bytes->size(), false);
    }

    // Reads up to `limit` bytes. In text mode they begin behind the byte-order mark.
    result piece(std::size_t limit, file_mode mode) {
        // The end is tested before the mark is skipped, so a text file with only a mark gives 0
        // first and the end at the next call.
        const std::optional<std::string_view> next = file_.look(1);
        if (!next) return failure();
        if (next->empty()) return end_of_file;
        if (mode == file_mode::text) skip_mark();
        // The limit applies to blobs only; a string gets all the rest of the file.
        return target_.type() == type_string ? rest_as_text() : blob(limit);
    }

  private:
    void skip_mark() {
        if (mark_.empty() || !file_.is_at_start()) return;
        if (const auto first = file_.look(mark_.size()); first && first->starts_with(mark_))
            file_.take(mark_.size());
    }

    result rest_as_text() {
        std::optional<std::string_view> bytes = file_.look(long_limit);
        if (!bytes) return failure();
        if (bytes->size() > long_limit) return out_of_memory();
        file_.take(bytes->size());
        return store_unmarked_text(*bytes);
    }

    result blob(std::size_t limit) {
        // The size is found first so that the cell can be allocated in one piece; the read may
        // still return less, and the cell's length is set from what it did return.
        std::optional<std::size_t> size = file_.available(limit);
        if (!size) return failure();
        auto* cell = static_cast<ob_blob*>(
            shr_heap_alloc(session_->heap, sizeof(ob_blob) + *size, session_->value_subpool));
        if (!cell) return out_of_memory(u",Memory is not enough!");
        size = file_.read({reinterpret_cast<char*>(cell->data), *size});
        // Until it is assigned to the variable, the cell belongs to this function and has to be
        // freed on failure.
        if (!size) return ob_free_value(session_, cell), file_failed;
        cell->length = static_cast<std::uint32_t>(*size);
        ot_assign_ref_blob(session_, target_.packet(), cell, 0);
        return count_of(*size);
    }

    // Leaves out a byte-order mark, which files that were joined have in their middle, too.
    result store_unmarked_text(std::string_view bytes) {
        // The count is that of all bytes passed in, including a mark left out here. One at the
        // start of the file was already skipped by the callers and is not in it.
        return store_text(bytes.substr(bytes.starts_with(mark_) ? mark_.size() : 0), bytes.size(), true);
    }

    result store_text(std::string_view bytes, std::size_t count, bool refuses_bad_utf8) {
        // Room for the most units the bytes can become, plus the ending 0. A size beyond 32 bits
        // is treated like a failed allocation.
        const std::size_t size = (shr::most_units(encoding_, bytes.size()) + 1) * sizeof(char16_t);
        auto* text = static_cast<char16_t*>(
            size <= UINT32_MAX ? shr_heap_alloc_measured(session_->heap, size, session_->value_subpool)
                               : nullptr);
        if (!text) return out_of_memory();
        const shr::decoded read = shr::decode(encoding_, bytes, text);
        // Only the long forms refuse bad UTF-8; the short ones store whatever decode made of it.
        if (read.has_bad_utf8 && refuses_bad_utf8) {
            ob_free_value(session_, text);
            return raise(u"Conversion from UTF8 to UTF16LE failed!");
        }
        // The text may be shorter than its block, so the length kept with the block is counted
        // anew from the text.
        text[read.length] = 0;
        *shr_heap_measure(text).number = shr_text_length(text);
        // From here on the variable has the text, and file_ must not be used again.
        ot_assign_ref_string(session_, target_.packet(), text, 0);
        return count_of(count);
    }

    // Lack of memory becomes a runtime error, anything else the result -1. The error code has to
    // be read before another call can change it.
    result failure() { return GetLastError() == ERROR_NOT_ENOUGH_MEMORY ? out_of_memory() : file_failed; }
    result out_of_memory(const char16_t* text = u"Memory is not enough!") { return raise(text); }
    // The empty result makes the exported function return 0 without giving a value. Bytes that
    // were taken before the error stay taken.
    result raise(const char16_t* text) {
        file_.take(0);
        rt_formatted_error(session_, error::function_failed, text);
        return std::nullopt;
    }

    COB_THIS* session_;
    // Refers into the session's table of open files, so it is valid only until a script closes the
    // file.
    shr::buffered_file& file_;
    shr::encoding encoding_;
    std::string_view mark_;
    variable target_;
};

// Text mode is left to the Ex form. A line needs a string variable; a stream is decoded for a
// string and copied as bytes for a blob.
result read_short(COB_THIS* session, FN_FILEDATA* data, variable target) {
    if (!data || data->mode == file_mode::text) return file_failed;
    reading read(session, *data, target);
    if (data->mode == file_mode::line) return target.type() == type_string ? read.short_line() : file_failed;
    return target.type() == type_string ? read.short_text() : read.piece(short_limit, data->mode);
}

// Whether the file's mode suits the value: a line is a string, a stream a blob, and a text either.
bool suits_long_form(const FN_FILEDATA* data, bool is_text, std::size_t limit) {
    // A limit above the largest 32-bit result is refused, not reduced. The test for null comes
    // first because the callers pass on what find_for returned.
    return data && data->mode != (is_text ? file_mode::stream : file_mode::line) && limit <= long_limit;
}

result read_long(COB_THIS* session, FN_FILEDATA* data, variable target, std::size_t limit) {
    if (!suits_long_form(data, target.type() == type_string, limit)) return file_failed;
    reading read(session, *data, target);
    // The limit is checked for lines as well, but a line is then read whole whatever it says.
    return data->mode == file_mode::line ? read.whole_line() : read.piece(limit, data->mode);
}

std::string_view mark_to_write(FN_FILEDATA& data) {
    return data.encoding != shr::encoding::ansi && data.file.is_at_start()
               ? shr::byte_order_mark(data.encoding)
               : "";
}

// Mark, text and line end are one write, so that no line of another program comes between them.
std::int32_t write_text(FN_FILEDATA& data, std::u16string_view text, std::size_t limit) try {
    // The buffer stays with the file, so its memory serves one write after the other.
    std::string& bytes = data.encoded;
    bytes.clear();
    if (const std::string_view mark = mark_to_write(data); !mark.empty()) bytes = mark;
    // The flag is set when a file is opened to append lines. The first write clears it and looks
    // once whether the last line lacks its end; if so, the new text starts on a line of its own.
    if (std::exchange(data.may_follow_half_line, false) && data.file.ends_within_line(data.encoding))
        bytes = shr::line_end(data.encoding);
    const std::size_t start = bytes.size();
    // One unit more than the limit is encoded, so that a text that is too long shows as too many
    // bytes without encoding all of it.
    if (!shr::encode(data.encoding, text.substr(0, limit + 1), bytes)) return file_failed;
    if (bytes.size() - start > limit) {
        // At the largest limit a text that is too long fails; at a smaller one it is cut at a
        // whole character. 20000 two-byte characters in UTF-8 are cut from 40000 bytes to 32764 by
        // the limit of 32765.
        if (limit == long_limit) return file_failed;
        bytes.resize(start + shr::whole_characters(data.encoding, std::string_view(bytes).substr(start),
                                                   {limit, no_limit})
                                 .bytes);
    }
    // Counted before the line end is added, and from behind the mark or line end put in front.
    const auto count = static_cast<std::int32_t>(bytes.size() - start);
    if (data.mode == file_mode::line) bytes += shr::line_end(data.encoding);
    const bool is_written = data.file.write(bytes);
    // Clearing keeps a string's memory, so after an unusually long text the buffer is swapped for
    // an empty one.
    if (bytes.capacity() > short_limit * shr::longest_character) std::string().swap(bytes);
    return is_written ? count : file_failed;
} catch (const std::bad_alloc&) {
    // Encoding a long text can run out of memory; the script then gets -1 and no exception leaves
    // the function.
    return file_failed;
}

// Removes the byte-order mark from the bytes if the file has one already.
std::string_view without_second_mark(FN_FILEDATA& data, std::string_view bytes) {
    const std::string_view mark = shr::byte_order_mark(data.encoding);
    // Only a blob written directly behind the mark can repeat it: in UTF-8 that is position 3.
    // Elsewhere the same bytes are data and are kept.
    const bool is_second = data.begins_with_mark && !mark.empty() && bytes.starts_with(mark) &&
                           data.file.position() == std::ssize(mark);
    return bytes.substr(is_second ? mark.size() : 0);
}

std::int32_t write_value(COB_THIS* session, FN_FILEDATA& data, const value_record& value, std::size_t limit) {
    const void* cell = ot_get_valptr(session, &value);
    if (value.type == type_string)
        return write_text(
            data, {static_cast<const char16_t*>(cell), cell ? values::argument_length(session, value) : 0},
            limit);
    if (value.type != type_blob || data.mode == file_mode::line) return file_failed;
    std::string_view bytes;
    // A blob without a cell is written as no bytes and gives 0.
    if (auto* blob = static_cast<const ob_blob*>(cell))
        bytes = {reinterpret_cast<const char*>(blob->data), std::min<std::size_t>(blob->length, limit)};
    if (data.mode == file_mode::text && !data.file.write(mark_to_write(data))) return file_failed;
    // Reports the size before a second mark was removed, so the script sees its whole blob as
    // written.
    return data.file.write(without_second_mark(data, bytes)) ? static_cast<std::int32_t>(bytes.size())
                                                             : file_failed;
}

}  // namespace

OV_EXPORT std::uint32_t fnFileRead(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"FileRead")) return 0;
    arguments given(session, count);
    const std::int16_t number = given.int_number();
    const variable target = given.reference();
    if (given.has_null()) return give_null(session, type_int);
    const result read = read_short(session, find_for(session, number, file_access::read), target);
    // Both negative results and every count up to 32765 fit in 16 bits. No value means that a
    // runtime error was raised.
    return read ? give_int(session, static_cast<std::int16_t>(*read)) : 0;
}

OV_EXPORT std::uint32_t fnFileReadEx(COB_THIS* session, std::uint32_t count) {
    // Both forms are refused under the same name, so they can't be told apart there.
    if (is_refused(session, u"FileRead")) return 0;
    arguments given(session, count);
    const std::int16_t number = given.int_number();
    const variable target = given.reference();
    const std::size_t limit = given.has_more() ? given.ulong_number() : long_limit;
    if (given.has_null()) return give_null(session, type_long);
    const result read = read_long(session, find_for(session, number, file_access::read), target, limit);
    return read ? give_long(session, *read) : 0;
}

OV_EXPORT std::uint32_t fnFileWrite(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"FileWrite")) return 0;
    arguments given(session, count);
    FN_FILEDATA* data = find_for(session, given.int_number(), file_access::write);
    const value_record* value = given.value();
    if (given.has_null()) return give_null(session, type_int);
    // Text mode is open to the Ex form only, as it is for reading.
    if (!data || data->mode == file_mode::text) return give_int(session, file_failed);
    return give_int(session, static_cast<std::int16_t>(write_value(session, *data, *value, short_limit)));
}

OV_EXPORT std::uint32_t fnFileWriteEx(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"FileWrite")) return 0;
    arguments given(session, count);
    FN_FILEDATA* data = find_for(session, given.int_number(), file_access::write);
    const value_record* value = given.value();
    const std::size_t limit = given.has_more() ? given.ulong_number() : long_limit;
    // Has to come before the value's type is looked at, so that a null argument gives null and not
    // -1.
    if (given.has_null()) return give_null(session, type_long);
    if (!suits_long_form(data, value->type == type_string, limit)) return give_long(session, file_failed);
    // The file can be used without another test, because suits_long_form has turned down a null
    // one.
    return give_long(session, write_value(session, *data, *value, limit));
}

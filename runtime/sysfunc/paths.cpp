// Functions on files and directories by their path. Those that only look at a file also find it along the
// search path; those that change something don't.
#include "filetable.h"
#include "sysfunc/arguments.h"
#include "sysfunc/programfiles.h"
#include "win/path.h"

using namespace sysfunc;

namespace {

// FileCopy and FileMove answer 1 on success, -1 when find_file doesn't find the source, and -2
// when the source exists but the copy or move itself fails.
constexpr std::int16_t no_source = -1, not_done = -2;

// The common part of functions with one path. `answer` gives the result.
template <typename Answer>
std::uint32_t with_path(COB_THIS* session, std::uint32_t count, const char16_t* name, std::uint16_t type,
                        Answer answer) {
    // A refused call returns 0 at once, before any argument is read, and `answer` doesn't run.
    if (is_refused(session, name)) return 0;
    arguments given(session, count);
    const std::u16string_view path = given.text();
    // A null path gives a null of `type` and skips `answer`, so `type` has to be the type that
    // `answer` gives otherwise.
    return given.has_null() ? give_null(session, type) : answer(path);
}

// A template, so that `call` can be a lambda that captures the session, as in fnFileExists, as
// well as a plain function such as win::is_directory.
template <typename Call>
std::uint32_t give_truth(COB_THIS* session, std::uint32_t count, const char16_t* name, Call call) {
    return with_path(session, count, name, type_boolean,
                     [&](std::u16string_view path) { return give_boolean(session, call(path)); });
}

// Turns the success of a call into 1 and its failure into file_failed. It takes a plain function
// pointer, so a lambda with captures doesn't fit here.
std::uint32_t give_outcome(COB_THIS* session, std::uint32_t count, const char16_t* name,
                           bool (*call)(std::u16string_view)) {
    return with_path(session, count, name, type_int, [&](std::u16string_view path) {
        return give_int(session, call(path) ? 1 : file_failed);
    });
}

// Goes through find_file, so a name can exist although nothing with that name lies in the current
// directory.
bool exists(COB_THIS* session, std::u16string_view name) { return find_file(session, name).has_value(); }

// Opening a pipe would wait for its writer.
win::file open_to_look(COB_THIS* session, std::u16string_view name) {
    const std::optional<std::u16string> path = find_file(session, name);
    // The check has to come before the open, which could already block. A name that isn't found
    // and one that isn't a plain file give the same empty result.
    if (!path || !win::is_plain_file(*path)) return {};
    // OPEN_EXISTING makes the call fail, not create an empty file, when the file has vanished
    // since the check.
    return CreateFileW(*path, GENERIC_READ, win::share_all, OPEN_EXISTING);
}

std::optional<shr::encoding> FN_FileDetectEncoding(COB_THIS* session, std::u16string_view name) {
    const win::file file = open_to_look(session, name);
    // Nothing is returned only when the file couldn't be opened; what was opened gets the encoding
    // that detect_encoding finds.
    return file ? std::optional(detect_encoding(file)) : std::nullopt;
}

}  // namespace

OV_EXPORT std::uint32_t fnFileExists(COB_THIS* session, std::uint32_t count) {
    return give_truth(session, count, u"FileExists",
                      [&](std::u16string_view path) { return exists(session, path); });
}
// DeleteFileW gets the path as the script gave it, without find_file, so a file of that name
// elsewhere on the search path isn't deleted in its place.
OV_SYSTEM_FUNCTION(fnFileDelete, give_truth, u"FileDelete", DeleteFileW)

OV_EXPORT std::uint32_t fnFileLength(COB_THIS* session, std::uint32_t count) {
    return with_path(session, count, u"FileLength", type_long, [&](std::u16string_view path) {
        const std::int64_t size = open_to_look(session, path).size();
        // A length of 2147483647 still fits. One byte more would turn negative in the cast, so it
        // is answered with file_failed.
        return give_long(session, size > INT32_MAX ? file_failed : static_cast<std::int32_t>(size));
    });
}

OV_EXPORT std::uint32_t fnFileLength64(COB_THIS* session, std::uint32_t count) {
    return with_path(session, count, u"FileLength", type_longlong, [&](std::u16string_view path) {
        // The 64-bit result needs no upper limit, unlike the one in fnFileLength.
        return give_longlong(session, open_to_look(session, path).size());
    });
}

OV_EXPORT std::uint32_t fnFileEncoding(COB_THIS* session, std::uint32_t count) {
    return with_path(session, count, u"FileEncoding", type_int, [&](std::u16string_view path) {
        const std::optional<shr::encoding> found = FN_FileDetectEncoding(session, path);
        // Null has two meanings for the script: the path was null, or the file couldn't be opened
        // to look at.
        return found ? give_int(session, static_cast<std::int16_t>(*found)) : give_null(session, type_int);
    });
}

OV_EXPORT std::uint32_t fnFileCopy(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"FileCopy")) return 0;
    arguments given(session, count);
    const std::u16string_view source = given.text(), target = given.text();
    // The third argument is optional. It is read only when it was given, and without it an
    // existing target is kept.
    const bool replaces = given.has_more() && given.enumerated() != 0;
    if (given.has_null()) return give_null(session, type_int);
    // The source is checked first, so that its absence gets its own code. CopyFileW's last
    // parameter asks to fail when the target exists, hence the negation.
    return give_int(session, !exists(session, source)               ? no_source
                             : CopyFileW(source, target, !replaces) ? 1
                                                                    : not_done);
}

OV_EXPORT std::uint32_t fnFileMove(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"FileMove")) return 0;
    arguments given(session, count);
    const std::u16string_view source = given.text(), target = given.text();
    if (given.has_null()) return give_null(session, type_int);
    // The same codes as in FileCopy, but there is no argument here that asks to replace a target.
    return give_int(session, !exists(session, source) ? no_source : MoveFileW(source, target) ? 1 : not_done);
}

// Empty when the directory is gone.
OV_EXPORT std::uint32_t fnGetCurrentDirectory(COB_THIS* session, std::uint32_t) {
    if (is_refused(session, u"GetCurrentDirectory")) return 0;
    return give_text(session, GetCurrentDirectoryW().value_or(u""));
}

OV_SYSTEM_FUNCTION(fnDirectoryExists, give_truth, u"DirectoryExists", win::is_directory)
OV_SYSTEM_FUNCTION(fnChangeDirectory, give_outcome, u"ChangeDirectory", SetCurrentDirectoryW)
OV_SYSTEM_FUNCTION(fnCreateDirectory, give_outcome, u"CreateDirectory", CreateDirectoryW)
OV_SYSTEM_FUNCTION(fnRemoveDirectory, give_outcome, u"RemoveDirectory", RemoveDirectoryW)

// The open files of a session. A file's number is its place in the table, from 1; a new file takes the lowest
// free one.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "objmgr/attachments.h"
#include "objmgr/session.h"
#include "shr/bufferedfile.h"

namespace sysfunc {

inline constexpr std::int16_t file_failed = -1;

enum class file_mode { line, stream, text };
enum class file_access { read, write };

}  // namespace sysfunc

struct FN_FILEDATA {
    sysfunc::file_mode mode;
    sysfunc::file_access access;
    shr::encoding encoding;
    shr::buffered_file file;
    std::string encoded;  // buffer for the text that is being written
    bool may_follow_half_line = false;
    bool begins_with_mark = false;  // the byte-order mark was written or kept when the file was opened
};

struct open_files {
    std::vector<std::unique_ptr<FN_FILEDATA>> all;
};

// Null when the number is not open.
inline FN_FILEDATA* FN_FileFind(COB_THIS* session, std::int64_t number) {
    const open_files* files = session->attached->find<open_files>();
    return files && number >= 1 && number <= std::ssize(files->all) ? files->all[number - 1].get() : nullptr;
}

// Returns the encoding that the byte-order mark names; ANSI without one.
shr::encoding detect_encoding(const win::file& file);

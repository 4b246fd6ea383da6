// The open files of a session. A file's number is its place in the table, from 1; a new file takes the lowest
// free one.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "app/rtdata.h"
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
    std::string encoded;  // room for the text that is being written
    bool may_follow_half_line = false;
};

struct FN_FILETABLE {
    std::vector<std::unique_ptr<FN_FILEDATA>> files;
};

// Null when the number is not open.
inline FN_FILEDATA* FN_FileFind(COB_THIS* session, std::int64_t number) {
    const FN_FILETABLE* table = session->rtdata ? session->rtdata->open_files : nullptr;
    return table && number >= 1 && number <= std::ssize(table->files) ? table->files[number - 1].get()
                                                                      : nullptr;
}

// What the byte-order mark says; ANSI without one.
shr::encoding FN_FileDetectEncodingHandle(const win::file& file);

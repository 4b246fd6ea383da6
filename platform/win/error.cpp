#include "win/error.h"

#include <cerrno>
#include <cstdio>

#include "win/thread.h"
#include "win/utf8.h"

std::uint32_t GetLastError() { return win::local.last_error; }

void SetLastError(std::uint32_t error) { win::local.last_error = error; }

std::u16string win::error_text(std::uint32_t error) {
    switch (error) {
#define WIN_ERROR_TEXT(name, number, text) \
    case number: return text;
        WIN_ERRORS(WIN_ERROR_TEXT)
#undef WIN_ERROR_TEXT
    }
    char text[48];
    std::snprintf(text, sizeof text, "Error %u (0x%08X).", error, error);
    return from_utf8(text);
}

static std::uint32_t error_of(int reason) {
    switch (reason) {
        case ENOENT: return ERROR_FILE_NOT_FOUND;
        case ENOTDIR:
        case ENAMETOOLONG:
        case ELOOP: return ERROR_PATH_NOT_FOUND;
        case EACCES:
        case EPERM:
        case EROFS:
        case EISDIR: return ERROR_ACCESS_DENIED;
        case EBADF: return ERROR_INVALID_HANDLE;
        case ENOMEM: return ERROR_NOT_ENOUGH_MEMORY;
        case ETXTBSY: return ERROR_SHARING_VIOLATION;
        case EEXIST: return ERROR_FILE_EXISTS;
        case EINVAL: return ERROR_INVALID_PARAMETER;
        case ENOSPC:
        case EDQUOT:
        case EFBIG: return ERROR_DISK_FULL;
        case ENOTEMPTY: return ERROR_DIR_NOT_EMPTY;
        default: return ERROR_GEN_FAILURE;
    }
}

bool win::fail_with_errno() {
    SetLastError(error_of(errno));
    return false;
}

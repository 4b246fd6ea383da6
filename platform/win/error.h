// Error numbers: each thread keeps the number of its last failed call. Calls that succeed leave it alone.
#pragma once

#include <cstdint>
#include <string>

// All error numbers with their texts.
#define WIN_ERRORS(X)                                                               \
    X(ERROR_SUCCESS, 0, u"The operation completed successfully.")                   \
    X(ERROR_FILE_NOT_FOUND, 2, u"The file was not found.")                          \
    X(ERROR_PATH_NOT_FOUND, 3, u"The path was not found.")                          \
    X(ERROR_ACCESS_DENIED, 5, u"Access is denied.")                                 \
    X(ERROR_INVALID_HANDLE, 6, u"The handle is invalid.")                           \
    X(ERROR_NOT_ENOUGH_MEMORY, 8, u"There is not enough memory.")                   \
    X(ERROR_GEN_FAILURE, 31, u"The device does not work.")                          \
    X(ERROR_SHARING_VIOLATION, 32, u"The file is in use.")                          \
    X(ERROR_FILE_EXISTS, 80, u"The file exists.")                                   \
    X(ERROR_INVALID_PARAMETER, 87, u"A parameter is wrong.")                        \
    X(ERROR_DISK_FULL, 112, u"There is not enough room on the disk.")               \
    X(ERROR_INSUFFICIENT_BUFFER, 122, u"The buffer is too small.")                  \
    X(ERROR_MOD_NOT_FOUND, 126, u"The library was not found.")                      \
    X(ERROR_PROC_NOT_FOUND, 127, u"The procedure was not found in the library.")    \
    X(ERROR_DIR_NOT_EMPTY, 145, u"The directory is not empty.")                     \
    X(ERROR_INVALID_WINDOW_HANDLE, 1400, u"The window handle is invalid.")          \
    X(ERROR_CANNOT_FIND_WND_CLASS, 1407, u"The window class was not found.")        \
    X(ERROR_WINDOW_OF_OTHER_THREAD, 1408, u"The window belongs to another thread.") \
    X(ERROR_CLASS_ALREADY_EXISTS, 1410, u"The window class exists already.")        \
    X(ERROR_CLASS_DOES_NOT_EXIST, 1411, u"The window class does not exist.")        \
    X(ERROR_CLASS_HAS_WINDOWS, 1412, u"The window class still has open windows.")   \
    X(ERROR_INVALID_INDEX, 1413, u"The index is invalid.")                          \
    X(ERROR_INVALID_THREAD_ID, 1444, u"The thread number is invalid.")              \
    X(ERROR_TIMEOUT, 1460, u"The time given for the operation has passed.")         \
    X(ERROR_NOT_ENOUGH_QUOTA, 1816, u"There is no room for another message.")       \
    X(ERROR_RESOURCE_NAME_NOT_FOUND, 1814, u"The text was not found in the text table.")

enum : std::uint32_t {
#define WIN_ERROR_NUMBER(name, number, text) name = number,
    WIN_ERRORS(WIN_ERROR_NUMBER)
#undef WIN_ERROR_NUMBER
};

std::uint32_t GetLastError();
void SetLastError(std::uint32_t error);

namespace win {

// Returns the text of an error number; for an unknown one a text that names the number.
std::u16string error_text(std::uint32_t error);
// Sets the last error from errno, and returns false.
bool fail_with_errno();

}  // namespace win

// Drivers for connections between programs, which libraries bring: one with the function "GetConnection_NAME"
// and, for servers, "GetListener_NAME" is the driver `NAME@library.so`.
#pragma once

// Opens a stream socket. That of "GetConnection_NAME" is connected to the server, that of "GetListener_NAME"
// listens for clients. Returns -1, with the reason in errno, when it can't. The texts are those that the
// program has set.
using open_driver_socket = int(const char16_t* location, const char16_t* application,
                               const char16_t* options);

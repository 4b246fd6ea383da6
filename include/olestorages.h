// Compound files for native libraries: what the script classes `olestorage` and `olestream` are made of.
//
// A storage is a file, or a folder within another storage, and lasts as long as anything in it. Functions
// return 0 on success. Otherwise the lower 16 bits are the code that scripts get, from -1 to -9, and the
// upper 16 bits a status with the exact reason; both are signed. 77 for access, sharing or origin means 0.
#pragma once

#include <cstdint>

#include "export.h"

namespace ole {
class storage;
class stream;
}  // namespace ole

#pragma pack(push, 1)

struct ole_storage_request {
    char16_t name[257];
    std::uint32_t kind;                     // 0: open by name, 2: a temporary storage
    std::uint32_t access;                   // 0: read and write, 1: read, 2: write
    std::uint32_t sharing;                  // what others may do: 0 nothing, 1 all, 2 write, 3 read
    ole::storage* within;                   // null: `name` is a file
    std::uint32_t creates;                  // replaces a file that exists
    std::uint32_t is_transacted, converts;  // not used: changes always wait for saving
};
static_assert(sizeof(ole_storage_request) == 546);

struct ole_save_request {
    ole::storage* within;  // null: `name` is a file
    char16_t name[257];
};
static_assert(sizeof(ole_save_request) == 522);

struct ole_list_request {
    struct win_window_handle* box;
    std::uint32_t is_drop_down;
    std::uint32_t kind;  // 1: storages, 2: storages and streams, any other: streams
};

struct ole_stream_request {
    ole::storage* storage;
    char16_t name[257];
    std::uint32_t access, sharing;  // access as above; a stream is never shared
    std::uint32_t creates;          // fails when the stream exists
};
static_assert(sizeof(ole_stream_request) == 534);

struct ole_transfer {
    std::uint32_t count;
    void* bytes;
    std::uint32_t done;
};
static_assert(sizeof(ole_transfer) == 16);

struct ole_position {
    std::int32_t distance;
    std::uint32_t origin;  // 0: the start, 1: the current position, 2: the end
};

#pragma pack(pop)

OV_EXPORT std::uint32_t OVROI_StorageCreate(ole::storage** created);
// When something still needs the storage, the upper 16 bits of the result are the number of references.
OV_EXPORT std::uint32_t OVROI_StorageDestroy(ole::storage* storage);
OV_EXPORT std::uint32_t OVROI_StorageClear(ole::storage* storage);  // closes without saving
OV_EXPORT std::uint32_t OVROI_StorageOpen(ole::storage* storage, const ole_storage_request* request);
OV_EXPORT std::uint32_t OVROI_StorageSave(ole::storage* storage);
OV_EXPORT std::uint32_t OVROI_StorageSaveAs(ole::storage* storage, const ole_save_request* request);
OV_EXPORT std::uint32_t OVROI_StorageClose(ole::storage* storage);  // saves first
OV_EXPORT std::uint32_t OVROI_StorageHasChanged(ole::storage* storage, std::uint32_t* changed);
OV_EXPORT std::uint32_t OVROI_StorageMemberExists(ole::storage* storage, const char16_t* name,
                                                  std::uint32_t* exists);
OV_EXPORT std::uint32_t OVROI_StorageMemberDelete(ole::storage* storage, const char16_t* name);
OV_EXPORT std::uint32_t OVROI_StorageMemberRename(ole::storage* storage, const char16_t* old_name,
                                                  const char16_t* name);
// Fills a list box with the names of members.
OV_EXPORT std::uint32_t OVROI_StorageMemberListBox(ole::storage* storage, const ole_list_request* request);

OV_EXPORT std::uint32_t OVROI_StreamCreate(ole::stream** created);
OV_EXPORT std::uint32_t OVROI_StreamDestroy(ole::stream* stream);
OV_EXPORT std::uint32_t OVROI_StreamOpen(ole::stream* stream, const ole_stream_request* request);
OV_EXPORT std::uint32_t OVROI_StreamClose(ole::stream* stream);
OV_EXPORT std::uint32_t OVROI_StreamRead(ole::stream* stream, ole_transfer* transfer);
OV_EXPORT std::uint32_t OVROI_StreamWrite(ole::stream* stream, ole_transfer* transfer);
OV_EXPORT std::uint32_t OVROI_StreamSeek(ole::stream* stream, const ole_position* position);
OV_EXPORT std::uint32_t OVROI_StreamInfo(ole::stream* stream, std::uint32_t* size);
OV_EXPORT std::uint32_t OVROI_StreamLength(ole::stream* stream, std::uint32_t* size);

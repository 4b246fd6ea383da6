// Storages and streams for native libraries. Results have the code that scripts get in the lower half, and a
// more precise status in the upper half.
#include <algorithm>

#include "gui/controls/combobox/combobox.h"
#include "gui/gui.h"
#include "olestorages.h"
#include "storages.h"

using ole::storage, ole::stream;

namespace {

constexpr int closed = -1, failed = -9;
constexpr std::int32_t no_storage = -4010, no_flag = -4015, no_stream = -4035, wrong_sharing = -4041,
                       wrong_access = -4042, wrong_stream_access = -4043, wrong_stream_sharing = -4044,
                       storage_is_closed = -4059, wrong_kind = -6053;

constexpr std::uint32_t outcome(std::int32_t status, int code) {
    return static_cast<std::uint32_t>(status) << 16 | static_cast<std::uint16_t>(code);
}

// The statuses for the codes -1, -2 and so on, then the one for all others.
struct statuses {
    std::int32_t by_code[7];
    std::int32_t other;

    std::uint32_t operator()(int code) const {
        if (code >= 0) return 0;
        const bool is_known =
            code > failed && -code <= static_cast<int>(std::size(by_code)) && by_code[-code - 1];
        return outcome(is_known ? by_code[-code - 1] : other, code);
    }
};
constexpr statuses opening{{-4070, -4089, -4136}, -6053}, saving{{-4059}, -6052},
    copying{{-4059, -4100, -4099, -4112, -4113, -4114, -4115}, -6018},
    changing{{-4059, -4060, -4062, -4063, -4064, -4061}, -4066},
    opening_stream{{-4052, -4051, -4053, -4103, -4050, -4049}, -4046}, using_stream{{-4048, -4037}, -4039},
    writing{{-4048, -4038}, -4038};

constexpr std::uint32_t choice(std::uint32_t given) { return given == 77 ? 0 : given; }

template <std::size_t count>
std::u16string_view text_of(const char16_t (&name)[count]) {
    return {name, static_cast<std::size_t>(std::find(name, name + count, u'\0') - name)};
}

std::u16string_view text_of(const char16_t* name) { return name ? name : u""; }

}  // namespace

std::uint32_t OVROI_StorageCreate(storage** created) {
    *created = new storage;
    return 0;
}

std::uint32_t OVROI_StorageDestroy(storage* own) {
    if (!own) return outcome(no_storage, failed);
    return own->release() ? 0 : outcome(own->references(), failed);
}

std::uint32_t OVROI_StorageClear(storage* own) {
    if (!own) return outcome(no_storage, failed);
    own->leave();
    return 0;
}

std::uint32_t OVROI_StorageOpen(storage* own, const ole_storage_request* request) {
    if (!own) return outcome(no_storage, failed);
    const std::uint32_t how = choice(request->access), sharing = choice(request->sharing);
    if (request->kind == 2) return opening(own->open_temporary());
    if (request->kind || request->within == own) return outcome(wrong_kind, failed);
    if (how > 2) return outcome(wrong_access, failed);
    if (sharing > 3) return outcome(wrong_sharing, failed);
    return opening(own->open(text_of(request->name), static_cast<ole::access>(how),
                             static_cast<std::int32_t>(sharing), request->within, request->creates));
}

std::uint32_t OVROI_StorageSave(storage* own) { return own ? saving(own->save()) : 0; }

std::uint32_t OVROI_StorageSaveAs(storage* own, const ole_save_request* request) {
    if (!own) return outcome(no_storage, failed);
    const bool is_circle = request->within && request->within->lies_in(*own);
    return copying(is_circle ? -3 : own->save_as(text_of(request->name), request->within));
}

std::uint32_t OVROI_StorageClose(storage* own) {
    return own ? saving(own->close()) : outcome(no_storage, failed);
}

std::uint32_t OVROI_StorageHasChanged(storage* own, std::uint32_t* changed) {
    if (!own) return outcome(no_storage, failed);
    if (!changed) return outcome(no_flag, failed);
    *changed = own->has_changed();
    return 0;
}

std::uint32_t OVROI_StorageMemberExists(storage* own, const char16_t* name, std::uint32_t* exists) {
    constexpr std::int32_t no_name = -6092, no_answer = -6093;
    if (!own) return outcome(no_storage, failed);
    if (!own->is_open()) return outcome(storage_is_closed, closed);
    if (!name || !exists) return outcome(name ? no_answer : no_name, failed);
    bool found = false;
    const int result = own->has_member(name, found);
    *exists = found;
    return changing(result);
}

std::uint32_t OVROI_StorageMemberDelete(storage* own, const char16_t* name) {
    return own ? changing(own->remove_member(text_of(name))) : outcome(no_storage, failed);
}

std::uint32_t OVROI_StorageMemberRename(storage* own, const char16_t* old_name, const char16_t* name) {
    return own ? changing(own->rename_member(text_of(old_name), text_of(name))) : outcome(no_storage, failed);
}

std::uint32_t OVROI_StorageMemberListBox(storage* own, const ole_list_request* request) {
    if (!own) return outcome(no_storage, failed);
    if (!own->is_open()) return outcome(storage_is_closed, failed);
    const bool folders = request->kind == 1 || request->kind == 2, streams = request->kind != 1;
    std::vector<std::u16string> names;
    for (const auto& each : own->members())
        if (each->is_folder ? folders : streams) names.push_back(each->name);
    const HWND box = request->box;
    const std::uint32_t add = request->is_drop_down ? CB_ADDSTRING : LB_ADDSTRING;
    SendMessageW(box, request->is_drop_down ? CB_RESETCONTENT : LB_RESETCONTENT, 0, 0);
    for (const std::u16string& each : names)
        SendMessageW(box, add, 0, reinterpret_cast<LPARAM>(each.c_str()));
    return 0;
}

std::uint32_t OVROI_StreamCreate(stream** created) {
    *created = new stream;
    return 0;
}

std::uint32_t OVROI_StreamDestroy(stream* own) {
    if (!own) return outcome(no_stream, failed);
    delete own;
    return 0;
}

std::uint32_t OVROI_StreamOpen(stream* own, const ole_stream_request* request) {
    if (!own) return outcome(no_stream, failed);
    if (!request->storage) return outcome(no_storage, failed);
    const std::uint32_t how = choice(request->access);
    if (how > 2) return outcome(wrong_stream_access, failed);
    if (choice(request->sharing)) return outcome(wrong_stream_sharing, failed);
    return opening_stream(own->open(*request->storage, text_of(request->name), static_cast<ole::access>(how),
                                    request->creates != 0));
}

std::uint32_t OVROI_StreamClose(stream* own) {
    return own ? using_stream(own->close()) : outcome(no_stream, failed);
}

std::uint32_t OVROI_StreamRead(stream* own, ole_transfer* transfer) {
    if (!own) return outcome(no_stream, failed);
    std::size_t count = 0;
    const int result = own->read({static_cast<char*>(transfer->bytes), transfer->count}, count);
    transfer->done = static_cast<std::uint32_t>(count);
    return using_stream(result);
}

std::uint32_t OVROI_StreamWrite(stream* own, ole_transfer* transfer) {
    if (!own) return 0;
    const int result = own->write({static_cast<const char*>(transfer->bytes), transfer->count});
    transfer->done = result ? 0 : transfer->count;
    return writing(result);
}

std::uint32_t OVROI_StreamSeek(stream* own, const ole_position* position) {
    if (!own) return 0;
    return using_stream(own->seek(position->distance, static_cast<std::int32_t>(choice(position->origin))));
}

std::uint32_t OVROI_StreamInfo(stream* own, std::uint32_t* size) { return OVROI_StreamLength(own, size); }

std::uint32_t OVROI_StreamLength(stream* own, std::uint32_t* size) {
    if (!own) return 0;
    std::int32_t length = 0;
    const int result = own->length(length);
    if (!result) *size = static_cast<std::uint32_t>(length);
    return using_stream(result);
}

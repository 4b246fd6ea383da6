// The functions of the classes olestorage and olestream. Without a native part, they give -99.
#include <algorithm>

#include "ole/control.h"
#include "storages.h"
#include "sysfunc/nativepart.h"

using namespace sysfunc;
using ole::storage, ole::stream;

namespace {

constexpr std::int16_t no_object = -99;
constexpr std::uint32_t native_field = 1, storage_field = 2;

// The native part of an olestorage. What is open within the storage keeps it.
struct storage_part {
    ~storage_part() { own->release(); }
    storage* const own = new storage;
};

template <typename Native>
Native* native_of(COB_THIS* session, OB_OBJECT* object) {
    if constexpr (std::is_same_v<Native, storage>)
        return ole::storage_in(session, object);
    else
        return part_of<Native>(session, object, native_field);
}

template <typename Part>
std::uint32_t create(COB_THIS* session) {
    OB_OBJECT* const object = session->current_object;
    if (!object) return give_null(session, type_longptr);
    parts_of<Part>(session).make(session, object, native_field);
    return give_number<type_longptr>(session, ob_get_longptr_field(session, object, native_field));
}

template <typename Native, typename Step>
std::uint32_t give_outcome(COB_THIS* session, Step step) {
    Native* const native = native_of<Native>(session, session->current_object);
    return give_int(session, native ? static_cast<std::int16_t>(step(*native)) : no_object);
}

// `read` reads the arguments and returns the step to run with the native object.
template <typename Native, typename Read>
std::uint32_t give_outcome(COB_THIS* session, std::uint32_t count, Read read) {
    arguments given(session, count);
    const auto step = read(given);
    return given.has_null() ? give_null(session, type_int) : give_outcome<Native>(session, step);
}

// 77 is the value of a variable that has never been set.
std::int32_t read_choice(arguments& given) {
    constexpr std::int32_t unset = 77;
    const std::int32_t choice = given.has_more() ? given.enumerated() : 0;
    return choice == unset ? 0 : choice;
}
bool is_access(std::int32_t choice) { return choice >= 0 && choice <= 2; }

}  // namespace

storage* ole::storage_in(COB_THIS* session, OB_OBJECT* object) {
    const storage_part* const found = part_of<storage_part>(session, object, native_field);
    return found ? found->own : nullptr;
}

OV_EXPORT std::uint32_t fnstgCreate(COB_THIS* session, std::uint32_t) {
    return create<storage_part>(session);
}

OV_EXPORT std::uint32_t fnstgDestroy(COB_THIS* session, std::uint32_t count) {
    return give_outcome<storage>(session, count, [session](arguments&) {
        return [session](storage& own) {
            const int result = own.references() > 1 ? -9 : 0;
            end_part<storage_part>(session, native_field);
            return result;
        };
    });
}

OV_EXPORT std::uint32_t fnOpenStg(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"Open")) return 0;
    return give_outcome<storage>(session, count, [session](arguments& given) {
        const std::u16string_view name = given.text();
        const std::int32_t how = read_choice(given), sharing = read_choice(given);
        const bool is_inner = given.has_more();
        OB_OBJECT* const around = is_inner ? given.object() : nullptr;
        return [=](storage& own) {
            storage* const within = native_of<storage>(session, around);
            if (!is_access(how) || within == &own) return -9;
            if (is_inner && !within) return -2;
            return own.open(name, static_cast<ole::access>(how), sharing, within);
        };
    });
}

OV_EXPORT std::uint32_t fnCloseStg(COB_THIS* session, std::uint32_t) {
    return give_outcome<storage>(session, [](storage& own) { return own.close(); });
}

// Releases the native storage, so the object can't be used afterwards.
OV_EXPORT std::uint32_t fnSTGClear(COB_THIS* session, std::uint32_t) {
    return give_outcome<storage>(session, [session](storage& own) {
        if (own.is_open() && own.close() != 0) return -9;
        end_part<storage_part>(session, native_field);
        return 0;
    });
}

OV_EXPORT std::uint32_t fnSTGSave(COB_THIS* session, std::uint32_t) {
    return give_outcome<storage>(session, [](storage& own) { return own.save(); });
}

OV_EXPORT std::uint32_t fnSTGSaveAs(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"SaveAs")) return 0;
    return give_outcome<storage>(session, count, [session](arguments& given) {
        const std::u16string_view name = given.text();
        const bool is_inner = given.has_more();
        OB_OBJECT* const around = is_inner ? given.object() : nullptr;
        return [=](storage& own) {
            storage* const within = native_of<storage>(session, around);
            if (is_inner && (!within || within->lies_in(own))) return -3;
            return own.save_as(name, within);
        };
    });
}

OV_EXPORT std::uint32_t fnMemberExists(COB_THIS* session, std::uint32_t count) {
    return give_outcome<storage>(session, count, [](arguments& given) {
        const std::u16string_view name = given.text();
        return [=, answer = given.reference()](storage& own) {
            bool found = false;
            const int result = own.has_member(name, found);
            if (!result) answer.set({found, value_word::inline16, type_boolean});
            return result;
        };
    });
}

OV_EXPORT std::uint32_t fnMemberDelete(COB_THIS* session, std::uint32_t count) {
    return give_outcome<storage>(session, count, [](arguments& given) {
        return [name = given.text()](storage& own) { return own.remove_member(name); };
    });
}

OV_EXPORT std::uint32_t fnMemberRename(COB_THIS* session, std::uint32_t count) {
    return give_outcome<storage>(session, count, [](arguments& given) {
        const std::u16string_view old_name = given.text(), name = given.text();
        return [=](storage& own) { return own.rename_member(old_name, name); };
    });
}

OV_EXPORT std::uint32_t fnstmCreate(COB_THIS* session, std::uint32_t) { return create<stream>(session); }

OV_EXPORT std::uint32_t fnstmDestroy(COB_THIS* session, std::uint32_t) {
    return give_outcome<stream>(session, [session](stream&) {
        end_part<stream>(session, native_field);
        return 0;
    });
}

OV_EXPORT std::uint32_t fnOpenStm(COB_THIS* session, std::uint32_t count) {
    return give_outcome<stream>(session, count, [session](arguments& given) {
        OB_OBJECT* const in = given.object();
        const std::u16string_view name = given.text();
        const std::int32_t how = read_choice(given), sharing = read_choice(given);
        return [=](stream& own) {
            storage* const from = native_of<storage>(session, in);
            if (!is_access(how) || sharing) return -9;
            if (!from) return -4;
            const int result = own.open(*from, name, static_cast<ole::access>(how));
            if (!result) ob_set_obinst_field(session, session->current_object, storage_field, in);
            return result;
        };
    });
}

OV_EXPORT std::uint32_t fnCloseStm(COB_THIS* session, std::uint32_t) {
    return give_outcome<stream>(session, [session](stream& own) {
        const int result = own.close();
        if (!result) ob_set_obinst_field(session, session->current_object, storage_field, nullptr);
        return result;
    });
}

OV_EXPORT std::uint32_t fnLength(COB_THIS* session, std::uint32_t count) {
    return give_outcome<stream>(session, count, [](arguments& given) {
        return [answer = given.reference()](stream& own) {
            std::int32_t size = 0;
            const int result = own.length(size);
            if (!result) answer.set_long(size);
            return result;
        };
    });
}

OV_EXPORT std::uint32_t fnSeek(COB_THIS* session, std::uint32_t count) {
    return give_outcome<stream>(session, count, [](arguments& given) {
        const std::int32_t distance = given.long_number(), origin = read_choice(given);
        return [=](stream& own) { return own.seek(distance, origin); };
    });
}

// Gives the number of bytes, which must fit an int, or -100 at the end.
OV_EXPORT std::uint32_t fnRead(COB_THIS* session, std::uint32_t count) {
    constexpr std::int16_t at_end = -100;
    return give_outcome<stream>(session, count, [](arguments& given) {
        const variable to = given.reference();
        constexpr double most = 32766;
        const double wanted = given.has_more() ? given.double_number() : most;
        return [=](stream& own) {
            const bool is_text = to.type() == type_string;
            auto size = static_cast<std::size_t>(wanted >= 0 && wanted < most ? wanted : most);
            if (is_text) size &= ~std::size_t{1};
            std::string room(size, '\0');
            std::size_t done = 0;
            if (own.read(room, done) != 0) return -1;
            if (!done) return static_cast<int>(at_end);
            if (is_text) {
                std::u16string text(done / 2, u'\0');
                room.copy(reinterpret_cast<char*>(text.data()), text.size() * 2);
                to.set_text(text);
            } else {
                to.set_blob(std::as_bytes(std::span(room).first(done)));
            }
            return static_cast<int>(done);
        };
    });
}

OV_EXPORT std::uint32_t fnWrite(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const value_record* const value = given.value();
    if (given.has_null()) return give_null(session, type_long);
    stream* const own = native_of<stream>(session, session->current_object);
    if (!own) return give_long(session, no_object);
    const void* const cell = ot_get_valptr(session, value);
    std::string_view bytes;
    if (value->type == type_blob && cell) {
        const auto& blob = *static_cast<const ob_blob*>(cell);
        bytes = {reinterpret_cast<const char*>(blob.data), blob.length};
    } else if (cell) {
        bytes = {static_cast<const char*>(cell), values::argument_length(session, *value) * sizeof(char16_t)};
    }
    const int result = own->write(bytes);
    return give_long(session, result ? result : static_cast<std::int32_t>(bytes.size()));
}

OV_EXPORT std::uint32_t OVROI_StoragesysGetDocName(COB_THIS* session, std::uint32_t) {
    const storage* const own = native_of<storage>(session, session->current_object);
    return own ? give_text(session, own->name()) : 0;
}

OV_EXPORT std::uint32_t OVROI_StreamsysGetName(COB_THIS* session, std::uint32_t) {
    const stream* const own = native_of<stream>(session, session->current_object);
    return own ? give_text(session, own->name()) : 0;
}

// Functions on the session's library list. To scripts it is one text, with commas between the names.
#include "objmgr/librarylist.h"

#include "shr/library.h"
#include "shr/textview.h"
#include "sysfunc/arguments.h"
#include "sysfunc/programfiles.h"

using namespace sysfunc;

namespace {

using name_list = std::vector<std::u16string>;

name_list split(std::u16string_view text) {
    name_list names;
    while (!(text = shr::trim_left(text)).empty()) {
        std::size_t comma = std::min(text.find(u','), text.size());
        names.emplace_back(shr::trim_right(text.substr(0, comma)));
        text.remove_prefix(std::min(comma + 1, text.size()));
    }
    return names;
}

std::vector<const char16_t*> addresses_of(const name_list& names) {
    std::vector<const char16_t*> addresses;
    for (const std::u16string& name : names) addresses.push_back(name.c_str());
    return addresses;
}

// Adds the folders to the names. Libraries that are found nowhere stay as they are.
name_list with_folders(COB_THIS* session, name_list names) {
    for (std::u16string& name : names)
        if (std::optional<std::u16string> path = name.empty() ? std::nullopt : find_file(session, name))
            name = std::move(*path);
    return names;
}

std::int32_t set_list(COB_THIS* session, name_list names) {
    std::u16string program = program_file(session);
    if (!program.empty()) {
        std::erase(names, program);
        names.insert(names.begin(), program);
    }
    std::vector<const char16_t*> list = addresses_of(names);
    auto count = static_cast<std::uint32_t>(list.size());
    std::int32_t verdict = ob_validate_liblist(session, list.data(), count);
    return verdict > 0 ? ob_set_liblist(session, list.data(), count, 0) : verdict;
}

std::int32_t add_to_list(COB_THIS* session, name_list names) {
    std::erase(names, u"");
    std::vector<const char16_t*> list = addresses_of(names);
    return ob_add_liblist(session, list.data(), static_cast<std::uint32_t>(list.size()));
}

std::uint32_t change_list(COB_THIS* session, std::uint32_t count,
                          std::int32_t (*change)(COB_THIS*, name_list)) {
    arguments given(session, count);
    std::u16string_view text = given.text();
    if (given.has_null()) return give_null(session, type_int);
    std::int32_t result =
        ob_get_mode(session) == mode_run ? change(session, with_folders(session, split(text))) : -1;
    shr_liblist_changed(session);
    return give_int(session, static_cast<std::int16_t>(result));
}

}  // namespace

OV_EXPORT std::uint32_t fnSetLibraryList(COB_THIS* session, std::uint32_t count) {
    return is_refused(session, u"SetLibraryList") ? 0 : change_list(session, count, set_list);
}

OV_EXPORT std::uint32_t fnAddToLibraryList(COB_THIS* session, std::uint32_t count) {
    return is_refused(session, u"AddToLibraryList ") ? 0 : change_list(session, count, add_to_list);
}

OV_EXPORT std::uint32_t fnGetLibraryList(COB_THIS* session, std::uint32_t) {
    std::u16string text;
    for (const std::u16string& each : objmgr::libraries_of(session)) text.append(each).append(u",");
    if (!text.empty()) text.pop_back();
    return give_text(session, text);
}

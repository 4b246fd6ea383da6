// Entries that older versions have written.
#include <algorithm>
#include <optional>

#include "compilelists.h"
#include "objmgr/libraryfiles.h"
#include "objmgr/librarylist.h"
#include "objmgr/names.h"
#include "shr/text.h"
#include "shr/textview.h"

namespace {

// Copies the function's declaration into a block behind that of the type. Nothing for a text of another form.
std::optional<std::u16string> convert_function(const std::u16string& text) {
    const std::u16string folded = shr::folded(text);
    const auto find = [&](std::u16string_view wanted, std::size_t from) {
        return from == folded.npos ? from : folded.find(wanted, from);
    };
    const std::size_t line_end = find(u"\n", find(u"end type", find(u"type", 0))),
                      declaration = find(u"global", line_end), closing = find(u")", declaration);
    if (closing == folded.npos) return {};
    return text.substr(0, line_end + 1) + u"forward prototypes\r\n" +
           text.substr(declaration, closing + 1 - declaration) + u"\r\nend prototypes\r\n" +
           text.substr(line_end + 1);
}

}  // namespace

ob_flag ob_is_vers2_obj(COB_THIS* session, const char16_t* library, const char16_t* entry,
                        std::uint32_t* readable) {
    *readable = 0;
    session->last_status = group_ok;
    std::uint32_t status;
    const shr::heap_owner header(session->heap, ob_read_group_header(session, library, entry, &status));
    session->last_status = group_ok;
    if (!header) return 0;
    if (header->version >= group_format_version && header->is_development_only()) {
        *readable = 1;
        session->last_status = group_development_only;
        return 0;
    }
    *readable = header->version <= group_format_version;
    if (header->version != group_format_version) session->last_status = group_too_old;
    return header->version >= group_format_version;
}

ob_flag ob_convert_to_ver2_source(COB_THIS* session, const char16_t* library, const char16_t* entry) {
    constexpr std::uint32_t first_with_prototypes = 6;
    std::uint32_t status;
    const shr::heap_owner header(session->heap, ob_read_group_header(session, library, entry, &status));
    if (!header && status != group_too_old) return 0;
    const std::u16string_view extension = objmgr::extension_of(entry);
    const bool is_function = !extension.empty() && shr_fold_case(extension[0]) == u'f';
    if (!is_function || !header || header->version >= first_with_prototypes) return 1;

    const shr::heap_owner name(session->heap, ob_get_source_entry_name(session, entry));
    const libraries::open_library opened = libraries::open(library, SHR_LIB_READ_WRITE);
    if (!name) return 0;
    const std::optional<std::u16string> converted =
        convert_function(libraries::text_of(opened.get(), name.get()));
    return converted && libraries::write_entry(opened.get(), name.get(), *converted);
}

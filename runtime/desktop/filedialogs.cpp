// Dialogs in which the user chooses files or a folder. Their functions return 1 when the user has chosen, 0
// when not, and -1 when no dialog can open.
#include "engine/waitingscript.h"
#include "gui/dialogs.h"
#include "objmgr/sessionwindows.h"
#include "sysfunc/arguments.h"
#include "win/path.h"

using namespace sysfunc;

namespace {

constexpr std::int16_t picked = 1, declined = 0, no_dialog = -1;

// Bits of the last argument. Other bits have no meaning on this system.
enum option : std::uint32_t {
    ask_before_creating = 1 << 0,
    file_must_exist = 1 << 3,
    keep_directory = 1 << 6,
    ask_before_replacing = 1 << 13,
    path_must_exist = 1 << 14,
};

// Reads titles and patterns in turns, separated by commas: "Texts (*.txt),*.txt,All files (*.*),*.*".
// Semicolons separate several patterns.
std::vector<gui::file_filter> filters_of(std::u16string_view text) {
    std::vector<gui::file_filter> filters;
    // Cuts off the part before the separator, or the whole rest when there is none, and trims
    // blanks at both ends. A part of blanks alone becomes empty: find_last_not_of() then gives
    // npos, and npos + 1 is 0.
    const auto next = [](std::u16string_view& rest, char16_t between) {
        const std::size_t end = std::min(rest.find(between), rest.size());
        std::u16string_view part = rest.substr(0, end);
        rest.remove_prefix(std::min(end + 1, rest.size()));
        part.remove_prefix(std::min(part.find_first_not_of(u' '), part.size()));
        return std::u16string(part.substr(0, part.find_last_not_of(u' ') + 1));
    };
    // A title counts when a comma follows it, so a last title without patterns is dropped, and a
    // text without commas gives no filters. "Texts,*.txt; *.md" gives one filter with the patterns
    // *.txt and *.md.
    while (text.find(u',') != text.npos) {
        gui::file_filter& filter = filters.emplace_back();
        filter.title = next(text, u',');
        const std::u16string patterns = next(text, u',');
        for (std::u16string_view rest = patterns; !rest.empty();)
            if (std::u16string one = next(rest, u';'); !one.empty())
                filter.patterns.push_back(std::move(one));
    }
    return filters;
}

void read_options(gui::file_question& question, std::uint32_t options) {
    question.must_exist = options & file_must_exist;
    question.ask_before_creating = options & ask_before_creating;
    question.ask_before_replacing = options & ask_before_replacing;
    // A file that must exist needs an existing folder, so either bit sets this.
    question.folder_must_exist = options & (path_must_exist | file_must_exist);
}

// Stores the chosen files in the script's variables, and makes their folder the current one unless
// `keeps_directory`.
void give_files(const variable& path, const variable& file, std::vector<std::u16string> chosen, bool several,
                bool keeps_directory) {
    const auto name_of = [](const std::u16string& whole) { return whole.substr(whole.rfind(u'/') + 1); };
    // The slash stays when the folder is the root: "/a.txt" gives "/", while "/home/a.txt" gives
    // "/home". `chosen` must hold at least one file.
    const std::u16string folder = chosen[0].substr(0, std::max<std::size_t>(1, chosen[0].rfind(u'/')));
    if (!keeps_directory) SetCurrentDirectoryW(folder);
    // A single file is given with its whole path. For several, this is their folder, and the names
    // follow in the array.
    path.set_text(chosen.size() > 1 ? folder : chosen[0]);
    if (!several) return file.set_text(name_of(chosen[0]));
    // This overwrites the whole paths, so it must come after the folder and the path have been
    // taken from them.
    for (std::u16string& each : chosen) each = name_of(each);
    file.set_texts(chosen);
}

// The arguments are title, path, file, extension, filters, folder and options, in this order;
// those after the file may be left out.
std::uint32_t pick_files(COB_THIS* session, std::uint32_t count, const char16_t* name,
                         gui::file_question::kind what) {
    if (is_refused(session, name) || engine::is_in_formula(session, name)) return 0;
    arguments given(session, count);
    gui::file_question question{.what = what, .filters = {{u"All files (*.*)", {u"*.*"}}}};
    question.title = given.text();
    const variable path = given.reference(), file = given.reference();
    if (given.has_more()) question.extension = given.text();
    if (given.has_more()) question.filters = filters_of(given.text());
    if (given.has_more()) question.folder = given.text();
    // Checked before the options are read, so that a null up to here ends the call without a
    // dialog.
    if (given.has_null()) return give_null(session, type_int);
    bool keeps_directory = false;
    if (given.has_more()) {
        const std::uint32_t options = given.ulong_number();
        // Null options leave the defaults in force and the dialog can still open; the null is
        // handed to give_number() together with the answer.
        if (!given.has_null()) {
            read_options(question, options);
            keeps_directory = options & keep_directory;
        }
    }
    // For an item of an array field, the flags are those of the whole field.
    const bool several = file.packet()->kind != refpak_field_item &&
                         (file.look().is_array() || file.packet()->flags & value_flag::array);
    // Several files can be chosen for opening but not for saving. give_files() gets `several`
    // unchanged, so an array variable receives an array of one name after saving too.
    question.several = several && what == gui::file_question::kind::open;
    // A dialog for saving starts from the name that the variable already holds.
    if (what == gui::file_question::kind::save) question.name = path.text();
    if (!gui::has_screen()) return give_int(session, no_dialog);
    const auto chosen = gui::choose_files(GetActiveWindow(), question);
    if (chosen) give_files(path, file, *chosen, several, keeps_directory);
    return give_number<type_int>(session, chosen ? picked : declined, given.has_null());
}

}  // namespace

OV_EXPORT std::uint32_t fnGetFileOpenName(COB_THIS* session, std::uint32_t count) {
    return pick_files(session, count, u"GetFileOpenName", gui::file_question::kind::open);
}

OV_EXPORT std::uint32_t fnGetFileSaveName(COB_THIS* session, std::uint32_t count) {
    return pick_files(session, count, u"GetFileSaveName", gui::file_question::kind::save);
}

OV_EXPORT std::uint32_t fnGetFolder(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"GetFolder") || engine::is_in_formula(session, u"GetFolder")) return 0;
    arguments given(session, count);
    gui::file_question question{.what = gui::file_question::kind::folder};
    question.title = given.text();
    const variable folder = given.reference();
    if (given.has_null()) return give_null(session, type_int);
    const std::u16string now = folder.text();
    // Leading blanks are cut off. A text of blanks alone becomes empty, because npos is limited to
    // the size.
    question.name = now.substr(std::min(now.find_first_not_of(u' '), now.size()));
    if (!gui::has_screen()) return give_int(session, no_dialog);
    const auto chosen = gui::choose_files(GetActiveWindow(), question);
    // The variable keeps its value when no folder is chosen.
    if (chosen) folder.set_text(chosen->front());
    return give_int(session, chosen ? picked : declined);
}

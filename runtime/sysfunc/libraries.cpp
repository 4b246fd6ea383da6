// Functions on library files and their entries.
#include "engine/errornumbers.h"
#include "gridlets/gridlets.h"
#include "objmgr/libraryfiles.h"
#include "objmgr/names.h"
#include "shr/mask.h"
#include "shr/textview.h"
#include "sysfunc/arguments.h"
#include "win/module.h"

using namespace sysfunc;
using libraries::open_library;

namespace {

struct entry_kind {
    std::u16string_view name, compiled, source;  // some kinds have only a source, which stands for both
};
// In the order of libexporttype, and of libdirtype from 1 on; neither has proxies.
constexpr entry_kind entry_kinds[] = {
    {u"Application", u"apl", u"sra"}, {u"Gridlet", u"gto", u"zur"},   {u"Function", u"fun", u"srf"},
    {u"Menu", u"men", u"srm"},        {u"Pipeline", u"srp", u"srp"},  {u"Project", u"srj", u"srj"},
    {u"Query", u"srq", u"srq"},       {u"Structure", u"str", u"srs"}, {u"UserObject", u"udo", u"sru"},
    {u"Window", u"win", u"srw"},      {u"Proxy", u"srx", u"srx"}};
constexpr const entry_kind& gridlets = entry_kinds[1];
constexpr objmgr::name_equal same;

struct gridlet_source {
    std::u16string library, name, syntax;
    const char16_t* comment;  // null when there is none
};

const entry_kind* numbered_kind(int number) {
    return number >= 0 && number < std::ssize(entry_kinds) - 1 ? &entry_kinds[number] : nullptr;
}

std::u16string entry_name(std::u16string_view name, std::u16string_view extension) {
    return std::u16string(name).append(u".").append(extension);
}

std::u16string local_time_text(std::time_t seconds) {
    std::tm local{};
    localtime_r(&seconds, &local);
    shr_datetime time;
    shr_datetime_set(&time, local.tm_year + 1900, local.tm_mon + 1, local.tm_mday, local.tm_hour,
                     local.tm_min, local.tm_sec, 0);
    char16_t mask[64], text[shr_mask_size];
    shr_format_compile_datetime(mask, u"[GENERAL] hh:mm:ss", std::size(mask), shr::plain_country);
    return {text, shr_format_datetime(text, std::size(text), mask, &time, 0)};
}

struct listed_entries {
    bool is_compiled;  // lists compiled entries, too, not only sources
    bool is_extended;  // lines end with the name of the entry's kind
    std::u16string text;
};

bool delete_gridlet(const std::u16string& path, std::u16string_view name) {
    const open_library library = libraries::open(path.c_str(), SHR_LIB_READ_WRITE);
    auto remove = [&](std::u16string_view extension) {
        return shr_lib_entry_delete(library.get(), entry_name(name, extension).c_str()) == SHR_LIB_OK;
    };
    return library && remove(gridlets.compiled) && remove(gridlets.source);
}

// Writes the definition as source and as compiled entry: once checked, it needs no compiling.
bool write_definition(const gridlet_source& source) {
    const open_library library = libraries::open(source.library.c_str(), SHR_LIB_WRITE);
    const auto write = [&](std::u16string_view extension) {
        return libraries::write_entry(library.get(), entry_name(source.name, extension).c_str(),
                                      source.syntax, source.comment);
    };
    return library && shr_lib_begin(library.get()) == SHR_LIB_OK && write(gridlets.source) &&
           write(gridlets.compiled) && shr_lib_commit(library.get()) == SHR_LIB_OK;
}

bool import_source(COB_THIS* session, std::int16_t kind, const gridlet_source& source,
                   std::u16string& message) {
    constexpr std::int16_t import_gridlet = 0;
    if (source.name.find(u' ') != source.name.npos) {
        message = win::find_string(error::invalid_entry_name);
        return false;
    }
    if (kind != import_gridlet) return false;
    gridlet::external_functions* engine = gridlets::load_engine();
    if (!engine) message = u"The Gridlet engine is not available";
    if (engine)
        for (const gridlet::mistake& each : engine->check(source.syntax))
            message += (message.empty() ? u"Line " : u"\nLine ") + shr::digits(each.line) + u": " + each.text;
    if (!message.empty() || !write_definition(source)) return false;
    shr_lib_changed(session, source.library.c_str());
    shr_entry_changed(session, entry_name(source.name, gridlets.compiled).c_str());
    return true;
}

}  // namespace

// Adds the entry's line to the `listed_entries`: name, time, comment and kind, parted by tabs.
OV_EXPORT void FN_LibraryEntryList(const shr_lib_entry* entry, void* context) {
    auto& listing = *static_cast<listed_entries*>(context);
    std::u16string_view name = entry->name;
    std::size_t dot = name.find(u'.');
    if (dot == name.npos) return;
    std::u16string_view extension = name.substr(dot + 1);
    const entry_kind* kind = std::ranges::find_if(entry_kinds, [&](const entry_kind& each) {
        return same(extension, each.source) || (listing.is_compiled && same(extension, each.compiled));
    });
    if (kind == std::end(entry_kinds)) return;
    std::u16string comment = entry->comment;
    std::ranges::replace_if(
        comment, [](char16_t unit) { return unit == u'\r' || unit == u'\n' || unit == u'\t'; }, u' ');
    listing.text.append(name.substr(0, dot)).append(u"\t").append(local_time_text(entry->time));
    listing.text.append(u"\t").append(comment).append(u"\t");
    listing.text.append(listing.is_extended ? kind->name : u"").append(u"\n");
}

// Lists all entries of a kind of libdirtype. The text is empty when the library can't be opened.
static std::u16string list_entries(const std::u16string& path, std::int16_t number, bool extended) {
    const open_library library = libraries::open(path.c_str(), SHR_LIB_READ);
    if (!library) return {};
    std::u16string_view extension = objmgr::extension_of(path);
    listed_entries listing{same(extension, u"exe") || same(extension, u"ovd"), extended, {}};
    std::u16string pattern = u".*";
    if (const entry_kind* kind = numbered_kind(number - 1))
        pattern = entry_name(u".+\\", listing.is_compiled ? kind->compiled : kind->source) + u'$';
    shr_lib_enum_entries_info(library.get(), pattern.c_str(), FN_LibraryEntryList, &listing);
    return std::move(listing.text);
}

static std::uint32_t give_listing(COB_THIS* session, std::uint32_t count, bool extended, bool is_8_bit) {
    if (is_refused(session, u"LibraryDirectory")) return 0;
    arguments given(session, count);
    std::u16string library(given.text());
    std::int16_t kind = given.enumerated();
    if (given.has_null()) return give_null(session, type_string);
    // Our library files never had the 8-bit form.
    return give_text(session, is_8_bit ? u"" : list_entries(library, kind, extended));
}

OV_EXPORT std::uint32_t fnLibraryCreate(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"LibraryCreate")) return 0;
    arguments given(session, count);
    std::u16string library(given.text());
    std::u16string comment(given.has_more() ? given.text() : u"");
    if (given.has_null()) return give_null(session, type_int);
    return give_success(session,
                        shr_lib_create(session->heap, library.c_str(), comment.c_str()) == SHR_LIB_OK);
}

OV_EXPORT std::uint32_t fnLibraryDelete(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"LibraryDelete")) return 0;
    arguments given(session, count);
    std::u16string library(given.text());
    bool has_entry = given.has_more();
    std::u16string_view name = has_entry ? given.text() : u"";
    if (given.has_more()) given.enumerated();
    if (given.has_null()) return give_null(session, type_int);
    return give_success(session, has_entry ? delete_gridlet(library, name)
                                           : shr_lib_delete(session->heap, library.c_str()) == SHR_LIB_OK);
}

OV_SYSTEM_FUNCTION(fnLibraryDirectory, give_listing, false, false)
OV_SYSTEM_FUNCTION(fnLibraryDirectoryEx, give_listing, true, false)
OV_SYSTEM_FUNCTION(fnListAnsiLibraryEntries, give_listing, false, true)

OV_EXPORT std::uint32_t fnLibraryExport(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"LibraryExport")) return 0;
    arguments given(session, count);
    std::u16string library(given.text());
    std::u16string_view name = given.text();
    const entry_kind* kind = numbered_kind(given.enumerated());
    if (given.has_null()) return give_null(session, type_string);
    if (!kind) return give_text(session, u"");
    const open_library opened = libraries::open(library.c_str(), SHR_LIB_READ);
    return give_text(session, libraries::text_of(opened.get(), entry_name(name, kind->source).c_str()));
}

OV_EXPORT std::uint32_t fnLibraryImport(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"LibraryImport")) return 0;
    arguments given(session, count);
    gridlet_source source{};
    source.library = given.text();
    source.name = given.text();
    std::int16_t kind = given.enumerated();
    source.syntax = given.text();
    variable error = given.reference();
    std::u16string comment, message;
    if (given.has_more()) source.comment = comment.assign(given.text()).c_str();
    if (given.has_null()) return give_null(session, type_int);
    bool is_imported = import_source(session, kind, source, message);
    error.set_text(message);
    return give_success(session, is_imported);
}

OV_EXPORT std::uint32_t fnGetOVLBinaryType(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    std::u16string library(given.text());
    if (given.has_null()) return give_null(session, type_int);
    return give_int(session, static_cast<std::int16_t>(shr_lib_binary_type(session->heap, library.c_str())));
}

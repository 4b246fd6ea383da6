// The functions of the class dotnetassembly. They raise no error: they answer a status of dotnet.h, and the
// object's second field tells more. An assembly is code of the program: a session that may not call native
// libraries may not load it, and that is an error.
#include "members.h"
#include "objectpart.h"
#include "sysfunc/nativepart.h"
#include "sysfunc/programfiles.h"

using namespace automation;
using sysfunc::arguments, sysfunc::give_int, sysfunc::give_null;

namespace {

using field = system_type::dotnetassembly::field;
constexpr std::int32_t no_configuration = -19;

struct assembly_part {
    dotnet::loaded loaded;
    std::u16string file;

    assembly_part() = default;
    assembly_part(const assembly_part&) = delete;
    assembly_part& operator=(const assembly_part&) = delete;
    ~assembly_part() {
        if (loaded.home) loaded.home->release(loaded.assembly);
    }
};

assembly_part* own_part(COB_THIS* session) {
    return sysfunc::part_of<assembly_part>(session, session->current_object, field::bridge);
}

std::uint32_t give_status(COB_THIS* session, std::int32_t status, std::u16string_view error) {
    ob_set_ptr_field(session, session->current_object, field::errortext, sysfunc::copy_text(session, error));
    return give_int(session, static_cast<std::int16_t>(status));
}

// The file's path where the program finds it, else the name as it is.
std::u16string file_of(COB_THIS* session, std::u16string_view name) {
    return name.empty() ? std::u16string() : sysfunc::find_file(session, name).value_or(std::u16string(name));
}

template <typename Load>
std::uint32_t load(COB_THIS* session, const arguments& given, std::u16string_view name, Load load_it) {
    assembly_part* const part = own_part(session);
    if (given.has_null() || !part) return give_null(session, type_int);
    const std::u16string file = file_of(session, name);
    dotnet::loaded loaded = load_it(file);
    const std::u16string error = std::move(loaded.error);
    if (loaded.status == dotnet::done) {
        std::swap(part->loaded, loaded);
        part->file = file;
    }
    if (loaded.home) loaded.home->release(loaded.assembly);
    return give_status(session, loaded.status, error);
}

}  // namespace

OV_EXPORT std::uint32_t fnDotNetAssembly_CreateObject(COB_THIS* session, std::uint32_t) {
    return sysfunc::give_new_part<assembly_part>(session, field::bridge);
}

OV_EXPORT std::uint32_t fnDotNetAssembly_DestroyObject(COB_THIS* session, std::uint32_t) {
    return sysfunc::end_part<assembly_part>(session, field::bridge);
}

OV_EXPORT std::uint32_t fnDotNetAssembly_LoadWithDotNetCore(COB_THIS* session, std::uint32_t count) {
    if (sysfunc::is_refused(session, u"LoadWithDotNetCore")) return 0;
    arguments given(session, count);
    const std::u16string_view file = given.text();
    const bool has_configuration = given.has_more();
    const std::u16string_view named = has_configuration ? given.text() : u"";
    if (has_configuration && named.empty() && !given.has_null()) return give_int(session, no_configuration);
    const std::u16string configuration = file_of(session, named);
    return load(session, given, file,
                [&](std::u16string_view found) { return dotnet::load_with_net(found, configuration); });
}

// The second argument chose one of several application domains, which Mono doesn't have.
OV_EXPORT std::uint32_t fnDotNetAssembly_LoadWithDotNetFramework(COB_THIS* session, std::uint32_t count) {
    if (sysfunc::is_refused(session, u"LoadWithDotNetFramework")) return 0;
    arguments given(session, count);
    const std::u16string_view file = given.text();
    if (given.has_more()) (void)given.enumerated();  // ignored unless it is null
    return load(session, given, file, dotnet::load_with_mono);
}

OV_EXPORT std::uint32_t fnDotNetAssembly_CreateInstance(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string_view class_name = given.text();
    OB_OBJECT* const target = given.object();
    const bool has_null = given.has_null();
    std::vector<const value_record*> values;
    while (given.has_more()) values.push_back(given.value());

    const assembly_part* const part = own_part(session);
    net::object_part* const place = has_null ? nullptr : net::part_in(session, target);
    if (!place || !part) return give_null(session, type_int);
    if (!part->loaded.home) return give_status(session, dotnet::failed, u"No assembly has been loaded.");
    net::made_object made = net::make(session, part->loaded, class_name, values);
    if (made.found.is_done()) *place = {std::move(made.object), std::u16string(class_name), part->file};
    return give_status(session, made.found.status, made.found.text);
}

OV_EXPORT std::uint32_t fnDotNetAssembly_GetDotNetCoreVersion(COB_THIS* session, std::uint32_t) {
    return sysfunc::give_text(session, dotnet::net_version());
}

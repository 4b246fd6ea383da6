#include "combus/openedfile.h"

#include "com/mediatypes.h"
#include "shr/fileaddress.h"
#include "win/path.h"

namespace combus {

HRESULT find_file(std::u16string_view file, found_file& found) {
    const auto path = GetFullPathNameW(file);
    if (file.empty() || !path || !win::is_plain_file(*path)) return MK_E_CANTOPENFILE;
    found = {win::native_path(*path), com::program_for(com::media_type(*path))};
    return S_OK;
}

HRESULT open_file(const place& program, const std::string& path) {
    const std::vector<value> addresses{{"s", shr::file_address(path)}};
    return call(program,
                {std::string(application), "Open", {{"as", addresses}, {"a{sv}", std::vector<value>()}}})
        .status;
}

}  // namespace combus

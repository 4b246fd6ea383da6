#include "combus/openedfile.h"

#include "shr/fileaddress.h"
#include "win/path.h"

namespace combus {

HRESULT open_file(const place& program, std::u16string_view file) {
    const auto path = GetFullPathNameW(file);
    if (file.empty() || !path || !win::is_plain_file(*path)) return MK_E_CANTOPENFILE;
    const value address{"s", shr::file_address(win::native_path(*path))};
    return call(program, {std::string(application),
                          "Open",
                          {{"as", std::vector<value>{address}}, {"a{sv}", std::vector<value>()}}})
        .status;
}

}  // namespace combus

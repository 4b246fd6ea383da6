// What can be read as a ribbon bar is written so, in both forms, that the same bar is read again. The first
// byte chooses the form.
#include "gui/ribbon.h"

#include <cstdlib>

#include "win/utf8.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    using namespace gui::ribbon;
    using format = items::format;
    if (!size) return 0;
    items all(std::make_shared<handles>());
    const std::string_view bytes(reinterpret_cast<const char*>(data) + 1, size - 1);
    if (!all.describe(*data & 1 ? format::xml : format::json, win::from_utf8(bytes))) return 0;
    const std::u16string written = all.description(format::xml);
    for (const format how : {format::json, format::xml})
        if (!all.describe(how, all.description(how)) || all.description(format::xml) != written) std::abort();
    return 0;
}

// libarchive, which is loaded at first use.
#pragma once

#include <archive.h>
#include <archive_entry.h>

#include <clocale>

#include "win/latelibrary.h"

namespace shr {

inline const win::late_library& libarchive() {
    static const win::late_library it("libarchive.so.13");
    return it;
}

// libarchive loses names and damages archives without a UTF-8 locale. Its calls need one of these in scope.
class archive_locale {
  public:
    archive_locale() : former_(uselocale(utf8())) {}
    ~archive_locale() { uselocale(former_); }
    archive_locale(const archive_locale&) = delete;
    archive_locale& operator=(const archive_locale&) = delete;

  private:
    static locale_t utf8() {
        static const locale_t it = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
        return it;
    }

    locale_t former_;
};

}  // namespace shr

#define LIBARCHIVE(function) KEPT_LATE_FUNCTION(shr::libarchive(), function)

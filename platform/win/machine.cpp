#include "win/machine.h"

#include <pwd.h>
#include <unistd.h>

#include "win/utf8.h"

namespace win {

std::u16string machine_name() {
    char name[256] = {};
    return gethostname(name, sizeof name - 1) == 0 ? from_utf8(name) : u"";
}

std::u16string user_name() {
    passwd entry;
    passwd* user = nullptr;
    char texts[4096];
    return getpwuid_r(getuid(), &entry, texts, sizeof texts, &user) == 0 && user ? from_utf8(user->pw_name)
                                                                                 : u"";
}

}  // namespace win

// CUPS, the print service's client library, loaded at first use. It may be missing.
#pragma once

#include <cups/cups.h>

#include "draw/latetable.h"

namespace draw {

inline const win::late_library& cups_library() {
    static const win::late_library library("libcups.so.2");
    return library;
}

// The names lack their prefix, so that one list can be handed to a macro `f`. `DRAW_MEMBER` puts
// `cups` in front for the lookup: GetDests2 is found as cupsGetDests2.
#define DRAW_CUPS(f)                                                                                   \
    f(GetDests2) f(FreeDests) f(GetNamedDest) f(GetOption) f(AddOption) f(FreeOptions) f(CopyDestInfo) \
        f(FreeDestInfo) f(GetDestMediaCount) f(GetDestMediaByIndex) f(GetDestMediaByName)              \
            f(GetDestMediaDefault) f(LocalizeDestMedia) f(CheckDestSupported) f(FindDestSupported)     \
                f(CreateDestJob) f(StartDestDocument) f(WriteRequestData) f(FinishDestDocument)        \
                    f(CancelDestJob) f(Server) f(Encryption)
#define DRAW_MEMBER(name) LATE_MEMBER(cups_library(), cups##name, name)
// The http and ipp functions have other prefixes, so they follow one by one under short names:
// `connect` is httpConnect2.
struct cups_functions {
    DRAW_CUPS(DRAW_MEMBER)
    LATE_MEMBER(cups_library(), httpConnect2, connect)
    LATE_MEMBER(cups_library(), httpClose, close)
    LATE_MEMBER(cups_library(), httpSetTimeout, set_timeout)
    LATE_MEMBER(cups_library(), ippPort, port)
    LATE_MEMBER(cups_library(), ippGetCount, count)
    LATE_MEMBER(cups_library(), ippGetString, string)
};
#undef DRAW_MEMBER

inline const cups_functions& cups() {
    // Unlike `cairo()`, this doesn't go through `needed_library`, so a program can go on without
    // CUPS; callers test `cups_library()` first.
    static const cups_functions functions;
    return functions;
}

}  // namespace draw
